// A program that is ended takes along whatever it has started, also what has left its group or outlived its parent:
// each start puts a mark of its own into the environment, which every descendant inherits.

#include "platform/programs/process.h"

#include "platform/files/drives.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/traps.h"
#include "platform/files/output.h"
#include "platform/inside/descriptor.h"
#include "platform/inside/hostText.h"
#include "platform/names.h"
#include "platform/programs/environment.h"
#include "platform/programs/inside/newHostPath.h"
#include "platform/registry/registry.h"
#include "platform/signals.h"
#include "platform/sync.h"
#include "platform/users/inside/hostUser.h"
#include "platform/users/logon.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <chrono>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <sstream>
#include <system_error>
#include <thread>
#include <utility>

namespace platform
{
namespace
{
constexpr std::string_view markVariable = "VELANTIS_STARTED="; // the marks of all starts above, each ending in ";"
constexpr std::string_view exitCodeVariable = "VELANTIS_EXIT_CODE="; // where our own programs write their whole code
constexpr int exitCodeDescriptor = 3;

struct Pipe
{
    Descriptor read, write;

    bool open ()
    {
        int ends[2];
        if (pipe2 (ends, O_CLOEXEC) != 0)
            return failHost ();
        read = Descriptor (ends[0]);
        write = Descriptor (ends[1]);
        return fcntl (ends[0], F_SETFL, O_NONBLOCK) == 0 || failHost ();
    }

    // Before anybody reads: the host keeps this much.
    bool fill (const std::string& text)
    {
        const auto size = static_cast<ssize_t> (text.size ());
        const bool done = size <= PIPE_BUF && ::write (write.get (), text.data (), text.size ()) == size;
        write.close ();
        return done || fail (error::invalidParameter);
    }
};

// Programs that nobody waits for. The host lists what is left of them until somebody asks: that is a thread, which is
// there as long as one of them runs. This program may go on for weeks without starting another.
class Abandoned
{
public:
    void add (pid_t id)
    {
        const std::lock_guard lock (mutex_);
        ids_.push_back (id);
        if (isWatched_)
            return;
        try
        {
            std::thread ([this] { watch (); }).detach ();
            isWatched_ = true;
        }
        catch (const std::system_error&) // the host allows no further thread: the next start asks
        {
        }
    }

    void clear ()
    {
        const std::lock_guard lock (mutex_);
        std::erase_if (ids_, hasEnded);
    }

private:
    static bool hasEnded (pid_t id) { return waitpid (id, nullptr, WNOHANG) != 0; }

    void watch ()
    {
        sigset_t all; // signals are for those whom they shall interrupt
        sigfillset (&all);
        pthread_sigmask (SIG_BLOCK, &all, nullptr);
        while (true)
        {
            siginfo_t ended;
            waitid (P_ALL, 0, &ended, WEXITED | WNOWAIT);
            std::unique_lock lock (mutex_);
            const bool wasOurs = std::erase_if (ids_, hasEnded) > 0;
            isWatched_ = !ids_.empty ();
            if (!isWatched_)
                return;
            lock.unlock ();
            if (!wasOurs) // somebody else will ask for it
                std::this_thread::sleep_for (std::chrono::seconds (1));
        }
    }

    std::mutex mutex_;
    std::vector<pid_t> ids_;
    bool isWatched_ = false;
};
Abandoned& abandoned = *new Abandoned; // threads that were given up may need it until the very end

// A parent that ignores how its children end hands that on to this program, and the host would keep no exit codes.
void keepExitCodes ()
{
    struct sigaction action;
    if (sigaction (SIGCHLD, nullptr, &action) == 0 && action.sa_handler == SIG_IGN)
        signal (SIGCHLD, SIG_DFL);
}

std::string newMark ()
{
    static std::atomic<unsigned> count = 0;
    const auto now = std::chrono::system_clock::now ().time_since_epoch ().count ();
    return std::to_string (getpid ()) + '-' + std::to_string (++count) + '-' + std::to_string (now) + ';';
}

bool carriesMark (pid_t id, std::string_view mark)
{
    return givenText ("/proc/" + std::to_string (id), "environ").find (mark) != std::string::npos;
}

// 0 for one that has gone.
pid_t parentOf (pid_t id)
{
    const std::string status = hostText ("/proc/" + std::to_string (id) + "/stat");
    std::istringstream fields (status.substr (std::min (status.rfind (')') + 1, status.size ())));
    char state = 0;
    pid_t parent = 0;
    fields >> state >> parent;
    return parent;
}

std::vector<pid_t> allProcesses ()
{
    std::vector<pid_t> result;
    std::error_code ignored; // processes come and go meanwhile
    for (std::filesystem::directory_iterator entry ("/proc", ignored), end; entry != end; entry.increment (ignored))
    {
        const std::string name = entry->path ().filename ().string ();
        pid_t id = 0;
        std::from_chars (name.data (), name.data () + name.size (), id);
        if (id > 0)
            result.push_back (id);
    }
    return result;
}

// A process may start another one while the list is read. So all are stopped first, until there are no more: those that
// carry the mark, and the children of one that do not, since some programs clean the environment of what they start.
void endFamily (pid_t first, std::string_view mark)
{
    std::map<pid_t, Descriptor> family; // a handle names one process for ever, the id only as long as that one lives
    const auto belongs = [&] (pid_t id)
    { return id == first || family.contains (parentOf (id)) || carriesMark (id, mark); };
    const auto signal = [] (const Descriptor& handle, int number)
    { return syscall (SYS_pidfd_send_signal, handle.get (), number, nullptr, 0) == 0; };

    for (bool hasGrown = true; hasGrown;)
    {
        hasGrown = false;
        for (const pid_t id : allProcesses ())
        {
            if (family.contains (id) || !belongs (id))
                continue;
            Descriptor handle (static_cast<int> (syscall (SYS_pidfd_open, id, 0)));
            if (handle.get () < 0 || !belongs (id) || !signal (handle, SIGSTOP))
                continue;
            family.emplace (id, std::move (handle));
            hasGrown = true;
        }
    }
    for (const auto& [id, handle] : family)
        signal (handle, SIGKILL);
    constexpr std::uint32_t longestEnd = 200; // one that hangs in the host's kernel ends later
    for (const auto& [id, handle] : family)
    {
        const int end[] {handle.get ()};
        waitForDescriptors (end, longestEnd);
    }
}

// How much of an argument stands in front of a path, if it is one: "--file=", "of=", "-o" or, before a drive, "-xzf".
// Patterns and formats hold none: "^dir=C:\x", "dir=C:\\x", "-f%C:\t%e". "--dir=C:\\x" was joined from "C:\" and "\x".
std::size_t optionLength (std::string_view text)
{
    const std::size_t equals = text.find ('='), drive = text.find (":\\");
    std::size_t length = equals + 1; // 0 without one
    if (text.starts_with ('-') && (drive < equals || equals == text.npos))
        length = drive == text.npos ? 2 : std::max<std::size_t> (drive, 3) - 1;
    const bool isOption = text.substr (0, length).find_first_of (" /\\:%^$*?&#|([{") == text.npos &&
                          (text.starts_with ('-') || text.find (":\\\\") == text.npos);
    return isOption ? std::min (length, text.size ()) : 0;
}

// Backslashes stand in patterns and sentences, too, and behind domains. A path leads to what is there, or names a new
// file in a directory that is.
bool isRelativePath (std::string text)
{
    if (text.find ('\\') == text.npos || text.find_first_of ("/\\") == 0 || text.find_first_of ("*?:") != text.npos)
        return false;
    std::ranges::replace (text, '\\', '/');
    const std::filesystem::path path = toHostText (text);
    const std::string name = path.filename ();
    if (name == "." || name == "..")
        return false;
    const bool isFileName =
        path.has_extension () && !name.starts_with ('.') && name.find_first_of (" %+,;@[|") == name.npos;
    std::error_code isGone;
    return std::filesystem::exists (path, isGone) ||
           (isFileName && std::filesystem::is_directory (path.parent_path (), isGone));
}

std::string withSlashes (std::string argument)
{
    const std::size_t start = optionLength (argument);
    if (isRelativePath (argument.substr (start)))
        std::replace (argument.begin () + static_cast<std::ptrdiff_t> (start), argument.end (), '\\', '/');
    return argument;
}

std::vector<char*> pointersTo (std::vector<std::string>& texts)
{
    std::vector<char*> result;
    for (std::string& text : texts)
        result.push_back (text.data ());
    result.push_back (nullptr);
    return result;
}

// The file in the place of its own: that is another one after an update.
bool isThisProgram (const std::string& program)
{
    std::error_code ignored;
    return std::filesystem::equivalent (program, hostProgram ("/proc/self"), ignored);
}

// Of the program's variables only those come along that say how to talk to the person in front of the screen.
std::vector<std::string> loginEnvironment (const std::string& name, const std::string& home, const std::string& shell)
{
    std::vector<std::string> variables {"USER=" + name, "LOGNAME=" + name, "HOME=" + home,
                                        "SHELL=" + (shell.empty () ? "/bin/sh" : shell),
                                        "PATH=" + std::string (usualSearchPath)};
    for (std::string& variable : hostEnvironment (true))
        for (const std::string_view known :
             {"LANG=", "LANGUAGE=", "LC_", "TZ=", "TERM=", "DISPLAY=", markVariable.data ()})
            if (variable.starts_with (known))
            {
                variables.push_back (std::move (variable));
                break;
            }
    return variables;
}

// The other variables may hold secrets of whoever has started the program. What it has set itself is for the new one.
std::vector<std::string> borrowersEnvironment (std::uint32_t number, bool isForItself)
{
    const HostUser user = findHostUser (number).value_or (
        HostUser {.number = number, .name = std::to_string (number), .home = "/", .shell = {}});
    std::vector<std::string> variables = loginEnvironment (user.name, user.home, user.shell);
    for (std::string& own : changedEnvironment (isForItself))
    {
        const std::string name = own.substr (0, own.find ('=', 1) + 1);
        std::erase_if (variables, [&] (const std::string& variable) { return variable.starts_with (name); });
        variables.push_back (std::move (own));
    }
    return variables;
}

std::vector<std::string> environmentFor (const ProcessStart& what, std::string_view mark, bool isForItself)
{
    const auto borrowed = borrowedRights ();
    std::vector<std::string> variables =
        what.login ? loginEnvironment (what.login->name, what.login->home, what.login->shell)
        : borrowed ? borrowersEnvironment (borrowed->user, isForItself)
                   : hostEnvironment (isForItself);
    std::string marks (markVariable);
    for (const std::string& variable : variables)
        if (variable.starts_with (markVariable))
            marks = variable;
    std::erase_if (variables, [] (const std::string& variable)
                   { return variable.starts_with (markVariable) || variable.starts_with (exitCodeVariable); });
    variables.push_back (marks.append (mark));
    if (isForItself)
        variables.push_back (std::string (exitCodeVariable) + std::to_string (exitCodeDescriptor));
    return variables;
}

// What the new program finds open, and who it is. Its process sees to that before it becomes the program.
class SpawnRules
{
public:
    // With all rights of another user, so that there is no way back to the program's. In a session of its own, without
    // the terminal: whoever has that can type into it.
    void workAs (const Rights& rights)
    {
        steps_.emplace_back (
            [rights]
            {
                setsid ();
                const bool isDone = becomeUser (rights);
                errno = EPERM;
                return isDone;
            });
    }
    void use (int source, int target)
    {
        steps_.emplace_back ([=]
                             { return (source == target ? fcntl (source, F_SETFD, 0) : dup2 (source, target)) >= 0; });
    }
    void useFile (const std::string& file, int flags, int target)
    {
        steps_.emplace_back (
            [=]
            {
                close (target);
                const int opened = open (file.c_str (), flags, 0666);
                return opened == target || (opened >= 0 && dup2 (opened, target) >= 0 && close (opened) == 0);
            });
    }
    void useNothing (int target) { useFile ("/dev/null", O_RDWR, target); }
    void useOrNothing (const Descriptor& source, int target)
    {
        source ? use (source.get (), target) : useNothing (target);
    }
    void redirect (const Redirection& how, bool is64)
    {
        using enum Redirection::Kind;
        const int flags =
            how.kind == Reads ? O_RDONLY : O_WRONLY | O_CREAT | (how.kind == Appends ? O_APPEND : O_TRUNC);
        if (how.kind == Follows)
            use (how.other, how.stream);
        else
            useFile (hostArgument (how.file, is64), flags, how.stream);
    }
    void startIn (const std::string& directory)
    {
        steps_.emplace_back ([directory] { return chdir (directory.c_str ()) == 0; });
    }
    void closeFrom (int first, std::vector<int> kept)
    {
        std::ranges::sort (kept);
        steps_.emplace_back (
            [=]
            {
                int next = first;
                for (const int handle : kept)
                {
                    while (next < handle)
                        close (next++);
                    fcntl (next++, F_SETFD, 0); // would be closed otherwise as the program starts
                }
                closefrom (next);
                return true;
            });
    }

    // Gives the host's error.
    int carryOut () const
    {
        return std::ranges::all_of (steps_, [] (const auto& step) { return step (); }) ? 0 : errno;
    }

private:
    std::vector<std::function<bool ()>> steps_;
};

bool isTerminalOfOthers (int stream, std::uint32_t user)
{
    const auto terminal = isatty (stream) ? hostInfo (stream) : std::nullopt;
    return terminal && terminal->owner != user;
}

// For a program of another user, to write to. By the handle that this program has, he could read what is typed there
// later, long after his program seems to have ended.
Descriptor openScreen (int stream)
{
    const ProgramRights own;
    return Descriptor (stream == STDIN_FILENO ? -1
                                              : open (openPath (stream).c_str (), O_WRONLY | O_NOCTTY | O_CLOEXEC));
}

// No handler of this program may run in the new process. What `nohup` has asked for holds for the new program too.
void reactAsUsual ()
{
    struct sigaction hangup;
    const bool isIgnored = sigaction (SIGHUP, nullptr, &hangup) == 0 && hangup.sa_handler == SIG_IGN;
    for (int number = 1; number < NSIG; ++number)
        if (number != SIGHUP || !isIgnored)
            signal (number, SIG_DFL);
    sigset_t none;
    sigemptyset (&none);
    sigprocmask (SIG_SETMASK, &none, nullptr);
}

// Gives the host's error. The new process takes on the rights of another user by itself: he could end a thread that had
// them, and so the whole program.
int spawn (pid_t& id, const std::string& program, const SpawnRules& rules, char* const* arguments,
           char* const* variables)
{
    sigset_t all, before;
    sigfillset (&all);
    pthread_sigmask (SIG_BLOCK, &all, &before);
    volatile int failure = 0; // the new process works in the memory of this one, which waits until it is the program
    id = vfork ();
    if (id == 0)
    {
        failure = rules.carryOut ();
        if (failure == 0)
        {
            reactAsUsual ();
            execve (program.c_str (), arguments, variables);
            failure = errno;
        }
        _exit (1);
    }
    if (id < 0)
        failure = errno;
    else if (failure != 0)
        waitpid (id, nullptr, 0);
    pthread_sigmask (SIG_SETMASK, &before, nullptr);
    return failure;
}

// The host says "denied" also for a file that is no program at all. One that is may only lack the right to run. It says
// "missing" of a program that is there when what should run it is not: a script's interpreter, often named with the
// line end of another system.
ErrorCode startError (int hostError, const std::string& hostProgram)
{
    struct stat info;
    const bool isFile = stat (hostProgram.c_str (), &info) == 0 && S_ISREG (info.st_mode);
    if (hostError == ENOENT && isFile)
        return error::badProgram;
    if (hostError != EACCES || !isFile || info.st_mode & 0111)
        return errorOf (hostError);
    std::string start (4, '\0'); // not of a pipe, which would wait for somebody who writes
    std::ifstream (hostProgram).read (start.data (), 4);
    const bool isProgram = start.starts_with ("#!") || start.starts_with ("\x7F"
                                                                          "ELF");
    return isProgram ? errorOf (hostError) : error::badProgram;
}
}

struct Process::State
{
    pid_t id = 0;
    Descriptor handle; // readable once the program has ended
    Descriptor output, toldExitCode;
    std::string mark, written;
    std::optional<std::uint32_t> exitCode;

    ~State ()
    {
        if (id != 0 && !exitCode)
            abandoned.add (id);
    }

    // False at the end of the output.
    bool readOutput ()
    {
        char buffer[16384];
        while (true)
        {
            const ssize_t count = ::read (output.get (), buffer, sizeof buffer);
            if (count > 0)
                written.append (buffer, static_cast<std::size_t> (count));
            else if (count == 0 || errno != EINTR)
                return count != 0 && errno == EAGAIN;
        }
    }

    void takeExitCode (int status)
    {
        exitCode = WIFSIGNALED (status) ? 128 + WTERMSIG (status) : WEXITSTATUS (status);
        if (std::uint32_t whole; ::read (toldExitCode.get (), &whole, sizeof whole) == sizeof whole)
            exitCode = whole;
        if (output.get () >= 0)
            readOutput ();
        output.close ();
    }
};

Process::Process (std::unique_ptr<State> state) noexcept : state_ (std::move (state)) {}
Process::Process (Process&&) noexcept = default;
Process& Process::operator= (Process&&) noexcept = default;
Process::~Process () = default;

std::optional<Process> Process::start (const ProcessStart& what)
{
    keepExitCodes ();
    abandoned.clear ();
    const auto program = hostPath ({what.program, what.is64});
    if (!program)
        return std::nullopt;

    Pipe input, output, toldExitCode;
    const bool tellsExitCode = isThisProgram (*program);
    if ((what.captureOutput && !output.open ()) || (tellsExitCode && !toldExitCode.open ()))
        return std::nullopt;

    if (!what.input.empty () && !(input.open () && input.fill (what.input)))
        return std::nullopt;

    flushOutput ();     // the new program may print next
    registry::flush (); // or end the machine
    const std::optional<Rights> rights = what.login ? std::optional (what.login->rights) : borrowedRights ();
    SpawnRules rules;
    if (rights)
        rules.workAs (*rights);
    std::vector<Descriptor> screens;
    if (!what.inheritStreams)
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
            rules.useNothing (stream);
    else if (rights && rights->user != getuid ())
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
            if (isTerminalOfOthers (stream, rights->user))
                rules.useOrNothing (screens.emplace_back (openScreen (stream)), stream);
    if (input.read)
        rules.use (input.read.get (), STDIN_FILENO);
    if (what.captureOutput)
        for (const int stream : {STDOUT_FILENO, STDERR_FILENO})
            rules.use (output.write.get (), stream);
    for (const Redirection& each : what.redirections)
        rules.redirect (each, what.is64);
    if (tellsExitCode)
        rules.use (toldExitCode.write.get (), exitCodeDescriptor);
    rules.closeFrom (exitCodeDescriptor + (tellsExitCode ? 1 : 0), what.handles);

    const auto directory = what.directory.empty () ? std::nullopt : hostPath ({what.directory, what.is64});
    if (std::error_code isGone; directory && std::filesystem::is_directory (*directory, isGone))
        rules.startIn (*directory);

    auto state = std::make_unique<State> ();
    state->mark = newMark ();
    std::vector<std::string> variables = environmentFor (what, state->mark, tellsExitCode);
    std::vector<std::string> arguments {*program};
    for (const std::string& argument : what.arguments)
        arguments.push_back (what.literalArguments ? toHostText (argument)
                                                   : hostArgument (withSlashes (argument), what.is64));

    const int failure =
        spawn (state->id, *program, rules, pointersTo (arguments).data (), pointersTo (variables).data ());
    if (failure != 0)
    {
        state->id = 0;
        fail (failure == EPERM ? error::privilegeNotHeld : startError (failure, *program));
        return std::nullopt;
    }
    state->handle = Descriptor (static_cast<int> (syscall (SYS_pidfd_open, state->id, 0)));
    state->output = std::move (output.read);
    state->toldExitCode = std::move (toldExitCode.read);
    return Process (std::move (state));
}

ProcessId Process::id () const noexcept
{
    return static_cast<ProcessId> (state_->id);
}

std::optional<std::uint32_t> Process::wait (std::optional<std::uint32_t> timeout)
{
    return waitFor (timeout, stopRequest ().descriptor ());
}

// `giveUp`: a descriptor that ends the wait; -1: none.
std::optional<std::uint32_t> Process::waitFor (std::optional<std::uint32_t> timeout, int giveUp)
{
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now () + std::chrono::milliseconds (timeout.value_or (0));
    while (!state_->exitCode)
    {
        std::optional<std::uint32_t> left;
        if (timeout)
            left = std::max<std::int64_t> (
                0, std::chrono::ceil<std::chrono::milliseconds> (end - Clock::now ()).count ());

        // Without a handle, which old hosts do not have, it looks from time to time.
        const bool hasHandle = state_->handle.get () >= 0;
        const int watched[] {state_->handle.get (), state_->output.get (), giveUp};
        const auto ready = waitForDescriptors (watched, hasHandle ? left : std::min (left.value_or (10), 10u));
        if (ready == 1u && !state_->readOutput ())
            state_->output.close ();

        int status = 0;
        if (waitpid (state_->id, &status, WNOHANG) == state_->id)
            state_->takeExitCode (status);
        else if (left == 0u || ready == 2u)
            break;
    }
    return state_->exitCode;
}

bool Process::end ()
{
    const bool isRunning = !state_->exitCode;
    if (isRunning && kill (state_->id, SIGSTOP) != 0)
        return failHost ();
    endFamily (isRunning ? state_->id : 0, state_->mark);
    if (isRunning)
        kill (state_->id, SIGKILL); // also on hosts without handles
    waitFor ({}, -1);
    return true;
}

std::string Process::output ()
{
    wait ();
    return std::move (state_->written);
}

// A separator at the end stays: programs that copy take it for "what is in the directory".
std::string hostArgument (const std::string& text, bool is64)
{
    const std::size_t start = optionLength (text);
    std::string path = text.substr (start);
    const bool isDrivePath = path.size () > 2 && path[1] == ':' && path[2] == '\\';
    if (isDrivePath && path.find (" /") == path.npos) // behind a blank it begins a switch
        std::ranges::replace (path, '/', '\\');
    const std::size_t end = path.find_last_not_of ('\\') + 1;
    if (isDrivePath || path.starts_with ("\\\\"))
        if (const auto host = newHostPath ({path.substr (0, std::max<std::size_t> (end, 3)), is64}))
            return toHostText (text.substr (0, start)) + *host +
                   (end < path.size () && !host->ends_with ('/') ? "/" : "");
    return toHostText (text);
}

std::optional<std::string> newHostPath (const Path& path)
{
    if (auto known = hostPath (path))
        return known;
    const std::size_t end = path.text.rfind ('\\');
    if (lastError () != error::pathNotFound || end == path.text.npos || end < 3)
        return std::nullopt;
    const auto name = toHostName (std::string_view (path.text).substr (end + 1));
    const auto directory = name ? newHostPath (path.upTo (end)) : std::nullopt;
    return directory ? std::optional (*directory + '/' + *name) : std::nullopt;
}

bool isProgramFile (const Path& path)
{
    const auto file = hostPath (path);
    struct stat info;
    return file && stat (file->c_str (), &info) == 0 && S_ISREG (info.st_mode) && access (file->c_str (), X_OK) == 0;
}

bool makeProgramFile (const Path& path)
{
    const auto host = hostPath (path);
    const Descriptor file (host ? openUnlessTrap (*host, O_RDONLY | O_CLOEXEC) : -1);
    const auto info = file ? hostInfo (file.get ()) : std::nullopt;
    return info && fchmod (file.get (), (info->mode | (info->mode & 0444) >> 2) & 0777) == 0;
}

ProcessId currentProcessId () noexcept
{
    return static_cast<ProcessId> (getpid ());
}

void tellExitCode (std::uint32_t code) noexcept
{
    const std::string name (exitCodeVariable.substr (0, exitCodeVariable.size () - 1));
    const char* const text = std::getenv (name.c_str ());
    struct stat info;
    if (text && std::atoi (text) == exitCodeDescriptor && fstat (exitCodeDescriptor, &info) == 0 &&
        S_ISFIFO (info.st_mode) && write (exitCodeDescriptor, &code, sizeof code) < 0)
        return; // the parent has the lowest 8 bits
}
}
