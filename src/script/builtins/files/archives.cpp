// Packing files into archives, and unpacking components: whole archives or one directory of them.
#include "archive/CuArc.h"
#include "archive/CuArcTargets.h"
#include "archive/CuArcTwins.h"
#include "archive/CuArcVersion.h"
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "script/builtins/common.h"
#include "script/engine/CwSWindows.h"
#include "system/CuSystemInfo.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <unordered_set>

namespace
{
enum CopyMode : std::int64_t
{
    ByVersion = 2,
    Keep = 4
};

constexpr std::int64_t CompareFlags = 0xF, Silent = 0x80000000;

CuArc::CreateOptions volumesOf (std::int64_t size)
{
    return {.volumeSize = static_cast<std::uint64_t> (size)};
}

bool leadsUp (std::string_view path)
{
    int depth = 0;
    for (const std::string& name : CuSplit (path.substr (path.find (':') + 1), '\\'))
        if (name == ".." && --depth < 0)
            return true;
        else if (name != ".." && name != ".")
            ++depth;
    return false;
}

// With its letters as on the disk. Archives tell names apart that differ in letter case only, so the files of one
// directory would else come out in several.
std::string pathOnDisk (std::string_view file)
{
    const CuMsgSuppress quiet;
    return CuPath::LongPath (file).value_or (std::string (file));
}

// As it is given, or under its whole path, without the drive. That is for a relative path that leads upwards, too: such
// names are refused when they are unpacked.
std::string nameInArchive (std::string_view file)
{
    const std::string given = leadsUp (file) ? CuPath::FullPathWide (file).value_or ("") : std::string (file);
    const std::string path = pathOnDisk (given);
    const CuStuff::PathParts parts = CuStuff::SplitPathFile (path);
    if (parts.drive.empty ())
        return path;
    const bool isRooted = parts.directory.starts_with ('\\');
    return CuFormat ("[*][*]", std::string_view (parts.directory).substr (isRooted), CuPathPiece {parts.name});
}

class MyArcIO : public CuSubdirIO, public CuDelayedIO
{
public:
    MyArcIO (std::string_view subdirectory, std::string_view target, CwSWindows* windows)
        : CuSubdirIO (subdirectory), CuDelayedIO (target), windows_ (windows)
    {
    }

    bool MapTarget (const std::string& name, std::string& target, const CuArcEntry* entry) override
    {
        if (!CuSubdirIO::MapTarget (name, target, entry) || !CuDelayedIO::MapTarget (name, target, entry))
            return false;
        const CuMsgSuppress quiet;
        if (windows_)
            windows_->ProgressDlgText (std::nullopt, CuFormat ({"Datei \"[*]\"...", "File \"[*]\"..."}, target),
                                       true);
        return true;
    }

private:
    CwSWindows* const windows_;
};

void selectEntries (CuArcEntries& entries, std::string_view subdirectory)
{
    std::string prefix (subdirectory);
    if (!prefix.empty () && !prefix.ends_with ('\\'))
        prefix += '\\';
    // Of two directories that differ in letter case, the one that was asked for wins. What only the other one has comes
    // along.
    const auto rest = [&] (const CuArcEntry& entry)
    { return CuStrLowerCopy (std::string_view (entry.name).substr (prefix.size ())); };
    std::unordered_set<std::string> exact;
    for (const CuArcEntry& entry : entries)
        if (entry.name.starts_with (prefix))
            exact.insert (rest (entry));
    for (CuArcEntry& entry : entries)
        entry.selected =
            CuStartsWith (entry.name, prefix) && (entry.name.starts_with (prefix) || !exact.contains (rest (entry)));
}

std::optional<std::string> targetOf (const CuArcEntry& entry, std::string_view directory, MyArcIO& io)
{
    std::string target = CuFormat ("[*][*]", directory, CuPathPiece {entry.name});
    return io.CuSubdirIO::MapTarget (entry.name, target, &entry) ? std::optional (std::move (target)) : std::nullopt;
}

// Before the first file is looked for: one that is missing must not find its twin in place of itself.
bool keepApart (const CuArcEntries& entries, std::string_view directory, MyArcIO& io, CuArcTwins& twins)
{
    for (const CuArcEntry& entry : entries)
    {
        if (!entry.selected)
            continue;
        const auto target = targetOf (entry, directory, io);
        if (!target)
            return false;
        twins.KeepApart (*target);
    }
    return true;
}

// Leaves out what stays as it is.
bool keepTargets (CuArcEntries& entries, std::string_view directory, MyArcIO& io, CuArc::ReplaceMode mode,
                  unsigned flags)
{
    const auto language = static_cast<std::uint16_t> (CuStuff::GetSystemLanguage ());
    for (CuArcEntry& entry : entries)
    {
        if (!entry.selected)
            continue;
        const auto target = targetOf (entry, directory, io);
        const auto replace = target ? CuArc::CheckReplace (*target, entry.file, mode, flags, language) : std::nullopt;
        if (!replace)
            return false;
        entry.selected = *replace;
    }
    return true;
}
}

bool Func_PackDir (CwSCall& call)
{
    const std::string archive = CwSPath (call, 0), directory = CwSPath (call, 1);
    if (call.checkOnly)
        return true;
    CuArc::Selection selection {.recursive = call.Bool (2, true)};
    for (const std::string_view pattern : CwSTexts (call, 3))
        (selection.excluded += selection.excluded.empty () ? "" : "|") += pattern;
    return CuArc::PackDirectory (archive, directory, selection, volumesOf (call.Integer (4)));
}

bool Func_PackFiles (CwSCall& call)
{
    const std::string archive = CwSPath (call, 0);
    CuArcEntries entries;
    for (const std::string_view text : CwSTexts (call, 1))
    {
        const std::string file = CwSPathOf (text);
        CwSNoteDrive (call, file);
        entries.push_back ({.source = file, .name = nameInArchive (file)});
    }
    return call.checkOnly || CuArc::Create (archive, entries, volumesOf (call.Integer (2)));
}

bool Func_UnpackComponent (CwSCall& call)
{
    const std::string archive = CwSPath (call, 1), directory = CwSPath (call, 2);
    std::string subdirectory (call.Text (3));
    std::ranges::replace (subdirectory, '/', '\\');
    const auto flags = call.UInt32 (4);
    if (!flags)
        return false;
    if (call.checkOnly)
        return true;
    auto entries = CuArc::ReadDirectoryFile (archive);
    if (!entries)
        return false;
    MyArcIO io (subdirectory, directory, *flags & Silent ? nullptr : call.engine->Host ().WindowsSoFar ());
    selectEntries (*entries, subdirectory);
    CuArcTwins twins (directory);
    if (!keepApart (*entries, directory, io, twins))
        return false;
    const std::int64_t mode = call.Integer (0);
    if (mode == ByVersion || mode == Keep)
    {
        const auto replaceMode = mode == Keep ? CuArc::ReplaceMode::Never : CuArc::ReplaceMode::ByVersion;
        if (!keepTargets (*entries, directory, io, replaceMode, static_cast<unsigned> (*flags & CompareFlags)))
            return false;
    }
    int failures = 0; // one file that is damaged or cannot be written does not keep back all others
    if (!CuArc::Extract (archive, directory, &io, &failures, &*entries) || failures > 0)
        return false;
    if (io.IsReplacePending ())
        call.engine->SetNeedsFinish (true);
    return true;
}
