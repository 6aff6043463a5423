// Objects chosen from a catalogue: from a tree (Tree), or with a list beside it (TreeList).
#include "base/CuFail.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/fields/CmCompoDataLiteral.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "ui/trees/CmScriptTreeCtrl.h"

using namespace CmCompoDataLiteral;

namespace
{
struct Tree
{
    int lines = 0, descriptionLines = 0, minSelect = 0, treeWidth = 0;
    std::uint64_t flags = 0;
    std::string table, store;
    std::string textMap, display; // of the list
};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    return Tree {.lines = keys.Integer ("Lines"),
                 .descriptionLines = keys.Integer ("DescLines"),
                 .minSelect = keys.Integer ("MinSelect"),
                 .treeWidth = keys.Integer ("TreeWidth"),
                 .flags = CnvTreeFlags (keys.Flags ("Flags").value_or (0)),
                 .table = keys.RequireList ("Table", 10817),
                 .store = keys.Text ("Store"),
                 .textMap = keys.Shown ("TextMap"),
                 .display = keys.Shown ("Display")};
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    return heights.Tree (variable.As<Tree> ()->lines);
}

class CmCompoDataTree
    : public CmCompoDataCtl<CmScriptTreeCtrl, CmCompoDataTree, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Mode = CmScriptTreeCtrl::Mode;

    CmCompoDataTree (CmCompoData& form, Mode mode, CuNameValueList texts, std::string textPresets,
                     const CwSetVarVar* help)
        : CmCompoDataCtl (form, help),
          mode_ (mode),
          texts_ (std::move (texts)),
          textPresets_ (std::move (textPresets))
    {
    }

    // The text of a list of numbers, or of the list's rows; the complaint says what the user still has to do.
    std::string GetRows (std::string_view requiredMessage, std::string& complaint) const;
    void SetRows (std::string_view text);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Window;

    CwSTypeDesc ListType () const
    {
        return CwSTypeDesc::InitList (mode_ == Mode::Tree ? CwSType::Integer : CwSType::String);
    }

    const Mode mode_;
    const CuNameValueList texts_;
    const std::string textPresets_;
};

class CmCompoDataTree::Window : public CmScriptTreeCtrl
{
public:
    Window (QWidget* parent, CmCompoDataTree& control)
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
    return new Window (parent, *this);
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
    On<CmScriptTreeCtrl> ([&] (CmScriptTreeCtrl& tree)
                          { tree.SetValues (&valueOf (text, ListType ()).Get<CwSList> ()); });
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Mode = CmCompoDataTree::Mode;
    const auto& data = *item.variable->As<Tree> ();
    CwSValue catalogue;
    CuNameValueList texts;
    if (!convert ("Table", data.table, CwSTypeDesc::InitTable (CwSType::String, 4), catalogue) ||
        !readNamedTexts ("TextMap", data.textMap, texts))
        return false;
    const bool hasList = item.variable->kind == &CmCompoDataKinds::TreeList;
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    CmCompoDataTree& tree = CmCompoDataTree::New (make.Form (), hasList ? Mode::TreeAndList : Mode::Tree,
                                                  std::move (texts), data.display, item.variable);
    CmCompoDataField& field = make.AddField (item, {&tree});
    make.Create (tree, item, CmStyle::TabStop, item.place);
    make.NumberParts (tree);
    if (CmScriptTreeCtrl* const window = tree.GetControl ())
        window->SetData (catalogue.Get<CwSTable> (), {.key = data.store,
                                                      .descriptionLines = data.descriptionLines,
                                                      .minSelect = data.minSelect,
                                                      .options = data.flags,
                                                      .treeWidth = data.treeWidth});
    return make.Finish (field, item, state, item.place);
}

constexpr CwSetVarKind kind {.define = define,
                             .height = height,
                             .firstLine = CwSetVarFirstLine,
                             .stretches = CwSetVarStretches,
                             .build = build,
                             .read = readRows<CmCompoDataTree>,
                             .write = writeRows<CmCompoDataTree>};
}

const CwSetVarKind CmCompoDataKinds::Tree = kind;
const CwSetVarKind CmCompoDataKinds::TreeList = kind;
