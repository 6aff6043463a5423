#include "platform/error.h"

#include "platform/inside/errorTexts.h"
#include "platform/locale.h"

#include <algorithm>
#include <cerrno>

namespace platform
{
namespace
{
thread_local ErrorCode latest = error::none;

static_assert (std::ranges::is_sorted (errorTexts, std::ranges::less_equal (), &ErrorText::code));
}

ErrorCode lastError () noexcept
{
    return latest;
}

void setLastError (ErrorCode code) noexcept
{
    latest = code;
}

bool fail (ErrorCode code) noexcept
{
    latest = code;
    return false;
}

bool failHost () noexcept
{
    return fail (errorOf (errno));
}

ErrorCode errorOf (int hostError) noexcept
{
    constexpr ErrorCode deviceGone = 55, tooFewResources = 1450;
    switch (hostError)
    {
    case 0: return error::none;
    case ENOENT: return error::fileNotFound;
    case EACCES:
    case EPERM:
    case EISDIR: return error::accessDenied;
    case EROFS: return error::writeProtected;
    case ENOTDIR: return error::pathNotFound;
    case ENOTEMPTY: return error::directoryNotEmpty;
    case EEXIST: return error::alreadyExists;
    case EXDEV: return error::notSameDevice;
    case EBADF: return error::invalidHandle;
    case EMFILE:
    case ENFILE: return error::tooManyOpenFiles;
    case EAGAIN: return tooFewResources; // processes, above all
    case ENOMEM: return error::notEnoughMemory;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return error::diskFull;
    case EBUSY:
    case ETXTBSY: return error::sharingViolation;
    case E2BIG: // a command line
    case ENAMETOOLONG: return error::nameTooLong;
    case EINVAL:
    case ESRCH: return error::invalidParameter;
    case ELOOP: return error::cannotAccessFile;
    case EPIPE: return error::brokenPipe;
    case ECONNRESET: return error::networkNameDeleted;
    case ENOTCONN: // a network volume that has gone
    case ESTALE:
    case ENODEV: return deviceGone;
    case ECONNREFUSED: return error::connectionRefused;
    case ETIMEDOUT: return error::timeout;
    case EOPNOTSUPP:
    case ENOSYS: return error::notSupported;
    case ENOEXEC: return error::badProgram;
    case ECANCELED: return error::cancelled;
    case EIO: return error::ioDevice;
    case EHOSTUNREACH:
    case ENETUNREACH:
    case EHOSTDOWN: return error::badNetworkPath;
    default: return error::generalFailure;
    }
}

std::optional<std::string> describeError (ErrorCode code)
{
    constexpr ErrorCode component = 0xFFFF0000, system = 0x80070000; // how components pass on a number of the system
    if ((code & component) == system)
        code &= ~component;
    const auto found = std::ranges::lower_bound (errorTexts, code, {}, &ErrorText::code);
    if (found == std::end (errorTexts) || found->code != code)
        return std::nullopt;
    constexpr int german = 7;
    return std::string ((uiLanguage () & 0x3FF) == german ? found->german : found->english);
}
}
