#include "script/value/CwSTextPool.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

constinit thread_local CwSTextPool* CwSTextPool::own_ = nullptr;

namespace
{
// Neither is destroyed at the exit of the program, when there may still be texts.
std::mutex& guard = *new std::mutex;
std::vector<CwSTextPool*>& left = *new std::vector<CwSTextPool*>;
}

struct CwSTextPool::Leaver
{
    ~Leaver ()
    {
        const std::lock_guard lock (guard);
        left.push_back (std::exchange (own_, nullptr));
    }
};

CwSTextPool& CwSTextPool::Adopt ()
{
    static thread_local const Leaver leaver;
    const std::lock_guard lock (guard);
    if (left.empty ())
        own_ = new CwSTextPool;
    else
    {
        own_ = left.back ();
        left.pop_back ();
    }
    return *own_;
}

void CwSTextPool::AddBlock ()
{
    constexpr std::size_t largestBlock = 1024 * 1024;
    next_ = static_cast<std::byte*> (operator new (blockSize_));
    end_ = next_ + blockSize_;
    blockSize_ = std::min (2 * blockSize_, largestBlock);
}
