// Built-ins that the administration service carries out, with rights that the user of this program does not have: those
// called with CALLZRP, and those that the system has refused. Most machines have no such service; then everything stays
// as it is. It only works for definitions that the administrator has approved.
#include "programs/CwAdmService.h"
#include "script/catalogue/CwSSignature.h"
#include "script/engine/CwSMachine.h"
#include "script/extension/CwScriptExtDll.h"
#include "script/parser/CwSPrint.h"

namespace
{
constexpr std::uint32_t patience = 1000;

// Asked once for each engine.
struct Approval : CwSState
{
    std::optional<bool> isGranted;
};

bool isAccessDenied ()
{
    constexpr platform::ErrorCode accessDenied = 5, privilegeNotHeld = 1314;
    const platform::ErrorCode code = CuSysErrorCodeOf (CuMsgLines::Buffer (0).Peek ());
    return code == accessDenied || code == privilegeNotHeld;
}

bool isApproved (CwScript& engine)
{
    std::optional<bool>& isGranted = engine.State<Approval> ().isGranted;
    if (!isGranted)
        isGranted = engine.Program () && CwAdmService::IsAvailable () &&
                    CwAdmService::IsFileApproved (engine.Program ()->files.front ().path, patience);
    return *isGranted;
}

// The callbacks of the script, for functions that call them.
std::string declarationsOf (const CwSProgram& program)
{
    std::string text;
    for (const CwSLoadedFile& file : program.files)
        for (const CwSFunc* const function : file.lists.functions)
            if (function->isCallback)
                CwSPrint (text, *function);
    return text;
}

CwAdmService::Call::Library libraryOf (const CwSFuncDef& record, const CwSExtensions& extensions)
{
    const auto& function = static_cast<const CwSExtFunction&> (record);
    for (const auto& library : extensions.Libraries ())
        if (library->FindFunction (record.name) == &record)
            return {library->Path (), record.name, function.exportName ? function.exportName : "",
                    function.ownSignature.result.GetCode (), record.signature};
    return {};
}

bool addArgument (CwAdmService::Call& call, CwSValue value)
{
    value.UnwrapAll ();
    const std::string code = CwSTypeDesc::InitFromValue (value).GetCode ();
    const CuMsgSuppress quiet;
    if (value.IsGiven () && !CwSValue::ConvertToType (0, value, CwSType::String))
        return false;
    call.arguments.push_back ({code, value.IsGiven () ? std::string (value.GetString ()) : std::string ()});
    return true;
}
}

// After a call that has failed here. False where that failure stands.
bool CwSMachine::CallAgainByService (const CwSFuncDef& record, CwSCall& call)
{
    return !call.receiver && isAccessDenied () && isApproved (engine_) && CallByService (record, call);
}

// CALLZRP. Without the service the function is called here, like any other.
bool CwSMachine::CallPrivileged (const CwSFuncDef& record, CwSCall& call)
{
    CwScriptAdd& host = engine_.Host ();
    const auto run = [&]
    {
        if (!isApproved (engine_))
            return host.CallFunction (record, call);
        // The arguments are tested here first.
        CwSValue nothing;
        CwSCall test {call.engine, nullptr, call.arguments, call.count, true, nothing};
        const bool isTested = record.flags & CwSFuncDef::InLibrary || host.CallFunction (record, test);
        return isTested && CallByService (record, call);
    };
    return (host.CheckSystemAccess (record.flags & CwSFuncDef::Unrestricted, record.name) && run ()) ||
           ReportNested (Here ());
}

bool CwSMachine::CallByService (const CwSFuncDef& record, CwSCall& call)
{
    CwSMessage local = CwSMessage::Take ();
    CwAdmService::Call request {.function = record.name};
    for (std::size_t i = 0; i < call.count; ++i)
        if (!addArgument (request, call.arguments[i]))
        {
            std::move (local).Put ();
            return CuFail (14647,
                           {"Der Parameter #[*] der Funktion \"[*]\" kann nicht an den Dienst übergeben werden.",
                            "Parameter #[*] of function \"[*]\" cannot be handed to the service."},
                           i + 1, record.name);
        }
    if (record.flags & CwSFuncDef::CallsBack)
        request.declarations = declarationsOf (*engine_.program_);
    if (record.flags & CwSFuncDef::InLibrary)
        request.library = libraryOf (record, engine_.Host ().extensions);
    request.logFilter = engine_.logFilter;
    request.logFile = engine_.logFile;
    request.drives.drives = engine_.usedDriveMask;
    request.drives.AddPath (request.library.path);
    if (!CwAdmService::ZrpCall (request, patience))
    {
        const CwSMessage remote = CwSMessage::Take ();
        if (const int code = local.id; code != 0 || !local.text.empty ())
        {
            std::move (local).Put ();
            CuFail (0,
                    {"Der lokale Aufruf der Funktion wurde mit der folgenden Fehlermeldung beendet (Code [*]):",
                     "Local call of the function terminated with the following error message (Code [*]):"},
                    code);
        }
        CuFail (0, "[*]", remote.text);
        return CuFail (14647,
                       {"Der ZRP-Aufruf der Funktion \"[*]\" konnte nicht ausgeführt werden (Code [*]):",
                        "Could not perform ZRP call of function \"[*]\" (Code [*]):"},
                       record.name, remote.id);
    }
    engine_.endRequested_ = engine_.endRequested_ || request.isEndRequested;
    if (request.needsFinish)
        engine_.SetNeedsFinish (true);
    const auto type =
        request.resultCode.empty () ? std::optional (CwSTypeDesc ()) : CwSTypeDesc::InitFromCode (request.resultCode);
    if (!type)
        return false;
    if (type->Type () == CwSType::Void)
        return true;
    call.result.SetString (request.result);
    return type->SuitsText (request.result) && CwSValue::ConvertToType (ConvParseText, call.result, *type);
}
