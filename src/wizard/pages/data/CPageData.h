// A page on which the user fills in a form that the script has defined.
//
// The form stands at the left; beside it is a menu with the user's templates and the commands of the script.
#pragma once

#include "plan/WizardModel.h"
#include "platform/ui/UiKeys.h"
#include "ui/buttons/CmMenuButton.h"
#include "wizard/frame/CmWizardPage.h"
#include "wizard/pages/data/CuInputTemplates.h"

#include <memory>

class CWizardWindow;
class CmEmbeddedData;
class CuTextBlock;

class CPageData : public CmWizardPage, public UiKeys, public CmMenuButtonCB
{
public:
    // The record belongs to the model.
    CPageData (CWizardWindow& dialog, WizardPage& record);
    ~CPageData () override;

    WizardPage& Record () const noexcept { return record_; }
    CmEmbeddedData& Form () const noexcept { return *form_; }
    bool IsHandlerRunning () const noexcept;

    // What the fields hold, in place of what the list has for them. After a reset nothing counts until the form is new.
    void AddValues (CuDataVarList& values);

    // At the field where it was last. False where the script does not want that, or there is no form.
    bool RestoreFocus ();

    void InitPage () override;
    std::string Title () override { return record_.text.title; }
    std::string Subtitle () override { return record_.text.subtitle; }
    std::string RemoteName () const override { return record_.id; }
    std::optional<int> GetButtonId () const override;
    bool IsPageActive () override;
    bool OnLeavePage (bool forward) override;
    void OnBeforeShow () override;
    void UpdatePage () override;
    QWidget* LastControl () override { return button_; }
    void OnPagesChanged (unsigned changes) override;
    void ShowPageHelp () override;
    bool SaveSettings () override; // CPageDataMenu.cpp

    // The menu stands there, and on all other pages the fields end at the same place.
    static int MenuColumn (const QFont& font);

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;

protected:
    void resizeEvent (QResizeEvent* event) override;

    // ---- The menu: CPageDataMenu.cpp
    void OnMenuButton (CmMenuButton& button, UiMenu& menu) override;
    void OnCommand (int command);

private:
    class MyEmbeddedData;

    void Rebuild ();

    void KeepInput ();
    void SaveTemplates ();
    void ShowTemplate (const std::string& name);
    void ForgetTemplate () { ShowTemplate ({}); } // the fields no longer show one

    CWizardWindow& dialog_;
    WizardPage& record_;
    QSize formSize_;           // for which the form was laid out
    bool dropsValues_ = false; // the next form begins as the first one did
    UiMenu menu_;
    CmMenuButton* button_;
    CuTextBlock* template_; // the name of the one that the user has chosen
    std::string templateName_;
    CuInputTemplates templates_;
    std::unique_ptr<CmEmbeddedData> form_;
};
