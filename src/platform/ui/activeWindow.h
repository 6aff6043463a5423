// The window that the user works in, of whichever program, and where things lie in the pixels of the screen.
#pragma once

#include <QRect>

#include <optional>

class QScreen;
class QWidget;

namespace platform
{
// On a desktop that is scaled, the toolkit counts in larger units than pixels.
QRect inPixels (const QScreen& screen, const QRect& place);

// In pixels, with what the window manager draws round it; on the GUI thread.
std::optional<QRect> activeWindowFrame ();

// Gives a window the focus, whatever the user is doing and on whichever workspace it stands; on the GUI thread.
// Desktops only point at a window that asks for it itself.
void forceToFront (QWidget& window);
}
