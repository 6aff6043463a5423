#include "platform/signals.h"

#include <csignal>
#include <initializer_list>

namespace platform
{
namespace
{
void (*stopHandler) () noexcept = nullptr;
volatile std::sig_atomic_t stopSignal = 0;

void stop (int signal)
{
    stopSignal = signal;
    stopHandler ();
}
}

void onStopRequest (void (*handler) () noexcept) noexcept
{
    stopHandler = handler;
    struct sigaction action
    {
    };
    action.sa_handler = handler ? stop : SIG_DFL;
    action.sa_flags = SA_RESETHAND;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction (signal, &action, nullptr);
}

int stopCode () noexcept
{
    return stopSignal == 0 ? 0 : 128 + stopSignal;
}
}
