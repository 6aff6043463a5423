// What the command line of this program can hold: the definition, and configuration values for its script.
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
