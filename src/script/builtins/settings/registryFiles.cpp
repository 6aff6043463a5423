// Registry files: made from the registry or from the values of a script, and carried out.
#include "base/CuFail.h"
#include "script/builtins/common.h"
#include "script/builtins/files/Progress.h"
#include "script/engine/CwScriptMappingCB.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSDynStruct.h"
#include "script/value/CwSRegValue.h"
#include "settings/CwCfgFile.h"
#include "settings/CwRegFile.h"

#include <algorithm>
#include <unordered_map>

namespace
{
enum StoreFlags : std::uint32_t
{
    RegeditForm = 1,
    ReplaceKeys = 4,
    ReplaceEntries = 8
};

unsigned lineFlags (std::int64_t flags)
{
    return (flags & RegeditForm ? CwReg::RegeditFormat : 0u) | (flags & ReplaceKeys ? CwReg::VariablesInKeys : 0u) |
           (flags & ReplaceEntries ? CwReg::VariablesInEntries : 0u);
}

CuNameValueList variablesOf (const CwSCall& call, std::size_t i)
{
    return call.Has (i) ? call[i].Get<CwSMap> ().ToNameValueList () : CuNameValueList ();
}

// Adds the lines that `write` makes to the script's list, all or none. One that is still empty becomes a registry file
// of its own. Behind the flags, the call may bring variables.
template <class Write>
bool store (CwSCall& call, std::size_t list, std::size_t flagsPlace, Write write)
{
    const auto flags = call.UInt32 (flagsPlace, RegeditForm);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const CuNameValueList named = variablesOf (call, flagsPlace + 1);
    const CuStuff::VariableValues variables (named, true, CwReg::VariableMarker);
    CwReg::Lines lines;
    if (!write (lines, lineFlags (*flags), variables, CwSProgress (call, *flags)))
        return false;
    CwSList& texts = call[list].Get<CwSList> ();
    if (texts.GetCount () == 0)
        texts.AddString (CwReg::RegFileHeader (*flags & RegeditForm));
    for (const std::string& line : lines)
        texts.AddString (line);
    return true;
}

// Registry lists and mappings are configuration files.
bool readCommands (const std::string& file, CwReg::Lines& commands)
{
    CwCfgFile config;
    const bool isRead = config.OpenFile (file);
    commands = config.ListItems ("Commands");
    return isRead;
}

bool exportItem (const CwReg::ListItem& item, CwReg::Lines& lines, unsigned flags,
                 const CuStuff::VariableValues& variables, const CwReg::ShowProgress& progress)
{
    const bool isEntry = item.kind == CwReg::ListItem::Kind::Entry;
    bool exists = true;
    if (item.optional &&
        !(isEntry ? CwReg::ValueExists (item.key, item.entry, exists) : CwReg::KeyExists (item.key, exists)))
        return false;
    if (!exists)
        return true;
    if (isEntry)
        return CwReg::FormatKeyLines (item.key, item.entry, lines, flags | CwReg::WithKeyLine, &variables);
    const bool recursive = item.kind == CwReg::ListItem::Kind::KeyWithSubkeys;
    return CwReg::ExportKey (item.key, lines, flags | (recursive ? CwReg::Recursive : 0u), &variables, progress);
}

// What FormatRegValue has collected since it last gave the lines of a file.
struct CollectedKeys : CwSState
{
    std::unordered_map<std::string, CwRegFileKey, CuNameHash, CuNameEqual> keys;
};

std::uint32_t typeFor (const CwSValue& value)
{
    switch (value.GetEffectiveType ())
    {
    case CwSType::Integer: return CwReg::DWord;
    case CwSType::Binary: return CwReg::Binary;
    case CwSType::List: return CwReg::MultiSz;
    default: return CwReg::Sz;
    }
}

// Each element as its text: numbers and dates have one too.
bool toTexts (CwSValue& value)
{
    value.UnwrapAll ();
    if (!value.Is (CwSType::List))
        return CwSValue::ConvertToType (ConvParseText, value, CwSTypeDesc::InitList (CwSType::String));
    CwSValue texts;
    CwSList& list = texts.Create<CwSMultiSz> ();
    for (CwSValue element : value.Get<CwSList> ().Values ())
    {
        if (!CwSValue::ConvertToType (0, element, CwSType::String))
            return false;
        list.AddElement (std::move (element));
    }
    value = std::move (texts);
    return true;
}

bool toRegValue (CwSValue value, std::uint32_t type, CwRegValue& result)
{
    const auto convert = [&] (CwSTypeDesc wanted) { return CwSValue::ConvertToType (ConvParseText, value, wanted); };
    switch (type)
    {
    case CwReg::Sz:
    case CwReg::ExpandSz:
        if (!convert (CwSType::String))
            return false;
        result = CwRegValue::FromText (value.GetString (), type);
        return true;
    case CwReg::DWord:
    case CwReg::DWordBigEndian:
    case CwReg::QWord:
    {
        if (!convert (CwSType::Integer))
            return false;
        const std::int64_t number = value.GetInteger ();
        if (type != CwReg::QWord && !(number < 0 ? CheckInt32Range (number) : CheckUInt32Range (number)))
            return false;
        result = CwRegValue::FromNumber (
            type == CwReg::QWord ? static_cast<std::uint64_t> (number) : static_cast<std::uint32_t> (number), type);
        return true;
    }
    case CwReg::MultiSz:
        if (!toTexts (value))
            return false;
        result = CwSToMultiString (value.Get<CwSList> ());
        return true;
    default:
        if (!convert (CwSType::Binary))
            return false;
        result = CwRegValue::FromBytes (value.Get<CwSBinary> ().Data (), type);
        return true;
    }
}

// The lines of a file with all that was collected, which is forgotten.
CwReg::Lines takeCollected (CollectedKeys& collected)
{
    CwRegTree tree;
    for (auto& [name, key] : collected.keys)
        tree.push_back (std::move (key));
    collected.keys.clear ();
    CwReg::SortTree (tree);

    CwReg::Lines lines {CwReg::regedit5Header};
    constexpr unsigned format = CwReg::RegeditFormat | CwReg::WideTexts;
    for (const CwRegFileKey& key : tree)
    {
        unsigned flags = format | CwReg::WithKeyLine;
        if (key.deleted)
        {
            CwReg::FormatKeyLines (key.name, {}, lines, flags | CwReg::Deletion);
            continue;
        }
        for (const CwRegFileEntry& entry : key.entries)
        {
            CwReg::FormatKeyLines (key.name, entry.name, lines, flags | (entry.deleted ? CwReg::Deletion : 0u),
                                   nullptr, &entry.value, entry.placeholder);
            flags = format;
        }
    }
    return lines;
}
}

// With a key, collects what a registry file shall say; without one, gives its lines. A key alone is to be deleted, and
// so is an entry without value and placeholder.
bool Func_FormatRegValue (CwSCall& call)
{
    const auto type = call.UInt32 (3);
    if (!type || call.checkOnly)
        return type.has_value ();
    auto& collected = call.engine->State<CollectedKeys> ();
    const std::string key (call.Text (0));
    if (key.empty ())
        return CwSReturnTexts (call, takeCollected (collected));

    CwRegFileEntry entry {.name = std::string (call.Text (1))};
    const bool hasPlaceholder = !call.Text (4).empty ();
    if (hasPlaceholder)
        entry.placeholder = call.Text (4);
    entry.deleted = !call.Has (2) && !hasPlaceholder;
    if (call.Has (2))
    {
        CwSValue value = call[2];
        value.UnwrapAll ();
        if (!toRegValue (value, *type ? static_cast<std::uint32_t> (*type) : typeFor (value), entry.value))
            return false;
    }
    else if (hasPlaceholder && *type == 0)
        return CuFail (14761,
                       {"Bei einem Platzhalter muss entweder ein Wert oder ein gültiger Registry-Typ angegeben "
                        "werden.",
                        "In case of a placeholder you must specify either a value, or a valid registry type."});
    else
        entry.value = CwRegValue::FromBytes ({}, static_cast<std::uint32_t> (*type));

    CwRegFileKey& known = collected.keys[key];
    known.name = key;
    if (entry.name.empty () && entry.deleted)
        known.deleted = true;
    else
        known.entries.push_back (std::move (entry));
    return true;
}

bool Func_StoreRegEntry (CwSCall& call)
{
    return store (call, 2, 3,
                  [&] (auto& lines, unsigned flags, auto& variables, const auto&) {
                      return CwReg::FormatKeyLines (call.Text (0), call.Text (1), lines, flags | CwReg::WithKeyLine,
                                                    &variables);
                  });
}

bool Func_StoreRegKey (CwSCall& call)
{
    const unsigned recursive = call.Bool (2) ? CwReg::Recursive : 0u;
    return store (call, 1, 3,
                  [&] (auto& lines, unsigned flags, auto& variables, const auto& progress)
                  { return CwReg::ExportKey (call.Text (0), lines, flags | recursive, &variables, progress); });
}

bool Func_StoreRegList (CwSCall& call)
{
    const std::string file = CwSPath (call, 0);
    return store (call, 1, 2,
                  [&] (auto& lines, unsigned flags, auto& variables, const auto& progress)
                  {
                      CwReg::Lines commands;
                      std::vector<CwReg::ListItem> items;
                      return readCommands (file, commands) && CwReg::ReadRegList (commands, file, items) &&
                             std::ranges::all_of (items, [&] (const CwReg::ListItem& item)
                                                  { return exportItem (item, lines, flags, variables, progress); });
                  });
}

bool Func_RestoreRegFile (CwSCall& call)
{
    const std::string file = CwSPath (call, 0), mapping = CwSPath (call, 3);
    const auto sources = call.UInt32 (1);
    if (!sources || call.checkOnly)
        return sources.has_value ();
    const CuNameValueList variables = variablesOf (call, 2);
    const bool withoutDeletions = call.Bool (5);
    auto tree = CwReg::ReadRegFile (file, {.variables = &variables, .sources = static_cast<unsigned> (*sources)});
    if (!tree)
        return false;
    if (mapping.empty ())
    {
        if (withoutDeletions)
            CwReg::PruneTree (*tree);
        return CwReg::WriteTree (*tree);
    }

    CwSValue argument = call.Has (4) ? call[4] : CwSValue::Default (CwSType::DynStruct);
    CwReg::Lines lines;
    std::vector<CwRegMapCmd> commands;
    return readCommands (mapping, lines) && CwReg::ReadMapping (lines, mapping, commands) &&
           CwReg::ApplyMapping (*tree, commands, withoutDeletions,
                                CwScriptMappingCB (*call.engine, std::move (argument))) &&
           CwReg::ApplyMappingCommands (commands, CwReg::MappingPhase::Delete) && CwReg::WriteTree (*tree) &&
           CwReg::ApplyMappingCommands (commands, CwReg::MappingPhase::Create);
}
