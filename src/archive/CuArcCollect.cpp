// Packing a directory: which files go into the archive, and under which names.
#include "archive/CuArc.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuMsgSink.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "files/CuPathBelow.h"
#include "platform/files.h"

#include <algorithm>

namespace
{
std::string joined (std::string_view directory, std::string_view name)
{
    return CuFormat ("[*][*]", directory, CuPathPiece {name});
}

class Collector
{
public:
    Collector (std::string_view directory, const CuArc::Selection& selection)
        : directory_ (directory), selection_ (selection), excluded_ (CuSplit (selection.excluded, '|'))
    {
    }

    bool Walk (const std::string& relative = {}, std::uint32_t depth = 0)
    {
        const std::string directory = relative.empty () ? directory_ : joined (directory_, relative);
        const auto full = CuPath::FullPath (directory, 10161);
        if (!full)
            return false;
        const auto view = full->View ();
        const auto files = platform::listDirectory (full->text);
        if (!files)
            return IsMissing () ||
                   CuFail (10137,
                           {"Bei der Suche nach dem Dateimuster \"[*]\" ist ein Fehler aufgetreten: [*]",
                            "An error occurred while searching for the file pattern \"[*]\": [*]"},
                           joined (directory, "*.*"), CuSysError ("FindFirstFileW"));
        for (const platform::FileInfo& file : *files)
        {
            // A link to a directory that we are in would never end.
            const bool leadsUp = file.link != platform::LinkKind::None &&
                                 CuPath::IsInside (full->text, joined (full->text, file.name));
            if (!leadsUp && !Add (file, joined (relative, file.name), depth))
                return false;
        }
        return true;
    }

    CuArcEntries entries;

private:
    static bool IsMissing ()
    {
        return platform::lastError () == platform::error::fileNotFound ||
               platform::lastError () == platform::error::pathNotFound;
    }

    bool Add (const platform::FileInfo& file, const std::string& name, std::uint32_t depth)
    {
        if (file.attributes & platform::attribute::directory)
            return !selection_.recursive || depth == selection_.maximumDepth || Walk (name, depth + 1);
        const auto fits = [&] (const std::string& pattern) { return CuMatchFileMask (pattern, file.name); };
        if (depth < selection_.minimumDepth || std::ranges::any_of (excluded_, fits))
            return true;
        CuArcEntry& entry = entries.emplace_back ();
        entry.source = joined (directory_, name);
        entry.name = name;
        return true;
    }

    const std::string directory_;
    const CuArc::Selection& selection_;
    const std::vector<std::string> excluded_;
};
}

bool CuArc::PackDirectory (std::string_view path, std::string_view directory, const Selection& selection,
                           const CreateOptions& options, CuArcIO* io, int* failures)
{
    Collector found (directory, selection);
    if (!found.Walk ())
        return false;
    // An older archive of that name is replaced, so it cannot go into itself.
    const auto archive = CuPath::FullPathWide (DefaultExtension (path)), base = CuPath::FullPathWide (directory);
    if (archive && base)
        std::erase_if (found.entries,
                       [&] (const CuArcEntry& entry) { return CuStrIEqual (joined (*base, entry.name), *archive); });
    if (found.entries.empty () && !selection.mayBeEmpty)
        return CuFail (
            13201,
            {"Das Verzeichnis \"[*]\" existiert nicht, es ist leer, oder alle enthaltenen Dateien wurden über "
             "ein Dateimuster ausgeschlossen.",
             "Directory \"[*]\" does not exist or is empty or all files contained are excluded by a pattern."},
            directory);
    return Create (path, found.entries, options, io, failures);
}
