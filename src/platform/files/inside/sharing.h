// Share modes: what those who have a file open let others do with it.
//
// The host has none. Each open file therefore carries shared locks on a few bytes far behind every real content, one
// byte for each thing it does or forbids. Whoever opens a file sets its own first and then looks for what would be in
// the way; so of two at the same moment, at least one sees the other. The locks are the host's and go with the process.
#pragma once

#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <string>

namespace platform
{
// For a file that has just been opened. False, with error 32, when others are in the way.
bool claimFile (int handle, Access access, Share share);

// While it is open, it counts as in use for whoever wants to write to it or to replace it, but may be deleted.
void denyWriting (int handle);
bool mayReplace (int handle);

// Whether a file that has been read was nobody's alone meanwhile.
bool mayRead (int handle);

// Whoever may read a file can lock it. In one that only the administrator may write, he heeds no locks but his own.
bool isOnlyForRoot (int handle);

// Whether some copy of this program has the file open: one in an open directory, or by its path beside AT_FDCWD.
bool isOpenElsewhere (int directory, const char* name);
bool isOpenElsewhere (int handle);

// The same for the many files of a directory, by the host's list of all locks: to ask each file is slow, above all on
// network drives. What other programs have locked does not count here, nor what another machine has marked.
class MarkedFiles
{
public:
    MarkedFiles ();
    std::optional<bool> has (std::uint64_t inode) const; // nothing where the host shows no list, or a long one

private:
    std::string locks_; // empty without marks
    bool isKnown_ = false;
};
}
