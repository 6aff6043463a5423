// Messages between the programs of one user: requests and answers as framed, packed and enciphered blocks.
//
// A server serves one client at a time, a client talks to one server. What comes from the other side is checked before
// it is believed. A server turns to clients that have something to say; one that goes silent later is turned away.
#pragma once

#include "base/CuMemFmt.h"
#include "base/CuText.h"
#include "platform/programs/pipe.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What both sides can do while they are connected. After a failure the conversation is over.
class CuPipe
{
public:
    std::optional<std::string> Read (std::size_t count);
    bool Write (std::string_view data);

    // The words that conversations begin with.
    std::optional<std::uint32_t> ReadU32 ();
    bool WriteU32 (std::uint32_t value);

    // The key is that of the program's archives. Errors of the frame have the caller's message id.
    bool SendFrame (int id, std::string_view key, CuMemFmt& message);

    // Also tells the name and the version of the first chunk.
    bool ReceiveFrame (int id, std::string_view key, CuMemFmt& message, std::string& name, std::uint32_t& version);

protected:
    struct MessageIds
    {
        int readError, readCount, writeError, writeCount;
    };

    explicit CuPipe (const MessageIds& ids) : ids_ (ids) {}
    ~CuPipe () = default;

    std::optional<platform::PipeStream> stream_;
    platform::Patience patience_;

private:
    const MessageIds ids_;
};

class CuPipeServer : public CuPipe
{
public:
    static constexpr std::uint32_t DefaultSilence = 10'000;

    // A versioned conversation begins with the number of its protocol.
    explicit CuPipeServer (std::string_view name, bool versioned = false, std::uint32_t silence = DefaultSilence);

    enum class Status
    {
        Created,
        Busy, // another server has the name
        Failed
    };

    // Every wait of the server ends, without a message, when `stop` is signalled.
    Status Create (const platform::Event* stop = nullptr);

    enum class Client
    {
        Connected,
        Stopped,
        Failed
    };

    // Ends the conversation with the client before, and waits for the next one.
    Client Connect ();
    void Disconnect () { stream_.reset (); }

private:
    const std::string name_;
    const bool versioned_;
    std::optional<platform::PipeServer> server_;
};

class CuPipeClient : public CuPipe
{
public:
    // On this computer, unless `server` names another one. A server that has been silent for so long, in milliseconds,
    // is given up; without a limit only a request to end the program ends the wait.
    explicit CuPipeClient (std::string_view name, std::string_view server = {}, bool versioned = false,
                           std::optional<std::uint32_t> silence = {});

    enum class Status
    {
        Connected,
        Missing, // no such server, or the computer cannot be reached
        Busy,
        Failed
    };

    // Below 0 it waits without limit, with 0 it tries once. A server that is not there yet gets half a second.
    Status Connect (int timeout);

private:
    std::optional<platform::PipeStream> Open (int timeout) const;
    Status Report () const;

    const std::string name_, computer_;
    const bool versioned_;
};
