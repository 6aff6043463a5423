/*
 * Shows one frameless tool tip window with a pointed tip at a control. Show removes the former
 * balloon, builds a new one and announces it to screen readers; the constructor lays it out,
 * places it and starts its lifetime. An event filter on the whole application closes it on clicks,
 * on Escape and on changes of the control or its window. Closing deletes the window, and the
 * shared guarded pointer then becomes null by itself, so Show and Hide need no further
 * bookkeeping.
 */
#include "ui/messages/CuBalloon.h"

#include "platform/ui/icons.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QBitmap>
#include <QEvent>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QTimer>

#include <algorithm>

namespace
{
constexpr int tipHeight = 8, tipPlace = 22, corner = 5, widestText = 320;
constexpr std::chrono::seconds lifetime {10};

class Balloon : public QWidget
{
public:
    // The control is the Qt parent, so the balloon is destroyed with it and control_ does not
    // outlive its target.
    Balloon (QWidget& control, std::string_view title, std::string_view text)
        : QWidget (&control, Qt::ToolTip | Qt::FramelessWindowHint | Qt::NoDropShadowWindowHint), control_ (&control)
    {
        setAttribute (Qt::WA_ShowWithoutActivating);
        // Clicks reach whatever lies beneath the balloon.
        setAttribute (Qt::WA_TransparentForMouseEvents);
        setAttribute (Qt::WA_TranslucentBackground);
        setWindowTitle (platform::toQt (title));

        auto* const icon = new QLabel;
        icon->setPixmap (platform::iconPixmap (platform::icon::error, platform::metrics::smallIcon));
        auto* const heading = new QLabel (platform::toQt (title));
        QFont bold = font ();
        bold.setBold (true);
        heading->setFont (bold);
        auto* const body = new QLabel (platform::toQt (text));
        for (QLabel* const label : {heading, body})
            label->setTextFormat (Qt::PlainText);
        // Measured before wrapping is switched on: a text 200 pixels wide keeps its one line, one
        // of 400 is wrapped at 320.
        if (body->sizeHint ().width () > widestText)
        {
            body->setWordWrap (true);
            body->setFixedWidth (widestText);
        }
        auto* const grid = new QGridLayout (this);
        grid->setHorizontalSpacing (8);
        grid->setVerticalSpacing (4);
        grid->addWidget (icon, 0, 0);
        grid->addWidget (heading, 0, 1);
        grid->addWidget (body, 1, 1);
        grid->setColumnStretch (1, 1);

        place ();
        // Qt drops the filter when the balloon is destroyed, so nothing has to remove it.
        qApp->installEventFilter (this);
        QTimer::singleShot (lifetime, this, &QWidget::close);
    }

    const QWidget* control () const { return control_; }

protected:
    void paintEvent (QPaintEvent*) override
    {
        const QColor edge = platform::systemColor (platform::SystemColor::ButtonShadow);
        QPainter painter (this);
        // The mask has hard edges. Its pixels are filled first, so that those which the smooth
        // outline covers only in part do not stay transparent.
        for (const QRect& part : mask ())
            painter.fillRect (part, edge);
        painter.setRenderHint (QPainter::Antialiasing);
        painter.setPen (edge);
        painter.setBrush (platform::systemColor (platform::SystemColor::Window));
        painter.drawPath (shape ());
    }

    QPainterPath shape () const
    {
        // Half a pixel inwards, so that the pen, one pixel wide, falls on whole pixels and is not
        // cut off at the border.
        const QRectF box = QRectF (rect ()).adjusted (0.5, isBelow_ ? tipHeight + 0.5 : 0.5, -0.5,
                                                      isBelow_ ? -0.5 : -tipHeight - 0.5);
        // The base of the tip lies one pixel inside the box. The two shapes overlap there, and
        // their union has no line between them.
        const qreal edge = isBelow_ ? box.top () + 1 : box.bottom () - 1, tip = isBelow_ ? 0.5 : height () - 0.5;
        QPainterPath body;
        body.addRoundedRect (box, corner, corner);
        QPainterPath point (QPointF (tip_ - tipHeight, edge));
        point.lineTo (tip_, tip);
        point.lineTo (tip_ + tipHeight, edge);
        point.closeSubpath ();
        return body.united (point);
    }

    // Whatever the user does elsewhere, the note has been read; what is typed into the control decides by itself.
    bool eventFilter (QObject* object, QEvent* event) override
    {
        const bool isControl = object == control_ || object == control_->window ();
        switch (event->type ())
        {
        case QEvent::MouseButtonPress: close (); break;
        case QEvent::KeyPress: // Escape ends the note, not the window with all that has been typed
            if (static_cast<const QKeyEvent*> (event)->key () != Qt::Key_Escape)
                break;
            // With WA_DeleteOnClose the deletion is deferred to the event loop, so the object is
            // still there when this function returns.
            close ();
            return true;
        case QEvent::FocusOut:
        case QEvent::Hide:
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::WindowDeactivate:
            if (isControl)
                close ();
            break;
        default: break;
        }
        return false;
    }

private:
    // Above the control, where it hides no button that is pressed next; below it where the screen ends.
    void place ()
    {
        // Both layouts reserve tipHeight on one side only, so the size found here also holds when
        // the margin moves to the top.
        setContentsMargins (0, 0, 0, tipHeight);
        resize (sizeHint ());
        const QRect control (control_->mapToGlobal (QPoint ()), control_->size ());
        const QRect area = platform::workAreaAt (control);
        // With the control at 30, a balloon 60 high and the work area from 0, the top would be at
        // -30, so it goes below.
        isBelow_ = control.top () - height () < area.top ();
        if (isBelow_)
            setContentsMargins (0, tipHeight, 0, 0);
        // A control at 100 that is 200 wide gives wanted 122, x 100 and tip_ 22. Near the right
        // end of the screen x is moved left, and tip_ grows by as much to keep pointing at the
        // same spot.
        const int wanted = control.left () + std::min (control.width () / 2, tipPlace);
        // The inner max keeps the bounds of clamp in order where the balloon is wider than the
        // work area.
        const int x = std::clamp (wanted - tipPlace, area.left (), std::max (area.right () - width (), area.left ()));
        tip_ = std::clamp (wanted - x, tipHeight + corner, width () - tipHeight - corner);
        // In both places the tip reaches three pixels into the control.
        move (x, isBelow_ ? control.bottom () - 2 : control.top () - height () + 3);

        // Some desktops show transparent pixels in black; others, as under Wayland, know no outline.
        QBitmap outline (size ());
        outline.clear ();
        QPainter painter (&outline);
        painter.setBrush (Qt::color1);
        painter.drawPath (shape ());
        painter.end ();
        setMask (outline);
    }

    QWidget* control_;
    int tip_ = 0;
    bool isBelow_ = false;
};

// Screen readers read it out as soon as it shows.
QAccessibleInterface* speak (const QString&, QObject* object)
{
    // Qt asks the factory about objects of other classes too; null leaves those to the other
    // factories.
    auto* const balloon = dynamic_cast<Balloon*> (object);
    return balloon ? new QAccessibleWidget (balloon, QAccessible::Notification) : nullptr;
}

QPointer<Balloon>& shown ()
{
    // Never deleted, so the pointer remains usable while other static objects are destroyed at the
    // end.
    static auto* const balloon = new QPointer<Balloon>;
    return *balloon;
}
}

void CuBalloon::Show (QWidget& control, std::string_view title, std::string_view text)
{
    static const bool isSpoken = (QAccessible::installFactory (speak), true);
    static_cast<void> (isSpoken);
    // Done before the test for visibility: a call for a hidden control still takes the old balloon
    // away.
    delete shown ().data ();
    if (!control.isVisible ())
        return;
    shown () = new Balloon (control, title, text);
    shown ()->setAttribute (Qt::WA_DeleteOnClose);
    shown ()->show ();
    QAccessibleEvent event (shown (), QAccessible::ObjectShow); // the toolkit tells nobody of such windows
    QAccessible::updateAccessibility (&event);
}

void CuBalloon::Hide (const QWidget& control)
{
    // A balloon that points at another control stays.
    if (shown () && shown ()->control () == &control)
        delete shown ().data ();
}
