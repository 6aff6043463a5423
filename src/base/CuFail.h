// Failures are collected, not thrown: whoever fails adds a numbered line to the messages of its thread and returns
// false; callers add lines of their own on the way up; the outermost level reports everything once, see
// report/CuMsgSink.h.
#pragma once

#include "base/CuThreadContext.h"

// The lines of the calling thread.
class CuMsgLines
{
public:
    // Where the next one goes.
    static CuStrBuf& Buffer (int id);

    // Forgets the lines collected so far.
    static void ClearError ();

    // Ends a quiet phase that has no CuMsgSuppress.
    static void EndQuiet ();
};

// Adds one line to the calling thread's messages. Returns false, so that a failing routine can end with it:
//     return CuFail (10501, {"Fehler beim Öffnen von "[*]": [*]", "Couldn't open "[*]": [*]"}, name, CuSysError ("open"));
// Scripts read the number (LASTERRORNUM) and people quote it; of several lines, the last that has one counts. Failures
// of built-in functions that nobody has to tell apart share 14761. 0 is for a line that only explains another one.
template <class... Arguments>
bool CuFail (int id, const CuPattern<Arguments...>& pattern, Arguments&&... arguments)
{
    CuMsgLines::Buffer (id).AddLine (pattern, arguments...);
    return false;
}

// While one is alive, the failures that this thread provokes are kept apart and dropped.
class CuMsgSuppress
{
public:
    CuMsgSuppress ();
    ~CuMsgSuppress ();
    CuMsgSuppress (const CuMsgSuppress&) = delete;
    CuMsgSuppress& operator= (const CuMsgSuppress&) = delete;
};
