// The directories that every program asks for: the system's, and those of the user.
//
// The system's lie on C: and are made when they are asked for. The user's are the host's real ones, in their Z: form.
#pragma once

#include <optional>
#include <string>

namespace platform
{
std::string systemDirectory ();
std::string windowsDirectory ();

// Private to the user, so that nobody else can guess a name there and put something in its place.
std::string temporaryDirectory ();

// By the number that the shell gives it (0x1A: application data). Error 2 for the ones that are no directories, such
// as the list of printers.
std::optional<std::string> specialFolder (int number);
}
