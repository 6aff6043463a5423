// The languages of this machine and of the person who uses it.
#pragma once

namespace platform
{
// A language id of 16 bits, its low 10 bits the language itself: 7 German, 9 English; the others tell the country.
// English where the host has no language, or one without an id.
int uiLanguage ();

// The one in which the machine was set up; where it does not tell, that of the person.
int systemLanguage ();
}
