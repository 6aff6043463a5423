#include "platform/files/folders.h"

#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/userFolders.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/users/inside/hostUser.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>

namespace platform
{
namespace
{
enum class Base
{
    Drive,    // C:
    User,     // the user's part of C:
    Public,   // the part for all users
    Home,     // the host's home directory of the user
    Personal, // one that the user's desktop has a name for: "NAME=usual place"
    Config,
    Data,
    Cache
};

struct Place
{
    Folder folder;
    Base base;
    std::string_view path;
};

constexpr std::array places = {
    Place {Folder::Desktop, Base::Personal, "DESKTOP=Desktop"},
    Place {Folder::DesktopDirectory, Base::Personal, "DESKTOP=Desktop"},
    Place {Folder::Documents, Base::Personal, "DOCUMENTS=Documents"},
    Place {Folder::Music, Base::Personal, "MUSIC=Music"},
    Place {Folder::Pictures, Base::Personal, "PICTURES=Pictures"},
    Place {Folder::Videos, Base::Personal, "VIDEOS=Videos"},
    Place {Folder::Templates, Base::Personal, "TEMPLATES=Templates"},
    Place {Folder::Profile, Base::Home, ""},
    Place {Folder::Profiles, Base::Home, ".."},
    Place {Folder::AppData, Base::Config, ""},
    Place {Folder::Startup, Base::Config, "autostart"},
    Place {Folder::AltStartup, Base::Config, "autostart"},
    Place {Folder::LocalAppData, Base::Data, ""},
    Place {Folder::StartMenu, Base::Data, "applications"},
    Place {Folder::Programs, Base::Data, "applications"},
    Place {Folder::InternetCache, Base::Cache, ""},

    Place {Folder::Windows, Base::Drive, "Windows"},
    Place {Folder::System, Base::Drive, "Windows\\System32"},
    Place {Folder::System32Bit, Base::Drive, "Windows\\SysWOW64"},
    Place {Folder::Fonts, Base::Drive, "Windows\\Fonts"},
    Place {Folder::ProgramFiles, Base::Drive, "Program Files (x86)"},
    Place {Folder::ProgramFiles32Bit, Base::Drive, "Program Files (x86)"},
    Place {Folder::CommonFiles, Base::Drive, "Program Files (x86)\\Common Files"},
    Place {Folder::CommonFiles32Bit, Base::Drive, "Program Files (x86)\\Common Files"},
    Place {Folder::CommonAppData, Base::Drive, "ProgramData"},
    Place {Folder::CommonStartMenu, Base::Drive, "ProgramData\\Start Menu"},
    Place {Folder::CommonPrograms, Base::Drive, "ProgramData\\Start Menu\\Programs"},
    Place {Folder::CommonAdminTools, Base::Drive, "ProgramData\\Start Menu\\Programs\\Administrative Tools"},
    Place {Folder::CommonStartup, Base::Drive, "ProgramData\\Start Menu\\Programs\\Startup"},
    Place {Folder::CommonAltStartup, Base::Drive, "ProgramData\\Start Menu\\Programs\\Startup"},
    Place {Folder::CommonTemplates, Base::Drive, "ProgramData\\Templates"},

    Place {Folder::CommonDesktop, Base::Public, "Desktop"},
    Place {Folder::CommonDocuments, Base::Public, "Documents"},
    Place {Folder::CommonFavorites, Base::Public, "Favorites"},
    Place {Folder::CommonMusic, Base::Public, "Music"},
    Place {Folder::CommonPictures, Base::Public, "Pictures"},
    Place {Folder::CommonVideos, Base::Public, "Videos"},

    Place {Folder::Favorites, Base::User, "Favorites"},
    Place {Folder::Recent, Base::User, "Recent"},
    Place {Folder::SendTo, Base::User, "SendTo"},
    Place {Folder::NetworkShortcuts, Base::User, "Network Shortcuts"},
    Place {Folder::PrinterShortcuts, Base::User, "Printer Shortcuts"},
    Place {Folder::AdminTools, Base::User, "Administrative Tools"},
    Place {Folder::Cookies, Base::User, "Cookies"},
    Place {Folder::History, Base::User, "History"},
    Place {Folder::CdBurning, Base::User, "Burn"},
};

// The desktop keeps the places in a file of lines like XDG_MUSIC_DIR="$HOME/Music".
std::filesystem::path personalDirectory (std::string_view place)
{
    const std::size_t separator = place.find ('=');
    const std::string start = "XDG_" + std::string (place.substr (0, separator)) + "_DIR=\"";
    for (const std::string& line : readLines (userDirectory ("XDG_CONFIG_HOME", ".config") + "/user-dirs.dirs"))
    {
        if (!line.starts_with (start))
            continue;
        const std::string path = line.substr (start.size (), line.rfind ('"') - start.size ());
        constexpr std::string_view home = "$HOME";
        if (path.starts_with (home))
            return userHome () + path.substr (home.size ());
        if (path.starts_with ('/'))
            return path;
    }
    return std::filesystem::path (userHome ()) / place.substr (separator + 1);
}

std::string accountName ()
{
    const auto user = findHostUser (getuid ());
    return user ? fromHostName (user->name) : std::to_string (getuid ());
}

std::string onDrive (std::string_view path)
{
    std::string full = "C:\\" + std::string (path);
    std::error_code ignored; // whoever uses it meets the reason
    if (const auto host = plainHostPath ({full}))
        std::filesystem::create_directories (*host, ignored);
    return full;
}

std::string locate (const Place& place)
{
    const auto host = [&] (const std::filesystem::path& base)
    { return programPath ((place.path.empty () ? base : base / place.path).lexically_normal ().string ()); };
    switch (place.base)
    {
    case Base::Home: return host (userHome ());
    case Base::Config: return host (userDirectory ("XDG_CONFIG_HOME", ".config"));
    case Base::Data: return host (userDirectory ("XDG_DATA_HOME", ".local/share"));
    case Base::Cache: return host (userDirectory ("XDG_CACHE_HOME", ".cache"));
    case Base::Personal: return programPath (personalDirectory (place.path).string ());
    case Base::User: return onDrive ("Users\\" + accountName () + '\\' + std::string (place.path));
    case Base::Public: return onDrive ("Users\\Public\\" + std::string (place.path));
    case Base::Drive: break;
    }
    return onDrive (place.path);
}

// What every new user finds in his home.
std::string locateForNewUsers (const Place& place)
{
    const std::string path (place.path), home = "/etc/skel";
    const std::string below = path.empty () ? path : '/' + path;
    switch (place.base)
    {
    case Base::Home: return programPath (path.empty () ? home : "/home");
    case Base::Config: return programPath (home + "/.config" + below);
    case Base::Data: return programPath (home + "/.local/share" + below);
    case Base::Cache: return programPath (home + "/.cache" + below);
    case Base::Personal: return programPath (home + '/' + path.substr (path.find ('=') + 1));
    case Base::User: return onDrive ("Users\\Default\\" + path);
    case Base::Public:
    case Base::Drive: break;
    }
    return locate (place);
}

std::optional<std::string> find (Folder folder, std::string (*locateIt) (const Place&))
{
    const auto place =
        std::find_if (places.begin (), places.end (), [&] (const Place& known) { return known.folder == folder; });
    if (place != places.end ())
        return locateIt (*place);
    fail (error::fileNotFound);
    return std::nullopt;
}

std::string makeSystemTree ()
{
    const std::filesystem::path drive = std::filesystem::path (homeDirectory ()) / "drive_c";
    std::error_code error;
    mkdir (drive.c_str (), 0700);                     // the home itself may be open to others
    constexpr std::string_view last = "Users/Public"; // where it is missing, an earlier start did not come to its end
    if (!std::filesystem::exists (drive / last, error))
        for (const std::string_view usual : std::initializer_list<std::string_view> {
                 "Windows/System32", "Windows/SysWOW64", "Program Files/Common Files", "Program Files (x86)",
                 "ProgramData", last})
            std::filesystem::create_directories (drive / usual, error);
    const std::filesystem::path real = std::filesystem::canonical (drive, error);
    return error ? drive.string () : real.string ();
}
}

const std::string& systemTree ()
{
    static const std::string& tree = *new std::string (makeSystemTree ());
    return tree;
}

std::optional<std::string> specialFolder (Folder folder)
{
    return find (folder, locate);
}

std::optional<std::string> folderOfNewUsers (Folder folder)
{
    return find (folder, locateForNewUsers);
}

bool isShownOnDesktop (const std::string& directory)
{
    for (const Folder folder : {Folder::Desktop, Folder::Programs, Folder::Startup})
        for (const auto& shown : {specialFolder (folder), folderOfNewUsers (folder)})
            if (shown && foldHostName (directory + '\\').starts_with (foldHostName (*shown + '\\')))
                return true;
    return false;
}

bool isOwnLink (const Path& launcher)
{
    const auto text = readFile (launcher);
    return text && text->find (linkKey) != text->npos;
}

std::string downloadsFolder ()
{
    return programPath (personalDirectory ("DOWNLOAD=Downloads").string ());
}

std::string systemDirectory ()
{
    return onDrive ("Windows\\System32");
}

std::string windowsDirectory ()
{
    return onDrive ("Windows");
}

std::string temporaryDirectory ()
{
    return onDrive ("Users\\" + accountName () + "\\AppData\\Local\\Temp");
}
}
