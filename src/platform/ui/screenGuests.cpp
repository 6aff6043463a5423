// Whose programs may show windows on this screen, beside those of its user: the screen keeps a list.
#include <xcb/xcb.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

namespace
{
constexpr std::uint8_t interpretedByServer = 5; // the kind of an entry that names a user

struct Free
{
    void operator() (void* memory) const noexcept { std::free (memory); }
};

bool isListed (xcb_connection_t* screen, const std::string& entry)
{
    const std::unique_ptr<xcb_list_hosts_reply_t, Free> list (
        xcb_list_hosts_reply (screen, xcb_list_hosts (screen), nullptr));
    if (!list)
        return false;
    for (auto host = xcb_list_hosts_hosts_iterator (list.get ()); host.rem > 0; xcb_host_next (&host))
    {
        const std::uint8_t* const address = xcb_host_address (host.data);
        if (host.data->family == interpretedByServer &&
            std::equal (address, address + xcb_host_address_length (host.data), entry.begin (), entry.end ()))
            return true;
    }
    return false;
}
}

// `changed` tells whether it was different before.
extern "C" bool velantisAllowOnScreen (const char* user, bool allow, bool* changed)
{
    const std::unique_ptr<xcb_connection_t, decltype (&xcb_disconnect)> screen (xcb_connect (nullptr, nullptr),
                                                                                xcb_disconnect);
    if (xcb_connection_has_error (screen.get ()))
        return false;
    const std::string entry = std::string ("localuser") + '\0' + user;
    *changed = isListed (screen.get (), entry) != allow;
    if (!*changed)
        return true;
    const auto request = xcb_change_hosts_checked (screen.get (), allow ? XCB_HOST_MODE_INSERT : XCB_HOST_MODE_DELETE,
                                                   interpretedByServer, static_cast<std::uint16_t> (entry.size ()),
                                                   reinterpret_cast<const std::uint8_t*> (entry.data ()));
    const std::unique_ptr<xcb_generic_error_t, Free> error (xcb_request_check (screen.get (), request));
    return !error;
}
