#include "platform/ui/UiDateEdit.h"

#include "platform/ui/metrics.h"
#include "platform/ui/screen.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QClipboard>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QPainter>
#include <QTextCharFormat>
#include <QToolButton>

#include <algorithm>
#include <map>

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

bool isDigit (const QString& text)
{
    return text.size () == 1 && text.front ().isDigit ();
}

bool isMark (const QString& text)
{
    return text.size () == 1 && QStringLiteral (".,:;/- ").contains (text);
}
}

// With a line around it, and in the colours of all other windows.
class UiDateEdit::Calendar : public QCalendarWidget
{
public:
    Calendar ()
    {
        constexpr int lineWidth = 1;
        setContentsMargins (lineWidth, lineWidth, lineWidth, lineWidth);
        setVerticalHeaderFormat (NoVerticalHeader);
        QTextCharFormat weekend;
        weekend.setForeground (platform::systemColor (platform::SystemColor::SecondText));
        for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
            setWeekdayTextFormat (day, weekend);

        if (auto* const bar = findChild<QWidget*> (QStringLiteral ("qt_calendar_navigationbar")))
        {
            bar->setBackgroundRole (QPalette::Window);
            bar->layout ()->setContentsMargins (3, 3, 3, 3);
        }
        const auto turn = [this] (const QString& name, Qt::ArrowType arrow, const QString& text)
        {
            auto* const button = findChild<QToolButton*> (name);
            if (!button)
                return;
            button->setArrowType (arrow);
            button->setAccessibleName (text);
            button->setToolTip (text);
        };
        if (auto* const days = findChild<QWidget*> (QStringLiteral ("qt_calendar_calendarview")))
        {
            const auto name = [this, days] {
                days->setAccessibleName (locale ().standaloneMonthName (monthShown ()) + u' ' +
                                         QString::number (yearShown ()));
            };
            name ();
            connect (this, &QCalendarWidget::currentPageChanged, days, name);
        }
        turn (QStringLiteral ("qt_calendar_prevmonth"), Qt::LeftArrow, tr ("Previous month"));
        turn (QStringLiteral ("qt_calendar_nextmonth"), Qt::RightArrow, tr ("Next month"));
    }

protected:
    void paintEvent (QPaintEvent*) override
    {
        QPainter painter (this);
        painter.fillRect (rect (), platform::systemColor (platform::SystemColor::Border));
        painter.fillRect (contentsRect (), palette ().color (QPalette::Base));
    }

    void showEvent (QShowEvent* event) override
    {
        QCalendarWidget::showEvent (event);
        before_ = selectedDate ();
    }

    // Each arrow key has changed the date already.
    void keyPressEvent (QKeyEvent* event) override
    {
        if (event->matches (QKeySequence::Cancel))
            setSelectedDate (before_);
        QCalendarWidget::keyPressEvent (event);
    }

private:
    QDate before_;
};

// Takes dates and times as people write them. The toolkit goes on by itself behind the last digit that a part can have,
// and once more at the mark that is then typed, so that "24.12.2026" left the month out; it refuses the 29th of
// February until the year is there, all days from the 30th on while that month is shown, and a year of two digits for
// good.
class UiDateEdit::Parts : public QDateTimeEdit
{
public:
    using QDateTimeEdit::QDateTimeEdit;

    // With what has been typed, be it ever so short.
    QDateTime typed () const
    {
        const auto part = [this] (Section section, int otherwise)
        {
            const auto found = typed_.find (section);
            return found == typed_.end () ? otherwise : found->second.toInt ();
        };
        const QDate shown = date ();
        const QTime now = time ();
        int year = part (YearSection, shown.year ());
        if (const auto found = typed_.find (YearSection); found != typed_.end () && found->second.size () <= 2)
            year += QDate::currentDate ().year () / 100 * 100;
        const int month = part (MonthSection, shown.month ()), day = part (DaySection, shown.day ());
        const QDate wanted (year, month, std::min (day, std::max (QDate (year, month, 1).daysInMonth (), 1)));
        const QTime clock (part (HourSection, now.hour ()), part (MinuteSection, now.minute ()),
                           part (SecondSection, now.second ()));
        return {year >= 1000 && wanted.isValid () ? wanted : shown, clock.isValid () ? clock : now};
    }

    void accept ()
    {
        if (!typed_.empty ())
            setDateTime (typed ());
        forget ();
    }

    void forget ()
    {
        typed_.clear ();
        lastPart_ = NoSection;
    }

protected:
    void keyPressEvent (QKeyEvent* event) override
    {
        const QString text = event->text ();
        if (text.isEmpty () && event->key () == Qt::Key_Shift)
            return;
        if (calendarPopup () && (event->key () == Qt::Key_F4 ||
                                 (event->key () == Qt::Key_Down && event->modifiers ().testFlag (Qt::AltModifier))))
            return showCalendar ();
        if (event->matches (QKeySequence::Paste) && paste ())
            return;
        if (isDigit (text) && lineEdit ()->selectedText () == lineEdit ()->text ())
            setSelectedSection (sectionAt (0)); // the toolkit takes no digit for all of it
        const bool hasGoneOn = std::exchange (hasGoneOn_, false);
        const Section part = currentSection ();
        if (isDigit (text) && part != lastPart_ && lineEdit ()->text () == textFromDateTime (dateTime ()))
            setSelectedSection (part); // nor one more for a part that is full, as after a click into it
        if (isMark (text))
        {
            // The mark that the reader's country uses, whatever was typed.
            QKeyEvent next (QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, mark ());
            if (!hasGoneOn)
                QDateTimeEdit::keyPressEvent (&next);
            lastPart_ = NoSection;
            return;
        }
        const bool hasDeleted = std::exchange (hasDeleted_, event->key () == Qt::Key_Backspace);
        if (!isDigit (text))
        {
            accept ();
            return QDateTimeEdit::keyPressEvent (event);
        }
        // Before anybody hears of the change and asks for the value.
        QString digits = part == lastPart_ ? typed_[part] : hasDeleted ? sectionText (part) : QString ();
        if (digits.size () < (part == YearSection ? 4 : 2))
            digits += text;
        typed_[part] = digits;
        const bool isThirtieth = part == DaySection && digits.startsWith (u'3') && date ().month () == 2;
        if (!isThirtieth || digits.size () == 1)
            QDateTimeEdit::keyPressEvent (event);
        if (isThirtieth)
            setSelectedSection (digits.size () == 1 ? part : sectionAt (currentSectionIndex () + 1));
        hasGoneOn_ = currentSection () != part;
        lastPart_ = hasGoneOn_ ? NoSection : part;
        if (part == YearSection && digits.size () == 4)
            setDateTime (typed ());
    }

    void mousePressEvent (QMouseEvent* event) override
    {
        accept ();
        if (calendarPopup () && !std::exchange (hasCalendar_, true)) // only those who look for it need one
            setCalendarWidget (new Calendar);
        QDateTimeEdit::mousePressEvent (event);
    }

    void focusOutEvent (QFocusEvent* event) override
    {
        QDateTimeEdit::focusOutEvent (event);
        accept ();
    }

private:
    // The toolkit shows it for a click on the arrow only.
    void showCalendar ()
    {
        const QPointF arrow (layoutDirection () == Qt::LeftToRight ? width () - 8 : 8, height () / 2.);
        QMouseEvent press (QEvent::MouseButtonPress, arrow, mapToGlobal (arrow), Qt::LeftButton, Qt::LeftButton, {});
        mousePressEvent (&press);
    }

    // Dates and times that were copied from a letter or a table.
    bool paste ()
    {
        const QString text = QApplication::clipboard ()->text ().trimmed (), shortYear = QStringLiteral ("d.M.yy");
        for (const QString& format : {displayFormat (), QStringLiteral ("d.M.yyyy"), shortYear,
                                      QStringLiteral ("yyyy-M-d"), QStringLiteral ("H:m"), QStringLiteral ("H:m:s")})
        {
            QDate newDate = calendarPopup () ? QDate::fromString (text, format) : date ();
            const QTime newTime = calendarPopup () ? time () : QTime::fromString (text, format);
            if (!newDate.isValid () || !newTime.isValid ())
                continue;
            if (format == shortYear)
                newDate = newDate.addYears (100); // the toolkit takes it for one of the last century
            forget ();
            setDateTime ({newDate, newTime});
            return true;
        }
        return false;
    }

    QString mark () const
    {
        const QString format = displayFormat ();
        const auto isLetter = [] (QChar letter) { return letter.isLetter (); };
        return QString (*std::find_if_not (format.begin (), format.end (), isLetter));
    }

    std::map<Section, QString> typed_;
    Section lastPart_ = NoSection; // where the next digit joins those before
    bool hasGoneOn_ = false, hasCalendar_ = false;
    bool hasDeleted_ = false; // and the next digit joins what is left
};

QString UiDateEdit::textOf (QDate date, const QLocale& locale)
{
    return locale.toString (date, dateFormat (locale));
}

UiDateEdit::UiDateEdit (QWidget* parent, Kind kind, bool canBeEmpty, const QLocale& locale)
    : QWidget ((platform::startScreen (), parent)),
      kind_ (kind),
      isGiven_ (canBeEmpty ? new QCheckBox (this) : nullptr),
      edit_ (new Parts (this))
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
    if (!isGiven_)
        return;
    isGiven_->setChecked (true);
    connect (isGiven_, &QCheckBox::toggled, this,
             [this, tell] (bool on)
             {
                 edit_->setEnabled (on);
                 setFocusProxy (on ? static_cast<QWidget*> (edit_) : isGiven_);
                 tell ();
             });
    isGiven_->installEventFilter (this);
}

std::optional<QDateTime> UiDateEdit::value () const
{
    if (isGiven_ && !isGiven_->isChecked ())
        return {};
    return edit_->typed ();
}

void UiDateEdit::setValue (const std::optional<QDateTime>& value)
{
    const auto kept = std::exchange (changed, nullptr);
    edit_->forget ();
    edit_->setDateTime (value.value_or (QDateTime::currentDateTime ()));
    if (isGiven_)
        isGiven_->setChecked (value.has_value ());
    changed = kept;
}

void UiDateEdit::takeTyped ()
{
    edit_->accept ();
}

// Whoever types a date into an empty field wants to have one.
bool UiDateEdit::eventFilter (QObject* object, QEvent* event)
{
    if (object != isGiven_ || event->type () != QEvent::KeyPress)
        return QWidget::eventFilter (object, event);
    if (!isDigit (static_cast<QKeyEvent*> (event)->text ()))
        return false;
    if (kind_ == Kind::Time)
        edit_->setTime (QTime (0, 0)); // "8:15" means no seconds, not those of now
    isGiven_->setChecked (true);
    edit_->setFocus (Qt::TabFocusReason);
    QApplication::sendEvent (edit_, event);
    return true;
}

void UiDateEdit::resizeEvent (QResizeEvent*)
{
    const int box = isGiven_ ? isGiven_->sizeHint ().width () + 4 : 0;
    if (isGiven_)
        isGiven_->setGeometry (0, 0, box, height ());
    edit_->setGeometry (box, 0, width () - box, height ());
}
