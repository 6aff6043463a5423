#include "platform/ui/printers.h"

#include "platform/desktop/guiThread.h"
#include "platform/inside/lateLibrary.h"
#include "platform/sync.h"
#include "platform/ui/text.h"

#include <memory>
#include <system_error>
#include <thread>

// As much of the library as is needed here.
extern "C"
{
    int cupsGetDests (void** destinations);
    void cupsFreeDests (int count, void* destinations);
    int cupsLastError ();
    const char* cupsLastErrorString ();
    void cupsSetPasswordCB (const char* (*ask) (const char* prompt));
}

namespace platform
{
namespace
{
constinit const LateLibrary cups ("libcups.so.2");
LATE_FUNCTION (cups, cupsFreeDests);
LATE_FUNCTION (cups, cupsGetDests);
LATE_FUNCTION (cups, cupsLastError);
LATE_FUNCTION (cups, cupsLastErrorString);
LATE_FUNCTION (cups, cupsSetPasswordCB);

void askForPrinters ()
{
    cupsSetPasswordCB ([] (const char*) -> const char* { return nullptr; }); // else it asks in the terminal
    void* printers = nullptr;
    const int count = cupsGetDests (&printers);
    cupsFreeDests (count, printers);
}
}

bool printersAnswer (std::chrono::milliseconds patience)
{
    static std::shared_ptr<Event> answer; // stays open where the last question is
    if (!cups.isThere ())
        return true;
    if (!answer || answer->isSet ())
        try
        {
            answer = std::make_shared<Event> ();
            std::thread ([answer = answer] { askForPrinters (), answer->set (); }).detach ();
        }
        catch (const std::system_error&) // the host allows no further thread
        {
            answer->set ();
        }
    using Clock = std::chrono::steady_clock;
    constexpr std::uint32_t step = 50;
    for (const auto end = Clock::now () + patience; !answer->wait (step); pumpWithoutInput ())
        if (Clock::now () > end)
            return false;
    return true;
}

std::string printerRefusal ()
{
    constexpr int firstFailure = 0x400;
    if (!cups.isThere () || cupsLastError () < firstFailure)
        return {};
    return fromQt (QString::fromUtf8 (cupsLastErrorString ()));
}
}
