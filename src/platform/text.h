// Code pages. Inside the program a text is 8-bit, in code page 1252; it becomes Unicode at the edge only.
//
// The five codes that 1252 leaves open (81 8D 8F 90 9D) stand for the characters of the same number, so that every
// byte has a character and survives the way there and back. So do letters that 1252 lacks: inside, each of their units
// of UTF-16 is the byte 8F and four hexadecimal digits. In names of files, such codes stand for other characters too
// (see names.h); those are no letters, and stay as they are.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// The character of a byte, and the byte of a character, if code page 1252 has it.
char16_t unicodeOf (char byte) noexcept;
std::optional<char> byteOf (char32_t character) noexcept;

std::u16string toUtf16 (std::string_view text);
std::string toUtf8 (std::string_view text);

std::string fromUtf16 (std::u16string_view text);
std::string fromUtf8 (std::string_view text, char replacement = '?'); // for what is no valid text

// Whether there are letters in the text that code page 1252 lacks.
bool hasOtherLetters (std::string_view text) noexcept;

// Reads one character of UTF-8 at `position` and moves behind it; nothing, and one byte further, where it is invalid.
std::optional<char32_t> nextUtf8 (std::string_view text, std::size_t& position) noexcept;
void appendUtf8 (std::string& text, char32_t character);
bool isUtf8 (std::string_view text) noexcept;

// Texts in other code pages, by their numbers: 0 is 1252, 1 the old OEM page, 1200 UTF-16, 65001 UTF-8. Without
// `strict`, what is no valid text, or has no place in the code page, becomes "?"; with it the call fails (error 1113).
// Error 87 for a number that the host has no code page for.
std::optional<std::u16string> decodeText (std::string_view text, int codePage, bool strict = false);
std::optional<std::string> encodeText (std::u16string_view text, int codePage, bool strict = false);
}
