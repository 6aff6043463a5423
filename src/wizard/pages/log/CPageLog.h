// The report about a finished action: the messages that its script has logged, and the description of the selected one.
#pragma once

#include "platform/ui/UiKeys.h"
#include "wizard/pages/CmClosingPage.h"

#include <vector>

class CmStyleList;
class QLabel;
class UiReportList;

class CPageLog : public CmClosingPage, public UiKeys
{
public:
    explicit CPageLog (CWizardWindow& dialog);

    void SetOptions (int buttonId, bool showAlways);

    void InitPage () override;
    std::string Title () override;
    std::string Subtitle () override;
    std::string RemoteName () const override { return "(Log)"; }
    bool IsWanted () const override;
    QWidget* FirstControl () override;
    bool SaveSettings () override;
    Columns WantedColumns () const override;
    bool keyBefore (QWidget* control, const QKeyEvent& key) override;

protected:
    void Fill () override;
    void resizeEvent (QResizeEvent* event) override;

private:
    void ShowDescription ();
    void OnColumnClick (int column);

    bool showsAlways_ = false;
    std::vector<WizardLogEntry> rows_; // each item of the list has the number of its row
    QLabel *messagesLabel_, *descriptionLabel_;
    UiReportList* messages_;
    CmStyleList* description_;
};
