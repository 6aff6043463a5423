// The screen. The toolkit starts with the first window, not with the program, so that scripts without windows start at
// once and run where there is no display.
#pragma once

#include "platform/desktop/guiThread.h"

namespace platform
{
// Whether windows can be shown: a screen was chosen by hand, or there is a display that answers.
bool hasScreen ();

// Called by everything that makes windows, fonts or icons, on the GUI thread. Without a screen the toolkit works on one
// that nobody sees, for those who only measure.
void startScreen ();
bool isScreenStarted () noexcept;

// Only the program's own messages reach the user.
void quietToolkit ();
}
