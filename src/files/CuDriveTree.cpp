/*
 * Deletes directory trees and lists them, working on one directory at a time with what
 * CuWalk::Read finds there. DeleteTree hands each entry to CuEmptying or to deleteEntry, which
 * calls DeleteTree again for a real subdirectory; the emptied directory itself goes last.
 * ListDirectory and ListTree both end in list, which filters and sorts one level and, for a tree,
 * calls itself for the children. Below the starting directory, both ways treat a link as a single
 * entry and do not enter it.
 */
#include "files/CuDriveTree.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileMask.h"
#include "files/CuFileTarget.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "files/CuWalk.h"
#include "platform/files/emptying.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t isDirectory = platform::attribute::directory, isReadOnly = platform::attribute::readOnly;
// Any of these bars the quick way of CuEmptying::Delete; such entries go through deleteEntry,
// which picks the call that fits them.
constexpr std::uint32_t needsCare = isDirectory | isReadOnly | platform::attribute::link;

// Whether nobody can tell if it is there: it may not be looked at, or its name is that of two. It is not gone then.
bool isOutOfReach (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto full = CuHasWildcards (path) ? std::nullopt : CuPath::FullPath (path);
    // A pattern or a path that cannot be completed names no single thing, so it does not count as
    // out of reach.
    if (!full)
        return false;
    return !platform::fileAttributes (*full) && !platform::isMissing (platform::lastError ());
}

bool deleteFile (const std::string& path, std::uint32_t attributes, const CuDrive::CbCopy& progress)
{
    CuCopyProgress state = {.source = path, .target = {}};
    if (progress)
        progress (state);
    const bool isGone = attributes & isDirectory  ? CuDrive::RemoveDirectory (path) // a link to one
                        : attributes & isReadOnly ? CuDrive::DeleteFileForced (path)
                                                  : CuDrive::DeleteFile (path);
    // The receiver sets cancel before the file is deleted, but it takes effect behind it: this
    // file is gone all the same, and the false ends the loop in DeleteTree.
    return isGone && !state.cancel;
}

bool deleteEntry (const std::string& path, const platform::FileInfo& entry, const CuDrive::CbCopy& progress)
{
    const bool isTree = entry.attributes & isDirectory && entry.link == platform::LinkKind::None;
    // The attributes are looked up again instead of being taken from the listing, so deleteFile
    // chooses its call by the present state.
    return isTree ? CuDrive::DeleteTree (path, progress)
                  : deleteFile (path, CuDrive::InfoOf (path).attributes, progress);
}

std::optional<std::vector<CuDirEntry>> list (std::string_view directory, std::string_view pattern, bool isTree,
                                             const CuDrive::DirEntryNotice& progress, bool report,
                                             bool isInside = false)
{
    const std::string searched = CuJoinPath (directory, pattern);
    const auto full = CuPath::FullPath (CuJoinedDirectory (directory), 10154);
    if (!full)
        return std::nullopt;
    std::vector<CuDirEntry> entries;
    auto found = CuWalk::Read (*full, isInside, platform::Detail::Names, pattern);
    // Every directory has the name ".", so a pattern for all names always finds something.
    const auto fits = [&] (const platform::FileInfo& info) { return CuMatchSearch (pattern, info.name); };
    // A pattern like "*.txt" that fits no entry becomes the error fileNotFound and then goes the
    // way of an unreadable directory: a message with `report`, an empty list without.
    if (found && !CuMatchFileMask (pattern, ".") && std::none_of (found->begin (), found->end (), fits))
    {
        platform::fail (platform::error::fileNotFound);
        found.reset ();
    }
    if (!found)
    {
        if (!report)
            return entries;
        CuFail (10154, CuSearchFailed, searched, CuSysError ("FindFirstFileW"));
        return std::nullopt;
    }
    entries.reserve (found->size ());
    for (platform::FileInfo& info : *found)
    {
        if (!fits (info))
            continue;
        std::string path = CuJoinPath (directory, info.name);
        // The path has to be built before this, since the name is moved out of info here. Below,
        // only info.link is still read.
        CuDirEntry& entry =
            entries.emplace_back (CuDirEntry {std::move (info.name), std::move (path), info.attributes, {}});
        // Told before the descent and before sorting: the entry has no children yet, and a
        // directory comes before what is in it.
        if (progress)
            progress (entry);
        // A link, or a directory too far down, stays in the list, but with no children.
        if (!isTree || !(entry.attributes & isDirectory) || info.link != platform::LinkKind::None ||
            CuDrive::IsFarDown (entry.path))
            continue;
        // Here `report` is true whatever the caller gave: one unreadable subdirectory makes the
        // whole listing fail, even where an unreadable top directory would pass as empty.
        auto children = list (entry.path, pattern, true, progress, true, true);
        if (!children)
            return std::nullopt;
        entry.children = std::move (*children);
    }
    CuDrive::SortFindResults (entries);
    return entries;
}
}

// The directory is pinned first and opened for deleting only when that worked. Delete uses files_
// without looking, so test the object before calling it.
CuEmptying::CuEmptying (const platform::Path& directory, bool mayBeLink)
    : pinned_ (directory,
               mayBeLink ? platform::PinnedDirectory::Links::Followed : platform::PinnedDirectory::Links::OnTheWay)
{
    if (pinned_)
        files_.emplace (directory);
}

bool CuEmptying::Delete (std::string_view name, std::uint32_t attributes)
{
    return !(attributes & needsCare) && files_->deletePlain (name);
}

bool CuDrive::IsFarDown (std::string_view directory)
{
    constexpr std::size_t longestPath = 4000;
    constexpr std::ptrdiff_t mostLevels = 100;
    // Goes by the text alone: 100 backslashes still pass, 101 do not, and neither do 4001
    // characters.
    return directory.size () > longestPath || std::ranges::count (directory, '\\') > mostLevels;
}

bool CuDrive::DeleteTree (std::string_view directory, const CbCopy& progress, bool keepRoot)
{
    if (!DirExists (directory))
        return CuFile::IsMissing (directory) || RemoveDirectory (directory); // which tells why
    // With keepRoot a link at the root is not removed but followed, and the directory it leads to
    // is emptied.
    if (!keepRoot && CuDrive::IsLink (directory))
        return RemoveDirectory (directory);

    // A function of its own, so that the pin and the open directory have ended before
    // RemoveDirectory is called below.
    const auto isEmptied = [&]
    {
        const auto full = CuPath::FullPath (CuJoinedDirectory (directory), 10137);
        if (!full)
            return false;
        // Calls for subdirectories come without keepRoot, so this holds for each level below a
        // root that is kept.
        if (IsFarDown (full->text) && !keepRoot)
            return platform::emptyDirectory (*full) || CuFail (10137, CuSearchFailed, directory, CuSysError ());
        CuEmptying emptying (*full, keepRoot);
        const auto entries = emptying ? CuWalk::Read (*full, true, platform::Detail::Names) : std::nullopt;
        if (!entries)
            return CuFail (10137, CuSearchFailed, emptying ? CuJoinPath (directory, "*.*") : directory,
                           CuSysError ());
        // Stops at the first entry that fails or is cancelled; the entries behind it are not
        // tried.
        return std::ranges::all_of (*entries,
                                    [&] (const platform::FileInfo& entry)
                                    {
                                        // With a receiver the quick way is left out, since each
                                        // file has to be told first. Where it returns false,
                                        // deleteEntry tries again by path.
                                        return (!progress && emptying.Delete (entry.name, entry.attributes)) ||
                                               deleteEntry (CuJoinPath (directory, entry.name), entry, progress);
                                    });
    };
    // Windows may keep the name of a deleted file until its last handle is closed, so a directory
    // just emptied can still count as not empty for a moment.
    return isEmptied () && (keepRoot || RemoveDirectory (directory, RetryWhileNotEmpty));
}

bool CuDrive::Delete (std::string_view path, bool report)
{
    if (DirExists (path))
        return DeleteTree (path);
    // A name that cannot be looked at goes to DeleteFile as well, instead of being called neither
    // file nor directory.
    if (FileExists (path) || isOutOfReach (path))
        return DeleteFile (path);
    return !report || CuFail (10119,
                              {"Fehler beim Löschen von \"[*]\": Der Name bezeichnet weder eine Datei noch ein "
                               "Verzeichnis.",
                               "Couldn't delete \"[*]\": the path specifies neither a file nor a directory."},
                              path);
}

std::optional<std::vector<CuDirEntry>> CuDrive::ListDirectory (std::string_view path, const DirEntryNotice& progress,
                                                               bool report)
{
    const auto [directory, pattern] = CuStuff::SplitDirFile (path);
    return list (directory, pattern, false, progress, report);
}

std::optional<std::vector<CuDirEntry>> CuDrive::ListTree (std::string_view directory, const DirEntryNotice& progress,
                                                          bool report)
{
    return list (directory, "*.*", true, progress, report);
}

void CuDrive::SortFindResults (std::vector<CuDirEntry>& entries)
{
    const auto isBefore = [] (const CuDirEntry& a, const CuDirEntry& b)
    {
        // A directory "b" comes before a file "a"; letter case does not count among names of the
        // same kind.
        const bool isDirA = a.attributes & isDirectory, isDirB = b.attributes & isDirectory;
        return isDirA != isDirB ? isDirA : CuStrICmp (a.name, b.name) < 0;
    };
    if (!std::ranges::is_sorted (entries, isBefore)) // they come by their names
        std::ranges::sort (entries, isBefore);
}
