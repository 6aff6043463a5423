// Root asks the kernel itself, which gets every value on its own: no separator in a password can change another option,
// and no list of programs shows it. Other users ask their desktop, whose tool reads the password from its input.
#include "platform/inside/descriptor.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/names.h"
#include "platform/network/resolver.h"

#include <fcntl.h>
#include <sys/mount.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

namespace platform
{
namespace
{
constexpr ErrorCode noNetwork = 1222; // of the kind that is asked for
constexpr ErrorCode filesAreOpen = 2401;

ErrorCode errorOfMount (int hostError)
{
    switch (hostError)
    {
    case ENODEV: return noNetwork;
    case EPERM: return error::accessDenied;
    case EACCES:
    case EKEYREJECTED:
    case EKEYEXPIRED: return error::logonFailure;
    case ENOENT:
    case ENXIO: return 67; // the computer has no such share
    default: return errorOf (hostError);
    }
}

class MountOptions
{
public:
    explicit MountOptions (int handle) : handle_ (handle) {}

    void set (const char* name, const std::string& value)
    {
        good_ = good_ && fsconfig (handle_, FSCONFIG_SET_STRING, name, value.c_str (), 0) == 0;
    }
    void set (const char* name) { good_ = good_ && fsconfig (handle_, FSCONFIG_SET_FLAG, name, nullptr, 0) == 0; }

    bool apply () { return good_ && fsconfig (handle_, FSCONFIG_CMD_CREATE, nullptr, nullptr, 0) == 0; }

private:
    int handle_;
    bool good_ = true;
};

bool mountAsRoot (const std::string& source, const std::string& address, const NetworkAccount& account,
                  const std::string& directory)
{
    const Descriptor context (fsopen ("cifs", FSOPEN_CLOEXEC));
    if (!context)
        return fail (errorOfMount (errno));
    MountOptions options (context.get ());
    options.set ("source", source);
    options.set ("ip", address);
    options.set ("iocharset", "utf8");
    if (account.user.empty ())
        options.set ("guest");
    else
    {
        options.set ("username", toHostText (account.user));
        options.set ("password", toHostText (account.password));
        if (!account.domain.empty ())
            options.set ("domain", toHostText (account.domain));
    }
    if (!options.apply ())
        return fail (errorOfMount (errno));
    const Descriptor mount (fsmount (context.get (), FSMOUNT_CLOEXEC, MOUNT_ATTR_NOSUID | MOUNT_ATTR_NODEV));
    return (mount && move_mount (mount.get (), "", AT_FDCWD, directory.c_str (), MOVE_MOUNT_F_EMPTY_PATH) == 0) ||
           fail (errorOfMount (errno));
}

std::string escaped (std::string_view text)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string result;
    for (const unsigned char c : toHostText (text))
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '.' || c == '-')
            result += static_cast<char> (c);
        else
            (result += '%').append ({digits[c >> 4], digits[c & 15]});
    return result;
}

bool mountOnDesktop (std::string_view server, std::string_view share, const NetworkAccount& account)
{
    constexpr std::array parts {"/usr/libexec/gvfsd-smb", "/usr/lib/gvfs/gvfsd-smb"};
    if (std::ranges::none_of (parts, [] (const char* part) { return access (part, X_OK) == 0; }))
        return fail (noNetwork);
    std::string who = account.domain.empty () ? "" : escaped (account.domain) + ';';
    who = account.user.empty () ? "" : who + escaped (account.user) + '@';
    std::vector<std::string> arguments {"mount", "smb://" + who + escaped (server) + '/' + escaped (share)};
    if (account.user.empty ())
        arguments.insert (arguments.begin () + 1, "--anonymous");
    const auto result = runHostTool ("/usr/bin/gio", std::move (arguments), toHostText (account.password) + '\n');
    if (!result)
        return fail (lastError () == error::timeout ? error::logonFailure : noNetwork); // it asks again and again
    return result->exitCode == 0 || fail (account.user.empty () ? error::accessDenied : error::logonFailure);
}
}

bool mountNetworkShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                        const std::string& directory)
{
    const auto addresses = resolveHost (server);
    if (!addresses || addresses->empty ())
        return fail (error::badNetworkPath);
    if (account.password.find_first_of (std::string_view ("\0\n", 2)) != account.password.npos)
        return fail (error::logonFailure);
    if (geteuid () != 0)
        return mountOnDesktop (server, share, account);
    return mountAsRoot ("//" + toHostText (server) + '/' + toHostText (share), addresses->front (), account,
                        directory);
}

bool unmountNetworkShare (const std::string& directory, bool force)
{
    if (geteuid () != 0)
    {
        std::vector<std::string> arguments {"mount", "--unmount", directory};
        if (force)
            arguments.insert (arguments.begin () + 1, "--force");
        const auto result = runHostTool ("/usr/bin/gio", arguments);
        return result && (result->exitCode == 0 || fail (filesAreOpen));
    }
    const bool isGone = umount2 (directory.c_str (), UMOUNT_NOFOLLOW | (force ? MNT_DETACH : 0)) == 0;
    if (isGone || errno == EINVAL) // nothing is mounted there, since the machine has started anew
        return true;
    return fail (errno == EBUSY ? filesAreOpen : errorOf (errno));
}
}
