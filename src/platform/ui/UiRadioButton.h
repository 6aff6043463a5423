// One of several choices. Arrow keys choose also where nothing is chosen yet: there the toolkit only moves the focus,
// and who sees the ring takes it for the choice.
#pragma once

#include <QKeyEvent>
#include <QMouseEvent>
#include <QRadioButton>

#include <functional>

class UiRadioButton : public QRadioButton
{
public:
    using QRadioButton::QRadioButton;

    std::function<void ()> doubleClicked;

protected:
    void keyPressEvent (QKeyEvent* event) override
    {
        QRadioButton::keyPressEvent (event);
        auto* const next = dynamic_cast<UiRadioButton*> (window ()->focusWidget ());
        if (next && next != this && next->group () == group () && !next->isChecked ())
            next->click ();
    }

    void mouseDoubleClickEvent (QMouseEvent* event) override
    {
        QRadioButton::mouseDoubleClickEvent (event);
        if (doubleClicked && event->button () == Qt::LeftButton)
            doubleClicked ();
    }
};
