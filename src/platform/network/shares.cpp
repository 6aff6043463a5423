#include "platform/network/shares.h"

#include "platform/files/drives.h"
#include "platform/files/inside/nameSearch.h"
#include "platform/inside/hostText.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/names.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <sstream>

namespace platform
{
namespace
{
constexpr ErrorCode noFileServer = 2114, unknownDirectory = 2116, noSuchShare = 2310;
constexpr std::string_view tool = "/usr/bin/net";

// The file server refuses these in names, and a leading dash would be an option of its tool.
bool isShareName (std::string_view name)
{
    constexpr std::string_view refused = "%<>*?|/\\+=;:\",";
    return !name.empty () && name.front () != '-' && name.front () != '.' &&
           std::ranges::none_of (name, [refused] (char c) { return c < ' ' || refused.find (c) != refused.npos; });
}

bool callFileServer (std::vector<std::string> arguments)
{
    arguments.insert (arguments.begin (), "usershare");
    if (access (std::string (tool).c_str (), X_OK) != 0)
        return fail (noFileServer);
    const auto result = runHostTool (tool, std::move (arguments));
    return result && (result->exitCode == 0 || fail (error::accessDenied));
}
}

std::optional<NetworkShare> findShare (std::string_view name, const std::string& descriptions)
{
    const std::string folder = descriptions.empty () ? "/var/lib/samba/usershares" : descriptions;
    const auto nothing = [] (ErrorCode code)
    {
        fail (code);
        return std::nullopt;
    };
    if (access (folder.c_str (), F_OK) != 0)
        return nothing (noFileServer);
    if (!isShareName (name))
        return nothing (noSuchShare);
    if (access (folder.c_str (), R_OK) != 0)
        return nothing (error::accessDenied);
    std::string file;
    if (searchName (folder, toHostText (name), file) != NameMatch::One)
        return nothing (noSuchShare);
    file.insert (0, folder + '/');
    if (access (file.c_str (), R_OK) != 0)
        return nothing (error::accessDenied);

    NetworkShare share {std::string (name), {}, {}};
    std::istringstream lines (hostText (file));
    for (std::string line; std::getline (lines, line);)
        if (line.starts_with ("path="))
            share.path = programPath (line.substr (5));
        else if (line.starts_with ("comment="))
            share.remark = fromHostText (line.substr (8));
        else if (line.starts_with ("sharename="))
            share.name = fromHostText (line.substr (10));
    return share;
}

bool Machine::offerShare (const NetworkShare& share)
{
    const auto path = hostPath ({share.path});
    struct stat info;
    if (!path || stat (path->c_str (), &info) != 0 || !S_ISDIR (info.st_mode))
        return fail (unknownDirectory);
    if (!isShareName (share.name) || std::ranges::any_of (share.remark, [] (char c) { return c < ' '; }))
        return fail (error::invalidParameter);
    // The file server's own identifier for a user of this host.
    const std::string owner = "S-1-22-1-" + std::to_string (geteuid ());
    return callFileServer (
        {"add", "--", toHostText (share.name), *path, toHostText (share.remark), owner + ":F", "guest_ok=n"});
}

bool Machine::withdrawShare (std::string_view name)
{
    return findShare (name) && callFileServer ({"delete", "--", toHostText (name)});
}
}
