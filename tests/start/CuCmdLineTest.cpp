/*
 * Checks how arguments become the values of declared parameters, how arguments typed on the host
 * are told apart from switches, and how help topics lead to addresses. The command line cases
 * share one list of parameters, made anew for each parse because parsing writes its results into
 * it. They compare either the values put together as one text or the message that was reported.
 * The help cases load an index file, fill in a variable and look topics up, and the index has to
 * be loaded again after the file or the language changes.
 */
#include "start/CuCmdLine.h"

#include "messages.h"
#include "start/CmUrlHelp.h"
#include "start/runProgram.h"

#include "platform/files/drives.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
using Kind = CuCmdLineParam::Kind;

// One parameter of each kind. Their order matters, since values without a name are assigned by
// place.
std::vector<CuCmdLineParam> params ()
{
    return {{.name = "FILE", .kind = Kind::File, .isMandatory = true, .extension = "txt"},
            {.name = "TARGET", .kind = Kind::Directory, .value = "here"},
            {.name = "MODE", .kind = Kind::Select, .value = "Read|Write"},
            {.name = "COUNT", .kind = Kind::Number, .number = 3},
            {.name = "SAFE", .kind = Kind::Switch}};
}

// What the parameters hold afterwards, or the message.
std::string parse (std::vector<std::string> arguments)
{
    std::vector<CuCmdLineParam> list = params ();
    // Any result but GoOn ends in the message, so one text can stand for success and failure
    // alike.
    if (CuCmdLine (list, "C:\\test.exe", "Tests").Parse (arguments) != CuCmdLine::Result::GoOn)
        return takeMessages ();
    // MODE keeps the number of the choice, which is turned back into its name here. Without the
    // switch the text ends in a space.
    return CuFormat ("[*] [*] [*] [*] [*]", list[0].value, list[1].value, list[2].GetChoice (list[2].selected),
                     list[3].number, list[4].isGiven ? "safe" : "");
}
}

TEST (CommandLine, takesValuesByPlaceAndByName)
{
    struct
    {
        // Slashes at the start of a value are doubled to set it apart from a switch: //x means /x
        // and ////x means //x. The extension is added only where there is none, numbers may
        // contain spaces, and after a named parameter no value by place may follow. 99999999999
        // exceeds 32 bits and is refused, not cut off.
        std::vector<std::string> arguments;
        const char* result;
    } const cases[] {
        {{"a"}, "a.txt here Read 3 "},
        {{"a.doc", "/safe", "there", "write", " - 12 "}, "a.doc there Write -12 safe"},
        {{"a", "/MODE:WRITE", "/count:+7", "/target://x"}, "a.txt /x Write 7 "},
        {{"a", "////x"}, "a.txt //x Read 3 "},
        {{"HELP", "me"}, "HELP.txt me Read 3 "},
        {{}, "Please enter a value for parameter \"FILE\"."},
        {{"a", "/MODE:Read", "b"}, "thus parameter \"b\" is invalid."},
        {{"a", "b", "Read", "1", "c"}, "To many parameters."},
        {{"a", "/FILE:b"}, "Found two values for parameter \"FILE\": \"a\" and \"b\"."},
        {{"a", "b", "Read", "1", "/MODE:Write"}, "Found two values for parameter \"MODE\": \"Read\" and \"Write\"."},
        {{"a", "/MODE:Sing"}, "please use one of the following values: READ|WRITE"},
        {{"a", "/COUNT:1x"}, "Invalid numeric value \"1x\" for parameter \"COUNT\"."},
        {{"a", "/COUNT:99999999999"}, "Invalid numeric value"},
        {{"a", "/SIZE:1"}, "Unknown parameter \"/SIZE:1\"."},
        {{"a", "/quick"}, "Unknown switch \"/quick\""},
    };
    for (const auto& one : cases)
        EXPECT_THAT (parse (one.arguments), HasSubstr (one.result)) << testing::PrintToString (one.arguments);
}

// What people type here for files looks like the switches of the program.
TEST (CommandLine, knowsPathsOfTheHostFromSwitches)
{
    std::vector<CuCmdLineParam> list = params ();
    const CuCmdLine line (list, "C:\\test.exe", "Tests");
    struct
    {
        // Names of parameters win over paths, so /safe stays a switch while /tmp becomes a path on
        // Z:. After /TARGET: only the value is converted, and a path with a drive stays as it is.
        // UTF-8 becomes one byte per character.
        const char *argument, *result;
    } const cases[] {
        {"/srv/no such/a.txt", "Z:\\srv\\no such\\a.txt"},
        {"/a.txt", "Z:\\a.txt"},
        {"/tmp", "Z:\\tmp"},
        {"/safe", "/safe"},
        {"/?", "/?"},
        {"/MODE:Read", "/MODE:Read"},
        {"/TARGET:/tmp", "/TARGET:Z:\\tmp"},
        {"/TARGET:C:\\x", "/TARGET:C:\\x"},
        {"C:\\x", "C:\\x"},
        {"Gr\xC3\xB6\xC3\x9F"
         "e",
         "Gr\xF6\xDF"
         "e"},
    };
    for (const auto& one : cases)
    {
        // The array has the type of the arguments of main, hence the cast.
        char* const arguments[] = {const_cast<char*> (one.argument)};
        EXPECT_EQ (line.FromHost (arguments), std::vector<std::string> {one.result}) << one.argument;
    }
}

TEST (Help, leadsTopicsToPages)
{
    const std::string path = platform::programPath ((home () / "job.hlp").string ());
    CmUrlHelp help;
    // The file does not exist yet.
    EXPECT_TRUE (help.LoadIndex (path)) << "a definition needs none";
    EXPECT_EQ (help.GetTopicUrl ("MISC_PROGRAM"), std::nullopt);

    // Covers three cases: a topic with its own address, one with an empty address, which has no
    // page, and those not listed, which get the default.
    writeText (home () / "job.hlp", "[Global]\nDefault=https://example.com/\n"
                                    "[Ids]\nSTDPAGE_ACTION=file://%MainDir%help.htm\nHidden=\n"
                                    "STDPAGE_ACTION.DE=file://%MainDir%hilfe.htm\n"
                                    "STDPAGE_LOG=https://example.com/log\nSTDPAGE_LOG.DE=\n");
    EXPECT_TRUE (help.LoadIndex (path));
    help.SetVariable ("MainDir", "C:\\job\\");
    // Case does not matter in topics, and the variable is filled in when the address is asked for.
    EXPECT_EQ (help.GetTopicUrl ("stdpage_action"), "file://C:\\job\\help.htm");
    EXPECT_EQ (help.GetTopicUrl ("Other"), "https://example.com/");
    EXPECT_EQ (help.GetTopicUrl ("Hidden"), std::nullopt);

    const auto texts = [&] (std::string_view page, unsigned flags)
    {
        const CmUrlHelp::MenuTexts menu = help.GetMenuTexts (page, "MISC_PROGRAM", flags);
        return menu.page + '|' + menu.program;
    };
    EXPECT_EQ (texts ("STDPAGE_ACTION", CmUrlHelp::IsPage | CmUrlHelp::ShowsKey),
               "Help on this page...\tF1|Help on program...");
    // Neither topic is listed, so both lead to the default address, and a second entry for the
    // page would open the same.
    EXPECT_EQ (texts ("Other", 0), "|Help on program...") << "the same page";

    // The language counts while the index is loaded: the German address remains after the switch
    // back to English. An empty German entry falls back to the general one.
    CuSetLanguage (CuGerman);
    EXPECT_TRUE (help.LoadIndex (path));
    CuSetLanguage (CuEnglish);
    EXPECT_EQ (help.GetTopicUrl ("STDPAGE_ACTION"), "file://C:\\job\\hilfe.htm");
    EXPECT_EQ (help.GetTopicUrl ("STDPAGE_LOG"), "https://example.com/log") << "not translated yet";
}
