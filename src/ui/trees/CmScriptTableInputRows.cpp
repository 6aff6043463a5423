// The rows of a table input in their form: a row becomes the variables of a data dialog, and comes back from there.
//
// Where columns are keys, the form itself refuses a key that another row has. For that its definition gets a handler,
// as a script, with the keys of all other rows. It is there as long as the form is open.
#include "ui/trees/CmScriptTableInputCtrl.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStrBuf.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "ui/windows/CuDataDialog.h"

#include <algorithm>

namespace
{
constexpr char handlerSection[] = "Handler|__CmScriptCtrl_Id_Filter@";
constexpr char anotherLine[] = "_AddMultiLine", another[] = "_AddMulti";
constexpr int rowDialogWidth = 800, aborted = 3;

constexpr const char* handlerStart = "Map String To Integer gmsiUsed\n"
                                     "Bool                  gbUsed = False\n"
                                     "\n"
                                     "Function __DataOnValidate2_[*] (*uData As Struct DataValidate) As String\n"
                                     "  String                sRet\n"
                                     "  List Of String        lsKey\n"
                                     "  Struct ccDataVar      uVal\n"
                                     "\n";
constexpr const char* handlerValue = "  uVal = DataGetValue ([*]) If (uVal.bNull) uVal.sValue = \"\" EndIf\n"
                                     "  lsKey.Add (uVal.sValue)\n";
constexpr const char* handlerEnd = "\n"
                                   "  If (Not gbUsed)\n"
                                   "    gbUsed = True\n"
                                   "    gmsiUsed.FastAccess ([*])\n"
                                   "\n"
                                   "[*]"
                                   "  EndIf\n"
                                   "\n"
                                   "  If (gmsiUsed.HasKey (lsKey))\n"
                                   "    sRet = [*]\n"
                                   "  EndIf\n"
                                   "\n"
                                   "  Return (sRet)\n"
                                   "EndFunction\n"
                                   "\n";

std::string literal (std::string_view text)
{
    CuStrVar quoted;
    quoted.AppendScriptLiteral (text, true, true);
    return std::string (quoted.Peek ());
}

// Cells are texts only: an empty one stands for a field without a value, whatever that field still shows.
std::string cellOf (const CwDataVar& variable)
{
    return variable.isNull ? std::string () : variable.value;
}

std::string cellOf (const CuDataVarList& variables, std::string_view name)
{
    const CwDataVar* const variable = variables.Find (name);
    return variable ? cellOf (*variable) : std::string ();
}
}

bool CmScriptTableInputCtrl::RowToValues (CuDataVarList& variables, const Row* row) const
{
    const auto textOf = [&] (int column)
    {
        return row                               ? std::string (row->cells[column].GetString ())
               : column < std::ssize (defaults_) ? defaults_[column]
                                                 : std::string ();
    };
    CuNameValueList values;
    for (int column = 0; column < columnCount_; ++column)
        values.Set (VariableOf (column), textOf (column));
    variables.Clear ();
    if (setup_.callback && !setup_.callback->ToDlg (values, variables))
        return false;
    if (variables.Count () == 0)
        for (const auto& [name, value] : values)
            variables.Set (name, {value, row && value.empty ()});
    return true;
}

void CmScriptTableInputCtrl::ValuesToRow (const CuDataVarList& variables, const Row& row)
{
    const QPersistentModelIndex place = list_->indexFromItem (&row);
    CuNameValueList values;
    if (setup_.callback && !setup_.callback->FromDlg (variables, values))
        return;
    auto* const target = static_cast<Row*> (list_->itemFromIndex (place));
    if (!target) // the handler has filled the table anew
        return;
    if (values.Count () == 0)
        for (const auto& [name, variable] : variables)
            values.Set (name, cellOf (variable));
    for (int column = 0; column < columnCount_; ++column)
        SetCell (*target, column, values.Get (VariableOf (column)).value_or (""));
}

bool CmScriptTableInputCtrl::RunRowDialog (CuDataVarList& values, int initId, int reportId)
{
    // The names of the columns become code, in the handler for the keys.
    const bool isApproved = definition_.isApproved && std::ranges::all_of (setup_.prefix, CuIsWordChar);
    CuDataRequest request {.options = CuDataRequest::NoDefaults | CuDataRequest::NoClear | CuDataRequest::FixedSize,
                           .owner = this,
                           .values = values,
                           .definition = &*rowDialog_,
                           .isApproved = isApproved,
                           .section = definition_.section,
                           .width = rowDialogWidth};
    const CuDataAnswer answer = CuDataDialog::Run (request);
    const bool isShown = answer.code != aborted; // also one that ended with the program
    if (isShown && !answer.hasFailed)
        return answer.code == UiDialog::Ok;
    if (!isShown)
        CuFail (initId,
                {"Beim Initialisieren des Dialogs ist ein Fehler aufgetreten: [*]",
                 "An error occurred during initialization of the dialog: [*]"},
                answer.code);
    CuThreadContext::Get ().message.Assign (
        CuPickText ({"Beim Bearbeiten der eingegebenen Werte ist ein Fehler aufgetreten.",
                     "An error occurred while processing the specified values."}));
    CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, reportId, 0);
    return false;
}

// A box in the form of a new row: the user wants to enter one more behind it.
void CmScriptTableInputCtrl::OfferAnotherRow (CuDataVarList& values)
{
    const auto add = [this] (const char* name, const char* type, const CuText& title)
    {
        const std::string variable = CuFormat ("Data|[*]", name);
        rowDialog_->AddListItem (definition_.section, -1, name);
        rowDialog_->SetValue (variable, "Type", type);
        rowDialog_->SetValue (variable, "Config", name);
        rowDialog_->SetValue (variable, "Title", CuPickText (title));
    };
    add (anotherLine, "Line", {"Steuerung", "Control"});
    add (another, "Bool",
         {"Der Tabelle anschließend eine weitere Zeile hinzufügen", "Add another line to the table"});
    rowDialog_->SetValue (CuFormat ("Data|[*]", another), "FullRow", "y");
    values.Set (another, {definition_.multiAdd == MultiAdd::On ? "Y" : "N"});
}

void CmScriptTableInputCtrl::AddRows ()
{
    if (!rowDialog_ || IsStateTable ())
        return;
    const bool isMulti = definition_.multiAdd != MultiAdd::Off;
    bool wantsMore = true;
    while (wantsMore)
    {
        CuDataVarList values;
        if (!RowToValues (values, nullptr) || !GenerateValidationScript (nullptr))
            break;
        if (isMulti)
            OfferAnotherRow (values);
        const bool isEntered = RunRowDialog (values, 12259, 12260);
        if (isMulti)
            for (const char* const name : {anotherLine, another})
                rowDialog_->RemoveListItem (definition_.section, name);
        if (!isEntered)
            break;
        wantsMore = isMulti && CuStrIEqual (cellOf (values, another), "Y");

        Row& row = InsertRow (Has (Sortable) ? 0 : -1);
        Select (row);
        ValuesToRow (values, row);
        OnContentChanged ();
        SortByColumn (list_->sortColumn (), false);
        list_->scrollToItem (list_->current ()); // handlers may have replaced the row
    }
    RemoveValidationScript ();
}

void CmScriptTableInputCtrl::EditRow ()
{
    const Row* const row = SelectedRow ();
    if (!rowDialog_ || IsStateTable () || !row)
        return;
    const int place = list_->indexOf (row);
    const std::vector<CwSValue> cells = row->cells;
    const auto isSame = [] (const CwSValue& a, const CwSValue& b) { return a.GetString () == b.GetString (); };
    CuDataVarList values;
    if (RowToValues (values, row) && GenerateValidationScript (row) && RunRowDialog (values, 12261, 12262) &&
        place < list_->count () && std::ranges::equal (RowAt (place).cells, cells, isSame)) // else filled by a timer
    {
        ValuesToRow (values, RowAt (place));
        OnContentChanged ();
        SortByColumn (list_->sortColumn (), false);
    }
    RemoveValidationScript ();
}

void CmScriptTableInputCtrl::RunMenuLine (std::size_t number)
{
    if (!rowDialog_ || !IsStateTable () || number >= definition_.menu->size () || columnCount_ == 0)
        return;
    const MenuLine& line = (*definition_.menu)[number];
    Row* const row = SelectedRow ();
    if (line.display.empty ())
        return;
    if (line.flags & MenuLine::Clear)
        return DeleteAll ();
    if ((line.flags & MenuLine::ManualInput && row) || line.flags & MenuLine::SetAll)
        return AskForValue (line);
    if (line.flags == 0 && row)
    {
        SetCell (*row, MenuColumn (), line.internal);
        OnContentChanged ();
    }
}

// For the selected row, or for all.
void CmScriptTableInputCtrl::AskForValue (const MenuLine& line)
{
    constexpr char variable[] = "Col1"; // whatever the others are called
    const Row* const selected = SelectedRow ();
    const int place = selected ? list_->indexOf (selected) : -1;
    CuDataVarList values;
    if (selected)
    {
        const std::string_view cell = selected->cells[MenuColumn ()].GetString ();
        values.Set (variable, {std::string (cell), cell.empty ()});
    }
    if (GenerateValidationScript (selected) && RunRowDialog (values, 12261, 12262))
    {
        const std::string value = cellOf (values, variable);
        const bool isForOne = selected && line.flags & MenuLine::ManualInput;
        list_->setUpdatesEnabled (false);
        for (int i = 0; i < list_->count (); ++i)
            if (!isForOne || i == place)
                SetCell (RowAt (i), MenuColumn (), value);
        list_->setUpdatesEnabled (true);
        OnContentChanged ();
    }
    RemoveValidationScript ();
}

// --- keys

void CmScriptTableInputCtrl::RemoveValidationScript ()
{
    if (rowDialog_)
        rowDialog_->RemoveSection (handlerSection);
}

bool CmScriptTableInputCtrl::GenerateValidationScript (const Row* skipped)
{
    RemoveValidationScript ();
    std::vector<std::string> variables;
    for (const int column : definition_.keyColumns)
        if (IsColumn (column))
            variables.push_back (VariableOf (column));
    if (!rowDialog_ || variables.empty ())
        return true;

    std::string keys;
    int count = 0;
    for (int i = 0; i < list_->count (); ++i)
    {
        const Row& row = RowAt (i);
        if (&row == skipped)
            continue;
        CuDataVarList values;
        if (!RowToValues (values, &row))
            return false;
        std::vector<std::string> parts;
        for (const std::string& variable : variables)
            parts.push_back (cellOf (values, variable));
        keys += "    gmsiUsed [" + literal (CuJoinEscaped (parts, '|', '\\', true)) + "] = 1\n";
        ++count;
    }
    if (count == 0)
        return true;

    std::string script = CuFormat (handlerStart, variables.front ()), captions;
    for (const std::string& variable : variables)
    {
        CuAppendFormat (script, handlerValue, literal (variable));
        captions += (captions.empty () ? "" : ", ") + CaptionOf (variable);
    }
    const std::string message = CuFormat (
        variables.size () == 1
            ? CuText {"Die Tabelle erwartet in der Spalte \"[*]\" einen eindeutigen Wert; der aktuelle Wert wird "
                      "aber "
                      "bereits von einer anderen Zeile als Schlüssel verwendet.",
                      "The table expects a unique value in column \"[*]\", while the current value is already in use "
                      "as key by another line."}
            : CuText {"Die Tabelle erwartet in den folgenden Spalten einen eindeutigen Schlüssel; die aktuellen "
                      "Werte "
                      "werden aber bereits von einer anderen Zeile als Schlüssel verwendet:\n[*]",
                      "The tables expects the following columns to contain a unique key, while the current values "
                      "are "
                      "already in use as key by another line:\n[*]"},
        captions);
    CuAppendFormat (script, handlerEnd, count, keys, literal (message));
    rowDialog_->AddListItem (handlerSection, -1, script);
    return true;
}

// What the user reads beside the field.
std::string CmScriptTableInputCtrl::CaptionOf (const std::string& variable) const
{
    for (const std::string& item : rowDialog_->ListItems (definition_.section))
    {
        const std::string section = "Data|" + item;
        const std::string title = rowDialog_->GetValueLang (CuGetLanguage (), section, "Title");
        if (!title.empty () && CuStrIEqual (rowDialog_->GetValue (section, "Config"), variable))
            return CuPlainTitle (title);
    }
    return variable;
}
