#include "archive/CuArcVersion.h"

#include "base/CuFail.h"
#include "files/CuPath.h"
#include "files/CuVersionResource.h"
#include "platform/files/files.h"

#include <compare>

namespace
{
// Old file systems and archives keep times to two seconds.
std::strong_ordering compareTimes (platform::FileTime a, platform::FileTime b) noexcept
{
    const platform::FileTime difference = a > b ? a - b : b - a;
    return difference <= 2 * platform::unitsPerSecond ? std::strong_ordering::equal : a <=> b;
}

constexpr std::uint16_t primaryLanguage (std::uint16_t language) noexcept
{
    return language & 0x3FF;
}
}

CuFileVersion CuArc::GetFileVersion (std::string_view path)
{
    CuFileVersion result;
    if (const auto resource = CuVersionResource::Load (path))
    {
        result.version = resource->fileVersion;
        if (!resource->translations.empty ())
            result.language = resource->translations.front ().language;
    }
    return result;
}

bool CuArc::DecideReplace (const CuFileVersion& existing, const CuFileVersion& fresh, ReplaceMode mode,
                           unsigned flags, std::uint16_t preferredLanguage)
{
    if (mode != ReplaceMode::ByVersion)
        return mode <= ReplaceMode::Always;
    const bool bothKnown = existing.IsKnown () && fresh.IsKnown ();
    const auto byTime = compareTimes (existing.written, fresh.written);
    const auto byVersion = bothKnown ? existing.version <=> fresh.version : std::strong_ordering::equal;
    const bool timeDecides = byVersion == 0 || (flags & PreferDate && byTime != 0);
    const auto order = timeDecides ? byTime : byVersion;
    if (order > 0 || (order == 0 && flags & KeepIdentical))
        return false;

    const std::uint16_t language = primaryLanguage (fresh.language);
    if (!bothKnown || language == primaryLanguage (existing.language))
        return true;
    return flags & PreferredLanguage ? language == primaryLanguage (preferredLanguage)
                                     : !(flags & NeverOtherLanguage);
}

std::optional<bool> CuArc::CheckReplace (std::string_view target, const CuFileVersion& fresh, ReplaceMode mode,
                                         unsigned flags, std::uint16_t preferredLanguage)
{
    const auto path = CuPath::FullPath (target, 13270);
    if (!path)
        return std::nullopt;
    const auto known = platform::fileInfo (*path);
    const bool exists = known && !(known->attributes & platform::attribute::directory);
    if (!exists || mode != ReplaceMode::ByVersion)
        return !exists || mode <= ReplaceMode::Always;

    constexpr CuText failed {"Fehler beim Auslesen der Dateiattribute von \"[*]\": [*]",
                             "Couldn't read the attributes of file \"[*]\": [*]"};
    const platform::File file (*path, {.waits = false});
    const auto times = file ? file.times () : std::nullopt;
    if (!times)
    {
        CuFail (13256, failed, target, CuSysError (file ? "GetFileTime" : "CreateFileW"));
        return std::nullopt;
    }
    CuFileVersion existing = GetFileVersion (target);
    existing.written = platform::toLocalTime (times->written).value_or (0);
    return DecideReplace (existing, fresh, mode, flags, preferredLanguage);
}
