#include "settings/CwReg.h"

#include "base/CuFail.h"
#include "files/CuPath.h"
#include "platform/files/home.h"
#include "platform/names.h"
#include "settings/CwRegPath.h"
#include "system/CuRegistryFile.h"

#include <algorithm>
#include <utility>

namespace registry = platform::registry;
namespace error = platform::error;
using platform::lastError;

namespace
{
constexpr CuText keyNotOpened {R"(Fehler beim Öffnen des Registry-Schlüssels "[*]": [*])",
                               R"(Couldn't open registry key "[*]": [*])"};
constexpr CuText keyNotCreated {R"(Fehler beim Erzeugen des Registry-Schlüssels "[*]":)",
                                R"(Couldn't create registry key "[*]":)"};
constexpr CuText entryNotExamined {R"(Fehler beim Untersuchen des Registry-Eintrags "[*]\[*]":)",
                                   R"(Couldn't examine registry entry "[*]\[*]":)"};
constexpr CuText entryNotQueried {R"(Fehler beim Abfragen des Registry-Eintrags "[*][*]\[*]": [*])",
                                  R"(Couldn't query registry entry "[*][*]\[*]": [*])"};
constexpr CuText keyWithoutList {
    R"(Die Unterschlüssel bzw. Einträge von Registry-Schlüssel "[*]" können nicht ermittelt werden, da dieser Schlüssel nicht existiert.)",
    R"(Couldn't determine subkeys or entries of registry key "[*]"; the key does not exist.)"};

std::string nameOf (CwReg::Entry entry)
{
    return std::string (entry.value_or (""));
}

// The registry lies in a directory of the host; somebody whom that keeps out can do something about it there.
void explainDenial (const CwReg::Key& key)
{
    const bool isOwn = key.place.root == registry::Root::currentUser || key.place.root == registry::Root::users;
    CuFail (
        0,
        {R"(In das Verzeichnis "[*]" dürfen Sie nicht schreiben.)", R"(You may not write to the directory "[*]".)"},
        CuPath::FromHostForm (
            platform::fromHostName (isOwn ? platform::homeDirectory () : platform::machineDirectory ())));
}

// Of a failure to read.
CuSysError reasonAt (const CwReg::Key& key, const char* function)
{
    const CuSysError reason (function);
    CuExplainRegistry (key.place, reason.code);
    return reason;
}

// Makes every missing level, parents first, so that a failure can name the one that could not be made.
bool createLevels (const CwReg::Key& key, const std::function<void (std::string_view)>& created)
{
    if (registry::canOpen (key.place))
        return true;
    const std::string_view subkey = key.place.subkey;
    for (std::size_t end = 0; end == 0 || end < subkey.size (); ++end) // a root that cannot be opened fails as well
    {
        end = std::min (subkey.find ('\\', end), subkey.size ());
        registry::Place level = key.place;
        level.subkey = subkey.substr (0, end);
        const registry::Creation result = registry::createKey (level);
        if (result == registry::Creation::failed)
        {
            const CuSysError reason ("RegCreateKeyEx");
            if (reason.code == error::accessDenied)
                explainDenial (key);
            else
                CuExplainRegistry (key.place, reason.code);
            return CuFail (
                10507,
                {R"(Fehler beim Erzeugen des Registry-Schlüssels "[*][*]" (Unterschlüssel "[*]" kann nicht erzeugt werden): [*])",
                 R"(Couldn't create registry key "[*][*]" (subkey "[*]" could not be created): [*])"},
                key.rootName, subkey, level.subkey, reason);
        }
        if (result == registry::Creation::created && created)
            created (CuFormat ("[*][*]", key.rootName, CuPathPiece {level.subkey}));
    }
    return true;
}

// The type of a value that may be missing.
bool queryType (const CwReg::KeyAndEntry& value, std::optional<std::uint32_t>& type)
{
    type = registry::valueType (value.place, value.entry);
    return type || lastError () == error::fileNotFound ||
           CuFail (10504, entryNotQueried, value.rootName, value.place.subkey, value.entry,
                   reasonAt (value, "RegQueryValueEx"));
}

bool isAccepted (std::uint32_t type, std::initializer_list<std::uint32_t> accepted)
{
    return accepted.size () == 0 ||
           std::ranges::any_of (accepted, [type] (std::uint32_t wanted)
                                { return wanted == type || (wanted == CwReg::Sz && type == CwReg::ExpandSz); });
}

bool refuseType (const CwReg::KeyAndEntry& value, std::uint32_t type, std::initializer_list<std::uint32_t> accepted)
{
    std::string names;
    for (std::uint32_t wanted : accepted)
        (names += names.empty () ? "" : ", ") += CwReg::TypeName (wanted);
    const CuText single {R"(Der Registry-Eintrag "[*][*]\[*]" ist vom Typ [*]; erwartet wird jedoch der Typ [*].)",
                         R"(Registry entry "[*][*]\[*]" is of type [*], while type [*] is expected.)"};
    const CuText several {
        R"(Der Registry-Eintrag "[*][*]\[*]" ist vom Typ [*]; erwartet wird jedoch einer der folgenden Typen: [*].)",
        R"(Registry entry "[*][*]\[*]" is of type [*], while one of the following types is expected: [*].)"};
    const bool isSingle = accepted.size () == 1;
    return CuFail (isSingle ? 10533 : 10534, isSingle ? single : several, value.rootName, value.place.subkey,
                   value.entry, CwReg::TypeName (type), names);
}
}

bool CwReg::SetValue (std::string_view path, Entry entry, std::string_view data, std::uint32_t type)
{
    const auto value = SplitEntryPath (path, entry);
    if (!value)
        return CuFail (
            10508,
            {R"(Fehler beim Setzen des Registry-Eintrags "[*]\[*]":)", R"(Couldn't set registry entry "[*]\[*]":)"},
            path, nameOf (entry));
    const auto write = [&] { return registry::writeValue (value->place, value->entry, type, data); };
    if (write ())
        return true;
    CuSysError reason ("RegSetValueEx");
    // Somebody else may have made the key a moment ago.
    if (reason.code == error::fileNotFound || !registry::canOpen (value->place))
    {
        if (!createLevels (*value, {}))
            return false;
        if (write ())
            return true;
        reason = CuSysError ("RegSetValueEx");
    }
    if (reason.code == error::accessDenied)
        return CuFail (10510, keyNotOpened, path, CuSysError (reason.code, "RegOpenKeyEx"));
    CuExplainRegistry (value->place, reason.code);
    return CuFail (10509,
                   {R"(Fehler beim Erzeugen des Registry-Eintrags "[*]\[*]": [*])",
                    R"(Couldn't create registry entry "[*]\[*]": [*])"},
                   path, nameOf (entry), reason);
}

bool CwReg::WriteValue (std::string_view path, Entry entry, const CwRegValue& value)
{
    return SetValue (path, entry, value.GetRawData (), value.Type ());
}

bool CwReg::SetUInt32 (std::string_view path, Entry entry, std::uint32_t number)
{
    return WriteValue (path, entry, CwRegValue::FromNumber (number));
}

bool CwReg::DeleteValue (std::string_view path, Entry entry)
{
    const auto value = SplitEntryPath (path, entry);
    std::optional<std::uint32_t> type;
    if (!value || !queryType (*value, type))
        return false;
    if (!type || registry::deleteValue (value->place, value->entry))
        return true;
    const CuSysError reason ("RegDeleteValue");
    if (reason.code == error::accessDenied)
        return CuFail (10518, keyNotOpened, path, CuSysError (reason.code, "RegOpenKeyEx"));
    CuExplainRegistry (value->place, reason.code);
    return CuFail (10517,
                   {R"(Fehler beim Löschen des Registry-Eintrags "[*]\[*]": [*])",
                    R"(Couldn't delete registry entry "[*]\[*]": [*])"},
                   path, nameOf (entry), reason);
}

std::optional<CwRegValue> CwReg::QueryValue (std::string_view path, Entry entry,
                                             std::initializer_list<std::uint32_t> accepted)
{
    const auto value = SplitEntryPath (path, entry);
    if (!value)
    {
        CuFail (10521,
                {R"(Fehler beim Auslesen des Registry-Eintrags "[*]\[*]":)",
                 R"(Couldn't read registry entry "[*]\[*]":)"},
                path, nameOf (entry));
        return std::nullopt;
    }
    const auto found = registry::readValue (value->place, value->entry);
    if (!found && lastError () != error::fileNotFound)
        CuFail (10524, entryNotQueried, value->rootName, value->place.subkey, value->entry,
                reasonAt (*value, "RegQueryValueEx"));
    else if (!found || (found->type == None && std::ranges::find (accepted, None) == accepted.end ()))
        CuFail (10542,
                {R"(Der Registry-Eintrag "[*][*]\[*]" existiert nicht.)", R"(Missing registry entry "[*][*]\[*]".)"},
                value->rootName, value->place.subkey, value->entry);
    else if (!isAccepted (found->type, accepted))
        refuseType (*value, found->type, accepted);
    else if (CwRegValue result; result.SetFromRaw (found->type, found->data))
        return result;
    else
        CuFail (0,
                {R"(Fehler beim Abfragen des Registry-Eintrags "[*]\[*]": [*])",
                 R"(Couldn't query registry entry "[*]\[*]": [*])"},
                path, nameOf (entry), "");
    return std::nullopt;
}

std::optional<CwRegValue> CwReg::QueryAnyValue (std::string_view path, Entry entry)
{
    std::optional<std::uint32_t> type;
    if (!ValueInfo (path, entry, type))
        return std::nullopt;
    return type == None ? QueryValue (path, entry, {None}) : QueryValue (path, entry);
}

std::optional<std::string> CwReg::GetString (std::string_view path, Entry entry)
{
    const auto value = QueryValue (path, entry, {Sz});
    return value ? std::optional (value->Text ()) : std::nullopt;
}

std::optional<std::uint32_t> CwReg::GetUInt32 (std::string_view path, Entry entry)
{
    const auto value = QueryValue (path, entry, {DWord});
    return value ? std::optional (static_cast<std::uint32_t> (value->Number ())) : std::nullopt;
}

std::optional<std::uint64_t> CwReg::GetNumber (std::string_view path, Entry entry)
{
    const auto value = QueryValue (path, entry, {DWord, DWordBigEndian, QWord});
    return value ? std::optional (value->Number ()) : std::nullopt;
}

std::optional<std::vector<std::string>> CwReg::GetMultiString (std::string_view path, Entry entry)
{
    const auto value = QueryValue (path, entry, {MultiSz});
    return value ? std::optional (value->MultiString ()) : std::nullopt;
}

bool CwReg::ValueInfo (std::string_view path, Entry entry, std::optional<std::uint32_t>& type)
{
    type.reset ();
    const auto value = SplitEntryPath (path, entry);
    if (!value)
        return CuFail (10538, entryNotExamined, path, nameOf (entry));
    type = registry::valueType (value->place, value->entry);
    return true;
}

bool CwReg::ValueExists (std::string_view path, Entry entry, bool& exists, std::optional<std::uint32_t> type)
{
    exists = false;
    const auto value = SplitEntryPath (path, entry);
    if (!value)
        return CuFail (10503, entryNotExamined, path, nameOf (entry));
    std::optional<std::uint32_t> found;
    if (!queryType (*value, found))
        return false;
    exists = found && (!type || type == found);
    return true;
}

bool CwReg::KeyExists (std::string_view path, bool& exists)
{
    exists = false;
    const auto key = OpenRoot (path);
    if (!key)
        return false;
    exists = registry::canOpen (key->place);
    return exists || lastError () == error::fileNotFound ||
           CuFail (10502, keyNotOpened, path, reasonAt (*key, "RegOpenKeyEx"));
}

bool CwReg::CreateKey (std::string_view path, const std::function<void (std::string_view)>& created)
{
    const auto key = OpenRoot (path);
    if (!key)
        return CuFail (10506, keyNotCreated, path);
    return createLevels (*key, created);
}

bool CwReg::CopyKey (std::string_view source, std::string_view target)
{
    const auto to = OpenRoot (target);
    if (!to)
        return CuFail (10506, keyNotCreated, target);
    const auto from = OpenRoot (source);
    if (!from)
        return false;
    if (!registry::canOpen (from->place))
        return CuFail (10527, keyNotOpened, source, CuSysError ("RegOpenKeyEx"));
    return registry::copyKey (from->place, to->place) ||
           CuFail (10527,
                   {R"(Fehler beim Kopieren des Registry-Schlüssels "[*]" nach "[*]": [*])",
                    R"(Couldn't copy the registry key "[*]" to "[*]": [*])"},
                   source, target, CuSysError ("SHCopyKey"));
}

bool CwReg::DeleteKey (std::string_view path)
{
    bool exists;
    if (!KeyExists (path, exists))
        return false;
    if (!exists)
        return true;
    const auto key = OpenRoot (path);
    return (key && registry::deleteKey (key->place)) ||
           CuFail (10515,
                   {R"(Fehler beim Löschen des Registry-Schlüssels "[*]": [*])",
                    R"(Couldn't delete registry key "[*]": [*])"},
                   key && !key->place.subkey.empty () ? key->place.subkey : path, CuSysError ("RegDeleteKey"));
}

std::optional<std::uint64_t> CwReg::GetKeyLastWrite (std::string_view path)
{
    bool exists;
    if (!KeyExists (path, exists))
        return std::nullopt;
    const auto key = exists ? OpenRoot (path) : std::nullopt;
    const auto time = key ? registry::lastWrite (key->place) : std::nullopt;
    if (!exists)
        CuFail (10559,
                {R"(Der angegebene Registry-Schlüssel "[*]" existiert nicht.)",
                 R"(The given registry key "[*]" does not exist.)"},
                path);
    else if (!time)
        CuFail (10559,
                {R"(Ein Attribut des Registry-Schlüssels "[*]" konnte nicht ermittelt werden: [*])",
                 R"(An attribute of the registry key "[*]" could not be determined: [*])"},
                path, CuSysError ("RegQueryInfoKey"));
    return time;
}

bool CuRegSetStr (std::string_view path, CwReg::Entry entry, std::string_view text)
{
    return CwReg::WriteValue (path, entry, CwRegValue::FromText (text));
}

bool CuRegSetStr (std::string_view entryPath, std::string_view text)
{
    return CuRegSetStr (entryPath, std::nullopt, text);
}

std::optional<std::string> CuRegGetStr (std::string_view entryPath)
{
    return CwReg::GetString (entryPath);
}

bool CwRegEnum::OpenValues (std::string_view path)
{
    path_ = path;
    CloseValues ();
    valueNumber_ = 0;
    bool exists;
    if (!CwReg::KeyExists (path, exists))
        return false;
    if (!exists)
        return CuFail (10529, keyWithoutList, path);
    const auto key = CwReg::OpenRoot (path);
    if (!key)
        return false;
    values_ = registry::ValueNames::of (key->place);
    return values_ || CuFail (10530, keyNotOpened, path, CuSysError ("RegOpenKeyEx"));
}

bool CwRegEnum::NextValue (std::optional<std::string>& name)
{
    name.reset ();
    if (!values_)
        return true;
    name = values_->next ();
    ++valueNumber_;
    if (name)
        return true;
    const CuSysError reason ("RegEnumValue");
    const unsigned number = std::exchange (valueNumber_, 0);
    return reason.code == error::noMoreItems ||
           CuFail (10532,
                   {R"(Fehler beim Abfragen des [*]. Eintrags von Registry-Schlüssel "[*]": [*])",
                    R"(Couldn't query entry #[*] of registry key "[*]": [*])"},
                   number, path_, reason);
}

bool CwRegEnum::OpenSubkeys (std::string_view path)
{
    path_ = path;
    Close ();
    nextSubkey_ = 0;
    bool exists;
    if (!CwReg::KeyExists (path, exists))
        return false;
    if (!exists)
        return CuFail (10525, keyWithoutList, path);
    const auto key = CwReg::OpenRoot (path);
    auto names = key ? registry::subkeys (key->place) : std::nullopt;
    if (!names)
        return CuFail (10526, keyNotOpened, path, CuSysError ("RegOpenKeyEx"));
    subkeys_ = std::move (*names);
    return true;
}

std::optional<std::string> CwRegEnum::NextSubkey ()
{
    if (nextSubkey_ < subkeys_.size ())
        return subkeys_[nextSubkey_++];
    nextSubkey_ = 0;
    return std::nullopt;
}
