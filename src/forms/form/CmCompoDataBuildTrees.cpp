// Fields with a control of many parts: trees, tables, formatted texts. Definitions describe their contents as texts that
// stand for values of scripts.
#include "base/CuListText.h"
#include "forms/fields/CmCompoDataColTree.h"
#include "forms/fields/CmCompoDataExplorer.h"
#include "forms/fields/CmCompoDataFormatText.h"
#include "forms/fields/CmCompoDataRichEdit.h"
#include "forms/fields/CmCompoDataTable.h"
#include "forms/fields/CmCompoDataTree.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "script/engine/CwSNumericConstant.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSTree.h"

namespace
{
// The value that a key of the definition stands for. False after a message that names the key.
bool convert (const char* key, std::string_view text, CwSTypeDesc type, CwSValue& value)
{
    // The value first holds the text and is then converted in place. Only if that fails does the
    // right side of the || run, which reports the key and supplies the result.
    value.SetString (text);
    return CwSValue::ConvertToType (ConvParseText, value, type) ||
           CuFail (0,
                   {"Das Attribut \"[*]\" des Eingabefeldes enthält einen ungültigen Wert:",
                    "The control's attribute \"[*]\" contains an invalid value:"},
                   key);
}

// The items of a list; none for an empty text.
template <class Item, class Read>
bool convertList (const char* key, std::string_view text, CwSType type, std::vector<Item>& items, const Read& read)
{
    // An empty text succeeds without a conversion, so an attribute that is left out is no error.
    // Items are appended to what the vector already has; callers pass empty ones.
    CwSValue list;
    if (text.empty ())
        return true;
    if (!convert (key, text, CwSTypeDesc::InitList (type), list))
        return false;
    for (const CwSValue& item : list.Get<CwSList> ().Values ())
        items.push_back (read (item));
    return true;
}

bool readTexts (const char* key, std::string_view text, std::vector<std::string>& texts)
{
    return convertList (key, text, CwSType::String, texts,
                        [] (const CwSValue& item) { return std::string (item.GetString ()); });
}

bool readNumbers (const char* key, std::string_view text, std::vector<int>& numbers)
{
    return convertList (key, text, CwSType::Integer, numbers,
                        [] (const CwSValue& item) { return static_cast<int> (item.GetInteger ()); });
}

bool readNamedTexts (const char* key, std::string_view text, CuNameValueList& texts)
{
    // Unlike the lists, a map that is read replaces the former contents of texts. An empty text
    // leaves them as they are.
    CwSValue map;
    if (text.empty ())
        return true;
    if (!convert (key, text, CwSTypeDesc::InitMap (CwSType::String, CwSType::String), map))
        return false;
    texts = map.Get<CwSMap> ().ToNameValueList ();
    return true;
}

// Threes of what people read, what it stands for, and flags. The last ones may be missing.
std::vector<CmScriptTableInputCtrl::MenuLine> menuLines (std::string_view text)
{
    std::vector<CmScriptTableInputCtrl::MenuLine> lines;
    // The backslash lets a text contain the separator itself.
    std::vector<std::string> texts = CuSplitEscaped (text, '|', '\\');
    // Rounds up to whole threes, so that the loop can read i + 2 without a test: 4 texts become 6,
    // 3 stay 3, and none stay none. The added ones are empty.
    texts.resize ((texts.size () + 2) / 3 * 3);
    for (std::size_t i = 0; i < texts.size (); i += 3)
    {
        // Flags that are missing or not a known constant count as 0, and the user is not to be
        // bothered with a message about them.
        const CuMsgSuppress quiet;
        lines.push_back (
            {texts[i], texts[i + 1], static_cast<unsigned> (GetNumericConstant (texts[i + 2]).value_or (0))});
    }
    return lines;
}
}

// Their parts have numbers too, which follow that of the whole.
template <class Control>
void CmCompoDataBuild::NumberParts (Control& control)
{
    // The number before nextId_ is the last one given out, that of the whole control, so this has
    // to come right after Create. The result becomes the next free number; otherwise later
    // controls could get numbers that the parts already have. Without a control the count stays as
    // it is.
    if (auto* const window = control.GetControl ())
        nextId_ = window->SetControlIds (nextId_ - 1);
}

bool CmCompoDataBuild::Table (const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<CwSetVarData::Table> ();
    CwSValue content;
    // The definition is read before anything is added to the form, so a table that cannot be read
    // leaves no field behind. The other methods here keep to the same order.
    if (!convert ("Table", data.table, CwSTypeDesc::InitTable (CwSType::String, 0), content))
        return false;
    const CmCompoData::ControlState state = InitialState (*item.variable);
    CmCompoDataTable& table = CmCompoDataTable::New (form_, item.variable);
    CmCompoDataField& field = AddField (item, {&table});
    Create (table, item, CmStyle::TabStop, item.place);
    // Without a control there is nothing to fill and the field is still finished. If filling
    // fails, building stops here.
    if (auto* const window = table.GetControl ();
        window && !window->Fill (content.Get<CwSTable> (), data.flags, data.minSelect, data.store))
        return false;
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::TableInput (const CwSetVarItemView& item)
{
    using Data = CwSetVarData::TableInput;
    using Control = CmScriptTableInputCtrl;
    const Data& data = *item.variable->As<Data> ();
    // Display and menu start empty and are filled below, once their texts are read. A negative
    // menu column becomes column 0. The row editor is lent as a plain pointer; the variable's data
    // keeps owning it.
    Control::Definition definition {.options = data.flags,
                                    .display = {},
                                    .rowDialog = data.rowEditor.get (),
                                    .section = data.dataSection,
                                    .menu = {},
                                    .menuColumn = std::max (data.menuColumn, 0),
                                    .checkColumn = data.selectColumn,
                                    .multiAdd = static_cast<Control::MultiAdd> (data.addMulti),
                                    .sizedColumns = data.autoColumns,
                                    .keyColumns = data.keyColumns};
    if (!readNamedTexts ("Display", data.display, definition.display))
        return false;
    // Both members are given empty vectors at once, because the calls below write through them.
    // They thus count as present even if the attributes are empty.
    Control::Content content {.hiddenColumns = std::vector<int> (), .defaults = std::vector<std::string> ()};
    if (!readNumbers ("SkipCol", data.skipColumns, *content.hiddenColumns) ||
        !readTexts ("DefVal", data.defaults, *content.defaults))
        return false;
    // For the other types the menu text is not even read, and the definition keeps an empty menu.
    if (data.type == Data::Type::State)
        definition.menu = menuLines (data.menu);

    const CmCompoData::ControlState state = InitialState (*item.variable);
    // The definition is moved away here, so everything in it has to be complete before this line.
    CmCompoDataTableInput& table = CmCompoDataTableInput::New (form_, std::move (definition), data.columns,
                                                               data.sortTypes, data.hasAutoAction, item.variable);
    CmCompoDataField& field = AddField (item, {&table});
    Create (table, item, CmStyle::TabStop, item.place);
    NumberParts (table);
    // The contents follow only after the control has been created and its parts numbered. The
    // prefix is set only for a named column; otherwise Setup keeps its own default.
    Control::Setup setup {.key = data.store, .minimum = data.minInput, .maximum = data.maxInput};
    if (!data.columnName.empty ())
        setup.prefix = data.columnName;
    table.Init (std::move (setup), content);
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::Tree (const CwSetVarItemView& item)
{
    using Mode = CmCompoDataTree::Mode;
    const auto& data = *item.variable->As<CwSetVarData::Tree> ();
    CwSValue catalogue;
    CuNameValueList texts;
    // The || stops at the first attribute that cannot be read, so the user gets one message and
    // not two.
    if (!convert ("Table", data.table, CwSTypeDesc::InitTable (CwSType::String, 4), catalogue) ||
        !readNamedTexts ("TextMap", data.textMap, texts))
        return false;
    // Two kinds of item share this method and the same data; only the mode tells the control
    // whether to have a list beside the tree.
    const bool hasList = item.kind == CwSetVarItemKind::TreeList;
    const CmCompoData::ControlState state = InitialState (*item.variable);
    CmCompoDataTree& tree = CmCompoDataTree::New (form_, hasList ? Mode::TreeAndList : Mode::Tree, std::move (texts),
                                                  data.display, item.variable);
    CmCompoDataField& field = AddField (item, {&tree});
    Create (tree, item, CmStyle::TabStop, item.place);
    NumberParts (tree);
    // The catalogue is a local value and is handed over while it still exists. The texts have
    // already gone to the tree when it was made.
    if (CmScriptTreeCtrl* const window = tree.GetControl ())
        window->SetData (catalogue.Get<CwSTable> (), {.key = data.store,
                                                      .descriptionLines = data.descriptionLines,
                                                      .minSelect = data.minSelect,
                                                      .options = data.flags,
                                                      .treeWidth = data.treeWidth});
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::ColumnTree (const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<CwSetVarData::ColumnTree> ();
    CmCompoDataColTree::Definition definition {
        .key = data.store, .options = data.flags, .titles = {}, .menu = {}, .stretchColumns = data.autoColumns};
    // Titles and menu are written straight into the definition, which is why it starts with both
    // empty. Either one may be left out.
    if (!readTexts ("Columns", data.columns, definition.titles) || !readTexts ("Menu", data.menu, definition.menu))
        return false;
    const CmCompoData::ControlState state = InitialState (*item.variable);
    // The definition is not moved, unlike that of the input table, since its titles are counted
    // below for the widths.
    CmCompoDataColTree& tree = CmCompoDataColTree::New (
        form_, definition, CmCompoDataColTree::Icons {data.icon, data.iconFolderOpen, data.iconFolderClosed},
        item.variable);
    CmCompoDataField& field = AddField (item, {&tree});
    Create (tree, item, CmStyle::TabStop, item.place);
    NumberParts (tree);
    if (CmScriptQtzColTreeCtrl* const window = tree.GetControl ())
    {
        // This can be asked only of a created control, so on failure the field has already been
        // added to the form.
        if (!window->IsUsable ())
            return false;
        constexpr int actionButton = 114; // with its gap, and the frame
        // At least one column is assumed, or the next line would divide by zero without titles. An
        // item 614 wide leaves 500: four titles get 125 each, no titles one column of 500. The
        // division drops the remainder, so the columns may end a few pixels short.
        const std::size_t columns = std::max<std::size_t> (definition.titles.size (), 1);
        const std::vector<int> widths (columns, (item.place.width () - actionButton) / static_cast<int> (columns));
        window->SetHeader (widths, false, false); // until the user has others
    }
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::Explorer (const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<CwSetVarData::Explorer> ();
    CwSValue tree, columns;
    // A tree comes from one of three places. Normally its text is in the definition and is
    // converted like other attributes. A virtual one is taken from a global that data.tree names.
    // If the form is only being checked and no script is calling, a tree with a single node takes
    // its place, so that the rest can still be checked.
    if (!data.isVirtual)
    {
        if (!convert ("Tree", data.tree, CwSTypeDesc::InitTree (), tree))
            return false;
    }
    else if (form_.isCheckOnly_ && !form_.CallingEngine ()) // what the script will have is not known
        tree.Create<CwSTree> ().InsertNode ("Root", {});
    else if (!CopyGlobal (data.tree, CwSTypeDesc::InitTree (), tree))
        return false;
    // Columns are optional. The value holds a table only if the text was not empty, so the call of
    // Fill below has to make the same test before it asks for one, and passes a null pointer
    // otherwise.
    if (!data.tableColumns.empty () &&
        !convert ("TableColumns", data.tableColumns, CwSTypeDesc::InitTable (CwSType::String, 3), columns))
        return false;

    const CmCompoData::ControlState state = InitialState (*item.variable);
    CmCompoDataExplorer& explorer = CmCompoDataExplorer::New (form_, item.variable);
    CmCompoDataField& field = AddField (item, {&explorer});
    Create (explorer, item, CmStyle::TabStop, item.place);
    NumberParts (explorer);
    // Tree and columns are local and end with this method; Fill is given references to them, not
    // ownership.
    if (CmScriptExplorerCtrl* const window = explorer.GetControl ())
        window->Fill (tree.Get<CwSTree> (), data.tableColumns.empty () ? nullptr : &columns.Get<CwSTable> (),
                      {.key = data.store,
                       .descriptionLines = data.descriptionLines,
                       .minSelect = data.minSelect,
                       .options = data.flags,
                       .treeWidth = data.treeWidth,
                       .icon = data.icon,
                       .openIcon = data.iconFolderOpen,
                       .closedIcon = data.iconFolderClosed});
    return Finish (field, item, state, item.place);
}

bool CmCompoDataBuild::RichEdit (const CwSetVarItemView& item)
{
    using Data = CwSetVarData::RichEdit;
    using Control = CmScriptRichEditCtrl;
    const Data& data = *item.variable->As<Data> ();
    // Turns a yes or no into the bit of an option or into 0, so that the results can be joined
    // with |.
    const auto option = [] (bool isOn, Control::Option value) { return isOn ? value : 0u; };
    const CmCompoData::ControlState state = InitialState (*item.variable);
    // The options are fixed when the control is made, so they are all worked out in this call.
    // NativeKeys goes only with contents that are full RTF; for other contents that bit stays 0.
    CmCompoDataRichEdit& edit = CmCompoDataRichEdit::New (
        form_, item.variable,
        option (data.wrapsWords, Control::WordWrap) | option (data.hasButtons, Control::Toolbar) |
            option (data.content == Data::Content::FullRtf, Control::NativeKeys) |
            option (data.isReadOnly, Control::ReadOnly) | option (data.isBorderless, Control::Borderless));
    CmCompoDataField& field = AddField (item, {&edit});
    Create (edit, item, CmStyle::TabStop, item.place);
    // Has to follow Create, as it starts from the number given out last.
    NumberParts (edit);
    return Finish (field, item, state, item.place);
}

// Lines with simple styles, or a whole document.
bool CmCompoDataBuild::FormatText (const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<CwSetVarData::FormatText> ();
    const CmCompoData::ControlState state = InitialState (*item.variable);
    // The two classes have only a base in common, so one branch is cast to it; without that the ?:
    // would have no common type. The result is a reference to the control that was made, not a
    // copy. Print header and footer, the settings key and the calling engine reach only the
    // extended control; the simple list is made from the form alone.
    CmCompoDataConn& text = data.isExtended ? static_cast<CmCompoDataConn&> (CmCompoDataFormatText::New (
                                                  form_,
                                                  CmFormatTextOptions {.header = data.printHeader,
                                                                       .footer = data.printFooter,
                                                                       .settingsKey = data.store,
                                                                       .engine = form_.CallingEngine (),
                                                                       .isInDialog = data.isTransparent},
                                                  data.constantValue))
                                            : CmCompoDataStyleList::New (form_);
    CmCompoDataField& field = AddField (item, {&text});
    Create (text, item, CmStyle::TabStop, item.place);
    // From here on both sorts are handled through the base class, so creating and finishing are
    // the same for them.
    return Finish (field, item, state, item.place);
}
