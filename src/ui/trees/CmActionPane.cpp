#include "ui/trees/CmActionPane.h"

#include "base/CuText.h"
#include "platform/ui/UiTree.h"
#include "platform/ui/controls.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QContextMenuEvent>

#include <algorithm>

namespace
{
constexpr int leastWidth = 100, gap = 10, compactGap = 5, gapBelow = 12;
constexpr QPoint menuCorner (8, 8); // of a menu that a key has opened

std::string_view actionText ()
{
    return CuPickText ({"A&ktion", "&Action"});
}

QString spokenName ()
{
    return platform::toQt (CuPickText ({"Aktion", "Action"}));
}
}

CmActionPane::CmActionPane (QWidget* parent, Button button)
    : QWidget ((platform::startScreen (), parent)),
      button_ (button),
      menuButton_ (
          this, actionText (), &menu_, [this] (int command) { OnMenuCommand (command); }, this)
{
    menuButton_.setAccessibleName (spokenName ());
    SetButton (button);
}

CmActionPane::~CmActionPane () = default;

void CmActionPane::SetView (UiTree& view, std::initializer_list<QWidget*> below)
{
    view_ = &view;
    setFocusProxy (&view);
    std::vector<QWidget*> order {&view, &menuButton_};
    order.insert (order.end (), below);
    platform::setTabOrder (order);
    LayOut ();
}

void CmActionPane::SetButton (Button button)
{
    button_ = button;
    menuButton_.setVisible (button != Button::None);
    menuButton_.setText (button == Button::Text ? platform::toQt (actionText ()) : QString ());
    menuButton_.setToolTip (button == Button::Compact ? spokenName () : QString ());
}

void CmActionPane::NameButton (const QString& list)
{
    menuButton_.setAccessibleName (QStringLiteral ("%1: %2").arg (list, spokenName ()));
}

void CmActionPane::SetButtonText (std::string_view text)
{
    menuButton_.setText (platform::toQt (text));
}

int CmActionPane::SetControlIds (int id)
{
    if (id == 0)
        return 0;
    platform::setControlId (*this, id);
    platform::setControlId (*view_, id + 1);
    platform::setControlId (menuButton_, id + 2);
    return id + 3;
}

void CmActionPane::LayOut ()
{
    if (!view_)
        return;
    QSize button (0, 0);
    if (button_ != Button::None)
        button = menuButton_.sizeHint ();
    if (button_ == Button::Text)
        button.setWidth (std::max (button.width (), leastWidth));
    const int column = std::max (button.width (), WidthBelowButton ());
    const int used = column == 0 ? 0 : column + (button_ == Button::Text ? gap : compactGap);
    view_->setGeometry (0, 0, std::max (width () - used, 0), height ());
    menuButton_.setGeometry (width () - column, 0, button.width (), button.height ());
    LayOutBelowButton ({width () - column, button.height () == 0 ? 0 : button.height () + gapBelow});
}

void CmActionPane::resizeEvent (QResizeEvent* event)
{
    QWidget::resizeEvent (event);
    LayOut ();
}

void CmActionPane::changeEvent (QEvent* event)
{
    QWidget::changeEvent (event);
    if (event->type () == QEvent::FontChange)
        LayOut ();
}

void CmActionPane::OnMenuButton (CmMenuButton&, UiMenu& menu)
{
    menu.clear ();
    FillMenu (menu);
    menu.tidy ();
}

void CmActionPane::SelectAt (QPoint inView)
{
    view_->setCurrentItem (view_->hit (view_->viewport ()->mapFrom (view_, inView)).item);
}

void CmActionPane::contextMenuEvent (QContextMenuEvent* event)
{
    const QPoint place = view_->mapFrom (this, event->pos ());
    const bool isMouse = event->reason () == QContextMenuEvent::Mouse;
    if (!HasMenu () || (isMouse && !view_->rect ().contains (place)))
        return event->ignore ();
    if (isMouse)
        SelectAt (place);
    ShowContextMenu (isMouse ? event->globalPos () : view_->viewport ()->mapToGlobal (menuCorner));
}
