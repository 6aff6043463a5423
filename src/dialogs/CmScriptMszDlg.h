// Lets the user choose from a list of texts, or from the rows of a table.
#pragma once

#include "script/engine/CwSWindows.h"
#include "ui/dialogs/UiFrameDialog.h"
#include "ui/trees/CmScriptMszCtrl.h"

class CmScriptMszDlg : public UiFrameDialog
{
public:
    // Shows the texts or the table, whichever is given. The numbers that were chosen go to the result.
    CmScriptMszDlg (QWidget* owner, const CwSList* texts, const CwSTable* table, const CwSWindows::ListChoice& choice,
                    CwSList& result);

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override { list_->setGeometry (place); }
    QSize contentSize () const override;
    QWidget* mainControl () const override { return list_; }
    std::string takeChoice () override;

private:
    class MyList : public CmScriptMszCtrl
    {
    public:
        explicit MyList (CmScriptMszDlg& dialog) : CmScriptMszCtrl (&dialog), dialog_ (dialog) {}

    protected:
        void OnDblClkAction () override { dialog_.confirm (); }

    private:
        CmScriptMszDlg& dialog_;
    };

    const CwSList* const texts_;
    const CwSTable* const table_;
    const CwSWindows::ListChoice& choice_;
    CwSList& result_;
    MyList* list_ = nullptr;
};
