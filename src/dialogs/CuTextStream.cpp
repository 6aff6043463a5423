#include "dialogs/CuTextStream.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "files/CuDrive.h"
#include "files/CuFileB.h"
#include "platform/text.h"
#include "platform/time.h"
#include "text/CuBom.h"
#include "text/CuTextConvert.h"

#include <algorithm>
#include <cstring>
#include <utility>

bool CuTextStream::ReadNew (bool isEnd, std::uint64_t& passed)
{
    constexpr std::uint64_t longestMark = 4, mostAtOnce = 0x100000; // more than anybody reads between two looks
    CuFileB file; // anew at each look: whoever writes a file whole puts another one in its place
    if (!CuDrive::FileExists (path_))
        return true;
    const auto size = file.Open (path_) ? file.GetSize () : std::nullopt;
    if (!size)
        return false;
    if (*size < taken_)
        return CuFail (12218,
                       {"Die Textdatei \"[*]\" ist kleiner geworden, seit sie das letzte Mal gelesen wurde "
                        "([*] -> [*]), und kann deshalb nicht mehr fortlaufend angezeigt werden.",
                        "The text file \"[*]\" has decreased in size since it has been read the last time "
                        "([*] -> [*]), thus it cannot be incrementally displayed any longer."},
                       path_, taken_, *size);
    if (*size == taken_ || (*size < longestMark && !isEnd))
        return true;

    if (!isStarted_)
    {
        const auto start = file.ReadAlloc (std::min (*size, longestMark));
        if (!start)
            return false;
        const CuFoundBom mark = CuDetectBom (*start);
        if (mark.encoding != CuBom::Ansi && mark.encoding != CuBom::Utf16Le)
            return CuReportBadEncoding (mark.encoding, path_);
        isWide_ = mark.encoding == CuBom::Utf16Le;
        taken_ = mark.length;
        isStarted_ = true;
    }
    const std::uint64_t fresh = *size - taken_;
    passed = fresh > mostAtOnce ? (fresh - mostAtOnce) & ~1ull : 0; // whole characters
    const auto text =
        file.Seek (static_cast<std::int64_t> (taken_ + passed)) ? file.ReadAlloc (fresh - passed) : std::nullopt;
    if (!text)
        return false;
    if (passed > 0)
        rest_.clear ();
    taken_ = *size;
    rest_ += *text;
    return true;
}

// Without a mark it is what this host's programs write, or the program's own letters.
std::string CuTextStream::Decode (std::string_view line) const
{
    std::string text;
    if (isWide_)
    {
        std::u16string wide (line.size () / 2, u'\0');
        std::memcpy (wide.data (), line.data (), wide.size () * 2);
        text = CuStuff::ConvertFromUtf8 (platform::encodeText (wide, CuStuff::Utf8CodePage).value_or (""));
    }
    else
        text = platform::isUtf8 (line) ? CuStuff::ConvertFromUtf8 (line) : std::string (line);
    if (text.ends_with ('\r'))
        text.pop_back ();
    return text;
}

bool CuTextStream::Read (bool isEnd, const std::function<void (std::string_view line)>& take)
{
    const std::uint64_t now = platform::tickCount64 ();
    if (!isEnd && lookedAt_ != 0 && now - lookedAt_ < pause_)
        return true;
    lookedAt_ = now;

    std::uint64_t passed = 0;
    if (!ReadNew (isEnd, passed))
        return false;
    bool isCut = passed > 0; // the line that comes first
    if (isCut)
        take (CuFormat ({"(... [*] Bytes stehen nur in der Datei ...)", "(... [*] bytes are in the file only ...)"},
                        passed));

    const std::size_t unit = isWide_ ? 2 : 1;
    const std::string_view lineEnd ("\n\0", unit);
    std::size_t start = 0;
    for (std::size_t end = start; (end = rest_.find (lineEnd, end)) != std::string::npos;)
    {
        if (end % unit != 0) // the halves of two characters
        {
            ++end;
            continue;
        }
        if (!std::exchange (isCut, false))
            take (Decode (std::string_view (rest_).substr (start, end - start)));
        start = end += unit;
    }
    rest_.erase (0, start);
    if (isEnd && !rest_.empty ())
        take (Decode (std::exchange (rest_, {})));
    return true;
}
