/*
 * Gives check boxes and radio buttons an accessible interface whose toggle action is a real click,
 * and reports changed marks in lists and trees. install() registers make(), which the toolkit
 * calls when it needs an interface for an object; ChoiceAccess then answers from the live button
 * and keeps no copy of its state. tellMark() stands apart from this and uses whatever interface
 * the view already has.
 */
#include "platform/ui/UiChoiceAccess.h"

#include <QAccessibleWidget>
#include <QCheckBox>
#include <QRadioButton>
#include <QRegularExpression>
#include <QStyle>
#include <QStyleOptionButton>

namespace
{
class ChoiceAccess : public QAccessibleWidget
{
public:
    ChoiceAccess (QAbstractButton& button, QAccessible::Role role)
        : QAccessibleWidget (&button, role), button_ (button)
    {
        // Lets the toolkit report the objects connected to this signal as controlled by the
        // button.
        addControllingSignal (QStringLiteral ("toggled(bool)"));
    }

    QAccessible::State state () const override
    {
        QAccessible::State state = QAccessibleWidget::state ();
        const auto* const box = dynamic_cast<QCheckBox*> (&button_);
        state.checkable = true;
        state.checked = button_.isChecked ();
        // A half-ticked box counts as checked for the button too, so both flags are set then.
        state.checkStateMixed = box && box->checkState () == Qt::PartiallyChecked;
        state.pressed = button_.isDown ();
        return state;
    }

    QRect rect () const override // where a click counts
    {
        QStyleOptionButton option;
        option.initFrom (&button_);
        // initFrom copies no text, and the style may need it to measure the area.
        option.text = button_.text ();
        const QRect place = button_.style ()->subElementRect (
            role () == QAccessible::CheckBox ? QStyle::SE_CheckBoxClickRect : QStyle::SE_RadioButtonClickRect,
            &option, &button_);
        return button_.isVisible () ? QRect (button_.mapToGlobal (place.topLeft ()), place.size ()) : QRect ();
    }

    QString text (QAccessible::Text kind) const override
    {
        if (kind == QAccessible::Accelerator)
            return button_.shortcut ().toString (QKeySequence::NativeText);
        static const QRegularExpression accessKey (QStringLiteral ("&(.)"));
        const bool isNamed =
            kind != QAccessible::Name || !button_.accessibleName ().isEmpty () || button_.text ().isEmpty ();
        // Takes out the access key marks: "&Save" is read as "Save", and "R&&D" as "R&D". text()
        // returns a copy, so the button keeps its own. A name that was set explicitly goes first.
        return isNamed ? QAccessibleWidget::text (kind) : button_.text ().replace (accessKey, QStringLiteral ("\\1"));
    }

    QStringList actionNames () const override
    {
        const QStringList others = QAccessibleWidget::actionNames ();
        return button_.isEnabled () ? QStringList (toggleAction ()) + others : others;
    }
    void doAction (const QString& name) override
    {
        if (name != toggleAction ())
            QAccessibleWidget::doAction (name);
        else if (button_.isEnabled ())
            button_.click ();
    }

private:
    QAbstractButton& button_;
};

QAccessibleInterface* make (const QString&, QObject* object)
{
    if (auto* const box = dynamic_cast<QCheckBox*> (object))
        return new ChoiceAccess (*box, QAccessible::CheckBox);
    auto* const radio = dynamic_cast<QRadioButton*> (object);
    // Null for other objects leaves them to the toolkit's other factories. The toolkit owns the
    // interface that is returned.
    return radio ? new ChoiceAccess (*radio, QAccessible::RadioButton) : nullptr;
}
}

void UiChoiceAccess::install ()
{
    QAccessible::installFactory (make);
}

void UiChoiceAccess::tellMark (QWidget& view)
{
    // Without a listener no interface is built, which keeps this cheap for views that are ticked
    // often.
    QAccessibleInterface* const lines =
        QAccessible::isActive () ? QAccessible::queryAccessibleInterface (&view) : nullptr;
    if (QAccessibleInterface* const line = lines ? lines->focusChild () : nullptr)
    {
        QAccessible::State changed;
        // Names the flag that has changed, not its new value; listeners ask the line for that.
        changed.checked = true;
        QAccessibleStateChangeEvent event (line, changed);
        QAccessible::updateAccessibility (&event);
    }
}
