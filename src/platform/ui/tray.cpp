#include "platform/ui/tray.h"

#include "platform/ui/x11.h"

#include <QtDBus/QDBusInterface>

#include <xcb/xcb.h>

namespace platform
{
using namespace Qt::StringLiterals;

bool hasTray ()
{
    if (const X11 display; display)
    {
        const auto panel = own (xcb_get_selection_owner_reply (
            display.get (), xcb_get_selection_owner (display.get (), display.atom ("_NET_SYSTEM_TRAY_S0")), nullptr));
        if (panel && panel->owner != XCB_NONE)
            return true;
    }
    const QString name = u"org.kde.StatusNotifierWatcher"_s;
    return QDBusInterface (name, u"/StatusNotifierWatcher"_s, name)
        .property ("IsStatusNotifierHostRegistered")
        .toBool ();
}
}
