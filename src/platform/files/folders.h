// The directories that every program asks for: the system's, and those of the user.
//
// The system's lie on C:. The user's are the host's real ones, in their Z: form, where the host has such a directory;
// the rest of the profile lies on C: too. What lies on C: is made when it is asked for.
#pragma once

#include "platform/files/path.h"

#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// The numbers by which scripts and stored files know them.
enum class Folder
{
    Desktop = 0x00,
    Internet = 0x01, // no directory, like all that say so
    Programs = 0x02,
    Controls = 0x03, // none
    Printers = 0x04, // none
    Documents = 0x05,
    Favorites = 0x06,
    Startup = 0x07,
    Recent = 0x08,
    SendTo = 0x09,
    RecycleBin = 0x0A, // none
    StartMenu = 0x0B,
    Music = 0x0D,
    Videos = 0x0E,
    DesktopDirectory = 0x10,
    Drives = 0x11,  // none
    Network = 0x12, // none
    NetworkShortcuts = 0x13,
    Fonts = 0x14,
    Templates = 0x15,
    CommonStartMenu = 0x16,
    CommonPrograms = 0x17,
    CommonStartup = 0x18,
    CommonDesktop = 0x19,
    AppData = 0x1A,
    PrinterShortcuts = 0x1B,
    LocalAppData = 0x1C,
    AltStartup = 0x1D,
    CommonAltStartup = 0x1E,
    CommonFavorites = 0x1F,
    InternetCache = 0x20,
    Cookies = 0x21,
    History = 0x22,
    CommonAppData = 0x23,
    Windows = 0x24,
    System = 0x25,
    ProgramFiles = 0x26,
    Pictures = 0x27,
    Profile = 0x28,
    System32Bit = 0x29,
    ProgramFiles32Bit = 0x2A,
    CommonFiles = 0x2B,
    CommonFiles32Bit = 0x2C,
    CommonTemplates = 0x2D,
    CommonDocuments = 0x2E,
    CommonAdminTools = 0x2F,
    AdminTools = 0x30,
    CommonMusic = 0x35,
    CommonPictures = 0x36,
    CommonVideos = 0x37,
    CdBurning = 0x3B,
    Profiles = 0x3E
};

// Error 2 for the ones that are no directories.
std::optional<std::string> specialFolder (Folder folder);

// Whether the host's desktop shows what lies in a directory: on itself, in its menu or by starting it. Links are files
// "Name.desktop" there, and whoever names "Name.lnk" means these.
bool isShownOnDesktop (const std::string& directory);

// Launchers of other programs, which lack the key, are no links.
constexpr std::string_view linkKey = "X-Velantis-Link";
bool isOwnLink (const Path& launcher);

std::string systemDirectory ();
std::string windowsDirectory ();

// Private to the user, so that nobody else can guess a name there and put something in its place.
std::string temporaryDirectory ();
}
