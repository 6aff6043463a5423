// A tree with columns, whose nodes belong to the form's script: a handler answers what happens in it.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

class CmCompoDataColTree : public CmCompoDataCtl<CmScriptQtzColTreeCtrl, CmCompoDataColTree,
                                                 CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using Definition = CmScriptColTreeCtrl::Definition;
    using Icons = CmScriptQtzTree::Icons;

    CmCompoDataColTree (CmCompoData& form, Definition definition, Icons icons, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help), definition_ (std::move (definition)), icons_ (std::move (icons))
    {
    }

    // The text of a TREE value.
    std::string GetContent () const;
    void SetContent (std::string_view text);

    // Events that the form brings about. The last one gives what is wrong with the tree; empty: nothing.
    void FireInit ();
    void FireSelChanged ();
    void FireSort ();
    std::string Validate ();

    void Find (const CmCompoDataSearch& search) override;

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Tree;

    const Definition definition_;
    const Icons icons_;
};
