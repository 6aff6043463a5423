/*
 * Keeps one table for the whole program: under a host path without its letter case stand the exact
 * last names that were added for it. Each OwnNames puts its paths in and takes them out again when
 * it ends, and both lookups read the table under the same mutex. While the counter is 0, they
 * answer without the mutex.
 */
#include "platform/files/ownNames.h"

#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/names.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace platform
{
namespace
{
std::atomic<std::size_t> count = 0; // nearly always 0
std::mutex lock;

// For each path without its letter case, oldest first. Threads may need them until the very end.
auto& names = *new std::unordered_map<std::string, std::vector<std::string>>;

std::string lastName (const std::string& path)
{
    return path.substr (path.rfind ('/') + 1);
}

// The host may keep one file for two names of a directory.
bool isOneFile (const std::string& directory, const std::string& a, const std::string& b)
{
    const auto first = hostInfo (directory + a, true), second = hostInfo (directory + b, true);
    // Unless both names are found there is nothing to compare, and they count as two files.
    return first && second && first->isSameFile (*second);
}
}

OwnNames::~OwnNames ()
{
    const std::lock_guard guard (lock);
    for (const std::string& path : hostPaths_)
    {
        const auto known = names.find (foldHostName (path));
        // One entry goes for each path, so a name that two living objects have added stays known
        // until the second one ends.
        known->second.erase (std::ranges::find (known->second, lastName (path)));
        if (known->second.empty ())
            names.erase (known);
    }
    count -= hostPaths_.size ();
}

void OwnNames::add (const Path& path)
{
    const auto host = plainHostPath (path);
    // A path that this object already has is not entered again, since the destructor takes out one
    // entry for each path of the set.
    if (!host || !hostPaths_.insert (*host).second)
        return;
    const std::lock_guard guard (lock);
    names[foldHostName (*host)].push_back (lastName (*host));
    ++count;
}

bool isOwnName (const std::string& hostPath)
{
    if (count == 0)
        return false;
    const std::lock_guard guard (lock);
    const auto known = names.find (foldHostName (hostPath));
    // With only Foo added, foo meets the same key but not the same name, and the answer is false.
    return known != names.end () && std::ranges::find (known->second, lastName (hostPath)) != known->second.end ();
}

bool isTakenByTwin (const std::string& hostPath)
{
    if (count == 0)
        return false;
    const std::lock_guard guard (lock);
    std::string folded;
    // The directories on the way are looked up like the last name: /a/b gives the name a in /,
    // then b in /a/.
    for (std::size_t start = 0, end = 0; end < hostPath.size (); start = end)
    {
        end = std::min (hostPath.find ('/', start + 1), hostPath.size ());
        foldHostName (folded, std::string_view (hostPath).substr (start, end - start));
        const auto known = names.find (folded);
        if (known == names.end ())
            continue;
        const std::string directory = hostPath.substr (0, start + 1);
        const std::string name = hostPath.substr (start + 1, end - start - 1);
        const auto own = std::ranges::find (known->second, name);
        const auto isSame = [&] (const std::string& older) { return isOneFile (directory, older, name); };
        // Only names added before this one count, so the first keeps the file: after Foo and then
        // foo, where both are one file, Foo gives false and foo gives true.
        if (own != known->second.end () && std::any_of (known->second.begin (), own, isSame))
            return true;
    }
    return false;
}
}
