// Everything that changes the machine or other people's work on it, behind one interface.
//
// The work is really done, with the rights of the user, or fails with the number that callers test for. Tests always
// get a double that only writes down what it was asked: where the variable VELANTIS_HOST_LOG names a file (by its host
// path), the program appends one line for each call to that file and touches nothing.
#pragma once

#include "platform/machine/desktopFonts.h"
#include "platform/programs/process.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
// By the numbers that scripts know.
enum class ShutDownKind
{
    LogOff = 0,
    ShutDown = 1,
    Restart = 2,
    PowerOff = 8
};

enum class ShutDownMode
{
    Normal, // whoever has asked the system to wait is heard
    Force,  // nobody is
    ForceIfHung
};

// Who connects to another computer; all empty for whoever runs the program.
struct NetworkAccount
{
    std::string domain, user, password;
};

// A directory of this machine that other computers may connect to.
struct NetworkShare
{
    std::string name;
    std::string path; // of the program's own kind
    std::string remark;
};

enum class ServiceStart
{
    Automatic, // with the machine
    OnDemand,
    Disabled
};

struct ServicePlan
{
    std::string name, description;
    std::string command; // a program's path and its parameters
    ServiceStart start = ServiceStart::Automatic;
    std::vector<std::string> needed; // services that must run before
    std::string user;                // none: root
};

class Host
{
public:
    virtual ~Host () = default;

    virtual bool shutDown (ShutDownKind kind, ShutDownMode mode) = 0;

    // Seconds since 1970, UTC.
    virtual bool setClock (std::int64_t seconds) = 0;

    // Ends a process that the program did not start; never another one that has got its id meanwhile.
    virtual bool endProcess (const ProcessInfo& process) = 0;

    // Connects a share of another computer to an empty directory of the host. Where the desktop does that, it chooses a
    // directory of its own.
    virtual bool mountShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                             const std::string& directory) = 0;
    virtual bool unmountShare (const std::string& directory, bool force) = 0;

    // Offers a directory to its owner on other computers, anew or with other values; and no more.
    virtual bool offerShare (const NetworkShare& share) = 0;
    virtual bool withdrawShare (std::string_view name) = 0;

    // Services run on after the program has ended. Only those that the program has registered can be removed.
    virtual bool startService (std::string_view name) = 0;
    virtual bool stopService (std::string_view name) = 0;
    virtual bool registerService (const ServicePlan& plan) = 0;
    virtual bool unregisterService (std::string_view name) = 0;

    // The files that the user has worked with lately, as his desktop lists them.
    virtual bool noteRecentFile (std::string_view path) = 0;
    virtual bool forgetRecentFiles () = 0;

    // Error 50 on a desktop that has no such setting.
    virtual bool setDesktopFont (DesktopFontUse use, const DesktopFont& font) = 0;

    // Whether programs of another user may show windows on this screen. Tells whether that was different before.
    virtual bool allowOnScreen (const std::string& user, bool allow, bool& changed) = 0;
};

// The machine, or its double.
Host& host ();

// Writes down each call as a line such as "shutDown restart force", also in the named file, and answers as told.
class RecordingHost : public Host
{
public:
    explicit RecordingHost (std::string logFile = {}) : logFile_ (std::move (logFile)) {}

    bool shutDown (ShutDownKind kind, ShutDownMode mode) override;
    bool setClock (std::int64_t seconds) override;
    bool endProcess (const ProcessInfo& process) override;
    bool mountShare (std::string_view server, std::string_view share, const NetworkAccount& account,
                     const std::string& directory) override;
    bool unmountShare (const std::string& directory, bool force) override;
    bool offerShare (const NetworkShare& share) override;
    bool withdrawShare (std::string_view name) override;
    bool startService (std::string_view name) override;
    bool stopService (std::string_view name) override;
    bool registerService (const ServicePlan& plan) override;
    bool unregisterService (std::string_view name) override;
    bool noteRecentFile (std::string_view path) override;
    bool forgetRecentFiles () override;
    bool setDesktopFont (DesktopFontUse use, const DesktopFont& font) override;
    bool allowOnScreen (const std::string& user, bool allow, bool& changed) override;

    std::vector<std::string> calls;
    ErrorCode answer = error::none; // the number that every call fails with

private:
    bool record (const std::string& call);

    std::string logFile_;
};

// While one lives, host() is this double.
class HostOverride
{
public:
    explicit HostOverride (Host& host) noexcept;
    ~HostOverride ();
    HostOverride (const HostOverride&) = delete;
    HostOverride& operator= (const HostOverride&) = delete;

private:
    Host* previous_;
};
}
