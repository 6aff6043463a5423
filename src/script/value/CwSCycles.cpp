#include "script/value/CwSCycles.h"

#include "script/value/CwSValue.h"

#include <algorithm>
#include <sys/single_threaded.h>

namespace
{
constexpr std::size_t fewObjects = 100'000; // not worth a search
constexpr std::int32_t used = -1;

class EmptyValues final : public CwSRefVar::Visitor
{
public:
    void Visit (CwSValue& value) override { value.SetVoid (); }
};
}

// Most scripts have no second thread, and millions of objects.
class CwSCycles::Lock
{
public:
    explicit Lock (std::mutex& mutex) : mutex_ (__libc_single_threaded ? nullptr : &mutex)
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
    objects_.push_back ({&object, ThisThread ()});
    const auto place = static_cast<std::uint32_t> (objects_.size ());
    object.place_.store (place, std::memory_order_relaxed);
    return place;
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
    if (place != objects_.size ())
    {
        objects_[place - 1] = objects_.back ();
        objects_[place - 1].object->place_.store (place, std::memory_order_relaxed);
    }
    objects_.pop_back ();
}

// Takes every reference that comes from an object off that object's count. What is found on the way, as a list of
// structures that can hold it, takes part like the others.
class CwSCycles::CountInner final : public CwSRefVar::Visitor
{
public:
    explicit CountInner (CwSCycles& cycles) noexcept : cycles_ (cycles) {}
    void Visit (CwSValue& value) override
    {
        if (!IsRefTypeCode (value.GetEffectiveType ()))
            return;
        CwSRefVar& object = value.GetObject ();
        std::uint32_t place = object.place_.load (std::memory_order_relaxed);
        if (place == 0)
        {
            place = cycles_.Register (object);
            cycles_.outer_.push_back (object.RefCount ());
        }
        --cycles_.outer_[place - 1];
    }

private:
    CwSCycles& cycles_;
};

// Follows the references of objects that are in use.
class CwSCycles::FindUsed final : public CwSRefVar::Visitor
{
public:
    explicit FindUsed (CwSCycles& cycles) noexcept : cycles_ (cycles) {}
    void Visit (CwSValue& value) override
    {
        if (IsRefTypeCode (value.GetEffectiveType ()))
            Use (value.GetObject ());
    }
    void Use (CwSRefVar& object)
    {
        std::int32_t& outer = cycles_.outer_[object.place_.load (std::memory_order_relaxed) - 1];
        if (outer != used)
            found_.push_back (&object);
        outer = used;
    }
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
};

// What nobody outside holds, and nobody whom somebody outside holds, can only be reached by itself.
std::vector<CwSRef<CwSRefVar>> CwSCycles::TakeUnused ()
{
    const std::size_t registered = objects_.size ();
    const std::uint32_t thread = ThisThread ();
    outer_.resize (registered);
    // Other threads are at work with theirs. An object without a count is a variable of the program.
    std::ranges::transform (objects_, outer_.begin (),
                            [&] (const Item& item)
                            { return item.thread == thread ? std::max (item.object->RefCount (), 1) : 1; });
    CountInner countInner (*this);
    for (std::size_t i = 0; i < objects_.size (); ++i)
        if (objects_[i].thread == thread)
            objects_[i].object->VisitValues (countInner);

    FindUsed findUsed (*this);
    for (std::size_t i = 0; i < objects_.size (); ++i)
        if (objects_[i].thread == thread && outer_[i] > 0)
        {
            findUsed.Use (*objects_[i].object);
            findUsed.Follow ();
        }

    std::vector<CwSRef<CwSRefVar>> unused;
    std::size_t kept = 0;
    for (std::size_t i = 0; i < objects_.size (); ++i)
    {
        const Item item = objects_[i];
        const bool isUnused = item.thread == thread && outer_[i] == 0;
        if (isUnused)
            unused.emplace_back (item.object);
        const bool isKept = !isUnused && i < registered;
        if (isKept)
            objects_[kept++] = item;
        item.object->place_.store (isKept ? static_cast<std::uint32_t> (kept) : 0, std::memory_order_relaxed);
    }
    objects_.resize (kept);
    outer_.clear ();
    return unused;
}

void CwSCycles::Free ()
{
    std::vector<CwSRef<CwSRefVar>> unused;
    {
        const Lock lock (mutex_);
        CwSRefVar::isTimeToFree_.store (false, std::memory_order_relaxed);
        unused = TakeUnused ();
        limit_ = 2 * objects_.size ();
    }
    // All references among them go first: then each one can go by itself.
    EmptyValues emptyValues;
    for (const CwSRef<CwSRefVar>& object : unused)
        object->VisitValues (emptyValues);
}
