#include "start/CwMainScriptAdd.h"

#include "report/CuScreenPart.h"
#include "script/value/CwSMap.h"

CwSWindows* CwMainScriptAdd::Windows ()
{
    if (!screen_)
        if (const CuScreenPart* const part = CuScreenPart::Get ())
            screen_ = part->makeScriptHost (*this);
    if (!screen_)
        CuScreenPart::TellFailure ();
    return WindowsSoFar ();
}

CwSWindows* CwMainScriptAdd::WindowsSoFar ()
{
    return screen_ ? screen_->Windows () : nullptr;
}

// ---- Configuration

std::optional<std::string> CwMainScriptAdd::GetConfigVar (std::string_view name)
{
    auto value = configuration_.Get (name);
    if (!value)
        CuFail (14761, {"Undefinierte Variable \"[*]\"", "Undefined variable \"[*]\""}, name);
    return value;
}

bool CwMainScriptAdd::GetConfigList (CwSMap& result, std::uint32_t flags)
{
    constexpr std::uint32_t fromCommandLine = 2;
    result.Clear ();
    if (flags & fromCommandLine)
        for (const auto& [name, value] : configuration_)
            result.SetString (name, value);
    return true;
}

// ---- Calls

bool CwMainScriptAdd::CallFunction (const CwSFuncDef& record, CwSCall& call)
{
    if (screen_)
        return screen_->CallFunction (record, call);
    const bool isDone = CwScriptAdd::CallFunction (record, call);
    if (screen_ && call.engine) // it has opened the first window
        screen_->OnFunctionDone (*call.engine);
    return isDone;
}

void CwMainScriptAdd::OnStatementDone ()
{
    if (screen_)
        screen_->OnStatementDone ();
}
