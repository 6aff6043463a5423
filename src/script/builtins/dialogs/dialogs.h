// What the built-ins for dialogs share.
//
// A script has no windows; its host opens the dialogs. To add a dialog, give CwScriptAdd an operation for it, which
// asks the host that has the windows, and let CmScriptAdd carry it out: dialogs/CmScriptAddDialogs.cpp. Many settings
// go there as a struct from DialogArguments.h.
#pragma once

#include "script/builtins/common.h"
#include "script/builtins/dialogs/DialogArguments.h"

// Whether somebody is there to answer; false after a message.
bool CwSCanAsk (const CwScript& engine);

// An argument that means something else when it is empty than when it is left out.
CwSOptionalText CwSGivenText (const CwSCall& call, std::size_t i);

// A container argument, null when it is left out.
template <class Object>
const Object* CwSGiven (const CwSCall& call, std::size_t i)
{
    return call.Has (i) ? &call[i].Get<Object> () : nullptr;
}
