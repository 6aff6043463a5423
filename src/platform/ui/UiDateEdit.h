// A field for a date or a time, as the reader's country writes them. It may stand for none at all: then a box in front
// says whether there is one.
#pragma once

#include <QDateTime>
#include <QLocale>
#include <QWidget>

#include <functional>
#include <optional>

class QCheckBox;

class UiDateEdit : public QWidget
{
public:
    enum class Kind
    {
        Date, // with a calendar to choose from
        Time
    };

    UiDateEdit (QWidget* parent, Kind kind, bool canBeEmpty, const QLocale& locale = QLocale::system ());

    // A date as fields show it.
    static QString textOf (QDate date, const QLocale& locale);

    Kind kind () const { return kind_; }

    // None is today and now, where the field cannot be empty.
    std::optional<QDateTime> value () const;
    void setValue (const std::optional<QDateTime>& value);

    // Shows and tells what was typed so far. The field does so itself when it is left.
    void takeTyped ();

    // By the user.
    std::function<void ()> changed;

protected:
    bool eventFilter (QObject* object, QEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;

private:
    class Calendar;
    class Parts;

    const Kind kind_;
    QCheckBox* const isGiven_; // the tab key meets it first
    Parts* const edit_;
};
