#include "platform/ui/x11.h"

#include <xcb/xcb.h>

#include <cstdlib>

namespace platform
{
namespace
{
template <class Reply>
std::unique_ptr<Reply, decltype (&std::free)> own (Reply* reply)
{
    return {reply, std::free};
}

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

std::uint32_t X11::atom (std::string_view name) const
{
    const auto reply = own (xcb_intern_atom_reply (
        get (), xcb_intern_atom (get (), 0, static_cast<std::uint16_t> (name.size ()), name.data ()), nullptr));
    return reply ? reply->atom : 0;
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
    xcb_flush (get ());
}
}
