// Who runs the program, and the accounts of this machine.
//
// Every user and group has a security identifier, a text such as S-1-5-21-1-2-3-1001: it stays the same for as long as
// the machine is the same one. The domain of local accounts is the computer's name.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
struct Account
{
    std::string domain, name, sid;
};

// Up to 15 capitals; empty where the machine has none.
std::string computerName ();

// Whether a computer's name, with or without "\\" before it, means this one: its own, "localhost", "." or none.
bool isThisComputer (std::string_view name);

// The account that the calling thread works for, and that of the program, which are the same unless the thread works as
// another user for a while.
Account currentAccount ();
Account programAccount ();
std::string programSid ();

// The account of a user of the host, by the number that the host gives it.
Account accountOfUser (std::uint32_t number);

// By the numbers that scripts know.
enum class AccountKind
{
    User = 1,
    Group = 2
};

struct KnownAccount : Account
{
    AccountKind kind = AccountKind::User;
};

// A user or a group of this machine by its name, with or without "DOMAIN\" before it, or by its security identifier.
// Error 1332 where there is none.
std::optional<KnownAccount> findAccount (std::string_view name);
std::optional<KnownAccount> accountOfSid (std::string_view sid);

// Whether the calling thread holds the rights of the local administrators; and whether its user may take them on.
bool isAdministrator ();
bool mayBecomeAdministrator ();
}
