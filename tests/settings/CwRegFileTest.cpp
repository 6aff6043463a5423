#include "settings/CwRegMapping.h"

#include "messages.h"
#include "platform/files/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace
{
using testing::ElementsAre;
using testing::Optional;

std::optional<CwRegTree> read (const CwReg::Lines& lines, const CwReg::ReadOptions& options = {})
{
    std::string text;
    for (const std::string& line : lines)
        text += line + "\r\n";
    EXPECT_TRUE (platform::replaceFile ({"C:\\test.reg"}, text));
    return CwReg::ReadRegFile ("C:\\test.reg", options);
}

// The one value of a file with one key.
std::optional<CwRegValue> readValue (const CwReg::Lines& lines)
{
    const auto tree = read (lines);
    return tree ? std::optional (tree->at (0).entries.at (0).value) : std::nullopt;
}

const char* const ownHeader = "Morvane Scripting Registry file 1.0";
}

// What is exported, restored into an empty registry and exported again is the same, for every type and for texts that
// the formats have a meaning for.
TEST (RegFile, restoresWhatItExported)
{
    const std::string hard = "\"a\\b\\\\ 100% %x% \"\"\r\n\tGröße é „x“ Ã¤ ;[-]=@\\", key = "HKCU\\T";
    const std::vector<std::string> texts = {hard, "\"", "%", "\\", "á", "\n", " ", "{}[],"};
    int number = 0;
    for (const std::string& text : texts)
    {
        CwReg::WriteValue (key, text, CwRegValue::FromText (text));
        CwReg::WriteValue (key, "expand " + text, CwRegValue::FromText (text, CwReg::ExpandSz));
        CwReg::CreateKey (key + "\\%x%" + std::to_string (number++) + " Größe\"]");
    }
    CwReg::WriteValue (key, "", CwRegValue::FromText (""));
    CwReg::WriteValue (key, "@", CwRegValue::FromTexts (texts));
    CwReg::WriteValue (key, "empty list", CwRegValue::FromTexts ({}));
    CwReg::WriteValue (key, "with a gap", CwRegValue::FromTexts ({"a", "", "b"}));
    for (std::uint32_t type : {CwReg::DWord, CwReg::DWordBigEndian, CwReg::QWord})
        CwReg::WriteValue (key + "\\Numbers", std::to_string (type),
                           CwRegValue::FromNumber (0x8901020304050607, type));
    for (std::uint32_t type : {0u, 3u, 6u, 8u, 10u, 77u, 0xFFFFFFFFu})
    {
        CwReg::SetValue (key + "\\Bytes", std::to_string (type), {"\0\1\xFF", 3}, type);
        CwReg::SetValue (key + "\\Bytes", "empty " + std::to_string (type), "", type);
    }

    const struct
    {
        std::string header;
        unsigned flags;
    } formats[] = {{ownHeader, 0},
                   {CwReg::RegFileHeader (true), CwReg::RegeditFormat},
                   {CwReg::regedit5Header, CwReg::RegeditFormat | CwReg::WideTexts}};
    CuNameValueList variables;
    variables.Set ("x", "value");
    for (const auto& [header, flags] : formats)
    {
        CwReg::Lines first {header}, second {header};
        ASSERT_TRUE (CwReg::ExportKey (key, first, flags | CwReg::Recursive));
        const auto tree = read (first, {.variables = &variables});
        ASSERT_TRUE (tree) << takeMessages ();
        ASSERT_TRUE (CwReg::DeleteKey (key));
        ASSERT_TRUE (CwReg::WriteTree (*tree)) << takeMessages ();
        ASSERT_TRUE (CwReg::ExportKey (key, second, flags | CwReg::Recursive));
        EXPECT_EQ (first, second);
    }
    EXPECT_THAT (CwReg::GetString (key, hard), Optional (hard));
    EXPECT_THAT (CwReg::QueryValue (key, "with a gap")->AllTexts (), ElementsAre ("a", "", "b"));
}

TEST (RegFile, readsTheEditorsFormats)
{
    const std::string v4 = CwReg::RegFileHeader (true), v5 = CwReg::regedit5Header,
                      letter = "\x8F"
                               "0141";
    const struct
    {
        std::string header, line;
        CwRegValue value;
    } cases[] = {
        {v4, R"(@=hex:)", CwRegValue::FromBytes ("")},
        {v4, R"("x" = hex:01,,02)", CwRegValue::FromBytes ({"\1\0\2", 3})},
        {v4, "\"x\"=hex:01,02,\\\r\n   03", CwRegValue::FromBytes ("\1\2\3")},
        {v4, "; in C:\\dir\\\r\n\"x\"=\"1\"", CwRegValue::FromText ("1")},
        {v4, "; \"x\"=hex:01,\\\r\n  02,\\\r\n  03\r\n\"x\"=\"1\"", CwRegValue::FromText ("1")},
        {v4, R"("a\"b"="C:\dir\\\"x\"")", CwRegValue::FromText (R"(C:\dir\"x")")},
        {v4, R"("d"=DWORD:000000ff)", CwRegValue::FromNumber (255)},
        {v4, R"("m"=hex(7):61,00,62,00,00)", CwRegValue::FromTexts ({"a", "b"})},
        {v5, R"("m"=hex(7):61,00,00,00,62,00,00,00,00,00)", CwRegValue::FromTexts ({"a", "b"})},
        {v4, R"("q"=hex(b):01,00,00,00,00,00,00,00)", CwRegValue::FromNumber (1, CwReg::QWord)},
        {v4, R"("b"=hex(5):00,00,01,02)", CwRegValue::FromNumber (258, CwReg::DWordBigEndian)},
        // A letter that code page 1252 lacks.
        {v5, R"("l"=hex(2):41,01,00,00)", CwRegValue::FromText (letter, CwReg::ExpandSz)},
        {v4, "\"l\"=\"\xC5\x81\"", CwRegValue::FromText (letter)}, // in UTF-8
    };
    for (const auto& [header, line, value] : cases)
        EXPECT_EQ (readValue ({header, "; comment", "", "[HKEY_CURRENT_USER\\A]", line}), value)
            << line << takeMessages ();
}

TEST (RegFile, readsItsOwnFormat)
{
    const struct
    {
        const char *type, *line;
        CwRegValue value;
    } cases[] = {
        {"REG_SZ", R"(XValue="a\tb\x41\u0042c")", CwRegValue::FromText ("a\tbABc")},
        {"reg_sz", R"(Value="a\tb ""x"" 5%%")", CwRegValue::FromText ("a\\tb \"x\" 5%")},
        {"REG_SZ", R"(Value="%APP%\%none%")", CwRegValue::FromText (R"(C:\A "1"\%none%)")},
        {"REG_MULTI_SZ", R"(Value="a" , "b")", CwRegValue::FromTexts ({"a", "b"})},
        {"REG_DWORD_DEC", "Value=255", CwRegValue::FromNumber (255)},
        {"REG_DWORD_BIG_ENDIAN", "Value=04030201", CwRegValue::FromNumber (16909060, CwReg::DWordBigEndian)},
        {"REG_BINARY_DEC", "Value=255, 1", CwRegValue::FromBytes ("\xFF\1")},
        {"REG_UNKNOWN (77)", "Value=0a", CwRegValue::FromBytes ("\n", 77)},
    };
    CuNameValueList variables;
    variables.Set ("app", R"(C:\A ""1"")");
    for (const auto& [type, line, value] : cases)
    {
        const auto tree = read ({ownHeader, "// comment", "[HKCU\\%App%]", "  Entry=-\"gone\"",
                                 "  XEntry = \"\\x41\"", std::string ("  Type=") + type, line},
                                {.variables = &variables});
        ASSERT_TRUE (tree) << takeMessages ();
        EXPECT_EQ (tree->at (0).name, R"(HKCU\C:\A "1")");
        ASSERT_EQ (tree->at (0).entries.size (), 2u);
        EXPECT_TRUE (tree->at (0).entries[0].deleted);
        EXPECT_EQ (tree->at (0).entries[1].name, "A");
        EXPECT_EQ (tree->at (0).entries[1].value, value) << line;
    }
}

TEST (RegFile, saysWhatIsWrongWithAFile)
{
    const std::string v4 = CwReg::RegFileHeader (true), key = "[HKEY_CURRENT_USER\\A]";
    const struct
    {
        CwReg::Lines lines;
        const char* text;
    } cases[] = {
        {{"REGEDIT9"}, "Unknown version \"REGEDIT9\" in file \""},
        {{v4, "[HKCU\\A"}, "Missing closing ] at the end of line 2"},
        {{v4, "", "\"a\"=\"b\""}, "Line 3 in file "},
        {{v4, key, R"("x"=hex:01,1ff,2)"}, "\"1ff,2\""},
        {{v4, key, R"("d"=dword:1x)"}, "Additional data after value."},
        {{v4, key, R"("d"=what)"}, "Unknown type."},
        {{v4, key, R"("d"="open)"}, "Missing quote (\") at end of value."},
        {{v4, key, R"(d=1)"}, "Missing quote (\") at beginning of value."},
        {{v4, key, R"("d" 1)"}, "Missing equality sign (=) after name of entry."},
        {{v4, key, R"("d"=hex(4):1,2,3)"}, "Invalid control code in line 3"},
        {{ownHeader, key, "Type=REG_SZ"}, "Unknown or unexpected entry."},
        {{ownHeader, key, "Entry=@", "Type=REG_X"}, "Unknown type."},
        {{ownHeader, key, "Entry=@", "Type=REG_SZ", "XValue=\"\\q\""}, "Invalid control code in line 5"},
        {{ownHeader, key, "Entry=@", "Type=REG_SZ"}, "Unknown or unexpected entry."},
    };
    for (const auto& [lines, text] : cases)
    {
        EXPECT_FALSE (read (lines)) << text;
        EXPECT_THAT (takeMessages (), testing::HasSubstr (text));
    }
    EXPECT_FALSE (CwReg::ReadRegFile ("Z:\\no\\such.reg"));
    EXPECT_THAT (takeMessages (), testing::StartsWith ("Couldn't open the input file \"Z:\\no\\such.reg\": "));
    EXPECT_THAT (read ({}), Optional (testing::IsEmpty ()));
    EXPECT_TRUE (read ({"regedit4"}));
}

TEST (RegFile, sortsMergesAndDeletes)
{
    const CwReg::Lines lines = {CwReg::RegFileHeader (true),
                                "[HKEY_CURRENT_USER\\B]",
                                "\"b\"=\"1\"",
                                "\"a\"=-",
                                "[HKEY_CURRENT_USER\\A]",
                                "[-HKEY_CURRENT_USER\\Z]",
                                "\"x\"=\"1\"",
                                "[hkey_current_user\\b]",
                                "\"c\"=dword:1x"};
    auto tree = read (lines, {.tolerant = true, .mergeKeys = true});
    ASSERT_TRUE (tree);
    std::vector<std::string> names;
    for (const CwRegFileKey& key : *tree)
        for (names.push_back (key.name); const CwRegFileEntry& entry : key.entries)
            names.push_back (entry.name);
    EXPECT_THAT (names,
                 ElementsAre ("HKEY_CURRENT_USER\\Z", "HKEY_CURRENT_USER\\A", "HKEY_CURRENT_USER\\B", "a", "b", "c"));

    CuRegSetStr ("HKCU\\Z\\Sub\\v", "1");
    CuRegSetStr ("HKCU\\B\\a", "1");
    EXPECT_FALSE (CwReg::WriteTree (*tree));
    EXPECT_THAT (takeMessages (), testing::HasSubstr ("\"HKEY_CURRENT_USER\\B\\c\" is not assigned a value"));
    bool exists = true;
    EXPECT_TRUE (CwReg::KeyExists ("HKCU\\Z", exists) && !exists);
    EXPECT_TRUE (CwReg::ValueExists ("HKCU\\B", "a", exists) && !exists);
    EXPECT_THAT (CwReg::GetString ("HKCU\\B", "b"), Optional (std::string ("1")));

    CwReg::PruneTree (*tree);
    EXPECT_EQ (tree->size (), 2u);
    EXPECT_EQ (tree->at (1).entries.size (), 2u);
}

TEST (RegFile, writesVariablesForTheirValues)
{
    CuNameValueList variables;
    variables.Set ("APP", R"(C:\Program Files\App)");
    variables.Set ("N", "n");
    const CuStuff::VariableValues values (variables, true, CwReg::VariableMarker);
    const CwRegValue value =
        CwRegValue::FromTexts ({R"(C:\Program Files\App\bin 50%)", R"(C:\Program Files\Apple)", "\t\\n"});
    CwReg::Lines lines;
    ASSERT_TRUE (CwReg::FormatKeyLines ("HKCU\\n", R"(c:\program files\app)", lines,
                                        CwReg::WithKeyLine | CwReg::VariablesInKeys | CwReg::VariablesInEntries,
                                        &values, &value));
    EXPECT_THAT (lines, ElementsAre ("", "[HKEY_CURRENT_USER\\%N%]", "  Entry=\"%APP%\"", "  Type=REG_MULTI_SZ",
                                     R"(  XValue="%APP%\\bin 50%%", "C:\\Program Files\\Apple", "\t\\%N%")", ""));
    lines.erase (lines.begin ());
    lines.insert (lines.begin (), ownHeader);
    const auto tree = read (lines, {.variables = &variables});
    ASSERT_TRUE (tree) << takeMessages ();
    EXPECT_EQ (tree->at (0).entries.at (0).value, value);
}

TEST (RegMapping, changesTheTreeAndTheRegistry)
{
    const auto tree = [] (const CwReg::Lines& commands, const CwReg::MappingCallback& callback = {})
    {
        auto keys = read (
            {CwReg::RegFileHeader (true), "[HKCU\\A]", "\"v\"=\"1\"", "\"w\"=\"2\"", "[HKCU\\A\\X]", "[HKCU\\AB]"});
        std::vector<CwRegMapCmd> mapping;
        std::string text = "failed";
        if (CwReg::ReadMapping (commands, "file", mapping) && CwReg::ApplyMapping (*keys, mapping, false, callback))
            text.clear ();
        for (const CwRegFileKey& key : *keys)
        {
            text += '[' + key.name + ']';
            for (const CwRegFileEntry& entry : key.entries)
                text += entry.name + '=' + entry.value.Text () + ' ';
        }
        return text;
    };
    EXPECT_EQ (tree ({R"(rk|HKCU\a|HKCU\B)"}), R"([HKCU\B]v=1 w=2 [HKCU\AB][HKCU\B\X])");
    EXPECT_EQ (tree ({R"(IK|HKCU\A)"}), R"([HKCU\AB])");
    EXPECT_EQ (tree ({R"(RE|HKCU\A|v|HKCU\A|z)"}), R"([HKCU\A]z=1 w=2 [HKCU\AB][HKCU\A\X])");
    EXPECT_EQ (tree ({R"(RE|HKCU\A|v|HKCU\N|z)"}), R"([HKCU\A]w=2 [HKCU\AB][HKCU\A\X][HKCU\N]z=1 )");
    EXPECT_EQ (tree ({R"(IE|HKCU\A|v)"}), R"([HKCU\A]w=2 [HKCU\AB][HKCU\A\X])");

    const auto answer = [] (CwRegMapRequest& request)
    {
        EXPECT_EQ (request.function, "Ask");
        if (!request.entry)
            request.key = "HKCU\\New";
        else if (request.value.Text () == "1")
            request.value = CwRegValue::FromText ("changed");
        else
            request.ok = false;
    };
    EXPECT_EQ (tree ({R"(CK|HKCU\A|Ask|N|x)"}, answer), R"([HKCU\New]v=1 w=2 [HKCU\AB][HKCU\New\X])");
    EXPECT_EQ (tree ({R"(CE|HKCU\A|v|Ask|r|x|y)"}, answer), R"([HKCU\A]v=changed w=2 [HKCU\AB][HKCU\A\X])");
    EXPECT_THAT (tree ({R"(CE|HKCU\A|w|Ask|r|x|y)"}, answer), testing::StartsWith ("failed"));
    EXPECT_THAT (tree ({R"(CK|HKCU\A|Ask|N|x)"}), testing::StartsWith ("failed"));
    EXPECT_THAT (takeMessages (), testing::StartsWith ("The Registry mapping uses a callback"));

    std::vector<CwRegMapCmd> mapping;
    ASSERT_TRUE (CwReg::ReadMapping (
        {R"(CE|HKCU\K|v|4|01000000)", R"(CE|HKCU\K|n|0|)", R"(CEX|HKCU\K|t|1|e4000000)", R"(DK|HKCU\D)"}, "file",
        mapping));
    CwReg::CreateKey ("HKCU\\D");
    bool exists = true;
    EXPECT_TRUE (CwReg::ApplyMappingCommands (mapping, CwReg::MappingPhase::Delete));
    EXPECT_TRUE (CwReg::KeyExists ("HKCU\\D", exists) && !exists);
    EXPECT_TRUE (CwReg::KeyExists ("HKCU\\K", exists) && !exists);
    EXPECT_TRUE (CwReg::ApplyMappingCommands (mapping, CwReg::MappingPhase::Create));
    EXPECT_THAT (CwReg::GetUInt32 ("HKCU\\K", "v"), Optional (1u));
    EXPECT_THAT (CwReg::GetString ("HKCU\\K", "t"), Optional (std::string ("ä")));
    EXPECT_TRUE (CwReg::ValueExists ("HKCU\\K", "n", exists) && !exists);

    for (const char* const bad : {R"(CE|HKCU\K|v|4|0100000)", "XX|a", "RK|a", R"(CK|a|b|X|c)"})
    {
        EXPECT_FALSE (CwReg::ReadMapping ({bad}, "file", mapping)) << bad;
        EXPECT_THAT (takeMessages (), testing::StartsWith (std::string ("Line \"") + bad));
    }
}

TEST (RegList, namesWhatToExport)
{
    using Kind = CwReg::ListItem::Kind;
    std::vector<CwReg::ListItem> items;
    ASSERT_TRUE (CwReg::ReadRegList ({R"(E HKCU\A\v)", R"(o r HKCU\A)", R"(kHKCU\B)"}, "file", items));
    EXPECT_TRUE (items[0].kind == Kind::Entry && items[0].key == "HKCU\\A" && items[0].entry == "v");
    EXPECT_TRUE (items[1].kind == Kind::KeyWithSubkeys && items[1].optional && items[1].key == "HKCU\\A");
    EXPECT_TRUE (items[2].kind == Kind::Key && !items[2].optional && items[2].key == "HKCU\\B");
    EXPECT_FALSE (CwReg::ReadRegList ({"x HKCU"}, "file", items));
    EXPECT_EQ (takeMessages (), "Unknown command \"X\" in Registry list \"file\".");
}
