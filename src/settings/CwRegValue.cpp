#include "settings/CwRegValue.h"

#include "base/CuBytePrint.h"
#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "platform/text.h"
#include "text/CuTextConvert.h"

#include <algorithm>
#include <array>
#include <bit>

namespace
{
enum class Form
{
    Text,
    Texts,
    Number32,
    Number32BigEndian,
    Number64,
    Bytes
};

struct TypeRow
{
    std::uint32_t type;
    const char* name;
    Form form;
};

constexpr std::array<TypeRow, 9> types = {{
    {CwReg::None, "REG_NONE", Form::Bytes},
    {CwReg::Sz, "REG_SZ", Form::Text},
    {CwReg::ExpandSz, "REG_EXPAND_SZ", Form::Text},
    {CwReg::Binary, "REG_BINARY", Form::Bytes},
    {CwReg::DWord, "REG_DWORD", Form::Number32},
    {CwReg::DWordBigEndian, "REG_DWORD_BIG_ENDIAN", Form::Number32BigEndian},
    {CwReg::Link, "REG_LINK", Form::Bytes},
    {CwReg::MultiSz, "REG_MULTI_SZ", Form::Texts},
    {CwReg::QWord, "REG_QWORD", Form::Number64},
}};

const TypeRow* findType (std::uint32_t type)
{
    const auto found = std::ranges::find (types, type, &TypeRow::type);
    return found == types.end () ? nullptr : &*found;
}

Form formOf (std::uint32_t type)
{
    const TypeRow* const row = findType (type);
    return row ? row->form : Form::Bytes;
}

void appendText (std::string& data, std::string_view text, bool wide)
{
    if (!wide)
    {
        (data += text) += '\0';
        return;
    }
    CuByteWriter units;
    for (char16_t unit : platform::toUtf16 (text))
        units.Put (static_cast<std::uint16_t> (unit));
    units.Put (std::uint16_t {0});
    data += units.Data ();
}

// Half a unit at the end is the low byte of a character.
std::u16string unitsOf (std::string_view data)
{
    std::u16string units ((data.size () + 1) / 2, u'\0');
    for (std::size_t i = 0; i < data.size (); ++i)
        units[i / 2] |= static_cast<char16_t> (static_cast<unsigned char> (data[i]) << (i % 2 * 8));
    return units;
}

// The texts of a list up to the first empty one; the list keeps what stands behind it.
CwRegValue::Texts takeTexts (auto& list)
{
    CwRegValue::Texts texts;
    for (std::string text = CuStuff::NextListText (list); !text.empty (); text = CuStuff::NextListText (list))
        texts.push_back (std::move (text));
    return texts;
}

const std::string none;
}

std::string CwReg::TypeName (std::uint32_t type, bool withNumber)
{
    if (const TypeRow* const row = findType (type))
        return row->name;
    return withNumber ? CuFormat ("REG_UNKNOWN ([*])", type)
                      : std::string (CuPickText ({"unbekannter Typ", "unknown type"}));
}

CwRegValue CwRegValue::FromText (std::string_view text, std::uint32_t type)
{
    CwRegValue value;
    value.type_ = type;
    value.data_ = text;
    return value;
}

CwRegValue CwRegValue::FromNumber (std::uint64_t number, std::uint32_t type)
{
    CwRegValue value;
    value.type_ = type;
    value.number_ = type == CwReg::QWord ? number : static_cast<std::uint32_t> (number);
    return value;
}

CwRegValue CwRegValue::FromTexts (Texts texts)
{
    CwRegValue value;
    value.type_ = CwReg::MultiSz;
    value.texts_ = std::move (texts);
    return value;
}

CwRegValue CwRegValue::FromBytes (std::string_view bytes, std::uint32_t type)
{
    return FromText (bytes, type);
}

const std::string& CwRegValue::Text () const noexcept
{
    return formOf (type_) == Form::Text ? data_ : none;
}

const std::string& CwRegValue::Bytes () const noexcept
{
    return formOf (type_) == Form::Bytes ? data_ : none;
}

CwRegValue::Texts CwRegValue::AllTexts () const
{
    Texts all = texts_;
    for (std::string_view rest = data_; !rest.empty ();)
    {
        all.emplace_back ();
        const Texts more = takeTexts (rest);
        all.insert (all.end (), more.begin (), more.end ());
    }
    return all;
}

bool CwRegValue::operator== (const CwRegValue& other) const
{
    return type_ == other.type_ && number_ == other.number_ && texts_ == other.texts_ &&
           (type_ == CwReg::MultiSz || data_ == other.data_);
}

void CwRegValue::AddMultiString (std::string_view text)
{
    InsertMultiString (text, true);
}

void CwRegValue::InsertMultiString (std::string_view text, bool atEnd)
{
    if (type_ != CwReg::MultiSz)
        *this = FromTexts ({});
    data_.clear ();
    texts_.emplace (atEnd ? texts_.end () : texts_.begin (), text);
}

std::string CwRegValue::GetRawData (bool wide) const
{
    CuByteWriter number;
    std::string data;
    switch (formOf (type_))
    {
    case Form::Text: appendText (data, Text (), wide); break;
    case Form::Texts:
        for (const std::string& text : AllTexts ())
            appendText (data, text, wide);
        appendText (data, "", wide);
        break;
    case Form::Number32: number.Put (static_cast<std::uint32_t> (Number ())); break;
    case Form::Number32BigEndian:
        number.Put (static_cast<std::uint32_t> (Number ()));
        std::ranges::reverse (number.Data ());
        break;
    case Form::Number64: number.Put (Number ()); break;
    case Form::Bytes: data = Bytes (); break;
    }
    return data + number.Data ();
}

bool CwRegValue::SetFromRaw (std::uint32_t type, std::string_view data, bool wide)
{
    Clear ();
    const Form form = formOf (type);
    const std::u16string units = wide && data.size () > 1 ? unitsOf (data) : std::u16string ();
    std::u16string_view wideData = units;
    switch (form)
    {
    case Form::Text:
        *this = FromText (wide ? CuStuff::NextListText (wideData) : CuStuff::NextListText (data), type);
        return true;
    case Form::Bytes: *this = FromBytes (data, type); return true;
    case Form::Texts:
        *this = FromTexts (wide ? takeTexts (wideData) : takeTexts (data));
        data_ = wide ? platform::fromUtf16 (wideData) : data;
        if (data_.find_first_not_of ('\0') == std::string::npos)
            data_.clear ();
        return true;
    default: break;
    }

    const std::size_t size = form == Form::Number64 ? 8 : 4;
    const bool isEmpty = std::ranges::all_of (data, [] (char c) { return c == '\0'; });
    if (!isEmpty && (data.size () > size || !std::has_single_bit (data.size ())))
        return CuFail (10558,
                       {"Erwarte einen Speicherbereich der Größe [*], gefunden wurde ein Bereich der Größe [*] "
                        "(Inhalt: [*]).",
                        "Expecting [*] bytes of data, but found [*] bytes (contents: [*])."},
                       size, data.size (), CuHexBytes (data));
    std::string bytes (isEmpty ? std::string_view () : data);
    bytes.resize (size);
    if (form == Form::Number32BigEndian)
        std::ranges::reverse (bytes);
    bytes.resize (8);
    *this = FromNumber (CuByteReader (bytes).Get<std::uint64_t> (), type);
    return true;
}
