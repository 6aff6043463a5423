/*
 * Shares out the pieces of one job among threads that are kept from job to job. Start sets the job
 * and wakes some threads; Finish makes the calling thread take pieces too, as worker 0, and then
 * waits for those still running. All of them draw from the counters next_ and done_, which the
 * mutex guards.
 */
#include "archive/CuWorkers.h"

#include <algorithm>
#include <system_error>
#include <utility>

namespace
{
// To wake a thread takes as long as some pieces.
constexpr std::size_t WorthAThread = 4;
constexpr unsigned MostWorkers = 16;
}

CuWorkers::CuWorkers () : count_ (std::clamp (std::thread::hardware_concurrency (), 1u, MostWorkers)) {}

CuWorkers::~CuWorkers ()
{
    Finish ();
    {
        const std::lock_guard lock (mutex_);
        ending_ = true;
    }
    begun_.notify_all ();
    for (std::thread& thread : threads_)
        thread.join ();
}

void CuWorkers::Start (std::size_t pieces, Work work)
{
    Finish ();
    {
        const std::lock_guard lock (mutex_);
        work_ = std::move (work);
        pieces_ = pieces;
        next_ = done_ = 0;
    }
    if (pieces < WorthAThread)
        return;
    try
    {
        while (threads_.size () + 1 < count_)
            threads_.emplace_back (&CuWorkers::Serve, this, threads_.size () + 1);
    }
    catch (const std::system_error&)
    {
        // The host has no more threads to give; those that there are do it all.
    }
    // Nine pieces wake at most two threads, since 9 / 4 gives 2.
    for (std::size_t i = std::min (threads_.size (), pieces / WorthAThread); i > 0; --i)
        begun_.notify_one ();
}

void CuWorkers::Finish ()
{
    std::unique_lock lock (mutex_);
    while (DoPiece (0, lock))
    {
    }
    finished_.wait (lock, [this] { return done_ == pieces_; });
}

void CuWorkers::Serve (std::size_t worker)
{
    std::unique_lock lock (mutex_);
    // Both conditions are tested again after each wait, so a wake-up without cause does no harm.
    while (!ending_)
        if (!DoPiece (worker, lock))
            begun_.wait (lock);
}

bool CuWorkers::DoPiece (std::size_t worker, std::unique_lock<std::mutex>& lock)
{
    if (next_ == pieces_)
        return false;
    const std::size_t piece = next_++;
    // Work runs without the lock; otherwise the pieces would run one after another.
    lock.unlock ();
    work_ (worker, piece);
    lock.lock ();
    if (++done_ == pieces_)
        finished_.notify_all ();
    return true;
}
