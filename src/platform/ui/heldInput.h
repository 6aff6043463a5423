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

    // Whether the second half of a double click has come to another window than the first.
    bool isLeftOver (const QWidget& control, const QMouseEvent& event);

private:
    quint64 released_ = 0; // when
    quint32 releasedKey_ = 0;
    QPointer<QWindow> window_; // where the key that is down was pressed
    const void* popup_ = nullptr; // the list or menu that was open
    QPointer<QWidget> clicked_;
    bool wasClicked_ = false;
};
}
