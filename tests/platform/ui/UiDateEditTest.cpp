/*
 * Drives a date field with German notation through typed keys, pasted text and its calendar popup,
 * and compares the date that the field reports. Each round sets a known date first, because
 * incomplete input is filled up from what stood there before. The second test opens the calendar
 * with F4 and leaves it once with Escape and once with Return.
 */
#include "platform/ui/UiDateEdit.h"

#include "driver/UiDriver.h"
#include "platform/ui/UiDialog.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QClipboard>
#include <QPointer>
#include <QTest>

// Over a day in February, as people in Germany write dates.
TEST (UiDateEdit, takesTheDateThatWasMeant)
{
    const UiDriver user;
    UiDialog dialog;
    UiDateEdit edit (&dialog, UiDateEdit::Kind::Date, false, QLocale (QLocale::German));
    dialog.show ();
    UiWindow window (&dialog);
    const struct
    {
        const char *typed, *pasted;
        QDate date;
    } cases[] = {
        {"30.11.2027", "", {2027, 11, 30}},   {"31122027", "", {2027, 12, 31}}, {"3.4.28", "", {2028, 4, 3}},
        {"31.2.2026", "", {2026, 2, 28}},     {"3", "", {2027, 2, 3}},          {"", "24.12.26", {2026, 12, 24}},
        {"", " 2026-12-24\n", {2026, 12, 24}}};
    // Each input has to give the same date whether one part, everything or nothing is selected
    // when it begins.
    for (const auto& [typed, pasted, date] : cases)
        for (const std::string_view start : {"first part", "all", "click"})
        {
            // The missing parts come from here: "3" becomes 3 February 2027. "31.2.2026" ends on
            // the 28th, the last day of that month.
            edit.setValue (QDate (2027, 2, 28).startOfDay ());
            edit.setFocus (Qt::TabFocusReason);
            if (start == "all")
                window.key (Qt::Key_A, Qt::ControlModifier);
            else if (start == "click") // nothing is selected then, either
                window.key (Qt::Key_Home);
            window.type (typed);
            QApplication::clipboard ()->setText (QLatin1String (pasted));
            if (*pasted)
                window.key (Qt::Key_V, Qt::ControlModifier);
            EXPECT_EQ (edit.value ()->date (), date) << typed << pasted << ' ' << start;
            edit.findChild<QWidget*> ()->clearFocus ();
        }

    edit.setFocus (Qt::TabFocusReason);
    // Takes the last digit from 2027 and puts an 8 there.
    window.key (Qt::Key_End);
    window.key (Qt::Key_Backspace);
    window.type ("8");
    EXPECT_EQ (edit.value ()->date ().year (), 2028) << "it is what stands there";
    edit.setValue (QDate (2027, 2, 28).startOfDay ());
    EXPECT_EQ (edit.value ()->date ().year (), 2027) << "as a handler corrects it";
}

TEST (UiDateEdit, keepsTheDateWhenTheCalendarIsLeft)
{
    const UiDriver user;
    UiDialog dialog;
    UiDateEdit edit (&dialog, UiDateEdit::Kind::Date, false, QLocale (QLocale::German));
    dialog.show ();
    edit.setFocus ();
    edit.setValue (QDate (2027, 2, 8).startOfDay ());
    // Down goes one week on, from 8 to 15. Escape drops that, so the second round starts from 8
    // again, and Return keeps it.
    for (const auto& [key, day] : {std::pair (Qt::Key_Escape, 8), std::pair (Qt::Key_Return, 15)})
    {
        UiWindow (&dialog).key (Qt::Key_F4);
        // Becomes null if closing deletes the popup, so the check below copes with a deleted
        // calendar and a hidden one.
        const QPointer<QWidget> calendar = QApplication::activePopupWidget ();
        ASSERT_TRUE (calendar);
        for (const Qt::Key pressed : {Qt::Key_Down, key})
            QTest::keyClick (calendar->focusWidget (), pressed);
        EXPECT_FALSE (calendar && calendar->isVisible ());
        EXPECT_EQ (edit.value ()->date (), QDate (2027, 2, day));
    }
}
