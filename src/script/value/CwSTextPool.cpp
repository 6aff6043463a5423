#include "script/value/CwSTextPool.h"

#include "platform/memory.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <new>
#include <vector>

constinit thread_local CwSTextPool* CwSTextPool::own_ = nullptr;

namespace
{
struct Left
{
    std::mutex guard;
    std::vector<CwSTextPool*> pools;
};

// Made for the first text, wherever that is, and never destroyed: there may be texts until the very end.
Left& left ()
{
    static Left& made = *new Left;
    return made;
}
}

void CwSTextPool::Leave (CwSTextPool& pool)
{
    const std::lock_guard lock (left ().guard);
    left ().pools.push_back (&pool);
}

struct CwSTextPool::Leaver
{
    ~Leaver ()
    {
        if (CwSTextPool* const own = std::exchange (own_, nullptr))
            Leave (*own);
    }
};

// For what this thread has needed meanwhile, it has taken another one.
CwSTextPool::Loan::~Loan ()
{
    if (CwSTextPool* const other = std::exchange (own_, pool_))
        Leave (*other);
}

CwSTextPool& CwSTextPool::Adopt ()
{
    static thread_local const Leaver leaver;
    {
        const std::lock_guard lock (left ().guard);
        std::vector<CwSTextPool*>& pools = left ().pools;
        if (!pools.empty ())
        {
            own_ = pools.back ();
            pools.pop_back ();
        }
    }
    if (!own_)
        own_ = new CwSTextPool; // a lack of memory ends the program, which needs that lock itself
    return *own_;
}

void* CwSTextPool::ResizeLarge (void* memory, std::size_t size)
{
    void* const resized = std::realloc (memory, size);
    if (!resized)
        throw std::bad_alloc ();
    platform::expectFullUse (resized, size);
    return resized;
}

void CwSTextPool::AddBlock ()
{
    constexpr std::size_t largestBlock = 8 * 1024 * 1024;
    // Who is told that there is no such block still makes texts, to say so and to clean up: these get smaller ones.
    const std::size_t size = std::exchange (blockSize_, firstBlock);
    next_ = static_cast<std::byte*> (operator new (size));
    platform::expectFullUse (next_, size);
    end_ = next_ + size;
    blockSize_ = std::min (8 * size, largestBlock);
}
