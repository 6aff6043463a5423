// The same work on many pieces, spread over the processors. Packing and unpacking spend nearly all their time on pieces
// that know nothing of each other.
//
// The thread that gives the work may do something else meanwhile, and then helps: on a busy machine nobody waits for
// workers that have not come to it yet.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class CuWorkers
{
public:
    // No two calls run at the same time for the same worker, a number below Count, so each may have tools of its own.
    // The work must not report: its messages would be lost.
    using Work = std::function<void (std::size_t worker, std::size_t piece)>;

    CuWorkers ();
    ~CuWorkers ();
    CuWorkers (const CuWorkers&) = delete;
    CuWorkers& operator= (const CuWorkers&) = delete;

    std::size_t Count () const noexcept { return count_; }

    // The work is called once for each piece, in any order. Everything that it uses must stay until Finish returns.
    void Start (std::size_t pieces, Work work);
    void Finish ();

private:
    void Serve (std::size_t worker);
    bool DoPiece (std::size_t worker, std::unique_lock<std::mutex>& lock);

    const std::size_t count_;
    std::mutex mutex_;
    std::condition_variable begun_, finished_;
    Work work_;
    std::size_t pieces_ = 0, next_ = 0, done_ = 0;
    bool ending_ = false;
    std::vector<std::thread> threads_;
};
