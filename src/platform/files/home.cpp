#include "platform/files/home.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/users/inside/hostUser.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace platform
{
namespace
{
// The part of a path by which others than the administrator could fill the directory, or put another one in its place:
// his settings and lists of work would be carried out. What is not there yet belongs to whoever has the directory
// above. Empty for a safe one; for others, all are.
std::filesystem::path findWeakPart (const std::filesystem::path& directory)
{
    struct stat info;
    for (std::filesystem::path path = directory; geteuid () == 0 && path.has_relative_path ();
         path = path.parent_path ())
        if (lstat (path.c_str (), &info) == 0 &&
            (!isAdministrator (info.st_uid) ||
             (S_ISDIR (info.st_mode) && (info.st_mode & (S_IWOTH | S_ISVTX)) == S_IWOTH)))
            return path;
    return {};
}

// Where links lead to now.
std::filesystem::path realPath (const char* directory, std::error_code& error)
{
    return std::filesystem::weakly_canonical (absoluteHostPath (directory), error);
}

// A directory that the environment names. Empty for one that is not safe.
std::string namedDirectory (const char* variable)
{
    const char* const named = std::getenv (variable);
    if (!named || !*named || geteuid () != 0)
        return named ? named : "";
    std::error_code error;
    const std::filesystem::path real = realPath (named, error);
    return !error && findWeakPart (real).empty () ? real.string () : "";
}

const std::string& namedHome ()
{
    static const std::string& home = *new std::string (namedDirectory ("VELANTIS_HOME"));
    return home;
}

std::string accountHome ()
{
    const auto user = findHostUser (getuid ());
    return user ? user->home : "/";
}

// False where somebody else was faster, in a directory that is open to all.
bool make (const std::string& home)
{
    std::error_code ignored; // whoever opens something in it meets the reason
    std::filesystem::create_directories (std::filesystem::path (home).parent_path (), ignored);
    struct stat info;
    const bool isOpen = mkdir (home.c_str (), 0700) != 0 && namedHome ().empty () &&
                        stat (home.c_str (), &info) == 0 && info.st_uid == geteuid () &&
                        (info.st_mode & 0777) != 0700;
    if (isOpen) // `chmod -R`, or whoever has restored it
        chmod (home.c_str (), 0700);
    return findWeakPart (home).empty ();
}

std::string findHome ()
{
    const std::string& named = namedHome ();
    std::string home = named.empty () ? userDirectory ("XDG_DATA_HOME", ".local/share") + "/velantis"
                                      : absoluteHostPath (named).lexically_normal ().string ();
    while (home.size () > 1 && home.ends_with ('/'))
        home.pop_back ();
    if (!make (home))
        make (home = accountHome () + "/.local/share/velantis");
    return home;
}

std::string findMachineDirectory ()
{
    struct stat info;
    constexpr const char* shared = "/var/lib/velantis";
    const bool useShared = namedHome ().empty () && stat (shared, &info) == 0 && S_ISDIR (info.st_mode);
    return useShared ? shared : homeDirectory ();
}
}

std::string userHome ()
{
    if (std::string home = namedDirectory ("HOME"); home.starts_with ('/'))
        return home;
    return accountHome ();
}

std::string userDirectory (const char* variable, std::string_view usual)
{
    std::string named = namedDirectory (variable);
    return named.starts_with ('/') ? named : (std::filesystem::path (userHome ()) / usual).string ();
}

const std::string& homeDirectory ()
{
    static const std::string& home = *new std::string (findHome ()); // threads may need it until the very end
    return home;
}

std::optional<UnsafeHome> unsafeHome ()
{
    const char* const named = std::getenv ("VELANTIS_HOME");
    if (!named || !*named || !namedHome ().empty ())
        return std::nullopt;
    std::error_code error;
    UnsafeHome home {named, findWeakPart (realPath (named, error)).string (), {}};
    struct stat info;
    if (lstat (home.weak.c_str (), &info) == 0 && !isAdministrator (info.st_uid))
    {
        const auto owner = findHostUser (info.st_uid);
        home.owner = owner ? owner->name : std::to_string (info.st_uid);
    }
    return home;
}

const std::string& machineDirectory ()
{
    static const std::string& directory = *new std::string (findMachineDirectory ());
    return directory;
}
}
