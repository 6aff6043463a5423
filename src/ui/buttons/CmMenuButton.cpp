#include "ui/buttons/CmMenuButton.h"

#include "platform/ui/icons.h"
#include "platform/ui/metrics.h"

#include <QMouseEvent>

namespace
{
constexpr int arrow = 2367;
}

CmMenuButton::CmMenuButton (QWidget* parent, std::string_view text, UiMenu* menu, UiMenu::Command owner,
                            CmMenuButtonCB* callback)
    : CmDrawnButton (parent, text),
      menu_ (menu),
      owner_ (std::move (owner)),
      callback_ (callback),
      icon_ (platform::iconOf (arrow))
{
    connect (this, &QAbstractButton::clicked, this, [this] { OnClicked (); });
}

void CmMenuButton::SetIcon (const QIcon& icon)
{
    icon_ = icon.isNull () ? platform::iconOf (arrow) : icon;
    update ();
}

void CmMenuButton::ShowMenuAt (QPoint screenPlace)
{
    place_ = screenPlace;
    OnClicked ();
}

void CmMenuButton::OnClicked ()
{
    const std::optional<QPoint> place = std::exchange (place_, std::nullopt);
    if (!menu_ || isOpen_ || MenuToShow ().isVisible ()) // of two loops of one menu the outer would never end
        return;
    isOpen_ = !place;
    repaint ();
    if (callback_)
        callback_->OnMenuButton (*this, *menu_);

    UiMenu& menu = MenuToShow ();
    menu.setAttribute (Qt::WA_NoMouseReplay); // a click on the button closes the menu, and does not open it again
    const QPointer<CmMenuButton> self (this);
    const int command = menu.track (place ? *place : PlaceBelow (menu));
    if (!self)
        return;
    isOpen_ = false;
    // The mouse may have left meanwhile, unseen by the toolkit.
    setAttribute (Qt::WA_UnderMouse, rect ().contains (mapFromGlobal (QCursor::pos ())));
    update ();
    if (const UiMenu::Command owner = owner_; command != 0 && owner) // a copy, since it may end this button
        owner (command);
}

// The submenu of the first item; where it has none, the whole menu.
UiMenu& CmMenuButton::MenuToShow () const
{
    const QAction* const item = menu_->actions ().value (0);
    auto* const submenu = item ? dynamic_cast<UiMenu*> (item->menu ()) : nullptr;
    return submenu ? *submenu : *menu_;
}

// At the left edge; a menu that would leave the screen there, at the right one.
QPoint CmMenuButton::PlaceBelow (const UiMenu& menu) const
{
    const QRect button (mapToGlobal (QPoint ()), size ());
    const int width = menu.sizeHint ().width ();
    const bool fits = button.left () + width < platform::workAreaAt (button).right () + 1;
    return {fits ? button.left () : button.right () + 1 - width, button.bottom () + 1};
}

unsigned CmMenuButton::DrawState () const
{
    return CmDrawnButton::DrawState () | (isOpen_ ? CuStuff::ButtonPressed : 0u);
}

CuStuff::ButtonItem CmMenuButton::Icons () const
{
    return {.text = {}, .left = {}, .right = icon_, .disabledLeft = {}, .disabledRight = {}};
}

void CmMenuButton::mousePressEvent (QMouseEvent* event)
{
    if (event->button () == Qt::LeftButton)
        OnClicked ();
}
