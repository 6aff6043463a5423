/*
 * Guesses from the bytes alone in which letters a text is written. The text goes through Add in
 * pieces, in its own order: each piece is tested as UTF-8, and bytes beyond ASCII are judged by
 * their two neighbours. What is found stays in flags that change in one direction only, so a later
 * piece can't take back what an earlier one has shown. Encoding weighs these flags and judges the
 * last byte, which had no right neighbour until then.
 */
#include "files/CuTextEncoding.h"

#include "base/CuChars.h"
#include "files/CuFileB.h"
#include "platform/ascii.h"
#include "platform/text.h"

#include <algorithm>

namespace
{
using platform::asciiLength;

// A continuation byte, 0x80 to 0xBF, counts as 1, so CheckUtf8 hands it to nextUtf8 at once
// instead of waiting for more bytes.
std::size_t lengthByFirst (char first) noexcept
{
    const auto code = static_cast<unsigned char> (first);
    return code >= 0xF0 ? 4 : code >= 0xE0 ? 3 : code >= 0xC0 ? 2 : 1;
}

// Code page 1252 has other characters in the places of the OEM letters. Their neighbours tell which of the two is
// meant, except where both can stand, at the start of a word: see beginsWord.
bool isOemLetter (char before, char c, char after) noexcept
{
    const auto isOneOf = [] (char letter, std::string_view letters)
    { return letters.find (CuToLower (letter)) != std::string_view::npos; };
    constexpr std::string_view vowels = "aeiou";
    // A blank or a zero in front equals its own upper case, so this holds at the start of a word
    // as well as among capitals.
    const bool isCapitalHere = CuIsLetter (after) && CuToUpper (before) == before;
    switch (c)
    {
    case '\x81': return true;                                                              // ü
    case '\x84':                                                                           // ä or „
    case '\x94': return CuIsLetter (before) && CuIsLetter (after);                         // ö or ”
    case '\x8E': return isCapitalHere && !isOneOf (after, vowels);                         // Ä or Ž
    case '\x99':                                                                           // Ö or ™
    case '\x9A': return isCapitalHere;                                                     // Ü or š
    // In "Stra\xE1e" a vowel stands before and an "e" behind, so it is ß; in "Ju\xE1rez" the "r"
    // behind speaks for á.
    case '\xE1': return isOneOf (before, vowels) && (!CuIsLetter (after) || after == 'e'); // ß or á
    case '\xF5': return !CuIsLetter (before) && !CuIsLetter (after);                       // § or õ
    default: return false;
    }
}

// "ä" or „, "ö" or ”: a quotation mark is closed again somewhere.
bool beginsWord (char before, char c, char after) noexcept
{
    return (c == '\x84' || c == '\x94') && !CuIsWordChar (before) && CuIsLetter (after);
}

bool closesQuotation (char before, char c, char after) noexcept
{
    return (c == '\x93' || c == '\x94') && !CuIsWhite (before) && !CuIsLetter (after);
}
}

void CuUnmarkedText::AddCharacter (char before, char c, char after) noexcept
{
    hasOemLetters_ = hasOemLetters_ || isOemLetter (before, c, after);
    hasOpenWords_ = hasOpenWords_ || beginsWord (before, c, after);
    hasClosingMarks_ = hasClosingMarks_ || closesQuotation (before, c, after);
}

void CuUnmarkedText::Add (std::string_view piece)
{
    constexpr std::string_view ansiLetters = "ÄÖÜäöüß§àâãåçèéêëìí"; // the last ones would be Ó, Ú, Þ and the like
    if (piece.empty ())
        return;
    if (canBeUtf8_)
        CheckUtf8 (piece);
    // The last byte of the piece before gets its right neighbour only now. Before the first piece
    // both are zero, which sets no flag.
    AddCharacter (beforeLast_, last_, piece[0]);
    std::size_t opened = 0; // a plain mark behind it may close the quotation
    for (std::size_t at = asciiLength (piece); at < piece.size (); at += 1 + asciiLength (piece.substr (at + 1)))
    {
        isAscii_ = false;
        hasAnsiLetters_ = hasAnsiLetters_ || ansiLetters.find (piece[at]) != std::string_view::npos;
        // One such letter rules out OEM for good. From here on only the UTF-8 test matters, so the
        // neighbours may go stale.
        if (hasAnsiLetters_)
            return;
        // Stays at the byte that opens the first word, so a plain mark in front of it closes
        // nothing. Where an earlier piece opened one, it stays 0 and the whole piece counts.
        if (!hasOpenWords_)
            opened = at;
        if (at + 1 < piece.size ())
            AddCharacter (at > 0 ? piece[at - 1] : last_, piece[at], piece[at + 1]);
    }
    hasClosingMarks_ = hasClosingMarks_ || (hasOpenWords_ && piece.find ('"', opened) != std::string_view::npos);
    beforeLast_ = piece.size () > 1 ? piece[piece.size () - 2] : last_;
    last_ = piece.back ();
}

bool CuUnmarkedText::AddFile (CuFileB& file, std::uint64_t size)
{
    std::string block (1 << 16, '\0');
    while (size > 0 && !IsSettled ())
    {
        const auto wanted = static_cast<std::size_t> (std::min<std::uint64_t> (size, block.size ()));
        const auto read = file.ReadSome (block.data (), wanted);
        if (!read)
            return false;
        Add (std::string_view (block).substr (0, *read));
        // A short read is taken for the end of the file, not for a failure.
        size = *read == wanted ? size - wanted : 0;
    }
    return true;
}

void CuUnmarkedText::CheckUtf8 (std::string_view piece)
{
    // Bytes held back go in front: é is C3 A9, and C3 may end one piece while A9 begins the next.
    const std::string joined = incomplete_.empty () ? std::string () : incomplete_.append (piece);
    const std::string_view text = joined.empty () ? piece : joined;
    incomplete_.clear ();
    for (std::size_t at = asciiLength (text); at < text.size (); at += asciiLength (text.substr (at)))
    {
        if (text.size () - at < lengthByFirst (text[at]))
        {
            incomplete_ = text.substr (at);
            return;
        }
        if (!platform::nextUtf8 (text, at))
        {
            canBeUtf8_ = false;
            return;
        }
    }
}

CuTextEncoding CuUnmarkedText::Encoding () const noexcept
{
    if (isAscii_)
        return CuTextEncoding::Ansi;
    if (canBeUtf8_ && incomplete_.empty ())
        return CuTextEncoding::Utf8;
    // „Haus“ is closed by \x93 and stays ANSI; "\x84hnlich" in a text without any closing mark is
    // OEM.
    const bool isOpen = hasOpenWords_ && !hasClosingMarks_ && !closesQuotation (beforeLast_, last_, '\0');
    const bool isOem = hasOemLetters_ || isOpen || isOemLetter (beforeLast_, last_, '\0');
    return isOem && !hasAnsiLetters_ ? CuTextEncoding::Oem : CuTextEncoding::Ansi;
}
