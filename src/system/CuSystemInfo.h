// Who uses the program, and in which language the machine was set up.
#pragma once

#include <optional>
#include <string>

namespace CuStuff
{
// Nothing when it is unknown, and a message that says so; without messages, an empty text.
std::optional<std::string> GetUserName (bool withMessages = true);

// A language id of 16 bits.
int GetSystemLanguage ();
}
