// Corrections of what has been typed or pasted into fields of one line. What has been copied from a table or a terminal
// often ends with a line break, which nobody sees in the field.
#pragma once

class QLineEdit;
class QString;

namespace platform
{
// Takes the line break away in front of the caret, and makes blanks of all others.
void keepOneLine (QLineEdit& edit);

// For names and paths: leaves out the blanks around one that is pasted. Nobody sees them, and nothing has such a name.
void dropPastedBlanks (QLineEdit& edit);

// Puts a text in the place of what the user's last change has made. Undo leads back to what was there before it.
void correct (QLineEdit& edit, const QString& text);
}
