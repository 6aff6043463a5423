/*
 * Builds small forms from definitions in text, works them as a user, a script or a screen reader
 * would, and checks what their fields then hold. A test builds its dialog first, presents it where
 * focus, keys or sizes matter, focuses the field and only then types or pastes. Results come from
 * the field itself, from the dialog's entries once ValidateAll has run, or from a log that
 * handlers in the definition write and takeLog empties. That log shows not only what a handler was
 * told but how often, so a value reported twice fails the comparison.
 */
#include "forms/form/CmCompoDataConn.h"

#include "../FormDialog.h"
#include "patience.h"
#include "settings/CwReg.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAbstractScrollArea>
#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QListWidget>
#include <QRadioButton>
#include <QScrollBar>
#include <QSlider>
#include <QTest>

namespace
{
// Makes a form with the single field V, which is not required and is reached by Alt+V. Both
// arguments are joined without anything between them, so "Type=" and "Text" make one line.
// Handlers open a section of their own and therefore have to come last.
std::string oneField (std::string_view keys, std::string_view more = {})
{
    return std::string ("[Data]\nRequired=N\nV\n[Data|V]\nConfig=V\nTitle=&Value:\n").append (keys).append (more);
}

// Logs the value of V at each change. It starts with a line break, so it can follow keys whose
// last line is still open.
constexpr std::string_view tellingHandler = R"(
[Handler|All@]
Function DataOnChange_V (uData As Struct DataChange)
  Struct ccDataVar uValue = DataGetValue ("V")
  DataInternalMagic ("Log", uValue.sValue)
EndFunction
)";
}

// The days are those of the month and the year; a day that has gone leaves no other one selected.
TEST (CmCompoDataSimpleDate, knowsTheDaysOfAMonth)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=SimpleDate\nShowControl=7\nMinYear=2020\nMaxYear=2030\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    const CmCompoDataField& field = *dialog.form.FindField ("V");
    // The parts of a date in the order of its value: 0 is the day, 1 the month, 2 the year.
    const auto combo = [&field] (std::size_t place) -> CmCompoDataConn& { return *field.controls[place]; };
    const auto choose = [] (CmCompoDataConn& box, int number)
    {
        box.CbSetCurSel (box.CbFindData (number));
        // Qt sends this signal only for a choice of the user, not for one made by the program, so
        // it is sent here by hand; otherwise the field would not learn of the choice.
        Q_EMIT static_cast<QComboBox*> (box.Window ())->activated (box.CbGetCurSel ());
    };
    choose (combo (1), 1);
    choose (combo (0), 31);
    EXPECT_EQ (combo (0).CbGetCount (), 32); // and none
    choose (combo (1), 2);
    // 28 days and the empty entry. The 31st is gone, and the selection must not slip to the 28th
    // instead.
    EXPECT_EQ (combo (0).CbGetCount (), 29);
    EXPECT_EQ (combo (0).CbGetCurSel (), -1);
    choose (combo (2), 2024);
    // 2024 is a leap year: 29 days and the empty entry.
    EXPECT_EQ (combo (0).CbGetCount (), 30);
    choose (combo (0), 29);
    // A value has six parts, three for each end of a period; those of the second date stay empty
    // here.
    EXPECT_EQ (dialog.form.GetValue (field).value, "29|2|2024|||");
}

TEST (CmCompoDataSimpleDate, offersTheYearsOfItsDefinition)
{
    const int thisYear = QDate::currentDate ().year ();
    // Small numbers with a sign count from this year: -1 is last year and +0 this one. A last year
    // beyond 65535 is cut down to it.
    for (const auto& [keys, first, last] :
         {std::tuple ("MinYear=2000\nMaxYear=2001\n", 2000, 2001),
          {"MinYear=-1\nMaxYear=+0\n", thisYear - 1, thisYear},
          {"MinYear=2000\nMaxYear=2147483647\n", 2000, 65535}}) // a list has them all
    {
        FormDialog dialog (oneField ("Type=SimpleDate\nShowControl=4\nRequiredControl=4\n", keys));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        const CmCompoDataConn& year = *dialog.form.FindField ("V")->controls[2];
        // The year is required here, so no empty entry stands before the first one.
        EXPECT_EQ (year.CbGetItemData (0), first);
        EXPECT_EQ (year.CbGetItemData (year.CbGetCount () - 1), last);
    }
}

// A period that is only half said means the whole time that it names.
TEST (CmCompoDataSimpleDate, completesPeriods)
{
    // The parts are day, month and year of the beginning, then those of the end. Whichever end is
    // missing is taken from the other: February 2020 alone, said at either end, gives the 1st to
    // the 29th.
    for (const auto& [said, whole] : {std::pair ("||2020|||", "1|1|2020|31|12|2020"),
                                      {"||2019|||2020", "1|1|2019|31|12|2020"},
                                      {"|2|2020|||", "1|2|2020|29|2|2020"},
                                      {"||||2|2020", "1|2|2020|29|2|2020"}})
    {
        CuDataVarList values;
        values.Set ("V", {said});
        FormDialog dialog (
            oneField ("Type=SimpleDate\nShowControl=7\nRange=Y\nAutoComplete=Y\nMinYear=2015\nMaxYear=2030\n"),
            values);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, whole);
    }
}

// The button sets day, month and year together, and the handler has to hear of it once, with the
// whole date. Telling it after each part would put unfinished dates into the log.
TEST (CmCompoDataSimpleDate, tellsHandlersOfTheDayThatTodayChooses)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=SimpleDate\nShowControl=7\n", tellingHandler));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow (&dialog).press ("Today");
    // Compared with the field and not with a fixed text, because the date is that of the day on
    // which the test runs.
    EXPECT_EQ (dialog.takeLog (), dialog.form.GetValue (*dialog.form.FindField ("V")).value);
}

// Scripts give a moment in their own form, and a remembered one may be older than the form that is asked for now.
TEST (CmCompoDataDateTime, showsMomentsInEitherForm)
{
    // Each case is given the form that the other one asks for, so the value has to be converted
    // both ways. The seconds that are missing are added as 00.
    for (const auto& [keys, given, shown] : {std::tuple ("", "5.3.2024, 23:30", "5.3.2024|23:30:00"),
                                             {"QtzFormat=Y\n", "5.3.2024|23:30", "5.3.2024, 23:30:00"}})
    {
        CuDataVarList values;
        values.Set ("V", {given});
        FormDialog dialog (oneField ("Type=DateTime\nDateTimeType=DateTime\nRequired=Y\n", keys), values);
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, shown);
    }
}

// A unit behind a number is read as that number's; what can be chosen speaks for itself.
TEST (CmCompoDataConn, namesWhatHasNoTitle)
{
    const UiDriver user;
    // Unit has no title and stands in the row of Size, Mode has only a tip, and Notes has a Config
    // key that differs from its title.
    FormDialog dialog ("[Data]\nRequired=N\nSize\nUnit\nMode\nNotes\n"
                       "[Data|Size]\nConfig=Size\nType=Number\nTitle=&Size:\nSameRow=First\n"
                       "[Data|Unit]\nConfig=Unit\nType=Combo\nDisplay=mm|cm\nValues=1|2\nSameRow=Y\n"
                       "[Data|Mode]\nConfig=Mode\nType=Radio\nDisplay=Fast|Slow\nValues=1|2\nToolTip=Hint\n"
                       "[Data|Notes]\nConfig=Remark\nType=MultiText\nTitle=&Notes:\nFullRow=Y\n");
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    const UiWindow window (&dialog);
    const auto labels =
        QAccessible::queryAccessibleInterface (window.find<QComboBox> ())->relations (QAccessible::Label);
    // Stops the test here, as the next line takes the first label.
    ASSERT_FALSE (labels.empty ());
    // What is spoken has neither the ampersand nor the colon of the title.
    EXPECT_EQ (labels[0].first->text (QAccessible::Name), QStringLiteral ("Size"));
    EXPECT_EQ (window.find<QRadioButton> ()->accessibleName (), QStringLiteral ("Fast"));
    // The name comes from the title, not from the Config key Remark.
    EXPECT_EQ (window.find<QPlainTextEdit> ()->accessibleName (), QStringLiteral ("Notes"));
    // A tip may be kept as rich text; its tags must not be read out as part of the description.
    for (QWidget* const control : dialog.findChildren<QWidget*> ())
        EXPECT_FALSE (
            QAccessible::queryAccessibleInterface (control)->text (QAccessible::Description).contains (u'<'))
            << "the markup of a tip";
}

TEST (CmCompoDataFormatText, showsAllOfATextThatNeverChanges)
{
    const UiDriver user;
    std::string lines;
    for (int i = 0; i < 12; ++i)
        lines += "<p>A line</p>";
    FormDialog dialog (oneField ("Type=FormatText\nExtended=Y\nConstantValue=<text><block><column>" + lines +
                                 "<p><bitmap dataglobal='Chart'/></p></column></block></text>\n"));
    // The text refers to this picture by name, so it has to be there before the form is built and
    // measured.
    dialog.script.Host ().SetDataGlobal ("Chart", CwSValue::Default (CwSType::Graphic));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    // A maximum of 0 means that there is nothing to scroll: the field is as high as its twelve
    // lines and the picture.
    EXPECT_EQ (UiWindow (&dialog).find<QAbstractScrollArea> ()->verticalScrollBar ()->maximum (), 0);
}

TEST (CmCompoDataSlider, saysWhatItStandsAt)
{
    const UiDriver user;
    // The star stands for the number. DisplayFormat1 is the text for 1, and DisplayFormatOther has
    // pairs of a number and its text, here for 0 and 5.
    FormDialog dialog (oneField ("Type=Slider\nMin=0\nMax=9\nDisplayFormat=[*] days\nDisplayFormat1=one day\n"
                                 "DisplayFormatOther=0|none|5|five\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    UiWindow window (&dialog);
    ASSERT_TRUE (dialog.present ());
    // 7 has no text of its own and falls back to the general one, "7 days".
    for (const auto& [position, text] : {std::pair {0, "none"}, {1, "one day"}, {5, "five"}, {7, "7 days"}})
    {
        window.find<QSlider> ()->setValue (position);
        EXPECT_TRUE (window.shows (text)) << text;
    }
}

// The definition promises numbers of one digit, but the handler that runs at the start widens the
// range to seven digits. The labels have to get more room without being cut off or running into
// the slider.
TEST (CmCompoDataSlider, hasRoomForTheNumbersOfAWiderRange)
{
    const UiDriver user;
    const std::string definition = oneField ("Type=Slider\nMin=0\nMax=9\nDisplayFormat=[*]\n",
                                             "[Handler|All@]\nFunction DataOnInit_V ()\n"
                                             "  DataSlider_Change (\"V\", 0, 8888888)\n"
                                             "  DataSetValue (\"V\", \"8888888\")\nEndFunction\n");
    FormDialog dialog (definition);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    // The controls have been laid out for 0 to 9 by now; the range changes only with this call.
    dialog.form.RunStartEvents ();
    const QWidget& slider = *dialog.form.FindField ("V")->Main ()->Window ();
    // A label is whole if it is as wide as its text asks for, give or take one pixel, and does not
    // overlap the slider.
    const auto isWhole = [&]
    {
        return std::ranges::all_of (dialog.findChildren<QLabel*> (),
                                    [&] (const QLabel* label) {
                                        return label->width () + 1 >= label->sizeHint ().width () && // rounded
                                               !label->geometry ().intersects (slider.geometry ());
                                    });
    };
    EXPECT_TRUE (isWhole ());

    // A second form, built from the same definition only to be measured. Its start events are not
    // run here, so it knows the narrow range alone, and taking over its layout must not take the
    // room away again.
    FormDialog::Form measured (nullptr);
    measured.SetMeasureOnly ();
    CmCompoDataDlg host;
    // Each step needs the one before it, and the chain ends at the first that fails.
    ASSERT_TRUE (measured.Create (&dialog, host, nullptr, CwSetVarButtons (1, 2, false, false, false),
                                  CwSetVarSource::FromText (definition, "form.cfg"), "Data") &&
                 measured.CreateControls (true, 1, false) && dialog.form.ApplyLayoutFrom (measured));
    EXPECT_TRUE (isWhole ()) << "in a window of another size";
}

// Whoever comes to it with the keyboard meets what is chosen, and changes nothing.
TEST (CmCompoDataRadio, isEnteredAtItsChosenOption)
{
    const UiDriver user;
    CuDataVarList values;
    // The second option, so that entering at the first one would be noticed.
    values.Set ("V", {"d"});
    FormDialog dialog (oneField ("Type=Radio\nDisplay=Full|Changes\nValues=f|d\n"), values);
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    const CmCompoDataField& field = *dialog.form.FindField ("V");
    UiWindow window (&dialog);
    // By the letter of the title and by Tab; the call by name follows below.
    for (const auto& [key, modifier] : {std::pair (Qt::Key_V, Qt::AltModifier), {Qt::Key_Tab, Qt::NoModifier}})
    {
        // Takes the focus out of the field, so that each way in starts from outside.
        dialog.setFocus ();
        window.key (key, modifier);
        EXPECT_EQ (window.focus (), field.controls[1]->Window ());
        EXPECT_EQ (dialog.form.GetValue (field).value, "d");
    }
    dialog.setFocus ();
    dialog.form.FocusField ({}, "V");
    EXPECT_EQ (window.focus (), field.controls[1]->Window ());
}

// Alt with Down or Up leaps from one ticked line to the next and begins again at the other end.
TEST (CmCompoDataCheckList, goesToItsMarkedLines)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=List\nDisplay=a|b|c|d\nValues=a|b|c|d\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    CmCompoDataConn& list = *dialog.form.FindField ("V")->Main ();
    dialog.form.FocusControl (&list);
    list.ClbSetCheck (0, true);
    list.LbSetCurSel (-1);
    window.key (Qt::Key_Down, Qt::AltModifier); // where it begins is never looked at
    EXPECT_EQ (list.LbGetCurSel (), -1);
    list.ClbSetCheck (2, true);
    for (const int line : {2, 0, 2})
    {
        window.key (Qt::Key_Down, Qt::AltModifier);
        EXPECT_EQ (list.LbGetCurSel (), line);
    }
    window.key (Qt::Key_Up, Qt::AltModifier);
    EXPECT_EQ (list.LbGetCurSel (), 0);
}

// All 10,000 entries are shown, sorted and ticked at once. Comparing each value with each line
// would take up to a hundred million steps, which the time limit is there to notice.
TEST (CmCompoDataConn, sortsAndMarksManyEntries)
{
    std::string entries = "0";
    for (int i = 1; i < 10'000; ++i)
        entries += "|" + std::to_string (i);
    CuDataVarList values;
    values.Set ("V", {.value = entries, .extended = {}});
    FormDialog dialog (oneField ("Type=List\nSort=Y\nDisplay=" + entries + "\nValues=" + entries + "\n"), values);
    EXPECT_TRUE (worksWithin (1000, [&] { EXPECT_TRUE (dialog.build ()) << takeMessages (); }));
    EXPECT_EQ (dialog.form.FindField ("V")->Main ()->LbGetText (3), "100"); // behind 0, 1 and 10
    // The value keeps the order of the definition, although the list is sorted as text.
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, entries);
}

TEST (CmCompoDataConn, searchesForWhatIsTyped)
{
    const UiDriver user;
    // Logs the text to find together with the mode, and so tells typing, the next match and the
    // previous one apart.
    FormDialog dialog (oneField ("Type=Text\nFindText=Y\n", R"([Handler|All@]
Function DataOnFindText_V (uData As Struct DataFindText)
  DataInternalMagic ("Log", uData.sFind & uData.iMode)
EndFunction
)"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    window.type ("x");
    window.key (Qt::Key_Down, Qt::AltModifier);
    window.key (Qt::Key_Up, Qt::AltModifier);
    // Typing searches with mode 3, Alt+Down with 2 and Alt+Up with 1. Reading the log empties it,
    // so the check below starts from nothing.
    EXPECT_EQ (dialog.takeLog (), "x3|x2|x1");

    // A field without help, in a form without any, has nothing to say, and keeps the key for itself.
    window.key (Qt::Key_F1);
    EXPECT_EQ (dialog.takeLog (), "");
}

TEST (CmCompoDataText, takesOnlyWhatItAccepts)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Text\nValidateAcceptChars=abc\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    // The x is dropped, and the a behind it still arrives.
    window.type ("bxa");
    // The entries are filled from the fields here, so this has to come before they are read.
    EXPECT_TRUE (dialog.form.ValidateAll ({})) << takeMessages ();
    EXPECT_EQ (dialog.entries.Find ("V")->value, "ba");
}

// Typing goes on where the caret is, up to the limit; what the program sets may be longer.
TEST (CmCompoDataConn, keepsTheCaretInALimitedText)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Text\nMax=6\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    CmCompoDataConn& value = *dialog.form.FindField ("V")->Main ();
    dialog.form.FocusControl (&value);
    window.type ("abcd");
    window.key (Qt::Key_Home);
    // Four letters leave room for two: x and y go in at the caret, z is refused, and nothing is
    // pushed out at the end.
    window.type ("xyz");
    EXPECT_EQ (value.GetWndText (), "xyabcd");

    // Two letters above the limit, and kept. Deleting has to work on such a text too, and must
    // take away one letter for each key.
    value.SetWndText ("12345678");
    window.key (Qt::Key_Home);
    window.key (Qt::Key_Delete);
    window.key (Qt::Key_Delete);
    window.key (Qt::Key_Delete);
    EXPECT_EQ (value.GetWndText (), "45678");
    // Set again below the limit, which has to hold once more: five letters leave room for x alone.
    value.SetWndText ("45678");
    window.key (Qt::Key_Home);
    window.type ("xyz");
    EXPECT_EQ (value.GetWndText (), "x45678");
}

// What completes the text while it is typed is selected, and the next letters replace it.
TEST (CmCompoDataConn, completesWhatIsTyped)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=EditCombo\nSearchMode=AutoComplete\nDisplay=Anna Berg|Mia Berg|Mia Wald\n"));
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    UiWindow window (&dialog);
    CmCompoDataConn& value = *dialog.form.FindField ("V")->Main ();
    dialog.form.FocusControl (&value);
    // Small letters find the entry as well. After "mia" the first match is Mia Berg; the blank and
    // the w go on from what was typed and lead to Mia Wald, which also brings its capitals.
    window.type ("mia w");
    EXPECT_EQ (value.GetWndText (), "Mia Wald");
}

// Names of files and users differ by their case alone.
TEST (CmCompoDataCombo, keepsWhatIsTyped)
{
    const UiDriver user;
    // The second kind of field takes its list from this value, so it has to be written before the
    // form is built.
    ASSERT_TRUE (CuRegSetStr ("HKCU\\Software\\Store", "Data|Home"));
    for (const char* const keys :
         {"Type=EditCombo\nDisplay=Data|Home\n", "Type=TextStore\nStore=HKCU\\Software\\Store\n"})
    {
        SCOPED_TRACE (keys);
        FormDialog dialog (oneField (keys, tellingHandler));
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        UiWindow window (&dialog);
        dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
        // The same as the entry Data but for the case. Neither Return nor Tab nor the validation
        // may put the entry in its place.
        window.type ("data");
        window.key (Qt::Key_Return);
        window.key (Qt::Key_Tab);
        ASSERT_TRUE (dialog.form.ValidateAll ({})) << takeMessages ();
        EXPECT_EQ (dialog.entries.Find ("V")->value, "data");
    }
    // The new spelling has replaced the old one at the front of the list, and none of d, da and
    // dat has been stored.
    EXPECT_EQ (CuRegGetStr ("HKCU\\Software\\Store"), "data|Home") << "and nothing that was on its way";
}

// Who types a whole entry need not choose it from the list; it counts when the field is left, and not with its form.
TEST (CmCompoDataCombo, tellsHandlersOfATypedEntry)
{
    // Types an entry in full and leaves it once by Tab, which must report it, and once by
    // cancelling the form, which must not.
    const UiDriver user;
    for (const bool isCancelled : {false, true})
    {
        FormDialog dialog (oneField ("Type=Combo\nSearchMode=ListAny\nDisplay=Anna|Carl\nValues=1|2\n",
                                     R"([Handler|All@]
Function DataOnChange_V (uData As Struct DataChange)
  Struct ccDataVar uValue = DataGetValue ()
  DataInternalMagic ("Log", "value " & uValue.sValue)
EndFunction
)"));
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        UiWindow window (&dialog);
        dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
        window.type (isCancelled ? "Carl" : "carl");
        // Forgets what typing itself may have reported, so that only leaving the field counts.
        dialog.takeLog ();
        // The list of matches is open and would get the next key; with it closed, Tab goes to the
        // field.
        QApplication::activePopupWidget ()->close (); // what fits
        if (isCancelled)
            dialog.end (UiDialog::Cancel);
        else
            window.key (Qt::Key_Tab);
        EXPECT_EQ (dialog.takeLog (), isCancelled ? "" : "value 2");
    }
}

TEST (CmCompoDataCombo, refusesWhatIsNoEntry)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Combo\nSearchMode=ListAny\nDisplay=Anna|Carl\nValues=1|2\n"));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    // Begins with the entry Carl but is none. It must be neither shortened to that entry nor
    // dropped without a word.
    UiWindow (&dialog).type ("carla");
    EXPECT_FALSE (dialog.form.ValidateAll ({})) << "it would be lost";
}

// The list has an entry without text whose value is 0, and the field starts with no value at all.
// Both look empty, but passing through with Tab must not turn null into 0.
TEST (CmCompoDataCombo, hasNoValueYetForWhoeverPassesAnEmptyEntry)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("V", {.isNull = true, .extended = {}});
    FormDialog dialog (oneField ("Type=Combo\nSearchMode=ListAny\nNullable=Y\nDisplay=|Anna\nValues=0|1\n"), values);
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    const CmCompoDataField& field = *dialog.form.FindField ("V");
    dialog.form.FocusControl (field.Main ());
    UiWindow (&dialog).key (Qt::Key_Tab);
    EXPECT_TRUE (dialog.form.GetValue (field).isNull);
}

// A limit is for what is typed. Where the value must keep it too, the user hears of it.
TEST (CmCompoDataCombo, keepsTextsBeyondItsLimit)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("V", {.value = "longer", .extended = {}});
    // Max stands before Type, so that each case can bring further keys behind its type.
    for (const char* const type : {"EditCombo\nDisplay=Hamburg\n",
                                   "Combo\nSearchMode=ListStart\nDisplay=longer|Hamburg\nValues=longer|Hamburg\n"})
    {
        FormDialog dialog (oneField ("Max=3\nType=", type), values);
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        UiWindow window (&dialog);
        CmCompoDataField& field = *dialog.form.FindField ("V");
        dialog.form.FocusControl (field.Main ());
        // Leaving the field is when its text is looked at again, and so when it could be cut down
        // to three letters.
        window.focus ()->clearFocus ();
        EXPECT_EQ (dialog.form.GetValue (field).value, "longer");
        dialog.form.FocusControl (field.Main ());
        // Hamburg has seven letters; an entry chosen from the list is not cut either.
        window.key (Qt::Key_Down);
        EXPECT_EQ (field.Main ()->GetWndText (), "Hamburg");
    }

    // Here the value itself is bound to the limit: validation refuses the six letters and does not
    // shorten them.
    FormDialog second (oneField ("Type=TextStore\nMax=3\nStore=HKCU\\Software\\Store\n"), values);
    ASSERT_TRUE (second.build () && second.present ()) << takeMessages ();
    EXPECT_FALSE (second.form.ValidateAll ({})) << second.entries.Find ("V")->value;
}

// The line break behind a text that was copied from a table is no part of the value.
TEST (CmCompoDataConn, pastesIntoOneLine)
{
    const UiDriver user;
    // Gives a case its usual outcome: a pasted 8080 arrives, and undoing brings back the 22 that
    // was typed before. Cases name only what differs.
    struct Case
    {
        const char *type, *pasted, *expected = "8080", *undone = "22";
    };
    // The cases hold bare pointers into these texts, so the texts have to live as long as the
    // cases do.
    const std::string letters (40000, 'x'), address = "file:///" + letters, path = "Z:\\" + letters;
    // What surrounds a value has to go before a limit is applied: the name of fifteen letters
    // comes with a blank in front, and cutting first would cost its last letter. A password may be
    // longer than its Max when pasted, and undoing leaves it empty. With OpenMulti each line
    // becomes a name in quotes.
    const Case cases[] = {{"Text", "8080\n"},
                          {"Number", " 8080 \n"},
                          {"Password\nConfirm=N\nCryptKey=-", "8080\n", "8080", ""},
                          {"Password\nConfirm=N\nCryptKey=-\nMax=3", "8080", "8080", ""},
                          {"EditCombo\nDisplay=a|b", "8080\n"},
                          {"ComputerName", " srv \n", "SRV"},
                          {"ComputerName", " fifteen-letters", "FIFTEEN-LETTERS"},
                          {"IP", " 192.168.100.200", "192.168.100.200"},
                          {"Path", "file:///tmp/a%20b\n", "Z:\\tmp\\a b"}, // from a file manager
                          {"Path\nDialogMode=OpenMulti", "/tmp/a b\n/tmp/c", R"("Z:\tmp\a b" "Z:\tmp\c")"},
                          {"Path", address.c_str (), path.c_str ()}};
    for (const auto& [type, pasted, expected, undone] : cases)
    {
        SCOPED_TRACE (type);
        FormDialog dialog (oneField ("Type=", type));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        UiWindow window (&dialog);
        CmCompoDataField& value = *dialog.form.FindField ("V");
        dialog.form.FocusControl (value.Main ());
        window.type ("22");
        // Selects the 22, so that the paste replaces it.
        window.key (Qt::Key_A, Qt::ControlModifier);
        QApplication::clipboard ()->setText (QLatin1String (pasted));
        window.key (Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ (dialog.form.GetValue (value).value, expected);
        // Cleaning up and pasting have to be one step: a single undo leads back, not to the text
        // as it was on the clipboard.
        window.key (Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ (dialog.form.GetValue (value).value, undone);
    }
}

// The content of a whole file, copied by mistake, would hold up the window at each key.
TEST (CmCompoDataConn, takesNoWholeFileIntoOneLine)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Text\n"));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    const CmCompoDataField& field = *dialog.form.FindField ("V");
    dialog.form.FocusControl (field.Main ());
    QApplication::clipboard ()->setText (QString (3'000'000, u'x'));
    UiWindow (&dialog).key (Qt::Key_V, Qt::ControlModifier);
    // Leaves open whether the text is cut or refused as a whole; it only must not arrive in full.
    EXPECT_LT (field.Main ()->GetWndText ().size (), 1'000'000u);

    const std::string photos (1'000'000, 'y'); // chosen in a dialog, or set by a script
    field.Main ()->SetWndText (photos);
    // Compared outside EXPECT_EQ, which would print a million letters if it failed.
    EXPECT_TRUE (field.Main ()->GetWndText () == photos);
}

// Nobody gets below it by typing. A handler may mean something by such a number.
TEST (CmCompoDataNumber, leavesNumbersOfHandlersBelowItsHardLimit)
{
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Number\nHardMin=10\n"));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    CmCompoDataField& field = *dialog.form.FindField ("V");
    // Set by the program and never touched by the user, so 0 passes although the limit is 10.
    dialog.form.SetValue (field, CwDataVar {.value = "0", .extended = {}});
    EXPECT_TRUE (dialog.form.ValidateAll ({})) << takeMessages ();
    dialog.form.FocusControl (field.Main ());
    UiWindow (&dialog).type ("1");
    EXPECT_FALSE (dialog.form.ValidateAll ({}));
    // The same number as the typed one. Writing it back must not turn it into a number of the
    // handler, or any handler that sets what it has read would lift the limit.
    dialog.form.SetValue (field, CwDataVar {.value = "1", .extended = {}});
    EXPECT_FALSE (dialog.form.ValidateAll ({})) << "has been typed, whoever writes it back";
}

// The paste is trimmed and put into capitals. Were the raw text reported first and the corrected
// one after it, the log would have two entries.
TEST (CmCompoDataConn, tellsHandlersOnceOfWhatIsPasted)
{
    const UiDriver user;
    for (const char* const pasted : {"srv\n", " srv "})
    {
        FormDialog dialog (oneField ("Type=ComputerName\n", tellingHandler));
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
        QApplication::clipboard ()->setText (QLatin1String (pasted));
        UiWindow (&dialog).key (Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ (dialog.takeLog (), "SRV") << pasted;
    }
}

// Whoever empties the field means that entry. The form that clears it does not.
TEST (CmCompoDataCombo, tellsHandlersOfTheEmptyEntry)
{
    const UiDriver user;
    for (const bool isCleared : {false, true})
    {
        // The first entry has no text and the value 0, so an empty input can mean either that
        // entry or nothing.
        FormDialog dialog (oneField ("Type=Combo\nSearchMode=ListAny\nDisplay=|Anna\nValues=0|1\n", tellingHandler));
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        UiWindow window (&dialog);
        dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
        // Gives both ways of emptying the field something to remove.
        window.type ("x");
        if (isCleared)
            dialog.form.ClearFields (CmCompoData::AllPages);
        else
            window.key (Qt::Key_Backspace);
        // Only what leaving the field reports is of interest.
        dialog.takeLog ();
        window.key (Qt::Key_Tab);
        // Emptied by hand, the field stands for the entry 0; cleared by the form, it stays without
        // a value and reports nothing.
        EXPECT_EQ (dialog.takeLog (), isCleared ? "" : "0");
    }
}

// Tab leaves V for Next, but the handler that runs on leaving disables Next, as carl is the entry
// with the value 2. The focus has to go on to Last and must not get lost.
TEST (CmCompoDataCombo, isLeftForTheFieldBehindTheOneThatATypedEntryDisables)
{
    const UiDriver user;
    FormDialog dialog (R"([Data]
Required=N
V
Next
Last
[Data|V]
Type=Combo
Config=V
SearchMode=ListAny
Display=Anna|Carl
Values=1|2
[Data|Next]
Type=Text
Config=Next
[Data|Last]
Type=Text
Config=Last
[Handler|All@]
Function DataOnChange_V (uData As Struct DataChange)
  Struct ccDataVar uValue = DataGetValue ()
  DataEnable ("Next", uValue.sValue <> "2")
EndFunction
)");
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow window (&dialog);
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    window.type ("carl");
    window.key (Qt::Key_Tab);
    // Goes wherever the focus is, so the check of Last below shows where Tab has led.
    window.type ("x");
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, "2");
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("Last")).value, "x");
}

// The list then has only what fits.
TEST (CmCompoDataCombo, takesAnotherEntryFromTheHandlerOfATypedOne)
{
    // Typing oslo leaves only Oslo in the list, yet the handler then sets r, the value of Rome.
    // The field has to find it among all its entries. Set to r, the value no longer meets the
    // condition, so a further call would change nothing.
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Combo\nSearchMode=ListAny\nDisplay=Rome|Oslo\nValues=r|o\n", R"(
[Handler|All@]
Function DataOnChange_V (uData As Struct DataChange)
  Struct ccDataVar uValue = DataGetValue ()
  If (uValue.sValue = "o")
    DataSetValue (, "r")
  EndIf
EndFunction
)"));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    UiWindow window (&dialog);
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    window.type ("oslo");
    window.key (Qt::Key_Tab);
    EXPECT_EQ (dialog.form.GetValue (*dialog.form.FindField ("V")).value, "r");
}

// Speech control writes and presses without keys and mouse.
TEST (CmCompoDataConn, tellsHandlersOfWhatScreenReadersDo)
{
    const UiDriver user;
    // Each type with what the handler should log. The field that is read-only must not take the
    // text and so reports nothing.
    for (const auto& [type, value] : {std::pair {"Bool", "Y"},
                                      {"Radio\nDisplay=a|b\nValues=1|2", "1"},
                                      {"Text", "new"},
                                      {"Text\nReadOnly=Y", ""},
                                      {"EditCombo\nDisplay=a|b", "new"}})
    {
        SCOPED_TRACE (type);
        FormDialog dialog (oneField ("Type=", std::string (type).append (tellingHandler)));
        ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
        QWidget* const window = dialog.form.FindField ("V")->Main ()->Window ();
        auto* const box = dynamic_cast<QComboBox*> (window);
        // In a combo box that can be typed in, the text belongs to the line edit inside it, so
        // that is the one to ask.
        QAccessibleInterface& access =
            *QAccessible::queryAccessibleInterface (box ? static_cast<QWidget*> (box->lineEdit ()) : window);
        // Inputs offer an interface for their text; the check box and the option have none and are
        // toggled by their action instead.
        if (QAccessibleEditableTextInterface* const text = access.editableTextInterface ())
            text->replaceText (0, 0, QStringLiteral ("new"));
        else
            access.actionInterface ()->doAction (QAccessibleActionInterface::toggleAction ());
        EXPECT_EQ (dialog.takeLog (), value);
    }
}

// Screen keyboards and dictation bring letters as a paste does.
TEST (CmCompoDataConn, takesBlanksFromScreenKeyboards)
{
    // A paste loses the blanks around it, but here the blank arrives alone, as a text of its own,
    // and trimming it would turn "a b" into "ab". The excluded character makes the field check
    // what comes in.
    const UiDriver user;
    FormDialog dialog (oneField ("Type=Text\nValidateExcludeChars=#\nValidateCharMsg=No.\n"));
    ASSERT_TRUE (dialog.build () && dialog.present ()) << takeMessages ();
    CmCompoDataField& field = *dialog.form.FindField ("V");
    for (const char* const letter : {"a", " ", "b"})
    {
        QInputMethodEvent typed;
        typed.setCommitString (QLatin1String (letter));
        QApplication::sendEvent (field.Main ()->Window (), &typed);
    }
    EXPECT_EQ (dialog.form.GetValue (field).value, "a b");
}

// A blank in the name that somebody types to find it must tick nothing on its way.
TEST (CmCompoDataConn, findsNamesWithBlanks)
{
    const UiDriver user;
    for (const auto& [type, value] : {std::pair {"List", ""}, std::pair {"Combo", "2"}})
    {
        FormDialog dialog (oneField ("Display=New York|New Orleans|Rome\nValues=1|2|3\nType=", type));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        UiWindow window (&dialog);
        CmCompoDataField& field = *dialog.form.FindField ("V");
        dialog.form.FocusControl (field.Main ());
        // The time within which keys belong to one search. If it ran out on the way, "or" would
        // start a new search and not find New Orleans.
        QApplication::setKeyboardInputInterval (60000); // the machine may be busy
        window.type ("new or");
        // In the list the search only moves to a line, so nothing is chosen yet; in the combo box
        // the line that is found is the value.
        EXPECT_EQ (dialog.form.GetValue (field).value, value);
        if (const auto* const list = window.find<QListWidget> ())
        {
            EXPECT_EQ (list->currentRow (), 1);
            // With the name found, the blank does its usual work and ticks the line.
            window.key (Qt::Key_Space);
            EXPECT_EQ (dialog.form.GetValue (field).value, "2");
        }
    }
}

// "Clear" stands beside "OK".
TEST (CmCompoDataConn, undoesWhatAButtonHasCleared)
{
    // Setting a text in Qt's inputs normally drops their undo history, so clearing has to be done
    // as an edit that can be taken back, for one line as for many.
    const UiDriver user;
    for (const char* const type : {"Text", "MultiText"})
    {
        FormDialog dialog (oneField ("Type=", type));
        ASSERT_TRUE (dialog.build ()) << takeMessages ();
        ASSERT_TRUE (dialog.present ());
        UiWindow window (&dialog);
        CmCompoDataField& field = *dialog.form.FindField ("V");
        dialog.form.FocusControl (field.Main ());
        window.type ("much");
        dialog.form.ClearFields (CmCompoData::AllPages);
        EXPECT_EQ (dialog.form.GetValue (field).value, "") << type;
        // A single undo has to bring the whole word back, not its last letter.
        window.key (Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ (dialog.form.GetValue (field).value, "much") << type;
    }
}

// A value of the caller may be one that nobody could type.
TEST (CmCompoDataConn, complainsOfNothingThatNobodyHasTyped)
{
    const UiDriver user;
    CuDataVarList values;
    values.Set ("V", {.value = "abc", .extended = {}});
    FormDialog dialog (oneField ("Type=Text\nValidateAcceptChars=xyz\nValidateCharMsg=Only xyz.\n"), values);
    ASSERT_TRUE (dialog.build ()) << takeMessages ();
    ASSERT_TRUE (dialog.present ());
    dialog.form.FocusControl (dialog.form.FindField ("V")->Main ());
    // Puts the caller's value in a second time, which must not count as typing either.
    dialog.form.ResetFields (CmCompoData::AllPages);
    // A complaint would be a window of its own, so no visible one may exist besides the dialog.
    for (const QWidget* const window : QApplication::topLevelWidgets ())
        EXPECT_TRUE (window == &dialog || !window->isVisible ());
}
