#include "script/value/CwSCycles.h"

#include "platform/memory.h"
#include "platform/sync.h"
#include "script/value/CwSValue.h"

#include <algorithm>
#include <new>

namespace
{
constexpr std::size_t fewObjects = 100'000; // not worth a search
constexpr std::int32_t used = -1;

class EmptyValues final : public CwSRefVar::Visitor
{
public:
    void Visit (std::span<CwSValue> values) override
    {
        for (CwSValue& value : values)
            value.SetVoid ();
    }
};
}

// Most scripts have no second thread, and millions of objects.
class CwSCycles::Lock
{
public:
    explicit Lock (std::mutex& mutex) : mutex_ (platform::hasOneThread () ? nullptr : &mutex)
    {
        if (mutex_)
            mutex_->lock ();
    }
    ~Lock ()
    {
        if (mutex_)
            mutex_->unlock ();
    }

private:
    std::mutex* mutex_;
};

CwSCycles& CwSCycles::Get ()
{
    static CwSCycles& cycles = *new CwSCycles; // outlives every object
    return cycles;
}

std::uint32_t CwSCycles::ThisThread () noexcept
{
    static constinit std::atomic<std::uint32_t> last = 0;
    static constinit thread_local std::uint32_t own = 0;
    return own != 0 ? own : own = ++last;
}

std::uint32_t CwSCycles::Register (CwSRefVar& object)
{
    if (count_ == blocks_.size () * blockSize)
        AddBlock ();
    At (count_) = {&object, ThisThread (), 0};
    const auto place = static_cast<std::uint32_t> (++count_);
    object.place_.store (place, std::memory_order_relaxed);
    return place;
}

void CwSCycles::AddBlock ()
{
    constexpr std::size_t size = blockSize * sizeof (Item);
    auto* const block = static_cast<Item*> (operator new (size, std::align_val_t (size)));
    platform::expectFullUse (block, size);
    blocks_.push_back (block);
}

void CwSCycles::Add (CwSRefVar& object)
{
    const Lock lock (mutex_);
    if (Register (object) > std::max (limit_, fewObjects))
        CwSRefVar::isTimeToFree_.store (true, std::memory_order_relaxed);
}

void CwSCycles::Remove (CwSRefVar& object) noexcept
{
    const Lock lock (mutex_);
    const std::uint32_t place = object.place_.load (std::memory_order_relaxed);
    object.place_.store (0, std::memory_order_relaxed);
    if (const Item last = At (--count_); last.object != &object)
    {
        At (place - 1) = last;
        last.object->place_.store (place, std::memory_order_relaxed);
    }
}

// Counts the references that come from the objects themselves. What is found on the way, as a list of structures that can
// hold it, takes part like the others.
class CwSCycles::CountInner final : public CwSRefVar::Visitor
{
public:
    explicit CountInner (CwSCycles& cycles) noexcept : cycles_ (cycles) {}
    void Visit (std::span<CwSValue> values) override
    {
        for (const CwSValue& value : values)
        {
            if (!IsRefTypeCode (value.GetEffectiveType ()))
                continue;
            CwSRefVar& object = value.GetObject ();
            std::uint32_t place = object.place_.load (std::memory_order_relaxed);
            if (place == 0)
                place = cycles_.Register (object);
            ++cycles_.At (place - 1).inner;
        }
    }

private:
    CwSCycles& cycles_;
};

// Follows the references of objects that are in use.
class CwSCycles::FindUsed final : public CwSRefVar::Visitor
{
public:
    explicit FindUsed (CwSCycles& cycles) noexcept : cycles_ (cycles) {}
    void Visit (std::span<CwSValue> values) override
    {
        for (const CwSValue& value : values)
            if (IsRefTypeCode (value.GetEffectiveType ()))
                Use (value.GetObject ());
    }
    void Use (CwSRefVar& object)
    {
        std::int32_t& inner = cycles_.At (object.place_.load (std::memory_order_relaxed) - 1).inner;
        if (inner == used)
            return;
        inner = used;
        ++count_;
        found_.push_back (&object);
    }
    std::size_t Count () const noexcept { return count_; }
    void Follow ()
    {
        while (!found_.empty ())
        {
            CwSRefVar* const object = found_.back ();
            found_.pop_back ();
            object->VisitValues (*this);
        }
    }

private:
    CwSCycles& cycles_;
    std::vector<CwSRefVar*> found_;
    std::size_t count_ = 0;
};

// What nobody outside holds, and nobody whom somebody outside holds, can only be reached by itself. Other threads are at
// work with their objects meanwhile.
std::vector<CwSRef<CwSRefVar>> CwSCycles::TakeUnused ()
{
    const std::size_t registered = count_;
    const std::uint32_t thread = ThisThread ();
    for (std::size_t i = 0; i < registered; ++i)
        At (i).inner = 0;
    CountInner countInner (*this);
    for (std::size_t i = 0; i < count_; ++i)
        if (At (i).thread == thread)
            At (i).object->VisitValues (countInner);

    FindUsed findUsed (*this);
    for (std::size_t i = 0; i < count_; ++i)
        // An object without a count is a variable of the program.
        if (const Item item = At (i);
            item.thread == thread && item.inner != used && item.inner < std::max (item.object->RefCount (), 1))
        {
            findUsed.Use (*item.object);
            findUsed.Follow ();
        }

    std::vector<CwSRef<CwSRefVar>> unused;
    unused.reserve (count_ - findUsed.Count ());
    std::size_t kept = 0;
    for (std::size_t i = 0; i < count_; ++i)
    {
        const Item item = At (i);
        const bool isUnused = item.thread == thread && item.inner != used;
        if (isUnused)
            unused.emplace_back (item.object);
        const bool isKept = !isUnused && i < registered;
        if (isKept)
            At (kept++) = item;
        if (!isKept || kept != i + 1)
            item.object->place_.store (isKept ? static_cast<std::uint32_t> (kept) : 0, std::memory_order_relaxed);
    }
    count_ = kept;
    return unused;
}

void CwSCycles::Free ()
{
    std::vector<CwSRef<CwSRefVar>> unused;
    {
        const Lock lock (mutex_);
        CwSRefVar::isTimeToFree_.store (false, std::memory_order_relaxed);
        unused = TakeUnused ();
        limit_ = 2 * count_;
    }
    // All references among them go first: then each one can go by itself.
    EmptyValues emptyValues;
    for (const CwSRef<CwSRefVar>& object : unused)
        object->VisitValues (emptyValues);
}
