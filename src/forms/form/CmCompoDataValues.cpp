#include "forms/form/CmCompoDataValues.h"

#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "forms/fields/CmCompoDataColTree.h"
#include "forms/fields/CmCompoDataCombo.h"
#include "forms/fields/CmCompoDataEdit.h"
#include "forms/fields/CmCompoDataExplorer.h"
#include "forms/fields/CmCompoDataRichEdit.h"
#include "forms/fields/CmCompoDataTable.h"
#include "forms/fields/CmCompoDataTree.h"
#include "forms/form/CmCompoDataControls.h"
#include "script/value/CwSValueText.h"

#include <algorithm>
#include <array>

namespace
{
constexpr char separator = '|', escape = '\\';

const std::string& textOf (const CwSetVarRaw& state)
{
    return std::get<std::string> (state);
}

template <class Data>
const Data& dataOf (const CmCompoDataField& field)
{
    return *field.variable->As<Data> ();
}

// ---- Dates and times: each field has one for a date, one for a time, or both

using Date = CmCompoDataDateTime;

template <class Visit>
void forPickers (const CmCompoDataField& field, const Visit& visit)
{
    for (CmCompoDataConn* const control : field.controls)
        if (UiDateEdit* const edit = static_cast<Date*> (control)->GetControl ())
            visit (*edit);
}

// Whatever scripts take for a date or a time.
std::optional<QDateTime> readPart (std::string_view text, UiDateEdit::Kind kind)
{
    const CuMsgSuppress quiet;
    const bool isDate = kind == UiDateEdit::Kind::Date;
    const auto moment = isDate ? ParseDateValue (text, false) : ParseTimeValue (text, false);
    if (text.empty () || !moment)
        return {};
    QDateTime value = QDateTime::currentDateTime ();
    if (isDate)
        value.setDate (QDate::fromString (QString::fromStdString (FormatDateValue (*moment)), QStringLiteral ("d.M.yyyy")));
    else
        value.setTime (QTime::fromString (QString::fromStdString (FormatTimeValue (*moment)), QStringLiteral ("HH:mm:ss")));
    return value;
}

// ---- Dates of day, month and year, twice

struct SimpleDate
{
    CmCompoDataCombo *day, *month, *year;
};

// The second date stands behind the button of the first and the text between the two.
std::array<SimpleDate, 2> simpleDates (const CmCompoDataField& field)
{
    const auto combo = [&field] (std::size_t place)
    { return static_cast<CmCompoDataCombo*> (field.controls[place]); };
    return {{{combo (0), combo (1), combo (2)}, {combo (5), combo (6), combo (7)}}};
}
}

// ---- Texts

void CmCompoDataValues::readText (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = field.Main ()->GetWndText ();
}

void CmCompoDataValues::readCheckedText (const CmCompoDataField& field, CwSetVarInput& input)
{
    readText (field, input);
    const auto* const text = field.variable->As<CwSetVarData::Text> ();
    if (text && text->check && !textOf (input.value).empty () &&
        !field.Main ()->CheckPatternText (textOf (input.value)))
        input.complaint = text->check->invalidMessage;
}

void CmCompoDataValues::readFloat (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text = field.Main ()->GetWndText ();
    std::ranges::replace (text, ',', '.');
    input.value = std::move (text);
}

void CmCompoDataValues::readVersion (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text = field.Main ()->GetWndText ();
    if (!text.empty () && dataOf<CwSetVarData::Version> (field).isQtz)
        while (std::ranges::count (text, '.') < 3)
            text += ".0";
    input.value = std::move (text);
}

void CmCompoDataValues::readMultiText (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text;
    for (const char c : field.Main ()->GetWndText ())
    {
        if (c == '\n')
            text += '\r';
        text += c;
    }
    input.value = std::move (text);
}

void CmCompoDataValues::writeText (CmCompoDataField& field, const CwSetVarRaw& state)
{
    field.Main ()->SetWndText (textOf (state));
}

void CmCompoDataValues::readTextStore (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& box = *field.Main ();
    std::vector<std::string> texts {box.GetWndText ()};
    for (int item = 0; item < box.CbGetCount (); ++item)
        if (std::string text = box.CbGetLBText (item); !text.empty ())
            texts.push_back (std::move (text));
    input.value = CuJoinEscaped (texts, separator, escape);
}

// An emptied field keeps its entries.
void CmCompoDataValues::writeTextStore (CmCompoDataField& field, const CwSetVarRaw& state)
{
    if (textOf (state).empty ())
        writeText (field, state);
    else
        field.Main ()->CbSetTextAndHistory (textOf (state));
}

// No window shows a password, nor how long it is.
void CmCompoDataValues::readPassword (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::vector<std::string> texts;
    for (const CmCompoDataConn* const edit : field.controls)
        texts.push_back (edit->GetEditValue ().value_or (""));
    texts.resize (2);
    input.value = CuJoinEscaped (texts, separator, escape);
}

void CmCompoDataValues::writePassword (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const std::string& password = textOf (state);
    for (CmCompoDataConn* const edit : field.controls)
    {
        edit->SetWndText (password.empty () ? "" : "******");
        edit->SetHiddenValue (password);
    }
}

// ---- Choices

void CmCompoDataValues::readCheck (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = int (field.Main ()->GetCheck ());
}

void CmCompoDataValues::writeCheck (CmCompoDataField& field, const CwSetVarRaw& state)
{
    field.Main ()->SetCheck (std::get<int> (state) != 0);
}

void CmCompoDataValues::readRadio (const CmCompoDataField& field, CwSetVarInput& input)
{
    const auto checked = std::ranges::find_if (field.controls, &CmCompoDataConn::GetCheck);
    input.value = checked == field.controls.end () ? -1 : static_cast<int> (checked - field.controls.begin ());
}

void CmCompoDataValues::writeRadio (CmCompoDataField& field, const CwSetVarRaw& state)
{
    for (int place = 0; CmCompoDataConn* const button : field.controls)
        button->SetCheck (place++ == std::get<int> (state));
}

void CmCompoDataValues::readCombo (const CmCompoDataField& field, CwSetVarInput& input)
{
    using Search = CwSetVarData::Choice::Search;
    const CmCompoDataConn& box = *field.Main ();
    const int item = field.isChoiceBox ? -1 : box.CbGetCurSel ();
    input.value = field.isChoiceBox ? field.choice : item >= 0 ? box.CbGetItemData (item) : -1;
    const Search search = dataOf<CwSetVarData::Choice> (field).search;
    input.isForeign = !field.isChoiceBox && item < 0 && !field.variable->isRequired &&
                      (search == Search::ListStart || search == Search::ListAny) && !box.GetWndText ().empty ();
}

void CmCompoDataValues::writeCombo (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const int choice = std::get<int> (state);
    CmCompoDataConn& box = *field.Main ();
    if (!field.isChoiceBox)
        return box.CbSetCurSel (box.CbFindData (choice));
    const std::vector<std::string>& texts = dataOf<CwSetVarData::Choice> (field).display;
    const bool isValid = choice >= 0 && choice < static_cast<int> (texts.size ());
    field.choice = isValid ? choice : -1;
    box.SetWndText (isValid ? texts[static_cast<std::size_t> (choice)] : "");
}

// An entry that stands there as it is in the list means its value.
void CmCompoDataValues::readEditCombo (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& box = *field.Main ();
    readText (field, input);
    const int item = box.CbGetCurSel ();
    if (item < 0 || box.CbGetLBText (item) != textOf (input.value))
        return;
    const std::vector<std::string>& values = dataOf<CwSetVarData::Choice> (field).values;
    if (const auto place = static_cast<std::size_t> (box.CbGetItemData (item)); place < values.size ())
        input.value = values[place];
}

void CmCompoDataValues::writeEditCombo (CmCompoDataField& field, const CwSetVarRaw& state)
{
    CmCompoDataConn& box = *field.Main ();
    box.CbSetCurSel (box.CbFindStringExact (textOf (state)));
    box.SetWndText (textOf (state));
}

void CmCompoDataValues::readList (const CmCompoDataField& field, CwSetVarInput& input)
{
    const int item = field.Main ()->LbGetCurSel ();
    input.value = item >= 0 ? field.Main ()->LbGetItemData (item) : -1;
}

void CmCompoDataValues::writeList (CmCompoDataField& field, const CwSetVarRaw& state)
{
    CmCompoDataConn& list = *field.Main ();
    int item = list.LbGetCount () - 1;
    while (item >= 0 && list.LbGetItemData (item) != std::get<int> (state))
        --item;
    list.LbSetCurSel (item);
}

// One character for each value, "1" where its entry is checked.
void CmCompoDataValues::readCheckList (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CmCompoDataConn& list = *field.Main ();
    std::string mask (static_cast<std::size_t> (list.LbGetCount ()), '0');
    for (int item = 0; item < list.LbGetCount (); ++item)
        if (const auto place = static_cast<std::size_t> (list.LbGetItemData (item));
            place < mask.size () && list.ClbGetCheck (item))
            mask[place] = '1';
    input.value = std::move (mask);
}

void CmCompoDataValues::writeCheckList (CmCompoDataField& field, const CwSetVarRaw& state)
{
    CmCompoDataConn& list = *field.Main ();
    const std::string& mask = textOf (state);
    for (int item = 0; item < list.LbGetCount (); ++item)
    {
        const auto place = static_cast<std::size_t> (list.LbGetItemData (item));
        list.ClbSetCheck (item, place < mask.size () && mask[place] == '1');
    }
    list.LbSetTopIndex (0);
}

// ---- Dates

void CmCompoDataValues::readDateTime (const CmCompoDataField& field, CwSetVarInput& input)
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
    if (!dataOf<CwSetVarData::DateTime> (field).isQtz)
        input.value = CuFormat ("[*]|[*]", date, time);
    else
        input.value = CuFormat (date.empty () || time.empty () ? "[*][*]" : "[*], [*]", date, time);
}

void CmCompoDataValues::writeDateTime (CmCompoDataField& field, const CwSetVarRaw& state)
{
    const auto& data = dataOf<CwSetVarData::DateTime> (field);
    std::vector<std::string> parts = CuSplit (textOf (state), data.isQtz ? ',' : separator);
    if (parts.size () > 2)
        parts.clear (); // the form of "no value"
    if (parts.size () == 1 && data.IsTime (parts[0]))
        parts.insert (parts.begin (), "");
    parts.resize (2);
    forPickers (field,
                [&] (UiDateEdit& edit)
                {
                    const std::string& part = parts[edit.kind () == UiDateEdit::Kind::Time];
                    edit.setValue (readPart (CuTrim (part), edit.kind ()));
                });
}

void CmCompoDataValues::readSimpleDate (const CmCompoDataField& field, CwSetVarInput& input)
{
    std::string text;
    for (const auto& [day, month, year] : simpleDates (field))
        for (const CmCompoDataCombo* const box : {day, month, year})
        {
            const int item = box->CbGetCurSel ();
            if (const int number = item >= 0 ? box->CbGetItemData (item) : 0; number > 0)
                text += std::to_string (number);
            text += separator;
        }
    text.pop_back ();

    if (dataOf<CwSetVarData::SimpleDate> (field).isComplete)
        if (const auto dates = CwSetVarDlgLayout::ParseSimpleDate (*field.variable, text))
        {
            text.clear ();
            for (const int number :
                 {dates->day, dates->month, dates->year, dates->endDay, dates->endMonth, dates->endYear})
                text.append (number > 0 ? std::to_string (number) : "").push_back (separator);
            text.pop_back ();
        }
    input.value = std::move (text);
}

void CmCompoDataValues::writeSimpleDate (CmCompoDataField& field, const CwSetVarRaw& state)
{
    std::vector<std::string> parts = CuSplit (textOf (state), separator);
    if (parts.size () != 6)
        parts.assign (6, "");
    auto part = parts.begin ();
    for (const auto& [day, month, year] : simpleDates (field))
    {
        const auto select = [] (CmCompoDataCombo& box, const std::string& number)
        { box.CbSetCurSel (box.CbFindData (std::atoi (number.c_str ()))); };
        select (*year, part[2]);
        select (*month, part[1]);
        month->RefillDays ();
        select (*day, part[0]);
        part += 3;
    }
}

// ---- Others

void CmCompoDataValues::readSlider (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = std::to_string (field.Main ()->SliderGetPos ());
}

// Without a value, it stands at its lower end.
void CmCompoDataValues::writeSlider (CmCompoDataField& field, const CwSetVarRaw& state)
{
    CmCompoDataConn& slider = *field.Main ();
    const std::string& text = textOf (state);
    slider.SliderSetPos (text.empty () ? slider.SliderGetRange ().first : std::atoi (text.c_str ()));
}

void CmCompoDataValues::readStyleText (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = field.Main ()->GetStyleText ();
}

void CmCompoDataValues::writeStyleText (CmCompoDataField& field, const CwSetVarRaw& state)
{
    field.Main ()->SetStyleText (textOf (state));
}

void CmCompoDataValues::readRichEdit (const CmCompoDataField& field, CwSetVarInput& input)
{
    const CwSetVarVar& variable = *field.variable;
    input.value = static_cast<CmCompoDataRichEdit*> (field.Main ())->GetText ();
    if (variable.isRequired && textOf (input.value).empty ())
        input.complaint =
            !variable.requiredMessage.empty ()
                ? variable.requiredMessage
                : std::string (CuPickText ({"Bitte geben Sie einen Text ein.", "Please enter a text."}));
}

void CmCompoDataValues::writeRichEdit (CmCompoDataField& field, const CwSetVarRaw& state)
{
    static_cast<CmCompoDataRichEdit*> (field.Main ())->SetText (textOf (state));
}

// ---- Trees and tables: values of scripts, as texts

namespace
{
template <class Control>
void readRows (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = static_cast<Control*> (field.Main ())->GetRows (field.variable->requiredMessage, input.complaint);
}

template <class Control>
void writeRows (const CmCompoDataField& field, const CwSetVarRaw& state)
{
    static_cast<Control*> (field.Main ())->SetRows (textOf (state));
}
}

void CmCompoDataValues::readTable (const CmCompoDataField& field, CwSetVarInput& input)
{
    readRows<CmCompoDataTable> (field, input);
}

void CmCompoDataValues::writeTable (CmCompoDataField& field, const CwSetVarRaw& state)
{
    writeRows<CmCompoDataTable> (field, state);
}

void CmCompoDataValues::readTree (const CmCompoDataField& field, CwSetVarInput& input)
{
    readRows<CmCompoDataTree> (field, input);
}

void CmCompoDataValues::writeTree (CmCompoDataField& field, const CwSetVarRaw& state)
{
    writeRows<CmCompoDataTree> (field, state);
}

void CmCompoDataValues::readExplorer (const CmCompoDataField& field, CwSetVarInput& input)
{
    readRows<CmCompoDataExplorer> (field, input);
}

void CmCompoDataValues::writeExplorer (CmCompoDataField& field, const CwSetVarRaw& state)
{
    writeRows<CmCompoDataExplorer> (field, state);
}

void CmCompoDataValues::readTableInput (const CmCompoDataField& field, CwSetVarInput& input)
{
    readRows<CmCompoDataTableInput> (field, input);
}

void CmCompoDataValues::writeTableInput (CmCompoDataField& field, const CwSetVarRaw& state)
{
    writeRows<CmCompoDataTableInput> (field, state);
}

void CmCompoDataValues::readColumnTree (const CmCompoDataField& field, CwSetVarInput& input)
{
    input.value = static_cast<CmCompoDataColTree*> (field.Main ())->GetContent ();
}

void CmCompoDataValues::writeColumnTree (CmCompoDataField& field, const CwSetVarRaw& state)
{
    static_cast<CmCompoDataColTree*> (field.Main ())->SetContent (textOf (state));
}

void CmCompoDataValues::readBox (const CmCompoDataField&, CwSetVarInput& input)
{
    input.value = std::string (1, '1');
}
