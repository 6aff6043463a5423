#include "platform/inside/hostText.h"

#include "platform/inside/descriptor.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <fstream>
#include <thread>
#include <utility>

namespace platform
{
namespace
{
// Until all is laid out, the last number but one in the line about a process, the end of its variables, is 0.
bool isBeginning (const std::filesystem::path& process)
{
    const std::string status = hostText (process / "stat");
    const std::size_t last = status.rfind (' ');
    return last != status.npos && last > 1 && status.compare (last - 2, 2, " 0") == 0;
}
}

std::optional<std::string> readHostText (const std::filesystem::path& file, std::size_t enough)
{
    // A stream would cost each start of the program more than the host's answer.
    const Descriptor opened (open (file.c_str (), O_RDONLY | O_CLOEXEC));
    std::string text;
    for (std::array<char, 1 << 12> block; text.size () < enough;)
    {
        const ssize_t size = read (opened.get (), block.data (), block.size ());
        if (size <= 0)
            return size == 0 ? std::optional (std::move (text)) : std::nullopt;
        text.append (block.data (), static_cast<std::size_t> (size));
    }
    return text;
}

std::string hostText (const std::filesystem::path& file)
{
    return readHostText (file).value_or ("");
}

Lines readLines (const std::string& hostFile)
{
    Lines lines;
    if (access (hostFile.c_str (), F_OK) != 0) // mostly; a stream would cost each start more than the question
        return lines;
    std::ifstream file (hostFile);
    for (std::string line; std::getline (file, line);)
        lines.push_back (std::move (line));
    return lines;
}

std::string givenText (const std::filesystem::path& process, const char* file)
{
    std::string text = hostText (process / file);
    for (int tries = 0; text.empty () && tries < 100 && !hostProgram (process).empty (); ++tries)
    {
        const bool isComplete = !isBeginning (process);
        text = hostText (process / file);
        if (isComplete)
            break;
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }
    return text;
}

std::string hostProgram (const std::filesystem::path& process)
{
    constexpr std::string_view deleted = " (deleted)"; // the host's note on a file that was replaced meanwhile
    std::error_code unreadable;
    std::string path = std::filesystem::read_symlink (process / "exe", unreadable).string ();
    if (path.ends_with (deleted))
        path.resize (path.size () - deleted.size ());
    return path;
}
}
