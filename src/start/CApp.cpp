#include "start/CApp.h"

#include "archive/CuArc.h"
#include "base/CuDelayCallback.h"
#include "base/CuModuleInfo.h"
#include "files/CuDrive.h"
#include "files/CuDriveTree.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "plan/CDataExt.h"
#include "platform/atExit.h"
#include "platform/desktop/screenPart.h"
#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/files/output.h"
#include "platform/memory.h"
#include "platform/names.h"
#include "platform/programs/process.h"
#include "platform/signals.h"
#include "report/CuConsole.h"
#include "report/CuScreenPart.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "start/CwMainScriptAdd.h"
#include "start/CwProgramParams.h"
#include "system/CuOsVersion.h"
#include "system/CuSystemDirs.h"
#include "text/CuSplitPath.h"

namespace
{
// What the program ends with when a step of the run has failed.
enum ExitCode : std::uint32_t
{
    Good = 0,
    BadCommandLine = 1,
    NoArchivePath = 4,
    CannotLoad = 5,
    NoScriptPath = 6,
    NoSuchFile = 7,
    MainFailed = 8,
    CannotCleanUp = 10,
    NothingNamed = 11,
    CannotUnpack = 12,
    CannotEnter = 13,
    BadHelp = 14,
    NoProgressWindow = 15,
    BadConfiguration = 16
};

constexpr CuText cannotStart {"Das Programm kann nicht starten.", "The program cannot start."};

constexpr std::uint32_t packedVersion =
    CuProgramVersion.major << 24 | CuProgramVersion.minor << 16 | CuProgramVersion.build << 8;

// In a window where the user has a display; where not, the sink writes to the console.
bool showReport (CuWindowId owner, std::string_view header, std::string_view body, CuMsgKind kind)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    return screen && screen->showReport (owner, header, body, kind);
}

void setHeadline (const CuText& text)
{
    CuThreadContext::Get ().message.Assign (CuPickText (text));
}

void setUpMessages ()
{
    CuMsgSink::SetProgram (CuProgramVersion.name, packedVersion);
    CuMsgSink::SetContactLine (
        {"Bitte wenden Sie sich an Ihren Systembetreuer.", "Please contact your system administrator."});
    CuMsgSink::SetDisplayAll (false);
    for (const CuMsgKind kind : {CuMsgKind::Information, CuMsgKind::Warning, CuMsgKind::Error, CuMsgKind::Terminated})
        CuMsgSink::SetDisplay (kind, true);
    CuMsgSink::SetDisplayCallback (showReport);
}

// The command line has added one to a name that had none.
std::string withoutExtension (const std::string& path)
{
    return path.substr (0, path.size () - CuStuff::GetExtension (path).value_or ("").size () - 1);
}

bool checkExists (const std::string& definition)
{
    if (CuDrive::FileExists (definition))
        return true;
    for (const std::string& named : {definition, withoutExtension (definition)})
        if (CuDrive::DirExists (named))
            CuFail (0,
                    {"\"[*]\" ist ein Verzeichnis. Bitte geben Sie eine Datei an.",
                     "\"[*]\" is a directory. Please specify a file."},
                    named);
    if (CuStuff::SplitDirFile (definition).file.starts_with ('-')) // "--help"
        CuFail (0, {"Schalter beginnen hier mit \"/\"; \"/?\" erklärt sie alle.",
                    "Switches begin with \"/\" here; \"/?\" explains them all."});
    if (!platform::fileInfo ({definition}) && platform::lastError () == platform::error::accessDenied)
        CuFail (0, "[*]", CuSysError ());
    return CuFail (0,
                   {"Die Wizard-Definitionsdatei \"[*]\" mit der Hauptfunktion des Programm existiert nicht.",
                    "Could not locate the wizard control file \"[*]\" with the program's main entry point."},
                   definition);
}

// Settings that go elsewhere without a word would be lost with the container that they were meant to outlive.
bool checkHome ()
{
    const auto home = platform::unsafeHome ();
    if (!home)
        return true;
    const std::string weak = platform::fromHostText (home->weak);
    if (weak.empty ())
        CuFail (0, {"Das Verzeichnis kann nicht untersucht werden.", "The directory cannot be examined."});
    else if (home->owner.empty ())
        CuFail (0,
                {"Jeder darf in \"[*]\" schreiben. Nehmen Sie anderen dieses Recht (chmod o-w), oder nennen Sie ein "
                 "anderes Verzeichnis.",
                 "Everybody may write to \"[*]\". Take this right away from others (chmod o-w), or name another "
                 "directory."},
                weak);
    else
        CuFail (
            0,
            {"\"[*]\" gehört \"[*]\". Starten Sie das Programm als dieser Benutzer, oder nennen Sie ein Verzeichnis, "
             "das root gehört.",
             "\"[*]\" belongs to \"[*]\". Start the program as this user, or name a directory that belongs to root."},
            weak, platform::fromHostText (home->owner));
    return CuFail (
        0,
        {"VELANTIS_HOME nennt das Verzeichnis \"[*]\", in dem andere die Einstellungen des Administrators ändern "
         "könnten.",
         "VELANTIS_HOME names the directory \"[*]\", where others could change the administrator's settings."},
        platform::fromHostText (home->named));
}

// Where an archive is unpacked; empty without one.
std::string& unpackedTo ()
{
    static std::string& only = *new std::string; // for the exit
    return only;
}

bool removeUnpacked ()
{
    const std::string directory = std::exchange (unpackedTo (), {});
    return directory.empty () || CuDrive::DeleteTree (directory);
}
}

CApp& CApp::Get ()
{
    static CApp app;
    return app;
}

int CApp::Run (std::span<char* const> arguments)
{
    platform::openMissingStreams ();
    setUpMessages ();
    platform::prepareHeap ();
    platform::keepScreenPart ();
    platform::finishDelayedMoves ();

    std::uint32_t failure = RunDefinition (arguments);
    const platform::ErrorCode printFailure = CuStuff::PrintFailure ();
    platform::onStopRequest (nullptr); // a report that waits in a window goes at once
    if (const int stopped = platform::stopCode (); stopped != 0)
        return stopped;
    // A script goes on with its work on a full disk, so this is told at the end.
    if (failure == Good && printFailure != platform::error::none)
    {
        CuFail (0, {"Die Ausgabe ist nicht vollständig: [*]", "The output is not complete: [*]"},
                CuSysError (printFailure, ""));
        failure = MainFailed;
    }
    if (failure != Good)
    {
        if (failure != BadCommandLine && failure != BadConfiguration)
            setHeadline ({"Bei der Ausführung des Programms ist ein Fehler aufgetreten.",
                          "An error occurred during execution of the program."});
        CuMsgSink::Report (0, CuMsgKind::Error, static_cast<int> (failure), failure);
    }
    const std::uint32_t code = CuThreadContext::Get ().exitCode;
    platform::tellExitCode (code);
    return code == CuCmdLine::OptionsExported ? 0 : CuExitStatus (code);
}

// Gives what the run has failed with; its messages wait to be reported.
std::uint32_t CApp::RunDefinition (std::span<char* const> arguments)
{
    const auto program = platform::ownProgram ();
    if (!program)
    {
        const CuSysError failure ("GetModuleFileName");
        CuFail (0, {"\"/proc\" fehlt. Ein Administrator kann es einhängen: mount -t proc proc /proc",
                    "\"/proc\" is missing. An administrator can mount it: mount -t proc proc /proc"});
        CuFail (11428,
                {"Der Pfadname des aktuellen Programms kann nicht ermittelt werden: [*]",
                 "Couldn't determine the program's path name: [*]"},
                failure);
        setHeadline (cannotStart);
        return BadCommandLine;
    }
    CwProgramParams parameters;
    CuCmdLine commandLine (parameters.params, *program, CwProgramDescription);
    const CuCmdLine::Result parsed = commandLine.Parse (commandLine.FromHost (arguments));
    if (parsed == CuCmdLine::Result::Invalid || !CuReportOsError ())
    {
        setHeadline ({"Die Kommandozeile ist fehlerhaft:", "Invalid command line:"});
        return BadCommandLine;
    }
    if (parsed == CuCmdLine::Result::Answered)
        return Good;
    if (!checkHome ())
    {
        setHeadline (cannotStart);
        return BadConfiguration;
    }

    programDirectory_ = CuStuff::SplitDirFile (*program).directory;
    std::string definition = parameters.Definition ().value;
    if (!parameters.Definition ().isGiven)
        if (const std::uint32_t failure = FindDefinition (*program, definition); failure != Good)
            return failure;
    CuNameValueParser configuration;
    if (!configuration.Parse (parameters.Configuration (), definition))
    {
        setHeadline ({"Bei der Übernahme der beim Aufruf angegebenen Konfigurationswerte ist ein Fehler aufgetreten.",
                      "An error occurred when reading the configuration values specified for the call."});
        return BadConfiguration;
    }
    configuration_ = configuration.Values ();

    platform::onStopRequest (CwScript::Interrupt);
    const bool isArchive = CuArc::IsArchive (definition);
    const auto path = CuPath::FullPathWide (definition);
    if (!path)
        return isArchive ? NoArchivePath : NoScriptPath;
    if (!checkExists (*path))
        return NoSuchFile;
    if (!isArchive)
        return RunScript (*path);

    const std::string directory = CuPath::MakeTempName (CuTempName::InTempDir | CuTempName::Create |
                                                        CuTempName::Directory | CuTempName::Passing);
    unpackedTo () = directory;
    platform::callAtExit ([] { removeUnpacked (); }); // when the script or a failure ends the program in the middle
    std::uint32_t failure = Unpack (*path, directory);
    if (failure == Good)
        failure = RunScript (CuFormat ("[*][*]", directory, CuPathPiece {"Velantis.qtz"}));
    const bool hasLeft = CuStuff::SetCurrentDirectory (programDirectory_, 10), isRemoved = removeUnpacked ();
    return failure == Good && !(hasLeft && isRemoved) ? CannotCleanUp : failure;
}

// The one beside the program, under its name.
std::uint32_t CApp::FindDefinition (std::string_view program, std::string& definition) const
{
    const std::string first = CuStuff::SetExtension (program, "qjn", true),
                      second = CuStuff::SetExtension (program, "qtz", true);
    for (const std::string& candidate : {first, second})
        if (CuDrive::FileExists (candidate))
        {
            definition = candidate;
            return Good;
        }
    CuFail (11,
            {"Das Programm wurde ohne Kommandozeilenparameter aufgerufen, und keine der möglichen "
             "Wizard-Definitionsdateien wurde gefunden (\"[*]\" oder \"[*]\").",
             "The program was called without command line parameters, and none of the possible wizard definition "
             "files could be located (\"[*]\" or \"[*]\")."},
            second, first);
    return NothingNamed;
}

std::uint32_t CApp::Unpack (std::string_view archive, std::string_view directory)
{
    const CuScreenPart* const screen = CuScreenPart::Get ();
    std::unique_ptr<CuDelayCallback> progress;
    if (screen)
    {
        progress = screen->showProgress (CuPickText ({"Wizard wird vorbereitet", "Wizard is prepared"}));
        if (!progress)
            return NoProgressWindow;
    }
    if (!CuArc::Extract (archive, directory, nullptr, nullptr, nullptr, progress.get ()))
        return CannotUnpack;
    if (!CuStuff::SetCurrentDirectory (directory, 13))
        return CannotEnter;
    CDataExt::ArchivePath () = archive;
    return Good;
}

std::uint32_t CApp::RunScript (const std::string& script)
{
    const std::string directory = CuStuff::SplitDirFile (script).directory;
    const bool hasHelp = help_.LoadIndex (CuStuff::SetExtension (script, "hlp", true));
    help_.SetVariable ("ExeDir", programDirectory_);
    help_.SetVariable ("MainDir", directory);
    const std::string& archive = CDataExt::ArchivePath ();
    help_.SetVariable ("ArchiveDir", archive.empty () ? directory : CuStuff::SplitDirFile (archive).directory);
    CuThreadContext& messages = CuThreadContext::Get ();
    const int helpId = std::exchange (messages.messageId, 0);
    const std::string helpFailure = messages.details.Detach ();

    CwMainScriptAdd host (configuration_);
    CDataExt wizard; // so that Main can open it
    wizard.running.set (static_cast<std::size_t> (WizardEntry::Main));
    host.extensions.Attach (wizard);
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    if (!engine.LoadScriptFile (script, program))
        return CannotLoad;
    const CwSFuncCall* const call = engine.ParseFuncCall ("Main ()");
    if (!call || !engine.RunFunction (program, *call))
    {
        messages.waitsForNobody = engine.IsSilent ();
        CuFail (0,
                {"Beim Aufruf der Funktion \"[*]\" des Skriptes \"[*]\" ist ein Fehler aufgetreten.",
                 "An error occurred in function \"[*]\" of the script \"[*]\"."},
                "Main", script);
        return MainFailed;
    }
    if (hasHelp)
        return Good;
    // The script works without its help, so this is told at the end.
    CuMsgSink::Buffer (helpId).AddLine ("[*]", helpFailure);
    return BadHelp;
}

// ---- Help

void CApp::ShowHelpTopic (CuWindowId owner, std::string_view topic)
{
    if (isHelpCaptured_)
        capturedTopic_ = topic;
    else
        help_.ShowTopic (owner, topic);
}

std::optional<std::string> CApp::SetHelpCapture (bool on)
{
    isHelpCaptured_ = on;
    return std::exchange (capturedTopic_, std::nullopt);
}
