// A pipe is a socket in a directory that only the user may enter. The server holds a lock beside it, which tells a
// socket in use from one that a killed program has left. It greets a client when it turns to it; until then the client
// knows that the server is busy.

#include "platform/programs/pipe.h"

#include "platform/error.h"
#include "platform/files/home.h"
#include "platform/names.h"
#include "platform/signals.h"
#include "platform/users/accounts.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>

namespace platform
{
namespace
{
constexpr std::string_view greeting = "\1";
constexpr std::size_t pieceSize = 65536; // what a peer announces takes memory only once it has sent it

// The name of the socket, with all that a file's name cannot hold written as numbers.
std::string fileOf (std::string_view name)
{
    std::string file;
    for (const char c : foldHostName (toHostText (name)))
    {
        constexpr char digits[] = "0123456789ABCDEF";
        const bool isPlain =
            (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-' || (c == '.' && !file.empty ());
        isPlain ? file += c : ((file += '%') += digits[c >> 4]) += digits[c & 15];
    }
    return file;
}

Descriptor openDirectory (const std::string& home)
{
    Descriptor directory (open ((home + "/pipes").c_str (), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!directory)
        failHost ();
    return directory;
}

Descriptor openOwnDirectory ()
{
    mkdir ((homeDirectory () + "/pipes").c_str (), 0700);
    Descriptor directory = openDirectory (homeDirectory ());
    if (!directory)
        return directory;
    struct stat info;
    if (fstat (directory.get (), &info) != 0)
        return failHost (), Descriptor ();
    if (info.st_uid != geteuid ())
        return fail (error::accessDenied), Descriptor ();
    // `chmod -R`, or a home that was restored, may have changed it.
    if ((info.st_mode & 0777) != 0700 && chmod (openPath (directory.get ()).c_str (), 0700) != 0)
        return failHost (), Descriptor ();
    return directory;
}

// An address has room for about 100 bytes, so the directory is named by its number.
std::optional<sockaddr_un> addressOf (const Descriptor& directory, const std::string& file)
{
    const std::string path = openPath (directory.get ()) + '/' + file;
    sockaddr_un address {};
    address.sun_family = AF_UNIX;
    if (path.size () >= sizeof address.sun_path)
        return fail (error::nameTooLong), std::nullopt;
    path.copy (address.sun_path, path.size ());
    return address;
}

Descriptor newSocket ()
{
    return Descriptor (socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

// The user at the other end.
std::optional<uid_t> peerOf (const Descriptor& socket)
{
    ucred peer {};
    socklen_t size = sizeof peer;
    const bool isKnown = getsockopt (socket.get (), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0;
    return isKnown ? std::optional (peer.uid) : std::nullopt;
}

bool isTrusted (const Descriptor& socket)
{
    const auto peer = peerOf (socket);
    return peer && (*peer == geteuid () || *peer == 0);
}

// True when the socket is ready, or has come to its end.
bool waitFor (const Descriptor& socket, short events, const Patience& patience)
{
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now ();
    const Event& stop = patience.stop ? *patience.stop : stopRequest ();
    while (true)
    {
        pollfd watched[] {{socket.get (), events, 0}, {stop.descriptor (), POLLIN, 0}};
        int left = -1;
        if (patience.silence)
        {
            const auto passed =
                std::chrono::duration_cast<std::chrono::milliseconds> (Clock::now () - start).count ();
            left = static_cast<int> (std::clamp<std::int64_t> (*patience.silence - passed, 0, 1'000'000'000));
        }
        const int ready = poll (watched, 2, left);
        if (ready < 0 && errno != EINTR)
            return failHost ();
        if (watched[1].revents && ready > 0)
            return fail (error::cancelled);
        if (ready > 0)
            return true;
        if (ready == 0 && left == 0)
            return fail (error::waitTimeout);
    }
}

bool isPassing (int hostError)
{
    return hostError == EAGAIN || hostError == EINTR;
}

// Waits where the queue of the server is full.
Descriptor connectTo (const Descriptor& directory, std::string_view name, std::optional<std::uint32_t> timeout)
{
    if (!directory)
        return Descriptor ();
    const auto address = addressOf (directory, fileOf (name));
    Descriptor socket = address ? newSocket () : Descriptor ();
    if (!socket)
        return address && failHost (), Descriptor ();
    // A queue that is full refuses at once instead of letting the client wait.
    for (std::uint32_t waited = 0;; waited += 10)
    {
        if (connect (socket.get (), reinterpret_cast<const sockaddr*> (&*address), sizeof *address) == 0)
            return socket;
        if (!isPassing (errno))
            return errno == ECONNREFUSED ? fail (error::fileNotFound) : failHost (), Descriptor ();
        if (timeout && waited >= *timeout)
            return fail (error::pipeBusy), Descriptor ();
        if (stopRequest ().wait (10))
            return fail (error::cancelled), Descriptor ();
    }
}

// Without a greeting the server is busy, or has ended before it came to this client.
std::optional<PipeStream> awaitGreeting (Descriptor socket, std::optional<std::uint32_t> timeout)
{
    PipeStream stream (std::move (socket));
    if (stream.read (greeting.size (), {nullptr, timeout}) == greeting)
        return stream;
    return fail (lastError () == error::waitTimeout ? error::pipeBusy : error::brokenPipe), std::nullopt;
}
}

std::string PipeStream::read (std::size_t size, const Patience& patience)
{
    std::string data;
    while (data.size () < size)
    {
        const std::size_t start = data.size ();
        data.resize (std::min (size, start + pieceSize));
        const ssize_t count = recv (socket_.get (), data.data () + start, data.size () - start, 0);
        const int hostError = errno;
        data.resize (start + std::max<ssize_t> (count, 0));
        if (count > 0)
            continue;
        if (count == 0 || !isPassing (hostError))
        {
            fail (error::brokenPipe);
            break;
        }
        if (!waitFor (socket_, POLLIN, patience))
            break;
    }
    return data;
}

std::size_t PipeStream::write (std::string_view data, const Patience& patience)
{
    std::size_t written = 0;
    while (written < data.size ())
    {
        const ssize_t count = send (socket_.get (), data.data () + written, data.size () - written, MSG_NOSIGNAL);
        if (count >= 0)
            written += static_cast<std::size_t> (count);
        else if (!isPassing (errno))
        {
            fail (error::brokenPipe);
            break;
        }
        else if (!waitFor (socket_, POLLOUT, patience))
            break;
    }
    return written;
}

PipeServer::PipeServer (Descriptor directory, Descriptor lock, Descriptor socket, std::string file) noexcept
    : directory_ (std::move (directory)),
      lock_ (std::move (lock)),
      socket_ (std::move (socket)),
      file_ (std::move (file))
{
}

PipeServer::~PipeServer ()
{
    if (socket_)
        unlinkat (directory_.get (), file_.c_str (), 0); // still under the lock, which goes after it
}

std::optional<PipeServer> PipeServer::create (std::string_view name)
{
    Descriptor directory = openOwnDirectory ();
    std::string file = fileOf (name);
    const auto address = directory ? addressOf (directory, file) : std::nullopt;
    if (!address)
        return std::nullopt;
    Descriptor lock (openat (directory.get (), (file + ".lock").c_str (), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!lock)
        return failHost (), std::nullopt;
    if (flock (lock.get (), LOCK_EX | LOCK_NB) != 0)
        return errno == EWOULDBLOCK ? fail (error::pipeBusy) : failHost (), std::nullopt;

    unlinkat (directory.get (), file.c_str (), 0);
    Descriptor socket = newSocket ();
    if (!socket || bind (socket.get (), reinterpret_cast<const sockaddr*> (&*address), sizeof *address) != 0 ||
        listen (socket.get (), SOMAXCONN) != 0)
        return failHost (), std::nullopt;
    return PipeServer (std::move (directory), std::move (lock), std::move (socket), std::move (file));
}

// Takes in whoever stands at the front of the queue. False when no more can come.
bool PipeServer::greet (std::string_view words)
{
    Descriptor client (accept4 (socket_.get (), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    if (!client && (errno == EMFILE || errno == ENFILE) && !guests_.empty ())
        return guests_.erase (guests_.begin ()), true;
    if (!client && !isPassing (errno) && errno != ECONNABORTED)
        return failHost ();
    // A client that has lost its patience meanwhile is passed over.
    const std::string first = std::string (greeting).append (words);
    if (client && isTrusted (client) &&
        send (client.get (), first.data (), first.size (), MSG_NOSIGNAL) == static_cast<ssize_t> (first.size ()))
        guests_.push_back ({std::move (client), std::chrono::steady_clock::now ()});
    return true;
}

std::optional<PipeStream> PipeServer::accept (const Patience& patience, std::string_view words)
{
    using namespace std::chrono;
    constexpr milliseconds courtesy (100); // that a client has for its first word before the next one comes in
    const Event& stop = patience.stop ? *patience.stop : stopRequest ();
    while (true)
    {
        const auto now = steady_clock::now ();
        if (patience.silence)
            std::erase_if (guests_, [&] (const Guest& guest)
                           { return now - guest.since >= milliseconds (*patience.silence); });
        const bool isOpen = guests_.empty () || now - guests_.back ().since >= courtesy;
        std::vector<int> watched {stop.descriptor (), isOpen ? socket_.get () : -1};
        for (const Guest& guest : guests_)
            watched.push_back (guest.socket.get ());

        const auto ready = waitForDescriptors (
            watched, guests_.empty () ? std::nullopt : std::optional<std::uint32_t> (courtesy.count ()));
        if (!ready && guests_.empty ())
            return failHost (), std::nullopt;
        if (ready == 0)
            return fail (error::cancelled), std::nullopt;
        if (ready == 1 && !greet (words))
            return std::nullopt;
        if (!ready || *ready < 2)
            continue;
        const auto guest = guests_.begin () + static_cast<std::ptrdiff_t> (*ready) - 2;
        Descriptor client = std::move (guest->socket);
        guests_.erase (guest);
        if (char word; recv (client.get (), &word, 1, MSG_PEEK) > 0) // it may also have gone
            return PipeStream (std::move (client));
    }
}

std::optional<PipeStream> openPipe (std::string_view name, std::optional<std::uint32_t> timeout)
{
    Descriptor socket = connectTo (openOwnDirectory (), name, timeout);
    if (!socket)
        return std::nullopt;
    if (!isTrusted (socket))
        return fail (error::accessDenied), std::nullopt;
    return awaitGreeting (std::move (socket), timeout);
}

std::optional<PipeStream> openServicePipe (std::string_view name, std::string_view account,
                                           std::optional<std::uint32_t> timeout)
{
    Descriptor socket = connectTo (openDirectory (machineDirectory ()), name, timeout);
    if (!socket)
        return std::nullopt;
    const auto peer = peerOf (socket);
    if (!peer || (*peer != 0 && (account.empty () || accountOfUser (*peer).name != account)))
        return fail (error::fileNotFound), std::nullopt;
    return awaitGreeting (std::move (socket), timeout);
}
}
