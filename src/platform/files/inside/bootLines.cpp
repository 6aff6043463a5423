#include "platform/files/inside/bootLines.h"

#include "platform/error.h"
#include "platform/files/inside/content.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/newContent.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/turnWait.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <sstream>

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

BootLines withoutBootId (Lines lines)
{
    const bool isCurrent = lines.empty () || lines.front () == bootId ();
    if (!lines.empty ())
        lines.erase (lines.begin ());
    return {isCurrent, std::move (lines)};
}

// Nothing where they cannot be read to their end: the rest would be lost when they are written again.
std::optional<Lines> readAllLines (int directory, const char* name)
{
    const Descriptor file (openat (directory, name, O_RDONLY | O_CLOEXEC));
    if (!file && errno == ENOENT)
        return Lines ();
    const auto info = file ? hostInfo (file.get ()) : std::nullopt;
    std::string text (info ? info->size : 0, '\0');
    if (!info || !readFrom (file.get (), text.data (), text.size ()))
    {
        failHost ();
        return std::nullopt;
    }
    Lines lines;
    std::istringstream stream (std::move (text));
    for (std::string line; std::getline (stream, line);)
        lines.push_back (std::move (line));
    return lines;
}
}

BootLines readBootLines (const std::string& hostFile)
{
    return withoutBootId (readLines (hostFile));
}

bool changeBootLines (const std::string& hostFile, const std::function<bool (BootLines&)>& change)
{
    const ProgramRights rights;
    const std::filesystem::path path = hostFile;
    const std::string name = path.filename ();
    const Descriptor home (open (path.parent_path ().c_str (), O_PATH | O_DIRECTORY | O_CLOEXEC));
    const Descriptor turn (home ? openat (home.get (), "turns", O_RDWR | O_CREAT | O_CLOEXEC, 0600) : -1);
    if (!turn)
        return failHost ();
    auto lines = lockInTurn (turn.get ()) ? readAllLines (home.get (), name.c_str ()) : std::nullopt;
    if (!lines)
        return false;
    BootLines list = withoutBootId (std::move (*lines));
    if (!change (list))
        return false;
    std::string text = bootId () + '\n';
    for (const std::string& line : list.lines)
        (text += line) += '\n';
    NewContent fresh (home.get (), name.c_str (), 0600);
    return ((fresh && writeTo (fresh.handle (), text) == text.size () && fsync (fresh.handle ()) == 0) ||
            failHost ()) &&
           fresh.take (true);
}
}
