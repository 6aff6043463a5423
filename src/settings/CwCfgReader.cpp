#include "settings/CwCfgReader.h"

#include "base/CuListText.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr std::string_view info = "Info";

// For messages: "@" and the name of a version.
std::string suffixOf (const CwCfgVersion& version)
{
    return version.name.empty () ? std::string () : '@' + version.name;
}

bool contains (const std::vector<std::string>& names, std::string_view name)
{
    return std::ranges::any_of (names, [&] (const std::string& known) { return CuStrIEqual (known, name); });
}
}

bool CwCfgIsEntryName (std::string_view name)
{
    constexpr std::size_t guidLength = 38;
    const std::size_t bar = name.find ('|');
    return !CuTrim (name).empty () && name.find ('=') == std::string_view::npos &&
           (bar == std::string_view::npos || (bar == guidLength && CuStartsWithGuid (name)));
}

bool CwCfgReader::Read ()
{
    bool hasLine = lines_.Next ();
    if (hasLine && CuStrIEqual (lines_.Line (), CwCfgMessageBlock))
    {
        if (!CwCfgMessageReader (lines_, file_.messages_).Read ())
            return false;
        hasLine = lines_.Next ();
    }
    for (; hasLine; hasLine = lines_.Next ())
        if (!ReadLine ())
            return false;
    return (Has (CwCfgFile::Lenient) || CheckSections ()) && (Has (CwCfgFile::NoVersionChecks) || ChooseVersion ());
}

bool CwCfgReader::ReadLine ()
{
    const bool isKept = section_ && section_->isRaw && Has (CwCfgFile::KeepRawLines);
    const std::string_view line = isKept ? lines_.Line () : CuTrim (lines_.Line ());
    if (line.empty () && !isKept)
        return true;
    if (line.starts_with (';'))
    {
        (comment_ += lines_.Line ()) += '\n';
        return true;
    }
    return line.starts_with ('[') ? ReadHeader (line) : ReadContent (line);
}

bool CwCfgReader::ReadHeader (std::string_view line)
{
    line = CuTrimRight (line);
    if (!line.ends_with (']'))
        return CuFail (
            10703,
            {"Zeile [*] enthält eine fehlerhafte Sektions-Definition; das abschließende \"]\"-Zeichen fehlt",
             "Invalid section in line [*]; missing closing \"]\" character"},
            lines_.Number ());
    CwCfgSection section;
    std::string_view name = CuTrim (line.substr (1, line.size () - 2)), version;
    const bool mayBeRaw = !Has (CwCfgFile::NoRawSections);
    if (mayBeRaw && name.ends_with ('@'))
    {
        section.isRaw = true;
        name.remove_suffix (1);
    }
    const std::size_t at = name.find ('@');
    if (at != std::string_view::npos && at != name.size () - 1 && !Has (CwCfgFile::NoVersions))
    {
        version = name.substr (at + 1);
        name = name.substr (0, at);
        if (mayBeRaw && version.starts_with ('@'))
        {
            section.isRaw = true;
            version.remove_prefix (1);
        }
        if (version.find ('@') != std::string_view::npos)
            return CuFail (10722,
                           {"Zeile [*] enthält eine fehlerhafte Sektions-Definition; der Name darf höchstens ein "
                            "@-Zeichen enthalten.",
                            "Invalid section in line [*]; more than one @ character."},
                           lines_.Number ());
    }
    section.name = name;
    section.comment = std::exchange (comment_, {});
    file_.selected_ = &file_.Version (version);
    section_ = &file_.selected_->sections.Add (std::move (section));
    return true;
}

bool CwCfgReader::ReadContent (std::string_view line)
{
    if (!section_)
        return Has (CwCfgFile::Lenient) ||
               CuFail (
                   10704,
                   {"Einträge und Listenelemente dürfen nur innerhalb von Sektionen definiert werden; Zeile [*] "
                    "enthält einen Eintrag bzw. ein Listenelement außerhalb einer Sektion",
                    "Entries and list items can only be defined within the scope of a section; line [*] defines an "
                    "entry or a list item outside of any section"},
                   lines_.Number ());
    const std::size_t equals = line.find ('=');
    if (section_->isRaw || Has (CwCfgFile::ItemMode))
    {
        section_->items.Add ({std::string (line), std::exchange (comment_, {})});
        return true;
    }
    if (equals == std::string_view::npos || line.substr (equals).starts_with ("=="))
        return ReadListItem (line);

    const std::string_view name = CuTrim (line.substr (0, equals));
    if (name.empty ())
        return CuFail (10705, {"Fehlender Eintrags-Name in Zeile [*]", "Missing entry name in line [*]"},
                       lines_.Number ());
    if (!CwCfgIsEntryName (name))
        return CuFail (10720,
                       {"Der Name des Eintrags in Zeile [*] enthält das ungültige Zeichen \"|\"",
                        "The entry name in line [*] contains the invalid character \"|\""},
                       lines_.Number ());
    section_->entries.Add (
        {std::string (name), std::string (CuTrim (line.substr (equals + 1))), std::exchange (comment_, {})});
    return true;
}

bool CwCfgReader::ReadListItem (std::string_view line)
{
    std::string text;
    for (std::size_t equals; (equals = line.find ('=')) != std::string_view::npos;)
    {
        if (!line.substr (equals).starts_with ("=="))
            return CuFail (
                10706,
                {"Gleichheitszeichen \"=\" in Listenelementen müssen als \"==\" geschrieben werden; in Zeile "
                 "[*] tritt ein einzelnes Gleichheitsszeichen auf",
                 "Equals characters \"=\" within list items have to be written as \"==\"; line [*] contains a "
                 "single equals character"},
                lines_.Number ());
        text += line.substr (0, equals + 1);
        line.remove_prefix (equals + 2);
    }
    section_->items.Add ({text += line, std::exchange (comment_, {})});
    return true;
}

bool CwCfgReader::CheckSections () const
{
    return std::ranges::all_of (file_.versions_,
                                [&] (const CwCfgVersion& version)
                                {
                                    return std::ranges::all_of (version.sections, [&] (const CwCfgSection& section)
                                                                { return CheckSection (version, section); });
                                });
}

bool CwCfgReader::CheckSection (const CwCfgVersion& version, const CwCfgSection& section) const
{
    const bool isGeneral = version.name.empty ();
    if (!Has (CwCfgFile::NoVersionChecks))
    {
        if (isGeneral && CuStrIEqual (section.name, "LocalInfo"))
            return CuFail (10730,
                           {"Die nicht versionierte Sektion [[*]] darf nicht global auftreten.",
                            "The unversioned section [[*]] must be versioned."},
                           section.name);
        if (!isGeneral && (CuStrIEqual (section.name, info) || CuStrIEqual (section.name, "User|Cache")))
            return CuFail (10723,
                           {"Die versionierte Sektion [[*]@[*]] darf nicht versioniert angegeben werden.",
                            "The versioned section [[*]@[*]] can not be versioned."},
                           section.name, version.name);
    }
    if (version.sections.IsAmbiguous (section.name))
        return CuFail (
            10728, {"Die Sektion [[*][*]] wird mehrfach definiert", "The section [[*][*]] is defined multiple times"},
            section.name, suffixOf (version));
    if (Has (CwCfgFile::EqualEntries))
        return true;
    const auto isTwice = [&] (const CwCfgEntry& entry)
    { return !entry.name.starts_with ('#') && section.entries.IsAmbiguous (entry.name); };
    const auto twice = std::ranges::find_if (section.entries, isTwice);
    return twice == section.entries.end () ||
           CuFail (10708,
                   {"Die Sektion [[*][*]] definiert den Eintrag \"[*]\" mehrfach",
                    "Section [[*][*]] contains multiple definitions for the entry \"[*]\""},
                   section.name, suffixOf (version), twice->name);
}

bool CwCfgReader::ChooseVersion ()
{
    CwCfgVersion* const lastRead = std::exchange (file_.selected_, &file_.versions_.front ());
    const std::string versions = file_.GetValue (info, "Versions"), chosen = file_.GetValue (info, "Version");
    const auto isMissing = [] (std::string_view entry)
    {
        return CuFail (entry == "Versions" ? 10724 : 10725,
                       {"Die Datei enthält Versionsangaben, jedoch keinen Eintrag \"[*]\\[*]\".",
                        "The file contains version specifications, but has no entry \"[*]\\[*]\"."},
                       info, entry);
    };
    if (versions.empty () && chosen.empty () && file_.versions_.size () == 1)
    {
        file_.selected_ = lastRead;
        return true;
    }
    if (versions.empty () || chosen.empty ())
        return isMissing (versions.empty () ? "Versions" : "Version");
    const std::vector<std::string> names = CuSplitEscaped (versions, '|', '\\');
    if (!CheckVersions (names, chosen))
        return false;
    for (const std::string& name : names)
        file_.Version (name);
    file_.selected_ = &file_.Version (chosen);
    return true;
}

bool CwCfgReader::CheckVersions (const std::vector<std::string>& names, std::string_view chosen) const
{
    if (contains (names, ""))
        return CuFail (10729,
                       {"Die Datei enthält im Eintrag \"[*]\\[*]\" einen leeren Eintrag.",
                        "Entry \"[*]\\[*]\" may not contain empty strings."},
                       info, "Versions");
    if (!contains (names, chosen))
        return CuFail (
            10726, {"Die Datei enthält eine ungültige Default-Version \"[*]\".", "Invalid default version \"[*]\"."},
            chosen);
    for (const CwCfgVersion& version : file_.versions_)
        if (!version.name.empty () && !contains (names, version.name))
            return CuFail (10727,
                           {"Die Datei enthält eine Sektion in der ungültigen Version \"[*]\".",
                            "The file contains a section which uses the unknown version \"[*]\"."},
                           version.name);
    return true;
}
