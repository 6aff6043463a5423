/*
 * Feeds an icon pair into the drawing of CmDrawnButton and filters the state bits it draws with.
 * The mode changes the look alone: a button in any mode can still be clicked.
 */
#include "ui/buttons/CmIconButton.h"

CmIconButton::CmIconButton (QWidget* parent, const QIcon& icon, const QIcon& disabledIcon)
    : CmDrawnButton (parent), icon_ (icon), disabledIcon_ (disabledIcon)
{
}

void CmIconButton::SetIcons (const QIcon& icon, const QIcon& disabledIcon)
{
    // Copies of one QIcon share a cache key, so setting the same pair again costs no repaint.
    if (icon.cacheKey () == icon_.cacheKey () && disabledIcon.cacheKey () == disabledIcon_.cacheKey ())
        return;
    icon_ = icon;
    disabledIcon_ = disabledIcon;
    update ();
}

void CmIconButton::SetMode (Mode mode)
{
    mode_ = mode;
    update ();
}

unsigned CmIconButton::DrawState () const
{
    using namespace CuStuff;
    unsigned ignored = 0;
    if (mode_ != Mode::Normal)
        ignored = ButtonHot | ButtonPressed | ButtonFocused;
    // Picture hides the disabled bit on top of the three above; a disabled Calm button still looks
    // disabled.
    if (mode_ == Mode::Picture)
        ignored |= ButtonDisabled;
    return CmDrawnButton::DrawState () & ~ignored;
}

CuStuff::ButtonItem CmIconButton::Icons () const
{
    return {.text = {}, .left = {}, .right = icon_, .disabledLeft = {}, .disabledRight = disabledIcon_};
}
