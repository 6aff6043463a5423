#include "platform/files/output.h"

#include "platform/atExit.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/inside/lateLibrary.h"
#include "platform/names.h"
#include "platform/signals.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <climits>
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <system_error>
#include <thread>

namespace platform
{
namespace
{
// Up to this length the host keeps a text in one piece, so that what other programs print never stands within a line.
constexpr std::size_t room = PIPE_BUF;
constexpr auto longestWait = std::chrono::milliseconds (5);

// Who ends the program does not want to wait for a reader who has stopped reading.
constexpr int lastWait = 200; // milliseconds

class Output;
Output& output ();

class Output
{
public:
    Output () { waiting_.reserve (room); } // all that it ever takes: see reports of missing memory

    void print (std::string_view text)
    {
        const std::lock_guard lock (mutex_);
        if (waiting_.size () + text.size () > room)
            passOn ();
        if (text.size () > room || (waiting_.empty () && !mayWait ()))
            return write (text);
        waiting_ += text;
    }

    ErrorCode flush ()
    {
        const std::lock_guard lock (mutex_);
        passOnUnlessStopped ();
        return failure_;
    }

    bool isWaiting ()
    {
        const std::lock_guard lock (mutex_);
        return !waiting_.empty ();
    }

    // From now on, also at the end, when nobody is there to pass a line on later.
    void printAtOnce ()
    {
        const std::lock_guard lock (mutex_);
        mayWait_ = false;
        passOnUnlessStopped ();
    }

private:
    using Clock = std::chrono::steady_clock;

    bool mayWait ()
    {
        if (!mayWait_ || Clock::now () - written_ > longestWait || !hasThread ())
            return false;
        hasMore_.notify_one ();
        return true;
    }

    // Programs that print little get along without. On a terminal, which can be stopped within a text, the thread would
    // hold up all others, and no request to end the program would reach it.
    bool hasThread ()
    {
        if (thread_.joinable ())
            return true;
        mayWait_ = !isatty (STDOUT_FILENO);
        if (!mayWait_)
            return false;
        try
        {
            thread_ = std::thread (&Output::passOnLater, this);
            callAtExit ([] { output ().printAtOnce (); });
            return true;
        }
        catch (const std::system_error&)
        {
            return false;
        }
    }

    void passOnLater ()
    {
        std::unique_lock lock (mutex_);
        while (true)
        {
            hasMore_.wait (lock, [this] { return !waiting_.empty (); });
            lock.unlock ();
            std::this_thread::sleep_for (longestWait);
            lock.lock ();
            if (isReady (0)) // else a slow reader would hold up the whole program
                passOn ();
        }
    }

    static bool isReady (int milliseconds)
    {
        pollfd output {STDOUT_FILENO, POLLOUT, 0};
        return poll (&output, 1, milliseconds) != 0;
    }

    void passOnUnlessStopped ()
    {
        if (!waiting_.empty () && (stopCode () == 0 || isReady (lastWait)))
            passOn ();
    }

    void passOn ()
    {
        if (!waiting_.empty ())
            write (waiting_);
        waiting_.clear ();
    }

    void write (std::string_view text)
    {
        while (!text.empty ())
        {
            const ssize_t count = ::write (STDOUT_FILENO, text.data (), text.size ());
            if (count < 0 && (errno != EINTR || stopRequest ().isSet ()))
            {
                noteFailure ();
                break;
            }
            text.remove_prefix (static_cast<std::size_t> (std::max<ssize_t> (count, 0)));
            if (!text.empty () && stopRequest ().isSet () && !isReady (lastWait))
                break;
        }
        written_ = Clock::now ();
    }

    void noteFailure ()
    {
        if (errno == EPIPE)
            stopWithoutReader ();
        else if (errno != EBADF && failure_ == error::none)
            failure_ = errorOf (errno);
    }

    std::mutex mutex_;
    std::condition_variable hasMore_;
    std::thread thread_;
    std::string waiting_;
    Clock::time_point written_;
    ErrorCode failure_ = error::none;
    bool mayWait_ = true;
};

constinit char lastLog[PATH_MAX] = "";

// Else what is printed next would stand in the place of what was written there meanwhile.
void writeAtEnd (int stream)
{
    const int flags = fcntl (stream, F_GETFL);
    if (flags >= 0 && (flags & O_APPEND) == 0)
        fcntl (stream, F_SETFL, flags | O_APPEND);
}

// Lives until the very end, like the thread.
Output& output ()
{
    static Output& only = *new Output;
    return only;
}
}

std::string printableText (std::string_view text, PrintTarget target)
{
    static const bool isOutputShown = isatty (STDOUT_FILENO), areErrorsShown = isatty (STDERR_FILENO);
    const bool isError = target == PrintTarget::Errors;
    if (!(isError ? areErrorsShown : isOutputShown))
        return toHostText (text);
    const auto isControl = [] (char32_t unit) { return unit < 0x20 || (unit >= 0x7F && unit < 0xA0); };
    constexpr char32_t invalidByte = 0xDC00; // a name need not be a text
    std::string shown;
    while (!text.empty ())
    {
        const auto unit = readEncodedUnit (text);
        const bool isHidden =
            unit ? isControl (*unit) || isControl (*unit - invalidByte)
                 : isError && text[0] < 0x80 && isControl (text[0]) && text[0] != '\n' && text[0] != '\t';
        const std::size_t length = unit ? encodedLength : 1;
        shown += isHidden ? "?" : text.substr (0, length);
        text.remove_prefix (length);
    }
    return toHostText (shown);
}

void printOutput (std::string_view text)
{
    output ().print (text);
}

ErrorCode flushOutput ()
{
    return output ().flush ();
}

bool isOutputWaiting ()
{
    return output ().isWaiting ();
}

bool noteOpened (const HostInfo& file)
{
    static const std::optional<HostInfo> own = hostInfo (STDOUT_FILENO), errors = hostInfo (STDERR_FILENO);
    const bool isOutput = own && own->isSameFile (file);
    if (isOutput)
        output ().printAtOnce ();
    if (isOutput && file.isFile ())
        writeAtEnd (STDOUT_FILENO);
    if (errors && errors->isSameFile (file) && file.isFile ())
        writeAtEnd (STDERR_FILENO);
    return isOutput;
}

bool namesHandle (const std::string& host)
{
    std::error_code error;
    std::filesystem::path path = host;
    constexpr int mostLinks = 40; // the host follows no more
    for (int i = 0; i < mostLinks; ++i)
    {
        const std::filesystem::path target = std::filesystem::read_symlink (path, error);
        if (error)
            return false;
        const std::filesystem::path directory = std::filesystem::canonical (path.parent_path (), error);
        if (error || directory == std::filesystem::canonical ("/proc/self/fd", error))
            return !error;
        path = directory / target;
    }
    return false;
}

int copyStream (const std::string& host)
{
    // In the order in which the host counts them.
    constexpr std::array<std::string_view, 3> names {"/dev/stdin", "/dev/stdout", "/dev/stderr"};
    const auto name = std::ranges::find (names, host);
    if (name == names.end ())
        return -1;
    const auto stream = static_cast<int> (name - names.begin ());
    noteOpened (hostInfo (stream).value_or (HostInfo {}));
    return fcntl (stream, F_DUPFD_CLOEXEC, 0);
}

void printLastLine (std::string_view line, std::string_view logLine) noexcept
{
    const auto print = [] (int handle, std::string_view text)
    { return ::write (handle, text.data (), text.size ()) == static_cast<ssize_t> (text.size ()); };
    print (STDERR_FILENO, line);
    if (const int log = open (lastLog, O_WRONLY | O_APPEND | O_CLOEXEC); log >= 0)
        print (log, logLine);
}

void nameLastLog (std::string_view hostPath) noexcept
{
    const std::size_t length = hostPath.size () < sizeof lastLog ? hostPath.size () : 0;
    lastLog[hostPath.copy (lastLog, length)] = '\0';
}

void openMissingStreams () noexcept
{
    int handle = 0;
    while ((handle = open ("/dev/null", O_RDWR)) >= 0 && handle <= STDERR_FILENO)
        ;
    if (handle >= 0)
        close (handle);
    LateLibrary::reserveHandle ();
}
}
