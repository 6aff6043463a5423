// Formatted text, whose links call a handler.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/texts/CmScriptFormatTextCtrl.h"

class CmCompoDataFormatText
    : public CmCompoDataCtl<CmScriptFormatTextCtrl, CmCompoDataFormatText, CmCompoDataConn::Focus>
{
public:
    // A constant text is shown whatever the value is.
    CmCompoDataFormatText (CmCompoData& form, CmFormatTextOptions options, std::string constant)
        : CmCompoDataCtl (form), options_ (std::move (options)), constant_ (std::move (constant))
    {
    }

    void SetText (std::string_view text);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    class Viewer;

    const CmFormatTextOptions options_;
    const std::string constant_;
};
