// Fetching what an address of the web names.
//
// Servers prove with a certificate that the host trusts who they are. A request follows to other addresses, but never
// from HTTPS to HTTP and never to files or anything else. An answer whose end is missing is a failure: errors are those
// from 12001 on.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace platform::http
{
// Ways to log on; a server can offer several.
namespace logon
{
inline constexpr unsigned basic = 1, ntlm = 2, digest = 8, negotiate = 0x10;
}

struct Account
{
    std::string user, password;
    unsigned logon = 0; // 0 waits until somebody asks
};

struct Proxy
{
    std::string host;
    unsigned port = 0;
};

struct Request
{
    std::string url; // without an account; characters that an address cannot have are escaped
    std::string agent;
    std::optional<Account> account;
    bool usesProxy = true;
    std::optional<Proxy> proxy; // otherwise that of the environment
    std::optional<Account> proxyAccount;
};

struct Answer
{
    int status = 0;
    std::optional<std::uint64_t> length; // as the server announced it
    unsigned logons = 0;                 // the ways that a status of 401 or 407 offers
};

struct Receiver
{
    // Whether the body is wanted.
    std::function<bool (const Answer& answer)> begin;

    // Gets the next piece of the body. False ends the request with error 1223.
    std::function<bool (std::string_view piece)> take;
};

// Nothing when there was no complete answer.
std::optional<Answer> get (const Request& request, const Receiver& receiver);
}
