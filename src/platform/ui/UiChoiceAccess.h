// What screen readers and speech control do with check boxes and radio buttons.
#pragma once

namespace UiChoiceAccess
{
// Lets them click, as the mouse does. The toolkit's own only changes the mark, and nobody hears of it.
void install ();
}
