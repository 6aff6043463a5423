// What stands in a form, for definitions that ask for something special.
#include "forms/FormDialog.h"

#include "base/CuListText.h"
#include "forms/form/CmCompoDataConn.h"
#include "platform/files/files.h"
#include "platform/ui/controls.h"
#include "platform/ui/text.h"

#include <gmock/gmock.h>

#include <QElapsedTimer>
#include <QLabel>

namespace
{
// One field, in the window of its page: kinds of controls with their tips, "-" before those that Tab passes over.
std::string controlsOf (const std::string& keys, const char* value = nullptr)
{
    // The keys are pasted into the section of X after Config. An item that is itself a section
    // heading, such as [Handler|Y@], therefore ends that section, and the items after it belong to
    // the new one.
    std::string definition = "[Data]\nRequired=N\nX\n[Data|X]\nConfig=X\n";
    for (const std::string& line : CuSplit (keys, ';'))
        definition += line + "\n";
    // This handler stands in every definition, also in those without FindText. The CustomAction
    // case below shows that a key whose handler cannot be found ends in a message instead of
    // controls.
    definition += "[Handler|X@]\nFunction DataOnFindText_X (uData As Struct DataFindText)\nEndFunction\n";
    CuDataVarList values;
    if (value)
        values.Set ("X", {value});
    // The form is built but not presented. That is enough for its controls to exist, and no window
    // has to be answered.
    FormDialog dialog (definition, std::move (values));
    if (!dialog.build ())
        return takeMessages ();

    std::string text;
    const CmCompoDataField* const field = dialog.form.FindField ("X");
    // The siblings of the main control are taken in the order of the list that Qt keeps for their
    // parent, and the cast leaves out children that are no widgets. As nothing is presented,
    // isVisible would be false for all of them; isHidden tells only of those that are hidden
    // themselves.
    for (const QObject* const child : field->Main ()->Window ()->parentWidget ()->children ())
        if (const auto* const widget = dynamic_cast<const QWidget*> (child); widget && !widget->isHidden ())
        {
            const QString tip = widget->toolTip ();
            // TabFocus is tested as a bit, because StrongFocus and WheelFocus contain it as well.
            text += (text.empty () ? "" : " ") + std::string (widget->focusPolicy () & Qt::TabFocus ? "" : "-") +
                    platform::classNameOf (*widget) + (tip.isEmpty () ? "" : "(" + platform::fromQt (tip) + ")");
        }
    return text;
}
}

TEST (CmCompoDataBuild, GivesEveryFieldWhatItAsksFor)
{
    // Some keys decide over others. ColorPicker takes the place of both search buttons, and a
    // read-only text is passed over by Tab unless its title has a letter to jump to. ShowPassword
    // adds a button for a new password, but none where "old" is already stored.
    const struct
    {
        const char *keys, *value, *controls;
    } cases[] = {
        {"Type=Path;PathType=File;InsertVar=Environment", nullptr, "Edit Button(Variables) Button(Browse)"},
        {"Type=Text;FindText=Y;ColorPicker=Y", nullptr, "Edit Button(Pick color)"},
        {"Type=Text;FindText=Y", nullptr, "Edit -Button(Search upward) -Button(Search downward)"},
        {"Type=Text;ReadOnly=Y;Title=No mark", nullptr, "-Static -Edit"},
        {"Type=Text;ReadOnly=Y;Title=&Mark", nullptr, "-Static Edit"},
        {"Type=Password;ShowPassword=Y", nullptr, "Edit Edit Button(Display/hide password)"},
        {"Type=Password;ShowPassword=Y;Confirm=N;CryptKey=-", "old", "Edit"},
        {"Type=Bool;Title=On;Nullable=Y;ToolTip=Tip", nullptr, "Button -Button(Tip) Button(Control is activated)"},
    };
    // The tips in the table are English, so the language has to be set before the first form is
    // built.
    CuSetLanguage (CuEnglish);
    for (const auto& [keys, value, controls] : cases)
        EXPECT_EQ (controlsOf (keys, value), controls) << keys;

    // From here on build fails, and controlsOf returns the messages instead of a list of controls.
    EXPECT_THAT (controlsOf ("Type=Text;CustomAction=Do it"),
                 testing::HasSubstr ("Couldn't find the handler function \"DataOnCustomAction_X\"."));
    // The handler is found but lacks its parameter and its result, so the message has to show the
    // declaration that is expected.
    EXPECT_THAT (controlsOf ("Type=Text;[Handler|Y@];Function DataOnValidate_X ();EndFunction"),
                 testing::HasSubstr (": FUNCTION DataOnValidate_X (u AS STRUCT DataValidate) AS STRING"));
    // A has no bars and is looked up as a global variable of the script, which nobody has set
    // here. One text must name both the control and the variable.
    EXPECT_THAT (controlsOf ("Type=Combo;Virtual=5;Display=A;Values=B"),
                 testing::AllOf (testing::HasSubstr ("The control \"X\" could not be created:"),
                                 testing::HasSubstr ("The global data variable \"A\"")));
}

TEST (CmCompoDataBuild, ChoosesWhereTheChosenFilesAre)
{
    const UiDriver user;
    ASSERT_TRUE (platform::createDirectory ({"C:\\Chosen"}));
    // The files have to exist, as one of them is picked in a list further down.
    for (const char* const file : {"C:\\Chosen\\a.txt", "C:\\Chosen\\b.txt"})
        ASSERT_TRUE (platform::replaceFile ({file}, ""));
    FormDialog dialog ("[Data]\nX\n[Data|X]\nConfig=X\nType=Path\nPathType=File\nDialogMode=OpenMulti\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    const CmCompoDataField& field = *dialog.form.FindField ("X");
    // Several files stand in one field, each in quotes, with a blank between them.
    field.Main ()->SetWndText ("\"C:\\Chosen\\a.txt\" \"C:\\Chosen\\b.txt\"");
    // The answer is arranged before browse is called, since browse returns only when the window
    // has ended.
    user.expect ("Select one of more files",
                 [] (UiWindow& window)
                 {
                     // The bare name is enough only if the window opens in C:\Chosen, the
                     // directory of the files in the field.
                     window.choose ("b.txt");
                     window.press ("Open");
                 });
    field.browse ();
    // The single choice replaces both files, and one path stands without quotes.
    EXPECT_EQ (field.Main ()->GetWndText (), "C:\\Chosen\\b.txt");
}

// What is chosen in one field decides what another one offers.
TEST (CmCompoDataBuild, KeepsFirstValuesWhoseEntriesAHandlerBrings)
{
    const UiDriver user;
    CuDataVarList values;
    // The first pair is spelled out because the type of the list is deduced from it; the braces
    // after it could not tell it.
    for (const auto& [name, value] :
         {std::pair ("Country", "FR"), {"City", "L"}, {"Free", "Nice"}, {"Many", "P|L"}})
        values.Set (name, {value});
    // 50 lies beyond Max=10 and fits only after the handler has widened the range to 100. It must
    // survive until then, and so must the null beside it.
    values.Set ("Rooms", {.value = "50", .isNull = true, .extended = {}});
    FormDialog dialog (R"([Data]
Country
City
Free
Many
Rooms
[Data|Country]
Config=Country
Type=Combo
Display=France|Germany
Values=FR|DE
[Data|City]
Config=City
Type=Combo
[Data|Free]
Config=Free
Type=EditCombo
[Data|Many]
Config=Many
Type=List
Display=-
Values=-
[Data|Rooms]
Config=Rooms
Type=Slider
Nullable=Y
Min=1
Max=10
[Handler|X@]
Function DataOnChange_Country (uData As Struct DataChange)
  Dim u As Struct ccDataVar = DataGetValue ()
  Dim mss As Map String To String = { "Paris", "P", "Lyon", "L" }
  If (u.sValue = "DE") mss = { "Leipzig", "L" } EndIf
  DataCombo_SetText ("City", mss)
  DataCombo_SetText ("Free", mss)
  DataList_SetText ("Many", mss)
  DataSlider_Change ("Rooms", 1, 100)
EndFunction
)",
                       std::move (values));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    const auto valueOf = [&] (const char* name)
    { return dialog.form.GetValue (*dialog.form.FindField (name)).value; };
    // City has no entries until the handler of Country brings Paris as P and Lyon as L. Only then
    // can its first value L stand for something, while Free keeps Nice, which is no entry at all.
    dialog.form.RunStartEvents ();
    EXPECT_EQ (valueOf ("City") + " " + valueOf ("Free") + " " + valueOf ("Many"), "L Nice P|L");
    EXPECT_EQ (valueOf ("Rooms"), "50");
    EXPECT_TRUE (dialog.form.GetValue (*dialog.form.FindField ("Rooms")).isNull);
    CmCompoDataField& country = *dialog.form.FindField ("Country");
    // For DE the only entry is Leipzig, again with the value L. If City went by the value alone,
    // Lyon would silently turn into Leipzig.
    dialog.form.SetValue (country, CwDataVar {"DE"});
    dialog.form.CallDataOnChange (country, 0);
    EXPECT_EQ (valueOf ("City"), "") << "another town, whose value is the same";
    ASSERT_TRUE (dialog.present ());
    dialog.form.FocusField ({}, "Free");
    // The reset also undoes the choice of DE, so City gets back the value that had been dropped.
    dialog.form.ResetFields (CmCompoData::AllPages);
    EXPECT_EQ (valueOf ("City"), "L");
    // Free had the focus during the reset. What is typed must still replace its whole text, so
    // that Rome is not added to Nice.
    UiWindow (&dialog).type ("Rome");
    EXPECT_EQ (valueOf ("Free"), "Rome");
}

// A combo box with too many entries becomes a text with a button.
TEST (CmCompoDataBuild, TakesEntriesFromTheScript)
{
    const UiDriver user;
    // Names brings three entries. Virtual=3 is reached by them and gives a text with a button,
    // Virtual=4 is not and leaves a real combo box.
    for (const int most : {3, 4})
    {
        FormDialog dialog ("[Data]\nX\n[Data|X]\nConfig=X\nType=Combo\nDisplay=Names\nValues=NAMES\nVirtual=" +
                               std::to_string (most) +
                               "\n[Handler|X@]\nFunction DataOnInit_X ()\n"
                               "  DataCombo_SetText (, {\"d\", \"1\", \"e\", \"2\", \"f\", \"3\"})\nEndFunction\n",
                           []
                           {
                               CuDataVarList values;
                               values.Set ("X", {"b"});
                               return values;
                           }());
        // The global variable has to be set between the constructor, which makes the script, and
        // build, which reads the entries. NAMES finds it too, so case does not matter, and each
        // entry is its own value.
        dialog.script.Host ().SetDataGlobal ("Names", CwSValue::String ("a|b|c"));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        const CmCompoDataField& field = *dialog.form.FindField ("X");
        EXPECT_EQ (dialog.findChild<QComboBox*> () == nullptr, most == 3);
        EXPECT_EQ (field.Main ()->GetWndText (), "b");
        EXPECT_EQ (dialog.form.GetValue (field).value, "b");
        if (most == 3)
        {
            ASSERT_TRUE (dialog.present ());
            user.expect ("Please enter the required data",
                         [] (UiWindow& choice)
                         {
                             choice.choose ("c");
                             choice.press ("OK");
                         });
            UiWindow (&dialog).press ("Edit value");
            EXPECT_EQ (dialog.form.GetValue (field).value, "c");
        }
        // DataOnInit_X exchanges the entries for d, e and f. Neither b nor the c chosen above is
        // among them, so text and value must both become empty.
        dialog.form.RunStartEvents ();
        EXPECT_EQ (field.Main ()->GetWndText () + dialog.form.GetValue (field).value, "") << "not an entry any more";
    }
}

TEST (CmCompoDataBuild, LeadsFromTheTitleToWhatIsShownOfADate)
{
    CuSetLanguage (CuEnglish);
    FormDialog dialog ("[Data]\nX\n[Data|X]\nConfig=X\nTitle=&Paid:\nType=SimpleDate\nShowControl=6\n"
                       "RequiredControl=4\nMinYear=2030\nMaxYear=2031\nToolTip=When?\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // The day is left out, but its control keeps its place in the list without a window. Month and
    // year therefore stay at 1 and 2, and the button at 3.
    const std::vector<CmCompoDataConn*>& controls = dialog.form.FindField ("X")->controls;
    EXPECT_EQ (controls[0]->Window (), nullptr);
    EXPECT_EQ (controls[1]->CbGetCount (), 13); // with an empty one
    EXPECT_EQ (controls[2]->CbGetCount (), 2);
    std::string labels;
    // Only labels with a buddy count, which is the control that the letter of a label leads to.
    // Each adds its text and then the name of that control.
    for (const QLabel* const label : dialog.findChildren<QLabel*> ())
        if (label->buddy ())
            labels += platform::fromQt (label->text ()) +
                      (label->buddy () == controls[1]->Window () ? " month|" : " year|");
    // The title itself leads to the month, the first part that is shown. The year has a label of
    // its own, "Paid: year", without a letter that would compete with the title.
    EXPECT_EQ (labels, "&Paid: month|Paid: year year|");
    EXPECT_EQ (controls[3]->Window ()->accessibleDescription (), QStringLiteral ("Paid"))
        << "of the button for today";
}

// Where other fields have help, F1 says that this one has none.
TEST (CmCompoDataBuild, KnowsWhetherFieldsHaveHelp)
{
    CuSetLanguage (CuEnglish);
    const UiDriver user;
    FormDialog dialog ("[Data]\nRequired=N\nA\nB\n[Data|A]\nConfig=A\nType=Text\n"
                       "[Data|B]\nConfig=B\nType=Text\nHelpFile=b.htm\nHelpTopic=b\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // run returns only when the form is closed, so everything to be done in it is arranged
    // beforehand, and end at its close lets run return.
    user.expect ("Form",
                 [&] (UiWindow& window)
                 {
                     // The box opens while F1 is being handled, so it must be expected before the
                     // key is pressed.
                     user.expect ("Information",
                                  [] (UiWindow& box)
                                  {
                                      EXPECT_TRUE (box.shows ("There is no help topic available for this control."));
                                      box.end ();
                                  });
                     window.key (Qt::Key_F1);
                     window.end ();
                 });
    dialog.run ();
}

TEST (CmCompoDataBuild, IsFast)
{
    std::string head = "[Data]\nRequired=N\n", sections;
    // The types take turns, so each page of 50 fields has ten of each.
    const char* const types[] = {"Type=Text\nToolTip=Tip", "Type=Combo\nDisplay=a|b|c\nValues=1|2|3", "Type=Bool",
                                 "Type=Number\nNullable=Y", "Type=Path\nPathType=File"};
    for (int i = 0; i < 500; ++i)
    {
        const std::string name = "F" + std::to_string (i);
        head += name + "\n";
        sections += "[Data|" + name + "]\nConfig=" + name + "\nTitle=Title " + name + ":\n" + types[i % 5] +
                    "\nTabPage=Page " + std::to_string (i / 50) + "\n";
    }
    // Only F0 has a handler; it shows below that one letter reaches the script exactly once among
    // 500 fields.
    FormDialog dialog (head + sections +
                       "[Handler|X@]\nFunction DataOnChange_F0 (uData As Struct DataChange)\n"
                       "  DataInternalMagic (\"Log\", \"changed\")\nEndFunction\n");
    QElapsedTimer timer;
    timer.start ();
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    dialog.present ();
    EXPECT_LT (timer.elapsed (), 2000); // 150 on a machine of its own

    dialog.form.FocusField ({}, "F0");
    // The clock starts anew, so the second limit covers one letter and its handler without the
    // building.
    timer.start ();
    UiWindow (&dialog).type ("x");
    EXPECT_EQ (dialog.takeLog (), "changed");
    EXPECT_LT (timer.elapsed (), 200); // 1
}
