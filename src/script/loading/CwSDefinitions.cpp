/*
 * Finds names that are defined more than once in a loaded program. For each kind of definition,
 * one template collects the names from all files, sorts them so that equal ones become neighbours,
 * and reports each neighbouring pair.
 */
#include "script/loading/CwSDefinitions.h"

#include "base/CuFail.h"
#include "base/CuStr.h"

#include <algorithm>

namespace
{
struct Definition
{
    std::string_view name;
    const CwSLoadedFile* file;
    std::uint32_t line;
};

template <class Node>
bool checkNames (const CwSProgram& program, CwSNodeList<Node> CwSFileLists::*nodes, const CuText& kind)
{
    std::vector<Definition> definitions;
    for (const CwSLoadedFile& file : program.files)
        for (const Node* const node : file.lists.*nodes)
            definitions.push_back ({node->name, &file, node->line});
    // Stable, so that among equal names the file loaded first also comes first in the message.
    std::ranges::stable_sort (definitions, CuNameLess (), &Definition::name);

    bool ok = true;
    for (std::size_t i = 1; i < definitions.size (); ++i)
    {
        // Three definitions of one name give two messages: first with second, second with third.
        const Definition &first = definitions[i - 1], &second = definitions[i];
        if (CuStrIEqual (first.name, second.name))
            ok = CuFail (
                14746,
                {"[*] \"[*]\" ist mehrfach definiert in der Datei \"[*]\" (Zeile [*]) und in der Datei \"[*]\" "
                 "(Zeile [*]).",
                 "[*] \"[*]\" has multiple definitions in file \"[*]\" (line [*]), and file \"[*]\" (line "
                 "[*])."},
                kind, StripStructNameSuffix (first.name), first.file->path, first.line, second.file->path,
                second.line);
    }
    return ok;
}
}

bool CheckMultipleDefinitions (const CwSProgram& program)
{
    // The && ends the check at the first kind with duplicates; later kinds are not looked at then.
    return checkNames (program, &CwSFileLists::functions, {"Die Funktion", "Function"}) &&
           checkNames (program, &CwSFileLists::structs, {"Die Struktur", "Struct"}) &&
           checkNames (program, &CwSFileLists::repositories, {"Das Repository", "Repository"}) &&
           checkNames (program, &CwSFileLists::internalScripts, {"Das interne Skript", "Internal script"});
}
