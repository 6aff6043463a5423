// Pasting into fields of one line. What has been copied from a table or a terminal often ends with a line break, which
// nobody sees in the field.
#pragma once

class QLineEdit;

namespace platform
{
// Takes the line break away in front of the caret, and makes blanks of all others.
void keepOneLine (QLineEdit& edit);
}
