// What instances of this program tell each other about their dialogs: which controls stand there, and which of them is
// to be pressed. Other programs keep that to themselves. For this room only.
#pragma once

#include "platform/desktop/desktop.h"
#include "platform/ui/x11.h"

class QWidget;

namespace platform
{
// What stands in a window, as Desktop::controls tells it.
std::vector<DesktopWindow> controlsIn (const QWidget& window);

// To be called for a dialog whose controls are there, before it is shown.
void announceDialog (QWidget& window);

// For the start of the toolkit.
void listenToInstances ();

// The window itself and its controls, or nothing where it belongs to another program.
std::vector<DesktopWindow> announcedBy (const X11& display, std::uint32_t window);
void pressInInstance (const X11& display, std::uint32_t window, int command);
}
