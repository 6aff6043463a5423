// What scripts ask for reaches their host as it expects it, and the answers come back as scripts know them.
#include "messages.h"
#include "platform/files/files.h"
#include "platform/users/accounts.h"
#include "script/builtins/dialogs/ControlFlags.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSList.h"
#include "windowsHost.h"

#include <gtest/gtest.h>

namespace
{
// Notes what it is asked, and answers what the test has said before.
struct Host : WindowsHost
{
    std::string asked;
    int answer = 1;
    std::vector<int> chosen;

    template <class... Values>
    void Note (const Values&... values)
    {
        ((asked += (asked.empty () ? "" : " ") + Text (values)), ...);
    }
    static std::string Text (std::string_view value) { return "'" + std::string (value) + "'"; }
    static std::string Text (const std::string& value) { return Text (std::string_view (value)); }
    static std::string Text (const char* value) { return Text (std::string_view (value)); }
    static std::string Text (const OptionalText& value) { return value ? Text (*value) : "-"; }
    template <std::integral Value>
    static std::string Text (Value value)
    {
        return std::to_string (value);
    }

    std::optional<int> ShowMessage (const Message& message) override
    {
        Note (message.text, message.title, message.flags, message.buttons, message.dontShowResult);
        return answer;
    }
    bool DontShowDlg (std::string_view title, std::string_view entries) override
    {
        Note (title, entries);
        return true;
    }
    std::optional<bool> FileDlg (const FileChoice& choice, CwSList&) override
    {
        Note (choice.open, choice.flags);
        return true;
    }
    bool ListDlg (const CwSList&, const ListChoice& choice, CwSList& result) override
    {
        Note (choice.options, choice.minSelect, choice.registryKey);
        for (const int number : chosen)
            result.Add (CwSValue::Integer (number));
        return true;
    }
    std::optional<bool> TreeDlg (const CwSTable&, const ListChoice& choice, CwSList& result) override
    {
        Note (choice.options, choice.minSelect, choice.descriptionLines);
        for (const int number : chosen)
            result.Add (CwSValue::Integer (number));
        return answer == 1;
    }
    std::optional<bool> TreeListDlg (CwSTreeListDlgArgs& arguments) override
    {
        if (arguments.values)
            Note (arguments.values->Values ()[0].GetString ());
        return true;
    }
    std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments) override
    {
        Note (arguments.sid == platform::currentAccount ().sid ? "own" : arguments.sid);
        return true;
    }
    bool OsLangDlg (CwSOsLangDlgArgs& arguments) override
    {
        Note (static_cast<int> (arguments.mode), arguments.architecture, arguments.systems.size ());
        return true;
    }
    bool ExplorerDlg (CwSExplorerDlgArgs& arguments) override
    {
        Note (arguments.flags);
        return true;
    }
    std::optional<bool> DataDlg (CwSDataDlgArgs& arguments) override
    {
        Note (arguments.options, arguments.useTemplateFile, arguments.templates ? arguments.templates->Count () : 0,
              arguments.buttons ? arguments.buttons->ok[1] : "-");
        arguments.pressed = 2;
        return true;
    }
    bool ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion) override
    {
        Note (title, showBar, cancelQuestion);
        return true;
    }
    bool ProgressDlgBar (int position, int minimum, int maximum) override
    {
        Note (position, minimum, maximum);
        return true;
    }
    bool ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay) override
    {
        Note (file, delay);
        return true;
    }
};

struct Case
{
    const char* call;
    const char* asked;
    const char* result; // null: none
    int answer = 1;
    std::vector<int> chosen = {};
};

// What a script gets back, as a text for people.
std::string callWith (Host& host, const Case& test)
{
    const std::string call = test.call;
    platform::replaceFile ({"C:\\main.qtz"},
                           "Function Main () As String\n"
                           "  Table [4] Of String t\n"
                           "  Tree tr\n"
                           "  Map String To String ms\n"
                           "  ms[\"a\\b\"] = \"x|y\"\n"
                           "  Struct ccDialogButtons u\n"
                           "  u.arsOk[2] = \"Later\"\n"
                           "  List Of Struct ccTreeResult lu\n"
                           "  Struct ccTreeResult uTree\n"
                           "  uTree.iCount = 4\n"
                           "  uTree.sText = \"a|b\"\n"
                           "  lu.Add (uTree)\n"
                           "  Struct ccUserSpec uNobody\n" +
                               (test.result ? "  Return (" + call + ")" : call + "  Return (\"\")") +
                               "\nEndFunction\n");
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    CwSValue result;
    if (!engine.LoadScriptFile ("C:\\main.qtz", program) ||
        !engine.RunFunction (program, *engine.ParseFuncCall ("Main ()"), &result))
        return takeMessages ();
    return std::string (result.GetString ());
}

TEST (DialogFunctions, talkToTheirHost)
{
    const Case cases[] = {
        {"MsgBox (\"Hi\")", "'Hi' 'Velantis' 0 '' 1000", "1"},
        {"MsgBox (\"\", \"T\", 4, 5)", "'' 'T' 4 '' 1000", "-1", 32000},
        {"MsgBox (\"\", \"T\", 4)", "'' 'T' 4 '' 1000", "32000", 32000},
        {"MsgBox (\"\", \"T\", 0, 0, \"\", { \"a|b\", \"c\" })", "'' 'T' 0 'a\\|b|c' 1000", "1", 0},
        {"FileDlg (True)", "1 69636", nullptr},
        {"FileDlg (False)", "0 67590", nullptr},
        {"FileDlg (False, , , , 0)", "0 0", nullptr},
        {"ListDlg ({ \"a\" })", "3 1 -", "1|2", 1, {1, 2}},
        {"ListDlg ({ \"a\" }, , , 7, , 0, \"\")", "3 0 ''", ""},
        {"TreeDlg (t)", "4 0 3", "5", 1, {5}},
        {"TreeDlg (t, , , 3)", "4 0 3", "-1"},
        {"TreeDlg (t)", "4 0 3", "0", 0},
        {"TreeMultiDlg (t)", "20 1 3", "-1"},
        {"TreeListDlg (t, luValues := lu)", "'4|0|a\\|b'", nullptr},
        {"OsLangDlg (1, , , { 305419896, 5, 10, 11 })", "0 5 2", nullptr},
        {"OsLangDlg (3, , , { 305419896, 5 })", "2 -1 2", nullptr},
        {"ProcessDlg ({ \"Editor\", \"vi\", \"4\", \"\" })", "''", "True"},
        {"ProcessDlg ({ \"Editor\", \"vi\", \"4\", \"\" }, uUser := uNobody)", "'own'", "True"},
        {"ExplorerDlg (tr)", "2048", nullptr},
        {"DataDlg (\"a.cfg\", \"Data\", , , , 2816)", "3584 0 0 '-'", "True"},
        {"DataDlg (\"a.cfg\", \"Data\", , , , 1024, , ms)", "0 1 0 '-'", "True"},
        {"DataDlg (\"a.cfg\", \"Data\", , , , 0, , ms)", "0 0 1 '-'", "True"},
        {"DataDlgEx (\"a.cfg\", \"Data\", uButtons := u)", "0 0 0 'Later'", "2"},
        {"ProgressDlgShow ()", "'' 0 -", nullptr},
        {"ProgressDlgHide ()", "- 0 -", nullptr},
        {"ProgressDlgBar (50)", "50 -1 -1", nullptr},
        {"ProgressDlgStreamFileEx ()", "'' 1000", nullptr},
        {"DontshowDlg (ms)", "'' 'a\\\\b|x\\|y'", nullptr},
    };
    for (const Case& test : cases)
    {
        SCOPED_TRACE (test.call);
        Host host;
        host.answer = test.answer;
        host.chosen = test.chosen;
        EXPECT_EQ (callWith (host, test), test.result ? test.result : "");
        EXPECT_EQ (host.asked, test.asked);
    }
}

TEST (ControlFlags, haveTheNumbersOfTheControls)
{
    EXPECT_EQ (CnvListFlags (0xFF), 3u);
    EXPECT_EQ (CnvTableInputFlags (0x8'0008'008E), 0x4'0004'0047u);
    EXPECT_EQ (CnvTreeFlags (0x8'6070'007B), 0x4'3038'003Fu);
    EXPECT_EQ (CnvExplorerFlags (0x10'8002'0008), 0x8'4001'0004u);
}
}
