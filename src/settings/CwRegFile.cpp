#include "settings/CwRegFile.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuStr.h"

#include <algorithm>

void CwReg::SortTree (CwRegTree& tree)
{
    const auto sort = [] (auto& list)
    {
        std::ranges::stable_sort (list, [] (const auto& a, const auto& b)
                                  { return a.deleted != b.deleted ? a.deleted : CuStrICmp (a.name, b.name) < 0; });
    };
    sort (tree);
    for (CwRegFileKey& key : tree)
        sort (key.entries);
}

void CwReg::PruneTree (CwRegTree& tree)
{
    std::erase_if (tree, [] (const CwRegFileKey& key) { return key.deleted; });
    for (CwRegFileKey& key : tree)
        std::erase_if (key.entries, [] (const CwRegFileEntry& entry) { return entry.deleted; });
}

namespace
{
bool writeEntry (const std::string& key, const CwRegFileEntry& entry)
{
    if (entry.deleted)
        return CwReg::DeleteValue (key, entry.name);
    if (!entry.placeholder)
        return CwReg::WriteValue (key, entry.name, entry.value);
    return CuFail (
        10520,
        {R"(Dem Eintrag "[*]\[*]" ist kein Wert zugewiesen, sondern nur ein Platzhalter; der Eintrag kann nicht geschrieben werden.)",
         R"(The entry "[*]\[*]" is not assigned a value, but only a placeholder; the entry cannot be written.)"},
        key, entry.name);
}

bool writeKey (const CwRegFileKey& key)
{
    if (key.deleted)
        return CwReg::DeleteKey (key.name);
    if (key.entries.empty ())
        return CwReg::CreateKey (key.name);

    // In the order of the file: the registry lists values in the order in which they were made.
    std::vector<const CwRegFileEntry*> entries;
    for (const CwRegFileEntry& entry : key.entries)
        entries.push_back (&entry);
    std::ranges::stable_sort (
        entries, {}, [] (const CwRegFileEntry* entry) { return std::pair (!entry->deleted, entry->position); });
    return std::ranges::all_of (entries, [&] (const CwRegFileEntry* entry) { return writeEntry (key.name, *entry); });
}
}

bool CwReg::WriteTree (const CwRegTree& tree)
{
    platform::registry::WriteBurst burst;
    return std::ranges::all_of (tree, writeKey) &&
           (burst.finish () || CuFail (10520, "[*]", CuSysError ("RegSetValueEx")));
}

bool CwReg::ReadRegList (const Lines& section, std::string_view file, std::vector<ListItem>& items)
{
    for (const std::string& line : section)
    {
        std::string_view rest = line;
        const auto takeCommand = [&]
        {
            const char command = rest.empty () ? '\0' : CuToUpper (rest.front ());
            rest = CuSkipBlanks (rest.substr (std::min<std::size_t> (1, rest.size ())));
            return command;
        };
        ListItem item {};
        char command = takeCommand ();
        if (command == 'O')
        {
            item.optional = true;
            command = takeCommand ();
        }
        item.key = rest;
        switch (command)
        {
        case 'K': item.kind = ListItem::Kind::Key; break;
        case 'R': item.kind = ListItem::Kind::KeyWithSubkeys; break;
        case 'E':
        {
            const std::size_t end = rest.rfind ('\\');
            if (end == std::string_view::npos)
                return CuFail (10557,
                               {R"(Fehlender Eintragsname bei "[*]" in der Registry-List "[*]".)",
                                R"(Missing entry name at "[*]" in Registry list "[*]".)"},
                               line, file);
            item.kind = ListItem::Kind::Entry;
            item.key = rest.substr (0, end);
            item.entry = rest.substr (end + 1);
            break;
        }
        default:
            return CuFail (10557,
                           {R"(Unbekanntes Kommando "[*]" in der Registry-Liste "[*]".)",
                            R"(Unknown command "[*]" in Registry list "[*]".)"},
                           command, file);
        }
        items.push_back (std::move (item));
    }
    return true;
}
