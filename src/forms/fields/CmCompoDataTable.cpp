// A table whose rows are chosen.
#include "base/CuFail.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/fields/CmCompoDataLiteral.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "ui/trees/CmScriptMszCtrl.h"

using namespace CmCompoDataLiteral;

namespace
{
// Defines a field that shows a table and has the numbers of its chosen rows, written as text, for
// its value. define keeps the table itself as text too; build converts it into a table of strings,
// creates the control and fills its window. GetRows and SetRows translate between the text and the
// list of integers that the window works with. When the window's content changes, its subclass
// passes this on to the control, which reports it.
struct Table
{
    int lines = 0, minSelect = 0;
    std::uint64_t flags = 0;
    std::string table, store;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // Missing flags count as 0 and are converted like given ones, so flags holds the converted
    // form that Fill receives.
    return Table {.lines = keys.Integer ("Lines"),
                  .minSelect = keys.Integer ("MinSelect"),
                  .flags = CnvListFlags (keys.Flags ("Flags").value_or (0)),
                  .table = keys.RequireList ("Table", 10818),
                  .store = keys.Text ("Store")};
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Tree (variable.As<Table> ()->lines);
}

class CmCompoDataTable
    : public CmCompoDataCtl<CmScriptMszCtrl, CmCompoDataTable, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // A list of row numbers as text; the complaint says what the user still has to do.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Window;
};

// Exists to catch OnContentChanged, which the control could not override itself because it owns a
// window rather than being one. The control is held by reference and must outlive the window's
// notifications.
class CmCompoDataTable::Window : public CmScriptMszCtrl
{
public:
    Window (QWidget* parent, CmCompoDataTable& control) : CmScriptMszCtrl (parent), control_ (control) {}

protected:
    void OnContentChanged (bool) override { control_.FireChanged (); }

private:
    CmCompoDataTable& control_;
};

QWidget* CmCompoDataTable::MakeWindow (QWidget* parent, unsigned)
{
    return new Window (parent, *this);
}

std::string CmCompoDataTable::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<CmScriptMszCtrl> (
        std::string (),
        [&] (const CmScriptMszCtrl& table)
        {
            // GetSelection writes the row numbers into the list created here and returns the
            // complaint, so one call yields both results. Without a window the empty string is
            // returned and complaint keeps what the caller had in it.
            CwSValue rows;
            complaint =
                table.GetSelection (rows.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Integer)), requiredMessage);
            return textOf (rows);
        });
}

void CmCompoDataTable::SetRows (std::string_view text)
{
    // The text is read as a list of integers, the same type that GetRows writes, so a selection
    // survives the way out and back.
    On<CmScriptMszCtrl> (
        [text] (CmScriptMszCtrl& table)
        { table.SetSelection (valueOf (text, CwSTypeDesc::InitList (CwSType::Integer)).Get<CwSList> ()); });
}

void CmCompoDataTable::Find (const CmCompoDataSearch& search)
{
    On<CmScriptMszCtrl> (
        [&search] (CmScriptMszCtrl& table)
        { table.FindText (search.flags, search.text, search.columns, search.StartLine (), search.criteria); });
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<Table> ();
    CwSValue content;
    // Every cell is read as a string. The conversion comes before any control is made, so a table
    // that cannot be converted ends the build with nothing added to the form.
    if (!convert ("Table", data.table, CwSTypeDesc::InitTable (CwSType::String, 0), content))
        return false;
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataTable& table = CmCompoDataTable::New (make.Form (), item.variable);
    CmCompoDataField& field = make.AddField (item, {&table});
    make.Create (table, item, CmStyle::TabStop, item.place);
    // The window exists only after Create, so it is filled here. If Fill fails, the build ends
    // without Finish, although the field has been added by then.
    if (auto* const window = table.GetControl ();
        window && !window->Fill (content.Get<CwSTable> (), data.flags, data.minSelect, data.store))
        return false;
    return make.Finish (field, item, state, item.place);
}
}

// isSearchable goes with the Find override above, which hands the search to the window.
const CwSetVarKind CmCompoDataKinds::Table {.define = define,
                                            .canBeRequired = false,
                                            .height = height,
                                            .firstLine = CwSetVarFirstLine,
                                            .stretches = CwSetVarStretches,
                                            .build = build,
                                            .read = readRows<CmCompoDataTable>,
                                            .write = writeRows<CmCompoDataTable>,
                                            .isSearchable = true};
