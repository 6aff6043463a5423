/*
 * Puts a toolbar above a rich text editor and keeps the two in step. Clicks and the keys that
 * keyBefore catches end in Use, which has the inner editor do the work and gives it the focus
 * back. Changes there come back through textChanged to UpdateToolbar, which also asks the history
 * for the names of the next steps; the editor therefore sets the current action around its work,
 * so that it is known when the signal arrives. Text goes in by SetContent, which clears the
 * history, and out by GetContent as rich or plain text.
 */
#include "ui/texts/CmScriptRichEditCtrl.h"

#include "base/CuFormat.h"
#include "platform/ui/controls.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "ui/texts/CuRichText.h"
#include "ui/windows/CuClipboard.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTextEdit>
#include <QTextList>

#include <algorithm>
#include <vector>

namespace
{
// Names of clipboard formats. marker goes along with text copied from here; without it or
// NativeKeys, insertFromMimeData takes only the plain text, so that foreign formats stay out.
constexpr char marker[] = "Morvane RichEdit Extension", richText[] = "Rich Text Format";

struct ToolLook
{
    int icon, disabledIcon;
    bool startsGroup;
    CuText text;
};
// Indexed by Tool, so the order here has to be that of its values. A disabledIcon of 0 stands for
// none, and startsGroup widens the gap before the tool.
constexpr ToolLook looks[] = {
    {2573, 0, false, {"Fett (Strg+Umschalt+F)", "Bold (Ctrl+Shift+F)"}},
    {2574, 0, false, {"Kursiv (Strg+Umschalt+K)", "Italic (Ctrl+Shift+K)"}},
    {2575, 0, false, {"Unterstrichen (Strg+Umschalt+U)", "Underlined (Ctrl+Shift+U)"}},
    {2576, 0, true, {"Einzug verkleinern", "Decrease indentation"}},
    {2577, 0, false, {"Einzug vergrößern", "Increase indentation"}},
    {2578, 0, true, {"Liste", "List"}},
    {2579, 0, false, {"Nummerierung", "Numbering"}},
    {2580, 2587, true, {"Rückgängig (Strg+Z)", "Undo (Ctrl+Z)"}},
    {2581, 2588, false, {"Wiederholen (Strg+Y)", "Redo (Ctrl+Y)"}},
    {2582, 2585, true, {"Ausschneiden (Strg+X)", "Cut (Ctrl+X)"}},
    {2583, 2586, false, {"Kopieren (Strg+C)", "Copy (Ctrl+C)"}},
    {2584, 0, false, {"Einfügen (Strg+V)", "Paste (Ctrl+V)"}},
};
constexpr int toolSize = 22, toolStep = 24, groupStep = 32, rowStep = 23;

// What undoing would take back.
enum class Action
{
    Other, // has no name
    Typing,
    Delete,
    DragAndDrop,
    Cut,
    Paste
};
// Indexed by Action. The empty name of Other is not shown: UpdateToolbar takes the tool's own text
// instead.
constexpr CuText actionNames[] = {"",
                                  {"Eingabe", "Typing"},
                                  {"Löschen", "Delete"},
                                  {"Verschieben", "Drag&Drop"},
                                  {"Ausschneiden", "Cut"},
                                  {"Einfügen", "Paste"}};

// Knows what each step of the editor's history was.
class History
{
public:
    explicit History (const QTextDocument& document) : document_ (document) {}

    // To be called after each change of the document.
    void Note ()
    {
        // A higher number of steps means a new one, and what could be redone is gone with it. Say
        // actions_ holds Typing, Delete, Paste and one was undone, so current_ is 2: new typing
        // makes 3 steps, the list is cut to two and Typing appended. Typing that Qt joins to the
        // last step leaves the number as it is, and nothing is added.
        const auto steps = static_cast<std::size_t> (document_.availableUndoSteps ());
        if (!isMoving && steps > current_)
        {
            actions_.resize (current_);
            actions_.resize (steps, action);
        }
        current_ = steps;
    }

    Action Next (bool isUndo) const
    {
        // With n steps that can be undone, n - 1 is the next to undo and n the next to redo. At 0
        // the subtraction wraps around, which isThere catches before place is used.
        const std::size_t place = isUndo ? current_ - 1 : current_;
        const bool isThere = isUndo ? current_ > 0 : document_.isRedoAvailable ();
        return isThere && place < actions_.size () ? actions_[place] : Action::Other;
    }

    Action action = Action::Other; // what the user does now
    bool isMoving = false;         // along the history

private:
    const QTextDocument& document_;
    std::vector<Action> actions_;
    std::size_t current_ = 0;
};
}

class CmScriptRichEditCtrl::MyRichEdit : public QTextEdit
{
public:
    explicit MyRichEdit (CmScriptRichEditCtrl& owner) : QTextEdit (&owner), owner_ (owner), history_ (*document ())
    {
        setTabChangesFocus (true);
        setAcceptRichText (true);
        document ()->setIndentWidth (CuStuff::RichTextIndent);
    }

    Action NextAction (bool isUndo)
    {
        history_.Note ();
        return history_.Next (isUndo);
    }

    void Toggle (int tool)
    {
        const auto is = [tool] (const QTextCharFormat& format)
        {
            return tool == Bold     ? format.fontWeight () > QFont::Medium
                   : tool == Italic ? format.fontItalic ()
                                    : format.fontUnderline ();
        };
        // Only a selection that has the format throughout loses it; a mixed one gets it first, so
        // a second use takes it off. Merging touches this one property and leaves the others as
        // they are.
        const bool isOn = !HasAll (is);
        QTextCharFormat change;
        if (tool == Bold)
            change.setFontWeight (isOn ? QFont::Bold : QFont::Normal);
        else if (tool == Italic)
            change.setFontItalic (isOn);
        else
            change.setFontUnderline (isOn);
        mergeCurrentCharFormat (change);
    }

    void IndentBy (int pixels)
    {
        ForEachParagraph (
            [pixels] (QTextCursor& cursor)
            {
                QTextBlockFormat format;
                format.setLeftMargin (std::max (cursor.blockFormat ().leftMargin () + pixels, 0.0));
                cursor.mergeBlockFormat (format);
            });
    }

    void ToggleList (QTextListFormat::Style style)
    {
        const QTextList* const current = textCursor ().currentList ();
        const bool isOff = current && current->format ().style () == style;
        QTextListFormat format;
        format.setStyle (style);
        if (!isOff)
        {
            textCursor ().createList (format);
            return;
        }
        ForEachParagraph (
            [] (QTextCursor& cursor)
            {
                // Taking a paragraph out of its list means clearing its object index, and a merge
                // cannot clear a property; so the whole format is read, changed and set.
                QTextBlockFormat plain = cursor.blockFormat ();
                plain.setObjectIndex (-1);
                plain.setIndent (0);
                cursor.setBlockFormat (plain);
            });
    }

    void Step (bool isUndo)
    {
        // undo and redo emit textChanged, which leads to Note. Without the flag a redo, which
        // raises the number of steps, would pass for new work and lose the names behind it.
        history_.isMoving = true;
        isUndo ? undo () : redo ();
        history_.isMoving = false;
    }

    void ForgetHistory ()
    {
        // The old names stay in actions_, but Note sets current_ to 0, so the next new step cuts
        // them off.
        document ()->clearUndoRedoStacks ();
        document ()->setModified (false);
        history_.Note ();
    }

    void CopyText ()
    {
        if (!textCursor ().hasSelection ())
            return;
        CuStuff::CopyFormatsToClipboard (CuStuff::GetRichText (textCursor (), true), SelectedFormats ());
    }

    void CutText ()
    {
        CopyText ();
        Do (Action::Cut, [this] { textCursor ().removeSelectedText (); });
    }

protected:
    void focusInEvent (QFocusEvent* event) override
    {
        QTextEdit::focusInEvent (event);
        owner_.OnFocusPart0 ();
    }

    void keyPressEvent (QKeyEvent* event) override
    {
        const bool isDelete = event->key () == Qt::Key_Backspace || event->key () == Qt::Key_Delete;
        Do (isDelete ? Action::Delete : Action::Typing, [&] { QTextEdit::keyPressEvent (event); });
    }

    void dropEvent (QDropEvent* event) override
    {
        Do (Action::DragAndDrop, [&] { QTextEdit::dropEvent (event); });
    }

    QMimeData* createMimeDataFromSelection () const override
    {
        return platform::makeClipboardData (CuStuff::GetRichText (textCursor (), true), SelectedFormats ())
            .release ();
    }

    void insertFromMimeData (const QMimeData* source) override
    {
        const std::string rtf = platform::clipboardDataIn (*source, richText).value_or ("");
        const bool isOurs = platform::clipboardDataIn (*source, marker).has_value () || owner_.Has (NativeKeys);
        // A drop comes through here as well, from dropEvent, and keeps its name; everything else
        // is a paste, even if keyPressEvent has set Typing around it.
        Do (history_.action == Action::DragAndDrop ? Action::DragAndDrop : Action::Paste,
            [&]
            {
                if (isOurs && !rtf.empty ())
                    CuStuff::SetRichText (*this, rtf);
                else if (source->hasText ())
                    CuStuff::SetRichText (*this, platform::fromQt (source->text ()), CuStuff::PlainText);
            });
        ensureCursorVisible ();
    }

    bool canInsertFromMimeData (const QMimeData* source) const override { return source->hasText (); }

private:
    std::vector<platform::ClipboardFormat> SelectedFormats () const
    {
        return {{richText, CuStuff::GetRichText (textCursor ())}, {marker, "1"}};
    }

    template <class Work>
    void Do (Action action, Work work)
    {
        // The former action is put back afterwards, as the calls nest: a native paste key sets
        // Paste within Typing. The change signal comes while work runs, so the name has to stand
        // before.
        const Action outer = std::exchange (history_.action, action);
        work ();
        history_.action = outer;
    }

    // Whether all selected characters pass a test; without any, whether the next one will.
    template <class Test>
    bool HasAll (Test test) const
    {
        const QTextCursor cursor = textCursor ();
        if (!cursor.hasSelection ())
            return test (currentCharFormat ());
        // A fragment counts if it overlaps the selection: for 5 to 8, one from 0 to 5 ends before
        // it and one from 5 to 10 is tested. Empty paragraphs have no fragments, so a selection of
        // nothing but paragraph ends passes.
        const int start = cursor.selectionStart (), end = cursor.selectionEnd ();
        for (QTextBlock block = document ()->findBlock (start); block.isValid () && block.position () < end;
             block = block.next ())
            for (auto at = block.begin (); !at.atEnd (); ++at)
                if (const QTextFragment part = at.fragment ();
                    part.position () < end && part.position () + part.length () > start && !test (part.charFormat ()))
                    return false;
        return true;
    }

    template <class Change>
    void ForEachParagraph (Change change)
    {
        QTextCursor cursor = textCursor ();
        const int end = cursor.selectionEnd ();
        cursor.beginEditBlock ();
        // The end is included, unlike in HasAll: with no selection, start and end are both the
        // caret, and a caret at the start of its paragraph must still reach it. A paragraph at
        // whose start the selection ends is changed too. The edit block makes one undo step of
        // them all.
        for (QTextBlock block = document ()->findBlock (cursor.selectionStart ());
             block.isValid () && block.position () <= end; block = block.next ())
        {
            QTextCursor at (block);
            change (at);
        }
        cursor.endEditBlock ();
    }

    CmScriptRichEditCtrl& owner_;
    History history_;
};

CmScriptRichEditCtrl::CmScriptRichEditCtrl (QWidget* parent, unsigned options)
    : QWidget ((platform::startScreen (), parent)),
      options_ (options & ReadOnly ? options & ~Toolbar : options),
      edit_ (std::make_unique<MyRichEdit> (*this))
{
    edit_->setReadOnly (Has (ReadOnly));
    if (Has (ReadOnly)) // looks like all that cannot be changed
        edit_->viewport ()->setBackgroundRole (QPalette::Window);
    edit_->setLineWrapMode (Has (WordWrap) ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
    if (Has (Borderless))
        edit_->setFrameShape (QFrame::NoFrame);
    for (int i = 0; i < ToolCount; ++i)
    {
        const ToolLook& look = looks[i];
        tools_[i] = new CmIconButton (this, platform::iconOf (look.icon),
                                      look.disabledIcon ? platform::iconOf (look.disabledIcon) : QIcon ());
        CmIconButton& tool = *tools_[i];
        tool.SetFlat (true);
        tool.setToolTip (platform::toQt (CuPickText (look.text)));
        tool.setAccessibleName (tool.toolTip ());
        tool.setFocusPolicy (i == 0 ? Qt::TabFocus : Qt::NoFocus); // the arrow keys go on from the first one
        tool.setVisible (Has (Toolbar));
        connect (&tool, &QAbstractButton::clicked, this, [this, i] { Use (i); });
    }
    setFocusProxy (edit_.get ());
    platform::setTabOrder ({edit_.get (), tools_[0]});

    // Qt emits textChanged for formatting too, so OnContentChanged also hears of a word made bold.
    connect (edit_.get (), &QTextEdit::textChanged, this,
             [this]
             {
                 UpdateToolbar ();
                 OnContentChanged ();
             });
    connect (edit_.get (), &QTextEdit::selectionChanged, this, &CmScriptRichEditCtrl::UpdateToolbar);
    UpdateToolbar ();
}

CmScriptRichEditCtrl::~CmScriptRichEditCtrl () = default;

QTextEdit& CmScriptRichEditCtrl::GetEditor () const
{
    return *edit_;
}

void CmScriptRichEditCtrl::SetContent (std::string_view rtf)
{
    // The window's focus widget is asked, not hasFocus, which is false while another window is
    // active; someone who comes back finds the caret where it was.
    const bool isInUse = window ()->focusWidget () == edit_.get ();
    const int caret = isInUse ? edit_->textCursor ().position () : 0;
    if (rtf.empty ())
        edit_->clear ();
    else
        CuStuff::SetRichText (*edit_, rtf, CuStuff::InPlaceOfAll);
    edit_->ForgetHistory ();
    QTextCursor cursor (edit_->document ()); // a new one: the old one has the format of the old text
    // characterCount includes the end of the last paragraph: "abc" counts 4, so a caret from 10
    // goes to 3, and in an empty text to 0.
    cursor.setPosition (std::min (caret, edit_->document ()->characterCount () - 1));
    edit_->setTextCursor (cursor);
    edit_->ensureCursorVisible ();
    UpdateToolbar ();
}

std::string CmScriptRichEditCtrl::GetContent (bool isPlain) const
{
    return CuStuff::GetRichText (*edit_->document (), isPlain);
}

bool CmScriptRichEditCtrl::IsEmpty () const
{
    return edit_->document ()->isEmpty ();
}

// Numbers run on from id: with 100 and twelve tools, the control gets 100, the tools 101 to 112,
// the editor 113, and 114 comes back as the next free one. With 0 no number is given.
int CmScriptRichEditCtrl::SetControlIds (int id)
{
    if (id == 0)
        return 0;
    platform::setControlId (*this, id);
    for (CmIconButton* const tool : tools_)
        platform::setControlId (*tool, ++id);
    platform::setControlId (*edit_, ++id);
    return id + 1;
}

void CmScriptRichEditCtrl::Use (int tool)
{
    switch (tool)
    {
    case Bold:
    case Italic:
    case Underline: edit_->Toggle (tool); break;
    case Outdent:
    case Indent: edit_->IndentBy (tool == Indent ? CuStuff::RichTextIndent : -CuStuff::RichTextIndent); break;
    case Bullets: edit_->ToggleList (QTextListFormat::ListDisc); break;
    case Numbering: edit_->ToggleList (QTextListFormat::ListDecimal); break;
    case Undo:
    case Redo: edit_->Step (tool == Undo); break;
    case Cut: edit_->CutText (); break;
    case Copy: edit_->CopyText (); break;
    case Paste: edit_->paste (); break;
    }
    edit_->setFocus ();
}

void CmScriptRichEditCtrl::UpdateToolbar ()
{
    if (!Has (Toolbar))
        return;
    const auto showNext = [this] (Tool tool, const CuText& pattern)
    {
        const Action action = edit_->NextAction (tool == Undo);
        const CuText& name = actionNames[static_cast<int> (action)];
        const QString text = platform::toQt (action == Action::Other ? std::string (CuPickText (looks[tool].text))
                                                                     : CuFormat (pattern, CuPickText (name)));
        tools_[tool]->setToolTip (text);
        tools_[tool]->setAccessibleName (text);
    };
    showNext (Undo, {"Rückgängig: [*] (Strg+Z)", "Undo: [*] (Ctrl+Z)"});
    showNext (Redo, {"Wiederholen: [*] (Strg+Y)", "Redo: [*] (Ctrl+Y)"});
    tools_[Undo]->setEnabled (edit_->document ()->isUndoAvailable ());
    tools_[Redo]->setEnabled (edit_->document ()->isRedoAvailable ());
    for (const Tool tool : {Cut, Copy})
        tools_[tool]->setEnabled (edit_->textCursor ().hasSelection ());
}

void CmScriptRichEditCtrl::MoveAlongToolbar (const QWidget* from, int step)
{
    const auto at = std::ranges::find (tools_, from);
    // Disabled tools are passed over. From Numbering at 6, with nothing to undo or redo and
    // nothing selected, the right arrow passes 7 to 10 and stops at Paste, 11. At either end the
    // focus stays.
    for (auto place = at - tools_.begin () + step; place >= 0 && place < ToolCount; place += step)
        if (tools_[place]->isEnabled ())
            return tools_[place]->setFocus ();
}

// Sees a key before the control it is meant for; true means that it has been dealt with and must
// go no further.
bool CmScriptRichEditCtrl::keyBefore (QWidget* control, const QKeyEvent& key)
{
    const int code = key.key ();
    if (control != edit_.get ())
    {
        const bool isArrow = code == Qt::Key_Left || code == Qt::Key_Right;
        if (isArrow)
            MoveAlongToolbar (control, code == Qt::Key_Left ? -1 : 1);
        return isArrow;
    }
    const Qt::KeyboardModifiers held = key.modifiers ();
    const bool isBreak = (code == Qt::Key_Return || code == Qt::Key_Enter) && held & Qt::ShiftModifier;
    if (isBreak && !Has (ReadOnly) && !Has (NativeKeys)) // before the form takes it for a way to another field
    {
        edit_->insertPlainText (QString (QChar::LineSeparator));
        return true;
    }
    // AltGr comes as Ctrl and Alt on Windows, and characters such as @ must reach the editor. A
    // read-only editor handles its keys itself.
    if (Has (ReadOnly) || !(held & Qt::ControlModifier) || held & Qt::AltModifier)
        return false;
    if (held & Qt::ShiftModifier && (code == Qt::Key_F || code == Qt::Key_K || code == Qt::Key_U))
        Use (code == Qt::Key_F ? Bold : code == Qt::Key_K ? Italic : Underline);
    else if (Has (NativeKeys))
        return false;
    else
        switch (code)
        {
        case Qt::Key_Tab: edit_->insertPlainText (QStringLiteral ("\t")); break;
        case Qt::Key_C: Use (Copy); break;
        case Qt::Key_X: Use (Cut); break;
        case Qt::Key_V: Use (Paste); break;
        case Qt::Key_Z: Use (Undo); break;
        case Qt::Key_Y: Use (Redo); break;
        // These go on to the editor, which moves, selects and deletes by itself; keys with Ctrl
        // that are not listed end in default and are used up without effect.
        case Qt::Key_A:
        case Qt::Key_Backspace:
        case Qt::Key_Delete:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
        case Qt::Key_Home:
        case Qt::Key_End:
        case Qt::Key_Left:
        case Qt::Key_Right:
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_Control:
        case Qt::Key_Shift: return false;
        default: break; // nobody formats a text by accident
        }
    return true;
}

void CmScriptRichEditCtrl::LayOut ()
{
    if (!Has (Toolbar))
        return edit_->setGeometry (rect ());
    QPoint place;
    for (int i = 0; i < ToolCount; ++i)
    {
        if (i > 0)
        {
            const int step = looks[i].startsGroup ? groupStep : toolStep;
            // At a width of 300, Copy stands at 272 and ends at 294; Paste would end at 296 + 22 =
            // 318 and starts the second row at 0, 23. One row for all takes a width of 318.
            const bool fits = place.x () + step + toolSize <= width ();
            place = fits ? place + QPoint (step, 0) : QPoint (0, place.y () + rowStep);
        }
        tools_[i]->setGeometry ({place, QSize (toolSize, toolSize)});
    }
    const int top = place.y () + ToolbarHeight;
    edit_->setGeometry (0, top, width (), std::max (height () - top, 0));
}

void CmScriptRichEditCtrl::resizeEvent (QResizeEvent* event)
{
    QWidget::resizeEvent (event);
    LayOut ();
}

void CmScriptRichEditCtrl::changeEvent (QEvent* event)
{
    QWidget::changeEvent (event);
    // The tools are brought up to date once the control can be used again.
    if (event->type () == QEvent::EnabledChange && isEnabled ())
        UpdateToolbar ();
}
