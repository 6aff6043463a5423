/*
 * Stands between the form and the Qt widget of one control. Create lets the form record the
 * control or has the derived class make the widget, which window_ then holds. SetField, called
 * after that, ties the control to its field and gives the widget the names that a screen reader
 * speaks. The operations on texts, buttons, lists, combo boxes, edits and tabs cast the widget to
 * the class they need. In the other direction FireChanged carries what the user does to the form's
 * handlers. Where the program changes the entries or the selection of lists and tabs, their
 * signals are blocked, so that this does not pass for the user's doing.
 */
#include "forms/form/CmCompoDataConn.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "forms/form/CmCompoDataButton.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "platform/ui/controls.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "ui/trees/CmActionPane.h"
#include "ui/windows/CuScreen.h"

#include <QButtonGroup>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QTabWidget>

#include <algorithm>
#include <ranges>

namespace
{
constexpr int noLimit = 250'000; // thousands of paths; in longer lines each key takes ever more time

// The Qt property that keeps the wanted limit at the edit itself, as maxLength can stand above it
// for a while.
constexpr char longestTyped[] = "longestTyped";

// Typing stops at the limit; what the program sets may be longer, and stays whole.
void applyLimit (QLineEdit& edit)
{
    const QVariant longest = edit.property (longestTyped);
    // With a limit of 10 and a set text of 15 letters, 15 are allowed. When the user deletes
    // three, the maximum falls to 12, and from 10 letters down it stays at 10.
    const int allowed =
        std::max (longest.isValid () ? longest.toInt () : noLimit, static_cast<int> (edit.text ().size ()));
    // Typing within the limit ends here, so the text is not set anew with each key.
    if (allowed == edit.maxLength ())
        return;
    // Qt sets the text anew with the limit, and moves the caret to its end.
    const int caret = edit.cursorPosition ();
    edit.setMaxLength (allowed);
    edit.setCursorPosition (caret);
}

void limit (QLineEdit& edit, int length)
{
    // Has to be read before the property is set. Only the first call connects the signal; later
    // ones just change the number that applyLimit reads.
    const bool isNew = !edit.property (longestTyped).isValid ();
    edit.setProperty (longestTyped, length > 0 ? length : noLimit);
    applyLimit (edit);
    if (isNew)
        QObject::connect (&edit, &QLineEdit::textChanged, &edit, [&edit] { applyLimit (edit); });
}

// Null for a combo box that cannot be edited, for an edit of several lines and for no window at
// all; callers test for it.
QLineEdit* lineOf (QWidget* window)
{
    if (auto* const box = dynamic_cast<QComboBox*> (window))
        return box->lineEdit ();
    return dynamic_cast<QLineEdit*> (window);
}

bool isTabStop (Qt::FocusPolicy policy)
{
    // The policies are sets of bits: StrongFocus and WheelFocus contain TabFocus, while ClickFocus
    // does not.
    return policy & Qt::TabFocus;
}
}

CmCompoDataConn::~CmCompoDataConn ()
{
    // The control owns its widget, so the widget goes with it even if its Qt parent lives on.
    DestroyWnd ();
}

void CmCompoDataConn::Create (std::string_view text, unsigned style, const QRect& place, QWidget* parent, int id)
{
    // When the form has taken the record, window_ stays null, and the operations that go through
    // On give their neutral answers from then on.
    if (owner_.RecordCreate (*this, text, place))
        return;
    QWidget* const window = MakeWindow (parent, style);
    // Set before the text, because SetWndText finds the widget through window_.
    window_ = window;
    isSorted_ = style & CmStyle::Sorted;
    window->setGeometry (place);
    platform::setControlId (*window, id);
    if (!text.empty ())
        SetWndText (text);
    // Without the style the widget leaves the Tab order but can still be clicked into. One that
    // takes no focus at all is left as it is, since ClickFocus would give it some.
    if (!(style & CmStyle::TabStop) && isTabStop (window->focusPolicy ()))
        window->setFocusPolicy (Qt::ClickFocus);
    window->setVisible (!(style & CmStyle::Hidden));
}

void CmCompoDataConn::DestroyWnd ()
{
    if (window_)
        window_->blockSignals (true); // tabs and lists would tell that they lose their entries
    // The QPointer turns null when the widget dies, here or with its Qt parent. So a second call,
    // or one after the page has gone, deletes nothing.
    delete window_;
}

// ---- Its field

void CmCompoDataConn::SetField (CmCompoDataField& field)
{
    // Kept even without a window, since FireChanged and PopupFieldMenu work with the field and not
    // with the widget.
    field_ = &field;
    if (!window_ || !field.variable || !HasTrait (Focus)) // the text between two dates speaks for itself
        return;
    NameParts (*field.variable);

    // The title leads to the first control, by the letter that it marks and for those who have the form read to them.
    const auto isTitle = [&field] (const CmCompoDataField& other)
    {
        // A field can have a second text of the same kind that shows only the required mark; that
        // one must not be taken for its title.
        return other.kind == CwSetVarItemKind::Title && other.textOwner == field.variable &&
               other.Main ()->GetWndText () != CwSetVarLayoutItem::RequiredMark;
    };
    const auto title = std::ranges::find_if (owner_.Fields (), isTitle);
    QLabel* label = nullptr;
    // A label has just one buddy, so only the first shown control of the field takes the title. A
    // later one would draw the title's letter away from it.
    if (field.FirstShown () == this && title != owner_.Fields ().end ())
        label = static_cast<CmCompoDataStatic*> (title->Main ())->GetControl ();
    else if (dynamic_cast<const QComboBox*> (window_.data ()))
    {
        // NameParts leaves combo boxes out, so one without a title label gets this hidden one,
        // whose text serves as its name.
        label = new QLabel (platform::toQt (SpokenName (*field.variable)), window_->parentWidget ());
        label->hide ();
    }
    if (!label)
        return;
    label->setBuddy (window_);
    // Labels lead only to what can have the focus itself, not to what passes it on to one of its parts.
    if (const QWidget* const part = window_->focusProxy (); part && window_->focusPolicy () == Qt::NoFocus)
        window_->setFocusPolicy (part->focusPolicy ());
}

void CmCompoDataConn::SetPartName (std::string_view name)
{
    partName_ = CuWithoutMnemonic (name);
}

// Takes the first name that is not empty: the title, or the description where there is no title,
// then the unseen title, the title of the field in front in the same row, the part name alone, and
// last the window's title or the variable's own name. A part name is added at the end: "Period"
// and "from" give "Period: from".
std::string CmCompoDataConn::SpokenName (const CwSetVarVar& variable) const
{
    std::string title = !variable.title.empty () ? CuPlainTitle (variable.title) : variable.description;
    if (title.empty ())
        title = CuPlainTitle (variable.unseenTitle);
    if (title.empty () && variable.sameRow == CwSetVarVar::SameRow::Yes) // it belongs to the one in front of it
    {
        // Ends as the last variable in front of this one. Fields without a variable, such as
        // separate texts, are passed over, and for the very first field it stays null.
        const CwSetVarVar* before = nullptr;
        for (const CmCompoDataField& field : owner_.Fields ())
        {
            if (field.variable == &variable)
                break;
            before = field.variable ? field.variable : before;
        }
        title = before ? CuPlainTitle (before->title) : "";
    }
    if (title.empty () && !partName_.empty ())
        return partName_;
    const bool isOwn = variable.config.starts_with ("__"); // the name of a variable that the program has made up
    if (title.empty ())
        title = isOwn ? platform::fromQt (window_->window ()->windowTitle ()) : variable.config;
    return partName_.empty () ? title : CuFormat ("[*]: [*]", title, partName_);
}

// What the eye sees as its title is its name for those who do not see it. Combo boxes have none: theirs would be read
// in place of what is chosen, and a label names them.
void CmCompoDataConn::NameParts (const CwSetVarVar& variable)
{
    // The window must exist; SetField and SetEnableLink test that before they call.
    const QString name = platform::toQt (SpokenName (variable));
    // A composite control hands the focus to one of its parts, and that part is what the user
    // meets, so it counts as the main one.
    QWidget* const main = window_->focusProxy () ? window_->focusProxy () : window_.data ();
    QList<QWidget*> parts = window_->findChildren<QWidget*> ();
    parts.push_front (window_);
    for (QWidget* const part : parts)
    {
        const auto* const button = dynamic_cast<const QAbstractButton*> (part);
        const bool hasName = !part->accessibleName ().isEmpty () || (button && !button->text ().isEmpty ());
        // A check box with a text of its own keeps it, since that says more than the field's
        // title. With a part name the button is named all the same, because its text does not tell
        // which of the field's controls it is.
        const bool isMain = part == main && (!button || !partName_.empty ()); // whatever the control calls it
        // Parts that cannot have the focus are left alone; otherwise a reader would speak the same
        // name for mere frames and inner areas.
        const bool canBeMet = part == window_ || part->focusPolicy () != Qt::NoFocus;
        if (canBeMet && (isMain || !hasName) && !dynamic_cast<const QComboBox*> (part))
            part->setAccessibleName (name);
    }
    if (auto* const pane = dynamic_cast<CmActionPane*> (window_.data ()))
        pane->NameButton (name);
}

// Tells the form in a fixed order: first the handler for the value, then the one for typed search
// text, then the one of the linked field. A control without a field, such as a no-value box that
// has only its link, reports just the last.
void CmCompoDataConn::FireChanged (CmCompoDataField* linked)
{
    if (field_)
    {
        // Checked before the handler runs, so that the handler already finds a field with a value.
        // SetCheck emits no clicked, so the box does not report a change of its own.
        if (field_->nullBox)
            field_->nullBox->SetCheck (true);
        owner_.CallDataOnChange (*field_, CmCompoDataChange::Value);
        if (field_->hasFindButtons)
            owner_.CallDataOnFindText (*field_, CmCompoDataFind::Typed);
    }
    if (linked)
        owner_.CallDataOnChange (*linked, CmCompoDataChange::Null);
}

bool CmCompoDataConn::PopupFieldMenu (QPoint place)
{
    if (!field_ || !field_->menuButton)
        return false;
    field_->menuButton->ShowMenuAt (place);
    return true;
}

bool CmCompoDataConn::KeyBefore (const QKeyEvent& key)
{
    // False lets the key go on to the widget. Only F1 is kept back, and only for controls with the
    // Help trait.
    if (!HasTrait (Help) || key.key () != Qt::Key_F1)
        return false;
    owner_.HandleHelpKey (variable_);
    return true;
}

// ---- Any window

std::string CmCompoDataConn::GetWndText () const
{
    return On<QWidget> (std::string (), [] (QWidget& window) { return platform::textOf (window); });
}

void CmCompoDataConn::SetWndText (std::string_view text)
{
    On<QWidget> (
        [text] (QWidget& window)
        {
            QLineEdit* const line = lineOf (&window);
            // Must be read before the text is set, which clears the mark in Qt. Setting the text
            // that is already there keeps what the user typed marked as typed; a different text
            // counts as the program's.
            const bool staysTyped = line && line->isModified () && platform::textOf (window) == text;
            // QLineEdit cuts a text at its maximum, so the maximum is raised first. With a limit
            // of 10, a text of 15 letters goes in whole, and applyLimit then brings the maximum
            // down to 15.
            if (line)
                line->setMaxLength (std::max (noLimit, static_cast<int> (text.size ())));
            if (auto* const box = dynamic_cast<CComboBoxExt*> (&window); box && box->isEditable ())
                box->SetText (text); // it would bring back what was typed when it is left
            else
                platform::setText (window, text);
            if (!line)
                return;
            applyLimit (*line); // the same text again is no change
            line->setModified (staysTyped);
        });
}

void CmCompoDataConn::ReplaceWndText (std::string_view text)
{
    // Without this, setting the same text would add an empty step to what Undo goes through.
    if (GetWndText () == text) // also one that the user could not type
        return;
    On<QWidget> (
        [this, text] (QWidget& window)
        {
            if (auto* const area = dynamic_cast<QPlainTextEdit*> (&window))
            {
                // An insertion through a cursor is one step for Undo, whereas setPlainText would
                // throw the history away.
                QTextCursor all (area->document ());
                all.select (QTextCursor::Document);
                return all.insertText (platform::toQt (text));
            }
            if (auto* const line = dynamic_cast<QLineEdit*> (&window))
            {
                // insert replaces the selection and keeps the history, but it obeys the maximum
                // length: of 15 letters only 10 arrive where 10 are allowed. The comparison below
                // notices that and sets the whole text, at the price of the history.
                line->selectAll ();
                line->insert (platform::toQt (text));
            }
            if (GetWndText () != text) // it is another control, or the user could not type as much
                SetWndText (text);
        });
}

void CmCompoDataConn::EnableWnd (bool on)
{
    On<QWidget> ([on] (QWidget& window) { window.setEnabled (on); });
}

void CmCompoDataConn::ShowWnd (bool on)
{
    On<QWidget> ([on] (QWidget& window) { window.setVisible (on); });
}

void CmCompoDataConn::MoveWnd (const QRect& place)
{
    On<QWidget> ([&place] (QWidget& window) { window.setGeometry (place); });
}

void CmCompoDataConn::SetWndRedraw (bool on)
{
    On<QWidget> ([on] (QWidget& window) { window.setUpdatesEnabled (on); });
}

void CmCompoDataConn::SetWndFocus ()
{
    On<QWidget> (
        [] (QWidget& window)
        {
            window.setFocus ();
            if (auto* const line = dynamic_cast<QLineEdit*> (&window))
                line->selectAll ();
            else if (auto* const edit = dynamic_cast<QPlainTextEdit*> (&window))
                edit->selectAll ();
        });
}

// For drawn buttons the text becomes the spoken name and the variable's title the description,
// which tells apart several buttons with the same tip. For other widgets the name from NameParts
// stays, and the text becomes the description.
void CmCompoDataConn::SetToolTip (std::string_view text)
{
    constexpr int longest = 32767; // milliseconds
    On<QWidget> (
        [this, text] (QWidget& window)
        {
            window.setToolTip (platform::toQt (CuTipText (platform::readable (text))));
            window.setToolTipDuration (longest);
            const bool isButton = dynamic_cast<const CmDrawnButton*> (&window);
            if (isButton)
                window.setAccessibleName (platform::toQt (text));
            // A form may have several buttons that say the same. Without any description the tip would be read.
            const std::string more = isButton && variable_ ? CuPlainTitle (variable_->title) : std::string (text);
            window.setAccessibleDescription (platform::toQt (more.empty () ? " " : more));
        });
}

// ---- Buttons

bool CmCompoDataConn::GetCheck () const
{
    return On<QAbstractButton> (false, [] (QAbstractButton& button) { return button.isChecked (); });
}

void CmCompoDataConn::SetCheck (bool on)
{
    On<QAbstractButton> (
        [on] (QAbstractButton& button)
        {
            // A group keeps one of its buttons checked; a field without a value has none.
            QButtonGroup* const group = button.group ();
            if (group)
                group->setExclusive (false);
            button.setChecked (on);
            if (group)
                group->setExclusive (true);
        });
    // A check set by the program sends no clicked, so the handler that renews the tip does not
    // run, and the tip would still tell the old state.
    if (auto* const button = dynamic_cast<CmCompoDataButton*> (this))
        button->UpdateTip ();
}

void CmCompoDataConn::SetButtonIcon (const QIcon& icon)
{
    On<CmIconButton> ([&icon] (CmIconButton& button) { button.SetIcons (icon); });
}

void CmCompoDataConn::SetButtonFlag (bool flat)
{
    On<CmIconButton> ([flat] (CmIconButton& button) { button.SetFlat (flat); });
}

void CmCompoDataConn::SetButtonMark (int mark)
{
    using Mode = CmIconButton::Mode;
    On<CmIconButton> (
        [mark] (CmIconButton& button) {
            // Values other than 1 and 2 give the normal look, so 0 takes a mark back.
            button.SetMode (mark == 1 ? Mode::Picture : mark == 2 ? Mode::Calm : Mode::Normal);
        });
}

// ---- Lists

int CmCompoDataConn::LbAddString (std::string_view text, int data)
{
    return On<QListWidget> (
        0,
        [&] (QListWidget& list)
        {
            // The first entry of a list can become its current one, which would otherwise be told
            // as a choice of the user.
            const QSignalBlocker quiet (list);
            auto* const item = new QListWidgetItem (platform::toQt (text));
            item->setData (Qt::UserRole, data);
            int place = list.count ();
            if (isSorted_)
            {
                const auto items = std::views::iota (0, place);
                // Finds the place by halving, which needs a list that is in order already. "Carl"
                // goes between "Anna" and "Emil": only "Anna" stands before it, so the place is 1.
                // An equal entry counts as standing before, so the new one comes after it.
                const auto standsBefore = [&] (int other) { return CuStrICmp (LbGetText (other), text) <= 0; };
                place = static_cast<int> (std::ranges::partition_point (items, standsBefore) - items.begin ());
            }
            list.insertItem (place, item);
            return place;
        });
}

int CmCompoDataConn::LbGetCount () const
{
    return On<QListWidget> (0, [] (QListWidget& list) { return list.count (); });
}

// Qt also has a current item, which need not be selected.
int CmCompoDataConn::LbGetCurSel () const
{
    // The answer is 0 without a list, as in a form that is only measured, but -1 in a list where
    // nothing is selected.
    return On<QListWidget> (0,
                            [] (QListWidget& list)
                            {
                                const auto selected = list.selectedItems ();
                                return selected.isEmpty () ? -1 : list.row (selected.front ());
                            });
}

int CmCompoDataConn::LbGetItemData (int item) const
{
    // Here too the two cases differ: 0 without a list, -1 for an item that the list does not have.
    return On<QListWidget> (0,
                            [item] (QListWidget& list)
                            {
                                const QListWidgetItem* const found = list.item (item);
                                return found ? found->data (Qt::UserRole).toInt () : -1;
                            });
}

std::string CmCompoDataConn::LbGetText (int item) const
{
    return On<QListWidget> (std::string (),
                            [item] (QListWidget& list)
                            {
                                const QListWidgetItem* const found = list.item (item);
                                return found ? platform::fromQt (found->text ()) : std::string ();
                            });
}

void CmCompoDataConn::LbResetContent ()
{
    On<QListWidget> (
        [] (QListWidget& list)
        {
            // Clearing takes the selection away, and a handler that ran now would meet a list that
            // is just being emptied.
            const QSignalBlocker quiet (list);
            list.clear ();
        });
}

void CmCompoDataConn::LbSetCurSel (int item)
{
    On<QListWidget> (
        [item] (QListWidget& list)
        {
            const QSignalBlocker quiet (list);
            list.setCurrentRow (item);
            // Row -1 takes away the current item; the selection is cleared as well, because
            // LbGetCurSel goes by the selection.
            if (item < 0)
                list.clearSelection ();
            else
                list.scrollToItem (list.item (item));
            list.viewport ()->update ();
        });
}

void CmCompoDataConn::LbSetTopIndex (int item)
{
    On<QListWidget> ([item] (QListWidget& list)
                     { list.scrollToItem (list.item (item), QListWidget::PositionAtTop); });
}

bool CmCompoDataConn::ClbGetCheck (int item) const
{
    return On<QListWidget> (false, [item] (QListWidget& list)
                            { return list.item (item) && list.item (item)->checkState () == Qt::Checked; });
}

void CmCompoDataConn::ClbSetCheck (int item, bool on)
{
    On<QListWidget> (
        [item, on] (QListWidget& list)
        {
            // A change of the check state emits itemChanged, which would look like a click of the
            // user.
            const QSignalBlocker quiet (list);
            if (list.item (item))
                list.item (item)->setCheckState (on ? Qt::Checked : Qt::Unchecked);
            list.viewport ()->update ();
        });
}

// ---- Combo boxes

int CmCompoDataConn::CbAddString (std::string_view text, int data)
{
    return On<CComboBoxExt> (0, [&] (CComboBoxExt& box) { return box.AddString (text, data); });
}

int CmCompoDataConn::CbFindStringExact (std::string_view text) const
{
    return On<CComboBoxExt> (-1,
                             [text] (CComboBoxExt& box)
                             {
                                 // Goes from the end to the front, so of several equal entries the
                                 // last one is found. If none fits, the count runs down to -1,
                                 // which is the answer.
                                 int item = box.count () - 1;
                                 while (item >= 0 && !CuStrIEqual (platform::fromQt (box.itemText (item)), text))
                                     --item;
                                 return item;
                             });
}

int CmCompoDataConn::CbFindData (int data) const
{
    return On<CComboBoxExt> (-1,
                             [data] (CComboBoxExt& box)
                             {
                                 for (const auto& record : box.Records ())
                                     if (record->id == data) // which typing may have hidden
                                         box.ShowItem (*record);
                                 // The count is read only now, because ShowItem may have brought
                                 // an entry back. As above, the last match wins, and -1 means
                                 // none.
                                 int item = box.count () - 1;
                                 while (item >= 0 && box.GetItemId (item) != data)
                                     --item;
                                 return item;
                             });
}

int CmCompoDataConn::CbGetCount () const
{
    return On<CComboBoxExt> (0, [] (CComboBoxExt& box) { return box.count (); });
}

int CmCompoDataConn::CbGetCurSel () const
{
    // Gives 0 without a combo box, but -1 in one where no entry is chosen.
    return On<CComboBoxExt> (0, [] (CComboBoxExt& box) { return box.currentIndex (); });
}

int CmCompoDataConn::CbGetItemData (int item) const
{
    return On<CComboBoxExt> (0, [item] (CComboBoxExt& box) { return box.GetItemId (item); });
}

std::string CmCompoDataConn::CbGetLBText (int item) const
{
    return On<CComboBoxExt> (std::string (),
                             [item] (CComboBoxExt& box) { return platform::fromQt (box.itemText (item)); });
}

void CmCompoDataConn::CbLimitText (int length)
{
    // lineOf finds the edit of an editable combo box as well as a plain one, which is why
    // EditLimitText can pass its call on to here.
    if (QLineEdit* const line = lineOf (window_))
        limit (*line, length);
}

void CmCompoDataConn::CbResetContent ()
{
    On<CComboBoxExt> ([] (CComboBoxExt& box) { box.ResetContent (); });
}

void CmCompoDataConn::CbSetCurSel (int item)
{
    On<CComboBoxExt> (
        [item] (CComboBoxExt& box)
        {
            box.setCurrentIndex (item);
            // In an editable box the typed text can stay when no entry is chosen, so it is emptied
            // too.
            if (item < 0)
                box.SetText ("");
        });
}

// ---- Edits: a letter of the window can be several of the program's

namespace
{
// Converts the text in front of the place and measures it. If "ä" takes two bytes in the program's
// text, place 1 in "äb" becomes 2.
int placeInText (const QString& shown, int place)
{
    return static_cast<int> (platform::fromQt (shown.left (place)).size ());
}

int placeInWindow (std::string_view text, int place)
{
    // Zero and negative places pass unchanged, so that EditSetSel can still tell a missing end
    // from a real one. A place behind the end becomes the end, since substr stops there.
    return place <= 0 ? place
                      : static_cast<int> (platform::toQt (text.substr (0, static_cast<std::size_t> (place))).size ());
}
}

CmCompoDataConn::Range CmCompoDataConn::EditGetSel () const
{
    const auto inText = [] (const QString& shown, int start, int end) {
        return Range {placeInText (shown, start), placeInText (shown, end)};
    };
    // Without a selection both ends are the place of the caret, so an empty range still tells
    // where the user is.
    if (const QLineEdit* const line = lineOf (window_))
        return line->hasSelectedText () ? inText (line->text (), line->selectionStart (), line->selectionEnd ())
                                        : inText (line->text (), line->cursorPosition (), line->cursorPosition ());
    return On<QPlainTextEdit> (Range (),
                               [&inText] (QPlainTextEdit& edit)
                               {
                                   const QTextCursor at = edit.textCursor ();
                                   return inText (edit.toPlainText (), at.selectionStart (), at.selectionEnd ());
                               });
}

// A negative start selects nothing and leaves the caret where it is; an end of -1 reaches to the
// end of the text. In a text of 8 bytes {3, -1} becomes {3, 8}, and {5, 2} is turned round to {2,
// 5}.
void CmCompoDataConn::EditSetSel (Range range)
{
    const std::string text = GetWndText ();
    const bool isNone = range.start < 0;
    if (range.end == -1) // as far as the text goes
        range.end = static_cast<int> (text.size ());
    if (!isNone && range.end >= 0 && range.end < range.start)
        std::swap (range.start, range.end);
    // Comes after the other steps because they count in the program's text; from here on the
    // places are those of the window.
    range = {placeInWindow (text, range.start), placeInWindow (text, range.end)};
    if (QLineEdit* const line = lineOf (window_))
    {
        line->deselect ();
        if (!isNone)
            line->setCursorPosition (range.start);
        if (!isNone && range.end > range.start)
            line->setSelection (range.start, range.end - range.start);
    }
    On<QPlainTextEdit> (
        [&range, isNone] (QPlainTextEdit& edit)
        {
            // Qt counts the end of the last paragraph as a character, so an empty document has one
            // and its last valid place is 0. setPosition refuses places beyond that.
            const int last = edit.document ()->characterCount () - 1;
            QTextCursor at = edit.textCursor ();
            at.setPosition (isNone ? at.position () : std::min (range.start, last));
            // The first setPosition has put the anchor at the start, and KeepAnchor stretches the
            // selection from there. The start was limited to last, so the lower bound of clamp
            // cannot exceed the upper one.
            if (!isNone)
                at.setPosition (std::clamp (range.end, at.position (), last), QTextCursor::KeepAnchor);
            edit.setTextCursor (at);
            edit.ensureCursorVisible ();
        });
}

void CmCompoDataConn::EditLimitText (int length)
{
    CbLimitText (length);
}

// ---- Tabs

int CmCompoDataConn::TabGetCurSel () const
{
    // As with the other kinds, 0 stands for no window, while a tab control without tabs gives -1.
    return On<QTabWidget> (0, [] (QTabWidget& tabs) { return tabs.currentIndex (); });
}

int CmCompoDataConn::TabGetItemCount () const
{
    return On<QTabWidget> (0, [] (QTabWidget& tabs) { return tabs.count (); });
}

void CmCompoDataConn::TabInsertItem (int place, std::string_view text)
{
    On<QTabWidget> (
        [&] (QTabWidget& tabs)
        {
            // The first tab becomes the current one by itself, and currentChanged would reach the
            // form while the tabs are still being filled.
            const QSignalBlocker quiet (tabs);
            // The page is an empty widget that the tab control takes over and deletes with itself.
            tabs.insertTab (place, new QWidget, platform::toQt (text));
        });
}

void CmCompoDataConn::TabSetCurSel (int place)
{
    On<QTabWidget> (
        [place] (QTabWidget& tabs)
        {
            // The program's own choice of a tab is not told to the form; a caller that wants its
            // handlers to run must see to that itself.
            const QSignalBlocker quiet (tabs);
            tabs.setCurrentIndex (place);
        });
}
