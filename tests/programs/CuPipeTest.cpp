#include "programs/CuPipe.h"

#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CwThread.h"
#include "messages.h"
#include "platform/files/home.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

namespace
{
constexpr int messageId = 132;
constexpr std::string_view key = "secret";

// Answers each request with its text, turned round, until it is told to stop.
class Server
{
public:
    explicit Server (std::uint32_t silence = CuPipeServer::DefaultSilence)
        : thread_ (
              [this, silence] (const CwStopSignal& stop)
              {
                  CuPipeServer server ("Test\\Pipe", true, silence);
                  const bool created = server.Create (&stop.Event ()) == CuPipeServer::Status::Created;
                  ready_.set ();
                  while (created && server.Connect () == CuPipeServer::Client::Connected)
                      serve (server);
                  return created;
              })
    {
        thread_.Start ();
        ready_.wait ();
    }

    bool stop () { return thread_.Stop (0); }

private:
    static void serve (CuPipeServer& server)
    {
        const CuMsgSuppress quiet;
        CuMemFmt message;
        std::string name, text;
        std::uint32_t version = 0;
        if (server.ReadU32 () != 1u || !server.ReceiveFrame (messageId, key, message, name, version) ||
            !message.OpenChunk (messageId, name, 1, 1, version) || !message.GetStr (messageId, text))
            return;
        CuMemFmt answer;
        answer.PutStr (std::string (text.rbegin (), text.rend ()));
        if (server.WriteU32 (1))
            server.SendFrame (messageId, key, answer);
    }

    platform::Event ready_;
    CwThread thread_;
};

std::string ask (const std::string& text)
{
    CuPipeClient client ("Test\\Pipe", "", true);
    if (client.Connect (30000) != CuPipeClient::Status::Connected)
        return "not connected";
    CuMemFmt request, message;
    request.PutStr (text);
    std::string name, answer;
    std::uint32_t version = 0;
    if (!client.WriteU32 (1) || !client.SendFrame (messageId, key, request) || client.ReadU32 () != 1u ||
        !client.ReceiveFrame (messageId, key, message, name, version) ||
        !message.OpenChunk (messageId, name, 1, 1, version) || !message.GetStr (messageId, answer))
        return "no answer";
    return answer;
}

}

TEST (CuPipe, servesEverybodyBesideTheOnesThatMisbehave)
{
    takeMessages ();
    Server server (60'000); // nobody waits until it is up
    CuPipeClient silent ("test\\pipe", ".", true), garbage ("Test\\Pipe", "localhost", true);
    ASSERT_EQ (silent.Connect (5000), CuPipeClient::Status::Connected); // and never says a word

    std::vector<std::thread> clients;
    clients.emplace_back (
        [&garbage]
        {
            EXPECT_EQ (garbage.Connect (30000), CuPipeClient::Status::Connected);
            garbage.Write (std::string (100000, 'x'));
        });
    for (int i = 0; i < 50; ++i)
        clients.emplace_back (
            [i] { EXPECT_EQ (ask ("größe" + std::to_string (i / 10)), std::to_string (i / 10) + "eßörg"); });
    for (std::thread& client : clients)
        client.join ();
    EXPECT_EQ (ask (std::string (1'000'000, 'a')).size (), 1'000'000u);
    EXPECT_TRUE (server.stop ());
    EXPECT_EQ (takeMessages (), "");
}

TEST (CuPipe, tellsMissingFromBusy)
{
    EXPECT_EQ (CuPipeClient ("Test\\Pipe").Connect (5000), CuPipeClient::Status::Missing);
    EXPECT_EQ (takeMessages (),
               "An error occurred while trying to initialise process communication on the local system.");
    EXPECT_EQ (CuPipeClient ("Test\\Pipe", "elsewhere").Connect (0), CuPipeClient::Status::Missing);
    EXPECT_EQ (takeMessages (),
               "An error occurred while trying to initialise process communication; the remote system "
               "\"elsewhere\" is currently unavailable.");

    // As `chmod -R` leaves it, or who restores the home.
    std::filesystem::permissions (platform::homeDirectory () + "/pipes", static_cast<std::filesystem::perms> (0755));
    CuPipeServer server ("Test\\Pipe"), second ("TEST_pipe"), longName (std::string (80, 'x'));
    EXPECT_EQ (longName.Create (), CuPipeServer::Status::Created);
    ASSERT_EQ (server.Create (), CuPipeServer::Status::Created);
    EXPECT_EQ (second.Create (), CuPipeServer::Status::Busy);
    takeMessages ();
    EXPECT_EQ (CuPipeClient ("Test\\Pipe").Connect (100), CuPipeClient::Status::Busy); // it serves nobody
    EXPECT_TRUE (takeMessages ().ends_with ("the other process is busy and could not respond in time."));
}

TEST (CuPipe, believesNoFrameUnchecked)
{
    const auto receive = [] (const std::string& frame)
    {
        CuPipeServer server ("frames");
        EXPECT_EQ (server.Create (), CuPipeServer::Status::Created);
        std::thread sender (
            [&frame]
            {
                CuPipeClient client ("frames");
                EXPECT_EQ (client.Connect (5000), CuPipeClient::Status::Connected);
                client.Write (frame);
            });
        EXPECT_EQ (server.Connect (), CuPipeServer::Client::Connected);
        CuMemFmt message;
        std::string name;
        std::uint32_t version = 0;
        EXPECT_FALSE (server.ReceiveFrame (messageId, key, message, name, version));
        sender.join ();
        return takeMessages ();
    };
    const auto frame = [] (std::uint32_t length, std::string_view payload, std::uint32_t payloadCheck)
    {
        CuByteWriter writer;
        writer.Put (length);
        writer.Put (length);
        writer.Put (length);
        writer.Put (CuCrc32 (0, writer.Data ()));
        writer.PutBytes (payload);
        writer.Put (payloadCheck);
        return writer.Data ();
    };
    const auto failure = [] (int number)
    { return "An internal error (#" + std::to_string (number) + ") occurred while receiving data."; };

    EXPECT_EQ (receive (std::string (20, 'x')), failure (1));
    EXPECT_EQ (receive (frame (0xFFFFFFF0, "", 0)), failure (1)); // nobody sends 4 GB
    EXPECT_EQ (receive (frame (8, "12345678", 1)), failure (2));
    EXPECT_TRUE (receive (frame (8, "12345678", CuCrc32 (0, "12345678"))).starts_with (failure (3)));
    EXPECT_EQ (receive ("short"), "An error occurred while reading a pipe: only 5 bytes of data have been received "
                                  "instead of 16 bytes.");
}

TEST (CuPipe, stopsWhileItWaits)
{
    Server server;
    EXPECT_TRUE (server.stop ());
    EXPECT_EQ (takeMessages (), "");
}
