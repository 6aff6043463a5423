// Reads the line of a time rule: "rule # time window # start date", the last two of them optional.
//
// Every word counts in German and in English, and in any length that is still unique. What is wrong is reported from
// the inside out: the word, its place, the part of the rule, the rule.
#include "time/CuTimeRule.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "time/CuTimeRuleWords.h"

#include <utility>

using namespace CuTimeRuleWords;

namespace
{
constexpr int messageId = 10693;
constexpr int longestInterval = 0xFFFF; // scripts set long ones, and their rules are stored as texts

// Letters beyond ASCII are as good as each other: a rule may come from a file in another code page.
bool sameLetter (char a, char b)
{
    // Works whether char is signed or not: a byte beyond ASCII is then either negative or greater
    // than 0x7F, and fails the test both ways.
    const auto plain = [] (char c) { return c >= 0x30 && c <= 0x7F; };
    return CuToLower (a) == CuToLower (b) || (!plain (a) && !plain (b));
}

// The word may be any beginning of the keyword, so "We" fits "Weekly". An empty word fits nothing,
// or else it would match the whole table, and the length check keeps std::equal from reading past
// the end of the keyword.
bool beginsWith (std::string_view keyword, std::string_view word)
{
    return !word.empty () && word.size () <= keyword.size () &&
           std::equal (word.begin (), word.end (), keyword.begin (), sameLetter);
}

// A cursor over one part of the rule. Its reading methods skip white space first and move on past
// what they accept; on failure they report it and give false, so callers chain them with && and
// stop at the first error. The reader holds views only, so the text must outlive it.
class Reader
{
public:
    explicit Reader (std::string_view text) : text_ (CuSkipWhite (text)), rest_ (text_) {}

    std::string_view text () const noexcept { return text_; }
    bool atEnd () noexcept
    {
        rest_ = CuSkipWhite (rest_);
        return rest_.empty ();
    }
    // atEnd does two things here: it drops the white space before the character and makes sure
    // that rest_[0] exists.
    bool skip (char c) noexcept
    {
        if (atEnd () || rest_[0] != c)
            return false;
        rest_.remove_prefix (1);
        return true;
    }

    // The place of a keyword in its table.
    bool keyword (std::span<const CuText> keywords, int& index);
    bool number (int first, int last, int& value);
    bool expect (char c) { return skip (c) || failUnexpected (); }
    bool expectEnd () { return atEnd () || failUnexpected (); }

private:
    bool failHere ();
    bool failUnexpected ();

    // Keep this order: members are initialised as declared, and the constructor copies rest_ from
    // text_. text_ stays whole for error messages while rest_ shrinks from the front.
    std::string_view text_, rest_;
};

bool Reader::failHere ()
{
    constexpr std::size_t shown = 10;
    if (atEnd ())
        return CuFail (0, {"Fehler am Ende der Daten:", "Error at the end of data:"});
    return CuFail (0, {"Fehler in den Daten bei \"[*]\":", "Error in the string at \"[*]\":"},
                   rest_.substr (0, shown));
}

// At the end of the text one message is enough. Otherwise the character is named first and
// failHere then adds the place, quoting what is still unread.
bool Reader::failUnexpected ()
{
    if (atEnd ())
        return CuFail (messageId, {"Unerwartetes Ende der Eingabedaten.", "Unexpected end of the input string."});
    CuFail (messageId, {"Unerwartetes Zeichen '[*]'.", "Unexpected character '[*]'."}, rest_[0]);
    return failHere ();
}

// Compares the next word with both languages of each entry and goes on after a hit, since a later
// entry may fit as well. "W" is accepted for kinds, as "Wöchentlich" and "Weekly" share one entry,
// while "F" among the ordinals fits "First" and "Fourth" and fails. On failure the word stays
// unread, so that failHere can quote it.
bool Reader::keyword (std::span<const CuText> keywords, int& index)
{
    rest_ = CuSkipWhite (rest_);
    // The hyphen and the slash end a word too, which is what separates "Mon-Fri" and "Weekly/2"
    // without any spaces.
    const std::string_view word = rest_.substr (0, rest_.find_first_of (" \t\r\n-/"));
    std::string_view match;
    for (std::size_t i = 0; i < keywords.size (); ++i)
        for (const std::string_view candidate : {keywords[i].german, keywords[i].english})
        {
            if (!beginsWith (candidate, word))
                continue;
            // index is compared only once there is a match, so the value that the caller passes in
            // does not matter. Two hits in the same entry are no conflict.
            if (!match.empty () && static_cast<int> (i) != index)
            {
                CuFail (messageId,
                        {"Der Bezeichner ist nicht eindeutig, er kann interpretiert werden als \"[*]\" oder als "
                         "\"[*]\".",
                         "The identifier is not unique, it can be interpreted as \"[*]\" or as \"[*]\"."},
                        match, candidate);
                return failHere ();
            }
            if (match.empty ())
                match = candidate;
            index = static_cast<int> (i);
        }
    if (!match.empty ())
    {
        rest_.remove_prefix (word.size ());
        return true;
    }
    // Runs from the last keyword to the first and puts the heading after them: as messages go from
    // the inside out, reading them from the outermost inwards gives the heading and then the
    // keywords in table order.
    for (std::size_t i = keywords.size (); i-- > 0;)
        CuFail (0, "  [*]", keywords[i].english);
    CuFail (messageId, {"Erwarte einen der folgenden Bezeichner (oder die deutsche Entsprechung):",
                        "Expecting one of the following identifiers (or the German equivalent):"});
    return failHere ();
}

// Only digits are taken, so a sign is refused. The bounds must not be negative, as they are
// compared as unsigned numbers; value is changed only on success.
bool Reader::number (int first, int last, int& value)
{
    rest_ = CuSkipWhite (rest_);
    const std::string_view digits = rest_.substr (0, rest_.find_first_not_of ("0123456789"));
    const std::uint64_t found = CuStrToInt64 (digits);
    if (digits.empty () || found < static_cast<unsigned> (first) || found > static_cast<unsigned> (last))
    {
        CuFail (messageId,
                {"Erwarte eine Zahl im Bereich von [*]-[*].", "Expecting a number in the range from [*]-[*]."}, first,
                last);
        return failHere ();
    }
    value = static_cast<int> (found);
    rest_.remove_prefix (digits.size ());
    return true;
}

using Time = std::array<int, 3>; // hour, minute, second

// What is left out keeps its value.
bool readTime (std::string_view text, Time& time)
{
    constexpr Time last {23, 59, 59};
    Reader reader (text);
    bool ok = true;
    // Stops early when the text ends, leaving the later fields as the caller set them. With the
    // defaults of readWindow, "08-17" thus becomes 08:00:00 to 17:59:59: the start keeps its zeros
    // and the end its 59s.
    for (std::size_t i = 0; ok && i < time.size () && !reader.atEnd (); ++i)
        ok = (i == 0 || reader.expect (':')) && reader.number (0, last[i], time[i]);
    return (ok && reader.expectEnd ()) ||
           CuFail (0, {"Ungültige Zeitangabe \"[*]\":", "Invalid time specification \"[*]\":"}, reader.text ());
}

bool readWindow (std::string_view text, CuTimeRule& rule)
{
    // A blank window keeps these values and so means the whole day.
    Time start {0, 0, 0}, end {23, 59, 59};
    if (!CuSkipWhite (text).empty ())
    {
        const auto sides = CuSplit (text, '-');
        if (sides.size () != 2)
            return CuFail (messageId, {"Das Zeitfenster muß im Format \"hh:mm:ss-hh:mm:ss\" angegeben werden.",
                                       "The time slot must be specified in the format \"hh:mm:ss-hh:mm:ss\"."});
        if (!readTime (sides[0], start) || !readTime (sides[1], end))
            return false;
    }
    rule.SetTimeWindow (start[0], start[1], start[2], end[0], end[1], end[2]);
    return true;
}

struct Date
{
    int day, month, year;
};

// A blank text succeeds and leaves the date as it was, which is how the default start of readAll
// survives.
bool readDate (std::string_view text, Date& date)
{
    Reader reader (text);
    return reader.atEnd () ||
           (reader.number (1, 31, date.day) && reader.expect ('.') && reader.number (1, 12, date.month) &&
            reader.expect ('.') && reader.number (1601, 9999, date.year) && reader.expectEnd ()) ||
           CuFail (0, {"Ungültige Datumsangabe \"[*]\":", "Invalid date specification \"[*]\":"}, reader.text ());
}

// Days and ranges of days, "Mon Wed-Fri"; a range without an end runs to Sunday. No day at all means every day.
bool readWeekdays (Reader& reader, std::uint8_t& days)
{
    days = 0;
    const auto add = [&] (int from, int to)
    {
        // The ends may come in either order: "Fri-Mon" sets the same bits 0 to 4 as "Mon-Fri" and
        // does not run across the weekend.
        for (int day = std::min (from, to); day <= std::max (from, to); ++day)
            days |= static_cast<std::uint8_t> (1 << day);
    };
    while (!reader.atEnd ())
    {
        int day = 0;
        if (!reader.keyword (ruleWeekdays, day))
            return false;
        add (day, day);
        while (reader.skip ('-'))
        {
            // The old day becomes the start of the range, and 6, Sunday, stands as its end unless
            // a keyword follows. "Wed-" therefore adds bits 2 to 6. In "Mon-Wed-Fri", Wednesday
            // ends the first range and starts the second.
            const int first = std::exchange (day, 6);
            if (!reader.atEnd () && !reader.keyword (ruleWeekdays, day))
                return false;
            add (first, day);
        }
    }
    if (days == 0)
        days = CuWeekday::All;
    return true;
}

// A blank text leaves the rule daily, as it was constructed. The interval is handed back instead
// of set here because SetStart takes it together with the date.
bool readRule (std::string_view text, CuTimeRule& rule, int& interval)
{
    Reader reader (text);
    if (reader.atEnd ())
        return true;
    int kind = 0, day = 0, month = 0, weekday = 0;
    // The interval is optional, but after a slash it must be at least 2; without a slash it stays
    // 1.
    if (!reader.keyword (kindWords, kind) || (reader.skip ('/') && !reader.number (2, longestInterval, interval)))
        return false;

    const auto ordinal = [&]
    {
        const bool ok = reader.keyword (ordinalWords, day) && reader.keyword (ruleWeekdays, weekday);
        // Turns the place in the table into the stored ordinal: "Third" goes from 2 to 3, and
        // "Last" from 5 to 0.
        day = (day + 1) % static_cast<int> (ordinalWords.size ());
        return ok;
    };
    const auto byte = [] (int value) { return static_cast<std::uint8_t> (value); };
    // The cast relies on kindWords being in the order of KindWord.
    switch (static_cast<KindWord> (kind))
    {
    case KindWord::Daily: return true;
    case KindWord::Weekly:
    {
        std::uint8_t days = 0;
        if (!readWeekdays (reader, days))
            return false;
        // Every day of every week is the same as daily, so such a rule stays of that kind. With a
        // longer interval the two differ, and the rule has to be weekly.
        if (interval != 1 || days != CuWeekday::All)
            rule.SetWeekly (days);
        return true;
    }
    case KindWord::MonthlyFixed:
        if (!reader.number (1, 31, day))
            return false;
        rule.SetMonthlyFixed (byte (day));
        return true;
    case KindWord::MonthlyDyn:
        if (!ordinal ())
            return false;
        // The place in ruleWeekdays, counted from Monday, becomes the matching CuWeekday bit.
        rule.SetMonthlyDyn (byte (day), byte (1 << weekday));
        return true;
    case KindWord::YearlyFixed:
        if (!reader.number (1, 31, day) || !reader.keyword (CuMonthNames, month))
            return false;
        // The text has the day before the month, the setter takes them the other way round. Months
        // are counted from 0 in the table and from 1 in the rule.
        rule.SetYearlyFixed (byte (month + 1), byte (day));
        return true;
    case KindWord::YearlyDyn:
        if (!ordinal () || !reader.keyword (CuMonthNames, month))
            return false;
        rule.SetYearlyDyn (byte (month + 1), byte (day), byte (1 << weekday));
        return true;
    }
    return false;
}

bool readAll (std::string_view text, CuTimeRule& rule)
{
    auto parts = CuSplit (text, '#');
    if (parts.size () > 3)
        return CuFail (messageId, {"Die Regel muß im Format \"Regel # Zeitfenster # Startdatum\" angegeben werden.",
                                   "The rule must be specified in the format \"rule # time slot # start date\")."});
    // Parts that were left out become empty ones, which the readers below take as their defaults.
    parts.resize (3);
    // Must stay equal to defaultStart in the writer, which leaves this date out of the line.
    Date start {1, 1, 2023};
    int interval = 1;
    if (!readWindow (parts[1], rule) || !readDate (parts[2], start) || !readRule (parts[0], rule, interval))
        return false;
    // Comes last because the interval is known only after the rule part has been read.
    rule.SetStart (static_cast<unsigned> (start.day), static_cast<unsigned> (start.month),
                   static_cast<unsigned> (start.year), static_cast<std::uint32_t> (interval));
    return true;
}
}

std::optional<CuTimeRule> CuTimeRule::FromText (std::string_view text)
{
    // A failed reading may leave this object half filled, so it is handed out only on success.
    CuTimeRule rule;
    if (readAll (text, rule))
        return rule;
    CuFail (0, {"Fehler beim Auswerten der Zeitfenster-Regel \"[*]\":", "Could not parse the time rule \"[*]\":"},
            text);
    return std::nullopt;
}
