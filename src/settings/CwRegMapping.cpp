#include "settings/CwRegMapping.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"

#include <algorithm>

namespace
{
using Kind = CwRegMapCmd::Kind;

struct CommandForm
{
    std::string_view name;
    std::size_t fields; // the name is one
    Kind kind;
};

constexpr CommandForm commandForms[] = {
    {"RK", 3, Kind::RenameKeys},    {"IK", 2, Kind::IgnoreKeys},      {"RE", 5, Kind::RenameEntries},
    {"IE", 3, Kind::IgnoreEntries}, {"CK", 2, Kind::CreateKey},       {"DK", 2, Kind::DeleteKey},
    {"CE", 5, Kind::CreateEntry},   {"CEX", 5, Kind::CreateEntry},    {"DE", 3, Kind::DeleteEntry},
    {"CK", 5, Kind::AskAboutKeys},  {"CE", 7, Kind::AskAboutEntries},
};

bool readHexValue (std::string_view type, std::string_view digits, bool wide, CwRegValue& value)
{
    std::string bytes;
    if (digits.size () % 2 != 0 || digits.find_first_not_of ("0123456789ABCDEFabcdef") != std::string_view::npos)
        return CuFail (0, {"Ungültige Hex-Konstante.", "Invalid hexadecimal constant."});
    for (std::size_t i = 0; i < digits.size (); i += 2)
        bytes += static_cast<char> (CuStrToInt64 (digits.substr (i, 2), nullptr, 16));
    return value.SetFromRaw (static_cast<std::uint32_t> (CuStrToInt64 (type)), bytes, wide);
}

bool readCommand (std::string_view line, CwRegMapCmd& command)
{
    const std::vector<std::string> fields = CuSplitEscaped (line, '|', '\\');
    const std::string name = CuStrUpperCopy (fields[0]);
    const auto form = std::ranges::find_if (commandForms, [&] (const CommandForm& known)
                                            { return known.name == name && known.fields == fields.size (); });
    const auto refuse = [] { return CuFail (0, {"Ungültiger Befehl.", "Invalid command."}); };
    if (form == std::end (commandForms))
        return refuse ();

    command.kind = form->kind;
    command.key = fields[1];
    std::size_t mode = 0;
    switch (command.kind)
    {
    case Kind::RenameKeys: command.newKey = fields[2]; return true;
    case Kind::RenameEntries:
        command.entry = fields[2];
        command.newKey = fields[3];
        command.newEntry = fields[4];
        return true;
    case Kind::IgnoreEntries:
    case Kind::DeleteEntry: command.entry = fields[2]; return true;
    case Kind::CreateEntry:
        command.entry = fields[2];
        return readHexValue (fields[3], fields[4], name == "CEX", command.value);
    case Kind::AskAboutKeys: mode = 3; break;
    case Kind::AskAboutEntries:
        command.entry = fields[2];
        mode = 4;
        break;
    default: return true;
    }
    command.function = fields[mode - 1];
    command.mode = fields[mode].size () == 1 ? CuToUpper (fields[mode][0]) : '\0';
    command.renameTexts.assign (fields.begin () + static_cast<std::ptrdiff_t> (mode) + 1, fields.end ());
    return std::string_view ("NRI").find (command.mode) != std::string_view::npos || refuse ();
}

// Whether a name is that of the key or of one below it.
bool isWithin (std::string_view name, std::string_view key)
{
    return CuStartsWith (name, key) && (name.size () == key.size () || name[key.size ()] == '\\');
}

bool isEntry (const CwRegFileEntry& entry, std::string_view name)
{
    return !entry.deleted && CuStrIEqual (entry.name, name);
}

bool isKey (const CwRegFileKey& key, std::string_view name)
{
    return !key.deleted && CuStrIEqual (key.name, name);
}

void renameKeys (CwRegTree& tree, const CwRegMapCmd& command)
{
    for (CwRegFileKey& key : tree)
        if (!key.deleted && isWithin (key.name, command.key))
        {
            const std::string rest = key.name.substr (command.key.size ());
            key.name = rest.empty () ? command.newKey : CuFormat ("[*][*]", command.newKey, CuPathPiece {rest});
        }
}

void renameEntries (CwRegTree& tree, const CwRegMapCmd& command)
{
    const bool moves = !CuStrIEqual (command.key, command.newKey);
    CwRegFileKey target {command.newKey, {}};
    for (CwRegFileKey& key : tree)
    {
        if (!isKey (key, command.key))
            continue;
        for (CwRegFileEntry& entry : key.entries)
        {
            if (!isEntry (entry, command.entry))
                continue;
            CwRegFileEntry renamed = entry;
            renamed.name = command.newEntry;
            if (command.value.Type () != CwReg::None)
            {
                renamed.value = command.value;
                renamed.placeholder.reset ();
            }
            if (moves)
                target.entries.push_back (std::move (renamed));
            else
                entry = std::move (renamed);
        }
        if (moves)
            std::erase_if (key.entries, [&] (const CwRegFileEntry& entry) { return isEntry (entry, command.entry); });
    }
    if (!target.entries.empty ())
        tree.push_back (std::move (target));
}

void applyToTree (CwRegTree& tree, const CwRegMapCmd& command)
{
    switch (command.kind)
    {
    case Kind::RenameKeys: renameKeys (tree, command); break;
    case Kind::IgnoreKeys:
        std::erase_if (tree,
                       [&] (const CwRegFileKey& key) { return !key.deleted && isWithin (key.name, command.key); });
        break;
    case Kind::RenameEntries: renameEntries (tree, command); break;
    case Kind::IgnoreEntries:
        for (CwRegFileKey& key : tree)
            if (isKey (key, command.key))
                std::erase_if (key.entries,
                               [&] (const CwRegFileEntry& entry) { return isEntry (entry, command.entry); });
        break;
    default: break;
    }
}

// The command that a callback's answer amounts to.
CwRegMapCmd answerAboutKey (const std::string& key, CwRegMapRequest& request)
{
    CwRegMapCmd answer;
    answer.key = key;
    answer.newKey = request.key;
    if (request.key.empty ())
        answer.kind = Kind::IgnoreKeys;
    else if (!CuStrIEqual (key, request.key))
        answer.kind = Kind::RenameKeys;
    return answer;
}

CwRegMapCmd answerAboutEntry (const std::string& key, const CwRegFileEntry& entry, CwRegMapRequest& request)
{
    CwRegMapCmd answer;
    answer.key = key;
    answer.entry = entry.name;
    answer.newKey = request.key;
    answer.newEntry = request.entry.value_or ("");
    answer.value = request.value;
    const bool hasLostName = !entry.name.empty () && answer.newEntry.empty (); // the default value never had one
    if (request.key.empty () || hasLostName)
        answer.kind = Kind::IgnoreEntries;
    else if (!CuStrIEqual (key, request.key) || !CuStrIEqual (entry.name, answer.newEntry) ||
             request.value != entry.value)
        answer.kind = Kind::RenameEntries;
    return answer;
}

// Asks about the first key or entry that the command names. Nothing when the callback refused.
std::optional<CwRegMapCmd> ask (const CwRegTree& tree, const CwRegMapCmd& command,
                                const CwReg::MappingCallback& callback)
{
    for (const CwRegFileKey& key : tree)
    {
        CwRegMapRequest request {key.name, {}, {}, command, command.function};
        if (command.kind == Kind::AskAboutKeys)
        {
            if (key.deleted || !isWithin (key.name, command.key))
                continue;
            callback (request);
            return request.ok ? std::optional (answerAboutKey (key.name, request)) : std::nullopt;
        }
        if (!isKey (key, command.key))
            continue;
        const auto entry = std::ranges::find_if (key.entries, [&] (const CwRegFileEntry& candidate)
                                                 { return isEntry (candidate, command.entry); });
        if (entry == key.entries.end ())
            continue;
        request.entry = entry->name;
        request.value = entry->value;
        callback (request);
        return request.ok ? std::optional (answerAboutEntry (key.name, *entry, request)) : std::nullopt;
    }
    return CwRegMapCmd ();
}

bool applyToRegistry (const CwRegMapCmd& command, CwReg::MappingPhase phase)
{
    const bool deletes = phase == CwReg::MappingPhase::Delete;
    switch (command.kind)
    {
    case Kind::DeleteKey: return !deletes || CwReg::DeleteKey (command.key);
    case Kind::DeleteEntry: return !deletes || CwReg::DeleteValue (command.key, command.entry);
    case Kind::CreateKey: return deletes || CwReg::CreateKey (command.key);
    case Kind::CreateEntry:
        return deletes || command.value.Type () == CwReg::None ||
               CwReg::WriteValue (command.key, command.entry, command.value);
    default: return true;
    }
}
}

bool CwReg::ReadMapping (const Lines& section, std::string_view file, std::vector<CwRegMapCmd>& commands)
{
    for (const std::string& line : section)
    {
        CwRegMapCmd command;
        if (!readCommand (line, command))
            return CuFail (10555,
                           {R"(Die Zeile "[*]" der Registry-Datei "[*]" ist fehlerhaft.)",
                            R"(Line "[*]" of Registry file "[*]" is corrupt.)"},
                           line, file);
        commands.push_back (std::move (command));
    }
    return true;
}

bool CwReg::ApplyMapping (CwRegTree& tree, const std::vector<CwRegMapCmd>& commands, bool pruneFirst,
                          const MappingCallback& callback)
{
    if (pruneFirst)
        PruneTree (tree);
    for (const CwRegMapCmd& command : commands)
    {
        if (command.kind != Kind::AskAboutKeys && command.kind != Kind::AskAboutEntries)
        {
            applyToTree (tree, command);
            continue;
        }
        if (!callback)
            return CuFail (
                10556, {"Das Registry-Mapping verwendet einen Callback; Callbacks werden jedoch von diesem Programm "
                        "nicht unterstützt.",
                        "The Registry mapping uses a callback, but callbacks are not supported by this program."});
        const auto answer = ask (tree, command, callback);
        if (!answer)
            return false;
        applyToTree (tree, *answer);
    }
    return true;
}

bool CwReg::ApplyMappingCommands (const std::vector<CwRegMapCmd>& commands, MappingPhase phase)
{
    return std::ranges::all_of (commands,
                                [phase] (const CwRegMapCmd& command) { return applyToRegistry (command, phase); });
}
