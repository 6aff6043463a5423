#include "platform/ui/UiDateEdit.h"

#include "platform/ui/screen.h"

#include <QCheckBox>
#include <QDateTimeEdit>

namespace
{
// The year with its century: a form must not guess it.
QString dateFormat (const QLocale& locale)
{
    QString format = locale.dateFormat (QLocale::ShortFormat);
    if (!format.contains (QStringLiteral ("yyyy")))
        format.replace (QStringLiteral ("yy"), QStringLiteral ("yyyy"));
    return format;
}
}

UiDateEdit::UiDateEdit (QWidget* parent, Kind kind, bool canBeEmpty, const QLocale& locale)
    : QWidget ((platform::startScreen (), parent)), kind_ (kind), edit_ (new QDateTimeEdit (this))
{
    const auto tell = [this]
    {
        if (changed)
            changed ();
    };
    edit_->setLocale (locale); // of the calendar
    edit_->setDateTime (QDateTime::currentDateTime ());
    edit_->setDisplayFormat (kind == Kind::Date ? dateFormat (locale) : QStringLiteral ("HH:mm:ss"));
    edit_->setCalendarPopup (kind == Kind::Date);
    connect (edit_, &QDateTimeEdit::dateTimeChanged, this, tell);
    setFocusProxy (edit_);
    if (!canBeEmpty)
        return;
    isGiven_ = new QCheckBox (this);
    isGiven_->setChecked (true);
    connect (isGiven_, &QCheckBox::toggled, this,
             [this, tell] (bool on)
             {
                 edit_->setEnabled (on);
                 setFocusProxy (on ? static_cast<QWidget*> (edit_) : isGiven_);
                 tell ();
             });
}

std::optional<QDateTime> UiDateEdit::value () const
{
    if (isGiven_ && !isGiven_->isChecked ())
        return {};
    return edit_->dateTime ();
}

void UiDateEdit::setValue (const std::optional<QDateTime>& value)
{
    const auto kept = std::exchange (changed, nullptr);
    edit_->setDateTime (value.value_or (QDateTime::currentDateTime ()));
    if (isGiven_)
        isGiven_->setChecked (value.has_value ());
    changed = kept;
}

void UiDateEdit::resizeEvent (QResizeEvent*)
{
    const int box = isGiven_ ? isGiven_->sizeHint ().width () + 4 : 0;
    if (isGiven_)
        isGiven_->setGeometry (0, 0, box, height ());
    edit_->setGeometry (box, 0, width () - box, height ());
}
