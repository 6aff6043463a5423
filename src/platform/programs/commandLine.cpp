// Command lines were written for another system's interpreter. What they mean there is taken apart here, and only
// their operators reach a shell of this host: programs, arguments and file names travel beside the shell's text and
// are never part of it, so nothing in them can turn into a command.

#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/inside/hostInfo.h"
#include "platform/files/inside/hostPath.h"
#include "platform/files/inside/traps.h"
#include "platform/inside/descriptor.h"
#include "platform/names.h"
#include "platform/programs/environment.h"
#include "platform/programs/inside/newHostPath.h"
#include "platform/programs/process.h"
#include "platform/users/rights.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <utility>

namespace platform
{
namespace
{
constexpr std::string_view blanks = " \t";

bool isBlank (char c)
{
    return blanks.find (c) != blanks.npos;
}

bool isDigit (char c)
{
    return c >= '0' && c <= '9';
}

// Reads one argument after the other, and tells where quotes hold a text together. Both readings of a command line
// must agree on that: an operator between quotes is a plain character for the interpreter and for the program.
class ArgumentReader
{
public:
    explicit ArgumentReader (std::string_view text) : text_ (text) {}

    bool atEnd () const noexcept { return position_ == text_.size (); }
    bool isQuoted () const noexcept { return quoted_; }
    char next () const noexcept { return text_[position_]; }
    std::size_t position () const noexcept { return position_; }
    void skip () noexcept { ++position_; }

    // Appends what the next character, or backslashes with the quote behind them, say to an argument.
    void read (std::string& argument)
    {
        const std::size_t end = std::min (text_.find_first_not_of ('\\', position_), text_.size ());
        const std::size_t backslashes = end - position_;
        if (end == text_.size () || text_[end] != '"')
        {
            const std::size_t count = std::max<std::size_t> (backslashes, 1);
            argument.append (text_, position_, count);
            position_ += count;
            return;
        }
        argument.append (backslashes / 2, '\\');
        position_ = end + 1;
        const bool isDoubled = quoted_ && position_ < text_.size () && text_[position_] == '"';
        if (backslashes % 2 == 1)
            argument += '"';
        else if (isDoubled)
            argument += '"', ++position_;
        else
            quoted_ = !quoted_;
    }

private:
    std::string_view text_;
    std::size_t position_ = 0;
    bool quoted_ = false;
};

// Percent signs in a name are no variables where there is such a file: its owner may have named it after one, to learn
// the value from the program's arguments. A relative name could stand in the way of a variable that is meant.
bool isFileAsWritten (const std::string& name)
{
    const bool isFull = name.starts_with ('/') || name.starts_with ("\\\\") || name.substr (0, 3).ends_with (":\\");
    return isFull && name.find ('%') != name.npos && fileAttributes ({withDrive (name)}).has_value ();
}

std::string expandWords (std::string_view text)
{
    std::string result;
    std::size_t done = 0;
    for (ArgumentReader reader (text); !reader.atEnd ();)
    {
        const std::size_t start = reader.position ();
        std::string argument;
        while (!reader.atEnd () && (reader.isQuoted () || !isBlank (reader.next ())))
            reader.read (argument);
        if (isFileAsWritten (argument))
        {
            result += expandEnvironment (text.substr (done, start - done));
            result += text.substr (start, reader.position () - start);
            done = reader.position ();
        }
        if (!reader.atEnd ())
            reader.skip ();
    }
    return result += expandEnvironment (text.substr (done));
}

// A file that the administrator writes, and a path that leads to nothing else. The host and a shell would follow a link
// that somebody else has put in its place.
class WrittenFile
{
public:
    explicit WrittenFile (const std::string& host) : handle_ (open (host, O_PATH))
    {
        if (!handle_ && errno == ENOENT)
            handle_ = open (host, O_WRONLY | O_CREAT);
        else if (const auto there = handle_ ? hostInfo (handle_.get ()) : std::nullopt;
                 there && there->owner != geteuid ())
        {
            Descriptor asked = open (host, O_WRONLY | O_CREAT | O_NONBLOCK | O_NOCTTY);
            if (asked || errno == EACCES) // the host may keep him from what somebody else has put there
                handle_ = std::move (asked);
        }
        std::size_t end = host.size ();
        if (!handle_ && errno == ENOENT) // another command of the line may be about to make the directory
        {
            while (!handle_ && end > 0 && errno == ENOENT)
                handle_ = open (host.substr (0, end = host.rfind ('/', end - 1)) + '/', O_PATH | O_DIRECTORY);
            constexpr std::uint32_t othersWrite = 0022;
            const auto directory = handle_ ? hostInfo (handle_.get ()) : std::nullopt;
            if (!directory || !isAdministrator (directory->owner) || directory->mode & othersWrite)
                handle_.close (), errno = ENOENT;
        }
        constexpr int firstFree = 10; // a command may want those below for itself
        if (handle_)
            handle_ = Descriptor (fcntl (handle_.get (), F_DUPFD_CLOEXEC, firstFree));
        if (handle_)
            path_ = openPath (handle_.get ()) + host.substr (end);
    }

    int handle () const noexcept { return handle_.get (); }
    const std::string& path () const noexcept { return path_; } // empty behind an error of the host

private:
    static Descriptor open (const std::string& host, int flags)
    {
        return Descriptor (openUnlessTrap (host, flags | O_CLOEXEC, 0666));
    }

    Descriptor handle_;
    std::string path_;
};

// The text of a shell that holds operators and the numbers of its arguments only.
class ShellText
{
public:
    explicit ShellText (bool is64) : is64_ (is64) {}

    void addArgument (std::string argument)
    {
        arguments_.push_back (argument);
        addValue (std::move (argument));
    }

    void addOperator (std::string_view text)
    {
        text_.append (text);
        isPlain_ = false;
    }

    void redirect (Redirection how, const std::string& name = {})
    {
        using enum Redirection::Kind;
        isPlain_ = isPlain_ && std::max (how.stream, how.other) <= 2; // others may come from this program
        text_ += std::to_string (how.stream) + (how.kind == Reads ? "<" : how.kind == Appends ? ">>" : ">");
        if (how.kind == Follows)
            text_ += '&' + std::to_string (how.other) + ' ';
        else
            addValue (how.file = how.kind == Reads ? fileArgument (name) : writtenArgument (fileArgument (name)));
        redirections_.push_back (std::move (how));
    }

    // Whether no shell is needed: there is one program, which may have its input and output in files.
    bool isPlain () const noexcept { return isPlain_; }
    const std::vector<std::string>& arguments () const noexcept { return arguments_; }
    const std::vector<Redirection>& redirections () const noexcept { return redirections_; }
    ErrorCode failure () const noexcept { return failure_; } // of a file that may not be written

    std::vector<int> handles () const
    {
        std::vector<int> result;
        for (const WrittenFile& file : writtenFiles_)
            result.push_back (file.handle ());
        return result;
    }

    std::vector<std::string> shellArguments () &&
    {
        values_.insert (values_.begin (), {"-c", text_, "sh"});
        return std::move (values_);
    }

private:
    void addValue (std::string value)
    {
        values_.push_back (std::move (value));
        text_ += "\"${" + std::to_string (values_.size ()) + "}\" ";
    }

    std::string fileArgument (const std::string& name)
    {
        const std::string_view nothing = "nul";
        if (std::equal (name.begin (), name.end (), nothing.begin (), nothing.end (),
                        [] (char a, char b) { return (a | 0x20) == b; }))
            return "Z:\\dev\\null";
        const auto path = hostPath ({withDrive (name), is64_});
        std::error_code isGone;
        if (path && std::filesystem::is_fifo (*path, isGone)) // to open one can take for ever
            isPlain_ = false;
        return path ? programPath (*path) : name;
    }

    std::string writtenArgument (const std::string& name)
    {
        if (!actsAsRoot ())
            return name;
        std::string path = withDrive (name);
        std::ranges::replace (path, '/', '\\');
        const WrittenFile& file = writtenFiles_.emplace_back (newHostPath ({fullPath (path), is64_}).value_or (""));
        if (file.path ().empty () && failure_ == error::none)
            failure_ = errorOf (errno);
        return file.path ();
    }

    std::string text_;
    std::vector<std::string> values_, arguments_;
    std::vector<Redirection> redirections_;
    std::vector<WrittenFile> writtenFiles_;
    ErrorCode failure_ = error::none;
    const bool is64_;
    bool isPlain_ = true;
};

class CommandReader
{
public:
    CommandReader (std::string_view text, ShellText& shell) : reader_ (text), text_ (text), shell_ (shell) {}

    void read ()
    {
        while (!reader_.atEnd ())
            if (reader_.isQuoted () || !readOperator ())
                readCharacter ();
        endWords ();
    }

private:
    // What programs see is collected as it stands, so that variables are replaced before arguments are split.
    void readCharacter ()
    {
        if (!reader_.isQuoted () && reader_.next () == '^')
        {
            reader_.skip ();
            if (reader_.atEnd ())
                return;
            words_ += reader_.next (); // a quote is one for the program only
            reader_.skip ();
            return;
        }
        const std::size_t start = reader_.position ();
        std::string ignored;
        reader_.read (ignored);
        words_.append (text_, start, reader_.position () - start);
    }

    bool readOperator ()
    {
        const char c = reader_.next ();
        if (c == '&' || c == '|')
        {
            endWords ();
            reader_.skip ();
            const bool isDouble = !reader_.atEnd () && reader_.next () == c;
            if (isDouble)
                reader_.skip ();
            shell_.addOperator (c == '|' ? (isDouble ? "|| " : "| ") : (isDouble ? "&& " : "; "));
            return true;
        }
        if (c != '<' && c != '>')
            return false;
        readRedirection (c);
        return true;
    }

    void readRedirection (char direction)
    {
        // "2>" names the stream, "file2>" does not.
        Redirection how {.stream = direction == '<' ? 0 : 1};
        const std::size_t size = words_.size ();
        if (size > 0 && isDigit (words_[size - 1]) && (size == 1 || isBlank (words_[size - 2])))
        {
            how.stream = words_.back () - '0';
            words_.pop_back ();
        }
        endWords ();
        reader_.skip ();
        how.kind = direction == '<' ? Redirection::Kind::Reads : Redirection::Kind::Writes;
        if (direction == '>' && take ('>'))
            how.kind = Redirection::Kind::Appends;
        if (!take ('&'))
            return shell_.redirect (how, readFileName ());
        how.kind = Redirection::Kind::Follows;
        if (!reader_.atEnd () && isDigit (reader_.next ()))
        {
            how.other = reader_.next () - '0';
            reader_.skip ();
        }
        shell_.redirect (how);
    }

    bool take (char wanted)
    {
        const bool isThere = !reader_.atEnd () && reader_.next () == wanted;
        if (isThere)
            reader_.skip ();
        return isThere;
    }

    std::string readFileName ()
    {
        while (!reader_.atEnd () && isBlank (reader_.next ()))
            reader_.skip ();
        std::string name;
        constexpr std::string_view ends = " \t&|<>";
        while (!reader_.atEnd () && (reader_.isQuoted () || ends.find (reader_.next ()) == ends.npos))
            reader_.read (name);
        return isFileAsWritten (name) ? name : expandEnvironment (name);
    }

    void endWords ()
    {
        for (std::string& argument : splitArguments (expandWords (words_)))
            shell_.addArgument (std::move (argument));
        words_.clear ();
    }

    ArgumentReader reader_;
    std::string_view text_;
    ShellText& shell_;
    std::string words_;
};

// A text that may be run, but does not say by whom: that is left to the interpreter, unless another system's was meant.
bool isPlainScript (const std::filesystem::path& file)
{
    std::string start (512, '\0');
    std::ifstream stream (file, std::ios::binary);
    stream.read (start.data (), static_cast<std::streamsize> (start.size ()));
    start.resize (static_cast<std::size_t> (stream.gcount ()));
    const std::string kind = foldHostName (file.extension ().string ());
    return access (file.c_str (), X_OK) == 0 && !start.starts_with ("#!") && start.find ('\0') == start.npos &&
           kind != foldHostName (".bat") && kind != foldHostName (".cmd");
}
}

std::vector<std::string> splitArguments (std::string_view parameters)
{
    std::vector<std::string> result;
    ArgumentReader reader (parameters);
    while (true)
    {
        while (!reader.atEnd () && isBlank (reader.next ()))
            reader.skip ();
        if (reader.atEnd ())
            return result;
        std::string argument;
        while (!reader.atEnd () && (reader.isQuoted () || !isBlank (reader.next ())))
            reader.read (argument);
        result.push_back (std::move (argument));
    }
}

std::optional<Process> startCommand (ProcessStart what, std::string_view parameters)
{
    const auto program = hostPath ({what.program, what.is64});
    if (!program)
        return std::nullopt;
    ShellText shell (what.is64);
    shell.addArgument (programPath (*program)); // the full path: a shell knows only the host's relative ones
    CommandReader (parameters, shell).read ();
    if (shell.failure () != error::none)
        return fail (shell.failure ()), std::nullopt;
    if (shell.isPlain ())
    {
        ProcessStart directly = what;
        directly.arguments = shell.arguments ();
        directly.arguments.erase (directly.arguments.begin ());
        directly.redirections = shell.redirections ();
        auto process = Process::start (directly);
        const bool isForShell = lastError () == error::badProgram && isPlainScript (*program);
        if (process ||
            (!isForShell && directly.redirections.empty ())) // it says more about a file that cannot be opened
            return process;
    }
    what.handles = shell.handles ();
    what.arguments = std::move (shell).shellArguments ();
    what.program = programPath ("/bin/sh");
    return Process::start (what);
}

std::optional<Process> startShell (ProcessStart what, std::string_view text)
{
    what.program = environment ("COMSPEC").value_or ("");
    what.arguments = {"-c", std::string (text)};
    what.literalArguments = true;
    return Process::start (what);
}
}
