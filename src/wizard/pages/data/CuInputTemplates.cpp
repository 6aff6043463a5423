#include "wizard/pages/data/CuInputTemplates.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"
#include "settings/CwReg.h"

#include <algorithm>

namespace
{
constexpr char separator = '|', escape = '\\';
constexpr char isNull = '1', isNotNull = '0', isEnciphered = 'C'; // the last one behind the others

std::string textOf (const CuDataVarList& values, const CuInputTemplates::Names& passwords)
{
    std::vector<std::string> items {"(4)"};
    for (const auto& [name, value] : values)
    {
        const bool isSecret = passwords.contains (name);
        items.push_back (name);
        items.push_back (isSecret
                             ? CuCrypt::EncryptString (value.value, CuBuiltinKey (CuKey::Account), CuEnvelope::With)
                             : value.value);
        items.emplace_back (1, value.isNull ? isNull : isNotNull);
        if (isSecret)
            items.back () += isEnciphered;
        items.push_back (isSecret ? "" : value.extended.value_or (""));
    }
    return CuJoinEscaped (items, separator, escape);
}

// Older versions kept less of each value: pairs without a mark, or no extended text.
std::optional<CuDataVarList> valuesOf (std::string_view text, CuInputTemplates::Names& passwords)
{
    const std::vector<std::string> items = CuSplitEscaped (text, separator, escape, true);
    std::size_t size = 2, first = 0;
    for (const std::size_t marked : {3, 4})
        if (!items.empty () && items[0] == CuFormat ("([*])", marked) && (items.size () - 1) % marked == 0)
        {
            size = marked;
            first = 1;
        }
    if (items.empty () || (items.size () - first) % size != 0)
        return std::nullopt;

    CuDataVarList values;
    for (std::size_t i = first; i < items.size (); i += size)
    {
        CwDataVar value {.value = items[i + 1]};
        const std::string_view flags = size > 2 ? std::string_view (items[i + 2]) : "";
        value.isNull = flags.starts_with (isNull);
        if (flags.ends_with (isEnciphered))
        {
            value.value = CuCrypt::DecryptString (value.value, CuBuiltinKey (CuKey::Account)).value_or ("");
            passwords.insert (items[i]);
        }
        if (size == 4)
            value.extended = items[i + 3];
        values.Set (items[i], std::move (value));
    }
    return values;
}
}

void CuInputTemplates::Load ()
{
    const CuMsgSuppress quiet;
    templates_.clear ();
    CwRegEnum entries;
    std::optional<std::string> name;
    if (!entries.OpenValues (key_))
        return;
    while (entries.NextValue (name) && name)
        if (const auto text = CwReg::GetString (key_, *name))
            if (auto values = valuesOf (*text, passwords_))
                templates_.push_back ({*name, std::move (*values), text});
}

bool CuInputTemplates::Save (const std::vector<std::string>& passwords)
{
    passwords_.insert (passwords.begin (), passwords.end ());
    const auto isOutdated = [&] (const Template& one)
    {
        const CuMsgSuppress quiet;
        return one.kept && CwReg::GetString (key_, one.name) != one.kept;
    };
    for (Template& one : templates_)
    {
        if (isOutdated (one)) // by another wizard
            continue;
        std::string text = textOf (one.values, passwords_);
        if (!CuRegSetStr (key_, one.name, text))
            return false;
        one.kept = std::move (text);
    }
    return std::ranges::all_of (removed_, [&] (const std::string& name)
                                { return Find (name) || CwReg::DeleteValue (key_, name); });
}

const CuInputTemplates::Template* CuInputTemplates::Find (std::string_view name) const
{
    const auto found = std::ranges::find_if (templates_, [&] (auto& one) { return CuStrIEqual (one.name, name); });
    return found == templates_.end () ? nullptr : &*found;
}

void CuInputTemplates::Keep (std::string_view name, CuDataVarList values)
{
    const auto known = std::ranges::find_if (templates_, [&] (auto& one) { return CuStrIEqual (one.name, name); });
    if (known != templates_.end ())
        *known = {std::move (known->name), std::move (values), {}};
    else
        templates_.insert (templates_.begin (), {std::string (name), std::move (values), {}});
}

void CuInputTemplates::Remove (std::string_view name)
{
    std::erase_if (templates_, [&] (auto& one) { return CuStrIEqual (one.name, name); });
    removed_.emplace_back (name);
}

void CuInputTemplates::Sort ()
{
    std::ranges::stable_sort (templates_, CuNameLess (), &Template::name);
}
