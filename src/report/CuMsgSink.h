// Reports what a thread has collected (base/CuFail.h).
//
// A report is shown, appended to the log files and, for the kind Terminated, ends the program. Who shows it is decided
// above this room: until a display callback is set, and where it has no screen, reports go to standard error.
#pragma once

#include "base/CuFail.h"
#include "report/CuExit.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// The number of a window as scripts know it; 0 is none.
using CuWindowId = std::uint32_t;

class CuMsgSink : public CuMsgLines
{
public:
    // False where nothing can be shown.
    using Display =
        std::function<bool (CuWindowId owner, std::string_view header, std::string_view body, CuMsgKind kind)>;

    // Reports what the calling thread has collected, under its summary (CuThreadContext::message). An exit code other
    // than 0 becomes that of the thread. Does not return for the kind Terminated.
    static void Report (CuWindowId owner, CuMsgKind kind, int code, std::uint32_t exitCode);

    // A report of its own that nobody has to answer, whatever the thread has collected: on standard error and in the
    // logs.
    static void ReportAside (CuMsgKind kind, int messageId, std::string_view text);

    // The exit code of the main thread is that of the program. A terminating thread keeps its own unless forced.
    static void SetExitCode (std::uint32_t code, bool force = false);

    // For the start of the program, before there are other threads. The version has one byte each for its major, minor
    // and build number, from the highest byte down.
    static void SetProgram (std::string_view name, std::uint32_t packedVersion);
    static void SetContactLine (const CuText& text);
    static void SetDisplay (CuMsgKind kind, bool on);
    static void SetDisplayAll (bool on);
    static void SetDisplayCallback (Display display);

    // Tells authors, who look into the log, what is not for the people at the screen. Each text is written once.
    static void NoteForAuthors (std::string_view text);
    static bool HasLog ();

    // Replaces the log files that the settings name. Without a second name, the setting for it counts.
    static bool OpenLogs (std::string_view name, std::string_view secondName = {});
};
