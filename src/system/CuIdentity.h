// Who runs the program, and where: the names that messages show and definitions ask for.
#pragma once

#include "platform/desktop/session.h"
#include "platform/users/accounts.h"

#include <cstdint>
#include <optional>
#include <string>

namespace CuStuff
{
// A computer without a name is a failure where `report` is set, and else has an empty one.
std::optional<std::string> GetComputerName (bool report);

// The account that the calling thread works for.
inline platform::Account GetUserAndDomain ()
{
    return platform::currentAccount ();
}

// The first asks for the rights that the thread has, the second for those that its user may take on.
inline bool IsAdministrator ()
{
    return platform::isAdministrator ();
}
inline bool IsAdministratorAccount ()
{
    return platform::mayBecomeAdministrator ();
}

inline constexpr std::uint32_t UnknownSession = 0xFFFFFFFF;
inline std::uint32_t ConsoleSessionInfo ()
{
    return platform::sessionId ().value_or (UnknownSession);
}

inline bool HasInteractiveDesktop ()
{
    return platform::isInteractive ();
}
}
