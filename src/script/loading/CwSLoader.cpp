/*
 * Loads a script with everything it refers to into one program. The list of files grows while it
 * is worked through: each file is read and parsed, its USES declarations append further files, and
 * its libraries are noted. The libraries are read after the last file, and duplicate names are
 * looked for when everything is there.
 */
#include "script/loading/CwSLoader.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "report/CuMsgSink.h"
#include "script/loading/CwSDefinitions.h"
#include "script/loading/CwSReadFile.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSSource.h"
#include "script/value/CwSPathOf.h"
#include "text/CuSplitPath.h"

std::optional<std::string> CwSLoadHost::OpenSource (std::string_view path, bool& enciphered)
{
    return ReadScriptFile (path, enciphered);
}

bool CwSLoader::LoadScriptFile (std::string_view path, CwSProgram& program)
{
    // Clears what an earlier load left, so that one loader can serve several times.
    program = {};
    libraries_.clear ();
    const auto full = CuPath::FullPathWide (CwSPathOf (path));
    if (!full)
        return false;
    // The first script is known from the start, so a file that uses it in turn does not load it
    // again.
    places_ = {PlaceOf (*full)};
    program.files.push_back ({.name = std::string (path), .path = *full});
    return LoadFiles (program) && LoadLibraries (program) && CheckMultipleDefinitions (program);
}

bool CwSLoader::LoadFiles (CwSProgram& program)
{
    for (std::size_t i = 0; i < program.files.size (); ++i)
    {
        // The reference is still used after AddUsedFiles has appended to program.files, so that
        // container must keep references valid when it grows at its end.
        CwSLoadedFile& file = program.files[i];
        bool isEnciphered = false;
        const auto text = host_.OpenSource (file.path, isEnciphered);
        // For the first script the reason already reported is enough; for a used file, a second
        // message names the file that refers to it.
        if (!text || !ParseFile (file, *text))
            return !file.usedBy.empty () &&
                   CuFail (0,
                           {"Eine Datei, auf die in einer USES-Deklaration der Datei \"[*]\" verwiesen wird, konnte "
                            "nicht gelesen werden.",
                            "Couldn't read a file referenced by a USES declaration in file \"[*]\"."},
                           file.usedBy);
        program.isEnciphered |= isEnciphered;
        if (!AddUsedFiles (program, file))
            return false;
        FindLibraries (program, file);
    }
    return true;
}

bool CwSLoader::ParseFile (CwSLoadedFile& file, std::string_view text)
{
    const auto prepared = PrepareSource (pool_, file.path, text);
    if (!prepared)
        return false;
    // The lists are set only when parsing succeeds; callers treat false as the end of loading.
    const auto lists = CwSParser (pool_, *prepared, {.fileName = file.path, .messages = messages_}).ParseFile ();
    if (lists)
        file.lists = *lists;
    return lists.has_value ();
}

// The path of a file by which it is known again, since links and further drives lead to its directory as well.
std::string CwSLoader::PlaceOf (std::string_view path)
{
    // Where the final path cannot be found, the directory as given takes its place, without a
    // message.
    const CuMsgSuppress quiet;
    const auto [directory, file] = CuStuff::SplitDirFile (path);
    return CuFormat ("[*][*]", CuDrive::GetFinalPath (directory).value_or (directory), CuPathPiece {file});
}

// A name without a drive counts from the directory of the file that uses it, also one that begins with a backslash.
bool CwSLoader::AddUsedFiles (CwSProgram& program, const CwSLoadedFile& user)
{
    const std::string directory = CuStuff::SplitDirFile (user.path).directory;
    for (const CwSUsesDecl* const uses : user.lists.uses)
    {
        const bool hasDrive = !CuStuff::SplitPath (uses->file).drive.empty ();
        const auto path = CuPath::FullPathWide (hasDrive ? std::string (uses->file)
                                                         : CuFormat ("[*][*]", directory, CuPathPiece {uses->file}));
        if (!path)
            return false;
        if (places_.contains (*path)) // like most, without a look at the disk
            continue;
        // The place must go in before the path. Where both are the same text, the reverse order
        // would make each new file look known.
        const bool isNew = places_.insert (PlaceOf (*path)).second;
        // The path is kept even if the place was known, so the next use of this spelling ends at
        // the quick test above.
        places_.insert (*path);
        if (isNew)
            program.files.push_back ({.usedBy = user.path, .name = std::string (uses->file), .path = *path});
    }
    return true;
}
