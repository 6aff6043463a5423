// Keys that are held down, and double clicks. What somebody has begun in one window does not go on in the next, where
// it would answer questions that nobody has read. For this room only.
#pragma once

#include <QPointer>
#include <QWidget>
#include <QWindow>

class QKeyEvent;
class QMouseEvent;

namespace platform
{
class HeldInput
{
public:
    enum class Key
    {
        Pressed,
        Repeated,
        LeftOver // nobody gets it
    };

    // For each key event that comes from the display to a window, before anybody else sees it.
    Key look (QWindow& window, const QKeyEvent& event);

    // Lists close when the toolkit asks them about a key. Under Wayland, the key itself then comes to the window below,
    // which it would close too. To be called when all have been asked, with what was open before.
    void noteAsked (const QWidget* popup);

    // Whether the second half of a double click has come to another window than the first.
    bool isLeftOver (const QWidget& control, const QMouseEvent& event);

private:
    quint64 released_ = 0; // when
    quint32 releasedKey_ = 0;
    QPointer<QWindow> window_; // where the key that is down was pressed
    const void* popup_ = nullptr; // the list or menu that was open
    bool hasClosedPopup_ = false; // the key that comes next
    QPointer<QWidget> clicked_;
    bool wasClicked_ = false;
};
}
