// Stops recursion that input from outside could drive without end: brackets, values inside values, JSON.
//
// One counter per thread for all of them, since they nest in each other and share one stack.
#pragma once

class CuDepthGuard
{
public:
    static constexpr int limit = 1000;

    CuDepthGuard () noexcept { ++depth; }
    ~CuDepthGuard () { --depth; }
    CuDepthGuard (const CuDepthGuard&) = delete;
    CuDepthGuard& operator= (const CuDepthGuard&) = delete;

    // False when this level must not be entered; the caller reports it.
    explicit operator bool () const noexcept { return depth <= limit; }

    static int Depth () noexcept { return depth; }

private:
    static inline thread_local int depth = 0;
};
