#include "script/extension/CwSExtensions.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "platform/files/privacy.h"
#include "platform/users/rights.h"
#include "script/catalogue/CwSSignature.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/loading/CwSFileList.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSStructMan.h"
#include "text/CuSplitPath.h"

#include <algorithm>

// Who looks at somebody else's script does not want to run what lies beside it. A library has all rights of the
// program, whoever the script works as that looks.
static bool isForeign (const std::string& file)
{
    const platform::ProgramRights own;
    return CuDrive::FileExists (file) && !platform::isOwnProgram ({file});
}

CwSExtensions::CwSExtensions () = default;
CwSExtensions::~CwSExtensions () = default;

// ---- Extensions of the host

bool CwSExtensions::Attach (CwScriptExt& extension)
{
    if (std::ranges::find (attached_, &extension, &Entry::extension) != attached_.end ())
        return CuFail (14762, {"Ein interner Fehler ist aufgetreten.", "An internal error has occurred."});
    const std::span<const CwSTypeDesc> structs = extension.Structs ();
    const auto bad =
        std::ranges::find_if (structs, [] (CwSTypeDesc type)
                              { return type.Type () != CwSType::Struct || type.Detail ().members.empty (); });
    if (bad != structs.end ())
        return CuFail (
            14735,
            {"Die Strukturen der Erweiterung konnten nicht hinzugefügt werden; der [*]. Eintrag der Tabelle "
             "beschreibt keine gültige Struktur.",
             "Could not add the extension structures; the table's [*]. entry does not descrive a valid "
             "structure."},
            bad - structs.begin () + 1);
    attached_.push_back ({&extension, CwSNameIndex (extension.Functions ()), CwSNameIndex (extension.Constants ())});
    return true;
}

void CwSExtensions::Detach (const CwScriptExt& extension) noexcept
{
    std::erase_if (attached_, [&] (const Entry& attached) { return attached.extension == &extension; });
}

void CwSExtensions::UpdateConstants (const CwScriptExt& extension)
{
    for (Entry& attached : attached_)
        if (attached.extension == &extension)
            attached.constants = CwSNameIndex (extension.Constants ());
}

void CwSExtensions::Tell (const CwSProgram* checked)
{
    for (Entry& attached : attached_)
    {
        attached.extension->OnCheck (checked);
        attached.constants = CwSNameIndex (attached.extension->Constants ());
    }
}

std::vector<const CwScriptExt*> CwSExtensions::Attached () const
{
    std::vector<const CwScriptExt*> extensions;
    for (const Entry& attached : attached_)
        extensions.push_back (attached.extension);
    return extensions;
}

const CwSFuncDef* CwSExtensions::FindFunction (std::string_view name) const
{
    for (const Entry& attached : attached_)
        if (const CwSFuncDef* const record = attached.functions.Find (name))
        {
            CwSSignature::Of (*record, attached.extension->Structs ()); // with what the others do not know
            return record;
        }
    return nullptr;
}

const CwSConstDef* CwSExtensions::FindConstant (std::string_view name) const noexcept
{
    for (const Entry& attached : attached_)
        if (const CwSConstDef* const record = attached.constants.Find (name))
            return record;
    return nullptr;
}

std::optional<CwSTypeDesc> CwSExtensions::FindStruct (std::string_view name) const
{
    for (const Entry& attached : attached_)
        for (const CwSTypeDesc type : attached.extension->Structs ())
            if (CuStrIEqual (type.Detail ().name, name))
                return type;
    return std::nullopt;
}

// ---- Libraries

bool CwSExtensions::Load (const void* user, const CwSProgram& program, CwSStructMan& structs, const Places& places,
                          bool checkOnly)
{
    for (const CwSLoadedFile& file : program.files)
    {
        const std::string& script = file.library.empty () ? file.path : file.library;
        const auto load = [&] (std::string_view path, bool complainIfMissing)
        {
            if (places.isDenied)
                libraries_.push_back (std::make_unique<CwScriptExtDll> (path, platform::error::accessDenied));
            else if (!LoadLibrary (path, script, places.directory, structs, complainIfMissing, checkOnly))
                return CuFail (0,
                               {"Die Erweiterungs-DLLs der Datei \"[*]\" konnten nicht geladen werden:",
                                "Couldn't load extension DLLs of file \"[*]\":"},
                               file.path);
            uses_.push_back ({user, CuStuff::SplitDirFile (path).file});
            return true;
        };
        for (const CwSExtDll* const declaration : file.lists.extensions)
            if (!load (declaration->file, declaration->complainIfMissing))
                return false;
        for (const CwSDynDll* const list : file.lists.extensionLists)
            for (const std::string& path : ExpandFileList (
                     list->file, list->isPattern,
                     CuStuff::SplitDirFile (places.cabinet.empty () ? script : places.cabinet).directory, true))
                if (!load (path, false))
                    return false;
    }
    return true;
}

// Beside the host's own libraries, beside the script, and, for a mere name, where the system looks.
bool CwSExtensions::LoadLibrary (std::string_view path, std::string_view script, std::string_view directory,
                                 CwSStructMan& structs, bool complainIfMissing, bool checkOnly)
{
    const auto missing = [&] (platform::ErrorCode error)
    {
        return CuFail (
            14704, {"Die Bibliothek \"[*]\" konnte nicht geladen werden: [*]", "Couldn't load library \"[*]\": [*]"},
            path, CuSysError (error, "LoadLibrary"));
    };
    const std::string name = CuStuff::SplitDirFile (path).file;
    const auto known =
        std::ranges::find_if (libraries_, [&] (auto& dll) { return CuStrIEqual (dll->Name (), name); });
    if (known != libraries_.end ())
    {
        CwScriptExtDll& dll = **known;
        if (!dll.IsLoaded () && complainIfMissing && !dll.complainIfMissing)
            return missing (dll.Error ());
        if (!dll.AddStructs (structs))
            return false;
        ++dll.useCount;
        return true;
    }

    std::vector<std::string> places;
    if (!directory.empty ())
        places.push_back (CuFormat ("[*][*]", directory, CuPathPiece {name}));
    const bool hasDrive = !CuStuff::SplitPath (path).drive.empty ();
    if (!hasDrive)
        places.push_back (CuFormat ("[*][*]", CuStuff::SplitDirFile (script).directory, CuPathPiece {path}));
    if (hasDrive || name == path || path.starts_with ('\\')) // others would count from where the user happens to be
        places.emplace_back (path);
    platform::ErrorCode error = platform::error::moduleNotFound; // unless one is there that cannot be loaded
    for (const std::string& place : places)
    {
        if (checkOnly && isForeign (platform::libraryFile (place)))
        {
            libraries_.push_back (std::make_unique<CwScriptExtDll> (path, platform::error::accessDenied));
            return true;
        }
        if (auto library = platform::loadLibrary (place, true))
        {
            auto dll = CwScriptExtDll::Read (place, std::move (library), structs);
            if (!dll)
                return false;
            dll->complainIfMissing = complainIfMissing;
            libraries_.push_back (std::move (dll));
            return true;
        }
        if (error == platform::error::moduleNotFound)
            error = platform::lastError ();
    }
    if (complainIfMissing || checkOnly)
        return missing (error);
    libraries_.push_back (std::make_unique<CwScriptExtDll> (path, error));
    return true;
}

void CwSExtensions::Unload (const void* user)
{
    std::erase_if (uses_,
                   [&] (const Use& use)
                   {
                       if (use.user == user)
                           Release (use.name);
                       return use.user == user;
                   });
}

void CwSExtensions::Release (std::string_view name)
{
    std::erase_if (libraries_, [&] (auto& dll) { return CuStrIEqual (dll->Name (), name) && --dll->useCount == 0; });
}

const CwSFuncDef* CwSExtensions::FindLibraryFunction (std::string_view name) const noexcept
{
    for (const auto& dll : libraries_)
        if (const CwSFuncDef* const function = dll->FindFunction (name))
            return function;
    return nullptr;
}

std::optional<CwSExtensions::LibraryConstant> CwSExtensions::FindLibraryConstant (
    std::string_view name) const noexcept
{
    for (const auto& dll : libraries_)
        if (const CwSExtConstant* const constant = dll->FindConstant (name))
            return LibraryConstant {dll.get (), constant};
    return std::nullopt;
}

std::string CwSExtensions::ExplainLoadFailures (std::span<const std::string> missingScriptLibraries) const
{
    std::string text;
    const auto explain = [&] (std::span<const std::string> lines, std::string_view kind)
    {
        text += text.empty () && !lines.empty () ? "." : "";
        if (lines.size () == 1)
            CuAppendFormat (
                text,
                {"\nDieses Problem kann durch die folgende [*] verursacht werden, die nicht geladen werden "
                 "konnte:",
                 "\nThis problem may be caused by the following [*] which could not be loaded:"},
                kind);
        else if (!lines.empty ())
            CuAppendFormat (
                text,
                {"\nDieses Problem kann durch die folgenden [*] [*]s verursacht werden, die nicht geladen "
                 "werden konnten:",
                 "\nThis problem may be caused by the following [*] [*]s which could not be loaded:"},
                lines.size (), kind);
        for (const std::string& line : lines)
            (text += '\n') += line;
    };
    explain (missingScriptLibraries, "QTB");
    std::vector<std::string> missing;
    for (const auto& dll : libraries_)
        if (!dll->IsLoaded ())
            missing.push_back (CuFormat ("[*]: [*]", dll->Path (), CuSysError (dll->Error (), "LoadLibrary")));
    explain (missing, "DLL");
    return text;
}
