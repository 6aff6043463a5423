#include "platform/files/inside/bootLines.h"

#include "platform/error.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/turnWait.h"
#include "platform/users/rights.h"

#include <fcntl.h>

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
    const std::filesystem::path turns = std::filesystem::path (hostFile).replace_filename ("turns");
    const Descriptor turn (open (turns.c_str (), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!turn)
        return failHost ();
    if (!lockInTurn (turn.get ()))
        return false;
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
