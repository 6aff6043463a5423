#include "wizard/CRemoteThread.h"

#include "base/CuFail.h"
#include "files/CuFileInfo.h"
#include "platform/desktop/guiThread.h"
#include "platform/desktop/screenPart.h"
#include "settings/CuSettings.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuWindow.h"
#include "wizard/CDlg.h"
#include "wizard/CRemoteCommands.h"

#include <QApplication>

#include <algorithm>

using namespace CRemoteCommands;

namespace
{
constexpr std::uint32_t protocol = 1;
constexpr int serverId = 132, clientId = 134;

std::string pipeName (const WizardConfig& config)
{
    if (config.remote == WizardConfig::Remote::No)
        return "Velantis " + platform::displayName (); // one for all at the same display
    std::string name = "Velantis." + config.programId;
    std::ranges::replace (name, '\\', '.');
    return name;
}

bool send (CuPipe& pipe, int id, CuMemFmt& message)
{
    return pipe.WriteU32 (protocol) && pipe.SendFrame (id, CuBuiltinKey (CuKey::Remote), message);
}

// Gives the name of the chunk, which is then open.
std::optional<std::string> receive (CuPipe& pipe, int id, CuMemFmt& message)
{
    const auto version = pipe.ReadU32 ();
    std::string name;
    std::uint32_t chunkVersion = 0;
    const bool ok = version && CuStuff::CheckFileVersion ("Velantis", *version, protocol, protocol, id) &&
                    pipe.ReceiveFrame (id, CuBuiltinKey (CuKey::Remote), message, name, chunkVersion) &&
                    message.OpenChunk (id, name, 1, 1, chunkVersion);
    return ok ? std::optional (name) : std::nullopt;
}
}

CRemoteThread::CRemoteThread (CDlg& dialog, const WizardConfig& config)
    : dialog_ (dialog),
      window_ (platform::idOf (&dialog)),
      pipe_ (pipeName (config)),
      mode_ (config.remote),
      thread_ ([this] (const CwStopSignal& stop) { return Serve (stop); })
{
}

CRemoteThread::Started CRemoteThread::Start ()
{
    if (!thread_.Start ())
        return Started::Failed;
    switch (created_.get_future ().get ())
    {
    case CuPipeServer::Status::Created: return Started::Serving;
    case CuPipeServer::Status::Busy: return Started::OtherIsOpen;
    default: return Started::NoPipe;
    }
}

// ---- On its own thread

bool CRemoteThread::Serve (const CwStopSignal& stop)
{
    CuPipeServer server (pipe_);
    const CuPipeServer::Status status = server.Create (&stop.Event ());
    created_.set_value (status);
    if (status == CuPipeServer::Status::Busy ||
        (status == CuPipeServer::Status::Failed && mode_ == WizardConfig::Remote::No))
    {
        CuMsgLines::ClearError ();
        return true;
    }
    while (status == CuPipeServer::Status::Created)
    {
        const CuPipeServer::Client client = server.Connect ();
        if (client == CuPipeServer::Client::Stopped)
            return true;
        if (client == CuPipeServer::Client::Failed)
            break;
        if (Answer (server))
            continue;
        server.Disconnect (); // the other side shall not wait until somebody has read the warning
        if (stop.Requested ())
            return true;
        CuFail (0, {"Bei der Kommunikation mit einem externen Steuerprogramm ist ein Fehler aufgetreten.",
                    "An error occurred during communication with a remote control program."});
        Warn (stop);
    }
    CuFail (0, {"Die Schnittstelle zur externen Steuerung des Wizards konnte nicht initialisiert werden.",
                "Could not initialize the interface for remote control."});
    Warn (stop);
    return true;
}

bool CRemoteThread::Answer (CuPipeServer& client)
{
    CuMemFmt request, answer;
    std::uint32_t timeout = 0;
    std::uint16_t command = 0;
    if (!receive (client, serverId, request) || !request.GetU32 (serverId, timeout) ||
        !request.GetU16 (serverId, command))
        return false;

    if (command == Activate)
    {
        platform::postGui (
            [window = window_]
            {
                QWidget* wizard = platform::windowOf (window);
                if (wizard && !wizard->isVisible ()) // it still starts, and may ask for a login
                    wizard = QApplication::activeModalWidget ();
                if (wizard)
                    CuStuff::AlertWindow (*wizard, CuStuff::AlertForceForeground);
            });
        PutResult (answer, Refusal::None);
    }
    else if (mode_ != WizardConfig::Remote::Full)
        PutResult (answer, Refusal::NoRemoteControl);
    else
    {
        const bool isLimited = static_cast<std::int32_t> (timeout) > 0;
        const UiDialog::Wish wish = UiDialog::askWhenIdle (
            window_, [&] { CarryOut (dialog_, command, request, answer); },
            isLimited ? std::optional (timeout) : std::nullopt);
        if (wish == UiDialog::Wish::TakenBack)
            PutResult (answer, Refusal::UserIsBusy);
        else if (wish == UiDialog::Wish::Refused)
            PutResult (answer, Refusal::WrongState);
    }
    return send (client, serverId, answer);
}

// The box goes when the wizard closes.
void CRemoteThread::Warn (const CwStopSignal& stop)
{
    const CuThreadContext& context = CuThreadContext::Get ();
    const std::string text =
        CuFormat ({"In der Schnittstelle zur externen Steuerung des Wizards ist ein Fehler "
                   "aufgetreten.\nCode: [*]\nMeldung: [*]",
                   "An error occurred in the remote control interface.\nCode: [*]\nMessage: [*]"},
                  context.messageId, context.details.Peek ());
    CuMsgLines::ClearError ();
    CwMsgBox::Options options;
    options.isToClose = [&] { return isClosing_ || stop.Requested (); };
    CwMsgBox::Show (nullptr, "Velantis", text, CwMsgBox::Warning, options);
}

// ---- The other side, for the second wizard

CRemoteThread::Other CRemoteThread::ActivateOther (const WizardConfig& config)
{
    constexpr int patience = 500;
    constexpr std::uint32_t patienceOfOther = 100, silence = 5000;
    CuPipeClient other (pipeName (config), {}, false, silence);
    CuPipeClient::Status status;
    {
        const CuMsgSuppress quiet;
        status = other.Connect (0); // a wizard that is not there needs no time
    }
    if (status == CuPipeClient::Status::Busy)
        status = other.Connect (patience);
    if (status == CuPipeClient::Status::Busy)
        return Other::Failed;
    if (status != CuPipeClient::Status::Connected) // nobody is there, or nobody can look
    {
        CuMsgLines::ClearError ();
        return Other::None;
    }

    CuMemFmt request, answer;
    request.BeginChunk ("Cmd");
    request.PutU32 (patienceOfOther);
    request.PutU16 (Activate);
    const auto kind = send (other, clientId, request) ? receive (other, clientId, answer) : std::nullopt;
    std::uint16_t code = 0;
    std::string message;
    if (!kind || !answer.GetU16 (clientId, code) || !answer.GetStr (clientId, message))
        return Other::Failed;
    if (*kind == "Res" && message.empty ())
        return Other::Active;
    CuFail (*kind == "Err" ? code : clientId, "[*]", message);
    return Other::Failed;
}
