// Logging users on with their passwords.
//
// The host's own rules for this decide (PAM): those for the service "velantis" where the machine has them, else those
// of its ordinary logon.
#pragma once

#include "platform/users/accounts.h"
#include "platform/users/rights.h"

#include <memory>
#include <string>
#include <string_view>

namespace platform
{
struct Logon
{
    Account account;
    Rights rights;
    std::string name, home, shell; // as the host writes them
};

// A domain may be left out. Error 1326 for a wrong name or password, 1314 where the program could not act as the user.
std::shared_ptr<const Logon> logOn (std::string_view domain, std::string_view user, std::string_view password);

// Whether they belong together and the account may be used.
bool checkPassword (std::string_view domain, std::string_view user, std::string_view password);
}
