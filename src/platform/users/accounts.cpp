#include "platform/users/accounts.h"

#include "platform/error.h"
#include "platform/names.h"
#include "platform/users/inside/hostUser.h"

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <fstream>
#include <map>
#include <mutex>
#include <vector>

namespace platform
{
namespace
{
// Three numbers that only this machine has. Its id itself is not for everybody's eyes, so it goes through a hash.
std::string machinePart ()
{
    std::string id;
    for (const char* const file : {"/etc/machine-id", "/var/lib/dbus/machine-id"})
        if (id.empty ())
        {
            std::ifstream stream (file);
            std::getline (stream, id);
        }
    if (id.empty ())
        id = computerName ();

    std::string result = "S-1-5-21";
    std::uint64_t hash = 0xCBF29CE484222325;
    for (int part = 0; part < 3; ++part)
    {
        for (const unsigned char c : id)
            hash = (hash ^ c) * 0x100000001B3;
        result += '-' + std::to_string (static_cast<std::uint32_t> (hash >> 32));
    }
    return result;
}

const std::string& machineSid ()
{
    static const std::string& sid = *new std::string (machinePart ()); // threads may ask until the very end
    return sid;
}

std::string sidOfUser (std::uint32_t number)
{
    return machineSid () + '-' + std::to_string (number == 0 ? 500 : 2 * std::uint64_t (number) + 1000);
}

std::string sidOfGroup (std::uint32_t number)
{
    return machineSid () + '-' + std::to_string (2 * std::uint64_t (number) + 1001);
}

// What the host's user database has for a name or a number. Its entries point into a buffer that grows as needed.
template <class Entry>
struct Found
{
    explicit Found (auto lookUp, const auto& key)
    {
        while (lookUp (key, &entry, buffer.data (), buffer.size (), &found) == ERANGE)
            buffer.resize (buffer.size () * 2);
    }
    explicit operator bool () const noexcept { return found != nullptr; }

    Entry entry {};
    Entry* found = nullptr;
    std::vector<char> buffer = std::vector<char> (1024);
};

std::optional<HostUser> hostUserIn (const Found<passwd>& found)
{
    const passwd& user = found.entry;
    return found ? std::optional (HostUser {user.pw_uid, user.pw_gid, user.pw_name, user.pw_dir, user.pw_shell})
                 : std::nullopt;
}

std::string nameOfUser (uid_t number)
{
    const auto user = findHostUser (number);
    return user ? fromHostText (user->name) : std::to_string (number);
}

// The names under which the host may know a user or a group.
std::vector<std::string> hostNames (std::string_view domain, std::string_view name)
{
    std::string known = toHostText (name);
    if (!isThisComputer (domain))
        known = toHostText (domain) + '\\' + known;
    if (name.empty () || known.find ('\0') != known.npos)
        return {};
    std::string small = known;
    for (char& c : small)
        c = c >= 'A' && c <= 'Z' ? static_cast<char> (c - 'A' + 'a') : c;
    return {known, small};
}

std::optional<KnownAccount> noAccount ()
{
    fail (1332);
    return std::nullopt;
}

bool isMemberOf (gid_t group)
{
    std::vector<gid_t> groups (std::max (getgroups (0, nullptr), 0));
    groups.resize (std::max (getgroups (static_cast<int> (groups.size ()), groups.data ()), 0));
    groups.push_back (getegid ());
    return std::find (groups.begin (), groups.end (), group) != groups.end ();
}

char upperCase (char c)
{
    return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c;
}
}

std::string computerName ()
{
    std::array<char, 256> buffer {};
    if (gethostname (buffer.data (), buffer.size () - 1) != 0)
        return failHost (), std::string ();
    std::string name = buffer.data ();
    name = name.substr (0, std::min<std::size_t> (name.find ('.'), 15));
    std::transform (name.begin (), name.end (), name.begin (), upperCase);
    return name;
}

bool isThisComputer (std::string_view name)
{
    name.remove_prefix (std::min (name.find_first_not_of ('\\'), name.size ()));
    const auto isNamed = [name] (std::string_view other)
    {
        return std::equal (name.begin (), name.end (), other.begin (), other.end (),
                           [] (char a, char b) { return upperCase (a) == upperCase (b); });
    };
    return name.empty () || isNamed (".") || isNamed ("localhost") || isNamed (computerName ());
}

Account accountOfUser (std::uint32_t number)
{
    using Clock = std::chrono::steady_clock;
    static std::mutex mutex;
    static auto& known = *new std::map<std::uint32_t, Account>; // the host may ask a directory server for each
    static Clock::time_point since;
    {
        // A name may change, and the server may not have answered yet when a script began that runs for months.
        const std::lock_guard lock (mutex);
        if (const auto now = Clock::now (); now - since > std::chrono::minutes (1))
        {
            known.clear ();
            since = now;
        }
        if (const auto found = known.find (number); found != known.end ())
            return found->second;
    }
    const Account account {computerName (), nameOfUser (number), sidOfUser (number)};
    const std::lock_guard lock (mutex);
    return known.try_emplace (number, account).first->second;
}

Account currentAccount ()
{
    return accountOfUser (geteuid ());
}

Account programAccount ()
{
    return accountOfUser (getuid ());
}

std::string programSid ()
{
    return sidOfUser (getuid ());
}

std::optional<HostUser> findHostUser (std::string_view domain, std::string_view name)
{
    for (const std::string& known : hostNames (domain, name))
        if (auto user = hostUserIn (Found<passwd> (getpwnam_r, known.c_str ())))
            return user;
    return std::nullopt;
}

std::optional<HostUser> findHostUser (std::uint32_t number)
{
    return hostUserIn (Found<passwd> (getpwuid_r, number));
}

std::optional<KnownAccount> findAccount (std::string_view name)
{
    const std::size_t end = name.find ('\\');
    const std::string_view domain = end == name.npos ? std::string_view () : name.substr (0, end);
    name.remove_prefix (end == name.npos ? 0 : end + 1);
    if (const auto user = findHostUser (domain, name))
        return KnownAccount {accountOfUser (user->number), AccountKind::User};
    for (const std::string& known : hostNames (domain, name))
        if (const Found<group> found (getgrnam_r, known.c_str ()); found)
            return KnownAccount {
                {computerName (), fromHostText (found.entry.gr_name), sidOfGroup (found.entry.gr_gid)},
                AccountKind::Group};
    return noAccount ();
}

std::optional<KnownAccount> accountOfSid (std::string_view sid)
{
    const std::size_t last = sid.rfind ('-');
    std::uint64_t number = 0;
    if (last == sid.npos || sid.substr (0, last) != machineSid () ||
        std::from_chars (sid.data () + last + 1, sid.data () + sid.size (), number).ptr != sid.data () + sid.size ())
        return noAccount ();
    const auto half = static_cast<std::uint32_t> (number < 1000 ? 0 : (number - 1000) / 2);
    if (number == 500 || (number > 1000 && number % 2 == 0))
        if (findHostUser (half))
            return KnownAccount {accountOfUser (half), AccountKind::User};
    if (number > 1000 && number % 2 == 1)
        if (const Found<group> found (getgrgid_r, half); found)
            return KnownAccount {{computerName (), fromHostText (found.entry.gr_name), sidOfGroup (half)},
                                 AccountKind::Group};
    return noAccount ();
}

bool isAdministrator ()
{
    return geteuid () == 0;
}

bool mayBecomeAdministrator ()
{
    if (isAdministrator ())
        return true;
    for (const char* const name : {"sudo", "wheel", "admin"})
    {
        const Found<group> found (getgrnam_r, name);
        if (found && isMemberOf (found.entry.gr_gid))
            return true;
    }
    return false;
}
}
