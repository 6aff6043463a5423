#include "dialogs/runDialog.h"
#include "driver/UiDriver.h"
#include "files/CuFile.h"
#include "messages.h"
#include "places.h"
#include "platform/files/drives.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/windows.h"
#include "script/engine/CwScriptAdd.h"
#include "settings/CuCrypt.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "ui/windows/CuDataDialog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>

namespace
{
using testing::HasSubstr;

std::string example (std::string_view name)
{
    return platform::programPath (VELANTIS_TESTS "/forms/definition") + "\\" + std::string (name);
}

std::string valueOf (const CuDataVarList& values, std::string_view name)
{
    return values.Get (name).value_or (CwDataVar {.value = "(none)", .extended = {}}).value;
}

TEST (ScriptDataDlg, opensAgainFromWhatAHandlerHasPacked)
{
    UiDriver user;
    platform::replaceFile ({"C:\\packed.cfg"}, R"([Data]
Title=Packed
V
[Data|V]
Type=Text
Config=V
[Handler|All@]
Function DataOnInit_V ()
  DataSetGlobal ("form", DataCurrentDataCfg ())
EndFunction
)");
    for (int i = 0; i < 3; ++i)
        user.expect ("Packed", [] (UiWindow& form) { form.press ("OK"); });
    EXPECT_EQ (runDialog (R"(SetDataVar ("V", "v")
        DataDlg ("C:\packed.cfg", "Data")
        STRING form = GetDataGlobal ("form")
        RETURN ("" & DataDlgEx (form, "Data") & DataDlg (form, "Data")))"),
               "1True");
}

// What an administrator does with it: fills it in, is told what is wrong, and mends that.
TEST (ScriptDataDlg, givesBackWhatWasEntered)
{
    UiDriver user;
    CuDataVarList values;
    values.Set ("Name", {.value = "srv01", .extended = {}});
    CuDataRequest request {.values = values, .file = example ("server.cfg"), .section = "Data"};

    user.expect ("Server",
                 [&] (UiWindow& form)
                 {
                     EXPECT_TRUE (form.shows ("Roles:"));
                     form.press ("Use a proxy");
                     form.choose ("Safe");
                     user.expect ("Velantis",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("Port 22 is taken."));
                                      box.press ("Ok");
                                  });
                     form.key (Qt::Key_P, Qt::AltModifier);
                     form.type ("22");
                     form.press ("OK");
                     form.type ("8080"); // the focus is where the fault is, and its text is selected
                     form.press ("OK");
                 });
    const CuDataAnswer answer = CuDataDialog::Run (request);
    EXPECT_EQ (answer.code, UiDialog::Ok) << takeMessages ();
    EXPECT_EQ (answer.button, 1);
    EXPECT_EQ (valueOf (values, "Name"), "SRV01");
    EXPECT_EQ (valueOf (values, "Port"), "8080");
    EXPECT_EQ (valueOf (values, "Mode"), "s");
    EXPECT_EQ (valueOf (values, "UseProxy"), "Y");
}

// Scripts store what they get.
TEST (ScriptDataDlg, enciphersPasswordsThatWereConfirmed)
{
    UiDriver user;
    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText ("[Data]\nTitle=Login\nV\n[Data|V]\nType=Password\nConfig=V\n"));
    CuDataVarList values;
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data"};
    user.expect ("Login",
                 [&user] (UiWindow& form)
                 {
                     const auto enter = [&form] (const char* again)
                     {
                         form.type ("secret");
                         form.key (Qt::Key_Tab);
                         form.type (again);
                         form.press ("OK");
                     };
                     user.expect ("Velantis", [] (UiWindow& box) { box.press ("Ok"); });
                     enter ("secert");
                     enter ("secret");
                 });
    EXPECT_EQ (CuDataDialog::Run (request).code, UiDialog::Ok) << takeMessages ();
    EXPECT_EQ (CuCrypt::DecryptString (valueOf (values, "V"), CuBuiltinKey (CuKey::Account)), "secret");
}

TEST (ScriptDataDlg, startsWithTheHandlersForTheStart)
{
    UiDriver user;
    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText (R"([Data]
Title=Form
Required=N
Nodes
Heard
[Data|Nodes]
Type=ColumnTree
Config=Nodes
Columns=Name
[Data|Heard]
Type=Text
Config=Heard
[Handler|All@]
Function Hear (sWhat As String)
  Struct ccDataVar uHeard = DataGetValue ("Heard")
  DataSetValue ("Heard", uHeard.sValue & sWhat & " ")
EndFunction
Function DataOnInit_Nodes ()
  Hear ("start")
EndFunction
Function DataOnColumnTreeEvent_Nodes (uData As Struct DataColumnTreeEvent) As String
  Hear (uData.iEvent)
  Return ("")
EndFunction
)",
                                      "form.cfg"));
    CuDataVarList values;
    values.Set ("Nodes", {.value = R"({N"one"{}{}})", .extended = {}});
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data"};
    user.expect ("Form", [] (UiWindow& form) { form.press ("OK"); });
    EXPECT_EQ (CuDataDialog::Run (request).code, UiDialog::Ok) << takeMessages ();
    EXPECT_EQ (valueOf (values, "Heard"), "start 8 7 10 ") << "the focus has come to the tree before";
}

TEST (ScriptDataDlg, changesNothingWhenCancelled)
{
    UiDriver user;
    CuDataVarList values;
    CuDataRequest request {.values = values, .file = example ("server.cfg"), .section = "Data"};
    user.expect ("Server",
                 [] (UiWindow& form)
                 {
                     form.type ("x");
                     form.key (Qt::Key_Escape);
                 });
    const CuDataAnswer answer = CuDataDialog::Run (request);
    EXPECT_EQ (answer.code, UiDialog::Cancel);
    EXPECT_EQ (answer.button, -1);
    EXPECT_EQ (values.Count (), 0u);
}

constexpr char oneField[] = "[Data]\nTitle=One\nRequired=N\nV\n[Data|V]\nType=Text\nConfig=V\nTitle=&Value\n";

// Buttons of the script, and a dialog that cannot be left without an answer.
TEST (ScriptDataDlg, hasTheButtonsOfItsCaller)
{
    UiDriver user;
    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText (oneField));
    CuDataVarList values;
    const CuDataButtons buttons {.ok = {"Now", "Later"}, .cancel = {"Never"}};
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data", .buttons = &buttons};
    user.expect ("One", [] (UiWindow& form) { form.press ("Later"); });
    EXPECT_EQ (CuDataDialog::Run (request).button, 2);
    user.expect ("One", [] (UiWindow& form) { form.press ("Never"); });
    EXPECT_EQ (CuDataDialog::Run (request).button, -1);

    request.buttons = nullptr;
    request.options = CuDataRequest::NoCancel | CuDataRequest::NoEscape;
    user.expect ("One",
                 [] (UiWindow& form)
                 {
                     form.key (Qt::Key_Escape);
                     form.widget ()->close ();
                     EXPECT_TRUE (form.isOpen ());
                     form.press ("OK");
                 });
    EXPECT_EQ (CuDataDialog::Run (request).code, UiDialog::Ok);

    // Enter does not clear what has been typed.
    request.options = CuDataRequest::NoOk;
    user.expect ("One",
                 [] (UiWindow& form)
                 {
                     form.type ("x");
                     form.key (Qt::Key_Return);
                 });
    EXPECT_EQ (CuDataDialog::Run (request).button, 1);
    EXPECT_EQ (valueOf (values, "V"), "x");
}

struct FormWithHandlers
{
    explicit FormWithHandlers (std::string_view handlers)
    {
        EXPECT_TRUE (definition.OpenText ((std::string (oneField) += "[Handler|All@]\n") += handlers, "form.cfg"));
    }

    CwCfgFile definition;
    CuDataVarList values;
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data"};
};

// Each message would be followed by the next, and the form would stay.
TEST (ScriptDataDlg, holdsNobodyWhoseHandlersFail)
{
    FormWithHandlers one (R"(Function DataOnInit_V ()
  DataSetTimer (1)
EndFunction
Function DataOnTimer ()
  Throw ("timer", 1)
EndFunction
Function DataOnCancel () As Bool
  Throw ("cancel", 1)
  Return (True)
EndFunction
)");
    std::string told;
    CuMsgSink::SetDisplayAll (true);
    CuMsgSink::SetDisplayCallback (
        [&] (CuWindowId, std::string_view, std::string_view text, CuMsgKind)
        {
            told += text.find ("cancel") == std::string_view::npos ? "timer " : "cancel ";
            return true;
        });
    for (const unsigned options : {0u, CuDataRequest::NoCancel | CuDataRequest::NoEscape})
    {
        UiDriver user;
        user.expect ("One",
                     [&] (UiWindow& form)
                     {
                         constexpr std::string_view twice = "timer timer ";
                         for (int left = 500; left > 0 && told.size () < twice.size (); --left)
                             form.wait (10);
                         form.wait (50);
                         EXPECT_EQ (std::exchange (told, ""), twice);
                         form.key (Qt::Key_Escape);
                         EXPECT_TRUE (form.isOpen ());
                         form.key (Qt::Key_Escape);
                     });
        one.request.options = options;
        EXPECT_EQ (CuDataDialog::Run (one.request).code, UiDialog::Cancel);
        EXPECT_EQ (std::exchange (told, ""), "cancel cancel ");
    }
    CuMsgSink::SetDisplayCallback ({});
}

TEST (ScriptDataDlg, livesWhileAHandlerWorks)
{
    UiDriver user;
    FormWithHandlers one (R"(Function DataOnChange_V (uData As Struct DataChange)
  Dim u As Struct ccDataVar = DataGetValue ("V")
  If (u.sValue = "x") Sleep (3000) EndIf
EndFunction
)");
    user.expect ("One",
                 [&user] (UiWindow& form)
                 {
                     bool lives = false;
                     QTimer::singleShot (20, form.widget (), [&] { lives = true; });
                     QTimer clock;
                     const auto type = [&]
                     {
                         if (!platform::isBlocked (form.widget ())) // the work has only begun
                             return;
                         clock.stop ();
                         QWindow* const window = form.widget ()->windowHandle ();
                         QTest::keyClick (window, Qt::Key_Tab);
                         QTest::keyClick (window, Qt::Key_V, Qt::AltModifier); // leads back to the field
                         QTest::keyClick (window, Qt::Key_End);
                         QTest::keyClick (window, Qt::Key_Y);
                         user.expect ("Velantis",
                                      [] (UiWindow& question)
                                      {
                                          EXPECT_TRUE (question.shows ("still at work"));
                                          question.key (Qt::Key_Return); // waits on
                                      });
                         QTest::keyClick (window, Qt::Key_Escape);
                     };
                     QObject::connect (&clock, &QTimer::timeout, type);
                     clock.start (20);
                     form.type ("x");
                     EXPECT_TRUE (lives);
                     form.wait (20);
                     EXPECT_TRUE (form.isOpen ());
                     EXPECT_EQ (form.find<QLineEdit> ()->text ().toStdString (), "xy") << "comes afterwards";
                     form.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (CuDataDialog::Run (one.request).code, UiDialog::Cancel);
}

// With a screen reader, keys come as if the program had sent them, and buttons are pressed at any time.
TEST (ScriptDataDlg, checksWhatIsTypedWhileAHandlerWorks)
{
    UiDriver user;
    FormWithHandlers one (R"(Function DataOnChange_V (uData As Struct DataChange)
  Sleep (200)
EndFunction
Function DataOnFinish () As Bool
  Return (False)
EndFunction
)");
    user.expect ("One",
                 [] (UiWindow& form)
                 {
                     const auto type = [&]
                     {
                         for (const auto& [key, text] : {std::pair (Qt::Key_Y, u"Y"), std::pair (Qt::Key_Return, u"\r")})
                             QCoreApplication::postEvent (
                                 form.widget ()->windowHandle (),
                                 new QKeyEvent (QEvent::KeyPress, key, Qt::NoModifier, QString::fromUtf16 (text)));
                         form.find<QPushButton> ()->click ();
                     };
                     QTimer::singleShot (20, form.widget (), type);
                     form.type ("x");
                     form.wait (50);
                     EXPECT_EQ (form.find<QLineEdit> ()->text ().toStdString (), "xY");
                     EXPECT_TRUE (form.isOpen ());
                     form.key (Qt::Key_Escape);
                 });
    EXPECT_EQ (CuDataDialog::Run (one.request).code, UiDialog::Cancel);
}

// A handler ends the dialog; a window that is larger than before gives its room to the fields.
TEST (ScriptDataDlg, keepsItsPlaceAndSize)
{
    UiDriver user;
    std::string definition = oneField;
    definition += "Nullable=Y\n[Handler|a@]\n"
                  "Function DataOnChange_V (uData As Struct DataChange)\n"
                  "  If (uData.iFlags = DataValue)\n"
                  "    DataDialogAction (\"(ok3)\")\n"
                  "  EndIf\nEndFunction\n";
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\form.cfg", definition));
    CuDataVarList values;
    CuDataRequest request {.values = values, .file = "C:\\form.cfg", .section = "Data", .stateKey = ""};
    QSize size;
    int fieldWidth = 0;
    user.expect ("One",
                 [&] (UiWindow& form)
                 {
                     const int before = form.find<QLineEdit> ()->width ();
                     size = form.widget ()->size () + QSize (100, 50);
                     form.widget ()->resize (size);
                     form.wait (20);
                     fieldWidth = form.find<QLineEdit> ()->width ();
                     EXPECT_EQ (fieldWidth, before + 100);
                     form.type ("x");
                 });
    EXPECT_EQ (CuDataDialog::Run (request).button, 3);
    EXPECT_EQ (valueOf (values, "V"), "x");
    user.expect ("One",
                 [&] (UiWindow& form)
                 {
                     EXPECT_EQ (form.widget ()->size (), size);
                     EXPECT_EQ (form.find<QLineEdit> ()->width (), fieldWidth);
                     form.press ("Cancel");
                 });
    CuDataDialog::Run (request);
}

TEST (ScriptDataDlg, standsBesideItsPicture)
{
    UiDriver user;
    constexpr int width = 60;
    QImage picture (width, 100, QImage::Format_RGB32);
    picture.fill (Qt::blue);
    const std::string file = std::string (std::getenv ("VELANTIS_HOME")) + "/side.png";
    ASSERT_TRUE (picture.save (QString::fromStdString (file)));

    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText (oneField));
    CuDataVarList values;
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data", .picture = file};
    for (const int wanted : {0, 1280}) // the second is as wide as the screen
    {
        request.width = wanted;
        user.expect ("One",
                     [&] (UiWindow& form)
                     {
                         EXPECT_EQ (form.picture ().pixelColor (20, 20), QColor (Qt::blue));
                         for (const auto* const button : form.widget ()->findChildren<QPushButton*> ())
                             EXPECT_GT (button->mapTo (form.widget (), QPoint ()).x (), width);
                         EXPECT_GT (form.find<QLineEdit> ()->mapTo (form.widget (), QPoint ()).x (), width);
                         EXPECT_LE (form.widget ()->frameGeometry ().right (), 1280);
                         form.press ("Cancel");
                     });
        CuDataDialog::Run (request);
    }
}

TEST (ScriptDataDlg, isNotShownAgain)
{
    UiDriver user;
    CuDataVarList values;
    for (const int time : {1, 2, 3})
    {
        CwCfgFile definition;
        ASSERT_TRUE (definition.OpenText (oneField));
        CuDataRequest request {.values = values,
                               .definition = &definition,
                               .section = "Data",
                               .dontShowEntry = "HKCU\\Software\\Test\\Hint"};
        if (time < 3)
            user.expect ("One",
                         [time] (UiWindow& form)
                         {
                             if (time == 2)
                                 form.press ("Don't show this message again");
                             form.press ("OK");
                         });
        EXPECT_EQ (CuDataDialog::Run (request).code, UiDialog::Ok);
    }
}

TEST (ScriptDataDlg, tellsWhatIsWrongWithADefinition)
{
    const UiDriver user;
    CuDataVarList values;
    CwCfgFile definition;
    ASSERT_TRUE (definition.OpenText ("[Data]\nV\n[Data|V]\nType=Texte\nConfig=V\n"));
    CuDataRequest request {.values = values, .definition = &definition, .section = "Data"};
    const CuDataAnswer answer = CuDataDialog::Run (request);
    EXPECT_TRUE (answer.hasFailed);
    EXPECT_THAT (takeMessages (), HasSubstr ("Invalid data type \"Texte\" for variable \"V\"."));

    // A text that may not use the system could name a definition that starts a program, or writes a file.
    CwScriptAdd host;
    host.SetSystemAccessDenied (true);
    request.host = &host;
    for (const std::string entry : {"Type=Text\nCheckCmd32", "Type=TextStore\nStore"})
    {
        const std::string name = entry.substr (entry.find ('\n') + 1);
        ASSERT_TRUE (definition.OpenText ("[Data]\nV\n[Data|V]\nConfig=V\n" + entry + "=C:\\file\n"));
        EXPECT_TRUE (CuDataDialog::Run (request).hasFailed);
        EXPECT_THAT (takeMessages (), HasSubstr ("The function \"" + name + "\" cannot be called in this context"));
    }

    // Errors in handlers name lines of the definition.
    std::string wrong (oneField);
    wrong += "[Handler|a@]\nFunction F ()\n  NoSuchFunction ()\nEndFunction\n";
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\wrong.cfg", wrong));
    std::vector<CwSMsg> messages;
    CuDataDialog::Check ("C:\\wrong.cfg", false, "Data", messages);
    ASSERT_EQ (messages.size (), 1u);
    EXPECT_EQ (messages.front ().line, 11u);
    EXPECT_THAT (messages.front ().text, HasSubstr ("NoSuchFunction"));
}

// Neither keeps a form from being shown, so only the check tells.
TEST (ScriptDataDlg, findsWhatIsMisspelt)
{
    UiDriver user;
    ASSERT_TRUE (CuFile::WriteAllText ("C:\\form.cfg", "[Data]\nTitel=One\nTitle.DE=Eins\nV\n"
                                                       "[Data|V]\nType=Text\nConfig=V\nRequird=N\nMax=ten\n"
                                                       "[Data|Col1]\nType=Text\nConfig=Col1\n"
                                                       "[Handler|a@]\n"
                                                       "Function DataOnInit_V ()\nEndFunction\n"
                                                       "Function DataOnInit_Col1 ()\nEndFunction\n"
                                                       "Function DataOnInit_W ()\nEndFunction\n"
                                                       "Function DataOnStart_V ()\nEndFunction\n"));
    std::vector<CwSMsg> messages;
    EXPECT_TRUE (CuDataDialog::Check ("C:\\form.cfg", false, "Data", messages));
    EXPECT_EQ (FormatMessageList (messages, CwSMsg::Severity::Warning),
               "C:\\form.cfg (2): QTZ/W12: Entry \"Titel\" in section [Data] has no effect here.\n"
               "C:\\form.cfg (8): QTZ/W12: Entry \"Requird\" in section [Data|V] has no effect here.\n"
               "C:\\form.cfg (9): QTZ/W12: Entry \"Max\" in section [Data|V] has no effect here.\n"
               "C:\\form.cfg (18): QTZ/W13: No control calls the handler \"DataOnInit_W\": none has the name \"W\".\n"
               "C:\\form.cfg (20): QTZ/W13: No control calls the handler \"DataOnStart_V\": "
               "there is no event \"DataOnStart\".\n");
}
}
