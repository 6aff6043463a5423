// A page in the bar at the side of the wizard: its picture, its title where the picture leaves room, and a tick once it
// is done.
#pragma once

#include "wizard/frame/CWizardBar.h"

class CWizardButton : public QAbstractButton
{
public:
    CWizardButton (CWizardBar& bar, const CuWizardPictures& pictures);

    void Show (const CWizardBar::Row& row);
    int RowHeight () const;

protected:
    void paintEvent (QPaintEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;

private:
    const CuWizardPictures& pictures_;
    CWizardBar::Row row_ {};
};
