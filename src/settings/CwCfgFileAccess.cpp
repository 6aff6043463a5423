// Finding and changing what a configuration file says.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "settings/CwCfgFile.h"
#include "text/CuLanguageTable.h"

#include <algorithm>
#include <charconv>
#include <unordered_set>

namespace
{
// The value of a list item name=value; nothing for name==, which is no assignment.
std::optional<std::string_view> valueOfItem (std::string_view item, std::string_view name)
{
    if (!CuStartsWith (item, name))
        return std::nullopt;
    const std::string_view rest = CuSkipBlanks (item.substr (name.size ()));
    if (!rest.starts_with ('=') || rest.starts_with ("=="))
        return std::nullopt;
    return CuSkipBlanks (rest.substr (1));
}

template <class Items>
auto findAssignment (Items& items, std::string_view name)
{
    return std::ranges::find_if (items, [&] (const CwCfgListItem& item)
                                 { return valueOfItem (item.text, name).has_value (); });
}

// Every line begins with "; ".
std::string toComment (std::string_view text, bool asIs)
{
    if (asIs || text.empty ())
        return std::string (text);
    text = CuTrim (text.substr (text.starts_with (';') ? 1 : 0));
    std::string comment = "; ";
    for (std::size_t at = 0; at < text.size (); ++at)
    {
        const bool isLineEnd = text[at] == '\n' || (text[at] == '\r' && !text.substr (at).starts_with ("\r\n"));
        comment += isLineEnd ? '\n' : text[at];
        if (!isLineEnd)
            continue;
        if (text.substr (at + 1).starts_with (';'))
            at += text.substr (at + 1).starts_with ("; ") ? 2 : 1;
        comment += "; ";
    }
    return comment += '\n';
}
}

const CwCfgSection* CwCfgFile::FindSection (std::string_view name) const
{
    if (!(flags & NoRawSections) && name.ends_with ('@'))
        name.remove_suffix (1);
    const CwCfgSection* const section = selected_->sections.Find (name);
    return section || (flags & SelectedOnly) ? section : versions_.front ().sections.Find (name);
}

CwCfgSection* CwCfgFile::FindSection (std::string_view name)
{
    return const_cast<CwCfgSection*> (std::as_const (*this).FindSection (name));
}

CwCfgSection& CwCfgFile::AddSection (std::string_view name)
{
    if (CwCfgSection* const section = FindSection (name))
        return *section;
    CwCfgSection section;
    section.isRaw = !(flags & NoRawSections) && name.ends_with ('@');
    section.name = name.substr (0, name.size () - section.isRaw);
    return selected_->sections.Add (std::move (section));
}

void CwCfgFile::RemoveSection (std::string_view name)
{
    const CwCfgSection* const section = FindSection (name);
    if (!section)
        return;
    CwCfgVersion& version = selected_->sections.Find (section->name) == section ? *selected_ : versions_.front ();
    version.sections.Remove (std::string (section->name));
}

bool CwCfgFile::GetSectionChecked (std::string_view name, bool needsEntries, bool needsItems) const
{
    const CwCfgSection* const section = FindSection (name);
    if (!section)
        return CuFail (10716,
                       {"Die Datei \"[*]\" enthält keine Sektion mit dem Namen [[*]].",
                        "Missing section [[2]] in file \"[1]\"."},
                       Title (), name);
    if (needsItems && section->items.IsEmpty ())
        return CuFail (10721,
                       {"Die Sektion [[*]] der Datei \"[*]\" enthält keine Listenelemente.",
                        "The section [[*]] of file \"[*]\" does not contain any list items."},
                       name, Title ());
    if (needsEntries && EntryNames (name).empty ())
        return CuFail (10721,
                       {"Die Sektion [[*]] der Datei \"[*]\" enthält keine Einträge.",
                        "The section [[*]] of file \"[*]\" does not contain any entries."},
                       name, Title ());
    return true;
}

std::vector<std::string> CwCfgFile::SectionNames () const
{
    std::vector<std::string> names;
    for (const CwCfgSection& section : selected_->sections)
        names.push_back (section.name);
    const CwCfgVersion& general = versions_.front ();
    if (selected_ != &general && !(flags & SelectedOnly))
        for (const CwCfgSection& section : general.sections)
            if (!selected_->sections.Find (section.name))
                names.push_back (section.name);
    return names;
}

std::optional<std::string_view> CwCfgFile::FindValue (const CwCfgSection* section, std::string_view name) const
{
    if (!section)
        return std::nullopt;
    if (flags & ItemMode)
    {
        const auto item = findAssignment (section->items, name);
        return item == section->items.end () ? std::nullopt : valueOfItem (item->text, name);
    }
    const CwCfgEntry* const entry = section->entries.Find (name);
    return entry ? std::optional<std::string_view> (entry->value) : std::nullopt;
}

// A language's own entry goes before the plain one.
std::optional<std::string_view> CwCfgFile::FindValueLang (std::optional<int> language, const CwCfgSection* section,
                                                          std::string_view name) const
{
    const std::string_view code = language ? CuLanguageCodeOf (*language) : std::string_view ();
    const auto own = code.empty () ? std::nullopt : FindValue (section, CuFormat ("[*].[*]", name, code));
    return own ? own : FindValue (section, name);
}

std::optional<std::string> CwCfgFile::FindEntry (std::string_view section, std::string_view name) const
{
    const auto value = FindValue (FindSection (section), name);
    return value ? std::optional<std::string> (*value) : std::nullopt;
}

bool CwCfgFile::HasEntry (std::string_view section, std::string_view name) const
{
    return FindValue (FindSection (section), name).has_value ();
}

std::vector<std::string> CwCfgFile::EntryNames (std::string_view name) const
{
    std::vector<std::string> names;
    const CwCfgSection* const section = FindSection (name);
    if (!section)
        return names;
    for (const CwCfgEntry& entry : section->entries)
        names.push_back (entry.name);
    if (flags & ItemMode)
        for (const CwCfgListItem& item : section->items)
        {
            const std::size_t equals = item.text.find ('=');
            if (equals != 0 && equals != std::string::npos && !item.text.substr (equals).starts_with ("=="))
                names.emplace_back (CuTrim (std::string_view (item.text).substr (0, equals)));
        }
    return names;
}

void CwCfgFile::RemoveEntry (std::string_view sectionName, std::string_view name)
{
    CwCfgSection* const section = FindSection (sectionName);
    if (!section)
        return;
    if (!(flags & ItemMode))
        section->entries.Remove (name);
    else if (const auto item = findAssignment (section->items, name); item != section->items.end ())
        section->items.Remove (item->text);
}

const CwCfgMessage* CwCfgFile::MessageOf (std::string_view value) const
{
    constexpr std::string_view open = "[*", close = "*]";
    return value.size () > open.size () + close.size () && value.starts_with (open) && value.ends_with (close)
               ? messages_.Find (value.substr (open.size (), value.size () - open.size () - close.size ()))
               : nullptr;
}

std::string CwCfgFile::EntryText (std::string_view value, std::optional<int> language) const
{
    const CwCfgMessage* const message = MessageOf (value);
    if (!message)
        return std::string (value);
    const bool isGerman = language.value_or (CuGetLanguage ()) == CuGerman;
    const auto& text = isGerman ? message->german : message->english;
    const auto& other = isGerman ? message->english : message->german;
    return text && *text != "!?!" ? *text : other.value_or ("");
}

std::string CwCfgFile::GetValue (std::string_view section, std::string_view name, std::string_view fallback) const
{
    const auto value = FindValue (FindSection (section), name);
    return value ? EntryText (*value) : std::string (fallback);
}

std::string CwCfgFile::GetValueLang (int language, std::string_view section, std::string_view name) const
{
    return EntryText (FindValueLang (language, FindSection (section), name).value_or (""), language);
}

bool CwCfgFile::GetEntryChecked (std::string_view section, std::string_view name, std::optional<int> language,
                                 bool mayBeEmpty) const
{
    if (!GetSectionChecked (section, false, false))
        return false;
    const auto value = FindValueLang (language, FindSection (section), name);
    if (!value)
        return CuFail (10717,
                       {"Die Datei \"[*]\" enthält in der Sektion [[*]] keinen Eintrag mit dem Namen \"[*]\".",
                        "Missing entry \"[3]\" in section [[2]] of file \"[1]\"."},
                       Title (), section, name);
    return mayBeEmpty || !EntryText (*value, language).empty () ||
           CuFail (10718,
                   {"Der Eintrag \"[*]\" in der Sektion [[*]] der Datei \"[*]\" muß einen Wert enthalten.",
                    "The entry \"[*]\" of section [[*]] in file \"[*]\" may not be empty."},
                   name, section, Title ());
}

bool CwCfgFile::GetEntryOneOf (std::string_view section, std::string_view name, std::string_view choices, int& index,
                               int fallback, bool required) const
{
    const std::string text = GetValue (section, name);
    index = text.empty () ? fallback : 0;
    if (text.empty ())
        return !required || GetEntryChecked (section, name);
    std::string list;
    for (const std::string& choice : CuSplit (choices, '|'))
    {
        if (CuStrIEqual (choice, text))
            return true;
        CuAppendFormat (list, list.empty () ? "\"[*]\"" : " \"[*]\"", choice);
        ++index;
    }
    index = 0;
    return CuFail (10719,
                   {"Der Eintrag \"[*]\" in der Sektion [[*]] der Datei \"[*]\" darf nur einen der folgenden Werte "
                    "annehmen: [*]",
                    "Entry \"[2]\\[1]\" in file \"[3]\" may only specify one of the following values: [4]"},
                   name, section, Title (), list);
}

bool CwCfgFile::GetBool (std::string_view section, std::string_view name, bool& value, bool fallback,
                         bool required) const
{
    int index = 0;
    const bool ok = GetEntryOneOf (section, name, "N|Y", index, fallback, required);
    value = index == 1;
    return ok;
}

// Changes the text that an entry stands for. Name.DE means the German one, a name without a language the English one.
bool CwCfgFile::SetMessage (const CwCfgSection& section, std::string_view name, std::string_view text)
{
    if (messages_.IsEmpty () || name.starts_with ('#'))
        return false;
    const bool hasSuffix = name.size () > 3 && name[name.size () - 3] == '.';
    const bool isGerman = hasSuffix && CuEndsWith (name, ".DE");
    if (hasSuffix && !isGerman && !CuEndsWith (name, ".EN"))
        return false;
    const std::string_view base = hasSuffix ? name.substr (0, name.size () - 3) : name;
    const auto value = FindValue (&section, flags & ItemMode ? base : name);
    const CwCfgMessage* const message = value ? MessageOf (*value) : nullptr;
    if (!message)
        return false;
    CwCfgMessage& changed = *messages_.Find (message->name);
    (isGerman ? changed.german : changed.english) = text;
    return true;
}

void CwCfgFile::SetValue (std::string_view sectionName, std::string_view name, std::string_view value)
{
    CwCfgSection& section = AddSection (sectionName);
    if (SetMessage (section, name, value))
        return;
    const bool isNew = name.starts_with ('#');
    if (flags & ItemMode)
    {
        CwCfgListItem changed {CuFormat ("[*]=[*]", name, value), {}};
        auto item = isNew ? section.items.end () : findAssignment (section.items, name);
        if (item != section.items.end ())
        {
            changed.comment = item->comment;
            section.items.Remove ((item++)->text);
        }
        section.items.Insert (item, std::move (changed));
    }
    else if (CwCfgEntry* const entry = isNew ? nullptr : section.entries.Find (name))
        entry->value = value;
    else
        section.entries.Add ({std::string (name), std::string (value), {}});
}

void CwCfgFile::SetBool (std::string_view section, std::string_view name, bool value)
{
    SetValue (section, name, value ? "Y" : "N");
}

void CwCfgFile::SetInt (std::string_view section, std::string_view name, int value)
{
    SetValue (section, name, std::to_string (value));
}

std::vector<std::string> CwCfgFile::ListItems (std::string_view name) const
{
    std::vector<std::string> texts;
    if (const CwCfgSection* const section = FindSection (name))
        for (const CwCfgListItem& item : section->items)
            texts.push_back (item.text);
    return texts;
}

bool CwCfgFile::HasListItem (std::string_view name, std::string_view text) const
{
    const CwCfgSection* const section = FindSection (name);
    return section && section->items.Find (text);
}

void CwCfgFile::AddListItem (std::string_view name, int position, std::string_view text)
{
    auto& items = AddSection (name).items;
    const bool isInside = position >= 0 && static_cast<std::size_t> (position) < items.Count ();
    items.Insert (isInside ? std::next (items.begin (), position) : items.end (), {std::string (text), {}});
}

void CwCfgFile::RemoveListItem (std::string_view name, std::string_view text)
{
    if (CwCfgSection* const section = FindSection (name))
        section->items.Remove (text);
}

std::string* CwCfgFile::EntryComment (std::string_view sectionName, std::string_view name)
{
    CwCfgSection* const section = FindSection (sectionName);
    if (!section)
        return nullptr;
    if (flags & ItemMode)
    {
        const auto item = findAssignment (section->items, name);
        return item == section->items.end () ? nullptr : &item->comment;
    }
    CwCfgEntry* const entry = section->entries.Find (name);
    return entry ? &entry->comment : nullptr;
}

std::string* CwCfgFile::ListItemComment (std::string_view name, std::string_view text)
{
    CwCfgSection* const section = FindSection (name);
    CwCfgListItem* const item = section ? section->items.Find (text) : nullptr;
    return item ? &item->comment : nullptr;
}

std::string CwCfgFile::GetSectionComment (std::string_view name) const
{
    const CwCfgSection* const section = FindSection (name);
    return section ? section->comment : std::string ();
}

std::string CwCfgFile::GetEntryComment (std::string_view section, std::string_view name) const
{
    const std::string* const comment = const_cast<CwCfgFile*> (this)->EntryComment (section, name);
    return comment ? *comment : std::string ();
}

std::string CwCfgFile::GetListItemComment (std::string_view section, std::string_view text) const
{
    const std::string* const comment = const_cast<CwCfgFile*> (this)->ListItemComment (section, text);
    return comment ? *comment : std::string ();
}

void CwCfgFile::SetSectionComment (std::string_view name, std::string_view comment, bool asIs)
{
    if (CwCfgSection* const section = FindSection (name))
        section->comment = toComment (comment, asIs);
}

void CwCfgFile::SetEntryComment (std::string_view section, std::string_view name, std::string_view comment, bool asIs)
{
    if (std::string* const known = EntryComment (section, name))
        *known = toComment (comment, asIs);
}

void CwCfgFile::SetListItemComment (std::string_view section, std::string_view text, std::string_view comment,
                                    bool asIs)
{
    if (std::string* const known = ListItemComment (section, text))
        *known = toComment (comment, asIs);
}
