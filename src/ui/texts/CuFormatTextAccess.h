// Formatted text for those who have it read to them: its text, and its links and buttons, which can be pressed.
#pragma once

class CmScriptFormatTextCtrl;

namespace CuFormatTextAccess
{
void Install ();
void TextChanged (CmScriptFormatTextCtrl& control);
void LinkFocused (CmScriptFormatTextCtrl& control, int link);
}
