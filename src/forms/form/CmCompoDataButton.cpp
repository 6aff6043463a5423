/*
 * Makes the check box or radio button of a field and passes its clicks on to the form.
 * SetEnableLink ties the button to another field, which then names it, decides that it has a tip
 * and is reported to the form with each click.
 */
#include "forms/form/CmCompoDataButton.h"

#include "base/CuText.h"
#include "platform/ui/UiRadioButton.h"
#include "platform/ui/text.h"

#include <QButtonGroup>
#include <QCheckBox>

namespace
{
// Radio buttons of different fields stand in the same page: each field has a group of its own.
QButtonGroup* groupFor (QWidget& parent, bool isFirst)
{
    if (!isFirst)
        if (const auto buttons = parent.findChildren<QRadioButton*> (Qt::FindDirectChildrenOnly); !buttons.isEmpty ())
            return buttons.back ()->group ();
    return new QButtonGroup (&parent);
}
}

QWidget* CmCompoDataButton::MakeWindow (QWidget* parent, unsigned style)
{
    QAbstractButton* button;
    if (style & (CmStyle::Radio | CmStyle::FirstRadio))
    {
        // Must come before the new radio button is made: groupFor takes the group of the page's
        // last one, and would find the new one, which has none yet.
        QButtonGroup* const group = groupFor (*parent, style & CmStyle::FirstRadio);
        auto* const radio = new UiRadioButton (parent);
        if (hasAction_)
            radio->doubleClicked = [this] { owner_.DoubleClicked (); };
        group->addButton (radio);
        button = radio;
    }
    else
        button = new QCheckBox (parent);
    // The signal is clicked and not toggled: setChecked does not emit it, so a check set by the
    // program runs no handlers.
    QObject::connect (button, &QAbstractButton::clicked, button,
                      [this]
                      {
                          UpdateTip ();
                          FireChanged (linked_);
                      });
    return button;
}

void CmCompoDataButton::SetEnableLink (CmCompoDataField& field)
{
    linked_ = &field;
    if (Window ())
        NameParts (*field.variable);
    UpdateTip ();
}

void CmCompoDataButton::UpdateTip ()
{
    if (linked_)
        SetToolTip (CuPickText (GetCheck () ? CuText {"Eingabefeld ist aktiviert", "Control is activated"}
                                            : CuText {"Eingabefeld ist deaktiviert", "Control is deactivated"}));
}
