// Values that are taken apart byte by byte or part by part, and those that come from files.
#include "script/value/steps.h"

#include "archive/CuArcBlock.h"
#include "base/CuBytes.h"
#include "platform/files/files.h"
#include "script/builtins/values/CwSBinFile.h"
#include "settings/CuSettings.h"

#include <limits>

namespace
{
constexpr const char* badIndex = "Invalid binary index.";

TEST (Binary, HoldsNumbersAndBitsAtAnyPosition)
{
    CwSValue value = CwSValue::Default (CwSType::Binary);
    runSteps (value, {
                         {Func_Binary_GetByte, {1}, badIndex},
                         {Func_Binary_SetLen, {4}, ""},
                         {Func_Binary_SetDWord, {1, 258}, ""},
                         {Func_Binary_GetWord, {1}, "258"},
                         {Func_Binary_GetWord, {2}, "1"},
                         {Func_Binary_GetWord, {4}, badIndex},
                         {Func_Binary_GetDWord, {0}, badIndex},
                         {Func_Binary_GetDWord, {-1}, "Value of \"-1\" exceeds the valid range."},
                         {Func_Binary_SetByte, {4, 511}, ""},
                         {Func_Binary_GetByte, {4}, "255"},
                         {Func_Binary_SetByte, {4, 4294967296}, "Value of \"4294967296\" exceeds the valid range."},
                         {Func_Binary_SetWord, {4, 1}, badIndex},
                         {Func_Binary_GetQWord, {1}, badIndex},
                         {Func_Binary_ChangeLen, {9}, ""},
                         {Func_Binary_SetQWord, {2, -2}, ""},
                         {Func_Binary_GetQWord, {2}, "-2"},
                         {Func_Binary_GetBit, {9}, "False"},
                         {Func_Binary_GetBit, {2}, "True"},
                         {Func_Binary_SetBit, {9, true}, ""},
                         {Func_Binary_SetBit, {2, false}, ""},
                         {Func_Binary_GetWord, {1}, "65280"},
                         {Func_Binary_GetBit, {0}, badIndex},
                         {Func_Binary_GetBit, {std::numeric_limits<std::int64_t>::min ()}, badIndex},
                         {Func_Binary_SetBit, {73, true}, badIndex},
                         {Func_Binary_ChangeLen, {2}, ""},
                         {Func_Binary_Len, {}, "2"},
                         {Func_Binary_ChangeLen, {3}, ""},
                     });
    EXPECT_EQ (textOf (value), "00,ff,00");
}

TEST (Binary, HoldsTexts)
{
    CwSValue value = valueOf ("X", "0001");
    runSteps (value, {
                         {Func_Binary_InsertString, {"ab", 1}, ""},
                         {Func_Binary_ExtractString, {1}, "ab"},
                         {Func_Binary_ExtractString, {2, 1}, "b"},
                         {Func_Binary_ExtractString, {6}, ""},
                         {Func_Binary_ExtractString, {1000000}, ""},
                         {Func_Binary_ExtractString, {5, 2}, badIndex},
                         {Func_Binary_ExtractString, {0}, badIndex},
                         {Func_Binary_InsertString, {"x", 7}, badIndex},
                         {Func_Binary_InsertString, {"äb", 6, 1}, ""},
                         {Func_Binary_ExtractString, {6, 0, true}, "äb"},
                         {Func_Binary_ExtractString, {6, 3, true}, "ä"},
                         {Func_Binary_InsertString, {"cde", 10, 2}, badIndex},
                         {Func_Binary_InsertString, {"cd", 10, 6}, ""},
                     });
    EXPECT_EQ (textOf (value), "61,62,00,00,01,e4,00,62,00,63,64");
}

TEST (Binary, HoldsIdentifiers)
{
    const std::string guid = "{00112233-4455-6677-8899-AABBCCDDEEFF}";
    CwSValue value = CwSValue::Default (CwSType::Binary);
    runSteps (value,
              {
                  {Func_Binary_CnvFromString, {guid, 1}, ""},
                  {Func_Binary_GetDWord, {1}, "1122867"},
                  {Func_Binary_CnvToString, {1}, guid},
                  {Func_Binary_CnvToString, {3}, "Invalid value for parameter \"iMode\": 3"},
                  {Func_Binary_CnvFromString, {"S-1-5-18", 2}, ""},
                  {Func_Binary_CnvToString, {2}, "S-1-5-18"},
                  {Func_Binary_CnvToString, {1}, "Cannot convert the binary data into the desired string format."},
                  {Func_Binary_Clone, {valueOf ("X", "01")}, ""},
                  {Func_Binary_Len, {}, "1"},
              });
}

TEST (Scalars, TellTheirParts)
{
    struct Case
    {
        CwSFunction* method;
        const char *code, *receiver, *result;
    };
    constexpr Case cases[] {
        {Func_Date_GetDay, "D", "5.3.2024", "5"},
        {Func_Date_GetMonth, "D", "5.3.2024", "3"},
        {Func_Date_GetYear, "D", "5.3.2024", "2024"},
        {Func_Date_GetWeekDay, "D", "1.1.2023", "1"},
        {Func_Date_GetWeekDay, "D", "2.1.2023", "2"},
        {Func_Time_GetHour, "T", "23:05:09", "23"},
        {Func_Time_GetMinute, "T", "23:05:09", "5"},
        {Func_Time_GetSecond, "T", "23:05:09", "9"},
        {Func_DateTime_GetDate, "Dt", "5.3.2024, 08:05:09", "5.3.2024"},
        {Func_DateTime_GetTime, "Dt", "5.3.2024, 08:05:09", "08:05:09"},
        {Func_Version_GetMajor, "V", "1.2.3.4", "1"},
        {Func_Version_GetMinor, "V", "1.2.3.4", "2"},
        {Func_Version_GetRevision, "V", "1.2.3.4", "3"},
        {Func_Version_GetBuild, "V", "1.2.3.4", "4"},
        {Func_IpAddress_IsNull, "Ip", "0.0.0.0", "True"},
        {Func_IpAddress_IsNull, "Ip", "0.0.0.1", "False"},
        {Func_IpAddress6_IsNull, "Ip6", "::", "True"},
        {Func_IpAddress6_IsNull, "Ip6", "::1", "False"},
    };
    for (const Case& each : cases)
    {
        CwSValue receiver = valueOf (each.code, each.receiver);
        EXPECT_EQ (callMethod (each.method, receiver, {}), each.result) << each.receiver;
    }

    CwSValue beyond = CwSValue::Date (std::numeric_limits<std::uint64_t>::max ());
    EXPECT_EQ (callMethod (Func_Date_GetYear, beyond, {}), "0");
    EXPECT_EQ (callMethod (Func_Date_GetWeekDay, beyond, {}), "1");

    const CwSValue date = valueOf ("D", "5.3.2024"), time = valueOf ("T", "08:05:09");
    const std::pair<std::vector<Argument>, const char*> combined[] {
        {{date, time}, "5.3.2024, 08:05:09"},
        {{date, CwSValue ()}, "5.3.2024, 00:00:00"},
        {{CwSValue (), time}, "1.1.1601, 08:05:09"},
        {{CwSValue (), CwSValue ()}, "1.1.1601, 00:00:00"},
    };
    for (const auto& [arguments, result] : combined)
    {
        CwSValue moment = CwSValue::DateTime (12345);
        EXPECT_EQ (callMethod (Func_DateTime_Combine, moment, arguments), "");
        EXPECT_EQ (textOf (moment), result);
    }
}

TEST (TimeRule, IsSetByItsMethods)
{
    CwSValue value = CwSValue::Default (CwSType::Timerule);
    const CwSValue start = valueOf ("D", "5.2.2024"), eight = valueOf ("T", "08:00:00"),
                   five = valueOf ("T", "17:59:59");
    runSteps (value,
              {
                  {Func_TimeRule_Format, {}, "Every day continuously"},
                  {Func_TimeRule_SetWeekly, {valueOf ("LiI", "2|4|6")}, ""},
                  {Func_TimeRule_SetFreq, {start, 2}, ""},
                  {Func_TimeRule_SetTimeslot, {five, eight}, ""},
                  {Func_TimeRule_Format, {}, "Every 2. week Mo, We, Fr from 08:00:00 to 17:59:59 starting 5.2.2024"},
                  {Func_TimeRule_Format, {false}, "Every 2. week Mo, We, Fr"},
                  {Func_TimeRule_SetWeekly, {valueOf ("LiI", "2|9|0")}, "Invalid weekday code 9"},
                  {Func_TimeRule_SetMonthly, {1, 8}, "Invalid weekday code 8"},
                  {Func_TimeRule_SetFreq,
                   {CwSValue::Date (std::numeric_limits<std::uint64_t>::max ()), 1},
                   "A time specification could not be converted."},
              });
    EXPECT_EQ (textOf (value), "Weekly/2 Mon Wed Fri # 08:00:00-17:59:59 # 05.02.2024");

    const std::pair<Step, const char*> kinds[] {
        {{Func_TimeRule_SetWeekly, {valueOf ("LiI", "")}}, "Weekly Mon-Sun "},
        {{Func_TimeRule_SetWeekly, {valueOf ("LiI", "1")}}, "Weekly Sun "},
        {{Func_TimeRule_SetMonthly, {15}}, "MonthlyFixed 15 "},
        {{Func_TimeRule_SetMonthly, {1, 2}}, "MonthlyDyn First Mon "},
        {{Func_TimeRule_SetYearly, {12, 24}}, "YearlyFixed 24 Dec "},
        {{Func_TimeRule_SetYearly, {3, 0, 1}}, "YearlyDyn Last Sun Mar "},
        {{Func_TimeRule_SetDaily, {}}, "Daily "},
    };
    runSteps (value, {{Func_TimeRule_Clear, {}, ""}});
    for (const auto& [step, text] : kinds)
    {
        EXPECT_EQ (callMethod (step.method, value, step.arguments), "");
        EXPECT_EQ (textOf (value), text);
    }
}

TEST (BinFile, KeepsValuesWithTheirTypes)
{
    CwSValue file = CwSValue::Default (CwSType::BinFile), read = file;
    ASSERT_TRUE (read.SharesWith (file));
    read = CwSValue::Default (CwSType::BinFile);
    const auto any = [] (CwSValue value)
    {
        value.Wrap ();
        return value;
    };
    runSteps (file, {
                        {Func_BinFile_GetNextItem, {}, "List index 1 is out of bounds."},
                        {Func_BinFile_Clear, {}, ""},
                        {Func_BinFile_Add, {any (CwSValue::String ("Größe|5"))}, ""},
                        {Func_BinFile_Add, {any (valueOf ("MaSI", "a|1"))}, ""},
                        {Func_BinFile_Add, {any (valueOf ("UPoint.2.iX.I.iY.I", "Point|I|iX|3|I|iY|4"))}, ""},
                        {Func_BinFile_Add,
                         {any (CwSValue::Default (CwSType::FFind))},
                         "This value of type FFIND cannot be converted into a value of type STRING."},
                        {Func_BinFile_Add, {any (valueOf ("LiUBox.1.a.Ar1000I", ""))}, ""},
                        {Func_BinFile_WriteFile, {"C:\\items.bin", "secret"}, ""},
                    });
    runSteps (read, {
                        {Func_BinFile_ReadFile, {"C:\\items.bin", "secret"}, ""},
                        {Func_BinFile_GetNum, {}, "4"},
                        {Func_BinFile_GetNextItem, {}, "Größe|5"},
                        {Func_BinFile_GetNextItem, {}, "a|1"},
                        {Func_BinFile_GetNextItem, {}, "Point|I|iX|3|I|iY|4"},
                        {Func_BinFile_GetNextItem, {}, ""},
                        {Func_BinFile_GetNextItem, {}, "List index 5 is out of bounds."},
                        {Func_BinFile_ReadFile, {"C:\\items.bin", "secret"}, ""},
                        {Func_BinFile_GetNextItem, {}, "Größe|5"},
                        {Func_BinFile_GetItem, {2}, "a|1"},
                        {Func_BinFile_GetItem, {0}, "List index 0 is out of bounds."},
                        {Func_BinFile_ReadFile,
                         {"C:\\items.bin"},
                         "Binary file \"C:\\items.bin\" is corrupt.\n"
                         "An error occurred while converting the data."},
                        {Func_BinFile_GetNum, {}, "0"},
                    });
    ASSERT_TRUE (platform::replaceFile ({"C:\\other.bin"}, std::string (100, 'x')));
    EXPECT_EQ (callMethod (Func_BinFile_ReadFile, read, {"C:\\other.bin"}),
               "File \"C:\\other.bin\" is not a QTZ binary file.");
}

// Whoever knows the program's key can write such files.
TEST (BinFile, RefusesWhatNobodyHasWritten)
{
    const auto data = [] (std::uint32_t count, std::string_view items)
    {
        CuByteWriter writer;
        writer.Put (count);
        writer.PutBytes (items);
        return writer.Data ();
    };
    using namespace std::literals;
    const std::pair<std::string, std::uint32_t> hostile[] {
        {"", 1},
        {data (2, "I\0005\0"sv), 1},
        {data (0xFFFFFFFF, ""), 1},
        {data (1, "I\0005"sv), 1},
        {data (1, "???\0005\0"sv), 1},
        {data (1, "Ar2000000000I\0\0"sv), 1},
        {data (1, "Ar1000,1000,1000UBox.1.a.Ar1000,1000I\0\0"sv), 1},
        {data (1, "LiUBox.2.s.S.a.Ar1000000I\0Box\\|S\\|s\\||Box\\|S\\|s\\|\0"sv), 1},
        {data (1, "I\0\0\0005\0"sv), 2},
    };
    const std::string path = "C:\\hostile.bin", key = CuBuiltinKey (CuKey::ItemFile);
    CwSValue file = CwSValue::Default (CwSType::BinFile);
    for (const auto& [bytes, version] : hostile)
    {
        ASSERT_TRUE (CuArc::WriteBinaryFile (path, bytes, key, 0x42696E46, version));
        EXPECT_EQ (callMethod (Func_BinFile_ReadFile, file, {path}).substr (0, 40),
                   "Binary file \"C:\\hostile.bin\" is corrupt.")
            << &bytes - &hostile[0].first;
        EXPECT_EQ (file.Get<CwSBinFile> ().GetCount (), 0);
    }

    // A type inside a text cannot ask for more than the text holds, either.
    const std::string structure = data (1, "Ds\0|Ar2000000000I|a|\0"sv), wide = data (1, "I\0\0\0005\0\0\0"sv);
    ASSERT_TRUE (CuArc::WriteBinaryFile (path, structure, key, 0x42696E46, 1));
    EXPECT_EQ (callMethod (Func_BinFile_ReadFile, file, {path}), "");
    EXPECT_EQ (callMethod (Func_BinFile_GetItem, file, {1}), "Type description of struct element #1 is invalid.");
    ASSERT_TRUE (CuArc::WriteBinaryFile (path, wide, key, 0x42696E46, 2));
    EXPECT_EQ (callMethod (Func_BinFile_ReadFile, file, {path}), "");
    EXPECT_EQ (callMethod (Func_BinFile_GetItem, file, {1}), "5");
}
}
