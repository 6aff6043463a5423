// A button that opens a menu: with the mouse as soon as it is pressed, with the keys like any other button.
#pragma once

#include "platform/ui/UiMenu.h"
#include "ui/buttons/CmDrawnButton.h"

#include <QPointer>

#include <optional>

class CmMenuButton;

// Whoever owns menu buttons can change a menu right before it opens.
class CmMenuButtonCB
{
public:
    virtual ~CmMenuButtonCB () = default;
    virtual void OnMenuButton (CmMenuButton&, UiMenu&) {}
};

class CmMenuButton : public CmDrawnButton
{
public:
    // The menu belongs to the owner, who hears of the chosen command; so does the callback.
    CmMenuButton (QWidget* parent, std::string_view text, UiMenu* menu, UiMenu::Command owner = {},
                  CmMenuButtonCB* callback = nullptr);

    void SetMenu (UiMenu* menu) { menu_ = menu; }

    // In place of the arrow.
    void SetIcon (const QIcon& icon);

    virtual void OnClicked ();
    void ShowMenuAt (QPoint screenPlace);

protected:
    unsigned DrawState () const override;
    CuStuff::ButtonItem Icons () const override;
    void mousePressEvent (QMouseEvent* event) override;

private:
    UiMenu& MenuToShow () const;
    QPoint PlaceBelow (const UiMenu& menu) const;

    QPointer<UiMenu> menu_;
    UiMenu::Command owner_;
    CmMenuButtonCB* callback_;
    QIcon icon_;
    std::optional<QPoint> place_; // on the screen; else below the button
    bool isOpen_ = false;
};
