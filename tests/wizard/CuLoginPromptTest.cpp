// The login of a wizard, and what it keeps for the next time.
#include "wizard/CuLoginPrompt.h"
#include "driver/UiDriver.h"
#include "messages.h"
#include "settings/CwReg.h"

#include <gtest/gtest.h>

#include <QLineEdit>

namespace
{
constexpr const char* key = "HKCU\\Software\\Test\\Login";

// What is asked and proposed: "user/password"; empty where nobody is asked.
std::string ask (const UiDriver& user, WizardLogin login, WizardLoginData& data, std::string_view typed,
                 std::string_view box = {}, bool isFirst = true)
{
    std::string proposed;
    if (!typed.empty ())
        user.expect ("Login",
                     [&] (UiWindow& prompt)
                     {
                         const std::string_view texts[] {typed, "geheim"};
                         const std::string_view* text = texts;
                         for (QLineEdit* const field : prompt.widget ()->findChildren<QLineEdit*> ())
                             if (field->isVisible () && text != std::end (texts))
                             {
                                 proposed += field->text ().toStdString () + "/";
                                 field->setFocus ();
                                 field->selectAll ();
                                 prompt.type (*text++);
                             }
                         if (!box.empty () && !prompt.isChecked (box))
                             prompt.press (box);
                         prompt.press ("OK");
                     });
    EXPECT_TRUE (CuLoginPrompt (login, key).Ask (nullptr, data, isFirst)) << takeMessages ();
    return proposed;
}

TEST (CuLoginPrompt, keepsTheNameAsAHelp)
{
    const UiDriver user;
    const WizardLogin login {.fields = WizardLogin::User | WizardLogin::Password, .userName = "preset"};
    WizardLoginData data;
    EXPECT_EQ (ask (user, login, data, "anna", "Store the user name locally on this computer (no password)"),
               "preset//");
    EXPECT_EQ (data.user + "/" + data.password, "anna/geheim");
    EXPECT_NE (CwReg::GetString (key, "CUserName"), "anna") << "enciphered";
    data = {};
    EXPECT_EQ (ask (user, login, data, "bert"), "anna//");

    CwReg::DeleteKey (key);
    data = {};
    const WizardLogin storing {.fields = WizardLogin::User | WizardLogin::PresetStore, .userName = "preset"};
    EXPECT_EQ (ask (user, storing, data, "anna"), "preset/") << "nothing has been stored yet";

    CwReg::DeleteKey (key);
    ask (user, login, data, "anna");
    EXPECT_FALSE (CwReg::GetString (key, "CUserName")) << "nobody wanted that";
}

TEST (CuLoginPrompt, asksNoMoreWhereThatIsWanted)
{
    const UiDriver user;
    const WizardLogin login {.fields = WizardLogin::User | WizardLogin::Password | WizardLogin::ReuseData,
                             .userName = "preset",
                             .reuseKey = ""};
    WizardLoginData data;
    constexpr std::string_view box = "Always login automatically with this user account";
    ask (user, login, data, "anna");
    EXPECT_FALSE (CwReg::GetString (key, "UserData")) << "nobody wanted that";
    data = {};
    EXPECT_EQ (ask (user, login, data, "anna", box), "preset//");
    data = {};
    EXPECT_EQ (ask (user, login, data, {}), "");
    EXPECT_EQ (data.user + "/" + data.password, "anna/geheim");
    EXPECT_EQ (ask (user, login, data, "anna", box, false), "anna/******/") << "it was refused";
    EXPECT_EQ (CwReg::GetString (key, "UserData").value_or ("").find ("geheim"), std::string::npos);
    CuLoginPrompt::ForgetReuse (key);
    data = {};
    ask (user, login, data, "bert");
    EXPECT_EQ (data.user, "bert");

    CwReg::DeleteKey (key);
    const WizardLogin ofScript {
        .fields = WizardLogin::Password | WizardLogin::ReuseData, .userName = "svc", .reuseKey = ""};
    for (const char* const typed : {"geheim", ""})
    {
        data = {};
        ask (user, ofScript, data, typed, *typed ? "Always login automatically with this user account" : "");
        EXPECT_EQ (data.user + "/" + data.password, "svc/geheim");
    }
}

TEST (CuLoginPrompt, asksForTheProxy)
{
    const UiDriver user;
    WizardLogin login {.fields = WizardLogin::AnyField};
    WizardLoginData data {.user = "anna",
                          .useProxy = true,
                          .proxyServer = "proxy",
                          .proxyPort = 8080,
                          .proxyUser = "p",
                          .proxyPassword = "q"};
    user.expect ("Login",
                 [&] (UiWindow& prompt)
                 {
                     EXPECT_TRUE (prompt.shows ("8080"));
                     prompt.press ("OK");
                 });
    EXPECT_TRUE (CuLoginPrompt (login, key).Ask (nullptr, data, false));
    EXPECT_EQ (data.proxyServer + data.proxyUser + data.proxyPassword, "proxypq");
    EXPECT_EQ (data.proxyPort, 8080);

    const std::string entry = std::string (key) + "\\Name";
    login = {.fields = WizardLogin::ProxyServer | WizardLogin::PresetStore, .userName = "svc", .storeEntry = entry};
    CwReg::SetUInt32 (key, "StoreUser", 1);
    CuRegSetStr (entry, "anna");
    data = {};
    user.expect ("Login", [] (UiWindow& prompt) { prompt.press ("OK"); });
    EXPECT_TRUE (CuLoginPrompt (login, key).Ask (nullptr, data, true));
    EXPECT_EQ (data.user, "svc");
    EXPECT_EQ (CuRegGetStr (entry), "anna") << "the name that people have typed elsewhere";
}
}
