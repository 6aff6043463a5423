#include "forms/definition/CwSetVarType.h"

#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "files/CuFile.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarKeys.h"
#include "network/CuNetwork.h"
#include "network/CwNet.h"
#include "platform/time.h"
#include "script/value/CwSValueText.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "time/CuTimespan.h"

#include <algorithm>
#include <array>

using namespace CwSetVarData;

namespace
{
CwSetVarKindData readNothing (CwSetVarKeys&)
{
    return {};
}

CwSetVarKindData readLabel (CwSetVarKeys& keys)
{
    return Label {keys.Integer ("Lines")};
}

CwSetVarKindData readBool (CwSetVarKeys& keys)
{
    const bool onIsEmpty = keys.IsOn ("TrueEmpty"), offIsEmpty = keys.IsOn ("FalseEmpty");
    const std::string on = keys.Text ("True"), off = keys.Text ("False");
    const auto collide = [&keys] (int id, std::string_view first, std::string_view second)
    {
        keys.Fail (id,
                   {"Die Variable \"[*]\" enthält sowohl den Eintrag \"[*]\" als auch den Eintrag \"[*]\".",
                    "The variable \"[*]\" contains both the entries \"[*]\" and \"[*]\"."},
                   keys.Variable (), second, first);
    };
    if (onIsEmpty && !on.empty ())
        collide (10815, "True", "TrueEmpty");
    else if (offIsEmpty && !off.empty ())
        collide (10816, "False", "FalseEmpty");
    else if (onIsEmpty && offIsEmpty)
        collide (10819, "TrueEmpty", "FalseEmpty");

    Bool data;
    if (onIsEmpty || !on.empty ())
        data.on = on;
    if (offIsEmpty || !off.empty ())
        data.off = off;
    return data;
}

Text::Check colorCheck ()
{
    return {.editPattern = R"(\h?\h?\h?\h?\h?\h?)",
            .finalPattern = R"(\h\h\h\h\h\h)",
            .invalidMessage = std::string (CuPickText (
                {"Bitte geben Sie eine sechsstellige Hexzahl ein.", "Please enter a six-digit hexadecimal number."})),
            .acceptedCharacters = "1234567890abcdefABCDEF",
            .characterMessage =
                std::string (CuPickText ({"Bitte geben Sie hier nur Hexzeichen ein (0-9, A-F)",
                                          "Please enter only hexadecimal characters here (0-9, A-F)"}))};
}

std::optional<Text::Check> readCheck (CwSetVarKeys& keys)
{
    Text::Check check {.editPattern = keys.Shown ("ValidateEditPattern"),
                       .finalPattern = keys.Shown ("ValidateFinalPattern"),
                       .invalidMessage = keys.Shown ("ValidateInvalidMsg"),
                       .acceptedCharacters = keys.Shown ("ValidateAcceptChars"),
                       .excludedCharacters = keys.Shown ("ValidateExcludeChars"),
                       .characterMessage = keys.Shown ("ValidateCharMsg")};
    const std::array<const std::string*, 3> patterns {&check.editPattern, &check.finalPattern, &check.invalidMessage};
    const auto given = std::ranges::count_if (patterns, [] (const std::string* text) { return !text->empty (); });
    if (given == 0)
    {
        if (check.acceptedCharacters.empty () && check.excludedCharacters.empty ())
            return {};
        check.editPattern = check.finalPattern = ".*";
        check.invalidMessage = ".";
    }
    else if (given < 3)
    {
        for (const char* const key : {"ValidateInvalidMsg", "ValidateFinalPattern", "ValidateEditPattern"})
            keys.Fail (0, "  [*]", key);
        keys.Fail (10840,
                   {"Die folgenden Einträge der Variable \"[*]\" müssen immer gemeinsam angegeben werden:",
                    "The following entries of variable \"[*]\" all have to be specified without exception:"},
                   keys.Variable ());
    }
    check.isEcma = keys.OneOf<int> ("ValidatePatternType", "MfcAtl|Ecma") == 1;
    return check;
}

CwSetVarKindData readText (CwSetVarKeys& keys)
{
    Text data {.max = std::max (keys.Integer ("Max"), 0),
               .isReadOnly = keys.IsOn ("ReadOnly"),
               .hasFind = keys.IsOn ("FindText"),
               .hasColorPicker = keys.IsOn ("ColorPicker")};
    data.check = data.hasColorPicker ? colorCheck () : readCheck (keys);
    return data;
}

CwSetVarKindData readPassword (CwSetVarKeys& keys)
{
    return Password {.max = std::max (keys.Integer ("Max"), 0),
                     .hasConfirmation = keys.IsOn ("Confirm", true),
                     .canShow = keys.IsOn ("ShowPassword"),
                     .key = keys.IsOn ("OstkKey") ? CuBuiltinKey (CuKey::Product) : keys.Text ("CryptKey")};
}

std::optional<std::int64_t> readInteger (CwSetVarKeys& keys, std::string_view key)
{
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    bool failed = false;
    const std::int64_t value = CuParseInt64 (text, failed);
    if (failed)
        keys.Invalid (key);
    return value;
}

CwSetVarKindData readNumber (CwSetVarKeys& keys)
{
    return Number {.min = readInteger (keys, "Min"),
                   .max = readInteger (keys, "Max"),
                   .hardMin = readInteger (keys, "HardMin"),
                   .hardMax = readInteger (keys, "HardMax"),
                   .allowNegative = keys.IsOn ("AllowNegative"),
                   .isSoft = keys.IsOn ("SoftCap")};
}

template <class Address>
Address readAddress (CwSetVarKeys& keys, std::string_view key, std::optional<Address> (*read) (std::string_view),
                     typename Address::value_type otherwise)
{
    Address address;
    address.fill (otherwise);
    const std::string text = keys.Text (key);
    if (text.empty ())
        return address;
    if (const auto given = read (text))
        return *given;
    keys.Fail (10805,
               {"Die für die Variable \"[*]\" als [*] angegebene IP-Adresse ist ungültig:",
                "The IP address specified for variable \"[*]\" as [*] is invalid:"},
               keys.Variable (), key);
    return address;
}

CwSetVarKindData readIp (CwSetVarKeys& keys)
{
    if (keys.OneOf<int> ("IpType", "IPv4|IPv6") == 1)
        return IP {IP::Limits6 {readAddress<platform::Ipv6Groups> (keys, "Min", CwNet::TextToIPv6, 0),
                                readAddress<platform::Ipv6Groups> (keys, "Max", CwNet::TextToIPv6, 0xFFFF)}};
    return IP {IP::Limits4 {readAddress<platform::Ipv4Bytes> (keys, "Min", CuStuff::ParseIpAddress, 0),
                            readAddress<platform::Ipv4Bytes> (keys, "Max", CuStuff::ParseIpAddress, 0xFF)}};
}

CwSetVarKindData readComputerName (CwSetVarKeys& keys)
{
    const int max = keys.Integer ("Max");
    return max > 0 ? ComputerName {max} : ComputerName {};
}

CwSetVarKindData readPath (CwSetVarKeys& keys)
{
    Path data {.mustExist = keys.IsOn ("MustExist"),
               .acceptsVariables = keys.IsOn ("AcceptVar"),
               .full = keys.OneOf<Path::Full> ("FullPath", "None|Local|UNC|Both"),
               .dialog = keys.OneOf<Path::Dialog> ("DialogMode", "Open|OpenMulti|Save"),
               .autoBrowse = keys.OneOf<Path::AutoBrowse> ("AutoBrowse", "None|OnEmpty|Always"),
               .preset = keys.Text ("PathPreset"),
               .defaultExtension = keys.Text ("DefaultExt")};
    constexpr int notGiven = -1;
    data.type = static_cast<Path::Type> (keys.OneOf<int> ("PathType", "Directory|File", notGiven) + 1);
    constexpr int yes = 3; // as definitions once said it, before there were two kinds of variables
    const int insert = keys.OneOf<int> ("InsertVar", "n|Qtz|Environment|y");
    data.insert = insert == yes ? Path::Insert::Qtz : static_cast<Path::Insert> (insert);
    data.defaultExtension.erase (0, data.defaultExtension.find_first_not_of ('.'));

    const std::vector<std::string> filter = CuSplitEscaped (keys.Shown ("Filter"), '|', '\\');
    for (std::size_t i = 0; i + 1 < filter.size (); i += 2)
        if (const auto& description = filter[i], &pattern = filter[i + 1]; !description.empty () && !pattern.empty ())
            data.filter.insert (data.filter.end (), {CuFormat ("[*] ([*])", description, pattern), pattern});
    return data;
}

CwSetVarKindData readRegistry (CwSetVarKeys& keys)
{
    constexpr int notGiven = -1;
    const int type = keys.OneOf<int> ("RegistryType", "Key|Entry", notGiven);
    return Path {.type = type == notGiven ? Path::Type::Any
                         : type == 0      ? Path::Type::RegistryKey
                                          : Path::Type::RegistryEntry,
                 .mustExist = keys.IsOn ("MustExist"),
                 .acceptsVariables = keys.IsOn ("AcceptVar"),
                 .autoBrowse = keys.OneOf<Path::AutoBrowse> ("AutoBrowse", "None|OnEmpty|Always")};
}

CwSetVarKindData readMultiText (CwSetVarKeys& keys)
{
    const int lines = keys.Integer ("Lines");
    MultiText data {.fillsHeight = keys.Text ("Lines") == "0",
                    .isQtz = keys.IsOn ("QtzNewline"),
                    .wrapsWords = keys.IsOn ("AutoWordWrap"),
                    .isReadOnly = keys.IsOn ("ReadOnly")};
    if (lines > 0)
        data.lines = lines;
    return data;
}

CwSetVarKindData readTextStore (CwSetVarKeys& keys)
{
    TextStore data {.max = std::max (keys.Integer ("Max"), 0),
                    .maxEntries = keys.Integer ("MaxNum", 10),
                    .store = CuPath::FromHostForm (keys.Text ("Store"))};
    if (data.store.empty ())
    {
        keys.Fail (
            10829,
            {"Fehlender Speicherort für die Variable \"[*]\" (die Datei enthält in der Sektion [[*]] keinen "
             "Eintrag \"[*]\").",
             "Missing storage specification for variable \"[*]\" (the section [[*]] contains no entry \"[*]\")."},
            keys.Variable (), keys.Section (), "Store");
        return data;
    }
    const CuMsgSuppress quiet; // there may be nothing yet
    std::string text;
    if (data.IsFile ())
    {
        const std::string lines = CuFile::ReadAllLines (data.store).value_or ("");
        text = CuSkipBlanks (std::string_view (lines).substr (0, lines.find ('\n')));
    }
    else
        text = CuRegGetStr (data.store).value_or ("");
    if (!text.empty ())
        data.history = CuSplitEscaped (text, '|', '\\');
    return data;
}

std::optional<std::uint64_t> readMoment (CwSetVarKeys& keys, std::string_view key,
                                         std::optional<std::uint64_t> (*read) (std::string_view, bool))
{
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    const auto moment = read (text, false);
    if (!moment)
        keys.Invalid (key);
    return moment;
}

CwSetVarKindData readDateTime (CwSetVarKeys& keys)
{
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

// A year, or how many before or after this one.
int readYear (const CwSetVarKeys& keys, std::string_view key, int usualDistance)
{
    const platform::FileTime now = platform::systemTime ();
    const int thisYear = platform::calendarOf (platform::toLocalTime (now).value_or (now))->year;
    const std::string text = keys.Text (key);
    constexpr std::int64_t most = 0xFFFF; // every year becomes an entry of a list
    const int number = static_cast<int> (std::clamp (CuStrToSInt64 (text), -most, most));
    if (number == 0)
        return thisYear + usualDistance;
    return text.starts_with ('+') || text.starts_with ('-') ? thisYear + number : number;
}

CwSetVarKindData readSimpleDate (CwSetVarKeys& keys)
{
    constexpr unsigned allParts = SimpleDate::Day | SimpleDate::Month | SimpleDate::Year;
    if (!keys.Require ("ShowControl"))
        return {};
    SimpleDate data {.shown = static_cast<unsigned> (keys.Integer ("ShowControl")) & allParts,
                     .required = static_cast<unsigned> (keys.Integer ("RequiredControl")) & allParts,
                     .minYear = readYear (keys, "MinYear", -10),
                     .maxYear = readYear (keys, "MaxYear", 10),
                     .isRange = keys.IsOn ("Range"),
                     .isComplete = keys.IsOn ("AutoComplete"),
                     .isValidated = keys.IsOn ("Validate")};
    if (data.shown == 0)
        keys.Invalid ("ShowControl", 10823);
    else if (data.maxYear < data.minYear)
    {
        keys.Fail (0,
                   {"Das Startjahr [*] liegt hinter dem Endjahr [*].",
                    "The start year [*] is bigger than the end year [*]."},
                   data.minYear, data.maxYear);
        keys.Invalid ("MaxYear", 10823);
    }
    else if (data.isComplete && !(data.isRange && data.shown == allParts))
        keys.Fail (
            10823,
            {"Die automatische Vervollständigung kann für die SimpleDate-Variable \"[*]\" nicht aktiviert werden.",
             "Automatic completion is not available for the SimpleDate variable \"[*]\"."},
            keys.Variable ());
    return data;
}

std::optional<double> readFloatLimit (CwSetVarKeys& keys, std::string_view key)
{
    const std::string text = keys.Text (key);
    if (text.empty ())
        return {};
    const auto value = ParseFloatValue (text);
    if (!value)
        keys.Invalid (key);
    return value;
}

CwSetVarKindData readFloat (CwSetVarKeys& keys)
{
    Float data {.decimalPlaces = keys.Integer ("DecimalPlaces")};
    if (const std::string text = keys.Text ("DecimalPlaces");
        !text.empty () && (data.decimalPlaces <= 0 || !CuIsInteger (text)))
        keys.Invalid ("DecimalPlaces");
    data.min = readFloatLimit (keys, "Min");
    data.max = readFloatLimit (keys, "Max");
    return data;
}

struct LinkPart
{
    unsigned mask, flags; // where these bits are so
    std::string_view display, editPattern, finalPattern;
};
constexpr std::array linkParts {
    LinkPart {0x3, 0x2, "https://", "[hH]([tT]([tT]([pP]([sS](:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]://"},
    LinkPart {0x3, 0x1, "http://", "[hH]([tT]([tT]([pP](:(/(/)?)?)?)?)?)?", "[hH][tT][tT][pP]://"},
    LinkPart {0x3, 0x0, "http(s)://", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]?://"},
    LinkPart {0x3, 0x3, "http(s)://", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]?://"},
    LinkPart {0x40, 0x40, "User", "([^/?@:]*", "[^/?@:]+"},
    LinkPart {0xC0, 0xC0, ":Pwd", "(:[^/?@:]*)?", ":[^/?@:]+"},
    LinkPart {0x40, 0x40, "@", "@)?", "@"},
    LinkPart {0x4, 0x4, "Server", "[^/?@:]*", "[^/?@:]+"},
    LinkPart {0x8, 0x8, ":Port", "(:\\d*)?", ":\\d+"},
    LinkPart {0x10, 0x10, "/Path", "(/[^?@]*)?", "/[^?@]+"},
    LinkPart {0x20, 0x20, "?Extra", "(\\?[^@]*)?", "\\?[^@]+"}};

CwSetVarKindData readLink (CwSetVarKeys& keys)
{
    const unsigned flags = static_cast<unsigned> (keys.Flags ("Flags").value_or (0)) & 0xFFFF;
    if (flags == 0)
        return Link {"http(s)://...", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?.*",
                     "[hH][tT][tT][pP][sS]?://.+"};
    Link data;
    for (const LinkPart& part : linkParts)
        if ((flags & part.mask) == part.flags)
        {
            data.display += part.display;
            data.editPattern += part.editPattern;
            data.finalPattern += part.finalPattern;
        }
    return data;
}

CwSetVarKindData readVersion (CwSetVarKeys& keys)
{
    return Version {keys.IsOn ("QtzFormat")};
}

CwSetVarKindData readRichEdit (CwSetVarKeys& keys)
{
    return RichEdit {.content = keys.RequiredOneOf<RichEdit::Content> ("ContentType", "FullRtf|SimpleRtf|SimpleHtml"),
                     .lines = keys.Integer ("Lines"),
                     .wrapsWords = keys.IsOn ("AutoWordWrap"),
                     .hasButtons = keys.IsOn ("Buttons", true),
                     .isReadOnly = keys.IsOn ("ReadOnly"),
                     .isBorderless = keys.IsOn ("Borderless")};
}

// No time at all is no limit.
std::optional<std::uint64_t> readTimespan (CwSetVarKeys& keys, std::string_view key, bool isExtended)
{
    std::string error;
    const auto span = ParseTimespan (keys.Text (key), isExtended, error);
    if (!span)
    {
        keys.Fail (0, error);
        keys.Invalid (key);
        return {};
    }
    const std::uint64_t seconds = DhmsToSeconds (*span);
    return seconds == 0 ? std::nullopt : std::optional (seconds);
}

CwSetVarKindData readTimeSpanVariable (CwSetVarKeys& keys)
{
    TimeSpan data {.isExtended = keys.IsOn ("Extended")};
    data.min = readTimespan (keys, "Min", data.isExtended);
    data.max = readTimespan (keys, "Max", data.isExtended);
    if (data.min && data.max && *data.max < *data.min)
        keys.Invalid ("Max");
    return data;
}

CwSetVarKindData readGroupbox (CwSetVarKeys& keys)
{
    if (!keys.Require ("Count"))
        return {};
    const Groupbox data {keys.Integer ("Count")};
    if (data.count < 1)
        keys.Invalid ("Count", 10832);
    return data;
}

CwSetVarKindData readLine (CwSetVarKeys&)
{
    return Line {};
}

CwSetVarKindData readSlider (CwSetVarKeys& keys)
{
    if (!keys.Require ("Min") || !keys.Require ("Max"))
        return {};
    Slider data {.min = keys.Integer ("Min"),
                 .max = keys.Integer ("Max"),
                 .lineSize = keys.Integer ("LineSize", 1),
                 .pageSize = keys.Integer ("PageSize", 5),
                 .displayAdd = keys.Integer ("DisplayAdd"),
                 .hasTicksTop = keys.IsOn ("TicksTop"),
                 .hasTicksBottom = keys.IsOn ("TicksBottom"),
                 .displayFormat = keys.Shown ("DisplayFormat"),
                 .displayFormat1 = keys.Shown ("DisplayFormat1"),
                 .displayFormatOther = keys.Shown ("DisplayFormatOther")};
    if (data.min >= data.max)
    {
        keys.Fail (0,
                   {"Der eingegebene Wert darf nicht kleiner als [*] sein; [*] ist kein zulässiger Wert.",
                    "[2] is not a valid value. Please enter a value not less than [1]."},
                   std::int64_t (data.min) + 1, data.max);
        keys.Invalid ("Max", 10835);
    }
    else if (data.lineSize < 1)
        keys.Invalid ("LineSize", 10835);
    else if (data.pageSize < 1)
        keys.Invalid ("PageSize", 10835);
    return data;
}

CwSetVarKindData readFormatText (CwSetVarKeys& keys)
{
    FormatText data {.lines = keys.Integer ("Lines"),
                     .isExtended = keys.IsOn ("Extended"),
                     .isTransparent = keys.IsOn ("Transparent"),
                     .printHeader = keys.Shown ("PrintHeader"),
                     .printFooter = keys.Shown ("PrintFooter"),
                     .store = keys.Text ("Store"),
                     .constantValue = keys.Shown ("ConstantValue")};
    std::erase (data.constantValue, CwSetVarLineBreak);
    return data;
}

using Kind = CwSetVarKind;

constexpr std::array types {CwSetVarType {"Label", Kind::Label, readLabel, false},
                            CwSetVarType {"Bool", Kind::Bool, readBool, false},
                            CwSetVarType {"Text", Kind::Text, readText},
                            CwSetVarType {"Password", Kind::Password, readPassword},
                            CwSetVarType {"Number", Kind::Number, readNumber},
                            CwSetVarType {"IP", Kind::IP, readIp},
                            CwSetVarType {"ComputerName", Kind::ComputerName, readComputerName},
                            CwSetVarType {"UserName", Kind::UserName, readNothing},
                            CwSetVarType {"Path", Kind::Path, readPath},
                            CwSetVarType {"Registry", Kind::Registry, readRegistry},
                            CwSetVarType {"Combo", Kind::Combo, CwSetVarRead::Combo},
                            CwSetVarType {"List", Kind::List, CwSetVarRead::List},
                            CwSetVarType {"Radio", Kind::Radio, CwSetVarRead::Radio},
                            CwSetVarType {"EditCombo", Kind::EditCombo, CwSetVarRead::EditCombo},
                            CwSetVarType {"MultiText", Kind::MultiText, readMultiText},
                            CwSetVarType {"TextStore", Kind::TextStore, readTextStore},
                            CwSetVarType {"DateTime", Kind::DateTime, readDateTime},
                            CwSetVarType {"SimpleDate", Kind::SimpleDate, readSimpleDate, false},
                            CwSetVarType {"Float", Kind::Float, readFloat},
                            CwSetVarType {"EMail", Kind::EMail, readNothing},
                            CwSetVarType {"Link", Kind::Link, readLink},
                            CwSetVarType {"Version", Kind::Version, readVersion},
                            CwSetVarType {"Tree", Kind::Tree, CwSetVarRead::Tree},
                            CwSetVarType {"TreeList", Kind::TreeList, CwSetVarRead::Tree},
                            CwSetVarType {"ColumnTree", Kind::ColumnTree, CwSetVarRead::ColumnTree, false},
                            CwSetVarType {"Table", Kind::Table, CwSetVarRead::Table, false},
                            CwSetVarType {"TableInput", Kind::TableInput, CwSetVarRead::TableInput, false},
                            CwSetVarType {"TableState", Kind::TableInput, CwSetVarRead::TableState, false},
                            CwSetVarType {"TableEx", Kind::TableInput, CwSetVarRead::TableEx, false},
                            CwSetVarType {"Explorer", Kind::Explorer, CwSetVarRead::Explorer, false},
                            CwSetVarType {"RichEdit", Kind::RichEdit, readRichEdit},
                            CwSetVarType {"TimeSpan", Kind::TimeSpan, readTimeSpanVariable},
                            CwSetVarType {"Groupbox", Kind::Groupbox, readGroupbox, false},
                            CwSetVarType {"Line", Kind::Groupbox, readLine, false},
                            CwSetVarType {"Slider", Kind::Slider, readSlider, false},
                            CwSetVarType {"FormatText", Kind::FormatText, readFormatText, false}};
}

std::string ListSetVarTypes ()
{
    std::string list;
    for (const CwSetVarType& type : types)
        (list += list.empty () ? "" : ", ") += type.name;
    return list;
}

const CwSetVarType* FindSetVarType (std::string_view name)
{
    const auto found =
        std::ranges::find_if (types, [name] (const CwSetVarType& type) { return CuStrIEqual (type.name, name); });
    return found == types.end () ? nullptr : &*found;
}
