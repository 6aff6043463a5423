#include "files/CuFileTarget.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"

platform::FileInfo CuDrive::InfoOf (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    if (!full)
        return {};
    return platform::fileInfo (*full).value_or (platform::FileInfo {});
}

bool CuDrive::IsStream (std::string_view path)
{
    const CuMsgSuppress quiet;
    const platform::FileInfo info = InfoOf (path);
    if (!info.isStream || info.link == platform::LinkKind::None)
        return info.isStream;
    const auto real = GetFinalPath (path);
    return real && InfoOf (*real).isStream;
}

// Behind a link, the file there goes, and nothing that somebody has put in its place.
CuFileTarget::~CuFileTarget ()
{
    if (!isUnfinished_)
        return;
    const CuMsgSuppress quiet;
    const auto place = file_.Handle ().finalPath ();
    file_.Close ();
    if (place)
        platform::deleteFile (*place);
    else if (const auto found = CuDrive::GetFinalPath (fresh_.empty () ? path_ : fresh_))
        platform::deleteFile ({*found, true});
}

bool CuFileTarget::Open (std::string_view path, bool isNew, bool isPrivate)
{
    path_ = path;
    if (!isNew && CuDrive::FileExists (path) && !CuDrive::IsStream (path))
    {
        if (OpenBeside ())
            return isUnfinished_ = true;
        // Where a directory takes no further file, the old one is written itself.
        if (const CuSysError refusal ("CreateFileW"); refusal.code != platform::error::accessDenied)
            return CuFail (10301, "[*]", refusal);
    }
    isUnfinished_ = file_.Open ({.name = path, .mode = CuFileBOpenArgs::Create, .isPrivate = isPrivate}) && isNew;
    return file_.IsOpen ();
}

bool CuFileTarget::OpenBeside ()
{
    const CuMsgSuppress quiet;
    const auto fresh = CuFile::MakeBeside (path_);
    if (!fresh || !file_.Open (*fresh, CuFileBOpenArgs::ReadWrite))
        return false;
    fresh_ = *fresh;
    file_.ShowAs (path_);
    return true;
}

bool CuFileTarget::Complete ()
{
    if (!file_.Close () || (!fresh_.empty () && !CuFile::ReplaceBy (path_, fresh_)))
        return false;
    isUnfinished_ = false;
    return true;
}
