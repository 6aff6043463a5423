/*
 * Runs the selection of operating systems and languages through script calls and acts as its user.
 * What a window is to meet is handed to the UiDriver first, since runDialog returns only when the
 * dialog has closed. The result comes as one text with | between its parts: the ranges of system
 * numbers, -1, and then the languages.
 */
#include "base/CuFormat.h"
#include "dialogs/runDialog.h"
#include "driver/UiDriver.h"
#include "platform/ui/UiTree.h"
#include "settings/CwReg.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QContextMenuEvent>

namespace
{
std::string range (std::uint32_t first, std::uint32_t last)
{
    // The first number goes into the lower 16 bits, the last into the upper: 9000 and 9999 give
    // 9999 * 65536 + 9000 = 655303464. The unsigned type leaves room for 0xFFFF in the upper half.
    return std::to_string (first | last << 16);
}

void tick (UiWindow& window, const char* name)
{
    // The space key toggles the tick of the chosen row, so a second call takes it away again.
    window.choose (name);
    window.key (Qt::Key_Space);
}
}

// Lists show Windows 7 before Server 2008, whose number is lower.
TEST (OsLangDlg, neverLosesOrAddsASystem)
{
    const UiDriver user;
    // Neighbouring numbers must join and others must not: Server 2008 (9000 to 9999) and its R2
    // (11000 to 11999) stay two ranges, since Windows 7 lies between them. With Vista, Windows 7
    // and Server 2008 ticked there is no gap, and one range from 8000 to 10999 comes out.
    const struct
    {
        std::vector<const char*> ticked;
        std::string ranges;
    } cases[] = {
        {{"Windows Server 2008", "Windows Server 2008 R2"}, range (9000, 9999) + "|" + range (11000, 11999)},
        {{"Windows Vista", "Windows 7", "Windows Server 2008"}, range (8000, 10999)},
        {{"Windows 7 Ultimate"}, range (10050, 10050)},
        {{"Windows 2000 Advanced Server", "Windows XP Workstation Home Edition"}, range (5400, 6100)},
        {{"Windows 11", "All newer ones"}, range (17000, 0xFFFF)},
    };
    for (const auto& [ticked, ranges] : cases)
    {
        user.expect ("Operating System Selection",
                     [&] (UiWindow& window)
                     {
                         for (const char* const name : ticked)
                             tick (window, name);
                         window.press ("Ok");
                     });
        EXPECT_EQ (runDialog ("RETURN (\"\" & OsLangDlg (ccOsLangOs))"), ranges + "|-1") << ticked[0];

        // What came out goes in again.
        user.expect ("Operating System Selection", [] (UiWindow& window) { window.press ("Ok"); });
        std::string list = ranges;
        // The result separates its ranges by |, a list in a script by commas.
        std::ranges::replace (list, '|', ',');
        EXPECT_EQ (runDialog (CuFormat ("RETURN (\"\" & OsLangDlg (ccOsLangOs, \"\", \"\", { [*] }))", list)),
                   ranges + "|-1")
            << ticked[0];
    }
}

TEST (OsLangDlg, givesSystemsAndLanguages)
{
    const UiDriver user;
    // Must be called before the key press that brings up the message, because the box is answered
    // while that press is still running.
    const auto refuse = [&] (const char* message)
    {
        user.expect ("Velantis",
                     [message] (UiWindow& box)
                     {
                         EXPECT_TRUE (box.shows (message));
                         box.press ("Ok");
                     });
    };
    constexpr char call[] = "RETURN (\"\" & OsLangDlg (3, \"Both\", \"\", , , False, \"HKCU\\Software\\OsLang\"))";
    user.expect ("Both",
                 [&] (UiWindow& window)
                 {
                     refuse ("Please select at least one operating system from the list.");
                     // A refused Ok leaves the window open, so the same window can be used further
                     // on.
                     window.press ("Ok");
                     EXPECT_TRUE (window.shows ("No language has been selected"));
                     tick (window, "Windows 10");
                     window.choose ("Only 64 bit");
                     EXPECT_TRUE (window.shows ("Windows 10 (Processor architecture: 64 Bit)"));
                     refuse ("Please select at least one language from the list.");
                     window.press ("Ok");
                     tick (window, "German");
                     tick (window, "English");
                     EXPECT_TRUE (window.shows ("2 languages have been selected"));
                     // This takes German out again, which leaves 9 for English and 12 for French
                     // in the result.
                     tick (window, "German");

                     // French becomes a favorite, and stays one when the dialog is cancelled.
                     tick (window, "French");
                     // The menu too has to be expected before the event that opens it.
                     user.expectMenu ("Add to Favorites");
                     QContextMenuEvent menu (QContextMenuEvent::Keyboard, {}, {});
                     QApplication::sendEvent (window.focus (), &menu);
                     window.press ("Ok");
                 });
    EXPECT_EQ (runDialog (call), "305419896|2|" + range (14000, 14999) + "|-1|9|12");
    user.expect ("Both",
                 [] (UiWindow& window)
                 {
                     // Qt gives shortcuts to the active window only, so Alt+L needs the window in
                     // front.
                     window.bringToFront ();
                     window.key (Qt::Key_L, Qt::AltModifier);
                     EXPECT_EQ (window.focus ()->accessibleName (), QStringLiteral ("Languages"));
                     window.choose ("French");
                     EXPECT_EQ (window.find<UiTree> ()->root (1)->text (), "Windows NT");
                     window.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (runDialog (call), "");
    EXPECT_EQ (CwReg::GetString ("HKCU\\Software\\OsLang", "Favorites"), "EN|FR|DE");

    // With a country, as systems name them, or without.
    user.expect ("Language Selection", [] (UiWindow& window) { window.press ("Ok"); });
    // 1031 is 0x0407; its lower ten bits are the language without the country, 7. The 12 has no
    // country and stays.
    EXPECT_EQ (runDialog ("RETURN (\"\" & OsLangDlg (ccOsLangLang, \"\", \"\", , { 1031, 12 }))"), "-1|7|12");
}
