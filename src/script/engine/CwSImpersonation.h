// The user whom a script works as. He goes with the run of the script.
#pragma once

#include "script/engine/CwScript.h"
#include "system/CwImp.h"

struct CwSImpersonation : CwSState
{
    CwImp::Context context;
};
