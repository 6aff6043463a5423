// A button with a text, as the wizard has them below its pages. Its owner says whether it looks like the one that Enter
// presses.
#pragma once

#include "ui/buttons/CmDrawnButton.h"

class CmODButton : public CmDrawnButton
{
public:
    using CmDrawnButton::CmDrawnButton;

    void SetDefaultLook (bool on)
    {
        isDefault_ = on;
        update ();
    }

protected:
    unsigned DrawState () const override
    {
        return CmDrawnButton::DrawState () | (isDefault_ ? CuStuff::ButtonDefault : 0u);
    }

private:
    bool isDefault_ = false;
};
