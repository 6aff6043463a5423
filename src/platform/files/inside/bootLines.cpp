#include "platform/files/inside/bootLines.h"

#include "platform/error.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>

namespace platform
{
namespace
{
std::string readBootId ()
{
    const Lines lines = readLines ("/proc/sys/kernel/random/boot_id");
    return lines.empty () ? "unknown" : lines.front ();
}

const std::string& bootId ()
{
    static const std::string& id = *new std::string (readBootId ());
    return id;
}

// Holds others off the directory of a list.
class DirectoryLock
{
public:
    explicit DirectoryLock (const std::string& file)
        : handle_ (open (std::filesystem::path (file).parent_path ().c_str (), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        while (handle_ >= 0 && flock (handle_, LOCK_EX) != 0 && errno == EINTR)
            ;
    }
    ~DirectoryLock ()
    {
        if (handle_ >= 0)
            close (handle_);
    }
    DirectoryLock (const DirectoryLock&) = delete;
    DirectoryLock& operator= (const DirectoryLock&) = delete;

private:
    int handle_;
};
}

BootLines readBootLines (const std::string& hostFile)
{
    BootLines result {true, readLines (hostFile)};
    if (result.lines.empty ())
        return result;
    result.current = result.lines.front () == bootId ();
    result.lines.erase (result.lines.begin ());
    return result;
}

bool changeBootLines (const std::string& hostFile, const std::function<bool (BootLines&)>& change)
{
    const ProgramRights rights;
    const DirectoryLock lock (hostFile);
    BootLines list = readBootLines (hostFile);
    if (!change (list))
        return false;
    const std::string fresh = hostFile + ".new";
    {
        std::ofstream file (fresh, std::ios::trunc);
        file << bootId () << '\n';
        for (const std::string& line : list.lines)
            file << line << '\n';
        if (!file.flush ())
            return failHost ();
    }
    return std::rename (fresh.c_str (), hostFile.c_str ()) == 0 || failHost ();
}
}
