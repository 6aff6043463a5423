#include "platform/screenPart.h"

#include "platform/environment.h"
#include "platform/guiThread.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>

namespace platform
{
namespace
{
// Read by the GUI thread, since the toolkit takes the thread that reads it for the one with the windows. It stays.
void* readPart ()
{
    return askGui (
        []
        {
            std::error_code ignored;
            const auto program = std::filesystem::read_symlink ("/proc/self/exe", ignored);
            return dlopen ((program.parent_path () / "velantis-screen.so").c_str (), RTLD_NOW | RTLD_LOCAL);
        });
}
}

bool isDisplayNamed ()
{
    return std::ranges::any_of (std::initializer_list<const char*> {"QT_QPA_PLATFORM", "DISPLAY", "WAYLAND_DISPLAY"},
                                [] (const char* name) { return !environment (name).value_or ("").empty (); });
}

PartFunction findScreenFunction (const char* name)
{
    static void* const part = readPart ();
    return part ? reinterpret_cast<PartFunction> (dlsym (part, name)) : nullptr;
}
}
