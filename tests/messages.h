// What the calling thread has reported, for tests of failures.
#pragma once

#include "report/CuMsgSink.h"

// The lines collected so far, newest first; they are forgotten.
inline std::string takeMessages ()
{
    std::string text (CuThreadContext::Get ().details.Peek ());
    CuMsgSink::ClearError ();
    return text;
}
