// How other programs, and scripts that watch windows, tell one control from another: by its number in the dialog and by
// the name of its kind.
#pragma once

class QWidget;

namespace platform
{
void setControlId (QWidget& control, int id);
int controlIdOf (const QWidget& control); // 0: none

const char* classNameOf (const QWidget& window);

// Does what the user does with the button of this number; 2 ends a dialog even without one.
void pressControl (QWidget& window, int id);
}
