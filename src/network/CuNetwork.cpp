#include "network/CuNetwork.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "platform/network/ping.h"

#include <algorithm>
#include <charconv>

namespace
{
bool isIpv6 (std::string_view host)
{
    return host.find (':') != std::string_view::npos &&
           host.find_first_not_of ("0123456789abcdefABCDEF:") == std::string_view::npos;
}
}

bool CuStuff::Ping (std::string_view host, std::uint32_t patience, bool& answered)
{
    const auto version = isIpv6 (host) ? platform::IpVersion::V6 : platform::IpVersion::V4;
    const auto answer = platform::ping (host, version, std::chrono::milliseconds (patience));
    answered = answer.value_or (false);
    if (answer)
        return true;
    CuFail (0, "[*]", CuSysError ("socket"));
    return CuFail (10655,
                   {"Fehler bei der Initialisierung der Windows Sockets.", "Could not initialize Windows Sockets."});
}

std::optional<std::array<std::uint8_t, 4>> CuStuff::ParseIpAddress (std::string_view text)
{
    constexpr CuText missing = {"Die IP-Adresse \"[*]\" ist ungültig; der [*]. Wert fehlt.",
                                "Missing octet #[2] in IP address \"[1]\"."};
    constexpr CuText tooLong = {"Die IP-Adresse \"[*]\" ist ungültig; der [*]. Wert ist länger als drei Zeichen.",
                                "Octet #[2] of IP address \"[1]\" consists of more than three digits."};
    constexpr std::size_t longest = 3;
    const auto fail = [&] (int id, const CuText& pattern, const auto&... arguments)
    {
        CuFail (id, pattern, arguments...);
        return std::nullopt;
    };

    std::array<std::string_view, 4> octets;
    std::size_t number = 0, start = 0; // of the octet, counted from 0
    for (std::size_t at = 0; at < text.size (); ++at)
    {
        if (CuIsDigit (text[at]))
            continue;
        if (text[at] != '.')
            return fail (10607,
                         {"Die IP-Adresse \"[*]\" enthält das ungültige Zeichen \"[*]\".",
                          "Invalid character \"[2]\" in IP address \"[1]\"."},
                         text, text[at]);
        if (at == start)
            return fail (10604, missing, text, number + 1);
        if (at + 1 == text.size ())
            return fail (10605, missing, text, number + 2);
        if (at - start > longest)
            return fail (10606, tooLong, text, number + 1);
        if (number < octets.size ())
            octets[number] = text.substr (start, at - start);
        ++number;
        start = at + 1;
    }
    if (number + 1 != octets.size ())
        return fail (
            10608,
            {"Die IP-Adresse \"[*]\" ist ungültig; sie muß aus vier Zahlen bestehen, die mit Punkten getrennt "
             "sind.",
             "Invalid IP address \"[*]\"; the address must consist of four octets separated by dots."},
            text);
    octets[number] = text.substr (start);
    if (octets[number].size () > longest)
        return fail (10606, tooLong, text, number + 1);

    std::array<std::uint8_t, 4> bytes {};
    for (std::size_t i = 0; i < octets.size (); ++i)
        if (std::from_chars (octets[i].data (), octets[i].data () + octets[i].size (), bytes[i]).ec != std::errc ())
            return fail (10609,
                         {"Der [*]. Wert der IP-Adresse \"[*]\" ist ungültig; es dürfen nur Zahlen von 0 bis 255 "
                          "angegeben werden.",
                          "Octet #[*] of IP address \"[*]\" is invalid; only values from 0 to 255 may be used."},
                         i + 1, text);
    return bytes;
}
