// The scale of the desktop, which may change while windows are open: the user sets it, or connects another screen. The
// toolkit draws in the new scale then, but leaves the windows as many pixels as they had. For this room only.
#pragma once

namespace platform
{
// To be called once, when the toolkit has begun.
void followScale ();
}
