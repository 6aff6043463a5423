/*
 * Holds the tables of German holidays and works out their dates and days off for one year. Build
 * copies the tables into a list, where the Add methods store just the rule of a holiday.
 * ComputeYear then derives day, month and work from the rules, and Find searches these results.
 * Until ComputeYear has run, day and month are 0 and Find meets no real date.
 */
#include "time/CuHolidayList.h"

#include "time/CuFileTime.h"

#include <algorithm>
#include <limits>

namespace
{
// A set of states is a bit mask with one bit for each state, so sets are joined with | and
// compared with &.
constexpr std::uint32_t all = CuHolidayList::allStates;
constexpr std::uint32_t berlin = 0x4, mecklenburgVorpommern = 0x80, thueringen = 0x8000;
constexpr std::uint32_t bremenHamburgNiedersachsenSchleswigHolstein = 0x4130;
// As the last year of a law, forGood lets the test in ComputeYear hold for each later year.
constexpr int reformationDay = 6, forGood = std::numeric_limits<int>::max ();

// Holidays keep spans onto these arrays, not copies, so the arrays must last as long as the lists
// do.
constexpr CuHoliday::Law reformation[] = {{bremenHamburgNiedersachsenSchleswigHolstein, 2018, forGood}};
constexpr CuHoliday::Law womensDay[] = {{berlin, 2019, forGood}, {mecklenburgVorpommern, 2023, forGood}};
constexpr CuHoliday::Law liberation[] = {{berlin, 2020, 2020}, {berlin, 2025, 2025}};
constexpr CuHoliday::Law uprising[] = {{berlin, 2028, 2028}};
constexpr CuHoliday::Law childrensDay[] = {{thueringen, 2019, forGood}};

struct FixedDay
{
    int id;
    const char* name;
    int day, month;
    std::uint32_t states;
    std::span<const CuHoliday::Law> laws = {};
};

// Find returns the first match, so the order decides when two holidays meet. On 1 May 2008, which
// was also Ascension Day, it gives "Tag der Arbeit", since the fixed days are added first.
constexpr FixedDay fixedDays[] = {
    {1, "Neujahrstag", 1, 1, all},
    {2, "Heilige drei Könige", 6, 1, 0x2003},
    {3, "Tag der Arbeit", 1, 5, all},
    {4, "Mariä Himmelfahrt", 15, 8, 0x802},
    {5, "Tag der deutschen Einheit", 3, 10, all},
    {reformationDay, "Reformationstag", 31, 10, 0xB088, reformation},
    {7, "Allerheiligen", 1, 11, 0xE03},
    {8, "Mariä Empfängnis", 8, 12, 0},
    {9, "Heilig Abend", 24, 12, 0},
    {10, "1. Weihnachtstag", 25, 12, all},
    {11, "2. Weihnachtstag", 26, 12, all},
    {12, "Silvester", 31, 12, 0},
    {13, "Internationaler Frauentag", 8, 3, 0, womensDay},
    {14, "Tag der Befreiung", 8, 5, 0, liberation},
    {15, "Jahrestag des Volksaufstands", 17, 6, 0, uprising},
    {16, "Weltkindertag", 20, 9, 0, childrensDay},
};

struct EasterDay
{
    int id;
    const char* name;
    // Days from Easter Sunday, negative before it.
    int offset;
    std::uint32_t states;
};

constexpr EasterDay easterDays[] = {
    {1001, "Weiberfastnacht", -52, 0}, {1002, "Rosenmontag", -48, 0},
    {1003, "Aschermittwoch", -46, 0},  {1004, "Palmsonntag", -7, 0},
    {1005, "Gründonnerstag", -3, 0},   {1006, "Karfreitag", -2, all},
    {1007, "Karsamstag", -1, 0},       {1008, "Ostersonntag", 0, 0x8},
    {1009, "Ostermontag", 1, all},     {1010, "Christi Himmelfahrt", 39, all},
    {1011, "Pfingstsonntag", 49, 0x8}, {1012, "Pfingstmontag", 50, all},
    {1013, "Fronleichnam", 60, 0xE43},
};

// For the rules Easter and Penance; ComputeYear takes fixed days straight from the rule.
FileTime dateOf (const CuHoliday& holiday, int year)
{
    if (holiday.rule == CuHoliday::Rule::Easter)
    {
        const CuDay easter = CuEasterDate (year);
        return CuFileTimeAddDate (CuFileTimeFromDate (easter.day, easter.month, year), holiday.easterOffset, 0, 0);
    }
    constexpr int wednesday = 3;
    const FileTime latest = CuFileTimeFromDate (22, 11, year);
    // Goes back 0 to 6 days from 22 November, the latest possible date. In 2024 that was a Friday:
    // (5 + 7 - 3) % 7 = 2 days back is Wednesday the 20th.
    return CuFileTimeAddDate (latest, -((platform::weekdayOf (latest) + 7 - wednesday) % 7), 0, 0);
}
}

CuHolidayList CuHolidayList::Build ()
{
    CuHolidayList list;
    for (const FixedDay& day : fixedDays)
    {
        list.AddFixed (day.id, day.name, day.day, day.month, day.states);
        // AddFixed takes no laws, so they are set on the entry it has just appended.
        list.holidays_.back ().laws = day.laws;
    }
    for (const EasterDay& day : easterDays)
        list.AddEaster (day.id, day.name, day.offset, day.states);
    list.AddPenance (2001, "Buß- und Bettag", 0x1000);
    return list;
}

void CuHolidayList::AddFixed (int id, std::string_view name, int day, int month, std::uint32_t states,
                              CuHoliday::Work preset)
{
    holidays_.push_back ({.id = id,
                          .name = std::string (name),
                          .rule = CuHoliday::Rule::Fixed,
                          .ruleDay = day,
                          .ruleMonth = month,
                          .states = states,
                          .preset = preset});
}

void CuHolidayList::AddEaster (int id, std::string_view name, int offset, std::uint32_t states,
                               CuHoliday::Work preset)
{
    holidays_.push_back ({.id = id,
                          .name = std::string (name),
                          .rule = CuHoliday::Rule::Easter,
                          .easterOffset = offset,
                          .states = states,
                          .preset = preset});
}

void CuHolidayList::AddPenance (int id, std::string_view name, std::uint32_t states, CuHoliday::Work preset)
{
    holidays_.push_back (
        {.id = id, .name = std::string (name), .rule = CuHoliday::Rule::Penance, .states = states, .preset = preset});
}

// Writes the results anew from the rule fields, which it leaves alone, so a list can be computed
// again for another year or other states.
void CuHolidayList::ComputeYear (int year, std::uint32_t states)
{
    for (CuHoliday& holiday : holidays_)
    {
        // A fixed day stays what it is: in most years, 29 February is no day at all.
        holiday.day = holiday.ruleDay;
        holiday.month = holiday.ruleMonth;
        if (holiday.rule != CuHoliday::Rule::Fixed)
        {
            const auto date = platform::calendarOf (dateOf (holiday, year)).value_or (platform::CalendarTime ());
            holiday.day = date.day;
            holiday.month = date.month;
        }

        // 500 years after the Reformation its day was free everywhere.
        holiday.statesThen = holiday.id == reformationDay && year == 2017 ? all : holiday.states;
        // Laws add to the states of the rule: 8 May is a day off in Berlin in 2020 and 2025, but
        // not in the years between.
        for (const CuHoliday::Law& law : holiday.laws)
            if (law.firstYear <= year && year <= law.lastYear)
                holiday.statesThen |= law.states;
        // One common state is enough. A day that is free everywhere is off even when `states` is
        // 0.
        const bool off = holiday.statesThen == all || (holiday.statesThen & states) != 0;
        // Without Berlin or Mecklenburg-Vorpommern among the states, or before 2019, 8 March gets
        // no date and Find passes over it. Days with neither states nor laws, such as "Silvester",
        // keep theirs as working days.
        if (!off && !holiday.states && !holiday.laws.empty ())
            holiday.day = holiday.month = 0;
        holiday.work = holiday.preset != CuHoliday::Work::FullDay ? holiday.preset
                       : off                                      ? CuHoliday::Work::Free
                                                                  : CuHoliday::Work::FullDay;
    }
}

// The pointer leads into the list and holds until an Add method makes the vector grow.
const CuHoliday* CuHolidayList::Find (int day, int month) const noexcept
{
    const auto found = std::ranges::find_if (holidays_, [&] (const CuHoliday& holiday)
                                             { return holiday.day == day && holiday.month == month; });
    return found != holidays_.end () ? &*found : nullptr;
}
