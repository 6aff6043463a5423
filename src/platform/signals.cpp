#include "platform/signals.h"

#include "platform/inside/servers.h"
#include "platform/time.h"

#include <pthread.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <initializer_list>
#include <system_error>
#include <thread>

namespace platform
{
namespace
{
// Requests interrupt any thread, several at the same time as well.
std::atomic<void (*) () noexcept> stopHandler = nullptr;
std::atomic<int> stopSignal = 0;
std::atomic<std::uint64_t> askedAt = 0;
thread_local bool isActing = false;

Event& requested ()
{
    static Event& only = *new Event; // threads may wait until the very end
    return only;
}

void end (int signal)
{
    std::signal (signal, SIG_DFL);
    sigset_t only;
    sigemptyset (&only);
    sigaddset (&only, signal);
    pthread_sigmask (SIG_UNBLOCK, &only, nullptr);
    std::raise (signal);
}

void stop (int signal)
{
    constexpr std::uint64_t together = 500; // milliseconds
    const auto handler = stopHandler.load ();
    if (!handler)
        return end (signal);
    const std::uint64_t now = tickCount64 ();
    std::uint64_t first = 0;
    if (askedAt.compare_exchange_strong (first, now))
    {
        stopSignal = signal;
        handler ();
        requested ().set ();
    }
    else if (now > first + together)
        end (signal);
}

bool isIgnored (int signal)
{
    struct sigaction present;
    return sigaction (signal, nullptr, &present) == 0 && present.sa_handler == SIG_IGN;
}
}

void onStopRequest (void (*handler) () noexcept) noexcept
{
    stopHandler = handler;
    requested (); // is there before a request can interrupt its making
    struct sigaction action
    {
    };
    action.sa_handler = handler ? stop : SIG_DFL;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        if (signal != SIGHUP || !isIgnored (signal)) // `nohup` lets a program go on when its terminal closes
            sigaction (signal, &action, nullptr);
    if (handler && !servedDirectories ().empty ())
        hearRequestsApart ();
    for (const int signal : {SIGPIPE, SIGXFSZ}) // the write that caused it fails and says why
        std::signal (signal, SIG_IGN);
}

void hearRequestsApart () noexcept
{
    static std::atomic<bool> isDone = false;
    if (!stopHandler || isDone.exchange (true))
        return;
    // They still interrupt what this thread waits for, where the host allows that.
    constexpr int interruption = SIGURG;
    struct sigaction nothing
    {
    };
    nothing.sa_handler = [] (int) {};
    sigaction (interruption, &nothing, nullptr);

    static sigset_t before;
    sigset_t signals;
    sigemptyset (&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        if (!isIgnored (signal))
            sigaddset (&signals, signal);
    pthread_sigmask (SIG_BLOCK, &signals, &before);
    // Else nobody could end the browser in which the toolkit opens a page.
    pthread_atfork (nullptr, nullptr, [] { pthread_sigmask (SIG_SETMASK, &before, nullptr); });
    const auto listen = [signals, caller = pthread_self ()]
    {
        for (int signal; sigwait (&signals, &signal) == 0;)
        {
            stop (signal);
            pthread_kill (caller, interruption);
        }
    };
    try
    {
        std::thread (listen).detach ();
    }
    catch (const std::system_error&) // the host allows no further thread
    {
        pthread_sigmask (SIG_SETMASK, &before, nullptr);
    }
}

const Event& stopRequest () noexcept
{
    static const Event& never = *new Event;
    return isActing ? never : requested ();
}

void actOnStopRequest () noexcept
{
    isActing = true;
}

bool isActingOnStopRequest () noexcept
{
    return isActing;
}

void requestStop () noexcept
{
    stop (SIGTERM);
}

void stopWithoutReader () noexcept
{
    if (stopHandler && stopSignal == 0)
        stop (SIGPIPE);
}

void endWithin (unsigned seconds, int exitCode) noexcept
{
    static constinit std::atomic<int> code = 0;
    code = exitCode;
    std::signal (SIGALRM, [] (int) { _exit (code); });
    alarm (seconds);
}

int stopCode () noexcept
{
    return stopSignal == 0 ? 0 : 128 + stopSignal;
}
}
