// Components: scripts learn about their files. All else takes a program that installs them, which this one is not.
#include "archive/CwQtk.h"
#include "base/CuFail.h"
#include "script/builtins/common.h"

namespace
{
bool failUnlessCheck (const CwSCall& call)
{
    return call.checkOnly || CwScriptAdd::FailUnsupported ();
}

// Such a program keeps what can be a text.
bool failToStore (const CwSCall& call)
{
    if (call.checkOnly)
        return true;
    CwSValue value = call[2];
    value.UnwrapAll ();
    const CwSTypeDesc type = CwSTypeDesc::InitFromValue (value);
    bool isText = false;
    {
        const CuMsgSuppress quiet;
        isText = CwSValue::ConvertToType (0, value, CwSType::String);
    }
    return isText ? CwScriptAdd::FailUnsupported ()
                  : CuFail (14724,
                            {"Werte vom Typ [*] können nicht zu den QTK-Registrierungsdaten hinzugefügt werden.",
                             "Values of type [*] cannot be added to the QTK registry data."},
                            type.GetName ());
}
}

bool Func_QtkRegister (CwSCall& call)
{
    return failUnlessCheck (call);
}

bool Func_QtkDeregister (CwSCall& call)
{
    return failUnlessCheck (call);
}

bool Func_QtkIsRegistered (CwSCall& call)
{
    call.result.SetBool (false);
    const auto minimum = call.Int32 (1), maximum = call.Int32 (2);
    return minimum && maximum && failUnlessCheck (call);
}

bool Func_QtkRegistrySet (CwSCall& call)
{
    return failToStore (call);
}

bool Func_QtkRegistryGet (CwSCall& call)
{
    return failToStore (call);
}

bool Func_QtkRegistryPath (CwSCall& call)
{
    return failUnlessCheck (call);
}

bool Func_CopyComponentFiles (CwSCall& call)
{
    return call.UInt32 (1) && failUnlessCheck (call);
}

bool Func_ExecuteQtk (CwSCall& call)
{
    CwSCodePath (call, 0);
    return call.UInt32 (2) && failUnlessCheck (call);
}

// Tells about a file. Without one it would be the component that runs.
bool Func_GetQtkInfo (CwSCall& call)
{
    const auto language = call.Int32 (1, CuGetLanguage ());
    if (!language)
        return false;
    if (call.checkOnly)
        return true;
    if (call.Text (0).empty ())
    {
        CuFail (0, {"Bitte geben Sie den Pfad der QTK-Datei an, die Sie analysieren möchten.",
                    "Please specify the path of the QTK file that you want to analyze."});
        return CwScriptAdd::FailUnsupported ();
    }
    const auto info = CwQtk::ReadCabinet (CwSPathOf (call.Text (0)));
    if (!info)
        return false;

    const CwSValue no = CwSValue::Bool (false); // it is neither installed nor uninstalled now, for nobody
    const auto can = [&] (CwQtk::Action action) { return CwSValue::Bool (info->Can (action)); };
    const auto text = [&] (const CwQtk::LanguageTexts& texts)
    { return CwSValue::String (CwQtk::PickLanguageTextById (texts, static_cast<int> (*language)).text); };
    using enum CwQtk::Action;
    call.result = CwSMakeStruct (
        "ccQtkInfo",
        {CwSValue::Integer (info->version), CwSValue::Integer (info->build), CwSValue::Integer (info->configVersion),
         CwSValue::String (info->guid), no, no, no, no, CwSValue::String (info->file), can (InstallMachine),
         can (UninstallMachine), can (InstallUser), can (UninstallUser), text (info->category), text (info->title),
         CwSValue::String (info->company), CwSValue::String (info->author), CwSValue::String (info->languages)});
    return true;
}
