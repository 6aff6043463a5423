// Loading: the file that was named, and every file that a USES declaration leads to. All together have one set of names.
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "script/engine/CwScript.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSPrivateNames.h"
#include "script/parser/CwSSource.h"
#include "system/CuSplitPath.h"

#include <algorithm>

namespace
{
struct Definition
{
    std::string_view name;
    const CwSLoadedFile* file;
    std::uint32_t line;
};

bool parseFile (CwScript& engine, CwSLoadedFile& file, bool& enciphered)
{
    const std::unique_ptr<CwScriptAdd::Read> reader = engine.Host ().OpenSource (file.path, enciphered);
    if (!reader || !reader->Open ())
        return false;
    std::string text;
    text.reserve (reader->GetSize ().value_or (0) + 1);
    while (reader->ReadLine ())
        (text += reader->GetLine ()) += '\n';
    if (reader->Failed ())
        return false;

    const auto prepared = PrepareSource (engine.Pool (), file.path, text);
    if (!prepared)
        return false;
    CwSParseContext context;
    context.fileName = file.path;
    auto lists = CwSParser (engine.Pool (), *prepared, std::move (context)).ParseFile ();
    if (lists)
        file.lists = *lists;
    return lists.has_value ();
}

bool addUsedFiles (CwSProgram& program, const CwSLoadedFile& user)
{
    for (const CwSUsesDecl* uses : user.lists.uses)
    {
        const bool hasDrive = !CuStuff::SplitPath (uses->file).drive.empty ();
        const auto path = CuPath::FullPathWide (
            hasDrive ? std::string (uses->file)
                     : CuFormat ("[*][*]", CuStuff::SplitDirFile (user.path).directory, CuPathPiece {uses->file}));
        if (!path)
            return false;
        const auto isSame = [&] (const CwSLoadedFile& file) { return CuStrIEqual (file.path, *path); };
        if (std::ranges::none_of (program.files, isSame))
            program.files.push_back ({user.path, std::string (uses->file), *path, {}, {}});
    }
    return true;
}

// False after a message for each name that two declarations have.
bool checkDefinitions (std::vector<Definition> definitions, const CuText& kind)
{
    std::ranges::stable_sort (definitions, CuNameLess (), &Definition::name);
    bool ok = true;
    for (std::size_t i = 1; i < definitions.size (); ++i)
    {
        const Definition &first = definitions[i - 1], &second = definitions[i];
        if (CuStrIEqual (first.name, second.name))
            ok = CuFail (
                14746,
                {"[*] \"[*]\" ist mehrfach definiert in der Datei \"[*]\" (Zeile [*]) und in der Datei \"[*]\" "
                 "(Zeile [*]).",
                 "[*] \"[*]\" has multiple definitions in file \"[*]\" (line [*]), and file \"[*]\" (line "
                 "[*])."},
                kind, first.name, first.file->path, first.line, second.file->path, second.line);
    }
    return ok;
}

template <class Nodes>
std::vector<Definition> definitionsOf (const CwSProgram& program, Nodes CwSFileLists::*nodes)
{
    std::vector<Definition> definitions;
    for (const CwSLoadedFile& file : program.files)
        for (const auto* node : file.lists.*nodes)
            definitions.push_back ({node->name, &file, node->line});
    return definitions;
}
}

bool CwScript::LoadScriptFile (std::string_view path, CwSProgram& program, bool* enciphered)
{
    program.files.clear ();
    const auto full = CuPath::FullPathWide (path);
    if (!full)
        return false;
    program.files.push_back ({{}, std::string (path), *full, {}, {}});

    bool isAnyEnciphered = false;
    for (std::size_t i = 0; i < program.files.size (); ++i)
    {
        CwSLoadedFile& file = program.files[i];
        bool isEnciphered = false;
        if (!parseFile (*this, file, isEnciphered))
            return file.usedBy.empty ()
                       ? false
                       : CuFail (0,
                                 {"Eine Datei, auf die in einer USES-Deklaration der Datei \"[*]\" verwiesen wird, "
                                  "konnte "
                                  "nicht gelesen werden.",
                                  "Couldn't read a file referenced by a USES declaration in file \"[*]\"."},
                                 file.usedBy);
        isAnyEnciphered |= isEnciphered;
        if (!addUsedFiles (program, file))
            return false;
    }
    if (enciphered)
        *enciphered = isAnyEnciphered;

    return checkDefinitions (definitionsOf (program, &CwSFileLists::functions), {"Die Funktion", "Function"}) &&
           checkDefinitions (definitionsOf (program, &CwSFileLists::structs), {"Die Struktur", "Struct"}) &&
           checkDefinitions (definitionsOf (program, &CwSFileLists::repositories),
                             {"Das Repository", "Repository"}) &&
           checkDefinitions (definitionsOf (program, &CwSFileLists::internalScripts),
                             {"Das interne Skript", "Internal script"});
}
