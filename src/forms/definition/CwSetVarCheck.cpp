// What people may enter. Each kind of field has its rules; the first one that is broken becomes the complaint, in words
// that tell what to do.
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarDefinition.h"
#include "network/CuNetwork.h"
#include "network/CwNet.h"
#include "platform/names.h"
#include "script/value/CwSValueText.h"
#include "settings/CwReg.h"
#include "text/CuRegex.h"
#include "time/CuFileTime.h"
#include "time/CuTimespan.h"

#include <algorithm>
#include <array>

using namespace CwSetVarData;

namespace
{
const std::string& textOf (const CwSetVarInput& input)
{
    return std::get<std::string> (input.value);
}

template <class... Arguments>
std::string say (const CuText& pattern, const Arguments&... arguments)
{
    return CuFormat (pattern, arguments...);
}

// What a reader of texts has reported about one that it cannot read.
std::string takeReport ()
{
    std::string text (CuTrimRight (CuMsgLines::Buffer (0).Peek ()));
    CuMsgLines::Buffer (0).Clear ();
    return text;
}

// Readers of texts speak to authors of scripts: people who fill in a form are told first what is wanted.
std::string unreadable (const CuText& wanted)
{
    CuFail (0, wanted);
    return takeReport ();
}

std::string missing (const CwSetVarVar& variable, const CuText& usual)
{
    return !variable.isRequired                ? std::string ()
           : variable.requiredMessage.empty () ? std::string (CuPickText (usual))
                                               : variable.requiredMessage;
}

const CuText enterText {"Bitte geben Sie einen Text ein.", "Please enter a text."};

// As people count them: some letters take several bytes in the program's texts.
int lettersIn (std::string_view text)
{
    int count = 0;
    for (; !text.empty (); text.remove_prefix (platform::nameCharLength (text)))
        ++count;
    return count;
}

std::string tooLong (std::string_view text, int max)
{
    return max > 0 && lettersIn (text) > max ? say ({"Der Eingabetext darf maximal [*] Zeichen lang sein.",
                                                     "The string is limited to a maximum of [*] characters."},
                                                    max)
                                             : std::string ();
}

std::string checkText (const CwSetVarVar& variable, std::string_view text, int max, const CuText& usual = enterText)
{
    return text.empty () ? missing (variable, usual) : tooLong (text, max);
}

std::string check (const CwSetVarVar& variable, const Text& data, const CwSetVarInput& input)
{
    return input.complaint.empty () ? checkText (variable, textOf (input), data.max) : input.complaint;
}

std::string check (const CwSetVarVar& variable, const MultiText&, const CwSetVarInput& input)
{
    return checkText (variable, textOf (input), 0);
}

std::string check (const CwSetVarVar& variable, const ComputerName& data, const CwSetVarInput& input)
{
    return checkText (variable, textOf (input), data.max,
                      {"Bitte geben Sie einen Computernamen ein.", "Please enter a computer name."});
}

std::string checkLimits (const Number& data, const std::string& text)
{
    const std::int64_t value = CuStrToSInt64 (text);
    const bool isBelow = data.min && value < *data.min, isAbove = data.max && value > *data.max;
    if (!isBelow && !isAbove)
        return {};
    if (data.min && data.max)
        return say ({"Bitte geben Sie einen Wert zwischen [*] und [*] ein; [*] ist kein zulässiger Wert.",
                     "Please enter a value from [*] to [*]; [*] is not e legal value."},
                    *data.min, *data.max, text);
    return isBelow ? say ({"Der eingegebene Wert darf nicht kleiner als [*] sein; [*] ist kein zulässiger Wert.",
                           "[2] is not a valid value. Please enter a value not less than [1]."},
                          *data.min, text)
                   : say ({"Der eingegebene Wert darf nicht größer als [*] sein; [*] ist kein zulässiger Wert.",
                           "[2] is not a valid value. Please enter a value not more than [1]."},
                          *data.max, text);
}

std::string check (const CwSetVarVar& variable, const Number& data, const CwSetVarInput& input)
{
    const std::string& text = textOf (input);
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine Zahl ein.", "Please enter a number."});
    constexpr std::string_view digits = "0123456789";
    const bool hasSign = text.starts_with ('-') || text.starts_with ('+');
    if (text.starts_with ('-') && !data.allowNegative)
        return say ({"Sie können in diesem Feld keine negativen Zahlen eingeben.",
                     "You may not enter negative values in this field."});
    if (hasSign && (text.size () == 1 || digits.find (text[1]) == std::string_view::npos))
        return say ({"Bitte geben Sie eine Zahl hinter dem Vorzeichen ein.",
                     "Please enter a number behind the leading sign."});
    if (const std::size_t wrong = text.find_first_not_of (digits, hasSign); wrong != std::string::npos)
        return say ({"Bitte geben Sie ausschließlich Ziffern ein; \"[*]\" ist kein zulässiges Zeichen.",
                     "\"[*]\" is not a legal value within a numeric input field."},
                    text[wrong]);
    return data.isSoft ? std::string () : checkLimits (data, text);
}

std::string readComplaint (const platform::Ipv4Bytes&)
{
    return unreadable ({"Bitte geben Sie eine gültige IP-Adresse an (wie z.B. 192.168.0.1 oder 127.0.0.1).",
                        "Please enter a valid IP address (like 192.168.0.1 or 127.0.0.1)."});
}

std::string readComplaint (const platform::Ipv6Groups&)
{
    takeReport (); // that of the system
    return say ({"Bitte geben Sie eine gültige IPv6-Adresse an (wie z.B. [*], [*], oder [*]).",
                 "Please enter a valid IPv6 address (like [*], [*] or [*])."},
                "2001:0db8:85a3:08d3:1319:8a2e:0370:7344", "2001:db8::57ab:1428", "::ffff:127.0.0.1");
}

template <class Address>
std::string checkAddress (const std::string& text, const std::pair<Address, Address>& limits,
                          std::optional<Address> (*read) (std::string_view), std::string (*write) (const Address&))
{
    const auto address = read (text);
    if (!address)
        return readComplaint (limits.first);
    if (*address < limits.first)
        return say ({"Die IP-Adresse [*] ist ungültig, da sie kleiner als die vorgegebene Untergrenze [*] ist.",
                     "[*] is not a valid IP address here. Please enter a value of [*] or greater."},
                    text, write (limits.first));
    if (*address > limits.second)
        return say ({"Die IP-Adresse [*] ist ungültig, da sie größer als die vorgegebene Obergrenze [*] ist.",
                     "[*] is not a valid IP address here. Please enter a value of [*] or smaller."},
                    text, write (limits.second));
    return {};
}

std::string check (const CwSetVarVar& variable, const IP& data, const CwSetVarInput& input)
{
    const std::string& text = textOf (input);
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine IP-Adresse ein.", "Please enter an IP address."});
    if (const auto* const limits = std::get_if<IP::Limits4> (&data.limits))
        return checkAddress<platform::Ipv4Bytes> (text, *limits, CuStuff::ParseIpAddress, CwNet::IPv4ToText);
    return checkAddress<platform::Ipv6Groups> (text, std::get<IP::Limits6> (data.limits), CwNet::TextToIPv6,
                                               CwNet::IPv6ToText);
}

std::string checkFullPath (const Path& data, const std::string& path)
{
    constexpr std::array kinds {CuPathKind::Any, CuPathKind::Local, CuPathKind::Network, CuPathKind::Full};
    std::string reason;
    if (!CuCheckPathName (path, reason, kinds[static_cast<std::size_t> (data.full)]))
        return say ({"Die Pfadangabe \"[*]\" ist ungültig:\n[*]", "Invalid path \"[*]\":\n[*]"}, path, reason);

    const bool isFile = CuDrive::FileExists (path), isDirectory = CuDrive::DirExists (path);
    switch (data.type)
    {
    case Path::Type::Directory:
        if (data.mustExist && !isDirectory)
            return say ({"Unter dem Namen \"[*]\" existiert kein Verzeichnis.",
                         "There is no directory with the name \"[*]\"."},
                        path);
        return isFile ? say ({"Unter dem Namen \"[*]\" existiert bereits eine Datei; bitte geben Sie den Namen eines "
                              "Verzeichnisses ein.",
                              "A file already exists under the name \"[*]\"; please enter the name of a directory."},
                             path)
                      : std::string ();
    case Path::Type::File:
        if (data.mustExist && !isFile)
            return say ({"Unter dem Namen \"[*]\" existiert keine Datei.", "There is no file with the name \"[*]\"."},
                        path);
        return isDirectory
                   ? say ({"Unter dem Namen \"[*]\" existiert bereits ein Verzeichnis; bitte geben Sie den Namen "
                           "einer Datei ein.",
                           "A directory already exists under the name \"[*]\"; please enter the name of a file."},
                          path)
                   : std::string ();
    default:
        return data.mustExist && !isFile && !isDirectory
                   ? say ({"Unter dem Namen \"[*]\" existiert weder eine Datei noch ein Verzeichnis.",
                           "There is neither a file, nor a directory with the name \"[*]\"."},
                          path)
                   : std::string ();
    }
}

std::string checkRegistry (const Path& data, const std::string& path)
{
    if (const auto reason = CwReg::ValidateKeyPath (path))
        return *reason;
    if (!data.mustExist)
        return {};
    const CuMsgSuppress quiet;
    bool isKey = false, isEntry = false;
    CwReg::KeyExists (path, isKey);
    CwReg::ValueExists (path, {}, isEntry);
    if (data.type == Path::Type::RegistryKey)
        return isKey ? std::string ()
                     : say ({"Unter dem Namen \"[*]\" existiert kein Registry-Schlüssel.",
                             "There is no registry key with the name \"[*]\"."},
                            path);
    if (data.type == Path::Type::RegistryEntry)
        return isEntry ? std::string ()
                       : say ({"Unter dem Namen \"[*]\" existiert kein Registry-Eintrag.",
                               "There is no registry entry with the name \"[*]\"."},
                              path);
    return isKey || isEntry
               ? std::string ()
               : say ({"Unter dem Namen \"[*]\" existiert weder ein Registry-Eintrag noch ein -Schlüssel.",
                       "There is neither a registry entry, nor a key with the name \"[*]\"."},
                      path);
}

std::string check (const CwSetVarVar& variable, const Path& data, const CwSetVarInput& input)
{
    const std::string& text = textOf (input);
    const bool isRegistry = variable.kind == CwSetVarKind::Registry;
    if (text.empty ())
        return missing (variable, isRegistry ? CuText {"Bitte geben Sie einen Registry-Pfad ein.",
                                                       "Please enter a registry path."}
                                  : data.dialog == Path::Dialog::OpenMulti
                                      ? CuText {"Bitte geben Sie einen oder mehrere Pfadnamen ein.",
                                                "Please enter one or multiple path names."}
                                      : CuText {"Bitte geben Sie einen Pfadnamen ein.", "Please enter a path name."});
    if (data.acceptsVariables && text.find ('%') != std::string::npos)
        return {};
    if (isRegistry)
        return checkRegistry (data, text);
    if (data.dialog != Path::Dialog::OpenMulti)
        return checkFullPath (data, CuPath::FromHostForm (text));
    std::string complaint;
    for (const std::string& path : CwSetVarDefinition::SplitPathList (text))
        if (complaint.empty ())
            complaint = checkFullPath (data, CuPath::FromHostForm (path));
    return complaint;
}

const CuText selectFromCombo {"Bitte wählen Sie einen Eintrag in der Liste der ComboBox aus.",
                              "Please select one entry from the combo box list."};

std::string check (const CwSetVarVar& variable, const Choice& data, const CwSetVarInput& input)
{
    if (variable.kind == CwSetVarKind::EditCombo)
        return checkText (
            variable, textOf (input), 0,
            {"Bitte geben Sie einen Text ein, oder wählen Sie einen Eintrag aus der Dropdown-Liste aus.",
             "Please enter a text or select an entry from the drop down list."});
    if (variable.kind == CwSetVarKind::List && !data.isSingle)
        return textOf (input).find ('1') != std::string::npos
                   ? std::string ()
                   : missing (variable, {"Bitte wählen Sie mindestens einen Eintrag aus der "
                                         "Liste aus.",
                                         "Please select at least one entry from the list."});
    if (std::get<int> (input.value) >= 0)
        return {};
    if (!variable.isRequired && input.isForeign)
        return say ({"Bitte wählen Sie einen Eintrag in der Liste der ComboBox aus, oder löschen Sie die Eingabe.",
                     "Please select one entry from the combo box list, or clear the edit field."});
    return missing (
        variable,
        variable.kind == CwSetVarKind::Combo ? selectFromCombo
        : variable.kind == CwSetVarKind::Radio
            ? CuText {"Bitte wählen Sie eine der Optionen aus.", "Please select one of the options."}
            : CuText {"Bitte wählen Sie einen Eintrag aus der Liste aus.", "Please select one entry from the list."});
}

std::string check (const CwSetVarVar& variable, const TextStore& data, const CwSetVarInput& input)
{
    const std::vector<std::string> items = CuSplitEscaped (textOf (input), '|', '\\');
    return checkText (variable, CuSkipBlanks (items.front ()), data.max);
}

std::string check (const CwSetVarVar& variable, const Password& data, const CwSetVarInput& input)
{
    const std::vector<std::string> items = CuSplitEscaped (textOf (input), '|', '\\');
    if (items.size () != 2)
        return say ({"Ungültiges Passwort-Format.", "Invalid password format."});
    std::string complaint = checkText (variable, items[0], data.max);
    return complaint.empty () && data.hasConfirmation && items[0] != items[1]
               ? say ({"Das eingegebene Kennwort und die Wiederholung stimmen nicht überein; bitte geben Sie das "
                       "Kennwort "
                       "nochmals ein.",
                       "The password was not correctly confirmed. Be sure that the confirmation exactly matches the "
                       "password."})
               : complaint;
}

struct MomentTexts
{
    CuText before, after;
};
const MomentTexts dateTexts {
    {"Bitte geben Sie kein Datum vor dem [*] an.", "Please do not specify dates before [*]."},
    {"Bitte geben Sie kein Datum nach dem [*] an.", "Please do not specify dates after [*]."}};
const MomentTexts timeTexts {{"Bitte geben Sie keine Uhrzeit vor [*] an.", "Please specify no dates before [*]."},
                             {"Bitte geben Sie keine Uhrzeit nach [*] an.", "Please specify no dates after [*]."}};

using MomentReader = std::optional<std::uint64_t> (*) (std::string_view text, bool barForm);
using MomentWriter = std::string (*) (std::uint64_t time);

std::string checkMoment (std::string_view text, const std::optional<std::uint64_t>& min,
                         const std::optional<std::uint64_t>& max, MomentReader read, MomentWriter write,
                         const MomentTexts& texts)
{
    if (text.empty ())
        return {};
    const auto moment = read (text, false);
    return !moment                 ? takeReport ()
           : min && *moment < *min ? say (texts.before, write (*min))
           : max && *moment > *max ? say (texts.after, write (*max))
                                   : std::string ();
}

std::string check (const CwSetVarVar& variable, const DateTime& data, const CwSetVarInput& input)
{
    std::vector<std::string> items = CuSplit (textOf (input), data.isQtz ? ',' : '|');
    if (data.isQtz && items.size () == 1)
        items.insert (data.IsTime (items[0]) ? items.begin () : items.end (), std::string ());
    if (items.size () != 2)
        return say ({"Ungültiges DateTime-Format.", "Invalid date/time format."});
    const std::string_view date = CuTrim (items[0]), time = CuTrim (items[1]);
    if (variable.isRequired && date.empty () && data.type != DateTime::Type::Time)
        return missing (variable, {"Bitte geben Sie ein Datum ein.", "Please enter a date value."});
    if (variable.isRequired && time.empty () && data.type != DateTime::Type::Date)
        return missing (variable, {"Bitte geben Sie eine Uhrzeit ein.", "Please enter a time value."});
    std::string complaint =
        checkMoment (date, data.minDate, data.maxDate, ParseDateValue, FormatDateValue, dateTexts);
    return complaint.empty ()
               ? checkMoment (time, data.minTime, data.maxTime, ParseTimeValue, FormatTimeValue, timeTexts)
               : complaint;
}

// The parts of a date, and what is said when one is missing: of a single date, of a range's start and end.
struct DatePart
{
    unsigned bit;
    int CwSetVarDefinition::SimpleDates::*start;
    int CwSetVarDefinition::SimpleDates::*end;
    CuText single, first, last;
};
const std::array dateParts {
    DatePart {
        SimpleDate::Day,
        &CwSetVarDefinition::SimpleDates::day,
        &CwSetVarDefinition::SimpleDates::endDay,
        {"Bitte wählen Sie einen Tag aus.", "Please select a day."},
        {"Bitte wählen Sie den ersten Tag des Bereichs aus.", "Please select the first day of the date range."},
        {"Bitte wählen Sie den letzten Tag des Bereichs aus.", "Please select the last day of the date range."}},
    DatePart {
        SimpleDate::Month,
        &CwSetVarDefinition::SimpleDates::month,
        &CwSetVarDefinition::SimpleDates::endMonth,
        {"Bitte wählen Sie einen Monat aus.", "Please select a month."},
        {"Bitte wählen Sie den ersten Monat des Bereichs aus.", "Please select the first month of the date range."},
        {"Bitte wählen Sie den letzten Monat des Bereichs aus.", "Please select the last month of the date range."}},
    DatePart {
        SimpleDate::Year,
        &CwSetVarDefinition::SimpleDates::year,
        &CwSetVarDefinition::SimpleDates::endYear,
        {"Bitte wählen Sie ein Jahr aus.", "Please select a year."},
        {"Bitte wählen Sie das erste Jahr des Bereichs aus.", "Please select the first year of the date range."},
        {"Bitte wählen Sie das letzte Jahr des Bereichs aus.", "Please select the last year of the date range."}}};

// The parts that one of the two dates has.
unsigned givenParts (const CwSetVarDefinition::SimpleDates& dates,
                     int CwSetVarDefinition::SimpleDates::*DatePart::*end)
{
    unsigned given = 0;
    for (const DatePart& part : dateParts)
        if (dates.*(part.*end) != 0)
            given |= part.bit;
    return given;
}

std::string checkRange (const SimpleDate& data, const CwSetVarDefinition::SimpleDates& dates)
{
    const unsigned start = givenParts (dates, &DatePart::start), end = givenParts (dates, &DatePart::end);
    if (!start && !end)
        return {};
    // A date goes from its year down to what it is exact to, and both are equally exact.
    const auto isWhole = [&data] (unsigned given)
    {
        const unsigned parts = given | (~data.shown & 7);
        return parts == 7 || parts == (SimpleDate::Month | SimpleDate::Year) || parts == SimpleDate::Year;
    };
    if ((start && !isWhole (start)) || (end && !isWhole (end)) || (start && end && start != end))
        return say ({"Bitte vervollständigen Sie die fehlenden Angaben des Datums-Bereichs.",
                     "Please fill in the missing parts of the date range."});
    const std::array first {dates.year, dates.month, dates.day}, last {dates.endYear, dates.endMonth, dates.endDay};
    return start && end && last < first
               ? say ({"Das Ende-Datum des Bereichs darf nicht kleiner sein als das Start-Datum.",
                       "The range's final date must not be smaller than the beginning date."})
               : std::string ();
}

std::string check (const CwSetVarVar& variable, const SimpleDate& data, const CwSetVarInput& input)
{
    const auto dates = CwSetVarDefinition::ParseSimpleDate (variable, textOf (input));
    if (!dates)
        return say ({"Ungültiges DateTime-Format.", "Invalid date/time format."});
    for (const bool isEnd : {false, true})
        for (const DatePart& part : dateParts)
            if ((data.shown & data.required & part.bit) && (*dates).*(isEnd ? part.end : part.start) == 0 &&
                (!isEnd || data.isRange))
                return say (isEnd ? part.last : data.isRange ? part.first : part.single);
    return data.isRange && data.isValidated ? checkRange (data, *dates) : std::string ();
}

std::string check (const CwSetVarVar& variable, const Float& data, const CwSetVarInput& input)
{
    const CuText enterNumber {"Bitte geben Sie eine Zahl ein.", "Please enter a numeric value."};
    const std::string& text = textOf (input);
    if (text.empty ())
        return missing (variable, enterNumber);
    const auto value = ParseFloatValue (text);
    if (!value && data.decimalPlaces == 0)
        return unreadable (enterNumber);
    if (value && data.min && *value < *data.min)
        return say ({"Bitte geben Sie keinen Wert kleiner als [*] ein.", "The value must not be less than [*]."},
                    *data.min);
    if (value && data.max && *value > *data.max)
        return say ({"Bitte geben Sie keinen Wert größer als [*] ein.", "The value must not be more then [*]."},
                    *data.max);
    const std::size_t point = text.find ('.');
    if (data.decimalPlaces > 0 && point != std::string::npos)
    {
        const std::string_view places = std::string_view (text).substr (point + 1);
        if (places.find_first_not_of ("0123456789") != std::string_view::npos)
        {
            takeReport ();
            return say ({"Bitte geben Sie eine einfache Fließpunktzahl (wie z.B. 123.45) ein.",
                         "Please enter a simple floating point value, e.g. 123.45."});
        }
        if (places.size () > static_cast<std::size_t> (data.decimalPlaces))
            return say ({"Bitte geben Sie nicht mehr als [*] Nachkommastellen ein.",
                         "Please do not enter more then [*] decimal places."},
                        data.decimalPlaces);
    }
    return value ? std::string () : unreadable (enterNumber);
}

std::string check (const CwSetVarVar& variable, const Link& data, const CwSetVarInput& input)
{
    const std::string& text = textOf (input);
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie einen Link ein.", "Please enter a link."});
    bool isLink = false;
    if (!CuRegexMatchText (data.finalPattern, text, isLink))
        return takeReport ();
    return isLink ? std::string ()
                  : say ({"Bitte geben Sie die URL im Format \"[*]\" ein.",
                          "Please use a format like \"[*]\" for this URL."},
                         data.display);
}

std::string check (const CwSetVarVar& variable, const Version&, const CwSetVarInput& input)
{
    const CuText enterVersion {"Bitte geben Sie eine Versionsangabe ein.", "Please enter a version number."};
    const std::string& text = textOf (input);
    if (text.empty ())
        return missing (variable, enterVersion);
    return ParseVersionValue (text) ? std::string () : unreadable (enterVersion);
}

std::string check (const CwSetVarVar& variable, const TimeSpan& data, const CwSetVarInput& input)
{
    const std::string_view text = CuSkipWhite (textOf (input));
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine Zeitspanne ein.", "Please enter a time span."});
    std::string error;
    const auto span = ParseTimespan (text, data.isExtended, error);
    if (!span)
        return error;
    const std::uint64_t seconds = DhmsToSeconds (*span);
    if (data.min && seconds < *data.min)
        return say ({"Bitte geben Sie als Zeitspanne keine Werte kleiner \"[*]\" an.",
                     "Please do not specify values smaller than \"[*]\" as time span."},
                    FormatTimespan (*data.min, data.isExtended));
    if (data.max && seconds > *data.max)
        return say ({"Bitte geben Sie als Zeitspanne keine Werte größer \"[*]\" an.",
                     "Please do not specify values greater than \"[*]\" as time span."},
                    FormatTimespan (*data.max, data.isExtended));
    return {};
}

// User names and mail addresses have no settings.
std::string check (const CwSetVarVar& variable, std::monostate, const CwSetVarInput& input)
{
    const std::string& text = textOf (input);
    if (variable.kind == CwSetVarKind::UserName)
        return checkText (variable, text, 0,
                          {"Bitte geben Sie einen Benutzernamen ein.", "Please enter a user name."});
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie ein EMail-Adresse ein.", "Please enter an email address."});
    return CuWildcardMatch ("?*@?*.?*", text)
               ? std::string ()
               : say ({"Bitte geben Sie EMail-Adressen im Format \"name@domain.de\" an.",
                       "Please use a format like \"name@domain.com\" for email adresses."});
}

// Of the others, some complain themselves.
std::string check (const CwSetVarVar&, const auto&, const CwSetVarInput& input)
{
    return input.complaint;
}
}

bool CwSetVarDefinition::ValidateInput (const CwSetVarVar& variable, const CwSetVarInput& input) const
{
    const std::string complaint =
        std::visit ([&] (const auto& data) { return check (variable, data, input); }, variable.data);
    if (complaint.empty ())
        return true;
    CuMsgLines::ClearError ();
    return CuFail (10801, complaint);
}

std::vector<std::string> CwSetVarDefinition::SplitPathList (std::string_view text)
{
    std::vector<std::string> paths;
    while (!text.empty ())
    {
        if (text.starts_with ('"'))
            text.remove_prefix (1);
        const std::size_t end = std::min (text.find ('"'), text.size ());
        if (end > 0)
            paths.emplace_back (text.substr (0, end));
        text = CuSkipWhite (text.substr (std::min (end + 1, text.size ())));
    }
    return paths;
}

namespace
{
// An end that is only a year means that whole year, and so on; a start or an end alone means the time that it names.
void complete (CwSetVarDefinition::SimpleDates& dates)
{
    const bool hasStart = dates.year && !dates.day, hasEnd = dates.endYear && !dates.endDay;
    const bool isEndEmpty = !dates.endYear && !dates.endMonth && !dates.endDay;
    const bool isStartEmpty = !dates.year && !dates.month && !dates.day;
    if (hasStart && isEndEmpty)
    {
        dates.endYear = dates.year;
        dates.endMonth = dates.month;
    }
    if (hasEnd && isStartEmpty)
    {
        dates.year = dates.endYear;
        dates.month = dates.endMonth;
    }
    if (dates.year && !dates.day)
    {
        dates.month = dates.month ? dates.month : 1;
        dates.day = 1;
    }
    if (dates.endYear && !dates.endDay)
    {
        dates.endMonth = dates.endMonth ? dates.endMonth : 12;
        dates.endDay = CuDaysInMonth (dates.endMonth - 1, dates.endYear);
    }
}
}

std::optional<CwSetVarDefinition::SimpleDates> CwSetVarDefinition::ParseSimpleDate (const CwSetVarVar& variable,
                                                                                    std::string_view raw)
{
    const auto* const data = variable.As<SimpleDate> ();
    const std::vector<std::string> items = CuSplit (raw, '|');
    if (!data || items.size () != 6)
        return {};
    const auto number = [&items] (std::size_t i) { return static_cast<int> (CuStrToSInt64 (items[i])); };
    SimpleDates dates {number (0), number (1), number (2), number (3), number (4), number (5)};
    if (data->isRange && data->isComplete)
        complete (dates);
    return dates;
}
