// Packing a directory: which files go into the archive, and under which names.
#include "archive/CuArc.h"
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "platform/files/leftovers.h"

#include <algorithm>
#include <limits>

namespace
{
// Find () walks the directories and hands each file to OnFile, which collects the entries. They
// hold only names and paths here; the files are not opened.
class CuArcFindFile : public CuFindFile
{
public:
    CuArcFindFile (std::string_view excluded, bool wide) : excluded_ (CuSplit (excluded, '|')), wide_ (wide) {}

    CuArcEntries entries;

protected:
    ReturnCode OnFile (std::string_view directory, const FINDDATA& file) override
    {
        const auto fits = [&] (const std::string& pattern) { return CuMatchFileMask (pattern, file.name); };
        // Patterns are compared with the bare name, without its directory, and one that fits is
        // enough to leave the file out.
        if (file.isStream || platform::isPassing (file.name) || std::ranges::any_of (excluded_, fits))
            return Continue;
        // Without the wide format a size must fit into 32 bits: 4,294,967,295 bytes still pass,
        // one more does not. Such a file aborts the search instead of being skipped.
        if (!wide_ && file.size > std::numeric_limits<std::uint32_t>::max ())
        {
            CuFail (13240, {"Die Datei \"[*]\" ist zu groß.", "Size of file \"[*]\" is too large."},
                    CuJoinPath (CuJoinPath (Base (), directory), file.name));
            return Abort;
        }
        CuArcEntry& entry = entries.emplace_back ();
        // The name is relative to the directory searched, the source is not. For "a.txt" in "sub"
        // below "C:\data" they are "sub\a.txt" and "C:\data\sub\a.txt".
        entry.name = CuJoinPath (directory, file.name);
        entry.source = CuJoinPath (Base (), entry.name);
        return Continue;
    }

private:
    const std::vector<std::string> excluded_;
    const bool wide_;
};
}

bool CuArc::PackDirectory (std::string_view path, std::string_view directory, const Selection& selection,
                           const CreateOptions& options, CuArcIO* io, int* failures)
{
    CuArcFindFile found (selection.excluded, options.wide);
    const unsigned depth = selection.recursive ? CuFindFile::Recurse : 0u;
    if (!found.Find (directory, "*.*", CuFindFile::Files | depth, selection.minimumDepth, selection.maximumDepth))
        return false;

    // An older archive of that name cannot go into itself.
    std::erase_if (found.entries, [&] (const CuArcEntry& entry)
                   { return IsReplaced (entry.source, path, options.volumeSize != 0); });
    // Asked after the removal above, so a directory that holds nothing but the older archive
    // counts as empty.
    if (found.entries.empty () && !selection.mayBeEmpty)
        return CuFail (13201,
                       {"Das Verzeichnis \"[*]\" existiert nicht, es ist leer, oder alle enthaltenen Dateien wurden "
                        "über ein Dateimuster ausgeschlossen.",
                        "Directory \"[*]\" does not exist or is empty or all files contained are excluded by a "
                        "pattern."},
                       directory);
    return Create (path, found.entries, options, io, failures);
}
