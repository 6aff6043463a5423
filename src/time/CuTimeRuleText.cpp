// Time rules as texts: the line that scripts store and the sentence that people read.
#include "time/CuTimeRule.h"

#include "base/CuFormat.h"
#include "time/CuDateNames.h"
#include "time/CuTimeRuleWords.h"

#include <array>
#include <bit>

using namespace CuTimeRuleWords;

namespace
{
// Has to match both the initial start_ of a rule and the date that the reader assumes, because
// Format omits it and the reader then fills it in.
constexpr CuDateTimeRec defaultStart {.year = 2023, .month = 1, .day = 1};
constexpr CuSpec twoDigits {2, CuSpec::ZeroFill};

// The number of the bit is the place in the table: 16 gives 4, Friday. A set of no or several days
// falls back to the first name, and the remainder keeps bit 7, which is no weekday, inside the
// table.
const CuText& weekdayName (std::uint8_t bit)
{
    return ruleWeekdays[std::has_single_bit (bit) ? std::countr_zero (bit) % 7 : 0];
}

// 30600, for example, gives 08:30:00.
std::string timeText (int secondOfDay)
{
    return CuFormat ("[*]:[*]:[*]", twoDigits, secondOfDay / 3600, twoDigits, secondOfDay / 60 % 60, twoDigits,
                     secondOfDay % 60);
}

// The reader accepts beginnings of words, so three letters are enough for it.
std::string shortName (const CuText& name)
{
    return std::string (name.english.substr (0, 3));
}
}

// An empty rule has an empty time window in its line: without one, it would be read as "always".
std::string CuTimeRule::Format () const
{
    const bool fixed = weekdays_ == 0;
    const KindWord word = kind_ == Kind::Daily     ? KindWord::Daily
                          : kind_ == Kind::Weekly  ? KindWord::Weekly
                          : kind_ == Kind::Monthly ? (fixed ? KindWord::MonthlyFixed : KindWord::MonthlyDyn)
                                                   : (fixed ? KindWord::YearlyFixed : KindWord::YearlyDyn);
    std::string text (kindWords[static_cast<std::size_t> (word)].english);
    // An interval of 1 must not be written, since the reader takes numbers from 2 on after the
    // slash.
    if (interval_ > 1)
        CuAppendFormat (text, "/[*]", interval_);
    text += ' ';

    if (kind_ == Kind::Weekly && weekdays_ == CuWeekday::All)
        text += "Mon-Sun ";
    else if (kind_ == Kind::Weekly && weekdays_ == CuWeekday::WorkingWeek)
        text += "Mon-Fri ";
    else if (kind_ == Kind::Weekly)
    {
        // Bit 0 is Monday, as in ruleWeekdays: a set of 5 is written as "Mon Wed ".
        for (std::size_t day = 0; day < ruleWeekdays.size (); ++day)
            if (weekdays_ >> day & 1)
                text += shortName (ruleWeekdays[day]) + ' ';
    }
    else if (kind_ != Kind::Daily && fixed)
        CuAppendFormat (text, "[*] ", day_);
    else if (kind_ != Kind::Daily)
    {
        const std::size_t ordinal = day_ == 0 ? ordinalWords.size () - 1 : day_ - 1u;
        text += day_ < ordinalWords.size () ? ordinalWords[ordinal].english : "???";
        text += ' ' + shortName (weekdayName (weekdays_)) + ' ';
    }
    if (kind_ == Kind::Yearly)
        text += (month_ >= 1 && month_ <= 12 ? shortName (CuMonthNames[month_ - 1]) : "???") + ' ';

    if (IsWholeDay () && start_ == defaultStart)
        return text;
    // The window may stay blank while a date follows. A rule for every second working week, valid
    // all day from 1 December 2024 on, becomes "Weekly/2 Mon-Fri # # 01.12.2024", and the reader
    // takes the blank part as the whole day.
    text += "# ";
    // Covers an interval of 0 as well, which the line cannot express: read back, the interval is
    // 1, and it is the window that keeps the rule empty.
    if (IsEmpty ())
        text += timeText (0) + '-' + timeText (0) + ' ';
    else if (!IsWholeDay ())
        text += timeText (windowStart_) + '-' + timeText (windowEnd_) + ' ';
    if (start_ != defaultStart)
        CuAppendFormat (text, "# [*].[*].[*]", twoDigits, start_.day, twoDigits, start_.month, start_.year);
    return text;
}

// An empty rule gives an empty text, whichever parts are asked for.
std::string CuTimeRule::Describe (int parts) const
{
    if (IsEmpty ())
        return {};
    if (parts == 0)
        parts = RulePart | WindowPart | StartPart;

    std::string text;
    if (parts & RulePart)
        text = DescribeRule ();
    if (parts & WindowPart)
    {
        // 86,399 is 23:59:59, the last second of the day. An end of the window that coincides with
        // an end of the day is left out of the sentence.
        const bool fromMidnight = windowStart_ == 0, toMidnight = windowEnd_ == 86'399;
        const std::string start = timeText (windowStart_), end = timeText (windowEnd_);
        text += ' ';
        if (fromMidnight && toMidnight)
            CuAppendFormat (text, {"durchgehend", "continuously"});
        else if (fromMidnight)
            CuAppendFormat (text, {"bis [*]", "until [*]"}, end);
        else if (toMidnight)
            CuAppendFormat (text, {"ab [*]", "from [*]"}, start);
        else
            CuAppendFormat (text, {"von [*] bis [*]", "from [*] to [*]"}, start, end);
    }
    if ((parts & StartPart) && start_ != defaultStart)
        CuAppendFormat (text, {" ab dem [*].[*].[*]", " starting [*].[*].[*]"}, start_.day, start_.month,
                        start_.year);
    return text;
}

// Joins how often and on which day. A monthly rule with day_ 2 and the Monday bit reads "Every
// month on the 2. Monday" in English. Describe has already dropped empty rules, so the interval is
// at least 1 here.
std::string CuTimeRule::DescribeRule () const
{
    struct Frequency
    {
        CuText every, everyNth;
    };
    // Indexed by kind_, so the rows must keep the order of Kind.
    constexpr std::array<Frequency, 4> frequencies {
        {{{"Jeden Tag", "Every day"}, {"Jeden [*]. Tag", "Every [*]. day"}},
         {{"Jede Woche", "Every week"}, {"Jede [*]. Woche", "Every [*]. week"}},
         {{"Jeden Monat", "Every month"}, {"Jeden [*]. Monat", "Every [*]. month"}},
         {{"Jedes Jahr", "Every year"}, {"Jedes [*]. Jahr", "Every [*]. year"}}}};
    const Frequency& frequency = frequencies[static_cast<std::size_t> (kind_)];
    std::string text = interval_ == 1 ? CuFormat (frequency.every) : CuFormat (frequency.everyNth, interval_);
    if (kind_ == Kind::Daily)
        return text;

    text += ' ';
    if (kind_ == Kind::Weekly)
        return text + DescribeWeekdays ();
    if (weekdays_ == 0)
        CuAppendFormat (text, {"am [*].", "on the [*]th"}, day_);
    else if (day_ == 0)
        CuAppendFormat (text, {"am letzten [*]", "on the last [*]"}, weekdayName (weekdays_));
    else
        CuAppendFormat (text, {"am [*]. [*]", "on the [*]. [*]"}, day_, weekdayName (weekdays_));
    if (kind_ == Kind::Yearly)
    {
        // A month out of range falls back to the first name instead of reading outside the table.
        const CuText& month = CuMonthNames[month_ >= 1 && month_ <= 12 ? month_ - 1 : 0];
        CuAppendFormat (text, weekdays_ == 0 ? CuText (" [*]") : CuText (" im [*]", " in [*]"), month);
    }
    return text;
}

// Three common sets have wordings of their own; others are listed from Monday on, so that 5 gives
// "Mo, We" in English.
std::string CuTimeRule::DescribeWeekdays () const
{
    constexpr std::array<CuText, 7> names {
        {{"Mo", "Mo"}, {"Di", "Tu"}, {"Mi", "We"}, {"Do", "Th"}, {"Fr", "Fr"}, {"Sa", "Sa"}, {"So", "Su"}}};
    switch (weekdays_)
    {
    case CuWeekday::All: return CuFormat ({"täglich", "daily"});
    case CuWeekday::WorkingWeek: return CuFormat ({"an jedem Wochentag", "on every weekday"});
    case CuWeekday::Weekend: return CuFormat ({"am Wochenende", "on weekends"});
    default: break;
    }
    std::string text;
    for (std::size_t day = 0; day < names.size (); ++day)
        if (weekdays_ >> day & 1)
        {
            text += text.empty () ? "" : ", ";
            text += CuPickText (names[day]);
        }
    return text;
}
