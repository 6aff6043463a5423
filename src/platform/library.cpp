#include "platform/library.h"

#include "platform/drives.h"
#include "platform/error.h"
#include "platform/names.h"
#include "platform/process.h"

#include <dlfcn.h>
#include <link.h>
#include <malloc.h>

#include <cstdlib>
#include <map>
#include <mutex>

namespace platform
{
namespace
{
using Functions = std::map<std::string, LibraryFunction, std::less<>>;

class OwnLibrary : public Library
{
public:
    explicit OwnLibrary (Functions functions) : functions_ (std::move (functions)) {}

    LibraryFunction find (std::string_view name) const override
    {
        const auto found = functions_.find (name);
        return found != functions_.end () ? found->second : (fail (error::procedureNotFound), nullptr);
    }

private:
    Functions functions_;
};

class HostLibrary : public Library
{
public:
    explicit HostLibrary (void* handle) noexcept : handle_ (handle) {}
    ~HostLibrary () override { dlclose (handle_); }

    LibraryFunction find (std::string_view name) const override
    {
        void* const function = dlsym (handle_, std::string (name).c_str ());
        return function ? reinterpret_cast<LibraryFunction> (function) : (fail (error::procedureNotFound), nullptr);
    }

private:
    void* handle_;
};

std::mutex mutex;

std::map<std::string, Functions, std::less<>>& ownLibraries ()
{
    static std::map<std::string, Functions, std::less<>> libraries;
    return libraries;
}

// "C:\dir\Name.DLL" and "name.dll" are the same library.
std::string keyOf (std::string_view name)
{
    std::string key = foldHostName (toHostText (name.substr (name.rfind ('\\') + 1)));
    if (key.ends_with (".dll"))
        key.resize (key.size () - 4);
    return key;
}

void* open (const std::string& file)
{
    return dlopen (file.c_str (), RTLD_NOW | RTLD_LOCAL);
}
}

std::shared_ptr<Library> loadLibrary (std::string_view name, bool besideProgram)
{
    {
        const std::lock_guard lock (mutex);
        if (const auto own = ownLibraries ().find (keyOf (name)); own != ownLibraries ().end ())
            return std::make_shared<OwnLibrary> (own->second);
    }
    const auto directoryEnd = name.rfind ('\\');
    std::string base = toHostText (name.substr (directoryEnd + 1));
    base = base.substr (0, base.rfind ('.')) + ".so";

    void* handle = nullptr;
    if (directoryEnd != name.npos)
    {
        const auto directory = hostPath (name.substr (0, directoryEnd + 1));
        handle = directory ? open (*directory + '/' + base) : nullptr;
    }
    else
    {
        const auto program = besideProgram ? ownProgram () : std::nullopt;
        if (const auto path = program ? hostPath (*program) : std::nullopt)
            handle = open (path->substr (0, path->rfind ('/') + 1) + base);
        if (!handle)
            handle = open (base);
    }
    if (!handle)
        return fail (error::moduleNotFound), nullptr;
    return std::make_shared<HostLibrary> (handle);
}

std::vector<std::string> loadedLibraries ()
{
    std::vector<std::string> paths;
    const auto add = [] (dl_phdr_info* info, std::size_t, void* list)
    {
        if (info->dlpi_name[0] == '/')
            static_cast<std::vector<std::string>*> (list)->push_back (programPath (info->dlpi_name));
        return 0;
    };
    if (const auto program = ownProgram ())
        paths.push_back (*program);
    dl_iterate_phdr (add, &paths);
    return paths;
}

std::string takeBlock (void* block)
{
    const std::unique_ptr<void, decltype (&std::free)> owner (block, std::free);
    return block ? std::string (static_cast<const char*> (block), malloc_usable_size (block)) : std::string ();
}

void provideFunction (std::string_view library, std::string_view name, LibraryFunction function)
{
    const std::lock_guard lock (mutex);
    ownLibraries ()[keyOf (library)].insert_or_assign (std::string (name), function);
}
}
