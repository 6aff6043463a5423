/*
 * Fills a key of the registry and lets a driven user pick an entry or a key in the dialog. The
 * answers for the windows are set up before run, which returns only after the dialog is closed.
 * Then the button and the chosen key and entry are checked.
 */
#include "dialogs/CmRegDlg.h"

#include "driver/UiDriver.h"
#include "platform/ui/UiReportList.h"
#include "settings/CwReg.h"

#include <gmock/gmock.h>

namespace
{
constexpr char key[] = "HKCU\\Software\\Tests\\Colours";

// Writes one value of each kind whose display the first test compares: 31 appears as "0x0000001f
// (31)", the two bytes as "0a ff", the list of texts as "a b". The empty name is the key's default
// value, shown as "(Default)".
void fill ()
{
    CuRegSetStr (key, "Sky", "blue");
    CwReg::WriteValue (key, "Count", CwRegValue::FromNumber (31));
    CwReg::WriteValue (key, "Bytes", CwRegValue::FromBytes ("\x0A\xFF"));
    CwReg::WriteValue (key, "", CwRegValue::FromTexts ({"a", "b"}));
}
}

TEST (CmRegDlg, ShowsEntriesAndGivesBackTheChosenOne)
{
    fill ();
    const UiDriver user;
    // Roots may be given by their short or long name and in any case; "hkcr" must hide
    // HKEY_CLASSES_ROOT.
    CmRegDlg dialog (nullptr, {.mode = CmRegDlg::Mode::Entry, .key = key, .excludedRoots = {"hkcr", "HKEY_USERS"}});
    user.expect ("Registry Selection",
                 [&] (UiWindow& window)
                 {
                     EXPECT_THAT (window.texts (),
                                  testing::IsSupersetOf ({"HKEY_CURRENT_USER", "Colours", "Sky", "REG_SZ", "blue",
                                                          "0x0000001f (31)", "0a ff", "(Default)", "a b"}));
                     EXPECT_FALSE (window.shows ("HKEY_USERS") || window.shows ("HKEY_CLASSES_ROOT"));

                     // Not without an entry.
                     user.expect ("Velantis",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("Please select an entry from the list."));
                                      box.press ("Ok");
                                  });
                     window.key (Qt::Key_Return);
                     // The dialog is still open after the refusal, so the choice can be made now.
                     window.choose ("Sky");
                     window.press ("Ok");
                 });
    EXPECT_EQ (dialog.run (), UiDialog::Ok);
    // The key was given with the short HKCU but comes back with the root's full name.
    EXPECT_EQ (dialog.Key (), "HKEY_CURRENT_USER\\Software\\Tests\\Colours");
    EXPECT_EQ (dialog.Entry (), "Sky");
}

TEST (CmRegDlg, SelectsWhatThereIsOfTheWayToAKey)
{
    fill ();
    const UiDriver user;
    // The last part of this key doesn't exist, so the dialog opens the way as far as "Tests",
    // where its child "Colours" can be seen.
    CmRegDlg dialog (nullptr, {.mode = CmRegDlg::Mode::Key, .key = "HKCU\\Software\\Tests\\Nothing"});
    user.expect ("Registry Selection",
                 [] (UiWindow& window)
                 {
                     EXPECT_TRUE (window.shows ("Colours"));
                     window.choose ("Tests");
                     window.press ("Cancel");
                 });
    EXPECT_EQ (dialog.run (), UiDialog::Cancel);
    // Cancel gives no key, even though one was chosen in the window.
    EXPECT_EQ (dialog.Key (), std::nullopt);

    // No key is given to start with, so nothing is selected and Ok is refused until Cancel ends
    // the dialog.
    CmRegDlg without (nullptr, {.mode = CmRegDlg::Mode::Key});
    user.expect ("Registry Selection",
                 [&] (UiWindow& window)
                 {
                     user.expect ("Velantis",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("Please select a key from the list."));
                                      box.press ("Ok");
                                  });
                     window.press ("Ok");
                     window.press ("Cancel");
                 });
    EXPECT_EQ (without.run (), UiDialog::Cancel);
}
