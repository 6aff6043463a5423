// Buttons that open a menu: beside a field, and below the form.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/buttons/CmMenuButton.h"

class CmCompoDataMenuButton
    : public CmCompoDataCtl<CmMenuButton, CmCompoDataMenuButton, CmCompoDataConn::Help | CmCompoDataConn::Focus>,
      private CmMenuButtonCB
{
public:
    // The text has pairs of what people read and what the handler gets.
    CmCompoDataMenuButton (CmCompoData& form, CmCompoDataField& field, std::string text, const CwSetVarVar* help)
        : CmCompoDataCtl (form, help), field_ (field), text_ (std::move (text))
    {
    }

    void SetMenuText (std::string_view text) { text_ = text; }
    void SetMarked (std::vector<int> items) { marked_ = std::move (items); } // from 0
    void SetMenuButtonIcon (const QIcon& icon);

    // At this place of the screen.
    void ShowMenuAt (QPoint place);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;
    void OnMenuButton (CmMenuButton& button, UiMenu& menu) override;
    virtual void OnChosen (int command);

    CmCompoDataField& field_;

private:
    std::string text_;               // an escaped list
    std::vector<std::string> shown_; // what the menu was opened with: handlers of timers may set a new text meanwhile
    std::vector<int> marked_;
};

// "Clear" and "Defaults", which ask whether the current page is meant or all.
class CmCompoDataMenuButtonStd : public CmCompoDataCtl<CmMenuButton, CmCompoDataMenuButtonStd>
{
public:
    CmCompoDataMenuButtonStd (CmCompoData& form, bool isDefaults) : CmCompoDataCtl (form), isDefaults_ (isDefaults) {}

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    const bool isDefaults_;
};
