// What the pages behind the input have in common: each belongs to one phase of the wizard, stands in the bar only where
// the script gives it a picture, and is filled when it is shown for the first time after something has changed.
#pragma once

#include "wizard/frame/CWizardWindow.h"

#include <string_view>

class CmClosingPage : public CmWizardPage
{
public:
    std::optional<int> GetButtonId () const override
    {
        return buttonId_ > 0 ? std::optional (buttonId_) : std::nullopt;
    }
    bool IsPageActive () override { return IsPhase () && IsWanted (); }
    void UpdatePage () override;
    void OnPagesChanged (unsigned changes) override { isOld_ |= (changes & wantedChanges_) != 0; }
    void ShowPageHelp () override;

    // Whether it has something to show, or the script wants it in any case.
    virtual bool IsWanted () const { return true; }

protected:
    CmClosingPage (CWizardWindow& dialog, CWizardWindow::Phase phase, unsigned wantedChanges,
                   std::string_view helpTopic)
        : CmWizardPage (dialog),
          dialog_ (dialog),
          phase_ (phase),
          wantedChanges_ (wantedChanges),
          helpTopic_ (helpTopic)
    {
    }

    virtual void Fill () = 0;

    bool IsPhase () const noexcept { return dialog_.GetPhase () == phase_; }

    CWizardWindow& dialog_;
    int buttonId_ = 0;  // 0: not in the bar
    bool isOld_ = true; // what it shows

private:
    const CWizardWindow::Phase phase_;
    const unsigned wantedChanges_;
    const std::string_view helpTopic_;
};
