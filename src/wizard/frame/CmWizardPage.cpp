#include "wizard/frame/CmWizardPage.h"

#include <QAccessibleWidget>

namespace
{
// A group: screen readers say its name when the focus comes into it.
QAccessibleInterface* makeAccess (const QString&, QObject* object)
{
    auto* const page = dynamic_cast<CmWizardPage*> (object);
    return page ? new QAccessibleWidget (page, QAccessible::Grouping) : nullptr;
}
}

CmWizardPage::CmWizardPage (QWidget& frame, Kind kind) : QWidget (&frame), kind_ (kind)
{
    static const bool isInstalled = (QAccessible::installFactory (makeAccess), true);
    static_cast<void> (isInstalled);
    hide ();
}

QRect CmWizardPage::FieldArea () const
{
    return {columns_.left, 0, width () - columns_.left - columns_.right, height ()};
}
