#include "platform/ui/activeWindow.h"

#include "platform/time.h"
#include "platform/ui/x11.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include <xcb/xcb.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace platform
{
namespace
{
// The window manager names the active window, and puts a window of its own round it.
std::optional<QRect> frameOnServer (xcb_connection_t* server)
{
    constexpr std::string_view property = "_NET_ACTIVE_WINDOW";
    const xcb_window_t root = xcb_setup_roots_iterator (xcb_get_setup (server)).data->root;
    const auto atom = own (
        xcb_intern_atom_reply (server, xcb_intern_atom (server, 1, property.size (), property.data ()), nullptr));
    const auto value = own (xcb_get_property_reply (
        server, xcb_get_property (server, 0, root, atom ? atom->atom : 0, XCB_ATOM_WINDOW, 0, 1), nullptr));
    if (!value || value->value_len != 1)
        return std::nullopt;
    xcb_window_t window = *static_cast<const xcb_window_t*> (xcb_get_property_value (value.get ()));
    for (;;)
    {
        const auto tree = own (xcb_query_tree_reply (server, xcb_query_tree (server, window), nullptr));
        if (!tree)
            return std::nullopt;
        if (tree->parent == root || tree->parent == 0)
            break;
        window = tree->parent;
    }
    const auto place = own (xcb_get_geometry_reply (server, xcb_get_geometry (server, window), nullptr));
    if (!place || window == root)
        return std::nullopt;
    return QRect (place->x, place->y, place->width + 2 * place->border_width,
                  place->height + 2 * place->border_width);
}

constexpr std::uint64_t shortAbsence = 2000, pauseOfTyping = 700, nextKey = 250; // milliseconds

std::uint64_t& lastStrayKey ()
{
    static std::uint64_t time = 0;
    return time;
}

std::uint64_t& lastKey ()
{
    static std::uint64_t time = 0;
    return time;
}

// Stays open: the server forgets what was asked by a connection that has gone.
const X11& ownDisplay ()
{
    static const X11 display;
    return display;
}

// When one of the program's windows had the focus for the last time; at first, when the user has started the program.
// 0 while that window has only got stray keys.
std::uint64_t& lastFocus ()
{
    static std::uint64_t time = programStart ();
    return time;
}
}

QRect inPixels (const QScreen& screen, const QRect& place)
{
    const QPoint corner = screen.geometry ().topLeft (); // in pixels already
    const qreal scale = screen.devicePixelRatio ();
    return {corner + (place.topLeft () - corner) * scale, place.size () * scale};
}

std::optional<QRect> activeWindowFrame ()
{
    if (const QWindow* const window = QGuiApplication::focusWindow ())
        return inPixels (*window->screen (), window->frameGeometry ());
    const auto* const host = qGuiApp->nativeInterface<QNativeInterface::QX11Application> ();
    xcb_connection_t* const server = host ? host->connection () : nullptr; // none with a screen in memory
    return server ? frameOnServer (server) : std::nullopt;
}

void noteFocus ()
{
    const std::uint64_t now = tickCount64 ();
    if (QGuiApplication::focusWindow () && (lastFocus () != 0 || now - lastStrayKey () > pauseOfTyping))
        lastFocus () = now;
}

void watchForStrayKeys ()
{
    const std::uint64_t now = tickCount64 (), away = now - std::max (lastFocus (), lastDeed ());
    if (now - lastDeed () > shortAbsence && isTyping ())
        lastStrayKey () = now;
    if (QGuiApplication::focusWindow () || away < shortAbsence ||
        QGuiApplication::platformName () == QStringLiteral ("offscreen"))
        return;
    // Under Wayland nobody tells what the user does in other programs.
    const std::uint64_t idle = std::getenv ("WAYLAND_DISPLAY") ? 0 : ownDisplay ().idleTime ().value_or (away);
    if (idle < pauseOfTyping)
        lastStrayKey () = now;
}

bool isStrayKey ()
{
    const std::uint64_t now = tickCount64 ();
    if (now - lastStrayKey () > pauseOfTyping)
        return false;
    lastStrayKey () = now;
    lastFocus () = 0;
    return true;
}

std::uint64_t& lastDeed ()
{
    static std::uint64_t time = programStart ();
    return time;
}

bool opensByItself ()
{
    return lastDeed () == 0;
}

void noteKey ()
{
    lastKey () = tickCount64 ();
}

// Whoever types on presses the next key within a moment.
void forgetKeys ()
{
    lastKey () = std::min (lastKey (), tickCount64 () - pauseOfTyping + nextKey);
}

bool isTyping ()
{
    return tickCount64 () - lastKey () < pauseOfTyping;
}

void forceToFront (QWidget& window)
{
    window.activateWindow ();
    if (!window.isVisible () || !qGuiApp->nativeInterface<QNativeInterface::QX11Application> ())
        return;
    if (const X11& display = ownDisplay ())
        display.bringToFront (static_cast<std::uint32_t> (window.winId ()));
}
}
