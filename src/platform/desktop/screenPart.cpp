#include "platform/desktop/screenPart.h"

#include "platform/desktop/guiThread.h"
#include "platform/names.h"
#include "platform/programs/environment.h"

#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>

namespace platform
{
namespace
{
struct Failure
{
    std::mutex mutex;
    std::string text;
};

Failure& failure ()
{
    static auto* const last = new Failure; // workers may outlive the statics
    return *last;
}

// Read by the GUI thread, since the toolkit takes the thread that reads it for the one with the windows. It stays.
void* readPart ()
{
    return askGui (
        []
        {
            std::error_code ignored;
            const auto program = std::filesystem::read_symlink ("/proc/self/exe", ignored);
            void* const part =
                dlopen ((program.parent_path () / "velantis-screen.so").c_str (), RTLD_NOW | RTLD_LOCAL);
            setScreenPartFailure (part ? "" : fromHostText (dlerror ()));
            return part;
        });
}
}

bool isDisplayNamed ()
{
    return std::ranges::any_of (std::initializer_list<const char*> {"QT_QPA_PLATFORM", "DISPLAY", "WAYLAND_DISPLAY"},
                                [] (const char* name) { return !environment (name).value_or ("").empty (); });
}

// A static value made by the first caller would hold up the GUI thread, which comes for it too, while that caller waits
// for the GUI thread.
PartFunction findScreenFunction (const char* name)
{
    static std::atomic<void*> known = nullptr;
    if (!known)
        known = readPart ();
    void* const part = known;
    return part ? reinterpret_cast<PartFunction> (dlsym (part, name)) : nullptr;
}

void setScreenPartFailure (std::string reason)
{
    const std::lock_guard lock (failure ().mutex);
    failure ().text = std::move (reason);
}

std::string screenPartFailure ()
{
    const std::lock_guard lock (failure ().mutex);
    return failure ().text;
}
}
