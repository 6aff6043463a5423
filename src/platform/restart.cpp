// Files that are deleted or renamed at the next start of the machine: a list in the home, one line for each, the old
// and the new name with a tab between them. No path of the program can hold a tab.
#include "platform/files.h"

#include "platform/bootLines.h"
#include "platform/home.h"
#include "platform/hostPath.h"

#include <utility>

namespace platform
{
namespace
{
std::string listFile ()
{
    return homeDirectory () + "/restart";
}

// Nobody waits for the result: what is gone, or in the way, stays so.
void carryOut (const std::string& line)
{
    const std::size_t separator = line.find ('\t');
    const std::string from = line.substr (0, separator), to = line.substr (separator + 1);
    if (!to.empty ())
        moveFile (from, to);
    else if (!deleteFile (from))
        removeDirectory (from);
}
}

bool moveAtRestart (std::string_view from, std::optional<std::string_view> to)
{
    if (!fileAttributes (from))
        return false;
    finishDelayedMoves ();
    const std::string line = fullPath (from) + '\t' + (to ? fullPath (*to) : std::string ());
    const auto add = [&] (BootLines& list)
    {
        list.lines.push_back (line);
        return true;
    };
    return changeBootLines (listFile (), add);
}

void finishDelayedMoves ()
{
    if (readBootLines (listFile ()).current)
        return;
    Lines due;
    const auto take = [&] (BootLines& list)
    {
        if (!list.current)
            due = std::exchange (list.lines, {});
        return !due.empty ();
    };
    changeBootLines (listFile (), take);
    for (const std::string& line : due)
        carryOut (line);
}
}
