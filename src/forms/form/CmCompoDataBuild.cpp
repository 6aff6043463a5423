/*
 * Turns the laid-out items of a form into controls with windows, one after the other.
 * CreateControls drives it: layout and handlers come first, then MakeItems hands each item to the
 * code for its kind, and the button row and scroll bar follow. A field with a variable has its
 * value fetched, gets a record in the form's list, then its windows, and Finish shows the value
 * and adds what stands beside it. The steps share a running control number, the current page and
 * the current parent window, so the order of calls decides numbering, page and nesting.
 */
#include "forms/form/CmCompoDataBuild.h"

#include "forms/form/CmCompoDataButton.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataMenuButton.h"
#include "platform/ui/fonts.h"
#include "platform/ui/icons.h"
#include "platform/ui/oneLine.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "script/engine/CwScript.h"
#include "ui/windows/CuWindow.h"

#include <QLineEdit>

#include <algorithm>

namespace
{
using Kind = CwSetVarItemKind;

constexpr int textId = 65535; // of texts and frames, which have no number of their own
constexpr int customIcon = 2366, infoIcon = 2352;
}

// True only when layout, handlers, items and bindings have all succeeded. A failure still runs
// through the page selection below, but not through the checks and start events.
bool CmCompoData::CreateControls (bool canCancel, int firstId, bool withoutStartEvents)
{
    bool ok = false;
    {
        // The inner block ends the life of Busy and of the builder before CheckUse and
        // RunStartEvents are called.
        const Busy busy (*this);
        CmCompoDataBuild build (*this, firstId);
        if (Layout () && LoadHandlers ())
        {
            // A failed item skips BindHandlers but not the buttons and the scroll bar, which are
            // made in either case; only ok remembers the failure.
            ok = build.MakeItems () && BindHandlers ();
            build.MakeButtons (canCancel);
            build.MakeScrollBar ();
        }
        if (HasPages ())
            SelectPage (0);
        else
            ShowPage (0);
    }
    // A check-only run always gets here, other runs only with a log. A form that is merely
    // measured is left out.
    if (ok && !isMeasureOnly_ && (isCheckOnly_ || CuMsgSink::HasLog ()))
        CheckUse ();
    if (ok && !withoutStartEvents && !isMeasureOnly_ && !isCheckOnly_)
        RunStartEvents ();
    return ok;
}

// Walks the layout once. Frames change parent_ on the way, so an item has to come after the frame
// that is to hold it.
bool CmCompoDataBuild::MakeItems ()
{
    parent_ = form_.ParentWindow ();
    form_.FirstItem ();
    for (CwSetVarItemView item; form_.NextItem (item);)
    {
        // Cleared for each item, so that one which adds no field cannot pass the field of the item
        // before on to EnableField below.
        made_ = nullptr;
        if (item.variable && !item.variable->helpFile.empty ())
            form_.hasFieldHelp_ = true;
        // The message names the field by its config name; an item without a variable leaves the
        // name empty.
        if (!Make (item))
            return CuFail (
                0,
                {"Das Eingabefeld \"[*]\" konnte nicht erzeugt werden:", "The control \"[*]\" could not be created:"},
                item.variable ? item.variable->config : "");
        // Dropped only after Make, so the item right behind a description can still reach it. Of
        // two descriptions in a row the later one counts.
        if (item.kind != Kind::Description)
            lastDescription_ = nullptr;

        using Status = CwSetVarVar::InitialStatus;
        // Applied when the field is complete and has its value. Every status but Normal disables
        // the field; Hidden and DisabledExcludeText each set one more flag.
        if (const Status status = item.variable ? item.variable->initialStatus : Status::Normal;
            made_ && status != Status::Normal)
            form_.EnableField (*made_, false, status == Status::Hidden, status == Status::DisabledExcludeText);
    }
    return true;
}

// Only controls can fail here. The other kinds return nothing and end in the true at the bottom.
bool CmCompoDataBuild::Make (const CwSetVarItemView& item)
{
    switch (item.kind)
    {
    case Kind::Tabs: Tabs (item); break;
    case Kind::PageList: PageList (item); break;
    case Kind::Frame: Frame (item); break;
    case Kind::Description:
    case Kind::Title: Text (item); break;
    case Kind::Control:
        // A kind with a build function of its own makes its controls itself; without one the field
        // becomes a text box of one line.
        if (const auto build = item.variable->kind->build)
            return build (*this, item);
        return MakeLine (item, CmCompoDataEdit::New (form_, item.variable));
    }
    return true;
}

// ---- Pages

void CmCompoDataBuild::Tabs (const CwSetVarItemView& item)
{
    CmCompoDataConn& tabs = CmCompoDataTab::New (form_);
    AddField (item, {&tabs});
    tabs.Create ({}, CmStyle::TabStop, item.place, form_.ParentWindow ());
    // Frame looks here to insert a tab for each page, so the tabs must come before the page frames
    // in the layout.
    form_.tabs_ = &tabs;
}

void CmCompoDataBuild::PageList (const CwSetVarItemView& item)
{
    CmCompoDataPageList& list = CmCompoDataPageList::New (form_);
    AddField (item, {&list});
    list.Create ({}, CmStyle::TabStop, item.place, form_.ParentWindow ());
    // As with the tabs, the page frames that follow add their titles to this list.
    form_.pageList_ = &list;
}

// The form itself, then one inside for each page.
void CmCompoDataBuild::Frame (const CwSetVarItemView& item)
{
    CmCompoDataConn& frame = CmCompoDataFrame::New (form_);
    AddField (item, {&frame});
    // A frame without a page is the one of the form. It must come first, because the page frames
    // are created inside its window.
    if (!item.page)
    {
        frame.Create ({}, 0, item.place, form_.ParentWindow (), textId);
        form_.formFrame_ = &frame;
    }
    else
    {
        frame.Create ({}, CmStyle::Hidden, item.place, form_.formFrame_->Window (), textId);
        // page_ starts at AllPages, so what is made before the first page frame belongs to all
        // pages. Each page frame then moves it one further.
        if (form_.HasPages ())
            ++page_;
        if (form_.tabs_)
            form_.tabs_->TabInsertItem (page_, CuAsLabel (item.text));
        if (form_.pageList_)
            form_.pageList_->LbAddString (item.text);
    }
    // What is created with parent_ from here on lies in this frame, until the next frame takes its
    // place.
    parent_ = frame.Window ();
}

// ---- Texts

void CmCompoDataBuild::Text (const CwSetVarItemView& item)
{
    CmCompoDataConn& text = CmCompoDataStatic::New (form_);
    AddField (item, {&text}).textOwner = item.textOwner;
    const bool isDescription = item.kind == Kind::Description;
    text.Create (item.text, isDescription ? 0u : CmStyle::Middle, item.place, parent_, textId);
    if (isDescription)
        lastDescription_ = &text;
}

// ---- Fields

CmCompoDataField& CmCompoDataBuild::AddField (const CwSetVarItemView& item, std::vector<CmCompoDataConn*> controls)
{
    // Callers keep this reference while companions are appended to the same list, so fields_ must
    // be a container that leaves its elements where they are when it grows.
    CmCompoDataField& field = form_.fields_.emplace_back ();
    field.controls = std::move (controls);
    field.page = page_;
    field.kind = item.kind;
    field.variable = item.variable;
    made_ = &field;
    return field;
}

CmCompoData::ControlState CmCompoDataBuild::InitialState (CwSetVarVar& variable)
{
    // The host may have no value; the empty optional then goes on to TakeInitialValue, which
    // settles the state the field starts with.
    std::optional<CwDataVar> value = form_.host_->GetHostValue (variable.config);
    // The extended text is stored first, because value is moved away in the return.
    if (value && value->extended)
        form_.extendedTexts_.Set (variable.config, *value->extended);
    return form_.TakeInitialValue (variable, std::move (value));
}

void CmCompoDataBuild::Create (CmCompoDataConn& control, const CwSetVarItemView& item, unsigned style,
                               const QRect& place, std::string_view text)
{
    // Each call uses up one number, even if no window comes of it. The order of calls is therefore
    // the order of the numbers.
    control.Create (text, style, place, parent_, nextId_++);
    QWidget* const window = control.Window ();
    // Only the height is taken over from the font the window had, so the change of family does not
    // change the size of the text.
    if (window && item.variable->hasFixedFont)
        window->setFont (platform::fontFrom ({"Courier", platform::specOf (window->font ()).height}));
    // Measured after the font is set, since the hint depends on it. A text that needs 180 in a
    // place 150 wide gets a tip with its full wording.
    if (window && !text.empty () && window->sizeHint ().width () > place.width ())
        window->setToolTip (platform::toQt (CuWithoutMnemonic (text))); // the end is cut off
}

// Always true, so that a build function can end with it. The windows must exist by now. SetField
// comes last, when the field already knows its menu, icon button and null box.
bool CmCompoDataBuild::Finish (CmCompoDataField& field, const CwSetVarItemView& item,
                               const CmCompoData::ControlState& state, const QRect& beside)
{
    form_.SetFieldValue (field, state.raw);
    AddCompanions (field, beside);
    // Stands to the left of the field and thus takes item.place, not beside. A tick means that
    // there is a value, hence the negation.
    if (item.variable->isNullable)
        AddNullBox (field, item.place, !state.isNull);
    for (CmCompoDataConn* const control : field.controls)
        control->SetField (field);
    return true;
}

bool CmCompoDataBuild::CopyGlobal (std::string_view name, CwSTypeDesc type, CwSValue& value) const
{
    CwScript* const engine = form_.CallingEngine ();
    if (!engine)
        return CuFail (GlobalsError, {"Der Zugriff auf die globalen Data-Variablen ist nicht möglich.",
                                      "Cannot access the global data variables."});
    const CwSValue* const global = engine->Host ().GetDataGlobal (name);
    if (!global)
        return CuFail (GlobalsError,
                       {"Die globale Data-Variable \"[*]\", die als Ersetzungsstring angegeben ist, existiert nicht.",
                        "The global data variable \"[*]\" which is specified as replacement string does not exist."},
                       name);
    // The conversion works on the copy in value; the variable of the script is only read.
    return value.CopyFrom (*global) && CwSValue::ConvertToType (ConvParseText, value, type);
}

// ---- Text boxes of one line

unsigned CmCompoDataBuild::TextStyle (const CwSetVarVar& variable)
{
    if (!variable.isReadOnly)
        return CmStyle::TabStop;
    return CmStyle::ReadOnly | (CuStuff::GetMnemonic (variable.title) ? CmStyle::TabStop : 0u);
}

CmCompoDataBuild::Line CmCompoDataBuild::StartLine (const CwSetVarItemView& item, CmCompoDataConn& box,
                                                    int longestText, int buttons, std::optional<unsigned> style)
{
    QRect place = item.place;
    // Keeps room for square buttons at the right end. Width 200, height 20, gap 4 and two buttons
    // leave 200 - 2 * 24 = 152 for the box; the buttons then start at 156 and 180 and end at 200.
    place.setWidth (place.width () - buttons * (place.height () + SmallGap ()));
    CmCompoData::ControlState state = InitialState (*item.variable);
    CmCompoDataField& field = AddField (item, {&box});
    Create (box, item, style.value_or (TextStyle (*item.variable)), place);
    box.EditLimitText (longestText);
    // A missing window or one of another type gives a null pointer and is passed over.
    if (auto* const edit = dynamic_cast<QLineEdit*> (box.Window ()); edit && item.variable->kind->isName)
        platform::dropPastedBlanks (*edit);
    // Line refers to the item instead of copying it, and MakeItems reuses its item for the next
    // round, so a Line must not outlive the making of its field.
    return {item, std::move (state), field, box, place};
}

// Moves line.place itself on, so each call gives the next square, and Finish puts the companions
// behind the last button.
QRect CmCompoDataBuild::NextPlace (Line& line) const
{
    const int side = line.item.place.height ();
    return line.place = {line.place.x () + line.place.width () + SmallGap (), line.place.y (), side, side};
}

CmCompoDataIconButton& CmCompoDataBuild::AddButton (Line& line, int icon, const CuText& tip,
                                                    std::function<void ()> press, unsigned style)
{
    // StartLine must have been told how many of these follow: with more calls the buttons run out
    // of the item's place, with fewer a hole remains.
    CmCompoDataIconButton& button = CmCompoDataIconButton::New (form_, line.item.variable);
    AddCompanion (*line.item.variable, button);
    CreateButton (button, NextPlace (line), icon, CuPickText (tip), std::move (press), style);
    return button;
}

// ---- Beside fields

CmCompoDataField& CmCompoDataBuild::AddCompanion (CwSetVarVar& variable, CmCompoDataConn& control)
{
    CmCompoDataField& field = form_.fields_.emplace_back ();
    field.controls = {&control};
    field.page = page_;
    // Set instead of field.variable, so the companion is tied to the variable without counting as
    // its field. made_ stays as it is too, so the initial status goes to the field itself.
    field.textOwner = &variable;
    return field;
}

// Does not add the button to the form; callers do that first with AddCompanion.
void CmCompoDataBuild::CreateButton (CmCompoDataIconButton& button, const QRect& place, int icon,
                                     std::string_view tip, std::function<void ()> press, unsigned style)
{
    button.press = std::move (press);
    button.Create ({}, style, place, parent_, nextId_++);
    button.SetButtonIcon (platform::iconOf (icon));
    button.SetToolTip (tip);
}

void CmCompoDataBuild::AddCompanions (CmCompoDataField& field, QRect beside)
{
    CwSetVarVar& variable = *field.variable;
    const auto next = [&] (int width, int height) -> const QRect&
    {
        // beside is the place used last. At x 10 with width 100 and a gap of 4 the next one starts
        // at 114, and the one after it starts behind that.
        beside = {beside.x () + beside.width () + SmallGap (), beside.y (), width, height};
        return beside;
    };
    const int button = variable.measured.customButton;
    // A menu wins over a single action. With both, the text of the action is only the tip of the
    // menu button.
    if (!variable.customMenu.empty ())
    {
        CmCompoDataMenuButton& menu = CmCompoDataMenuButton::New (form_, field, variable.customMenu, &variable);
        AddCompanion (variable, menu);
        menu.Create ({}, CmStyle::TabStop, next (button, button), parent_, nextId_++);
        menu.SetToolTip (!variable.customAction.empty () ? variable.customAction
                                                         : std::string (CuPickText ({"Menü", "Menu"})));
        field.menuButton = &menu;
    }
    else if (!variable.customAction.empty ())
    {
        field.iconButton = &CmCompoDataIconButton::New (form_, &variable);
        AddCompanion (variable, *field.iconButton);
        // Captures the form and the field but not the builder, which is gone once CreateControls
        // returns.
        CreateButton (*field.iconButton, next (button, button), customIcon, variable.customAction,
                      [form = &form_, &field] { form->CallDataOnCustomAction (field, ""); });
    }

    if (!variable.trailing.empty ())
    {
        CmCompoDataConn& text = CmCompoDataStatic::New (form_);
        AddCompanion (variable, text);
        text.Create (variable.measured.trailingLines, CmStyle::Middle,
                     next (variable.measured.trailing, variable.measured.trailingHeight), parent_, textId);
    }
    if (!variable.toolTip.empty ())
    {
        CmCompoDataIconButton& info = CmCompoDataIconButton::New (form_, &variable);
        AddCompanion (variable, info);
        // Style 0 makes the icon no tab stop; its text reaches the field through DescribeControls.
        const int side = form_.Metrics ().SideButton ();
        info.Create ({}, 0, next (side, side), parent_, nextId_++);
        info.SetButtonIcon (platform::iconOf (infoIcon));
        info.SetButtonMark (2);
        info.SetButtonFlag (true);
        info.SetToolTip (variable.toolTip);
    }
    DescribeControls (field);
}

// For those who see neither the mark of what must be filled in, nor the icon with the tip.
void CmCompoDataBuild::DescribeControls (const CmCompoDataField& field) const
{
    const CwSetVarVar& variable = *field.variable;
    std::string text;
    if (variable.isRequired && form_.Metrics ().showsRequired)
        text = CuPickText ({"Muss ausgefüllt werden.", "Must be filled in."});
    // With both, the result reads like "Must be filled in. Enter a name."
    if (!variable.toolTip.empty ())
        text += (text.empty () ? "" : " ") + variable.toolTip;
    if (text.empty ())
        return;
    // Icon buttons have tips of their own, and a part that is not shown has no window. Where a
    // widget passes the focus on, the one that receives it gets the description.
    for (const CmCompoDataConn* const control : field.controls)
        if (QWidget* const window = control->Window (); window && control->HasTrait (CmCompoDataConn::Focus) &&
                                                        !dynamic_cast<const CmCompoDataIconButton*> (control))
            (window->focusProxy () ? window->focusProxy () : window)
                ->setAccessibleDescription (platform::toQt (text));
}

void CmCompoDataBuild::AddNullBox (CmCompoDataField& field, const QRect& place, bool hasValue)
{
    const int width = CwSetVarLayoutMetrics::checkBox;
    CmCompoDataButton& box = CmCompoDataButton::New (form_, field.variable);
    AddCompanion (*field.variable, box);
    // Keeps the box level with the first line of a tall field: height 120, fieldHeight 21 and a
    // width of 16 give min (120, max (16, 21)) = 21.
    const int height = std::min (place.height (), std::max (width, form_.Metrics ().fieldHeight));
    box.Create ({}, CmStyle::CheckBox | CmStyle::TabStop,
                {place.x () - SmallGap () - width, place.y (), width, height}, parent_, nextId_++);
    box.SetEnableLink (field);
    box.SetCheck (hasValue);
    field.nullBox = &box;
}

// ---- Below the form

void CmCompoDataBuild::MakeButtons (bool canCancel)
{
    // Not parent_, which by now may be the frame of the last page.
    QWidget* const window = form_.ParentWindow ();
    int count = 0, width = 0;
    // These controls bring their number from the layout, so nextId_ stays untouched.
    const auto make = [&] (CmCompoDataConn& control, const CwSetVarButtons::Button& button, unsigned style = 0)
    {
        form_.fields_.emplace_back ().controls = {&control};
        control.Create (button.text, CmStyle::TabStop | style, button.place, window, button.id);
        ++count;
        width += button.place.width ();
        return &control;
    };
    // A width of 0 means that the form does not have this button; it is neither made nor counted.
    const auto isThere = [] (const CwSetVarButtons::Button& button) { return button.place.width () > 0; };
    const auto withMenu = [&] (const CwSetVarButtons::Button& button, bool hasMenu, bool isDefaults)
    {
        if (!isThere (button))
            return;
        // The menu is offered only where there are several tab pages; otherwise the same place
        // gets a plain button.
        if (hasMenu && form_.HasSeveralTabPages ())
            make (CmCompoDataMenuButtonStd::New (form_, isDefaults), button);
        else
            make (CmCompoDataButtonStd::New (form_), button);
    };

    const CwSetVarButtons& buttons = form_.Buttons ();
    for (const CwSetVarButtons::Button& button : buttons.ok)
        if (isThere (button))
        {
            // The first button present becomes the default one, unless the form already has one.
            // Those after it get no such style.
            CmCompoDataConn* const made =
                make (CmCompoDataButtonStd::New (form_), button, form_.defaultButton_ ? 0u : CmStyle::Default);
            if (!form_.defaultButton_)
                form_.defaultButton_ = made;
        }
    withMenu (buttons.clear, form_.hasClearMenu_, false);
    withMenu (buttons.defaults, form_.hasDefaultsMenu_, true);
    withMenu (buttons.help, false, false);
    // Without canCancel these buttons are disabled rather than left out, so the row keeps its
    // width.
    for (const CwSetVarButtons::Button& button : buttons.cancel)
        if (isThere (button))
            make (CmCompoDataButtonStd::New (form_), button)->EnableWnd (canCancel);
    // Three buttons of 80 with a gap of 6 give 240 + 2 * 6 = 252. Without buttons the term for the
    // gaps would be negative, hence the 0.
    form_.buttonRowEnd_ = count ? width + (count - 1) * form_.Metrics ().gap : 0;
}

void CmCompoDataBuild::MakeScrollBar ()
{
    // Belongs to the window of the form, not to a page, and takes no number.
    CmCompoDataConn& bar = CmCompoDataScrollBar::New (form_);
    form_.fields_.emplace_back ().controls = {&bar};
    bar.Create ({}, 0, form_.ScrollBarPlace (), form_.ParentWindow ());
    form_.scrollBar_ = &bar;
}
