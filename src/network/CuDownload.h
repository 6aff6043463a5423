// Downloading files from the web.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

struct CuDownloadProgress
{
    std::uint64_t done = 0, total = 0;
    std::uint32_t percent = 0;
    std::uint32_t rate = 0;        // bytes in a second; 0 during the first five seconds
    std::uint32_t secondsLeft = 0; // 0 while there is no rate
    bool cancel = false;           // for the receiver to set
};

// How to log on to a server or a proxy.
enum class CuLogonScheme
{
    Negotiate,
    Ntlm,
    Passport, // no host knows it any more
    Digest,
    Basic,
    Any // what is asked for; never Basic for a server, which would see the password
};

struct CuDownload
{
    struct Account
    {
        std::string user, password;
        CuLogonScheme scheme = CuLogonScheme::Any;
    };

    std::string_view url, file;
    std::optional<Account> account; // those in the address do not count

    // The proxy that the host is set up for, unless one is given.
    std::string proxyHost;
    unsigned proxyPort = 0;
    std::optional<Account> proxyAccount;

    std::function<void (CuDownloadProgress& progress)> progress; // at each block of 64 KB

    // What came out of it. The checksum is made where it has a value before.
    std::uint64_t size = 0;
    std::optional<std::uint32_t> crc32;
};

namespace CuStuff
{
// The file is there when all of it has arrived, and is what it was before otherwise.
bool DownloadUrl (CuDownload& download);
}
