// Patterns with placeholders: "[*]" takes the next argument, "[1]" to "[9]" a given one.
//
// A message is a German and an English pattern over the same arguments, so that a translation may reorder them.
// Arguments carry their type; a text argument borrows the caller's text for the length of the call. A pattern without
// any arguments is plain text, "[*]" included; a missing argument shows as "!".
#pragma once

#include "base/CuSysError.h"
#include "base/CuText.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// How the following argument is written: at least so wide, with these flags.
struct CuSpec
{
    enum Flags : std::uint16_t
    {
        Hexadecimal = 1,
        ZeroFill = 2,
        Left = 4,
        Grouped = 8,
        Binary = 0x10,
        Octal = 0x20,
        UpperCase = 0x40
    };

    std::uint16_t width = 0;
    std::uint16_t flags = 0;
};

// A piece of a path, joined to what stands before it with exactly one separator.
struct CuPathPiece
{
    std::string_view text;
};

struct CuUrlPiece
{
    std::string_view text;
};

// A text that the pattern puts between quotation marks of a command line.
struct CuQuotedArgument
{
    std::string_view text;
};

// A failure that is not the system's: a number, if there is one, and the function that gave it.
struct CuCallError
{
    std::uint32_t code;
    std::string_view function;
};

template <class Type>
concept CuWholeNumber = std::integral<Type> && !std::same_as<Type, bool> && !std::same_as<Type, char>;

class CuFmtArg
{
public:
    template <CuWholeNumber Number>
    CuFmtArg (Number value) noexcept
        : kind_ (std::signed_integral<Number> ? Kind::Signed : Kind::Unsigned),
          size_ (sizeof (Number)),
          number_ (static_cast<std::uint64_t> (value))
    {
    }
    CuFmtArg (bool) = delete;
    CuFmtArg (char character) noexcept : kind_ (Kind::Character), number_ (static_cast<unsigned char> (character)) {}
    CuFmtArg (double value) noexcept : kind_ (Kind::Double), double_ (value) {}
    CuFmtArg (const char* text) noexcept : kind_ (Kind::Text), text_ (text ? text : "") {}
    CuFmtArg (std::string_view text) noexcept : kind_ (Kind::Text), text_ (text) {}
    CuFmtArg (const std::string& text) noexcept : kind_ (Kind::Text), text_ (text) {}
    CuFmtArg (const CuText& text) : kind_ (Kind::Text), text_ (CuPickText (text)) {}
    CuFmtArg (const CuSysError& error) noexcept
        : kind_ (Kind::SysError), number_ (error.code), text_ (error.function ? error.function : "")
    {
    }
    CuFmtArg (CuSpec spec) noexcept : kind_ (Kind::Spec), spec_ (spec) {}
    CuFmtArg (CuPathPiece piece) noexcept : kind_ (Kind::PathPiece), text_ (piece.text) {}
    CuFmtArg (CuUrlPiece piece) noexcept : kind_ (Kind::UrlPiece), text_ (piece.text) {}
    CuFmtArg (CuQuotedArgument argument) noexcept : kind_ (Kind::QuotedArgument), text_ (argument.text) {}
    CuFmtArg (CuCallError error) noexcept : kind_ (Kind::CallError), number_ (error.code), text_ (error.function) {}

    // A spec takes the place of the argument that it applies to.
    bool IsSpec () const noexcept { return kind_ == Kind::Spec; }

private:
    friend class CuFormatter;

    enum class Kind : std::uint8_t
    {
        Signed,
        Unsigned,
        Character,
        Double,
        Text,
        SysError,
        Spec,
        PathPiece,
        UrlPiece,
        QuotedArgument,
        CallError
    };

    Kind kind_;
    std::uint8_t size_ = 0;
    CuSpec spec_;
    union
    {
        std::uint64_t number_ = 0;
        double double_;
    };
    std::string_view text_;
};

// Appends the formatted text. Path pieces look at all that `out` holds.
void CuFormatTo (std::string& out, std::string_view pattern, std::span<const CuFmtArg> arguments);

template <class... Arguments>
void CuAppendFormat (std::string& out, const CuText& pattern, Arguments&&... arguments)
{
    if constexpr (sizeof...(arguments) == 0)
        out += CuPickText (pattern);
    else
    {
        const std::array<CuFmtArg, sizeof...(arguments)> list {CuFmtArg (arguments)...};
        CuFormatTo (out, CuPickText (pattern), list);
    }
}

template <class... Arguments>
std::string CuFormat (const CuText& pattern, Arguments&&... arguments)
{
    std::string result;
    CuAppendFormat (result, pattern, arguments...);
    return result;
}

// A pattern for arguments of these types. The compiler counts the placeholders of texts that are written out: what a
// rare failure says is read by nobody before the customer.
template <class... Arguments>
struct CuCountedPattern : CuText
{
    using CuText::CuText;
    CuCountedPattern (const CuText& text) : CuText (text) {}
    consteval CuCountedPattern (const char* german, const char* english) : CuText (german, english)
    {
        if (!Fits (german) || !Fits (english))
            throw "the text has another number of placeholders than arguments";
    }

private:
    static consteval bool Fits (std::string_view pattern)
    {
        std::size_t last = (std::same_as<std::remove_cvref_t<Arguments>, CuSpec> + ... + 0); // which have none
        for (std::size_t i = 2; i < pattern.size (); ++i)
            if (const char which = pattern[i - 1]; pattern[i - 2] == '[' && pattern[i] == ']')
                last = which == '*'                   ? last + 1
                       : which >= '1' && which <= '9' ? std::max<std::size_t> (last, which - '0')
                                                      : last;
        return last == sizeof...(Arguments);
    }
};

// For a function that takes the arguments behind it.
template <class... Arguments>
using CuPattern = CuCountedPattern<std::type_identity_t<Arguments>...>;
