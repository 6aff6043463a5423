#include "settings/CwCfgFile.h"

#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "settings/CwCfgReader.h"
#include "settings/CwCfgWriter.h"
#include "text/CuEntryLine.h"

#include <algorithm>

namespace
{
constexpr std::string_view info = "Info", versionsEntry = "Versions", versionEntry = "Version";
}

CwCfgFile::CwCfgFile ()
{
    Clear ();
}

void CwCfgFile::Clear ()
{
    versions_.clear ();
    messages_ = {};
    fileName_.clear ();
    title_.clear ();
    selected_ = &versions_.emplace_back ();
}

bool CwCfgFile::OpenFile (std::string_view name, Mode mode)
{
    const std::string given (name); // may be our own name
    const auto path = CuPath::FullPathWide (given);
    Clear ();
    if (path && (mode == Mode::Create || (mode == Mode::ReadIfThere && CuFile::IsMissing (*path))))
    {
        fileName_ = *path;
        return true;
    }
    const auto text = path ? CuFile::ReadAllLines (*path) : std::nullopt;
    if (text && Parse (*text))
    {
        fileName_ = *path;
        return true;
    }
    Clear ();
    return CuFail (0,
                   {"Beim Einlesen der Konfigurationsdatei \"[*]\" ist ein Fehler aufgetreten:",
                    "Error reading the configuration file \"[*]\":"},
                   path.value_or (given));
}

bool CwCfgFile::OpenText (std::string_view text, std::string_view name)
{
    Clear ();
    if (Parse (text))
    {
        fileName_ = name;
        return true;
    }
    Clear ();
    return CuFail (0, {"Beim Auswerten der Konfigurationsdaten ist ein Fehler aufgetreten:",
                       "Error parsing the configuration data:"});
}

bool CwCfgFile::OpenLines (std::span<const std::string> lines, std::string title)
{
    std::string text;
    for (const std::string& line : lines)
        (text += CuTrimRight (line)) += '\n';
    const bool ok = OpenText (text);
    title_ = std::move (title);
    return ok;
}

bool CwCfgFile::Parse (std::string_view text)
{
    return CwCfgReader (*this, text).Read ();
}

bool CwCfgFile::SaveFile (std::string_view name, bool keepName)
{
    const auto path = CuPath::FullPathWide (name);
    if (!path || !Write (*path))
        return false;
    if (keepName)
        fileName_ = *path;
    return true;
}

bool CwCfgFile::WriteFile ()
{
    return fileName_.empty ()
               ? CuFail (10709, {"Vor dem Schreiben muß mit OpenFile() eine vorhandene Datei eingelesen "
                                 "oder eine neue Datei erzeugt werden",
                                 "Use OpenFile() to load an existing file or open a new one before you "
                                 "call SaveFile()"})
               : Write (fileName_);
}

bool CwCfgFile::Write (std::string_view path)
{
    return CheckWritable (path) && CuFile::ReplaceText (path, GetText ());
}

bool CwCfgFile::CheckWritable (std::string_view path) const
{
    for (const CwCfgVersion& version : versions_)
        for (const CwCfgSection& section : version.sections)
            if (!CheckWritable (path, section))
                return false;
    return true;
}

// Scripts can name things as they like. What the reader would refuse must not reach the file, since it would cost all
// the rest of it.
bool CwCfgFile::CheckWritable (std::string_view path, const CwCfgSection& section) const
{
    if (!(flags & NoVersions) && section.name.find ('@') < section.name.size () - 1)
        return CuFail (10707,
                       {"Die Sektion [[*]] kann nicht in die Datei \"[*]\" geschrieben werden, da der Text hinter "
                        "dem @-Zeichen als Version gelesen würde.",
                        "The section [[*]] cannot be written to file \"[*]\", since the text behind the @ character "
                        "would be read as a version."},
                       section.name, path);
    if (section.name.find_first_of ("\r\n") != std::string::npos)
        return CuFail (10707,
                       {"Die Sektion [[*]] kann nicht in die Datei \"[*]\" geschrieben werden, da ihr Name mehrere "
                        "Zeilen hat.",
                        "The section [[*]] cannot be written to file \"[*]\", since its name has several lines."},
                       section.name, path);
    for (const CwCfgEntry& entry : section.entries)
    {
        if (!CwCfgIsEntryName (entry.name))
            return CuStuff::FailEntryLine (path, section.name, entry.name);
        if (!CuStuff::CheckEntryLine (path, section.name, entry.name, entry.value))
            return false;
    }
    const bool isKept = section.isRaw && (flags & KeepRawLines);
    for (const CwCfgListItem& item : section.items)
        for (CwCfgLines lines (item.text); lines.Next ();)
            if ((isKept ? lines.Line () : CuSkipBlanks (lines.Line ())).starts_with ('['))
                return CuStuff::FailEntryLine (path, section.name, lines.Line ());
    return true;
}

std::string CwCfgFile::GetText ()
{
    if (!(flags & NoVersionChecks))
        NameVersions ();
    std::string text = CwCfgMessageText (messages_);
    bool isKept = false; // an empty line behind lines that are kept would be one of them
    for (const CwCfgVersion& version : versions_)
        for (const CwCfgSection& section : version.sections)
        {
            text += isKept ? "" : "\n";
            text += CwCfgSectionText (section, version.name, (flags & ItemMode) != 0);
            isKept = section.isRaw && (flags & KeepRawLines);
        }
    return text;
}

std::vector<std::string> CwCfgFile::GetLines ()
{
    const std::string text = GetText ();
    std::vector<std::string> lines;
    for (CwCfgLines rest (text); rest.Next ();)
        lines.emplace_back (rest.Line ());
    return lines;
}

CwCfgVersion& CwCfgFile::Version (std::string_view name)
{
    const auto found =
        std::ranges::find_if (versions_, [&] (const auto& known) { return CuStrIEqual (known.name, name); });
    return found == versions_.end () ? versions_.emplace_back (CwCfgVersion {std::string (name)}) : *found;
}

// The section [Info], which belongs to all versions, has to list them.
void CwCfgFile::NameVersions ()
{
    CwCfgVersion* const selected = std::exchange (selected_, &versions_.front ());
    if (versions_.size () == 1)
    {
        RemoveEntry (info, versionsEntry);
        RemoveEntry (info, versionEntry);
    }
    else
    {
        std::vector<std::string> names;
        std::transform (std::next (versions_.begin ()), versions_.end (), std::back_inserter (names),
                        [] (const CwCfgVersion& version) { return version.name; });
        SetValue (info, versionsEntry, CuJoinEscaped (names, '|', '\\'));
        SetValue (info, versionEntry, selected->name.empty () ? names.front () : selected->name);
    }
    selected_ = selected;
}

void CwCfgFile::CopyFrom (const CwCfgFile& other, bool withNameAndFlags)
{
    if (&other == this)
        return;
    versions_ = other.versions_;
    selected_ = &Version (other.selected_->name);
    messages_ = other.messages_;
    if (!withNameAndFlags)
        return;
    fileName_ = other.fileName_;
    title_ = other.title_;
    flags = other.flags;
}

std::uint32_t CwCfgFile::Checksum (bool wide, std::string_view excludedSection) const
{
    std::uint32_t crc = 0;
    const auto add = [&] (std::string_view text) { crc = wide ? CuCrc32Wide (crc, text) : CuCrc32 (crc, text); };
    for (const CwCfgMessage& message : messages_)
        add (message.name), add (message.german.value_or ("")), add (message.english.value_or (""));
    for (const CwCfgVersion& version : versions_)
    {
        add (version.name);
        for (const CwCfgSection& section : version.sections)
        {
            if (!excludedSection.empty () && CuStrIEqual (section.name, excludedSection))
                continue;
            add (section.comment), add (section.name);
            crc = CuCrc32 (crc, section.isRaw ? "\1" : std::string_view ("\0", 1));
            for (const CwCfgEntry& entry : section.entries)
                add (entry.comment), add (entry.name), add (entry.value);
            for (const CwCfgListItem& item : section.items)
                add (item.comment), add (item.text);
        }
    }
    return crc;
}
