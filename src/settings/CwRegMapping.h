// Registry mappings: commands, written by administrators, that change the tree of a registry file before it goes into
// the registry, and the registry around it.
#pragma once

#include "settings/CwRegFile.h"

struct CwRegMapCmd
{
    enum class Kind : std::uint8_t
    {
        RenameKeys,
        IgnoreKeys,
        RenameEntries,
        IgnoreEntries,
        CreateKey,
        DeleteKey,
        CreateEntry,
        DeleteEntry,
        AskAboutKeys,
        AskAboutEntries,
        Nothing
    };

    Kind kind = Kind::Nothing;
    std::string key, entry;
    std::string newKey, newEntry; // RenameKeys, RenameEntries
    CwRegValue value;             // CreateEntry; RenameEntries, where REG_NONE keeps the entry's own

    // AskAboutKeys, AskAboutEntries
    std::string function;
    char mode = 'N'; // N, R or I
    std::vector<std::string> renameTexts;
};

// What a callback is asked, and what it answers in the same place: an empty name ignores the key or the entry.
struct CwRegMapRequest
{
    std::string key;
    std::optional<std::string> entry; // nothing when the question is about the key
    CwRegValue value;
    const CwRegMapCmd& command;
    std::string_view function;
    bool ok = true; // false ends the mapping
};

namespace CwReg
{
using MappingCallback = std::function<void (CwRegMapRequest& request)>;

// The items of a section in a configuration file. `commands` keeps what was read before a failure.
bool ReadMapping (const Lines& section, std::string_view file, std::vector<CwRegMapCmd>& commands);

// The commands that change the tree. What the file deletes is left alone, or dropped first.
bool ApplyMapping (CwRegTree& tree, const std::vector<CwRegMapCmd>& commands, bool pruneFirst,
                   const MappingCallback& callback = {});

enum class MappingPhase
{
    Create, // after the tree has been written
    Delete  // before
};

// The commands that change the registry, up to the first failure.
bool ApplyMappingCommands (const std::vector<CwRegMapCmd>& commands, MappingPhase phase);
}
