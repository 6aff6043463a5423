// The commands that a wizard offers in its menus.
#include "driver/UiDriver.h"
#include "places.h"
#include "platform/files/drives.h"
#include "wizard/CDlg.h"

#include <gtest/gtest.h>

namespace
{
// Runs the wizard twice. The first run logs in, goes through the menu and asks for a login at the
// next start; the second finds the login window again and cancels it.
TEST (CDlgMenu, offersCommandsAndSettings)
{
    const UiDriver user;
    // Some commands open a window.
    const auto choose =
        [&] (UiWindow& wizard, std::string_view command, std::string_view title = {}, UiDriver::Action action = {})
    {
        // Menu and window are both announced before the press, because they open while it is still
        // running. Without an action the command is taken to open no window.
        user.expectMenu (command);
        if (action)
            user.expect (title, std::move (action));
        wizard.press ("Options");
    };
    // The record is only read and not emptied, so it grows: "5 7 " after the first two commands,
    // "5 7 7 " after one more "Anew".
    const auto menuCalls = [] { return CDataExt::Globals ().Get ("Menu").value_or (""); };
    const std::string config = platform::programPath (VELANTIS_TESTS "/wizard/definitions/control.cfg");
    // The globals outlive the wizard, so this is taken back at the end of the test.
    CDataExt::Globals ().Set ("Login", "yes");
    user.expect ("Login",
                 [] (UiWindow& login)
                 {
                     login.type ("anna");
                     login.press ("Always login automatically with this user account");
                     login.press ("OK");
                 });
    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     choose (wizard, "Plain");
                     choose (wizard, "Anew"); // nothing can get lost yet
                     EXPECT_EQ (menuCalls (), "5 7 ");

                     wizard.press ("Leave");
                     wizard.choose ("Here");
                     wizard.press ("> Next");
                     // Now a choice has been made and a page left, so the wizard asks first. "No"
                     // must keep the script from being called, "Yes" adds one more 7.
                     choose (wizard, "Anew", "Velantis",
                             [] (UiWindow& question)
                             {
                                 EXPECT_TRUE (question.shows ("Start anew?"));
                                 question.press ("No");
                             });
                     EXPECT_EQ (menuCalls (), "5 7 ");
                     choose (wizard, "Anew", "Velantis", [] (UiWindow& question) { question.press ("Yes"); });
                     EXPECT_EQ (menuCalls (), "5 7 7 ");
                     // There is nothing to go back to, as the wizard is on its first page again.
                     EXPECT_FALSE (wizard.isEnabled ("< Back"));

                     choose (wizard, "Info about Control...", "About Control",
                             [&] (UiWindow& about)
                             {
                                 // Announced from within the box, since the list opens on top of
                                 // it and is closed before it.
                                 user.expect ("Module versions",
                                              [] (UiWindow& list)
                                              {
                                                  EXPECT_TRUE (list.shows ("Control 1.2 (24.12.2026)"));
                                                  list.press ("Ok");
                                              });
                                 about.press ("Show module versions");
                                 about.press ("Ok");
                             });
                     choose (wizard, "Message windows...", "Messages",
                             [] (UiWindow& list)
                             {
                                 EXPECT_TRUE (list.shows ("Confirmation before closing the application."));
                                 list.press ("Cancel");
                             });
                     // Undoes the automatic login that was ticked above, which is why the second
                     // run asks again.
                     choose (wizard, "Login on next program startup");
                     user.expect ("Velantis", [] (UiWindow& question) { question.press ("Yes"); });
                     wizard.press ("Quit");
                 });
    CDlg (config).run ();
    // No "Control" window is announced for this run: cancelling the login has to end it before the
    // wizard appears.
    user.expect ("Login", [] (UiWindow& login) { login.press ("Cancel"); });
    CDlg (config).run ();
    CDataExt::Globals ().Set ("Login", "");
}
}
