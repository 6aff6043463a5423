#include "text/CuRegex.h"

#include "base/CuFail.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuRegexTranslator.h"

#include <algorithm>
#include <chrono>
#include <mutex>

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

namespace
{
template <auto Free>
struct Freed
{
    void operator() (auto* object) const { Free (object); }
};

using Code = std::unique_ptr<pcre2_code, Freed<pcre2_code_free>>;
using Clock = std::chrono::steady_clock;

// What a pattern may cost on an unlucky text: about a second at each place where it is tried, more in a long text, and
// kibibytes of memory.
constexpr std::size_t stepLimit = 10'000'000, stepsPerCharacter = 10;
constexpr std::uint32_t memoryLimit = 256 * 1024;

// A search tries one place after the other. Each may stay within its limit, and all together take hours.
constexpr auto searchLimit = std::chrono::seconds (10);

int endSearch (pcre2_callout_block*, void* end)
{
    return Clock::now () > *static_cast<Clock::time_point*> (end) ? PCRE2_ERROR_MATCHLIMIT : 0;
}

// Good until the thread's next match.
pcre2_match_context* limits (std::size_t length, Clock::time_point* end)
{
    thread_local const std::unique_ptr<pcre2_match_context, Freed<pcre2_match_context_free>> context (
        pcre2_match_context_create (nullptr));
    pcre2_set_match_limit (context.get (), static_cast<std::uint32_t> (std::min<std::size_t> (
                                               stepLimit + stepsPerCharacter * length, 0xFFFFFFFF)));
    pcre2_set_heap_limit (context.get (), memoryLimit);
    pcre2_set_callout (context.get (), end ? endSearch : nullptr, end);
    return context.get ();
}

bool reportExecution (int error, std::string_view pattern)
{
    if (error == PCRE2_ERROR_MATCHLIMIT)
        CuFail (0, {"Die Komplexität des Ausdrucks ist zu hoch (error_complexity)",
                    "The complexity of an attempted match against a regular expression exceeded a pre-set level "
                    "(error_complexity)"});
    else
        CuFail (0, {"Nicht genug Speicher zum Vergleich des Ausdrucks mit einem Wert (error_stack)",
                    "There was insufficient memory to determine whether the regular expression could match the "
                    "specified character sequence (error_stack)"});
    return CuFail (13406,
                   {"Der reguläre Ausdruck \"[*]\" kann nicht ausgeführt werden:",
                    "Could not execute the regular expression \"[*]\":"},
                   pattern);
}

Code compile (std::string_view pattern, bool atl, CuRegexOptions options)
{
    const auto translated = atl ? CuTranslateAtlRegex (pattern, options) : CuTranslateEcmaRegex (pattern, options);
    if (!translated)
        return nullptr;
    int error = 0;
    std::size_t place = 0;
    const std::uint32_t flags =
        PCRE2_MATCH_UNSET_BACKREF | PCRE2_NEVER_UTF | (options.caseSensitive ? 0u : PCRE2_CASELESS);
    // The callout is for endSearch. The first branch never matches, but gives the pattern more than one first letter:
    // for a single one, the engine would look for its other case up to the end of the text at each search.
    const std::string watched = "(?C)(?:[\\x01\\x02](?!)|" + *translated + ')';
    Code code (pcre2_compile (reinterpret_cast<PCRE2_SPTR> (watched.data ()), watched.size (), flags, &error, &place,
                              nullptr));
    if (!code)
        atl ? CuReportAtlRegexTooLarge () : CuReportEcmaRegexTooLarge ();
    return code;
}
}

struct CuRegex::Engine
{
    std::string pattern;
    bool atl, caseSensitive;
    Code code;
    mutable std::once_flag isNeeded;
    mutable Code codeForLetters; // that code page 1252 lacks: few texts hold some

    const pcre2_code* CodeFor (bool hasLetters) const
    {
        if (!hasLetters)
            return code.get ();
        const CuMsgSuppress quiet; // it is the larger one
        std::call_once (isNeeded, [this] { codeForLetters = compile (pattern, atl, {caseSensitive, true}); });
        return (codeForLetters ? codeForLetters : code).get ();
    }
};

void CuRegex::Clear () noexcept
{
    engine_.reset ();
}

bool CuRegex::Compile (std::string_view pattern, unsigned flags)
{
    Clear ();
    const bool atl = flags & Atl, ecma = flags & Ecma, caseSensitive = flags & CaseSensitive;
    if (!atl && !ecma)
        return CuFail (13407, {"Es wurde kein Code für den zu verwendenden RegExp-Parser angegeben.",
                               "Missing the id of the required regexp parser."});
    if (atl && ecma)
        return CuFail (13407, {"Es wurden mehrere Codes für den zu verwendenden RegExp-Parser angegeben.",
                               "Multiple regexp parsers where speficied."});

    Code code = compile (pattern, atl, {caseSensitive});
    if (!code)
        return CuFail (atl ? 13404 : 13405,
                       {"Der reguläre Ausdruck \"[*]\" kann nicht ausgewertet werden:",
                        "Could not parse the regular expression \"[*]\":"},
                       pattern);
    engine_ = std::make_shared<Engine> (std::string (pattern), atl, caseSensitive, std::move (code));
    return true;
}

// The match and its groups; none where nothing matches.
bool CuRegex::Execute (std::string_view text, bool hasLetters, unsigned options, std::vector<Found>& groups) const
{
    groups.clear ();
    if (!engine_)
        return true;
    const pcre2_code* const code = engine_->CodeFor (hasLetters);
    const std::unique_ptr<pcre2_match_data, Freed<pcre2_match_data_free>> data (
        pcre2_match_data_create_from_pattern (code, nullptr));
    const bool isSearch = !(options & PCRE2_ANCHORED);
    Clock::time_point end = isSearch ? Clock::now () + searchLimit : Clock::time_point ();
    const std::size_t* const places = pcre2_get_ovector_pointer (data.get ());
    std::size_t from = 0;
    do
    {
        const int count = pcre2_match (code, reinterpret_cast<PCRE2_SPTR> (text.data ()), text.size (), from, options,
                                       data.get (), limits (text.size (), isSearch ? &end : nullptr));
        if (count == PCRE2_ERROR_NOMATCH)
            return true;
        if (count < 0)
            return reportExecution (count, engine_->pattern);
        from = places[0] + 1;
    } while (hasLetters && platform::isInsideEncoded (text, places[0]));

    for (std::uint32_t i = 0; i < pcre2_get_ovector_count (data.get ()); ++i)
        groups.push_back (places[2 * i] == PCRE2_UNSET ? Found {0, 0}
                                                       : Found {places[2 * i], places[2 * i + 1] - places[2 * i]});
    return true;
}

bool CuRegex::Match (std::string_view text, bool& matched, std::vector<std::string>* groups) const
{
    std::vector<Found> found;
    const bool ok = Execute (text, platform::hasOtherLetters (text), PCRE2_ANCHORED | PCRE2_ENDANCHORED, found);
    matched = !found.empty ();
    if (matched && groups)
        std::transform (found.begin () + 1, found.end (), std::back_inserter (*groups),
                        [&] (const Found& group)
                        { return std::string (text.substr (group.position, group.length)); });
    return ok;
}

bool CuRegex::Search (std::string_view text, std::optional<Found>& found, bool mayHaveLetters) const
{
    std::vector<Found> groups;
    const bool ok = Execute (text, mayHaveLetters && platform::hasOtherLetters (text), 0, groups);
    found = groups.empty () ? std::nullopt : std::optional (groups[0]);
    return ok;
}

bool CuRegexMatchText (std::string_view pattern, std::string_view text, bool& matched,
                       std::vector<std::string>* groups, bool caseSensitive)
{
    CuRegex regex;
    matched = false;
    return regex.Compile (pattern, CuRegex::Atl | (caseSensitive ? CuRegex::CaseSensitive : 0u)) &&
           regex.Match (text, matched, groups);
}
