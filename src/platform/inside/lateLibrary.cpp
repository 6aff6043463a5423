#include "platform/inside/lateLibrary.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>

namespace platform
{
bool LateLibrary::isThere () const noexcept
{
    if (!handle_)
        handle_ = dlopen (file_, RTLD_NOW | RTLD_LOCAL);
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
