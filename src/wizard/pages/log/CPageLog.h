// The report about a finished action: the messages that its script has logged, and the description of the selected one.
#pragma once

#include "wizard/frame/CmWizardPage.h"

#include "plan/WizardModel.h"

#include <vector>

class CDlg;
class CmStyleList;
class QLabel;
class UiReportList;

class CPageLog : public CmWizardPage
{
public:
    explicit CPageLog (CDlg& dialog);

    void SetOptions (int buttonId, bool showAlways);
    bool ShowsAlways () const noexcept { return showsAlways_; }

    void InitPage () override;
    std::string Title () override;
    std::string Subtitle () override;
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;
    void UpdatePage () override;
    QWidget* FirstControl () override;
    void OnPagesChanged (unsigned changes) override;
    void ShowPageHelp () override;
    bool SaveSettings () override;
    Columns WantedColumns () const override;

protected:
    void resizeEvent (QResizeEvent* event) override;

private:
    void Fill ();
    void ShowDescription ();
    void OnColumnClick (int column);

    CDlg& dialog_;
    int buttonId_ = 0;
    bool showsAlways_ = false, isOld_ = true;
    int sortColumn_ = -1;
    std::vector<WizardLogEntry> rows_; // each item of the list has the number of its row
    QLabel *messagesLabel_, *descriptionLabel_;
    UiReportList* messages_;
    CmStyleList* description_;
};
