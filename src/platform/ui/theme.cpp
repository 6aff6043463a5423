#include "platform/ui/theme.h"

#include "platform/ui/UiStyle.h"
#include "platform/ui/fonts.h"
#include "platform/ui/metrics.h"

#include <QApplication>
#include <QPalette>

namespace platform
{
namespace
{
struct Role
{
    QPalette::ColorRole role;
    SystemColor color;
};
constexpr Role roles[] = {
    {QPalette::Window, SystemColor::ButtonFace},
    {QPalette::WindowText, SystemColor::WindowText},
    {QPalette::Base, SystemColor::Window},
    {QPalette::AlternateBase, SystemColor::ButtonFace},
    {QPalette::Text, SystemColor::WindowText},
    {QPalette::Button, SystemColor::ButtonFace},
    {QPalette::ButtonText, SystemColor::ButtonText},
    {QPalette::BrightText, SystemColor::Window},
    {QPalette::Light, SystemColor::ButtonHighlight},
    {QPalette::Midlight, SystemColor::ButtonHighlight},
    {QPalette::Mid, SystemColor::GroupLine},
    {QPalette::Dark, SystemColor::ButtonShadow},
    {QPalette::Shadow, SystemColor::ButtonShadow},
    {QPalette::Highlight, SystemColor::Highlight},
    {QPalette::HighlightedText, SystemColor::HighlightText},
    {QPalette::Link, SystemColor::Accent},
    {QPalette::LinkVisited, SystemColor::Accent},
    {QPalette::ToolTipBase, SystemColor::Window},
    {QPalette::ToolTipText, SystemColor::WindowText},
    {QPalette::PlaceholderText, SystemColor::SecondText},
};
constexpr QPalette::ColorRole grey[] = {QPalette::WindowText, QPalette::Text, QPalette::ButtonText,
                                        QPalette::HighlightedText, QPalette::PlaceholderText};
}

void applyTheme ()
{
    QPalette palette;
    for (const Role& role : roles)
        palette.setColor (role.role, systemColor (role.color));
    for (const QPalette::ColorRole role : grey)
        palette.setColor (QPalette::Disabled, role, systemColor (SystemColor::GrayText));
    palette.setColor (QPalette::Disabled, QPalette::Base, systemColor (SystemColor::ButtonFace));

    QApplication::setStyle (new UiStyle);
    QApplication::setPalette (palette);
    QApplication::setFont (messageFont ());
    for (const char* const window : {"QMenu", "QTipLabel", "QAbstractItemView", "QHeaderView"})
        QApplication::setFont (messageFont (), window);
}
}
