/*
 * Keeps drive letters and mounted shares in step. Connecting takes a network path apart, mounts
 * the share unless the drive table already finds it, and then gives it the letter. Disconnecting
 * goes the other way: the letter goes first, and the share is unmounted once no other letter leads
 * to it. No state is held here: each call reads the drive table and the host's mounts anew, and
 * compares shares by server and share name alone.
 */
#include "platform/network/network.h"

#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/home.h"
#include "platform/files/inside/driveTable.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/signals.h"
#include "platform/users/rights.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <sstream>

namespace platform
{
namespace
{
constexpr ErrorCode badDevice = 1200, badNetworkName = 67, notConnected = 2250;

// "X:" or "X:\" as "X:"; empty for anything else.
std::string letterOf (std::string_view name)
{
    if (name.size () == 3 && name.ends_with ('\\'))
        name.remove_suffix (1);
    const bool isDrive = name.size () == 2 && name[1] == ':' && (name[0] | 0x20) >= 'a' && (name[0] | 0x20) <= 'z';
    // Clearing the bit 0x20 makes the letter upper case, "c:" into "C:", which connectShare relies
    // on when it subtracts 'A'.
    return isDrive ? std::string {static_cast<char> (name[0] & ~0x20), ':'} : std::string ();
}

// The beginning of "\\server\share\directory", and where the share is mounted.
struct RemoteShare
{
    std::string server, share;

    std::string path () const { return "\\\\" + server + '\\' + share; }

    // The directory exists as long as the program has mounted the share.
    std::string place () const
    {
        // Both names can be dereferenced because readRemote refuses those that toHostName cannot
        // convert. It refuses "." and ".." too, which would lead out of this directory.
        return homeDirectory () + "/network/" + *toHostName (server) + '/' + *toHostName (share);
    }
};

// From "\\srv\pub\docs", `end` is 5, the server is "srv", and of the remaining "pub\docs" the
// share is "pub". A path without a share gives nothing.
std::optional<RemoteShare> readRemote (std::string_view text)
{
    const auto end = text.find ('\\', 2);
    if (!text.starts_with ("\\\\") || end == text.npos)
        return std::nullopt;
    RemoteShare remote {std::string (text.substr (2, end - 2)), {}};
    text.remove_prefix (end + 1);
    remote.share = text.substr (0, text.find ('\\'));
    for (const std::string& name : {remote.server, remote.share})
        if (name.empty () || name == "." || name == ".." || name == "?" || !toHostName (name))
            return std::nullopt;
    return remote;
}

// With the server's directory, when it is the last one there.
void removePlace (const std::filesystem::path& place)
{
    const ProgramRights own;
    std::error_code ignored;
    std::filesystem::remove (place, ignored);
    // A directory that is not empty cannot be removed this way, so the server's directory stays
    // while another share has its place there.
    std::filesystem::remove (place.parent_path (), ignored);
}

bool mount (const RemoteShare& remote, const NetworkAccount& account)
{
    const std::string place = remote.place ();
    std::error_code error;
    {
        // The block ends before the share is mounted, so these rights cover the making of the
        // directory and nothing after it.
        const ProgramRights own;
        std::filesystem::create_directories (place, error);
    }
    if (error)
        return fail (errorOf (error.value ()));
    if (host ().mountShare (remote.server, remote.share, account, place))
    {
        hearRequestsApart ();
        return true;
    }
    removePlace (place);
    return false;
}

// What somebody else has mounted stays.
bool unmount (const RemoteShare& remote, bool force)
{
    const std::string place = remote.place ();
    std::error_code ignored;
    // Without a place of its own the share was not mounted by this program. It is left alone, and
    // that counts as success.
    if (!std::filesystem::exists (place, ignored))
        return true;
    // The desktop mounts shares in a directory of its own choice, not at `place`. The list of
    // mounts tells where; `place` is the fallback when the share is not listed.
    std::string mounted = place;
    for (const NetworkMount& other : networkMounts ())
        if (isSameName (other.remote, remote.path ()))
            mounted = other.directory;
    // After a failure the place stays, so a later attempt still recognizes the share as one of the
    // program's own.
    if (!host ().unmountShare (mounted, force))
        return false;
    removePlace (place);
    return true;
}

bool isRemote (const DriveEntry& entry)
{
    return entry.isAssigned && entry.target.starts_with ("\\\\");
}

// Letters for directories below the share count too: one for "\\srv\pub\docs" keeps "\\srv\pub" in
// use.
bool hasLetter (const RemoteShare& remote)
{
    const auto entries = driveEntries ();
    return std::ranges::any_of (*entries,
                                [&] (const DriveEntry& entry)
                                {
                                    const auto other = isRemote (entry) ? readRemote (entry.target) : std::nullopt;
                                    return other && isSameName (other->path (), remote.path ());
                                });
}
}

std::vector<Connection> connections ()
{
    std::vector<Connection> result;
    const std::vector<NetworkMount> mounts = networkMounts ();
    // Runs parallel to `mounts`: the mounts still unmarked after the first loop are listed at the
    // end without a letter.
    std::vector<bool> haveLetters (mounts.size ()); // some have several
    const auto entries = driveEntries ();
    for (const DriveEntry& entry : *entries)
    {
        if (!isRemote (entry))
            continue;
        const auto remote = readRemote (entry.target);
        const auto mount = std::ranges::find_if (mounts, [&] (const NetworkMount& one)
                                                 { return remote && isSameName (one.remote, remote->path ()); });
        result.push_back ({entry.name, entry.target, mount == mounts.end () ? "" : mount->kind});
        if (mount != mounts.end ())
            haveLetters[static_cast<std::size_t> (mount - mounts.begin ())] = true;
    }
    for (std::size_t i = 0; i < mounts.size (); ++i)
        if (!haveLetters[i])
            result.push_back ({"", mounts[i].remote, mounts[i].kind});
    return result;
}

bool connectShare (std::string_view local, std::string_view remote, const NetworkAccount& account, bool remember)
{
    const std::string letter = letterOf (local);
    const auto share = readRemote (remote);
    if (!local.empty () && letter.empty ())
        return fail (badDevice);
    // The mask has one bit for each letter, from 'A' at bit 0: for "C:" it is shifted by 2.
    if (!letter.empty () && (driveMask () >> (letter[0] - 'A') & 1))
        return fail (error::alreadyAssigned);
    if (!share)
        return fail (badNetworkName);
    // A share that is already there is not mounted again, and the account is not used then.
    if (!findDriveEntry (share->path ()) && !mount (*share, account))
        return false;
    // The letter gets the whole remote path, not just the share, so it can stand for a directory
    // inside.
    return letter.empty () || (assignDrive (letter, remote) && (!remember || rememberDrive (letter, remote)));
}

bool disconnectShare (std::string_view name, bool forget, bool force)
{
    const std::string letter = letterOf (name);
    const auto entry = letter.empty () ? std::nullopt : findDriveEntry (letter);
    // A letter that is remembered but not in use has nothing to release: forgetting it is the
    // whole task.
    if (forget && !letter.empty () && forgetDrive (letter) && !entry)
        return true;
    if (!letter.empty () && !(entry && isRemote (*entry)))
        return fail (notConnected);

    const auto remote = readRemote (entry ? std::string_view (entry->target) : name);
    // The letter must go before hasLetter is asked below, or it would itself keep the share
    // mounted.
    if (entry && !releaseDrive (letter))
        return false;
    if (!remote)
        return entry.has_value () || fail (notConnected);
    if (!entry && hasLetter (*remote))
        return fail (2402); // the letters are connections of their own
    std::error_code ignored;
    // No place means that the program did not mount the share. If the drive table finds it all the
    // same, it belongs to somebody else and access is denied.
    if (!entry && !std::filesystem::exists (remote->place (), ignored))
        return fail (findDriveEntry (remote->path ()) ? error::accessDenied : notConnected);
    if (hasLetter (*remote) || unmount (*remote, force))
        return true;
    // Kept before the letter is assigned again, since that call can leave an error of its own.
    const ErrorCode reason = lastError ();
    if (entry)
        assignDrive (letter, entry->target);
    return fail (reason);
}

std::optional<std::string> connectionOf (std::string_view drive)
{
    const std::string letter = letterOf (drive);
    if (letter.empty ())
    {
        fail (badDevice);
        return std::nullopt;
    }
    if (const auto entry = findDriveEntry (letter); entry && isRemote (*entry))
        return entry->target;
    fail (notConnected);
    return std::nullopt;
}

std::string workgroup ()
{
    std::istringstream settings (hostText ("/etc/samba/smb.conf"));
    for (std::string line; std::getline (settings, line);)
    {
        const auto start = line.find_first_not_of (" \t"), middle = line.find ('=');
        // Nine characters are the length of "workgroup". Lines that are commented out begin with
        // '#' or ';' and do not match.
        if (start == line.npos || middle == line.npos || !isSameName (line.substr (start, 9), "workgroup"))
            continue;
        const auto value = line.find_first_not_of (" \t", middle + 1);
        // From "workgroup = HOME " this takes "HOME", without the blanks or a carriage return at
        // the end. A line with no value is passed over.
        if (value != line.npos)
            return fromHostText (line.substr (value, line.find_last_not_of (" \t\r") + 1 - value));
    }
    return "WORKGROUP";
}
}
