/*
 * Lets go of shared objects with a bounded use of the stack, keeps the register for the search for
 * cycles up to date, and finds the kind of object that belongs to a type.
 */
#include "script/value/CwSRefVar.h"

#include "script/value/CwSCycles.h"
#include "script/value/CwSTextPool.h"

#include <array>
#include <vector>

namespace
{
// How much of the C++ stack the release of objects inside objects may use.
constexpr int maxNested = 100;
thread_local constinit int nested = 0;
thread_local constinit std::vector<const CwSRefVar*>* waiting = nullptr; // made when the stack is used up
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
    // The register must not keep an object that is gone.
    if (place_ != 0)
        CwSCycles::Get ().Remove (*this);
}

void CwSRefVar::Dispose (const CwSRefVar* object) noexcept
{
    // In a chain of 250 objects, the first 100 are deleted inside each other and the next one
    // waits here.
    if (nested == maxNested) [[unlikely]]
    {
        if (!waiting)
            waiting = new std::vector<const CwSRefVar*>;
        waiting->push_back (object);
        return;
    }
    ++nested;
    delete object;
    if (nested == 1 && waiting) [[unlikely]]
    {
        // The count is still 1, so calls from these destructors never start this loop themselves;
        // what gets too deep again joins the same list. Each object is taken off before its
        // delete, which may add others.
        while (!waiting->empty ())
        {
            object = waiting->back ();
            waiting->pop_back ();
            delete object;
        }
        delete std::exchange (waiting, nullptr);
    }
    --nested;
}

void CwSRefVar::Register (bool isRegistered)
{
    isRegistered ? CwSCycles::Get ().Add (*this) : CwSCycles::Get ().Remove (*this);
}

void CwSRefVar::FreeCycles ()
{
    CwSCycles::Get ().Free ();
}

namespace
{
std::array<const CwSObjectKind*, CwSTypeCount>& objectKinds () noexcept
{
    // Ready before any constructor runs, so kinds in other sources can name themselves in whatever
    // order they start.
    static constinit std::array<const CwSObjectKind*, CwSTypeCount> kinds {};
    return kinds;
}
}

CwSObjectKind::CwSObjectKind (CwSType type, Create create, Read read) noexcept : create (create), read (read)
{
    // Only the address is kept: a kind has to live as long as it may be looked up.
    objectKinds ()[static_cast<std::size_t> (type)] = this;
}

const CwSObjectKind* CwSObjectKind::Find (CwSType type) noexcept
{
    return objectKinds ()[static_cast<std::size_t> (type)];
}
