#include "platform/machine/host.h"

#include "platform/desktop/screenPart.h"
#include "platform/files/drives.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/names.h"
#include "platform/programs/environment.h"
#include "platform/users/rights.h"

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
bool run (std::string_view tool, std::vector<std::string> arguments)
{
    const auto result = runHostTool (tool, std::move (arguments));
    return result && (result->exitCode == 0 || fail (error::accessDenied));
}

bool logOff ()
{
    const auto session = environment ("XDG_SESSION_ID");
    if (!session || session->empty ())
        return fail (error::noToken);
    return run ("/usr/bin/loginctl", {"--no-ask-password", "terminate-session", *session});
}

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

// The login manager knows who may do this and who must be asked before; its own tool speaks to it.
bool Machine::shutDown (ShutDownKind kind, ShutDownMode mode)
{
    if (kind == ShutDownKind::LogOff)
        return logOff ();
    const bool powersOff = kind != ShutDownKind::Restart;
    const bool hearsOthers = mode == ShutDownMode::Normal;
    return run ("/usr/bin/systemctl",
                {"--no-ask-password", "--no-wall", hearsOthers ? "--check-inhibitors=yes" : "--check-inhibitors=no",
                 powersOff ? "poweroff" : "reboot"});
}

bool Machine::setClock (std::int64_t seconds)
{
    const timespec time {static_cast<time_t> (seconds), 0};
    if (clock_settime (CLOCK_REALTIME, &time) == 0)
        return true;
    return errno == EPERM ? fail (error::privilegeNotHeld) : failHost ();
}

bool Machine::endProcess (const ProcessInfo& process)
{
    const int handle = static_cast<int> (syscall (SYS_pidfd_open, process.id, 0));
    if (handle < 0)
        return errno == ESRCH ? fail (error::invalidParameter) : failHost ();
    // The handle keeps its process, so what is true now stays true.
    const auto present = processInfo (process.id);
    const bool isSame = present && present->started == process.started;
    // The host also lets the program's own user do this, whoever the thread works for now.
    const bool isOthers = isSame && borrowedRights () && present->owner.sid != currentAccount ().sid;
    const bool ended = !isSame    ? fail (error::invalidParameter)
                       : isOthers ? fail (error::accessDenied)
                                  : syscall (SYS_pidfd_send_signal, handle, SIGKILL, nullptr, 0) == 0 || failHost ();
    close (handle);
    return ended;
}

bool Machine::noteRecentFile (std::string_view path)
{
    const auto file = hostPath ({std::string (path)});
    return file && noteRecentHostFile (*file);
}

bool Machine::forgetRecentFiles ()
{
    return forgetRecentHostFiles ();
}

bool Machine::allowOnScreen (const std::string& user, bool allow, bool& changed)
{
    changed = false;
    if (environment ("DISPLAY").value_or ("").empty ())
        return true;
    using Allow = bool (const char* user, bool allow, bool* changed);
    const auto function = reinterpret_cast<Allow*> (findScreenFunction ("velantisAllowOnScreen"));
    return function ? function (user.c_str (), allow, &changed) || fail (error::accessDenied)
                    : fail (error::moduleNotFound);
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

bool RecordingHost::noteRecentFile (std::string_view path)
{
    return record ("noteRecentFile " + std::string (path));
}

bool RecordingHost::forgetRecentFiles ()
{
    return record ("forgetRecentFiles");
}

bool RecordingHost::setDesktopFont (DesktopFontUse use, const DesktopFont& font)
{
    return record ("setDesktopFont " + std::string (use == DesktopFontUse::titles ? "titles " : "texts ") +
                   font.face + ' ' + std::to_string (font.weight));
}

bool RecordingHost::setClock (std::int64_t seconds)
{
    return record ("setClock " + std::to_string (seconds));
}

bool RecordingHost::endProcess (const ProcessInfo& process)
{
    return record ("endProcess " + process.file);
}

bool RecordingHost::mountShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                                const std::string&)
{
    std::string call = "mountShare \\\\" + std::string (server) + '\\' + std::string (share);
    if (!account.user.empty ())
        call += " for " + account.domain + '/' + account.user;
    return record (call);
}

bool RecordingHost::unmountShare (const std::string& directory, bool force)
{
    const auto parts = directory.rfind ('/', directory.rfind ('/') - 1);
    return record ("unmountShare " + directory.substr (parts + 1) + (force ? " force" : ""));
}

bool RecordingHost::offerShare (const NetworkShare& share)
{
    return record ("offerShare " + share.name + ' ' + share.path + ' ' + share.remark);
}

bool RecordingHost::withdrawShare (std::string_view name)
{
    return record ("withdrawShare " + std::string (name));
}

bool RecordingHost::startService (std::string_view name)
{
    return record ("startService " + std::string (name));
}

bool RecordingHost::stopService (std::string_view name)
{
    return record ("stopService " + std::string (name));
}

bool RecordingHost::registerService (const ServicePlan& plan)
{
    return record ("registerService " + plan.name + ' ' + plan.command);
}

bool RecordingHost::unregisterService (std::string_view name)
{
    return record ("unregisterService " + std::string (name));
}

bool RecordingHost::allowOnScreen (const std::string& user, bool allow, bool& changed)
{
    changed = true;
    return record ((allow ? "allowOnScreen " : "forbidOnScreen ") + user);
}

bool RecordingHost::record (const std::string& call)
{
    calls.push_back (call);
    if (!logFile_.empty ())
        std::ofstream (logFile_, std::ios::app) << call << '\n';
    return answer == error::none || fail (answer);
}
}
