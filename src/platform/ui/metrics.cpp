#include "platform/ui/metrics.h"

#include "platform/ui/screen.h"

#include <QFontMetrics>
#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

namespace platform
{
QColor systemColor (SystemColor color)
{
    switch (color)
    {
    case SystemColor::Window: return {255, 255, 255};
    case SystemColor::WindowText: return {27, 31, 36};
    case SystemColor::SecondText: return {86, 96, 108};
    case SystemColor::ButtonFace: return {245, 246, 248};
    case SystemColor::ButtonText: return {27, 31, 36};
    case SystemColor::ButtonHighlight: return {255, 255, 255};
    case SystemColor::ButtonShadow: return {160, 167, 176};
    case SystemColor::Highlight: return {215, 230, 250};
    case SystemColor::HighlightText: return {16, 34, 58};
    case SystemColor::GrayText: return {127, 136, 148};
    case SystemColor::MenuText: return {27, 31, 36};
    case SystemColor::Accent: return {31, 99, 190};
    case SystemColor::AccentText: return {26, 86, 168};
    case SystemColor::Border: return {127, 136, 148};
    case SystemColor::Line: return {221, 225, 230};
    case SystemColor::GroupLine: return {201, 207, 216};
    case SystemColor::Grid: return {226, 230, 236};
    }
    return {};
}

QRect workArea ()
{
    startScreen ();
    return QGuiApplication::primaryScreen ()->availableGeometry ();
}

QRect workAreaAt (const QRect& place)
{
    startScreen ();
    const QScreen* const screen = QGuiApplication::screenAt (place.center ());
    return screen ? screen->availableGeometry () : workArea ();
}

QMargins frameOf (const QWidget* window)
{
    if (const QWindow* const host = window->windowHandle (); host && window->isVisible ())
        return host->frameMargins ();
    const QRect inside = window->geometry (), whole = window->frameGeometry (); // differ once it has been shown
    return inside == whole ? usualFrame
                           : QMargins (inside.left () - whole.left (), inside.top () - whole.top (),
                                       whole.right () - inside.right (), whole.bottom () - inside.bottom ());
}
}
