// The objects that can come to hold themselves, and how those are found that only hold each other.
//
// Counting frees everything else at once. These objects register when they are made; when their number has doubled
// since the last search, the next one is due, so that searching costs a script no more than making the objects did.
#pragma once

#include "script/value/CwSRefVar.h"

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <vector>

class CwSCycles
{
public:
    static CwSCycles& Get ();

    void Add (CwSRefVar& object);
    void Remove (CwSRefVar& object) noexcept;

    // Frees the objects of this thread that nothing reaches any more except themselves.
    void Free ();

private:
    struct Item
    {
        CwSRefVar* object;
        std::uint32_t thread; // that made it
    };
    class Lock;
    class CountInner;
    class FindUsed;

    static std::uint32_t ThisThread () noexcept;
    static std::uint32_t PlaceOf (const CwSRefVar& object) noexcept
    {
        return object.place_.load (std::memory_order_relaxed);
    }
    static void SetPlace (CwSRefVar& object, std::size_t place) noexcept
    {
        object.place_.store (static_cast<std::uint32_t> (place), std::memory_order_relaxed);
    }
    void Register (CwSRefVar& object);
    Item& At (std::size_t place) noexcept { return blocks_[place / blockSize][place % blockSize]; }
    std::vector<CwSRef<CwSRefVar>> TakeUnused ();

    // The register grows in blocks: moving a million entries takes longer than looking at them. An object knows its
    // place, from 1. Where memory runs out, only a block of this size is refused without ending the program.
    static constexpr std::size_t blockSize = 1 << 16;

    std::mutex mutex_;
    std::vector<Item*> blocks_; // never given back
    std::size_t count_ = 0;     // of objects, with those at rest
};
