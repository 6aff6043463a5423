// A tree shown as directories and their entries, in which nodes are marked.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/trees/CmScriptExplorerCtrl.h"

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
    class Explorer;
};
