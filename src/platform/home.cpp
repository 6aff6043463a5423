#include "platform/home.h"

#include "platform/hostUser.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace platform
{
namespace
{
// A directory that the environment names. As the administrator, none that somebody else could fill: his settings and lists
// of work would be carried out. What is not there yet belongs to whoever has the directory above.
const char* namedDirectory (const char* variable)
{
    const char* const named = std::getenv (variable);
    if (!named || !*named || geteuid () != 0)
        return named;
    struct stat info;
    std::error_code error;
    for (std::filesystem::path path = std::filesystem::absolute (named, error); path.has_relative_path ();
         path = path.parent_path ())
        if (stat (path.c_str (), &info) == 0)
            return info.st_uid == 0 ? named : nullptr;
    return named;
}

std::string findHome ()
{
    const char* const named = namedDirectory ("VELANTIS_HOME");
    std::string home = named && *named ? std::filesystem::absolute (named).lexically_normal ().string ()
                                       : userDirectory ("XDG_DATA_HOME", ".local/share") + "/velantis";
    while (home.size () > 1 && home.ends_with ('/'))
        home.pop_back ();

    std::error_code ignored; // whoever opens something in it meets the reason
    std::filesystem::create_directories (std::filesystem::path (home).parent_path (), ignored);
    mkdir (home.c_str (), 0700);
    return home;
}

std::string findMachineDirectory ()
{
    const char* const named = namedDirectory ("VELANTIS_HOME");
    struct stat info;
    constexpr const char* shared = "/var/lib/velantis";
    const bool useShared = !(named && *named) && stat (shared, &info) == 0 && S_ISDIR (info.st_mode);
    return useShared ? shared : homeDirectory ();
}
}

std::string userHome ()
{
    if (const char* const home = namedDirectory ("HOME"); home && *home == '/')
        return home;
    const auto user = findHostUser (getuid ());
    return user ? user->home : "/";
}

std::string userDirectory (const char* variable, std::string_view usual)
{
    const char* const named = namedDirectory (variable);
    return named && *named == '/' ? named : std::filesystem::path (userHome ()) / usual;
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
