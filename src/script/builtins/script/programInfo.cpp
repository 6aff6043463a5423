// What a script can learn of the program that runs it, and of its own files.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuModuleInfo.h"
#include "base/CuStr.h"
#include "files/CuVersionResource.h"
#include "platform/programs/library.h"
#include "platform/programs/process.h"
#include "programs/CwAdmService.h"
#include "script/catalogue/CwSCatalogue.h"
#include "script/extension/CwSListing.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSStructMan.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"

#include <algorithm>

namespace
{
CwSValue versionOf (const CuModuleInfo& module)
{
    CwSValue value;
    value.SetVersion ({{module.major, module.minor, module.build, 0}});
    return value;
}

std::string_view directoryOf (std::string_view path)
{
    const std::size_t end = path.rfind ('\\');
    return path.substr (0, end == path.npos ? 0 : end);
}

// The file that the running code came from: a library, or the script itself.
std::string currentFile (const CwScript& engine)
{
    const std::string_view file = engine.CurrentFile ();
    if (const CwSProgram* const program = engine.Program ())
        for (const CwSLoadedFile& loaded : program->files)
            if (loaded.path == file && !loaded.library.empty ())
                return loaded.library;

    return std::string (file);
}

// The extension libraries: name, declared path, version.
CwSValue libraryTable (const CwSExtensions& extensions)
{
    CwSValue result;
    CwSTable& table = result.Create<CwSTable> (CwSTypeDesc::InitTable (CwSType::String, 3));
    for (const auto& library : extensions.Libraries ())
    {
        const auto resource = CuVersionResource::Load (library->Path ());
        const std::uint64_t version = resource ? resource->fileVersion : 0;
        const std::string text = resource ? CuFormat ("[*].[*].[*].[*]", version >> 48, version >> 32 & 0xFFFF,
                                                      version >> 16 & 0xFFFF, version & 0xFFFF)
                                          : "?";
        const CwSValue cells[] = {CwSValue::String (library->Name ()), CwSValue::String (library->Path ()),
                                  CwSValue::String (text)};
        table.AddRow (cells);
    }
    return result;
}
}

bool Func_GetQtzInfo (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto program = platform::ownProgram ();
    if (!program)
        return CuFail (14694,
                       {"Der Pfadname des aktuellen Programms konnte nicht ermittelt werden: [*]",
                        "Could not determine the path name of the current program: [*]"},
                       CuSysError ("GetModuleFileName"));
    std::vector<std::string> modules = platform::loadedLibraries ();
    std::ranges::sort (modules, [] (const std::string& a, const std::string& b) { return CuStrICmp (a, b) < 0; });

    CwScript& engine = *call.engine;
    constexpr std::uint32_t patience = 1000;
    const bool hasService = call.Bool (0, true) && CwAdmService::IsAvailable ();
    const bool isApproved = hasService && engine.Program () &&
                            CwAdmService::IsFileApproved (engine.Program ()->files.front ().path, patience);
    call.result = CwSMakeStruct (
        "ccQtzInfo", {versionOf (CuModuleInfo::Find ("CwScript")), versionOf (CuModuleInfo::Find ("CmCompoData")),
                      CwSValue::String (engine.CurrentFile ()), CwSValue::String (*program),
                      versionOf (CuProgramVersion), CwSValue::Bool (hasService), CwSValue::Bool (isApproved),
                      libraryTable (engine.Host ().extensions), CwSValue::Bool (false), CwSValue::Bool (false),
                      CwSValue::String (currentFile (engine)), CwSTextList (modules)});
    return true;
}

bool Func_GetQtzRelativePath (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const std::string file = currentFile (*call.engine);
    if (file.empty ())
        return CuFail (14761, {"Die aktuelle Funktion wurde nicht aus dem Dateisystem gelesen; daher kann kein Pfad "
                               "relativ zur aktuellen Datei gebildet werden.",
                               "The current function was not read from the file system; therefore it's not possible "
                               "to build a path relative to the current file."});
    const std::string path = CwSPathOf (call.Text (0));
    const bool isHostPath = call.Text (0).starts_with ('/');
    return call.Return (isHostPath ? path : CuFormat ("[*][*]", directoryOf (file), CuPathPiece {path}));
}

// All that scripts can use, as a tree of declarations.
bool Func_GetPrototypes (CwSCall& call)
{
    CwSTree& tree = call.result.Create<CwSTree> ();
    if (call.checkOnly)
        return true;
    const auto add = [&] (std::string_view text, CwSTree::Handle parent)
    { return tree.InsertNode (text, std::nullopt, parent); };
    CwSListing listing (add);

    const auto own = add ("Internal", 0);
    const auto functions = own ? add ("Functions", *own) : own;
    const auto methods = functions ? add ("Methods", *own) : functions;
    const auto constants = methods ? add ("Constants", *own) : methods;
    const auto structs = constants ? add ("Structs", *own) : constants;
    const auto extensions = structs ? add ("Extension", 0) : structs;
    const auto libraries = extensions ? add ("DLLs", 0) : extensions;
    if (!libraries)
        return false;

    const auto list = [&] (std::span<const CwSFuncDef> records, CwSTree::Handle parent)
    {
        return std::ranges::all_of (records,
                                    [&] (const CwSFuncDef& record) { return listing.ListFuncDecl (record, parent); });
    };
    const CwSStructMan& known = call.engine->Structs ();
    return list (BuiltinFunctions (), *functions) && list (BuiltinMethods (), *methods) &&
           std::ranges::all_of (BuiltinConstants (),
                                [&] (const CwSConstDef& constant) {
                                    return listing.ListVarDecl (constant.name, constant.value.Type (), *constants);
                                }) &&
           std::ranges::all_of (known.Structs (),
                                [&] (const CwSStructMan::Record& record) {
                                    return !record.origin.empty () || listing.ListStructDecl (record.type, *structs);
                                }) &&
           listing.ListDeclarations (call.engine->Host ().extensions, known, *extensions, *libraries);
}
