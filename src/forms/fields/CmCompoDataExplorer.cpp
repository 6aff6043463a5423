// A tree shown as directories and their entries, in which nodes are marked.
#include "base/CuFail.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/fields/CmCompoDataLiteral.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "forms/functions/CmCompoDataCall.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"
#include "ui/trees/CmScriptExplorerCtrl.h"

#include <QContextMenuEvent>

using namespace CmCompoDataLiteral;

namespace
{
struct Explorer
{
    int lines = 0, descriptionLines = 0, minSelect = 0, treeWidth = 0;
    std::uint64_t flags = 0;
    bool isVirtual = false; // `tree` is the name of a data global
    std::string tree, tableColumns, store, icon, iconFolderOpen, iconFolderClosed;
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    return Explorer {.lines = keys.Integer ("Lines"),
                     .descriptionLines = keys.Integer ("DescLines"),
                     .minSelect = keys.Integer ("MinSelect"),
                     .treeWidth = keys.Integer ("TreeWidth"),
                     .flags = CnvTreeFlags (keys.Flags ("Flags").value_or (0)),
                     .isVirtual = keys.IsOn ("VirtualTree"),
                     .tree = keys.RequireList ("Tree", 10817),
                     .tableColumns = keys.Shown ("TableColumns"),
                     .store = keys.Text ("Store"),
                     .icon = keys.Text ("Icon"),
                     .iconFolderOpen = keys.Text ("IconFolderOpen"),
                     .iconFolderClosed = keys.Text ("IconFolderClosed")};
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Tree (variable.As<Explorer> ()->lines);
}

CwSTypeDesc tableType ()
{
    return CwSTypeDesc::InitTable (CwSType::String, 3);
}

class CmCompoDataExplorer
    : public CmCompoDataCtl<CmScriptExplorerCtrl, CmCompoDataExplorer, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    // The text of a TABLE value; the complaint says what the user still has to do.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Window;
};

class CmCompoDataExplorer::Window : public CmScriptExplorerCtrl
{
public:
    Window (QWidget* parent, CmCompoDataExplorer& control) : CmScriptExplorerCtrl (parent), control_ (control) {}

protected:
    void OnContentChanged () override { control_.FireChanged (); }
    void contextMenuEvent (QContextMenuEvent* event) override
    {
        const auto* const field = control_.Field ();
        const bool hasOwnMenu = field && field->variable->As<Explorer> ()->flags & OwnMenu;
        if (!hasOwnMenu || !control_.PopupFieldMenu (event->globalPos ()))
            CmScriptExplorerCtrl::contextMenuEvent (event);
    }

private:
    CmCompoDataExplorer& control_;
};

QWidget* CmCompoDataExplorer::MakeWindow (QWidget* parent, unsigned)
{
    return new Window (parent, *this);
}

std::string CmCompoDataExplorer::GetRows (std::string_view requiredMessage, std::string& complaint) const
{
    return On<CmScriptExplorerCtrl> (std::string (),
                                     [&] (const CmScriptExplorerCtrl& explorer)
                                     {
                                         const CuMsgSuppress quiet;
                                         CwSValue rows;
                                         complaint = explorer.GetMarked (rows.Create<CwSTable> (tableType ()),
                                                                         requiredMessage);
                                         return textOf (rows);
                                     });
}

void CmCompoDataExplorer::SetRows (std::string_view text)
{
    On<CmScriptExplorerCtrl> ([text] (CmScriptExplorerCtrl& explorer)
                              { explorer.SetMarked (valueOf (text, tableType ()).Get<CwSTable> ()); });
}

void CmCompoDataExplorer::Find (const CmCompoDataSearch& search)
{
    On<CmScriptExplorerCtrl> ([&search] (CmScriptExplorerCtrl& explorer)
                              { explorer.FindText (search.flags, search.text); });
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<Explorer> ();
    CwSValue tree, columns;
    if (!data.isVirtual)
    {
        if (!convert ("Tree", data.tree, CwSTypeDesc::InitTree (), tree))
            return false;
    }
    else if (make.Form ().IsCheckOnly () && !make.Form ().CallingEngine ()) // what the script will have is not known
        tree.Create<CwSTree> ().InsertNode ("Root", {});
    else if (!make.CopyGlobal (data.tree, CwSTypeDesc::InitTree (), tree))
        return false;
    if (!data.tableColumns.empty () &&
        !convert ("TableColumns", data.tableColumns, CwSTypeDesc::InitTable (CwSType::String, 3), columns))
        return false;

    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataExplorer& explorer = CmCompoDataExplorer::New (make.Form (), item.variable);
    CmCompoDataField& field = make.AddField (item, {&explorer});
    make.Create (explorer, item, CmStyle::TabStop, item.place);
    make.NumberParts (explorer);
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
    return make.Finish (field, item, state, item.place);
}
}

bool Func_DataExplorer_ExpandTreeNodes (CwSCall& call)
{
    return CmCompoDataCall::onField (call, CmCompoDataCall::anywhere, {&CmCompoDataKinds::Explorer},
                                     [&call] (const CmCompoData&, const CmCompoDataField& field)
                                     {
                                         if (auto* const explorer =
                                                 static_cast<CmCompoDataExplorer*> (field.Main ())->GetControl ())
                                             explorer->SetOpen (call.Bool (1, true), call.Bool (2, true));
                                         return true;
                                     });
}

const CwSetVarKind CmCompoDataKinds::Explorer {.define = define,
                                               .canBeRequired = false,
                                               .height = height,
                                               .firstLine = CwSetVarFirstLine,
                                               .stretches = CwSetVarStretches,
                                               .build = build,
                                               .read = readRows<CmCompoDataExplorer>,
                                               .write = writeRows<CmCompoDataExplorer>,
                                               .isSearchable = true};
