// Variables that all scripts of the machine share. They stand in an INI file whose place the registry names; those of
// its section ReadOnly keep their value for good.
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileOut.h"
#include "script/builtins/common.h"
#include "settings/CuIni.h"
#include "settings/CwReg.h"

namespace
{
constexpr std::string_view key = "HKLM\\Software\\Morvane\\Scripting\\GlobalVars", readOnly = "ReadOnly",
                           readWrite = "ReadWrite";

// Empty where the machine has no place for them.
std::string filePath ()
{
    const CuMsgSuppress quiet;
    return CwSPathOf (CwReg::GetString (key, "Path").value_or (""));
}

bool open (CuIni& file, const std::string& path)
{
    bool mayBeMissing = true;
    {
        const CuMsgSuppress quiet;
        mayBeMissing = CwReg::GetUInt32 (key, "IgnoreMissing").value_or (1) == 1;
    }
    // Made without emptying it: somebody may have been faster.
    if (mayBeMissing && !CuDrive::FileExists (path))
        if (CuFileOut made; !CuDrive::CreateParentDirectory (path) || !made.Open (path, true) || !made.Close ())
            return false;
    return file.Open (path) || CuFail (0, {"Die Datei mit den globalen Variablen fehlt oder ist beschädigt.",
                                           "The file containing the global variables is missing or corrupt."});
}

std::optional<std::string> find (CuIni& file, std::string_view section, std::string_view name)
{
    return file.Exists (section, name) ? file.GetString (section, name) : std::nullopt;
}
}

bool Func_GetGlobalVar (CwSCall& call)
{
    CuIni file;
    const std::string path = call.checkOnly ? "" : filePath ();
    if (path.empty ())
        return call.Return ("");
    if (!open (file, path))
        return false;
    auto value = find (file, readWrite, call.Text (0));
    if (!value)
        value = find (file, readOnly, call.Text (0));
    return call.Return (value.value_or (""));
}

bool Func_GetGlobalVars (CwSCall& call)
{
    CwSPair& values = call.result.Create<CwSPair> ();
    CuIni file;
    const std::string path = call.checkOnly ? "" : filePath ();
    if (path.empty ())
        return true;
    if (!open (file, path))
        return false;
    for (const std::string_view section : {readWrite, readOnly})
        while (file.NextLine (section))
            if (const auto entry = file.SplitLine ())
                values.SetString (entry->name, entry->value);
    return true;
}

bool Func_SetGlobalVar (CwSCall& call)
{
    CuIni file;
    if (call.checkOnly)
        return true;
    const std::string path = filePath ();
    if (path.empty ())
        return CuFail (14681,
                       {"Auf dem System ist keine Ablage für globale Variablen definiert; die Aktion kann daher "
                        "nicht durchgeführt werden.",
                        "No repository for global variables is defined on the system; hence the action cannot "
                        "be performed."});
    if (!open (file, path))
        return false;
    const std::string_view name = call.Text (0), value = call.Text (1);
    if (const auto fixed = find (file, readOnly, name))
        return *fixed == value || CuFail (14680,
                                          {"Die globale Variable \"[*]\" ist schreibgeschützt.",
                                           "Global variable \"[*]\" is write-protected."},
                                          name);
    // The new entry first: if something goes wrong in between, the value is still there.
    return call.Bool (2) ? file.WriteValue (readOnly, name, value) && file.DeleteEntry (readWrite, name)
                         : file.WriteValue (readWrite, name, value);
}
