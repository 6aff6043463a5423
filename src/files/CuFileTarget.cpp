#include "files/CuFileTarget.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "platform/files/presence.h"

#include <utility>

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
    const auto full = CuPath::FullPath (path);
    return full && platform::isStream (*full);
}

bool CuDrive::MayWriteItself (platform::ErrorCode refusal)
{
    return refusal == platform::error::accessDenied || refusal == platform::error::writeProtected;
}

CuOldContent::CuOldContent (std::string_view path) : path_ (path)
{
    constexpr std::uint64_t most = 1 << 26;
    const CuMsgSuppress quiet;
    CuFileB file;
    const auto size = file.Open ({.name = path, .waits = false}) ? file.GetSize () : std::nullopt;
    if (size && *size > 0 && *size <= most)
        content_ = file.ReadAlloc (*size);
}

void CuOldContent::PutBack ()
{
    const auto content = std::exchange (content_, std::nullopt);
    if (const auto full = content ? CuPath::FullPath (path_) : std::nullopt)
        platform::replaceFile (*full, *content);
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
        if (!CuDrive::MayWriteItself (refusal.code))
            return CuFail (10301, CuCannotCreate, path, refusal);
        old_ = CuOldContent (path);
    }
    // A pipe is written itself, as is an old file whose directory takes no further one.
    isItself_ = File ().Open ({.name = path, .mode = CuFileBOpenArgs::Create, .waits = waits});
    if (!isItself_)
        old_.Forget ();
    return isItself_;
}

bool CuFileTarget::Complete ()
{
    if (!isItself_)
        return file_.Complete ();
    const bool isComplete = File ().Close ();
    if (isComplete)
        old_.Forget ();
    return isComplete;
}

CuFileTarget::~CuFileTarget ()
{
    const CuMsgSuppress quiet;
    File ().Close ();
    old_.PutBack ();
}
