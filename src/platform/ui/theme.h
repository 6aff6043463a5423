// How everything looks: one style and one set of colours, the same on every desktop.
#pragma once

namespace platform
{
void applyTheme ();
}
