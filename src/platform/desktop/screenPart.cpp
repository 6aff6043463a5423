#include "platform/desktop/screenPart.h"

#include "platform/desktop/guiThread.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/sharing.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/programs/environment.h"
#include "platform/users/accounts.h"

#include <dlfcn.h>
#include <fcntl.h>

#include <algorithm>
#include <atomic>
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

std::string partFile ()
{
    const std::string program = hostProgram ("/proc/self");
    return program.substr (0, program.rfind ('/') + 1) + "velantis-screen.so";
}

Descriptor& keptPart ()
{
    static auto* const only = new Descriptor; // workers may outlive the statics
    return *only;
}

// While one program of a directory runs, what replaces its part waits beside it for the restart. The others may be new
// already, and need it now.
void* readNewerPart ()
{
    void* part = dlopen (partFile ().c_str (), RTLD_NOW | RTLD_LOCAL); // since the restart
    for (int i = 0; !part && i < 10; ++i)
        part = dlopen ((partFile () + ".00" + std::to_string (i)).c_str (), RTLD_NOW | RTLD_LOCAL);
    return part;
}

// Read by the GUI thread, since the toolkit takes the thread that reads it for the one with the windows. It stays.
void* readPart ()
{
    return askGui (
        []
        {
            std::string file = partFile ();
            const auto kept = hostInfo (keptPart ().get ()), now = hostInfo (file, true);
            if (kept && !(now && now->isSameFile (*kept)))
                file = openPath (keptPart ().get ());
            void* part = dlopen (file.c_str (), RTLD_NOW | RTLD_LOCAL);
            const std::string reason = part ? "" : fromHostText (dlerror ());
            if (!part)
                part = readNewerPart ();
            setScreenPartFailure (part ? "" : reason);
            return part;
        });
}
}

bool isDisplayNamed ()
{
    return std::ranges::any_of (std::initializer_list<const char*> {"QT_QPA_PLATFORM", "DISPLAY", "WAYLAND_DISPLAY"},
                                [] (const char* name) { return !environment (name).value_or ("").empty (); });
}

// Some terminals add the number of a screen, as in ":0.0".
std::string displayName ()
{
    const std::string name = environment ("DISPLAY").value_or ("");
    return computerName () + ' ' +
           (name.empty () ? environment ("WAYLAND_DISPLAY").value_or ("")
                          : name.substr (0, name.find ('.', name.rfind (':'))));
}

void keepScreenPart ()
{
    keptPart () = Descriptor (open (partFile ().c_str (), O_RDONLY | O_CLOEXEC));
    denyWriting (keptPart ().get ()); // a script that replaces the program puts both off until the restart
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
