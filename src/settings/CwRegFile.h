// Registry files: keys and values as text that people read, edit and pass on.
//
// Three formats are read. The two of the registry editor differ in how they store the bytes of some texts; the
// program's own one gives each value a line for its name, its type and its data, and may refer to variables, so that a
// file made on one machine fits another. Reading gives a tree; mappings (CwRegMapping.h) may change it before it is
// written into the registry.
#pragma once

#include "base/CuNamedList.h"
#include "settings/CwReg.h"
#include "text/CuReplaceFromList.h"

struct CwRegFileEntry
{
    std::string name;                       // empty for the default value
    std::optional<std::string> placeholder; // what stands in the place of a value that is none
    CwRegValue value;
    bool deleted = false;     // the value is to be deleted
    std::size_t position = 0; // in the file
};

struct CwRegFileKey
{
    std::string name;
    std::vector<CwRegFileEntry> entries;
    bool deleted = false; // the key is to be deleted
};

using CwRegTree = std::vector<CwRegFileKey>;

namespace CwReg
{
using ShowProgress = std::function<void (std::string_view text)>;

struct ReadOptions
{
    bool tolerant = false;  // what is no value becomes a placeholder
    bool mergeKeys = false; // several sections of one key become one
    bool asInFile = false;  // keys and entries keep the order of the file
    const CuNameValueList* variables = nullptr;
    unsigned sources = 0; // where further variables come from, see CuExpand.h; 0 for all
    ShowProgress progress;
    std::string_view progressPattern; // for the number of the line
};

std::optional<CwRegTree> ReadRegFile (std::string_view file, const ReadOptions& options = {});

// The order of a tree that was read: deleted keys first, then by name; the entries of a key likewise.
void SortTree (CwRegTree& tree);

// Drops the keys and the entries that are to be deleted.
void PruneTree (CwRegTree& tree);

// Carries the tree out, up to the first failure. A placeholder is one.
bool WriteTree (const CwRegTree& tree);

enum WriteFlags : unsigned
{
    VariablesInKeys = 1, // own format only, like the next
    VariablesInEntries = 2,
    WithKeyLine = 4,
    RegeditFormat = 8,
    Deletion = 0x10,  // of the entry, or of the key where no entry is given
    Recursive = 0x20, // for ExportKey
    WideTexts = 0x40  // as the editor's format 5.00 wants them
};

inline constexpr const char* regedit5Header = "Windows Registry Editor Version 5.00";
std::string RegFileHeader (bool regeditFormat);

using Lines = std::vector<std::string>;

// What the variables of the functions below must have been given as their marker.
inline constexpr char VariableMarker = '\0';

// The line of the key, if asked for, and the lines of one entry, if there is one. Without a value, it is read from the
// registry; `valueText` stands in the place of its data. Variables whose values occur in texts are put there by name.
bool FormatKeyLines (std::string_view key, Entry entry, Lines& lines, unsigned flags,
                     const CuStuff::VariableValues* variables = nullptr, const CwRegValue* value = nullptr,
                     Entry valueText = {});
void FormatValueLines (std::string_view entry, const CwRegValue& value, Lines& lines, unsigned flags,
                       const CuStuff::VariableValues* variables = nullptr, Entry valueText = {});

// A key with its values and, if asked for, its subkeys. The progress names each key, with the pattern if there is one.
bool ExportKey (std::string_view key, Lines& lines, unsigned flags,
                const CuStuff::VariableValues* variables = nullptr, const ShowProgress& progress = {},
                std::string_view progressPattern = {});

enum class QuoteStyle
{
    Regedit,
    Own,
    OwnEscaped
};

std::string QuoteText (std::string_view text, QuoteStyle style);

// Whether the text holds characters that a text file may lose, or that its reader may take for others.
bool NeedsEscape (std::string_view text);

struct ListItem
{
    enum class Kind : std::uint8_t
    {
        Entry,
        Key,
        KeyWithSubkeys
    };

    Kind kind;
    bool optional; // may be missing in the registry
    std::string key, entry;
};

// Registry lists name what to export: the items of a section in a configuration file. `items` keeps what was read
// before a failure.
bool ReadRegList (const Lines& section, std::string_view file, std::vector<ListItem>& items);
}
