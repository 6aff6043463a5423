// Whether a name and a password belong together, without logging anybody on.
#pragma once

#include "platform/users/logon.h"

namespace CwSecurity
{
// Nothing is reported: whatever stands in the way means no.
inline bool CheckCredentials (std::string_view user, std::string_view password, std::string_view domain = {})
{
    return platform::checkPassword (domain, user, password);
}
}
