#include "base/CuScreenPart.h"

#include "ui/CwMsgBox.h"

// Found by its name.
extern "C" const CuScreenPart* velantisScreenPart ()
{
    static constexpr CuScreenPart part {CwMsgBox::ShowReport};
    return &part;
}
