// Types with entries: lists, trees and tables.
#include "base/CuListText.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/definition/CwSetVarType.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/engine/CwSNumericConstant.h"
#include "settings/CwCfgFile.h"

#include <algorithm>

using namespace CwSetVarData;

namespace
{
Choice readChoice (CwSetVarKeys& keys)
{
    return {.isSorted = keys.IsOn ("Sort"),
            .lines = keys.Integer ("Lines", 5),
            .max = std::max (keys.Integer ("Max"), 0),
            .virtualCount = keys.Integer ("Virtual")};
}

void readEntries (CwSetVarKeys& keys, Choice& choice, std::string_view display, std::string_view values)
{
    if (!CwSetVarDefinition::CheckDisplayValues (choice, display, values))
        keys.Fail (0,
                   {"Die Variablendefinition in Sektion [[*]] ist fehlerhaft.",
                    "Invalid variable definition in section [[*]]."},
                   keys.Section ());
}

// Values may be empty, but have to be there.
void readRequiredEntries (CwSetVarKeys& keys, Choice& choice)
{
    const std::string display = keys.RequireList ("Display", 10808);
    if (!keys.Has ("Values"))
        keys.RequireList ("Values", 10809);
    if (keys.IsValid ())
        readEntries (keys, choice, display, keys.Text ("Values"));
}

std::shared_ptr<CwCfgFile> readRowEditor (CwSetVarKeys& keys)
{
    const std::string file = keys.RequireList ("DataFile", 10830);
    if (file.empty ())
        return nullptr;
    if (file == ".")
        return keys.Config ();
    auto config = std::make_shared<CwCfgFile> ();
    if (config->OpenFile (CuPath::MakeAbsolute (CuPath::FromHostForm (file), keys.Config ()->FileName (), false)))
        return config;
    keys.Fail (
        0,
        {"Der untergeordnete Dialog zum Bearbeiten einzelner Zeilen des Eingabefeldes \"[*]\" kann nicht geladen "
         "werden:",
         "Could not load the dialog to edit a line in control \"[*]\":"},
        keys.Text ("Config"));
    return nullptr;
}

std::vector<int> readSortTypes (CwSetVarKeys& keys, std::size_t columns)
{
    const std::vector<std::string> texts = CuSplit (keys.Text ("SortTypes"), '|');
    std::vector<int> types (columns, 1);
    for (std::size_t i = 0; i < std::min (columns, texts.size ()); ++i)
        if (!texts[i].empty ())
        {
            if (const auto type = GetNumericConstant (texts[i]))
                types[i] = static_cast<int> (*type);
            else
                keys.Invalid ("SortTypes");
        }
    return types;
}

CwSetVarKindData readTableInput (CwSetVarKeys& keys, TableInput::Type type)
{
    TableInput data {.type = type,
                     .lines = keys.Integer ("Lines"),
                     .columns = CuSplitEscaped (keys.RequireList ("Layout", 10830), '|', '\\'),
                     .autoColumns = CwSetVarColumns (keys.Text ("AutoCol")),
                     .display = keys.Shown ("Display"),
                     .skipColumns = keys.Text ("SkipCol"),
                     .defaults = keys.Shown ("DefVal"),
                     .store = keys.Text ("Store"),
                     .minInput = keys.Integer ("MinInput", -1),
                     .maxInput = keys.Integer ("MaxInput", -1)};
    constexpr std::uint64_t sorted = 2;
    if (const auto flags = keys.Flags ("Flags"))
        data.flags = keys.Text ("Flags").empty () ? sorted : CnvTableInputFlags (*flags);
    data.addMulti = keys.OneOf<TableInput::AddMulti> ("AddMulti", "N|Y|Activate");
    data.sortTypes = readSortTypes (keys, data.columns.size ());

    const int selectColumn = keys.Integer ("SelectCol");
    if (type == TableInput::Type::Ex && selectColumn > 0 && selectColumn <= static_cast<int> (data.columns.size ()))
        data.selectColumn = selectColumn - 1;
    data.hasAutoAction = keys.IsOn ("AutoAction");
    if (data.hasAutoAction && (type != TableInput::Type::Ex || keys.Text ("SelectCol").empty ()))
    {
        keys.Fail (10817, {"Die automatische Aktion kann nur für Tabellen mit auswählbaren Zeilen aktiviert werden.",
                           "The automatic action can only be activated for tables with selectable lines."});
        keys.Invalid ("AutoAction");
    }

    if (type != TableInput::Type::Ex && keys.IsValid ())
    {
        data.rowEditor = readRowEditor (keys);
        data.dataSection = keys.RequireList ("DataSec", 10830);
    }
    if (type == TableInput::Type::Input)
    {
        data.columnName = keys.Text ("ColumnName");
        data.keyColumns = CwSetVarColumns (keys.Text ("UniqueKeyCol"));
    }
    return data;
}
}

CwSetVarKindData CwSetVarRead::Combo (CwSetVarKeys& keys)
{
    Choice data = readChoice (keys);
    data.search = keys.OneOf<Choice::Search> ("SearchMode", "Standard|ListStart|ListAny");
    readEntries (keys, data, keys.Shown ("Display"), keys.Text ("Values"));
    return data;
}

CwSetVarKindData CwSetVarRead::EditCombo (CwSetVarKeys& keys)
{
    Choice data = readChoice (keys);
    data.search = keys.OneOf<Choice::Search> ("SearchMode", "Standard|ListStart|ListAny|AutoComplete");
    const std::string display = keys.Shown ("Display");
    readEntries (keys, data, display, display);
    return data;
}

CwSetVarKindData CwSetVarRead::List (CwSetVarKeys& keys)
{
    Choice data = readChoice (keys);
    data.isSingle = keys.IsOn ("SingleSelect");
    data.hasAutoAction = keys.IsOn ("AutoAction");
    if (const std::string delimiter = keys.Text ("Delimiter"); delimiter.size () == 1)
        data.delimiter = delimiter.front ();
    else if (keys.Has ("Delimiter"))
        keys.Fail (10828,
                   {"Der Eintrag \"[*]\" der Sektion [[*]] muß genau ein Zeichen angeben.",
                    "Entry \"[*]\" in section [[*]] shall contain exactly one character."},
                   "Delimiter", keys.Section ());
    readRequiredEntries (keys, data);
    if (data.hasAutoAction && !data.isSingle)
    {
        keys.Fail (10817, {"Die automatische Aktion kann nur bei Listen mit Einfachauswahl aktiviert werden.",
                           "The automatic action can only be activated for lists with single selection."});
        keys.Invalid ("AutoAction");
    }
    return data;
}

CwSetVarKindData CwSetVarRead::Radio (CwSetVarKeys& keys)
{
    Choice data = readChoice (keys);
    data.hasAutoAction = keys.IsOn ("AutoAction");
    readRequiredEntries (keys, data);
    return data;
}

CwSetVarKindData CwSetVarRead::Tree (CwSetVarKeys& keys)
{
    return CwSetVarData::Tree {.lines = keys.Integer ("Lines"),
                               .descriptionLines = keys.Integer ("DescLines"),
                               .minSelect = keys.Integer ("MinSelect"),
                               .treeWidth = keys.Integer ("TreeWidth"),
                               .flags = CnvTreeFlags (keys.Flags ("Flags").value_or (0)),
                               .table = keys.RequireList ("Table", 10817),
                               .store = keys.Text ("Store"),
                               .textMap = keys.Shown ("TextMap"),
                               .display = keys.Shown ("Display")};
}

CwSetVarKindData CwSetVarRead::ColumnTree (CwSetVarKeys& keys)
{
    return CwSetVarData::ColumnTree {.lines = keys.Integer ("Lines"),
                                     .flags = CnvExplorerFlags (keys.Flags ("Flags").value_or (0)),
                                     .columns = keys.RequireList ("Columns", 10830),
                                     .menu = keys.Shown ("Menu"),
                                     .store = keys.Text ("Store"),
                                     .icon = keys.Text ("Icon"),
                                     .iconFolderOpen = keys.Text ("IconFolderOpen"),
                                     .iconFolderClosed = keys.Text ("IconFolderClosed"),
                                     .autoColumns = CwSetVarColumns (keys.Text ("AutoCol"))};
}

CwSetVarKindData CwSetVarRead::Table (CwSetVarKeys& keys)
{
    return CwSetVarData::Table {.lines = keys.Integer ("Lines"),
                                .minSelect = keys.Integer ("MinSelect"),
                                .flags = CnvListFlags (keys.Flags ("Flags").value_or (0)),
                                .table = keys.RequireList ("Table", 10818),
                                .store = keys.Text ("Store")};
}

CwSetVarKindData CwSetVarRead::TableInput (CwSetVarKeys& keys)
{
    return readTableInput (keys, CwSetVarData::TableInput::Type::Input);
}

CwSetVarKindData CwSetVarRead::TableState (CwSetVarKeys& keys)
{
    auto data = readTableInput (keys, CwSetVarData::TableInput::Type::State);
    auto& table = std::get<CwSetVarData::TableInput> (data);
    table.menu = keys.RequireList ("Menu", 10830);
    keys.RequireList ("MenuCol", 10830);
    table.menuColumn = keys.Integer ("MenuCol") - 1;
    if (const std::size_t count = CuSplitEscaped (table.menu, '|', '\\').size (); keys.IsValid () && count % 3 != 0)
        keys.Fail (
            0,
            {"Der Eintrag muß für jede Menüzeile drei Elemente angeben, er enthält jedoch insgesamt [*] Elemente.",
             "The entry must specify three strings for each line in the menu, but it contains [*] strings."},
            count);
    return data;
}

CwSetVarKindData CwSetVarRead::TableEx (CwSetVarKeys& keys)
{
    return readTableInput (keys, CwSetVarData::TableInput::Type::Ex);
}

CwSetVarKindData CwSetVarRead::Explorer (CwSetVarKeys& keys)
{
    return CwSetVarData::Explorer {.lines = keys.Integer ("Lines"),
                                   .descriptionLines = keys.Integer ("DescLines"),
                                   .minSelect = keys.Integer ("MinSelect"),
                                   .treeWidth = keys.Integer ("TreeWidth"),
                                   .flags = CnvTreeFlags (keys.Flags ("Flags").value_or (0)),
                                   .isVirtual = keys.IsOn ("VirtualTree"),
                                   .tree = keys.RequireList ("Tree", 10817),
                                   .tableColumns = keys.Shown ("TableColumns"),
                                   .store = keys.Text ("Store"),
                                   .icon = keys.Text ("Icon"),
                                   .iconFolderOpen = keys.Text ("IconFolderOpen"),
                                   .iconFolderClosed = keys.Text ("IconFolderClosed")};
}
