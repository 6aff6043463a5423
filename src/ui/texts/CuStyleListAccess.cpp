/*
 * Lets screen readers read a CmStyleList and tells them what is added to it. Install registers a
 * factory that answers for such lists only; TextChanged looks up the list's Access, which sends
 * one event with the pieces not yet told. It has to be called after the list has changed, as the
 * new pieces are fetched from there.
 */
#include "ui/texts/CuStyleListAccess.h"

#include "platform/ui/text.h"
#include "ui/texts/CmStyleList.h"
#include "ui/texts/CuReadOnlyAccess.h"

#include <QAccessible>

namespace
{
class Access : public CuReadOnlyAccess
{
public:
    explicit Access (CmStyleList& list) : CuReadOnlyAccess (list), list_ (list) {}

    // The lines have no places of their own.
    void scrollToSubstring (int, int) override {}
    QRect characterRect (int) const override { return rect (); }
    int offsetAtPoint (const QPoint&) const override { return 0; }

    // Only what has come, however long the list is.
    void tellNew (bool isAnew)
    {
        if (isAnew)
            toldPieces_ = toldLength_ = 0;
        QString added = platform::toQt (list_.PlainText (toldPieces_));
        // The line feed counts as told too: after "ab", a new "c" is told as "\nc" at place 2, and
        // the length becomes 4.
        if (toldPieces_ > 0)
            added.prepend (u'\n');
        QAccessibleTextInsertEvent event (&list_, toldLength_, added);
        toldPieces_ = list_.PieceCount ();
        toldLength_ += static_cast<int> (added.size ());
        QAccessible::updateAccessibility (&event);
    }

private:
    QString wholeText () const override { return platform::toQt (list_.PlainText ()); }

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
    // The static is initialised once, so further calls add no second factory.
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
