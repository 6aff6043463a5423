// The language of the person who uses this machine.
#pragma once

namespace platform
{
// A language id of 16 bits, its low 10 bits the language itself: 7 German, 9 English; the others tell the country.
// English where the host has no language, or one without an id.
int uiLanguage ();
}
