// What screen readers learn of a text that is only shown. Nothing in it can be selected, and there is no cursor.
#pragma once

#include "platform/ui/UiTextAccess.h"

#include <QAccessibleWidget>

// Presents a widget to screen readers as a read-only document of several lines, through Qt's text
// interface. A derived class supplies wholeText (); ranges and the count are worked out from that
// string at each call, so nothing here can go stale.
class CuReadOnlyAccess : public QAccessibleWidget, public UiTextAccess
{
public:
    explicit CuReadOnlyAccess (QWidget& control) : QAccessibleWidget (&control, QAccessible::Document) {}

    QAccessible::State state () const override
    {
        QAccessible::State state = QAccessibleWidget::state ();
        state.readOnly = state.multiLine = true;
        return state;
    }

    void* interface_cast (QAccessible::InterfaceType type) override
    {
        // The cast has to name the text interface before it becomes a void*: with several base
        // classes, that part of the object has an address of its own.
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*> (this)
                                                  : QAccessibleWidget::interface_cast (type);
    }

    QString text (QAccessible::Text kind) const override { return QAccessibleWidget::text (kind); }
    QString text (int start, int end) const override { return wholeText ().mid (start, end - start); }
    int characterCount () const override { return static_cast<int> (wholeText ().size ()); }

    void selection (int, int* start, int* end) const override { *start = *end = 0; }
    int selectionCount () const override { return 0; }
    void addSelection (int, int) override {}
    void removeSelection (int) override {}
    void setSelection (int, int, int) override {}
    int cursorPosition () const override { return 0; }
    // Asking for a cursor only brings the place into view; cursorPosition () goes on answering 0.
    void setCursorPosition (int place) override { scrollToSubstring (place, place); }
    QString attributes (int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount ();
        return {};
    }

protected:
    virtual QString wholeText () const = 0;
};
