// The running programs, as /proc shows them.
#include "platform/files/drives.h"
#include "platform/files/inside/traps.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/programs/process.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace platform
{
namespace
{
std::string baseName (const std::string& path)
{
    return fromHostText (path.substr (path.rfind ('/') + 1));
}

struct Status
{
    std::string name; // its first 15 bytes
    char state = 0;
    std::uint64_t started = 0;
};

std::optional<Status> readStatus (const std::filesystem::path& folder)
{
    const std::string text = hostText (folder / "stat");
    const auto open = text.find ('('), close = text.rfind (')'); // the name may hold either itself
    if (close == text.npos || open > close)
        return std::nullopt;
    Status status {text.substr (open + 1, close - open - 1)};
    std::istringstream fields (text.substr (close + 1));
    fields >> status.state;
    std::string skipped;
    for (int field = 4; field < 22; ++field)
        fields >> skipped;
    fields >> status.started;
    return status;
}

struct Names
{
    std::string file, startedAs;
};

// The file that runs tells the name, but that of a script is its interpreter's: then the name is the one that people
// see in their lists of programs. Programs of other people hide their files. What the host has shortened stands whole
// in the command line; a script's path follows there upon the interpreter and a switch for it. The interpreter's place
// holds the name of a link, such as python3, that leads to a file of another name.
Names programNames (const std::filesystem::path& folder, const std::string& hostShortName)
{
    constexpr std::size_t longest = 15;
    const std::string shortName = fromHostText (hostShortName);
    const auto isMeant = [&] (const std::string& name)
    { return hostShortName.size () < longest ? name == shortName : name.starts_with (shortName); };
    std::string file = baseName (hostProgram (folder));
    if (isMeant (file))
        return {file, file};
    const std::string command = hostText (folder / "cmdline");
    for (std::size_t at = 0, i = 0; at < command.size () && i < 3; ++i)
    {
        const std::string argument = command.c_str () + at;
        if (std::string name = baseName (argument); isMeant (name))
            return {i == 0 && !file.empty () ? file : name, name};
        at += argument.size () + 1;
    }
    if (file.empty () && !command.empty ())
        file = shortName;
    return {file, file};
}
}

std::optional<ProcessInfo> processInfo (ProcessId id)
{
    const std::filesystem::path folder = "/proc/" + std::to_string (id);
    const auto status = readStatus (folder);
    struct stat owner;
    if (!status || status->state == 'Z' || stat (folder.c_str (), &owner) != 0)
        return fail (error::invalidParameter), std::nullopt;
    const auto [file, startedAs] = programNames (folder, status->name);
    return ProcessInfo {id, file, startedAs, accountOfUser (owner.st_uid), status->started};
}

bool runsScript (ProcessId id, std::string_view name)
{
    const std::filesystem::path folder = "/proc/" + std::to_string (id);
    std::istringstream command (hostText (folder / "cmdline"));
    std::string interpreter, script;
    std::getline (command, interpreter, '\0');
    while (std::getline (command, script, '\0') && script.starts_with ('-')) // a switch for the interpreter
        ;
    if (!command || !isSameName (baseName (script), name))
        return false;

    // The script must ask for this very program: for others, such as an editor, it is a document.
    std::error_code isHidden;
    const std::filesystem::path file = read_symlink (folder / "cwd", isHidden) / script;
    const Descriptor opened (
        file.is_absolute () ? openToRead (file.string (), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC) : -1);
    std::string line (256, '\0'); // the host reads no more of it
    line.resize (static_cast<std::size_t> (std::max<ssize_t> (read (opened.get (), line.data (), line.size ()), 0)));
    std::istringstream words (line.starts_with ("#!") ? line.substr (2, line.find ('\n') - 2) : "");
    for (std::string word; words >> word;)
        if (baseName (word) == baseName (interpreter))
            return true;
    return false;
}

std::optional<std::vector<ProcessInfo>> processes ()
{
    std::error_code unreadable;
    std::filesystem::directory_iterator entry ("/proc", unreadable);
    if (unreadable)
        return fail (errorOf (unreadable.value ())), std::nullopt;

    std::vector<ProcessInfo> result;
    for (; entry != std::filesystem::directory_iterator (); entry.increment (unreadable))
    {
        const std::string name = entry->path ().filename ().string ();
        ProcessId id = 0;
        const auto [end, error] = std::from_chars (name.data (), name.data () + name.size (), id);
        if (error != std::errc () || *end != 0)
            continue;
        // The threads of the host's kernel are no programs; they have no name here.
        if (auto process = processInfo (id); process && !process->file.empty ())
            result.push_back (std::move (*process));
    }
    std::sort (result.begin (), result.end (), [] (auto& a, auto& b) { return a.id < b.id; });
    return result;
}

std::optional<std::string> ownProgram ()
{
    const std::string path = hostProgram ("/proc/self");
    if (path.empty ())
        return fail (error::fileNotFound), std::nullopt;
    return programPath (path);
}

void writeDebugText (std::string_view text)
{
    std::ifstream status ("/proc/self/status");
    for (std::string line; std::getline (status, line);)
        if (line.starts_with ("TracerPid:"))
        {
            const std::string hostText = toHostText (text);
            if (line.find_first_of ("123456789") != line.npos)
                std::fwrite (hostText.data (), 1, hostText.size (), stderr);
            return;
        }
}
}
