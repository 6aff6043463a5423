// Somebody who fills in nothing, or the wrong thing: each OK leads to the next field that is not right, on whatever
// page it stands, says what is wrong, and leaves everything that was typed as it is.
#include "driver/UiDriver.h"
#include "messages.h"
#include "platform/ui/UiDialog.h"
#include "settings/CwCfgFile.h"
#include "ui/windows/CuDataDialog.h"

#include <gtest/gtest.h>

#include <QLabel>

namespace
{
// One row of the table below: a field, the wrong value it starts with and the keys that put it
// right.
struct Field
{
    // The keys become part of the field's section in the definition, wrong is handed to the dialog
    // as its value, and complaint needs to be only a part of what the message says.
    const char *keys, *wrong, *complaint;
    // Null leaves the field wrong, which is possible only in the last row, as OK would stop there
    // again.
    const char* keysThatMendIt; // "\n" is the key that goes down, " " marks
};
// The order is that of the form, and so that of the complaints. What is typed replaces the wrong
// value: 10 is mended by 9, whereas 109 would still be above the maximum.
constexpr Field fields[] = {
    {"Type=Text\n", "", "Please enter a text.", "a"},
    {"Type=Text\nValidateEditPattern=\\d*\nValidateFinalPattern=\\d\\d\nValidateInvalidMsg=Two digits.\n", "1",
     "Two digits.", "12"},
    {"Type=Number\nMin=5\nMax=9\n", "10", "Please enter a value from 5 to 9; 10 is not e legal value.", "9"},
    {"Type=IP\n", "10.0.0", "Please enter a valid IP address", "10.0.0.1"},
    {"Type=ComputerName\n", "", "Please enter a computer name.", "srv"},
    {"Type=Path\nPathType=Directory\nMustExist=Y\n", "C:\\none", "There is no directory with the name", "C:\\"},
    {"Type=Float\nMax=1.5\n", "1.6", "The value must not be more then 1.5.", "1.5"},
    {"Type=EMail\n", "anna@", "Please use a format like", "anna@example.com"},
    {"Type=Link\n", "https:", "Please use a format like", "https://example.com"},
    {"Type=Version\n", "1.", "1.", "1.2"},
    {"Type=TimeSpan\nMax=1\n", "2", "Please do not specify values greater than", "1"},
    {"Type=Password\n", "", "Please enter a text.", "secret\tsecret"},
    {"Type=Combo\nDisplay=one|two\nValues=1|2\n", "", "Please select one entry from the combo box list.", "t"},
    {"Type=EditCombo\nDisplay=one\n", "", "Please enter a text or select an entry", "x"},
    {"Type=List\nDisplay=one|two\nValues=1|2\n", "", "Please select at least one entry from the list.", "\n "},
    {"Type=Radio\nDisplay=one|two\nValues=1|2\n", "none", "Please select one of the options.", " "},
    {"Type=SimpleDate\nShowControl=6\nRequiredControl=6\n", "", "Please select a month.", "J\t\n"},
    {"Type=MultiText\n", "", "Please enter a text.", "a"},
    {"Type=RichEdit\nContentType=SimpleRtf\n", "", "Please enter a text.", "a"},
    {"Type=TableInput\nLayout=a\nMinInput=1\nDataFile=.\nDataSec=Data\nRequiredMsg=A line, please.\n", "",
     "A line, please.", nullptr}};

// Serves as name, Config key and title at once, so that the value finds its field and isInField
// finds the title.
std::string nameOf (int field)
{
    return "F" + std::to_string (field);
}

// Grows two texts in one loop, because the list of names under [Data] has to be complete before
// the first section of a field begins.
std::string definition ()
{
    std::string form = "[Data]\nTitle=Form\n", sections = "[DataTabs]\nA=A\nB=B\nC=C\n";
    for (int i = 0; const Field& field : fields)
    {
        const std::string name = nameOf (i);
        form += name + "\n";
        sections.append ("[Data|")
            .append (name)
            .append ("]\nConfig=")
            .append (name)
            .append ("\nTitle=")
            .append (name);
        // Seven fields go on each page: field 6 is the last on A, field 7 the first on B, field 14
        // the first on C. There is room for 21. The keys end with a line break, which the next
        // section header needs.
        sections.append (":\nTabPage=").append (1, "ABC"[i / 7]).append ("\n").append (field.keys);
        ++i;
    }
    return form + sections;
}

// Finds the field by its title. The focus may be in a part of the field, as in a date made of
// several lists, so descendants of the buddy count too.
bool isInField (const UiWindow& form, const std::string& name)
{
    for (const QLabel* const title : form.widget ()->findChildren<QLabel*> ())
        if (title->buddy () && title->text ().toStdString () == name + ":")
            return title->buddy () == form.focus () || title->buddy ()->isAncestorOf (form.focus ());
    return false;
}

// Types into whatever has the focus, so it relies on OK having led to the wrong field.
void mend (UiWindow& form, std::string_view keys)
{
    for (const char key : keys)
        if (key == '\n')
            form.key (Qt::Key_Down);
        else if (key == '\t')
            form.key (Qt::Key_Tab);
        else
            form.type ({&key, 1});
}

TEST (Complaints, leadToWhatIsWrong)
{
    const UiDriver user;
    CuDataVarList values;
    for (int i = 0; const Field& field : fields)
        values.Set (nameOf (i++), {field.wrong});
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText (definition ())) << takeMessages ();
    CuDataRequest request {.values = values, .definition = &file, .section = "Data"};
    user.expect ("Form",
                 [&user] (UiWindow& form)
                 {
                     for (int i = 0; const Field& field : fields)
                     {
                         SCOPED_TRACE (field.keys);
                         // The answer to the message has to be waiting before OK is pressed, since
                         // the press is what brings the message up.
                         user.expect ("Velantis",
                                      [&field] (UiWindow& box)
                                      {
                                          EXPECT_TRUE (box.shows (field.complaint)) << box.texts ().front ();
                                          box.press ("Ok");
                                      });
                         form.press ("OK");
                         // The message was in front until now; the form has to be active again
                         // before its focus is looked at and keys are sent to it.
                         form.bringToFront ();
                         EXPECT_TRUE (isInField (form, nameOf (i++)));
                         if (field.keysThatMendIt)
                             mend (form, field.keysThatMendIt);
                     }
                     // The table is still without a line, so the form can be left only this way,
                     // and Run has to report it.
                     form.press ("Cancel");
                 });
    EXPECT_EQ (CuDataDialog::Run (request).code, UiDialog::Cancel) << takeMessages ();
}
}
