// Conversion: every place where a value meets a declared type comes here, unless the value has the type already.
//
// The rules are tried in a fixed order, and the first that applies decides. A rule that does not fit ends in the one
// message that names both types; a text or an element that cannot be read has a message of its own.
#include "script/value/CwSValue.h"

#include "base/CuBytes.h"
#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "script/value/CwSArray.h"
#include "script/value/CwSBinary.h"
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSValueText.h"
#include "time/CuFileTime.h"

#include <algorithm>

namespace
{
// The number of the general message, also used by initializer lists for a wrong number of values.
constexpr int notConverted = 15913;

// The message takes the type from the value itself, so callers must not have changed it by then.
// The result is false, which they pass on.
bool failConversion (const CwSValue& value, CwSTypeDesc type)
{
    return CuFail (notConverted,
                   {"Dieser Wert vom Typ [*] kann nicht in einen Wert vom Typ [*] konvertiert werden.",
                    "This value of type [*] cannot be converted into a value of type [*]."},
                   CwSTypeDesc::InitFromValue (value).GetName (), type.GetName ());
}

// For elements of a text: the reason for a failure is dropped, and the caller reports the number
// of the element in its place.
bool convertQuietly (unsigned flags, CwSValue& value, CwSTypeDesc type)
{
    const CuMsgSuppress quiet;
    return CwSValue::ConvertToType (flags, value, type);
}

// --- texts of values ---

// The texts of containers report their own failures; without `reported`, there is no such text at all.
struct Text
{
    std::optional<std::string> text;
    bool reported = true;
};

std::optional<std::string> mapText (unsigned flags, const CwSMap& map)
{
    std::vector<CwSValue> values;
    // Keys and values alternate, which is the form readMap expects. The 2 passed on below makes
    // the message name the key's number even when it is the value that fails: for the second entry
    // that is 3.
    values.reserve (2 * map.GetCount ());
    for (const CwSMap::Entry& entry : map)
    {
        values.push_back (entry.key);
        values.push_back (entry.value);
    }
    return CwSJoinTexts (flags, values, 15935, 2);
}

std::optional<std::string> structText (unsigned flags, const CwSDynStruct& structure, std::string_view name)
{
    // Unless ConvUntypedMembers is set, the content of an ANY member is written together with its
    // type code, so that its type can be found again on reading.
    const unsigned memberFlags = flags & ConvUntypedMembers ? flags & ~ConvTypedAny : flags | ConvTypedAny;
    // The name comes first, then three items for each member: type code, name, text. For a dynamic
    // structure the name is empty. Joining escapes each item, so a nested structure remains one
    // item.
    std::vector<std::string> items {std::string (name)};
    for (std::size_t i = 0; i < structure.Values ().size (); ++i)
    {
        const CwSValue& value = structure.Values ()[i];
        const std::string_view member = structure.Layout ().members[i].name;
        const std::optional<std::string> text = CwSQuietText (memberFlags, value);
        if (!text)
        {
            CuFail (15915,
                    {"Das Element \"[*]\" der Struktur kann nicht in einen Wert vom Typ [*] konvertiert werden.",
                     "Struct element \"[*]\" cannot be converted into a value of type [*]."},
                    member, GetTypeCodeName (CwSType::String));
            return std::nullopt;
        }
        items.push_back (CwSTypeDesc::InitFromValue (value).GetCode ());
        items.emplace_back (member);
        items.push_back (*text);
    }
    return CuJoinEscaped (items, '|', '\\');
}

Text textOf (unsigned flags, const CwSValue& value)
{
    switch (value.GetType ())
    {
    case CwSType::Integer: return {std::to_string (value.GetInteger ())};
    case CwSType::Float: return {CuDoubleText (value.GetFloat ())};
    case CwSType::Date: return {FormatDateValue (value.GetTime ())};
    case CwSType::Time: return {FormatTimeValue (value.GetTime ())};
    case CwSType::DateTime: return {FormatDateTimeValue (value.GetTime ())};
    case CwSType::Version: return {FormatVersionValue (value.GetVersion ())};
    case CwSType::Bool: return {std::string (FormatBoolValue (value.GetBool ()))};
    case CwSType::IpAddress: return {FormatIpValue (value.GetIpAddress ())};
    case CwSType::IpAddress6: return {FormatIp6Value (value.GetIpAddress6 ())};
    case CwSType::Array: return {CwSJoinTexts (flags, value.Get<CwSArray> ().Values (), 15927)};
    case CwSType::List:
    case CwSType::ValueList: return {value.Get<CwSList> ().Format (flags)};
    case CwSType::Map: return {mapText (flags, value.Get<CwSMap> ())};
    case CwSType::Table: return {value.Get<CwSTable> ().Format (flags)};
    case CwSType::DynStruct: return {structText (flags, value.Get<CwSDynStruct> (), {})};
    case CwSType::Struct:
    {
        const CwSStruct& structure = value.Get<CwSStruct> ();
        // The name goes into the text without its suffix; readStruct and toPrivate compare names
        // in this form.
        return {structText (flags, structure, StripStructNameSuffix (structure.GetTypeName ()))};
    }
    default: break;
    }
    std::optional<std::string> text;
    if (IsRefTypeCode (value.GetType ()))
        text = value.GetObject ().GetText ();
    // This keeps toString from adding a second message to the one that the object has already
    // written.
    const bool hasReported = value.GetType () == CwSType::Ini; // why it has none; others never have one
    return {std::move (text), hasReported};
}

bool toString (unsigned flags, CwSValue& value)
{
    // A check has only the type to go by, since the value may not be the one that comes at run
    // time. The list below has to agree with textOf: a kind that never has a text and is not named
    // here would pass the check and fail later.
    if (flags & ConvCheckOnly)
    {
        // Only kinds without a text fail here; nothing is written.
        const bool hasText = value.GetType () != CwSType::Void && value.GetType () != CwSType::FFind &&
                             value.GetType () != CwSType::RFind && value.GetType () != CwSType::Wmi &&
                             value.GetType () != CwSType::BinFile && value.GetType () != CwSType::Graphic &&
                             value.GetType () != CwSType::RepoLink;
        if (!hasText)
            return failConversion (value, CwSType::String);
        // The value gets its new type, so that the check can go on with it.
        value.SetString ({});
        return true;
    }
    const Text result = textOf (flags, value);
    if (!result.text)
        return result.reported ? false : failConversion (value, CwSType::String);
    value.SetString (*result.text);
    return true;
}

// --- values of texts ---

bool readArray (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type)
{
    constexpr int invalid = 15928;
    const std::vector<std::string> items = CuSplitEscaped (text, '|', '\\', true);
    // An ARRAY declared without a size takes it from the number of items; the array's constructor
    // makes no elements for a type that is still generic.
    type = type.WithAnyElements (items.size ());
    CwSArray& array = result.Create<CwSArray> (type);
    // Fewer items are fine: "1|2" for three integers gives 1, 2, 0, as the constructor has already
    // filled in the defaults.
    if (static_cast<std::int64_t> (items.size ()) > array.GetCount ())
        return CuFail (invalid, {"Ungültiger Array-Wert \"[*]\"", "Invalid array value \"[*]\""}, text);
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        CwSValue value = CwSValue::String (items[i]);
        if (!convertQuietly (flags, value, type.GetElementType ()))
            return CwSFailElement (invalid, i + 1, type.GetName ());
        array.Values ()[i] = std::move (value);
    }
    return true;
}

bool readList (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type)
{
    type = type.WithAnyElements ();
    CwSList* const list = new CwSList (type);
    result.SetObject (list, type.Type ());
    // Without this, an empty text could be taken for a list with one empty element.
    if (text.empty ())
        return true;
    for (const std::string& item : CuSplitEscaped (text, '|', '\\', true))
    {
        CwSValue value = CwSValue::String (item);
        // All items before this one were added, so the count plus 1 is the number of the one that
        // failed.
        if (!convertQuietly (flags, value, type.GetElementType ()))
            return CwSFailElement (15933, list->GetCount () + 1, type.GetName ());
        list->Add (std::move (value));
    }
    return true;
}

bool readMap (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type)
{
    constexpr int invalid = 15936;
    type = type.WithAnyElements ();
    CwSMap& map = result.Create<CwSMap> (type);
    if (text.empty ())
        return true;
    const std::vector<std::string> items = CuSplitEscaped (text, '|', '\\', true);
    // Keys and values must pair up: "A|1|B" has three items and is refused as a whole.
    if (items.size () % 2 != 0)
        return CuFail (
            invalid,
            {"Der String \"[*]\" kann nicht in einen Wert vom Typ [*] konvertiert werden, da er im falschen "
             "Format vorliegt.",
             "The string \"[*]\" cannot be converted into a [*] due to the invalid format."},
            text, type.GetName ());
    for (std::size_t i = 0; i < items.size (); i += 2)
    {
        CwSValue key = CwSValue::String (items[i]), value = CwSValue::String (items[i + 1]);
        // Key and value are both reported under the number of the key, as mapText counts them; the
        // type in the message shows which of the two failed.
        if (!convertQuietly (flags, key, type.GetKeyType ()))
            return CwSFailElement (invalid, i + 1, type.GetKeyType ().GetName ());
        if (!convertQuietly (flags, value, type.GetElementType ()))
            return CwSFailElement (invalid, i + 1, type.GetElementType ().GetName ());
        if (!map.Set (std::move (key), std::move (value)))
            return false;
    }
    return true;
}

bool readStruct (unsigned flags, std::string_view text, CwSValue& result, CwSTypeDesc type)
{
    if (!ParseStructValue (flags, text, result, type.Type () == CwSType::DynStruct))
        return false;
    // A dynamic structure, or a type that names no particular structure, accepts what the text
    // brought.
    if (type.Type () == CwSType::DynStruct || type.IsGenericContainer ())
        return true;

    // The text names its own type and members; only the declared structure will do.
    const CwSStruct& read = result.Get<CwSStruct> ();
    const std::string_view wanted = StripStructNameSuffix (type.Detail ().name);
    if (!CuStrIEqual (StripStructNameSuffix (read.GetTypeName ()), wanted))
        return failConversion (result, type);
    // Without declared members there is nothing to match against, so the structure stays as it was
    // read.
    if (type.Detail ().members.empty ())
        return true;
    CwSValue converted;
    CwSStruct& structure = converted.Create<CwSStruct> (type);
    // Members are matched by name, so the text may give them in another order. Those that it
    // leaves out keep their defaults, and one that the declared structure does not have makes the
    // conversion fail.
    for (std::size_t i = 0; i < read.Values ().size (); ++i)
    {
        CwSValue* const member = structure.GetMemberAddress (read.Layout ().members[i].name);
        CwSValue value = read.Values ()[i];
        // The default value in the new structure tells the type that the member must have. The
        // structure that was read is not touched until the end, so the message can still name its
        // type.
        if (!member || !CwSValue::ConvertToType (flags, value, CwSTypeDesc::InitFromValue (*member)))
            return failConversion (result, type);
        *member = std::move (value);
    }
    result = std::move (converted);
    return true;
}

// True when the target has a reader of texts.
bool isReadable (CwSType type) noexcept
{
    // Containers and structures have their readers in fromString; other object types need a
    // registered kind that can read. fromString relies on this test when it calls that reader
    // without looking for null.
    if (IsRefTypeCode (type) && !IsContainerTypeCode (type) && type != CwSType::DynStruct)
    {
        const CwSObjectKind* const kind = CwSObjectKind::Find (type);
        return kind && kind->read;
    }
    return type != CwSType::Void;
}

// Sets the value only when the parser has understood the text. False comes without a message from
// here.
template <class Value, class Set>
bool setRead (const std::optional<Value>& value, Set set)
{
    if (value)
        set (*value);
    return value.has_value ();
}

bool fromString (unsigned flags, CwSValue& value, CwSTypeDesc type)
{
    // A text turns into another type only when the caller asks for it with ConvParseText; BINARY
    // is the exception and is read either way.
    if (!isReadable (type.Type ()) || (!(flags & ConvParseText) && type.Type () != CwSType::Binary))
        return failConversion (value, type);
    if (flags & ConvCheckOnly)
    {
        // The text is not looked at in a check: a value of the target type is enough, and what the
        // text holds shows only at run time.
        value.InitFromType (type);
        return true;
    }
    // `text` points into the string, so the string must outlive the changes to `value` below. It
    // also means that after a failed reading `value` no longer holds the text; a caller that needs
    // it must convert a copy, as toPrivate does.
    const CwSValue source = std::move (value);
    const std::string_view text = source.GetString ();
    switch (type.Type ())
    {
    case CwSType::Integer: return setRead (ParseIntegerValue (text), [&] (auto x) { value.SetInteger (x); });
    case CwSType::Float: return setRead (ParseFloatValue (text), [&] (auto x) { value.SetFloat (x); });
    case CwSType::Date: return setRead (ParseDateValue (text), [&] (auto x) { value.SetDate (x); });
    case CwSType::Time: return setRead (ParseTimeValue (text), [&] (auto x) { value.SetTime (x); });
    case CwSType::DateTime: return setRead (ParseDateTimeValue (text), [&] (auto x) { value.SetDateTime (x); });
    case CwSType::Version: return setRead (ParseVersionValue (text), [&] (auto x) { value.SetVersion (x); });
    case CwSType::Bool: return setRead (ParseBoolValue (text), [&] (auto x) { value.SetBool (x); });
    case CwSType::IpAddress: return setRead (ParseIpValue (text), [&] (auto x) { value.SetIpAddress (x); });
    case CwSType::IpAddress6: return setRead (ParseIp6Value (text), [&] (auto x) { value.SetIpAddress6 (x); });
    case CwSType::Array: return readArray (flags, text, value, type);
    case CwSType::List:
    case CwSType::ValueList: return readList (flags, text, value, type);
    case CwSType::Map: return readMap (flags, text, value, type);
    case CwSType::Table: return CwSTable::ConvertFrom (flags, text, value, type);
    case CwSType::DynStruct:
    case CwSType::Struct: return readStruct (flags, text, value, type);
    default: break;
    }
    // Only object types get here, and isReadable has made sure that they have a reader.
    CwSRefVar* const object = CwSObjectKind::Find (type.Type ())->read (text);
    if (object)
        value.SetObject (object, type.Type ());
    return object;
}

// --- initializer lists ---

bool failItem (std::size_t number)
{
    // Comes on top of the message from the item's own conversion: that one says why, this one says
    // which value, counted from 1.
    return CuFail (
        0, {"Der [*]. Wert der Initialisierungsliste ist ungültig.", "Value #[*] of initializer list is invalid."},
        number);
}

bool fillArray (unsigned flags, std::span<const CwSValue> items, CwSArray& array)
{
    // A shorter list is allowed, and the remaining elements keep their defaults.
    if (static_cast<std::int64_t> (items.size ()) > array.GetCount ())
        return CuFail (notConverted, {"Die Anzahl der Listenwerte überschreitet die Größe des Arrays.",
                                      "The number of list values exceeds the array size."});
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        // The items belong to the source list, which must stay whole until everything has been
        // converted, so a copy is converted.
        CwSValue item = items[i];
        if (!CwSValue::ConvertToType (flags, item, array.GetElementType ()))
            return failItem (i + 1);
        array.Values ()[i] = std::move (item);
    }
    return true;
}

bool fillList (unsigned flags, std::span<const CwSValue> items, CwSList& list)
{
    list.Reserve (items.size ());
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        CwSValue item = items[i];
        // An item that the list itself refuses is reported like one that cannot be converted.
        if (!CwSValue::ConvertToType (flags, item, list.GetElementType ()) || !list.Add (std::move (item)))
            return failItem (i + 1);
    }
    return true;
}

bool fillMap (unsigned flags, std::span<const CwSValue> items, CwSMap& map)
{
    if (items.size () % 2 != 0)
        return CuFail (
            notConverted,
            {"Die Anzahl der Listenelemente muss gerade sein.", "The number of list elements must be even."});
    for (std::size_t i = 0; i < items.size (); i += 2)
    {
        CwSValue key = items[i], value = items[i + 1];
        // Key and value are numbered separately here, since the script's author counts the values
        // in the braces: the second pair has the numbers 3 and 4.
        if (!CwSValue::ConvertToType (flags, key, map.GetKeyType ()))
            return failItem (i + 1);
        if (!CwSValue::ConvertToType (flags, value, map.GetElementType ()))
            return failItem (i + 2);
        if (!(flags & ConvCheckOnly) && !map.Set (std::move (key), std::move (value))) // all keys look equal to a check
            return failItem (i + 1);
    }
    return true;
}

// A list may bring titles, in the first half of its own list, and column types in the second.
bool fillColumns (CwSList& header, CwSTable& table)
{
    // With four entries, 0 and 1 are titles, and 2 and 3 are the types of the same columns.
    // Entries for columns that the table does not have are ignored, and so is the last one of an
    // odd number.
    const std::int64_t half = header.GetCount () / 2;
    for (std::int64_t i = 0; i < std::min<std::int64_t> (half, table.GetColumnCount ()); ++i)
    {
        table.SetColumnTitle (i, header.Values ()[i].GetString ());
        const std::string_view type = header.Values ()[half + i].GetString ();
        // An empty entry leaves the column's type as it is.
        if (type.empty ())
            continue;
        const std::int64_t code = CuStrToSInt64 (type);
        // The code comes out of a text, so it is tested before the table takes it.
        if (!CheckTypeCode (code))
            return false;
        table.SetColumnType (i, code);
    }
    return true;
}

bool fillTable (unsigned flags, CwSList& source, CwSTable& table)
{
    if (source.HasSubList () && !fillColumns (source.GetSubList (), table))
        return false;
    const std::span<const CwSValue> items = source.Values ();
    const std::size_t columns = table.GetColumnCount ();
    std::vector<CwSValue> row;
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        // The copy is converted in place, inside the row that is being collected.
        if (!CwSValue::ConvertToType (flags, row.emplace_back (items[i]), table.GetElementType ()))
            return failItem (i + 1);
        // A row is handed over when it is full or the items run out: 5 items for 2 columns give
        // rows of 2, 2 and 1.
        if (row.size () < columns && i + 1 < items.size ())
            continue;
        if (!table.AddRow (row))
            return false;
        row.clear ();
    }
    return true;
}

bool fillStruct (unsigned flags, std::span<const CwSValue> items, CwSStruct& structure)
{
    for (std::size_t i = 0; i < items.size (); ++i)
    {
        // The index reaches the number of members only when there are more items than members.
        // With fewer items, the remaining members keep their defaults.
        if (i == structure.Values ().size ())
            return CuFail (notConverted,
                           {"Die Struktur enthält nur [*] Elemente.", "The structure contains just [*] elements."}, i);
        CwSValue item = items[i];
        if (!CwSValue::ConvertToType (flags, item, structure.Layout ().members[i].type))
            return failItem (i + 1);
        structure.Values ()[i] = std::move (item);
    }
    return true;
}

bool fromValueList (unsigned flags, CwSValue& value, CwSTypeDesc type)
{
    // `source` lives inside `value`, so the result is built in `filled` and takes the place of
    // `value` only at the end. After a failure `value` still holds the list.
    CwSList& source = value.Get<CwSList> ();
    const CwSTypeDesc full = type.WithAnyElements (source.GetCount ());
    CwSValue filled;
    bool ok = false;
    // Items written as texts are read into the element type even when the caller did not ask for
    // it, so "5" fits into a LIST OF INTEGER.
    flags |= ConvParseText;
    // A type that is still generic after its elements were filled in cannot be built; Void sends
    // it to the message in the default branch.
    switch (full.IsGenericContainer () ? CwSType::Void : full.Type ())
    {
    case CwSType::Array: ok = fillArray (flags, source.Values (), filled.Create<CwSArray> (full)); break;
    case CwSType::List: ok = fillList (flags, source.Values (), filled.Create<CwSList> (full)); break;
    case CwSType::Map: ok = fillMap (flags, source.Values (), filled.Create<CwSMap> (full)); break;
    case CwSType::Table: ok = fillTable (flags, source, filled.Create<CwSTable> (full)); break;
    case CwSType::Struct: ok = fillStruct (flags, source.Values (), filled.Create<CwSStruct> (full)); break;
    default: return failConversion (value, type);
    }
    if (!ok)
        return false;
    // A check still converts the items, to find those that do not fit, but then keeps only a
    // default of the complete type.
    if (flags & ConvCheckOnly)
        filled.InitFromType (full);
    value = std::move (filled);
    return true;
}

// --- PRIVATE structures ---

bool isPrivate (const CwSTypeDetail& type) noexcept
{
    // The mark may sit deeper in the type: a LIST of PRIVATE structures counts as well, through
    // its element type, and a MAP also through its keys.
    return type.name.find ('#') != std::string_view::npos || (type.element && isPrivate (*type.element)) ||
           (type.key && isPrivate (*type.key));
}

// Texts and files hold the name of a PRIVATE structure as the script wrote it. What was read from there becomes the
// structure that the script means by this name.
bool toPrivate (CwSValue& value, CwSTypeDesc type)
{
    const CwSTypeDesc own = CwSTypeDesc::InitFromValue (value);
    // The target must be PRIVATE, the value must not be, and the names must agree. Otherwise the
    // result is false without a message, which Convert then writes.
    if (!isPrivate (type.Detail ()) || isPrivate (own.Detail ()) || !CuStrIEqual (own.GetName (), type.GetName ()))
        return false;
    const CuMsgSuppress quiet;
    // The way leads through the text, which has the structure's name without a suffix, and back
    // into the declared type. It runs on a copy and quietly, so a failure at either step leaves
    // the value as it was for Convert's message.
    CwSValue converted = value;
    if (!toString (0, converted) || !fromString (ConvParseText, converted, type))
        return false;
    value = std::move (converted);
    return true;
}

// --- ANY ---

bool toAny (unsigned flags, CwSValue& value)
{
    // Undoes what fromAny writes for ConvTypedAny: exactly two parts are a type code and the text
    // of the value. A text with any other number of parts is taken as it stands and becomes the
    // content of the ANY.
    if (flags & ConvTypedAny && value.Is (CwSType::String))
        if (const std::vector<std::string> parts = CuSplitEscaped (value.GetString (), '|', '\\', true);
            parts.size () == 2)
        {
            const std::optional<CwSTypeDesc> type = CwSTypeDesc::InitFromCode (parts[0]);
            value.SetString (parts[1]);
            if (type && !type->SuitsText (parts[1]))
                return failConversion (value, *type);
            if (!type || !CwSValue::ConvertToType (flags | ConvParseText, value, *type))
                return false;
        }
    // In a check the ANY is left holding nothing, because its later content is unknown; fromAny
    // lets such an ANY go to every type.
    if (flags & ConvCheckOnly)
        value.SetVoid ();
    value.Wrap ();
    return true;
}

bool fromAny (unsigned flags, CwSValue& value, CwSTypeDesc type)
{
    value.Unwrap ();
    // With ConvTypedAny even a value of the right type must go on, because a text still needs its
    // type code in front.
    if (!(flags & ConvTypedAny) && value.HasType (type))
        return true;
    // The content is converted as a copy, and `value` becomes an ANY again at once. After a
    // failure the caller has its ANY back, and the general message names that type.
    CwSValue held = value;
    value.Wrap ();
    // An ANY that holds nothing becomes the first value of whatever type is wanted.
    if (!held.IsGiven ())
    {
        value.InitFromType (type);
        return true;
    }
    // Has to be taken before the conversion, after which `held` has the target type. The message
    // and the type code below both need the old one.
    const CwSTypeDesc heldType = CwSTypeDesc::InitFromValue (held);
    if (!held.HasType (type) && !convertQuietly (flags, held, type))
    {
        // Two messages follow each other: this one tells what the ANY contains, the general one
        // that the ANY does not fit the type.
        CuFail (
            0, {"Die [*]-Variable enthält einen Wert vom Typ [*].", "The [*] variable contains a value of type [*]."},
            GetTypeCodeName (CwSType::Any), heldType.GetName ());
        return failConversion (value, type);
    }
    if (flags & ConvCheckOnly)
        held.InitFromType (type);
    else if (flags & ConvTypedAny && type.Type () == CwSType::String)
        held.SetString (CuJoinEscaped ({heldType.GetCode (), held.GetString ()}, '|', '\\'));
    value = std::move (held);
    return true;
}

// --- numbers and times ---

// True when one of these rules applies, and then the value is converted.
bool convertScalar (CwSValue& value, CwSType type)
{
    // False means that no rule fits and the value is unchanged, so Convert can try its next rules:
    // an INTEGER that should become a STRING passes through here and ends in toString.
    switch (value.GetType ())
    {
    case CwSType::Integer:
        // Only this direction exists: a FLOAT has no rule for INTEGER and ends in the general
        // message. Integers beyond 2^53 may lose their last digits in a double.
        if (type == CwSType::Float)
            return value.SetFloat (static_cast<double> (value.GetInteger ())), true;
        if (type != CwSType::Binary)
            return false;
        {
            CuByteWriter bytes;
            // The cast fixes the width: the bytes are those of a 64-bit number, however small the
            // value is. They are collected before Create replaces the value they come from.
            bytes.Put (static_cast<std::uint64_t> (value.GetInteger ()));
            value.Create<CwSBinary> (std::move (bytes.Data ()));
        }
        return true;
    case CwSType::DateTime:
        if (type == CwSType::Date)
            return value.SetDate (CuFileTimeDate (value.GetTime ())), true;
        if (type == CwSType::Time)
            return value.SetTime (CuFileTimeTimeOnly (value.GetTime ())), true;
        return false;
    case CwSType::Date:
    case CwSType::Time:
        // A date or a time becomes a DATETIME with its time value unchanged; only the opposite
        // direction has to cut a part off.
        if (type == CwSType::DateTime)
            return value.SetDateTime (value.GetTime ()), true;
        return false;
    default: return false;
    }
}
}

bool CwSValue::Convert (unsigned flags, CwSValue& value, CwSTypeDesc type)
{
    // Elements, members and the content of an ANY come back here through ConvertToType, so deep
    // nesting would exhaust the stack without this limit.
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (notConverted);
    // An argument that was not given takes the default of whatever type is wanted, ANY included,
    // so this goes before all other rules.
    if (value.GetType () == CwSType::NotGiven)
    {
        value.InitFromType (type);
        return true;
    }
    // Must come before the rule for texts, which would otherwise try to parse a STRING that is
    // only to be put into an ANY.
    if (type.Type () == CwSType::Any)
        return toAny (flags, value);
    // The content has to be taken out before the rules below can look at it; fromAny calls the
    // conversion again for what it finds.
    if (value.IsAny ())
        return fromAny (flags, value, type);
    if (convertScalar (value, type.Type ()))
    {
        // In a check the number just converted means nothing, so only the type is kept.
        if (flags & ConvCheckOnly)
            value.InitFromType (type);
        return true;
    }
    // Only containers are built from the values of a list; for a STRING the list goes on to
    // toString and is joined.
    if (value.Is (CwSType::ValueList) && IsContainerTypeCode (type.Type ()))
        return fromValueList (flags, value, type);
    if (value.Is (CwSType::String))
        return fromString (flags, value, type);
    if (type.Type () == CwSType::String)
        return toString (flags, value);
    // toPrivate leaves the value alone when it fails, so the message can still name the type it
    // came with.
    return toPrivate (value, type) || failConversion (value, type);
}
