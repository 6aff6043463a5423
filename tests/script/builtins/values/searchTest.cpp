// Searches in directories, in the registry and in its files.
#include "script/value/steps.h"

#include "platform/files/files.h"
#include "platform/time.h"
#include "script/value/CwSList.h"
#include "script/value/CwSStruct.h"
#include "settings/CwReg.h"

namespace
{
constexpr const char* inactive =
    "Function can be called only after a successful call to FindFirst...() or FindNext()";

TEST (FileSearch, GivesFilesOrDirectoriesOneByOne)
{
    ASSERT_TRUE (platform::createDirectory ({"C:\\find"}) && platform::createDirectory ({"C:\\find\\sub"}));
    ASSERT_TRUE (platform::replaceFile ({"C:\\find\\a.txt"}, "12345") &&
                 platform::replaceFile ({"C:\\find\\b.txt"}, ""));
    CwSValue search = CwSValue::Default (CwSType::FFind);
    runSteps (search, {
                          {Func_FFind_Name, {}, inactive},
                          {Func_FFind_FindFirstFile, {"C:\\find\\*.*"}, "True"},
                          {Func_FFind_Name, {}, "a.txt"},
                          {Func_FFind_Size, {}, "5"},
                          {Func_FFind_FindNext, {}, "True"},
                          {Func_FFind_Name, {}, "b.txt"},
                          {Func_FFind_FindNext, {}, "False"},
                          {Func_FFind_FindNext, {}, inactive},
                          {Func_FFind_FindFirstDir, {"C:\\find\\*"}, "True"},
                          {Func_FFind_Name, {}, "sub"},
                          {Func_FFind_FindNext, {}, "False"},
                          {Func_FFind_FindFirstDir, {"C:\\find\\sub\\*"}, "False"},
                          {Func_FFind_FindFirstDir, {"C:\\find\\a.txt"}, "False"},
                          {Func_FFind_FindFirstFile, {"C:\\find\\c*"}, "False"},
                          {Func_FFind_FindFirstFile, {"C:\\find\\*."}, "False"},
                          {Func_FFind_FindFirstFile, {"C:\\missing\\*"}, "False"},
                          {Func_FFind_FindFirstDir, {"C:\\find\\"}, "True"},
                          {Func_FFind_Name, {}, "find"},
                          {Func_FFind_FindFirstDir, {"C:\\"}, "False"},
                          {Func_FFind_FindFirstDir, {""}, "False"},
                          {Func_FFind_ActElem, {}, inactive},
                          {Func_FFind_FindFirstFile, {"c:\\FIND\\A.TXT"}, "True"},
                      });

    platform::File file ({"C:\\find\\a.txt"}, {.access = platform::Access::ReadWrite});
    const auto time = [] (const char* text)
    { return platform::toSystemTime (valueOf ("Dt", text).GetTime ()).value (); };
    ASSERT_TRUE (file.setTimes ({.accessed = time ("2.3.2024, 04:05:06"), .written = time ("5.3.2024, 08:05:09")}));
    runSteps (search, {
                          {Func_FFind_FindFirstFile, {"C:\\find\\a.txt"}, "True"},
                          {Func_FFind_Date, {}, "5.3.2024"},
                          {Func_FFind_Time, {4}, "08:05:09"},
                          {Func_FFind_Date, {2}, "2.3.2024"},
                          {Func_FFind_Time, {2}, "04:05:06"},
                      });
    const std::string element = callMethod (Func_FFind_ActElem, search, {});
    EXPECT_TRUE (element.starts_with ("ccFFind|S|sName|a.txt|I|iSize|5|D|dDate|5.3.2024|T|tTime|08:05:09|"))
        << element;
    EXPECT_TRUE (element.ends_with ("|D|dDateAccess|2.3.2024|T|tTimeAccess|04:05:06|B|bIsDir|False")) << element;
}

TEST (RegistrySearch, GivesSubkeysAndEntries)
{
    const std::string key = "HKCU\\Software\\Find";
    ASSERT_TRUE (CwReg::CreateKey (key + "\\One") && CwReg::CreateKey (key + "\\Two"));
    ASSERT_TRUE (CwReg::WriteValue (key, "text", CwRegValue::FromText ("%A%", CwReg::ExpandSz)) &&
                 CwReg::WriteValue (key, "number", CwRegValue::FromNumber (4000000000)) &&
                 CwReg::WriteValue (key, "texts", CwRegValue::FromTexts ({"a", "b"})) &&
                 CwReg::WriteValue (key, "bytes", CwRegValue::FromBytes ("\1\2")));
    CwSValue search = CwSValue::Default (CwSType::RFind);
    runSteps (search,
              {
                  {Func_RFind_Name, {}, inactive},
                  {Func_RFind_FindFirstKey, {key}, "True"},
                  {Func_RFind_Name, {}, "One"},
                  {Func_RFind_Type, {}, "This function can be called only while searching for entries."},
                  {Func_RFind_ActElem, {}, "ccRFind|S|sName|One|I|iType|0|A|aValue||S|sPlaceHolder|"},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_FindNext, {}, "False"},
                  {Func_RFind_Name, {}, inactive},
                  {Func_RFind_FindFirstEntry, {key}, "True"},
                  {Func_RFind_ActElem, {}, "ccRFind|S|sName|text|I|iType|2|A|aValue|S\\|%A%|S|sPlaceHolder|"},
                  {Func_RFind_GetS, {}, "%A%"},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_Type, {}, "4"},
                  {Func_RFind_GetDW, {}, "4000000000"},
                  {Func_RFind_Get, {}, "4000000000"},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_GetMS, {}, "a|b"},
                  {Func_RFind_Get, {}, "a|b"},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_GetBin, {}, "01,02"},
                  {Func_RFind_Get, {}, "01,02"},
                  {Func_RFind_FindNext, {}, "False"},
                  {Func_RFind_FindEntry, {key, "Number"}, "True"},
                  {Func_RFind_GetDW, {}, "4000000000"},
                  {Func_RFind_GetPlaceHolder,
                   {},
                   "This function can only be called for an object which contains a file that was read including "
                   "placeholders."},
                  {Func_RFind_FindNext, {}, "False"},
                  {Func_RFind_FindEntry, {key, "none"}, "False"},
              });
    EXPECT_NE (callMethod (Func_RFind_FindFirstKey, search, {key + "\\Three"}).find ("the key does not exist"),
               std::string::npos);
}

TEST (RegistrySearch, GoesThroughFiles)
{
    ASSERT_TRUE (platform::replaceFile ({"C:\\keys.reg"}, "REGEDIT4\r\n\r\n"
                                                          "[HKEY_CURRENT_USER\\Z]\r\n"
                                                          "\"text\"=\"abc\"\r\n"
                                                          "\"number\"=dword:00000010\r\n"
                                                          "\"gone\"=-\r\n"
                                                          "\"open\"=<later>\r\n\r\n"
                                                          "[-HKEY_CURRENT_USER\\Old]\r\n\r\n"
                                                          "[HKEY_CURRENT_USER\\B]\r\n"
                                                          "[HKEY_CURRENT_USER\\A]\r\n"
                                                          "\"x\"=\"y\"\r\n"));
    constexpr int placeholders = 0x40000000, keepDelete = 0x20000000;
    CwSValue search = CwSValue::Default (CwSType::RFind), entries = CwSValue::Default (CwSType::RFind);
    runSteps (search,
              {
                  {Func_RFind_LoadFile, {"C:\\keys.reg", placeholders}, ""},
                  {Func_RFind_FindFirstKey, {""}, "True"},
                  {Func_RFind_Name, {}, "HKEY_CURRENT_USER\\Z"},
                  {Func_RFind_DeleteCmd,
                   {},
                   "This function can only be called for an object which contains a file that was read including "
                   "delete commands."},
              });
    EXPECT_EQ (callMethod (Func_RFind_FindFirstEntryInKey, entries, {search}), "True");
    runSteps (
        search,
        {
            {Func_RFind_FindNext, {}, "True"},
            {Func_RFind_Name, {}, "HKEY_CURRENT_USER\\B"},
            {Func_RFind_FindFirstKey, {"hkcu\\b"}, "True"},
            {Func_RFind_FindNext, {}, "True"},
            {Func_RFind_Name, {}, "HKEY_CURRENT_USER\\A"},
            {Func_RFind_FindNext, {}, "False"},
            {Func_RFind_FindFirstEntry, {"HKCU\\B"}, "False"},
            {Func_RFind_FindFirstEntry, {"HKCU\\Software"}, "False"},
            {Func_RFind_FindEntry, {"HKCU\\A", "X"}, "True"},
            {Func_RFind_GetS, {}, "y"},
            {Func_RFind_GetDW, {}, "This statement can be executed on registry values of type REG_DWORD only."},
            {Func_RFind_GetMS, {}, "This statement can be executed on registry values of type REG_MULTI_SZ only."},
            {Func_RFind_UnloadFile, {}, ""},
        });

    // The other search goes on in the file.
    runSteps (entries,
              {
                  {Func_RFind_GetS, {}, "abc"},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_GetDW, {}, "16"},
                  {Func_RFind_GetS,
                   {},
                   "This statement can be executed on registry values of type REG_SZ or REG_EXPAND_SZ only."},
                  {Func_RFind_FindNext, {}, "True"},
                  {Func_RFind_Name, {}, "open"},
                  {Func_RFind_GetPlaceHolder, {}, "<later>"},
                  {Func_RFind_GetS,
                   {},
                   "The file only assigns a placeholder to the entry \"open\", the entry's value cannot be "
                   "retrieved."},
                  {Func_RFind_FindNext, {}, "False"},
                  {Func_RFind_LoadFile, {"C:\\keys.reg", placeholders | keepDelete}, ""},
                  {Func_RFind_FindFirstKey, {"HKCU\\Old"}, "True"},
                  {Func_RFind_DeleteCmd, {}, "True"},
                  {Func_RFind_FindEntry, {"HKCU\\Z", "gone"}, "True"},
                  {Func_RFind_DeleteCmd, {}, "True"},
                  {Func_RFind_FindEntry, {"HKCU\\Z", "open"}, "True"},
                  {Func_RFind_ActElem, {}, "ccRFind|S|sName|open|I|iType|1|A|aValue||S|sPlaceHolder|<later>"},
              });
    EXPECT_NE (callMethod (Func_RFind_LoadFile, entries, {"C:\\keys.reg"}), "");
    EXPECT_EQ (callMethod (Func_RFind_FindFirstKey, entries, {""}), "False");
}
}
