// Failures are reported, not thrown: whoever fails adds a numbered line to the messages of its thread and returns
// false; callers add lines of their own on the way up; the outermost level reports everything once.
#pragma once

#include "base/CuStrBuf.h"

#include <array>
#include <cstdint>
#include <memory>

enum class CuMsgKind
{
    Message,
    Information,
    Debug,
    Warning,
    Error,
    Terminated
};

// The messages that a thread has collected, and how its reports are shown.
struct CuThreadContext
{
    static CuThreadContext& Get ();

    CuStrVar message; // the summary of the next report
    CuStrVar details; // the collected lines, newest first
    int messageId = 0;
    CuStrVar nested; // what was collected while quiet
    int nestedId = 0;
    int quietDepth = 0;
};

class CuMsgSink
{
public:
    // Where the calling thread's next message line goes.
    static CuStrBuf& Buffer (int id);

    // Forgets the lines collected so far.
    static void ClearError ();
};

// Adds one line to the calling thread's messages. Returns false, so that a failing routine can end with it:
//     return CuFail (10501, {"Fehler beim Öffnen von "[*]": [*]", "Couldn't open "[*]": [*]"}, name, CuSysError ("open"));
template <class... Arguments>
bool CuFail (int id, const CuText& pattern, Arguments&&... arguments)
{
    CuMsgSink::Buffer (id).AddLine (pattern, arguments...);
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
