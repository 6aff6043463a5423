#include "platform/home.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace platform
{
namespace
{
std::string userDirectory ()
{
    if (const char* const home = std::getenv ("HOME"); home && *home == '/')
        return home;
    const passwd* const user = getpwuid (getuid ());
    return user && user->pw_dir ? user->pw_dir : "/";
}

std::string findHome ()
{
    std::filesystem::path home;
    if (const char* const named = std::getenv ("VELANTIS_HOME"); named && *named)
        home = std::filesystem::absolute (named);
    else if (const char* const data = std::getenv ("XDG_DATA_HOME"); data && *data == '/')
        home = std::filesystem::path (data) / "velantis";
    else
        home = std::filesystem::path (userDirectory ()) / ".local/share/velantis";

    std::error_code ignored; // whoever opens something in it meets the reason
    std::filesystem::create_directories (home.parent_path (), ignored);
    mkdir (home.c_str (), 0700);
    std::string name = home.lexically_normal ().string ();
    while (name.size () > 1 && name.back () == '/')
        name.pop_back ();
    return name;
}

std::string findMachineDirectory ()
{
    const char* const named = std::getenv ("VELANTIS_HOME");
    struct stat info;
    constexpr const char* shared = "/var/lib/velantis";
    const bool useShared = !(named && *named) && stat (shared, &info) == 0 && S_ISDIR (info.st_mode);
    return useShared ? shared : homeDirectory ();
}
}

const std::string& homeDirectory ()
{
    static const std::string home = findHome ();
    return home;
}

const std::string& machineDirectory ()
{
    static const std::string directory = findMachineDirectory ();
    return directory;
}
}
