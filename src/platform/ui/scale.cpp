#include "platform/ui/scale.h"

#include "platform/ui/metrics.h"

#include <QApplication>
#include <QBackingStore>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cmath>

namespace platform
{
namespace
{
void fit (QWidget& window, QWindow& host)
{
    const Qt::WindowStates states = host.windowStates ();
    if (states & Qt::WindowMinimized) // until somebody wants to see it
    {
        QObject::connect (
            &host, &QWindow::windowStateChanged, &window, [&] { fit (window, host); }, Qt::SingleShotConnection);
        return;
    }
    if (states == Qt::WindowNoState)
    {
        const QRect room = host.screen ()->availableGeometry ().marginsRemoved (frameOf (&window));
        QRect place (host.position (), window.size ().boundedTo (room.size ()));
        place.moveBottomRight (
            {std::min (place.right (), room.right ()), std::min (place.bottom (), room.bottom ())});
        place.moveTopLeft ({std::max (place.left (), room.left ()), std::max (place.top (), room.top ())});
        host.setGeometry (place.adjusted (0, 0, 1, 1)); // it does nothing for a place that it knows
        host.setGeometry (place);
    }
    else // the desktop would no longer maximize a window that asks for a size
    {
        host.setWindowStates (Qt::WindowNoState);
        host.setWindowStates (states);
    }
    if (QBackingStore* const picture = window.backingStore ())
        picture->resize ({});
    window.update ();
}

void fitToScale (const QScreen& screen)
{
    for (QWidget* const window : QApplication::topLevelWidgets ())
    {
        QWindow* const host = window->windowHandle (); // menus that were open before have one too
        if (host && host->screen () == &screen)
            fit (*window, *host);
    }
}

void watch (QScreen* screen)
{
    const auto follow = [screen, scale = screen->devicePixelRatio ()] () mutable
    {
        // Without a setting for it, each resolution changes it a little. Windows are to stay as they are then.
        if (std::abs (screen->devicePixelRatio () - scale) < 0.02)
            return;
        scale = screen->devicePixelRatio ();
        fitToScale (*screen);
    };
    QObject::connect (screen, &QScreen::logicalDotsPerInchChanged, screen, follow, Qt::QueuedConnection);
}
}

void followScale ()
{
    for (QScreen* const screen : QGuiApplication::screens ())
        watch (screen);
    QObject::connect (qApp, &QGuiApplication::screenAdded, watch);
}
}
