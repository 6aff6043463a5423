#include "settings/CwReg.h"

#include "base/CuBytePrint.h"
#include "messages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
using testing::ElementsAre;
using testing::Optional;

std::string bytes (std::initializer_list<int> codes)
{
    return {codes.begin (), codes.end ()};
}
}

TEST (RegValue, readsWhatProgramsStore)
{
    const struct
    {
        std::uint32_t type;
        std::string raw;
        bool wide;
        CwRegValue value;
    } cases[] = {
        {CwReg::Sz, "text", false, CwRegValue::FromText ("text")},
        {CwReg::Sz, bytes ({'a', 0, 'b', 0}), false, CwRegValue::FromText ("a")},
        {CwReg::ExpandSz, bytes ({'a', 0, 0xAC, 0x20}), true, CwRegValue::FromText ("a€", CwReg::ExpandSz)},
        {CwReg::Sz, bytes ({'a', 0, 'b'}), true, CwRegValue::FromText ("ab")},
        {CwReg::MultiSz, bytes ({'a', 0, 'b'}), false, CwRegValue::FromTexts ({"a", "b"})},
        {CwReg::MultiSz, bytes ({0, 'b', 0, 0}), false, CwRegValue::FromTexts ({})},
        {CwReg::DWord, bytes ({2, 1}), false, CwRegValue::FromNumber (258)},
        {CwReg::DWord, "", false, CwRegValue::FromNumber (0)},
        {CwReg::DWord, bytes ({0, 0, 0, 0, 0}), false, CwRegValue::FromNumber (0)},
        {CwReg::DWordBigEndian, bytes ({0, 0, 1, 2}), false, CwRegValue::FromNumber (258, CwReg::DWordBigEndian)},
        {CwReg::QWord, bytes ({1, 0, 0, 0, 0, 0, 0, 0x80}), false,
         CwRegValue::FromNumber (0x8000000000000001, CwReg::QWord)},
        {77, bytes ({0, 1}), false, CwRegValue::FromBytes (bytes ({0, 1}), 77)},
    };
    for (const auto& [type, raw, wide, value] : cases)
    {
        CwRegValue read, again;
        EXPECT_TRUE (read.SetFromRaw (type, raw, wide));
        EXPECT_EQ (read, value) << type << " " << CuHexBytes (raw);
        EXPECT_TRUE (again.SetFromRaw (type, value.GetRawData (wide), wide));
        EXPECT_EQ (again, value) << type << " " << CuHexBytes (value.GetRawData (wide));
    }
    EXPECT_EQ (CwRegValue::FromTexts ({}).GetRawData (true).size (), 2u);

    // What stands behind the end of a list stays hidden, but a copy has it.
    CwRegValue list;
    const std::string withMore = bytes ({'a', 0, 0, 'b', 0, 0});
    EXPECT_TRUE (list.SetFromRaw (CwReg::MultiSz, withMore));
    EXPECT_THAT (list.MultiString (), ElementsAre ("a"));
    EXPECT_EQ (list.GetRawData (), withMore);

    CwRegValue refused;
    EXPECT_FALSE (refused.SetFromRaw (CwReg::DWord, bytes ({1, 2, 0xAB})));
    EXPECT_EQ (takeMessages (), "Expecting 4 bytes of data, but found 3 bytes (contents: 0102ab).");
}

TEST (Reg, pathsNameKeysAndEntries)
{
    EXPECT_TRUE (CuRegSetStr ("HKCU\\A\\B\\C", "1"));
    EXPECT_THAT (CwReg::GetString ("hkey_current_user\\a\\b", "c"), Optional (std::string ("1")));
    EXPECT_THAT (CuRegGetStr ("\\HKCU64\\A\\B\\C"), Optional (std::string ("1")));
    EXPECT_THAT (CuRegGetStr ("\\\\localhost\\HKCU\\A\\B\\C"), Optional (std::string ("1")));

    bool exists = false;
    EXPECT_TRUE (CwReg::KeyExists ("HKLM", exists) && exists);
    EXPECT_TRUE (CwReg::KeyExists ("HKCU\\A\\X", exists) && !exists);

    CwReg::CreateKey ("HKLM64\\Software\\Wide");
    EXPECT_TRUE (CwReg::KeyExists ("HKLM\\Software\\Wide", exists) && !exists);
    ++CwReg::RedirectionOffDepth;
    EXPECT_TRUE (CwReg::KeyExists ("HKLM\\Software\\Wide", exists) && exists);
    EXPECT_TRUE (CwReg::KeyExists ("HKLM32\\Software\\Wide", exists) && !exists);
    --CwReg::RedirectionOffDepth;
    EXPECT_EQ (takeMessages (), "");

    const struct
    {
        const char *path, *text;
    } refused[] = {
        {"HKXX\\a", "Invalid registry key \"HKXX\\a\" (unknown root key)."},
        {"\\\\PC", "Invalid registry key \"\\\\PC\" (unknown root key)."},
        {"\\\\ELSEWHERE\\hku\\X", "Couldn't open registry key \"HKU\\\" on the remote computer \"\\\\ELSEWHERE\": "},
        {"\\\\ELSEWHERE\\hklm\\X", "Couldn't open registry key \"HKEY_LOCAL_MACHINE\\\" on the remote computer"},
    };
    for (const auto& [path, text] : refused)
    {
        EXPECT_FALSE (CwReg::KeyExists (path, exists));
        EXPECT_THAT (takeMessages (), testing::StartsWith (text));
    }
    EXPECT_FALSE (CuRegSetStr ("HKCU\\C", "1"));
    EXPECT_EQ (takeMessages (), "Couldn't set registry entry \"HKCU\\C\\\":\nMissing entry name in \"HKCU\\C\".");
}

TEST (Reg, rewritesAndChecksPaths)
{
    using CwReg::View;
    View view;
    EXPECT_EQ (CwReg::ParseKeyPath ("\\\\PC\\hklm64\\Soft", View::Plain, &view), "HKEY_LOCAL_MACHINE\\Soft");
    EXPECT_EQ (view, View::Bits64);
    EXPECT_EQ (CwReg::ParseKeyPath ("hklm64\\Soft", View::Bits32), "HKEY_LOCAL_MACHINE32\\Soft");
    EXPECT_EQ (CwReg::ParseKeyPath ("hku\\x", View::Bits32), "HKEY_USERS\\x");
    EXPECT_EQ (CwReg::ParseKeyPath ("none\\x"), "none\\x");

    for (const char* const good : {"", "HKLM\\", "HKLM\\A\\B", "\\\\PC\\HKCU32\\A"})
        EXPECT_EQ (CwReg::ValidateKeyPath (good), std::nullopt) << good;
    EXPECT_THAT (CwReg::ValidateKeyPath ("\\\\\\HKLM\\"), Optional (testing::HasSubstr ("remote name")));
    EXPECT_THAT (CwReg::ValidateKeyPath ("HKLM"), Optional (testing::HasSubstr ("root key")));
    EXPECT_THAT (CwReg::ValidateKeyPath ("HKU32\\A"), Optional (testing::HasSubstr ("root key")));
    EXPECT_EQ (CwReg::ValidateKeyPath ("HKLM\\A\\\\B"), "\\\\ is not a valid part of a registry key: \"\\\\B\"");
}

TEST (Reg, answersOnlyForTheTypesThatAreAskedFor)
{
    CwReg::WriteValue ("HKCU\\T", "path", CwRegValue::FromText ("%x%", CwReg::ExpandSz));
    CwReg::WriteValue ("HKCU\\T", "big", CwRegValue::FromNumber (258, CwReg::DWordBigEndian));
    CwReg::WriteValue ("HKCU\\T", "none", CwRegValue ());
    EXPECT_THAT (CwReg::GetString ("HKCU\\T", "path"), Optional (std::string ("%x%")));
    EXPECT_THAT (CwReg::GetNumber ("HKCU\\T", "big"), Optional (258u));

    EXPECT_FALSE (CwReg::GetUInt32 ("HKCU\\T", "path"));
    EXPECT_EQ (takeMessages (), "Registry entry \"HKEY_CURRENT_USER\\T\\path\" is of type REG_EXPAND_SZ, while type "
                                "REG_DWORD is expected.");
    EXPECT_FALSE (CwReg::GetNumber ("HKCU\\T", "path"));
    EXPECT_THAT (takeMessages (),
                 testing::EndsWith ("types is expected: REG_DWORD, REG_DWORD_BIG_ENDIAN, REG_QWORD."));
    EXPECT_FALSE (CwReg::QueryValue ("HKCU\\T", "none"));
    EXPECT_EQ (takeMessages (), "Missing registry entry \"HKEY_CURRENT_USER\\T\\none\".");
    EXPECT_FALSE (CwReg::GetString ("\\\\localhost\\HKCU\\T", "none"));
    EXPECT_EQ (takeMessages (), "Missing registry entry \"\\\\UNC\\???\\T\\none\".");

    bool exists = false;
    EXPECT_TRUE (CwReg::ValueExists ("HKCU\\T", "path", exists, CwReg::Sz) && !exists);
    std::optional<std::uint32_t> type;
    EXPECT_TRUE (CwReg::ValueInfo ("HKCU\\T\\path", {}, type) && type == CwReg::ExpandSz);
    EXPECT_TRUE (CwReg::ValueInfo ("HKCU\\X\\path", {}, type) && !type);
}

TEST (Reg, tellsWhichKeysItMakes)
{
    std::vector<std::string> made;
    const auto note = [&] (std::string_view key) { made.emplace_back (key); };
    EXPECT_TRUE (CwReg::CreateKey ("HKCU\\A", note));
    EXPECT_TRUE (CwReg::CreateKey ("HKCU\\A\\B\\C", note));
    EXPECT_TRUE (CwReg::CreateKey ("HKCU\\A\\B", note));
    EXPECT_THAT (made, ElementsAre ("HKEY_CURRENT_USER\\A", "HKEY_CURRENT_USER\\A\\B", "HKEY_CURRENT_USER\\A\\B\\C"));
    EXPECT_FALSE (CwReg::CreateKey ("HKCU\\A\\" + std::string (256, 'x') + "\\y"));
    EXPECT_THAT (takeMessages (), testing::HasSubstr ("x\" could not be created)"));
}

TEST (Reg, deletesTreesAndKeepsRoots)
{
    CuRegSetStr ("HKCU\\A\\B\\C\\v", "1");
    EXPECT_TRUE (CwReg::DeleteKey ("HKCU\\A"));
    EXPECT_TRUE (CwReg::DeleteKey ("HKCU\\A"));
    EXPECT_TRUE (CwReg::DeleteValue ("HKCU\\A", "x"));
    EXPECT_FALSE (CwReg::DeleteKey ("HKCU"));
    EXPECT_THAT (takeMessages (), testing::StartsWith ("Couldn't delete registry key \"HKCU\": "));
    EXPECT_FALSE (CwReg::GetKeyLastWrite ("HKCU\\A"));
    EXPECT_EQ (takeMessages (), "The given registry key \"HKCU\\A\" does not exist.");
}

TEST (RegEnum, seesValuesAndSubkeysAndStartsAgain)
{
    for (const char* const name : {"b", "a", "c"})
        CuRegSetStr ("HKCU\\E", name, "");
    CwReg::CreateKey ("HKCU\\E\\z");
    CwReg::CreateKey ("HKCU\\E\\y");

    CwRegEnum walk;
    std::optional<std::string> name;
    std::vector<std::string> seen;
    ASSERT_TRUE (walk.OpenValues ("HKCU\\E"));
    for (int i = 0; i < 5; ++i)
    {
        ASSERT_TRUE (walk.NextValue (name));
        seen.push_back (name.value_or ("-"));
        if (name == "a")
            CwReg::DeleteValue ("HKCU\\E", "a");
        if (name == "c")
            CuRegSetStr ("HKCU\\E", "c copy", "");
    }
    EXPECT_THAT (seen, ElementsAre ("b", "a", "c", "-", "b"));

    seen.clear ();
    ASSERT_TRUE (walk.OpenSubkeys ("HKCU\\E"));
    for (int i = 0; i < 4; ++i)
        seen.push_back (walk.NextSubkey ().value_or ("-"));
    EXPECT_THAT (seen, ElementsAre ("y", "z", "-", "y"));

    ASSERT_TRUE (walk.OpenValues ("HKCU\\E"));
    CwReg::DeleteKey ("HKCU\\E");
    EXPECT_FALSE (walk.NextValue (name));
    EXPECT_THAT (takeMessages (), testing::StartsWith ("Couldn't query entry #1 of registry key \"HKCU\\E\": "));
    EXPECT_FALSE (walk.OpenValues ("HKCU\\E"));
}
