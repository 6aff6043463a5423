// Libraries and their functions, by name.
//
// The libraries of the system that definitions and modules name do not exist on this host. What one of them offers
// here is a table that names our own functions; a library that has no table is a file of the host: its base name with
// the host's ending, beside the program first where the caller asks for that.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
using LibraryFunction = void (*) ();

class Library
{
public:
    virtual ~Library () = default;

    // Nothing, with the number of the failure, where the library lacks the function.
    virtual LibraryFunction find (std::string_view name) const = 0;
};

std::shared_ptr<Library> loadLibrary (std::string_view name, bool besideProgram = false);

// The name that the file of a library has on this host: "C:\dir\x.so" for "C:\dir\x.dll".
std::string libraryFile (std::string_view name);

// The paths of the program and of all libraries that it has loaded.
std::vector<std::string> loadedLibraries ();

// What a library hands over in a block from malloc, which is freed; the bytes behind its end may come along.
std::string takeBlock (void* block);

// Adds a function of ours to a library of the system; for the start of the program.
void provideFunction (std::string_view library, std::string_view name, LibraryFunction function);
}
