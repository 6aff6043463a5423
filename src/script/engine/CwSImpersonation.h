// The user whom a script works as. He goes with the run of the script.
#pragma once

#include "files/CwImp.h"
#include "script/engine/CwScript.h"

struct CwSImpersonation : CwSState
{
    CwImp::Context context;
};
