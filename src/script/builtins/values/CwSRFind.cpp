#include "script/builtins/values/CwSRFind.h"

#include "base/CuFail.h"
#include "base/CuStr.h"

#include <algorithm>
#include <initializer_list>

namespace
{
const CwSObjectKind kind (CwSType::RFind, [] () -> CwSRefVar* { return new CwSRFind; });

constexpr int wrongType = 15904;

// Whether a value from a file has an accepted type; the registry reports the same by itself.
bool checkType (int id, const CwRegValue& value, std::initializer_list<std::uint32_t> accepted, std::string_view name)
{
    return std::ranges::find (accepted, value.Type ()) != accepted.end () ||
           CuFail (id,
                   {"Dieser Befehl kann nur auf Registry-Werte vom Typ [*] angewendet werden.",
                    "This statement can be executed on registry values of type [*] only."},
                   name);
}

bool failContent (const CuText& text)
{
    return CuFail (15972, text);
}
}

CwSRFind::File::File (CwRegTree tree) : keys (std::move (tree))
{
    for (std::size_t i = 0; i < keys.size (); ++i)
        places[CwReg::ParseKeyPath (keys[i].name)].push_back (i);
}

void CwSRFind::Reset () noexcept
{
    enumerator_ = {};
    isKeySearch_ = false;
    name_.reset ();
    key_ = entry_ = none;
}

void CwSRFind::Unload ()
{
    Reset ();
    file_.reset ();
}

bool CwSRFind::SetEntry (std::size_t entry) noexcept
{
    entry_ = entry < Key ().entries.size () ? entry : none;
    return entry_ != none;
}

std::span<const std::size_t> CwSRFind::FindKeys (std::string_view path) const
{
    const auto found = file_->places.find (CwReg::ParseKeyPath (path));
    return found == file_->places.end () ? std::span<const std::size_t> () : found->second;
}

std::optional<bool> CwSRFind::FindFirst (std::string_view key, bool keys)
{
    Reset ();
    isKeySearch_ = keys;
    if (file_)
    {
        const auto places = FindKeys (key);
        if (keys && key.empty () && !file_->keys.empty ())
            key_ = 0;
        else if (!places.empty ())
            key_ = places.front ();
        return key_ != none && (keys || SetEntry (0));
    }
    path_ = key;
    if (!(keys ? enumerator_.OpenSubkeys (path_) : enumerator_.OpenValues (path_)))
        return std::nullopt;
    if (keys)
        name_ = enumerator_.NextSubkey ();
    else if (!enumerator_.NextValue (name_))
        return std::nullopt;
    return name_.has_value ();
}

std::optional<bool> CwSRFind::FindEntry (std::string_view key, std::string_view entry)
{
    Reset ();
    if (!file_)
    {
        bool exists = false;
        if (!CwReg::ValueExists (key, entry, exists))
            return std::nullopt;
        path_ = key;
        if (exists)
            name_ = entry;
        return exists;
    }
    for (const std::size_t at : FindKeys (key))
    {
        const auto& entries = file_->keys[at].entries;
        const auto found = std::ranges::find_if (entries, [&] (const CwRegFileEntry& each)
                                                 { return CuStrIEqual (each.name, entry); });
        if (found == entries.end ())
            continue;
        key_ = at;
        entry_ = static_cast<std::size_t> (found - entries.begin ());
        return true;
    }
    return false;
}

bool CwSRFind::FindFirstEntryInKey (const CwSRFind& other)
{
    // The other object may be this one.
    const std::size_t key = other.file_ && other.isKeySearch_ ? other.key_ : none;
    file_ = other.file_ ? other.file_ : std::make_shared<const File> ();
    withPlaceholders_ = other.withPlaceholders_;
    withDeleteCommands_ = other.withDeleteCommands_;
    Reset ();
    key_ = key;
    return key_ != none && SetEntry (0);
}

std::optional<bool> CwSRFind::FindNext ()
{
    if (!CheckActive (false))
        return std::nullopt;
    if (file_ && isKeySearch_)
        key_ = key_ + 1 < file_->keys.size () ? key_ + 1 : none;
    else if (file_)
        SetEntry (entry_ + 1);
    else if (isKeySearch_)
        name_ = enumerator_.NextSubkey ();
    else if (!enumerator_.NextValue (name_))
    {
        name_.reset ();
        return std::nullopt;
    }
    return HasCurrent ();
}

bool CwSRFind::LoadFile (std::string_view path, const LoadOptions& options)
{
    Reset ();
    file_ = std::make_shared<const File> ();
    withPlaceholders_ = options.withPlaceholders;
    withDeleteCommands_ = options.keepDeleteCommands;
    auto tree = CwReg::ReadRegFile (path, {.tolerant = options.withPlaceholders,
                                           .mergeKeys = true,
                                           .asInFile = true,
                                           .variables = &options.variables,
                                           .sources = options.sources,
                                           .progress = options.progress});
    if (!tree)
        return false;
    if (!options.keepDeleteCommands)
        CwReg::PruneTree (*tree);
    file_ = std::make_shared<const File> (std::move (*tree));
    return true;
}

bool CwSRFind::HasCurrent () const noexcept
{
    return file_ ? (isKeySearch_ ? key_ : entry_) != none : name_.has_value ();
}

bool CwSRFind::CheckActive (bool entriesOnly) const
{
    if (!HasCurrent ())
        return CuFail (15907,
                       {"Die Funktion kann nur nach einem erfolgreichen Aufruf von FindFirst...() oder "
                        "FindNext() verwendet werden",
                        "Function can be called only after a successful call to FindFirst...() or FindNext()"});
    return !entriesOnly || !isKeySearch_ ||
           CuFail (15908, {"Die Funktion kann nur während der Suche nach Einträgen verwendet werden.",
                           "This function can be called only while searching for entries."});
}

std::optional<std::string> CwSRFind::GetName () const
{
    if (!CheckActive (false))
        return std::nullopt;
    return !file_ ? *name_ : isKeySearch_ ? Key ().name : Entry ().name;
}

std::optional<std::int64_t> CwSRFind::GetType () const
{
    if (!CheckActive (true))
        return std::nullopt;
    if (file_)
        return Entry ().value.Type ();
    std::optional<std::uint32_t> found;
    if (!CwReg::ValueInfo (path_, *name_, found))
        return std::nullopt;
    return found.value_or (CwReg::None);
}

bool CwSRFind::IsAtPlaceHolder () const noexcept
{
    return file_ && withPlaceholders_ && !isKeySearch_ && entry_ != none && Entry ().placeholder;
}

std::optional<CwRegValue> CwSRFind::GetValue () const
{
    if (!CheckActive (true))
        return std::nullopt;
    if (IsAtPlaceHolder ())
    {
        CuFail (wrongType,
                {"Dem Eintrag \"[*]\" ist in der Datei nur ein Platzhalter zugewiesen, sein Wert kann daher nicht "
                 "abgefragt werden.",
                 "The file only assigns a placeholder to the entry \"[*]\", the entry's value cannot be retrieved."},
                Entry ().name);
        return std::nullopt;
    }
    if (file_)
        return Entry ().value;
    return CwReg::QueryAnyValue (path_, *name_);
}

std::optional<std::string> CwSRFind::GetS () const
{
    if (!file_)
        return CheckActive (true) ? CwReg::GetString (path_, *name_) : std::nullopt;
    const std::optional<CwRegValue> value = GetValue ();
    if (!value)
        return std::nullopt;
    if (value->Type () == CwReg::Sz || value->Type () == CwReg::ExpandSz)
        return value->Text ();
    CuFail (15905,
            {"Dieser Befehl kann nur auf Registry-Werte vom Typ [*] oder [*] angewendet werden.",
             "This statement can be executed on registry values of type [*] or [*] only."},
            CwReg::TypeName (CwReg::Sz), CwReg::TypeName (CwReg::ExpandSz));
    return std::nullopt;
}

std::optional<std::int64_t> CwSRFind::GetDW () const
{
    if (!file_)
    {
        const auto number = CheckActive (true) ? CwReg::GetNumber (path_, *name_) : std::nullopt;
        return number ? std::optional (static_cast<std::int64_t> (*number)) : std::nullopt;
    }
    const std::optional<CwRegValue> value = GetValue ();
    if (!value || !checkType (wrongType, *value, {CwReg::DWord, CwReg::DWordBigEndian, CwReg::QWord},
                              CwReg::TypeName (CwReg::DWord)))
        return std::nullopt;
    return static_cast<std::int64_t> (value->Number ());
}

std::optional<CwRegValue::Texts> CwSRFind::GetMS () const
{
    if (!file_)
        return CheckActive (true) ? CwReg::GetMultiString (path_, *name_) : std::nullopt;
    const std::optional<CwRegValue> value = GetValue ();
    if (!value || !checkType (15906, *value, {CwReg::MultiSz}, CwReg::TypeName (CwReg::MultiSz)))
        return std::nullopt;
    return value->MultiString ();
}

std::optional<std::string> CwSRFind::GetPlaceHolder () const
{
    if (!CheckActive (true))
        return std::nullopt;
    if (file_ && withPlaceholders_)
        return Entry ().placeholder.value_or (std::string ());
    failContent (
        {"Die Funktion kann nur für ein Objekt aufgerufen werden, das eine mit Platzhaltern eingelesene Datei "
         "enthält.",
         "This function can only be called for an object which contains a file that was read including "
         "placeholders."});
    return std::nullopt;
}

std::optional<bool> CwSRFind::DeleteCmd () const
{
    if (!CheckActive (false))
        return std::nullopt;
    if (file_ && withDeleteCommands_)
        return isKeySearch_ ? Key ().deleted : Entry ().deleted;
    failContent (
        {"Die Funktion kann nur für ein Objekt aufgerufen werden, das eine mit Löschbefehlen eingelesene Datei "
         "enthält.",
         "This function can only be called for an object which contains a file that was read including delete "
         "commands."});
    return std::nullopt;
}
