// The libraries of a program. First all of them are found and read, since each can name more and widen what is taken
// from the others; then their sources and files are added.
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileMask.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "report/CuMsgSink.h"
#include "script/loading/CwSFileList.h"
#include "script/loading/CwSLoader.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
// The given directory, the program's own, then those of the system and of PATH.
constexpr unsigned searchOrder = 0x10 | 0x2 | 0x400 | CuStuff::FindQuietly;
}

// Ids are compared without regard to case. The pointer leads into binFiles, so adding a file can
// make it invalid.
const CwSLibBinFile* CwSProgram::FindLibraryBinFile (std::string_view id) const
{
    const auto found = std::ranges::find_if (binFiles, [&] (auto& file) { return CuStrIEqual (file.Id (), id); });
    return found == binFiles.end () ? nullptr : &*found;
}

bool CwSLoader::Library::Takes (std::string_view source) const
{
    // No filters means that every source is taken. The "*" in front lets a filter fit the end of a
    // name: "a.qts" becomes "*a.qts" and also takes "sub\a.qts".
    return filters.empty () ||
           std::ranges::any_of (filters, [&] (auto& filter) { return CuMatchFileMask ("*" + filter, source); });
}

// A missing library does not end loading. It is noted in the program, then goes to the caller's
// message list with file and line, or else out as a warning unless messages are suppressed.
void CwSLoader::Miss (CwSProgram& program, std::string_view library, std::string_view user, std::uint32_t line)
{
    constexpr int id = 14723;
    const std::string text = CuFormat (
        {"Die QTZ-Bibliothek \"[*]\" konnte nicht geladen werden.", "Could not load QTZ library \"[*]\"."}, library);
    program.missingLibraries.emplace_back (library);
    if (messages_)
        messages_->push_back ({.file = std::string (user), .line = line, .code = id, .text = text});
    else if (CuThreadContext::Get ().quietDepth == 0)
        CuMsgSink::ReportAside (CuMsgKind::Warning, id, text);
}

// Finds the libraries that a file names. When one is missing, the others are looked for all the same.
void CwSLoader::FindLibraries (CwSProgram& program, const CwSLoadedFile& file)
{
    const std::string cabinet = host_.GetCabinetPath ();
    const std::string directory = CuStuff::SplitDirFile (file.path).directory;
    for (const CwSLibDecl* const library : file.lists.libraries)
        if (!FindLibrary (library->file, library->complainIfMissing,
                          {library->filters.begin (), library->filters.end ()}, directory))
            Miss (program, library->file, file.path, library->line);
    // Lists count from the cabinet's directory where there is one. Their libraries come without
    // filters, which also lifts filters set for the same library elsewhere.
    for (const CwSDynLibDecl* const list : file.lists.libraryLists)
        for (const std::string& path :
             ExpandFileList (list->file, list->isPattern,
                             cabinet.empty () ? directory : CuStuff::SplitDirFile (cabinet).directory))
            FindLibrary (path, true, {}, directory, true);
}

// False where the library is missing and must not be.
bool CwSLoader::FindLibrary (std::string_view name, bool complainIfMissing, std::vector<std::string> filters,
                             std::string_view directory, bool isFromList)
{
    std::string path (name);
    // A name with a drive is taken as it stands; others are searched for. Whether the file exists
    // shows only in LoadLibraries.
    if (CuStuff::SplitPath (name).drive.empty ())
    {
        const std::string cabinet = host_.GetCabinetPath ();
        const auto found = CuStuff::FindExecutable (
            name, searchOrder, cabinet.empty () ? directory : CuStuff::SplitDirFile (cabinet).directory);
        // No result at all counts as settled, so the caller does not report a miss. An empty path
        // means not found, which is false only where a complaint is wanted.
        if (!found || found->empty ())
            return !found || !complainIfMissing;
        path = *found;
    }
    const auto full = CuPath::FullPathWide (path);
    if (!full)
        return true;

    // Compares places rather than paths, so a library reached through two drives or links is
    // entered and read once.
    const std::string place = PlaceOf (*full);
    const auto known = std::ranges::find_if (libraries_, [&] (const Library& library)
                                             { return CuStrIEqual (library.place, place); });
    if (known == libraries_.end ())
    {
        libraries_.push_back ({*full, place, complainIfMissing, std::move (filters), isFromList, {}});
        return true;
    }
    // Several mentions of a library are joined, and the more demanding one wins: a single one that
    // wants a complaint is enough.
    known->complainIfMissing |= complainIfMissing;
    known->isFromList |= isFromList;
    // An empty filter list stands for everything, so it must not be joined like the others.
    // "a.qts" and "b.qts" together take both; with a mention that has no filter, all sources are
    // taken.
    if (filters.empty () || known->filters.empty ())
        known->filters.clear ();
    else
        known->filters.insert (known->filters.end (), filters.begin (), filters.end ());
    return true;
}

bool CwSLoader::LoadLibraries (CwSProgram& program)
{
    // Goes by index because FindLibrary can append to libraries_ inside the loop, which may move
    // the elements. Path and dependencies are copied for the same reason. Libraries that name each
    // other do not loop forever, since known ones are not appended.
    for (std::size_t i = 0; i < libraries_.size (); ++i)
    {
        const std::string path = libraries_[i].path;
        // An optional library that is not there is noted and stays without content; the last step
        // below passes it over.
        if (!libraries_[i].complainIfMissing && !CuDrive::FileExists (path))
        {
            program.missingLibraries.push_back (path);
            continue;
        }
        libraries_[i].content = ReadLibraryFile (path);
        if (!libraries_[i].content)
            return false;
        program.isEnciphered = true;
        program.libraries.push_back ({path, CuStuff::SplitPath (path).name, libraries_[i].isFromList});
        const std::vector<CwSLibContent::Dependency> needed = libraries_[i].content->libraries;
        for (const CwSLibContent::Dependency& dependency : needed)
            if (!FindLibrary (dependency.file, dependency.complainIfMissing, {},
                              CuStuff::SplitDirFile (path).directory))
                Miss (program, dependency.file, path, 0);
    }
    // Only now are all mentions known. Adding sources earlier could leave out some that a later
    // dependency asks for by widening the filters.
    return std::ranges::all_of (
        libraries_, [&] (Library& library)
        { return !library.content || (AddSources (program, library) && AddBinFiles (program, library)); });
}

bool CwSLoader::AddSources (CwSProgram& program, const Library& library)
{
    for (const CwSLibContent::Source& source : library.content->sources)
    {
        if (!library.Takes (source.name))
            continue;
        // The source has no file of its own: its name serves as path, and the library's path tells
        // where it came from. It is only parsed; its own USES and library declarations are not
        // followed.
        program.files.push_back ({.name = source.name, .path = source.name, .library = library.path});
        if (!ParseFile (program.files.back (), source.text))
            return CuFail (0, {"Die QTZ-Bibliothek \"[*]\" ist beschädigt.", "QTZ library \"[*]\" is corrupt."},
                           library.path);
    }
    return true;
}

bool CwSLoader::AddBinFiles (CwSProgram& program, Library& library)
{
    for (CwSLibBinFile& file : library.content->binFiles)
    {
        // Ids must be unique across the whole program, since scripts ask by id alone. Two equal
        // ids within one library fail here as well.
        if (const CwSLibBinFile* const known = program.FindLibraryBinFile (file.Id ()))
            return CuFail (14760,
                           {"Die eindeutige Kennung \"[*]\" wird von den beiden QTZ-Bibliotheken \"[*]\" und \"[*]\" "
                            "verwendet.",
                            "The unique id \"[*]\" is used by both the QTZ libraries \"[*]\" and \"[*]\"."},
                           file.Id (), library.path, known->Library ());
        // Moves the data out, so the library's content no longer has it afterwards.
        program.binFiles.push_back (std::move (file));
    }
    return true;
}
