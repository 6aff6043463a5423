#include "forms/layout/CwSetVarItemKind.h"

#include "forms/definition/CwSetVarVar.h"
#include "forms/form/CmCompoDataValues.h"
#include "platform/ui/metrics.h"

#include <algorithm>
#include <array>

namespace
{
using Kind = CwSetVarItemKind;
using Row = CwSetVarItemRow;
using Title = Row::TitleHeight;
using namespace CmCompoDataValues;

using Heights = CwSetVarHeights;

constexpr int buttonHeight = 2 * platform::metrics::border + 20; // of what stands beside a field
constexpr int usualLines = 5, confirmationGap = 3;

int edit (const CwSetVarVar&, const Heights& heights)
{
    return heights.edit ();
}

int editOrPath (const CwSetVarVar& variable, const Heights& heights)
{
    const auto* const path = variable.As<CwSetVarData::Path> ();
    return std::max (heights.edit (), path && path->type != CwSetVarData::Path::Type::Any ? buttonHeight : 0);
}

int password (const CwSetVarVar& variable, const Heights& heights)
{
    return variable.As<CwSetVarData::Password> ()->hasConfirmation ? 2 * heights.edit () + confirmationGap
                                                                   : heights.edit ();
}

int combo (const CwSetVarVar&, const Heights& heights)
{
    return std::max (heights.text + 8, heights.field);
}

int simpleDate (const CwSetVarVar& variable, const Heights& heights)
{
    return std::max (combo (variable, heights), buttonHeight);
}

int check (const CwSetVarVar&, const Heights& heights)
{
    return std::max ({heights.text, heights.field, 17});
}

int box (const CwSetVarVar&, const Heights& heights)
{
    return std::max (heights.text, 17);
}

int radio (const CwSetVarVar& variable, const Heights& heights)
{
    return std::max ({heights.text, heights.list, 18}) *
           static_cast<int> (variable.As<CwSetVarData::Choice> ()->values.size ());
}

int list (const CwSetVarVar& variable, const Heights& heights)
{
    const int count = variable.As<CwSetVarData::Choice> ()->lines;
    return std::max (heights.text, heights.list) * (count > 0 ? count : usualLines) + 4;
}

int multiText (const CwSetVarVar& variable, const Heights& heights)
{
    const int count = variable.As<CwSetVarData::MultiText> ()->lines;
    return (count > 0 ? count : usualLines) * heights.text + 23;
}

template <class Data>
int lines (const CwSetVarVar& variable, const Heights& heights)
{
    const int count = variable.As<Data> ()->lines;
    return heights.text * (count > 0 ? count : usualLines) + 4;
}

template <class Data>
int tree (const CwSetVarVar& variable, const Heights& heights)
{
    return std::max (10 * heights.text + 4, variable.As<Data> ()->lines * std::max (heights.text, heights.list));
}

int slider (const CwSetVarVar& variable, const Heights& heights)
{
    const auto& data = *variable.As<CwSetVarData::Slider> ();
    return heights.text * (data.hasTicksTop && data.hasTicksBottom ? 3 : 2);
}

bool always (const CwSetVarVar&)
{
    return true;
}

template <class Data>
bool withoutLines (const CwSetVarVar& variable)
{
    return variable.As<Data> ()->lines <= 0;
}

bool filling (const CwSetVarVar& variable)
{
    return variable.As<CwSetVarData::MultiText> ()->fillsHeight;
}

bool withoutText (const CwSetVarVar& variable)
{
    const auto& data = *variable.As<CwSetVarData::FormatText> ();
    return data.lines <= 0 && data.constantValue.empty ();
}

// clang-format off
const std::array<Row, CwSetVarItemKinds> rows {{
    {.kind = Kind::Tabs},
    {.kind = Kind::Frame},
    {.kind = Kind::Description},
    {.kind = Kind::Title},
    {.kind = Kind::Text, .height = editOrPath, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readCheckedText, .write = writeText},
    {.kind = Kind::Number, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::UserName, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::Bool, .height = check, .hasHighNullBox = true, .takesFocus = true,
     .read = readCheck, .write = writeCheck, .empty = 0},
    {.kind = Kind::IP, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::Combo, .height = combo, .titleHeight = Title::Field, .takesFocus = true,
     .read = readCombo, .write = writeCombo, .empty = -1},
    {.kind = Kind::CheckList, .height = list, .stretches = withoutLines<CwSetVarData::Choice>,
     .takesFocus = true, .isSearchable = true,
     .read = readCheckList, .write = writeCheckList},
    {.kind = Kind::MultiText, .height = multiText, .stretches = filling, .takesFocus = true,
     .read = readMultiText, .write = writeText},
    {.kind = Kind::Radio, .height = radio, .titleHeight = Title::Choice, .takesFocus = true,
     .read = readRadio, .write = writeRadio, .empty = -1},
    {.kind = Kind::TextStore, .height = combo, .titleHeight = Title::Field, .takesFocus = true,
     .read = readTextStore, .write = writeTextStore},
    {.kind = Kind::Password, .height = password, .takesFocus = true,
     .read = readPassword, .write = writePassword},
    {.kind = Kind::DateTime, .height = combo, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readDateTime, .write = writeDateTime},
    {.kind = Kind::Float, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readFloat, .write = writeText},
    {.kind = Kind::EMail, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::Link, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::Version, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readVersion, .write = writeText},
    {.kind = Kind::Tree, .height = tree<CwSetVarData::Tree>, .stretches = always, .takesFocus = true},
    {.kind = Kind::TreeList, .height = tree<CwSetVarData::Tree>, .stretches = always, .takesFocus = true},
    {.kind = Kind::Table, .height = tree<CwSetVarData::Table>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::SimpleDate, .height = simpleDate, .titleHeight = Title::Field, .hasHighNullBox = true,
     .takesFocus = true,
     .read = readSimpleDate, .write = writeSimpleDate},
    {.kind = Kind::TableInput, .height = tree<CwSetVarData::TableInput>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::EditCombo, .height = combo, .titleHeight = Title::Field, .takesFocus = true,
     .read = readEditCombo, .write = writeEditCombo},
    {.kind = Kind::TimeSpan, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true,
     .read = readText, .write = writeText},
    {.kind = Kind::Box, .height = box,
     .read = readBox},
    {.kind = Kind::Explorer, .height = tree<CwSetVarData::Explorer>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::RichEdit, .height = lines<CwSetVarData::RichEdit>, .stretches = withoutLines<CwSetVarData::RichEdit>,
     .takesFocus = true},
    {.kind = Kind::Slider, .height = slider, .titleHeight = Title::Field, .takesFocus = true,
     .read = readSlider, .write = writeSlider},
    {.kind = Kind::List, .height = list, .stretches = withoutLines<CwSetVarData::Choice>,
     .takesFocus = true, .isSearchable = true,
     .read = readList, .write = writeList, .empty = -1},
    {.kind = Kind::ColumnTree, .height = tree<CwSetVarData::ColumnTree>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::PageList},
    {.kind = Kind::FormatText, .height = lines<CwSetVarData::FormatText>, .stretches = withoutText, .takesFocus = true,
     .read = readStyleText, .write = writeStyleText},
}};
// clang-format on
}

const CwSetVarItemRow& CwSetVarRowOf (CwSetVarItemKind kind)
{
    return rows[static_cast<std::size_t> (kind)];
}

std::optional<CwSetVarItemKind> CwSetVarItemKindOf (const CwSetVarVar& variable)
{
    switch (variable.kind)
    {
    case CwSetVarKind::None: return {};
    case CwSetVarKind::Bool: return Kind::Bool;
    case CwSetVarKind::Text:
    case CwSetVarKind::ComputerName:
    case CwSetVarKind::Path:
    case CwSetVarKind::Registry: return Kind::Text;
    case CwSetVarKind::Number: return Kind::Number;
    case CwSetVarKind::IP: return Kind::IP;
    case CwSetVarKind::UserName: return Kind::UserName;
    case CwSetVarKind::Combo: return Kind::Combo;
    case CwSetVarKind::List: return variable.As<CwSetVarData::Choice> ()->isSingle ? Kind::List : Kind::CheckList;
    case CwSetVarKind::MultiText: return Kind::MultiText;
    case CwSetVarKind::Radio: return Kind::Radio;
    case CwSetVarKind::TextStore: return Kind::TextStore;
    case CwSetVarKind::Password: return Kind::Password;
    case CwSetVarKind::DateTime: return Kind::DateTime;
    case CwSetVarKind::SimpleDate: return Kind::SimpleDate;
    case CwSetVarKind::Float: return Kind::Float;
    case CwSetVarKind::EMail: return Kind::EMail;
    case CwSetVarKind::Link: return Kind::Link;
    case CwSetVarKind::Version: return Kind::Version;
    case CwSetVarKind::Tree: return Kind::Tree;
    case CwSetVarKind::TreeList: return Kind::TreeList;
    case CwSetVarKind::ColumnTree: return Kind::ColumnTree;
    case CwSetVarKind::Table: return Kind::Table;
    case CwSetVarKind::TableInput: return Kind::TableInput;
    case CwSetVarKind::Explorer: return Kind::Explorer;
    case CwSetVarKind::RichEdit: return Kind::RichEdit;
    case CwSetVarKind::Label: return variable.config.empty () ? std::nullopt : std::optional (Kind::Box);
    case CwSetVarKind::EditCombo: return Kind::EditCombo;
    case CwSetVarKind::TimeSpan: return Kind::TimeSpan;
    case CwSetVarKind::Groupbox: return Kind::Box;
    case CwSetVarKind::Slider: return Kind::Slider;
    case CwSetVarKind::FormatText: return Kind::FormatText;
    }
    return {};
}
