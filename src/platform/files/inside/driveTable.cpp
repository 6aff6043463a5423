/*
 * Answers which directory a drive letter or network path stands for, from text files in the home
 * and from what the host has mounted. readEntries puts the user's lines before the assigned ones,
 * and findDriveEntry takes the first that fits, then looks at the mounts. Assignments from an
 * earlier run of the machine give way to the remembered ones, for readers as for whoever changes
 * the list. Assigning, releasing, remembering and forgetting go through changeBootLines, and
 * driveEntries reads again when the user's file or the assigned one looks different.
 */
#include "platform/files/inside/driveTable.h"

#include "platform/error.h"
#include "platform/files/home.h"
#include "platform/files/inside/bootLines.h"
#include "platform/names.h"
#include "platform/text.h"
#include "platform/users/rights.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <filesystem>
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
    // A network path ends before the first blank that has a slash behind it, so it may hold blanks
    // itself: \\srv\my data /mnt/x gives \\srv\my data and /mnt/x. Lines of any other form are no
    // entries.
    const std::size_t end = isLetter ? 2 : line.starts_with ("\\\\") ? line.find (" /") : std::string::npos;
    if (end == std::string::npos)
        return std::nullopt;
    const std::size_t target = line.find_first_not_of (" \t", end);
    if (target == std::string::npos)
        return std::nullopt;
    DriveEntry entry {fromHostText (line.substr (0, end)), line.substr (target), isAssigned};
    if (!isAssigned) // written by hand, perhaps on another system
        entry.target.erase (entry.target.find_last_not_of (" \t\r") + 1);
    // The root directory keeps its only slash.
    while (entry.target.size () > 1 && entry.target.ends_with ('/'))
        entry.target.pop_back ();
    // Clearing this bit turns a small letter into a capital one: d is 0x64, D is 0x44.
    if (isLetter)
        entry.name[0] = static_cast<char> (entry.name[0] & ~0x20);
    return entry;
}

// Tells a file from its earlier states.
std::array<std::int64_t, 4> stateOf (const std::string& file)
{
    struct stat info;
    // A missing file gives zeros, so its appearance and its removal both count as a change. The
    // inode number helps to tell a file that was put in place of another one of the same size.
    if (stat (file.c_str (), &info) != 0)
        return {};
    return {static_cast<std::int64_t> (info.st_ino), info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
}

std::string rememberedFile ()
{
    return homeDirectory () + "/drives.remembered";
}

// A new start of the machine leaves what is remembered.
Lines assignedLines (BootLines assigned)
{
    return assigned.current ? std::move (assigned.lines) : readBootLines (rememberedFile ()).lines;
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
    // The order decides: as the search stops at the first entry, a line of the user's file wins
    // over an assigned letter of the same name.
    add (readLines (settingsFile ()), false);
    add (assignedLines (readBootLines (assignedFile ())), true);
    return entries;
}

Lines::iterator findLine (Lines& lines, std::string_view name)
{
    return std::ranges::find_if (lines, [name] (const std::string& line) { return line.starts_with (name); });
}

bool removeLine (Lines& lines, std::string_view name)
{
    // Takes out the first match alone, so an older line of the same name behind it holds again.
    const auto found = findLine (lines, name);
    if (found == lines.end ())
        return fail (error::fileNotFound);
    lines.erase (found);
    return true;
}

std::string withoutEscapes (std::string text, std::string_view mark, std::size_t digits, int base)
{
    // The step behind the decoded character keeps it from being taken for the start of another
    // escape: with three octal digits, \134040 becomes \040 and stays so. A mark without enough
    // digits behind it is left as it is.
    for (std::size_t at = 0; (at = text.find (mark, at)) != std::string::npos; ++at)
    {
        const std::string number = text.substr (at + 1, digits);
        const auto isDigit = [base] (char c) { return base == 8 ? c >= '0' && c < '8' : std::isxdigit (c) != 0; };
        if (number.size () == digits && std::ranges::all_of (number, isDigit))
            text.replace (at, digits + 1, 1, static_cast<char> (std::stoi (number, nullptr, base)));
    }
    return text;
}

// "//server/share" and "server:/directory" of the host's list, as a network path.
std::string remoteName (std::string source, std::string_view kind)
{
    // The colon goes and two slashes come in front: srv:/data becomes //srv/data, and below
    // \\srv\data.
    if (kind.starts_with ("nfs"))
        if (const auto end = source.find (":/"); end != std::string::npos)
            source = "//" + source.erase (end, 1);
    std::replace (source.begin (), source.end (), '/', '\\');
    // A source such as /dev/sda1 does not begin with two slashes. It gives an empty string, and
    // networkMounts leaves it out.
    return source.starts_with ("\\\\") ? fromHostText (source) : std::string ();
}

// Any user can mount what he serves himself, and name it after another computer.
bool isOthers (const std::string& options)
{
    constexpr std::string_view key = "user_id=";
    const std::size_t at = options.find (key);
    // Without such an option the user counts as 0, and a mount of root is accepted like one's own.
    const unsigned long user =
        at == options.npos ? 0 : std::strtoul (options.c_str () + at + key.size (), nullptr, 10);
    return user != 0 && user != geteuid ();
}

// The desktop mounts for one user, all in one directory: "smb-share:server=srv,share=data".
void addDesktopMounts (const std::string& directory, std::vector<NetworkMount>& mounts)
{
    std::error_code unreadable;
    // A directory that cannot be read ends the loop without an error, and what was found until
    // then stays.
    for (std::filesystem::directory_iterator entry (directory, unreadable), end; !unreadable && entry != end;
         entry.increment (unreadable))
    {
        const std::string name = entry->path ().filename ().string ();
        const auto valueOf = [&name] (std::string_view key)
        {
            // A value reaches to the next comma or to the end, and a missing key gives an empty
            // one. It is decoded after the cut, so an escaped comma does not split it. The name in
            // the example above gives \\srv\data.
            const auto at = name.find (key);
            const auto start = at == std::string::npos ? name.size () : at + key.size ();
            return fromHostText (withoutEscapes (name.substr (start, name.find (',', start) - start), "%", 2, 16));
        };
        if (name.starts_with ("smb-share:"))
            mounts.push_back ({"\\\\" + valueOf ("server=") + '\\' + valueOf (",share="), entry->path (), "smb"});
    }
}
}

std::vector<NetworkMount> networkMounts (const std::string& list)
{
    std::vector<NetworkMount> mounts;
    for (const std::string& line : readLines (list))
    {
        // The number of fields before this separator varies, so kind, source and options are read
        // from behind it by a stream of their own. The place of the mount is the fifth field from
        // the start.
        const std::size_t separator = line.find (" - ");
        if (separator == std::string::npos)
            continue;
        std::istringstream before (line), behind (line.substr (separator + 3));
        std::string skipped, directory, kind, source, options;
        before >> skipped >> skipped >> skipped >> skipped >> directory;
        behind >> kind >> source >> options;
        if (isOthers (options))
            continue;
        // Decoded after the line has been split, because a blank in a name stands there as \040
        // and would otherwise end the field.
        directory = withoutEscapes (directory, "\\", 3, 8);
        if (kind == "fuse.gvfsd-fuse")
            addDesktopMounts (directory, mounts);
        else if (std::string remote = remoteName (withoutEscapes (source, "\\", 3, 8), kind); !remote.empty ())
            mounts.push_back ({std::move (remote), std::move (directory), std::move (kind)});
    }
    return mounts;
}

std::shared_ptr<const DriveEntries> driveEntries ()
{
    static std::mutex lock;
    static auto& entries = *new std::shared_ptr<const DriveEntries>; // threads may ask until the very end
    static std::array<std::array<std::int64_t, 4>, 2> known;
    const ProgramRights rights;
    const std::lock_guard guard (lock);
    // The states are taken before the files are read. A change during the reading then differs
    // from what is known, and the next call reads again.
    const std::array now = {stateOf (settingsFile ()), stateOf (assignedFile ())};
    // The states alone would not do for the first call: missing files look like the zeros that
    // `known` begins with.
    if (!entries || now != known)
    {
        entries = readEntries ();
        known = now;
    }
    // Whoever holds an earlier list keeps it unchanged, because a new list replaces the pointer
    // and not the content.
    return entries;
}

std::optional<DriveEntry> findDriveEntry (std::string_view name)
{
    const auto entries = driveEntries ();
    const auto found = std::find_if (entries->begin (), entries->end (),
                                     [&] (const DriveEntry& entry) { return isSameName (entry.name, name); });
    if (found != entries->end ())
        return *found;
    // The host's list is read anew for each such question, after the table, so an entry there can
    // lead a network path elsewhere.
    if (name.starts_with ("\\\\"))
        for (const NetworkMount& mount : networkMounts ())
            if (isSameName (mount.remote, name))
                return DriveEntry {std::string (name), mount.directory, false};
    return std::nullopt;
}

bool assignDrive (std::string_view name, std::string_view target)
{
    return changeBootLines (assignedFile (),
                            [&] (BootLines& assigned)
                            {
                                // A list from an earlier run is first replaced by the remembered
                                // one. Otherwise its old letters would become current again with
                                // this change.
                                assigned.lines = assignedLines (std::move (assigned));
                                // The new line goes before an older one of the same name and hides
                                // it: with "D: /a" there, assigning /b gives "D: /b", "D: /a", and
                                // a release brings /a back.
                                assigned.lines.insert (findLine (assigned.lines, name),
                                                       std::string (name) + " " + std::string (target));
                                return true;
                            });
}

bool releaseDrive (std::string_view name)
{
    return changeBootLines (assignedFile (),
                            [&] (BootLines& assigned)
                            {
                                // After a start of the machine a remembered letter can be released
                                // too, because it is taken over here first; the remembered file
                                // stays as it is. When no line fits, false keeps the list from
                                // being written.
                                assigned.lines = assignedLines (std::move (assigned));
                                return removeLine (assigned.lines, name);
                            });
}

bool rememberDrive (std::string_view name, std::string_view target)
{
    return changeBootLines (rememberedFile (),
                            [&] (BootLines& remembered)
                            {
                                // A new target replaces the old one instead of hiding it. The
                                // result is ignored, since a letter may have no line yet.
                                removeLine (remembered.lines, name);
                                remembered.lines.push_back (std::string (name) + " " + std::string (target));
                                return true;
                            });
}

bool forgetDrive (std::string_view name)
{
    // A letter assigned during this run of the machine stays assigned; this changes what the next
    // start brings.
    return changeBootLines (rememberedFile (),
                            [&] (BootLines& remembered) { return removeLine (remembered.lines, name); });
}
}
