// Whether a program is running, as scripts and dialogs ask for it: by the name of its file or by one of its windows.
#pragma once

#include "platform/desktop/desktop.h"
#include "platform/programs/process.h"
#include "platform/users/accounts.h"

#include <cstdint>
#include <optional>
#include <string>

namespace CuStuff
{
struct ProgramSearch
{
    enum Kind : std::uint32_t // the first that is set counts; none: a window with this title
    {
        Process = 4, // a program file or script of this name, or a link to it
        WindowClass = 1,
        WindowClassAndTitle = 2
    };

    std::uint32_t kind = 0;
    std::string name, title;
    platform::Account user; // whose processes count; all empty: everybody's
};

// Nothing after a message.
std::optional<bool> FindProgram (const ProgramSearch& search);

// The first program that fits, if any; false after a message.
bool FindProgramProcess (const ProgramSearch& search, std::optional<platform::ProcessInfo>& found);

// The front one that fits. Without a display there are no windows to find.
std::optional<platform::DesktopWindow> FindProgramWindow (const ProgramSearch& search);

// Whether an account is the wanted one: by its SID if that is given, else by what is given of its names.
bool IsWantedUser (const platform::Account& account, const platform::Account& wanted);
}
