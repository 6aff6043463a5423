#include "settings/CuIniText.h"

#include "base/CuStr.h"
#include "files/CuFileIn.h"
#include "files/CuFileOut.h"
#include "files/CuReplaceFile.h"
#include "platform/ascii.h"
#include "platform/text.h"
#include "text/CuBom.h"
#include "text/CuTextConvert.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace
{
constexpr char noLetter = '\0';

// The number of the code page, for the encodings that need one.
std::optional<int> widePage (CuTextEncoding encoding) noexcept
{
    if (encoding != CuTextEncoding::Utf16Le && encoding != CuTextEncoding::Utf16Be)
        return std::nullopt;
    return encoding == CuTextEncoding::Utf16Le ? 1200 : 1201;
}

// Lets the reader of text files say what is wrong and where.
bool reportUnreadable (std::string_view name)
{
    CuFileIn file;
    if (file.Open (name))
        while (file.ReadLine ())
        {
        }
    return false;
}
}

void CuIniText::Create (std::string_view name)
{
    name_ = name;
    bytes_.clear ();
    SetForm (CuTextForm::New (CuTextEncoding::Default));
    next_ = 0;
}

void CuIniText::SetForm (const CuTextForm& form)
{
    form_ = form;
    letters_ = form.hasMark ? CuTextEncoding::Utf8 : form.letters;
}

bool CuIniText::Load (std::string_view name)
{
    Create (name);
    CuFileB file;
    const auto size = file.Open (name_) ? file.MeasureSize () : std::nullopt;
    auto bytes = size ? file.ReadAlloc (*size) : std::nullopt;
    if (!bytes)
        return false;
    bytes_ = std::move (*bytes);
    if (bytes_.empty ()) // as good as a new one
        return true;

    const auto form = CuTextForm::Of (bytes_, name_);
    if (!form)
        return false;
    SetForm (*form);
    bytes_.erase (0, form_.Mark ().size ());
    if (const auto page = widePage (form_.letters))
    {
        const auto wide = platform::decodeText (bytes_, *page, true);
        auto text = wide ? platform::encodeText (*wide, CuStuff::Utf8CodePage, true) : std::nullopt;
        if (!text)
            return reportUnreadable (name_);
        bytes_ = std::move (*text);
    }
    if (bytes_.ends_with ('\0')) // some programs end their texts with one
        bytes_.pop_back ();
    return true;
}

bool CuIniText::Save (const Lines& lines)
{
    const std::string_view lineEnd = form_.hasLineFeeds ? "\n" : "\r\n";
    std::string text;
    text.reserve (bytes_.size () + bytes_.size () / 16 + 256);
    for (std::size_t i = 0; i < lines.size (); ++i)
        (text += i ? lineEnd : "") += AsItStands (lines[i]);
    if (form_.hasLineFeeds && bytes_.ends_with ('\n'))
        text += lineEnd;
    if (const auto page = widePage (form_.letters))
    {
        const auto wide = CuStuff::MultiByteToWide (text, CuStuff::Utf8CodePage);
        auto bytes = wide ? CuStuff::WideToMultiByte (*wide, true, *page) : std::nullopt;
        if (!bytes)
            return false;
        text = std::move (*bytes);
    }
    if (!form_.isSettled && !platform::isAscii (text))
    {
        // A change may take away the letters that told what the file is written in, or bring others, and then all lines
        // would read as other letters.
        const CuTextEncoder encoder ({.letters = Letters ()}, text);
        if (encoder.Letters () != Letters ())
        {
            if (Letters () == CuTextEncoding::Oem)
                CuOemToAnsiInPlace (text);
            text = encoder.Encode (std::move (text));
        }
    }
    return CuFile::ReplaceContent (name_, text.insert (0, form_.Mark ()));
}

// With the blanks at its start, which tell other programs that a line goes on with the one above.
std::string_view CuIniText::AsItStands (std::string_view line) const
{
    const std::less<const char*> isBefore;
    const char *const first = bytes_.data (), *const end = line.data () + line.size ();
    if (isBefore (line.data (), first) || isBefore (first + bytes_.size (), end)) // a new one
        return line;
    const char* start = line.data ();
    while (start != first && CuIsBlank (start[-1]))
        --start;
    return {start, end};
}

bool CuIniText::Next ()
{
    const auto isLineEnd = [] (char c) { return c == '\n' || c == '\r'; };
    const std::string_view rest = std::string_view (bytes_).substr (next_);
    if (rest.empty ())
        return false;
    const auto end = static_cast<std::size_t> (std::find_if (rest.begin (), rest.end (), isLineEnd) - rest.begin ());
    line_ = CuSkipBlanks (rest.substr (0, end));
    next_ = std::min (next_ + end + (rest.substr (end).starts_with ("\r\n") ? 2 : 1), bytes_.size ());
    return true;
}

bool CuIniText::NextHeader ()
{
    const std::string_view text = bytes_;
    for (std::size_t at = next_; (at = text.find ('[', at)) != std::string_view::npos; ++at)
    {
        std::size_t start = at;
        while (start > next_ && CuIsBlank (text[start - 1]))
            --start;
        if (start == next_ || text[start - 1] == '\n' || text[start - 1] == '\r')
        {
            next_ = start;
            return Next ();
        }
    }
    next_ = text.size ();
    return false;
}

CuIniText::Lines CuIniText::AllLines ()
{
    Lines lines;
    while (Next ())
        lines.push_back (line_);
    return lines;
}

CuTextEncoding CuIniText::Letters ()
{
    if (letters_ != CuTextEncoding::Default)
        return letters_;
    const CuUnmarkedText text (bytes_);
    return letters_ = text.IsAscii () ? form_.FirstLetters () : text.Encoding ();
}

std::string_view CuIniText::Read (std::string_view part)
{
    if (platform::isAscii (part) || Letters () == CuTextEncoding::Ansi)
        return part;
    if (Letters () == CuTextEncoding::Utf8)
        return read_ = platform::fromUtf8 (part, noLetter);
    CuOemToAnsiInPlace (read_ = part);
    return read_;
}

std::optional<std::string> CuIniText::ReadExactly (std::string_view part)
{
    if (platform::isAscii (part) || Letters () != CuTextEncoding::Utf8 || platform::isUtf8 (part))
        return std::string (Read (part));
    reportUnreadable (name_);
    return std::nullopt;
}

std::string CuIniText::Write (std::string_view text)
{
    return platform::isAscii (text)
               ? std::string (text)
               : CuTextForm {.letters = Letters (), .isSettled = true}.BytesOf (std::string (text));
}
