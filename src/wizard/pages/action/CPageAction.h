// The first page: the user chooses what shall be done and, where the script wants it, an entry of a box beside it.
#pragma once

#include "wizard/frame/CmWizardPage.h"
#include "wizard/pages/action/CuActionList.h"

#include <memory>

class CWizardWindow;
class CGroupLine;
class CuTextBlock;
class QAbstractButton;
class QButtonGroup;
class QComboBox;
class QLabel;
class QScrollArea;
class UiTree;

class CPageAction : public CmWizardPage
{
public:
    explicit CPageAction (CWizardWindow& dialog);
    ~CPageAction () override;

    // Null while none is selected. A single action needs no choice.
    WizardAction* GetSelectedAction () const;
    std::optional<std::string> GetSelectedComboValue () const; // nothing without a box, or without a choice in it

    void SelectAction (std::string_view id);
    void SelectComboValue (std::string_view value);
    void ReloadCombo (const WizardCombo& combo);
    void MarkTextsChanged () noexcept { areTextsNew_ = true; }

    void InitPage () override;
    std::string Title () override;
    std::string Subtitle () override;
    std::string RemoteName () const override { return "(Action)"; }
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;
    bool OnLeavePage (bool forward) override;
    void UpdatePage () override;
    QWidget* FirstControl () override;
    void OnPagesChanged (unsigned changes) override;
    void ShowPageHelp () override;
    bool SaveSettings () override;
    Columns WantedColumns () const override;

protected:
    void resizeEvent (QResizeEvent* event) override;

private:
    void FillCombo (const WizardCombo& combo);
    void BuildActions ();
    void BuildRadioButtons ();
    void BuildActionBox ();
    void BuildTree ();
    void OnActionBox ();
    void LayOut ();
    void ShowFocus ();
    int PlaceRadioButtons (int y);
    void PlaceRadioButton (QAbstractButton& button, const QString& label, QPoint place, int height);
    void Ask (std::string_view text, QWidget* control);
    std::string RegistryKey () const;

    CWizardWindow& dialog_;
    std::string lastAction_, lastCombo_; // when the page was left
    bool areActionsNew_ = false, areTextsNew_ = false;

    QScrollArea* room_; // for more actions than the window is high
    CuTextBlock* header_;
    QLabel *comboLabel_, *actionLabel_;
    QComboBox* combo_;

    // One of these three, as the script wants it.
    QButtonGroup* buttons_ = nullptr; // numbered like the actions
    QComboBox* actionBox_ = nullptr;
    UiTree* tree_ = nullptr;

    std::vector<CuActionEntry> entries_; // of the box or the tree
    int lastEntry_ = -1;
    std::vector<CGroupLine*> lines_; // beside the radio buttons: headings, and lines between groups
};
