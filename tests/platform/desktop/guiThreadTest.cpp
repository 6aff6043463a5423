#include "platform/desktop/guiThread.h"
#include "platform/desktop/screenPart.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

// The GUI thread reads it for the worker, and must not stand still when it comes for it at the same moment.
TEST (ScreenPart, isThereForTwoThreadsAtOnce)
{
    std::atomic<bool> isDone = false;
    std::thread worker (
        [&isDone]
        {
            platform::findScreenFunction ("velantisScreenPart");
            isDone = true;
        });
    std::this_thread::sleep_for (std::chrono::milliseconds (100));
    platform::findScreenFunction ("velantisScreenPart");
    platform::pumpUntil ([&isDone] { return isDone.load (); });
    worker.join ();
}

// Who looks for something again and again waits a moment each time.
TEST (GuiThread, servesOthersBetweenShortWaits)
{
    const platform::Event never;
    std::atomic<bool> isDone = false;
    std::thread worker ([&isDone] { platform::callGui ([&isDone] { isDone = true; }); });
    for (int i = 0; i < 1000 && !isDone; ++i)
        platform::waitPumping (never, 10);
    EXPECT_TRUE (isDone);
    platform::pumpUntil ([&isDone] { return isDone.load (); });
    worker.join ();
}
