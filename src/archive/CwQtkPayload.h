// Reads the content of a cabinet's descriptor. How texts and lengths are written has changed with its format.
#pragma once

#include "archive/CuArcFormat.h"
#include "archive/CwQtk.h"
#include "base/CuBytes.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

class CuArcIO;

namespace CwQtk
{
class Payload : public CuByteReader
{
public:
    static constexpr std::uint16_t FirstFormat = 11, LastFormat = 15;

    Payload (std::string_view data, std::uint16_t format, std::uint32_t archiveVersion) noexcept
        : CuByteReader (data), format_ (format), archiveVersion_ (archiveVersion)
    {
    }

    std::uint16_t Format () const noexcept { return format_; }

    std::uint16_t Word () noexcept { return Get<std::uint16_t> (); }
    std::uint32_t Number () noexcept { return Get<std::uint32_t> (); }
    std::string Text () { return CuArcFormat::ReadText (*this, archiveVersion_); }
    std::string WideText () { return CuArcFormat::ReadText (*this, CuArcFormat::LastVersion); }
    std::string Block () { return std::string (GetBytes (Number ())); }
    std::string TextOrBlock () { return format_ < 15 ? std::string (GetText ()) : Block (); }
    std::string Icon () { return std::string (GetBytes (format_ < 15 ? Word () : Number ())); }
    LanguageTexts TextList ();

    template <std::size_t Count>
    void Numbers (std::uint32_t (&numbers)[Count]) noexcept
    {
        std::ranges::generate (numbers, [this] { return Number (); });
    }
    template <std::size_t Count>
    void Words (std::uint16_t (&words)[Count]) noexcept
    {
        std::ranges::generate (words, [this] { return Word (); });
    }
    template <std::size_t Count>
    void Texts (std::array<std::string, Count>& texts)
    {
        std::ranges::generate (texts, [this] { return Text (); });
    }
    template <std::size_t Count>
    void TextLists (std::array<LanguageTexts, Count>& lists)
    {
        std::ranges::generate (lists, [this] { return TextList (); });
    }

    // A count may be any number: the list grows only as long as there is something left.
    template <class Item, class ReadItem>
    void List (std::vector<Item>& list, std::uint32_t count, ReadItem readItem)
    {
        for (std::uint32_t i = 0; i < count && Ok (); ++i)
            readItem (list.emplace_back ());
    }

private:
    std::uint16_t format_;
    std::uint32_t archiveVersion_;
};

// What stands in front of the section that each kind has of its own.
void ReadCommonPart (Payload& payload, Descriptor& descriptor);

// The rest. False after a message; what does not fit is left to the caller, who finds it in the payload's state.
bool ReadSection (Payload& payload, const CuArcIO& io, const ReadOptions& options, Descriptor& descriptor);
}
