// What screen readers ask about a text, for controls that answer themselves.
#pragma once

#include <QAccessible>

class QLineEdit;

class UiTextAccess : public QAccessibleTextInterface
{
public:
    // The toolkit's own never returns from a place around which no word begins or ends, as behind the last letter.
    QString textAtOffset (int place, QAccessible::TextBoundaryType kind, int* start, int* end) const override;

    // Lets all fields of one line answer that way, also those of the toolkit's dialogs.
    static void install ();

    // What is wrong with the text of a field, for those who do not see its colour; empty: nothing.
    static void setComplaint (QLineEdit& field, const QString& text);
};
