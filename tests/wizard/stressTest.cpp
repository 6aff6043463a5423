// Somebody presses whatever there is, as fast as he can. Nothing may break, and the wizard ends when it is told to.
#include "calls.h"
#include "driver/UiDriver.h"
#include "platform/ui/screen.h"
#include "wizard/CDlg.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QMenu>
#include <QTest>
#include <QTimer>

#include <cstdlib>
#include <random>

namespace
{
// Plays a user who clicks and types at random in whatever window is in front, one step per timer
// call, while the wizard runs its own event loop. The number of steps left belongs to the test and
// is shared by reference: the test opens wizard after wizard until it is used up, and from then on
// each window met is cancelled. The timers hold a pointer to this object, so it must stay in place
// as long as the wizard handles events.
class Monkey
{
public:
    Monkey (CDlg& wizard, int& steps) : wizard_ (wizard), left_ (steps), random_ (static_cast<unsigned> (steps))
    {
        Plan ();
    }

private:
    void Plan ()
    {
        // With the wizard as its context, a step that is still pending is dropped when the wizard
        // is destroyed.
        QTimer::singleShot (1, &wizard_, [this] { Step (); });
    }

    void Step ()
    {
        Plan (); // what comes now may open a window that waits
        QWidget* const popup = QApplication::activePopupWidget ();
        // An open menu takes the input before the modal window beneath it, so it comes first.
        QWidget* const window = popup ? popup : QApplication::activeModalWidget ();
        if (!window)
            return;
        if (left_-- <= 0)
            return UiWindow (window).end (UiDialog::Cancel);
        if (auto* const menu = dynamic_cast<QMenu*> (window); menu && !menu->actions ().isEmpty ())
            return QTest::mouseClick (menu, Qt::LeftButton, {},
                                      menu->actionGeometry (Any (menu->actions ())).center ());
        if (random_ () % 3 == 0)
        {
            constexpr Qt::Key keys[] = {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Space, Qt::Key_Down,
                                        Qt::Key_Escape, Qt::Key_A,   Qt::Key_1,       Qt::Key_F1};
            // Sent to the window and not to a widget, so that the focus decides who gets the key,
            // as with a real keyboard.
            return QTest::keyClick (window->windowHandle (), keys[random_ () % std::size (keys)]);
        }
        QList<QAbstractButton*> buttons = window->findChildren<QAbstractButton*> ();
        buttons.removeIf ([] (const QAbstractButton* button)
                          { return !button->isVisible () || !button->isEnabled (); });
        if (!buttons.isEmpty ())
            QTest::mouseClick (Any (buttons), Qt::LeftButton);
    }

    // The list must not be empty, since the remainder is taken by its size; the callers check that
    // first.
    template <class List>
    typename List::value_type Any (const List& list)
    {
        return list[static_cast<int> (random_ () % static_cast<unsigned> (list.size ()))];
    }

    CDlg& wizard_;
    int& left_;
    std::minstd_rand random_;
};

TEST (CDlg, copesWithAnything)
{
    setenv ("QT_QPA_PLATFORM", "offscreen", 1);
    platform::startScreen ();
    tell ("Log", "A note");
    // The loop has no step of its own because Monkey counts down. What is left also seeds the
    // random numbers, so a reopened wizard gets another sequence.
    for (const char* const name : {"forms", "steps"})
        for (int steps = 150; steps > 0;) // he closes it again and again
        {
            CDlg wizard (definition (name));
            const Monkey monkey (wizard, steps);
            wizard.run ();
        }
}
}
