// Libraries of the host that few runs need. To read one takes as long as a small script does, so it is read when the
// first of its functions is called.
//
//     constinit const platform::LateLibrary sqlite ("libsqlite3.so.0");
//     LATE_FUNCTION (sqlite, sqlite3_open_v2);
//
// This stands in front of the function that the library's header declares, and is called like it.
#pragma once

#include <atomic>

namespace platform
{
class LateLibrary
{
public:
    constexpr explicit LateLibrary (const char* file) noexcept : file_ (file) {}

    bool isThere () const noexcept;

    // Keeps a handle free for reading libraries, whatever the program opens later. To be called once, at the start.
    static void reserveHandle () noexcept;

    // Ends the program where the library or the function is missing, as the host does with a program at its start.
    void* find (const char* function) const noexcept;

private:
    const char* file_;
    mutable std::atomic<void*> handle_ = nullptr;
};

template <class Function>
class LateFunction
{
public:
    constexpr LateFunction (const LateLibrary& library, const char* name) noexcept : library_ (library), name_ (name)
    {
    }

    operator Function* () const noexcept
    {
        Function* function = function_.load (std::memory_order_relaxed);
        if (!function)
            function_.store (function = reinterpret_cast<Function*> (library_.find (name_)),
                             std::memory_order_relaxed);
        return function;
    }

private:
    const LateLibrary& library_;
    const char* name_;
    mutable std::atomic<Function*> function_ = nullptr;
};
}

// In two steps, since some headers give their functions other names by macros.
#define LATE_FUNCTION(library, name) LATE_FUNCTION_NAMED (library, name)
#define LATE_FUNCTION_NAMED(library, name) \
    constinit const platform::LateFunction<decltype (::name)> name (library, #name)
