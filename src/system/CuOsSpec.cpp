#include "system/CuOsSpec.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "system/CuOsVersion.h"
#include "text/CuLanguageList.h"

#include <algorithm>

namespace
{
constexpr int familySize = 1000;
constexpr std::uint16_t newest = 0xFFFF;
constexpr std::string_view architectureWord = "Archi";

bool isHead (int code)
{
    return code % familySize == 0;
}

bool isAll (std::span<const CuOsRange> ranges)
{
    return ranges.size () == 1 && ranges[0] == CuOsRange ();
}

// Reads "Archi 32 64 |" at the start of the text and moves behind it.
bool readArchitectures (std::string_view& rest, int& architectures)
{
    const std::string_view whole = rest;
    const auto fail = [] (std::string_view place)
    {
        return CuFail (10672,
                       {"Ungültige Prozessorarchitektur bei \"[*]\".", "Invalid processor architectur at \"[*]\"."},
                       place);
    };
    architectures = CuArchitecture::None;
    rest = CuSkipWhite (rest.substr (architectureWord.size ()));
    while (!rest.empty () && rest[0] != '|')
    {
        const std::string_view token = rest.substr (0, rest.find_first_of (" \t\r\n|"));
        if (token == "32")
            architectures |= CuArchitecture::Bit32;
        else if (token == "64")
            architectures |= CuArchitecture::Bit64;
        else if (token == "*")
            architectures = CuArchitecture::Any;
        else
            return fail (rest);
        rest = CuSkipWhite (rest.substr (token.size ()));
    }
    rest.remove_prefix (!rest.empty ());
    return architectures != CuArchitecture::None || fail (whole);
}

std::optional<CuOsRange> readRange (std::string_view item)
{
    const std::size_t dash = item.find ('-');
    const std::string_view first = CuTrim (item.substr (0, dash));
    const std::string_view last = dash == std::string_view::npos ? first : CuTrim (item.substr (dash + 1));
    if (dash != std::string_view::npos && first.empty () && last.empty ())
    {
        CuFail (10616, {"Ungültiger Betriebssystem-Name \"[*]\".", "Invalid OS name \"[*]\"."}, "-");
        return std::nullopt;
    }
    const bool open = dash != std::string_view::npos;
    int from = 0, to = newest;
    if (!(open && first.empty ()) && (from = CuStuff::FindOsByName (first)) == 0)
        return std::nullopt;
    if (!(open && last.empty ()) && (to = open ? CuStuff::FindOsByName (last) : from) == 0)
        return std::nullopt;
    if (from > to)
        std::swap (from, to);
    if (isHead (to))
        to += familySize - 1;
    return CuOsRange {static_cast<std::uint16_t> (from), static_cast<std::uint16_t> (to)};
}

bool readSpec (std::string_view text, std::vector<CuOsRange>& ranges, int* wanted)
{
    int architectures = CuArchitecture::Any;
    if (CuStartsWith (text, architectureWord) && !readArchitectures (text, architectures))
        return false;
    if (CuTrim (text) == "*")
        ranges.emplace_back ();
    else
        for (const std::string& item : CuSplit (text, '|'))
        {
            const auto range = readRange (item);
            if (!range)
                return false;
            ranges.push_back (*range);
        }
    if (wanted)
        *wanted = architectures;
    return wanted || architectures == CuArchitecture::Any ||
           CuFail (10672, {"Die Angabe einer speziellen Prozessorarchitektur ist an dieser Stelle nicht möglich.",
                           "Specification of a special processor architecture is not allowed here."});
}

std::vector<const CuOsName*> systemsIn (std::span<const CuOsRange> ranges)
{
    std::vector<const CuOsName*> systems;
    for (const CuOsName& system : CuOsNameTable ())
        if (CuStuff::NumberInRanges (system.code, 0, ranges, CuArchitecture::Any))
            systems.push_back (&system);
    return systems;
}

// A family of which nothing is missing is told by its head alone. Where it has but one member, the head is a system of
// its own, so both are told.
std::vector<std::string> condensedNames (std::span<const CuOsRange> ranges)
{
    const auto systems = systemsIn (ranges);
    std::vector<std::string> names;
    for (const CuOsName& head : CuOsNameTable ())
    {
        if (!isHead (head.code))
            continue;
        const auto isMember = [&] (int code) { return code > head.code && code < head.code + familySize; };
        const auto all = std::ranges::count_if (CuOsNameTable (), isMember, &CuOsName::code);
        const auto found = std::ranges::count_if (systems, isMember, &CuOsName::code);
        const bool hasHead = std::ranges::find (systems, &head) != systems.end ();
        if (found == 0 && !hasHead)
            continue;
        const bool headAlone = found == 0 || (found == all && all != 1);
        if (headAlone || (hasHead && all == 1))
            names.emplace_back (head.displayName);
        if (!headAlone)
            for (const CuOsName* const system : systems)
                if (isMember (system->code))
                    names.emplace_back (system->displayName);
    }
    return names;
}

std::string joinCodes (std::span<const CuOsRange> ranges, bool familiesOnly)
{
    const auto systems = systemsIn (ranges);
    std::string text;
    for (const CuOsName& candidate : CuOsNameTable ())
    {
        const auto isTold = [&] (const CuOsName* system)
        {
            return familiesOnly ? isHead (candidate.code) && system->code / familySize == candidate.code / familySize
                                : system == &candidate;
        };
        if (std::ranges::any_of (systems, isTold))
            (text += text.empty () ? "" : "|") += candidate.shortName;
    }
    return text;
}

// The name of one end of a range; `open` is the end that needs no name.
std::string endName (int code, int open, bool readable, const CuText& openName)
{
    const auto found = std::ranges::find (CuOsNameTable (), code, &CuOsName::code);
    if (found != CuOsNameTable ().end ())
        return readable ? found->displayName : found->shortName;
    if (code != open)
        return CuFormat ("??? ([*])", code);
    return readable ? CuFormat (openName) : std::string ();
}

std::vector<std::string> rangeNames (std::span<const CuOsRange> ranges, bool readable)
{
    std::vector<std::string> names;
    for (const CuOsRange& range : ranges)
    {
        const int end = range.last % familySize == familySize - 1 ? range.last - (familySize - 1) : range.last;
        const std::string first = endName (range.first, 0, readable, {"Alle älteren", "All older"});
        const std::string last = endName (end, newest, readable, {"Alle neueren", "All newer"});
        names.emplace_back (first == last ? first : CuTrim (first + " - " + last));
    }
    return names;
}
}

bool CuStuff::ArchMatches (int bits, int architectures) noexcept
{
    if (bits == 0 || architectures == CuArchitecture::Any)
        return true;
    return (bits == 32 && (architectures & CuArchitecture::Bit32)) ||
           (bits == 64 && (architectures & CuArchitecture::Bit64));
}

bool CuStuff::NumberInRanges (int version, int bits, std::span<const CuOsRange> ranges, int architectures) noexcept
{
    return ArchMatches (bits, architectures) &&
           std::ranges::any_of (ranges, [&] (const CuOsRange& range)
                                { return version >= range.first && version <= range.last; });
}

int CuStuff::FindOsByName (std::string_view name)
{
    for (const CuOsName& system : CuOsNameTable ())
        if (CuStrIEqual (system.shortName, name))
            return system.code;
    CuFail (10637, {"Ungültiger Betriebssystem-Name \"[*]\".", "Invalid OS name \"[*]\"."}, name);
    return 0;
}

std::optional<std::vector<CuOsRange>> CuStuff::ParseOsSpec (std::string_view text, int* architectures)
{
    std::vector<CuOsRange> ranges;
    if (readSpec (text, ranges, architectures))
        return ranges;
    CuFail (0, {"Ungültige Betriebssystem-Angabe \"[*]\".", "Invalid OS specification \"[*]\"."}, text);
    return std::nullopt;
}

std::string CuStuff::FormatOsSpec (std::span<const CuOsRange> ranges, int architectures, CuOsSpecStyle style,
                                   std::size_t* count)
{
    using enum CuOsSpecStyle;
    const bool readable = style == Names || style == Ranges;
    std::size_t told = ranges.size ();
    std::string text;
    if (readable && isAll (ranges))
        text = CuFormat ({"Alle", "All"});
    else if (readable)
    {
        const auto names = style == Names ? condensedNames (ranges) : rangeNames (ranges, true);
        told = names.size ();
        text = JoinReadable (names);
    }
    else if (style != Specification)
        text = joinCodes (ranges, style == Families);
    else if (isAll (ranges))
        text = "*";
    else
        for (const std::string& name : rangeNames (ranges, false))
            (text += text.empty () ? "" : " | ") += name;
    if (count)
        *count = told;

    const bool bit32 = architectures & CuArchitecture::Bit32, bit64 = architectures & CuArchitecture::Bit64;
    if (architectures == CuArchitecture::None || (!readable && architectures == CuArchitecture::Any))
        return text;
    if (!readable)
        return CuFormat ("[*] [*][*]| [*]", architectureWord, bit32 ? "32 " : "", bit64 ? "64 " : "", text);
    const std::string bits =
        architectures == CuArchitecture::Any
            ? CuFormat ({"Alle", "All"})
            : CuFormat ("[*][*][*] Bit", bit32 ? "32" : "", bit32 && bit64 ? " + " : "", bit64 ? "64" : "");
    return text + CuFormat ({" (Prozessorarchitektur: [*])", " (Processor architecture: [*])"}, bits);
}
