#include "archive/CuArcTargets.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "files/CuDrive.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "files/CuPathBelow.h"

#include <utility>

bool CuDelayedIO::MapTarget (const std::string&, std::string& target, const CuArcEntry*)
{
    rewritten_.reset ();
    if (IsTargetOpen (target))
        return true;
    DropFresh ();
    const auto path = CuPath::FullPath (target, 13268);
    if (!path)
        return false;
    if (!CuDrive::FileExists (target) || !CuPath::LiesBelow (target, directory_))
        return true;
    {
        const CuMsgSuppress quiet;
        CuDrive::ClearReadOnly (target); // such a file is replaced like others, at once if nobody uses it
    }
    if (platform::File (*path, {.access = platform::Access::ReadWrite, .waits = false}) ||
        platform::lastError () != platform::error::sharingViolation)
    {
        rewritten_ = *path;
        return true; // the reader finds out, and tells, why it cannot be written
    }

    // The file is made at once, so that nobody else takes its name.
    std::string suffix;
    platform::File beside;
    for (unsigned number = 0; !beside; ++number)
    {
        suffix = CuFormat (".[*]", CuSpec {3, CuSpec::ZeroFill}, number);
        beside = platform::File (
            *path + suffix, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateNew});
        if (!beside && !platform::fileInfo (*path + suffix))
            return true; // and so here
    }
    beside.takeAllRights (*path); // else nobody could start a program any more
    beside.close ();
    used_ = std::exchange (target, target + suffix);
    fresh_ = target;
    return true;
}

bool CuDelayedIO::TargetWritten (const std::string& target)
{
    if (fresh_.empty () || target != fresh_)
    {
        if (rewritten_)
            platform::keepAtRestart (*rewritten_);
        return true;
    }
    if (!CuStuff::MoveFileAtReboot (fresh_, used_))
        return false;
    fresh_.clear ();
    return replacePending_ = true;
}

void CuDelayedIO::DropFresh ()
{
    if (fresh_.empty ())
        return;
    const CuMsgSuppress quiet;
    CuDrive::DeleteFileForced (std::exchange (fresh_, {}));
}

CuSubdirIO::CuSubdirIO (std::string_view directory)
    : prefixLength_ (directory.empty () ? 0 : directory.size () + !directory.ends_with ('\\'))
{
}

bool CuSubdirIO::MapTarget (const std::string& name, std::string& target, const CuArcEntry*)
{
    if (prefixLength_ == 0)
        return true;
    if (name.size () < prefixLength_ || !target.ends_with (name))
        return ReportCorrupt (13218); // the archive's directory gave the entry another name
    target.erase (target.size () - name.size (), prefixLength_);
    return true;
}
