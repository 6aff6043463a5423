#include "forms/layout/CwSetVarItemKind.h"

#include "forms/definition/CwSetVarVar.h"
#include "platform/ui/metrics.h"

#include <algorithm>
#include <array>

namespace
{
using Kind = CwSetVarItemKind;
using Row = CwSetVarItemRow;
using Title = Row::TitleHeight;

constexpr int buttonHeight = 2 * platform::metrics::border + 20; // of what stands beside a field
constexpr int usualLines = 5;

int edit (const CwSetVarVar&, int line)
{
    return line + 5;
}

int editOrPath (const CwSetVarVar& variable, int line)
{
    const auto* const path = variable.As<CwSetVarData::Path> ();
    return path && path->type != CwSetVarData::Path::Type::Any ? std::max (line + 5, buttonHeight) : line + 5;
}

int password (const CwSetVarVar& variable, int line)
{
    return (line + 5) * (variable.As<CwSetVarData::Password> ()->hasConfirmation ? 2 : 1);
}

int combo (const CwSetVarVar&, int line)
{
    return line + 8;
}

int simpleDate (const CwSetVarVar&, int line)
{
    return std::max (line + 8, buttonHeight);
}

int check (const CwSetVarVar&, int line)
{
    return std::max (line, 17);
}

int radio (const CwSetVarVar& variable, int line)
{
    return std::max (line, 18) * static_cast<int> (variable.As<CwSetVarData::Choice> ()->values.size ());
}

int multiText (const CwSetVarVar& variable, int line)
{
    return variable.As<CwSetVarData::MultiText> ()->lines * line + 23;
}

template <class Data>
int lines (const CwSetVarVar& variable, int line)
{
    const int count = variable.As<Data> ()->lines;
    return line * (count > 0 ? count : usualLines) + 4;
}

template <class Data>
int tree (const CwSetVarVar& variable, int line)
{
    return std::max (10 * line + 4, variable.As<Data> ()->lines * line);
}

int slider (const CwSetVarVar& variable, int line)
{
    const auto& data = *variable.As<CwSetVarData::Slider> ();
    return line * (data.hasTicksTop && data.hasTicksBottom ? 3 : 2);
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
    {.kind = Kind::Text, .height = editOrPath, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Number, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::UserName, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Bool, .height = check, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::IP, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Combo, .height = combo, .titleHeight = Title::Field, .takesFocus = true},
    {.kind = Kind::CheckList, .height = lines<CwSetVarData::Choice>, .stretches = withoutLines<CwSetVarData::Choice>,
     .takesFocus = true, .isSearchable = true},
    {.kind = Kind::MultiText, .height = multiText, .stretches = filling, .takesFocus = true},
    {.kind = Kind::Radio, .height = radio, .takesFocus = true},
    {.kind = Kind::TextStore, .height = combo, .titleHeight = Title::Field, .takesFocus = true},
    {.kind = Kind::Password, .height = password, .titleHeight = Title::Edit, .takesFocus = true},
    {.kind = Kind::DateTime, .height = combo, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Float, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::EMail, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Link, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Version, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Tree, .height = tree<CwSetVarData::Tree>, .stretches = always, .takesFocus = true},
    {.kind = Kind::TreeList, .height = tree<CwSetVarData::Tree>, .stretches = always, .takesFocus = true},
    {.kind = Kind::Table, .height = tree<CwSetVarData::Table>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::SimpleDate, .height = simpleDate, .titleHeight = Title::Field, .hasHighNullBox = true,
     .takesFocus = true},
    {.kind = Kind::TableInput, .height = tree<CwSetVarData::TableInput>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::EditCombo, .height = combo, .titleHeight = Title::Field, .takesFocus = true},
    {.kind = Kind::TimeSpan, .height = edit, .titleHeight = Title::Field, .hasHighNullBox = true, .takesFocus = true},
    {.kind = Kind::Box, .height = check},
    {.kind = Kind::Explorer, .height = tree<CwSetVarData::Explorer>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::RichEdit, .height = lines<CwSetVarData::RichEdit>, .stretches = withoutLines<CwSetVarData::RichEdit>,
     .takesFocus = true},
    {.kind = Kind::Slider, .height = slider, .takesFocus = true},
    {.kind = Kind::List, .height = lines<CwSetVarData::Choice>, .stretches = withoutLines<CwSetVarData::Choice>,
     .takesFocus = true, .isSearchable = true},
    {.kind = Kind::ColumnTree, .height = tree<CwSetVarData::ColumnTree>, .stretches = always, .takesFocus = true,
     .isSearchable = true},
    {.kind = Kind::PageList},
    {.kind = Kind::FormatText, .height = lines<CwSetVarData::FormatText>, .stretches = withoutText, .takesFocus = true},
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
