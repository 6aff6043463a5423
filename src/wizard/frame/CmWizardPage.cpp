#include "wizard/frame/CmWizardPage.h"

#include "wizard/frame/CmWizard.h"

CmWizardPage::CmWizardPage (CmWizard& frame, Kind kind) : QWidget (&frame), frame_ (frame), kind_ (kind)
{
    hide ();
}

QRect CmWizardPage::FieldArea () const
{
    return {columns_.left, 0, width () - columns_.left - columns_.right, height ()};
}
