#include "files/CuFileTarget.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"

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

bool CuFileTarget::Open (std::string_view path, bool isNew, bool isPrivate, bool waits)
{
    isItself_ = false;
    if (isNew)
        return file_.Open (path, isPrivate);
    if (!CuDrive::IsStream (path))
    {
        {
            const CuMsgSuppress quiet;
            if (file_.Open (path, isPrivate))
                return true;
        }
        const CuSysError refusal ("CreateFileW");
        if (refusal.code != platform::error::accessDenied)
            return CuFail (10301, "[*]", refusal);
    }
    // A pipe is written itself, as is an old file whose directory takes no further one.
    isItself_ = File ().Open ({.name = path, .mode = CuFileBOpenArgs::Create, .waits = waits});
    return isItself_;
}
