// The C library changes the rights of all threads together, so the system calls are made here without it.

#include "platform/users/rights.h"

#include "platform/error.h"

#include <linux/capability.h>
#include <sys/fsuid.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdlib>

namespace platform
{
namespace
{
std::atomic<bool> everBorrowed = false, everChanged = false;

std::vector<std::uint32_t> presentGroups ()
{
    std::vector<gid_t> groups (static_cast<std::size_t> (std::max (getgroups (0, nullptr), 0)));
    groups.resize (
        static_cast<std::size_t> (std::max (getgroups (static_cast<int> (groups.size ()), groups.data ()), 0)));
    return {groups.begin (), groups.end ()};
}

// The program's own, which the first thread that borrows others still has.
const Rights& programRights ()
{
    static const Rights rights {getuid (), getgid (), presentGroups ()};
    return rights;
}

bool callHost (long number, long first, long second, long third = 0)
{
    return syscall (number, first, second, third) == 0;
}

constexpr long unchanged = -1;

// Root's rights come first and go last: without them the groups cannot change, and then nothing has.
bool setGroups (const Rights& rights)
{
    const auto& groups = rights.groups;
    return callHost (SYS_setresuid, unchanged, getuid (), unchanged) &&
           callHost (SYS_setgroups, static_cast<long> (groups.size ()), reinterpret_cast<long> (groups.data ()));
}

bool setEffective (const Rights& rights)
{
    everChanged = true;
    return setGroups (rights) && callHost (SYS_setresgid, unchanged, rights.group, unchanged) &&
           callHost (SYS_setresuid, unchanged, rights.user, unchanged);
}

// To go on with a mixture of rights would be worse than to end.
void mustSet (const Rights& rights)
{
    if (!setEffective (rights))
        std::abort ();
}
}

std::optional<Rights> borrowedRights ()
{
    if (!everBorrowed || geteuid () == getuid ())
        return std::nullopt;
    return Rights {geteuid (), getegid (), presentGroups ()};
}

bool actsAsRoot () noexcept
{
    // The program's own do not change, and the first thread asks before it starts others.
    static const bool isRoot = geteuid () == 0;
    return everChanged ? geteuid () == 0 : isRoot;
}

bool takeRights (const Rights& rights)
{
    returnRights ();
    if (rights.user == getuid ())
        return true;
    const Rights& own = programRights ();
    if (!setGroups (own)) // whoever may set these may set any
        return fail (error::privilegeNotHeld);
    everBorrowed = true;
    if (setEffective (rights))
        return true;
    mustSet (own);
    return fail (error::privilegeNotHeld);
}

void returnRights ()
{
    if (everBorrowed && geteuid () != getuid ())
        mustSet (programRights ());
}

bool becomeUser (const Rights& rights)
{
    if (rights.user == getuid () && rights.user == geteuid ())
        return true;
    everChanged = true;
    return (setGroups (rights) && callHost (SYS_setresgid, rights.group, rights.group, rights.group) &&
            callHost (SYS_setresuid, rights.user, rights.user, rights.user)) ||
           fail (error::privilegeNotHeld);
}

ProgramRights::ProgramRights (const std::optional<Rights>& named)
    : borrowed_ (borrowedRights ()), changes_ (borrowed_ != named)
{
    if (changes_)
        returnRights ();
    if (changes_ && named)
        mustSet (*named);
}

ProgramRights::~ProgramRights ()
{
    if (!changes_)
        return;
    const ErrorCode before = lastError ();
    returnRights ();
    if (borrowed_)
        mustSet (*borrowed_);
    setLastError (before);
}

// The host takes most of root's power over files away with the number, and gives it back with the old one.
MakesFor::MakesFor (std::uint32_t user, std::uint32_t group) : isRoot_ (actsAsRoot ()), isSet_ (!isRoot_)
{
    if (!isRoot_)
        return;
    __user_cap_header_struct version = {.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
    std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> powers {};
    const auto call = [&] (long number)
    { return callHost (number, reinterpret_cast<long> (&version), reinterpret_cast<long> (powers.data ())); };
    constexpr uid_t none = -1; // only asks for the present one
    if (!call (SYS_capget))
        return;
    setfsgid (group); // or it stays that of the administrator
    setfsuid (user);
    if (static_cast<uid_t> (setfsuid (none)) == user)
        isSet_ = call (SYS_capset);
    else
        errno = EPERM;
}

MakesFor::~MakesFor ()
{
    if (!isRoot_)
        return;
    setfsuid (geteuid ());
    setfsgid (getegid ());
}
}
