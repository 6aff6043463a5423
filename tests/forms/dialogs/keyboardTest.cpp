// Forms without a mouse and without a screen: the letter of each title leads to its field, and whatever the Tab key
// reaches has a name. The forms are those of the gallery, which have all kinds of fields.
#include "driver/UiDriver.h"
#include "places.h"
#include "platform/files/drives.h"
#include "ui/windows/CuDataDialog.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QLabel>
#include <QLineEdit>

#include <set>

namespace
{
// Presses Alt with the marked letter of each title and looks where the focus has gone. Two titles
// with the same letter show up here, as one of them does not reach its field.
void pressLetters (UiWindow& form)
{
    for (const QLabel* const title : form.widget ()->findChildren<QLabel*> ())
    {
        const QWidget* const field = title->buddy ();
        // The place behind the ampersand: 1 for "&Value:". Without an ampersand indexOf gives -1,
        // and the sum 0 stands for no letter.
        const auto letter = title->text ().indexOf (u'&') + 1;
        if (!field || !field->isEnabled () || letter == 0)
            continue;
        // Qt numbers the letter keys by their capitals, so the character can be used as the key.
        form.key (static_cast<Qt::Key> (title->text ().at (letter).toUpper ().unicode ()), Qt::AltModifier);
        const QWidget* const focus = form.focus ();
        EXPECT_TRUE (focus == field || field->isAncestorOf (focus)) << title->text ().toStdString ();
    }
}

// Asks what a screen reader would say of each control that Tab stops at.
void readNames (const UiWindow& form)
{
    std::set<QString> ofTexts;
    for (QWidget* const control : form.widget ()->findChildren<QWidget*> ())
    {
        // A control with a focus proxy passes the focus on; the proxy is the one that needs the
        // name.
        if (!control->isVisible () || !(control->focusPolicy () & Qt::TabFocus) || control->focusProxy ())
            continue;
        const QAccessibleInterface* const spoken = QAccessible::queryAccessibleInterface (control);
        QString name = spoken->text (QAccessible::Name);
        // A control may have its name from a label beside it instead of its own, so both are put
        // together.
        for (const auto& [label, relation] : spoken->relations (QAccessible::Label))
            name += label->text (QAccessible::Name);
        EXPECT_FALSE (name.isEmpty ()) << control->metaObject ()->className () << " at " << control->x () << ", "
                                       << control->y ();
        // Only one-line inputs are entered in the set, because the condition ends early for
        // others. Options or buttons may share a name, but two inputs that sound alike could not
        // be told apart.
        const bool isNew = !dynamic_cast<const QLineEdit*> (control) || ofTexts.insert (name).second;
        EXPECT_TRUE (isNew) << "twice: " << name.toStdString ();
    }
}

TEST (Form, worksWithoutMouseAndScreen)
{
    const UiDriver user;
    for (const auto& [file, title] :
         {std::pair ("texts", "Texts"), std::pair ("choices", "Choices"), std::pair ("trees", "Trees"),
          std::pair ("tables", "Tables"), std::pair ("prose", "Long texts"), std::pair ("places", "Places")})
    {
        user.expect (title,
                     [] (UiWindow& form)
                     {
                         pressLetters (form);
                         readNames (form);
                         form.press ("Cancel");
                     });
        // Each form gets fresh values, so nothing is carried over from the one before.
        CuDataVarList values;
        CuDataRequest request {
            .values = values,
            .file = platform::programPath (VELANTIS_TESTS "/gallery/forms/" + std::string (file) + ".cfg"),
            .section = "Data"};
        CuDataDialog::Run (request);
    }
}
}
