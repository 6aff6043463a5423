#include "platform/ui/heldInput.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>

#include <utility>

namespace
{
// Those that close what is open.
bool decides (const QKeyEvent& event)
{
    const int key = event.key ();
    return key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape || key == Qt::Key_Space;
}

bool pressesButton (const QKeyEvent& event)
{
    return event.modifiers () == Qt::AltModifier && event.key () > Qt::Key_Space && event.key () < Qt::Key_Escape;
}
}

// The display releases a held key before each repetition, at the same moment. The toolkit looks whether a press
// follows, and often looks too early; then it tells of a key that is pressed again and again.
platform::HeldInput::Key platform::HeldInput::look (QWindow& window, const QKeyEvent& event)
{
    if (event.type () == QEvent::KeyRelease)
    {
        released_ = event.timestamp ();
        releasedKey_ = event.nativeScanCode ();
        return Key::Pressed;
    }
    // Keys that a program sends have no code, or come without their time.
    const bool isRealKey = event.nativeScanCode () != 0 && event.timestamp () != 0;
    const bool isHeld = event.isAutoRepeat () ||
                        (isRealKey && event.nativeScanCode () == releasedKey_ && event.timestamp () == released_);
    const QWidget* const popup = QApplication::activePopupWidget ();
    if (!isHeld)
    {
        const bool hasClosedList = std::exchange (hasClosedPopup_, false) && event.type () == QEvent::KeyPress;
        window_ = &window;
        popup_ = popup;
        return hasClosedList ? Key::LeftOver : Key::Pressed;
    }
    // Lists open and close while people type, and the typing goes on.
    const bool isElsewhere = window_ != &window || (decides (event) && popup_ != popup);
    return isElsewhere || pressesButton (event) ? Key::LeftOver : Key::Repeated;
}

void platform::HeldInput::noteAsked (const QWidget* popup)
{
    hasClosedPopup_ = popup && popup != QApplication::activePopupWidget ();
}

bool platform::HeldInput::isLeftOver (const QWidget& control, const QMouseEvent& event)
{
    QWidget* const window = control.window ();
    if (event.type () == QEvent::MouseButtonPress)
    {
        clicked_ = window;
        wasClicked_ = true;
    }
    return event.type () == QEvent::MouseButtonDblClick && std::exchange (wasClicked_, false) && clicked_ != window &&
           !dynamic_cast<const QMenu*> (window); // those close again
}
