#include "platform/files/leftovers.h"

#include "platform/files/inside/hostPath.h"

#include <cstdlib>
#include <mutex>
#include <set>
#include <string>

#include <unistd.h>

namespace platform
{
namespace
{
struct Leftovers
{
    std::mutex mutex;
    std::set<std::string, std::less<>> files; // as the host names them
};

Leftovers& leftovers ()
{
    static auto* const all = new Leftovers; // for the exit
    return *all;
}

// Waits for nobody. A thread may still have the file open, which does not keep the host from removing it.
void removeAll ()
{
    Leftovers& all = leftovers ();
    if (const std::unique_lock lock (all.mutex, std::try_to_lock); lock)
        for (const std::string& file : all.files)
            unlink (file.c_str ());
}
}

void removeAtExit (const Path& path)
{
    const auto file = hostPath (path);
    if (!file)
        return;
    static const int isRegistered = std::atexit (removeAll);
    (void)isRegistered;
    const std::lock_guard lock (leftovers ().mutex);
    leftovers ().files.insert (*file);
}

void keepAtExit (const Path& path)
{
    const auto file = hostPath (path);
    const std::lock_guard lock (leftovers ().mutex);
    if (file)
        leftovers ().files.erase (*file);
}
}
