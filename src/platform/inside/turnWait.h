// Waiting until another copy of the program has done with something that they change one by one.
//
// What they lock for that is a file that only its user can open: whoever could open it could hold up everybody.
#pragma once

#include "platform/error.h"
#include "platform/signals.h"

#include <sys/file.h>

#include <cerrno>
#include <chrono>
#include <thread>

namespace platform
{
// A turn is short, and the gap between two of them shorter still: whoever waits looks often, and at odd moments, so
// that nobody keeps him out.
class TurnWait
{
public:
    // False once it has taken five seconds, with error 1460, or when the program is asked to end, with error 1223.
    bool again () const
    {
        const Clock::time_point now = Clock::now ();
        if (now - start_ > std::chrono::seconds (5))
            return fail (error::timeout);
        if (stopRequest ().isSet ())
            return fail (error::cancelled);
        std::this_thread::sleep_for (std::chrono::microseconds (50 + now.time_since_epoch ().count () / 100 % 400));
        return true;
    }

private:
    using Clock = std::chrono::steady_clock;

    Clock::time_point start_ = Clock::now ();
};

// Locks an open file; closing it ends the turn.
inline bool lockInTurn (int file)
{
    for (const TurnWait wait; flock (file, LOCK_EX | LOCK_NB) != 0;)
        if (errno != EINTR && (errno != EWOULDBLOCK ? !failHost () : !wait.again ()))
            return false;
    return true;
}
}
