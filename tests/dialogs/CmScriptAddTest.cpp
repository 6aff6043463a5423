#include "dialogs/CmScriptAdd.h"
#include "dialogs/runDialog.h"
#include "driver/UiDriver.h"
#include "files/CuFileB.h"
#include "files/CuReplaceFile.h"
#include "messages.h"
#include "patience.h"
#include "platform/desktop/guiThread.h"
#include "platform/files/files.h"
#include "platform/programs/process.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/fonts.h"
#include "platform/ui/windows.h"
#include "script/builtins/common.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSTable.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/texts/CmStyleList.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QFontInfo>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <stdexcept>
#include <thread>

namespace
{
using testing::HasSubstr;

std::vector<std::int64_t> numbers (const CwSList& list)
{
    std::vector<std::int64_t> result;
    for (const CwSValue& value : list.Values ())
        result.push_back (value.GetInteger ());
    return result;
}

struct Fruit : CwSMultiSz
{
    Fruit ()
    {
        for (const char* const name : {"pear", "apple", "fig"})
            AddString (name);
    }
};

void press (UiWindow& window, const char* button)
{
    window.press (button);
}

TEST (ListDlg, givesTheNumbersOfWhatIsTicked)
{
    const UiDriver user;
    CmScriptAdd host ({});
    CwSList result, marked;
    marked.Add (CwSValue::Integer (3));

    user.expect ("Fruit",
                 [&] (UiWindow& window)
                 {
                     auto* const list = window.find<UiReportList> ();
                     EXPECT_EQ (list->root ()->text (), "apple") << "sorted";
                     EXPECT_TRUE (list->isChecked (*list->root (1)));
                     window.key (Qt::Key_Home);
                     window.key (Qt::Key_Space);
                     press (window, "Ok");
                 });
    ASSERT_TRUE (host.ListDlg (Fruit (), {.title = "Fruit", .options = 3, .selected = &marked}, result));
    EXPECT_EQ (numbers (result), (std::vector<std::int64_t> {2, 3}));

    // Too few: the dialog says so and stays.
    user.expect ("Fruit",
                 [&] (UiWindow& window)
                 {
                     user.expect ("Velantis",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("Please select at least 2 entries from the list."));
                                      press (box, "Ok");
                                  });
                     window.key (Qt::Key_Space);
                     press (window, "Ok");
                     window.key (Qt::Key_Escape);
                 });
    ASSERT_TRUE (host.ListDlg (Fruit (), {.title = "Fruit", .options = 1, .minSelect = 2}, result));
    EXPECT_EQ (result.GetCount (), 0);

    // Nobody can tick more than there are. -1 stands for all.
    CwSList all;
    all.Add (CwSValue::Integer (-1));
    user.expect ("Fruit", [] (UiWindow& window) { press (window, "Ok"); });
    ASSERT_TRUE (host.ListDlg (Fruit (), {.title = "Fruit", .options = 1, .minSelect = 9, .selected = &all}, result));
    EXPECT_EQ (result.GetCount (), 3);

    user.expect ("Fruit", [] (UiWindow& window) { window.widget ()->close (); });
    ASSERT_TRUE (host.ListDlg (Fruit (), {.title = "Fruit"}, result));
}

TEST (TableDlg, sortsNumbersAsNumbersAndRemembersIt)
{
    const UiDriver user;
    CmScriptAdd host ({});
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 2));
    table.SetColumnTitle (1, "Size");
    table.SetColumnType (1, static_cast<std::int64_t> (CwSType::Integer));
    for (const char* const size : {"10", "none", "9"})
        table.AddRow (std::array {CwSValue::String ("disk"), CwSValue::String (size)});

    const auto order = [] (UiWindow& window)
    {
        const auto* const list = window.find<UiReportList> ();
        return list->root (0)->text (1) + " " + list->root (1)->text (1) + " " + list->root (2)->text (1);
    };
    const CwSWindows::ListChoice choice {.title = "Disks", .options = 2, .registryKey = "HKCU\\Software\\Disks"};
    CwSList result;
    user.expect ("Disks",
                 [&] (UiWindow& window)
                 {
                     EXPECT_EQ (order (window), "9 10 none") << "where the first column is the same";
                     window.find<UiReportList> ()->headerClicked (1);
                     EXPECT_EQ (order (window), "9 10 none");
                     window.find<UiReportList> ()->headerClicked (1);
                     EXPECT_EQ (order (window), "10 9 none");
                     window.widget ()->resize (700, 500);
                     window.key (Qt::Key_Home);
                     window.key (Qt::Key_Return);
                 });
    ASSERT_TRUE (host.TableDlg (table, choice, result));
    EXPECT_EQ (numbers (result), std::vector<std::int64_t> {1});
    user.expect ("Disks",
                 [&] (UiWindow& window)
                 {
                     EXPECT_EQ (order (window), "9 10 none");
                     EXPECT_EQ (window.widget ()->size (), QSize (700, 500));
                     window.key (Qt::Key_Escape);
                 });
    ASSERT_TRUE (host.TableDlg (table, choice, result));
}

TEST (TableDlg, copesWithAHundredThousandRows)
{
    const UiDriver user;
    CmScriptAdd host ({});
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 5));
    for (int row = 0; row < 100'000; ++row)
        table.AddRow (std::vector (5, CwSValue::String (std::to_string (row * 7919 % 100'003))));
    CwSList result;
    user.expect ("Rows",
                 [] (UiWindow& window)
                 {
                     EXPECT_TRUE (worksWithin (100, [&] { window.find<UiReportList> ()->headerClicked (1); }));
                     EXPECT_TRUE (worksWithin (50, [&] { window.key (Qt::Key_9); }));
                     EXPECT_EQ (window.find<UiReportList> ()->current ()->text (), "9");
                     window.key (Qt::Key_Escape);
                 });
    EXPECT_TRUE (worksWithin (200, [&] { host.TableDlg (table, {.title = "Rows", .options = 2}, result); }));
}

// Faces that scripts name are often not to be had here, and a font without a height has the usual one.
TEST (FontDlg, beginsWithTheFontThatIsShownForTheScripts)
{
    const UiDriver user;
    CmScriptAdd host ({});
    for (const char* const face : {"Courier New", "Of another machine"})
    {
        CwSFontDlgArgs arguments {.start = CwSFontDlgArgs::Font {.face = face}};
        user.expect ("Choose a font", [] (UiWindow& window) { press (window, "Ok"); });
        ASSERT_EQ (host.FontDlg (arguments), true);
        EXPECT_EQ (arguments.chosen.face, QFontInfo (platform::fontFrom ({face})).family ().toStdString ());
        EXPECT_EQ (CwSFontDlgArgs::PointsOf (arguments.chosen.height), 10);
    }
}

// The first row belongs to the text above the table.
TEST (TableInputDlg, givesTheTableBack)
{
    const UiDriver user;
    CmScriptAdd host ({});
    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText ("[Disk]\nName\n[Data|Name]\nConfig=Col1\nType=Text\n"));
    CwSTable table (CwSTypeDesc::InitTable (CwSType::String, 1));
    for (const char* const text : {"label", "a", "b"})
        table.AddRow (std::array {CwSValue::String (text)});
    CwSValue result;
    CwSTableInputDlgArgs arguments {.result = result,
                                    .table = table,
                                    .definition = definition,
                                    .section = "Disk",
                                    .title = "Disks",
                                    .minimum = 2,
                                    .maximum = 2,
                                    .label = "Group:"};
    const auto texts = [&]
    {
        std::string all;
        for (const CwSValue& cell : result.Get<CwSTable> ().Cells ())
            all += std::string (cell.GetString ()) + ' ';
        return all;
    };
    user.expect ("Disks",
                 [] (UiWindow& window)
                 {
                     window.key (Qt::Key_A, Qt::ControlModifier);
                     window.type ("new");
                     press (window, "Ok");
                 });
    ASSERT_TRUE (host.TableInputDlg (arguments));
    EXPECT_EQ (texts (), "new a b ");
    user.expect ("Disks", [] (UiWindow& window) { window.key (Qt::Key_Escape); });
    ASSERT_TRUE (host.TableInputDlg (arguments));
    EXPECT_EQ (texts (), "");

    // With a menu the rows are given, and it sets their values.
    CwSList menu;
    for (const char* const choice : {"Keep", "Erase"})
        menu.Add (CwSMakeStruct ("ccMenuLine",
                                 {CwSValue::String (choice), CwSValue::String (choice), CwSValue::Integer (0)}));
    CwSTableStateDlgArgs state {arguments, menu, 0};
    user.expect ("Disks",
                 [&] (UiWindow& window)
                 {
                     window.choose ("b");
                     user.expectMenu ("Erase");
                     press (window, "Action");
                     press (window, "Ok");
                 });
    ASSERT_TRUE (host.TableStateDlg (state));
    EXPECT_EQ (texts (), "label a Erase ");

    // The user sees texts, also of numbers. One that is none is 0.
    CwSTable numbers (CwSTypeDesc::InitTable (CwSType::Integer, 1));
    for (const int number : {7, 1, 2})
        numbers.AddRow (std::array {CwSValue::Integer (number)});
    CwSTableInputDlgArgs ofNumbers {.result = result,
                                    .table = numbers,
                                    .definition = definition,
                                    .title = "Sizes",
                                    .maximum = 9,
                                    .label = "All:"};
    CwSTableStateDlgArgs sizes {ofNumbers, menu, 0};
    user.expect ("Sizes",
                 [&] (UiWindow& window)
                 {
                     window.choose ("1");
                     user.expectMenu ("Keep");
                     press (window, "Action");
                     press (window, "Ok");
                 });
    ASSERT_TRUE (host.TableStateDlg (sizes));
    EXPECT_EQ (result.Get<CwSTable> ().PlainString (" ", ","), "7 0 2");
}

TEST (ProcessDlg, waitsUntilAllHaveEnded)
{
    const UiDriver user;
    CmScriptAdd host ({});
    CwSTable programs (CwSTypeDesc::InitTable (CwSType::String, 4));
    const auto add = [&] (std::string_view file, const char* kind)
    {
        programs.AddRow (std::array {CwSValue::String ("Editor"), CwSValue::String (file), CwSValue::String (kind),
                                     CwSValue::String ("")});
    };
    CwSProcessDlgArgs arguments {.programs = programs, .title = "Wait", .secondsText = "{*} left"};
    EXPECT_EQ (host.ProcessDlg (arguments), true) << "nothing to wait for";

    add ("no such program", "4");
    EXPECT_EQ (host.ProcessDlg (arguments), true) << "not shown";

    // Others may have programs of the usual names running.
    ASSERT_TRUE (platform::createDirectory ({"C:\\bin"}));
    std::filesystem::copy_file ("/bin/sleep", std::filesystem::path (std::getenv ("VELANTIS_HOME")) /
                                                  "drive_c/bin/velantis-sleeper");
    auto sleeper = platform::Process::start ({.program = "C:\\bin\\velantis-sleeper", .arguments = {"60"}});
    ASSERT_TRUE (sleeper);
    add ("velantis-sleeper", "4");
    arguments.timeout = 50;
    user.expect ("Wait",
                 [&] (UiWindow& window)
                 {
                     EXPECT_TRUE (window.shows ("50 left"));
                     window.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (host.ProcessDlg (arguments), false);
    arguments.flags = 1; // no Cancel
    user.expect ("Wait",
                 [&] (UiWindow& window)
                 {
                     window.key (Qt::Key_Escape);
                     window.widget ()->close (); // some desktops show a close box all the same
                     EXPECT_TRUE (window.isOpen ());
                     sleeper->end ();
                 });
    EXPECT_EQ (host.ProcessDlg (arguments), true);

    add ("velantis-sleeper", "four");
    EXPECT_FALSE (host.ProcessDlg (arguments));
    EXPECT_THAT (takeMessages (), HasSubstr ("Invalid value in table line 3."));
}

TEST (Scripts, getWhatPeopleAnswer)
{
    const UiDriver user;
    constexpr char message[] = "RETURN (\"\" & MsgBox (\"Which?\", \"Question\", 0, 0, \"\", { \"One\", \"Two\" }, "
                               "\"HKCU\\Software\\Asked\", 6))";
    user.expect ("Question",
                 [] (UiWindow& box)
                 {
                     press (box, "Don't show this message again");
                     press (box, "Two");
                 });
    EXPECT_EQ (runDialog (message), "2");
    EXPECT_EQ (runDialog (message), "7") << "what it has asked for instead";

    ASSERT_TRUE (platform::replaceFile ({"C:\\old.txt"}, "x"));
    user.expect ("Save as",
                 [&] (UiWindow& window)
                 {
                     user.expect ("Save as", [] (UiWindow& question) { press (question, "Yes"); });
                     press (window, "Save");
                 });
    EXPECT_EQ (runDialog ("RETURN (\"\" & FileDlg (False, \"C:\\old.txt\"))"), "C:\\\\old.txt");

    ASSERT_TRUE (CuRegSetStr ("HKCU\\Software\\Colours", "Sky", "blue"));
    user.expect ("Registry Selection", [] (UiWindow& window) { press (window, "Ok"); });
    EXPECT_EQ (runDialog ("RETURN (\"\" & RegDlg (2, \"\", \"\", \"HKCU\\Software\\Colours\", \"Sky\"))"),
               "HKEY_CURRENT_USER\\\\Software\\\\Colours|Sky");
}

// A window that tells how far the script is may stand above the log or the background, not below.
TEST (ProgressWindows, keepTheirOrder)
{
    const UiDriver user;
    CmScriptAdd host ({});
    EXPECT_TRUE (host.BackgroundDlgHide ());
    ASSERT_TRUE (host.BackgroundDlgShow ({}));
    ASSERT_TRUE (host.ProgressDlgShowEx ("Log", {}, 1, 0, 0));
    ASSERT_TRUE (host.ProgressDlgShow ("Step", true, std::nullopt));
    EXPECT_EQ (host.GetHostWnd (), host.GetProgressWnd (-1));
    EXPECT_GE (UiDriver::window ("Step").widget ()->y (), UiDriver::window ("Log").widget ()->geometry ().bottom ());

    const auto fails = [] (bool answer, const char* message)
    {
        EXPECT_FALSE (answer);
        EXPECT_THAT (takeMessages (), HasSubstr (message));
    };
    fails (host.ProgressDlgShowEx ("Log", {}, 1, 0, 0), "cannot be closed while regular WorkingDlg");
    fails (host.ProgressDlgWaitEx (), "cannot be closed while regular WorkingDlg");
    fails (host.BackgroundDlgShow ({}), "BackgroundDlg cannot be displayed while a WorkingDlg is open.");
    fails (host.BackgroundDlgHide (), "BackgroundDlg cannot be closed while a WorkingDlg is open.");
    ASSERT_TRUE (host.CloseAllDialogs ());
    EXPECT_EQ (UiDriver::openWindows (), std::vector<std::string> ());

    ASSERT_TRUE (host.ProgressDlgShow ("Step", true, std::nullopt));
    fails (host.ProgressDlgShowEx ("Log", {}, 1, 0, 0), "cannot be displayed while regular WorkingDlg");
    fails (host.ProgressDlgStreamFileEx ("C:\\a.log", 1000), "has not yet been opened");
}

TEST (ProgressWindows, followATextFile)
{
    const UiDriver user;
    CmScriptAdd host ({});
    ASSERT_TRUE (host.ProgressDlgShowEx ("Log", {}, 1, 0, 0));
    const auto last = []
    {
        const auto* const lines = UiDriver::window ("Log").find<CmStyleList> ();
        return lines->Count () == 0 ? "" : lines->LineText (lines->Count () - 1);
    };
    const auto write = [] (std::string_view text, CuFileBOpenArgs::Mode mode)
    {
        CuFileB file;
        EXPECT_TRUE (file.Open ("C:\\a.log", mode) && file.Write (text));
    };
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ("C:\\a.log", 0)) << takeMessages ();
    host.OnStatementDone ();
    EXPECT_EQ (last (), "") << "not there yet";
    write ("a\n", CuFileBOpenArgs::Create);
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ({}, 0));
    EXPECT_EQ (last (), "a") << "a short one too";

    write ("one\r\ntwo\xC3\xA4\nthr", CuFileBOpenArgs::Create);
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ("C:\\a.log", 0));
    host.OnStatementDone ();
    EXPECT_EQ (last (), "twoä");
    write ("ee", CuFileBOpenArgs::Append);
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ({}, 0));
    EXPECT_EQ (last (), "three");

    ASSERT_TRUE (host.ProgressDlgStreamFileEx ("C:\\a.log", 0));
    host.OnStatementDone ();
    ASSERT_TRUE (CuFile::ReplaceContent ("C:\\a.log", "new", platform::Flush::Never));
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ({}, 0));
    EXPECT_THAT (last (), HasSubstr ("12218")) << "another one has taken its place, which is shorter";

    // Nobody can read that fast, and the windows would stand still.
    std::string flood;
    for (int i = 0; i < 3000; ++i)
        flood.append (999, 'x') += '\n';
    write (flood + "end\n", CuFileBOpenArgs::Create);
    const int before = UiDriver::window ("Log").find<CmStyleList> ()->Count ();
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ("C:\\a.log", 0));
    ASSERT_TRUE (host.ProgressDlgStreamFileEx ({}, 0));
    EXPECT_EQ (last (), "end");
    const auto* const lines = UiDriver::window ("Log").find<CmStyleList> ();
    EXPECT_EQ (lines->LineText (before), "(... 1951428 bytes are in the file only ...)");
}

// The windows live while a function takes its time, and both its answer and its messages come back.
TEST (LongFunctions, leaveTheWindowsAlive)
{
    const UiDriver user;
    CmScriptAdd host ({.threads = CmScriptAdd::Threads::Always});
    CwScript engine (CwScript::Globals::Lasting, &host);
    CwSProgram program;
    ASSERT_TRUE (engine.PrepareProgram (program));

    static std::atomic<bool> isServed;
    isServed = false;
    const CwSFuncDef record {"Long",
                             "I",
                             "Vo",
                             "",
                             [] (CwSCall& call)
                             {
                                 while (!isServed)
                                     std::this_thread::yield ();
                                 call.result.SetInteger (platform::isGuiThread ());
                                 return CuFail (5, "from the worker");
                             },
                             CwSFuncDef::LongRunning};
    CwSValue result;
    CwSCall call {&engine, nullptr, nullptr, 0, false, result};
    platform::postGui ([] { isServed = true; });
    EXPECT_FALSE (host.CallFunction (record, call));
    EXPECT_EQ (result.GetInteger (), 0);
    EXPECT_THAT (takeMessages (), HasSubstr ("from the worker"));

    // What an event throws waits for the end of the function.
    isServed = false;
    platform::postGui (
        []
        {
            platform::postGui ([] { isServed = true; });
            throw std::runtime_error ("event");
        });
    EXPECT_THROW (host.CallFunction (record, call), std::runtime_error);
    EXPECT_TRUE (isServed);

    // A script without a window may have an icon, whose menu the user opens.
    CwScriptAdd front;
    front.hasTrayIcon = true;
    CmScriptAdd behind ({.front = &front});
    isServed = false;
    platform::postGui ([] { isServed = true; });
    EXPECT_FALSE (behind.CallFunction (record, call));
    EXPECT_EQ (result.GetInteger (), 0);
}

#ifndef VELANTIS_SANITIZED // the sanitizers keep what has been given back
// A progress window may be open while thousands of files are read.
TEST (LongFunctions, takeTheMemoryOfFormerTexts)
{
    const UiDriver user;
    CmScriptAdd host ({.threads = CmScriptAdd::Threads::Always});
    static std::atomic<bool> isServed;
    const CwSFuncDef record {"Read",
                             "S",
                             "Vo",
                             "",
                             [] (CwSCall& call)
                             {
                                 while (!isServed)
                                     std::this_thread::yield ();
                                 call.result.SetString (std::string (50, 'x'));
                                 return true;
                             },
                             CwSFuncDef::LongRunning};
    std::set<const char*> places;
    for (int i = 0; i < 50; ++i)
        for (std::array<CwSValue, 2> results; CwSValue& result : results)
        {
            CwSCall call {nullptr, nullptr, nullptr, 0, false, result};
            isServed = false;
            platform::postGui (
                []
                {
                    CwSValue::String (std::string (50, 'y')); // windows need texts too
                    isServed = true;
                });
            ASSERT_TRUE (host.CallFunction (record, call));
            places.insert (result.GetString ().data ());
        }
    EXPECT_LT (places.size (), 5u);
}
#endif

// A report of the worker comes up above the question that the user is just reading.
TEST (LongFunctions, reportWhileTheUserIsAsked)
{
    const UiDriver user;
    CmScriptAdd host ({});
    ASSERT_TRUE (host.ProgressDlgShow ("Copy", true, "Really stop?"));
    user.expect ("Velantis", [] (UiWindow& question) { question.press ("No"); });
    UiDriver::window ("Copy").press ("Cancel");
    EXPECT_EQ (host.ProgressDlgCancel (), false);
    static std::atomic<bool> isAsking;
    isAsking = false;
    CuMsgSink::SetDisplay (CuMsgKind::Error, true);
    CuMsgSink::SetDisplayCallback (CwMsgBox::ShowReport);
    const CwSFuncDef record {"Copy",
                             "I",
                             "Vo",
                             "",
                             [] (CwSCall&)
                             {
                                 while (!isAsking)
                                     std::this_thread::yield ();
                                 CuThreadContext::Get ().message.Assign ("One file is missing.");
                                 CuMsgSink::Report (0, CuMsgKind::Error, 0, 0);
                                 return true;
                             },
                             CwSFuncDef::LongRunning};
    user.expect ("Velantis",
                 [&] (UiWindow& question)
                 {
                     user.expect (" 0.0.0 - Error:",
                                  [] (UiWindow& report)
                                  {
                                      EXPECT_TRUE (report.shows ("One file is missing."));
                                      report.press ("Ok");
                                  });
                     isAsking = true;
                     question.wait (300);
                     question.press ("Yes");
                 });
    platform::postGui ([] { UiDriver::window ("Copy").press ("Cancel"); });
    CwSValue result;
    CwSCall call {nullptr, nullptr, nullptr, 0, false, result};
    EXPECT_TRUE (host.CallFunction (record, call));
    EXPECT_EQ (host.ProgressDlgCancel (), true);
    CuMsgSink::SetDisplayCallback (nullptr);
}
}
