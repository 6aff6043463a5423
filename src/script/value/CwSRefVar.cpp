#include "script/value/CwSRefVar.h"

#include "script/value/CwSTextPool.h"
#include "script/value/CwSValue.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <mutex>
#include <sys/single_threaded.h>
#include <unordered_map>
#include <vector>

// The objects that could hold themselves, each with the thread that made it.
class CwSCycles
{
public:
    static CwSCycles& Get ()
    {
        static CwSCycles& cycles = *new CwSCycles; // outlives every object
        return cycles;
    }

    void Add (CwSRefVar& object)
    {
        const Lock lock (mutex_);
        objects_.push_back ({&object, ThisThread ()});
        object.place_.store (static_cast<std::uint32_t> (objects_.size ()), std::memory_order_relaxed);
    }

    void Remove (CwSRefVar& object) noexcept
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

    std::vector<CwSRefVar*> OfThisThread ()
    {
        const std::lock_guard lock (mutex_);
        std::vector<CwSRefVar*> own;
        for (const Item& item : objects_)
            if (item.thread == ThisThread ())
                own.push_back (item.object);
        return own;
    }

private:
    struct Item
    {
        CwSRefVar* object;
        std::uint32_t thread;
    };

    // Most scripts have no second thread, and millions of objects.
    class Lock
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

    static std::uint32_t ThisThread () noexcept
    {
        static std::atomic<std::uint32_t> next = 0;
        thread_local const std::uint32_t own = next++;
        return own;
    }

    std::mutex mutex_;
    std::vector<Item> objects_;
};

namespace
{
CwSRefVar* objectIn (const CwSValue& value) noexcept
{
    return IsRefTypeCode (value.GetEffectiveType ()) ? &value.GetObject () : nullptr;
}

template <class Action>
class EachObject final : public CwSRefVar::Visitor
{
public:
    explicit EachObject (Action action) : action_ (action) {}
    void Visit (CwSValue& value) override
    {
        if (CwSRefVar* const object = objectIn (value))
            action_ (*object);
    }

private:
    Action action_;
};

class TakeValues final : public CwSRefVar::Visitor
{
public:
    void Visit (CwSValue& value) override { taken_.push_back (std::move (value)); }

private:
    std::vector<CwSValue> taken_;
};

// How much of the C++ stack the release of objects inside objects may use.
constexpr int maxNested = 100;
thread_local constinit int nested = 0;
thread_local constinit std::vector<const CwSRefVar*>* waiting = nullptr;
}

void* CwSRefVar::operator new (std::size_t size)
{
    return CwSTextPool::TakeAny (size);
}

void CwSRefVar::operator delete (void* object, std::size_t size) noexcept
{
    CwSTextPool::GiveAny (object, size);
}

CwSRefVar::~CwSRefVar ()
{
    if (place_ != 0)
        CwSCycles::Get ().Remove (*this);
}

void CwSRefVar::Dispose (const CwSRefVar* object) noexcept
{
    if (nested == maxNested)
    {
        waiting->push_back (object);
        return;
    }
    ++nested;
    if (nested > 1)
        delete object;
    else
    {
        std::vector<const CwSRefVar*> later;
        waiting = &later;
        delete object;
        while (!later.empty ())
        {
            object = later.back ();
            later.pop_back ();
            delete object;
        }
    }
    --nested;
}

void CwSRefVar::SetCanHoldItself (bool can)
{
    if (can == (place_ != 0))
        return;
    can ? CwSCycles::Get ().Add (*this) : CwSCycles::Get ().Remove (*this);
}

void CwSRefVar::FreeCycles ()
{
    // Whoever is held by more than the objects found here is in use, and so is all that it holds.
    std::vector<CwSRefVar*> found = CwSCycles::Get ().OfThisThread ();
    std::unordered_map<CwSRefVar*, std::int32_t> outside; // references from elsewhere
    for (CwSRefVar* object : found)
        outside.emplace (object, object->RefCount ());
    EachObject countInner (
        [&] (CwSRefVar& object)
        {
            const auto [entry, isNew] = outside.emplace (&object, object.RefCount ());
            --entry->second;
            if (isNew)
                found.push_back (&object);
        });
    for (std::size_t i = 0; i < found.size (); ++i)
        found[i]->VisitValues (countInner);

    std::vector<CwSRefVar*> used;
    EachObject markUsed (
        [&] (CwSRefVar& object)
        {
            if (outside.erase (&object) != 0)
                used.push_back (&object);
        });
    for (CwSRefVar* object : found)
    {
        const auto entry = outside.find (object);
        if (entry == outside.end () || entry->second == 0)
            continue;
        outside.erase (entry);
        used.push_back (object);
        while (!used.empty ())
        {
            CwSRefVar* const next = used.back ();
            used.pop_back ();
            next->VisitValues (markUsed);
        }
    }

    // All references to the rest lie in the rest: taken out and dropped together, they free it.
    TakeValues values;
    for (const auto& [object, count] : outside)
        object->VisitValues (values);
}

namespace
{
std::array<const CwSObjectKind*, CwSTypeCount>& objectKinds () noexcept
{
    static constinit std::array<const CwSObjectKind*, CwSTypeCount> kinds {};
    return kinds;
}
}

CwSObjectKind::CwSObjectKind (CwSType type, Create create, Read read) noexcept : create (create), read (read)
{
    objectKinds ()[static_cast<std::size_t> (type)] = this;
}

const CwSObjectKind* CwSObjectKind::Find (CwSType type) noexcept
{
    return objectKinds ()[static_cast<std::size_t> (type)];
}
