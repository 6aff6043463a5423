#include "platform/inside/servers.h"

#include "platform/error.h"
#include "platform/inside/hostText.h"
#include "platform/sync.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <climits>
#include <filesystem>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

namespace platform
{
namespace
{
using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds isCurrent (2);

// The served directory that a path leads to, found without a question to its server.
std::string servedPart (std::string path, const std::vector<std::string>& served)
{
    constexpr int mostLinks = 40;
    int links = 0;
    for (std::size_t end = 0; end != path.npos && links < mostLinks;)
    {
        end = path.find ('/', end + 1);
        const std::string part = path.substr (0, end);
        if (std::ranges::find (served, part) != served.end ())
            return part;
        std::array<char, PATH_MAX> target;
        const ssize_t size = readlink (part.c_str (), target.data (), target.size ());
        if (size <= 0)
            continue;
        const std::filesystem::path rest = end == path.npos ? "" : path.substr (end + 1);
        path = (std::filesystem::path (part).parent_path () / std::string (target.data (), size) / rest)
                   .lexically_normal ();
        end = 0;
        ++links;
    }
    return {};
}

struct Question
{
    std::string directory;
    Clock::time_point askedAt;
    std::shared_ptr<Event> answer = std::make_shared<Event> ();

    bool ask (std::uint32_t patience) const
    {
        try
        {
            const auto look = [directory = directory, answer = answer]
            {
                struct stat info;
                stat (directory.c_str (), &info);
                answer->set ();
            };
            std::thread (look).detach ();
        }
        catch (const std::system_error&) // the host allows no further thread
        {
            answer->set ();
        }
        return answer->wait (patience);
    }
};
}

std::vector<std::string> servedDirectories ()
{
    std::vector<std::string> directories;
    const std::string mounts = hostText ("/proc/self/mounts"); // "server:/data /mnt/data nfs4 rw 0 0"
    for (std::size_t start = 0, end = 0; (end = mounts.find ('\n', start)) != mounts.npos; start = end + 1)
    {
        const std::string_view line = std::string_view (mounts).substr (start, end - start);
        const std::string_view source = line.substr (0, line.find (' '));
        if (!source.starts_with ("//") && source.find (':') == source.npos)
            continue;
        const std::string_view rest = line.substr (std::min (source.size () + 1, line.size ()));
        std::string directory (rest.substr (0, rest.find (' ')));
        constexpr std::string_view space = "\\040";
        for (std::size_t at; (at = directory.find (space)) != directory.npos;)
            directory.replace (at, space.size (), 1, ' ');
        directories.push_back (std::move (directory));
    }
    return directories;
}

bool serverAnswers (const std::string& hostPath, std::uint32_t patience)
{
    static std::mutex mutex;
    const std::lock_guard lock (mutex);
    static auto& served = *new std::vector<std::string>; // threads may ask until the very end
    static auto& questions = *new std::vector<Question>;
    static Clock::time_point lookedAt;
    const Clock::time_point now = Clock::now ();
    if (now - lookedAt > isCurrent)
    {
        served = servedDirectories ();
        lookedAt = now;
    }
    const std::string directory = served.empty () ? "" : servedPart (hostPath, served);
    if (directory.empty ())
        return true;

    std::erase_if (questions,
                   [&] (const Question& old) { return old.answer->isSet () && now - old.askedAt > isCurrent; });
    const auto known = std::ranges::find (questions, directory, &Question::directory);
    const bool answers =
        known != questions.end () ? known->answer->isSet () : questions.emplace_back (directory, now).ask (patience);
    return answers || fail (error::badNetworkPath);
}
}
