#include "system/CuSystemDirs.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "platform/programs/environment.h"

std::string CuStuff::GetCurrentDirectory ()
{
    return platform::currentDirectory ();
}

bool CuStuff::SetCurrentDirectory (std::string_view path, int messageId)
{
    if (platform::setCurrentDirectory (path))
        return true;
    return messageId != 0 && CuFail (messageId,
                                     {"Fehler beim Setzen des aktuellen Verzeichnisses auf \"[*]\": [*]",
                                      "Couldn't set the current directory to \"[*]\": [*]"},
                                     path, CuSysError ("SetCurrentDirectory"));
}

std::optional<std::string> CuStuff::GetSystemDir (SystemDir kind)
{
    if (kind == SystemDir::System)
        return platform::systemDirectory ();
    if (kind == SystemDir::Windows)
        return platform::windowsDirectory ();
    auto directory = platform::environment ("windir");
    if (!directory)
        CuFail (10639,
                {"Fehler beim Ermitteln des [*]-Verzeichnisses[*][*]", "Couldn't determine the [*] directory[*][*]"},
                CuText ("Windows", "windows"), ".", "");
    return directory;
}

std::optional<std::string> CuStuff::GetSpecialFolder (platform::Folder folder)
{
    auto path = platform::specialFolder (folder);
    if (!path)
        CuFail (10627,
                {"Das System-Verzeichnis [*] kann nicht ermittelt werden: [*]",
                 "Couldn't get the system directory [*]: [*]"},
                static_cast<int> (folder), CuSysError ("SHGetPathFromIDList"));
    return path;
}

std::optional<std::string> CuStuff::GetSubstTarget (std::string_view path)
{
    constexpr std::string_view assigned = "\\??\\";
    const char letter = path.size () >= 2 && path[1] == ':' ? CuToLower (path[0]) : '\0';
    if (letter < 'a' || letter > 'z')
        return "";
    const auto target = platform::driveTarget (letter);
    if (target)
        return target->starts_with (assigned) && target->find (':') == assigned.size () + 1
                   ? target->substr (assigned.size ())
                   : std::string ();
    if (platform::lastError () == platform::error::fileNotFound)
        return "";
    CuFail (10648,
            {"Fehler bei der Abfrage des Subst-Laufwerkes \"[*]\": [*]",
             "Error while identifying subst device \"[*]\": [*]"},
            path.substr (0, 2), CuSysError ("QueryDosDevice"));
    return std::nullopt;
}

std::optional<platform::DiskSpace> CuStuff::GetDiskFreeSpace (std::string_view path, bool appendBackslash)
{
    std::string asked (path);
    if (appendBackslash && !asked.ends_with ('\\'))
        asked += '\\';
    const auto space = platform::diskSpace (asked);
    if (!space)
        CuFail (10646,
                {"Fehler bei der Abfrage des freien Speicherplatzes auf \"[*]\": [*]",
                 "Couldn't determine free storage on  \"[*]\": [*]"},
                asked, CuSysError ("GetDiskFreeSpaceEx"));
    return space;
}
