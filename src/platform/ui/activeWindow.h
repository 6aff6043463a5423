// The window that the user works in, of whichever program.
#pragma once

#include <QRect>

#include <optional>

namespace platform
{
// With what the window manager draws round it, on the GUI thread.
std::optional<QRect> activeWindowFrame ();
}
