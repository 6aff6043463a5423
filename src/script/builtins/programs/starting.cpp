// Starting other programs, and waiting.
#include "base/CuFail.h"
#include "files/CuFindExecutable.h"
#include "network/CuHttpUrl.h"
#include "platform/desktop/guiThread.h"
#include "platform/signals.h"
#include "programs/CuOpenFile.h"
#include "programs/CuProcess.h"
#include "script/builtins/common.h"

namespace
{
// The numbers are part of what scripts pass in, so they must stay as they are; startFlags
// translates them for CuStuff.
enum ScriptFlags : std::uint32_t // as scripts know them
{
    NoWait = 1,
    ShowConsole = 2,
    DontComplain = 4,
    InterpreterCommand = 8,
    Directly = 16
};

// The first three flags are turned round, since scripts name the exception and CuStuff names the
// behaviour. So 0 gives StartWait, StartHidden and StartCheckExitCode, while 5 (NoWait and
// DontComplain) leaves just StartHidden.
unsigned startFlags (std::uint32_t flags)
{
    using namespace CuStuff;
    return (flags & NoWait ? 0u : StartWait) | (flags & ShowConsole ? 0u : StartHidden) |
           (flags & DontComplain ? 0u : StartCheckExitCode) |
           (flags & InterpreterCommand ? StartInterpreterText : 0u) | (flags & Directly ? StartDirectly : 0u);
}
}

bool Func_Execute (CwSCall& call)
{
    call.result.SetInteger (0);
    const std::string program = CwSPath (call, 0);
    // Each argument is read only if the one before was valid, so testing the last one,
    // timeoutCode, covers all three.
    const auto flags = call.UInt32 (2), timeout = flags ? call.UInt32 (3) : std::nullopt;
    const auto timeoutCode = timeout ? call.Int32 (4) : std::nullopt;
    if (!timeoutCode || call.checkOnly)
        return timeoutCode.has_value ();
    // For an interpreter command the text goes on as the script wrote it, because the path made
    // from it above would change the command.
    const bool isCommand = *flags & InterpreterCommand; // which is no path
    const CuStuff::StartResult result = CuStuff::StartProcess (
        isCommand ? call.Text (0) : program, call.Text (1), startFlags (static_cast<std::uint32_t> (*flags)),
        {static_cast<std::uint32_t> (*timeout), static_cast<std::uint32_t> (*timeoutCode)});
    // The exit code is handed over even if the start counts as failed, so the script can still
    // look at it.
    call.result.SetInteger (result.exitCode);
    return result.succeeded;
}

bool Func_FindExe (CwSCall& call)
{
    call.result.SetString ("");
    const std::string name = CwSPath (call, 0);
    return call.checkOnly ||
           call.Return (CuStuff::FindExecutable (name, CuStuff::FindOwnFirst | CuStuff::FindQuietly));
}

bool Func_ShellExecute (CwSCall& call)
{
    const std::string file = CwSPath (call, 0);
    // A name with "://" in it is treated as a URL, and its password is hidden before it gets into
    // the message. A plain path is shown unchanged.
    return call.checkOnly || CuStuff::OpenFile (file) ||
           CuFail (14662, {"Fehler beim Öffnen der Datei \"[*]\": [*]", "Couldn't open file \"[*]\": [*]"},
                   file.find ("://") == file.npos ? file : CuStuff::HideUrlPassword (file),
                   CuSysError ("ShellExecute"));
}

// A request to end the program ends it too.
bool Func_Sleep (CwSCall& call)
{
    const auto duration = call.UInt32 (0);
    if (!duration || call.checkOnly)
        return duration.has_value ();
    constexpr std::int64_t forEver = 0xFFFFFFFF;
    // The largest 32-bit number means no time limit. Messages are handled during the wait, and the
    // call succeeds whether the time ran out or the program is to end.
    platform::waitPumping (platform::stopRequest (), *duration == forEver
                                                         ? std::nullopt
                                                         : std::optional (static_cast<std::uint32_t> (*duration)));
    return true;
}
