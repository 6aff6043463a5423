/*
 * Answers what a file dialog asks of the disk: what a directory holds, what a typed name means,
 * and which directories to offer first. Nothing is kept between calls; each result is built afresh
 * and handed over by value. Read is the common path: ReadFirst tries it on one directory after
 * another, while MakeDirectory and Rename change the disk first and then read the directory again,
 * so that the caller sees the new state in the same answer.
 */
#include "ui/dialogs/CuFileListing.h"

#include "base/CuFormat.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "platform/files/folders.h"
#include "platform/files/impatience.h"
#include "text/CuSplitPath.h"

namespace
{
// The empty directory is what marks the failure; ReadFirst tests just that to decide whether to go
// on.
CuFileListing::Contents failed ()
{
    return {.directory = {}, .entries = {}, .file = {}, .error = CuSysError ()};
}

// The path that a typed name means.
std::string complete (const std::string& name, const CuFileListing::Naming& naming)
{
    const std::string typed = CuPath::MakeAbsolute (name, naming.directory, true);
    const std::string path = CuPath::FullPathWide (typed).value_or (typed);
    // An existing directory keeps its name, and so does an existing file that is to be opened.
    // With the extension "txt", a typed "notes" opens the file "notes" if there is one; for saving
    // it becomes "notes.txt" even then.
    if (naming.extension.empty () || CuDrive::DirExists (path) || (!naming.toSave && CuDrive::FileExists (path)))
        return path;
    return CuStuff::SetExtension (path, naming.extension, false);
}
}

std::string CuFileListing::Join (std::string_view directory, std::string_view name)
{
    return CuFormat ("[*][*]", CuPathPiece {directory}, CuPathPiece {name});
}

CuFileListing::Contents CuFileListing::Read (const std::string& directory)
{
    const platform::Impatience impatience;
    const auto full = CuPath::FullPathWide (directory);
    // Without a full path there is no attempt to list, and both cases end in failed ().
    auto entries = full ? platform::listDirectory ({*full}, platform::Detail::All) : std::nullopt;
    if (!entries)
        return failed ();
    return {.directory = *full, .entries = std::move (*entries), .file = {}};
}

CuFileListing::Contents CuFileListing::ReadFirst (const std::string& path, const std::vector<std::string>& others)
{
    const platform::Impatience impatience;
    // The whole path counts as a directory first; only if there is none is it split into directory
    // and file.
    CuStuff::DirFile named {path, ""};
    if (!CuDrive::DirExists (path))
        named = CuStuff::SplitDirFile (path);
    Contents contents;
    if (!named.directory.empty ())
        contents = Read (named.directory);
    // Stops at the first directory that could be read. If none can, the error of the last attempt
    // remains.
    for (std::size_t i = 0; i < others.size () && contents.directory.empty (); ++i)
        if (!others[i].empty ())
            contents = Read (others[i]);
    // Set only now, since each Read replaces the contents as a whole. The name stays even if one
    // of the others was read instead.
    contents.file = named.file;
    return contents;
}

CuFileListing::Contents CuFileListing::MakeDirectory (const std::string& directory, const std::string& name)
{
    std::string fresh = name;
    // With "New" and "New (2)" taken, the third attempt makes "New (3)". The number always goes
    // behind the original name, so numbers do not pile up. Any error other than a taken name ends
    // the loop.
    for (int number = 2; !platform::createDirectory ({Join (directory, fresh)}); ++number)
    {
        if (platform::lastError () != platform::error::alreadyExists)
            return failed ();
        fresh = CuFormat ("[*] ([*])", name, number);
    }
    Contents contents = Read (directory);
    contents.file = fresh;
    return contents;
}

CuFileListing::Contents CuFileListing::Rename (const std::string& directory, const std::string& from,
                                               const std::string& to)
{
    const bool isDone = platform::moveFile ({Join (directory, from)}, {Join (directory, to)});
    // Taken before Read, whose own calls to the system could replace the last error.
    const CuSysError error;
    Contents contents = Read (directory);
    // Names the entry under the name it has now, whether the renaming worked or not.
    contents.file = isDone ? to : from;
    if (!isDone)
        contents.error = error;
    return contents;
}

std::vector<CuFileListing::OwnDirectory> CuFileListing::OwnDirectories ()
{
    struct Known
    {
        platform::Folder folder;
        int icon;
        CuText title;
    };
    static constexpr Known known[] = {
        {platform::Folder::DesktopDirectory, 2248, {"Schreibtisch", "Desktop"}},
        {platform::Folder::Documents, 2351, {"Eigene Dokumente", "My documents"}},
        {platform::Folder::Profile, 2349, {"Persönliches Verzeichnis", "Home directory"}}};
    std::vector<OwnDirectory> directories;
    // A folder for which the system gives no path is left out, so the list can be shorter than the
    // table.
    for (const Known& each : known)
        if (auto path = platform::specialFolder (each.folder))
            directories.push_back ({each.icon, CuPickText (each.title), std::move (*path)});
    return directories;
}

std::vector<CuFileListing::Target> CuFileListing::Find (const std::vector<std::string>& names, const Naming& naming)
{
    std::vector<Target> targets;
    for (const std::string& name : names)
    {
        Target target {.path = complete (name, naming), .found = {}};
        target.found = platform::fileInfo ({target.path});
        target.isDirectory = CuDrive::DirExists (target.path);
        // Looks at the parent, so that a new file in an existing directory can be told from one
        // whose directory is missing as well.
        target.isPlaceThere = CuDrive::DirExists (CuStuff::SplitDirFile (target.path).directory);
        targets.push_back (std::move (target));
    }
    return targets;
}
