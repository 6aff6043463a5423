#include "programs/CuPipe.h"

#include "archive/CuArcBlock.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "files/CuFileInfo.h"
#include "platform/error.h"
#include "platform/users/accounts.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace
{
constexpr std::uint32_t protocolVersion = 1;
constexpr std::uint32_t maxLength = 64 << 20; // nothing that is sent comes near it
constexpr unsigned packing = CuArc::Compress | CuArc::Encipher;

const CuText readFailure {"Beim Einlesen der Pipe ist ein Fehler aufgetreten: [*]",
                          "An error occurred while reading a pipe: [*]"};
const CuText writeFailure {"Beim Schreiben der Pipe ist ein Fehler aufgetreten: [*]",
                           "An error occurred while writing a pipe: [*]"};
const CuText nothingReceived {"es konnten keine Daten empfangen werden.", "received no data."};
const CuText nothingSent {"es konnten keine Daten gesendet werden.", "could not send the data."};
const CuText lessReceived {"anstelle von [*] Bytes wurden nur [*] empfangen.",
                           "only [2] bytes of data have been received instead of [1] bytes."};
const CuText lessSent {"anstelle von [*] Bytes wurden nur [*] gesendet.",
                       "only [2] bytes have been sent instead of [1] bytes of data."};
const CuText startFailure {"Beim Initialisieren der Prozess-Kommunikation ist ein Fehler aufgetreten: [*]",
                           "An error occurred while trying to initialise process communication: [*]"};

// The name without what separates the pieces of a path; versioned servers have names of their own.
std::string pipeName (std::string_view name, bool versioned)
{
    std::string result (name);
    std::ranges::replace (result, '\\', '_');
    return versioned ? result + "_V" : result;
}

bool frameFailure (int id, int number)
{
    return CuFail (id,
                   {"Ein interner Fehler (#[*]) ist beim Empfangen der Daten aufgetreten.",
                    "An internal error (#[*]) occurred while receiving data."},
                   number);
}
}

std::optional<std::string> CuPipe::Read (std::size_t count)
{
    if (!stream_)
        return std::nullopt;
    std::string data = stream_->read (count, patience_);
    if (data.size () == count)
        return data;
    const CuSysError error ("ReadFile");
    stream_.reset ();
    if (error.code == platform::error::brokenPipe)
    {
        const std::string detail =
            data.empty () ? CuFormat (nothingReceived) : CuFormat (lessReceived, count, data.size ());
        CuFail (ids_.readCount, readFailure, detail);
    }
    else if (error.code != platform::error::cancelled)
        CuFail (ids_.readError, readFailure, error);
    return std::nullopt;
}

bool CuPipe::Write (std::string_view data)
{
    if (!stream_)
        return false;
    const std::size_t written = stream_->write (data, patience_);
    if (written == data.size ())
        return true;
    const CuSysError error ("WriteFile");
    stream_.reset ();
    if (error.code == platform::error::brokenPipe)
    {
        const std::string detail = written == 0 ? CuFormat (nothingSent) : CuFormat (lessSent, data.size (), written);
        return CuFail (ids_.writeCount, writeFailure, detail);
    }
    return error.code != platform::error::cancelled && CuFail (ids_.writeError, writeFailure, error);
}

std::optional<std::uint32_t> CuPipe::ReadU32 ()
{
    const auto data = Read (sizeof (std::uint32_t));
    return data ? std::optional (CuByteReader (*data).Get<std::uint32_t> ()) : std::nullopt;
}

bool CuPipe::WriteU32 (std::uint32_t value)
{
    CuByteWriter writer;
    writer.Put (value);
    return Write (writer.Data ());
}

bool CuPipe::SendFrame (int id, std::string_view key, CuMemFmt& message)
{
    const auto packed = CuArc::PackData (key, message.Data (), packing);
    if (!packed)
        return CuFail (id, {"Ein interner Fehler ist beim Senden der Daten aufgetreten.",
                            "An internal error occurred while sending the data."});
    CuByteWriter frame;
    frame.Put (packed->unpackedLength);
    frame.Put (packed->packedLength);
    frame.Put (static_cast<std::uint32_t> (packed->stored.size ()));
    frame.Put (CuCrc32 (0, frame.Data ()));
    frame.PutBytes (packed->stored);
    frame.Put (CuCrc32 (0, packed->stored));
    return Write (frame.Data ());
}

bool CuPipe::ReceiveFrame (int id, std::string_view key, CuMemFmt& message, std::string& name, std::uint32_t& version)
{
    message.Clear ();
    name.clear ();
    version = 0;
    const auto header = Read (16);
    if (!header)
        return false;
    CuByteReader reader (*header);
    const auto unpackedLength = reader.Get<std::uint32_t> ();
    const auto packedLength = reader.Get<std::uint32_t> ();
    const auto storedLength = reader.Get<std::uint32_t> ();
    if (reader.Get<std::uint32_t> () != CuCrc32 (0, std::string_view (*header).substr (0, 12)) ||
        std::max ({unpackedLength, packedLength, storedLength}) > maxLength)
        return frameFailure (id, 1);

    const auto payload = Read (storedLength);
    const auto check = payload ? ReadU32 () : std::nullopt;
    if (!check)
        return false;
    if (*check != CuCrc32 (0, *payload))
        return frameFailure (id, 2);
    const auto data = CuArc::UnpackData (key, *payload, unpackedLength, packedLength, packing);
    if (!data)
        return frameFailure (id, 3);
    return message.AttachCopy (id, *data) && message.NextChunk (id, name, version);
}

CuPipeServer::CuPipeServer (std::string_view name, bool versioned, std::uint32_t silence)
    : CuPipe ({10663, 10664, 10665, 10666}), name_ (pipeName (name, versioned)), versioned_ (versioned)
{
    patience_.silence = silence;
}

CuPipeServer::Status CuPipeServer::Create (const platform::Event* stop)
{
    patience_.stop = stop;
    server_ = platform::PipeServer::create (name_);
    if (server_)
        return Status::Created;
    const CuSysError error ("CreateNamedPipe");
    CuFail (10662, startFailure, error);
    return error.code == platform::error::pipeBusy ? Status::Busy : Status::Failed;
}

CuPipeServer::Client CuPipeServer::Connect ()
{
    stream_.reset ();
    CuByteWriter words;
    if (versioned_)
        words.Put (protocolVersion);
    if (server_)
        stream_ = server_->accept (patience_, words.Data ());
    if (stream_)
        return Client::Connected;
    const CuSysError error ("ConnectNamedPipe");
    if (server_ && error.code == platform::error::cancelled)
        return Client::Stopped;
    CuFail (10662, startFailure, error);
    return Client::Failed;
}

CuPipeClient::CuPipeClient (std::string_view name, std::string_view server, bool versioned,
                            std::optional<std::uint32_t> silence)
    : CuPipe ({10678, 10678, 10678, 10678}),
      name_ (pipeName (name, versioned)),
      computer_ (platform::isThisComputer (server) ? "" : server),
      versioned_ (versioned)
{
    patience_.silence = silence;
}

// A busy server is waited for as long as the caller wants. One that is not there gets a little time to start, or to
// come back.
std::optional<platform::PipeStream> CuPipeClient::Open (int timeout) const
{
    using namespace std::chrono;
    constexpr auto absence = 500ms, step = 50ms;
    constexpr std::int64_t oneAttempt = 250; // an idle server greets long before
    if (!computer_.empty ())
        return platform::fail (platform::error::badNetworkPath), std::nullopt;

    const auto start = steady_clock::now ();
    auto lastSeen = start;
    while (true)
    {
        const std::int64_t left = timeout - duration_cast<milliseconds> (steady_clock::now () - start).count ();
        std::optional<std::uint32_t> limit;
        if (timeout >= 0)
            limit = static_cast<std::uint32_t> (std::max (left, oneAttempt));
        if (auto stream = platform::openPipe (name_, limit))
            return stream;

        const platform::ErrorCode error = platform::lastError ();
        const auto now = steady_clock::now ();
        if (error == platform::error::brokenPipe) // it ended while this client stood in its queue
            lastSeen = now;
        else if (error != platform::error::fileNotFound)
            return std::nullopt;
        if (timeout == 0 || now - lastSeen >= absence)
            return std::nullopt;
        std::this_thread::sleep_for (step);
    }
}

CuPipeClient::Status CuPipeClient::Report () const
{
    using namespace platform;
    const CuSysError error ("CreateFile");
    const bool isLocal = computer_.empty ();
    switch (error.code)
    {
    case error::fileNotFound:
    case error::brokenPipe:
    case error::badNetworkPath:
        if (isLocal)
            CuFail (10678,
                    {"Fehler bei der Prozess-Kommunikation auf dem lokalen Rechner, da die Gegenseite momentan "
                     "nicht erreichbar ist.",
                     "An error occurred while trying to initialise process communication on the local system."});
        else
            CuFail (10678,
                    {"Fehler bei der Prozess-Kommunikation mit dem Rechner \"[*]\", da dieser momentan nicht "
                     "erreichbar ist.",
                     "An error occurred while trying to initialise process communication; the remote system \"[*]\" "
                     "is currently unavailable."},
                    computer_);
        return Status::Missing;
    case error::pipeBusy:
        CuFail (10678, {"Fehler bei der Prozess-Kommunikation, da die Gegenseite momentan ausgelastet ist und nicht "
                        "rechtzeitig auf die Anforderung reagieren konnte.",
                        "An error occurred while trying to initialise process communication; the other process is "
                        "busy and could not respond in time."});
        return Status::Busy;
    default:
        CuFail (10678,
                {"Beim Initialisieren der Prozess-Kommunikation auf dem lokalen Rechner ist ein Fehler aufgetreten: "
                 "[*]",
                 "An error occurred while trying to initialise process communication on the local system: [*]"},
                error);
        return Status::Failed;
    }
}

CuPipeClient::Status CuPipeClient::Connect (int timeout)
{
    stream_.reset ();
    stream_ = Open (timeout);
    if (!stream_)
        return Report ();
    if (!versioned_)
        return Status::Connected;
    const auto version = ReadU32 ();
    if (!version)
        return Status::Failed;
    if (CuStuff::CheckFileVersion ({}, *version, protocolVersion, protocolVersion, 10678))
        return Status::Connected;
    CuFail (0,
            {"Beim Versuch, die Verbindung zu dem Server herzustellen, ist ein Problem aufgetreten, da Client und "
             "Server unterschiedliche Versionen des Kommunikations-Protokolls verwenden:",
             "Could not establish communication with the server, since client and server use different versions of "
             "the interface protocol:"});
    stream_.reset ();
    return Status::Failed;
}
