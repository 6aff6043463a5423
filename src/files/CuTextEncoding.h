// In which letters text files are written, and how that is found out where no mark at their start tells.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class CuFileB;

// By the numbers that scripts and stored files know.
enum class CuTextEncoding
{
    Default, // what the program was told to write
    Ansi,    // code page 1252
    Utf16Le,
    Utf16Be,
    Utf8,
    Oem // code page 1252, but German letters in their OEM codes
};

// Looks at a text without a mark, piece by piece. It is UTF-8, as this host's editors write, wherever it can be; else
// it is in code page 1252. The OEM codes of German letters are meant only in a text that has none of them in the other
// code, no letters like é, and where at least one stands as only such a letter does: quotation marks and names like
// Juárez are no German letters.
class CuUnmarkedText
{
public:
    CuUnmarkedText () = default;
    explicit CuUnmarkedText (std::string_view text) { Add (text); }

    void Add (std::string_view piece);

    // The next bytes of a file, as far as they matter.
    bool AddFile (CuFileB& file, std::uint64_t size);

    // More of the text would change nothing.
    bool IsSettled () const noexcept { return !canBeUtf8_ && hasAnsiLetters_; }

    bool IsAscii () const noexcept { return isAscii_; }
    CuTextEncoding Encoding () const noexcept;

private:
    void CheckUtf8 (std::string_view piece);
    void AddCharacter (char before, char c, char after) noexcept;

    std::string incomplete_; // the start of a character whose rest comes with the next piece
    bool canBeUtf8_ = true, isAscii_ = true;
    bool hasAnsiLetters_ = false, hasOemLetters_ = false;
    bool hasOpenWords_ = false, hasClosingMarks_ = false; // words behind an OEM letter or an opening quotation mark
    char beforeLast_ = '\0', last_ = '\0';                // a letter is known by its neighbours
};
