#include "platform/files/files.h"
#include "report/CuMsgSink.h"
#include "settings/CuSettings.h"
#include "settings/CuVariables.h"
#include "settings/CwReg.h"

#include <gtest/gtest.h>

using namespace CuStuff;

TEST (Expand, referencesAndWhatLooksLikeThem)
{
    SetEnvironmentVar ("animal", "cat");
    CuNameValueList list;
    list.Set ("Animal", "dog");
    list.Set ("empty", "");
    const std::pair<const char*, const char*> cases[] = {{"", ""},
                                                         {"%ANIMAL%s", "cats"},
                                                         {"100%%", "100%"},
                                                         {"abc %x", "abc %x"},
                                                         {"%nosuch%/%animal%", "%nosuch%/cat"},
                                                         {"<%empty%>", "<>"}};
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ (ExpandVariables (text, AllSources, &list), expanded);
    EXPECT_EQ (ExpandVariables ("%animal%", AllSources | ListFirst, &list), "dog");
    EXPECT_EQ (ExpandVariables ("$animal$%animal%", FromEnvironment, nullptr, '$'), "cat%animal%");
}

TEST (Expand, strictRulesNameTheCulprit)
{
    EXPECT_EQ (ExpandNested ("a%%b", false, FromEnvironment), "a%%b");
    EXPECT_EQ (ExpandNested ("%nosuch%", true, FromEnvironment), std::nullopt);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (), "Unknown variable \"nosuch\".");
    CuMsgSink::ClearError ();
    EXPECT_EQ (ExpandNested ("a %b", true, FromEnvironment), std::nullopt);
    EXPECT_EQ (CuThreadContext::Get ().details.Peek (), "Missing closing '%' for variable \"b\".");
    EXPECT_EQ (CuThreadContext::Get ().messageId, 10610);
}

TEST (Expand, variablesThatNameEachOtherEnd)
{
    SetEnvironmentVar ("a", "<%b%%b%>");
    SetEnvironmentVar ("b", "(%A%)");
    EXPECT_EQ (ExpandNested ("%a%", false, FromEnvironment), "<(%A%)(%A%)>");
    EXPECT_EQ (ExpandNested ("%a%", true, FromEnvironment), std::nullopt);

    for (int i = 0; i < 50; ++i)
        SetEnvironmentVar (CuFormat ("v[*]", i), CuFormat ("%v[*]%", i + 1));
    EXPECT_EQ (ExpandNested ("%v0%", false, FromEnvironment), "%v32%");
}

TEST (Expand, valuesInIniFiles)
{
    ASSERT_TRUE (platform::replaceFile ({"C:\\a.ini"}, "[S|T]\nkey=100 %"));
    EXPECT_EQ (ExpandVariables ("%C:\\a.ini|s|t|KEY%|%C:\\a.ini|S|T|no%|%C:\\b.ini|S|key%|%a.ini|S%", FromIni),
               "100 %|%C:\\a.ini|S|T|no%|%C:\\b.ini|S|key%|%a.ini|S%");
}

TEST (Expand, builtinAndRegistryValues)
{
    const std::string date = ExpandVariables ("%date%", FromBuiltin);
    EXPECT_EQ (date.find (','), std::string::npos);
    EXPECT_EQ (ExpandVariables ("%Day%%month%%YEAR%", FromBuiltin), ExpandVariables ("%DateShort%", FromBuiltin));
    EXPECT_EQ (ExpandVariables ("%hour%_%minute%_%second%", FromBuiltin), ExpandVariables ("%Time%", FromBuiltin));
    EXPECT_EQ (ExpandVariables ("%Windows%", FromBuiltin), "C:\\Windows");

    SetEnvironmentVar ("inner", "value");
    ASSERT_TRUE (CwReg::CreateKey ("HKCU\\Software\\X"));
    CwReg::WriteValue ("HKCU\\Software\\X", "number", CwRegValue::FromNumber (42));
    CwReg::WriteValue ("HKCU\\Software\\X", "text", CwRegValue::FromText ("%inner%%Day%", CwReg::ExpandSz));
    EXPECT_EQ (ExpandVariables ("%HKCU\\Software\\X\\number%|%HKCU\\Software\\X\\text%|%HKCU\\X%", FromRegistry),
               "42|value%Day%|%HKCU\\X%");
    EXPECT_TRUE (CuThreadContext::Get ().details.IsEmpty ());
}

TEST (Expand, markers)
{
    CuNameValueList list;
    list.Set ("Name", "Anna");
    list.Set ("sign", "= 5");
    std::string text = "Hello (*NAME*)\r\nx =(*sign*)";
    ReplaceMarkers (text, "(*", "*)", list, true);
    EXPECT_EQ (text, "Hello Anna\r\nx = = 5\n");
    list.Set ("first", "(*Last*)");
    list.Set ("last", "x");
    list.Set ("none", "");
    text = "(*first*) ((*none*)*last*)\n(*last*)(*Name*)(*other*)\n(*a(*last*)\n(*first*)";
    ReplaceMarkers (text, "(*", "*)", list, false);
    EXPECT_EQ (text, "x (*last*)\nxAnna(*other*)\n(*ax\nx\n"); // what stands behind in the list
    text.clear ();
    ReplaceMarkers (text, "(*", "*)", list, false);
    EXPECT_EQ (text, "");
}
