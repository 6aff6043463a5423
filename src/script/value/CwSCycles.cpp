#include "script/value/CwSCycles.h"

#include "platform/sync.h"
#include "script/value/CwSValue.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t used = 0xFFFFFFFF; // in the place of an object, while searching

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

void CwSCycles::Register (CwSRefVar& object)
{
    if (count_ == blocks_.size () * blockSize)
        blocks_.push_back (new Item[blockSize]);
    At (count_) = {&object, ThisThread ()};
    SetPlace (object, ++count_);
}

void CwSCycles::Add (CwSRefVar& object)
{
    const Lock lock (mutex_);
    Register (object);
    CwSRefVar::CountRegistered ();
}

void CwSCycles::Remove (CwSRefVar& object) noexcept
{
    const Lock lock (mutex_);
    --CwSRefVar::registered_;
    const std::uint32_t place = PlaceOf (object);
    SetPlace (object, 0);
    if (const Item last = At (--count_); last.object != &object)
    {
        At (place - 1) = last;
        SetPlace (*last.object, place);
    }
}

// Counts the references that come from the objects themselves: each adds 1 to the place that its object knows. What is
// found on the way, as a list of structures that can hold it, takes part like the others.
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
            if (PlaceOf (object) == 0)
                cycles_.Register (object);
            SetPlace (object, PlaceOf (object) + 1);
        }
    }

private:
    CwSCycles& cycles_;
};

// Follows the references of objects that are in use.
class CwSCycles::FindUsed final : public CwSRefVar::Visitor
{
public:
    void Visit (std::span<CwSValue> values) override
    {
        for (const CwSValue& value : values)
            if (IsRefTypeCode (value.GetEffectiveType ()))
                Use (value.GetObject ());
    }
    void Use (CwSRefVar& object)
    {
        if (PlaceOf (object) == used)
            return;
        SetPlace (object, used);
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
    std::vector<CwSRefVar*> found_;
    std::size_t count_ = 0;
};

// What nobody outside holds, and nobody whom somebody outside holds, can only be reached by itself. Other threads are
// at work with their objects meanwhile.
std::vector<CwSRef<CwSRefVar>> CwSCycles::TakeUnused ()
{
    const std::size_t registered = count_;
    const std::uint32_t thread = ThisThread ();
    CountInner countInner (*this);
    for (std::size_t i = 0; i < count_; ++i)
        if (At (i).thread == thread)
            At (i).object->VisitValues (countInner);

    FindUsed findUsed;
    for (std::size_t i = 0; i < count_; ++i)
    {
        const Item item = At (i);
        const std::uint32_t place = PlaceOf (*item.object);
        if (item.thread != thread || place == used)
            continue;
        const auto inner = static_cast<std::int32_t> (place - (i + 1));
        if (inner < std::max (item.object->RefCount (), 1)) // an object without a count is a variable of the program
        {
            findUsed.Use (*item.object);
            findUsed.Follow ();
        }
    }

    std::vector<CwSRef<CwSRefVar>> unused;
    unused.reserve (count_ - findUsed.Count ());
    std::size_t kept = 0;
    for (std::size_t i = 0; i < count_; ++i)
    {
        const Item item = At (i);
        const bool isUnused = item.thread == thread && PlaceOf (*item.object) != used;
        if (isUnused)
            unused.emplace_back (item.object);
        const bool isKept = !isUnused && i < registered;
        if (isKept)
            At (kept++) = item;
        SetPlace (*item.object, isKept ? kept : 0);
    }
    CwSRefVar::registered_ -= registered - kept;
    count_ = kept;
    return unused;
}

void CwSCycles::Free ()
{
    std::vector<CwSRef<CwSRefVar>> unused;
    {
        const Lock lock (mutex_);
        CwSRefVar::isTimeToFree_.store (false, std::memory_order_relaxed);
        if (CwSRefVar::registered_ != 0) // otherwise all that are left are at rest
            unused = TakeUnused ();
        CwSRefVar::enough_ = std::max (2 * CwSRefVar::registered_, CwSRefVar::few);
    }
    // All references among them go first: then each one can go by itself.
    EmptyValues emptyValues;
    for (const CwSRef<CwSRefVar>& object : unused)
        object->VisitValues (emptyValues);
}
