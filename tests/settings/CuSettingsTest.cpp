/*
 * Checks where GetConfigValue looks for a setting and in which order: the user's own key, the
 * user's general key, the same two of the machine, then the environment. Values are put in from
 * the weakest place to the strongest, so each step has to win over those still present. Built-in
 * keys and the language follow the same registry keys.
 */
#include "settings/CuSettings.h"
#include "base/CuText.h"
#include "settings/CwReg.h"

#include <gtest/gtest.h>

using namespace CuStuff;

namespace
{
// Writes the value under the name "Colour" whatever the key is. A failed assertion leaves only
// this helper, not the test that calls it.
void set (std::string_view key, const CwRegValue& value)
{
    ASSERT_TRUE (CwReg::CreateKey (key));
    ASSERT_TRUE (CwReg::WriteValue (key, "Colour", value));
}

constexpr const char* userOwn = "HKCU\\Software\\Morvane\\Control\\Velantis";
constexpr const char* userAll = "HKCU\\Software\\Morvane\\Control";
constexpr const char* machineOwn = "HKLM\\Software\\Morvane\\Control\\Velantis";
constexpr const char* machineAll = "HKLM\\Software\\Morvane\\Control";
}

TEST (Settings, firstUsablePlaceWins)
{
    constexpr unsigned everywhere = ConfigUser | ConfigMachine | ConfigEnvironment;
    // Needs a registry and an environment without this setting, or the order below would prove
    // nothing.
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), std::nullopt);
    SetEnvironmentVar ("COLOUR", "environment");
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "environment");
    set (machineAll, CwRegValue::FromText ("machine"));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "machine");
    set (machineOwn, CwRegValue::FromNumber (7));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "7");
    set (userAll, CwRegValue::FromText ("user"));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "user");

    // None of these counts as a value.
    set (userOwn, CwRegValue::FromText (""));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "user");
    set (userOwn, CwRegValue::FromText ("expandable", CwReg::ExpandSz));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "user");
    // A value of 2600 characters is passed over like the empty one, and the search goes on to the
    // next place.
    set (userOwn, CwRegValue::FromText (std::string (2600, 'x')));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "user");

    // The largest 64-bit number must come out unsigned, not as -1.
    set (userOwn, CwRegValue::FromNumber (0xFFFFFFFFFFFFFFFF, CwReg::QWord));
    EXPECT_EQ (GetConfigValue ("Colour", everywhere), "18446744073709551615");
    EXPECT_EQ (GetConfigValue ("Colour", ConfigMachine), "7");
    EXPECT_EQ (GetConfigValue ("Colour", ConfigEnvironment), "environment");
}

TEST (Settings, valuesMayNameVariables)
{
    SetEnvironmentVar ("PLACE", "C:\\Logs");
    // %place% finds PLACE regardless of case, and %% stands for one percent sign; ConfigVerbatim
    // turns both off.
    set (userAll, CwRegValue::FromText ("%place%\\100%%"));
    EXPECT_EQ (GetConfigValue ("Colour", ConfigUser), "C:\\Logs\\100%");
    EXPECT_EQ (GetConfigValue ("Colour", ConfigUser | ConfigVerbatim), "%place%\\100%%");
}

TEST (Settings, languageAndKeys)
{
    EXPECT_EQ (CuBuiltinKey (CuKey::Text), "!% QXJ? ~^*&hK%$#@!");
    EXPECT_EQ (CuBuiltinKey (CuKey::ItemFile), "Tarovel");
    ASSERT_TRUE (CwReg::CreateKey (userAll));
    // A key from the registry replaces the built-in one and is taken as it stands: "%b%" is not
    // looked up as a variable.
    CuRegSetStr (userAll, "KeyItemFile", "a%b%");
    EXPECT_EQ (CuBuiltinKey (CuKey::ItemFile), "a%b%");

    CwReg::WriteValue (userAll, "Language", CwRegValue::FromNumber (CuGerman));
    EXPECT_EQ (CuGetLanguage (), CuGerman);
}
