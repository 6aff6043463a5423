// Lets the user fill in a table of a script, or set one column of it from a menu. A label with a text may stand above.
//
// The first row of the table belongs to that text: its first cell is the text, and the rows to fill in follow.
#pragma once

#include "script/builtins/dialogs/DialogArguments.h"
#include "ui/dialogs/UiFrameDialog.h"

class CmScriptTableInputCtrl;
class QLineEdit;

class CmScriptTableInputDlg : public UiFrameDialog
{
public:
    // With a menu, the rows are given and `state` says what it offers; else null.
    CmScriptTableInputDlg (QWidget* owner, CwSTableInputDlgArgs& arguments, const CwSTableStateDlgArgs* state);

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QSize contentSize () const override { return {640, 360}; }
    QSize smallestContent () const override { return {420, 200}; }
    QWidget* mainControl () const override;
    QWidget* choiceControl () const override;
    std::string takeChoice () override;

private:
    CwSTableInputDlgArgs& arguments_;
    const CwSTableStateDlgArgs* const state_;
    QLabel* label_ = nullptr;
    QLineEdit* edit_ = nullptr;
    CmScriptTableInputCtrl* table_ = nullptr;
};
