// What still works when the host gives the program no more handles.
#include "platform/inside/lateLibrary.h"
#include "platform/sync.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/resource.h>

#include <chrono>
#include <thread>
#include <vector>

#ifndef VELANTIS_SANITIZED // the sanitizers need handles to look at memory
TEST (Handles, areNotNeededForLibrariesAndEvents)
{
    // Has to come before the handles run out, since nothing could be reserved afterwards.
    platform::LateLibrary::reserveHandle ();
    rlimit limit;
    getrlimit (RLIMIT_NOFILE, &limit);
    limit.rlim_cur = 64;
    setrlimit (RLIMIT_NOFILE, &limit);
    std::vector<platform::Descriptor> taken;
    // Ends with the first open that fails, whose empty Descriptor is the last element. The vector
    // keeps the others open for the rest of the test.
    do
        taken.emplace_back (open ("/dev/null", O_RDONLY | O_CLOEXEC));
    while (taken.back ());

    for (const char* const name : {"libpam.so.0", "libcurl.so.4"})
        EXPECT_TRUE (platform::LateLibrary (name).isThere ()) << name;

    platform::Event event, other;
    EXPECT_FALSE (event || event.wait (0));
    std::jthread worker (
        [&]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (20));
            event.set ();
        });
    // The 20 seconds are only an upper bound; the worker sets the event after about 20
    // milliseconds.
    EXPECT_TRUE (event.wait (20'000));
    // The result is the position in the list. That it is 1 also shows that the wait above left the
    // event set.
    EXPECT_EQ (platform::waitForAny ({&other, &event}, 0), 1);
    event.reset ();
    EXPECT_FALSE (event.isSet ());
}
#endif
