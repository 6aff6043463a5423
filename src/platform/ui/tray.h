// The place where panels show the icons of programs.
#pragma once

namespace platform
{
// Whether there is one by now. The toolkit looks for it once and keeps to what it has found.
bool hasTray ();
}
