#include "platform/driveTable.h"

#include "platform/bootLines.h"
#include "platform/error.h"
#include "platform/home.h"
#include "platform/names.h"
#include "platform/text.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <sstream>

namespace platform
{
namespace
{
std::string settingsFile ()
{
    return homeDirectory () + "/drives";
}

std::string assignedFile ()
{
    return homeDirectory () + "/drives.assigned";
}

// "D: /srv/data" or "\\server\share /mnt/share".
std::optional<DriveEntry> readEntry (const std::string& line, bool isAssigned)
{
    const bool isLetter = line.size () > 2 && line[1] == ':';
    const std::size_t end = isLetter ? 2 : line.starts_with ("\\\\") ? line.find (" /") : std::string::npos;
    if (end == std::string::npos)
        return std::nullopt;
    const std::size_t target = line.find_first_not_of (" \t", end);
    if (target == std::string::npos)
        return std::nullopt;
    DriveEntry entry {fromHostText (line.substr (0, end)), line.substr (target), isAssigned};
    while (entry.target.size () > 1 && entry.target.ends_with ('/'))
        entry.target.pop_back ();
    if (isLetter)
        entry.name[0] = static_cast<char> (entry.name[0] & ~0x20);
    return entry;
}

// Tells a file from its earlier states.
std::array<std::int64_t, 4> stateOf (const std::string& file)
{
    struct stat info;
    if (stat (file.c_str (), &info) != 0)
        return {};
    return {static_cast<std::int64_t> (info.st_ino), info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
}

std::shared_ptr<const DriveEntries> readEntries ()
{
    auto entries = std::make_shared<DriveEntries> ();
    const auto add = [&] (const Lines& lines, bool isAssigned)
    {
        for (const std::string& line : lines)
            if (auto entry = readEntry (line, isAssigned))
                entries->push_back (std::move (*entry));
    };
    add (readLines (settingsFile ()), false);
    if (const BootLines assigned = readBootLines (assignedFile ()); assigned.current)
        add (assigned.lines, true);
    return entries;
}

bool isSameName (std::string_view a, std::string_view b)
{
    return foldHostName (toHostText (a)) == foldHostName (toHostText (b));
}

// Network directories that the host has mounted. Its list names them "//server/share", blanks as \040.
std::optional<DriveEntry> findMounted (std::string_view name)
{
    const auto plain = [] (std::string text)
    {
        for (std::size_t at = 0; (at = text.find ("\\040", at)) != std::string::npos;)
            text.replace (at, 4, " ");
        return text;
    };
    for (const std::string& line : readLines ("/proc/self/mountinfo"))
    {
        const std::size_t separator = line.find (" - ");
        if (separator == std::string::npos || line.find (" //", separator) == std::string::npos)
            continue;
        std::istringstream before (line), behind (line.substr (separator + 3));
        std::string skipped, directory, source;
        before >> skipped >> skipped >> skipped >> skipped >> directory;
        behind >> skipped >> source;
        source = plain (source);
        std::replace (source.begin (), source.end (), '/', '\\');
        if (isSameName (fromHostText (source), name))
            return DriveEntry {std::string (name), plain (directory), false};
    }
    return std::nullopt;
}
}

std::shared_ptr<const DriveEntries> driveEntries ()
{
    static std::mutex lock;
    static std::shared_ptr<const DriveEntries> entries;
    static std::array<std::array<std::int64_t, 4>, 2> known;
    const std::lock_guard guard (lock);
    const std::array now = {stateOf (settingsFile ()), stateOf (assignedFile ())};
    if (!entries || now != known)
    {
        entries = readEntries ();
        known = now;
    }
    return entries;
}

std::optional<DriveEntry> findDriveEntry (std::string_view name)
{
    const auto entries = driveEntries ();
    const auto found = std::find_if (entries->begin (), entries->end (),
                                     [&] (const DriveEntry& entry) { return isSameName (entry.name, name); });
    if (found != entries->end ())
        return *found;
    return name.starts_with ("\\\\") ? findMounted (name) : std::nullopt;
}

bool assignDrive (std::string_view name, std::string_view target)
{
    return changeBootLines (assignedFile (),
                            [&] (BootLines& assigned)
                            {
                                if (!assigned.current)
                                    assigned.lines.clear ();
                                assigned.lines.push_back (std::string (name) + " " + std::string (target));
                                return true;
                            });
}

bool releaseDrive (std::string_view name)
{
    return changeBootLines (assignedFile (),
                            [&] (BootLines& assigned)
                            {
                                const auto isIt = [&] (const std::string& line) { return line.starts_with (name); };
                                return assigned.current && std::erase_if (assigned.lines, isIt) > 0
                                           ? true
                                           : fail (error::fileNotFound);
                            });
}
}
