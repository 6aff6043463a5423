// The desktop of the user who sits at this machine.
#pragma once

#include "platform/desktop/desktop.h"

namespace platform
{
Desktop& displayDesktop ();
}
