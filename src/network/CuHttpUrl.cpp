#include "network/CuHttpUrl.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/text.h"
#include "text/CuUrlEscapes.h"

#include <algorithm>
#include <charconv>

namespace
{
constexpr platform::ErrorCode badUrl = 12005, badScheme = 12006;

// The parts of an address as they stand in it.
struct Parts
{
    std::string_view scheme, account, server, path, extra;
};

std::optional<Parts> split (std::string_view url)
{
    const std::size_t scheme = url.find ("://");
    if (scheme == std::string_view::npos)
        return std::nullopt;
    Parts parts {.scheme = url.substr (0, scheme)};
    url.remove_prefix (scheme + 3);
    parts.server = url.substr (0, url.find_first_of ("/?#"));
    url.remove_prefix (parts.server.size ());
    parts.path = url.substr (0, url.find_first_of ("?#"));
    parts.extra = url.substr (parts.path.size ());
    if (const std::size_t at = parts.server.rfind ('@'); at != std::string_view::npos)
    {
        parts.account = parts.server.substr (0, at + 1);
        parts.server.remove_prefix (at + 1);
    }
    return parts;
}

std::optional<int> readPort (std::string_view text)
{
    constexpr int highest = 0xFFFF;
    int port = 0;
    const char* const end = text.data () + text.size ();
    const auto [behind, error] = std::from_chars (text.data (), end, port);
    return error == std::errc () && behind == end && port > 0 && port <= highest ? std::optional (port)
                                                                                 : std::nullopt;
}

// User and password with the "@" behind them, also where the address is none because of what they hold.
std::string_view accountOf (std::string_view url)
{
    const std::size_t scheme = url.find ("://"), start = scheme == std::string_view::npos ? 0 : scheme + 3;
    const std::string_view rest = url.substr (start), server = rest.substr (0, rest.find_first_of ("/?#"));
    const std::size_t colon = server.find (':');
    std::size_t at = server.rfind ('@');
    if (at == std::string_view::npos && !server.starts_with ('[') && colon != std::string_view::npos &&
        !readPort (server.substr (colon + 1)))
        at = rest.rfind ('@');
    return rest.substr (0, at + 1); // nothing where there is no "@"
}
}

std::optional<CuHttpUrl> CuStuff::SplitHttpUrl (std::string_view url, bool mayHaveAccount)
{
    const auto fail = [&] (platform::ErrorCode code)
    {
        CuFail (10690,
                {"Beim Zerlegen der URL \"[*]\" ist ein Fehler aufgetreten: [*]",
                 "An error occurred while parsing the URL \"[*]\": [*]"},
                HideUrlPassword (url), CuSysError (code, "WinHttpCrackUrl"));
        return std::nullopt;
    };
    const auto parts = split (url);
    CuHttpUrl result;
    result.isHttps = parts && CuStrIEqual (parts->scheme, "https");
    if (!result.isHttps && !(parts && CuStrIEqual (parts->scheme, "http")))
        return fail (badScheme);

    const std::size_t bracket = parts->server.rfind (']'); // an IPv6 address has colons of its own
    const std::size_t colon = parts->server.find (':', bracket == std::string_view::npos ? 0 : bracket);
    const auto port = colon == std::string_view::npos ? std::optional (result.isHttps ? 443 : 80)
                                                      : readPort (parts->server.substr (colon + 1));
    if (colon == 0 || parts->server.empty () || !port || (!parts->account.empty () && !mayHaveAccount))
        return fail (badUrl);
    result.host = parts->server.substr (0, colon);
    result.port = *port;
    result.path = CuWithoutUrlEscapes (parts->path);
    result.extra = CuWithoutUrlEscapes (parts->extra);
    if (!parts->account.empty ())
    {
        const std::string_view account = parts->account.substr (0, parts->account.size () - 1);
        const std::size_t end = std::min (account.find (':'), account.size ());
        result.user = CuWithoutUrlEscapes (account.substr (0, end));
        result.password = CuWithoutUrlEscapes (account.substr (std::min (end + 1, account.size ())));
    }
    return result;
}

std::string CuStuff::JoinHttpUrl (const CuHttpUrl& url)
{
    const std::string_view path =
        std::string_view (url.path).substr (std::min (url.path.find_first_not_of ('/'), url.path.size ()));
    return CuFormat ("http[*]://[*]:[*]/[*][*]", url.isHttps ? "s" : "", url.host, url.port, path, url.extra);
}

std::string CuStuff::HideUrlPassword (std::string_view url)
{
    const std::string_view account = accountOf (url);
    const std::size_t colon = account.find (':');
    if (colon == std::string_view::npos)
        return std::string (url);
    const auto start = static_cast<std::size_t> (account.data () - url.data ());
    return std::string (url).replace (start + colon + 1, account.size () - colon - 2, "***");
}

std::string CuStuff::RemoveUrlAccount (std::string_view url)
{
    const std::string_view account = accountOf (url);
    return std::string (url).erase (static_cast<std::size_t> (account.data () - url.data ()), account.size ());
}
