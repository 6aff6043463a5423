#include "platform/signals.h"

#include <gtest/gtest.h>

#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// A call that asks a dead file server lets no handler run in its thread. Neither does one that waits for a child which
// uses its memory.
TEST (StopRequest, isHeardWhileTheHostIsStuck)
{
    static int ends[2];
    ASSERT_EQ (pipe (ends), 0);
    const pid_t program = fork ();
    if (program == 0)
    {
        platform::onStopRequest ([] () noexcept { write (ends[1], "!", 1); });
        platform::hearRequestsApart ();
        if (fork () == 0)
        {
            sigset_t blocked;
            sigprocmask (SIG_BLOCK, nullptr, &blocked);
            _exit (sigismember (&blocked, SIGTERM));
        }
        int isDeaf = 1;
        wait (&isDeaf);
        if (isDeaf) // a program that was started here would hear no request
            _exit (0);
        if (vfork () == 0)
        {
            prctl (PR_SET_PDEATHSIG, SIGKILL);
            write (ends[1], "?", 1);
            while (true)
                pause ();
        }
        _exit (0);
    }
    for (const char expected : {'?', '!'})
    {
        pollfd heard {ends[0], POLLIN, 0};
        char sign = 0;
        EXPECT_TRUE (poll (&heard, 1, 10000) == 1 && read (ends[0], &sign, 1) == 1 && sign == expected) << expected;
        kill (program, SIGTERM);
    }
    kill (program, SIGKILL);
    waitpid (program, nullptr, 0);
}
