#include "forms/layout/CwSetVarItemKind.h"

#include "forms/definition/CwSetVarVar.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataValues.h"
#include "platform/ui/metrics.h"

#include <algorithm>
#include <array>

namespace
{
using Kind = CwSetVarItemKind;
using Row = CwSetVarItemRow;
using Title = Row::TitleHeight;
using Heights = CwSetVarHeights;
using Build = CmCompoDataBuild;
using namespace CmCompoDataValues;
using namespace std::string_literals;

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
    {Kind::Tabs,        &Build::Tabs},
    {Kind::Frame,       &Build::Frame},
    {Kind::Description, &Build::Text},
    {Kind::Title,       &Build::Text},
    {Kind::Text,        &Build::Edit,       readCheckedText, writeText,       ""s, editOrPath,                      Title::Field,  nullptr,                              true},
    {Kind::Number,      &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::UserName,    &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Bool,        &Build::Bool,       readCheck,       writeCheck,      0,   check,                           Title::Line,   nullptr,                              true},
    {Kind::IP,          &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Combo,       &Build::Combo,      readCombo,       writeCombo,      -1,  combo,                           Title::Field,  nullptr,                              true},
    {Kind::CheckList,   &Build::List,       readCheckList,   writeCheckList,  ""s, list,                            Title::Line,   withoutLines<CwSetVarData::Choice>,   true, true},
    {Kind::MultiText,   &Build::MultiText,  readMultiText,   writeText,       ""s, multiText,                       Title::Line,   filling,                              true},
    {Kind::Radio,       &Build::Radio,      readRadio,       writeRadio,      -1,  radio,                           Title::Choice, nullptr,                              true},
    {Kind::TextStore,   &Build::TextStore,  readTextStore,   writeTextStore,  ""s, combo,                           Title::Field,  nullptr,                              true},
    {Kind::Password,    &Build::Password,   readPassword,    writePassword,   ""s, password,                        Title::Line,   nullptr,                              true},
    {Kind::DateTime,    &Build::DateTime,   readDateTime,    writeDateTime,   ""s, combo,                           Title::Field,  nullptr,                              true},
    {Kind::Float,       &Build::Edit,       readFloat,       writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::EMail,       &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Link,        &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Version,     &Build::Edit,       readVersion,     writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Tree,        &Build::Tree,       readTree,        writeTree,       ""s, tree<CwSetVarData::Tree>,        Title::Line,   always,                               true},
    {Kind::TreeList,    &Build::Tree,       readTree,        writeTree,       ""s, tree<CwSetVarData::Tree>,        Title::Line,   always,                               true},
    {Kind::Table,       &Build::Table,      readTable,       writeTable,      ""s, tree<CwSetVarData::Table>,       Title::Line,   always,                               true, true},
    {Kind::SimpleDate,  &Build::SimpleDate, readSimpleDate,  writeSimpleDate, ""s, simpleDate,                      Title::Field,  nullptr,                              true},
    {Kind::TableInput,  &Build::TableInput, readTableInput,  writeTableInput, ""s, tree<CwSetVarData::TableInput>,  Title::Line,   always,                               true, true},
    {Kind::EditCombo,   &Build::Combo,      readEditCombo,   writeEditCombo,  ""s, combo,                           Title::Field,  nullptr,                              true},
    {Kind::TimeSpan,    &Build::Edit,       readText,        writeText,       ""s, edit,                            Title::Field,  nullptr,                              true},
    {Kind::Box,         &Build::Box,        readBox,         nullptr,         ""s, box},
    {Kind::Explorer,    &Build::Explorer,   readExplorer,    writeExplorer,   ""s, tree<CwSetVarData::Explorer>,    Title::Line,   always,                               true, true},
    {Kind::RichEdit,    &Build::RichEdit,   readRichEdit,    writeRichEdit,   ""s, lines<CwSetVarData::RichEdit>,   Title::Line,   withoutLines<CwSetVarData::RichEdit>, true},
    {Kind::Slider,      &Build::Slider,     readSlider,      writeSlider,     ""s, slider,                          Title::Field,  nullptr,                              true},
    {Kind::List,        &Build::List,       readList,        writeList,       -1,  list,                            Title::Line,   withoutLines<CwSetVarData::Choice>,   true, true},
    {Kind::ColumnTree,  &Build::ColumnTree, readColumnTree,  writeColumnTree, ""s, tree<CwSetVarData::ColumnTree>,  Title::Line,   always,                               true, true},
    {Kind::PageList,    &Build::PageList},
    {Kind::FormatText,  &Build::FormatText, readStyleText,   writeStyleText,  ""s, lines<CwSetVarData::FormatText>, Title::Line,   withoutText,                          true},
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
