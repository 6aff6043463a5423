/*
 * Feeds an editor with RTF, keys, toolbar presses and clipboard contents and checks what it gives
 * back. Test texts are mostly written as HTML, turned into RTF by one converter, loaded with
 * SetContent, read with GetContent and turned back by another converter, so that the expectations
 * stay readable. GetContent (true) gives the plain text instead. The clipboard is shared by the
 * editors of a test, so the order of copying and pasting matters. Several tests load an editor's
 * own output again, which must change nothing.
 */
#include "driver/UiDriver.h"
#include "platform/ui/clipboard.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "ui/texts/CmScriptRichEditCtrl.h"

#include <gtest/gtest.h>

#include <QTest>
#include <QTextEdit>

namespace
{
using Editor = CmScriptRichEditCtrl;

// Text is copied into a string because the converter ends with the function.
std::string toRtf (std::string_view html)
{
    CuSimpleHtml2Rtf converter;
    converter.Tokenize (html);
    return std::string (converter.Text ());
}

std::string toHtml (const Editor& editor)
{
    CuSimpleRtf2Html converter;
    EXPECT_TRUE (converter.Tokenize (editor.GetContent ()));
    return std::string (converter.Text ());
}

// A visible editor with shortcuts for keys. They go to the inner text widget that GetEditor
// returns, as those of a user would.
class TestEditor : public Editor
{
public:
    explicit TestEditor (unsigned options = Toolbar | WordWrap) : Editor (nullptr, options)
    {
        resize (400, 200);
        show ();
    }
    // Control is held unless stated otherwise, so plain keys have to pass Qt::NoModifier.
    void Key (Qt::Key key, Qt::KeyboardModifiers held = Qt::ControlModifier)
    {
        QTest::keyClick (&GetEditor (), key, held);
    }
    void Type (const char* text) { QTest::keyClicks (&GetEditor (), QString::fromLatin1 (text)); }
    // Finds the undo button by the start of its tooltip, which also names the step that would be
    // undone. Without such a button the result is empty.
    std::string Undo () const
    {
        for (const QAbstractButton* const button : findChildren<QAbstractButton*> ())
            if (button->toolTip ().startsWith (u"Undo"))
                return button->toolTip ().toStdString ();
        return {};
    }
};
}

TEST (CmScriptRichEditCtrl, keepsWhatFormsStore)
{
    const UiDriver user;
    for (const char* const html :
         {"<p>Hello <b>World</b></p>", "<p>one<br>\ntwo &lt;{\\}&gt; \xE4\x80</p>",
          "<p>list:</p>\n<ul>\n<li>a</li>\n<li><i>b</i></li>\n</ul>\n<p>then</p>\n<ol>\n<li>1st</li>\n<li>2nd</"
          "li>\n</ol>",
          "<blockquote><blockquote><p>far <u>in</u></p></blockquote></blockquote>\n<p>out</p>",
          "<p>then <b>all</b></p>\n<ul>\n<li><b>bold</b></li>\n</ul>", "<p><b>a<i>b</i></b><i>c</i></p>",
          "<p><br></p>\n<p>x</p>"})
    {
        TestEditor editor;
        CuSimpleRtf2Html direct;
        // The converters may change the markup themselves, so the expectation is their result
        // without the editor in between. A difference is then the editor's doing.
        direct.Tokenize (toRtf (html));
        editor.SetContent (toRtf (html));
        EXPECT_EQ (toHtml (editor), std::string (direct.Text ())) << editor.GetContent ();
        const std::string first = editor.GetContent ();
        // Loading the same text again must not add formats to the document, or the collection
        // would grow with every SetContent.
        const auto formats = editor.GetEditor ().document ()->allFormats ().size ();
        editor.SetContent (first);
        EXPECT_EQ (editor.GetContent (), first);
        EXPECT_EQ (editor.GetEditor ().document ()->allFormats ().size (), formats); // nothing stays of former texts
    }

    TestEditor behind;
    behind.SetContent (toRtf ("<p><b>bold</b></p>\n<p><br></p>"));
    // Control and End lead to the empty last paragraph. What is typed there must not take on the
    // bold of the paragraph before.
    behind.Key (Qt::Key_End);
    behind.Type ("x");
    EXPECT_EQ (toHtml (behind), "<p><b>bold</b></p>\n<p>x</p>");
    // Puts the cursor into the bold word before the text is emptied, so that its format could live
    // on in the cursor. The typed x must be plain all the same.
    behind.Key (Qt::Key_Home);
    behind.SetContent ("");
    behind.Type ("x");
    EXPECT_EQ (toHtml (behind), "<p>x</p>");
    behind.SetContent (toRtf ("<p>a</p>\n<p><br></p>"));
    behind.Key (Qt::Key_End);
    behind.Key (Qt::Key_Return, Qt::NoModifier);
    // Three paragraphs, the last two empty, make two line ends.
    EXPECT_EQ (behind.GetContent (true), "a\n\n");

    TestEditor written;
    written.GetEditor ().setFocus ();
    // An editor with the focus must keep its cursor when its content is set. Were it to jump to
    // the start, the letters would come out as "cba".
    for (const char* const letter : {"a", "b", "c"})
    {
        written.Type (letter);
        written.SetContent (written.GetContent ());
    }
    EXPECT_EQ (written.GetContent (true), "abc");
    written.GetEditor ().clearFocus ();
    written.SetContent (written.GetContent ());
    EXPECT_EQ (written.GetEditor ().textCursor ().position (), 0) << "is read from its start";

    TestEditor steps;
    steps.SetContent (toRtf ("<ol>\n<li>a</li>\n<li>b</li>\n<li>c</li>\n</ol>"));
    steps.Key (Qt::Key_Down, Qt::NoModifier);
    UiWindow (&steps).press ("Increase indentation");
    const std::string numbered = steps.GetContent ();
    // The second item is indented, and the numbers of the list must still reach 3. Loading this
    // RTF again must keep them.
    EXPECT_NE (numbered.find ("3.\\tab"), std::string::npos) << numbered;
    steps.SetContent (numbered);
    EXPECT_EQ (steps.GetContent (), numbered);

    TestEditor full;
    full.SetContent (
        "{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Arial;}{\\f1 Courier New;}}{\\colortbl ;\\red255\\green0\\blue0;}\r\n"
        "\\pard\\qc\\f1\\fs40\\cf1 big\\fs20\\cf0\\par\r\n}");
    const std::string rtf = full.GetContent ();
    for (const char* const part : {"Courier New;", "\\red255\\green0\\blue0;", "\\qc", "\\fs40", "\\cf1 big"})
        EXPECT_NE (rtf.find (part), std::string::npos) << part << rtf;
    // The paragraph mark at the end of the RTF adds no empty line to the plain text.
    EXPECT_EQ (full.GetContent (true), "big");
}

TEST (CmScriptRichEditCtrl, takesTheUsualKeysOnly)
{
    const UiDriver user;
    TestEditor editor;
    editor.Type ("one two");
    // Selects "two" backwards from the end, so the bold that follows touches this word alone.
    editor.Key (Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier);
    editor.Key (Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ (toHtml (editor), "<p>one <b>two</b></p>");
    // These must do nothing. Otherwise italics or another alignment would show in the HTML that is
    // compared next.
    for (const Qt::Key key : {Qt::Key_I, Qt::Key_E, Qt::Key_L, Qt::Key_Q})
        editor.Key (key);
    editor.Key (Qt::Key_A);
    // The selection is partly bold. The first press makes it bold throughout, the second removes
    // it.
    editor.Key (Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ (toHtml (editor), "<p><b>one two</b></p>");
    editor.Key (Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ (toHtml (editor), "<p>one two</p>");
    // Drops the selection, which the tab would otherwise replace.
    editor.Key (Qt::Key_End, Qt::NoModifier);
    editor.Key (Qt::Key_Tab);
    EXPECT_EQ (editor.GetContent (true), "one two\t");
    UiWindow (&editor).press ("List");
    UiWindow (&editor).press ("Increase indentation");
    EXPECT_EQ (toHtml (editor).substr (0, 20), "<blockquote><ul>\n<li");
    UiWindow (&editor).press ("List");
    // Leaving the list keeps the indentation: the quotation stays around what is now a paragraph.
    EXPECT_EQ (toHtml (editor).substr (0, 15), "<blockquote><p>");
}

TEST (CmScriptRichEditCtrl, keepsFormatsAmongItsOwnKind)
{
    const UiDriver user;
    TestEditor from, to;
    // Of the two blanks after \b0 the first ends the control word and the second belongs to the
    // text.
    from.SetContent ("{\\rtf1 a \\b bold\\b0  word}");
    from.Key (Qt::Key_A);
    from.Key (Qt::Key_C);
    to.Type ("x");
    EXPECT_EQ (to.Undo (), "Undo: Typing (Ctrl+Z)");
    // An empty selection must leave the clipboard alone, or the paste that follows would have lost
    // the text of the other editor.
    to.Key (Qt::Key_C); // nothing is selected there
    to.Key (Qt::Key_V);
    EXPECT_EQ (toHtml (to), "<p>xa <b>bold</b> word</p>");
    EXPECT_EQ (to.Undo (), "Undo: Paste (Ctrl+Z)");
    // The whole paste goes in one step, with its formats, and typing becomes the step to undo
    // again.
    to.Key (Qt::Key_Z);
    EXPECT_EQ (toHtml (to), "<p>x</p>");
    EXPECT_EQ (to.Undo (), "Undo: Typing (Ctrl+Z)");
    to.Key (Qt::Key_Z);
    EXPECT_EQ (to.Undo (), "Undo (Ctrl+Z)");

    // RTF that lacks the editor's own mark beside it, so the plain text is pasted and the bold
    // ignored. movesWordsAndItemsOfLists supplies that mark as a second format.
    const platform::ClipboardFormat foreign[] = {{"Rich Text Format", "{\\rtf1 \\b bold}"}};
    platform::setClipboard ("plain", foreign);
    to.Type ("x");
    to.Key (Qt::Key_V);
    EXPECT_EQ (toHtml (to), "<p>xplain</p>");
    to.Key (Qt::Key_Z);
    EXPECT_EQ (toHtml (to), "<p>x</p>");

    TestEditor shown (Editor::ReadOnly);
    shown.SetContent ("{\\rtf1 kept}");
    shown.Key (Qt::Key_A);
    // Cutting must not remove anything from a text that is only for reading.
    shown.Key (Qt::Key_X);
    EXPECT_EQ (shown.GetContent (true), "kept");

    // The editor's own commands, which its menu has, and ours go together.
    for (const bool isMenuFirst : {true, false})
    {
        TestEditor target;
        // Everything in this editor is still selected since Control and A above. The two rounds
        // pair the built-in copy with our paste and our copy with the built-in paste, and both
        // must keep the bold.
        isMenuFirst ? from.GetEditor ().copy () : from.Key (Qt::Key_C);
        isMenuFirst ? target.Key (Qt::Key_V) : target.GetEditor ().paste ();
        EXPECT_EQ (toHtml (target), "<p>a <b>bold</b> word</p>");
        EXPECT_EQ (target.Undo (), "Undo: Paste (Ctrl+Z)");
    }
}

TEST (CmScriptRichEditCtrl, movesWordsAndItemsOfLists)
{
    const UiDriver user;
    // Positions count characters and paragraph ends. The text is a, b, c, de, so a is at 0, b at
    // 2, c at 4 and d at 6. Cutting 4 to 6 takes c with its paragraph end and leaves d at 4; place
    // 2 is then before b, and c becomes the first item of the list.
    struct Move
    {
        int start, end, place; // the place counts without what was cut out
        const char *text, *result;
    };
    for (const Move& move :
         {Move {4, 5, 6, "c", "<p>a</p>\n<ol>\n<li>b</li>\n<li><br></li>\n</ol>\n<p>dce</p>"},
          Move {4, 6, 2, "c\n", "<p>a</p>\n<ol>\n<li>c</li>\n<li>b</li>\n</ol>\n<p>de</p>"},
          Move {4, 6, 4, "c\n", "<p>a</p>\n<ol>\n<li>b</li>\n<li>c</li>\n</ol>\n<p>de</p>"},
          Move {0, 1, 1, "a", "<p><br></p>\n<ol>\n<li>ab</li>\n<li>c</li>\n</ol>\n<p>de</p>"},
          Move {3, 7, 3, "\nc\nd", "<p>a</p>\n<ol>\n<li>b</li>\n<li>c</li>\n</ol>\n<p>de</p>"}})
    {
        TestEditor editor;
        editor.SetContent (toRtf ("<p>a</p>\n<ol>\n<li>b</li>\n<li>c</li>\n</ol>\n<p>de</p>"));
        QTextCursor at = editor.GetEditor ().textCursor ();
        at.setPosition (move.start);
        at.setPosition (move.end, QTextCursor::KeepAnchor);
        editor.GetEditor ().setTextCursor (at);
        editor.Key (Qt::Key_X);
        EXPECT_EQ (platform::clipboardText (), move.text);
        // Without KeepAnchor this also ends the selection. It must come after the cut, as the
        // place counts in the shortened text.
        at.setPosition (move.place);
        editor.GetEditor ().setTextCursor (at);
        editor.Key (Qt::Key_V);
        EXPECT_EQ (toHtml (editor), move.result);
    }

    TestEditor item;
    UiWindow (&item).press ("Numbering");
    const platform::ClipboardFormat word[] = {{"Rich Text Format", "{\\rtf1 a\\par}"},
                                              {"Morvane RichEdit Extension", "1"}};
    platform::setClipboard ("a", word);
    item.Key (Qt::Key_V);
    // The pasted paragraph fills the empty item. Its paragraph end must not add a second one.
    EXPECT_EQ (toHtml (item), "<ol>\n<li>a</li>\n</ol>");
}

TEST (CmScriptRichEditCtrl, showsWhatWordProcessorsWrite)
{
    const UiDriver user;
    TestEditor editor;
    // The font details, the style sheet, the header and the hidden word are not part of the text
    // and must not show up in it. The list has an item deeper than its neighbours, after which the
    // numbers go on with 2.
    editor.SetContent (
        "{\\rtf1\\ansi{\\fonttbl{\\f1\\fswiss{\\*\\panose 0207}Courier New;}}{\\colortbl;\\red255\\green0\\blue0;}"
        "{\\stylesheet{\\s0 Normal;}}{\\header Head\\par}"
        "\\pard\\qc{\\f1\\fs48\\cf1 Big}{\\super 2}{\\v hidden}{\\highlight1 x}\\par"
        "{\\listtext\\pard\\plain 1.\\tab}\\pard\\fi-360\\li720 one\\par"
        "{\\listtext\\pard\\plain \\'b7\\tab}\\pard\\fi-360\\li1080 sub\\par"
        "{\\listtext\\pard\\plain 2.\\tab}\\pard\\fi-360\\li720 two\\par"
        "{\\listtext\\pard\\plain a)\\tab}\\pard\\fi-360 three\\par"
        "\\pard\\trowd\\intbl a\\cell\\cell b\\cell\\row\\trowd\\intbl\\cell c\\cell\\row\\pard end\\page }");
    // Cells are joined by " | " and rows stand on lines of their own. An empty cell keeps its
    // place, so "a" and "b" have two bars between them. The page break at the end adds nothing.
    EXPECT_EQ (editor.GetContent (true), "Big2x\none\nsub\ntwo\nthree\na |  | b\n | c\nend");
    const std::string rtf = editor.GetContent ();
    // The item "three" has a first line indent of -360 and no left indent in the input. It comes
    // out with \li360, so that its number does not stick out of the margin.
    for (const char* const part :
         {"Courier New;", "\\qc", "\\fs48\\cf1 Big", "\\super\\cf0 2", "\\highlight1 x", "{\\pntext\\f0 1.\\tab}",
          "\\li1080 sub", "{\\pntext\\f0 2.\\tab}", "\\li360 three"})
        EXPECT_NE (rtf.find (part), std::string::npos) << part << "\n" << rtf;
    editor.SetContent (rtf);
    EXPECT_EQ (editor.GetContent (), rtf);
}
