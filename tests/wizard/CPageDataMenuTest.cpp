// Templates: what the user has entered on a data page, kept under a name.
#include "driver/UiDriver.h"
#include "messages.h"
#include "places.h"
#include "platform/files/drives.h"
#include "settings/CwReg.h"
#include "wizard/CDlg.h"
#include "wizard/pages/data/CuInputTemplates.h"

#include <gmock/gmock.h>

#include <QLineEdit>

using testing::HasSubstr;
using testing::Not;

namespace
{
constexpr std::string_view key = "HKCU\\Software\\Morvane\\Velantis\\Tests\\Control\\DataTemplates\\Person";

TEST (CuInputTemplates, readsWhatWasEverWritten)
{
    const struct
    {
        const char *text, *values;
    } cases[] {
        {"(4)|A|x|0|e|B|a\\|b|1|", "A=x-e B=a|b0- "},
        {"(3)|A|x|1", "A=x0 "},
        {"A|x|B|y", "A=x B=y "},
        {"(3)|A", "(3)=A "},
        {"(3)|A|x", "none"},
        {"", "none"},
    };
    for (const auto& [text, expected] : cases)
    {
        CuInputTemplates templates ("HKCU\\Software\\Test");
        ASSERT_TRUE (CuRegSetStr ("HKCU\\Software\\Test", "One", text));
        templates.Load ();
        std::string values = templates.All ().empty () ? "none" : "";
        if (const auto* const one = templates.Find ("one"))
            for (const auto& [name, value] : one->values)
                values += name + "=" + value.value + (value.isNull ? "0" : "") +
                          (value.extended ? "-" + *value.extended : "") + " ";
        EXPECT_EQ (values, expected) << text;
    }
}

TEST (CuInputTemplates, leaveThoseOfAnotherWizardAlone)
{
    CuInputTemplates here ("HKCU\\Software\\Two"), there ("HKCU\\Software\\Two");
    const auto valueOf = [] (std::string_view name)
    { return CwReg::GetString ("HKCU\\Software\\Two", name).value_or ("none"); };
    for (const char* const name : {"Changed", "Gone", "Mine"})
        here.Keep (name, {});
    ASSERT_TRUE (here.Save ({}));
    there.Load ();
    there.Keep ("New", {});
    CuDataVarList values;
    values.Set ("A", {.value = "x"});
    there.Keep ("changed", values);
    there.Remove ("Gone");
    ASSERT_TRUE (there.Save ({}));
    EXPECT_TRUE (here.Save ({})); // as it closes
    EXPECT_EQ (valueOf ("New"), "(4)");
    EXPECT_EQ (valueOf ("Changed"), "(4)|A|x|0|");
    EXPECT_EQ (valueOf ("Gone"), "none");
    EXPECT_EQ (valueOf ("Mine"), "(4)");
    here.Remove ("Mine");
    here.Keep ("mine", {});
    EXPECT_TRUE (here.Save ({}));
    EXPECT_EQ (valueOf ("Mine"), "(4)") << "kept again";
}

TEST (CuInputTemplates, keepPasswordsSecretWhateverThePageAsksForNow)
{
    constexpr std::string_view place = "HKCU\\Software\\Secret";
    CuInputTemplates here {std::string (place)}, later {std::string (place)};
    CuDataVarList values;
    values.Set ("Pin", {.value = "geheim"});
    here.Keep ("One", values);
    ASSERT_TRUE (here.Save ({"pin"}));
    ASSERT_TRUE (here.Save ({}));
    later.Load ();
    ASSERT_TRUE (later.Save ({}));
    EXPECT_THAT (CwReg::GetString (place, "One").value_or ("geheim"), Not (HasSubstr ("geheim")));
    later.Load ();
    EXPECT_EQ (later.Find ("One")->values.Get ("Pin")->value, "geheim");
}

TEST (CPageData, keepsWhatWasEntered)
{
    const UiDriver user;
    const auto choose = [&] (UiWindow& wizard, std::string_view command, UiDriver::Action action = {})
    {
        user.expectMenu (command);
        if (action)
            user.expect ("Create template", std::move (action));
        wizard.press ("Action");
    };
    const auto enter = [] (UiWindow& wizard, std::initializer_list<std::string_view> texts)
    {
        const std::string_view* text = texts.begin ();
        for (QLineEdit* const field : wizard.widget ()->findChildren<QLineEdit*> ())
            if (field->isVisible () && text != texts.end ())
            {
                field->setFocus ();
                field->selectAll ();
                wizard.type (*text++);
            }
        EXPECT_EQ (text, texts.end ());
    };
    const auto goToPage = [] (UiWindow& wizard)
    {
        wizard.press ("Greet");
        wizard.choose ("Here");
        wizard.press ("> Next");
    };
    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     goToPage (wizard);
                     choose (wizard, "Sample");
                     EXPECT_EQ (CDataExt::Globals ().Get ("Menu"), "page3 ");
                     enter (wizard, {"Anna", "geheim"});
                     choose (wizard, "Save template...",
                             [&] (UiWindow& question)
                             {
                                 user.expect ("Velantis", [] (UiWindow& box) { box.press ("Ok"); });
                                 question.press ("Ok"); // without a name
                                 question.type ("First");
                                 question.press ("Ok");
                             });
                     EXPECT_TRUE (wizard.shows ("Current template:"));
                     EXPECT_TRUE (CwReg::GetString (key, "First")) << "however the wizard ends";
                     enter (wizard, {"Bert"});
                     choose (wizard, "Save template...",
                             [&] (UiWindow& question)
                             {
                                 user.expect ("Velantis", [] (UiWindow& box) { box.press ("Cancel"); });
                                 question.find<QLineEdit> ()->selectAll ();
                                 question.type ("first");
                                 question.press ("Ok"); // the same name
                                 question.find<QLineEdit> ()->selectAll ();
                                 question.type ("Second");
                                 question.press ("Ok");
                             });
                     user.expectMenu ("Load template");
                     choose (wizard, "First");
                     EXPECT_TRUE (wizard.shows ("Anna"));
                     choose (wizard, "Clear input");
                     EXPECT_FALSE (wizard.shows ("Anna"));
                     EXPECT_FALSE (wizard.shows ("Current template:"));
                     user.expect ("Velantis", [] (UiWindow& question) { question.press ("Yes"); });
                     wizard.press ("Quit");
                 });
    const std::string config = platform::programPath (VELANTIS_TESTS "/wizard/definitions/control.cfg");
    CDlg (config).run ();
    const std::string kept = CwReg::GetString (key, "First").value_or ("");
    EXPECT_THAT (kept, HasSubstr ("(4)|Name|Anna|0||Secret|"));
    EXPECT_THAT (kept, Not (HasSubstr ("geheim")));
    EXPECT_THAT (CwReg::GetString (key, "Second").value_or (""), HasSubstr ("(4)|Name|Bert|"));

    user.expect ("Control",
                 [&] (UiWindow& wizard)
                 {
                     goToPage (wizard);
                     user.expectMenu ("Load template");
                     choose (wizard, "First");
                     EXPECT_TRUE (wizard.shows ("Anna"));
                     CuDataVarList values;
                     CDlg::Current ()->AddFormValues (CDlg::Current ()->Model ().pages[0], values);
                     EXPECT_EQ (values.Get ("Secret")->value, "geheim");
                     choose (wizard, "Delete template");
                     user.expect ("Velantis", [] (UiWindow& question) { question.press ("Yes"); });
                     wizard.press ("Quit");
                 });
    CDlg (config).run ();
    EXPECT_FALSE (CwReg::GetString (key, "First"));
    EXPECT_TRUE (CwReg::GetString (key, "Second"));
}
}
