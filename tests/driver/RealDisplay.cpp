/*
 * Starts an Xvfb server, points Qt at it and sends input through xdotool, so that keys and clicks
 * travel through a real X server. The constructor has to come before Qt's application starts,
 * because Qt takes the display's name from the environment then. Moving and clicking both end in
 * one method, which keeps the windows working until the tool has finished.
 */
#include "driver/RealDisplay.h"

#include "platform/ui/screen.h"

#include <gtest/gtest.h>

#include <QTest>
#include <QWidget>

#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <thread>

RealDisplay::RealDisplay ()
{
    int ends[2] = {};
    if (pipe (ends) != 0)
        throw std::runtime_error ("no pipe");
    if (fork () == 0)
    {
        prctl (PR_SET_PDEATHSIG, SIGKILL); // it outlives the windows, which would end the program with it
        dup2 (ends[1], 3);
        execlp ("Xvfb", "Xvfb", "-displayfd", "3", "-screen", "0", "1280x1024x24", "-nolisten", "tcp", "-noreset",
                nullptr);
        _exit (1);
    }
    // With this writing end open, the read below would wait forever if Xvfb died. Xvfb writes its
    // number and a line end, so "99\n" becomes ":99".
    close (ends[1]);
    std::string name = ":";
    for (char c = 0; read (ends[0], &c, 1) == 1 && c != '\n';)
        name += c;
    close (ends[0]);
    EXPECT_GT (name.size (), 1u) << "Xvfb does not run";
    setenv ("DISPLAY", name.c_str (), 1);
    setenv ("QT_QPA_PLATFORM", "xcb", 1);
    platform::startScreen ();
}

void RealDisplay::use (const std::string& input) const
{
    std::atomic<int> status = -1;
    // The tool blocks its thread, while the windows must go on handling the events it causes.
    std::thread hand (
        [&]
        {
            status = std::system (("xdotool " + input).c_str ());
            platform::wakeGui ();
        });
    platform::pumpUntil ([&] { return status != -1; });
    hand.join ();
    EXPECT_EQ (status, 0) << input;
    QTest::qWait (60);
}

void RealDisplay::moveTo (const QWidget& control, QPoint place) const
{
    const QPoint on = control.mapToGlobal (place.x () < 0 ? control.rect ().center () : place);
    use ("mousemove " + std::to_string (on.x ()) + " " + std::to_string (on.y ()));
}

void RealDisplay::click (const QWidget& control, QPoint place) const
{
    moveTo (control, place);
    use ("click 1");
}

void RealDisplay::show (QWidget& window) const
{
    window.move (100, 100);
    window.show ();
    window.activateWindow ();
    EXPECT_TRUE (QTest::qWaitForWindowActive (&window));
}
