// Components: what scripts learn about them, and what the host does with the one that runs.
#include "archive/CwQtk.h"
#include "base/CuFail.h"
#include "script/builtins/common.h"

#include <algorithm>

namespace
{
constexpr std::int64_t ofMachine = 2; // ccQtkMachine; all else is the user's

int typeOf (const CwSCall& call)
{
    return call.Integer (0) == ofMachine ? 1 : 0;
}

// The host keeps texts, numbers, lists of texts and bytes; all else becomes a text.
std::optional<CwSValue> storable (const CwSValue& value)
{
    CwSValue plain = value;
    plain.UnwrapAll ();
    const CwSTypeDesc type = CwSTypeDesc::InitFromValue (plain);
    if (const CwSTypeDesc accepted[] {CwSType::String, CwSType::Integer, CwSType::Binary,
                                      CwSTypeDesc::InitList (CwSType::String)};
        std::ranges::any_of (accepted, [&] (CwSTypeDesc one) { return type.IsIdentical (one); }))
        return plain;
    {
        const CuMsgSuppress quiet;
        if (CwSValue::ConvertToType (0, plain, CwSType::String))
            return plain;
    }
    CuFail (14724,
            {"Werte vom Typ [*] können nicht zu den QTK-Registrierungsdaten hinzugefügt werden.",
             "Values of type [*] cannot be added to the QTK registry data."},
            type.GetName ());
    return std::nullopt;
}
}

bool Func_QtkRegister (CwSCall& call)
{
    return call.checkOnly || call.engine->Host ().QtkRegister (typeOf (call));
}

bool Func_QtkDeregister (CwSCall& call)
{
    return call.checkOnly || call.engine->Host ().QtkDeregister (typeOf (call), call.Text (1));
}

bool Func_QtkIsRegistered (CwSCall& call)
{
    const auto minimum = call.Int32 (1, -1), maximum = call.Int32 (2, minimum.value_or (-1));
    return minimum && maximum &&
           call.ReturnBool (call.checkOnly ? false
                                           : call.engine->Host ().QtkIsRegistered (typeOf (call), *minimum, *maximum,
                                                                                   call.Text (3)));
}

bool Func_QtkRegistrySet (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto value = storable (call[2]);
    return value && call.engine->Host ().QtkRegistrySet (typeOf (call), call.Text (1), *value, call.Text (3));
}

bool Func_QtkRegistryGet (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto otherwise = storable (call[2]);
    const auto value =
        otherwise ? call.engine->Host ().QtkRegistryGet (typeOf (call), call.Text (1), *otherwise, call.Text (3))
                  : std::nullopt;
    if (value)
        call.result.SetAny (*value);
    return value.has_value ();
}

bool Func_QtkRegistryPath (CwSCall& call)
{
    return call.checkOnly || call.Return (call.engine->Host ().QtkRegistryPath (typeOf (call), call.Text (1)));
}

bool Func_CopyComponentFiles (CwSCall& call)
{
    const auto type = call.UInt32 (1);
    return type &&
           (call.checkOnly || call.engine->Host ().CopyComponentFiles (call.Text (0), static_cast<int> (*type)));
}

bool Func_ExecuteQtk (CwSCall& call)
{
    const std::string path = CwSCodePath (call, 0);
    const auto flags = call.UInt32 (2);
    return flags &&
           (call.checkOnly || call.engine->Host ().ExecuteQtk (path, call.Has (1) ? &call[1].Get<CwSMap> () : nullptr,
                                                               static_cast<std::uint32_t> (*flags), *call.engine));
}

// Tells about a file or, without one, about the component that runs.
bool Func_GetQtkInfo (CwSCall& call)
{
    const auto language = call.Int32 (1, CuGetLanguage ());
    if (!language)
        return false;
    if (call.checkOnly)
        return true;
    std::optional<CwScriptAdd::QtkFile> running;
    if (call.Text (0).empty () && !(running = call.engine->Host ().GetQtkFile (0)))
        return false;
    const auto info = CwQtk::ReadCabinet (running ? running->file : CwSPathOf (call.Text (0)));
    if (!info)
        return false;

    // How the host runs it: installs or uninstalls, for the machine or the user.
    const auto runs = [&] (int first, int second)
    { return CwSValue::Bool (running && (running->number == first || running->number == second)); };
    const auto can = [&] (CwQtk::Action action) { return CwSValue::Bool (info->Can (action)); };
    const auto text = [&] (const CwQtk::LanguageTexts& texts)
    { return CwSValue::String (CwQtk::PickLanguageTextById (texts, static_cast<int> (*language)).text); };
    using enum CwQtk::Action;
    call.result = CwSMakeStruct (
        "ccQtkInfo",
        {CwSValue::Integer (info->version), CwSValue::Integer (info->build), CwSValue::Integer (info->configVersion),
         CwSValue::String (info->guid), runs (0, 1), runs (2, 3), runs (0, 2), runs (1, 3),
         CwSValue::String (info->file), can (InstallMachine), can (UninstallMachine), can (InstallUser),
         can (UninstallUser), text (info->category), text (info->title), CwSValue::String (info->company),
         CwSValue::String (info->author), CwSValue::String (info->languages)});
    return true;
}
