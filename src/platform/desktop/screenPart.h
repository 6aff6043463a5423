// The part of the program that has windows. It is a file of its own beside the program and is read when the first
// window is needed: the toolkit alone takes longer to load than a small script to run.
#pragma once

#include <string>

namespace platform
{
// Whether the user has a display, or chose a screen by hand. Only the environment is looked at.
bool isDisplayNamed ();

// The user's display, which other computers and sessions of the same user do not share.
std::string displayName ();

// At the program's start: before the first window is needed, an update may put another part in the place of this one,
// which fits only the new program.
void keepScreenPart ();

// A function of that part by its name; nothing where the part is missing.
using PartFunction = void (*) ();
PartFunction findScreenFunction (const char* name);

// Why there are no windows though there is a display, as a text; empty where nobody has asked for one yet.
std::string screenPartFailure ();
void setScreenPartFailure (std::string reason);
}
