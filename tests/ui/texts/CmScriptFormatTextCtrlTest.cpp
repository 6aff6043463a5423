// Formatted text as people use it who have no mouse, or no eyes for it.
#include "ui/texts/CmScriptFormatTextCtrl.h"

#include "base/CuFail.h"
#include "driver/UiDriver.h"
#include "platform/ui/text.h"
#include "settings/CwReg.h"
#include "ui/windows/CuClipboard.h"

#include <QAccessible>
#include <QLineEdit>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>
#include <QVBoxLayout>

#include <gtest/gtest.h>

#include <filesystem>

namespace
{
// Makes the scroll positions readable and notes the ids of clicked links. OnLinkClicked does not
// call the base class, so a click has no effect but this.
class Viewer : public CmScriptFormatTextCtrl
{
public:
    using CmScriptFormatTextCtrl::CmScriptFormatTextCtrl;

    std::vector<std::string> clicked;
    std::string next; // shown by the click

    int x () const { return horizontalScrollBar ()->value (); }
    int y () const { return verticalScrollBar ()->value (); }
    int lowest () const { return verticalScrollBar ()->maximum (); }

protected:
    void OnLinkClicked (const std::string& id) override
    {
        clicked.push_back (id);
        // Replaces the text while the control is still handling the click, so the control must not
        // go on using the element that was clicked.
        if (!next.empty ())
            SetText (next);
    }
};

// The link is hot element 0 and the button is hot element 1. The paragraphs between them push the
// button down: with 100 it lies far out of sight, with 0 or 1 it is near the top.
std::string page (int paragraphs)
{
    std::string markup = "<text><block><column><p>Read <link id='first'>this</link></p>";
    for (int i = 0; i < paragraphs; ++i)
        markup += "<p>line " + std::to_string (i) + "</p>";
    return markup + "<p><button id='last'>Go</button></p></column></block></text>";
}

class FormatTextCtrl : public testing::Test
{
protected:
    // Runs after the members are constructed, in the order of their declaration: the driver, the
    // viewer, then the window that wraps it. googletest makes a new fixture for each test, so none
    // sees the text or scroll position of another.
    FormatTextCtrl ()
    {
        CuSetLanguage (CuEnglish);
        viewer.resize (300, 200);
        viewer.show ();
        viewer.setFocus ();
    }

    const UiDriver user;
    Viewer viewer {nullptr};
    UiWindow window {&viewer};
};
}

TEST_F (FormatTextCtrl, scrollsByKeysAndWheel)
{
    viewer.SetText (page (100));
    window.key (Qt::Key_Down);
    EXPECT_EQ (viewer.y (), 40);
    window.key (Qt::Key_PageDown);
    // From 40 the page key goes to exactly one viewport height, so its step is that height less
    // 40, and a strip of the former page stays in view.
    EXPECT_EQ (viewer.y (), viewer.viewport ()->height ());
    window.key (Qt::Key_End);
    EXPECT_EQ (viewer.y (), viewer.lowest ());
    EXPECT_EQ (viewer.x (), 0);
    window.key (Qt::Key_Home);
    EXPECT_EQ (viewer.y (), 0);
    // The positions follow the sum of the turns, where each begun 120 counts as one step of 40.
    // After -60, -30 and -30 the sum is 120 and the position still 40; -15 more makes 135 and 80;
    // -360 makes 495 and 200. Turning back by 15 gives 480 and 160, by another 120 gives 360 and
    // 120.
    for (const auto& [turned, y] :
         {std::pair (-60, 40), std::pair (-30, 40), std::pair (-30, 40), std::pair (-15, 80), std::pair (-360, 200),
          std::pair (15, 160), std::pair (120, 120)})
    {
        QWheelEvent wheel ({50, 50}, viewer.mapToGlobal (QPointF (50, 50)), {}, {0, turned}, Qt::NoButton,
                           Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent (viewer.viewport (), &wheel);
        EXPECT_EQ (viewer.y (), y);
    }
    viewer.resize (300, 5000);
    // The window is now taller than the text, so nothing is left to scroll.
    EXPECT_EQ (viewer.lowest (), 0);
}

TEST_F (FormatTextCtrl, goesFromLinkToLink)
{
    viewer.SetText (page (100));
    // No link has the focus yet, so the key must not click the first one.
    window.key (Qt::Key_Return);
    EXPECT_TRUE (viewer.clicked.empty ());
    window.key (Qt::Key_Tab);
    window.key (Qt::Key_Return);
    window.key (Qt::Key_Tab);
    EXPECT_GT (viewer.y (), 0) << "the button is in view";
    window.key (Qt::Key_Space);
    EXPECT_EQ (viewer.clicked, (std::vector<std::string> {"first", "last"}));

    // A click may replace the text that the link was in.
    viewer.next = "<text><block><column><p>Done</p></column></block></text>";
    // Goes back from the button to the link. Its click brings in a text without links, so the
    // focused index must be dropped along with the old elements.
    window.key (Qt::Key_Tab, Qt::ShiftModifier);
    window.key (Qt::Key_Return);
    EXPECT_EQ (viewer.FocusedLink (), std::nullopt);
    EXPECT_EQ (viewer.Document ().HotCount (), 0);
}

// A window that opens gives its first field the focus as Tab does.
TEST_F (FormatTextCtrl, isReadFromItsStart)
{
    std::string lines;
    for (int i = 0; i < 100; ++i)
        lines += "<p>line</p>";
    // The last value is the link that should have the focus. A link at the top gets it, even one
    // too wide for the window. One that lies below 100 lines does not, since showing it would
    // scroll the beginning away.
    const std::tuple<std::string, std::string, std::optional<int>> cases[] = {
        {"", "here", 0}, {"", std::string (200, 'w'), 0}, {lines, "there", {}}};
    window.bringToFront ();
    for (const auto& [before, words, focused] : cases)
    {
        viewer.SetText ("<text><block><column breaklines='n'>" + before + "<p><link id='a'>" + words +
                        "</link></p></column></block></text>");
        // setFocus does nothing on a widget that already has the focus, so it is taken away first
        // to make the viewer receive it anew, with Tab as the reason.
        viewer.clearFocus ();
        viewer.setFocus (Qt::TabFocusReason);
        EXPECT_EQ (viewer.FocusedLink (), focused) << words;
        EXPECT_EQ (viewer.y (), 0) << words;
    }
}

TEST_F (FormatTextCtrl, followsTheMouse)
{
    viewer.SetText (page (0));
    // The place counts within the document. It serves as a point of the viewport because nothing
    // is scrolled.
    const QPoint link = viewer.Document ().Hot (0)->place.center ();
    QTest::mouseMove (viewer.viewport (), link);
    EXPECT_EQ (viewer.viewport ()->cursor ().shape (), Qt::PointingHandCursor);
    viewer.SetText (page (0)); // another text may have no link there
    // The cursor must go back to an arrow by SetText alone, as the mouse has not moved since.
    EXPECT_EQ (viewer.viewport ()->cursor ().shape (), Qt::ArrowCursor);
    QTest::mouseClick (viewer.viewport (), Qt::LeftButton, {}, link);
    QTest::mouseClick (viewer.viewport (), Qt::RightButton, {}, link);
    QTest::mouseClick (viewer.viewport (), Qt::LeftButton, {}, {1, 1});
    // One entry for three clicks: the right button and a click beside the link do not count.
    EXPECT_EQ (viewer.clicked, std::vector<std::string> {"first"});
}

TEST_F (FormatTextCtrl, copiesItsText)
{
    viewer.SetText (page (1));
    window.key (Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ (CuStuff::GetClipboardText (), "Read this\nline 0\nGo");
    // Registered first, because the menu opens while the event is being sent.
    user.expectMenu ("Copy text to clipboard");
    QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {});
    QCoreApplication::sendEvent (&viewer, &menu);
}

TEST_F (FormatTextCtrl, printsAsTheUserWantsIt)
{
    const QTemporaryDir folder;
    const std::string file = folder.filePath (QStringLiteral ("page.pdf")).toStdString ();
    viewer.SetText (page (1));
    user.expect ("Options for export of the displayed text",
                 [] (UiWindow& dialog)
                 {
                     dialog.press ("Print with black text on white background");
                     dialog.press ("OK");
                 });
    viewer.EditSettings ();
    // A fresh object shows that the choice was really stored and not just kept in the viewer.
    CmFormatTextSettings stored;
    stored.Load ("");
    EXPECT_TRUE (stored.isBlackAndWhite);

    user.expect ("Print",
                 [&] (UiWindow& dialog)
                 {
                     dialog.find<QLineEdit> ()->setText (QString::fromStdString (file));
                     dialog.press ("Print");
                 });
    window.key (Qt::Key_P, Qt::ControlModifier);
    EXPECT_TRUE (std::filesystem::exists (file));
    // Leaving the dialog by Escape must let Print return without a further window, since no other
    // is expected.
    user.expect ("Print", [] (UiWindow& dialog) { dialog.key (Qt::Key_Escape); });
    viewer.Print ();
}

TEST_F (FormatTextCtrl, canBeReadToPeople)
{
    viewer.SetText (page (1));
    QAccessibleInterface* const access = QAccessible::queryAccessibleInterface (&viewer);
    ASSERT_TRUE (access && access->textInterface ());
    QAccessibleTextInterface& text = *access->textInterface ();
    EXPECT_EQ (platform::fromQt (text.text (0, text.characterCount ())), "Read this\nline 0\nGo");
    // Offset 5 is the "t" of "this", the first letter of the link. The middle of its rectangle
    // must lead back to the same offset.
    const QRect letter = text.characterRect (5);
    EXPECT_EQ (text.offsetAtPoint (letter.center ()), 5);
    // The link and the button are the children, in the order of the text; the paragraphs are not
    // among them.
    ASSERT_EQ (access->childCount (), 2);
    EXPECT_EQ (access->child (0)->role (), QAccessible::Link);
    EXPECT_EQ (access->child (1)->text (QAccessible::Name), QStringLiteral ("Go"));
    access->child (1)->actionInterface ()->doAction (QAccessibleActionInterface::pressAction ());
    EXPECT_EQ (viewer.clicked, std::vector<std::string> {"last"});

    // The text interface from before is used again and must report the new text. The column is so
    // narrow that the words are broken over more than three lines, but these breaks must not
    // appear in what is read out.
    viewer.SetText ("<text><block><column fixed='30'><p>E-Mail to Z:\\home\\anna</p></column></block></text>");
    EXPECT_GT (viewer.Document ().Lines ().size (), 3u);
    EXPECT_EQ (platform::fromQt (text.text (0, text.characterCount ())), "E-Mail to Z:\\home\\anna")
        << "words that are broken stay whole";
}

TEST_F (FormatTextCtrl, showsWhatIsWrongWithAText)
{
    viewer.resize (900, 400); // or its lines are broken
    // A paragraph directly below text is not allowed, and it stands in the second line of the
    // markup, which the message has to name. The control shows the message as its document.
    viewer.SetText ("<text>\n  <p>x</p>\n</text>");
    EXPECT_EQ (viewer.horizontalScrollBar ()->maximum (), 0) << "it fits";
    viewer.resize (600, 200);
    const auto shown = viewer.Document ().ExportText ({});
    ASSERT_TRUE (shown);
    EXPECT_NE (shown->find ("Cannot display the assigned text."), shown->npos);
    EXPECT_NE (shown->find ("Error code 17801: Unknown element <p> in line 2"), shown->npos) << *shown;
    // The error has been shown, so nothing of it may stay behind for the next one to report.
    EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());
    // Blank text is no error and simply shows nothing.
    viewer.SetText (" \n");
    EXPECT_EQ (viewer.Document ().ExportText ({}), "");
}

TEST (FormatTextSettings, takeOnlyWhatMakesSense)
{
    const std::string key = "HKCU\\Software\\Morvane\\QTZ\\FormatText\\Settings";
    // Writes past Save, so that values can be stored which the class itself might not write. This
    // has to come after Save, which could overwrite them.
    const auto set = [&] (const char* name, std::uint32_t value)
    { CwReg::WriteValue (key, name, CwRegValue::FromNumber (value)); };
    CmFormatTextSettings changed;
    changed.left = {0, false};
    changed.lineBreaks = CmFormatTextSettings::LineBreaks::Pixels;
    changed.Save ("");
    set ("ClipboardPixel", 399);
    set ("ClipboardChars", 40);
    set ("PrintMarginTop", 0xFFFFFFFF);
    CmFormatTextSettings read;
    read.Load ("");
    // A margin of zero is a valid value and must not be mistaken for a missing one.
    EXPECT_EQ (read.left.value, 0);
    EXPECT_FALSE (read.left.isPercent);
    EXPECT_EQ (read.lineBreaks, changed.lineBreaks);
    // The stored 399 is not taken and 800 comes instead, while 40 characters are accepted as they
    // are. The margin of 0xFFFFFFFF comes back as 2.
    EXPECT_EQ (read.pixels, 800);
    EXPECT_EQ (read.characters, 40);
    EXPECT_EQ (read.top.value, 2);
}
