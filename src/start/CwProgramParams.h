// What the command line of this program can hold: the definition, and configuration values for its script.
//
// A new option is a row at the end of the list, since values without names are taken in its order, and is read by its
// name. Help and the export of the options know it then.
#pragma once

#include "script/loading/CuNameValueParser.h"
#include "start/CuCmdLine.h"

#include <vector>

struct CwProgramParams
{
    CwProgramParams ();

    CuCmdLineParam& Definition () noexcept { return params[0]; }
    CuNameValueParser::Parameters Configuration () const; // as far as given

    std::vector<CuCmdLineParam> params;
};

extern const CuText CwProgramDescription;
