/*
 * Starts threads, stops them and checks what comes back to the creator: the body's result, its
 * messages and its exit code. A body gets a stop signal and has to look at it by itself. Stop
 * waits for the end, or gives the thread up when a time limit has passed.
 */
#include "base/CwThread.h"

#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

TEST (CwThread, mayStopRightAfterItsStart)
{
    std::atomic<int> ended = 0;
    for (int round = 0; round < 1000; ++round)
    {
        CwThread thread (
            [&ended] (const CwStopSignal& stop)
            {
                // The body leaves this loop only after a request, so a stop that got lost at the
                // start would hang the test.
                while (!stop.Requested ())
                    stop.Wait (1000);
                ++ended;
                return true;
            });
        ASSERT_TRUE (thread.Start ());
        // Round 0 stops with 0, round 2 with -1, rounds 1 and 3 leave it to the destructor.
        if (round % 2 == 0) // else the destructor stops it
        {
            EXPECT_TRUE (thread.Stop (round % 4 == 0 ? 0 : -1));
        }
    }
    // Neither 0 nor -1 gives a thread up early, or some bodies would be missing from the count.
    EXPECT_EQ (ended, 1000);
}

TEST (CwThread, handsItsMessagesAndExitCodeToItsCreator)
{
    CwThread thread (
        [] (const CwStopSignal&)
        {
            CuThreadContext::Get ().exitCode = 300;
            // CuFail returns false, so || goes on to the second call and the body returns false as
            // well.
            return CuFail (10501, "first") || CuFail (10502, "second");
        });
    EXPECT_TRUE (thread.Stop (0)); // never started
    ASSERT_TRUE (thread.Start ());
    EXPECT_FALSE (thread.Stop (0));
    CuThreadContext& own = CuThreadContext::Get ();
    // The newest message stands first, and the message number is that of the newest too.
    EXPECT_EQ (own.details.Peek (), "second\nfirst");
    EXPECT_EQ (own.messageId, 10502);
    EXPECT_EQ (own.exitCode, 300u);
}

TEST (CwThread, isGivenUpWhenItDoesNotStop)
{
    CuMsgSink::ClearError ();
    const auto completion = std::make_shared<platform::Event> ();
    const auto left = std::make_shared<platform::Event> (), gone = std::make_shared<platform::Event> ();
    {
        // The events are captured as shared pointers by value, because the body runs on after this
        // block and the thread object have ended; references would dangle.
        CwThread thread (
            [left, gone, text = std::string (1000, 'x')] (const CwStopSignal&)
            {
                left->wait ();
                CuFail (1, text);
                gone->set ();
                return false;
            });
        thread.SetCompletionEvent (completion);
        ASSERT_TRUE (thread.Start ());
        bool terminated = false;
        // The body still waits for left, so Stop can only return by giving it up.
        EXPECT_TRUE (thread.Stop (50, &terminated));
        EXPECT_TRUE (terminated);
        EXPECT_TRUE (completion->isSet ());
    }
    left->set ();
    EXPECT_TRUE (gone->wait ()); // it uses what it holds long after its object has gone
    // A message from a thread that was given up must not reach its former creator.
    EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());
}

TEST (CwThread, takesALowerPriority)
{
    CwThread thread ([] (const CwStopSignal&) { return true; });
    EXPECT_TRUE (thread.Start (-1));
    EXPECT_TRUE (thread.Stop (0));
}
