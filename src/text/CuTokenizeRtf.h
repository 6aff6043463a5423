// Cuts RTF into groups, control words and texts.
//
// What the words mean is up to their readers: the converter to HTML, the editor of formatted text.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CuRtfToken
{
    enum class Kind
    {
        GroupOpen,
        GroupClose,
        Word,      // \li360
        Symbol,    // one of | ~ - _ : *
        Character, // \'e4, a byte of the text's code page
        Text
    };

    Kind kind = Kind::Text;
    std::string text; // or the name of the word
    std::optional<int> parameter;
    char character = 0; // or the symbol

    bool IsWord (std::string_view name) const noexcept { return kind == Kind::Word && text == name; }
    bool IsSymbol (char symbol) const noexcept { return kind == Kind::Symbol && character == symbol; }
};
using CuRtfTokens = std::span<const CuRtfToken>;

// Nothing after reporting the line and column of the first error.
std::optional<std::vector<CuRtfToken>> CuRtfTokensOf (std::string_view rtf);

// Where the group ends that is open at the first token: the place of its closing brace.
std::size_t CuRtfGroupEnd (CuRtfTokens tokens) noexcept;

// Editors write some characters as words: \endash, \ldblquote.
std::optional<char32_t> CuRtfCharacterOf (std::string_view word) noexcept;
