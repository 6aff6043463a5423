#include "settings/CuIni.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "text/CuEntryLine.h"

#include <algorithm>
#include <unordered_set>

namespace
{
bool isHeader (std::string_view line) noexcept
{
    return line.starts_with ('[');
}

bool isEmpty (std::string_view line) noexcept
{
    return CuTrimRight (line).empty ();
}

bool isContent (std::string_view line) noexcept
{
    return !isEmpty (line) && !line.starts_with (';');
}

// Where the lines behind a header end.
std::size_t endOfSection (const CuIniText::Lines& lines, std::size_t header)
{
    return static_cast<std::size_t> (
        std::find_if (lines.begin () + static_cast<std::ptrdiff_t> (header) + 1, lines.end (), isHeader) -
        lines.begin ());
}
}

bool CuIni::Open (std::string_view name, bool load, std::string_view version)
{
    Close ();
    name_ = name;
    version_ = version;
    return !load || Load ();
}

void CuIni::Close ()
{
    isInfoKnown_ = hasFailed_ = isWalking_ = false;
}

bool CuIni::Load ()
{
    isWalking_ = false;
    isInfoKnown_ = text_.Load (name_) && (isInfoKnown_ || ReadInfo ());
    hasFailed_ = !isInfoKnown_;
    text_.Rewind ();
    return isInfoKnown_;
}

bool CuIni::ReadInfo ()
{
    constexpr std::string_view versionsKey = "Versions=", versionKey = "Version=";
    Text versions, version;
    bool isThere = false;
    while (!isThere && text_.NextHeader ())
        isThere = CuStartsWith (text_.Line (), "[Info]");
    while (isThere && text_.Next () && !isHeader (text_.Line ()))
    {
        const std::string_view line = text_.Line ();
        if (!versions && CuStartsWith (line, versionsKey))
            versions = line.substr (versionsKey.size ());
        if (!version && CuStartsWith (line, versionKey))
            version = line.substr (versionKey.size ());
    }

    const std::string known = versions ? std::string (CuTrimRight (text_.Read (*versions))) : std::string ();
    if (version_.empty () && version)
        version_ = CuTrimRight (text_.Read (*version));
    if (known.empty ())
    {
        version_.clear ();
        return true;
    }
    if (version_.empty ())
        return CuFail (13101,
                       {"Die versionierte Datei \"[*]\" enthält im Eintrag \"[*]\\[*]\" keine Vorgabe-Version.",
                        "The versioned file \"[*]\" needs to specify a default version in entry \"[*]\\[*]\"."},
                       name_, "Info", "Version");
    const auto isThis = [&] (const std::string& item) { return CuStrIEqual (item, version_); };
    return std::ranges::any_of (CuSplitEscaped (known, '|', '\\'), isThis) ||
           CuFail (13102,
                   {"Die Versionsangabe \"[*]\" für die Datei \"[*]\" ist ungültig.",
                    "Invalid version \"[*]\" for file \"[*]\"."},
                   version_, name_);
}

// The sections of a version are asked for by its name, those for all versions by an empty one. Text may follow.
bool CuIni::IsHeaderOf (std::string_view line, std::string_view section, std::string_view version)
{
    if (!isHeader (line))
        return false;
    const std::string_view header = text_.Read (line).substr (1);
    if (!CuStartsWith (header, section))
        return false;
    std::string_view rest = header.substr (section.size ());
    if (version.empty () && rest.starts_with (']'))
        return true;
    if (!rest.starts_with ('@') || !CuStartsWith (rest.substr (1), version))
        return false;
    return rest.substr (1 + version.size ()).starts_with (']');
}

// Behind its header, if there is one.
bool CuIni::SeekSection (std::string_view section)
{
    const auto seek = [&] (std::string_view version)
    {
        text_.Rewind ();
        while (text_.NextHeader ())
            if (IsHeaderOf (text_.Line (), section, version))
                return true;
        return false;
    };
    return (!version_.empty () && seek (version_)) || seek ({});
}

// What stands behind the key and "=", as the file has it; nothing for comments and other lines.
CuIni::Text CuIni::ValueOf (std::string_view line, std::string_view key)
{
    if (line.starts_with (';'))
        return std::nullopt;
    key = CuSkipBlanks (key);
    const std::string_view text = text_.Read (line);
    if (!CuStartsWith (text, key) || !CuSkipBlanks (text.substr (key.size ())).starts_with ('='))
        return std::nullopt;
    for (auto count = std::ranges::count (key, '='); count >= 0; --count)
        line.remove_prefix (line.find ('=') + 1);
    return CuSkipBlanks (line);
}

bool CuIni::Exists (std::string_view section, Text key)
{
    const CuMsgSuppress quiet;
    if (!Load () || !SeekSection (section))
        return false;
    if (!key)
        return true;
    while (text_.Next () && !isHeader (text_.Line ()))
        if (ValueOf (text_.Line (), *key))
            return true;
    return false;
}

std::optional<std::string> CuIni::GetString (std::string_view section, std::string_view key, Text fallback)
{
    if (!Load ())
        return std::nullopt;
    if (SeekSection (section))
        while (text_.Next () && !isHeader (text_.Line ()))
            if (const Text value = ValueOf (text_.Line (), key))
            {
                auto text = text_.ReadExactly (*value);
                hasFailed_ = !text;
                return text;
            }
    return fallback ? std::optional<std::string> (*fallback) : std::nullopt;
}

std::optional<std::vector<std::string>> CuIni::GetSections ()
{
    if (!Load ())
        return std::nullopt;
    std::vector<std::string> names;
    std::unordered_set<std::string, CuNameHash, CuNameEqual> known;
    while (text_.NextHeader ())
    {
        const std::string_view line = text_.Line ();
        const std::string_view header = line.substr (1, std::min (line.find (']'), line.size ()) - 1);
        const std::size_t at = std::min (header.find ('@'), header.size ());
        const std::string_view version = CuTrim (header.substr (std::min (at + 1, header.size ())));
        if (!version.empty () && (version_.empty () || !CuStrIEqual (text_.Read (version), version_)))
            continue;
        auto name = text_.ReadExactly (header.substr (0, at));
        hasFailed_ = !name;
        if (!name)
            return std::nullopt;
        if (known.insert (*name).second)
            names.push_back (std::move (*name));
    }
    return names;
}

bool CuIni::NextLine (std::string_view section)
{
    isWalking_ = isWalking_ || (Load () && SeekSection (section));
    while (isWalking_ && text_.Next () && !isHeader (text_.Line ()))
    {
        if (!isContent (text_.Line ()))
            continue;
        auto line = text_.ReadExactly (text_.Line ());
        hasFailed_ = !line;
        isWalking_ = line.has_value ();
        line_ = std::move (line).value_or ("");
        return isWalking_;
    }
    isWalking_ = false;
    return false;
}

std::optional<CuIni::Entry> CuIni::SplitLine () const
{
    const std::string_view line = line_;
    const std::size_t equals = line.find ('=');
    if (equals == std::string_view::npos)
        return std::nullopt;
    return Entry {std::string (CuTrim (line.substr (0, equals))),
                  std::string (CuSkipBlanks (line.substr (equals + 1)))};
}

std::string CuIni::GetLine (bool unescape) const
{
    std::string text (CuTrimRight (line_));
    for (std::size_t at = 0; unescape && (at = text.find ("==", at)) != std::string::npos; ++at)
        text.erase (at, 1);
    return text;
}

platform::FileTurn CuIni::TakeTurn (bool makesFile) const
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (name_);
    return platform::FileTurn (full.value_or (platform::Path ()), makesFile);
}

bool CuIni::MayChange (const platform::FileTurn& turn)
{
    hasFailed_ = turn.isTaken ();
    return !hasFailed_ || CuFail (10303,
                                  {"Die Datei \"[*]\" wird noch von einem anderen Programm geändert: [*]",
                                   "Another program is still changing the file \"[*]\": [*]"},
                                  name_, CuSysError ());
}

bool CuIni::LoadLines (Lines& lines)
{
    if (CuFile::IsMissing (name_))
        text_.Create (name_);
    else if (!Load ())
        return false;
    lines = text_.AllLines ();
    return true;
}

bool CuIni::SaveLines (const Lines& lines)
{
    hasFailed_ = !text_.Save (lines);
    return !hasFailed_;
}

// Both searches give the number of lines where there is no such line.
std::size_t CuIni::FindHeader (const Lines& lines, std::string_view section, std::string_view version)
{
    return static_cast<std::size_t> (
        std::ranges::find_if (lines, [&] (auto line) { return IsHeaderOf (line, section, version); }) -
        lines.begin ());
}

std::size_t CuIni::FindLine (const Lines& lines, std::string_view section, Text key, bool wholeLine)
{
    const auto isWanted = [&] (std::string_view line)
    {
        return isContent (line) && (wholeLine ? CuStrIEqual (CuTrimRight (text_.Read (line)), CuTrim (*key))
                                              : ValueOf (line, *key).has_value ());
    };
    const auto find = [&] (std::string_view version)
    {
        const std::size_t header = FindHeader (lines, section, version);
        if (header == lines.size () || !key)
            return header;
        const auto first = lines.begin () + static_cast<std::ptrdiff_t> (header) + 1;
        const auto end = lines.begin () + static_cast<std::ptrdiff_t> (endOfSection (lines, header));
        const auto found = std::find_if (first, end, isWanted);
        return found == end ? lines.size () : static_cast<std::size_t> (found - lines.begin ());
    };
    const std::size_t found = version_.empty () ? lines.size () : find (version_);
    return found == lines.size () ? find ({}) : found;
}

bool CuIni::WriteValue (std::string_view section, Text key, Text value, bool overwrite)
{
    const auto withoutBreaks = [] (std::string_view text)
    { return text.substr (0, text.find_last_not_of ("\r\n") + 1); };
    if (key && !value)
        key = withoutBreaks (*key);
    const bool isAnotherEntry = key && value && key->find ('=') != key->npos; // for whoever reads it
    const bool isFit = isAnotherEntry
                           ? CuStuff::FailEntryLine (name_, section, *key)
                           : CuStuff::CheckEntryLine (name_, section, key.value_or (""), value.value_or (""));
    if (!isFit)
    {
        hasFailed_ = true;
        return false;
    }
    const platform::FileTurn turn = TakeTurn (true);
    Lines lines;
    if (!MayChange (turn) || !LoadLines (lines))
        return false;
    std::string line (key.value_or (""));
    if (value)
        (line = CuSkipBlanks (line)).append ("=").append (withoutBreaks (*value));
    line = text_.Write (line);
    if (const std::size_t found = FindLine (lines, section, key, !value); found < lines.size ())
    {
        lines[found] = line;
        return !key || !overwrite || SaveLines (lines);
    }

    const std::size_t header = key ? FindLine (lines, section, {}, false) : lines.size ();
    const std::string headerText =
        text_.Write ('[' + std::string (section) + (version_.empty () ? "" : '@' + version_) + ']');
    if (header == lines.size ())
        lines.push_back (headerText);
    if (key)
    {
        const auto behind = [] (std::string_view text) { return isEmpty (text) || isHeader (text); };
        lines.insert (std::find_if (lines.begin () + static_cast<std::ptrdiff_t> (header) + 1, lines.end (), behind),
                      line);
    }
    return SaveLines (lines);
}

bool CuIni::DeleteEntry (std::string_view section, Text key, bool wholeLine)
{
    const platform::FileTurn turn = TakeTurn (false);
    Lines lines;
    if (!MayChange (turn) || !LoadLines (lines))
        return false;
    const std::size_t found = FindLine (lines, section, key, wholeLine);
    if (found == lines.size ())
        return true;
    const std::size_t end = key ? found + 1 : endOfSection (lines, found);
    lines.erase (lines.begin () + static_cast<std::ptrdiff_t> (found),
                 lines.begin () + static_cast<std::ptrdiff_t> (end));
    return SaveLines (lines);
}
