// Deleting files and directories.
//
// A link is deleted as such; what it leads to stays. What cannot be deleted now goes when the machine starts next, and
// the script's run then needs to be finished.
#include "script/builtins/files/LocalDrive.h"
#include "script/builtins/files/Progress.h"

#include "files/CuDrive.h"
#include "files/CuDriveTree.h"
#include "files/CuFileInfo.h"
#include "files/CuFileMask.h"
#include "files/CuReplaceFile.h"
#include "platform/files/files.h"

namespace
{
constexpr std::uint32_t isDirectory = platform::attribute::directory;

// The top of a drive or a share, also by another name of it.
bool isRoot (std::string_view path)
{
    const CuMsgSuppress quiet;
    for (const auto& full : {CuPath::FullPathWide (path), CuDrive::GetFinalPath (path)})
        if (full && full->find_first_not_of ('\\', CuStuff::SplitPathFile (*full).drive.size ()) == std::string::npos)
            return true;
    return false;
}

// Somebody else may have been faster.
bool hasGone (std::string_view directory)
{
    const CuMsgSuppress quiet;
    return CuDrive::RemoveDirectory (directory) || CuFile::IsMissing (directory);
}

class Deletion
{
public:
    Deletion (std::function<void (std::string_view)> tell, bool isSimple)
        : tell_ (std::move (tell)), isSimple_ (isSimple)
    {
    }

    // Gives whether something is left for the next start; nothing after a message.
    std::optional<bool> Level (const std::vector<CuDirEntry>& entries, CuEmptying* emptying = nullptr)
    {
        bool isLeft = false;
        for (const CuDirEntry& entry : entries)
        {
            if (emptying && !tell_ && emptying->Delete (entry.name, entry.attributes))
                continue;
            const auto left = entry.attributes & isDirectory ? Directory (entry) : File (entry.path);
            if (!left)
                return std::nullopt;
            isLeft |= *left;
        }
        return isLeft;
    }

    std::optional<bool> Content (const std::string& directory, const std::vector<CuDirEntry>& entries)
    {
        if (entries.empty ())
            return false;
        const auto full = CuPath::FullPath (directory, 14661);
        if (!full)
            return std::nullopt;
        if (CuEmptying emptying (*full); emptying)
            return Level (entries, &emptying);
        const CuSysError reason;
        if (CuFile::IsMissing (directory))
            return false;
        CuFail (14661, "[*]", reason);
        return std::nullopt;
    }

private:
    std::optional<bool> Directory (const CuDirEntry& entry)
    {
        if (CuDrive::IsFarDown (entry.path))
            return CuDrive::DeleteTree (entry.path) ? std::optional (false) : std::nullopt;
        const auto left = Content (entry.path, entry.children);
        const bool ok = left && (*left ? CuStuff::DeleteFileAtReboot (entry.path)
                                       : hasGone (entry.path) || CuDrive::RemoveDirectory (entry.path));
        return ok ? left : std::nullopt;
    }

    std::optional<bool> File (const std::string& path)
    {
        if (tell_)
            tell_ (CuFormat ({"Datei \"[*]\"...", "File \"[*]\"..."}, path));
        if (isSimple_)
            return CuDrive::DeleteFile (path) ? std::optional (false) : std::nullopt;
        {
            const CuMsgSuppress quiet;
            if (CuDrive::DeleteFile (path) || CuFile::IsMissing (path))
                return false;
        }
        return CuStuff::DeleteFileAtReboot (path) ? std::optional (true) : std::nullopt;
    }

    const std::function<void (std::string_view)> tell_;
    const bool isSimple_;
};

// The short way for most files. False leaves it to the long one, which also tells what is wrong.
bool deletePlain (std::string_view path)
{
    const CuMsgSuppress quiet;
    return !path.empty () && !path.ends_with ('\\') && CuDrive::DeleteFile (path);
}

bool deleteDirectory (CwSCall& call, const std::string& path, Deletion& deletion,
                      const CuDrive::DirEntryNotice& notice)
{
    const auto entries = CuDrive::ListTree (path, notice);
    const auto left = entries ? deletion.Content (path, *entries) : std::nullopt;
    if (!left)
        return false;
    if (*left)
    {
        call.engine->SetNeedsFinish (true);
        return CuStuff::DeleteFileAtReboot (path);
    }
    return hasGone (path) || CuStuff::DeleteFileAtReboot (path);
}
}

bool Func_Delete (CwSCall& call)
{
    constexpr std::int64_t optional = 0x400, simple = 0x800;
    const auto flags = call.UInt32 (1);
    const std::string path = CwSPath (call, 0);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const bool isPattern = CuHasWildcards (path);
    const auto tell = CwSProgress (call, *flags);
    if (!isPattern && !tell && deletePlain (path))
        return true;
    const bool hasDirectory = !isPattern && CuDrive::DirExists (path),
               hasFile = !isPattern && !hasDirectory && CuDrive::FileExists (path);
    if (path.empty () || (!isPattern && !hasDirectory && !hasFile && !(*flags & optional)))
        return CuFail (14661, {"Die Datei \"[*]\" wurde nicht gefunden.", "Couldn't find file \"[*]\"."}, path);
    const bool isLinked = hasDirectory && CuDrive::IsLink (path);
    if (hasDirectory && !isLinked && isRoot (path))
        return CuFail (14661,
                       {"\"[*]\" ist ein ganzes Laufwerk und wird nicht gelöscht.",
                        "\"[*]\" is a whole drive and is not deleted."},
                       path);
    if (!isPattern && !hasDirectory && !hasFile)
        return true;

    const bool isSimple = *flags & simple || !CwSIsLocalPath (path);
    if (!isPattern && (isSimple || isLinked))
        return CuDrive::Delete (path);
    Deletion deletion (tell, isSimple);
    if (hasDirectory)
    {
        CuDrive::DirEntryNotice notice;
        if (tell)
            notice = [&] (const CuDirEntry& entry)
            {
                if (entry.attributes & isDirectory)
                    tell (CuFormat ({"Durchsuche Verzeichnis  \"[*]\"", "Searching directory  \"[*]\""}, entry.path));
            };
        return deleteDirectory (call, path, deletion, notice);
    }

    // Of what fits a pattern, directories stay.
    std::vector<CuDirEntry> files {{.name = {}, .path = path, .children = {}}};
    if (isPattern)
    {
        auto found = CuDrive::ListDirectory (path, {}, !(*flags & optional));
        if (!found)
            return false;
        files = std::move (*found);
        std::erase_if (files, [] (const CuDirEntry& entry) { return entry.attributes & isDirectory; });
    }
    const auto left = deletion.Level (files);
    if (left && *left)
        call.engine->SetNeedsFinish (true);
    return left.has_value ();
}
