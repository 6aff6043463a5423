// Hotkeys on the user's desktop. For this room only; others get them from the desktop.
#pragma once

#include "platform/desktop/desktop.h"

namespace platform
{
std::unique_ptr<Hotkeys> makeDisplayHotkeys ();
}
