/*
 * Asks a computer for an echo and waits for the answer. A socket is opened first; then the name is
 * looked up, and a request goes to the address, or with IPv6 to one address after the other, until
 * an answer, the deadline or a request to stop. Where neither kind of socket can be opened, the
 * host's own tool asks instead. True and false tell whether somebody answered; an empty result
 * means that asking was not possible. Calls share nothing but the counter that numbers the
 * requests.
 */
#include "platform/network/ping.h"

#include "platform/error.h"
#include "platform/inside/slowCall.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/signals.h"
#include "platform/text.h"

#include <netdb.h>
#include <netinet/icmp6.h>
#include <netinet/in.h>
#include <netinet/ip.h>
#include <netinet/ip_icmp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <memory>
#include <string>

namespace platform
{
namespace
{
using Clock = std::chrono::steady_clock;

// An echo header has type and code of one byte each, then checksum, id and number of two bytes
// each: hence the offsets 2, 4 and 6 below.
constexpr std::size_t headerSize = 8, dataSizeV6 = 512;
constexpr int longestWay = 255; // in hops

// Hosts let everybody ask, or only the administrator, who uses the other kind of socket.
class EchoSocket
{
public:
    explicit EchoSocket (bool isV6)
    {
        const int family = isV6 ? AF_INET6 : AF_INET, protocol = isV6 ? int {IPPROTO_ICMPV6} : int {IPPROTO_ICMP};
        handle_ = socket (family, SOCK_DGRAM | SOCK_CLOEXEC, protocol);
        if (handle_ >= 0)
            return;
        // Set even if the second attempt fails too, so the handle has to be checked before this
        // means anything.
        isRaw_ = true;
        handle_ = socket (family, SOCK_RAW | SOCK_CLOEXEC, protocol);
    }
    ~EchoSocket ()
    {
        if (handle_ >= 0)
            close (handle_);
    }
    EchoSocket (const EchoSocket&) = delete;
    EchoSocket& operator= (const EchoSocket&) = delete;

    int handle () const noexcept { return handle_; }
    bool isRaw () const noexcept { return isRaw_; }

private:
    int handle_ = -1;
    bool isRaw_ = false;
};

// Adds up the packet as 16-bit words and inverts the sum: 0x0800, 0, 1 and 1 make 0x0802, and the
// result is 0xF7FD. An odd last byte would be left out; the packets summed here have 8 bytes.
std::uint16_t checksumOf (const std::string& packet)
{
    std::uint32_t sum = 0;
    for (std::size_t at = 0; at + 1 < packet.size (); at += 2)
        sum += static_cast<unsigned char> (packet[at]) << 8 | static_cast<unsigned char> (packet[at + 1]);
    // The carry is added back twice because the first time can carry again: 0x1FFFF becomes
    // 0x10000, and then 1 in the low 16 bits.
    sum = (sum >> 16) + (sum & 0xFFFF);
    return static_cast<std::uint16_t> (~(sum + (sum >> 16)));
}

void putWord (std::string& packet, std::size_t at, std::uint16_t word)
{
    packet[at] = static_cast<char> (word >> 8);
    packet[at + 1] = static_cast<char> (word & 0xFF);
}

struct Echo
{
    bool isV6;
    std::uint16_t id, number;

    std::string Request () const
    {
        std::string packet (headerSize + (isV6 ? dataSizeV6 : 0), '\0');
        packet[0] = static_cast<char> (isV6 ? ICMP6_ECHO_REQUEST : ICMP_ECHO);
        putWord (packet, 4, id);
        putWord (packet, 6, number);
        // Must come last, while the checksum's own field is still zero, since the sum covers the
        // other fields.
        if (!isV6) // the host makes the other one itself
            putWord (packet, 2, checksumOf (packet));
        return packet;
    }

    // A socket for everybody gets its own answers only, under a number that the host has chosen.
    bool IsAnsweredBy (std::string_view packet, bool isRaw) const
    {
        // The low four bits of the first byte give that header's length in units of four bytes:
        // 0x45 means 20 bytes. The minimum keeps a short packet from being overrun.
        if (isRaw && !isV6 && !packet.empty ()) // the header of the network comes first
            packet.remove_prefix (std::min<std::size_t> (packet.size (), (packet[0] & 15) * 4));
        const std::string request = Request ();
        const auto type = static_cast<char> (isV6 ? ICMP6_ECHO_REPLY : ICMP_ECHOREPLY);
        // The number keeps a late answer to an earlier ping from counting. A raw socket also sees
        // answers meant for other programs, so there the id must match too.
        return packet.size () >= headerSize && packet[0] == type && packet.substr (6, 2) == request.substr (6, 2) &&
               (!isRaw || packet.substr (4, 2) == request.substr (4, 2));
    }
};

bool isAnswered (const EchoSocket& socket, const addrinfo& to, const Echo& echo, Clock::time_point end)
{
    const std::string request = echo.Request ();
    if (sendto (socket.handle (), request.data (), request.size (), 0, to.ai_addr, to.ai_addrlen) < 0)
        return false;
    constexpr long longestWait = 60'000;
    std::array<char, 4096> buffer {};
    // Rounding up keeps a rest below one millisecond from becoming a wait of 0, which would spin.
    // What is left is worked out anew after each packet, so strangers' packets do not extend the
    // wait.
    for (long left; (left = std::chrono::ceil<std::chrono::milliseconds> (end - Clock::now ()).count ()) > 0;)
    {
        pollfd wait[] {{socket.handle (), POLLIN, 0}, {stopRequest ().descriptor (), POLLIN, 0}};
        // Timeouts and interruptions by a signal both lead back to the loop's condition, which
        // decides whether time is left.
        if (poll (wait, 2, static_cast<int> (std::min (left, longestWait))) <= 0)
            continue;
        if (wait[1].revents)
            return false;
        const ssize_t size = recv (socket.handle (), buffer.data (), buffer.size (), 0);
        if (size < 0) // the network says that there is nobody
            return false;
        if (echo.IsAnsweredBy ({buffer.data (), static_cast<std::size_t> (size)}, socket.isRaw ()))
            return true;
    }
    return false;
}

// Some hosts let only their own tool ask, which then does so for everybody. It counts in seconds, and ends with 2 when
// it could not ask: for want of a right, or of a way there, which any socket knows too.
std::optional<bool> askTool (const addrinfo& to, std::chrono::milliseconds patience)
{
    const Descriptor socket (::socket (to.ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    // Connecting a datagram socket sends nothing; it just looks for a way there. Without one the
    // computer is unreachable, which is an answer and not a lack of rights.
    if (connect (socket.get (), to.ai_addr, to.ai_addrlen) != 0 && errno != EINVAL) // so for a neighbour's address
        return false;
    std::array<char, NI_MAXHOST> address {};
    getnameinfo (to.ai_addr, to.ai_addrlen, address.data (), address.size (), nullptr, 0, NI_NUMERICHOST);
    constexpr std::int64_t shortest = 1, longest = 50;
    // Rounds up, as 1500 ms become 2 seconds, and keeps to the range: 0 becomes 1, and a minute
    // becomes 50 seconds.
    const auto seconds = std::clamp (std::chrono::ceil<std::chrono::seconds> (patience).count (), shortest, longest);
    const auto result =
        runHostTool ("/bin/ping", {"-n", "-q", "-c", "1", "-W", std::to_string (seconds), address.data ()});
    // The tool ends with 0 after an answer and with 1 without one.
    if (result && result->exitCode < 2)
        return result->exitCode == 0;
    fail (error::accessDenied);
    return std::nullopt;
}
}

std::optional<bool> ping (std::string_view host, IpVersion version, std::chrono::milliseconds patience)
{
    static std::atomic<std::uint16_t> counter = 0;
    const bool isV6 = version == IpVersion::V6;
    const EchoSocket socket (isV6);
    if (isV6 && socket.handle () >= 0)
        setsockopt (socket.handle (), IPPROTO_IPV6, IPV6_UNICAST_HOPS, &longestWay, sizeof longestWay);

    addrinfo wanted {};
    wanted.ai_family = isV6 ? AF_INET6 : AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    using Addresses = std::shared_ptr<addrinfo>;
    // The list is freed by freeaddrinfo when its last owner lets go. A name that cannot be found
    // makes ping return false, not an empty result.
    const auto addresses = callUnlessStopped (
        [name = toUtf8 (host), wanted] () -> std::optional<Addresses>
        {
            addrinfo* found = nullptr;
            const int result = getaddrinfo (name.c_str (), nullptr, &wanted, &found);
            return result == 0 ? std::optional (Addresses (found, freeaddrinfo)) : std::nullopt;
        });
    if (!addresses)
        return false;
    const addrinfo* const found = addresses->get ();
    if (socket.handle () < 0)
        return askTool (*found, patience);
    const Echo echo {isV6, static_cast<std::uint16_t> (getpid ()), ++counter};
    // Of several addresses of the older kind, the first stands for the computer.
    for (const addrinfo* address = found; address; address = isV6 ? address->ai_next : nullptr)
        if (isAnswered (socket, *address, echo, Clock::now () + patience))
            return true;
    return false;
}
}
