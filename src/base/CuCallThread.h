// A thread that stays for many short pieces of work, one after the other: making a thread takes longer than most of
// them.
//
// To the work it looks like a thread of its own: it has a fresh context for its messages, and its creator's rights.
#pragma once

#include "base/CwThread.h"

#include <functional>

class CuCallThread
{
public:
    CuCallThread () : thread_ ([this] (const CwStopSignal& stop) { return Serve (stop); }) {}

    // Returns at once; false after a message, where no thread could be had. What the work throws ends the program.
    bool Start (std::function<void ()> work);

    // After the work has told that it is done: its messages are those of the calling thread.
    void Finish () { CuThreadHandover::MergeAndFree (handover_); }

private:
    bool Serve (const CwStopSignal& stop);

    std::function<void ()> work_;
    CuThreadHandover handover_;
    platform::Event hasWork_;
    CwThread thread_; // ends first
};
