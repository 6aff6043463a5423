// A check box or a radio button. As the no-value box beside another field, it says whether that field has a value.
#pragma once

#include "forms/form/CmCompoDataCtl.h"

class CmCompoDataButton
    : public CmCompoDataCtl<QWidget, CmCompoDataButton, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    // With an action, a double click does the same as the host's default button.
    explicit CmCompoDataButton (CmCompoData& form, const CwSetVarVar* help = nullptr, bool hasAction = false)
        : CmCompoDataCtl (form, help), hasAction_ (hasAction)
    {
    }

    void SetEnableLink (CmCompoDataField& field);
    void UpdateTip ();

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const bool hasAction_;
    CmCompoDataField* linked_ = nullptr;
};
