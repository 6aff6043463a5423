#include "forms/fields/CmCompoDataExplorer.h"

#include "forms/definition/CwSetVarVar.h"
#include "script/value/CwSTable.h"

#include <QContextMenuEvent>

namespace
{
CwSTypeDesc tableType ()
{
    return CwSTypeDesc::InitTable (CwSType::String, 3);
}
}

class CmCompoDataExplorer::Explorer : public CmScriptExplorerCtrl
{
public:
    Explorer (QWidget* parent, CmCompoDataExplorer& control) : CmScriptExplorerCtrl (parent), control_ (control) {}

protected:
    void OnContentChanged () override { control_.FireChanged (); }
    void contextMenuEvent (QContextMenuEvent* event) override
    {
        const auto* const field = control_.Field ();
        const bool hasOwnMenu = field && field->variable->As<CwSetVarData::Explorer> ()->flags & OwnMenu;
        if (!hasOwnMenu || !control_.PopupFieldMenu (event->globalPos ()))
            CmScriptExplorerCtrl::contextMenuEvent (event);
    }

private:
    CmCompoDataExplorer& control_;
};

QWidget* CmCompoDataExplorer::MakeWindow (QWidget* parent, unsigned)
{
    return new Explorer (parent, *this);
}

std::string CmCompoDataExplorer::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<CmScriptExplorerCtrl> (
        std::string (),
        [&] (const CmScriptExplorerCtrl& explorer)
        {
            const CuMsgSuppress quiet;
            CwSValue rows;
            complaint = explorer.GetMarked (rows.Create<CwSTable> (tableType ()), requiredMessage);
            return CwSValue::ConvertToType (ConvParseText, rows, CwSType::String) ? std::string (rows.GetString ())
                                                                                  : std::string ();
        });
}

void CmCompoDataExplorer::SetRows (std::string_view text)
{
    On<CmScriptExplorerCtrl> (
        [text] (CmScriptExplorerCtrl& explorer)
        {
            const CuMsgSuppress quiet;
            CwSValue rows = CwSValue::String (text);
            if (text.empty () || !CwSValue::ConvertToType (ConvParseText, rows, tableType ()))
                rows.Create<CwSTable> (tableType ());
            explorer.SetMarked (rows.Get<CwSTable> ());
        });
}

void CmCompoDataExplorer::Find (const CmCompoDataSearch& search)
{
    On<CmScriptExplorerCtrl> ([&search] (CmScriptExplorerCtrl& explorer)
                              { explorer.FindText (search.flags, search.text); });
}
