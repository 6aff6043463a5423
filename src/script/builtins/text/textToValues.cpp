// Values read from texts.
//
// Most functions take a default after the text: with one, what cannot be read is no error.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"
#include "script/value/CwSValueText.h"
#include "time/CuFileTime.h"

#include <algorithm>

namespace
{
// `read` turns the text in the value into something else. A failure ends with a message of its own where a number is
// given for it.
template <class Read>
bool readValue (CwSCall& call, CwSType type, int messageId, Read read)
{
    if (call.checkOnly)
        return true;
    CwSValue value = call[0];
    if (call.Has (1) && call[1].Is (type))
    {
        const CuMsgSuppress quiet;
        call.result = read (value) ? std::move (value) : call[1];
        return true;
    }
    if (read (value))
    {
        call.result = std::move (value);
        return true;
    }
    return messageId != 0 &&
           CuFail (messageId,
                   {"Der String \"[*]\" kann nicht in einen Wert vom Typ [*] konvertiert werden.",
                    "Cannot convert string \"[*]\" to a value of type [*]."},
                   call.Text (0), GetContainerKeyword (type == CwSType::DynStruct ? CwSType::Struct : type));
}

// Converts the argument by the general rules for texts.
bool convertValue (CwSCall& call, CwSType type, int messageId = 0)
{
    const CwSTypeDesc wanted = IsContainerTypeCode (type) ? CwSTypeDesc::InitGenericContainer (type) : type;
    return readValue (call, type, messageId,
                      [&] (CwSValue& value) { return CwSValue::ConvertToType (ConvParseText, value, wanted); });
}

using ParseTime = std::optional<std::uint64_t> (std::string_view text, bool barForm);

bool readTime (CwSCall& call, CwSType type, int messageId, ParseTime* parse, void (CwSValue::*set) (std::uint64_t))
{
    return readValue (call, type, messageId,
                      [&] (CwSValue& value)
                      {
                          const std::optional<std::uint64_t> time = parse (value.GetString (), call.Bool (2));
                          if (time)
                              (value.*set) (*time);
                          return time.has_value ();
                      });
}

// The base that a letter stands for; -1 for any other text.
int baseOf (std::string_view letter)
{
    if (letter.size () != 1)
        return -1;
    switch (letter[0])
    {
    case 'i':
    case 'I':
    case 'u':
    case 'U': return 10;
    case 'o':
    case 'O': return 8;
    case 'x':
    case 'X': return 16;
    default: return -1;
    }
}
}

bool Func_CnvS2B (CwSCall& call)
{
    return convertValue (call, CwSType::Bool);
}

bool Func_CnvS2Bin (CwSCall& call)
{
    return convertValue (call, CwSType::Binary);
}

bool Func_CnvS2F (CwSCall& call)
{
    return convertValue (call, CwSType::Float);
}

bool Func_CnvS2IP (CwSCall& call)
{
    return convertValue (call, CwSType::IpAddress, 14715);
}

bool Func_CnvS2IP6 (CwSCall& call)
{
    return convertValue (call, CwSType::IpAddress6, 14715);
}

bool Func_CnvS2V (CwSCall& call)
{
    return convertValue (call, CwSType::Version, 14659);
}

bool Func_CnvS2Ini (CwSCall& call)
{
    return convertValue (call, CwSType::Ini, 14728);
}

bool Func_CnvS2Tim (CwSCall& call)
{
    return convertValue (call, CwSType::Timerule);
}

bool Func_CnvS2Tr (CwSCall& call)
{
    return convertValue (call, CwSType::Tree, 14728);
}

bool Func_CnvS2Struct (CwSCall& call)
{
    if (!convertValue (call, call.Bool (1) ? CwSType::DynStruct : CwSType::Struct, 14728))
        return false;
    call.result.Wrap ();
    return true;
}

bool Func_CnvS2D (CwSCall& call)
{
    return readTime (call, CwSType::Date, 14657, ParseDateValue, &CwSValue::SetDate);
}

bool Func_CnvS2T (CwSCall& call)
{
    return readTime (call, CwSType::Time, 14658, ParseTimeValue, &CwSValue::SetTime);
}

bool Func_CnvS2DT (CwSCall& call)
{
    return readTime (call, CwSType::DateTime, 14710, ParseDateTimeValue, &CwSValue::SetDateTime);
}

bool Func_CnvS2I (CwSCall& call)
{
    const int base = call.Has (2) ? baseOf (call.Text (2)) : 0;
    if (base < 0)
        return CuFail (14613,
                       {"Die Formatangabe \"[*]\" ist ungültig oder kann hier nicht verwendet werden.",
                        "Format specifier  \"[*]\" is invalid or cannot be used at this position."},
                       call.Text (2));
    return readValue (call, CwSType::Integer, 0,
                      [&] (CwSValue& value)
                      {
                          const std::optional<std::int64_t> number = ParseIntegerValue (value.GetString (), base);
                          if (number)
                              value.SetInteger (*number);
                          return number.has_value ();
                      });
}

// The text of a table begins with the number of its columns, their titles and their types. These become the list's own
// list, from which a table takes them.
bool Func_CnvS2Vl (CwSCall& call)
{
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitValueList ());
    call.result.SetObject (&list, CwSType::ValueList);
    if (call.checkOnly || call.Text (0).empty ())
        return true;
    const std::vector<std::string> items = CuSplitEscaped (call.Text (0), '|', '\\', true);
    std::size_t first = 0;
    if (call.Bool (1))
    {
        const std::uint64_t columns = CuStrToInt64 (items[0]);
        if (columns > (items.size () - 1) / 2)
            return CuFail (14722, {"Ungültiges String-Format.", "Invalid string format."});
        first = 1 + 2 * columns;
        for (std::size_t i = 1; i < first; ++i)
            list.GetSubList ().AddString (items[i]);
    }
    for (std::size_t i = first; i < items.size (); ++i)
        list.AddString (items[i]);
    return true;
}

// The largest number often stands for "never": it becomes the last moment of the calendar.
bool Func_CnvI2DT (CwSCall& call)
{
    constexpr std::int64_t last = platform::calendarEnd - 1;
    const auto time = static_cast<FileTime> (std::clamp<std::int64_t> (call.Integer (0), 0, last));
    call.result.SetDateTime (call.Bool (1, true) ? CuToLocalFileTime (time) : time);
    return true;
}
