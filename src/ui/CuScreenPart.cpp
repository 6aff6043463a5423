/*
 * Fills one constant table with the report box, the desktop display and the tray icon, and hands
 * out its address.
 */
#include "base/CuScreenPart.h"

#include "platform/ui/displayDesktop.h"
#include "ui/CuTrayEvents.h"
#include "ui/CwMsgBox.h"

// Found by its name.
extern "C" const CuScreenPart* velantisScreenPart ()
{
    static constexpr CuScreenPart part {CwMsgBox::ShowReport, platform::displayDesktop, CuMakeTrayIcon};
    return &part;
}
