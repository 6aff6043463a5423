// The results of a finished action: formatted texts, each for those whom its category names.
#pragma once

#include "plan/WizardServices.h"
#include "wizard/frame/CmWizardPage.h"

class CDlg;
class CmScriptFormatTextCtrl;
class QComboBox;

class CPageResults : public CmWizardPage
{
public:
    explicit CPageResults (CDlg& dialog);

    void SetOptions (int buttonId, bool showAlways, const WizardTexts& texts);
    bool ShowsAlways () const noexcept { return showsAlways_; }

    void InitPage () override;
    std::string Title () override { return texts_.title.value_or (""); }
    std::string Subtitle () override { return texts_.subtitle.value_or (""); }
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;
    void UpdatePage () override;
    QWidget* FirstControl () override;
    void OnPagesChanged (unsigned changes) override;
    void ShowPageHelp () override;
    bool SaveSettings () override;
    Columns WantedColumns () const override { return {10, 0}; }

protected:
    void resizeEvent (QResizeEvent* event) override;

private:
    void Fill ();
    void ShowText ();
    void LayOut ();

    CDlg& dialog_;
    int buttonId_ = 0;
    bool showsAlways_ = false, isOld_ = true;
    WizardTexts texts_;
    std::string category_; // the one that is shown, also the next time
    QComboBox* categories_;
    CmScriptFormatTextCtrl* text_;
};
