#include "dialogs/CmScriptDescDlg.h"

#include "driver/UiDriver.h"

#include <gtest/gtest.h>

#include <QTextBrowser>

TEST (CmScriptDescDlg, ShowsEveryWordAndBlank)
{
    const UiDriver user;
    const struct
    {
        const char* text;
        bool isRich;
        const char* shown;
    } cases[] = {{"{\\rtf1 {\\b Bold} and {\\i italic}\\par x\\par\n}", true, "Head\nBold and italic\nx"},
                 {"a  b\n\tc <i>", false, "Head\na  b\n\tc <i>"},
                 {"{\\rtf1 not closed", true, "Head\n{\\rtf1 not closed"}};
    for (const auto& [text, isRich, shown] : cases)
    {
        user.expect ("Description",
                     [&] (UiWindow& window)
                     {
                         EXPECT_EQ (window.find<QTextBrowser> ()->toPlainText ().toStdString (), shown);
                         window.press ("Ok");
                     });
        CmScriptDescDlg (nullptr, {.text = text, .isRich = isRich, .heading = " Head "}).run ();
    }
}
