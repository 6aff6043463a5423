/*
 * Turns a path into a full one and hands that to the platform layer, which does the work on the
 * host. Questions pass through one helper that silences messages and treats an impossible path as
 * nothing found. The operations report failures together with the host's last error, so that error
 * has to be read before another host call can replace it. Making a directory first tries the last
 * level alone, and only if that fails walks the path from the drive downwards. A marker at the end
 * of a path selects the 64-bit view and has to follow whenever the path is cut.
 */
#include "files/CuDrive.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileB.h"
#include "files/CuFileInfo.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/files/presence.h"
#include "platform/names.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
// Asks the host about a path, without messages. What cannot be a path is nothing.
template <class Result>
Result ask (Result question (const platform::Path& path), std::string_view path)
{
    // A pattern or an empty path never reaches the host. The value-initialised result stands for
    // "nothing", so callers compare with exactly the answer they want.
    const CuMsgSuppress quiet;
    const auto full = CuHasWildcards (path) || path.empty () ? std::nullopt : CuPath::FullPath (path);
    if (!full)
        return {};
    return question (*full);
}

std::string withoutEnd (std::string_view path)
{
    CuStrVar text (path);
    text.RemoveTrailingBackslash ();
    return text.Detach ();
}

// Makes one directory whose parent is expected to be there. One that exists already counts as
// success, but a file of that name is a failure.
bool makeLevel (std::string_view path, bool is64, const CuDrive::DirectoryMade& made)
{
    // The caller has taken the marker off, so it is put back here for each level; otherwise the
    // check and the creation would look at the redirected view.
    const std::string level = std::string (path).append (is64 ? CuPath::Marker64 : "");
    if (CuDrive::DirExists (level))
        return true;
    if (CuDrive::FileExists (level))
        return CuFail (
            10109, {"Es existiert bereits eine Datei mit dem Namen \"[*]\".", "File \"[*]\" already exists."}, path);
    const auto full = CuPath::FullPath (level, 10162);
    if (!full)
        return false;
    if (!platform::createDirectory (*full))
    {
        // Kept at once, because DirExists below asks the host again and may change the last error.
        const CuSysError error ("CreateDirectoryW");
        if (error.code == platform::error::alreadyExists && CuDrive::DirExists (level)) // somebody was faster
            return true;
        // All above it is there, except the drive: services may have no home of their own, or may not write there.
        if (error.code == platform::error::pathNotFound && CuStrIEqual (path.substr (0, 2), "C:"))
            CuFail (
                0,
                {"Das Programm kann sein Verzeichnis \"[*]\" nicht anlegen. Setzen Sie die Variable VELANTIS_HOME "
                 "auf ein anderes.",
                 "The program cannot create its directory \"[*]\". Set the variable VELANTIS_HOME to another one."},
                platform::fromHostName (platform::homeDirectory ()));
        return CuFail (10110,
                       {"Das Unterverzeichnis \"[*]\" konnte nicht angelegt werden: [*]",
                        "Couldn't create subdirectory \"[*]\": [*]"},
                       path, error);
    }
    // Reached only if this call has made the directory. One that was there before, or that
    // somebody else made first, is not told.
    if (made)
        made (path);
    return true;
}

// Walks down from the drive. For "C:\a\b" with the drive "C:", end starts at 2 and then becomes 4
// and 6, so "C:\a" is made before "C:\a\b". The first level that fails ends the walk, and the
// levels already made stay.
bool makeLevels (std::string path, const CuDrive::DirectoryMade& made)
{
    // Taken off before the path is cut, since the marker sits at the end and only the last level
    // would have it.
    const bool is64 = CuPath::Take64Marker (path);
    for (std::size_t end = CuStuff::SplitPath (path).drive.size (); end < path.size ();)
    {
        end = std::min (path.find ('\\', end + 1), path.size ());
        if (!makeLevel (std::string_view (path).substr (0, end), is64, made))
            return false;
    }
    return true;
}

// Nearly always a directory is there, or only the last one of a path is missing.
bool makeLast (std::string_view path, const CuDrive::DirectoryMade& made)
{
    // A failure here is no news yet: CreateDirectory then goes level by level, and that reports.
    // Paths with the marker are left to that way altogether.
    const CuMsgSuppress quiet;
    const auto full = CuPath::Has64Marker (path) ? std::nullopt : CuPath::FullPath (path);
    if (!full)
        return false;
    // Has three kinds of outcome: Done is told to the caller, Failed sends CreateDirectory on, and
    // anything else is a success without a call of made.
    const platform::Making result = platform::makeDirectory (*full);
    if (made && result == platform::Making::Done)
        made (path);
    return result != platform::Making::Failed;
}

// Reads the last error itself, so it has to be called before anything else asks the host.
bool failReadOnly (int id, std::string_view path)
{
    return CuFail (id,
                   {"Fehler beim Löschen des Schreibschutz-Bits der Datei \"[*]\": [*]",
                    "Couldn't clear the read-only flag of file \"[*]\": [*]"},
                   path, CuSysError ());
}

bool failLinkType (std::string_view path)
{
    return CuFail (
        0, {"Der Link-Typ von \"[*]\" kann nicht ermittelt werden:", "Could not determine the link type of \"[*]\":"},
        path);
}
}

// A name that ends in a backslash means a directory, so "C:\a\" is no file even if "C:\a" is one.
bool CuDrive::FileExists (std::string_view path)
{
    const bool isDirectory = path.ends_with ('\\');
    return !isDirectory && ask (platform::presenceOf, path) == platform::Presence::File;
}

bool CuDrive::DirExists (std::string_view path)
{
    // "C:" and "C:\" are answered by the table of drive letters. Another path of two characters,
    // such as "ab", has no colon and is looked up like the rest.
    const bool isDrive = path.size () == 2 || (path.size () == 3 && path[2] == '\\');
    if (isDrive && path[1] == ':')
        return LogicalDriveExists (path[0]);
    return ask (platform::presenceOf, withoutEnd (path)) == platform::Presence::Directory;
}

bool CuDrive::LogicalDriveExists (char letter)
{
    const char lower = CuToLower (letter);
    // Bit 0 stands for A: for 'D' the mask is shifted by 3 and its lowest bit taken. The range
    // check comes first and keeps the shift between 0 and 25.
    return lower >= 'a' && lower <= 'z' && platform::driveMask () >> (lower - 'a') & 1;
}

bool CuDrive::CreateDirectory (std::string_view path, const DirectoryMade& made)
{
    const auto full = CuPath::FullPathWide (path);
    // From cheap to thorough: the last level alone, then whether the directory is there after all,
    // then all levels. The last step comes at the end because it is the one that gives reasons. A
    // directory that exists is a success, and made hears nothing.
    if (full && (makeLast (*full, made) || DirExists (*full) || makeLevels (*full, made)))
        return true;
    return CuFail (0, {"Das Verzeichnis \"[*]\" kann nicht angelegt werden:", "Couldn't create directory \"[*]\":"},
                   path);
}

bool CuDrive::CreateParentDirectory (std::string_view path, const DirectoryMade& made)
{
    auto [directory, file] = CuStuff::SplitDirFile (path);
    // Splitting leaves the marker with the file name. Without moving it, the parent would be made
    // in the other view than the file.
    CuMove64Marker (directory, file);
    // A bare file name has no directory to make, which is a success.
    return directory.empty () || CreateDirectory (directory, made);
}

bool CuDrive::PrepareCreate (std::string_view path, bool createParent)
{
    if (path.ends_with ('\\')) // the name of a directory
        return CuFail (10301, CuCannotCreate, path, CuSysError (platform::error::invalidName, ""));
    if (createParent && !CreateParentDirectory (path))
        return false;
    constexpr std::uint32_t protectedMarks = platform::attribute::hidden | platform::attribute::system;
    // No attributes means that there is no old file, so nothing can be in the way.
    const auto attributes = ask (platform::fileAttributes, path);
    if (!attributes || !(*attributes & protectedMarks))
        return true;
    // Windows refuses to overwrite a hidden or system file unless the new one asks for the same
    // marks. Only these two are cleared, a read-only mark stays. A failure is ignored, because
    // whoever creates the file next will meet it. The full path has a value here, as attributes
    // were found through it above.
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    platform::setFileAttributes (*full, *attributes & ~protectedMarks);
    return true;
}

bool CuDrive::DeleteFile (std::string_view path)
{
    const auto full = CuPath::FullPath (path, 10136);
    if (!full)
        return false;
    // CuFail returns false, so the report is also the result. This pattern recurs below.
    return platform::deleteFile (*full) ||
           CuFail (10136, {"Die Datei \"[*]\" kann nicht gelöscht werden: [*]", "Couldn't delete file \"[*]\": [*]"},
                   path, CuSysError ("DeleteFileW"));
}

bool CuDrive::DeleteFileForced (std::string_view path)
{
    {
        // The silence ends with this block: failing to clear the mark is not told, but the message
        // of DeleteFile after it is. Only that call decides the result.
        const CuMsgSuppress quiet;
        ClearReadOnly (path);
    }
    return DeleteFile (path);
}

// The message number tells which step failed: the path, reading the attributes or writing them.
bool CuDrive::ClearReadOnly (std::string_view path)
{
    const auto full = CuPath::FullPath (path);
    if (!full)
    {
        // No host call has failed yet, so the error that failReadOnly is going to read is set
        // here.
        platform::fail (platform::error::invalidName);
        return failReadOnly (10160, path);
    }
    const auto attributes = platform::fileAttributes (*full);
    if (!attributes)
        return failReadOnly (10151, path);
    // Without the mark nothing is written, and that is a success.
    return !(*attributes & platform::attribute::readOnly) ||
           platform::setFileAttributes (*full, *attributes & ~platform::attribute::readOnly) ||
           failReadOnly (10152, path);
}

bool CuDrive::RemoveDirectory (std::string_view path, unsigned flags)
{
    constexpr int retries = 20;
    constexpr std::uint32_t pause = 250;
    CuStrVar plain (path);
    // Goes on until nothing is left to remove, so several backslashes at the end do no harm.
    while (plain.RemoveTrailingBackslash ())
        ;
    const auto full = CuPath::FullPath (plain.Peek (), 10126);
    if (!full)
        return false;
    const auto isRemoved = [&] { return platform::removeDirectory (*full); };
    // Looks at the last error, so it holds only right after a failed isRemoved.
    const auto isFull = [] { return platform::lastError () == platform::error::directoryNotEmpty; };
    bool isGone = isRemoved ();
    // A read-only directory is refused this way. The second attempt follows whether or not the
    // mark could be cleared, and its error is what counts from here on.
    if (!isGone && platform::lastError () == platform::error::accessDenied)
    {
        const CuMsgSuppress quiet;
        ClearReadOnly (plain.Peek ());
        isGone = isRemoved ();
    }
    // At most 20 pauses of 250 ms, which makes five seconds. Sleeping comes before each attempt,
    // so isFull sees the error of the latest one. Any other error ends the loop at once.
    for (int left = flags & RetryWhileNotEmpty ? retries : 0; !isGone && isFull () && left > 0; --left)
    {
        CuStuff::Sleep (pause);
        isGone = isRemoved ();
    }
    // With both flags the waiting comes first, and only then is the directory left alone.
    return isGone || (flags & MayStay && isFull ()) ||
           CuFail (10126,
                   {"Das Verzeichnis \"[*]\" kann nicht gelöscht werden: [*]",
                    "Couldn't delete the directory \"[*]\": [*]"},
                   path, CuSysError ("RemoveDirectoryW"));
}

bool CuDrive::MoveFile (std::string_view from, std::string_view to)
{
    constexpr CuText failed = {"Fehler beim Umbenennen von \"[*]\" in \"[*]\": [*]",
                               "Couldn't rename \"[*]\" to \"[*]\": [*]"};
    // The target is worked out only if the source is valid, so testing the target alone covers
    // both.
    const auto source = CuPath::FullPath (from, 10139), target = source ? CuPath::FullPath (to, 10139) : std::nullopt;
    if (!target)
        return CuFail (10139, failed, from, to, CuSysError (platform::error::invalidName, "MoveFileW"));
    // One move cannot span the redirected and the 64-bit view, so this is refused before the host
    // is asked.
    if (source->is64 != target->is64)
    {
        CuFail (0,
                {"Umbenennen von Dateien ist nicht möglich, wenn die eine Datei mit Wow64-Umleitung, und die andere "
                 "ohne Wow64-Umleitung angegeben wird.",
                 "Cannot rename files with mixed Wow64 redirection."});
        return CuFail (10139, failed, from, to, CuSysError (platform::error::notSupported, "MoveFileW"));
    }
    return platform::moveFile (*source, *target) || CuFail (10139, failed, from, to, CuSysError ("MoveFileW"));
}

std::optional<std::string> CuDrive::GetFinalPath (std::string_view path)
{
    constexpr std::string_view prefix = "\\\\?\\", networkPrefix = "\\\\?\\UNC\\";
    const auto full = CuPath::FullPath (withoutEnd (path), 10105);
    if (!full)
        return std::nullopt;
    // Opening with directories allowed lets one call serve files and directories alike.
    const platform::File file (*full, {.directories = true});
    auto found = file ? file.finalPath () : std::nullopt;
    if (!found)
    {
        CuFail (10105, "[*]", CuSysError (file ? "GetFinalPathNameByHandle" : "CreateFileW"));
        return std::nullopt;
    }
    std::string& text = found->text;
    // The longer prefix has to be tested first, as it begins with the shorter one.
    // "\\?\UNC\server\share" becomes "\\server\share"; the other order would leave
    // "UNC\server\share".
    if (text.starts_with (networkPrefix))
        text.replace (0, networkPrefix.size (), "\\\\");
    else if (text.starts_with (prefix))
        text.erase (0, prefix.size ());
    return std::move (text);
}

// An empty result means that the type could not be found out, while None means that the path is
// there but is no link of the two kinds.
std::optional<CuDrive::LinkType> CuDrive::GetLinkType (std::string_view path)
{
    const auto full = CuPath::FullPath (withoutEnd (path), 10103);
    const auto info = full ? platform::fileInfo (*full) : std::nullopt;
    if (!info)
    {
        // A bad path has been reported by FullPath already, so only a failed query adds the host's
        // error.
        if (full)
            CuFail (10103, "[*]", CuSysError ("GetFileAttributes"));
        failLinkType (path);
        return std::nullopt;
    }
    switch (info->link)
    {
    case platform::LinkKind::MountPoint: return LinkType::Junction;
    case platform::LinkKind::SymbolicLink: return LinkType::Symbolic;
    default: return LinkType::None;
    }
}

bool CuDrive::IsLink (std::string_view path)
{
    const CuMsgSuppress quiet;
    return GetLinkType (path).value_or (LinkType::None) != LinkType::None;
}

bool CuDrive::SubstDrive (char letter, std::string_view directory)
{
    // The result is not looked at: whether the letter can be assigned is decided by defineDrive
    // alone.
    CreateDirectory (directory);
    return platform::defineDrive (letter, directory) ||
           CuFail (10158,
                   {"Das Subst-Laufwerk [*]: konnte dem Pfad \"[*]\" nicht zugeordnet werden: [*]",
                    "Couldn't set the subst drive [*]: to path \"[*]\": [*]"},
                   letter, directory, CuSysError ("DefineDosDevice"));
}

bool CuDrive::RemoveSubstDrive (char letter)
{
    return platform::removeDrive (letter) ||
           CuFail (10157,
                   {"Das Subst-Laufwerk [*]: konnte nicht wieder entfernt werden: [*]",
                    "Couldn't remove the subst drive [*]: [*]"},
                   letter, CuSysError ("DefineDosDevice"));
}
