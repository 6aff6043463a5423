// The page before the work: the script says what "Finish" will do.
#pragma once

#include "wizard/frame/CmWizardPage.h"

class CWizardWindow;

class CPageExtro : public CmWizardPage
{
public:
    explicit CPageExtro (CWizardWindow& dialog);

    std::string Title () override;
    std::string Subtitle () override; // asks the script
    std::string RemoteName () const override { return "(Extro)"; }
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;

private:
    CWizardWindow& dialog_;
};
