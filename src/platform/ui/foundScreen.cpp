#include "platform/ui/foundScreen.h"

#include "platform/desktop/screenPart.h"
#include "platform/error.h"
#include "platform/inside/descriptor.h"
#include "platform/signals.h"
#include "platform/sync.h"
#include "platform/ui/screen.h"
#include "platform/users/rights.h"

#include <QDir>
#include <QFile>
#include <QLibraryInfo>

#include <sys/socket.h>
#include <sys/un.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace platform
{
namespace
{
bool isSet (const char* variable)
{
    const char* const value = std::getenv (variable);
    return value && *value;
}

// Open from the first look at the display until the toolkit has a connection of its own: a display server without any
// other client starts anew when the last one leaves, and refuses everybody meanwhile.
std::unique_ptr<xcb_connection_t, decltype (&xcb_disconnect)> firstLook (nullptr, xcb_disconnect);
std::mutex& looking = *new std::mutex; // threads may ask until the very end

// Nobody else reads from it, so it has not heard yet that its server has ended.
bool hasDisplayGone ()
{
    if (firstLook)
        std::free (xcb_poll_for_event (firstLook.get ()));
    return firstLook && xcb_connection_has_error (firstLook.get ());
}

// Where `ssh -X` has lost its user, somebody still takes the call, but nobody answers it.
xcb_connection_t* callDisplay ()
{
    struct Call
    {
        Event isAnswered;
        xcb_connection_t* connection = nullptr;
    };
    const auto call = std::make_shared<Call> ();
    const auto connect = [call]
    {
        call->connection = xcb_connect (nullptr, nullptr);
        call->isAnswered.set ();
    };
    try
    {
        std::thread (connect).detach ();
    }
    catch (const std::system_error&) // the host allows no further thread
    {
        connect ();
    }
    constexpr std::uint32_t patience = 5000; // milliseconds
    return waitForAny ({&call->isAnswered, &stopRequest ()}, patience) == 0 ? call->connection : nullptr;
}

// Terminals that outlive a session still name its server, and the toolkit aborts a program that does not reach it.
bool answersWayland ()
{
    if (isSet ("WAYLAND_SOCKET")) // the connection itself
        return true;
    const QByteArray place = QFile::encodeName (
        QDir (qEnvironmentVariable ("XDG_RUNTIME_DIR")).filePath (qEnvironmentVariable ("WAYLAND_DISPLAY")));
    sockaddr_un address {.sun_family = AF_UNIX, .sun_path = {}};
    if (!isSet ("WAYLAND_DISPLAY") || place.size () >= std::ssize (address.sun_path))
        return false;
    std::ranges::copy (place, address.sun_path);
    const Descriptor server (socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    return connect (server.get (), reinterpret_cast<const sockaddr*> (&address), sizeof address) == 0;
}

bool hasPlugin (const QString& kind)
{
    return !QDir (QLibraryInfo::path (QLibraryInfo::PluginsPath) + QStringLiteral ("/platforms"))
                .entryList ({QStringLiteral ("libq%1*.so").arg (kind)})
                .isEmpty ();
}

// A kind of screen, with its options behind a colon.
bool works (const QString& kind)
{
    if (kind.startsWith (QStringLiteral ("xcb")))
    {
        if (!isSet ("DISPLAY"))
            return false;
        firstLook.reset (callDisplay ());
        if (firstLook && !xcb_connection_has_error (firstLook.get ()))
            return true;
        firstLook.reset ();
        return false;
    }
    const bool needsServer = kind.startsWith (QStringLiteral ("wayland"));
    return (!needsServer || answersWayland ()) && hasPlugin (kind.section (QLatin1Char (':'), 0, 0));
}

// The kinds of screen that the toolkit may use; empty: as it likes; nothing where there is none. It ends the program
// when it gets none of those it was told to use, and desktops tell all programs, also those that have no part for it or
// run without a display later.
std::optional<QString> findScreen ()
{
    const QString wanted = qEnvironmentVariable ("QT_QPA_PLATFORM");
    QStringList kinds = wanted.split (QLatin1Char (';'), Qt::SkipEmptyParts);
    kinds.removeIf ([] (const QString& kind) { return !works (kind); });
    if (!kinds.isEmpty ())
        return kinds.join (QLatin1Char (';'));
    for (const QString& kind : {QStringLiteral ("xcb"), QStringLiteral ("wayland")})
        if (works (kind))
            return kind;
    return std::nullopt;
}

// The toolkit has one for the events of the display and one for screen readers, and waits for ever where it does not
// get them: a container may allow few.
bool hasThreads ()
{
    constexpr std::size_t wanted = 2;
    constexpr ErrorCode noMoreThreads = 164;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> threads;
    try
    {
        while (threads.size () < wanted)
            threads.emplace_back ([&isOver] { isOver.wait (false); });
    }
    catch (const std::system_error&)
    {
        setScreenPartFailure (describeError (noMoreThreads).value_or (""));
    }
    isOver = true;
    isOver.notify_all ();
    std::ranges::for_each (threads, &std::thread::join);
    return threads.size () == wanted;
}

// Where the toolkit cannot open its files, it aborts the program.
bool hasHandles ()
{
    const std::array<Event, 16> handles;
    if (std::ranges::all_of (handles, [] (const Event& handle) { return static_cast<bool> (handle); }))
        return true;
    setScreenPartFailure (describeError (lastError ()).value_or (""));
    return false;
}
}

// A script may be older than the session of its user, and outlive it, so it is looked for again until the toolkit has
// begun. One that does not answer must not hold up every message: the longer a look took, the later the next.
std::optional<QString> foundScreen ()
{
    using Clock = std::chrono::steady_clock;
    static auto& found = *new std::optional<QString>;
    static Clock::time_point next;
    const std::lock_guard lock (looking);
    const auto start = Clock::now ();
    if (isScreenStarted () || (found ? !hasDisplayGone () : start < next))
        return found;
    setScreenPartFailure ("");
    const ProgramRights own; // the display lets in who started the program, whoever it works as now
    found = hasThreads () && hasHandles () ? findScreen () : std::nullopt;
    const auto end = Clock::now ();
    next = end + std::max<Clock::duration> (std::chrono::seconds (1), 20 * (end - start));
    return found;
}

void leaveScreenToToolkit ()
{
    const std::lock_guard lock (looking);
    firstLook.reset ();
}
}
