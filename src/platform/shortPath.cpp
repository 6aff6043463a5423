#include "platform/shortPath.h"

#include "platform/rights.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <atomic>
#include <ctime>

namespace platform
{
namespace
{
std::atomic<const std::string*> systemTree = nullptr;

bool isOpenAs (int handle, const std::string& path)
{
    struct stat opened, there;
    return handle >= 0 && fstat (handle, &opened) == 0 && stat (path.c_str (), &there) == 0 &&
           opened.st_dev == there.st_dev && opened.st_ino == there.st_ino;
}

int handleOf (const std::string& tree) noexcept
{
    static std::atomic<int> handle = -1;
    static std::atomic<std::int64_t> lookedAt = -1;
    timespec time;
    clock_gettime (CLOCK_MONOTONIC_COARSE, &time);
    const std::int64_t now = time.tv_sec * 10 + time.tv_nsec / 100'000'000;
    if (lookedAt != now)
    {
        if (!isOpenAs (handle, tree)) // the one before stays open, since other threads may be using it
            handle = open (tree.c_str (), O_PATH | O_DIRECTORY | O_CLOEXEC);
        lookedAt = now;
    }
    return handle;
}
}

ShortPath shortPath (const std::string& host) noexcept
{
    const std::string* const tree = systemTree;
    const bool isInTree = tree && host.size () > tree->size () + 1 && host[tree->size ()] == '/' &&
                          host.starts_with (*tree) && areRightsOwn (); // others may not be let through the home
    if (const int handle = isInTree ? handleOf (*tree) : -1; handle >= 0)
        return {handle, host.c_str () + tree->size () + 1};
    return {AT_FDCWD, host.c_str ()};
}

int openShort (const std::string& host, int flags, std::uint32_t mode) noexcept
{
    const auto [directory, name] = shortPath (host);
    return openat (directory, name, flags, mode);
}

const std::string& keepTreeOpen (const std::string& tree) noexcept
{
    systemTree = &tree;
    return tree;
}
}
