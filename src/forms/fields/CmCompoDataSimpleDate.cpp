// Day, month and year of a date, or of the two between which a period lies. Each part has a combo box, and any of them
// may be missing.
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "platform/time.h"
#include "time/CuDateText.h"
#include "time/CuFileTime.h"

#include <QDate>

#include <algorithm>
#include <array>
#include <bit>

using namespace CwSetVarCheck;

namespace
{
constexpr int todayIcon = 2366;
// width () adds this to its sum and build () keeps it free in a range, so both must use the same
// number.
constexpr int mostBetween = 4; // the room around the dash of a period

struct SimpleDate
{
    // Bits, because ShowControl and RequiredControl are sums of them: 6 stands for month and year
    // without a day.
    enum Part : unsigned
    {
        Day = 1,
        Month = 2,
        Year = 4
    };

    // Masks of Part. A part that is required but not shown is not asked for in check ().
    unsigned shown = 0, required = 0;
    // Both years are themselves offered.
    int minYear = 0, maxYear = 0;
    bool isRange = false, isComplete = false, isValidated = false; // completed by itself; checked for order and gaps
};

// Start and end; what is not given is 0.
struct SimpleDates
{
    // The order is that of the six items in the stored text, and parse () fills the members by
    // position.
    int day = 0, month = 0, year = 0, endDay = 0, endMonth = 0, endYear = 0;
};

// ---- Its definition

// A year, or how many before or after this one.
int readYear (const CwSetVarKeys& keys, std::string_view key, int usualDistance)
{
    // A sign makes the number relative. If this year is 2024, "+2" gives 2026, "-3" gives 2021 and
    // "2030" stays 2030. A plain 0 gives this year plus usualDistance, while "+0" is this year
    // itself.
    const platform::FileTime now = platform::systemTime ();
    // The year is that of local time; if the conversion fails, the system time is used as it is.
    const int thisYear = platform::calendarOf (platform::toLocalTime (now).value_or (now))->year;
    const std::string text = keys.Text (key);
    constexpr std::int64_t most = 0xFFFF; // every year becomes an entry of a list
    // Clamped while still 64 bits wide, so the cast to int cannot change the number: 100000
    // becomes 65535. The minus sign is part of the number, so adding is right for both signs.
    const int number = static_cast<int> (std::clamp (CuStrToSInt64 (text), -most, most));
    if (text.starts_with ('+') || text.starts_with ('-'))
        return thisYear + number;
    return number == 0 ? thisYear + usualDistance : number;
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    constexpr unsigned allParts = SimpleDate::Day | SimpleDate::Month | SimpleDate::Year;
    // Without ShowControl there is no SimpleDate in the result, only an empty std::any.
    if (!keys.Require ("ShowControl"))
        return {};
    // The masks drop unknown bits, so 15 is read as 7 and 8 as 0.
    SimpleDate data {.shown = static_cast<unsigned> (keys.Integer ("ShowControl")) & allParts,
                     .required = static_cast<unsigned> (keys.Integer ("RequiredControl")) & allParts,
                     .minYear = readYear (keys, "MinYear", -10),
                     .maxYear = readYear (keys, "MaxYear", 10),
                     .isRange = keys.IsOn ("Range"),
                     .isComplete = keys.IsOn ("AutoComplete"),
                     .isValidated = keys.IsOn ("Validate")};
    // Tested after masking, so a ShowControl of 8 is refused like 0. Equal years pass and offer a
    // single year. Completion needs a range with day, month and year, because complete () fills in
    // all three on both sides.
    if (data.shown == 0)
        keys.Invalid ("ShowControl", 10823);
    else if (data.maxYear < data.minYear)
    {
        keys.Fail (0,
                   {"Das Startjahr [*] liegt hinter dem Endjahr [*].",
                    "The start year [*] is bigger than the end year [*]."},
                   data.minYear, data.maxYear);
        keys.Invalid ("MaxYear", 10823);
    }
    else if (data.isComplete && !(data.isRange && data.shown == allParts))
        keys.Fail (
            10823,
            {"Die automatische Vervollständigung kann für die SimpleDate-Variable \"[*]\" nicht aktiviert werden.",
             "Automatic completion is not available for the SimpleDate variable \"[*]\"."},
            keys.Variable ());
    return data;
}

// ---- Its value

// An end that is only a year means that whole year, and so on; a start or an end alone means the time that it names.
void complete (SimpleDates& dates)
{
    // The four conditions are taken before anything is filled in, since the copying below changes
    // the members they are made from. A year with a day counts as exact and is not copied to the
    // other side.
    const bool hasStart = dates.year && !dates.day, hasEnd = dates.endYear && !dates.endDay;
    const bool isEndEmpty = !dates.endYear && !dates.endMonth && !dates.endDay;
    const bool isStartEmpty = !dates.year && !dates.month && !dates.day;
    // A start alone is copied to the end first and both are made exact further down: month 2 of
    // 2024 becomes 1.2.2024 to 29.2.2024.
    if (hasStart && isEndEmpty)
    {
        dates.endYear = dates.year;
        dates.endMonth = dates.month;
    }
    // The same in the other direction: an end of only 2023 becomes 1.1.2023 to 31.12.2023.
    if (hasEnd && isStartEmpty)
    {
        dates.year = dates.endYear;
        dates.month = dates.endMonth;
    }
    // A start begins at the first day, and in January if no month is given.
    if (dates.year && !dates.day)
    {
        dates.month = dates.month ? dates.month : 1;
        dates.day = 1;
    }
    // An end goes to the last day, and to December if no month is given. With a start of 2022 and
    // an end of 6/2023 the period is 1.1.2022 to 30.6.2023.
    if (dates.endYear && !dates.endDay)
    {
        dates.endMonth = dates.endMonth ? dates.endMonth : 12;
        // The month is counted from 0 here, and endMonth must already be filled in, as the line
        // above does.
        dates.endDay = CuDaysInMonth (dates.endMonth - 1, dates.endYear);
    }
}

// Reads day|month|year|endDay|endMonth|endYear. A single date has six items too, its last three
// being empty, as in "||2024|||". Another number of items gives nullopt.
std::optional<SimpleDates> parse (const SimpleDate& data, std::string_view raw)
{
    const std::vector<std::string> items = CuSplit (raw, '|');
    if (items.size () != 6)
        return {};
    const auto number = [&items] (std::size_t i) { return static_cast<int> (CuStrToSInt64 (items[i])); };
    SimpleDates dates {number (0), number (1), number (2), number (3), number (4), number (5)};
    // read () has already stored the completed text when check () comes here again. That does no
    // harm, since completed dates have their days and stay as they are.
    if (data.isRange && data.isComplete)
        complete (dates);
    return dates;
}

// The parts of a date, and what is said when one is missing: of a single date, of a range's start and end.
struct DatePart
{
    unsigned bit;
    int SimpleDates::*start;
    int SimpleDates::*end;
    CuText single, first, last;
};

// The order decides which missing part check () names first: day, then month, then year.
const std::array dateParts {
    DatePart {
        SimpleDate::Day,
        &SimpleDates::day,
        &SimpleDates::endDay,
        {"Bitte wählen Sie einen Tag aus.", "Please select a day."},
        {"Bitte wählen Sie den ersten Tag des Bereichs aus.", "Please select the first day of the date range."},
        {"Bitte wählen Sie den letzten Tag des Bereichs aus.", "Please select the last day of the date range."}},
    DatePart {
        SimpleDate::Month,
        &SimpleDates::month,
        &SimpleDates::endMonth,
        {"Bitte wählen Sie einen Monat aus.", "Please select a month."},
        {"Bitte wählen Sie den ersten Monat des Bereichs aus.", "Please select the first month of the date range."},
        {"Bitte wählen Sie den letzten Monat des Bereichs aus.", "Please select the last month of the date range."}},
    DatePart {
        SimpleDate::Year,
        &SimpleDates::year,
        &SimpleDates::endYear,
        {"Bitte wählen Sie ein Jahr aus.", "Please select a year."},
        {"Bitte wählen Sie das erste Jahr des Bereichs aus.", "Please select the first year of the date range."},
        {"Bitte wählen Sie das letzte Jahr des Bereichs aus.", "Please select the last year of the date range."}}};

// The parts that one of the two dates has.
unsigned givenParts (const SimpleDates& dates, int SimpleDates::*DatePart::*end)
{
    unsigned given = 0;
    for (const DatePart& part : dateParts)
        if (dates.*(part.*end) != 0)
            given |= part.bit;
    return given;
}

std::string checkRange (const SimpleDate& data, const SimpleDates& dates)
{
    const unsigned start = givenParts (dates, &DatePart::start), end = givenParts (dates, &DatePart::end);
    // An empty range is in order here; required parts have been dealt with in check () before.
    if (!start && !end)
        return {};
    // A date goes from its year down to what it is exact to, and both are equally exact.
    const auto isWhole = [&data] (unsigned given)
    {
        // Parts that are not shown count as given, since nobody can fill them in. With only month
        // and year shown, 6 becomes 7 and is whole. With all shown, day and year without a month
        // give 5, which is not.
        const unsigned parts = given | (~data.shown & 7);
        return parts == 7 || parts == (SimpleDate::Month | SimpleDate::Year) || parts == SimpleDate::Year;
    };
    // The last condition rejects a start of only a year beside an end with month and year: 4 and 6
    // are both whole but differ. A start or an end alone passes.
    if ((start && !isWhole (start)) || (end && !isWhole (end)) || (start && end && start != end))
        return say ({"Bitte vervollständigen Sie die fehlenden Angaben des Datums-Bereichs.",
                     "Please fill in the missing parts of the date range."});
    // The year comes first because arrays are compared from the front. Parts that are not shown
    // are 0 on both sides and do not influence the result; equal dates are allowed.
    const std::array first {dates.year, dates.month, dates.day}, last {dates.endYear, dates.endMonth, dates.endDay};
    return start && end && last < first
               ? say ({"Das Ende-Datum des Bereichs darf nicht kleiner sein als das Start-Datum.",
                       "The range's final date must not be smaller than the beginning date."})
               : std::string ();
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // First the form of the text, then the required parts, and order and gaps only for a range
    // with Validate. The start is gone through before the end, and the first missing part is the
    // one reported.
    const auto& data = *variable.As<SimpleDate> ();
    const auto dates = parse (data, input.Text ());
    if (!dates)
        return say ({"Ungültiges DateTime-Format.", "Invalid date/time format."});
    for (const bool isEnd : {false, true})
        for (const DatePart& part : dateParts)
            if ((data.shown & data.required & part.bit) && (*dates).*(isEnd ? part.end : part.start) == 0 &&
                (!isEnd || data.isRange))
                return say (isEnd ? part.last : data.isRange ? part.first : part.single);
    return data.isRange && data.isValidated ? checkRange (data, *dates) : std::string ();
}

// ---- Its place

// The room for short names of months, and for what stands between the boxes.
int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    const auto& date = *variable.As<SimpleDate> ();
    std::vector<std::string> months;
    for (int month = 1; month <= 12; ++month)
        months.push_back (CuStuff::FormatDate (month, CuDateMode::MonthShort));
    // A part that is not shown has width 0, so the sums here and in build () need no special case
    // for it.
    const auto box = [&] (SimpleDate::Part part, int text)
    { return date.shown & part ? text + CwSetVarLayoutMetrics::comboFrame : 0; };
    const int day = box (SimpleDate::Day, CwSetVarLayoutMetrics::WidestOf ({"88"}, textWidth));
    const int month = box (SimpleDate::Month, CwSetVarLayoutMetrics::WidestOf (months, textWidth));
    const int year = box (SimpleDate::Year, CwSetVarLayoutMetrics::WidestOf ({"8888"}, textWidth));
    // build () reads these three entries by index, so width () has to run before it.
    variable.measured.parts = {day, month, year};

    const int dates = date.isRange ? 2 : 1, shown = std::popcount (date.shown & 7u);
    // In a range with three parts this counts 2 * (3 + 1) = 8 gaps, the same number that build ()
    // arrives at.
    return dates * (day + month + year + (shown + 1) * metrics.smallGap + metrics.SideButton ()) + mostBetween;
}

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    // The boxes stand beside the button for today, so the higher of the two decides.
    return std::max (heights.Combo (), CwSetVarHeights::sideButton);
}

// ---- Its controls

// One part of a date. The days follow when the month or the year is another.
class CmCompoDataDateCombo : public CmCompoDataCombo
{
public:
    using CmCompoDataCombo::CmCompoDataCombo;

    // build () calls this for the month and the year box. The pointers of a day box stay null, and
    // RefillDays () returns at once there.
    void SetDateCombos (CmCompoDataCombo* day, CmCompoDataCombo* month, CmCompoDataCombo* year)
    {
        day_ = day;
        month_ = month;
        year_ = year;
    }
    void RefillDays ();

protected:
    void OnChanged () override
    {
        // The days are put right before the change is reported, so that whoever reads the field
        // then finds no day that the month lacks.
        RefillDays ();
        FireChanged ();
    }

private:
    CmCompoDataCombo *day_ = nullptr, *month_ = nullptr, *year_ = nullptr;
};

// Offers the days of the chosen month, and the empty entry where there is one. What was selected stays, as long as it
// exists.
void CmCompoDataDateCombo::RefillDays ()
{
    // Without a window for the day or the month there is no list to adapt. The year may be
    // missing; a usual year is then assumed.
    if (!day_ || !month_ || !day_->Window () || !month_->Window ())
        return;
    constexpr int yearWithoutLeapDay = 1999;
    const auto chosen = [] (const CmCompoDataCombo* box, int otherwise)
    {
        const int data = box ? box->CbGetItemData (box->CbGetCurSel ()) : 0;
        return data > 0 ? data : otherwise;
    };
    // Without a chosen year February has 28 days, and without a chosen month the 31 days of
    // January are offered.
    const int days = QDate (chosen (year_, yearWithoutLeapDay), chosen (month_, 1), 1).daysInMonth ();
    // fill () puts the empty entry first, with 0 as its data; emptying the list would lose that
    // knowledge, so it is noted before.
    const bool hasEmpty = day_->CbGetCount () > 0 && day_->CbGetItemData (0) == 0;
    // Equal length means equal entries, so going from April to June leaves the list untouched.
    if (day_->CbGetCount () == days + hasEmpty)
        return;

    // The selection can be kept as a position, because the days start at the same place in the old
    // and the new list.
    const int selected = day_->CbGetCurSel ();
    day_->SetWndRedraw (false);
    day_->CbResetContent ();
    if (hasEmpty)
        day_->CbAddString ("", 0);
    for (int day = 1; day <= days; ++day)
        day_->CbAddString (std::to_string (day), day);
    // With an empty entry, day 31 is at position 31. For April the list has 31 entries, up to
    // position 30, so nothing is selected then, rather than day 30.
    day_->CbSetCurSel (selected < day_->CbGetCount () ? selected : -1);
    day_->SetWndRedraw (true);
}

// Two of these are there, but only what is shown has a window.
struct Half
{
    CmCompoDataDateCombo *day, *month, *year;

    // Year and month go first and the days are refilled before the day is selected; a list still
    // holding 28 days would not contain a 31. The number 0 finds the empty entry where there is
    // one.
    void Select (int newDay, int newMonth, int newYear) const
    {
        const auto select = [] (CmCompoDataCombo& box, int number) { box.CbSetCurSel (box.CbFindData (number)); };
        select (*year, newYear);
        select (*month, newMonth);
        month->RefillDays ();
        select (*day, newDay);
    }
};

// The second date stands behind the button of the first and the text between the two.
std::array<Half, 2> halvesOf (const CmCompoDataField& field)
{
    const auto combo = [&field] (std::size_t place)
    { return static_cast<CmCompoDataDateCombo*> (field.controls[place]); };
    return {{{combo (0), combo (1), combo (2)}, {combo (5), combo (6), combo (7)}}};
}

// Months have their short names where the full ones would be cut.
void fill (CmCompoDataCombo& combo, const SimpleDate& date, unsigned part, bool isNarrow)
{
    using Date = SimpleDate;
    // A required part has no empty entry, and RefillDays () keeps to that.
    if (!(date.required & part))
        combo.CbAddString ("", 0);
    // Both bounds are included. The days start with 31 and are cut to the month by RefillDays ().
    const auto [first, last] = part == Date::Day     ? std::pair (1, 31)
                               : part == Date::Month ? std::pair (1, 12)
                                                     : std::pair (date.minYear, date.maxYear);
    const int name = isNarrow ? CuDateMode::MonthShort : CuDateMode::MonthName;
    // The number is stored as data beside the text, so read () and Select () do not depend on how
    // a month is written.
    for (int number = first; number <= last; ++number)
        combo.CbAddString (part == Date::Month ? CuStuff::FormatDate (number, name) : std::to_string (number),
                           number);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Date = SimpleDate;
    constexpr std::array parts {Date::Day, Date::Month, Date::Year};
    const CuText names[] = {{"Tag", "day"}, {"Monat", "month"}, {"Jahr", "year"}};
    constexpr int roomForMonths = 45;
    CmCompoData& form = make.Form ();
    CwSetVarVar& variable = *item.variable;
    const Date& date = *variable.As<Date> ();
    const CmCompoData::ControlState state = make.InitialState (variable);

    // The button is a square, as wide as the line is high.
    const int side = item.place.height (), shown = std::popcount (date.shown & 7u), dates = date.isRange ? 2 : 1;
    // In a range a gap follows the boxes of both dates, the first button and the dash; the second
    // button ends the line.
    const int gap = make.SmallGap (), gaps = date.isRange ? 2 * shown + 2 : shown;
    // For a range with three parts, a place of 600 by 24 and gaps of 4, this is 600 - 8 * 4 - 2 *
    // 24 - 4 = 516.
    const int room = item.place.width () - gaps * gap - dates * side - (date.isRange ? mostBetween : 0);
    const std::vector<int>& widths = variable.measured.parts;
    // What is left over the measured widths, shared among the boxes of one date. With 516 and
    // widths of 40, 60 and 60 it is (258 - 160) / 3 = 32, which is under roomForMonths and leads
    // to short names. In a place that is too narrow it becomes negative and the boxes shrink. The
    // std::max avoids a division by zero.
    const int spare = (room / dates - widths[0] - widths[1] - widths[2]) / std::max (shown, 1);

    std::vector<CmCompoDataConn*> controls;
    // Called twice even for a single date, so that the positions in halvesOf () are valid; show ()
    // gives windows only to what is needed.
    const auto makeHalf = [&]
    {
        std::array<CmCompoDataDateCombo*, parts.size ()> combos;
        for (CmCompoDataDateCombo*& combo : combos)
            combo = &form.Own (std::make_unique<CmCompoDataDateCombo> (form, &variable));
        // The day box is left out, since another day does not change which days exist.
        for (CmCompoDataDateCombo* const combo : {combos[1], combos[2]})
            combo->SetDateCombos (combos[0], combos[1], combos[2]);
        controls.insert (controls.end (), combos.begin (), combos.end ());
        controls.push_back (&CmCompoDataIconButton::New (form, &variable));
    };
    makeHalf ();
    CmCompoDataStatic& between = CmCompoDataStatic::New (form);
    controls.push_back (&between);
    makeHalf ();
    CmCompoDataField& field = make.AddField (item, std::move (controls));

    const int end = item.place.x () + item.place.width ();
    int x = item.place.x ();
    // Hands out the next rectangle and moves x past it and one gap, so the calls must come in the
    // order from left to right.
    const auto place = [&] (int wide)
    {
        const QRect result (x, item.place.y (), wide, side);
        x += wide + gap;
        return result;
    };
    // first is the position of the day box in field.controls, and the button comes three places
    // after it.
    const auto show = [&] (std::size_t first, const Half& half, bool isLast)
    {
        for (std::size_t i = 0; i < parts.size (); ++i)
            if (date.shown & parts[i])
            {
                auto& combo = static_cast<CmCompoDataCombo&> (*field.controls[first + i]);
                make.Create (combo, item, CmStyle::TabStop, place (widths[i] + spare));
                fill (combo, date, parts[i], spare < roomForMonths);
                combo.SetPartName (
                    CuFormat (isLast && date.isRange ? CuText {"Ende, [*]", "end, [*]"} : "[*]", names[i]));
            }
        if (isLast)
            x = end - side; // what the division leaves stands before it
        // The lambda copies half, that is its three pointers, since the local pair from halvesOf
        // () is gone when the button is clicked.
        make.CreateButton (static_cast<CmCompoDataIconButton&> (*field.controls[first + parts.size ()]), place (side),
                           todayIcon, CuPickText ({"Heute", "Today"}),
                           [half]
                           {
                               const QDate today = QDate::currentDate ();
                               half.Select (today.day (), today.month (), today.year ());
                           });
    };
    const auto [first, second] = halvesOf (field);
    show (0, first, !date.isRange);
    if (date.isRange)
    {
        // The boxes of the second date with a gap after each, and its button.
        const int lastWidth = widths[0] + widths[1] + widths[2] + shown * (spare + gap) + side;
        // The dash takes what the divisions left over. In the example of 600 the first date ends
        // at 296 with its gap, lastWidth is 160 + 3 * 36 + 24 = 292, and 600 - 296 - 292 - 4 = 8
        // remain.
        const int rest = end - x - lastWidth - gap;
        between.Create ("-", CmStyle::Center | CmStyle::Middle, place (rest), make.Parent ());
        show (5, second, true);
    }
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text;
    // Goes through six boxes even for a single date, so that the text has the six items that parse
    // () demands.
    for (const auto& [day, month, year] : halvesOf (field))
        for (const CmCompoDataCombo* const box : {day, month, year})
        {
            // A negative position means no selection. That and the empty entry with its 0 both
            // leave the item empty.
            const int item = box->CbGetCurSel ();
            if (const int number = item >= 0 ? box->CbGetItemData (item) : 0; number > 0)
                text += std::to_string (number);
            text += '|';
        }
    // Removes the separator after the last item: day 5 and year 2024 without a month give
    // "5||2024|||".
    text.pop_back ();

    const auto& data = *field.variable->As<SimpleDate> ();
    // The completed dates replace the text, so "||2024|||" is stored as "1|1|2024|31|12|2024".
    // Zeros are written as empty items again.
    if (const auto dates = data.isComplete ? parse (data, text) : std::nullopt)
    {
        text.clear ();
        for (const int number :
             {dates->day, dates->month, dates->year, dates->endDay, dates->endMonth, dates->endYear})
            text.append (number > 0 ? std::to_string (number) : "").push_back ('|');
        text.pop_back ();
    }
    input.value = std::move (text);
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    std::vector<std::string> parts = CuSplit (std::get<std::string> (state), '|');
    // A text in another form is treated as six empty items, which clears the selection instead of
    // reading past the end.
    if (parts.size () != 6)
        parts.assign (6, "");
    const auto number = [&parts] (std::size_t place) { return std::atoi (parts[place].c_str ()); };
    // In a single date the second half consists of boxes without windows, and the code below
    // handles both halves alike.
    const auto [first, second] = halvesOf (field);
    // The offered years move on with the time; where none is asked for, nobody would be told that an older one is lost.
    if (!(field.variable->As<SimpleDate> ()->required & SimpleDate::Year))
        for (const auto& [year, given] : {std::pair (first.year, number (2)), {second.year, number (5)}})
            if (given > 0 && year->CbFindData (given) < 0)
                year->CbAddString (std::to_string (given), given);
    // Comes after the years were added, because Select () can only choose what is in the list.
    first.Select (number (0), number (1), number (2));
    second.Select (number (3), number (4), number (5));
}
}

// Which parts must be given is settled by RequiredControl in check (), not by a general
// requirement for the variable.
const CwSetVarKind CmCompoDataKinds::SimpleDate {.define = define,
                                                 .canBeRequired = false,
                                                 .check = check,
                                                 .width = width,
                                                 .height = height,
                                                 .build = build,
                                                 .read = read,
                                                 .write = write};
