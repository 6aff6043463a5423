#include "ui/texts/CuStyleListAccess.h"

#include "platform/ui/UiTextAccess.h"
#include "platform/ui/text.h"
#include "ui/texts/CmStyleList.h"

#include <QAccessible>
#include <QAccessibleWidget>

namespace
{
class Access : public QAccessibleWidget, public UiTextAccess
{
public:
    explicit Access (CmStyleList& list) : QAccessibleWidget (&list, QAccessible::Document), list_ (list) {}

    QAccessible::State state () const override
    {
        QAccessible::State state = QAccessibleWidget::state ();
        state.readOnly = state.multiLine = true;
        return state;
    }

    void* interface_cast (QAccessible::InterfaceType type) override
    {
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*> (this)
                                                  : QAccessibleWidget::interface_cast (type);
    }

    QString text (QAccessible::Text kind) const override { return QAccessibleWidget::text (kind); }
    QString text (int start, int end) const override { return wholeText ().mid (start, end - start); }
    int characterCount () const override { return static_cast<int> (wholeText ().size ()); }

    // Nothing can be selected, there is no cursor, and the lines have no places of their own.
    void selection (int, int* start, int* end) const override { *start = *end = 0; }
    int selectionCount () const override { return 0; }
    void addSelection (int, int) override {}
    void removeSelection (int) override {}
    void setSelection (int, int, int) override {}
    int cursorPosition () const override { return 0; }
    void setCursorPosition (int) override {}
    void scrollToSubstring (int, int) override {}
    QRect characterRect (int) const override { return rect (); }
    int offsetAtPoint (const QPoint&) const override { return 0; }
    QString attributes (int, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount ();
        return {};
    }

    // Only what has come, however long the list is.
    void tellNew (bool isAnew)
    {
        if (isAnew)
            toldPieces_ = toldLength_ = 0;
        QString added = platform::toQt (list_.PlainText (toldPieces_));
        if (toldPieces_ > 0)
            added.prepend (u'\n');
        QAccessibleTextInsertEvent event (&list_, toldLength_, added);
        toldPieces_ = list_.PieceCount ();
        toldLength_ += static_cast<int> (added.size ());
        QAccessible::updateAccessibility (&event);
    }

private:
    QString wholeText () const { return platform::toQt (list_.PlainText ()); }

    CmStyleList& list_;
    int toldPieces_ = 0, toldLength_ = 0;
};

QAccessibleInterface* make (const QString&, QObject* object)
{
    auto* const list = dynamic_cast<CmStyleList*> (object);
    return list ? new Access (*list) : nullptr;
}
}

void CuStyleListAccess::Install ()
{
    static const bool isInstalled = (QAccessible::installFactory (make), true);
    static_cast<void> (isInstalled);
}

void CuStyleListAccess::TextChanged (CmStyleList& list, bool isAnew)
{
    if (!QAccessible::isActive ())
        return;
    if (auto* const access = dynamic_cast<Access*> (QAccessible::queryAccessibleInterface (&list)))
        access->tellNew (isAnew);
}
