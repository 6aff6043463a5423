// Fields whose values are chosen: boxes, lists, dates, sliders.
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "forms/fields/CmCompoDataCombo.h"
#include "forms/fields/CmCompoDataEdit.h"
#include "forms/fields/CmCompoDataList.h"
#include "forms/fields/CmCompoDataSlider.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataButton.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/ui/fonts.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "script/value/CwSValue.h"
#include "time/CuDateText.h"

#include <algorithm>
#include <bit>

namespace
{
using Type = CmCompoDataAction::Type;
using Choice = CwSetVarData::Choice;

constexpr int choiceIcon = 2593, todayIcon = 2366;

unsigned sortedStyle (const Choice& choice)
{
    return choice.isSorted ? CmStyle::Sorted : 0u;
}
}

bool CmCompoDataBuild::Bool (const CwSetVarItemView& item)
{
    const CmCompoData::ControlState state = InitialState (*item.variable);
    CmCompoDataButton& box = CmCompoDataButton::New (form_, item.variable);
    CmCompoDataField& field = AddField (item, {&box});
    // The title is the text of the box itself. Create also makes it a tip where it is too long for
    // the place.
    Create (box, item, CmStyle::CheckBox | CmStyle::TabStop, item.place, item.text);
    return Finish (field, item, state, item.place);
}

// ---- Combo boxes

// The entries of a virtual box come from the script that shows the form: the definition only names its variables.
bool CmCompoDataBuild::SetChoicesFromGlobals (CwSetVarVar& variable)
{
    const Choice& choice = *variable.As<Choice> ();
    // Each list must hold one entry, the name of the global variable to read. Any other count
    // fails before a variable is touched.
    if (choice.display.size () != 1 || choice.values.size () != 1)
        return CuFail (
            CmCompoDataBuild::GlobalsError,
            {"Als Anzeigestrings und Werte muß die virtuelle ComboBox genau ein Wertepaar enthalten, das die "
             "verwendeten globalen Variablen angibt.",
             "A virtual combobox must specify exactly one value for both display strings and values, which "
             "is interpreted as the name of a global variable."});
    // Without a calling script there are no globals to read. A check goes on with one makeshift
    // pair, so that the rest of the field can still be built.
    if (form_.isCheckOnly_ && !form_.CallingEngine ())
        return form_.Combo_SetText (variable, ".", ".");
    CwSValue display, values;
    // The chain stops at the first failure, so the entries are replaced only when both globals
    // could be read as text.
    return CopyGlobal (choice.display.front (), CwSType::String, display) &&
           CopyGlobal (choice.values.front (), CwSType::String, values) &&
           form_.Combo_SetText (variable, display.GetString (), values.GetString ());
}

bool CmCompoDataBuild::Combo (const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const Choice& choice = *variable.As<Choice> ();
    const bool isVirtual = variable.kind == CwSetVarKind::Combo && choice.virtualCount > 0;
    // Has to come before everything that reads the entries: choice refers to the data of the
    // variable itself, so the count and texts used below are those from the globals.
    if (isVirtual && !SetChoicesFromGlobals (variable))
        return false;
    const CmCompoData::ControlState state = InitialState (variable);

    // Too many to scroll through: a box with the chosen one, and a button to search for others.
    if (isVirtual && static_cast<int> (choice.display.size ()) >= choice.virtualCount)
    {
        // virtualCount is the limit: with 100, a list of 99 entries still becomes an ordinary
        // combo box, and one of 100 gets the read-only box with its button.
        const int side = item.place.height ();
        // A width of 200, a height of 20 and a gap of 4 leave 176 for the box; the button stands
        // from 180 to 200.
        QRect place = item.place.adjusted (0, 0, -side - SmallGap (), 0);
        CmCompoDataEdit& box = CmCompoDataEdit::New (form_, &variable);
        CmCompoDataField& field = AddField (item, {&box});
        field.isChoiceBox = true;
        Create (box, item, CmStyle::TabStop | CmStyle::ReadOnly, place);
        // The action carries both the field and its box, so the button knows which value it is to
        // change.
        AddButton (variable, {place.x () + place.width () + SmallGap (), place.y (), side, side}, choiceIcon,
                   CuPickText ({"Wert ändern", "Edit value"}),
                   {.type = Type::Choose, .field = &field, .target = &box})
            .SetButtonFlag (true);
        // Takes the whole place of the item, not the shortened one, so that companions stand
        // behind the search button and not on it.
        return Finish (field, item, state, item.place);
    }

    using Search = Choice::Search;
    // Search modes other than Standard work on typed text, so their box is editable whatever the
    // kind of the variable says.
    const bool isPlain = choice.search == Search::Standard;
    const bool isEditable = !isPlain || variable.kind == CwSetVarKind::EditCombo;
    // AutoComplete completes what is typed; the remaining modes filter the list, and ListAny sets
    // one more flag for it. The cast gives both branches a common type, as the two New functions
    // return different classes.
    CmCompoDataConn& box =
        isPlain ? static_cast<CmCompoDataConn&> (CmCompoDataCombo::New (form_, &variable))
                : CmCompoDataComboExt::New (form_, &variable,
                                            choice.search == Search::AutoComplete ? CComboBoxExt::Typing::Complete
                                                                                  : CComboBoxExt::Typing::Filter,
                                            choice.search == Search::ListAny);
    CmCompoDataField& field = AddField (item, {&box});
    Create (box, item, CmStyle::TabStop | sortedStyle (choice) | (isEditable ? CmStyle::Editable : 0u), item.place);
    if (isEditable)
        box.CbLimitText (choice.max);
    // Each entry carries its index in choice.display, which stays right when a sorted box shows
    // the entries in another order. They must be in the box before Finish sets the value that is
    // to be found among them.
    for (int i = 0; const std::string& text : choice.display)
        box.CbAddString (text, i++);
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::TextStore (const CwSetVarItemView& item)
{
    const auto& store = *item.variable->As<CwSetVarData::TextStore> ();
    const CmCompoData::ControlState state = InitialState (*item.variable);
    // No entries are added here, unlike in Combo. The box is told how many it may hold, and below
    // how long a typed text may be.
    CmCompoDataCombo& box = CmCompoDataCombo::New (form_, item.variable, store.maxEntries);
    CmCompoDataField& field = AddField (item, {&box});
    Create (box, item, CmStyle::TabStop | CmStyle::Editable, item.place);
    box.CbLimitText (store.max);
    return Finish (field, item, state, item.place);
}

// ---- Lists and radio buttons

bool CmCompoDataBuild::List (const CwSetVarItemView& item)
{
    const Choice& choice = *item.variable->As<Choice> ();
    const CmCompoData::ControlState state = InitialState (*item.variable);
    using Mode = CmCompoDataList::Mode;
    // Only a list with a single choice can start an action by itself; for a check list
    // hasAutoAction is not looked at.
    CmCompoDataConn& list =
        choice.isSingle ? static_cast<CmCompoDataConn&> (CmCompoDataList::New (
                              form_, item.variable, choice.hasAutoAction ? Mode::FieldWithAction : Mode::Field))
                        : CmCompoDataCheckList::New (form_, item.variable);
    CmCompoDataField& field = AddField (item, {&list});
    Create (list, item, CmStyle::TabStop | sortedStyle (choice), item.place);
    // The index goes along with each text, as for combo boxes, so sorting does not break the link
    // to the values.
    for (int i = 0; const std::string& text : choice.display)
        list.LbAddString (text, i++);
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::Radio (const CwSetVarItemView& item)
{
    const Choice& choice = *item.variable->As<Choice> ();
    const CmCompoData::ControlState state = InitialState (*item.variable);
    std::vector<CmCompoDataConn*> buttons;
    // All buttons belong to one field, in the order of choice.display. The title is split into
    // their labels below and must have at least as many parts, because texts[i] is read without a
    // check.
    for (std::size_t i = 0; i < choice.display.size (); ++i)
        buttons.push_back (&CmCompoDataButton::New (form_, item.variable, choice.hasAutoAction));
    CmCompoDataField& field = AddField (item, buttons);

    // Those of several lines are higher.
    const std::vector<std::string> texts = CuSplitEscaped (item.text, '|', '\\');
    const int line = platform::TextMeasure (form_.FontFor (nullptr)).lineHeight ();
    const auto moreLines = [line] (std::string_view text)
    { return static_cast<int> (std::ranges::count (text, '\n')) * line; };
    // The height of a row with one line. Additional lines are taken off before dividing: 100 high,
    // three buttons, one line break and a line height of 16 give (100 - 16) / 3 = 28 and rows of
    // 28, 44 and 28. The lower limit of 1 avoids a division by zero when there are no choices.
    const int height = (item.place.height () - moreLines (item.text)) / std::max<int> (std::ssize (buttons), 1);
    QRect row = item.place;
    for (std::size_t i = 0; i < buttons.size (); ++i)
    {
        row.setHeight (height + moreLines (texts[i]));
        // The first button opens the group and is its only tab stop; the others join it.
        Create (*buttons[i], item, i == 0 ? CmStyle::FirstRadio | CmStyle::TabStop : CmStyle::Radio, row, texts[i]);
        buttons[i]->SetPartName (choice.display[i]);
        row.translate (0, row.height ());
    }
    return Finish (field, item, state, {item.place.topLeft (), QSize (item.place.width (), height)});
}

// ---- Dates

bool CmCompoDataBuild::DateTime (const CwSetVarItemView& item)
{
    using Kind = CwSetVarData::DateTime::Type;
    const CwSetVarVar& variable = *item.variable;
    const Kind kind = variable.As<CwSetVarData::DateTime> ()->type;
    const CmCompoData::ControlState state = InitialState (*item.variable);
    // A picker may be empty only if the value is optional and there is no null box. With such a
    // box, its tick already says whether there is a value.
    const unsigned style = CmStyle::TabStop | (variable.isRequired || variable.isNullable ? 0u : CmStyle::CanBeEmpty);

    const int count = kind == Kind::DateTime ? 2 : 1, gap = form_.Metrics ().gap;
    QRect place = item.place;
    // Two pickers share the width without the gap: 206 with a gap of 6 gives 100 for each. A
    // single one keeps it all.
    place.setWidth ((place.width () - (count - 1) * gap) / count);
    std::vector<CmCompoDataConn*> pickers;
    for (int i = 0; i < count; ++i)
        pickers.push_back (&CmCompoDataDateTime::New (form_, item.variable));
    CmCompoDataField& field = AddField (item, pickers);
    for (CmCompoDataConn* const picker : pickers)
    {
        // In a pair the date comes first and the time second, so the position decides. A single
        // picker shows a time only for the kind Time.
        const bool isTime = kind == Kind::Time || picker != pickers.front ();
        Create (*picker, item, style | (isTime ? CmStyle::Time : 0u), place);
        // A single picker needs no name of its own besides the title of the field.
        if (count > 1)
            picker->SetPartName (CuPickText (isTime ? CuText {"Uhrzeit", "time"} : CuText {"Datum", "date"}));
        place.translate (place.width () + gap, 0);
    }
    return Finish (field, item, state, item.place);
}

// Months have their short names where the full ones would be cut.
void CmCompoDataBuild::FillDatePart (CmCompoDataCombo& combo, const CwSetVarData::SimpleDate& date, unsigned part,
                                     bool isNarrow)
{
    using Date = CwSetVarData::SimpleDate;
    // A part that may be left out starts with an empty entry numbered 0, which is no day and no
    // month.
    if (!(date.required & part))
        combo.CbAddString ("", 0);
    // Both ends are included. The list of days runs to 31 whatever the month is, because it is
    // filled before a month is chosen.
    const auto [first, last] = part == Date::Day     ? std::pair (1, 31)
                               : part == Date::Month ? std::pair (1, 12)
                                                     : std::pair (date.minYear, date.maxYear);
    const int name = isNarrow ? CuDateMode::MonthShort : CuDateMode::MonthName;
    // The number is stored with the entry, so the value is the same whether a month shows its
    // short name or its full one.
    for (int number = first; number <= last; ++number)
        combo.CbAddString (part == Date::Month ? CuStuff::FormatDate (number, name) : std::to_string (number),
                           number);
}

// Day, month and year of one date or two. All nine controls are there, but only what is shown has a window.
bool CmCompoDataBuild::SimpleDate (const CwSetVarItemView& item)
{
    using Date = CwSetVarData::SimpleDate;
    constexpr std::array parts {Date::Day, Date::Month, Date::Year};
    const CuText names[] = {{"Tag", "day"}, {"Monat", "month"}, {"Jahr", "year"}};
    constexpr int mostBetween = 4, roomForMonths = 45;
    CwSetVarVar& variable = *item.variable;
    const Date& date = *variable.As<Date> ();
    const CmCompoData::ControlState state = InitialState (variable);

    // Only the three lowest bits of shown count, one for each part. The buttons for today are
    // squares as high as the item, one for each date.
    const int side = item.place.height (), shown = std::popcount (date.shown & 7u), dates = date.isRange ? 2 : 1;
    // One fewer than the controls in the row. A single date with three parts has 4 controls and 3
    // gaps; a range has 2 * 4 controls and the dash, so 8 gaps.
    const int gaps = date.isRange ? 2 * shown + 2 : shown;
    const int room = item.place.width () - gaps * SmallGap () - dates * side - (date.isRange ? mostBetween : 0);
    const CwSetVarVar::Measured& needs = variable.measured;
    const std::array widths {needs.dayBox, needs.monthBox, needs.yearBox};
    // What each part gets beyond its need. A range 500 wide, 20 high, with a gap of 4 and needs of
    // 40, 70 and 50 has room for 500 - 8 * 4 - 2 * 20 - 4 = 424, so spare is (212 - 160) / 3 = 17.
    // In a place that is too narrow it is negative and makes the parts smaller.
    const int spare = (room / dates - widths[0] - widths[1] - widths[2]) / std::max (shown, 1);

    struct Half
    {
        std::array<CmCompoDataCombo*, parts.size ()> combos;
        CmCompoDataIconButton* today;
    };
    // Makes the objects of one date, still without windows or numbers.
    const auto makeHalf = [&]
    {
        Half half {};
        for (CmCompoDataCombo*& combo : half.combos)
            combo = &CmCompoDataCombo::New (form_, &variable);
        // Month and year are told of all three boxes, since these two decide how many days there
        // are.
        for (CmCompoDataCombo* const combo : {half.combos[1], half.combos[2]})
            combo->SetDateCombos (half.combos[0], half.combos[1], half.combos[2]);
        half.today = &CmCompoDataIconButton::New (form_, &variable);
        return half;
    };
    const Half first = makeHalf ();
    CmCompoDataStatic& between = CmCompoDataStatic::New (form_);
    const Half second = makeHalf ();
    // The order is fixed: day, month, year and today, the dash, then the same again. All nine are
    // listed even if some are not shown, so a control can be found by its position.
    CmCompoDataField& field =
        AddField (item, {first.combos[0], first.combos[1], first.combos[2], first.today, &between, second.combos[0],
                         second.combos[1], second.combos[2], second.today});

    const int end = item.place.x () + item.place.width ();
    int x = item.place.x ();
    // Hands out places from left to right and moves x behind each of them, so the calls must
    // follow the order in the row.
    const auto place = [&] (int wide)
    {
        const QRect result (x, item.place.y (), wide, side);
        x += wide + SmallGap ();
        return result;
    };
    const auto show = [&] (const Half& half, bool isLast)
    {
        // A part that is not shown gets no window and uses up neither a place nor a number.
        for (std::size_t i = 0; i < parts.size (); ++i)
            if (date.shown & parts[i])
            {
                Create (*half.combos[i], item, CmStyle::TabStop, place (widths[i] + spare));
                FillDatePart (*half.combos[i], date, parts[i], spare < roomForMonths);
                // A single date counts as the last one too, hence the second test: only in a range
                // does the later day read "end, day".
                half.combos[i]->SetPartName (
                    CuFormat (isLast && date.isRange ? CuText {"Ende, [*]", "end, [*]"} : "[*]", names[i]));
            }
        if (isLast)
            x = end - side; // what the division leaves stands before it
        // Recorded just before Create, while nextId_ is still the number the button is about to
        // get. Another control created in between would break the link between command and button.
        form_.actions_.push_back ({.type = Type::Today,
                                   .command = nextId_,
                                   .target = half.combos[0],
                                   .second = half.combos[1],
                                   .third = half.combos[2]});
        Create (*half.today, item, CmStyle::TabStop, place (side));
        half.today->SetButtonIcon (platform::iconOf (todayIcon));
        half.today->SetToolTip (CuPickText ({"Heute", "Today"}));
    };
    show (first, !date.isRange);
    if (date.isRange)
    {
        // What the second date takes up, up to the right end. In the example of 500, the first
        // date ends with x at 247 and this is 160 + 3 * 21 + 20 = 243.
        const int lastWidth = widths[0] + widths[1] + widths[2] + shown * (spare + SmallGap ()) + side;
        // The dash gets what remains: 500 - 247 - 243 - 4 = 6, the 4 set aside for it and 2 left
        // over from the division. The second date then starts at 257.
        const int rest = end - x - lastWidth - SmallGap ();
        between.Create ("-", CmStyle::Center | CmStyle::Middle, place (rest), parent_);
        show (second, true);
    }
    return Finish (field, item, state, item.place);
}

// ---- Sliders

bool CmCompoDataBuild::Slider (const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto& data = *variable.As<CwSetVarData::Slider> ();
    const CmCompoData::ControlState state = InitialState (variable);
    const int label = variable.measured.valueLabel, gap = form_.Metrics ().gap;
    QRect place = item.place;
    // Width 200, a label of 40 and a gap of 6 leave 154 for the slider; the label starts at 160.
    // Without a label the slider has the whole place.
    if (label > 0)
        place.setWidth (place.width () - gap - label);

    CmCompoDataSlider& slider = CmCompoDataSlider::New (form_, &variable);
    CmCompoDataField& field = AddField (item, {&slider});
    Create (slider, item,
            CmStyle::TabStop | (data.hasTicksTop ? CmStyle::TicksAbove : 0u) |
                (data.hasTicksBottom ? CmStyle::TicksBelow : 0u),
            place);
    // Set before Finish, so that the value meets a slider that already knows its limits.
    slider.SliderSetRange (data.min, data.max);
    slider.SliderSetLineSize (data.lineSize);
    slider.SliderSetPageSize (data.pageSize);
    if (label > 0)
    {
        CmCompoDataStatic& text = CmCompoDataStatic::New (form_);
        // The label is a companion and not part of the field's own controls, so it follows the
        // variable as a title does.
        AddCompanion (variable, text);
        text.isFixed = true;
        text.Create ({}, CmStyle::Middle, {place.x () + place.width () + gap, place.y (), label, place.height ()},
                     parent_);
        // Also before Finish, so that the slider has its label and formats when the first value is
        // set.
        slider.SetDisplay ({data.displayFormat, data.displayFormat1, data.displayFormatOther, data.displayAdd}, text);
    }
    // The whole place again, so that companions stand behind the label.
    return Finish (field, item, state, item.place);
}
