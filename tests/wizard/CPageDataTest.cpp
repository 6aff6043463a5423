// Data pages: when their script is called, and that no form goes while it is at work.
#include "wizard/pages/data/CPageData.h"

#include "calls.h"
#include "driver/UiDriver.h"
#include "shownErrors.h"
#include "wizard/CDlg.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QRadioButton>
#include <QTimer>

#include <algorithm>

namespace
{
void runForms (const UiDriver::Action& action)
{
    const UiDriver user;
    user.expect ("Forms",
                 [&] (UiWindow& wizard)
                 {
                     action (wizard);
                     wizard.end ();
                 });
    CDlg (definition ("forms")).run ();
}

TEST (CPageData, asksItsScriptOnlyAboutWhatIsNew)
{
    runForms (
        [] (UiWindow& wizard)
        {
            const auto* const action = wizard.find<QRadioButton> ();
            const QPoint place = action->mapToGlobal (QPoint ());
            wizard.press ("Both");
            EXPECT_EQ (action->mapToGlobal (QPoint ()), place) << "its pages come into the bar";
            wizard.press ("> Next");
            EXPECT_EQ (calls (), "Pre:Person Init:Person++ ");
            EXPECT_TRUE (wizard.shows ("Anna"));
            wizard.press ("> Next");
            EXPECT_EQ (calls (), "Leave:Anna Pre:Place Init:Place++ ");
            wizard.press ("< Back");
            EXPECT_EQ (calls (), "Init:Person-- ");
            wizard.press ("> Next");
            EXPECT_EQ (calls (), "Init:Place-- ") << "the values are those that were accepted";
            wizard.press ("< Back");
            wizard.key (Qt::Key_A, Qt::ControlModifier);
            wizard.type ("Bert");
            calls ();
            wizard.key (Qt::Key_Return);
            EXPECT_EQ (calls (), "Leave:Bert Init:Place-- ");

            wizard.press ("< Back");
            wizard.press ("< Back");
            wizard.press ("One");
            calls ();
            wizard.press ("> Next");
            EXPECT_EQ (calls (), "Pre:Person Init:Person++ ") << "another action";
            EXPECT_FALSE (wizard.isEnabled ("> Next"));
            wizard.press ("Finish");
            EXPECT_EQ (calls (), "Leave:Bert Do:Bert ");
            wizard.press ("Finish");
            EXPECT_EQ (calls (), "Pre:Person Init:Person++ Leave:Anna Do:Anna ") << "begins anew";
        });
}

TEST (CPageData, isAskedBeforeTheWorkBegins)
{
    const UiDriver user;
    runForms (
        [&] (UiWindow& wizard)
        {
            wizard.press ("Both");
            user.expect ("Velantis",
                         [] (UiWindow& box)
                         {
                             EXPECT_TRUE (box.shows ("Please enter a text."));
                             box.press ("Ok");
                         });
            wizard.press ("Finish");
            EXPECT_TRUE (wizard.shows ("Town:")) << "the page that has something missing";
            wizard.type ("Bremen"); // there, though it is not the first field
            wizard.key (Qt::Key_Tab);
            wizard.key (Qt::Key_Return); // a new line in the notes
            EXPECT_TRUE (wizard.shows ("Town:"));
            tell ("Person", "(Stay)");
            wizard.press ("< Back");
            wizard.key (Qt::Key_A, Qt::ControlModifier);
            wizard.type ("Bert");
            wizard.press ("> Next");
            EXPECT_TRUE (wizard.shows ("Bert")) << "the script wants it to stay";
            calls ();
            wizard.press ("Finish");
            EXPECT_EQ (calls (), "Leave:Bert Leave:Place Do:Bert ");
            wizard.press ("Both");
            wizard.press ("> Next");
            EXPECT_TRUE (wizard.shows ("Anna")) << "starts anew";
        });
}

TEST (CPageData, getsWhatIsTypedBehindTheLetterOfItsButton)
{
    runForms (
        [] (UiWindow& wizard)
        {
            wizard.press ("Both");
            wizard.press ("> Next");
            wizard.press ("> Next");
            wizard.bringToFront ();
            wizard.key (Qt::Key_B, Qt::AltModifier);
            wizard.type ("Bert");
            EXPECT_TRUE (wizard.shows ("Bert"));
            EXPECT_FALSE (wizard.shows ("Town:"));
        });
}

QAbstractButton* button (const UiWindow& wizard, QStringView text)
{
    const auto buttons = wizard.widget ()->findChildren<QAbstractButton*> ();
    return *std::ranges::find_if (buttons, [text] (auto* one) { return one->text () == text; });
}

// Screen readers press buttons whenever they like.
TEST (CPageData, isLeftOnce)
{
    const ShownErrors errors;
    runForms (
        [] (UiWindow& wizard)
        {
            wizard.press ("Both");
            wizard.press ("> Next");
            wizard.key (Qt::Key_A, Qt::ControlModifier);
            wizard.type ("Slow");
            calls ();
            QTimer::singleShot (50, button (wizard, u"> &Next"), &QAbstractButton::click);
            wizard.press ("> Next");
            EXPECT_EQ (calls (), "Leave:Slow Pre:Place Init:Place++ ");
        });
    EXPECT_EQ (errors.text, "");
}

TEST (CPageData, waitsForItsHandlerBeforeTheWorkBegins)
{
    const UiDriver user;
    runForms (
        [&] (UiWindow& wizard)
        {
            wizard.press ("Both");
            wizard.press ("> Next");
            wizard.press ("> Next");
            wizard.key (Qt::Key_Tab);
            auto* const town = dynamic_cast<QLineEdit*> (wizard.focus ());
            ASSERT_TRUE (town);
            QTimer look;
            look.callOnTimeout (
                [&]
                {
                    if (town->text () != u"Ulm")
                        return;
                    look.stop ();
                    button (wizard, u"&Finish")->click ();
                });
            look.start (10);
            user.expect ("Velantis",
                         [] (UiWindow& box)
                         {
                             EXPECT_TRUE (box.shows ("Not to Ulm."));
                             box.press ("Ok");
                         });
            calls ();
            wizard.type ("Ulm");
            wizard.wait (50);
            EXPECT_EQ (calls (), "");
            EXPECT_TRUE (wizard.shows ("Town:"));
        });
}

// The wish of a handler is done when the handler is through.
TEST (CPageData, goesOnBehindItsHandler)
{
    runForms (
        [] (UiWindow& wizard)
        {
            wizard.press ("Both");
            wizard.press ("> Next");
            calls ();
            wizard.press ("Go on");
            EXPECT_TRUE (wizard.shows ("Town:"));
            EXPECT_EQ (calls (), "Leave:Set behind the wish Pre:Place Init:Place++ ");
            wizard.wait (200);
            EXPECT_TRUE (wizard.shows ("Town:")) << "the timer of a page that has been left presses no buttons";
            wizard.press ("< Back");
            wizard.press ("Give"); // the next scripts know what the handler hands over
            EXPECT_TRUE (wizard.shows ("Town:"));
            EXPECT_EQ (CDataExt::Globals ().Get ("Gift"), "Flowers");
        });
}

// Its form may have been made for a dialog of its own.
TEST (CPageData, keepsItsInputWhenAHandlerWantsWhatAWizardCannotDo)
{
    const ShownErrors errors;
    runForms (
        [] (UiWindow& wizard)
        {
            wizard.press ("Both");
            wizard.press ("> Next");
            wizard.press ("End");
            EXPECT_TRUE (wizard.shows ("Anna"));
        });
    EXPECT_NE (errors.text.find ("unknown dialog action"), std::string::npos) << errors.text;
}
}
