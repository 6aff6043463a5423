/*
 * Settles in which letters, with which mark and after which kind of line ends a text file is
 * written, and makes its bytes. A form comes from New for a new file, or from Of or ToReplace for
 * one that exists; FindLineEnds and FindLetters add what the first bytes left open. CuTextEncoder
 * then takes the form and one text, makes the final choice of letters and converts. A settled form
 * is obeyed as it is, while an unsettled one gives way to UTF-8 where its bytes would be misread
 * later.
 */
#include "files/CuTextForm.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileB.h"
#include "files/CuFileOut.h"
#include "files/CuFileTarget.h"
#include "platform/ascii.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuBom.h"

#include <algorithm>
#include <array>

namespace
{
constexpr std::size_t longestMark = 4;

// CuBom::Ansi stands for no mark at all, which is why OEM ends up there too and New can compare
// with it.
CuBom bomOf (CuTextEncoding encoding) noexcept
{
    switch (encoding)
    {
    case CuTextEncoding::Utf8: return CuBom::Utf8;
    case CuTextEncoding::Utf16Le: return CuBom::Utf16Le;
    case CuTextEncoding::Utf16Be: return CuBom::Utf16Be;
    default: return CuBom::Ansi;
    }
}

// A text in UTF-8 as UTF-16. Half a character, which names of files may hold, has become a code there and stays one: no
// other program would read the file.
std::string wideBytes (std::string_view utf8, bool isBigEndian)
{
    std::string bytes;
    bytes.reserve (2 * utf8.size ());
    const auto put = [&] (char32_t unit)
    {
        const char low = static_cast<char> (unit & 0xFF), high = static_cast<char> (unit >> 8);
        bytes += isBigEndian ? high : low;
        bytes += isBigEndian ? low : high;
    };
    for (std::size_t at = 0; at < utf8.size ();)
    {
        // nextUtf8 moves the position on, so the loop has no step of its own. What it can't read
        // becomes a question mark.
        const char32_t character = platform::nextUtf8 (utf8, at).value_or ('?');
        // Two units for what lies beyond 16 bits: 0x1F600 gives 0xD7C0 + 0x7D = 0xD83D, then
        // 0xDC00 + 0x200 = 0xDE00.
        if (character >= 0x10000)
            put (0xD7C0 + (character >> 10));
        put (character < 0x10000 ? character : 0xDC00 + (character & 0x3FF));
    }
    return bytes;
}

// Whether the first line ends so, behind as many bytes.
bool endsWithLineFeed (std::string_view text, CuTextEncoding letters, std::size_t from = 0)
{
    const bool isBigEndian = letters == CuTextEncoding::Utf16Be,
               isWide = isBigEndian || letters == CuTextEncoding::Utf16Le;
    const std::string lineFeed = isWide ? wideBytes ("\n", isBigEndian) : "\n",
                      carriageReturn = isWide ? wideBytes ("\r", isBigEndian) : "\r";
    std::size_t end = text.find (lineFeed, from);
    // U+0A00 and U+0B00 in little endian are 00 0A 00 0B: a line feed seems to stand at 1, an odd
    // place, and is passed over. With single bytes the remainder is always 0.
    while (end != text.npos && end % lineFeed.size () != 0) // the halves of two characters
        end = text.find (lineFeed, end + 1);
    return end != text.npos && !text.substr (0, end).ends_with (carriageReturn);
}

// "SPÓŁKA", where the code of a letter follows upon a capital one, and "NESCAFÉ®" or "Spaß…", where a mark follows upon
// the end of a word, are valid UTF-8 too.
bool isPlausibleHere (std::string_view text, std::size_t start, std::size_t end)
{
    constexpr std::string_view marks = "…’”“–—™›»®²³°€\xA0";
    if (const auto unit = platform::readEncodedUnit (text.substr (end - 1)); unit && !platform::byteOf (*unit))
        return true;
    const char before = start > 0 ? text[start - 1] : ' ', letter = text[start];
    // É® is C9 AE, also one valid character in UTF-8. Behind the capital F and with no letter
    // following, it is taken for two. Pairs that begin with C2 to C5, which lead to U+0080 to
    // U+017F, don't pass this test.
    return letter == '\xDF' || // "Gauß’sche"; in UTF-8, it begins letters of N'Ko only
           (end - start == 2 && letter >= '\xC6' && marks.find (text[end - 1]) != marks.npos && CuIsLetter (before) &&
            CuToUpper (before) == before && (end == text.size () || !CuIsLetter (text[end])));
}

// One invalid sequence is enough for a no, but a yes needs at least one character that can't be
// explained by the code page. Plain ASCII therefore gives false.
bool isUtf8Already (std::string_view text)
{
    bool isSure = false;
    for (std::size_t at = platform::asciiLength (text); at < text.size ();
         at += platform::asciiLength (text.substr (at)))
    {
        const std::size_t start = at;
        if (!platform::nextUtf8 (text, at))
            return false;
        isSure = isSure || !isPlausibleHere (text, start, at);
    }
    return isSure;
}
}

CuTextEncoder::CuTextEncoder (const CuTextForm& form, std::string_view text)
    : letters_ (form.letters == CuTextEncoding::Default ? form.FirstLetters () : form.letters)
{
    if (platform::isAscii (text))
        return;
    // The text is written as a trial and looked at as a later reader would see it. "šal" alone
    // begins with 9A in code page 1252, which reads as an OEM Ü before a letter, so the file
    // becomes UTF-8.
    if (!form.isSettled && letters_ != CuTextEncoding::Utf8)
    {
        std::string bytes;
        if (letters_ == CuTextEncoding::Oem)
            CuAnsiToOemInPlace (bytes = text);
        const CuUnmarkedText look (bytes.empty () ? text : bytes);
        if (look.Encoding () != letters_ || platform::hasOtherLetters (text))
            letters_ = CuTextEncoding::Utf8;
    }
    // Matters only for the Unicode encodings; in the other two, the bytes go out without this
    // question.
    isUtf8_ = letters_ != CuTextEncoding::Ansi && letters_ != CuTextEncoding::Oem && isUtf8Already (text);
}

// The choices were made from the constructor's text, so single lines given here have to belong to
// that text.
std::string CuTextEncoder::Encode (std::string text) const
{
    switch (letters_)
    {
    case CuTextEncoding::Utf16Le:
    case CuTextEncoding::Utf16Be:
        return wideBytes (isUtf8_ ? text : platform::toUtf8 (text), letters_ == CuTextEncoding::Utf16Be);
    case CuTextEncoding::Utf8: return isUtf8_ || platform::isAscii (text) ? text : platform::toUtf8 (text);
    case CuTextEncoding::Oem: CuAnsiToOemInPlace (text); break;
    default: break;
    }
    return text;
}

std::string_view CuTextForm::Mark () const
{
    return hasMark ? CuBomBytes (bomOf (letters)) : std::string_view ();
}

CuTextForm CuTextForm::New (CuTextEncoding wanted)
{
    const CuTextEncoding letters = wanted == CuTextEncoding::Default ? CuFileOut::DefaultEncoding () : wanted;
    // Such a form stays unsettled, which leaves the encoder free to go over to UTF-8.
    if (wanted == CuTextEncoding::Default && letters == CuTextEncoding::Ansi) // nobody has said anything
        return {};
    return {.letters = letters, .isSettled = true, .hasMark = bomOf (letters) != CuBom::Ansi};
}

std::optional<CuTextForm> CuTextForm::Of (std::string_view start, std::string_view name)
{
    const CuFoundBom mark = CuDetectBom (start.substr (0, longestMark));
    CuTextForm form {
        .isSettled = mark.encoding != CuBom::Ansi, .hasMark = mark.encoding != CuBom::Ansi, .isOld = true};
    switch (mark.encoding)
    {
    case CuBom::Ansi: break;
    case CuBom::Utf8: form.letters = CuTextEncoding::Utf8; break;
    case CuBom::Utf16Le: form.letters = CuTextEncoding::Utf16Le; break;
    case CuBom::Utf16Be: form.letters = CuTextEncoding::Utf16Be; break;
    default: CuReportBadEncoding (mark.encoding, name); return std::nullopt;
    }
    // Has to come after the switch: the width of a line feed depends on the letters.
    form.hasLineFeeds = endsWithLineFeed (start, form.letters);
    return form;
}

void CuTextForm::FindLineEnds (CuFileB& file, std::uint64_t size, std::string_view start)
{
    std::array<char, 4096> end;
    if (size <= start.size () || start.find ('\n') != start.npos)
        return;
    // Takes 4095 bytes, one less than fit, because rounding down to an even place may add one: a
    // size of 10000 gives 5905, then 5904, and exactly 4096 bytes remain.
    const std::uint64_t place = (size - std::min<std::uint64_t> (size, end.size () - 1)) & ~1; // of a whole character
    const auto length =
        file.Seek (static_cast<std::int64_t> (place)) ? file.ReadSome (end.data (), end.size ()) : std::nullopt;
    constexpr std::size_t character = 2; // the CR of a first one lies in front of these bytes
    hasLineFeeds = length && endsWithLineFeed ({end.data (), *length}, letters, character);
}

CuTextForm CuTextForm::ToReplace (std::string_view path)
{
    // Nothing that goes wrong with the old file is reported; the text is then written as a new
    // one.
    const CuMsgSuppress quiet;
    const CuTextForm fresh = New (CuTextEncoding::Default);
    std::array<char, 4096> start;
    CuFileB file;
    if (fresh.isSettled || !CuDrive::FileExists (path) || CuDrive::IsStream (path) || !file.Open (path))
        return fresh;
    const std::string_view read (start.data (), file.ReadSome (start.data (), start.size ()).value_or (0));
    // An empty or unreadable file and a mark that can't be written both lead to the fresh form. An
    // old file without a mark keeps Default as its letters until FindLetters is called.
    CuTextForm form = read.empty () ? fresh : Of (read).value_or (fresh);
    if (form.isOld)
        form.FindLineEnds (file, file.Handle ().openedSize (), read);
    return form;
}

void CuTextForm::FindLetters (const CuUnmarkedText& old)
{
    // An old file in plain ASCII leaves Default, and FirstLetters decides.
    if (!isSettled && !old.IsAscii ())
        letters = old.Encoding ();
}

void CuTextForm::FindLetters (std::string_view path)
{
    const CuMsgSuppress quiet;
    CuFileB file;
    CuUnmarkedText text;
    if (isSettled || !CuDrive::FileExists (path))
        return;
    if (CuDrive::IsStream (path))
        letters = CuTextEncoding::Utf8; // whoever reads there expects what programs print
    else if (file.Open (path) && text.AddFile (file, file.Handle ().openedSize ()))
        FindLetters (text);
}

CuTextEncoding CuTextForm::FirstLetters () const
{
    return isOld && hasLineFeeds ? CuTextEncoding::Utf8 : CuTextEncoding::Ansi;
}

// Changes letters and mark, so it has to be called before Mark or BytesOf. UTF-16 that somebody
// asked for stays, and keeps its mark.
bool CuTextForm::SuitProgram (std::string_view text)
{
    if (isOld || !text.starts_with ("#!"))
        return false;
    hasLineFeeds = true;
    if (letters == CuTextEncoding::Default)
        letters = CuTextEncoding::Utf8;
    hasMark = hasMark && letters != CuTextEncoding::Utf8;
    return true;
}

std::string CuTextForm::BytesOf (std::string text) const
{
    // Has to be made before the text is moved away. The mark comes from the form, which agrees
    // with the encoder: New and Of give marks to settled forms only, and the encoder leaves their
    // letters alone.
    const CuTextEncoder encoder (*this, text);
    return std::string (Mark ()) + encoder.Encode (std::move (text));
}
