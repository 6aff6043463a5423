#include "forms/fields/CmCompoDataTable.h"

#include "script/value/CwSList.h"

#include <QContextMenuEvent>

namespace
{
std::string textOf (CwSValue value)
{
    const CuMsgSuppress quiet;
    return CwSValue::ConvertToType (ConvParseText, value, CwSType::String) ? std::string (value.GetString ())
                                                                           : std::string ();
}
}

// ---- Chosen rows

class CmCompoDataTable::Table : public CmScriptMszCtrl
{
public:
    Table (QWidget* parent, CmCompoDataTable& control) : CmScriptMszCtrl (parent), control_ (control) {}

protected:
    void OnContentChanged (bool) override { control_.FireChanged (); }

private:
    CmCompoDataTable& control_;
};

QWidget* CmCompoDataTable::MakeWindow (QWidget* parent, unsigned)
{
    return new Table (parent, *this);
}

std::string CmCompoDataTable::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<CmScriptMszCtrl> (
        std::string (),
        [&] (const CmScriptMszCtrl& table)
        {
            CwSValue rows;
            complaint =
                table.GetSelection (rows.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Integer)), requiredMessage);
            return textOf (rows);
        });
}

void CmCompoDataTable::SetRows (std::string_view text)
{
    On<CmScriptMszCtrl> (
        [text] (CmScriptMszCtrl& table)
        {
            const CuMsgSuppress quiet;
            const CwSTypeDesc type = CwSTypeDesc::InitList (CwSType::Integer);
            CwSValue rows = CwSValue::String (text);
            if (text.empty () || !CwSValue::ConvertToType (ConvParseText, rows, type))
                rows.Create<CwSList> (type);
            table.SetSelection (rows.Get<CwSList> ());
        });
}

void CmCompoDataTable::Find (const CmCompoDataSearch& search)
{
    On<CmScriptMszCtrl> (
        [&search] (CmScriptMszCtrl& table)
        { table.FindText (search.flags, search.text, search.columns, search.StartLine (), search.criteria); });
}

// ---- Rows that the user fills in. Handlers may translate between a row and the fields of its form.

class CmCompoDataTableInput::Table : public CmScriptTableInputCtrl, public CmScriptTableInputCtrl::DlgCallback
{
public:
    Table (QWidget* parent, CmCompoDataTableInput& control)
        : CmScriptTableInputCtrl (parent, control.definition_), control_ (control)
    {
    }

    bool ToDlg (const CuNameValueList& row, CuDataVarList& variables) override
    {
        return control_.owner_.CallDataOnTableInputBrokerToDlg (*control_.Field (), row, variables);
    }
    bool FromDlg (const CuDataVarList& variables, CuNameValueList& row) override
    {
        return control_.owner_.CallDataOnTableInputBrokerFromDlg (*control_.Field (), variables, row);
    }

protected:
    void OnContentChanged () override { control_.FireChanged (); }
    bool OnDblClkAction () override
    {
        if (control_.hasAction_)
            control_.owner_.DoubleClicked ();
        return control_.hasAction_;
    }
    void contextMenuEvent (QContextMenuEvent* event) override
    {
        const bool hasOwnMenu = control_.definition_.options & OwnMenu;
        if (!hasOwnMenu || !control_.PopupFieldMenu (event->globalPos ()))
            CmScriptTableInputCtrl::contextMenuEvent (event);
    }

private:
    CmCompoDataTableInput& control_;
};

QWidget* CmCompoDataTableInput::MakeWindow (QWidget* parent, unsigned)
{
    return new Table (parent, *this);
}

// With the titles and types of the definition, whatever the text says of them.
CwSValue CmCompoDataTableInput::TableOf (std::string_view text) const
{
    const CuMsgSuppress quiet;
    const auto count = static_cast<std::uint32_t> (columns_.size ());
    const CwSTypeDesc type = CwSTypeDesc::InitTable (CwSType::String, count);
    CwSValue value = CwSValue::String (text);
    if (text.empty () || !CwSValue::ConvertToType (ConvParseText, value, type))
        value.Create<CwSTable> (type);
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
    On<Table> (
        [&] (Table& table)
        {
            setup.callback = &table;
            table.Init (std::move (setup), TableOf ({}).Get<CwSTable> (), content);
        });
}

std::string CmCompoDataTableInput::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<Table> (std::string (),
                      [&] (const Table& table)
                      {
                          CwSValue rows;
                          complaint = table.GetTable (rows, requiredMessage, false);
                          return textOf (rows);
                      });
}

void CmCompoDataTableInput::SetRows (std::string_view text)
{
    On<Table> ([&] (Table& table) { table.SetTable (TableOf (text).Get<CwSTable> (), {}); });
}

void CmCompoDataTableInput::Find (const CmCompoDataSearch& search)
{
    On<Table> ([&] (Table& table)
               { table.FindText (search.flags, search.text, search.columns, search.StartLine (), search.criteria); });
}
