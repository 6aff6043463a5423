// The page that is seen while the script does the action: its steps, and what it says about the one at work.
#pragma once

#include "wizard/pages/CmClosingPage.h"

class CmStyleList;
class CuBusySign;
class CuStepList;

class CPageProgress : public CmClosingPage
{
public:
    explicit CPageProgress (CWizardWindow& dialog);

    void SetOptions (int buttonId, const WizardTexts& texts);

    void SetSteps (std::span<const std::string_view> steps, int current, std::string_view description);

    std::string Title () override;
    std::string Subtitle () override;
    std::string RemoteName () const override { return "(Progress)"; }
    QWidget* FirstControl () override;
    Columns WantedColumns () const override;

protected:
    void Fill () override { SetSteps ({}, 0, {}); }
    void resizeEvent (QResizeEvent* event) override;

private:
    void LayOut ();

    WizardTexts texts_;
    CuBusySign* sign_;
    CuStepList* steps_;
    CmStyleList* description_;
};
