#include "files/CuFileIn.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuBom.h"
#include "text/CuTextConvert.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <utility>

using namespace std::string_view_literals;

namespace
{
constexpr std::size_t blockSize = 1 << 16, longestCharacter = 4;

// How many bytes at the start are no control characters, and with `asciiOnly` not beyond ASCII either. Eight are
// looked at in one step.
std::size_t letterLength (std::string_view text, bool asciiOnly) noexcept
{
    constexpr std::uint64_t ones = 0x0101010101010101, highest = 0x80 * ones;
    std::size_t length = 0;
    for (std::uint64_t eight; length + sizeof (eight) <= text.size (); length += sizeof (eight))
    {
        std::memcpy (&eight, text.data () + length, sizeof (eight));
        const std::uint64_t controls = (eight - ' ' * ones) & ~eight;
        if (const std::uint64_t found = (asciiOnly ? controls | eight : controls) & highest)
            return length + std::countr_zero (found) / 8;
    }
    while (length < text.size () && text[length] >= ' ' && (!asciiOnly || text[length] < 0x80))
        ++length;
    return length;
}

// Of a character that has two units in UTF-16.
constexpr bool isHalf (char32_t unit) noexcept
{
    return unit >= 0xD800 && unit < 0xE000;
}
}

CuFileIn::~CuFileIn ()
{
    const CuMsgSuppress quiet;
    Close ();
}

bool CuFileIn::Open (std::string_view name)
{
    hasFailed_ = !Close () || !file_.Open (name);
    if (hasFailed_)
        return false;
    encoding_ = CuTextEncoding::Ansi;
    size_ = file_.Handle ().openedSize ();
    left_ = HasSize () ? size_ : std::numeric_limits<std::uint64_t>::max ();
    hasFailed_ = !Fill (longestCharacter) || !DetectEncoding ();
    if (hasFailed_)
        encoding_ = CuTextEncoding::Default;
    return !hasFailed_;
}

bool CuFileIn::Close ()
{
    buffer_.clear ();
    line_.clear ();
    position_ = consumed_ = 0;
    left_ = lineNumber_ = 0;
    encoding_ = CuTextEncoding::Default;
    isEncodingKnown_ = isBehindReturn_ = hasFailed_ = isAtEnd_ = false;
    return file_.Close ();
}

// Makes so many bytes available, or as many as there are.
bool CuFileIn::Fill (std::size_t count)
{
    if (left_ == 0 || Available ().size () >= count)
        return true;
    buffer_.erase (0, std::exchange (position_, 0));
    const std::size_t before = buffer_.size ();
    const auto wanted = static_cast<std::size_t> (std::min<std::uint64_t> (left_, blockSize));
    buffer_.resize (before + wanted);
    const auto read = file_.ReadSome (buffer_.data () + before, wanted);
    buffer_.resize (before + read.value_or (0));
    left_ = read == wanted ? left_ - wanted : 0;
    return read.has_value ();
}

bool CuFileIn::DetectEncoding ()
{
    const CuFoundBom mark = CuDetectBom (Available ().substr (0, longestCharacter));
    position_ += mark.length;
    isEncodingKnown_ = mark.encoding != CuBom::Ansi;
    switch (mark.encoding)
    {
    case CuBom::Ansi: return true;
    case CuBom::Utf8: encoding_ = CuTextEncoding::Utf8; return true;
    case CuBom::Utf16Le: encoding_ = CuTextEncoding::Utf16Le; return true;
    case CuBom::Utf16Be: encoding_ = CuTextEncoding::Utf16Be; return true;
    default: return CuReportBadEncoding (mark.encoding, file_.Name ());
    }
}

// Without a mark, all that follows decides how the first letter beyond ASCII is meant, and what stands right before it.
bool CuFileIn::LookAhead ()
{
    isEncodingKnown_ = true;
    CuUnmarkedText text;
    text.Add (line_);
    text.Add (Available ());
    while (!HasSize () && left_ > 0)
    {
        const std::size_t before = Available ().size ();
        if (!Fill (before + 1))
            return false;
        text.Add (Available ().substr (before));
    }
    if (left_ > 0)
    {
        const auto position = file_.Tell ();
        if (!position || !text.AddFile (file_, left_) || !file_.Seek (static_cast<std::int64_t> (*position)))
            return false;
    }
    encoding_ = text.Encoding ();
    return true;
}

bool CuFileIn::ReadLine ()
{
    line_.clear ();
    consumed_ = surplus_ = 0;
    if (encoding_ == CuTextEncoding::Default)
    {
        hasFailed_ = true;
        return CuFail (10215, {"Es wurde noch keine Datei geöffnet.", "No file was opened yet."});
    }
    if (hasFailed_ || isAtEnd_)
        return false;

    ++lineNumber_;
    if (std::exchange (isBehindReturn_, false) && !SkipLineFeed ())
    {
        Fail ();
        return false;
    }
    for (;;)
    {
        constexpr std::size_t tabWidth = 3;
        AppendLetters ();
        const auto character = NextCharacter ();
        if (!character && (hasFailed_ || line_.empty ()))
        {
            isAtEnd_ = true;
            return false;
        }
        if (!character || *character == U'\n' || *character == U'\r')
        {
            isBehindReturn_ = character == U'\r';
            line_.resize (CuTrimRight (line_).size ());
            return true;
        }
        if (*character == U'\t')
            line_.append (tabWidth - Column () % tabWidth, ' ');
        else
            Append (*character);
    }
}

// Most of a text is letters, with nothing special about them.
void CuFileIn::AppendLetters ()
{
    const std::string_view text = Available ();
    const bool isAnsi = isEncodingKnown_ && encoding_ == CuTextEncoding::Ansi;
    std::size_t at = 0;
    if (IsWide ())
        for (char32_t unit; at + 1 < text.size () && (unit = UnitAt (at)) >= ' ' && !isHalf (unit); at += 2)
            Append (unit);
    while (!IsWide ())
    {
        const std::size_t length = letterLength (text.substr (at), !isAnsi);
        line_.append (text, at, length);
        at += length;
        std::size_t behind = at;
        if (encoding_ != CuTextEncoding::Utf8 || text.size () - at < longestCharacter || text[at] < 0x80)
            break;
        const auto letter = platform::nextUtf8 (text, behind);
        if (!letter)
            break;
        Append (*letter);
        at = behind;
    }
    position_ += at;
}

void CuFileIn::Append (char32_t character)
{
    if (const auto byte = platform::byteOf (character); byte || isLenient_)
    {
        line_ += byte.value_or ('?');
        return;
    }
    const std::size_t column = Column ();
    platform::appendCharacter (line_, character);
    surplus_ = line_.size () - column - 1;
}

char32_t CuFileIn::UnitAt (std::size_t at) const noexcept
{
    const auto first = static_cast<unsigned char> (buffer_[position_ + at]),
               second = static_cast<unsigned char> (buffer_[position_ + at + 1]);
    return encoding_ == CuTextEncoding::Utf16Be ? first << 8 | second : second << 8 | first;
}

bool CuFileIn::SkipLineFeed ()
{
    const std::string_view lineFeed = encoding_ == CuTextEncoding::Utf16Le   ? "\n\0"sv
                                      : encoding_ == CuTextEncoding::Utf16Be ? "\0\n"sv
                                                                             : "\n"sv;
    if (!Fill (longestCharacter))
        return false;
    if (Available ().starts_with (lineFeed))
        position_ += lineFeed.size ();
    return true;
}

// Nothing at the end of the file, and after a failure.
std::optional<char32_t> CuFileIn::NextCharacter ()
{
    if (!Fill (longestCharacter))
        return Fail ();
    if (Available ().empty ())
        return std::nullopt;
    if (IsWide ())
        return NextWide ();
    const char next = Available ().front ();
    if (next == '\0')
        return NulByte (1);
    if (static_cast<unsigned char> (next) >= 0x80 && !isEncodingKnown_ && !LookAhead ())
        return Fail ();
    return encoding_ == CuTextEncoding::Utf8 ? NextUtf8 () : NextByte ();
}

std::optional<char32_t> CuFileIn::NextByte ()
{
    std::string letter (1, Available ().front ());
    if (encoding_ == CuTextEncoding::Oem)
        CuOemToAnsiInPlace (letter);
    ++position_;
    return platform::unicodeOf (letter.front ());
}

std::optional<char32_t> CuFileIn::NextUtf8 ()
{
    std::size_t length = 0;
    const std::string_view text = Available ();
    if (const auto character = platform::nextUtf8 (text, length))
        return Take (*character, length);
    const auto first = static_cast<unsigned char> (text.front ());
    const std::size_t wanted = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    const auto continues = [] (char c) { return (static_cast<unsigned char> (c) & 0xC0) == 0x80; };
    if (first >= 0xC2 && first <= 0xF4 && text.size () < wanted && std::ranges::all_of (text.substr (1), continues))
        CuFail (10220, {"Die Textdatei endet mit einem unvollständigen Unicode-Zeichen.",
                        "The text file ends with an incomplete Unicode character."});
    else if (isLenient_)
        return Take (U'?', length);
    else
        CuFail (10221, {"Die UTF8-Zeichensequenz ist ungültig: [*]", "Invalid UTF8 character sequence: [*]"},
                CuSysError (platform::error::noUnicodeTranslation, "MultiByteToWideChar"));
    return Fail ();
}

std::optional<char32_t> CuFileIn::NextWide ()
{
    const std::string_view text = Available ();
    if (text.size () == 1)
    {
        CuFail (10220, {"Die Textdatei endet mit einem unvollständigen Unicode-Zeichen.",
                        "The text file ends with an incomplete Unicode character."});
        return Fail ();
    }
    const char32_t unit = UnitAt (0);
    if (unit == 0)
        return NulByte (2);
    const bool isFirstOfTwo = unit >= 0xD800 && unit < 0xDC00 && text.size () >= 4;
    const char32_t second = isFirstOfTwo ? UnitAt (2) : 0;
    if (second >= 0xDC00 && second < 0xE000)
        return Take (0x10000 + ((unit - 0xD800) << 10) + (second - 0xDC00), 4);
    if (!isHalf (unit) || isLenient_)
        return Take (unit, 2);
    CuStuff::WideToMultiByte (std::u16string (1, static_cast<char16_t> (unit)), true, 0); // half a character is none
    return Fail ();
}

std::optional<char32_t> CuFileIn::Take (char32_t character, std::size_t length) noexcept
{
    position_ += length;
    return character;
}

// Some programs end their texts with one.
std::optional<char32_t> CuFileIn::NulByte (std::size_t length)
{
    if (IsLast (length))
        return std::nullopt;
    CuFail (10219, {"Die Textdatei enthält ein ungültiges 0-Byte.", "The text file contains an invalid 0 byte."});
    return Fail ();
}

std::optional<char32_t> CuFileIn::Fail ()
{
    hasFailed_ = true;
    CuFail (0,
            {"Fehler beim Einlesen der Datei \"[*]\" in Zeile [*], Spalte [*]:",
             "Error in line [2], column [3] of file \"[1]\":"},
            file_.Name (), lineNumber_, Column () + 1);
    return std::nullopt;
}

std::uint64_t CuFileIn::ExpectedLines () const noexcept
{
    const std::uint64_t left = HasSize () ? left_ + Available ().size () : 0, done = size_ - left;
    return lineNumber_ + (done > 0 ? left * lineNumber_ / done : 0);
}

void CuFileIn::Consume (std::size_t count) noexcept
{
    consumed_ = std::min (consumed_ + count, line_.size ());
}
