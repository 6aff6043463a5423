// What values share: texts and objects on the heap, each with a count of the values that point at it.
//
// Counting is plain arithmetic: a value and all that it shares belong to one thread at a time. What goes to another
// thread is copied first. Letting go of an object never recurses deeply, however long the chain behind it is.
#pragma once

#include "script/value/CwSType.h"

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>

class CwSValue;

class CwSCounted
{
public:
    CwSCounted (const CwSCounted&) = delete;
    CwSCounted& operator= (const CwSCounted&) = delete;

    void AddRef () const noexcept { ++count_; }
    bool DropRef () const noexcept { return --count_ == 0; } // true: the last one is gone
    std::int32_t RefCount () const noexcept { return count_; }

protected:
    constexpr CwSCounted () noexcept = default;
    ~CwSCounted () = default;

private:
    mutable std::int32_t count_ = 0;
};

// The base of all objects that values share. An object begins with count 0 and is handed at once to a value
// (CwSValue::SetObject) or to a CwSRef.
class CwSRefVar : public CwSCounted
{
public:
    virtual ~CwSRefVar ();

    // Objects are as short-lived as texts, and come from the same pool.
    static void* operator new (std::size_t size);
    static void operator delete (void* object, std::size_t size) noexcept;

    void Release () const noexcept
    {
        if (DropRef ())
            Dispose (this);
    }
    static void Dispose (const CwSRefVar* object) noexcept; // with count 0

    // What kinds can do that are no containers; one that cannot keeps these defaults, and the value reports it.
    virtual CwSRefVar* MakeCopy () const { return nullptr; }
    virtual std::optional<int> CompareTo (const CwSRefVar&) const { return std::nullopt; }
    virtual std::optional<std::string> GetText () const { return std::nullopt; }
    virtual std::optional<std::string> GetPlainText () const { return GetText (); }

    // Shows every value that the object holds, so that objects are found which only hold each other.
    class Visitor
    {
    public:
        virtual void Visit (std::span<CwSValue> values) = 0; // some of them

    protected:
        ~Visitor () = default;
    };
    virtual void VisitValues (Visitor&) {}

    // Frees objects of this thread that nothing reaches any more except themselves, as a list in one of its own
    // elements. Only between two steps of a script: nobody may be using an object without a share in it. Worth it
    // while IsTimeToFree says so, and at the end.
    static void FreeCycles ();
    static bool IsTimeToFree () noexcept { return isTimeToFree_.load (std::memory_order_relaxed); }

    // Objects with places for ANY values can come to hold themselves; FreeCycles looks at those that said so here.
    void SetCanHoldItself (bool can)
    {
        if (can != CanHoldItself ())
            Register (can);
    }
    bool CanHoldItself () const noexcept { return place_.load (std::memory_order_relaxed) != 0; }

protected:
    CwSRefVar () noexcept = default;

    // An object that waits to be used again stays registered, since to register takes longest, but does not count.
    void BeginRest () noexcept { registered_ -= CanHoldItself (); }
    void EndRest () noexcept
    {
        if (CanHoldItself ())
            CountRegistered ();
    }

private:
    friend class CwSCycles;
    void Register (bool isRegistered);
    static void CountRegistered () noexcept
    {
        if (++registered_ > enough_)
            isTimeToFree_.store (true, std::memory_order_relaxed);
    }

    static constexpr std::size_t few = 100'000; // registered objects, not worth a search
    static inline constinit std::size_t registered_ = 0;
    static inline constinit std::size_t enough_ = few; // more than that are worth one

    static inline constinit std::atomic<bool> isTimeToFree_ = false;
    std::atomic<std::uint32_t> place_ = 0; // in the register; other threads change it where they take places away
};

// Keeps an object alive outside of values.
template <class Object>
class CwSRef
{
public:
    CwSRef () noexcept = default;
    CwSRef (Object* object) noexcept : object_ (object)
    {
        if (object_)
            object_->AddRef ();
    }
    CwSRef (const CwSRef& other) noexcept : CwSRef (other.object_) {}
    CwSRef (CwSRef&& other) noexcept : object_ (std::exchange (other.object_, nullptr)) {}
    ~CwSRef ()
    {
        if (object_)
            object_->Release ();
    }
    CwSRef& operator= (CwSRef other) noexcept
    {
        std::swap (object_, other.object_);
        return *this;
    }

    Object* Get () const noexcept { return object_; }
    Object* operator->() const noexcept { return object_; }
    Object& operator* () const noexcept { return *object_; }
    explicit operator bool () const noexcept { return object_; }

private:
    Object* object_ = nullptr;
};

// How the kinds of objects that are no containers come into being. Each names itself at start-up, beside its class:
//     const CwSObjectKind kind (CwSType::Tree, [] () -> CwSRefVar* { return new CwSTree; }, ReadTree);
class CwSObjectKind
{
public:
    using Create = CwSRefVar* (*)();
    using Read = CwSRefVar* (*)(std::string_view text); // null after a message

    CwSObjectKind (CwSType type, Create create, Read read = nullptr) noexcept;

    static const CwSObjectKind* Find (CwSType type) noexcept;

    Create create = nullptr;
    Read read = nullptr; // none for a kind without a text form
};
