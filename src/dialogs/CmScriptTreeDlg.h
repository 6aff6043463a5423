// Lets the user choose objects from a script's catalogue: from a tree, or with a list beside it that collects them.
#pragma once

#include "script/engine/CwSWindows.h"
#include "ui/dialogs/UiFrameDialog.h"
#include "ui/trees/CmScriptTreeCtrl.h"

struct CwSTreeListDlgArgs;

class CmScriptTreeDlg : public UiFrameDialog
{
public:
    // What was chosen goes to the result, a list of numbers.
    CmScriptTreeDlg (QWidget* owner, const CwSTable& catalogue, const CwSWindows::ListChoice& choice,
                     CwSList& result);

    // With the list; the result is one of texts.
    CmScriptTreeDlg (QWidget* owner, const CwSTreeListDlgArgs& arguments);

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override { tree_->setGeometry (place); }
    QSize contentSize () const override;
    QWidget* mainControl () const override { return tree_; }
    std::string takeChoice () override;

private:
    class MyTree : public CmScriptTreeCtrl
    {
    public:
        template <class... Arguments>
        explicit MyTree (CmScriptTreeDlg& dialog, Arguments&&... arguments)
            : CmScriptTreeCtrl (&dialog, std::forward<Arguments> (arguments)...), dialog_ (dialog)
        {
        }

    protected:
        void OnActivate () override { dialog_.confirm (); }

    private:
        CmScriptTreeDlg& dialog_;
    };

    const CwSTable& catalogue_;
    const CwSWindows::ListChoice& choice_;
    const CwSTreeListDlgArgs* const list_ = nullptr;
    CwSList& result_;
    MyTree* tree_ = nullptr;
};
