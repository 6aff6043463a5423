// Configuration files in the hands of scripts.
#include "script/value/steps.h"

#include "platform/files/files.h"

namespace
{
TEST (IniFile, HoldsSectionsLinesEntriesAndComments)
{
    CwSValue file = CwSValue::Default (CwSType::Ini);
    runSteps (
        file,
        {
            {Func_IniFile_PlainString, {}, ""},
            {Func_IniFile_AddLine, {"Lines", "b"}, ""},
            {Func_IniFile_AddLine, {"lines", "a", 1}, ""},
            {Func_IniFile_AddLine, {"Lines", "d", 10}, ""},
            {Func_IniFile_AddLine, {"Lines", "c", 3}, ""},
            {Func_IniFile_AddLine, {"Lines", "first", 0}, ""},
            {Func_IniFile_AddLine, {"Lines", "e", -3}, ""},
            {Func_IniFile_AddLine, {"Lines", "x", 4294967296}, "Value of \"4294967296\" exceeds the valid range."},
            {Func_IniFile_GetLines, {"Lines"}, "first|a|b|c|d|e"},
            {Func_IniFile_DeleteLine, {"Lines", "FIRST"}, ""},
            {Func_IniFile_SetEntry, {"Values", "Name", "Größe"}, ""},
            {Func_IniFile_SetEntry, {"Values", "Size", "5"}, ""},
            {Func_IniFile_GetEntry, {"values", "NAME"}, "Größe"},
            {Func_IniFile_GetEntry, {"Values", "None"}, ""},
            {Func_IniFile_GetEntry, {"Values", "None", "7"}, "7"},
            {Func_IniFile_GetEntries, {"Values"}, "Name|Size"},
            {Func_IniFile_GetEntries, {"None"}, ""},
            {Func_IniFile_ExistsEntry, {"Values", "size"}, "True"},
            {Func_IniFile_DeleteEntry, {"Values", "Size"}, ""},
            {Func_IniFile_ExistsEntry, {"Values", "Size"}, "False"},
            {Func_IniFile_CreateSection, {"Empty"}, ""},
            {Func_IniFile_GetSections, {}, "Lines|Values|Empty"},
            {Func_IniFile_DeleteSection, {"Empty"}, ""},
            {Func_IniFile_ExistsSection, {"Empty"}, "False"},
            {Func_IniFile_SetSectionComment, {"Values", "one"}, ""},
            {Func_IniFile_SetEntryComment, {"Values", "Name", "two"}, ""},
            {Func_IniFile_SetLineComment, {"Lines", "a", "three"}, ""},
            {Func_IniFile_GetSectionComment, {"Values"}, "; one\n"},
            {Func_IniFile_GetEntryComment, {"Values", "Name"}, "; two\n"},
            {Func_IniFile_GetLineComment, {"Lines", "a"}, "; three\n"},
            {Func_IniFile_GetLineComment, {"Lines", "b"}, ""},
        });

    const std::string text = callMethod (Func_IniFile_PlainString, file, {});
    const CwSValue lines = valueOf ("LiS", callMethod (Func_IniFile_ToList, file, {}));
    CwSValue other = CwSValue::Default (CwSType::Ini), third = valueOf ("In", textOf (file));
    runSteps (other, {
                         {Func_IniFile_FromList, {lines}, ""},
                         {Func_IniFile_PlainString, {}, text},
                         {Func_IniFile_Clear, {}, ""},
                         {Func_IniFile_GetSections, {}, ""},
                     });
    EXPECT_EQ (callMethod (Func_IniFile_PlainString, third, {}), text);

    runSteps (file, {{Func_IniFile_WriteFile, {"C:\\a.ini"}, ""}});
    runSteps (other, {
                         {Func_IniFile_ReadFile, {"C:\\a.ini"}, ""},
                         {Func_IniFile_PlainString, {}, text},
                         {Func_IniFile_AddLine, {"Lines", "", 2}, ""},
                         {Func_IniFile_GetLines, {"Lines"}, "a"}, // up to the first empty one
                     });
    EXPECT_NE (callMethod (Func_IniFile_ReadFile, other, {"C:\\missing.ini"}), "");
    EXPECT_NE (callMethod (Func_IniFile_WriteFile, other, {"C:\\a.ini\\b.ini"}), "");
    EXPECT_NE (callMethod (Func_IniFile_FromList, other, {valueOf ("LiS", "[Open")}), "");
}

TEST (IniFile, DefinesFieldsThatFindLines)
{
    CwSValue file = CwSValue::Default (CwSType::Ini);
    runSteps (file, {
                        {Func_IniFile_AddLine, {"Form", "Table"}, ""},
                        {Func_IniFile_DataAddQuicksearch,
                         {"Form", "Table", valueOf ("Ta3S", "3|||||||A|Name|1|B|Place|x")},
                         "Invalid integer value \"x\""},
                        {Func_IniFile_GetLines, {"Form"}, "Table"},
                        {Func_IniFile_DataAddQuicksearch,
                         {"Form", "Table", valueOf ("Ta3S", "3|||||||A|Name|1|B|Place|4"), ""},
                         ""},
                        {Func_IniFile_GetLines, {"Form"}, "_DataQSLine_Table|A|B|Table"},
                        {Func_IniFile_GetEntry, {"Data|B", "Description"}, "Place"},
                    });
    const std::string text = callMethod (Func_IniFile_PlainString, file, {});
    EXPECT_NE (text.find ("luFindCol.Add ( { uVal.sValue, 4 } )"), std::string::npos) << text;
    EXPECT_NE (text.find ("DataFindInCtrl (\"Table\""), std::string::npos) << text;
}
}
