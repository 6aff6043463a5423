#include "platform/inside/lateLibrary.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

namespace platform
{
static constinit std::atomic<int> reserved = -1;

void LateLibrary::reserveHandle () noexcept
{
    reserved = open ("/dev/null", O_RDONLY | O_CLOEXEC);
}

bool LateLibrary::isThere () const noexcept
{
    if (!handle_)
        handle_ = dlopen (file_, RTLD_NOW | RTLD_LOCAL);
    if (const int spare = handle_ ? -1 : reserved.exchange (-1); spare >= 0)
    {
        close (spare);
        handle_ = dlopen (file_, RTLD_NOW | RTLD_LOCAL);
        reserveHandle ();
    }
    return handle_;
}

void* LateLibrary::find (const char* function) const noexcept
{
    void* const found = isThere () ? dlsym (handle_, function) : nullptr;
    if (!found)
    {
        std::fprintf (stderr, "velantis: %s\n", dlerror ());
        std::_Exit (127);
    }
    return found;
}
}
