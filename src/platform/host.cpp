#include "platform/host.h"

#include "platform/drives.h"
#include "platform/environment.h"
#include "platform/names.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <fstream>
#include <memory>

namespace platform
{
namespace
{
class Machine : public Host
{
public:
    // The login manager knows who may do this and who must be asked before; its own tool speaks to it.
    bool shutDown (ShutDownKind kind, ShutDownMode mode) override
    {
        if (kind == ShutDownKind::LogOff)
            return logOff ();
        const bool powersOff = kind != ShutDownKind::Restart;
        const bool hearsOthers = mode == ShutDownMode::Normal;
        return run ("/usr/bin/systemctl", {"--no-ask-password", "--no-wall",
                                           hearsOthers ? "--check-inhibitors=yes" : "--check-inhibitors=no",
                                           powersOff ? "poweroff" : "reboot"});
    }

    bool setClock (std::int64_t seconds) override
    {
        const timespec time {static_cast<time_t> (seconds), 0};
        if (clock_settime (CLOCK_REALTIME, &time) == 0)
            return true;
        return errno == EPERM ? fail (error::privilegeNotHeld) : failHost ();
    }

    bool endProcess (const ProcessInfo& process) override
    {
        const int handle = static_cast<int> (syscall (SYS_pidfd_open, process.id, 0));
        if (handle < 0)
            return errno == ESRCH ? fail (error::invalidParameter) : failHost ();
        // The handle keeps its process, so what is true now stays true.
        const auto present = processInfo (process.id);
        const bool isSame = present && present->started == process.started;
        const bool ended = isSame ? syscall (SYS_pidfd_send_signal, handle, SIGKILL, nullptr, 0) == 0 || failHost ()
                                  : fail (error::invalidParameter);
        close (handle);
        return ended;
    }

private:
    static bool logOff ()
    {
        const auto session = environment ("XDG_SESSION_ID");
        if (!session || session->empty ())
            return fail (error::noToken);
        return run ("/usr/bin/loginctl", {"--no-ask-password", "terminate-session", *session});
    }

    static bool run (std::string_view tool, std::vector<std::string> arguments)
    {
        ProcessStart what;
        what.program = programPath (tool);
        what.arguments = std::move (arguments);
        what.inheritStreams = false;
        auto process = Process::start (what);
        if (!process)
            return false;
        return process->wait () == 0u || fail (error::accessDenied);
    }
};

std::atomic<Host*> replacement = nullptr;

std::unique_ptr<Host> makeHost ()
{
    if (const auto log = environment ("VELANTIS_HOST_LOG"); log && !log->empty ())
        return std::make_unique<RecordingHost> (toHostText (*log));
    return std::make_unique<Machine> ();
}
}

Host& host ()
{
    if (Host* const other = replacement)
        return *other;
    static const std::unique_ptr<Host> machine = makeHost ();
    return *machine;
}

HostOverride::HostOverride (Host& host) noexcept : previous_ (replacement.exchange (&host)) {}

HostOverride::~HostOverride ()
{
    replacement = previous_;
}

bool RecordingHost::shutDown (ShutDownKind kind, ShutDownMode mode)
{
    const std::string kindName = kind == ShutDownKind::LogOff     ? "logOff"
                                 : kind == ShutDownKind::Restart  ? "restart"
                                 : kind == ShutDownKind::PowerOff ? "powerOff"
                                                                  : "shutDown";
    const std::string modeName = mode == ShutDownMode::Normal  ? "normal"
                                 : mode == ShutDownMode::Force ? "force"
                                                               : "forceIfHung";
    return record ("shutDown " + kindName + ' ' + modeName);
}

bool RecordingHost::setClock (std::int64_t seconds)
{
    return record ("setClock " + std::to_string (seconds));
}

bool RecordingHost::endProcess (const ProcessInfo& process)
{
    return record ("endProcess " + process.file);
}

bool RecordingHost::record (const std::string& call)
{
    calls.push_back (call);
    if (!logFile_.empty ())
        std::ofstream (logFile_, std::ios::app) << call << '\n';
    return answer == error::none || fail (answer);
}
}
