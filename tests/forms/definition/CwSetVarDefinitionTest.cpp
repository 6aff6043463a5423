#include "forms/layout/CwSetVarDlgLayout.h"

#include "../stamped.h"
#include "admService.h"
#include "files/CuFile.h"
#include "forms/fields/CmCompoDataChoice.h"
#include "messages.h"
#include "places.h"
#include "platform/files/drives.h"
#include "settings/CwCfgFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{
using testing::ElementsAre;
using testing::HasSubstr;

// A form with one variable whose keys are given.
std::string formOf (std::string_view keys, std::string_view form = {})
{
    return CuFormat ("[Data]\n[*]V\n[Data|V]\nConfig=V\n[*]", form, keys);
}

bool load (CwSetVarDlgLayout& layout, const std::string& definition)
{
    auto source = CwSetVarSource::FromText (definition, "C:\\forms\\test.cfg");
    return layout.Load (nullptr, source, "Data", {1, 2, false, false, true}, {});
}

// Every example that authors copy from.
TEST (SetVarDefinition, readsTheExamples)
{
    const std::string folder = platform::programPath (VELANTIS_TESTS "/forms/definition") + "\\";
    for (const auto& [name, variables] :
         {std::pair ("server.cfg", 6u), std::pair ("layout.cfg", 13u), std::pair ("lists.cfg", 5u)})
    {
        CwSetVarDlgLayout layout;
        auto source = CwSetVarSource::FromFile (folder + name);
        ASSERT_TRUE (layout.Load (nullptr, source, "Data", {}, {})) << takeMessages ();
        EXPECT_EQ (layout.Variables ().size (), variables) << name;
    }

    CwSetVarDlgLayout layout;
    auto source = CwSetVarSource::FromFile (folder + "server.cfg");
    ASSERT_TRUE (layout.Load (nullptr, source, "Data", {}, {}));
    const CwSetVarVar& name = *layout.FindVariable ("name");
    EXPECT_EQ (name.toolTip, "Name of the server");
    EXPECT_TRUE (name.isRequired);
    EXPECT_EQ (layout.GetText ("tip_name"), "Name of the server");
    EXPECT_THAT (layout.FindVariable ("Mode")->As<CmCompoDataChoice> ()->values, ElementsAre ("f", "s"));
    EXPECT_FALSE (layout.IsApproved ());

    // Handlers stand on their own lines, so that errors in them name lines of the definition.
    const std::string text = *CuFile::ReadAllLines (folder + "server.cfg");
    const auto lineOf = [] (std::string_view where)
    { return std::ranges::count (where.substr (0, where.find ("Function DataOnChange_UseProxy")), '\n'); };
    EXPECT_EQ (lineOf (layout.HandlerScript ()), lineOf (text));
    EXPECT_THAT (layout.HandlerScript (), testing::Not (HasSubstr ("lines of the form's script")));

    // Tables open the form of a row from an object, to which they have added a handler.
    const auto object = std::make_shared<CwCfgFile> ();
    ASSERT_TRUE (object->OpenFile (folder + "server.cfg"));
    object->AddListItem ("Handler|Added@", -1, "Function Added ()\nEndFunction");
    auto open = CwSetVarSource::FromConfig (object);
    ASSERT_TRUE (layout.Load (nullptr, open, "Data", {}, {}));
    EXPECT_EQ (lineOf (layout.HandlerScript ()), lineOf (text));
    EXPECT_THAT (layout.HandlerScript (), HasSubstr ("\nFunction Added ()\nEndFunction\n"));
}

// The author has to be told what is wrong, and where.
TEST (SetVarDefinition, saysWhatIsWrong)
{
    struct Case
    {
        std::string definition;
        int id;
        std::string message;
    };
    const std::string invalid = " in section [Data|V] has an invalid value:";
    const Case cases[] = {
        {"[Data]\nV\n", 10802, "Missing description for variable \"V\" (the section [Data|V] does not exist)."},
        {"[Data]\nTitle=x\n", 10811, "does not contain any variable definitions in section [Data]."},
        {"[Data]\nV\n[Data|V]\nType=Text\n", 10814,
         "Missing config name for variable \"V\" (the section [Data|V] contains no entry \"Config\")."},
        {"[Data]\nA\nB\n[Data|A]\nType=Text\nConfig=Name\n[Data|B]\nType=Text\nConfig=NAME\n", 10820,
         "contains multiple data sections for the variable \"Name\"."},
        {formOf ("Type=Text\n", "TabListRatio=0.05\n"), 10838,
         "Entry \"TabListRatio\" in section [Data] has an invalid value:\nIt can be 0"},
        {formOf ("Type=Text\n", "TabListRatio=0.6\n"), 10838, "Entry \"TabListRatio\" in section [Data] has"},
        {formOf ("Type=Text\n", "Required=x\n"), 10719, "may only specify one of the following values: \"N\" \"Y\""},
        {formOf ("Type=Tex\n"), 10807, "Invalid data type \"Tex\" for variable \"V\"."},
        {formOf ("Type=Text\nHelpTopic=a\n"), 10803, "Missing help file for variable \"V\"."},
        {formOf ("Type=Text\nColumnPos=1\n"), 10834, "both entries must be specified:\nColumnPos\nColumnMax"},
        {formOf ("Type=Text\nColumnPos=3\nColumnMax=2\n"), 10834, "Entry \"ColumnPos\"" + invalid},
        {formOf ("Type=Text\nColumnPos=2\nColumnMax=2\nColumnCount=2\n"), 10834, "Entry \"ColumnCount\"" + invalid},
        {formOf ("Type=Text\nSameRow=Y\nColumnGroup=Y\n"), 10834,
         "the entries \"SameRow\" and \"ColumnGroup\" may not be combined."},
        {formOf ("Type=Text\nCustomMenu=a|b|c\n"), 10833, "The entry must contain an even number of strings."},
        {formOf ("Type=Text\nValidateEditPattern=a\n"), 10840,
         "The following entries of variable \"V\" all have to be specified without exception:\n  "
         "ValidateEditPattern\n"
         "  ValidateFinalPattern\n  ValidateInvalidMsg"},
        {formOf ("Type=Bool\nTrue=1\nTrueEmpty=Y\n"), 10815, "contains both the entries \"TrueEmpty\" and \"True\"."},
        {formOf ("Type=Bool\nFalse=1\nFalseEmpty=Y\n"), 10816, "both the entries \"FalseEmpty\" and \"False\"."},
        {formOf ("Type=Bool\nTrueEmpty=Y\nFalseEmpty=Y\n"), 10819, "contains both the entries"},
        {formOf ("Type=IP\nMin=10.0.0.300\n"), 10805,
         "The IP address specified for variable \"V\" as Min is invalid:"},
        {formOf ("Type=List\n"), 10808, "(the section [Data|V] contains no entry \"Display\")."},
        {formOf ("Type=Radio\nDisplay=a\n"), 10809, "(the section [Data|V] contains no entry \"Values\")."},
        {formOf ("Type=Combo\nDisplay=a|b\nValues=a\n"), 10810,
         "The number of display strings and internally used values does not match."},
        {formOf ("Type=List\nDisplay=a\nValues=a\nDelimiter=::\n"), 10828, "shall contain exactly one character."},
        {formOf ("Type=List\nDisplay=a\nValues=a\nAutoAction=Y\n"), 10817, "lists with single selection."},
        {formOf ("Type=TextStore\n"), 10829, "Missing storage specification for variable \"V\""},
        {formOf ("Type=DateTime\n"), 10717, "Invalid type for datetime variable \"V\":"},
        {formOf ("Type=SimpleDate\nShowControl=0\n"), 10823, "Entry \"ShowControl\"" + invalid},
        {formOf ("Type=SimpleDate\nShowControl=7\nMinYear=2020\nMaxYear=2019\n"), 10823,
         "The start year 2020 is bigger than the end year 2019."},
        {formOf ("Type=SimpleDate\nShowControl=6\nRange=Y\nAutoComplete=Y\n"), 10823, "Automatic completion is not"},
        {formOf ("Type=Groupbox\nCount=0\n"), 10832, "Entry \"Count\"" + invalid + "\n\"0\""},
        {formOf ("Type=Slider\nMin=10\nMax=10\n"), 10835,
         "10 is not a valid value. Please enter a value not less than 11."},
        {formOf ("Type=Tree\n"), 10817, "contains no entry \"Table\")."},
        {formOf ("Type=Table\n"), 10818, "contains no entry \"Table\")."},
        {formOf ("Type=Tree\nTable=1||||\nFlags=ccNoSuchThing\n"), 0, "Entry \"Flags\"" + invalid},
        {formOf ("Type=TableInput\nLayout=a\n"), 10830, "contains no entry \"DataFile\")."},
        {formOf ("Type=TableInput\nLayout=a\nDataSec=Row\nDataFile=missing.cfg\n"), 0,
         "Could not load the dialog to edit a line in control \"V\":"},
        {formOf ("Type=TableState\nLayout=a\nDataSec=Row\nDataFile=.\nMenu=a|b\nMenuCol=1\n"), 15913,
         "it contains 2 strings."},
        {formOf ("Type=TableEx\nLayout=a\nAutoAction=Y\n"), 10817, "tables with selectable lines."},
        {formOf ("Type=TimeSpan\nMin=2\nMax=1\n"), 15913, "Entry \"Max\"" + invalid},
        {formOf ("Type=Float\nDecimalPlaces=0\n"), 15913, "Entry \"DecimalPlaces\"" + invalid},
        {formOf ("Type=Text\n[__Control]\nLeaveSandbox=x\n"), 10719, "\"ZRP\""}};
    for (const Case& that : cases)
    {
        SCOPED_TRACE (that.definition);
        CwSetVarDlgLayout layout;
        EXPECT_FALSE (load (layout, that.definition));
        EXPECT_TRUE (that.id == 0 || that.id == CuThreadContext::Get ().messageId);
        const std::string messages = takeMessages ();
        EXPECT_THAT (messages, HasSubstr (that.message));
        EXPECT_THAT (messages, testing::StartsWith ("Invalid variable definition in file \"C:\\forms\\test.cfg\":"));
    }
}

TEST (SetVarDefinition, fillsInWhatIsNotSaid)
{
    CwSetVarDlgLayout layout;
    ASSERT_TRUE (load (layout, "[Data]\nHelpFile=help.html\nHelpTopic=intro\nBox\nCode\nCut\nLink\n"
                               "[DataTabs]\nmore=&More\nmore.DE=Mehr\n"
                               "[Data|Box]\nType=Bool\nConfig=Box\nTitle=Use it ::\nTabPage=MORE\n"
                               "[Data|Code]\nType=Text\nConfig=Code\nToolTip=x\n"
                               "[Data|Cut]\nType=Text\nConfig=Cut\nFullRow=Y\nTitle=Gone\n"
                               "[Data|Link]\nType=Link\nConfig=Link\nFlags=ccLinkHttps+ccLinkServer+ccLinkPort\n"
                               "ToolTip=x\nAutoToolTip=Y\n"))
        << takeMessages ();
    EXPECT_EQ (layout.FindVariable ("Box")->title, "Use it ");
    EXPECT_EQ (layout.FindVariable ("Code")->toolTip, "x");
    EXPECT_EQ (layout.GetHelpReference (), std::pair (std::string ("C:\\forms\\help.html"), std::string ("intro")));
    EXPECT_EQ (layout.FindVariable ("Cut")->title, "");
    EXPECT_THAT (layout.FindVariable ("Link")->toolTip,
                 testing::StartsWith ("x\nURLs have to be specified as \"https://Server:Port\".\nInput that is"));

    ASSERT_EQ (layout.TabPages ().size (), 2u);
    EXPECT_EQ (layout.TabPages ().front ().caption, "More");
    EXPECT_EQ (layout.TabPages ().back ().caption, "Other options");
}

// The administration service is asked what it thinks of a form, and must not run it.
TEST (SetVarDefinition, leavesTheSandboxOnlyWhereTheServiceApproves)
{
    const std::string definition = formOf ("Type=Text\nTitle=(*title*)\n[__Control]\nLeaveSandbox=ZRP\n");
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\good.cfg", definition));
    CwSetVarDlgLayout early;
    auto unasked = CwSetVarSource::FromFile ("C:\\good.cfg");
    EXPECT_FALSE (early.Load (nullptr, unasked, "Data", {}, {}));
    EXPECT_NE (takeMessages ().find ("service is currently unavailable"), std::string::npos);

    const Service service (
        [] (std::uint32_t type, CuByteReader question)
        {
            EXPECT_EQ (type, 3u);
            question.GetBytes (2);
            const bool isApproved = question.GetText () == "C:\\good.cfg";
            return Service::Frame (typed (3, [&] (CuMemFmt& text) { text.PutU16 (isApproved); }));
        });
    trust (service.account);
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\"));
    for (const auto& [file, title, isGood] :
         {std::tuple ("good.cfg", "Name", true),
          {"good.cfg", "Name\n[Handler|a@]\nFunction F ()\nEndFunction", false}, // of the caller
          {"other.cfg", "Name", false}})
    {
        ASSERT_TRUE (CuFile::WriteAllText (file, definition));
        CuNameValueList values;
        values.Set ("TITLE", title);
        CwSetVarDlgLayout layout;
        auto source = CwSetVarSource::FromFile (file, false, values);
        EXPECT_EQ (layout.Load (nullptr, source, "Data", {}, {}), isGood) << takeMessages ();
        EXPECT_EQ (layout.IsApproved (), isGood);
        EXPECT_EQ (takeMessages ().empty (), isGood);
    }
}

// The definition may have been written to a temporary file a moment ago.
TEST (SetVarDefinition, findsItsHelpWhereTheScriptWorks)
{
    const std::string help = "beside the script.html";
    std::ofstream (help) << "Help";
    CwSetVarDlgLayout layout;
    ASSERT_TRUE (load (layout, formOf ("Type=Text\n", "HelpTopic=intro\nHelpFile=" + help + "\n")))
        << takeMessages ();
    EXPECT_EQ (layout.GetHelpReference (), std::pair (help, std::string ("intro")));
    std::filesystem::remove (help);
}

// What has been approved is the file. A caller who fills in placeholders must not get handlers of his own out of the
// sandbox that way.
TEST (SetVarDefinition, approvesNoHandlersOfTheCaller)
{
    const std::string file = "C:\\stamped.cfg";
    ASSERT_TRUE (CuFile::WriteAllText (file, stamped ("[Data]\nV\n[Data|V]\nType=Text\nConfig=V\nTitle=(*title*)\n"
                                                      "[Handler|a@]\nFunction F ()\nEndFunction\n")));
    const auto isApproved = [&file] (const std::string& title)
    {
        CuNameValueList values;
        values.Set ("TITLE", title);
        auto source = CwSetVarSource::FromFile (file, false, values);
        CwSetVarDlgLayout layout;
        EXPECT_TRUE (layout.Load (nullptr, source, "Data", {}, {})) << takeMessages ();
        EXPECT_EQ (layout.FindVariable ("V")->title, title.substr (0, title.find ('\n')));
        return layout.IsApproved ();
    };
    EXPECT_TRUE (isApproved ("(*title*)"));
    EXPECT_TRUE (isApproved ("Name"));
    EXPECT_FALSE (isApproved ("Name\n[Handler|b@]\nFunction G ()\nEndFunction"));
}

TEST (SetVarDefinition, travelsAsOneText)
{
    auto source = CwSetVarSource::FromText ("[Data]\nÄ\\|\x8F"
                                            "20AC\n",
                                            "C:\\a|b.cfg");
    const auto text = CwSetVarDlgLayout::EncodeDataConfig (source);
    ASSERT_TRUE (text);
    EXPECT_TRUE (text->starts_with ("*<"));
    const auto decoded = CwSetVarDlgLayout::DecodeDataConfig (*text);
    ASSERT_TRUE (decoded);
    EXPECT_EQ (decoded->Text (), source.Text ());
    EXPECT_EQ (decoded->FileName (), source.FileName ());

    EXPECT_FALSE (CwSetVarDlgLayout::DecodeDataConfig (text->substr (2)));
    EXPECT_THAT (takeMessages (), HasSubstr ("The string parameter with the current data configuration is invalid."));
    EXPECT_FALSE (CwSetVarDlgLayout::DecodeDataConfig (text->substr (0, text->size () - 8)));
}
}
