#include "platform/files/leftovers.h"

#include "platform/atExit.h"
#include "platform/files/inside/entries.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/hostText.h"
#include "platform/time.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <mutex>
#include <optional>
#include <set>

namespace platform
{
namespace
{
constexpr std::string_view nameStart = ".velantis-";

// Processes have numbers of their own in each container, and on each machine until it starts again. Others may write to
// the same directory, and nobody sees here whether they still run.
const std::string& surroundings ()
{
    static const std::string& known = *new std::string (
        []
        {
            struct stat numbers = {};
            stat ("/proc/self/ns/pid", &numbers);
            return hostText ("/proc/sys/kernel/random/boot_id").substr (0, 8) + '.' + std::to_string (numbers.st_ino);
        }());
    return known;
}

struct Maker
{
    std::string_view surroundings;
    pid_t process = 0;
};

// Nothing for other names.
std::optional<Maker> makerOf (std::string_view name)
{
    if (!name.starts_with (nameStart))
        return std::nullopt;
    name.remove_prefix (nameStart.size ());
    const std::size_t place = std::min (name.find ('-'), name.size ());
    const std::string_view number = name.substr (std::min (place + 1, name.size ()));
    Maker maker = {name.substr (0, place)};
    const auto [end, error] = std::from_chars (number.data (), number.data () + number.size (), maker.process);
    const bool isOne =
        error == std::errc () && end != number.data () + number.size () && *end == '-' && maker.process > 0;
    return isOne ? std::optional (maker) : std::nullopt;
}

// A process that has ended may stay in the host's list: in many containers nobody takes note of its end.
bool isRunning (pid_t process)
{
    if (kill (process, 0) != 0 && errno == ESRCH)
        return false;
    const Lines status = readLines ("/proc/" + std::to_string (process) + "/stat"); // "12 (name) Z ..."
    const std::size_t name = status.empty () ? std::string::npos : status.front ().rfind (") ");
    return name == std::string::npos || status.front ().compare (name + 2, 1, "Z") != 0;
}

bool isHeld (int directory, const char* name)
{
    const Descriptor entry (openat (directory, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    return !entry || flock (entry.get (), LOCK_EX | LOCK_NB) != 0;
}

// In a directory of his, somebody could give such a name to one of the administrator's that he cannot delete himself.
bool isNamedByOthers (int directory)
{
    const auto info = hostInfo (directory);
    return actsAsRoot () && info && !isAdministrator (info->owner);
}

// What other users have made is their business, whatever they call it.
bool mayGo (int directory, const char* name)
{
    constexpr FileTime longestWork = 7 * unitsPerDay; // on one file among many
    const auto info = hostInfo (directory, name);
    if (!info || info->owner != geteuid ())
        return false;
    if (info->isDirectory ())
        return !isHeld (directory, name) && !isNamedByOthers (directory);
    return std::string_view (name).substr (nameStart.size ()).starts_with (surroundings ()) ||
           info->times.written + longestWork < systemTime ();
}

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
    static std::once_flag isRegistered;
    std::call_once (isRegistered, callAtExit, removeAll);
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

std::string passingName ()
{
    return std::string (nameStart) + surroundings () + '-' + std::to_string (getpid ()) + '-';
}

bool isPassing (std::string_view name)
{
    return makerOf (name).has_value ();
}

bool isLeftover (std::string_view name)
{
    const auto maker = makerOf (name);
    return maker && (maker->surroundings != surroundings () || !isRunning (maker->process));
}

std::vector<std::string> leftoversIn (const Path& directory)
{
    std::vector<std::string> names;
    const auto host = hostPath (directory);
    const Descriptor place (host ? open (host->c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1);
    const auto look = [&] (const dirent64& entry)
    {
        if (isLeftover (entry.d_name) && mayGo (place.get (), entry.d_name))
            names.emplace_back (entry.d_name);
    };
    if (place)
        forEachEntry (place.get (), look);
    return names;
}

void removeLeftFiles (int directory)
{
    static std::mutex& mutex = *new std::mutex; // for the exit
    static auto& seen = *new std::set<FileId>;
    const auto info = hostInfo (directory);
    if (const std::lock_guard lock (mutex); !info || !seen.insert ({info->device, info->inode}).second)
        return;
    const Descriptor place (openat (directory, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    const auto look = [&] (const dirent64& entry)
    {
        if (entry.d_type != DT_DIR && isLeftover (entry.d_name) && mayGo (place.get (), entry.d_name))
            unlinkat (place.get (), entry.d_name, 0);
    };
    if (place)
        forEachEntry (place.get (), look);
}

void holdUntilExit (const Path& directory)
{
    const auto host = hostPath (directory);
    const int place = host ? open (host->c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
    if (place >= 0) // stays open
        flock (place, LOCK_SH | LOCK_NB);
}
}
