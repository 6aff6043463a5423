// What stands in the windows of other programs. They tell it to screen readers, and so to this program too; one that
// does not take part shows its title only. For this room only.
#pragma once

#include "platform/desktop/desktop.h"
#include "platform/ui/x11.h"

namespace platform
{
// As Desktop::controls tells it, but all side by side: what other programs arrange their controls in is left out. Their
// controls have no numbers, so the usual buttons get the usual ones, all others the place that they stand at.
std::vector<DesktopWindow> spokenControls (const X11& display, const DesktopWindow& window);

// Does not wait for what comes of it. False where there is no such control.
bool pressSpoken (const X11& display, const DesktopWindow& window, int command);
}
