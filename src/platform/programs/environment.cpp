#include "platform/programs/environment.h"

#include "platform/error.h"
#include "platform/files/files.h"
#include "platform/names.h"
#include "platform/programs/process.h"
#include "platform/registry/registry.h"
#include "platform/users/accounts.h"

#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

namespace platform
{
namespace
{
enum class Form
{
    Text,
    Directory,
    DirectoryList
};

// What a variable is taken for, and its value where the host has none. Own ones hold what the host says for nothing.
struct Standard
{
    const char* name;
    Form form;
    std::string (*value) ();
    bool own = false;
};

template <Folder folder>
std::string pathOf ()
{
    return specialFolder (folder).value_or ("");
}

std::string searchPath (std::string_view hostList);

const Standard standards[] = {
    {"PATH", Form::DirectoryList, [] { return searchPath (usualSearchPath); }},
    {"TEMP", Form::Directory, temporaryDirectory, true},
    {"TMP", Form::Directory, temporaryDirectory, true},
    {"windir", Form::Text, windowsDirectory},
    {"SystemRoot", Form::Text, windowsDirectory},
    {"SystemDrive", Form::Text, [] { return std::string ("C:"); }},
    {"COMSPEC", Form::Text, [] { return programPath ("/bin/sh"); }},
    // Programs of this host have no extension, so the list begins with none.
    {"PATHEXT", Form::Text, [] { return std::string (";.COM;.EXE;.BAT;.CMD"); }},
    {"OS", Form::Text, [] { return std::string ("Windows_NT"); }},
    {"PROCESSOR_ARCHITECTURE", Form::Text, [] { return std::string ("x86"); }},
    {"PROCESSOR_ARCHITEW6432", Form::Text, [] { return std::string ("AMD64"); }},
    {"NUMBER_OF_PROCESSORS", Form::Text, [] { return std::to_string (std::thread::hardware_concurrency ()); }},
    {"COMPUTERNAME", Form::Text, computerName},
    {"USERDOMAIN", Form::Text, [] { return programAccount ().domain; }},
    {"USERNAME", Form::Text, [] { return programAccount ().name; }},
    {"USERPROFILE", Form::Text, pathOf<Folder::Profile>},
    {"HOMEDRIVE", Form::Text, [] { return pathOf<Folder::Profile> ().substr (0, 2); }},
    {"HOMEPATH", Form::Text, [] { return pathOf<Folder::Profile> ().erase (0, 2); }},
    {"PUBLIC", Form::Text, [] { return std::string ("C:\\Users\\Public"); }},
    {"APPDATA", Form::Text, pathOf<Folder::AppData>},
    {"LOCALAPPDATA", Form::Text, pathOf<Folder::LocalAppData>},
    {"ProgramData", Form::Text, pathOf<Folder::CommonAppData>},
    {"ALLUSERSPROFILE", Form::Text, pathOf<Folder::CommonAppData>},
    {"ProgramFiles", Form::Text, pathOf<Folder::ProgramFiles>},
    {"ProgramFiles(x86)", Form::Text, pathOf<Folder::ProgramFiles32Bit>},
    {"ProgramW6432", Form::Text, [] { return std::string ("C:\\Program Files"); }},
    {"CommonProgramFiles", Form::Text, pathOf<Folder::CommonFiles>},
    {"CommonProgramFiles(x86)", Form::Text, pathOf<Folder::CommonFiles32Bit>},
    {"CommonProgramW6432", Form::Text, [] { return std::string ("C:\\Program Files\\Common Files"); }},
};

struct Variable
{
    std::string name;
    std::vector<std::string> hostEntries; // untouched, one for each spelling of the name
    const Standard* standard = nullptr;
    std::optional<std::string> value; // since the program changed it
    bool changed = false;
};

std::vector<std::string_view> split (std::string_view list, char separator)
{
    std::vector<std::string_view> pieces;
    while (true)
    {
        const auto end = list.find (separator);
        pieces.push_back (list.substr (0, end));
        if (end == list.npos)
            return pieces;
        list.remove_prefix (end + 1);
    }
}

template <class Convert>
std::string convertList (std::string_view list, char from, char to, Convert convert)
{
    std::string result;
    for (const std::string_view piece : split (list, from))
        if (const std::string converted = piece.empty () ? std::string () : convert (piece); !converted.empty ())
            (result.empty () ? result : result += to) += converted;
    return result;
}

std::string toHostDirectory (std::string_view directory)
{
    return hostPath ({std::string (directory)}).value_or ("");
}

std::string toHostValue (Form form, std::string_view value, bool isForItself)
{
    switch (form)
    {
    case Form::Directory: return toHostDirectory (withDrive (value));
    case Form::DirectoryList: return convertList (value, ';', ':', toHostDirectory);
    case Form::Text: break;
    }
    return isForItself ? toHostText (value) : hostArgument (std::string (value));
}

// Directories that were added to the stored search path for good. Programs find them behind the host's own; a run keeps
// those that it began with. The system's own two hold no programs of this host.
std::vector<std::string> readStoredPath ()
{
    using registry::Root;
    constexpr std::string_view known[] = {"%SystemRoot%", "%SystemRoot%\\system32"};
    const std::string itself = foldHostName ("%PATH%");
    constexpr std::string_view machine = "SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment";
    std::vector<std::string> directories;
    for (const registry::Place& key :
         {registry::Place {Root::localMachine, {}, machine}, registry::Place {Root::currentUser, {}, "Environment"}})
    {
        const auto stored = registry::readValue (key, "Path");
        const std::string list = stored ? stored->data.substr (0, stored->data.find ('\0')) : "";
        for (const std::string_view piece : split (list, ';'))
            if (!piece.empty () && foldHostName (piece).find (itself) == std::string::npos &&
                std::ranges::none_of (known, [&] (auto one) { return isSameName (one, piece); }))
                directories.push_back (withDrive (expandEnvironment (piece)));
    }
    return directories;
}

const std::vector<std::string>& storedPath ()
{
    static const std::vector<std::string>& directories = *new std::vector<std::string> (readStoredPath ());
    return directories;
}

std::string searchPath (std::string_view hostList)
{
    std::string list = convertList (hostList, ':', ';', programPath);
    for (const std::string& directory : storedPath ())
        list += ';' + directory;
    return list;
}

// Asks other parts of this room, which may ask for variables themselves: never call it with the table locked.
std::optional<std::string> valueOf (const Variable& variable)
{
    const Standard* const standard = variable.standard;
    if (variable.changed)
        return variable.value;
    if (variable.hostEntries.empty () || (standard && standard->own))
        return standard && standard->value ? std::optional (standard->value ()) : std::nullopt;
    const std::string_view entry = variable.hostEntries.front ();
    const std::string_view value = entry.substr (entry.find ('=') + 1);
    switch (standard ? standard->form : Form::Text)
    {
    case Form::Directory: return programPath (value);
    case Form::DirectoryList: return searchPath (value);
    case Form::Text: break;
    }
    return fromHostText (value);
}

class Table
{
public:
    Table ()
    {
        for (const Standard& standard : standards)
            at (standard.name).standard = &standard;
        for (char** entry = environ; entry && *entry; ++entry)
            if (const std::string_view text = *entry; text.find ('=', 1) != text.npos)
                at (fromHostText (text.substr (0, text.find ('=', 1)))).hostEntries.emplace_back (text);
    }

    std::optional<Variable> find (std::string_view name) const
    {
        const std::string key = keyOf (name);
        const std::lock_guard lock (mutex_);
        const auto found = variables_.find (key);
        return found == variables_.end () ? std::nullopt : std::optional (found->second);
    }

    void set (std::string_view name, std::optional<std::string_view> value)
    {
        const std::lock_guard lock (mutex_);
        Variable& variable = at (name);
        variable.value = value;
        variable.changed = true;
    }

    std::vector<Variable> all () const
    {
        const std::lock_guard lock (mutex_);
        std::vector<Variable> result;
        for (const auto& [key, variable] : variables_)
            result.push_back (variable);
        return result;
    }

private:
    static std::string keyOf (std::string_view name) { return foldHostName (toHostText (name)); }

    Variable& at (std::string_view name)
    {
        Variable& variable = variables_[keyOf (name)];
        if (variable.name.empty ())
            variable.name = name;
        return variable;
    }

    mutable std::mutex mutex_;
    std::map<std::string, Variable> variables_;
};

std::atomic<bool> hasTable = false;

// Lives until the very end, since threads that were given up may still ask.
Table& table ()
{
    static Table& only = *new Table;
    hasTable = true;
    return only;
}

// Most runs only ask for a few settings that nobody has made, and need no table. Letters beyond ASCII can match others.
bool mayBeThere (std::string_view name)
{
    constexpr int few = 20;
    static std::atomic<int> asked = 0;
    const auto isPlain = [] (std::string_view text)
    { return std::ranges::all_of (text, [] (char c) { return c < 0x80; }); };
    const auto matches = [&] (std::string_view known)
    {
        return !isPlain (known) ||
               (known.size () == name.size () && strncasecmp (known.data (), name.data (), name.size ()) == 0);
    };
    if (hasTable || ++asked > few || !isPlain (name) || std::ranges::any_of (standards, matches, &Standard::name))
        return true;
    char** entry = environ;
    while (entry && *entry &&
           !matches (std::string_view (*entry).substr (0, std::string_view (*entry).find ('=', 1))))
        ++entry;
    return entry && *entry;
}
}

std::optional<std::string> environment (std::string_view name)
{
    if (!mayBeThere (name))
        return std::nullopt;
    const auto variable = table ().find (name);
    return variable ? valueOf (*variable) : std::nullopt;
}

std::vector<std::string> environmentNames ()
{
    std::vector<std::string> names;
    for (Variable& variable : table ().all ())
        names.push_back (std::move (variable.name));
    return names;
}

// Colons may stand beside a directory of this host. One behind a single letter is a drive's.
std::string toDriveDirectories (std::string_view list)
{
    std::string result;
    std::size_t start = 0;
    for (std::size_t end = 0; end < list.size (); ++end)
    {
        const std::string_view next = list.substr (end + 1);
        const bool isBetween = list[start] == '/' || next.starts_with ('/') || next.substr (0, 3).ends_with (":\\");
        if (list[end] == ';' || (list[end] == ':' && end != start + 1 && isBetween))
        {
            result += withDrive (list.substr (start, end - start)) + ';';
            start = end + 1;
        }
    }
    return result + withDrive (list.substr (start));
}

bool setEnvironment (std::string_view name, std::optional<std::string_view> value)
{
    constexpr std::string_view nul ("\0", 1);
    if (name.empty () || name.find ('=', 1) != name.npos || name.find (nul) != name.npos ||
        (value && value->find (nul) != value->npos))
        return fail (error::invalidParameter);
    const auto known = value ? table ().find (name) : std::nullopt;
    if (known && known->standard && known->standard->form == Form::DirectoryList)
        table ().set (name, toDriveDirectories (*value));
    else
        table ().set (name, value);
    return true;
}

std::string expandEnvironment (std::string_view text)
{
    std::string result;
    while (true)
    {
        const auto start = text.find ('%');
        const auto end = start == text.npos ? text.npos : text.find ('%', start + 1);
        if (end == text.npos)
            return result.append (text);
        const auto value = environment (text.substr (start + 1, end - start - 1));
        result.append (text.substr (0, start));
        if (value)
            result += *value;
        else
            result.append (text.substr (start, end - start)); // the second sign may begin a name of its own
        text.remove_prefix (value ? end + 1 : end);
    }
}

static std::vector<std::string> entries (bool onlyChanged, bool isForItself)
{
    std::vector<std::string> result;
    for (const Variable& variable : table ().all ())
    {
        if (!variable.changed)
        {
            if (onlyChanged)
                continue;
            result.insert (result.end (), variable.hostEntries.begin (), variable.hostEntries.end ());
            if (variable.standard && variable.standard->form == Form::DirectoryList && !variable.hostEntries.empty ())
                for (const std::string& directory : storedPath ())
                    if (const std::string path = toHostDirectory (directory); !path.empty ())
                        result.back () += ':' + path;
            continue;
        }
        if (!variable.value)
            continue;
        const std::string value = '=' + toHostValue (variable.standard ? variable.standard->form : Form::Text,
                                                     *variable.value, isForItself);
        for (const std::string& entry : variable.hostEntries)
            result.push_back (entry.substr (0, entry.find ('=', 1)) + value);
        if (variable.hostEntries.empty ())
            result.push_back (toHostText (variable.name) + value);
    }
    return result;
}

std::vector<std::string> hostEnvironment (bool isForItself)
{
    return entries (false, isForItself);
}

std::vector<std::string> changedEnvironment (bool isForItself)
{
    return entries (true, isForItself);
}
}
