#include "platform/ui/x11.h"

#include "platform/users/rights.h"

#include <QGuiApplication>
#include <QScreen>

#include <sys/uio.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <algorithm>
#include <cstdlib>

namespace platform
{
namespace
{
// What a property holds, in items of 8 or 32 bits.
auto readProperty (const X11& display, std::uint32_t window, std::string_view name)
{
    constexpr std::uint32_t longest = 0x10000; // in items of 32 bits
    xcb_connection_t* const connection = display.get ();
    return own (xcb_get_property_reply (
        connection,
        xcb_get_property (connection, 0, window, display.atom (name), XCB_GET_PROPERTY_TYPE_ANY, 0, longest),
        nullptr));
}
}

void X11::Close::operator() (xcb_connection_t* connection) const noexcept
{
    xcb_disconnect (connection);
}

X11::X11 ()
{
    if (const char* const name = std::getenv ("DISPLAY"); !name || !*name)
        return;
    int screen = 0;
    const ProgramRights rights; // the display lets in who started the program
    connection_.reset (xcb_connect (nullptr, &screen));
    if (xcb_connection_has_error (connection_.get ()))
    {
        connection_.reset ();
        return;
    }
    auto screens = xcb_setup_roots_iterator (xcb_get_setup (connection_.get ()));
    for (; screen > 0 && screens.rem > 1; --screen)
        xcb_screen_next (&screens);
    root_ = screens.data->root;
}

std::uint32_t X11::atom (xcb_connection_t* connection, std::string_view name)
{
    const auto reply = own (xcb_intern_atom_reply (
        connection, xcb_intern_atom (connection, 0, static_cast<std::uint16_t> (name.size ()), name.data ()),
        nullptr));
    return reply ? reply->atom : 0;
}

std::optional<ScreenSaver> X11::screenSaver () const
{
    const auto times = own (xcb_get_screen_saver_reply (get (), xcb_get_screen_saver (get ()), nullptr));
    if (!times)
        return std::nullopt;
    ScreenSaver result {.isOn = times->timeout > 0, .seconds = times->timeout};

    constexpr std::uint8_t on = 1, cycling = 2;
    if (const auto found = absence ())
        result.isRunning = found->saver == on || found->saver == cycling;
    return result;
}

std::optional<std::uint32_t> X11::idleTime () const
{
    const auto found = connection_ ? absence () : std::nullopt;
    return found ? std::optional (found->idleTime) : std::nullopt;
}

// Known to an extension, which has one question for that.
std::optional<X11::Absence> X11::absence () const
{
    static xcb_extension_t extension {"MIT-SCREEN-SAVER", 0};
    if (const auto* const known = xcb_get_extension_data (get (), &extension); !known || !known->present)
        return std::nullopt;
    struct
    {
        std::uint8_t extension = 0, question = 0; // filled in when it is sent
        std::uint16_t length = 0;
        std::uint32_t window;
    } query {.window = root_};
    const xcb_protocol_request_t request {.count = 1, .ext = &extension, .opcode = 1, .isvoid = 0};
    iovec parts[3] {{}, {}, {&query, sizeof query}}; // the first two are for the library
    const unsigned number = xcb_send_request (get (), XCB_REQUEST_CHECKED, parts + 2, &request);
    struct Answer
    {
        std::uint8_t type, saver;
        std::uint16_t sequence;
        std::uint32_t length, window, timeLeft, idleTime;
    };
    const auto answer = own (static_cast<Answer*> (xcb_wait_for_reply (get (), number, nullptr)));
    return answer ? std::optional (Absence {answer->saver, answer->idleTime}) : std::nullopt;
}

std::vector<std::uint32_t> X11::numbers (std::uint32_t window, std::string_view property) const
{
    const auto reply = readProperty (*this, window, property);
    if (!reply || reply->format != 32)
        return {};
    const auto* const first = static_cast<const std::uint32_t*> (xcb_get_property_value (reply.get ()));
    return {first, first + reply->value_len};
}

std::string X11::bytes (std::uint32_t window, std::string_view property) const
{
    const auto reply = readProperty (*this, window, property);
    if (!reply || reply->format != 8)
        return {};
    return {static_cast<const char*> (xcb_get_property_value (reply.get ())), reply->value_len};
}

void X11::flush () const
{
    own (xcb_get_input_focus_reply (get (), xcb_get_input_focus (get ()), nullptr));
}

void X11::sendMessage (std::uint32_t target, std::uint32_t window, std::string_view type,
                       std::array<std::uint32_t, 5> data) const
{
    xcb_client_message_event_t event {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atom (type);
    for (std::size_t i = 0; i < data.size (); ++i)
        event.data.data32[i] = data[i];
    const std::uint32_t mask =
        target == root_ ? XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT : 0u;
    xcb_send_event (get (), 0, target, mask, reinterpret_cast<const char*> (&event));
    flush ();
}

void X11::bringToFront (std::uint32_t window) const
{
    if (!numbers (root_, "_NET_SUPPORTING_WM_CHECK").empty ())
    {
        // Some managers leave it to the caller to go to the window's workspace.
        constexpr std::uint32_t everywhere = 0xFFFFFFFF;
        if (const auto workspace = numbers (window, "_NET_WM_DESKTOP");
            !workspace.empty () && workspace.front () != everywhere &&
            workspace != numbers (root_, "_NET_CURRENT_DESKTOP"))
            sendMessage (root_, root_, "_NET_CURRENT_DESKTOP", {workspace.front (), XCB_CURRENT_TIME});
        constexpr std::uint32_t asPager = 2; // or the manager might only point at the window
        return sendMessage (root_, window, "_NET_ACTIVE_WINDOW", {asPager, XCB_CURRENT_TIME});
    }
    const std::uint32_t above = XCB_STACK_MODE_ABOVE;
    xcb_map_window (get (), window);
    xcb_configure_window (get (), window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    xcb_set_input_focus (get (), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    flush ();
}

bool isOnWayland ()
{
    if (qEnvironmentVariableIsEmpty ("WAYLAND_DISPLAY"))
        return false;
    const QString kind = QGuiApplication::platformName ();
    if (kind != QStringLiteral ("xcb"))
        return kind.startsWith (QStringLiteral ("wayland"));

    // Guests have an extension of that name, older ones screens.
    constexpr std::string_view name = "XWAYLAND";
    const X11 display;
    if (!display)
        return false;
    const auto extension = own (xcb_query_extension_reply (
        display.get (), xcb_query_extension (display.get (), name.size (), name.data ()), nullptr));
    const auto isGuest = [name] (const QScreen* screen) { return screen->name ().startsWith (QLatin1String (name)); };
    return (extension && extension->present) || std::ranges::any_of (QGuiApplication::screens (), isGuest);
}
}
