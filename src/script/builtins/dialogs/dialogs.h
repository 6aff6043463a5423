// What the built-ins for dialogs share.
//
// A script has no windows; its host opens the dialogs. To add a dialog, give CwSWindows an operation for it, and let
// CmScriptAdd carry it out: dialogs/CmScriptAddDialogs.cpp. Many settings go there as a struct from DialogArguments.h.
#pragma once

#include "script/builtins/common.h"
#include "script/builtins/dialogs/DialogArguments.h"

// Whether somebody is there to answer; false after a message.
bool CwSCanAsk (const CwScript& engine);

// The windows in which a script asks somebody; null after a message.
CwSWindows* CwSAsk (CwScript& engine);

// Those in which it only shows something, so that it goes on without them: null, and no message.
CwSWindows* CwSShow (CwScript& engine);

// The button that was pressed.
std::optional<int> CwSShowMessage (CwScript& engine, const CwSWindows::Message& message);
