// A library that is loaded when one of its functions is first needed.
//
// The program must start where a library or a function is missing. So both are looked up by name, and what is missing
// becomes a message, or nothing where the caller has another way.
#pragma once

#include "platform/programs/library.h"

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

class CwDynDll
{
public:
    enum class Kind
    {
        System,   // a missing function is missing in this version of the system
        Companion // comes with the program: looked for beside it first
    };

    // What is told about a missing library or function. The messages have the caller's id, or one of their own for 0.
    enum class Report
    {
        Nothing,
        Library,
        Function,
        Both
    };

    explicit CwDynDll (std::string name, Kind kind = Kind::System) : name_ (std::move (name)), kind_ (kind) {}

    // Repeated calls keep the library that was loaded first. After a failure the next call tries again.
    bool Load ();
    bool LoadOrReport (int id = 0);

    // Functions taken from the library must not be called any more.
    void Unload ();

    // Null where the library or the function is missing.
    template <class Function>
    Function* GetProc (std::string_view function, int id = 0, Report report = Report::Nothing)
    {
        return reinterpret_cast<Function*> (Find (function, id, report));
    }

private:
    std::shared_ptr<platform::Library> Library ();
    platform::LibraryFunction Find (std::string_view function, int id, Report report);

    const std::string name_;
    const Kind kind_;
    std::mutex mutex_;
    std::shared_ptr<platform::Library> library_;
};
