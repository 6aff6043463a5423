// A display with a keyboard and a mouse of its own, for tests of what lies between the user's hand and the window.
//
//     const RealDisplay display; // before the first window
//     display.use ("key ctrl+a"); // whatever xdotool understands
//
// Keys go to the window that has the focus, the mouse to what stands on the screen.
#pragma once

#include <QPoint>

#include <string>

class QWidget;

class RealDisplay
{
public:
    RealDisplay ();
    RealDisplay (const RealDisplay&) = delete;
    RealDisplay& operator= (const RealDisplay&) = delete;

    // Returns when the windows have dealt with it; a menu that it opens must be closed by the same input.
    void use (const std::string& input) const;

    // The middle of a control, or a place in it.
    void moveTo (const QWidget& control, QPoint place = {-1, -1}) const;
    void click (const QWidget& control, QPoint place = {-1, -1}) const;

    // Shows a window, in front and with the focus.
    void show (QWidget& window) const;
};
