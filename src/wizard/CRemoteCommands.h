// What other programs can do in a wizard, each command with its number, and how it is answered.
#pragma once

#include "base/CuMemFmt.h"

#include <cstdint>

class CDlg;

namespace CRemoteCommands
{
enum Command : std::uint16_t
{
    Activate,
    Reset,
    ChooseValue,
    ChooseAction,
    Back,
    Next,
    SetValues,
    GetPage,
    GetValues
};

// Why a command was not carried out.
enum class Refusal : std::uint16_t
{
    None = 0,
    UserIsBusy = 5,
    WrongState = 6,
    UserDenied = 7,
    NoRemoteControl = 9,
    NoReadAccess = 10
};

// An answer without data.
void PutResult (CuMemFmt& answer, Refusal refusal);

// What the thread has collected, which is forgotten.
void PutError (CuMemFmt& answer);

// On the GUI thread. The request stands behind its number.
void CarryOut (CDlg& dialog, std::uint16_t command, CuMemFmt& request, CuMemFmt& answer);
}
