#include "platform/ui/oneLine.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QSignalBlocker>

#include <algorithm>
#include <memory>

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

void platform::dropPastedBlanks (QLineEdit& edit)
{
    const auto before = std::make_shared<QString> (edit.text ());
    const auto take = [&edit, before] (const QString& now)
    {
        const qsizetype shorter = std::min (before->size (), now.size ());
        qsizetype start = 0, end = 0; // what both have in common
        while (start < shorter && before->at (start) == now[start])
            ++start;
        while (end < shorter - start && before->at (before->size () - 1 - end) == now[now.size () - 1 - end])
            ++end;
        // A key brings one letter, and none that has been corrected already.
        const bool isPasted = now.size () - start - end > 1 || now != edit.text ();
        if (const QString bare = edit.text ().trimmed (); isPasted && bare != edit.text ())
            correct (edit, bare);
    };
    QObject::connect (&edit, &QLineEdit::textEdited, &edit, take);
    QObject::connect (&edit, &QLineEdit::textChanged, &edit, [before] (const QString& now) { *before = now; });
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
