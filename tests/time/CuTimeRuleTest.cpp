/*
 * Checks rules that say on which days and in which time window something is due. Texts are parsed,
 * written back in their normal form and described in English and German, and bad texts must give a
 * message that names the place. The search for due moments is compared with simple day-by-day
 * conditions over ten years, then tried with rules that never match and values out of range.
 * Helpers build rules and dates and collect the text of a failure.
 */
#include "time/CuTimeRule.h"
#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

#include <functional>

namespace
{
// A text that does not parse marks the test as failed but still yields a default rule, so the
// caller goes on without reading an empty optional.
CuTimeRule rule (const char* text)
{
    const auto found = CuTimeRule::FromText (text);
    EXPECT_TRUE (found) << text << ": " << CuThreadContext::Get ().details.Peek ();
    return found.value_or (CuTimeRule ());
}

// Takes the year first, whereas Set wants the time, then day, month and year. Out-of-range parts
// are passed on as they are, which the carrying test relies on.
CuDateTimeRec at (unsigned year, unsigned month, unsigned day, unsigned hour = 0, unsigned minute = 0,
                  unsigned second = 0)
{
    CuDateTimeRec time;
    time.Set (hour, minute, second, day, month, year);
    return time;
}

// Clears the old error first, so the returned details belong to this text alone.
std::string failure (const char* text)
{
    CuMsgSink::ClearError ();
    EXPECT_FALSE (CuTimeRule::FromText (text)) << text;
    return std::string (CuThreadContext::Get ().details.Peek ());
}
}

TEST (CuDateTimeRec, carriesAndAdds)
{
    EXPECT_EQ (at (2023, 2, 31), at (2023, 3, 3));
    // Month 14 of 2023 is February 2024, and day 0 is the day before it, 31 January. 25:61:61 is
    // 26:02:01, which carries one day further, to 1 February 02:02:01.
    EXPECT_EQ (at (2023, 14, 0, 25, 61, 61), at (2024, 2, 1, 2, 2, 1));
    EXPECT_EQ (at (2023, 0, 1), at (2022, 12, 1));
    // Dates before 1601 are raised to 1 January 1601, but the time of day is kept.
    EXPECT_EQ (at (1500, 7, 7, 5), (CuDateTimeRec {.year = 1601, .month = 1, .day = 1, .hour = 5}));

    CuDateTimeRec time = at (2024, 1, 31, 23, 59, 59);
    EXPECT_TRUE (time.Add (0, 0, 1, 0, 0, 0));
    EXPECT_EQ (time, at (2024, 2, 1));
    time = at (2024, 3, 31);
    // Adding months limits the day to the length of the month, unlike Set, which carries: 31 March
    // 2024 less 13 months is 28 February 2023 and not 3 March.
    EXPECT_TRUE (time.Add (0, 0, 0, 0, -13, 0));
    EXPECT_EQ (time, at (2023, 2, 28));
    // A result before the calendar begins is refused, and the record keeps its old value.
    EXPECT_FALSE (time.Add (0, 0, 0, 0, 0, -500));
    EXPECT_EQ (time, at (2023, 2, 28));
    // A file time of 0 and the empty record stand for each other, in both directions.
    EXPECT_EQ (CuDateTimeRec::FromFileTime (0), CuDateTimeRec ());
    EXPECT_EQ (CuDateTimeRec ().ToFileTime (), 0u);
}

TEST (CuTimeRule, textsInBothLanguages)
{
    struct Case
    {
        const char *text, *format, *english, *german;
    };
    // The parts between the # signs are the rule, the time window and the start date. A missing
    // start time counts as 00:00:00, and missing parts of the end are filled up to 59, so 8-17
    // lasts until 17:59:59. 17-8 is filled first and swapped afterwards, which gives
    // 08:59:59-17:00:00. Day ranges are swapped too, so Fr-Mo becomes Mon-Fri, and "Sa-" runs to
    // Sunday.
    constexpr Case cases[] = {
        {"Daily", "Daily ", "Every day continuously", "Jeden Tag durchgehend"},
        {"", "Daily ", "Every day continuously", "Jeden Tag durchgehend"},
        {"Weekly Mon-Fri # 8-17", "Weekly Mon-Fri # 08:00:00-17:59:59 ",
         "Every week on every weekday from 08:00:00 to 17:59:59",
         "Jede Woche an jedem Wochentag von 08:00:00 bis 17:59:59"},
        {"Wöchentlich Fr-Mo", "Weekly Mon-Fri ", "Every week on every weekday continuously",
         "Jede Woche an jedem Wochentag durchgehend"},
        {"weekly Sa-", "Weekly Sat Sun ", "Every week on weekends continuously",
         "Jede Woche am Wochenende durchgehend"},
        {"Weekly", "Daily ", "Every day continuously", "Jeden Tag durchgehend"},
        {"Weekly/2", "Weekly/2 Mon-Sun ", "Every 2. week daily continuously", "Jede 2. Woche täglich durchgehend"},
        {"Weekly/2 Mo Mi Fri # 8-17 # 5.2.2024", "Weekly/2 Mon Wed Fri # 08:00:00-17:59:59 # 05.02.2024",
         "Every 2. week Mo, We, Fr from 08:00:00 to 17:59:59 starting 5.2.2024",
         "Jede 2. Woche Mo, Mi, Fr von 08:00:00 bis 17:59:59 ab dem 5.2.2024"},
        {"MonthlyFixed 15 # -12:00:00", "MonthlyFixed 15 # 00:00:00-12:00:00 ",
         "Every month on the 15th until 12:00:00", "Jeden Monat am 15. bis 12:00:00"},
        {"MonatlichD/3 Letzter Fr # 22:30-", "MonthlyDyn/3 Last Fri # 22:30:00-23:59:59 ",
         "Every 3. month on the last Friday from 22:30:00", "Jeden 3. Monat am letzten Freitag ab 22:30:00"},
        {"YearlyDyn Letzter Sunday Mär", "YearlyDyn Last Sun Mar ",
         "Every year on the last Sunday in March continuously", "Jedes Jahr am letzten Sonntag im März durchgehend"},
        {"YearlyDyn Zw Mon Mai", "YearlyDyn Second Mon May ", "Every year on the 2. Monday in May continuously",
         "Jedes Jahr am 2. Montag im Mai durchgehend"},
        {"YearlyFixed 24 Dec # # 1.12.2024", "YearlyFixed 24 Dec # # 01.12.2024",
         "Every year on the 24th December continuously starting 1.12.2024",
         "Jedes Jahr am 24. Dezember durchgehend ab dem 1.12.2024"},
        {"Daily # 17-8", "Daily # 08:59:59-17:00:00 ", "Every day from 08:59:59 to 17:00:00",
         "Jeden Tag von 08:59:59 bis 17:00:00"},
        {"Daily # # 31.2.2023", "Daily # # 03.03.2023", "Every day continuously starting 3.3.2023",
         "Jeden Tag durchgehend ab dem 3.3.2023"},
        {"Daily # # 1.1.1601", "Daily # # 01.01.1601", "Every day continuously starting 1.1.1601",
         "Jeden Tag durchgehend ab dem 1.1.1601"}, // a date that a script has never set
        {"Daily # # 31.12.9999", "Daily # # 31.12.9999", "Every day continuously starting 31.12.9999",
         "Jeden Tag durchgehend ab dem 31.12.9999"},
        {"Daily/90", "Daily/90 ", "Every 90. day continuously", "Jeden 90. Tag durchgehend"},
        {"Weekly Mon # 0:0:0-0:0:0", "Weekly Mon # 00:00:00-00:00:00 ", "", ""}, // never
    };
    for (const Case& c : cases)
    {
        const CuTimeRule parsed = rule (c.text);
        // The normal form is English whatever language the input used, and it keeps the blank
        // after its last filled part.
        EXPECT_EQ (parsed.Format (), c.format);
        EXPECT_EQ (parsed.Describe (), c.english);
        CuSetLanguage (CuGerman);
        EXPECT_EQ (parsed.Describe (), c.german);
        CuSetLanguage (CuEnglish);
        // The normal form must parse to an equal rule, which shows that formatting loses nothing
        // that the comparison looks at.
        EXPECT_TRUE (rule (c.format) == parsed) << c.format;
    }
    // RulePart leaves out the time window, so "continuously" is missing.
    EXPECT_EQ (rule ("MonthlyFixed 1").Describe (CuTimeRule::RulePart), "Every month on the 1th");
}

TEST (CuTimeRule, failuresNameThePlace)
{
    // The message goes from the whole rule to the part and then to the exact place. "M" is
    // ambiguous because an abbreviation must fit exactly one name, and "####" splits into five
    // parts where at most three are allowed.
    constexpr std::pair<const char*, const char*> cases[] = {
        {"M", "Could not parse the time rule \"M\":\n"
              "Error in the string at \"M\":\n"
              "The identifier is not unique, it can be interpreted as \"MonatlichFest\" or as \"MonatlichDyn\"."},
        {"Daily/1", "Could not parse the time rule \"Daily/1\":\n"
                    "Error in the string at \"1\":\n"
                    "Expecting a number in the range from 2-65535."},
        {"Daily # 8-17 # 15.3", "Could not parse the time rule \"Daily # 8-17 # 15.3\":\n"
                                "Invalid date specification \"15.3\":\n"
                                "Unexpected end of the input string."},
        {"Daily # 8x-17", "Could not parse the time rule \"Daily # 8x-17\":\n"
                          "Invalid time specification \"8x\":\n"
                          "Error in the string at \"x\":\n"
                          "Unexpected character 'x'."},
        {"MonthlyDyn", "Could not parse the time rule \"MonthlyDyn\":\n"
                       "Error at the end of data:\n"
                       "Expecting one of the following identifiers (or the German equivalent):\n"
                       "  First\n  Second\n  Third\n  Fourth\n  Fifth\n  Last"},
        {"Daily # 8", "Could not parse the time rule \"Daily # 8\":\n"
                      "The time slot must be specified in the format \"hh:mm:ss-hh:mm:ss\"."},
        {"####", "Could not parse the time rule \"####\":\n"
                 "The rule must be specified in the format \"rule # time slot # start date\")."},
    };
    for (const auto& [text, message] : cases)
        EXPECT_EQ (failure (text), message);
    // These only have to fail with some message. 65536 is one above the largest interval, and a
    // time window may not start at hour 24.
    for (const char* text :
         {"Daily/65536", "Weekly -", "Weekly Mon--", "Weekly Mon/", "YearlyFixed 32 Jan", "Daily # 24-"})
        EXPECT_NE (failure (text), "");
}

// Each rule against a plain description of its days, over ten years of days that hold all changes of the clocks.
TEST (CuTimeRule, findsEachDueDayOfTenYears)
{
    // The window from 2:30 to 3:15 touches the hour that is skipped in March and repeated in
    // October, so the search must go by calendar time and not by elapsed seconds.
    setenv ("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset ();
    // Seconds count from 1 January 1601, a Monday, so a day number modulo 7 is 0 for Monday and 6
    // for Sunday. The rules below have no start date and count their intervals from 1 January
    // 2023. That day is a Sunday, so startWeek is the week that began on 26 December 2022.
    const std::int64_t start = *at (2023, 1, 1).ToSeconds () / 86400, startWeek = start / 7;
    const auto monthOf = [] (const CuDateTimeRec& day) { return (day.year - 2023) * 12 + day.month - 1; };
    using Days = std::function<bool (std::int64_t, const CuDateTimeRec&)>;
    // Each condition restates its rule without searching. The last Sunday is one whose date a week
    // later lies in another month, and a fifth Monday must fall after the 28th. For
    // "MonthlyFixed/5 30" the months are January, June and November 2023, then April 2024.
    const std::pair<const char*, Days> cases[] = {
        {"Daily", [] (auto, auto&) { return true; }},
        {"Daily/3", [&] (auto n, auto&) { return (n - start) % 3 == 0; }},
        {"Weekly Wed Sat", [] (auto n, auto&) { return n % 7 == 2 || n % 7 == 5; }},
        {"Weekly/4 Tue Sun",
         [&] (auto n, auto&) { return (n / 7 - startWeek) % 4 == 0 && (n % 7 == 1 || n % 7 == 6); }},
        {"MonthlyFixed 31", [] (auto, auto& day) { return day.day == 31; }},
        {"MonthlyFixed/5 30", [&] (auto, auto& day) { return day.day == 30 && monthOf (day) % 5 == 0; }},
        {"MonthlyDyn Last Sun", [] (auto n, auto& day)
         { return n % 7 == 6 && CuDateTimeRec::FromSeconds ((n + 7) * 86400)->month != day.month; }},
        {"MonthlyDyn Fifth Mon", [] (auto n, auto& day) { return n % 7 == 0 && day.day > 28; }},
        {"YearlyFixed 29 Feb", [] (auto, auto& day) { return day.day == 29 && day.month == 2; }},
        {"YearlyDyn/2 First Fri Sep",
         [] (auto n, auto& day) { return n % 7 == 4 && day.day <= 7 && day.month == 9 && day.year % 2 == 1; }},
    };
    const std::int64_t first = *at (2022, 6, 1).ToSeconds () / 86400, last = *at (2032, 6, 1).ToSeconds () / 86400;
    for (const auto& [text, isDue] : cases)
    {
        const CuTimeRule tested = rule ((std::string (text) + " # 2:30:00-3:15:00").c_str ());
        CuDateTimeRec next;
        // Runs backwards so that next already holds the start of the following due window when a
        // day is checked. The eight extra years let even 29 February come up before the first day
        // whose found value is compared: after June 2032, that is in 2036.
        for (std::int64_t n = last + 366 * 8; n >= first; --n)
        {
            const CuDateTimeRec day = *CuDateTimeRec::FromSeconds (n * 86400);
            // The loop begins before the start date, where no day may be due although the
            // condition holds.
            const bool due = n >= start && isDue (n, day);
            // Asks the rule about one moment of the day. If it is not due, the reported start must
            // equal next, except on the extra days, where next may still be empty.
            const auto ask = [&] (int hour, int minute, int second, bool expected)
            {
                CuDateTimeRec found, moment = day;
                moment.Add (hour, minute, second, 0, 0, 0);
                const bool answer = tested.IsDue (moment, &found);
                return answer == expected && (answer || n > last || found == next);
            };
            // The order within a day matters: just after the window, next must still be that of a
            // later day. Only then is it set to 2:30 of this day, which 2:29:59 must report. Both
            // ends of the window count as due.
            ASSERT_TRUE (ask (3, 15, 1, false)) << text << " " << n;
            if (due)
            {
                ASSERT_TRUE (ask (3, 15, 0, true) && ask (2, 30, 0, true)) << text << " " << n;
                next = day;
                next.Add (2, 30, 0, 0, 0, 0);
            }
            ASSERT_TRUE (ask (2, 29, 59, false)) << text << " " << n;
        }
    }
}

TEST (CuTimeRule, neverMatchingRulesEnd)
{
    CuDateTimeRec next;
    EXPECT_FALSE (rule ("YearlyFixed 30 Feb # 8-").IsDue (at (2024, 5, 5), &next));
    // The search gives up after 25 years. It then leaves the first of the month where it stopped,
    // 2024 + 25 = 2049, so a filled next does not prove that a due day exists.
    EXPECT_EQ (next, at (2049, 2, 1, 8));
    EXPECT_FALSE (rule ("MonthlyFixed/12 31 # # 1.2.2023").IsDue (at (2023, 2, 5), &next));
    EXPECT_EQ (next, at (2048, 2, 1));

    CuTimeRule far = rule ("Daily");
    // 4,000,000,000 days are about 11 million years, so the second due day lies beyond the
    // calendar and next must come back empty.
    far.SetStart (1, 1, 2023, 4'000'000'000);
    EXPECT_FALSE (far.IsDue (at (2023, 1, 2), &next));
    EXPECT_EQ (next, CuDateTimeRec ());
    // The setters take values that no text could give. The results of the searches are not
    // compared; they only have to end, also close to the end of 30827, the last year of a Windows
    // SYSTEMTIME.
    for (const std::uint8_t odd : {0, 200, 255})
    {
        far.SetYearlyDyn (odd, odd, odd);
        far.IsDue (at (2023, 1, 2), &next);
        far.SetMonthlyFixed (odd);
        far.IsDue (at (30827, 12, 31, 23), &next);
        far.SetWeekly (odd);
        far.IsDue (at (30827, 12, 31, 23), &next);
        EXPECT_NE (far.Format (), far.Describe ());
    }
}

TEST (CuTimeRule, earliestOfSeveral)
{
    // Rules without a kind are skipped wherever they stand. The 12 o'clock rule comes before the
    // 10 o'clock one, so taking the first match instead of the earliest would show.
    const CuTimeRule rules[] = {CuTimeRule (), rule ("Daily # 12-13"), rule ("Daily # 10-11"), CuTimeRule ()};
    CuDateTimeRec next;
    EXPECT_FALSE (CuStuff::MatchTimeRules (at (2024, 1, 1), rules, &next));
    EXPECT_EQ (next, at (2024, 1, 1, 10));
    // "12-13" lasts until 13:59:59, so this is its last due second.
    EXPECT_TRUE (CuStuff::MatchTimeRules (at (2024, 1, 1, 13, 59, 59), rules, &next));
    // With only an empty rule left, next must be cleared and not keep its earlier value.
    EXPECT_FALSE (CuStuff::MatchTimeRules (at (2024, 1, 1), std::span (rules, 1), &next));
    EXPECT_EQ (next, CuDateTimeRec ());
}

TEST (CuTimeRule, equality)
{
    CuTimeRule a = rule ("MonthlyFixed 5"), b = a;
    EXPECT_TRUE (a == b);
    b.SetYearlyFixed (3, 5);
    EXPECT_FALSE (a == b);
    // Both lose their kind but keep different day and month values from before.
    a.ClearKind (), b.ClearKind ();
    EXPECT_TRUE (a == b); // what is left of the other kinds does not count
    b.SetTimeWindow (1, 0, 0, 2, 0, 0);
    EXPECT_FALSE (a == b);
}
