// One registry value in memory: its type, and the data in the form that suits the type.
//
// Numbers are kept as numbers, also those whose type stores them with the highest byte first; texts without their
// closing NUL. Types that the program does not know are plain bytes, so that every value survives a copy.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace CwReg
{
// The numbers are those of stored values and files; others may occur.
enum Type : std::uint32_t
{
    None = 0,
    Sz = 1,
    ExpandSz = 2,
    Binary = 3,
    DWord = 4,
    DWordBigEndian = 5,
    Link = 6,
    MultiSz = 7,
    QWord = 11
};

// "REG_SZ" and so on. Other types are "REG_UNKNOWN (77)" with their number, else "unknown type".
std::string TypeName (std::uint32_t type, bool withNumber = false);
}

class CwRegValue
{
public:
    using Texts = std::vector<std::string>;

    CwRegValue () = default;
    static CwRegValue FromText (std::string_view text, std::uint32_t type = CwReg::Sz);
    static CwRegValue FromNumber (std::uint64_t number, std::uint32_t type = CwReg::DWord);
    static CwRegValue FromTexts (Texts texts);
    static CwRegValue FromBytes (std::string_view bytes, std::uint32_t type = CwReg::Binary);

    std::uint32_t Type () const noexcept { return type_; }

    // Each is empty, or 0, for values of other types.
    const std::string& Text () const noexcept;
    std::uint64_t Number () const noexcept { return number_; }
    const Texts& MultiString () const noexcept { return texts_; }
    const std::string& Bytes () const noexcept;

    void Clear () noexcept { *this = {}; }

    // The list with what other programs have stored behind its end, which is an empty text.
    Texts AllTexts () const;

    // A value of another type becomes an empty list first.
    void AddMultiString (std::string_view text);
    void InsertMultiString (std::string_view text, bool atEnd);

    // The data as the registry stores it; wide texts are UTF-16, as registry files write them.
    std::string GetRawData (bool wide = false) const;

    // Texts may lack their closing NULs, numbers may be shorter than their type; another size fails with 10558, and the
    // value is empty then.
    bool SetFromRaw (std::uint32_t type, std::string_view data, bool wide = false);

    // Texts count with their case.
    bool operator== (const CwRegValue& other) const;

private:
    // Only the one that suits the type is filled.
    std::uint32_t type_ = CwReg::None;
    std::string data_; // a text or bytes; for a list, what stands behind its end
    std::uint64_t number_ = 0;
    Texts texts_;
};
