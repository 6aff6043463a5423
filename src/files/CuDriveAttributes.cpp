/*
 * Reads and writes the attributes and times of a file, and copies them from one file to another.
 * Each getter and setter first reports the cause of a failure and then, if wanted, a sentence that
 * names the file. The two copying functions combine a getter with a setter and choose which of
 * them names the files. Setters treat certain refusals of the host as success, since the content
 * of a copy matters more.
 */
#include "files/CuDriveAttributes.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"

namespace
{
// Adds what the caller was about to do, if it is wanted.
bool fail (const CuText& context, std::string_view path, bool wanted)
{
    // The result is false either way, so a setter can return it directly.
    return wanted && CuFail (0, context, path);
}
}

bool CuDrive::CopyDoesWithout ()
{
    // Has to be asked right after the call that failed, before another host call replaces the last
    // error.
    const platform::ErrorCode refusal = platform::lastError ();
    return refusal == platform::error::accessDenied || refusal == platform::error::notSupported;
}

std::optional<std::uint32_t> CuDrive::GetAttributes (std::string_view path, bool context)
{
    if (const auto full = CuPath::FullPath (path, 10164))
    {
        if (const auto attributes = platform::fileAttributes (*full))
            return attributes;
        CuFail (10156, "[*]", CuSysError ("GetFileAttributesW"));
    }
    fail ({"Beim Ermitteln der Attribute der Datei \"[*]\" ist ein Fehler aufgetreten:",
           "An error occurred while determining the file's \"[*]\" attributes:"},
          path, context);
    return std::nullopt;
}

bool CuDrive::SetAttributes (std::string_view path, std::uint32_t attributes, bool context)
{
    if (const auto full = CuPath::FullPath (path, 10164))
    {
        // A volume that answers "access denied" or "not supported" leaves the attributes as they
        // are, and the caller still gets true.
        if (platform::setFileAttributes (*full, attributes) || CopyDoesWithout ())
            return true;
        CuFail (10156, "[*]", CuSysError ("SetFileAttributesW"));
    }
    return fail ({"Beim Setzen der Attribute der Datei \"[*]\" ist ein Fehler aufgetreten:",
                  "An error occurred while setting the file's \"[*]\" attributes:"},
                 path, context);
}

std::optional<platform::FileTimes> CuDrive::GetFileTimes (std::string_view path, bool context)
{
    if (const auto full = CuPath::FullPath (path, 10163))
    {
        // Opened as a directory is, a pipe does not wait for somebody who writes. Directories themselves are refused.
        const platform::File file = CuStuff::CreateFileRetry (*full, {.directories = !DirExists (path)});
        if (const auto times = file ? file.times () : std::nullopt)
            return times;
        // The number and the named function tell whether opening the file or reading its times
        // went wrong.
        CuFail (file ? 10146 : 10145, "[*]", CuSysError (file ? "GetFileTime" : "CreateFileW"));
    }
    fail ({"Beim Ermitteln der Zeitangaben der Datei \"[*]\" ist ein Fehler aufgetreten:",
           "An error occurred while determining the file's \"[*]\" time stamps:"},
          path, context);
    return std::nullopt;
}

bool CuDrive::SetFileTimes (std::string_view path, const platform::FileTimes& times, bool context)
{
    if (const auto full = CuPath::FullPath (path, 10163))
    {
        platform::File file =
            CuStuff::CreateFileRetry (*full, {.access = platform::Access::ReadWrite, .share = platform::Share::None});
        // Only a refusal to set the times is forgiven. If the file cannot be opened at all, that
        // is a failure, even with "access denied".
        if (file && (file.setTimes (times) || CopyDoesWithout ()))
            return true;
        CuFail (file ? 10148 : 10147, "[*]", CuSysError (file ? "SetFileTime" : "CreateFileW"));
    }
    return fail ({"Beim Setzen der Zeitangaben der Datei \"[*]\" ist ein Fehler aufgetreten:",
                  "An error occurred while setting the file's \"[*]\" time stamps:"},
                 path, context);
}

bool CuDrive::CopyAttributes (std::string_view source, std::string_view target, bool report)
{
    // The context is the opposite of report: with report, the message below names both files and
    // the steps leave theirs out; without it, each step names its own file.
    const auto attributes = GetAttributes (source, !report);
    if (attributes && SetAttributes (target, *attributes, !report))
        return true;
    return report &&
           CuFail (10156,
                   {"Die Attribute der Quelldatei \"[*]\" können nicht auf die Zieldatei \"[*]\" übertragen "
                    "werden:",
                    "Couldn't copy the file attributes from \"[*]\" to \"[*]\":"},
                   source, target);
}

bool CuDrive::CopyFileTime (std::string_view source, std::string_view target, bool report,
                            std::optional<platform::FileTimes> times)
{
    // Times given by the caller win. Only without them is the source asked, and then it tells its
    // times as they are now.
    if (!times)
        times = GetFileTimes (source, !report);
    if (times && SetFileTimes (target, *times, !report))
        return true;
    return report &&
           CuFail (0,
                   {"Das Datum der Quelldatei \"[*]\" kann nicht auf die Zieldatei \"[*]\" übertragen werden:",
                    "Couldn't copy the file date from \"[*]\" to \"[*]\":"},
                   source, target);
}
