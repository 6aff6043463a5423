// Lets a callback of the script decide what a registry mapping does with a key or a value.
//
// The script gets a structure with what is about to be written, and answers by changing its members: an empty name
// leaves the key or the value out.
#pragma once

#include "script/engine/CwScript.h"
#include "settings/CwRegMapping.h"

class CwScriptMappingCB
{
public:
    // The second argument of the callback is whatever the caller hands on; its object is shared.
    CwScriptMappingCB (CwScript& engine, CwSValue argument);

    // A CwReg::MappingCallback. What fails is reported, and the answer then is not ok.
    void operator() (CwRegMapRequest& request);

private:
    bool Ask (CwRegMapRequest& request);
    void Fill (const CwRegMapRequest& request);
    bool Read (CwRegMapRequest& request) const;

    CwScript& engine_;
    CwSValue arguments_[2]; // the structure, which is used again and again, and the caller's value
};
