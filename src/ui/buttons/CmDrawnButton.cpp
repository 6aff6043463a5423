/*
 * Draws a button from its text, the icons a subclass supplies and a set of state bits, instead of
 * leaving the look to the platform style. Each paint asks the virtual DrawState and Icons afresh,
 * so a subclass changes the look by overriding these two and calling update when its own state
 * changes.
 */
#include "ui/buttons/CmDrawnButton.h"

#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QKeyEvent>
#include <QPainter>
#include <QStyle>
#include <QStyleOptionButton>

namespace
{
constexpr int iconMargin = 6;
}

// The comma calls startScreen before the QAbstractButton base is built, since Qt wants its
// application object to exist before a widget does.
CmDrawnButton::CmDrawnButton (QWidget* parent, std::string_view text)
    : QAbstractButton ((platform::startScreen (), parent))
{
    setAttribute (Qt::WA_Hover);
    setText (platform::toQt (text));
}

QSize CmDrawnButton::sizeHint () const
{
    constexpr int icon = platform::metrics::smallIcon;
    if (text ().isEmpty ())
        return {icon + 2 * iconMargin, icon + 2 * iconMargin};
    QStyleOptionButton option;
    option.initFrom (this);
    QSize size = fontMetrics ().size (Qt::TextShowMnemonic, text ());
    // Room is added for the right icon alone; a left one from Icons does not widen the button.
    if (!Icons ().right.isNull ())
        size.rwidth () += icon;
    return style ()->sizeFromContents (QStyle::CT_PushButton, &option, size, this);
}

void CmDrawnButton::SetFlat (bool flat)
{
    if (std::exchange (isFlat_, flat) != flat)
        update ();
}

unsigned CmDrawnButton::DrawState () const
{
    using namespace CuStuff;
    const unsigned use = (underMouse () && isEnabled () ? ButtonHot : 0u) | (isDown () ? ButtonPressed : 0u) |
                         (hasFocus () ? ButtonFocused : 0u);
    // A flat button loses its face only while it is neither hot, pressed nor focused; being
    // disabled does not bring the face back.
    return use | (isEnabled () ? 0u : ButtonDisabled) | (isFlat_ && use == 0 ? ButtonWithoutFace : 0u);
}

void CmDrawnButton::paintEvent (QPaintEvent*)
{
    const std::string shown = platform::fromQt (text ());
    CuStuff::ButtonItem item = Icons ();
    item.text = shown;
    QPainter painter (this);
    CuStuff::DrawButtonItem (painter, rect (), DrawState (), item, font ());
}

void CmDrawnButton::keyPressEvent (QKeyEvent* event)
{
    if (event->key () != Qt::Key_Return && event->key () != Qt::Key_Enter)
        return QAbstractButton::keyPressEvent (event);
    // Accepted for repeats too, so a held Enter clicks once and the rest does not travel on to the
    // parent.
    event->accept ();
    if (!event->isAutoRepeat ())
        click ();
}
