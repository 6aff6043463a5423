#include "programs/CwSendkeys.h"

#include "fakeDesktop.h"

#include <gtest/gtest.h>

#include <chrono>

TEST (CwSendkeys, typesTexts)
{
    FakeDesktop desktop;
    CwSendkeys keys (desktop.Screen ());
    const std::string manyLetters (300, 'x');
    struct Case
    {
        std::string text, expected;
    };
    const Case cases[] = {
        {"ab", "+65 -65 +66 -66"},
        {"A", "+16 +65 -65 -16"},
        {"+ab", "+16 +65 -65 -16 +66 -66"},
        {"+(ab)c", "+16 +65 -65 +66 -66 -16 +67 -67"},
        {"+(Ab)", "+16 +65 -65 +66 -66 -16"},
        {"^%a", "+17 +18 +65 -65 -17 -18"},
        {"@~", "+91 +13 -13 -91"},
        {"{TAB 3}", "+9 -9 +9 -9 +9 -9"},
        {"{tab}{F13}{Win}{up}{add}", "+9 -9 +124 -124 +91 -91 +38 -38 +107 -107"},
        {"{PLUS}{+}{unknown}{}", "+187 -187"},
        {"{AT}", "+165 +81 -81 -165"},
        {"{VKEY 321}", "+16 +65 -65 -16"},
        {"{BEEP 440 300}{BEEP 440}", "beep 440 300"},
        {"{TAB", "+9 -9"},
        {"é", ""},
        {"a\x8F"
         "0142\x8F"
         "0416",
         "+65 -65 +165 +76 -76 -165"},
        // Whatever breaks off a text, nothing stays pressed.
        {"^+({" + manyLetters + "}a", "+17 +16 -16 -17"},
        {"%(", "+18 -18"},
        {"@", "+91 -91"},
    };
    for (const Case& test : cases)
    {
        keys.Send (0, test.text);
        EXPECT_EQ (desktop.TakeDone (), test.expected) << test.text;
        EXPECT_TRUE (desktop.down.empty ()) << test.text;
    }
}

TEST (CwSendkeys, givesBackWhatTheUserHolds)
{
    FakeDesktop desktop;
    desktop.down = {16, 91};
    CwSendkeys (desktop.Screen ()).Send (5, "a");
    EXPECT_EQ (desktop.done, "front 5 -16 -91 +65 -65 +16 +91");
}

TEST (CwSendkeys, waitsBeforeKeys)
{
    FakeDesktop desktop;
    const auto time = [&] (std::string_view text)
    {
        const auto start = std::chrono::steady_clock::now ();
        CwSendkeys (desktop.Screen ()).Send (0, text);
        return std::chrono::duration<double, std::milli> (std::chrono::steady_clock::now () - start).count ();
    };
    EXPECT_GE (time ("{DELAY=40}ab"), 80);
    EXPECT_GE (time ("{DELAY 60}abc"), 60);
    EXPECT_LT (time ("{DELAY=5000}~"), 4000) << "Enter does not wait";
}

TEST (CwSendkeys, findsWindows)
{
    FakeDesktop desktop;
    desktop.all = {{7, 0, "Editor", "letter.txt - Editor"}, {8, 0, "Editor", "Editor"}, {9, 0, "Shell", "Terminal"}};
    CwSendkeys keys (desktop.Screen ());
    EXPECT_TRUE (keys.AppActivate ("editor"));
    EXPECT_TRUE (keys.AppActivate ("letter"));
    EXPECT_TRUE (keys.AppActivate ("", "Shell"));
    EXPECT_FALSE (keys.AppActivate ("Letter")) << "parts are compared letter by letter";
    EXPECT_FALSE (keys.AppActivate (""));
    keys.Send (0, "{APPACTIVATE Terminal}a");
    EXPECT_EQ (desktop.done, "front 8 front 7 front 9 front 9 +65 -65");
    CwSendkeys (nullptr).Send (0, "a"); // no desktop
}
