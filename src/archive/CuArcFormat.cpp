#include "archive/CuArcFormat.h"

#include "platform/names.h"
#include "platform/text.h"
#include "text/CuTextConvert.h"

#include <algorithm>

namespace
{
constexpr int FirstYear = 1980, LastYear = 2107;

std::u16string readWideText (CuByteReader& bytes)
{
    std::u16string text;
    while (const char16_t character = bytes.Get<std::uint16_t> ())
        text += character;
    return text;
}
}

CuArcFormat::DosTime CuArcFormat::DosTimeOf (platform::FileTime local) noexcept
{
    auto time = platform::calendarOf (local).value_or (platform::CalendarTime {FirstYear});
    if (time.year < FirstYear)
        time = {FirstYear};
    else if (time.year > LastYear)
        time = {LastYear, 12, 31, 23, 59, 58};
    return {static_cast<std::uint16_t> ((time.year - FirstYear) << 9 | time.month << 5 | time.day),
            static_cast<std::uint16_t> (time.hour << 11 | time.minute << 5 | time.second / 2)};
}

platform::FileTime CuArcFormat::FileTimeOf (DosTime dos) noexcept
{
    const platform::CalendarTime time {(dos.date >> 9) + FirstYear, dos.date >> 5 & 15, dos.date & 31, dos.time >> 11,
                                       dos.time >> 5 & 63,          (dos.time & 31) * 2};
    return platform::fileTimeOf (time).value_or (0);
}

std::string CuArcFormat::HeaderBytes (const Header& header, std::uint32_t version)
{
    CuByteWriter bytes;
    if (version == 1)
        bytes.Put (static_cast<std::uint32_t> (header.firstVolumeSize));
    else
        bytes.Put (header.firstVolumeSize);
    bytes.Put (header.entryCount);
    bytes.Put (static_cast<std::uint16_t> (header.titleLength));
    bytes.Put (header.commentLength);
    bytes.Put (header.flags);
    bytes.Put (header.type);
    bytes.Put (header.volumeCount);
    bytes.Data ().resize (HeaderSize);
    return bytes.Data ();
}

CuArcFormat::Header CuArcFormat::ReadHeader (std::string_view data, std::uint32_t version)
{
    CuByteReader bytes (data);
    Header header;
    header.firstVolumeSize = version == 1 ? bytes.Get<std::uint32_t> () : bytes.Get<std::uint64_t> ();
    header.entryCount = bytes.Get<std::uint32_t> ();
    header.titleLength = version < 4 ? bytes.Get<std::uint16_t> () : bytes.Get<std::uint32_t> ();
    header.commentLength = bytes.Get<std::uint16_t> ();
    header.flags = bytes.Get<std::uint16_t> ();
    header.type = bytes.Get<std::uint16_t> ();
    header.volumeCount = bytes.Get<std::uint16_t> ();
    return header;
}

std::string CuArcFormat::ReadText (CuByteReader& bytes, std::uint32_t version)
{
    return version < 4 ? std::string (bytes.GetText ()) : platform::fromUtf16 (readWideText (bytes));
}

std::string CuArcFormat::ReadName (CuByteReader& bytes, std::uint32_t version)
{
    if (version < 4)
        return std::string (bytes.GetText ());
    return platform::fromHostText (platform::encodeText (readWideText (bytes), CuStuff::Utf8CodePage).value_or (""));
}
