#include "platform/programs/library.h"

#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/names.h"
#include "platform/programs/process.h"

#include <dlfcn.h>
#include <link.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>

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

// The first bytes tell for which machines a program was built.
std::optional<ElfW (Ehdr)> headerOf (const std::string& file)
{
    ElfW (Ehdr) header {};
    std::ifstream in (file, std::ios::binary);
    if (!in.read (reinterpret_cast<char*> (&header), sizeof header))
        return std::nullopt;
    return header;
}

// A file that is there but no library for this program is told apart from one that is missing, or needs one that is.
ErrorCode reasonOf (const std::string& file)
{
    if (access (file.c_str (), R_OK) != 0)
        return errno == EACCES ? error::accessDenied : error::moduleNotFound;
    const auto header = headerOf (file), own = headerOf ("/proc/self/exe");
    const bool fits = header && own && std::equal (header->e_ident, header->e_ident + EI_VERSION, own->e_ident) &&
                      header->e_machine == own->e_machine;
    return fits ? error::moduleNotFound : error::badProgram;
}
}

std::string libraryFile (std::string_view name)
{
    const std::size_t base = name.rfind ('\\') + 1, dot = name.rfind ('.');
    return std::string (name.substr (0, dot != name.npos && dot >= base ? dot : name.size ())) + ".so";
}

std::shared_ptr<Library> loadLibrary (std::string_view name, bool besideProgram)
{
    {
        const std::lock_guard lock (mutex);
        if (const auto own = ownLibraries ().find (keyOf (name)); own != ownLibraries ().end ())
            return std::make_shared<OwnLibrary> (own->second);
    }

    const std::string file = libraryFile (name);
    ErrorCode reason = error::moduleNotFound;
    const auto open = [&] (const std::string& path)
    {
        void* const handle = dlopen (path.c_str (), RTLD_NOW | RTLD_LOCAL);
        if (!handle && reason == error::moduleNotFound && path.find ('/') != path.npos)
            reason = reasonOf (path);
        return handle;
    };
    void* handle = nullptr;
    if (file.find ('\\') != file.npos)
    {
        const auto path = hostPath ({file});
        handle = path ? open (*path) : nullptr;
    }
    else
    {
        const auto program = besideProgram ? ownProgram () : std::nullopt;
        if (const auto path =
                program ? hostPath ({program->substr (0, program->rfind ('\\') + 1) + file}) : std::nullopt)
            handle = open (*path);
        if (!handle)
            handle = open (toHostText (file));
    }
    if (!handle)
        return fail (reason), nullptr;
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
