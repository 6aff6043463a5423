// The window that the user works in, of whichever program, and where things lie in the pixels of the screen.
#pragma once

#include <QRect>

#include <cstdint>
#include <optional>

class QScreen;
class QWidget;

namespace platform
{
// On a desktop that is scaled, the toolkit counts in larger units than pixels.
QRect inPixels (const QScreen& screen, const QRect& place);

// In pixels, with what the window manager draws round it; on the GUI thread.
std::optional<QRect> activeWindowFrame ();

// A window that opens by itself takes the focus from the program that the user is typing in, and one that opens at the
// end of long work from whoever types here: what he goes on typing would answer it unread. To be called before a window
// opens; then, whether a key that arrives here is one of those. On the GUI thread.
void watchForStrayKeys ();
bool isStrayKey ();

// Whoever has just used a window or a menu is no stranger to the next. The toolkit tells nobody when one closes that
// has the focus, so this is called at each event, on the GUI thread.
void noteFocus ();

// When the user has begun what goes on now: the time of his last input that a window has taken. 0 for what nobody has
// asked for, such as the work of a timer: its windows open by themselves.
std::uint64_t& lastDeed ();
bool opensByItself ();

// To be called for each key that is pressed here, and when a new window gets them; whether the user is in the middle of
// writing.
void noteKey ();
void forgetKeys ();
bool isTyping ();

// Gives a window the focus, whatever the user is doing and on whichever workspace it stands; on the GUI thread.
// Desktops only point at a window that asks for it itself.
void forceToFront (QWidget& window);
}
