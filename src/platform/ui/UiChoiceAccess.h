// What screen readers and speech control do with check boxes and radio buttons.
#pragma once

class QWidget;

namespace UiChoiceAccess
{
// Lets them click, as the mouse does. The toolkit's own only changes the mark, and nobody hears of it.
void install ();

// Tells them that the current line of a list or a tree was ticked, or no longer is.
void tellMark (QWidget& view);
}
