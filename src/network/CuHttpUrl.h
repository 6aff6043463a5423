// Addresses of the web and their parts.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct CuHttpUrl
{
    bool isHttps = false;
    std::string host;
    int port = 0;
    std::string path, extra; // extra begins with "?" or "#"
    std::string user, password;
};

namespace CuStuff
{
// Escaped characters are decoded. An address with a user or a password is refused unless it is allowed.
std::optional<CuHttpUrl> SplitHttpUrl (std::string_view url, bool mayHaveAccount = false);

// Without an account.
std::string JoinHttpUrl (const CuHttpUrl& url);

// For messages and logs: an address whose password cannot be read.
std::string HideUrlPassword (std::string_view url);
std::string RemoveUrlAccount (std::string_view url);
}
