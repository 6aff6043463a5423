/*
 * Turns names into addresses and addresses into names with the host's resolver. The public
 * functions run their lookups through callUnlessStopped and give them their own copy of the text.
 * lookUp and textOf set the error where they fail, so callers just pass on an empty result.
 */
#include "platform/network/resolver.h"

#include "platform/error.h"
#include "platform/inside/slowCall.h"
#include "platform/names.h"

#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <memory>

namespace platform
{
namespace
{
bool failToResolve (int result)
{
    switch (result)
    {
    // Here the reason is in errno, so nothing that could change it may run between the lookup and
    // this call.
    case EAI_SYSTEM: return failHost ();
    case EAI_AGAIN: return fail (11002);
    case EAI_FAIL: return fail (11003);
    case EAI_MEMORY: return fail (error::notEnoughMemory);
    default: return fail (11001);
    }
}

using AddressList = std::unique_ptr<addrinfo, decltype (&freeaddrinfo)>;

AddressList lookUp (std::string_view name, int flags)
{
    addrinfo hints {}, *found = nullptr;
    hints.ai_flags = flags;
    // Without a fixed kind of socket, each address would be listed once for every kind.
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_protocol = IPPROTO_TCP;
    if (const int result = getaddrinfo (toHostText (name).c_str (), "0", &hints, &found); result != 0)
        failToResolve (result);
    // After a failure `found` is still null, and an empty list is returned without anything to
    // free.
    return {found, freeaddrinfo};
}

std::optional<std::string> textOf (const addrinfo& address, int flags)
{
    std::array<char, NI_MAXHOST> text {};
    const int result =
        getnameinfo (address.ai_addr, address.ai_addrlen, text.data (), text.size (), nullptr, 0, flags);
    if (result != 0)
        return failToResolve (result), std::nullopt;
    const std::string_view whole = text.data ();
    // "fe80::1%eth0" becomes "fe80::1"; without a '%' the whole text is kept.
    return fromHostText (whole.substr (0, whole.find ('%'))); // behind it stands the network adapter
}
}

std::optional<std::vector<std::string>> resolveHost (std::string_view name)
{
    return callUnlessStopped (
        [name = std::string (name)] () -> std::optional<std::vector<std::string>>
        {
            const AddressList found = lookUp (name, 0);
            if (!found)
                return std::nullopt;
            std::vector<std::string> texts;
            // Keeps the resolver's order. Addresses that cannot be written as text are left out,
            // so the list can be empty without being a failure.
            for (const addrinfo* address = found.get (); address; address = address->ai_next)
                if (auto text = textOf (*address, NI_NUMERICHOST))
                    texts.push_back (std::move (*text));
            return texts;
        });
}

std::string ownHostName ()
{
    std::array<char, NI_MAXHOST> buffer {};
    // One byte less than the buffer holds, so that a zero still ends a name that fills it.
    gethostname (buffer.data (), buffer.size () - 1);
    const std::string name = buffer.data ();
    const auto full = callUnlessStopped (
        [name] () -> std::optional<std::string>
        {
            const AddressList found = lookUp (fromHostText (name), AI_CANONNAME);
            return found && found->ai_canonname ? std::optional (found->ai_canonname) : std::nullopt;
        });
    // The full name counts if it begins with the short one: "pc" can become "pc.example", but
    // otherwise the short name stays.
    return fromHostText (full && full->starts_with (name) ? *full : name); // and not "localhost"
}

std::optional<std::string> hostOfAddress (std::string_view address)
{
    return callUnlessStopped (
        [address = std::string (address)] () -> std::optional<std::string>
        {
            const AddressList found = lookUp (address, AI_NUMERICHOST);
            // The flag turns an address without a name into a failure; otherwise the number itself
            // would come back as the name.
            return found ? textOf (*found, NI_NAMEREQD) : std::nullopt;
        });
}
}
