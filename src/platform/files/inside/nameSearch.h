// Finds the entry of a directory that differs from a name in letter case only.
//
// The host knows nothing of letter case, so the whole directory is read. When it is asked again without a change, its
// names are kept until the host shows one: whoever looks for a program asks for several names in each of many
// directories. Programs that make many files in one directory ask this for each of them, too; a directory that keeps
// changing is therefore followed through the host's change notes, which arrive before the call that made the change has
// returned. So the answer is never old.
#pragma once

#include <string>
#include <string_view>

namespace platform
{
enum class NameMatch
{
    None,
    One,
    Several,
    NoDirectory // where it should be
};

// Host paths and host names, in UTF-8.
NameMatch searchName (const std::string& directory, std::string_view name, std::string& found);

// "Name.lnk", which may stand for another file: see folders.h.
bool isLinkName (std::string_view name) noexcept;

// Whether a file is missing under every spelling, where the names in its directory are at hand, since the last search
// was there: then one look at the directory is enough, which may be open already. False tells nothing.
bool isKnownToMiss (const std::string& path, int directory = -1);
}
