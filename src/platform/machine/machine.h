// What this machine tells about itself: who made it, its processors, memory and network adapters, the services that its
// system manages, and more about running programs than their names. What it does not tell is empty, or nothing.
#pragma once

#include "platform/machine/host.h"
#include "platform/time.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform
{
struct MachineInfo
{
    std::string maker, model;
    std::string domain; // of the network that it belongs to
};
MachineInfo machineInfo ();

// Whether the machine was started by a UEFI firmware; else it was a BIOS of the old kind.
bool startsWithUefi ();

struct ProcessorInfo // one for each socket
{
    std::string name, maker;
    std::optional<std::uint32_t> cores, threads;
    std::optional<std::uint32_t> clock, highestClock; // in MHz
};
std::vector<ProcessorInfo> processors ();

struct MemoryInfo // in bytes
{
    std::optional<std::uint64_t> total, available, swapTotal, swapFree;
    std::optional<std::uint64_t> ownAddresses; // taken by this program
};
MemoryInfo memoryInfo ();

std::optional<FileTime> startOfSystem (); // UTC

struct AdapterInfo
{
    std::string name;
    std::string hardwareAddress; // 00:1A:2B:3C:4D:5E
    std::vector<std::string> addresses;
    std::optional<std::uint64_t> speed; // in bits for each second
    bool isUp = false;
    bool isLoopback = false;
};
std::vector<AdapterInfo> networkAdapters ();

struct ServiceInfo
{
    std::string name, description;
    std::string command;
    ServiceStart start = ServiceStart::OnDemand;
    bool isRunning = false;
    ProcessId process = 0; // some have done their work and count as running without one
};

// None where no service manager runs. The folder, a path of the host, stands for the host's root.
std::vector<ServiceInfo> services (const std::string& root = "/");

enum class ServiceActivity
{
    Stopped = 1,
    Starting = 2,
    Stopping = 3,
    Running = 4
};

struct ServiceState
{
    ServiceActivity activity = ServiceActivity::Stopped;
    ProcessId process = 0;
    std::uint32_t exitCode = 0; // of the last run, if that failed
    bool mayStart = true;
    bool isRegistered = true; // else it goes for good as soon as it stops
};

// Error 1060 where there is no such service, 1722 where no service manager runs.
std::optional<ServiceState> serviceState (std::string_view name);

struct ProcessDetails
{
    ProcessId parent = 0;
    std::uint32_t threads = 0;
    std::uint64_t memory = 0; // in bytes
    std::string path;         // empty for programs of other people
    std::string commandLine;
    std::optional<FileTime> started;            // UTC
    std::uint64_t userTime = 0, systemTime = 0; // in units of 100 ns
};
std::optional<ProcessDetails> processDetails (ProcessId id);
}
