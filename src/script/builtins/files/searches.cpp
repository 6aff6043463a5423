// Searches: for files by their names, for what directories hold, and for something in a file.
#include "script/builtins/files/FileTimes.h"
#include "script/builtins/files/Progress.h"

#include "base/CuChars.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuFileB.h"
#include "files/CuFindFile.h"
#include "files/CwFind.h"
#include "platform/ascii.h"
#include "platform/names.h"
#include "platform/text.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSStructMan.h"
#include "text/CuBom.h"

#include <algorithm>
#include <array>
#include <limits>

namespace
{
using Tell = std::function<void (std::string_view)>;

class Finder : public CwFind
{
public:
    Tell tell;
    CwSList* found = nullptr; // of the present search

private:
    void OnProgress (std::string_view directory, std::string_view name, bool isReading) override
    {
        if (tell && name.empty () && isReading)
            tell (directory);
    }

    void OnFound (const CwFindNode& file) override
    {
        CwSValue element;
        const std::span<CwSValue> members = element.Create<CwSStruct> (type_).Values ();
        members[0].SetString (file.path);
        members[1].SetInteger (static_cast<std::int64_t> (file.size));
        CwSPutFileTimes (members.subspan<2, 6> (), file.times);
        found->Add (std::move (element));
    }

    CwSTypeDesc type_ = CwSStructMan::Builtin ("ccFFind");
};

// What was read for searches that ask for it is kept for the next ones.
struct KeptFinder : CwSState
{
    std::optional<Finder> finder;
};

class DirectorySize : public CuFindFile
{
public:
    explicit DirectorySize (Tell tell) : tell_ (std::move (tell)) {}

    CwSValue Result () const
    {
        const auto number = [] (std::uint64_t value)
        { return CwSValue::Integer (static_cast<std::int64_t> (value)); };
        return CwSMakeStruct ("ccDirSize", {number (files_), number (directories_), number (DeniedCount ()),
                                            number (total_), number (largest_), number (files_ > 0 ? smallest_ : 0)});
    }

private:
    ReturnCode OnFile (std::string_view, const FINDDATA& entry) override
    {
        if (entry.attributes & platform::attribute::directory)
        {
            ++directories_;
            return Continue;
        }
        ++files_;
        total_ += entry.size;
        largest_ = std::max (largest_, entry.size);
        smallest_ = std::min (smallest_, entry.size);
        return Continue;
    }

    ReturnCode OnEnterDir (std::string_view path) override
    {
        if (tell_)
            tell_ (path);
        return Continue;
    }

    const Tell tell_;
    std::uint64_t files_ = 0, directories_ = 0, total_ = 0, largest_ = 0;
    std::uint64_t smallest_ = std::numeric_limits<std::uint64_t>::max ();
};

// Both may bring a separator, and one stays. Without a directory, the name needs a drive: who has lost the directory in
// front of "/*.tmp" does not mean all of this host.
std::string searchPath (std::string_view directory, std::string name)
{
    if (directory.empty ())
    {
        std::ranges::replace (name, '/', '\\');
        return name;
    }
    name = CwSNameOf (name);
    return CuJoinPath (directory, name.erase (0, name.find_first_not_of ('\\')));
}

using Forms = std::vector<std::string>;

// The bytes that are looked for; nothing after a message. Letters beyond ASCII have other bytes in the program than in
// most files of this host, so a text with such letters is looked for in both forms.
std::optional<Forms> searchedForms (const CwSValue& value, bool inText)
{
    if (value.GetEffectiveType () == CwSType::Binary)
    {
        if (!inText)
            return Forms {value.Get<CwSBinary> ().Data ()};
        CuFail (14687, {"Bei der Suche in Textdateien sind keine Binärdaten als Suchargument erlaubt.",
                        "No binary data are allowed as search argument when searching text files."});
        return std::nullopt;
    }
    CwSValue text = value;
    text.UnwrapAll ();
    if (!CwSValue::ConvertToType (0, text, CwSType::String))
        return std::nullopt;
    Forms forms {std::string (text.GetString ())};
    if (!inText && !platform::isAscii (forms.front ()))
        forms.push_back (platform::toHostText (forms.front ()));
    return forms;
}

std::size_t longest (const Forms& forms)
{
    return std::ranges::max (forms, {}, &std::string::size).size ();
}

// Most files are small and read at once.
using Start = std::array<char, 1 << 16>;

// Whether a word stands in the bytes of a text file just as a reader finds it. That one changes blanks, tabs and the
// ends of lines, and the letters beyond ASCII: some into a question mark or, behind the byte 8F, into digits.
bool isReadAsItStands (std::string_view word, std::string_view bytes)
{
    const auto has = [] (std::string_view text, char c) { return text.find (c) != std::string_view::npos; };
    if (has (bytes, '\0') || platform::isAscii (bytes))
        return !has (bytes, '\0');
    return platform::isAscii (word) && !has (word, '?') && !has (bytes, '\x8F') && CuDetectBom (bytes).length == 0;
}

// A single letter in code page 1252 has all of a file read as such, also the lines that other programs have written in
// UTF-8. Then the bytes of their letters stand in the text.
bool mayHoldInUtf8 (std::string_view text, std::string_view word)
{
    const std::string utf8 = platform::toUtf8 (word);
    const std::size_t letter = platform::asciiLength (utf8);
    return letter < utf8.size () && text.find (utf8[letter]) != text.npos;
}

std::optional<bool> findInText (const std::string& path, std::string_view searched, bool ignoreCase, bool isLenient)
{
    constexpr std::uint64_t largest = 10'000'000;
    const auto find = [&] (std::string_view text)
    { return (ignoreCase ? CuStrIStr (text, searched) : CuStrStr (text, searched)) != std::string::npos; };
    CuFileB file;
    if (!file.Open (path))
        return std::nullopt;
    const std::uint64_t size = file.Handle ().openedSize (); // 0 also for what can be read only once
    if (size > largest)
    {
        CuFail (14687,
                {"Die Datei \"[*]\" ist zu groß, um als Textdatei geladen zu werden.",
                 "File \"[*]\" is too large to be loaded as text file."},
                path);
        return std::nullopt;
    }
    if (size > 0 && std::ranges::none_of (searched, CuIsWhite))
    {
        Start start;
        std::string more (size > start.size () ? size : 0, '\0');
        char* const bytes = more.empty () ? start.data () : more.data ();
        const auto count = file.ReadSome (bytes, size);
        if (!count)
            return std::nullopt;
        if (const std::string_view text (bytes, *count); isReadAsItStands (searched, text))
            return find (text);
    }
    const auto text = CuFile::ReadAllLines (path, {.lenient = isLenient, .open = {}, .close = {}});
    if (!text)
        return std::nullopt;
    return find (*text) || (mayHoldInUtf8 (*text, searched) && find (platform::fromUtf8 (*text, '\0')));
}

// Large files are read piece by piece; what may begin at the end of one goes on with the next.
std::optional<bool> findBytes (const std::string& path, const Forms& forms)
{
    const auto isIn = [&forms] (std::string_view bytes)
    {
        return std::ranges::any_of (forms, [bytes] (std::string_view form)
                                    { return CuFindBytes (bytes, form) != std::string_view::npos; });
    };
    Start start;
    CuFileB file;
    const auto first = file.OpenAndRead (path, start);
    if (!first)
        return std::nullopt;
    if (isIn ({start.data (), *first}))
        return true;
    if (*first < start.size ())
        return false;

    const std::size_t length = longest (forms), kept = length == 0 ? 0 : length - 1;
    std::string window (std::max (length, start.size ()) * 2, '\0');
    std::size_t filled = std::min (kept, *first);
    std::copy_n (start.end () - static_cast<std::ptrdiff_t> (filled), filled, window.data ());
    for (;;)
    {
        const std::size_t room = window.size () - filled;
        const auto count = file.ReadSome (window.data () + filled, room);
        if (!count)
            return std::nullopt;
        filled += *count;
        if (isIn ({window.data (), filled}))
            return true;
        if (*count < room)
            return false;
        const std::size_t next = std::min (kept, filled);
        std::copy_n (window.data () + filled - next, next, window.data ());
        filled = next;
    }
}

std::optional<bool> findBytesAt (const std::string& path, const Forms& forms, std::uint64_t position)
{
    CuFileB file;
    const auto size = file.Open (path) ? file.GetSize () : std::nullopt;
    if (!size)
        return std::nullopt;
    if (*size < position)
        return false;
    const auto count = static_cast<std::size_t> (std::min<std::uint64_t> (longest (forms), *size - position));
    const auto bytes = file.Seek (static_cast<std::int64_t> (position)) ? file.ReadAlloc (count) : std::nullopt;
    if (!bytes)
        return std::nullopt;
    return std::ranges::any_of (forms, [&bytes] (const std::string& form) { return bytes->starts_with (form); });
}
}

bool Func_FindAll (CwSCall& call)
{
    enum Flag : std::int64_t
    {
        AcceptDenied = 1,
        Cache = 2,
        Recursive = 4
    };
    const CwSTypeDesc type = CwSStructMan::Builtin ("ccFFind");
    const auto flags = call.UInt32 (2, AcceptDenied | Recursive);
    const std::string directory = CwSPath (call, 0);
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (type));
    if (!flags || call.checkOnly)
        return flags.has_value ();

    std::optional<Finder> own;
    std::optional<Finder>& finder = *flags & Cache ? call.engine->State<KeptFinder> ().finder : own;
    if (!finder)
        finder.emplace ();
    finder->tell = CwSProgress (call, *flags);
    finder->found = &list;
    const std::string path = searchPath (directory, std::string (call.Text (1)));
    const bool ok =
        finder->Search ({.path = path,
                         .flags = CwFindRequest::Quiet | (*flags & Recursive ? CwFindRequest::Recursive : 0u) |
                                  (*flags & AcceptDenied ? CwFindRequest::SkipDenied : 0u) |
                                  (*flags & Cache ? 0u : CwFindRequest::Once),
                         .exclusions = {}});
    if (!ok)
        list.Clear ();
    return ok;
}

bool Func_FindClearCache (CwSCall& call)
{
    if (!call.checkOnly)
        call.engine->State<KeptFinder> ().finder.reset ();
    return true;
}

bool Func_GetDirSize (CwSCall& call)
{
    const auto flags = call.UInt32 (1);
    const std::string path = CwSPath (call, 0);
    call.result = CwSMakeStruct ("ccDirSize");
    if (!flags || call.checkOnly)
        return flags.has_value ();
    if (!CuDrive::DirExists (path))
        return CuFail (10137,
                       {"Unter dem Namen \"[*]\" existiert kein Verzeichnis.",
                        "Couldn't find a directory with the name \"[*]\"."},
                       path);
    DirectorySize size (CwSProgress (call, *flags));
    if (!size.Find (path, "*.*",
                    CuFindFile::Files | CuFindFile::Directories | CuFindFile::Recurse | CuFindFile::SkipDenied))
        return false;
    call.result = size.Result ();
    return true;
}

bool Func_FindInFile (CwSCall& call)
{
    enum Flag : std::int64_t
    {
        IgnoreCase = 2,
        InBytes = 4,
        InText = 8,
        Lenient = 0x10
    };
    const auto flags = call.UInt32 (2, InBytes);
    const std::string path = CwSPath (call, 0);
    if (!flags || call.checkOnly)
        return flags && call.ReturnBool (false);
    const bool inText = *flags & InText;
    const auto forms = searchedForms (call[1], inText);
    if (!forms)
        return false;
    const std::int64_t position = call.Integer (3, -1);
    return call.ReturnBool (inText         ? findInText (path, forms->front (), *flags & IgnoreCase, *flags & Lenient)
                            : position < 0 ? findBytes (path, *forms)
                                           : findBytesAt (path, *forms, static_cast<std::uint64_t> (position)));
}
