// Copying files and directories.
//
// Nothing is written outside of the directory that is copied to, whatever links are in it. A file that is in use is
// replaced when the machine starts next, and the script's run then needs to be finished.
#include "script/builtins/files/LocalDrive.h"
#include "script/builtins/files/Progress.h"

#include "archive/CuArcTargets.h"
#include "archive/CuArcVersion.h"
#include "files/CuDesktopEntry.h"
#include "files/CuDrive.h"
#include "files/CuDriveCopy.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "files/CuPathBelow.h"
#include "files/CwSync.h"
#include "platform/files/pinned.h"
#include "platform/signals.h"
#include "system/CuSystemInfo.h"
#include "text/CuSplitPath.h"
#include "time/CuFileTime.h"

#include <algorithm>
#include <set>

namespace
{
enum Flag : std::int64_t
{
    CompareFlags = 0xF,
    TargetIsFile = 0x100,
    Recursive = 0x200,
    Optional = 0x400,
    Simple = 0x800,
    EmptyDirectories = 0x1000,
    TargetIsDirectory = 0x2000,
    CopyAttributes = 0x4000,
    FlushOften = 0x8000
};

// Any other number means always.
enum Mode : std::int64_t
{
    Always = 1,
    ByVersion = 2,
    Keep = 4
};

// What is there is looked at first, where not all of it is replaced.
unsigned copyFlags (std::int64_t flags, std::int64_t mode)
{
    const bool replaces = flags & Simple || (mode != ByVersion && mode != Keep);
    return CuDrive::CreateParents | CuDrive::CopyTimes | (flags & CopyAttributes ? CuDrive::CopyAllAttributes : 0u) |
           (flags & FlushOften ? CuDrive::FlushOften : 0u) | (replaces ? 0u : CuDrive::KeepOld);
}

class Copy
{
public:
    Copy (CwSCall& call, std::string_view target, std::int64_t flags, std::int64_t mode, bool intoFile)
        : target_ (target),
          flags_ (flags),
          mode_ (flags & Simple ? std::int64_t (Always) : mode),
          intoFile_ (intoFile),
          tell_ (CwSProgress (call, flags)),
          tellPercent_ (CwSProgress (call, flags, false)),
          delayed_ (intoFile ? CuStuff::SplitDirFile (target).directory : std::string (target))
    {
        if (tell_)
            progress_ = [this] (CuCopyProgress& now) { Tell (now); };
    }

    bool Run (std::string_view source)
    {
        const unsigned plan = CwSync::OnlyNames | CwSync::BareLinks | (flags_ & Recursive ? CwSync::Recursive : 0u) |
                              (intoFile_ ? CwSync::TargetIsFile : 0u) | (flags_ & Optional ? CwSync::Quiet : 0u) |
                              (flags_ & EmptyDirectories ? CwSync::ListDirectories : 0u);
        std::vector<CwSync::Entry> entries; // they keep names apart as long as they live
        if (!CwSync::Plan (entries, source, plan, {}, target_, tell_))
            return false;
        if (entries.empty ())
            return true;
        std::optional<platform::PinnedDirectory> pinned;
        if (!intoFile_ && !Pin (source, pinned))
            return false;
        return std::ranges::all_of (entries, [this] (const CwSync::Entry& entry) { return CopyEntry (entry); });
    }

    bool IsReplacePending () const noexcept { return delayed_.IsReplacePending (); }

private:
    // From now on nobody can lead the files out of the target directory.
    bool Pin (std::string_view source, std::optional<platform::PinnedDirectory>& pinned)
    {
        const bool isCopy = CuDrive::DirExists (source); // who could not enter the original cannot enter the copy
        const auto full =
            MakeDirectory (isCopy ? source : "", target_) ? CuPath::FullPath (target_, 14660) : std::nullopt;
        if (!full)
            return false;
        pinned.emplace (*full);
        return *pinned || CuFail (14660, "[*]", CuSysError ());
    }

    // Notes the directories that were not there before: nothing is in the way in them.
    bool MakeDirectory (std::string_view source, const std::string& target)
    {
        if (CuDrive::DirExists (target))
            return true;
        if (source.empty () ? !CuDrive::CreateDirectory (target) : !CuDrive::CopyDirectory (source, target))
            return false;
        made_.insert (target + (target.ends_with ('\\') ? "" : "\\"));
        return true;
    }

    bool CopyEntry (const CwSync::Entry& entry)
    {
        const bool isDirectory = entry.attributes & platform::attribute::directory;
        if (!isDirectory && !intoFile_ && CopyAtOnce (entry))
            return true;
        const platform::ErrorCode refusal = platform::lastError ();
        if (platform::stopRequest ().isSet ())
            return CuFail (14660, "[*]", CuSysError (platform::error::cancelled, ""));
        if (!intoFile_ && entry.target != target_ && !CuPath::LiesBelow (entry.target, target_))
            return CuFail (14660,
                           {"Das Ziel \"[*]\" liegt hinter einem Link, der aus dem Verzeichnis \"[*]\" herausführt.",
                            "The target \"[*]\" lies behind a link that leads out of the directory \"[*]\"."},
                           entry.target, target_);
        if (isDirectory)
            return MakeDirectory (entry.name, entry.target);
        if (entry.isBareLink)
            return CuFail (14660,
                           {"Der Link \"[*]\" kann nicht kopiert werden: [*]", "Couldn't copy the link \"[*]\": [*]"},
                           entry.name, CuSysError (refusal, ""));
        const auto isWanted = mode_ == ByVersion || mode_ == Keep ? IsWanted (entry) : true;
        if (!isWanted || !*isWanted)
            return isWanted.has_value ();
        if (mode_ == ByVersion && !intoFile_ && CopyAtOnce (entry, true))
            return true;
        if (tell_)
            tell_ (CuFormat ({"Datei \"[*]\"...", "File \"[*]\"..."}, entry.target));
        std::string target = entry.target;
        // A file that is copied onto itself must not become at the machine's next start what it is now.
        if (MayDelay () && !CuDrive::IsSameFile (entry.name, target) &&
            !delayed_.MapTarget (entry.name, target, nullptr))
            return false;
        const unsigned flags = copyFlags (flags_, mode_) | (entry.isStream ? 0u : CuDrive::NoPipe) |
                               (intoFile_ ? 0u : CuDrive::NoPipeThere);
        return CuDrive::CopyFile (entry.name, target, flags, progress_) && delayed_.TargetWritten (target);
    }

    bool MayDelay ()
    {
        if (!mayDelay_)
            mayDelay_ = !(flags_ & Simple) && CwSIsLocalPath (target_);
        return *mayDelay_;
    }

    bool CopyAtOnce (const CwSync::Entry& entry, bool replaces = false)
    {
        const auto [from, name] = CuStuff::SplitDirFile (entry.name);
        const auto [to, newName] = CuStuff::SplitDirFile (entry.target);
        if (newName != name)
            return false;
        constexpr unsigned fewFiles = 16;
        if (++count_ % fewFiles == 0 && platform::stopRequest ().isSet ())
            return false;
        if (to != directory_)
        {
            copies_.reset ();
            directory_ = to;
            if (!made_.contains (to) && (!IsInside (to) || !MakeDirectory (from, to)))
                return false;
            copies_.emplace (from, to, made_.contains (to), copyFlags (flags_, mode_));
        }
        if (copies_ && tell_)
            tell_ (CuFormat ({"Datei \"[*]\"...", "File \"[*]\"..."}, entry.target));
        return copies_ &&
               (entry.isBareLink ? copies_->CopyLink (name) : !entry.isStream && copies_->Copy (name, replaces));
    }

    bool IsInside (const std::string& directory) const
    {
        return directory.size () <= target_.size () + 1 || CuPath::LiesBelow (directory, target_);
    }

    std::optional<bool> IsWanted (const CwSync::Entry& entry) const
    {
        const auto full = CuPath::FullPath (entry.name, 14660);
        if (!full)
            return std::nullopt;
        const platform::File file (*full, {.waits = entry.isStream});
        const auto times = file ? file.times () : std::nullopt;
        if (!times)
        {
            CuFail (14660,
                    {"Das Datum der Datei \"[*]\" kann nicht ermittelt werden: [*]",
                     "Couldn't retrieve the file date for \"[*]\": [*]"},
                    entry.name, CuSysError (file ? "GetFileTime" : "CreateFileW"));
            return std::nullopt;
        }
        CuFileVersion version = CuArc::GetFileVersion (entry.name);
        version.written = CuToLocalFileTime (times->written);
        return CuArc::CheckReplace (entry.target, version,
                                    mode_ == Keep ? CuArc::ReplaceMode::Never : CuArc::ReplaceMode::ByVersion,
                                    static_cast<unsigned> (flags_ & CompareFlags), language_);
    }

    void Tell (const CuCopyProgress& now)
    {
        constexpr std::uint64_t worthIt = 5'000'000;
        if (now.total <= worthIt || (now.percent == shownPercent_ && now.target == shownTarget_))
            return;
        shownPercent_ = now.percent;
        shownTarget_ = now.target;
        tellPercent_ (CuFormat ({"Datei \"[*]\"...\n[*]%", "File \"[*]\"...\n[*]%"}, now.target, now.percent));
    }

    const std::string target_;
    const std::int64_t flags_, mode_;
    const bool intoFile_;
    const std::function<void (std::string_view)> tell_;
    const std::function<void (std::string_view)> tellPercent_; // never skipped: the last one stays in the window
    CuDrive::CbCopy progress_;
    CuDelayedIO delayed_;
    std::optional<bool> mayDelay_;
    const std::uint16_t language_ =
        mode_ == ByVersion || mode_ == Keep ? static_cast<std::uint16_t> (CuStuff::GetSystemLanguage ()) : 0;
    std::set<std::string> made_; // with their last backslash
    std::string directory_;
    std::optional<CuCopies> copies_; // into that one
    unsigned count_ = 0;
    std::uint32_t shownPercent_ = 0;
    std::string shownTarget_;
};
}

bool Func_Copy (CwSCall& call)
{
    const auto flags = call.UInt32 (2), mode = flags ? call.UInt32 (3, Always) : flags;
    const std::string source = CwSPath (call, 0);
    std::string target = CwSPath (call, 1);
    if (!mode || call.checkOnly)
        return mode.has_value ();
    target = CuStuff::PlaceOfLink (target, source);
    if (source.empty () || target.empty ())
        return CuFail (14660, {"Quelle und Ziel des Kopierens müssen angegeben werden.",
                               "The source and the target of a copy must be specified."});
    constexpr std::int64_t needsPlan = Recursive | EmptyDirectories | TargetIsDirectory;
    if (!(*flags & needsPlan) && !source.ends_with ('\\') && !target.ends_with ('\\') &&
        !CwSProgress (call, *flags) && CuDrive::CopyAtOnce (source, target, copyFlags (*flags, *mode)))
        return true;
    const bool intoDirectory = *flags & TargetIsDirectory || (target.ends_with ('\\') && !(*flags & TargetIsFile));
    if (intoDirectory && CuDrive::FileExists (target))
        return CuFail (14660,
                       {"Unter dem Namen des Zielverzeichnisses \"[*]\" existiert eine Datei.",
                        "A file exists under the name of the target directory \"[*]\"."},
                       target);
    const bool intoFile =
        *flags & TargetIsFile || (!intoDirectory && CuDrive::FileExists (source) && !CuDrive::DirExists (target));
    Copy copy (call, target, *flags, *mode, intoFile);
    const bool ok = copy.Run (source);
    if (copy.IsReplacePending ())
        call.engine->SetNeedsFinish (true);
    return ok;
}
