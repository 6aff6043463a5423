// Root asks the kernel itself, which gets every value on its own: no separator in a password can change another option,
// and no list of programs shows it. Other users ask their desktop, whose tool reads the password from its input.
#include "platform/files/inside/driveTable.h"
#include "platform/inside/descriptor.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/names.h"
#include "platform/network/resolver.h"

#include <fcntl.h>
#include <netdb.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

namespace platform
{
namespace
{
constexpr ErrorCode noNetwork = 1222;    // of the kind that is asked for
constexpr ErrorCode badNetworkName = 67; // the computer has no such share
constexpr ErrorCode filesAreOpen = 2401;

// EPERM is about the rights of this program, while EACCES and the key errors come from an account
// that the server turned down, so they become different errors.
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
    case ENXIO: return badNetworkName;
    default: return errorOf (hostError);
    }
}

// Passes options to a file system context that is being set up. The handle is borrowed: whoever
// opened it closes it, after the last call here.
class MountOptions
{
public:
    explicit MountOptions (int handle) : handle_ (handle) {}

    void set (const char* name, const std::string& value)
    {
        // After the first failure nothing more is called, so errno still holds that failure's
        // reason when the caller reads it after apply.
        good_ = good_ && fsconfig (handle_, FSCONFIG_SET_STRING, name, value.c_str (), 0) == 0;
    }
    void set (const char* name) { good_ = good_ && fsconfig (handle_, FSCONFIG_SET_FLAG, name, nullptr, 0) == 0; }

    bool apply () { return good_ && fsconfig (handle_, FSCONFIG_CMD_CREATE, nullptr, nullptr, 0) == 0; }

private:
    int handle_;
    bool good_ = true;
};

// The steps build on each other: open a context, set its options, create the file system, make a
// mount of it, and attach that to the directory. Descriptors close what was opened when a step
// fails.
bool mountAsRoot (const std::string& source, const std::string& address, const NetworkAccount& account,
                  const std::string& directory)
{
    const Descriptor context (fsopen ("cifs", FSOPEN_CLOEXEC));
    if (!context)
        return fail (errorOfMount (errno));
    MountOptions options (context.get ());
    options.set ("source", source);
    // The address was looked up beforehand and is passed in numbers, next to the name in `source`.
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
    // Files on the server can neither give a program another user's rights through set-user-ID
    // bits nor act as devices.
    const Descriptor mount (fsmount (context.get (), FSMOUNT_CLOEXEC, MOUNT_ATTR_NOSUID | MOUNT_ATTR_NODEV));
    // The empty path together with the flag means the mount behind the descriptor itself. Until
    // this succeeds it is attached nowhere.
    return (mount && move_mount (mount.get (), "", AT_FDCWD, directory.c_str (), MOVE_MOUNT_F_EMPTY_PATH) == 0) ||
           fail (errorOfMount (errno));
}

// Keeps a '@', ';' or '/' within a name from being read as a separator of the address: "a@b"
// becomes "a%40b", as '@' is 0x40.
std::string escaped (std::string_view text)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string result;
    // The characters must be unsigned: a negative one would give a negative index into the digits.
    for (const unsigned char c : toHostText (text))
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '.' || c == '-')
            result += static_cast<char> (c);
        else
            (result += '%').append ({digits[c >> 4], digits[c & 15]});
    return result;
}

// Tells a computer without file sharing from one that refused the request, by trying to connect to
// the port for it.
bool isFileServer (const std::string& address)
{
    addrinfo wanted {}, *found = nullptr;
    wanted.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV;
    wanted.ai_socktype = SOCK_STREAM;
    if (getaddrinfo (address.c_str (), "445", &wanted, &found) != 0)
        return false;
    const Descriptor connection (socket (found->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const timeval patience {5, 0};
    // On Linux this limit holds for connect as well, so a silent computer costs about five seconds
    // instead of minutes.
    setsockopt (connection.get (), SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    const bool answers = connect (connection.get (), found->ai_addr, found->ai_addrlen) == 0;
    freeaddrinfo (found);
    return answers;
}

// A share that has been mounted before answers with errors for about a second. Without the part of the desktop that
// shows shares as directories, it never has a place.
bool hasPlace (const std::string& remote)
{
    // With the pause of 100 ms after each try, this waits about five seconds at most.
    constexpr int mostTries = 50;
    for (int i = 0; i < mostTries; ++i)
    {
        const auto entry = findDriveEntry (remote);
        if (entry && access (entry->target.c_str (), F_OK) == 0)
            return true;
        std::this_thread::sleep_for (std::chrono::milliseconds (100));
    }
    return false;
}

// The desktop does not look at that itself.
bool isInUse (const std::string& directory)
{
    std::error_code error;
    for (std::filesystem::directory_iterator process ("/proc", error), end; !error && process != end;
         process.increment (error))
    {
        std::error_code others;
        // A process that has ended meanwhile, or whose files may not be seen, sets `others` and is
        // passed over without ending the search.
        for (std::filesystem::directory_iterator file (process->path () / "fd", others); !others && file != end;
             file.increment (others))
        {
            std::error_code closed;
            // The added '/' keeps files below "/x/share2" from counting for "/x/share".
            if (std::filesystem::read_symlink (file->path (), closed).string ().starts_with (directory + '/'))
                return true;
        }
    }
    return false;
}

bool mountOnDesktop (std::string_view server, const std::vector<std::string>& addresses, std::string_view share,
                     const NetworkAccount& account)
{
    constexpr std::array parts {"/usr/libexec/gvfsd-smb", "/usr/lib/gvfs/gvfsd-smb"};
    if (std::ranges::none_of (parts, [] (const char* part) { return access (part, X_OK) == 0; }))
        return fail (noNetwork);
    std::string who = account.domain.empty () ? "" : escaped (account.domain) + ';';
    // Domain WORK and user ann give "WORK;ann@". Without a user the domain is dropped as well.
    who = account.user.empty () ? "" : who + escaped (account.user) + '@';
    const std::string address = "smb://" + who + escaped (server) + '/' + escaped (share);
    std::vector<std::string> arguments {"mount", address};
    if (account.user.empty ())
        arguments.insert (arguments.begin () + 1, "--anonymous");
    // It asks for the domain first, unless the address names one.
    const std::string answers = (account.domain.empty () ? "\n" : "") + toHostText (account.password) + '\n';
    const auto result = runHostTool ("/usr/bin/gio", std::move (arguments), answers);
    if (result && result->exitCode == 0)
    {
        // The tool's success is not enough: callers need a directory, so the share must also show
        // up in the drive table. Otherwise the mount is taken back.
        if (hasPlace ("\\\\" + std::string (server) + '\\' + std::string (share)))
            return true;
        runHostTool ("/usr/bin/gio", {"mount", "--unmount", address});
        return fail (noNetwork);
    }
    // Without a result the tool did not finish. A timeout goes on to the checks below, as the
    // computer may just not answer; other failures count as no network of this kind.
    if (!result && lastError () != error::timeout)
        return fail (noNetwork);
    // Its words are those of the desktop's language.
    if (!result || std::ranges::none_of (addresses, isFileServer))
        return fail (error::badNetworkPath);
    if (account.user.empty ())
        return fail (error::accessDenied);
    // After a wrong password it asks once more and ends without a word. With none it asks nobody.
    const bool isWrong = account.password.empty () || result->output.find ("gio: smb:") == std::string::npos;
    return fail (isWrong ? error::logonFailure : badNetworkName);
}
}

bool Machine::mountShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                          const std::string& directory)
{
    const auto addresses = resolveHost (server);
    if (!addresses || addresses->empty ())
        return fail (error::badNetworkPath);
    // A line break would end the tool's answer early, and a zero would cut the password short as a
    // C string. The length 2 is given because the text itself contains a zero.
    if (account.password.find_first_of (std::string_view ("\0\n", 2)) != account.password.npos)
        return fail (error::logonFailure);
    // On the desktop's way `directory` is not used: the desktop picks the place, which unmount
    // later finds in the list of mounts.
    if (geteuid () != 0)
        return mountOnDesktop (server, *addresses, share, account);
    return mountAsRoot ("//" + toHostText (server) + '/' + toHostText (share), addresses->front (), account,
                        directory);
}

bool Machine::unmountShare (const std::string& directory, bool force)
{
    if (geteuid () != 0)
    {
        if (!force && isInUse (directory))
            return fail (filesAreOpen);
        std::vector<std::string> arguments {"mount", "--unmount", directory};
        if (force)
            arguments.insert (arguments.begin () + 1, "--force");
        const auto result = runHostTool ("/usr/bin/gio", arguments);
        return result && (result->exitCode == 0 || fail (filesAreOpen));
    }
    // With MNT_DETACH the directory is free at once even while files are open; the kernel finishes
    // when the last one is closed.
    const bool isGone = umount2 (directory.c_str (), UMOUNT_NOFOLLOW | (force ? MNT_DETACH : 0)) == 0;
    if (isGone || errno == EINVAL) // nothing is mounted there, since the machine has started anew
        return true;
    return fail (errno == EBUSY ? filesAreOpen : errorOf (errno));
}
}
