// The page that is seen while the script does the action: its steps, and what it says about the one at work.
#pragma once

#include "plan/WizardServices.h"
#include "wizard/frame/CmWizardPage.h"

class CDlg;
class CmStyleList;
class CuBusySign;
class CuStepList;

class CPageProgress : public CmWizardPage
{
public:
    explicit CPageProgress (CDlg& dialog);

    void SetOptions (int buttonId, const WizardTexts& texts);

    void SetSteps (std::span<const std::string_view> steps, int current, std::string_view description);

    std::string Title () override;
    std::string Subtitle () override;
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;
    void UpdatePage () override;
    QWidget* FirstControl () override;
    void OnPagesChanged (unsigned changes) override;
    void ShowPageHelp () override;
    Columns WantedColumns () const override;

protected:
    void resizeEvent (QResizeEvent* event) override;

private:
    void LayOut ();

    CDlg& dialog_;
    int buttonId_ = 0;
    WizardTexts texts_;
    bool isOld_ = true; // what it shows
    CuBusySign* sign_;
    CuStepList* steps_;
    CmStyleList* description_;
};
