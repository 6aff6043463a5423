// Memory in large amounts.
#pragma once

#include <cstddef>
#include <utility>

namespace platform
{
// For memory that will be used from end to end: the system hands it out in large pages then, which costs a fraction of
// the time. Less than some megabytes stay as they are.
void expectFullUse (void* start, std::size_t size) noexcept;

// From now on, memory that has been freed stays with the program, and more comes in large pages: asking the system
// again costs more than most scripts do with it. To be called once, at the start.
void prepareHeap () noexcept;

// Where memory runs out, the program ends. But a single large block that the host refuses is what a script has asked
// for: while one of these lives, such a block is an exception on its thread.
class LargeBlocksMayFail
{
public:
    LargeBlocksMayFail () noexcept : before_ (std::exchange (isOn_, true)) {}
    ~LargeBlocksMayFail () { isOn_ = before_; }
    LargeBlocksMayFail (const LargeBlocksMayFail&) = delete;
    LargeBlocksMayFail& operator= (const LargeBlocksMayFail&) = delete;

    static bool holdsFor (std::size_t size) noexcept { return isOn_ && size >= 1 << 20; }

private:
    static inline constinit thread_local bool isOn_ = false;
    bool before_;
};
}
