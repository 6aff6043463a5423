// Memory for short texts, of which scripts make millions.
//
// Each thread cuts it from blocks of its own and keeps what is given back in lists, one for each size, so that taking a
// piece costs a few instructions. Blocks are never returned: a script that made many texts will make more. A piece may
// be given back on another thread, which then owns it, and a thread that ends leaves its pool to the next one.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <utility>

class CwSTextPool
{
public:
    static constexpr std::size_t step = 16, largest = 128;

    // Sizes are multiples of `step`, from 1 up to `largest`.
    static void* Take (std::size_t size)
    {
        CwSTextPool& pool = Own ();
        Piece*& first = pool.free_[size / step - 1];
        if (Piece* const piece = first)
        {
            // After many pieces have come back at once, the next one is often far away.
            __builtin_prefetch (first = piece->next);
            return piece;
        }
        if (static_cast<std::size_t> (pool.end_ - pool.next_) < size)
            pool.AddBlock ();
        return std::exchange (pool.next_, pool.next_ + size);
    }
    static void Give (void* memory, std::size_t size)
    {
        Piece*& first = Own ().free_[size / step - 1];
        first = new (memory) Piece {first};
    }

    // Of any size, from the pool where it has pieces of that size.
    static void* TakeAny (std::size_t size)
    {
        return size <= pooled ? Take ((size + step - 1) / step * step) : ResizeLarge (nullptr, size);
    }
    static void GiveAny (void* memory, std::size_t size) noexcept
    {
        size <= pooled ? Give (memory, (size + step - 1) / step * step) : std::free (memory);
    }

    // The content moves along. Large memory can often grow where it is.
    static void* ResizeAny (void* memory, std::size_t oldSize, std::size_t size)
    {
        if (oldSize > pooled && size > pooled)
            return ResizeLarge (memory, size);
        void* const moved = TakeAny (size);
        std::memcpy (moved, memory, std::min (oldSize, size));
        GiveAny (memory, oldSize);
        return moved;
    }

    // Memory beside the pool, for free. As with the library's function, there may be none yet.
    static void* ResizeLarge (void* memory, std::size_t size);

    class Loan;

private:
#ifdef VELANTIS_SANITIZED
    static constexpr std::size_t pooled = 0;
#else
    static constexpr std::size_t pooled = largest;
#endif

    struct Piece
    {
        Piece* next;
    };
    struct Leaver;

    static CwSTextPool& Own () { return own_ ? *own_ : Adopt (); }
    static CwSTextPool& Adopt ();
    static void Leave (CwSTextPool& pool); // to the next thread
    void AddBlock ();

    static constinit thread_local CwSTextPool* own_;

    std::array<Piece*, largest / step> free_ {};
    std::byte *next_ = nullptr, *end_ = nullptr;
    static constexpr std::size_t firstBlock = 16 * 1024;
    std::size_t blockSize_ = firstBlock;
};

// The pool of a thread that lets another one work for it. What that one makes is given back here, so with a pool of its
// own it would take new memory each time.
class CwSTextPool::Loan
{
public:
    Loan () noexcept : pool_ (std::exchange (own_, nullptr)) {}
    ~Loan ();
    Loan (const Loan&) = delete;
    Loan& operator= (const Loan&) = delete;

    // On the other thread: before its work, and after it.
    void Swap () noexcept { std::swap (own_, pool_); }

private:
    CwSTextPool* pool_;
};
