// Everything that changes the machine or other people's work on it, behind one interface.
//
// The work is really done, with the rights of the user, or fails with the number that callers test for. Tests always
// get a double that only writes down what it was asked: where the variable VELANTIS_HOST_LOG names a file (by its host
// path), the program appends one line for each call to that file and touches nothing.
#pragma once

#include "platform/process.h"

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

class Host
{
public:
    virtual ~Host () = default;

    virtual bool shutDown (ShutDownKind kind, ShutDownMode mode) = 0;

    // Seconds since 1970, UTC.
    virtual bool setClock (std::int64_t seconds) = 0;

    // Ends a process that the program did not start; never another one that has got its id meanwhile.
    virtual bool endProcess (const ProcessInfo& process) = 0;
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
