// The same work on many pieces, spread over the processors. Packing and unpacking spend nearly all their time on pieces
// that know nothing of each other.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <system_error>
#include <thread>
#include <vector>

inline std::size_t CuWorkerCount () noexcept
{
    return std::clamp (std::thread::hardware_concurrency (), 1u, 16u);
}

// Calls `work (worker, piece)` once for each piece, in any order, and returns when all is done. No two calls run at the
// same time for the same worker, a number below CuWorkerCount, so each may have tools of its own. The work must not
// report: its messages would be lost.
template <class Work>
void CuForEachParallel (std::size_t pieces, const Work& work)
{
    constexpr std::size_t worthAThread = 4;
    std::atomic<std::size_t> next = 0;
    const auto run = [&] (std::size_t worker)
    {
        for (std::size_t piece = next++; piece < pieces; piece = next++)
            work (worker, piece);
    };
    std::vector<std::jthread> threads;
    try
    {
        for (std::size_t worker = 1; worker < std::min (CuWorkerCount (), pieces / worthAThread); ++worker)
            threads.emplace_back (run, worker);
    }
    catch (const std::system_error&)
    {
        // The host has no more threads to give; those that there are do it all.
    }
    run (0);
}
