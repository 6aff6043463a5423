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
#include <utility>

namespace
{
constexpr char noLetter = '\0';

CuTextEncoding encodingOf (std::string_view text)
{
    CuUnmarkedText look;
    look.Add (text);
    return look.Encoding ();
}

CuBom markOf (CuTextEncoding encoding) noexcept
{
    switch (encoding)
    {
    case CuTextEncoding::Utf8: return CuBom::Utf8;
    case CuTextEncoding::Utf16Le: return CuBom::Utf16Le;
    case CuTextEncoding::Utf16Be: return CuBom::Utf16Be;
    default: return CuBom::Ansi;
    }
}

// The number of the code page, for the encodings that need one.
std::optional<int> widePage (CuBom mark) noexcept
{
    if (mark != CuBom::Utf16Le && mark != CuBom::Utf16Be)
        return std::nullopt;
    return mark == CuBom::Utf16Le ? 1200 : 1201;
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
    const CuTextEncoding encoding = CuFileOut::DefaultEncoding ();
    name_ = name;
    bytes_.clear ();
    lineEnd_ = "\r\n";
    lastEnd_ = {};
    mark_ = markOf (encoding);
    letters_ = mark_ == CuBom::Ansi ? encoding : CuTextEncoding::Utf8;
    next_ = 0;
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

    const CuFoundBom found = CuDetectBom (std::string_view (bytes_).substr (0, 4));
    if (static_cast<int> (found.encoding) >= CuSupportedEncodingCount)
        return CuReportBadEncoding (found.encoding, name_);
    mark_ = found.encoding;
    letters_ = mark_ == CuBom::Ansi ? CuTextEncoding::Default : CuTextEncoding::Utf8;
    if (found.length > 0)
        bytes_.erase (0, found.length);
    if (const auto page = widePage (mark_))
    {
        const auto wide = platform::decodeText (bytes_, *page, true);
        auto text = wide ? platform::encodeText (*wide, CuStuff::Utf8CodePage, true) : std::nullopt;
        if (!text)
            return reportUnreadable (name_);
        bytes_ = std::move (*text);
    }
    if (bytes_.ends_with ('\0')) // some programs end their texts with one
        bytes_.pop_back ();
    if (bytes_.find ('\n') != std::string::npos && bytes_.find ('\r') == std::string::npos)
    {
        lineEnd_ = "\n";
        lastEnd_ = bytes_.ends_with ('\n') ? lineEnd_ : "";
    }
    return true;
}

// Without a mark, the letters of a text tell what it is written in. A change may take away the ones that told it, or
// bring others, and all lines would read as other letters. UTF-8 always tells itself.
bool CuIniText::WouldMisread (std::string_view text)
{
    const bool isAskedFor = bytes_.empty () && Letters () == CuTextEncoding::Oem;
    return !isAskedFor && Letters () != CuTextEncoding::Utf8 && Letters () != encodingOf (text);
}

bool CuIniText::Save (const Lines& lines)
{
    std::string text;
    text.reserve (bytes_.size () + bytes_.size () / 16 + 256);
    for (std::size_t i = 0; i < lines.size (); ++i)
        (text += i ? lineEnd_ : "") += lines[i];
    text += lastEnd_;
    if (const auto page = widePage (mark_))
    {
        const auto wide = CuStuff::MultiByteToWide (text, CuStuff::Utf8CodePage);
        auto bytes = wide ? CuStuff::WideToMultiByte (*wide, true, *page) : std::nullopt;
        if (!bytes)
            return false;
        text = std::move (*bytes);
    }
    if (mark_ == CuBom::Ansi && !platform::isAscii (text) && WouldMisread (text))
    {
        if (Letters () == CuTextEncoding::Oem)
            CuOemToAnsiInPlace (text);
        text = platform::toUtf8 (text);
    }
    return CuFile::ReplaceContent (name_, text.insert (0, CuBomBytes (mark_)));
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
    if (letters_ == CuTextEncoding::Default)
        letters_ = encodingOf (bytes_);
    return letters_;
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
    if (platform::isAscii (part) || Letters () != CuTextEncoding::Utf8)
        return std::string (Read (part));
    if (!platform::isUtf8 (part))
    {
        reportUnreadable (name_);
        return std::nullopt;
    }
    const auto wide = CuStuff::MultiByteToWide (part, CuStuff::Utf8CodePage);
    return wide ? CuStuff::WideToMultiByte (*wide, true, 0) : std::nullopt;
}

std::string CuIniText::Write (std::string_view text)
{
    std::string part (text);
    if (platform::isAscii (text))
        return part;
    if (Letters () == CuTextEncoding::Utf8)
        return platform::toUtf8 (text);
    if (Letters () == CuTextEncoding::Oem)
        CuAnsiToOemInPlace (part);
    return part;
}
