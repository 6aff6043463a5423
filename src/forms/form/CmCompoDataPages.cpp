// Pages, scrolling and the focus.
//
// The form's frame holds one frame for each page, of which one is visible. A page that is higher than the form's frame
// moves up and down in there. It remembers which of its controls had the focus last.
#include "base/CuText.h"
#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"
#include "ui/messages/CwMsgBox.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>

int CmCompoData::CurrentPage () const
{
    // Tabs win over a page list. With neither of them the form has no pages, and AllPages stands
    // for the whole of it.
    return tabs_ ? tabs_->TabGetCurSel () : pageList_ ? pageList_->LbGetCurSel () : AllPages;
}

int CmCompoData::PageCount () const
{
    return tabs_ ? tabs_->TabGetItemCount () : pageList_ ? pageList_->LbGetCount () : 0;
}

void CmCompoData::SelectPage (int page)
{
    if (tabs_)
        tabs_->TabSetCurSel (page);
    else if (pageList_ && page < pageList_->LbGetCount ()) // tabs also stay where they are
        pageList_->LbSetCurSel (page);
    ShowSelectedPage ();
}

void CmCompoData::ShowPage (int page)
{
    if (isMeasureOnly_)
        return;
    // Stays null when no frame matches; scrolling and focus code below must cope with that.
    currentPane_ = nullptr;
    int place = 0;
    for (CmCompoDataField& field : fields_)
        if (field.kind == CwSetVarItemKind::Frame && field.Main () != formFrame_)
        {
            // The number of a page is its place among the frames in fields_, the form's own frame
            // not counted. For page 1 the first frame compares 0 and is hidden, the second
            // compares 1 and is shown. A negative page counts as 0.
            const bool isCurrent = place++ == std::max (page, 0);
            field.Main ()->ShowWnd (isCurrent);
            if (isCurrent)
                currentPane_ = &field;
        }
    // Needs the new currentPane_, and must precede the focus, because ScrollIntoView relies on the
    // bar being up to date.
    UpdateScrollBar ();

    if (IsChoosingPageByKey ())
        return;
    CmCompoDataConn* control = currentPane_ ? currentPane_->lastFocused : nullptr;
    const QWidget* const pane = currentPane_ ? currentPane_->Main ()->Window () : nullptr;
    const QWidget* const last = control ? control->Window () : nullptr;
    // Fields of other pages may have disabled or hidden it meanwhile: letters would go to a button below the form.
    if (pane && !(last && last->isEnabledTo (pane) && last->isVisibleTo (pane)))
        control = FirstControl (*currentPane_);
    // A form that is not active must not pull the focus to itself. FocusControl fails when the
    // page has nothing to focus; then the default button, the tabs, the page list and at last the
    // window take it, so that keys still arrive in the form.
    if (!IsFormActive () || FocusControl (control))
        return;
    for (CmCompoDataConn* const other : {defaultButton_, tabs_, pageList_})
        if (other)
            return other->SetWndFocus ();
    window_->setFocus ();
}

// Whoever goes through the pages with the arrow keys stays at their names: the next key would change a field.
bool CmCompoData::IsChoosingPageByKey () const
{
    const QWidget* const focus = QApplication::focusWidget ();
    const CmCompoDataConn* const pages = tabs_ ? tabs_ : pageList_;
    // A pressed mouse button means that the page was clicked, and then the focus may move into it.
    // The focus can also sit in a child of the control, hence the look at the parent.
    return focus && pages && QApplication::mouseButtons () == Qt::NoButton &&
           (focus == pages->Window () || focus->parentWidget () == pages->Window ());
}

void CmCompoData::ShowField (CmCompoDataField& field)
{
    // The page goes first: selecting it may set the focus to the control used there last, which
    // the next step then overrides.
    if (field.page != AllPages)
        SelectPage (field.page);
    FocusControl (field.FocusPlace ());
}

// ---- Scrolling

void CmCompoData::UpdateScrollBar ()
{
    auto* const bar = scrollBar_ ? static_cast<QScrollBar*> (scrollBar_->Window ()) : nullptr;
    if (!bar)
        return;
    const int visible = formFrame_->Window ()->height ();
    const int whole = currentPane_ ? currentPane_->Main ()->Window ()->height () : 0;
    // A frame without a height yet hides nothing, so no bar appears before there is a layout.
    const int hidden = visible > 0 ? whole - visible : 0;
    bar->setVisible (hidden > 0);
    // Beyond this point there is a current page, and the division below cannot be by zero.
    if (hidden <= 0)
        return;
    constexpr int step = 20;
    // A scrolled page lies above its frame: at y = -60 its first 60 pixels are hidden and the bar
    // belongs at 60.
    const int top = -currentPane_->Main ()->Window ()->y ();
    // Set before the value, which QScrollBar limits to the range it has at that moment.
    bar->setRange (0, hidden);
    bar->setPageStep (visible);
    // With 400 pixels visible, a page of 500 hides 100 and gets a step of 20 * 500 / 100 = 100,
    // all of it at once. A page of 1200 hides 800 and gets 30.
    bar->setSingleStep (step * whole / hidden); // few steps for the little that a page is too high
    bar->setValue (top);
}

void CmCompoData::ScrollPage (int top)
{
    if (QWidget* const pane = currentPane_ ? currentPane_->Main ()->Window () : nullptr)
        pane->move (pane->x (), -top);
}

bool CmCompoData::ScrollByWheel (QWheelEvent& event)
{
    QWidget* const bar = scrollBar_ ? scrollBar_->Window () : nullptr;
    if (!bar || !bar->isVisible ())
        return false;
    QCoreApplication::sendEvent (bar, &event);
    event.accept (); // also at its end
    return true;
}

void CmCompoData::ScrollIntoView (CmCompoDataConn& control, const QWidget* window)
{
    QWidget* const pane = currentPane_ ? currentPane_->Main ()->Window () : nullptr;
    if (!window)
        window = control.Window ();
    // Controls outside the current page, such as buttons below the form, neither scroll it nor
    // become its last focused one.
    if (!pane || !window || !pane->isAncestorOf (window))
        return;
    // Recorded even if nothing has to scroll: ShowPage and CurrentField go by it.
    currentPane_->lastFocused = &control;
    auto* const bar = static_cast<QScrollBar*> (scrollBar_->Window ());
    if (!bar->isVisible ())
        return;
    const int visible = formFrame_->Window ()->height ();
    // The position is relative to the page and so does not change with scrolling. The height is
    // limited to what is visible, so that a window higher than the frame shows its top.
    const int top = window->mapTo (pane, QPoint ()).y (), height = std::min (window->height (), visible);
    // Moves no further than necessary. With 400 visible and the bar at 0, a window at 500 with
    // height 30 sets it to 130; going back to one at 100 sets it to 100.
    if (top + height > bar->value () + visible)
        bar->setValue (top + height - visible);
    else if (top < bar->value ())
        bar->setValue (top);
}

// ---- The focus

CmCompoDataConn* CmCompoData::ControlOf (const QWidget* window) const
{
    // The focus may be in an inner widget of a control, so the search climbs until a parent
    // belongs to one. It ends at the form's window; a null window finds nothing.
    for (; window && window != window_; window = window->parentWidget ())
        for (const auto& control : controls_)
            if (control->Window () == window)
                return control.get ();
    return nullptr;
}

void CmCompoData::OnFocus (const QWidget* window)
{
    CmCompoDataConn* const control = ControlOf (window);
    if (control && control->HasTrait (CmCompoDataConn::Focus))
        ScrollIntoView (*control, window);
}

// Where the form is not in sight yet, the control gets the focus when it comes.
bool CmCompoData::FocusControl (CmCompoDataConn* control)
{
    // False tells ShowPage to look for another place for the focus.
    if (!control || !control->Window ())
        return false;
    if (IsFormActive ())
        control->SetWndFocus ();
    else
        ScrollIntoView (*control);
    return true;
}

// Where people begin to type. Fields can say that they are left out; when all of a page do, the first one is taken.
CmCompoDataConn* CmCompoData::FirstControl (const CmCompoDataField& page) const
{
    using SkipFocus = CwSetVarVar::SkipFocus;
    // Compared by address: the page must be an element of fields_ and not a copy, because the loop
    // starts right behind it. The fields of a page follow its frame, up to the next frame.
    const auto start = std::ranges::find_if (fields_, [&page] (const auto& field) { return &field == &page; });
    const CmCompoDataField* first = nullptr;
    for (auto field = std::next (start); field != fields_.end () && field->kind != CwSetVarItemKind::Frame; ++field)
    {
        if (!field->variable || field->variable->kind->role != CwSetVarKind::Role::Field || !field->isEnabled ||
            !field->isVisible)
            continue;
        // IfNotEmpty skips a field that is already filled and takes it while it is empty.
        const SkipFocus skip = field->variable->skipFocus;
        const bool takes =
            skip == SkipFocus::No || (skip == SkipFocus::IfNotEmpty && GetValue (*field).value.empty ());
        // The first usable field is kept as a fallback until one takes the focus. If A always
        // declines, B is filled and set to IfNotEmpty, and C is No, the result is C; without C it
        // is A.
        if (takes || !first)
            first = &*field;
        if (takes)
            break;
    }
    return first ? first->FocusPlace () : nullptr;
}

const CmCompoDataField* CmCompoData::CurrentField () const
{
    // Goes by what the page remembers, not by the actual focus, so it still works while a button
    // below the form has it.
    const CmCompoDataConn* const control = currentPane_ ? currentPane_->lastFocused : nullptr;
    const auto has = [control] (const CmCompoDataField& field)
    { return std::ranges::find (field.controls, control) != field.controls.end (); };
    const auto found = std::ranges::find_if (fields_, has);
    return !control || found == fields_.end () ? nullptr : &*found;
}

void CmCompoData::FocusField (std::optional<int> page, std::string_view variable)
{
    CmCompoDataField* const field = variable.empty () ? nullptr : FindField (variable); // texts need no name
    if (!page && !field)
        return;
    // Once set here it stays set, so that the code around a busy stretch can tell that the focus
    // was moved meanwhile.
    hasHandlerFocused_ |= IsBusy ();
    // A named field decides the page, even if another one was passed along.
    if (const int wanted = field ? field->page : *page; wanted != AllPages)
        SelectPage (wanted);
    if (field)
        FocusControl (field->FocusPlace ());
}

// ---- Keys

bool CmCompoData::HandleKey (QWidget* window, const QKeyEvent& key)
{
    // The control itself comes first and can keep a key from the form.
    if (CmCompoDataConn* const control = ControlOf (window); control && control->KeyBefore (key))
        return true;
    const bool hasControl = key.modifiers () & Qt::ControlModifier, hasShift = key.modifiers () & Qt::ShiftModifier;
    if (hasControl && (key.key () == Qt::Key_Tab || key.key () == Qt::Key_Backtab))
    {
        // Going back is done by adding count - 1, which keeps the remainder from becoming
        // negative: from page 0 of 3, (0 + 2) % 3 is 2. Without pages the key is used up all the
        // same. Qt reports Shift+Tab as Key_Backtab.
        const int count = PageCount (), step = hasShift ? count - 1 : 1;
        if (count > 0)
            SelectPage ((CurrentPage () + step) % count);
        return true;
    }
    const bool isUp = hasControl && key.key () == Qt::Key_Up, isDown = hasControl && key.key () == Qt::Key_Down;
    if (!isUp && !isDown && !(hasShift && key.key () == Qt::Key_Return))
        return false;
    // Ctrl+Up goes back; Ctrl+Down and Shift+Return go forward.
    GoToRequiredField (isUp);
    return true;
}

void CmCompoData::HandleHelpKey (const CwSetVarVar* variable)
{
    // The field's own topic comes before that of the form. The message appears only when neither
    // exists and hasFieldHelp_ is set.
    if (variable && !variable->helpFile.empty ())
        return ShowHelp (window_, variable->helpFile, variable->helpTopic);
    if (const auto help = GetHelpReference ())
        return ShowHelp (window_, help->first, help->second);
    if (hasFieldHelp_)
        CwMsgBox::Show (window_, CuPickText ({"Hinweis", "Information"}),
                        CuPickText ({"Für dieses Eingabefeld liegt kein Hilfstext vor.",
                                     "There is no help topic available for this control."}),
                        CwMsgBox::Information);
}

// The next field that must be filled in, or the one before, around the end of the form.
void CmCompoData::GoToRequiredField (bool backward)
{
    const CmCompoDataField* const current = CurrentField ();
    if (!current)
        return ShowSelectedPage ();
    std::vector<const CmCompoDataField*> required;
    std::size_t before = 0;
    for (const CmCompoDataField& field : fields_)
    {
        // Counts the required fields ahead of the current one. Taken before the push, it is also
        // the index of the current field if that one is required.
        if (&field == current)
            before = required.size ();
        if (field.variable && field.variable->isRequired && field.isEnabled && field.isVisible)
            required.push_back (&field);
    }
    const std::size_t count = required.size ();
    if (count == 0)
        return;
    // When the current field stands behind the last required one, before equals count and must not
    // be used as an index.
    const bool isRequired = before < count && required[before] == current;
    // With A, B and C required and B current, before is 1: forward gives 2, C, and backward (1 +
    // 2) % 3 = 0, A. From an optional field between B and C, before is 2: forward gives C,
    // backward (2 + 2) % 3 = 1, B. A single required field leads back to itself.
    const CmCompoDataField& next = *required[(backward ? before + count - 1 : before + isRequired) % count];
    FocusField (next.page, next.variable->config);
}
