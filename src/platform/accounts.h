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

// The account that the calling thread works for, which is that of the program unless the thread has switched.
Account currentAccount ();
std::string currentSid ();

// The account of a user of the host, by the number that the host gives it.
Account accountOfUser (std::uint32_t number);

// Whether the calling thread holds the rights of the local administrators; and whether its user may take them on.
bool isAdministrator ();
bool mayBecomeAdministrator ();

// The login session of this process; nothing where it belongs to none.
std::optional<std::uint32_t> sessionId ();

// Whether somebody can read what the program says: there is a display, or an open standard output.
bool isInteractive ();
}
