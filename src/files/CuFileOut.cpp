#include "files/CuFileOut.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuTempName.h"
#include "platform/ascii.h"
#include "platform/text.h"
#include "text/CuBom.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <utility>

namespace
{
std::atomic<CuTextEncoding> defaultEncoding = CuTextEncoding::Ansi;

constexpr std::size_t longestMark = 4;

std::string_view markOf (CuTextEncoding encoding)
{
    switch (encoding)
    {
    case CuTextEncoding::Utf8: return CuBomBytes (CuBom::Utf8);
    case CuTextEncoding::Utf16Le: return CuBomBytes (CuBom::Utf16Le);
    case CuTextEncoding::Utf16Be: return CuBomBytes (CuBom::Utf16Be);
    default: return {};
    }
}

std::string wideBytes (std::string_view text, bool isBigEndian)
{
    std::string bytes;
    bytes.reserve (2 * text.size ());
    for (const char c : text)
    {
        const char16_t unit = platform::unicodeOf (c);
        const char low = static_cast<char> (unit & 0xFF), high = static_cast<char> (unit >> 8);
        bytes += isBigEndian ? high : low;
        bytes += isBigEndian ? low : high;
    }
    return bytes;
}

std::string encode (std::string text, CuTextEncoding encoding)
{
    switch (encoding)
    {
    case CuTextEncoding::Utf16Le:
    case CuTextEncoding::Utf16Be: return wideBytes (text, encoding == CuTextEncoding::Utf16Be);
    case CuTextEncoding::Utf8: return platform::toUtf8 (text);
    case CuTextEncoding::Oem: CuAnsiToOemInPlace (text); break;
    default: break;
    }
    return text;
}

bool isInsideUtf8 (char c)
{
    return (static_cast<unsigned char> (c) & 0xC0) == 0x80;
}

CuUnmarkedText lookAt (std::string_view piece)
{
    CuUnmarkedText text;
    text.Add (piece);
    return text;
}

// Without a mark, a few texts in code page 1252 would read as something else. UTF-8 tells itself.
CuTextEncoding readable (std::string_view text, CuTextEncoding encoding)
{
    return encoding == CuTextEncoding::Ansi && lookAt (text).Encoding () != CuTextEncoding::Ansi ? CuTextEncoding::Utf8
                                                                                                 : encoding;
}

// A file without a mark goes on as its last letters beyond ASCII are written. To look at all of it would take longer with
// each line that somebody appends to a log. A last line without an end may be one that another program is just writing,
// so it counts only where the others have no such letters. Default where there are none at all.
std::optional<CuTextEncoding> encodingAtEnd (CuFileB& file, std::uint64_t size)
{
    std::string block (1 << 16, '\0');
    std::optional<CuTextEncoding> unfinished;
    while (size > 0)
    {
        const std::size_t length = std::min<std::uint64_t> (size, block.size ());
        size -= length;
        const auto read =
            file.Seek (static_cast<std::int64_t> (size)) ? file.ReadSome (block.data (), length) : std::nullopt;
        if (!read)
            return std::nullopt;
        std::string_view piece (block.data (), *read);
        for (int i = 1; i < 4 && size > 0 && !piece.empty () && isInsideUtf8 (piece[0]); ++i, ++size)
            piece.remove_prefix (1); // the character began in the block before
        if (!unfinished)
        {
            const std::size_t lastLine = piece.rfind ('\n') + 1;
            const CuUnmarkedText last = lookAt (piece.substr (lastLine));
            unfinished = last.IsAscii () ? CuTextEncoding::Default : last.Encoding ();
            piece = piece.substr (0, lastLine);
        }
        if (const CuUnmarkedText text = lookAt (piece); !text.IsAscii ())
            return text.Encoding ();
    }
    return unfinished.value_or (CuTextEncoding::Default);
}
}

CuTextEncoding CuFileOut::DefaultEncoding () noexcept
{
    return defaultEncoding;
}

void CuFileOut::SetDefaultEncoding (CuTextEncoding encoding) noexcept
{
    defaultEncoding = encoding;
}

CuFileOut::~CuFileOut ()
{
    const CuMsgSuppress quiet;
    Close ();
}

std::string CuFileOut::BytesOf (std::string text, CuTextEncoding encoding)
{
    const CuTextEncoding real = encoding == CuTextEncoding::Default ? DefaultEncoding () : encoding,
                         letters = encoding == CuTextEncoding::Default ? readable (text, real) : real;
    return std::string (markOf (real)) + encode (std::move (text), letters);
}

bool CuFileOut::Open (std::string_view name, bool append, CuTextEncoding encoding)
{
    const bool isFree = encoding == CuTextEncoding::Default;
    if (isFree)
        encoding = DefaultEncoding ();
    if (encoding < CuTextEncoding::Ansi || encoding > CuTextEncoding::Oem)
    {
        hasFailed_ = true;
        return CuFail (10225, {"Das angegebene Encoding [*] ist ungültig.", "The specified encoding [*] is invalid."},
                       static_cast<int> (encoding));
    }
    const bool isClosed = Close ();
    encoding_ = encoding;
    hasFailed_ = !isClosed || !OpenFile (name, append, isFree);
    if (hasFailed_)
        encoding_ = CuTextEncoding::Default;
    return !hasFailed_;
}

bool CuFileOut::OpenFile (std::string_view name, bool append, bool isFree)
{
    constexpr int logRetries = 40;
    constexpr std::uint32_t logPause = 50;
    if (append && isSharedLog_ && !markOf (encoding_).empty () && !CuDrive::FileExists (name))
        MakeMarkedFile (name);
    if (!file_.Open ({.name = name,
                      .mode = append ? CuFileBOpenArgs::Append : CuFileBOpenArgs::Create,
                      .retries = isSharedLog_ ? logRetries : 0,
                      .pause = logPause,
                      .retryError = platform::error::sharingViolation,
                      .shared = isSharedLog_}))
        return false;
    const std::uint64_t size = append ? file_.Handle ().openedSize () : 0;
    if (size > 0)
        return DetectEncoding (size);
    isUnmarked_ = isFree && encoding_ == CuTextEncoding::Ansi;
    return file_.Write (markOf (encoding_));
}

// Of several programs that want to begin a log, one makes it, with its mark; the others find it whole.
void CuFileOut::MakeMarkedFile (std::string_view name) const
{
    const CuMsgSuppress quiet;
    const std::string beside = CuPath::MakeTempName (CuTempName::Create, CuStuff::SplitDirFile (name).directory);
    CuFileB file;
    if (!file.Open (beside, CuFileBOpenArgs::ReadWrite) || !file.Write (markOf (encoding_)) || !file.Close () ||
        !CuDrive::MoveFile (beside, name))
        CuDrive::DeleteFile (beside);
}

bool CuFileOut::DetectEncoding (std::uint64_t size)
{
    encoding_ = CuTextEncoding::Ansi;
    isUnmarked_ = true;
    if (size == 1)
        return true;
    std::array<char, 4096> start;
    const auto length = isSharedLog_ || file_.Seek (0) // which is read from its start, and written at its end
                            ? file_.Handle ().read (start.data (), std::min<std::uint64_t> (size, start.size ()))
                            : std::nullopt;
    if (!isSharedLog_ && !file_.Seek (0, platform::Origin::End))
        return false;
    if (!length) // a log to which everybody may add, but not see what others have added
    {
        isUnmarked_ = false;
        return true;
    }
    const std::string_view text (start.data (), *length);
    const CuBom mark = CuDetectBom (text.substr (0, longestMark)).encoding;
    isUnmarked_ = mark == CuBom::Ansi;
    const std::size_t end = text.find ('\n');
    hasLineFeeds_ =
        (mark == CuBom::Ansi || mark == CuBom::Utf8) && end != text.npos && !text.substr (0, end).ends_with ('\r');
    switch (mark)
    {
    case CuBom::Ansi: return true;
    case CuBom::Utf8: encoding_ = CuTextEncoding::Utf8; return true;
    case CuBom::Utf16Le: encoding_ = CuTextEncoding::Utf16Le; return true;
    case CuBom::Utf16Be: encoding_ = CuTextEncoding::Utf16Be; return true;
    default: return CuReportBadEncoding (mark, file_.Name ());
    }
}

bool CuFileOut::Flush ()
{
    if (pending_.IsEmpty ())
        return true;
    const auto bytes = Encode ();
    pending_.Clear ();
    const bool ok = bytes && file_.Write (*bytes);
    hasFailed_ = hasFailed_ || !ok;
    return ok;
}

std::optional<std::string> CuFileOut::Encode ()
{
    if (encoding_ == CuTextEncoding::Default)
    {
        CuFail (10224, {"Es wurde noch keine Datei geöffnet.", "No file was opened yet."});
        return std::nullopt;
    }
    if (!hasLineFeeds_)
        pending_.ToCrLf ();
    if (isUnmarked_ && !platform::isAscii (pending_.Peek ()))
    {
        // What is there would read differently if letters of another encoding came behind it.
        isUnmarked_ = false;
        const auto size = file_.GetSize ();
        const auto found = size ? encodingAtEnd (file_, *size) : std::nullopt;
        if (!found || (*size > 0 && !file_.Seek (0, platform::Origin::End))) // a pipe has no end
            return std::nullopt;
        encoding_ = *found == CuTextEncoding::Default ? readable (pending_.Peek (), CuTextEncoding::Ansi) : *found;
    }
    return encode (pending_.Detach (), encoding_);
}

bool CuFileOut::Close ()
{
    pending_.Clear ();
    encoding_ = CuTextEncoding::Default;
    isUnmarked_ = hasLineFeeds_ = hasFailed_ = false;
    return file_.Close ();
}
