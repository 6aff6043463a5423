// Buttons that open a menu: beside a field, and below the form.
#pragma once

#include "forms/form/CmCompoDataCtl.h"
#include "ui/buttons/CmMenuButton.h"

class CmCompoDataMenuButton
    : public CmCompoDataCtl<CmMenuButton, CmCompoDataMenuButton, CmCompoDataConn::Help | CmCompoDataConn::Focus>,
      private CmMenuButtonCB
{
public:
    enum class Menu
    {
        Values,   // of the field's own: pairs of what people read and what the handler gets
        Variables // for a path: puts them in, or their values
    };

    CmCompoDataMenuButton (CmCompoData& form, CmCompoDataField& field, Menu menu, std::string text = {},
                           const CwSetVarVar* help = nullptr)
        : CmCompoDataCtl (form, help), field_ (field), menu_ (menu), text_ (std::move (text))
    {
    }

    void SetMenuText (std::string_view text) { text_ = text; }
    void SetMarked (std::vector<int> items) { marked_ = std::move (items); } // from 0
    void SetMenuButtonIcon (const QIcon& icon);

    // At this place of the screen.
    void ShowMenuAt (QPoint place);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    void OnMenuButton (CmMenuButton& button, UiMenu& menu) override;
    void OnChosen (int command);

    CmCompoDataField& field_;
    const Menu menu_;
    std::string text_; // an escaped list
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
