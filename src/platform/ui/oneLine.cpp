#include "platform/ui/oneLine.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QSignalBlocker>

void platform::keepOneLine (QLineEdit& edit)
{
    static const QRegularExpression last (QStringLiteral ("[\\r\\n\\x{2028}\\x{2029}]+$")),
        others (QStringLiteral ("[\\r\\n\\x{2028}\\x{2029}]+"));
    const QString text = edit.text ();
    if (!text.contains (others))
        return;
    const int caret = edit.cursorPosition ();
    const QString before = text.left (caret).remove (last).replace (others, QStringLiteral (" "));
    correct (edit, before + text.mid (caret).replace (others, QStringLiteral (" ")));
    edit.setCursorPosition (static_cast<int> (before.size ()));
}

void platform::correct (QLineEdit& edit, const QString& text)
{
    if (!edit.isUndoAvailable ()) // it was the program
        return edit.setText (text);
    {
        const QSignalBlocker quiet (edit);
        edit.undo ();
        if (edit.text () != text)
        {
            edit.selectAll ();
            edit.insert (text);
        }
    }
    Q_EMIT edit.textChanged (edit.text ());
}
