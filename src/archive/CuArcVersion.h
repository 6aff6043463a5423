// Whether a file may take the place of another: by the versions, languages and dates of both.
#pragma once

#include "archive/CuArcEntry.h"

#include <optional>
#include <string_view>

namespace CuArc
{
enum class ReplaceMode
{
    Always = 1,
    ByVersion = 2,
    Never = 3 // a missing file is written all the same
};

enum ReplaceFlags : unsigned
{
    PreferDate = 1,         // a difference in time decides before the version
    KeepIdentical = 2,      // equal files stay
    PreferredLanguage = 4,  // of two languages only the preferred one replaces
    NeverOtherLanguage = 8, // nothing replaces a file in another language
};

// Version and language; the time stays 0. Most files have neither.
CuFileVersion GetFileVersion (std::string_view path);

bool DecideReplace (const CuFileVersion& existing, const CuFileVersion& fresh, ReplaceMode mode, unsigned flags,
                    std::uint16_t preferredLanguage);

// The same for a target that may exist. Nothing after a report.
std::optional<bool> CheckReplace (std::string_view target, const CuFileVersion& fresh, ReplaceMode mode,
                                  unsigned flags, std::uint16_t preferredLanguage);
}
