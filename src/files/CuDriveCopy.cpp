/*
 * Copies files and directories, by one plain call to the host where that does and otherwise block
 * by block. CopyFile tries the plain way silently if nothing more is asked, and falls back on the
 * thorough one, which explains failures. That one makes missing parents, decides whether the
 * target is new, copies the content and then sets times and attributes. New directories take over
 * rights from their counterparts at the source. CuCopies prepares a platform object for many such
 * plain copies from the same options.
 */
#include "files/CuDriveCopy.h"

#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuDriveAttributes.h"
#include "files/CuFileTarget.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/names.h"
#include "platform/signals.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace
{
constexpr std::uint64_t blockSize = 1 << 18;

// As it is spelled on the disk.
std::string spelledName (std::string_view path)
{
    return CuDrive::InfoOf (path).name;
}

bool failToWrite ()
{
    return CuFail (10116, {"Fehler beim Schreiben der Zieldatei: [*]", "Couldn't write the target file: [*]"}, "");
}

// Copies the content of one file, with progress and checksums. It keeps views and references, so
// the paths, the callback and the details have to outlive it.
class FileCopy
{
public:
    FileCopy (std::string_view source, std::string_view target, bool isNew, unsigned flags,
              const CuDrive::CbCopy& progress, CuDrive::CopyDetails& details)
        : source_ (source),
          targetPath_ (target),
          isNew_ (isNew),
          flags_ (flags),
          progress_ (progress),
          details_ (details)
    {
    }

    bool Run ()
    {
        // Each step runs only if the one before it succeeded. FailTarget returns false like every
        // report, so its negation is true and leads to the return.
        if (!OpenSource () ||
            (!target_.Open (targetPath_, isNew_, true, !(flags_ & CuDrive::NoPipeThere)) && !FailTarget ()) ||
            !CopyContent ())
            return false;
        // A new file gets the rights of the source, while one that was there before keeps its own.
        if (target_.IsNew ())
            output_.Handle ().takeRights (input_.Handle ());
        // Reached only when the whole content is written; a copy that was stopped or failed never
        // gets completed.
        return target_.Complete ();
    }

private:
    bool OpenSource ()
    {
        if (!input_.Open ({.name = source_, .isCopied = true, .waits = !(flags_ & CuDrive::NoPipe)}))
            return CuFail (0, {"Fehler beim Öffnen der Quelldatei: [*]", "Couldn't open the source file: [*]"}, "");
        // Taken before the first byte is read, so that the copy does not get the date of a later
        // change.
        details_.times = input_.Handle ().times ();
        const auto size = input_.GetSize ();
        // An unknown size is reported as a failure. A size of 0 is accepted and makes CopyContent
        // read until the end.
        details_.size = size.value_or (0);
        return size || CuFail (0, {"Die Größe der Quelldatei kann nicht ermittelt werden:",
                                   "Couldn't determine the size of the source file:"});
    }

    bool FailTarget () const
    {
        if (CuDrive::DirExists (targetPath_))
            CuFail (0, {"Unter dem Namen der Zieldatei existiert bereits ein Verzeichnis.",
                        "A directory exists under the name of the target file."});
        return CuFail (10114, {"Fehler beim Öffnen der Zieldatei: [*]", "Couldn't open the target file: [*]"}, "");
    }

    bool CopyContent ()
    {
        constexpr std::uint64_t smallestToFlush = 5 << 20, fullPercent = 100;
        const std::uint64_t size = details_.size;
        if (size == 0)
            return CopyUntilEnd ();
        const bool flushes = flags_ & CuDrive::FlushOften && size >= smallestToFlush;
        // When flushing, a block is at most one percent of the file: for 10 MiB that is 104857
        // bytes instead of 262144. The smallest size for flushing also keeps the divisor below
        // from being 0.
        const std::uint64_t step = flushes ? std::min (blockSize, size / fullPercent) : blockSize;
        std::uint64_t flushedPercent = 0;
        for (std::uint64_t done = 0; done < size;)
        {
            const auto count = static_cast<std::size_t> (std::min (step, size - done));
            // Looked at before every block, so a stop takes effect within one block. It ends the
            // copy without a message from here.
            if (platform::stopRequest ().isSet () || !CopyBlock (count))
                return false;
            done += count;
            const std::uint64_t percent = flushes ? done / (size / fullPercent) : 0;
            // Flushes each time the percentage has changed. Without flushing it stays 0, so this
            // never applies.
            if (percent != std::exchange (flushedPercent, percent) && !output_.Flush ())
                return failToWrite ();
            if (!Tell (done))
                return false;
        }
        return true;
    }

    // Some files of the host do not know their size.
    bool CopyUntilEnd ()
    {
        constexpr std::size_t smallBlock = 1 << 14;
        block_.resize (smallBlock);
        for (;;)
        {
            // No value means an error, 0 means the end. A file that is really empty comes here too
            // and ends with the first read. Progress is not told, as there is no total to measure
            // it by.
            const auto count = input_.ReadSome (block_.data (), block_.size ());
            if (!count)
                return FailToRead ();
            if (*count == 0)
                return true;
            if (platform::stopRequest ().isSet () || !Write (*count))
                return false;
        }
    }

    // The host tells how many bytes it has copied, and only the rest is read and written here: if
    // it manages 200000 of 262144, that is 62144. With a checksum wanted, all data has to pass
    // through the buffer, so the host is not asked.
    bool CopyBlock (std::size_t count)
    {
        // The host copies faster than anybody who has to see the data. What it cannot do is done, and explained, here.
        if (!details_.crc32 && !details_.crc64)
            count -= output_.Handle ().copyFrom (input_.Handle (), count);
        // The buffer only grows, so it may be longer than this block. That is why Write cuts it to
        // count.
        block_.resize (std::max (block_.size (), count));
        return (input_.Read (block_.data (), count) || FailToRead ()) && Write (count);
    }

    bool Write (std::size_t count)
    {
        const std::string_view data = std::string_view (block_).substr (0, count);
        if (!output_.Write (data))
            return failToWrite ();
        // Goes on from the value the caller has put in; without a value no checksum is wanted.
        // Counted only after the block was written.
        if (details_.crc32)
            details_.crc32 = CuCrc32 (*details_.crc32, data);
        if (details_.crc64)
            details_.crc64 = CuCrc64 (*details_.crc64, data);
        return true;
    }

    static bool FailToRead ()
    {
        return CuFail (10115, {"Fehler beim Lesen der Quelldatei: [*]", "Couldn't read the source file: [*]"}, "");
    }

    bool Tell (std::uint64_t done) const
    {
        if (!progress_)
            return true;
        // Only called with a size above 0, as the percentage is divided by it. Fractions are
        // dropped: 2 of 3 bytes are 66 percent.
        CuCopyProgress state = {source_, targetPath_, details_.size, done, 0, false};
        state.percent =
            static_cast<std::uint32_t> (static_cast<double> (done) * 100 / static_cast<double> (state.total));
        progress_ (state);
        return !state.cancel;
    }

    std::string_view source_, targetPath_;
    bool isNew_;
    unsigned flags_;
    const CuDrive::CbCopy& progress_;
    CuDrive::CopyDetails& details_;
    CuFileB input_;
    CuFileTarget target_;
    // Refers into target_, so it has to be declared after it: members are initialised in the order
    // of their declaration.
    CuFileB& output_ = target_.File ();
    std::string block_;
};

// A directory that only some may enter keeps from others what is in it, whatever the rights of that are. New
// directories with the names of those above the source are copies of them; the last one may be a copy under any name.
void takeDirectoryRights (std::string source, const std::vector<std::string>& made, bool isCopy)
{
    // Rights that cannot be taken over do not make the copy fail.
    const CuMsgSuppress quiet;
    // Goes upwards on both sides at once. With the source "C:\src\a\b" and "D:\x", "D:\x\a" and
    // "D:\x\a\b" just made, b and a are paired; then "src" meets "x", and the walk ends.
    for (auto target = made.rbegin (); target != made.rend (); ++target)
    {
        // With a backslash at the end, splitting would give an empty name and nothing would match.
        while (source.ends_with ('\\'))
            source.pop_back ();
        const CuStuff::DirFile from = CuStuff::SplitDirFile (source);
        // The exchange lets only the lowest directory pass without comparing names; from the
        // second one on they have to match.
        if (!std::exchange (isCopy, false) && !platform::isSameName (from.file, CuStuff::SplitDirFile (*target).file))
            return;
        const auto original = CuPath::FullPath (source), copy = CuPath::FullPath (*target);
        if (!original || !copy)
            return;
        platform::File directory (*copy, {.access = platform::Access::Write, .directories = true});
        directory.takeRights (platform::File (*original, {.directories = true}));
        source = from.directory;
    }
}

platform::PlainCopies::Options plainOptions (unsigned flags, bool isNew = false)
{
    return {.isNew = isNew,
            .replaces = !(flags & CuDrive::KeepOld),
            .copiesAttributes = (flags & CuDrive::CopyAllAttributes) != 0};
}

bool copy (std::string_view source, std::string_view target, unsigned flags, const CuDrive::CbCopy& progress,
           CuDrive::CopyDetails& details)
{
    std::vector<std::string> made;
    const auto note = [&] (std::string_view directory) { made.emplace_back (directory); };
    if (flags & CuDrive::CreateParents && !CuDrive::CreateParentDirectory (target, note))
        return false;
    // Done before the file is created, so it never lies in a new directory that still has other
    // rights. If no directory was made, this does nothing.
    takeDirectoryRights (CuStuff::SplitDirFile (source).directory, made, false);
    bool isNew = !CuPathExists (target);
    // Declared out here so that it lives through the copy, not just through the block that fills
    // it.
    platform::OwnNames ownNames;
    if (!isNew && CuDrive::IsTakenByTwin (source, target))
    {
        CuDrive::KeepApart (ownNames, target);
        isNew = true;
    }
    // Links or another spelling can lead back to the source, and opening it as the target would
    // endanger the very content to be copied.
    if (!isNew && CuDrive::IsSameFile (source, target))
        return CuFail (10114, {"Fehler beim Öffnen der Zieldatei: [*]", "Couldn't open the target file: [*]"},
                       CuText ("Quelle und Ziel sind dieselbe Datei.", "Source and target are the same file."));
    const bool ok = FileCopy (source, target, isNew, flags, progress, details).Run ();
    if (ok && CuDrive::IsStream (target)) // what went into a pipe or a device has left
        return true;
    // The order matters: times need a file that can be opened for writing, so they come before
    // attributes that may make it read-only. Clearing that mark is last, as the copied attributes
    // may have brought it.
    return ok && (!(flags & CuDrive::CopyTimes) || CuDrive::CopyFileTime (source, target, true, details.times)) &&
           (!(flags & CuDrive::CopyAllAttributes) || CuDrive::CopyAttributes (source, target)) &&
           (!(flags & CuDrive::ClearTargetReadOnly) || CuDrive::ClearReadOnly (target));
}
}

// Compares where both paths really lead. If either cannot be found out, for instance because it
// does not exist, they count as different.
bool CuDrive::IsSameFile (std::string_view a, std::string_view b)
{
    const CuMsgSuppress quiet;
    const auto first = GetFinalPath (a), second = GetFinalPath (b);
    return first && second && platform::isSameFile ({*first, true}, {*second, true});
}

bool CuDrive::IsTakenByTwin (std::string_view source, std::string_view target)
{
    // Nothing found, or the very spelling that was asked for, means there is no twin.
    const std::string found = spelledName (target);
    if (found.empty () || found == CuStuff::SplitDirFile (target).file)
        return false;
    const std::string name = spelledName (source);
    // Say "Readme" is copied to where "README" lies. If the source directory has a "README" of its
    // own beside it, these are two files, and the target belongs to the other one. If not, looking
    // up "README" there does not give that spelling, and the target is simply an older copy.
    return found != name && platform::isSameName (found, name) &&
           spelledName (CuJoinPath (CuStuff::SplitDirFile (source).directory, found)) == found;
}

void CuDrive::KeepApart (platform::OwnNames& names, std::string_view target)
{
    const CuMsgSuppress quiet;
    if (const auto full = CuPath::FullPath (target))
    {
        names.add (*full);
    }
}

bool CuDrive::CopyDirectory (std::string_view source, std::string_view target)
{
    std::vector<std::string> made;
    const bool ok = CreateDirectory (target, [&] (std::string_view directory) { made.emplace_back (directory); });
    // Also after a failure, since the levels made until then remain. The target may have another
    // name than the source, hence the true. A directory that was there before keeps its rights.
    takeDirectoryRights (std::string (source), made, true);
    return ok;
}

// False only means that this way did not work; no reason is told, so callers need another way or a
// message of their own.
bool CuDrive::CopyAtOnce (std::string_view source, std::string_view target, unsigned flags)
{
    const CuMsgSuppress quiet;
    const auto from = CuPath::FullPath (source), to = from ? CuPath::FullPath (target) : std::nullopt;
    return to && platform::PlainCopies::copyOne (*from, *to, plainOptions (flags));
}

bool CuDrive::CopyFile (std::string_view source, std::string_view target, unsigned flags, const CbCopy& progress,
                        CopyDetails* details)
{
    // The plain way has no progress, details or clearing of the read-only mark, and it is not used
    // for a copy that is to go without the source's times.
    const bool asksForMore = progress || details || flags & ClearTargetReadOnly || !(flags & CopyTimes);
    if (!asksForMore && CopyAtOnce (source, target, flags))
        return true;
    // Starts without checksums, so the host may still copy the blocks itself.
    CopyDetails own;
    return copy (source, target, flags, progress, details ? *details : own) ||
           CuFail (0,
                   {"Das Kopieren der Quelldatei \"[*]\" in die Zieldatei \"[*]\" ist fehlgeschlagen:",
                    "Couldn't copy source file \"[*]\" into target file \"[*]\":"},
                   source, target);
}

CuCopies::CuCopies (std::string_view source, std::string_view target, bool isNew, unsigned flags)
{
    const auto from = CuPath::FullPath (source), to = from ? CuPath::FullPath (target) : std::nullopt;
    // If either path is not valid, files_ stays empty.
    if (to)
        files_.emplace (*from, *to, plainOptions (flags, isNew));
}
