// An editor for texts with bold words, lists and indents.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/texts/CmScriptRichEditCtrl.h"

class CmCompoDataRichEdit
    : public CmCompoDataCtl<CmScriptRichEditCtrl, CmCompoDataRichEdit, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    CmCompoDataRichEdit (CmCompoData& form, const CwSetVarVar* help, unsigned options)
        : CmCompoDataCtl (form, help), options_ (options)
    {
    }

    // As RTF; nothing where nobody has written anything.
    std::string GetText () const;
    void SetText (std::string_view rtf);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Editor;

    const unsigned options_; // of CmScriptRichEditCtrl
};
