#include "platform/files/home.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/users/inside/hostUser.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace platform
{
namespace
{
// Whether nobody but the administrator can fill a directory, or put another one in its place: his settings and lists of
// work would be carried out. What is not there yet belongs to whoever has the directory above. For others, all are safe.
bool isSafe (const std::filesystem::path& directory)
{
    struct stat info;
    for (std::filesystem::path path = directory; geteuid () == 0 && path.has_relative_path ();
         path = path.parent_path ())
        if (lstat (path.c_str (), &info) == 0 &&
            (!isAdministrator (info.st_uid) ||
             (S_ISDIR (info.st_mode) && (info.st_mode & (S_IWOTH | S_ISVTX)) == S_IWOTH)))
            return false;
    return true;
}

// A directory that the environment names, where links lead to now. Empty for one that is not safe.
std::string namedDirectory (const char* variable)
{
    const char* const named = std::getenv (variable);
    if (!named || !*named || geteuid () != 0)
        return named ? named : "";
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical (std::filesystem::absolute (named), error);
    return !error && isSafe (real) ? real.string () : "";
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
    mkdir (home.c_str (), 0700);
    return isSafe (home);
}

std::string findHome ()
{
    const std::string named = namedDirectory ("VELANTIS_HOME");
    std::string home = named.empty () ? userDirectory ("XDG_DATA_HOME", ".local/share") + "/velantis"
                                      : std::filesystem::absolute (named).lexically_normal ().string ();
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
    const bool useShared =
        namedDirectory ("VELANTIS_HOME").empty () && stat (shared, &info) == 0 && S_ISDIR (info.st_mode);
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

const std::string& machineDirectory ()
{
    static const std::string& directory = *new std::string (findMachineDirectory ());
    return directory;
}
}
