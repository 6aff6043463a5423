#include "files/CwSync.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"
#include "files/CuDesktopEntry.h"
#include "files/CuDrive.h"
#include "files/CuDriveCopy.h"
#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "files/CuSearchTexts.h"
#include "files/CuWalk.h"
#include "platform/files/leftovers.h"
#include "platform/names.h"
#include "text/CuSplitPath.h"

#include <utility>

namespace
{
constexpr std::uint32_t isDirectory = platform::attribute::directory;

using Target = std::optional<std::string>;

class Scan
{
public:
    Scan (std::vector<CwSync::Entry>& entries, std::string_view pattern, unsigned flags,
          std::span<const CwExcludeRule> exclusions, const CwSync::Progress& progress)
        : entries_ (entries), pattern_ (pattern), flags_ (flags), exclusions_ (exclusions), progress_ (progress)
    {
    }

    // The parent is the place of its entry, if directories have one.
    bool Directory (const std::string& path, const Target& target, std::optional<std::size_t> parent = {})
    {
        const auto skip = [&]
        {
            if (parent)
                ++entries_[*parent].counts.skippedDirectories;
            return true;
        };
        if (parent)
            ++entries_[*parent].counts.directories;
        if (CwExclude::DirExcluded (path, exclusions_))
            return skip ();
        if (progress_)
            progress_ (CuFormat ({"Durchsuche Verzeichnis \"[*]\"", "Searching directory \"[*]\""}, path));

        const auto found = Read (path);
        const platform::ErrorCode error = found ? platform::error::none : platform::lastError ();
        if (error == platform::error::accessDenied && flags_ & CwSync::SkipDenied)
            return skip ();
        if (platform::isMissing (error) && flags_ & CwSync::Quiet)
            return true;
        if (!found)
            return CuFail (11321,
                           {"Fehler beim Durchsuchen des Verzeichnisses \"[*]\": [*]",
                            "Error searching the directory \"[*]\": [*]"},
                           path, CuSysError ("FindFirstFileW"));

        std::optional<std::size_t> self;
        if (flags_ & CwSync::ListDirectories)
        {
            self = entries_.size ();
            entries_.push_back (
                {.name = path, .attributes = isDirectory, .target = target.value_or (""), .ownNames = ownNames_});
        }
        const bool wasNew = std::exchange (isNew_, isNew_ || (target && !CuPathExists (*target)));
        bool isTwin = false; // they follow each other
        for (std::size_t i = 0; i < found->size (); ++i)
        {
            const platform::FileInfo& info = (*found)[i];
            const bool hasNext =
                target && i + 1 < found->size () && platform::isSameName (info.name, (*found)[i + 1].name);
            if (!Item (path, info, target, self, isTwin || hasNext))
                return false;
            isTwin = hasNext;
        }
        isNew_ = wasNew;
        if (flags_ & CwSync::AddCounts && self && parent)
            AddCounts (entries_[*parent].counts, entries_[*self].counts);
        return true;
    }

private:
    // A file is asked for by its name.
    bool IsOne () const
    {
        return !(flags_ & (CwSync::Recursive | CwSync::ListDirectories)) && !CuHasWildcards (pattern_);
    }

    std::optional<std::vector<platform::FileInfo>> Read (const std::string& path)
    {
        const bool isOne = IsOne ();
        const auto full = CuPath::FullPath (isOne ? CuJoinPath (path, pattern_) : CuJoinedDirectory (path), 11301);
        if (!full)
        {
            platform::fail (platform::error::invalidName);
            return std::nullopt;
        }
        if (!isOne)
        {
            const bool mayBeGone = walk_.has_value (); // what was found in another one
            if (!walk_)
                walk_.emplace (*full);
            const bool areLinks = CuStrIEqual (CuStuff::GetExtension (pattern_).value_or (""), "lnk");
            return CuWalk::Read (*full, mayBeGone,
                                 flags_ & CwSync::OnlyNames ? platform::Detail::Names : platform::Detail::All,
                                 areLinks ? pattern_ : std::string_view ());
        }
        auto info = platform::fileInfo (*full);
        return info ? std::optional (std::vector {std::move (*info)}) : std::nullopt;
    }

    bool Item (const std::string& directory, const platform::FileInfo& info, const Target& target,
               std::optional<std::size_t> self, bool isTwin)
    {
        if (CuHasWildcards (pattern_) && platform::isPassing (info.name))
            return true;
        const std::string path = CuJoinPath (directory, info.name);
        const bool extends = target && !(flags_ & CwSync::TargetIsFile);
        const Target itemTarget = extends ? CuStuff::PlaceOfLink (CuJoinPath (*target, info.name), path) : target;
        if (isTwin || (target && IsOne () && CuDrive::IsTakenByTwin (path, *itemTarget)))
        {
            if (!ownNames_)
                ownNames_ = std::make_shared<platform::OwnNames> ();
            CuDrive::KeepApart (*ownNames_, *itemTarget);
        }
        if (!(info.attributes & isDirectory))
            return File (directory, path, info, itemTarget, self);
        return !(flags_ & CwSync::Recursive) || !walk_->Enters (info, path) || Directory (path, itemTarget, self);
    }

    bool File (const std::string& directory, const std::string& path, const platform::FileInfo& info,
               const Target& target, std::optional<std::size_t> self)
    {
        if (self)
            ++entries_[*self].counts.files;
        const bool isNamed = !CuHasWildcards (pattern_); // as a pipe must be
        const bool isBareLink =
            flags_ & CwSync::BareLinks && info.isStream && !isNamed && info.link == platform::LinkKind::SymbolicLink;
        if ((info.isStream && !isNamed && !isBareLink) || !CuMatchFileMask (pattern_, info.name) ||
            CwExclude::Matches (directory, info.name, exclusions_))
        {
            if (self)
                ++entries_[*self].counts.skippedFiles;
            return true;
        }
        CwSync::Entry entry = {.name = path, .attributes = info.attributes, .size = info.size, .times = info.times};
        entry.ownNames = ownNames_;
        entry.isBareLink = isBareLink;
        entry.isStream = info.isStream && !isBareLink;
        if (target)
        {
            const auto full = CuPath::FullPath (*target, 11302);
            if (!full)
                return false;
            entry.target = *target;
            const bool isAsked = !isNew_ && !(flags_ & CwSync::OnlyNames);
            const auto there = isAsked ? platform::fileInfo (*full) : std::nullopt;
            if (there && !there->isStream) // opening a pipe waits for somebody who writes
                entry.targetSize = platform::File (*full).size ().value_or (0);
        }
        entries_.push_back (std::move (entry));
        return true;
    }

    static void AddCounts (CwSync::Entry::Counts& sum, const CwSync::Entry::Counts& counts)
    {
        sum.directories += counts.directories;
        sum.skippedDirectories += counts.skippedDirectories;
        sum.files += counts.files;
        sum.skippedFiles += counts.skippedFiles;
    }

    std::vector<CwSync::Entry>& entries_;
    std::string pattern_;
    unsigned flags_;
    std::span<const CwExcludeRule> exclusions_;
    const CwSync::Progress& progress_;
    std::shared_ptr<platform::OwnNames> ownNames_;
    std::optional<CuWalk> walk_;
    bool isNew_ = false; // nothing is yet where the files of this directory go
};

enum class SourceKind
{
    Pattern,
    Directory,
    Name
};

bool failEmpty (SourceKind kind, std::string_view source)
{
    switch (kind)
    {
    case SourceKind::Pattern: return CuFail (11318, CuSearchTexts::NoMatch, source);
    case SourceKind::Directory: return CuFail (11319, CuSearchTexts::EmptyDirectory, source);
    default: return CuFail (11320, CuSearchTexts::NoFileBelow, source);
    }
}

bool checkFlags (unsigned flags, bool hasTarget)
{
    if (flags & CwSync::Recursive && flags & CwSync::AutoRecursive)
        return CuFail (11312, {"Rekursive und auto-rekursive Dateisuche können nicht miteinander kombiniert werden.",
                               "Recursive and auto-recursive file search cannot be combined."});
    const bool mayRecurse = flags & (CwSync::Recursive | CwSync::AutoRecursive);
    return !hasTarget || !(flags & CwSync::TargetIsFile) || !mayRecurse ||
           CuFail (11313, {"Rekursive Dateisuche und die Angabe einer Zieldatei (anstelle eines Zielverzeichnisses) "
                           "können nicht miteinander kombiniert werden.",
                           "Recursive file search needs a destination directory (instead of a destination file)."});
}

bool plan (std::vector<CwSync::Entry>& entries, std::string_view source, unsigned flags,
           std::span<const CwExcludeRule> exclusions, const Target& target, const CwSync::Progress& progress)
{
    CuStuff::PathParts parts = CuStuff::SplitPathFile (source);
    std::string directory = parts.drive + parts.directory;
    if (CuHasWildcards (directory))
        return CuFail (11311, CuSearchTexts::Wildcards, parts.drive, parts.directory);
    if (!checkFlags (flags, target.has_value ()))
        return false;

    const bool intoFile = target && flags & CwSync::TargetIsFile, isQuiet = flags & CwSync::Quiet;
    if (directory.empty ())
        directory = ".";
    CuMove64Marker (directory, parts.name);
    SourceKind kind = SourceKind::Name;
    if (CuHasWildcards (parts.name))
    {
        kind = SourceKind::Pattern;
        if (intoFile)
            return CuFail (
                11314,
                {"Bei Verwendung eines Dateimusters muß ein Zielverzeichnis angegeben werden (anstelle der "
                 "Zieldatei \"[*]\").",
                 "Usage of file pattern needs a destination directory (instead of the destination file "
                 "\"[*]\")."},
                *target);
        if (!CuDrive::DirExists (directory))
            return isQuiet || CuFail (11315, CuSearchTexts::NoDirectory, directory);
    }
    else if (CuDrive::DirExists (source))
    {
        kind = SourceKind::Directory;
        if (intoFile)
            return CuFail (11316,
                           {"Das Verzeichnis \"[*]\" kann nicht in die einzelne Datei \"[*]\" kopiert werden.",
                            "Directory \"[*]\" cannot be copied into a single file \"[*]\"."},
                           source, *target);
        directory = source;
        parts.name = "*.*";
        flags |= flags & CwSync::AutoRecursive ? CwSync::Recursive : 0u;
    }
    else if (!CuDrive::FileExists (source) && !(flags & CwSync::Recursive))
        return isQuiet || CuFail (11317, CuSearchTexts::NoEntry, source);

    CuStrVar plain (directory);
    plain.RemoveTrailingBackslash ();
    const std::size_t before = entries.size ();
    if (!Scan (entries, parts.name, flags, exclusions, progress).Directory (plain.Detach (), target))
        return false;
    const bool isOneName = kind == SourceKind::Name && !(flags & CwSync::Recursive);
    return entries.size () > before || isQuiet || isOneName || failEmpty (kind, source);
}
}

bool CwSync::Plan (std::vector<Entry>& entries, std::string_view source, unsigned flags,
                   std::span<const CwExcludeRule> exclusions, std::optional<std::string_view> target,
                   const Progress& progress)
{
    const std::size_t before = entries.size ();
    if (plan (entries, source, flags, exclusions, target ? Target (*target) : std::nullopt, progress))
        return true;
    entries.resize (before);
    return false;
}
