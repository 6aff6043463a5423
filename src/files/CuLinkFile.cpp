#include "files/CuLinkFile.h"

#include "base/CuBytes.h"
#include "platform/error.h"
#include "platform/text.h"
#include "text/CuSplitPath.h"

using namespace std::string_view_literals;

namespace
{
constexpr std::uint32_t headerSize = 0x4C;
constexpr platform::ErrorCode invalidData = 13;
constexpr std::string_view classId = "\1\x14\2\0\0\0\0\0\xC0\0\0\0\0\0\0\x46"sv;

enum Flag : std::uint32_t
{
    HasItemIds = 1,
    HasLocation = 2,
    HasDescription = 4,
    HasRelativePath = 8,
    HasWorkDirectory = 0x10,
    HasArguments = 0x20,
    HasIconFile = 0x40,
    IsWide = 0x80
};

enum LocationFlag : std::uint32_t
{
    IsLocal = 1,
    IsOnNetwork = 2
};

// The text at an offset from the start of a part; 0 stands for none.
std::string textAt (std::string_view part, std::uint32_t offset)
{
    const std::string_view rest = offset == 0 ? "" : part.substr (std::min<std::size_t> (offset, part.size ()));
    return std::string (rest.substr (0, rest.find ('\0')));
}

std::string wideTextAt (std::string_view part, std::uint32_t offset)
{
    CuByteReader reader (part.substr (std::min<std::size_t> (offset, part.size ())));
    std::u16string text;
    while (const auto unit = reader.Get<std::uint16_t> ())
        text += static_cast<char16_t> (unit);
    return platform::fromUtf16 (text);
}

// Where the target is: on a drive of the computer that made the link, or on the network.
std::string readLocation (std::string_view location)
{
    constexpr std::uint32_t wideHeader = 0x24;
    CuByteReader reader (location);
    reader.GetBytes (4);
    const auto header = reader.Get<std::uint32_t> (), flags = reader.Get<std::uint32_t> ();
    reader.GetBytes (4); // the volume
    const auto local = reader.Get<std::uint32_t> (), network = reader.Get<std::uint32_t> (),
               rest = reader.Get<std::uint32_t> ();
    const bool isWide = header >= wideHeader;
    const auto wideLocal = isWide ? reader.Get<std::uint32_t> () : 0,
               wideRest = isWide ? reader.Get<std::uint32_t> () : 0;
    const std::string end = wideRest != 0 ? wideTextAt (location, wideRest) : textAt (location, rest);
    if (flags & IsLocal)
        return (wideLocal != 0 ? wideTextAt (location, wideLocal) : textAt (location, local)) + end;
    if (!(flags & IsOnNetwork) || network >= location.size ())
        return {};
    const std::string_view share = location.substr (network);
    CuByteReader shareReader (share);
    shareReader.GetBytes (8);
    const std::string name = textAt (share, shareReader.Get<std::uint32_t> ());
    return end.empty () ? name : name + '\\' + end;
}

std::string makeLocation (std::string_view target)
{
    constexpr std::uint32_t header = 0x24, volumeSize = 0x11, fixedDisk = 3, shareHeader = 0x14;
    const CuStuff::PathParts parts = CuStuff::SplitPathFile (target);
    const bool isLocal = !target.starts_with ("\\\\");
    std::string rest = isLocal ? "" : parts.directory + parts.name;
    rest.erase (0, rest.starts_with ('\\'));
    CuByteWriter place;
    if (isLocal)
    {
        for (const std::uint32_t number : {volumeSize, fixedDisk, 0u, volumeSize - 1})
            place.Put (number);
        place.PutText (""); // its label
        place.PutText (target);
    }
    else
    {
        for (const std::uint32_t number :
             {static_cast<std::uint32_t> (shareHeader + parts.drive.size () + 1), 0u, shareHeader, 0u, 0u})
            place.Put (number);
        place.PutText (parts.drive);
    }
    const auto restAt = static_cast<std::uint32_t> (header + place.Data ().size ());
    place.PutText (rest);
    const auto wideAt = static_cast<std::uint32_t> (header + place.Data ().size ());
    const std::u16string wideTarget = isLocal ? platform::toUtf16 (target) : u"", wideRest = platform::toUtf16 (rest);
    place.PutWide (wideTarget + u'\0' + wideRest + u'\0');

    CuByteWriter location;
    const auto wideRestAt = static_cast<std::uint32_t> (wideAt + 2 * (wideTarget.size () + 1));
    for (const std::uint32_t number :
         {static_cast<std::uint32_t> (header + place.Data ().size ()), header,
          std::uint32_t (isLocal ? IsLocal : IsOnNetwork), isLocal ? header : 0, isLocal ? header + volumeSize : 0,
          isLocal ? 0 : header, restAt, isLocal ? wideAt : 0, wideRestAt})
        location.Put (number);
    location.PutBytes (place.Data ());
    return std::move (location.Data ());
}
}

std::optional<CuLinkFile> CuLinkFile::Parse (std::string_view bytes)
{
    CuByteReader reader (bytes);
    const bool isLink = reader.Get<std::uint32_t> () == headerSize && reader.GetBytes (classId.size ()) == classId;
    const auto flags = reader.Get<std::uint32_t> ();
    reader.GetBytes (32); // attributes, times and size of the target
    CuLinkFile link;
    link.iconIndex = static_cast<std::int32_t> (reader.Get<std::uint32_t> ());
    link.showCommand = reader.Get<std::uint32_t> ();
    reader.GetBytes (12);
    if (flags & HasItemIds)
        reader.GetBytes (reader.Get<std::uint16_t> ());
    if (flags & HasLocation)
    {
        const std::string_view rest = bytes.substr (bytes.size () - reader.Left ());
        const auto size = CuByteReader (rest).Get<std::uint32_t> ();
        link.target = readLocation (reader.GetBytes (size));
    }
    const auto read = [&] (Flag flag)
    {
        if (!(flags & flag))
            return std::string ();
        const std::size_t length = reader.Get<std::uint16_t> ();
        return flags & IsWide ? platform::fromUtf16 (reader.GetWide (length))
                              : std::string (reader.GetBytes (length));
    };
    link.description = read (HasDescription);
    read (HasRelativePath);
    link.workDirectory = read (HasWorkDirectory);
    link.arguments = read (HasArguments);
    link.iconFile = read (HasIconFile);
    if (isLink && reader.Ok ())
        return link;
    platform::fail (invalidData);
    return std::nullopt;
}

std::string CuLinkFile::Bytes () const
{
    const std::pair<Flag, const std::string*> texts[] {{HasDescription, &description},
                                                       {HasWorkDirectory, &workDirectory},
                                                       {HasArguments, &arguments},
                                                       {HasIconFile, &iconFile}};
    std::uint32_t flags = IsWide | HasLocation;
    CuByteWriter end;
    for (const auto& [flag, text] : texts)
        if (!text->empty ())
        {
            const std::u16string wide = platform::toUtf16 (*text).substr (0, 0xFFFF);
            flags |= flag;
            end.Put (static_cast<std::uint16_t> (wide.size ()));
            end.PutWide (wide);
        }
    CuByteWriter link;
    link.Put (headerSize);
    link.PutBytes (classId);
    link.Put (flags);
    link.PutBytes (std::string (32, '\0'));
    link.Put (static_cast<std::uint32_t> (iconIndex));
    link.Put (showCommand);
    link.PutBytes (std::string (12, '\0'));
    link.PutBytes (makeLocation (target));
    link.PutBytes (end.Data ());
    link.Put (std::uint32_t (0));
    return std::move (link.Data ());
}
