// Whole wizards from the first page to the last, with keys and mouse: the calls that their scripts get, and that every
// control can be reached by a letter of its own.
#include "archive/CuArc.h"
#include "base/CuText.h"
#include "calls.h"
#include "driver/UiDriver.h"
#include "settings/CwReg.h"
#include "wizard/CDlg.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QRadioButton>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace
{
// Plays whole wizards through the window and compares the calls their scripts record with the
// expected ones, once in English and once in German. The fixture clears what an earlier run left
// behind and picks the button texts in the language of the run, which also sets that language
// before a wizard opens. Tests register handlers for the windows to come and then call run (), so
// the steps happen inside the handlers. Answers for the scripts are placed with tell () just
// before the step that asks for them, and calls () empties the record as it reads it.
class Journey : public testing::TestWithParam<int>
{
protected:
    // Drops the stored settings of the Journey wizard and the calls recorded so far, so that
    // neither an earlier test nor the run in the other language shows in the first comparison.
    Journey ()
    {
        CwReg::DeleteKey ("HKCU\\Software\\Morvane\\Velantis\\Journey");
        calls ();
    }
    // The language is global to the process, so it's put back for the tests that come after.
    ~Journey () override { CuSetLanguage (CuEnglish); }

    // Sets the language on each call before it picks the text. The members below are initialized
    // through it, so the language is right before the body of a test starts.
    static std::string Text (const CuText& text)
    {
        CuSetLanguage (GetParam ());
        return std::string (CuPickText (text));
    }

    const std::string next = Text ({"> Weiter", "> Next"}), back = Text ({"< Zurück", "< Back"}),
                      finish = Text ({"Fertigstellen", "Finish"}), quit = Text ({"Beenden", "Quit"}),
                      again = Text ({"Eine weitere Aktion ausführen", "Execute another action"});
    const UiDriver user;
};

TEST_P (Journey, tellsTheScriptOfEveryStep)
{
    // Reading empties the record, so an expectation covers just the steps since the last look, and
    // a call too many turns up in the next one. It also checks that no two controls of the current
    // page share a letter.
    const auto look = [] (const UiWindow& wizard, const char* expected)
    {
        EXPECT_EQ (calls (), expected);
        EXPECT_EQ (wizard.sharedLetters (), "");
    };
    const auto chooseIn = [&] (UiWindow& wizard, const CuText& menu, std::string_view command)
    {
        // The menu's command has to be announced first, because the press opens the menu.
        user.expectMenu (command);
        wizard.press (Text (menu));
    };
    const auto letter = [] (UiWindow& wizard, Qt::Key key)
    {
        wizard.widget ()->activateWindow (); // the screen of tests has nobody who does it when a menu closes
        wizard.wait (0);
        wizard.key (key, Qt::AltModifier);
        wizard.wait (200); // the button is seen to go down
    };
    // Both logins and the wizard itself have the title "Journey", and the handlers are taken in
    // the order they were registered: wrong password, right password, wizard.
    for (const char* const password : {"wrong", "right"})
        user.expect ("Journey",
                     [password] (UiWindow& login)
                     {
                         EXPECT_EQ (login.sharedLetters (), "");
                         // Tells the fields apart by how they show their text: the one with normal
                         // echo gets the name, the other the password. Selecting all first makes
                         // the typing replace what a field already holds.
                         for (QLineEdit* const field : login.widget ()->findChildren<QLineEdit*> ())
                             if (field->isVisible ())
                             {
                                 field->setFocus ();
                                 field->selectAll ();
                                 login.type (field->echoMode () == QLineEdit::Normal ? "anna" : password);
                             }
                         login.key (Qt::Key_Return);
                     });
    user.expect ("Journey",
                 [&] (UiWindow& wizard)
                 {
                     // The first look covers everything since the start, both logins included.
                     // "/T" means that no action is chosen yet while T is already set.
                     look (wizard, "InitAuth\nCheckAuth anna/wrong\nCheckAuth anna/right\nInit\n"
                                   "DefinePage Ticket\nDefinePage Cabin\nDefineAction Home\nDefineAction Sea\n"
                                   "PrepareWizard HomeSea\nChangeAction /T\n");
                     letter (wizard, Qt::Key_S);
                     letter (wizard, Qt::Key_J); // of the label beside them
                     // Two letters were pressed but one change is recorded: S chose the action,
                     // and the label's letter changed nothing.
                     look (wizard, "ChangeAction Sea/T\n");
                     wizard.choose ("Ship");
                     look (wizard, "ChangeAction Sea/S\n");
                     chooseIn (wizard, {"Optionen", "Options"}, "Timetable");
                     look (wizard, "CustomMenuAction 9\n");

                     // What a page may answer
                     tell ("LeaveActionPage", "(Stay)");
                     // "(Stay)" keeps the wizard on the action page, which is why the next press
                     // records LeaveActionPage again.
                     wizard.press (next);
                     look (wizard, "LeaveActionPage Sea/S\n");
                     tell ("LeaveActionPage", "Home");
                     // An answer that names an action selects it instead of going on, so Home is
                     // checked and the change is recorded.
                     wizard.press (next);
                     look (wizard, "LeaveActionPage Sea/S\nChangeAction Home/S\n");
                     EXPECT_TRUE (wizard.isChecked ("Home"));
                     wizard.press ("To the sea");
                     wizard.choose ("Train");
                     wizard.press (next);
                     wizard.press (back);
                     // Throws away the calls of the way to the train's page and back; the interest
                     // is in what follows.
                     calls ();
                     wizard.choose ("Ship"); // what was entered for the train does not count
                     wizard.key (Qt::Key_Return);
                     // Return does the same as Next. The page was open before with the train, yet
                     // it comes as "new, from the start" and not as "old", because the choice has
                     // changed.
                     look (wizard, "ChangeAction Sea/S\nLeaveActionPage Sea/S\n"
                                   "PreInitPage Ticket Sea/S\nInitPage Ticket new, from the start\n");
                     tell ("LeavePage", "(Reset)");
                     wizard.press (next);
                     // "(Reset)" leads back to the action page, seen in the ChangeAction at the
                     // end.
                     look (wizard, "LeavePage Ticket Anna\nChangeEvent Cabin for Anna\nChangeAction Sea/S\n");

                     // Commands of the page: one builds it anew, one lets another page come
                     wizard.press (next);
                     calls ();
                     chooseIn (wizard, {"Aktion", "Action"}, "Nobody");
                     // The page is built again in place: "new", but without "from the start".
                     look (wizard, "CustomAction Ticket 2\nPreInitPage Ticket Sea/S\nInitPage Ticket new\n");
                     EXPECT_TRUE (wizard.shows ("Nobody"));
                     wizard.type ("Anna"); // in place of it
                     chooseIn (wizard, {"Aktion", "Action"}, "With a cabin");
                     // No page is initialized by this command; its effect is the further page that
                     // the bar now lists.
                     look (wizard, "CustomAction Ticket 1\n");
                     EXPECT_TRUE (wizard.shows ("Your cabin")) << "in the bar";
                     wizard.press (next);
                     look (wizard, "LeavePage Ticket Anna\nChangeEvent Cabin for Anna\n"
                                   "PreInitPage Cabin Sea/S\nInitPage Cabin new, from the start\n");
                     wizard.press (back);
                     // A page that is returned to comes as "old" and without a PreInitPage.
                     look (wizard, "InitPage Ticket old\n");
                     wizard.press ("Last look"); // in the bar: by way of the pages before it
                     // The jump passes through Cabin, which is initialized and left on the way, so
                     // its script can still object.
                     look (wizard, "InitPage Cabin old\nLeavePage Cabin 10\nGetExtroText Sea/S\n");
                     EXPECT_TRUE (wizard.focus ()->accessibleDescription ().startsWith (QLatin1String ("Last look")));

                     // The work, and what comes of it
                     tell ("FinishAction", "(Stay)");
                     wizard.press (finish);
                     look (wizard, "FinishAction Sea/S\n");
                     // The answer "(Stay)" counted for one call, so the same button now gets
                     // through to the log.
                     wizard.press (finish);
                     look (wizard, "FinishAction Sea/S\n");
                     EXPECT_TRUE (wizard.shows ("One bag is lost"));
                     wizard.press (next);
                     EXPECT_TRUE (wizard.shows ("Welcome!"));
                     wizard.choose ("Hotel");
                     EXPECT_TRUE (wizard.shows ("They are here."));
                     // Moving about on the closing pages calls no script.
                     look (wizard, "");
                     // The button for another action has a different letter in each language: A in
                     // "Eine weitere Aktion ausführen", X in "Execute another action".
                     letter (wizard, CuGetLanguage () == CuGerman ? Qt::Key_A : Qt::Key_X);
                     look (wizard, "ChangeAction Sea/S\n");
                     tell ("Detour", "yes");
                     wizard.press ("Ticket"); // in the bar; it has gone when the first page is left
                     EXPECT_TRUE (wizard.shows ("About Cabin"));
                     wizard.press (back);
                     wizard.press ("Home");
                     // After "(Close)" the wizard no longer offers another action.
                     tell ("FinishAction", "(Close)");
                     wizard.press (finish);
                     EXPECT_FALSE (wizard.shows (again));
                     // Empties the record before quitting, so that the last comparison sees
                     // nothing but what the closing itself calls.
                     calls ();
                     user.expect ("Velantis",
                                  [] (UiWindow& question)
                                  {
                                      EXPECT_EQ (question.sharedLetters (), "");
                                      question.press (Text ({"Ja", "Yes"}));
                                  });
                     wizard.press (quit);
                 });
    // Leaving through Quit gives Cancel even though actions were carried out before.
    EXPECT_EQ (CDlg (definition ("journey")).run (), UiDialog::Cancel);
    EXPECT_EQ (calls (), "Finish\n");
}

// The wizard that comes with the program: every page of every action.
TEST_P (Journey, hasALetterForEachControlOfTheSample)
{
    const std::string config = platform::programPath (VELANTIS_TESTS "/../examples/backupWizard.cfg"),
                      archive = "C:\\backup.qvk";
    // A small archive with one entry is made first, so that the path stored as the last archive
    // leads to a real one.
    CuArcEntries files {{.source = config, .name = "a"}};
    ASSERT_TRUE (CuArc::Create (archive, files));
    CuRegSetStr ("HKCU\\Software\\Morvane\\Velantis\\BackupWizard", "LastArchive", archive);
    user.expect (Text ({"Sichern und Wiederherstellen", "Backup and restore"}),
                 [&] (UiWindow& wizard)
                 {
                     const auto actions = wizard.widget ()->findChildren<QRadioButton*> ();
                     // Guards the indexes 0 to 2 below. A failed ASSERT leaves this handler, not
                     // the whole test.
                     ASSERT_EQ (actions.size (), 3);
                     for (const int action : {0, 1, 2})
                     {
                         actions[action]->click ();
                         for (bool isLast = false; !isLast; isLast = !wizard.isEnabled (next))
                         {
                             EXPECT_EQ (wizard.sharedLetters (), "") << wizard.texts ().front ();
                             wizard.press (next);
                         }
                         // The actions are chosen on the first page, so the way back is needed
                         // before the next radio button can be clicked. Back is disabled there,
                         // which ends the loop.
                         while (wizard.isEnabled (back))
                             wizard.press (back);
                     }
                     wizard.end ();
                 });
    CDlg (config).run ();
}

// Its backup is all that some have: what is not in it is told, and a day without files does not cost the last good one.
TEST_P (Journey, savesWhatCanBeReadAndKeepsTheLastBackup)
{
    // VELANTIS_HOME must be set, as a path can't be made from the null that getenv gives
    // otherwise. The home must also be fresh, because create_symlink throws when the link is
    // already there.
    const std::filesystem::path home = std::filesystem::path (std::getenv ("VELANTIS_HOME")) / "user",
                                documents = home / "Documents";
    ASSERT_EQ (setenv ("HOME", home.c_str (), 1), 0);
    std::filesystem::create_directories (documents);
    std::filesystem::create_symlink ("/proc/self/mem", documents / "broken"); // opens, and fails when it is read
    std::ofstream (documents / "letter") << "Dear";
    const auto archive = [&]
    {
        // Gives the bytes of the first .qvk file found in the home, or an empty string if there is
        // none. The temporary stream lives to the end of the return expression, long enough for
        // the string to read its buffer.
        for (const auto& file : std::filesystem::directory_iterator (home))
            if (file.path ().extension () == ".qvk")
                return std::string (std::istreambuf_iterator (std::ifstream (file.path ()).rdbuf ()), {});
        return std::string ();
    };
    const std::string yes = Text ({"Ja", "Yes"});
    user.expect (Text ({"Sichern und Wiederherstellen", "Backup and restore"}),
                 [&] (UiWindow& wizard)
                 {
                     const auto save = [&]
                     {
                         wizard.widget ()->findChildren<QRadioButton*> ().front ()->click ();
                         wizard.press (next);
                         wizard.press (next);
                         wizard.press (finish);
                     };
                     save ();
                     EXPECT_TRUE (wizard.shows (Text ({"Nicht lesbar", "Not readable"})));
                     wizard.press (next);
                     EXPECT_TRUE (wizard.shows (Text ({"außer denen", "except for those"})));
                     // "Dear" has 4 bytes, so the letter alone is counted and the link that can't
                     // be read is left out.
                     EXPECT_TRUE (wizard.shows (Text ({"1 Datei, 4 Bytes", "1 file, 4 bytes"})));
                     wizard.press (again);
                     // Taken after the first backup and before the second, so that the two can be
                     // compared byte by byte.
                     const std::string before = archive ();
                     EXPECT_NE (before, "");

                     // Now the unreadable link is all that's left, and the next backup has nothing
                     // to save.
                     std::filesystem::remove (documents / "letter");
                     user.expect (Text ({"Archiv ersetzen", "Replace archive"}),
                                  [&] (UiWindow& question) { question.press (yes); });
                     save ();
                     EXPECT_TRUE (wizard.shows (Text ({"Keine Sicherung", "No backup"})));
                     // Replacing was agreed to with "Yes", and still the old archive must be there
                     // unchanged, as the new backup came out empty.
                     EXPECT_EQ (archive (), before);
                     wizard.end ();
                 });
    CDlg (platform::programPath (VELANTIS_TESTS "/../examples/backupWizard.cfg")).run ();
}

// Runs the tests above once per language; GetParam () gives the language that Text () sets.
INSTANTIATE_TEST_SUITE_P (, Journey, testing::Values (CuEnglish, CuGerman));
}
