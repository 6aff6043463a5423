// Kinds of layout items, and the one table that tells what each is like: how high it is, what it does when there is room
// to spare, and which functions of the form build, read, write and clear its controls.
//
// Whoever adds a kind adds a row; nobody else has to tell kinds apart.
#pragma once

#include "forms/definition/CwSetVarKind.h"

#include <algorithm>
#include <optional>
#include <string>

class CmCompoData;
class CmCompoDataBuild;
struct CmCompoDataField;
struct CwSetVarItemView;
struct CwSetVarVar;

enum class CwSetVarItemKind
{
    Tabs,
    Frame, // one around all pages, and one for each page
    Description,
    Title, // also the mark of what must be filled in
    Text,  // computer names and paths too
    Number,
    UserName,
    Bool,
    IP,
    Combo,
    CheckList,
    MultiText,
    Radio,
    TextStore,
    Password,
    DateTime,
    Float,
    EMail,
    Link,
    Version,
    Tree,
    TreeList,
    Table,
    SimpleDate,
    TableInput,
    EditCombo,
    TimeSpan,
    Box, // group boxes, lines and labels that have a name
    Explorer,
    RichEdit,
    Slider,
    List,
    ColumnTree,
    PageList,
    FormatText
};
inline constexpr int CwSetVarItemKinds = 35;

struct CwSetVarHeights
{
    int text, field, list; // of a line of text, a field of one line, a row in a list

    int edit () const { return std::max (text + 5, field); }
};

struct CwSetVarItemRow
{
    // Titles stand beside the first line of what they name.
    enum class TitleHeight
    {
        Line,
        Field, // as high as the whole control
        Choice
    };

    CwSetVarItemKind kind;

    // Makes its controls; then their values: forms/form/CmCompoDataValues.h.
    bool (CmCompoDataBuild::*build) (const CwSetVarItemView& item) = nullptr;
    void (*read) (const CmCompoDataField& field, CwSetVarInput& input) = nullptr;
    void (*write) (CmCompoDataField& field, const CwSetVarRaw& state) = nullptr;
    CwSetVarRaw empty = std::string (); // what an emptied field is given

    // Without what stands beside the control.
    int (*height) (const CwSetVarVar& variable, const CwSetVarHeights& heights) = nullptr;
    TitleHeight titleHeight = TitleHeight::Line;

    // Whether it can take the height that is left on its page.
    bool (*stretches) (const CwSetVarVar& variable) = nullptr;

    bool takesFocus = false;
    bool isSearchable = false;
};

const CwSetVarItemRow& CwSetVarRowOf (CwSetVarItemKind kind);

// That of a variable's control. A label without a name has none.
std::optional<CwSetVarItemKind> CwSetVarItemKindOf (const CwSetVarVar& variable);
