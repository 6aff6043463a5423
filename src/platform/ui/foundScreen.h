// The search for a screen, before the toolkit begins: that would end the program where there is none. For this room
// only.
#pragma once

#include <QString>

#include <optional>

namespace platform
{
// The kinds of screen that the toolkit may use; nothing where there is none.
std::optional<QString> foundScreen ();

// When the toolkit has a connection of its own to the display.
void leaveScreenToToolkit ();
}
