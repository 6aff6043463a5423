// What the built-ins hand to their host for dialogs with many settings.
//
// Texts and objects are the script's arguments: they last as long as the call. Nothing stands for what the script has
// left out, where that differs from an empty text. `registryKey` is where the dialog keeps its state: without one it
// forgets it, an empty one is the dialog's usual place.
#pragma once

#include "base/CuNamedList.h"
#include "script/builtins/dialogs/CuDataButtons.h"
#include "script/engine/CwSWindows.h"
#include "script/value/CwSArray.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CwCfgFile;
class CwSTree;

using CwSOptionalText = std::optional<std::string_view>;

struct CwSDataDlgArgs
{
    std::string file; // of a definition
    bool useTemplateFile = false;
    const CuNameValueList* templates = nullptr; // what placeholders in the definition stand for
    std::string_view section, bitmap;
    std::uint32_t options = 0; // the lowest 8 bits as scripts give them, then no Escape, one label width, no resize
    CwSOptionalText registryKey;
    int desiredWidth = 0;
    std::string_view valueKey;              // enciphers the values that are kept for the next time; empty: none are
    const CuDataButtons* buttons = nullptr; // none: the usual ones
    int pressed = 0;                        // the number of the button that has closed the dialog
};

struct CwSProcessDlgArgs
{
    const CwSTable& programs; // rows of text, name, kind and window title
    std::string_view title, header, bitmap;
    std::uint32_t timeout = 0, delay = 1; // seconds
    CwSOptionalText registryKey;
    std::uint32_t flags = 0;
    std::string_view lastSecondText, secondsText;
    std::string_view domain, user, sid; // whose processes count; all empty: everybody's
};

struct CwSTableInputDlgArgs
{
    CwSValue& result; // becomes a table
    const CwSTable& table;
    CwCfgFile& definition; // of the dialog for a row
    std::string_view section, title, header;
    std::uint64_t options = 0;
    std::string_view bitmap;
    int minimum = 0, maximum = 0;
    CwSOptionalText registryKey;
    std::string_view label;
    const CwSMap* display = nullptr;
    const CwSList* hiddenColumns = nullptr;
    const CwSList* defaults = nullptr;
};

struct CwSTableStateDlgArgs : CwSTableInputDlgArgs
{
    const CwSList& menu; // of ccMenuLine, with the members of its declaration
    int menuColumn = 0;  // from 0
};

struct CwSTreeListDlgArgs
{
    const CwSTable& tree;
    const CwSWindows::ListChoice& choice;
    enum Text
    {
        ColCount,
        ColObj,
        ColText,
        ColCat,
        ColDesc,
        CountLabel,
        CountHeader,
        TextLabel,
        TextHeader
    };
    std::array<CwSOptionalText, 9> texts;
    const CwSList* textPresets = nullptr;
    int treeWidth = 0;               // percent
    const CwSList* values = nullptr; // texts "count|index|text"
    CwSList& result;                 // the same
};

struct CwSExplorerDlgArgs
{
    CwSTable& result;
    const CwSValue& tree;
    const CwSValue* columns = nullptr;
    const CwSValue* preset = nullptr;
    std::string_view title, header, bitmap;
    std::uint32_t flags = 0;
    CwSOptionalText registryKey;
    int descriptionLines = 0, minSelect = 0, treeWidth = 0;
    std::string_view icon, openIcon, closedIcon;
};

// What a dialog that offers two kinds of things lets the user choose.
enum class CwSDialogMode
{
    First = 0,
    Second = 1,
    Both = 2
};

struct CwSRegDlgArgs
{
    CwSArray& result; // the key and the name of the value
    CwSDialogMode mode = CwSDialogMode::Both;
    std::string_view title, header, key;
    CwSOptionalText entry; // an empty one is the default value of the key
    const CwSList* excluded = nullptr;
    CwSOptionalText registryKey;
};

struct CwSOsLangDlgArgs
{
    static constexpr std::int64_t anyArchitecture = -1, architectureMark = 0x12345678;

    CwSList& result; // mark and architecture, systems, -1, languages
    CwSDialogMode mode = CwSDialogMode::Both;
    std::string_view title, header;
    std::vector<std::int64_t> systems;
    std::int64_t architecture = anyArchitecture;
    const CwSList* languages = nullptr;
    bool withOldSystems = false;
    CwSOptionalText registryKey;
};

struct CwSFontDlgArgs
{
    struct Font
    {
        std::string face;
        int height = 0; // that of the letters is negative
        int weight = 0, width = 0;
        bool italic = false, underline = false, strikeOut = false;
        std::uint32_t color = 0; // red in the lowest byte
    };
    std::optional<Font> start;
    Font chosen;

    // The height of letters on a screen of 96 dpi; it is negative.
    static int HeightOf (int points) noexcept { return -points * 96 / 72; }
    static int PointsOf (int height) noexcept { return (-height * 72 + 48) / 96; }
};
