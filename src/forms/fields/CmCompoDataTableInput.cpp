// Tables that the user fills in: rows are added and edited in a form of their own (TableInput), have a state that a
// menu changes (TableState), or are only checked (TableEx).
#include "base/CuListText.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/fields/CmCompoDataLiteral.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "script/builtins/common.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/engine/CwSNumericConstant.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStructMan.h"
#include "settings/CwCfgFile.h"
#include "ui/trees/CmScriptTableInputCtrl.h"

#include <QContextMenuEvent>

#include <algorithm>

using namespace CmCompoDataLiteral;

namespace
{
// Reads the definition of a table variable into a TableInput, builds the list control from it and
// carries the rows between control and variable as text. The three define functions share
// readTable and pass it their type; later steps branch on that type or on fields that kept their
// defaults. A separate form edits single rows in two of the types, and event handlers of the
// script may translate between a row and that form. The control works through its window, so build
// creates the window first, then calls Init, and hands over the initial state last.
struct TableInput
{
    enum class Type
    {
        Input,
        State,
        Ex
    };
    // The order is fixed on two sides: readTable maps the position in "N|Y|Activate" to these
    // values, and build casts them straight to the control's MultiAdd.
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
    // Also null when the file is not named or cannot be loaded, or when an earlier key was already
    // invalid. Holds the ownership: the control gets a raw pointer to it.
    std::shared_ptr<CwCfgFile> rowEditor; // defines the form for one row; none in a TableEx
    bool isOwnEditor = false;             // in the same definition
    std::string dataSection, columnName;
    // -1 stands for a key that is not given.
    int minInput = -1, maxInput = -1;
    // menuColumn is set for a TableState and selectColumn for a TableEx; elsewhere they keep -1.
    int menuColumn = -1, selectColumn = -1; // from 0
    AddMulti addMulti = AddMulti::No;
    bool hasAutoAction = false;
};

// ---- Their definition

std::shared_ptr<CwCfgFile> readRowEditor (CwSetVarKeys& keys)
{
    const std::string file = keys.RequireList ("DataFile", 10830);
    if (file.empty ())
        return nullptr;
    // A single dot means that the form for a row stands in the same definition as the table. This
    // returns the very same pointer, which readTable compares to recognise the case.
    if (file == ".")
        return keys.Config ();
    auto config = std::make_shared<CwCfgFile> ();
    // The name is made absolute on the basis of the definition's own file name.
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

// The result has exactly one type for each column, whatever the key holds. Missing or empty texts
// keep type 1, and surplus texts are ignored: three columns with "2||5|7" give 2, 1, 5.
std::vector<int> readSortTypes (CwSetVarKeys& keys, std::size_t columns)
{
    const std::vector<std::string> texts = CuSplit (keys.Text ("SortTypes"), '|');
    std::vector<int> types (columns, 1);
    for (std::size_t i = 0; i < std::min (columns, texts.size ()); ++i)
        if (!texts[i].empty ())
        {
            // A text that is no numeric constant makes the key invalid; its column keeps type 1,
            // so the vector stays usable while further keys are read.
            if (const auto type = GetNumericConstant (texts[i]))
                types[i] = static_cast<int> (*type);
            else
                keys.Invalid ("SortTypes");
        }
    return types;
}

// Reads what the three types have in common and, depending on the type, what two or one of them
// need. The layout has to come first, because its number of columns sizes the sort types and
// limits SelectCol.
TableInput readTable (CwSetVarKeys& keys, TableInput::Type type)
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
    // An empty entry means sorted, while an explicit 0 goes through the conversion like any other
    // number. Where the key yields no flags, the field keeps its 0.
    if (const auto flags = keys.Flags ("Flags"))
        data.flags = keys.Text ("Flags").empty () ? sorted : CnvTableInputFlags (*flags);
    data.addMulti = keys.OneOf<TableInput::AddMulti> ("AddMulti", "N|Y|Activate");
    data.sortTypes = readSortTypes (keys, data.columns.size ());

    const int selectColumn = keys.Integer ("SelectCol");
    // The key counts from 1 and the field from 0. With four columns, 4 becomes 3, while 0 and 5
    // leave the -1 that means no such column.
    if (type == TableInput::Type::Ex && selectColumn > 0 && selectColumn <= static_cast<int> (data.columns.size ()))
        data.selectColumn = selectColumn - 1;
    data.hasAutoAction = keys.IsOn ("AutoAction");
    // The action works on a selectable row, so it needs both a TableEx and a given SelectCol.
    if (data.hasAutoAction && (type != TableInput::Type::Ex || keys.Text ("SelectCol").empty ()))
    {
        keys.Fail (10817, {"Die automatische Aktion kann nur für Tabellen mit auswählbaren Zeilen aktiviert werden.",
                           "The automatic action can only be activated for tables with selectable lines."});
        keys.Invalid ("AutoAction");
    }

    // Once an earlier key has failed, no row form is loaded and DataSec is not asked for, so these
    // add no further messages.
    if (type != TableInput::Type::Ex && keys.IsValid ())
    {
        data.rowEditor = readRowEditor (keys);
        // Compares the pointers, not the contents: a definition that names its own file instead of
        // the dot is opened a second time and counts as a foreign one.
        data.isOwnEditor = data.rowEditor == keys.Config ();
        data.dataSection = keys.RequireList ("DataSec", 10830);
    }
    if (type == TableInput::Type::Input)
    {
        data.columnName = keys.Text ("ColumnName");
        data.keyColumns = CwSetVarColumns (keys.Text ("UniqueKeyCol"));
    }
    return data;
}

std::any defineInput (CwSetVarKeys& keys, CwSetVarVar&)
{
    return readTable (keys, TableInput::Type::Input);
}

std::any defineState (CwSetVarKeys& keys, CwSetVarVar&)
{
    TableInput table = readTable (keys, TableInput::Type::State);
    table.menu = keys.RequireList ("Menu", 10830);
    keys.RequireList ("MenuCol", 10830);
    // RequireList only makes sure that the key is there; the number is read here and moved to a
    // count from 0, so 3 becomes 2.
    table.menuColumn = keys.Integer ("MenuCol") - 1;
    // Each menu line takes three strings, so six pass and seven fail, and the number found goes
    // into the message. Escaped separators do not count as a border. After an earlier failure this
    // check is skipped.
    if (const std::size_t count = CuSplitEscaped (table.menu, '|', '\\').size (); keys.IsValid () && count % 3 != 0)
        keys.Fail (
            0,
            {"Der Eintrag muß für jede Menüzeile drei Elemente angeben, er enthält jedoch insgesamt [*] Elemente.",
             "The entry must specify three strings for each line in the menu, but it contains [*] strings."},
            count);
    return table;
}

std::any defineEx (CwSetVarKeys& keys, CwSetVarVar&)
{
    return readTable (keys, TableInput::Type::Ex);
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    if (variable.As<TableInput> ()->hasAutoAction)
        hint.AddDoubleClick ();
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Tree (variable.As<TableInput> ()->lines);
}

// ---- Their control

class CmCompoDataTableInput : public CmCompoDataCtl<CmScriptTableInputCtrl, CmCompoDataTableInput,
                                                    CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Definition = CmScriptTableInputCtrl::Definition;

    // With an action, a double click does the same as the host's default button.
    CmCompoDataTableInput (CmCompoData& form, Definition definition, std::vector<std::string> columns,
                           std::vector<int> types, bool hasAction, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help),
          definition_ (std::move (definition)),
          columns_ (std::move (columns)),
          types_ (std::move (types)),
          hasAction_ (hasAction)
    {
    }

    // Needs the window: call it after the control was created and before rows are set.
    void Init (CmScriptTableInputCtrl::Setup setup, const CmScriptTableInputCtrl::Content& content);

    // The text of a TABLE value.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    // Replaces the rows; titles and column types still come from the definition.
    void SetRows (std::string_view text);

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    // Nested, so that it may use the private definition and flags of the control.
    class Window;

    CwSValue TableOf (std::string_view text) const;

    // Contains the raw pointer to the row form that the variable's TableInput owns, so the
    // variable has to outlive this control.
    const Definition definition_;
    const std::vector<std::string> columns_;
    const std::vector<int> types_;
    const bool hasAction_;
};

// Handlers may translate between a row and the fields of its form. What stays empty is as without a handler.
class CmCompoDataTableInput::Window : public CmScriptTableInputCtrl, public CmScriptTableInputCtrl::DlgCallback
{
public:
    // Keeps a reference to the control, which therefore has to live at least as long as its
    // window.
    Window (QWidget* parent, CmCompoDataTableInput& control)
        : CmScriptTableInputCtrl (parent, control.definition_), control_ (control)
    {
    }

    // Both return false when the handler fails or, for ToDlg, when its answer has the wrong form.
    // An answer that is no map counts as success and leaves the second argument as it came.
    bool ToDlg (const CuNameValueList& row, CuDataVarList& variables) override;
    bool FromDlg (const CuDataVarList& variables, CuNameValueList& row) override;

protected:
    void OnContentChanged () override { control_.FireChanged (); }
    // The result says whether there is an action, not how it went.
    bool OnDblClkAction () override
    {
        if (control_.hasAction_)
            control_.owner_.DoubleClicked ();
        return control_.hasAction_;
    }
    void contextMenuEvent (QContextMenuEvent* event) override
    {
        // The menu of the form is tried only if the flag asks for it. When it does not open, the
        // table's standard menu appears instead, so a right click is not lost.
        const bool hasOwnMenu = control_.definition_.options & OwnMenu;
        if (!hasOwnMenu || !control_.PopupFieldMenu (event->globalPos ()))
            CmScriptTableInputCtrl::contextMenuEvent (event);
    }

private:
    CmCompoDataTableInput& control_;
};

bool CmCompoDataTableInput::Window::ToDlg (const CuNameValueList& row, CuDataVarList& variables)
{
    CwSValue argument, answer;
    // The handler gets the row as one argument, made of its names and values.
    argument.Create<CwSPair> ().FromNameValueList (row);
    if (!control_.owner_.CallHandler (CmCompoDataEvent::TableInputBrokerToDlg, control_.Field (), {&argument, 1},
                                      &answer))
        return false;
    // The answer is merged: fields of the form that it does not name keep what they had.
    if (answer.Is (CwSType::Map))
        for (const CwSMap::Entry& entry : answer.Get<CwSMap> ())
        {
            const auto members = CwSReadStruct (entry.value, "ccDataVar");
            // Fields from entries before the faulty one have already been set by then; the caller
            // learns of the failure through the result.
            if (!members)
                return control_.owner_.FailHandler (CmCompoDataEvent::TableInputBrokerToDlg, control_.Field ());
            // The members come by position: text, null flag, extended text. FromDlg builds the
            // same struct in the same order, so a change has to be made in both.
            variables.Set (entry.key.GetString (),
                           {std::string ((*members)[0].GetString ()), (*members)[1].GetBool (),
                            std::string ((*members)[2].GetString ())});
        }
    return true;
}

bool CmCompoDataTableInput::Window::FromDlg (const CuDataVarList& variables, CuNameValueList& row)
{
    const CwSTypeDesc type = CwSStructMan::Builtin ("ccDataVar");
    CwSValue argument, answer;
    // Refers into argument, so the loop fills the very map that is passed to the handler.
    CwSMap& values = argument.Create<CwSMap> (CwSTypeDesc::InitMap (CwSType::String, type));
    // A variable without an extended text is passed with an empty one, so the handler cannot tell
    // the two apart.
    for (const auto& [name, variable] : variables)
        values.Set (
            CwSValue::String (name),
            CmCompoDataExt::MakeStruct (type, {CwSValue::String (variable.value), CwSValue::Bool (variable.isNull),
                                               CwSValue::String (variable.extended.value_or (""))}));
    if (!control_.owner_.CallHandler (CmCompoDataEvent::TableInputBrokerFromDlg, control_.Field (), {&argument, 1},
                                      &answer))
        return false;
    if (answer.Is (CwSType::Map))
        row = answer.Get<CwSMap> ().ToNameValueList ();
    return true;
}

QWidget* CmCompoDataTableInput::MakeWindow (QWidget* parent, unsigned)
{
    return new Window (parent, *this);
}

// With the titles and types of the definition, whatever the text says of them. A remembered text may be older than a
// column: its rows stay.
CwSValue CmCompoDataTableInput::TableOf (std::string_view text) const
{
    // Lasts until the end of the function, so a text that does not fit the definition is adapted
    // without messages.
    const CuMsgSuppress quiet;
    const auto count = static_cast<std::uint32_t> (columns_.size ());
    // Read without a demand on the number of columns; the adjustment follows. Text with two
    // columns for a definition of three thus keeps its rows and gains a third column.
    CwSValue value = valueOf (text, CwSTypeDesc::InitTable (CwSType::String, 0));
    if (const auto& read = value.Get<CwSTable> (); read.GetColumnCount () != count)
        read.AdjustColumnCount (count, value);
    auto& table = value.Get<CwSTable> ();
    for (std::uint32_t column = 0; column < count; ++column)
    {
        table.SetColumnTitle (column, columns_[column]);
        if (column < types_.size ())
            table.SetColumnType (column, types_[column]);
    }
    return value;
}

void CmCompoDataTableInput::Init (CmScriptTableInputCtrl::Setup setup, const CmScriptTableInputCtrl::Content& content)
{
    On<Window> (
        [&] (Window& table)
        {
            // The window is its own callback for the row form, which is how ToDlg and FromDlg come
            // to be called.
            setup.callback = &table;
            // The empty text gives a table without rows that still carries titles and types. It is
            // a temporary that ends with this statement, so no reference to it may be kept.
            table.Init (std::move (setup), TableOf ({}).Get<CwSTable> (), content);
        });
}

std::string CmCompoDataTableInput::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    // The empty string is the result where there is no window; complaint then stays as the caller
    // set it.
    return On<Window> (std::string (),
                       [&] (const Window& table)
                       {
                           CwSValue rows;
                           // The complaint does not stop the rows from being returned: the caller
                           // gets both and decides.
                           complaint = table.GetTable (rows, requiredMessage, false);
                           return textOf (rows);
                       });
}

void CmCompoDataTableInput::SetRows (std::string_view text)
{
    On<Window> ([&] (Window& table) { table.SetTable (TableOf (text).Get<CwSTable> (), {}); });
}

void CmCompoDataTableInput::Find (const CmCompoDataSearch& search)
{
    On<Window> (
        [&] (Window& table)
        { table.FindText (search.flags, search.text, search.columns, search.StartLine (), search.criteria); });
}

// Threes of what people read, what it stands for, and flags. The last ones may be missing.
std::vector<CmScriptTableInputCtrl::MenuLine> menuLines (std::string_view text)
{
    std::vector<CmScriptTableInputCtrl::MenuLine> lines;
    std::vector<std::string> texts = CuSplitEscaped (text, '|', '\\');
    // Rounds up to a multiple of three, so that the loop can read i + 1 and i + 2 without a test.
    // Seven texts become nine, six stay six, none stay none.
    texts.resize ((texts.size () + 2) / 3 * 3);
    for (std::size_t i = 0; i < texts.size (); i += 3)
    {
        // A third text that is missing or no constant quietly counts as 0.
        const CuMsgSuppress quiet;
        lines.push_back (
            {texts[i], texts[i + 1], static_cast<unsigned> (GetNumericConstant (texts[i + 2]).value_or (0))});
    }
    return lines;
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Data = TableInput;
    using Control = CmScriptTableInputCtrl;
    const Data& data = *item.variable->As<Data> ();
    // A row form from the same definition shares the approval of the open form; one from another
    // file needs a stamp of its own. Without a row form this is false.
    const bool isApproved = data.isOwnEditor ? make.Form ().IsApproved ()
                                             : data.rowEditor && CwSetVarDefinition::IsStamped (*data.rowEditor);
    // The -1 for no menu column is raised to 0 here, while checkColumn passes its -1 on.
    Control::Definition definition {.options = data.flags,
                                    .display = {},
                                    .rowDialog = data.rowEditor.get (),
                                    .isApproved = isApproved,
                                    .section = data.dataSection,
                                    .menu = {},
                                    .menuColumn = std::max (data.menuColumn, 0),
                                    .checkColumn = data.selectColumn,
                                    .multiAdd = static_cast<Control::MultiAdd> (data.addMulti),
                                    .sizedColumns = data.autoColumns,
                                    .keyColumns = data.keyColumns};
    // The texts are parsed before any control exists, so a faulty one ends the build with nothing
    // to take back.
    if (!readNamedTexts ("Display", data.display, definition.display))
        return false;
    // Both members get an empty vector first, because the reading below dereferences them.
    Control::Content content {.hiddenColumns = std::vector<int> (), .defaults = std::vector<std::string> ()};
    if (!readNumbers ("SkipCol", data.skipColumns, *content.hiddenColumns) ||
        !readTexts ("DefVal", data.defaults, *content.defaults))
        return false;
    if (data.type == Data::Type::State)
        definition.menu = menuLines (data.menu);

    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    // The definition is moved away here and must not be used further down; columns and types are
    // copied, as the variable keeps its own.
    CmCompoDataTableInput& table = CmCompoDataTableInput::New (make.Form (), std::move (definition), data.columns,
                                                               data.sortTypes, data.hasAutoAction, item.variable);
    CmCompoDataField& field = make.AddField (item, {&table});
    make.Create (table, item, CmStyle::TabStop, item.place);
    make.NumberParts (table);
    Control::Setup setup {.key = data.store, .minimum = data.minInput, .maximum = data.maxInput};
    // Without a name the prefix keeps the default of Setup.
    if (!data.columnName.empty ())
        setup.prefix = data.columnName;
    // Comes after Create, as it needs the window, and before Finish, which receives the initial
    // state and needs the columns in place.
    table.Init (std::move (setup), content);
    return make.Finish (field, item, state, item.place);
}

// Nobody can add lines to those that are there to be checked or to have a state: these lose their checks and states.
void clear (CmCompoDataField& field)
{
    // The cast relies on build, which gives the field this table as its single control.
    static_cast<CmCompoDataTableInput*> (field.Main ())->GetControl ()->DeleteAll ();
}

// The three kinds differ in their define function alone; the rest adapts to the data that it
// returned.
constexpr CwSetVarKind kindOf (std::any (*define) (CwSetVarKeys& keys, CwSetVarVar& variable))
{
    return {.define = define,
            .hint = hint,
            .canBeRequired = false,
            .height = height,
            .firstLine = CwSetVarFirstLine,
            .stretches = CwSetVarStretches,
            .build = build,
            .read = readRows<CmCompoDataTableInput>,
            .write = writeRows<CmCompoDataTableInput>,
            .clear = clear,
            .isSearchable = true};
}
}

const CwSetVarKind CmCompoDataKinds::TableInput = kindOf (defineInput);
const CwSetVarKind CmCompoDataKinds::TableState = kindOf (defineState);
const CwSetVarKind CmCompoDataKinds::TableEx = kindOf (defineEx);
