// Copying files. A copy that fails leaves nothing half written behind, and an old target as it was.
#pragma once

#include "platform/files/files.h"
#include "platform/files/ownNames.h"
#include "platform/files/plainCopies.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

struct CuCopyProgress
{
    std::string_view source, target; // no target while deleting
    std::uint64_t total = 0, done = 0;
    std::uint32_t percent = 0;
    bool cancel = false; // for the receiver to set
};

namespace CuDrive
{
using CbCopy = std::function<void (CuCopyProgress& progress)>;

enum CopyFlags : unsigned
{
    CreateParents = 1,
    CopyTimes = 2,
    ClearTargetReadOnly = 4,
    CopyAllAttributes = 8,
    KeepOld = 0x10,    // only for copies at once: what is there already needs a closer look
    FlushOften = 0x20, // so that the progress of large files is that of the disk
    NoPipe = 0x40,     // the source was a file when it was found: nobody waits for a pipe that stands there by now
    NoPipeThere = 0x80 // nobody has asked for the target by its name: a pipe that has it is not waited for, either
};

// What else came out of a copy. A checksum is made where it has a value, its seed, before.
struct CopyDetails
{
    std::uint64_t size = 0;                   // of the source
    std::optional<platform::FileTimes> times; // its own, before anything was read
    std::optional<std::uint32_t> crc32;
    std::optional<std::uint64_t> crc64;
};

// Also by another spelling, through links, and under another name of the same file.
bool IsSameFile (std::string_view a, std::string_view b);

// Whether the target's name is taken in another letter case only, by the copy of another file that stands beside the
// source under that name. Copying does not replace that one.
bool IsTakenByTwin (std::string_view source, std::string_view target);
void KeepApart (platform::OwnNames& names, std::string_view target);

// Makes the directory that one is copied to, with all above it, but copies nothing that is in it. Who could not enter
// the original cannot enter the copy; CopyFile sees to the same for the directories that it makes.
bool CopyDirectory (std::string_view source, std::string_view target);

// A plain file in whose way nothing stands, like most, with its times. False, without a message, and nothing has
// changed, for all others: CopyFile copies them, or tells what is wrong.
bool CopyAtOnce (std::string_view source, std::string_view target, unsigned flags);

bool CopyFile (std::string_view source, std::string_view target, unsigned flags = 0, const CbCopy& progress = {},
               CopyDetails* details = nullptr);
}

// CopyAtOnce for the files of one directory, which all go into another one: these two are looked at once.
class CuCopies
{
public:
    // `isNew`: the target was just made for them.
    CuCopies (std::string_view source, std::string_view target, bool isNew, unsigned flags);

    // `replaces`: also what KeepOld keeps, since it was looked at.
    bool Copy (std::string_view name, bool replaces = false) { return files_ && files_->add (name, replaces); }
    bool CopyLink (std::string_view name) { return files_ && files_->addLink (name); } // as such

private:
    std::optional<platform::PlainCopies> files_;
};
