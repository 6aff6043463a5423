// Host names as the program's texts, and back, without loss.
//
// A host name is any sequence of bytes, most often UTF-8; the program's texts are in code page 1252, and its paths give
// some characters a meaning. What does not fit travels as the byte 8F and four hexadecimal digits, so that a name
// either reaches its own file or none: nothing is ever replaced by a similar letter or a "?".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform
{
// The name of one file or directory, either way. A program name that no host file can have, with a wildcard, a slash
// or a broken sequence in it, gives nothing.
std::string fromHostName (std::string_view hostName);
std::optional<std::string> toHostName (std::string_view name);
bool appendHostName (std::string& hostPath, std::string_view name); // behind what is there

// Whether a name stands for itself wherever it is in a path, like nearly all. False tells nothing.
bool isUsualName (std::string_view name) noexcept;

// Any other text of the host: arguments, values of the environment, names of users. Only what code page 1252 lacks is
// encoded; a broken sequence stands for itself.
std::string fromHostText (std::string_view hostText);
std::string toHostText (std::string_view text);

// How many bytes the character at the start of the text has: 5 or 10 for an encoded one, else 1.
std::size_t nameCharLength (std::string_view text) noexcept;
std::size_t nameCharsLength (std::string_view text, std::size_t count) noexcept; // of the first ones

// A single unit of UTF-16 in that form; reading gives nothing where the text begins with anything else.
constexpr std::size_t encodedLength = 5;
void appendEncodedUnit (std::string& text, char16_t unit);
bool isInsideEncoded (std::string_view text, std::size_t at) noexcept; // where nobody looks for digits
std::optional<char16_t> readEncodedUnit (std::string_view text) noexcept;

// A character, or a unit, of any text that comes from outside: its byte, or that form where code page 1252 has none.
void appendCharacter (std::string& text, char32_t character);

// The form in which two host names are equal that differ in letter case only.
std::string foldHostName (std::string_view hostName);
void foldHostName (std::string& folded, std::string_view hostName); // behind what is there

// The same question for two names of the program.
bool isSameName (std::string_view a, std::string_view b);
}
