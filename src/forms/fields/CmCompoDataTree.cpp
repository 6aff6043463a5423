#include "forms/fields/CmCompoDataTree.h"

#include "script/value/CwSList.h"

class CmCompoDataTree::Tree : public CmScriptTreeCtrl
{
public:
    Tree (QWidget* parent, CmCompoDataTree& control)
        : CmScriptTreeCtrl (parent, control.mode_, control.texts_, control.textPresets_), control_ (control)
    {
    }

protected:
    void OnContentChanged () override { control_.FireChanged (); }

private:
    CmCompoDataTree& control_;
};

QWidget* CmCompoDataTree::MakeWindow (QWidget* parent, unsigned)
{
    return new Tree (parent, *this);
}

std::string CmCompoDataTree::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<CmScriptTreeCtrl> (std::string (),
                                 [&] (const CmScriptTreeCtrl& tree)
                                 {
                                     const CuMsgSuppress quiet;
                                     CwSValue rows;
                                     CwSList& list = rows.Create<CwSList> (ListType ());
                                     complaint = tree.GetResult (list, requiredMessage);
                                     return list.Format (0).value_or ("");
                                 });
}

void CmCompoDataTree::SetRows (std::string_view text)
{
    On<CmScriptTreeCtrl> (
        [&] (CmScriptTreeCtrl& tree)
        {
            const CuMsgSuppress quiet;
            CwSValue rows = CwSValue::String (text);
            const bool isList = !text.empty () && CwSValue::ConvertToType (ConvParseText, rows, ListType ());
            tree.SetValues (isList ? &rows.Get<CwSList> () : nullptr);
        });
}
