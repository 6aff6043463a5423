// A date, a time, or both.
#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataCtl.h"
#include "platform/ui/UiDateEdit.h"
#include "platform/ui/text.h"
#include "script/value/CwSValueText.h"
#include "ui/windows/CuWindow.h"

#include <QDateTime>
#include <QLocale>

using namespace CwSetVarCheck;

namespace
{
// Handles form fields for a date, a time or both, with a picker for each part. The definition
// yields the type, the optional limits and the text form; after that, one text with a date part
// and a time part is passed around. Reading builds it from the pickers, checking splits it and
// tests the parts against the limits, and writing spreads a given text over the pickers. A bar
// joins the parts, or a comma in the Qtz form, which leaves out a blank part, so that a lone part
// must be told by its colon.
struct DateTime
{
    enum class Type
    {
        Date,
        Time,
        DateTime
    };

    Type type = Type::Date;
    // An empty limit means that this side is open.
    std::optional<std::uint64_t> minDate, maxDate, minTime, maxTime; // as script values
    bool isQtz = false;

    // Whether the only part of a value is the time.
    bool IsTime (std::string_view part) const
    {
        // In a field for times alone the colon does not matter; in the other types it decides, so
        // 14:30 is a time and 5.3.2024 a date.
        return type == Type::Time || part.find (':') != std::string_view::npos;
    }
};

// ---- Its definition

std::optional<std::uint64_t> readMoment (CwSetVarKeys& keys, std::string_view key,
                                         std::optional<std::uint64_t> (*read) (std::string_view, bool))
{
    // A missing key and an unreadable one both give no limit, but only the unreadable one is
    // reported as invalid.
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    const auto moment = read (text, false);
    if (!moment)
        keys.Invalid (key);
    return moment;
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // The names stand in the same order as the enumerators of Type; keep the two in step.
    DateTime data {.type = keys.RequiredOneOf<DateTime::Type> ("DateTimeType", "Date|Time|DateTime")};
    if (!keys.IsValid ())
        keys.Fail (
            0,
            {"Der Typ der DateTime-Variablen \"[*]\" ist ungültig:", "Invalid type for datetime variable \"[*]\":"},
            keys.Variable ());
    data.minDate = readMoment (keys, "MinDate", ParseDateValue);
    data.maxDate = readMoment (keys, "MaxDate", ParseDateValue);
    data.minTime = readMoment (keys, "MinTime", ParseTimeValue);
    data.maxTime = readMoment (keys, "MaxTime", ParseTimeValue);
    data.isQtz = keys.IsOn ("QtzFormat");
    return data;
}

// ---- Its value

struct MomentTexts
{
    CuText before, after;
};

const MomentTexts dateTexts {
    {"Bitte geben Sie kein Datum vor dem [*] an.", "Please do not specify dates before [*]."},
    {"Bitte geben Sie kein Datum nach dem [*] an.", "Please do not specify dates after [*]."}};
const MomentTexts timeTexts {{"Bitte geben Sie keine Uhrzeit vor [*] an.", "Please specify no dates before [*]."},
                             {"Bitte geben Sie keine Uhrzeit nach [*] an.", "Please specify no dates after [*]."}};

QDate dateOf (std::uint64_t moment)
{
    // The detour through text ties the pattern to what FormatDateValue writes: a text that does
    // not fit it gives an invalid QDate, not an error.
    return QDate::fromString (QString::fromStdString (FormatDateValue (moment)), QStringLiteral ("d.M.yyyy"));
}

// What is said about a field names dates as it shows them: who reads "5.3." for the third of May is refused again.
std::string shownDate (std::uint64_t moment)
{
    return platform::fromQt (UiDateEdit::textOf (dateOf (moment), CuReadersLocale ()));
}

using MomentReader = std::optional<std::uint64_t> (*) (std::string_view text, bool barForm);
using MomentWriter = std::string (*) (std::uint64_t time);

// The limits themselves are allowed: with a minimum of 08:00, 08:00 passes and 07:59 is refused.
// The writer serves only the message, so a date can be parsed in the form of scripts and still be
// named in that of the reader.
std::string checkMoment (std::string_view text, const std::optional<std::uint64_t>& min,
                         const std::optional<std::uint64_t>& max, MomentReader read, MomentWriter write,
                         const MomentTexts& texts)
{
    // An empty part passes here because check has already refused those that are required.
    if (text.empty ())
        return {};
    const auto moment = read (text, false);
    // The failed parse has to be tested first, since the later branches read the moment.
    return !moment                 ? takeReport ()
           : min && *moment < *min ? say (texts.before, write (*min))
           : max && *moment > *max ? say (texts.after, write (*max))
                                   : std::string ();
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<DateTime> ();
    std::vector<std::string> items = CuSplit (input.Text (), data.isQtz ? ',' : '|');
    // The blank part that the Qtz form leaves out is put back on its side: 14:30:00 gets an empty
    // date before it, 5.3.2024 an empty time after it.
    if (data.isQtz && items.size () == 1)
        items.insert (data.IsTime (items[0]) ? items.begin () : items.end (), std::string ());
    if (items.size () != 2)
        return say ({"Ungültiges DateTime-Format.", "Invalid date/time format."});
    // Both views point into items, so they are taken after the insertion above, and items must not
    // change from here on. Trimming also removes the space that read writes after the comma.
    const std::string_view date = CuTrim (items[0]), time = CuTrim (items[1]);
    // A required field with both parts needs both; a field with one type is asked only for its own
    // part.
    if (variable.isRequired && date.empty () && data.type != DateTime::Type::Time)
        return missing (variable, {"Bitte geben Sie ein Datum ein.", "Please enter a date value."});
    if (variable.isRequired && time.empty () && data.type != DateTime::Type::Date)
        return missing (variable, {"Bitte geben Sie eine Uhrzeit ein.", "Please enter a time value."});
    std::string complaint = checkMoment (date, data.minDate, data.maxDate, ParseDateValue, shownDate, dateTexts);
    return complaint.empty ()
               ? checkMoment (time, data.minTime, data.maxTime, ParseTimeValue, FormatTimeValue, timeTexts)
               : complaint;
}

bool isNoValue (std::string_view value)
{
    // A usual value has one bar and so two parts. Two bars, as in "||", make three parts and stand
    // for no value; write clears the pickers for such a text.
    return CuSplit (value, '|').size () == 3;
}

// ---- Its controls

class CmCompoDataDateTime
    : public CmCompoDataCtl<UiDateEdit, CmCompoDataDateTime, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    void TakeTyped () override { GetControl ()->takeTyped (); }

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override
    {
        auto* const edit =
            new UiDateEdit (parent, style & CmStyle::Time ? UiDateEdit::Kind::Time : UiDateEdit::Kind::Date,
                            style & CmStyle::CanBeEmpty, CuReadersLocale ());
        // The callback holds this object, so the object must live as long as the edit can report
        // changes.
        edit->changed = [this] { FireChanged (); };
        return edit;
    }
};

// A date and a time share the room evenly, and the date needs more: it has an arrow, too, and may have a box in front.
int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    constexpr int usual = CwSetVarLayoutMetrics::usualWidth, boxAndArrow = 50;
    if (variable.As<DateTime> ()->type != DateTime::Type::DateTime)
        return usual;
    // If the sample text is 60 wide and the gap 6, two pickers need 2 * (60 + 50) + 6 = 226; the
    // usual width remains the least.
    return std::max (usual, 2 * (static_cast<int> (textWidth ("00.00.0000")) + boxAndArrow) + metrics.gap);
}

int height (const CwSetVarVar&, const CwSetVarHeights& heights)
{
    return heights.Combo ();
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Kind = DateTime::Type;
    const CwSetVarVar& variable = *item.variable;
    const Kind kind = variable.As<DateTime> ()->type;
    const CmCompoData::ControlState state = make.InitialState (*item.variable);
    // Only a field that is neither required nor nullable gets pickers that can be left empty.
    const unsigned style = CmStyle::TabStop | (variable.isRequired || variable.isNullable ? 0u : CmStyle::CanBeEmpty);

    const int count = kind == Kind::DateTime ? 2 : 1, gap = make.Form ().Metrics ().gap;
    QRect place = item.place;
    // A place 226 wide with a gap of 6 gives each picker (226 - 6) / 2 = 110, and the second
    // starts 116 further right. A single picker keeps the full width, as no gap is taken off.
    place.setWidth ((place.width () - (count - 1) * gap) / count);
    std::vector<CmCompoDataConn*> pickers;
    for (int i = 0; i < count; ++i)
        pickers.push_back (&CmCompoDataDateTime::New (make.Form (), item.variable));
    // The field gets its controls before their windows are made. With two pickers the first is the
    // date, which the test for the time below relies on.
    CmCompoDataField& field = make.AddField (item, pickers);
    for (CmCompoDataConn* const picker : pickers)
    {
        const bool isTime = kind == Kind::Time || picker != pickers.front ();
        make.Create (*picker, item, style | (isTime ? CmStyle::Time : 0u), place);
        if (count > 1)
            picker->SetPartName (CuPickText (isTime ? CuText {"Uhrzeit", "time"} : CuText {"Datum", "date"}));
        place.translate (place.width () + gap, 0);
    }
    return make.Finish (field, item, state, item.place);
}

// The cast holds because build puts only CmCompoDataDateTime objects into these fields. A control
// that has no window is passed over.
template <class Visit>
void forPickers (const CmCompoDataField& field, const Visit& visit)
{
    for (CmCompoDataConn* const control : field.controls)
        if (UiDateEdit* const edit = static_cast<CmCompoDataDateTime*> (control)->GetControl ())
            visit (*edit);
}

// Whatever scripts take for a date or a time.
std::optional<QDateTime> readPart (std::string_view text, UiDateEdit::Kind kind)
{
    // Unreadable text just leaves the picker without a value here, so the parsers' messages are
    // held back.
    const CuMsgSuppress quiet;
    const bool isDate = kind == UiDateEdit::Kind::Date;
    const auto moment = isDate ? ParseDateValue (text, false) : ParseTimeValue (text, false);
    if (text.empty () || !moment)
        return {};
    // The picker takes a full date and time though it stands for one half, so the current moment
    // fills the other half.
    QDateTime value = QDateTime::currentDateTime ();
    if (isDate)
        value.setDate (dateOf (*moment));
    else
        value.setTime (
            QTime::fromString (QString::fromStdString (FormatTimeValue (*moment)), QStringLiteral ("HH:mm:ss")));
    return value;
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string date, time;
    forPickers (field,
                [&] (const UiDateEdit& edit)
                {
                    const std::optional<QDateTime> value = edit.value ();
                    if (value && edit.kind () == UiDateEdit::Kind::Date)
                        date = value->toString (QStringLiteral ("d.M.yyyy")).toStdString ();
                    else if (value)
                        time = value->toString (QStringLiteral ("HH:mm:ss")).toStdString ();
                });
    // A blank or absent picker leaves its part empty, but the bar stays: a date alone gives
    // "5.3.2024|".
    if (!field.variable->As<DateTime> ()->isQtz)
        input.value = CuFormat ("[*]|[*]", date, time);
    else
        input.value = CuFormat (date.empty () || time.empty () ? "[*][*]" : "[*], [*]", date, time);
}

void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& data = *field.variable->As<DateTime> ();
    // A script may give its DATETIME also to a field that returns another form, and what was remembered may be older
    // than "QtzFormat".
    const auto& text = std::get<std::string> (state);
    std::vector<std::string> parts = CuSplit (text, text.find ('|') == text.npos ? ',' : '|');
    if (parts.size () > 2)
        parts.clear (); // the form of "no value"
    // A lone time moves to the second place, so that 14:30 does not end up in the date picker.
    if (parts.size () == 1 && data.IsTime (parts[0]))
        parts.insert (parts.begin (), "");
    // Fills up with empty parts, so that both indexes used below exist even after the list was
    // cleared.
    parts.resize (2);
    forPickers (field,
                [&] (UiDateEdit& edit)
                {
                    // The comparison serves as the index: 0 for the date, 1 for the time.
                    const std::string& part = parts[edit.kind () == UiDateEdit::Kind::Time];
                    edit.setValue (readPart (CuTrim (part), edit.kind ()));
                });
}
}

const CwSetVarKind CmCompoDataKinds::DateTime {.define = define,
                                               .check = check,
                                               .isNoValue = isNoValue,
                                               .width = width,
                                               .height = height,
                                               .build = build,
                                               .read = read,
                                               .write = write};
