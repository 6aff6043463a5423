#include "system/CwUserContext.h"

#include "base/CuFail.h"
#include "platform/programs/environment.h"
#include "platform/users/accounts.h"

std::optional<std::string> CwUserContext::GetEnv (std::string_view name)
{
    return platform::environment (name);
}

std::optional<std::string> CwUserContext::GetUserName ()
{
    if (std::string name = platform::programAccount ().name; !name.empty ())
        return name;
    CuFail (16005,
            {"Fehler beim Ermitteln des Benutzernamens: [*]", "Could not determine the current user name: [*]"},
            CuSysError ("GetUserName"));
    return std::nullopt;
}
