// Named pipes: how the programs of one user talk to each other on this machine.
//
// A server owns a name for as long as it lives and serves one client after the other; the others wait in a queue.
// Clients speak first: one that has nothing to say holds up nobody. Names count without regard to case. Both ends make
// sure that the other one belongs to the same user or to the administrator, so that nobody else can listen, ask or
// answer.
#pragma once

#include "platform/inside/descriptor.h"
#include "platform/sync.h"

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform
{
// What ends a wait before its time: a signalled event (error 1223), which is the request to end the program where no
// other one is named, and so many milliseconds without any progress (121).
struct Patience
{
    const Event* stop = nullptr;
    std::optional<std::uint32_t> silence;
};

// A conversation. Giving up the object ends it.
class PipeStream
{
public:
    explicit PipeStream (Descriptor socket) noexcept : socket_ (std::move (socket)) {}

    // Fewer bytes than asked for where the other side has gone (error 109) or the patience has ended.
    std::string read (std::size_t size, const Patience& patience = {});

    // How many bytes were written; fewer for the same reasons.
    std::size_t write (std::string_view data, const Patience& patience = {});

private:
    Descriptor socket_;
};

class PipeServer
{
public:
    // Error 231 while another server has the name.
    static std::optional<PipeServer> create (std::string_view name);

    PipeServer (PipeServer&&) noexcept = default;
    PipeServer& operator= (PipeServer&&) noexcept = default;
    ~PipeServer ();

    // Waits for the next client that has something to say. Each is greeted with the words of the server, and sent away
    // when it has been silent for too long.
    std::optional<PipeStream> accept (const Patience& patience = {}, std::string_view words = {});

private:
    struct Guest // greeted, and silent so far
    {
        Descriptor socket;
        std::chrono::steady_clock::time_point since;
    };

    PipeServer (Descriptor directory, Descriptor lock, Descriptor socket, std::string file) noexcept;

    bool greet (std::string_view words);

    Descriptor directory_, lock_, socket_;
    std::string file_;
    std::vector<Guest> guests_;
};

// Error 2 where no server has the name, 231 where it is busy with others until the time in milliseconds is up, 5 where
// it belongs to somebody else, 109 where it ended before it came to this client.
std::optional<PipeStream> openPipe (std::string_view name, std::optional<std::uint32_t> timeout);

// The same for a service that all users of this machine share. Its pipe lies in the machine's directory, and it must
// belong to the administrator or to the account of that name: to this program, nobody else's is there.
std::optional<PipeStream> openServicePipe (std::string_view name, std::string_view account,
                                           std::optional<std::uint32_t> timeout);
}
