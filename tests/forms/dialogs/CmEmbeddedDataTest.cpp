#include "forms/dialogs/CmEmbeddedData.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "driver/UiDriver.h"
#include "forms/form/CmCompoDataButton.h"
#include "platform/files/files.h"
#include "platform/ui/UiDialog.h"
#include "report/CuMsgSink.h"

#include <gtest/gtest.h>

#include <QLineEdit>
#include <QTimer>

namespace
{
constexpr char definition[] = R"([Velantis]
Required=N
Name
City
Pin
Note

[Data|Name]
Type=Text
Config=Name
Title=Name:

[Data|City]
Type=Text
Config=City
Title=City:

[Data|Pin]
Type=Password
Config=Pin
Title=PIN:
Confirm=N
ShowPassword=Y

[Data|Note]
Type=RichEdit
Config=Note
Title=Note:
ContentType=SimpleHtml
Lines=1

[Handler|Main@]
Function DataOnChange_City (uData As Struct DataChange)
  Struct ccDataVar uVal = DataGetValue ("City")
  If (uVal.sValue = "again" And uData.iFlags = DataValue)
    DataDialogAction ("rebuild")
  EndIf
EndFunction
)";

// A page as the wizard has them, without a script.
class Page : public CmEmbeddedData
{
public:
    explicit Page (QWidget& window) : CmEmbeddedData (window, "Velantis", 2000, true) {}

    std::string text = definition;
    CuDataVarList preset;
    std::string events;

    void show ()
    {
        OnBeforeShow ();
        bool isRebuilt;
        RebuildIfRequested (isRebuilt);
    }
    std::string value (std::string_view name) { return CollectValues ().Find (name)->value; }

private:
    bool IsHostMinimized () const override { return false; }
    std::vector<std::string> GetDefinitionLines () const override { return CuSplit (text, '\n'); }
    const CuDataVarList* GetPresetValues () const override { return &preset; }
    void BeforeRebuild () override { events += "before|"; }
    void PrepareBuild (bool isRebuild, bool haveChanged) override
    {
        events += std::string (isRebuild ? "build" : "show") + (haveChanged ? "+|" : "|");
    }
    void AfterRebuild () override { events += "after|"; }
    bool ConfirmChangedValues () override
    {
        events += "confirm|";
        return true;
    }
    CmCompoData::ActionResult DoDialogAction (std::string_view) override
    {
        events += "action|";
        ApplyValues ({}); // the form must live on until its handler has returned
        events += Form ()->IsBusy () ? "waits|" : "gone|";
        return CmCompoData::ActionResult::Done;
    }
};

class Window : public UiDialog
{
public:
    Window () : UiDialog (nullptr, Sizable)
    {
        setTitle ("Page");
        resize (500, 300);
    }

    Page page {*this};

private:
    void prepare () override { page.show (); }
    void resizeEvent (QResizeEvent*) override { page.Resize (); }
};
}

// Its user need not know, and cannot mend it.
TEST (CmEmbeddedData, TellsAuthorsOfTheirSlips)
{
    const UiDriver user;
    ASSERT_TRUE (CuMsgSink::OpenLogs ("C:\\slips.log"));
    Window window;
    window.page.text = "[Velantis]\nName\nKind\nPin\n[Data|Name]\nType=Text\nConfig=NameTitle=Name:\n"
                       "[Data|Kind]\nType=Combo\nConfig=Kind\nTitel=Kind:\nDisplay=A|B\nValues=a|b\n"
                       "[Data|Pin]\nType=Password\nConfig=Pin\nCryptKey=short\n";
    window.page.preset.Set ("Kind", {"c"});
    window.page.preset.Set ("Kinds", {"a"});
    window.page.preset.Set ("Pin", {"geheim"});
    user.expect ("Page", [] (UiWindow& shown) { shown.end (); });
    window.run ();
    Window broken;
    broken.page.text = "[Velantis]\nName\n[Data|Name]\nType=Tekst\nConfig=Name\n";
    user.expect ("Page", [] (UiWindow& shown) { shown.end (); });
    broken.run ();
    CuMsgSink::OpenLogs ("");
    const std::string log = platform::readFile ({"C:\\slips.log"}).value_or ("");
    for (const char* const part :
         {"\"NameTitle=Name:\"", "Entry \"Titel\"", "value \"c\"", "control \"Kinds\"", "data type \"Tekst\""})
        EXPECT_NE (log.find (part), std::string::npos) << part << log;
    EXPECT_EQ (log.find ("geheim"), std::string::npos) << log;
}

TEST (CmEmbeddedData, KeepsWhatWasEnteredWhenThePageChanges)
{
    const UiDriver user;
    Window window;
    Page& page = window.page;
    user.expect ("Page",
                 [&] (UiWindow& shown)
                 {
                     EXPECT_EQ (page.events, "before|build+|after|");
                     shown.type ("Ann");
                     auto* const field = dynamic_cast<QLineEdit*> (shown.focus ());
                     ASSERT_NE (field, nullptr);
                     field->setSelection (1, 1);

                     // The controls only move.
                     const int width = field->width ();
                     window.resize (700, 300);
                     EXPECT_EQ (field->width (), width + 200);
                     EXPECT_EQ (field->selectedText (), u"n");
                     EXPECT_EQ (shown.focus (), field);

                     page.preset.Set ("City", {"Rome"});
                     page.preset.Set ("Pin", {"1234"}); // which nobody may look at
                     page.show ();
                     page.preset.Clear ();
                     EXPECT_EQ (page.value ("Name") + page.value ("City"), "AnnRome");
                     const QPointer<QWidget> pin = page.Form ()->FindField ("Pin")->Main ()->Window ();
                     window.resize (600, 300);
                     EXPECT_TRUE (pin) << "only moves, too";

                     // What was accepted is not asked for again, whatever its case.
                     page.events.clear ();
                     EXPECT_TRUE (page.ValidateLeave (true));
                     shown.type ("ANN");
                     EXPECT_TRUE (page.ValidateLeave (true));
                     EXPECT_EQ (page.events, "confirm|");

                     // What its script has changed comes under the user's hands.
                     shown.bringToFront ();
                     page.Form ()->FocusField ({}, "City");
                     shown.key (Qt::Key_End);
                     page.MarkRefresh ();
                     page.show ();
                     shown.type ("!");
                     EXPECT_EQ (page.value ("Name") + page.value ("City"), "ANNRome!");
                     page.text.insert (page.text.find ("Config=City"), "TabPage=More\n");
                     page.MarkRefresh ();
                     window.resize (620, 300); // the new form comes at once: its controls are others
                     page.show ();
                     shown.type ("?");
                     EXPECT_EQ (page.value ("Name") + page.value ("City"), "ANNRome!?") << "now on another page";
                     page.text = definition;
                     page.MarkRefresh ();
                     page.show ();

                     // Another program fills in the form.
                     page.Form ()->FocusField ({}, "Note");
                     shown.type ("on");
                     page.ApplyValues ({});
                     shown.type ("e");
                     EXPECT_EQ (page.value ("Note"), "<p>one</p>");

                     // A handler wants another form.
                     page.events.clear ();
                     page.Form ()->FocusField ({}, "City");
                     const QPointer<QWidget> before = shown.focus ();
                     shown.type ("again");
                     EXPECT_EQ (page.events, "action|waits|");
                     const auto end = [&page, before, &window]
                     {
                         EXPECT_EQ (before, nullptr);
                         EXPECT_EQ (page.value ("Name") + page.value ("City"), "ANNagain");
                         window.end (0);
                     };
                     QTimer::singleShot (50, &window, end);
                 });
    window.run ();
}

// It would count as a start value there, which may be anything.
TEST (CmEmbeddedData, ChecksWhatWasTypedAlsoInTheNextForm)
{
    const UiDriver user;
    for (const char* const type : {"Type=Number\nHardMin=10\n", "Type=Password\n"})
    {
        Window window;
        Page& page = window.page;
        page.text = std::string ("[Velantis]\nRequired=N\nV\n[Data|V]\nConfig=V\n") + type;
        user.expect ("Page",
                     [&] (UiWindow& shown)
                     {
                         shown.type ("1");
                         page.ApplyValues ({});
                         page.ApplyValues ({});
                         EXPECT_EQ (page.value ("V"), "1") << type;
                         EXPECT_FALSE (page.ValidateLeave (false)) << type;
                         page.preset.Set ("V", {"1"});
                         page.show ();
                         EXPECT_TRUE (page.ValidateLeave (false)) << type << "given by its script";
                         shown.end ();
                     });
        window.run ();
    }
}

TEST (CmEmbeddedData, AsksItsScriptAgainWhereAFieldHasLostItsValue)
{
    const UiDriver user;
    Window window;
    Page& page = window.page;
    page.text = "[Velantis]\nName\n[Data|Name]\nType=Text\nConfig=Name\nNullable=Y\n";
    page.preset.Set ("Name", {"Ann"});
    user.expect ("Page",
                 [&] (UiWindow& shown)
                 {
                     EXPECT_TRUE (page.ValidateLeave (true));
                     page.events.clear ();
                     page.Form ()->FindField ("Name")->nullBox->SetCheck (false);
                     EXPECT_TRUE (page.ValidateLeave (true));
                     EXPECT_EQ (page.events, "confirm|");
                     shown.end ();
                 });
    window.run ();
}

TEST (CmEmbeddedData, ShowsAnotherPageWhereItsScriptHasTakenTheCurrentOne)
{
    const UiDriver user;
    Window window;
    Page& page = window.page;
    const auto havePages = [&page] (std::string_view names)
    {
        page.text = "[Velantis]\nTabListRatio=0.3\n";
        std::string fields;
        for (const char name : names)
        {
            CuAppendFormat (page.text, "[*]\n", name);
            CuAppendFormat (fields, "[Data|[*]]\nType=Text\nConfig=[*]\nTabPage=[*]\n", name, name, name);
        }
        page.text += fields;
        page.MarkRefresh ();
    };
    havePages ("ABC");
    user.expect ("Page",
                 [&] (UiWindow& shown)
                 {
                     page.Form ()->FocusField (2, {});
                     havePages ("AB");
                     page.show ();
                     EXPECT_EQ (page.Form ()->CurrentPage (), 0);
                     shown.end ();
                 });
    window.run ();
}

// What its script has changed may ask for another field. A new size does not.
TEST (CmEmbeddedData, GoesWhereTheHandlersOfTheNewPageLead)
{
    const UiDriver user;
    Window window;
    Page& page = window.page;
    page.text = "[Velantis]\nRequired=N\nA\nB\nC\n[Data|A]\nType=Text\nConfig=A\n[Data|B]\nType=Text\nConfig=B\n"
                "[Data|C]\nType=Text\nConfig=C\n[Handler|Main@]\nFunction DataOnInit_A ()\n  DataSetFocus (\"C\")\n"
                "EndFunction\n";
    user.expect ("Page",
                 [&] (UiWindow& shown)
                 {
                     shown.bringToFront ();
                     page.Form ()->FocusField ({}, "B");
                     page.RebuildWithValues (page.CollectValues ());
                     shown.type ("b");
                     page.MarkRefresh ();
                     page.show ();
                     shown.type ("c");
                     page.MarkRefresh ();
                     page.show ();
                     shown.type ("d");
                     EXPECT_EQ (page.value ("B") + "|" + page.value ("C"), "b|cd");
                     shown.end ();
                 });
    window.run ();
}

TEST (CmEmbeddedData, SaysWhyThereIsNoForm)
{
    const UiDriver user;
    Window window;
    Page& page = window.page;
    page.text = "[Velantis]\nName\n[Data|Name]\nConfig=Name\nType=Nonsense\n";
    user.expect ("Page",
                 [&] (UiWindow& shown)
                 {
                     EXPECT_EQ (page.Form (), nullptr);
                     EXPECT_TRUE (shown.shows ("Code 10807")) << shown.texts ().front ();
                     user.expect ("Velantis", [] (UiWindow& box) { box.press ("Ok"); });
                     EXPECT_FALSE (page.ValidateLeave (true));

                     page.text = "[Velantis]\nName\n[Data|Name]\nConfig=Name\nType=Text\n"
                                 "[ Handler|Broken@ ]\nFUNCTION F\nIF (True)\nENDFUNCTION\n";
                     page.RequestRebuild ();
                     page.show ();
                     EXPECT_EQ (page.Form (), nullptr);
                     EXPECT_TRUE (shown.shows ("Missing ENDIF"));
                     EXPECT_TRUE (shown.shows ("in line 8 ")) << "of what the page has given";

                     page.text = definition;
                     page.RequestRebuild ();
                     page.show ();
                     ASSERT_NE (page.Form (), nullptr);
                     EXPECT_FALSE (shown.shows ("Code"));
                     shown.end ();
                 });
    window.run ();
}
