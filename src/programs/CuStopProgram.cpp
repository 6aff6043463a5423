#include "programs/CuStopProgram.h"

#include "platform/desktop/guiThread.h"
#include "platform/machine/host.h"
#include "platform/signals.h"
#include "report/CuScreenPart.h"

#include <algorithm>
#include <chrono>
#include <concepts>

namespace
{
using CuStuff::StopResult;

// A request to end this program ends the wait.
bool waitUntil (std::uint32_t timeout, const std::predicate auto& isDone)
{
    constexpr std::uint32_t pause = 20;
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now () + std::chrono::milliseconds (timeout);
    while (!isDone ())
        if (Clock::now () >= end || platform::waitPumping (platform::stopRequest (), pause))
            return isDone ();
    return true;
}

// Another process may have its number by now.
bool hasEnded (const platform::ProcessInfo& process)
{
    const auto present = platform::processInfo (process.id);
    return !present || present->started != process.started;
}

StopResult terminate (const platform::ProcessInfo& process)
{
    constexpr std::uint32_t longestEnd = 100; // the host takes a moment
    if (!platform::host ().endProcess (process))
        return StopResult::Running;
    waitUntil (longestEnd, [&process] { return hasEnded (process); });
    return StopResult::Ended;
}

StopResult stopWindow (const platform::DesktopWindow& window, const CuStuff::StopWay& way)
{
    platform::Desktop& desktop = CuScreenPart::Get ()->desktop ();
    const auto process = window.process != 0 ? platform::processInfo (window.process) : std::nullopt;
    desktop.close (window.id);
    const auto isGone = [&]
    { return std::ranges::none_of (desktop.windows (), [&] (const auto& other) { return other.id == window.id; }); };
    if (waitUntil (way.timeout, isGone))
        return StopResult::Ended;
    return way.terminates && process ? terminate (*process) : StopResult::Running;
}

StopResult stopProcess (const platform::ProcessInfo& process, const CuStuff::StopWay& way)
{
    if (way.closesWindows)
    {
        if (const CuScreenPart* const screen = CuScreenPart::Get ())
            for (const platform::DesktopWindow& window : screen->desktop ().windows ())
                if (window.process == process.id)
                    screen->desktop ().close (window.id);
        if (waitUntil (way.timeout, [&process] { return hasEnded (process); }))
            return StopResult::Ended;
    }
    return way.terminates ? terminate (process) : StopResult::Running;
}
}

std::optional<CuStuff::StopResult> CuStuff::StopProgram (const ProgramSearch& search, const StopWay& way)
{
    if (!(search.kind & ProgramSearch::Process))
    {
        const auto window = FindProgramWindow (search);
        return window ? stopWindow (*window, way) : StopResult::NotFound;
    }
    std::optional<platform::ProcessInfo> process;
    if (!FindProgramProcess (search, process))
        return std::nullopt;
    return process ? stopProcess (*process, way) : StopResult::NotFound;
}
