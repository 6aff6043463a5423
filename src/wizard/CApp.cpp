/*
 * Takes the script named on the command line through to its function Main and turns the outcome
 * into an exit status. Run sets up the message sink and the stop handler first, then RunScript
 * checks the path and runMain loads and calls the script. A step that fails hands its ExitCode
 * back up, and Run reports it in one place. The status returned is read from the platform's stop
 * code or the thread context, not straight from that ExitCode.
 */
#include "wizard/CApp.h"

#include "base/CuModuleInfo.h"
#include "base/CuMsgSink.h"
#include "base/CuScreenPart.h"
#include "files/CuPath.h"
#include "platform/files.h"
#include "platform/names.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "script/engine/CwScript.h"

#include <cstdint>
#include <string>

namespace
{
// What the program ends with when a step of the run has failed.
enum ExitCode : std::uint32_t
{
    Good = 0,
    CannotLoad = 5,
    NoFullPath = 6,
    NoSuchFile = 7,
    MainFailed = 8,
    NothingNamed = 11
};

// One byte for each part, with the lowest left at zero: 2.5.7 gives 0x02050700. A minor or build
// number above 255 would spill into its neighbour.
constexpr std::uint32_t packedVersion =
    CuProgramVersion.major << 24 | CuProgramVersion.minor << 16 | CuProgramVersion.build << 8;

// In a window where the user has a display; where not, the sink writes to the console.
bool showReport (CuWindowId owner, std::string_view header, std::string_view body, CuMsgKind kind)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    return screen && screen->showReport (owner, header, body, kind);
}

std::uint32_t runMain (const std::string& script)
{
    CwScript engine;
    CwSProgram program;
    if (!engine.LoadScriptFile (script, program))
        return CannotLoad;
    const CwSFuncCall* const call = engine.ParseFuncCall ("Main ()");
    if (call && engine.RunFunction (program, *call))
        return Good;
    CuFail (0,
            {"Beim Aufruf der Funktion \"[*]\" des Skriptes \"[*]\" ist ein Fehler aufgetreten.",
             "An error occurred in function \"[*]\" of the script \"[*]\"."},
            "Main", script);
    return MainFailed;
}
}

std::uint32_t CApp::RunScript (std::span<char* const> arguments)
{
    // The first argument is read below, so an empty span has to leave before that.
    if (arguments.empty ())
    {
        CuFail (11, {"Das Programm wurde ohne Kommandozeilenparameter aufgerufen.",
                     "The program was called without command line parameters."});
        return NothingNamed;
    }
    const auto path = CuPath::FullPathWide (platform::programPath (arguments[0]));
    if (!path)
        return NoFullPath;
    const auto info = platform::fileInfo (*path);
    // A directory counts as a missing file. The null test comes first because attributes can only
    // be read from an info that exists.
    if (!info || info->attributes & platform::attribute::directory)
    {
        CuFail (0,
                {"Die Wizard-Definitionsdatei \"[*]\" mit der Hauptfunktion des Programm existiert nicht.",
                 "Could not locate the wizard control file \"[*]\" with the program's main entry point."},
                *path);
        return NoSuchFile;
    }
    return runMain (*path);
}

int CApp::Run (std::span<char* const> arguments)
{
    CuMsgSink::SetProgram ("Velantis", packedVersion);
    CuMsgSink::SetContactLine (
        {"Bitte wenden Sie sich an Ihren Systembetreuer.", "Please contact your system administrator."});
    // Everything goes off first and the four wanted kinds come on after it; the other way round
    // they would be lost.
    CuMsgSink::SetDisplayAll (false);
    for (const CuMsgKind kind : {CuMsgKind::Information, CuMsgKind::Warning, CuMsgKind::Error, CuMsgKind::Terminated})
        CuMsgSink::SetDisplay (kind, true);
    CuMsgSink::SetDisplayCallback (showReport);
    platform::onStopRequest (CwScript::Interrupt);

    if (const std::uint32_t code = RunScript (arguments); code != Good)
    {
        CuThreadContext::Get ().message.Assign (
            CuPickText ({"Bei der Ausführung des Programms ist ein Fehler aufgetreten.",
                         "An error occurred during execution of the program."}));
        CuMsgSink::Report (0, CuMsgKind::Error, static_cast<int> (code), code);
    }
    // A stop request wins over the exit code in the thread context, and tellExitCode is then not
    // called.
    if (const int stopped = platform::stopCode (); stopped != 0)
        return stopped;
    const std::uint32_t code = CuThreadContext::Get ().exitCode;
    platform::tellExitCode (code);
    return CuExitStatus (code);
}
