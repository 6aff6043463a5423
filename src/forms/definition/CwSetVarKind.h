// What kind of field a variable is, and what only fields of that kind have.
//
// Types that a definition names are more than kinds: TableInput, TableState and TableEx share one, and so do Groupbox and
// Line.
#pragma once

#include "platform/network/address.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class CwCfgFile;

// Stands for a line break where a definition or a value has only one line.
inline constexpr char CwSetVarLineBreak = '\xFE';

// The state of a control: on or off and the place in a list (-1: none) are numbers, all others texts.
using CwSetVarRaw = std::variant<int, std::string>;

// What a control holds, as the checks of its variable get it.
struct CwSetVarInput
{
    CwSetVarRaw value;
    bool isForeign = false; // a combo box has a text that is none of its entries
    std::string complaint;  // of the control itself, about what it holds
};

enum class CwSetVarKind
{
    None,
    Bool,
    Text,
    Number,
    IP,
    ComputerName,
    UserName,
    Path,
    Combo,
    List,
    MultiText,
    Radio,
    TextStore,
    Password,
    Registry,
    DateTime,
    SimpleDate,
    Float,
    EMail,
    Link,
    Version,
    Tree,
    TreeList,
    ColumnTree,
    Table,
    TableInput,
    Explorer,
    RichEdit,
    Label,
    EditCombo,
    TimeSpan,
    Groupbox,
    Slider,
    FormatText
};

// `Lines` is the height that the definition asks for; 0 leaves it to the layout. A length of 0 has no limit. Texts that
// stand for lists, tables or trees are as the definition has them. `flags` are the options of the control, already in its
// own numbers.
namespace CwSetVarData
{
struct Label
{
    int lines = 0;
};

struct Bool
{
    std::string on = "Y", off = "N";
};

struct Text
{
    // Regular expressions: what the text may look like on the way, and in the end.
    struct Check
    {
        std::string editPattern, finalPattern, invalidMessage;
        std::string acceptedCharacters, excludedCharacters, characterMessage;
        bool isEcma = false;
    };

    int max = 0;
    bool isReadOnly = false, hasFind = false, hasColorPicker = false;
    std::optional<Check> check;
};

struct Password
{
    int max = 0;
    bool hasConfirmation = true, canShow = false;
    std::string key; // enciphered; "-": the value is in the clear
};

struct Number
{
    std::optional<std::int64_t> min, max, hardMin, hardMax;
    bool allowNegative = false, isSoft = false; // soft limits only colour the field
};

struct IP
{
    using Limits4 = std::pair<platform::Ipv4Bytes, platform::Ipv4Bytes>;
    using Limits6 = std::pair<platform::Ipv6Groups, platform::Ipv6Groups>;

    std::variant<Limits4, Limits6> limits; // tells the kind of addresses too
};

struct ComputerName
{
    int max = 15;
};

// Of a path in the file system or in the registry.
struct Path
{
    enum class Type
    {
        Any,
        Directory,
        File,
        RegistryKey,
        RegistryEntry
    };
    enum class Full
    {
        No,
        Local,
        Network,
        Both
    };
    enum class Insert
    {
        No,
        Qtz,
        Environment
    };
    enum class Dialog
    {
        Open,
        OpenMulti,
        Save
    };
    enum class AutoBrowse
    {
        No,
        OnEmpty,
        Always
    };

    Type type = Type::Any;
    int max = 260;
    bool mustExist = false, acceptsVariables = false;
    Full full = Full::No;
    Insert insert = Insert::No;
    Dialog dialog = Dialog::Open;
    AutoBrowse autoBrowse = AutoBrowse::No;
    std::vector<std::string> filter; // pairs: what people read, the pattern
    std::string preset, defaultExtension;
};

// Of Combo, EditCombo, List and Radio.
struct Choice
{
    enum class Search
    {
        Standard,
        ListStart,
        ListAny,
        AutoComplete
    };

    std::vector<std::string> display, values; // equally many
    Search search = Search::Standard;
    bool isSorted = false, isSingle = false, hasAutoAction = false;
    char delimiter = '|';
    int lines = 5; // 0: as many as there is room for
    int max = 0;

    // Above 0, `display` and `values` are one name each: that of a data global with the list. So many entries or more are
    // shown behind a button.
    int virtualCount = 0;
};

struct MultiText
{
    int lines = 5;
    bool fillsHeight = false, isQtz = false, wrapsWords = false, isReadOnly = false;
};

struct TextStore
{
    int max = 0, maxEntries = 10;
    std::string store;                // a file or a registry value
    std::vector<std::string> history; // what is in there

    bool IsFile () const noexcept { return store.starts_with ("\\\\") || (store.size () > 1 && store[1] == ':'); }
};

struct DateTime
{
    enum class Type
    {
        Date,
        Time,
        DateTime
    };

    Type type = Type::Date;
    std::optional<std::uint64_t> minDate, maxDate, minTime, maxTime; // as script values
    bool isQtz = false;

    // Whether the only part of a value is the time.
    bool IsTime (std::string_view part) const
    {
        return type == Type::Time || part.find (':') != std::string_view::npos;
    }
};

struct SimpleDate
{
    enum Part : unsigned
    {
        Day = 1,
        Month = 2,
        Year = 4
    };

    unsigned shown = 0, required = 0;
    int minYear = 0, maxYear = 0;
    bool isRange = false, isComplete = false, isValidated = false; // completed by itself; checked for order and gaps
};

struct Float
{
    int decimalPlaces = 0; // 0: any number of them, exponents too
    std::optional<double> min, max;
};

struct Link
{
    std::string display, editPattern, finalPattern;
};

struct Version
{
    bool isQtz = false;
};

// Of Tree and TreeList; the texts of the latter are in `textMap` and `display`.
struct Tree
{
    int lines = 0, descriptionLines = 0, minSelect = 0, treeWidth = 0;
    std::uint64_t flags = 0;
    std::string table, store, textMap, display;
};

struct ColumnTree
{
    int lines = 0;
    std::uint64_t flags = 0;
    std::string columns, menu, store, icon, iconFolderOpen, iconFolderClosed;
    std::vector<int> autoColumns; // from 0
};

struct Table
{
    int lines = 0, minSelect = 0;
    std::uint64_t flags = 0;
    std::string table, store;
};

struct TableInput
{
    enum class Type
    {
        Input,
        State,
        Ex
    };
    enum class AddMulti
    {
        No,
        Yes,
        Activate
    };

    Type type = Type::Input;
    int lines = 0;
    std::uint64_t flags = 0;
    std::vector<std::string> columns;
    std::vector<int> sortTypes;               // one for each column
    std::vector<int> autoColumns, keyColumns; // from 0
    std::string display, skipColumns, defaults, store, menu;
    std::shared_ptr<CwCfgFile> rowEditor; // defines the form for one row; none in a TableEx
    std::string dataSection, columnName;
    int minInput = -1, maxInput = -1;
    int menuColumn = -1, selectColumn = -1; // from 0
    AddMulti addMulti = AddMulti::No;
    bool hasAutoAction = false;
};

struct Explorer
{
    int lines = 0, descriptionLines = 0, minSelect = 0, treeWidth = 0;
    std::uint64_t flags = 0;
    bool isVirtual = false; // `tree` is the name of a data global
    std::string tree, tableColumns, store, icon, iconFolderOpen, iconFolderClosed;
};

struct RichEdit
{
    enum class Content
    {
        FullRtf,
        SimpleRtf,
        SimpleHtml
    };

    Content content = Content::FullRtf;
    int lines = 0;
    bool wrapsWords = false, hasButtons = true, isReadOnly = false, isBorderless = false;
};

struct TimeSpan
{
    bool isExtended = false;
    std::optional<std::uint64_t> min, max; // seconds
};

// Around the variables that follow.
struct Groupbox
{
    int count = 0;
};

struct Line
{
};

struct Slider
{
    int min = 0, max = 0, lineSize = 1, pageSize = 5, displayAdd = 0;
    bool hasTicksTop = false, hasTicksBottom = false;
    std::string displayFormat, displayFormat1, displayFormatOther;
};

struct FormatText
{
    int lines = 0;
    bool isExtended = false, isTransparent = false;
    std::string printHeader, printFooter, store, constantValue;
};
}

using CwSetVarKindData =
    std::variant<std::monostate, CwSetVarData::Label, CwSetVarData::Bool, CwSetVarData::Text, CwSetVarData::Password,
                 CwSetVarData::Number, CwSetVarData::IP, CwSetVarData::ComputerName, CwSetVarData::Path,
                 CwSetVarData::Choice, CwSetVarData::MultiText, CwSetVarData::TextStore, CwSetVarData::DateTime,
                 CwSetVarData::SimpleDate, CwSetVarData::Float, CwSetVarData::Link, CwSetVarData::Version,
                 CwSetVarData::Tree, CwSetVarData::ColumnTree, CwSetVarData::Table, CwSetVarData::TableInput,
                 CwSetVarData::Explorer, CwSetVarData::RichEdit, CwSetVarData::TimeSpan, CwSetVarData::Groupbox,
                 CwSetVarData::Line, CwSetVarData::Slider, CwSetVarData::FormatText>;
