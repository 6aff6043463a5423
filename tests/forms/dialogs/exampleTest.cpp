// The form of the examples, filled in by somebody who makes mistakes.
#include "dialogs/CmScriptAdd.h"
#include "driver/UiDriver.h"
#include "messages.h"
#include "places.h"
#include "platform/files/drives.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSMap.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace
{
// As started with "/CONFIG:folder=...".
struct Host : CmScriptAdd
{
    explicit Host (std::string folder) : CmScriptAdd ({}), folder (std::move (folder)) {}

    // Gives the same single entry whatever list is asked for; the script takes from it the folder
    // to write to.
    bool GetConfigList (CwSMap& result, std::uint32_t) override
    {
        result.SetString ("folder", folder);
        return true;
    }

    const std::string folder;
};

// The file may have been written with carriage returns, while the raw string it is compared with
// has line feeds alone.
std::string withoutReturns (std::string text)
{
    std::erase (text, '\r');
    return text;
}

TEST (Example, writesTheDataOfANewColleague)
{
    const UiDriver user;
    const std::string folder = std::getenv ("VELANTIS_HOME");
    // Takes the login that the form derives from the name Jörg Groß, so that the first OK is
    // refused.
    std::ofstream (folder + "/joerg.gross.json") << "{}";
    // Expects the complaint first and presses OK afterwards, then brings the form back to the
    // front for the keys that follow.
    const auto refuse = [&user] (UiWindow& form, const char* complaint)
    {
        user.expect ("Velantis",
                     [complaint] (UiWindow& box)
                     {
                         EXPECT_TRUE (box.shows (complaint));
                         box.press ("Ok");
                     });
        form.press ("OK");
        form.bringToFront ();
    };
    user.expect ("New colleague",
                 [&] (UiWindow& form)
                 {
                     // No name has been typed yet, so there must be no mail address made of one.
                     EXPECT_FALSE (form.shows ("@"));
                     form.type ("Jörg");
                     form.key (Qt::Key_Tab);
                     form.type ("Groß");
                     form.key (Qt::Key_I, Qt::AltModifier);
                     // The month comes first: this is the first of February, written as 2027-02-01
                     // below.
                     form.type ("2/1/2027");
                     refuse (form, "Somebody has this login already.");
                     form.type ("jörg"); // the focus is there, and a login has no ö
                     refuse (form, "Please select one entry from the combo box list.");
                     form.choose ("Sales");
                     form.key (Qt::Key_A, Qt::AltModifier); // the list, whose last entry is the VPN
                     form.key (Qt::Key_End);
                     form.key (Qt::Key_Space);
                     form.press ("Gets a notebook");
                     // The number can be reached only now that the notebook has been ticked.
                     form.key (Qt::Key_N, Qt::AltModifier);
                     form.type ("NB-12");
                     refuse (form, "An inventory number looks like NB-0815.");
                     form.type ("NB-1234");
                     form.press ("OK");
                 });

    // The engine keeps a pointer to the host, so the host is declared first and destroyed last.
    Host host (platform::programPath (folder));
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    ASSERT_TRUE (
        engine.LoadScriptFile (platform::programPath (VELANTIS_TESTS "/../examples/newColleague.qtz"), program));
    // The function returns when the form has been closed, so the answers above had to be set up
    // before.
    EXPECT_TRUE (engine.RunFunction (program, *engine.ParseFuncCall ("Main ()"))) << takeMessages ();

    std::ostringstream written;
    // Had the script written no file, this would read nothing, and the comparison would fail with
    // an empty text.
    written << std::ifstream (folder + "/jrg.json").rdbuf ();
    EXPECT_EQ (withoutReturns (written.str ()), R"({
  "login" : "jrg",
  "name" : "J\u00f6rg Gro\u00df",
  "mail" : "joerg.gross@example.com",
  "department" : "sales",
  "access" : [ "vpn" ],
  "firstDay" : "2027-02-01",
  "notebook" : "NB-1234"
}
)");
}
}
