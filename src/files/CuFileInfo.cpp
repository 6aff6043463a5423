#include "files/CuFileInfo.h"

#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "files/CuVersionResource.h"

#include <array>
#include <chrono>
#include <thread>

namespace
{
enum Type : std::uint32_t
{
    Windows32,
    Dos,
    Windows16,
    Pif,
    Posix,
    Os2,
    Windows64
};

constexpr std::array<CuText, 7> typeNames = {
    {{"Windows 32-Bit", "Windows 32 bit"},
     {"MS-Dos"},
     {"Windows 16-Bit", "Windows 16 bit"},
     {"PIF-Datei zur Ausführung eines MS-Dos-Programms", "PIF-file for execution of a MS-Dos program"},
     {"POSIX"},
     {"OS/2 16-Bit", "OS/2 16 bit"},
     {"Windows 64-Bit", "Windows 64 bit"}}};

// The second header, which all but the oldest programs have, says what they were made for.
std::optional<Type> typeOfHeader (std::string_view header)
{
    constexpr std::uint16_t processor32 = 0x14C, isLibrary = 0x2000, os2 = 1;
    CuByteReader reader (header);
    const std::string_view magic = reader.GetBytes (2);
    if (magic == "NE")
    {
        reader.GetBytes (0x34);
        return reader.Get<std::uint8_t> () == os2 ? Os2 : Windows16;
    }
    if (magic != "PE")
        return Dos;
    reader.GetBytes (2);
    const auto processor = reader.Get<std::uint16_t> ();
    reader.GetBytes (16);
    if (reader.Get<std::uint16_t> () & isLibrary)
        return std::nullopt;
    return processor == processor32 ? Windows32 : Windows64;
}

// Leaves the error's number.
std::optional<Type> typeOf (const platform::Path& path)
{
    platform::File file (path);
    std::array<char, 64> start {};
    const auto size = file ? file.read (start.data (), start.size ()) : std::nullopt;
    if (!size)
        return std::nullopt;
    const std::string_view content (start.data (), *size);
    std::optional<Type> type;
    if (content.starts_with ("\x7F"
                             "ELF") ||
        content.starts_with ("#!"))
        type = Posix;
    else if (content.starts_with ("MZ"))
    {
        CuByteReader reader (content);
        reader.GetBytes (0x3C);
        std::array<char, 64> second {};
        const auto count = file.seek (reader.Get<std::uint32_t> ()) ? file.read (second.data (), second.size ()) : 0;
        type = typeOfHeader ({second.data (), count.value_or (0)});
    }
    else if (CuEndsWith (path.text, ".com"))
        type = Dos;
    else if (CuEndsWith (path.text, ".pif"))
        type = Pif;
    if (!type)
        platform::fail (platform::error::badProgram);
    return type;
}

bool failDelayed (const CuText& pattern, std::string_view file, std::string_view newName = {})
{
    const CuSysError error ("MoveFileEx");
    return newName.empty () ? CuFail (10647, pattern, file, error) : CuFail (10647, pattern, file, newName, error);
}
}

std::optional<CuStuff::BinaryType> CuStuff::GetBinaryType (std::string_view path)
{
    const auto full = CuPath::FullPath (path, 10690);
    if (!full)
        return std::nullopt;
    if (const auto type = typeOf (*full))
        return BinaryType {*type, std::string (CuPickText (typeNames[*type]))};
    CuFail (10690,
            {"Fehler beim Abfragen von Informationen der Datei \"[*]\": [*]",
             "Couldn't retrieve information on file \"[*]\": [*]"},
            path, CuSysError ("GetBinaryType"));
    return std::nullopt;
}

std::optional<CuStuff::FileVersion> CuStuff::GetFileVersion (std::string_view path)
{
    if (const auto version = CuVersionResource::Load (path))
    {
        const auto parts = [] (std::uint64_t number)
        {
            CuVersion4 result;
            for (int i = 3; i >= 0; --i, number >>= 16)
                result.parts[static_cast<std::size_t> (i)] = static_cast<std::uint16_t> (number);
            return result;
        };
        return FileVersion {parts (version->fileVersion), parts (version->productVersion)};
    }
    if (CuPathExists (path))
        platform::fail (platform::error::resourceTypeNotFound);
    CuFail (10686,
            {"Fehler beim Abfragen der Version der Datei \"[*]\": [*]",
             "Couldn't retrieve the version for file \"[*]\": [*]"},
            path, CuSysError ("GetFileVersionInfo"));
    return std::nullopt;
}

bool CuStuff::CheckFileVersion (std::string_view file, std::uint32_t version, std::uint32_t minimum,
                                std::uint32_t maximum, int messageId)
{
    constexpr CuText oldFile = {
        "Die Datei \"[*]\" liegt in der veralteten Version [*] vor und kann mit diesem Programm nicht mehr "
        "ausgewertet "
        "werden; bitte aktualisieren Sie die Datei (mindestens erforderliche Version ist [*]).",
        "Version [2] of file \"[1]\" is expired, the file cannot be processed by this program; please provide a more "
        "recent version of that file (minimum required version is [3])."};
    constexpr CuText oldData = {
        "Die Daten liegen in der veralteten Version [*] vor und können mit diesem Programm nicht mehr ausgewertet "
        "werden; bitte aktualisieren Sie die Daten (mindestens erforderliche Version ist [*]).",
        "Version [*] is expired, the data cannot be processed by this program; please provide a more recent version "
        "of "
        "that data (minimum required version is [*])."};
    constexpr CuText newFile = {
        "Die Datei \"[*]\" liegt in der unbekannten Version [*] vor und kann mit diesem Programm nicht ausgewertet "
        "werden; bitte installieren Sie eine aktuelle Version des Programms (höchstens unterstützte Version ist "
        "[*]).",
        "Version [2] of file \"[1]\" is unknown, the file cannot be processed by this program; please install a more "
        "recent version of this program (maximum supported version is [3])."};
    constexpr CuText newData = {
        "Die Daten liegen in der unbekannten Version [*] vor und können mit diesem Programm nicht ausgewertet "
        "werden; "
        "bitte installieren Sie eine aktuelle Version des Programms (höchstens unterstützte Version ist [*]).",
        "Version [*] is unknown, the data cannot be processed by this program; please install a more recent version "
        "of "
        "this program (maximum supported version is [*])."};

    const bool isOld = minimum != NoVersionLimit && version < minimum;
    if (!isOld && version <= maximum)
        return true;
    const std::uint32_t limit = isOld ? minimum : maximum;
    return file.empty () ? CuFail (messageId, isOld ? oldData : newData, version, limit)
                         : CuFail (messageId, isOld ? oldFile : newFile, file, version, limit);
}

platform::File CuStuff::CreateFileRetry (const platform::Path& path, const platform::OpenMode& mode)
{
    constexpr int retries = 20;
    constexpr std::uint32_t pause = 250;
    platform::File file (path, mode);
    for (int i = 0; i < retries && !file && mode.access != platform::Access::Read &&
                    platform::lastError () == platform::error::sharingViolation;
         ++i)
    {
        Sleep (pause);
        file = platform::File (path, mode);
    }
    return file;
}

bool CuStuff::DeleteFileAtReboot (std::string_view file)
{
    return MoveFileAtReboot (file, {});
}

bool CuStuff::MoveFileAtReboot (std::string_view file, std::string_view newName)
{
    std::string from (file), to (newName);
    const bool isFrom64 = CuPath::Take64Marker (from), isTo64 = CuPath::Take64Marker (to);
    if (platform::moveAtRestart ({from, isFrom64},
                                 to.empty () ? std::nullopt : std::optional (platform::Path {to, isTo64})))
        return true;
    return to.empty ()
               ? failDelayed ({"Fehler beim Vormerken der Datei \"[*]\" zum späteren Löschen: [*]",
                               "Couldn't register file \"[*]\" for delayed delete: [*]"},
                              from)
               : failDelayed ({"Fehler beim Vormerken der Datei \"[*]\" zum späteren Umbenennen in \"[*]\": [*]",
                               "Couldn't register file \"[*]\" for delayed rename to \"[*]\": [*]"},
                              from, to);
}

void CuStuff::Sleep (std::uint32_t milliseconds)
{
    std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
}
