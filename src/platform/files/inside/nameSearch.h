// Finds the entry of a directory that differs from a name in letter case only.
//
// The host knows nothing of letter case, so the whole directory is read. Its names are kept for the next question when
// it is asked again: whoever looks for a program asks for several names in each of many directories, and programs that
// make many files ask for each of them. One rule tells whether kept names are still true:
// - The directory must have the time of its last change that it had when it was read.
// - Where it keeps changing, the host tells of each change instead. These notes arrive before the call that made the
//   change has returned.
// So the answer is never old. Volumes that show changes in neither way are read each time.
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

// Whether a file is missing under every spelling, where the names in its directory are at hand: then one look at the
// directory is enough. False tells nothing.
bool isKnownToMiss (const std::string& path);
}
