#include "files/CuProgramFile.h"

#include "base/CuBytes.h"

#include <algorithm>

namespace
{
constexpr std::uint16_t ProgramMagic = 0x5A4D; // "MZ"
constexpr std::uint32_t HeaderMagic = 0x4550;  // "PE"
constexpr std::uint16_t WideHeader = 0x20B;
constexpr std::uint32_t Subdirectory = 0x80000000;
constexpr std::uint32_t IconKind = 3, IconGroupKind = 14;
}

CuProgramFile::CuProgramFile (const platform::Path& path) : file_ (path, {.waits = false})
{
    if (!file_ || !ReadSections ())
        resources_ = 0;
}

std::string CuProgramFile::Resource (std::uint32_t kind, std::size_t longest, std::size_t place)
{
    return Find (kind, {std::nullopt, place}, longest);
}

std::string CuProgramFile::ResourceWithId (std::uint32_t kind, std::uint32_t id, std::size_t longest)
{
    return Find (kind, {id}, longest);
}

std::string CuProgramFile::Find (std::uint32_t kind, const Choice& which, std::size_t longest)
{
    if (resources_ == 0)
        return {};
    std::uint32_t entry = Subdirectory;
    for (const Choice& choice : {Choice {kind}, which, Choice {}}) // kind, name, language
    {
        const auto next = entry & Subdirectory ? FindEntry (entry & ~Subdirectory, choice) : std::nullopt;
        if (!next)
            return {};
        entry = *next;
    }
    const std::string data = ReadMapped (resources_ + entry, 8);
    CuByteReader reader (data);
    const auto address = reader.Get<std::uint32_t> (), size = reader.Get<std::uint32_t> ();
    return ReadMapped (address, std::min<std::size_t> (size, longest));
}

// The pictures of an icon are resources of their own; the group names them by id, where a file has their places.
std::string CuProgramFile::Icon (std::size_t place)
{
    constexpr std::size_t longestGroup = 0xFFFF, longestPicture = 0x200000, headerSize = 6, entrySize = 16;
    const std::string group = Resource (IconGroupKind, longestGroup, place);
    CuByteReader reader (group);
    reader.GetBytes (4);
    const std::size_t count = reader.Get<std::uint16_t> ();

    struct Picture
    {
        std::string description, data;
    };
    std::vector<Picture> pictures;
    for (std::size_t i = 0; i < count; ++i)
    {
        Picture picture {std::string (reader.GetBytes (8)), {}};
        reader.GetBytes (4);
        const std::uint32_t id = reader.Get<std::uint16_t> ();
        if (!reader.Ok ())
            break;
        picture.data = ResourceWithId (IconKind, id, longestPicture);
        if (!picture.data.empty ())
            pictures.push_back (std::move (picture));
    }
    if (pictures.empty ())
        return {};

    CuByteWriter file;
    file.Put<std::uint16_t> (0);
    file.Put<std::uint16_t> (1);
    file.Put (static_cast<std::uint16_t> (pictures.size ()));
    std::size_t offset = headerSize + pictures.size () * entrySize;
    for (const Picture& picture : pictures)
    {
        file.PutBytes (picture.description);
        file.Put (static_cast<std::uint32_t> (picture.data.size ()));
        file.Put (static_cast<std::uint32_t> (offset));
        offset += picture.data.size ();
    }
    for (const Picture& picture : pictures)
        file.PutBytes (picture.data);
    return std::move (file.Data ());
}

std::string CuProgramFile::Read (std::uint64_t offset, std::size_t count)
{
    std::string bytes (count, '\0');
    if (!file_.seek (static_cast<std::int64_t> (offset)))
        return {};
    bytes.resize (file_.read (bytes.data (), count).value_or (0));
    return bytes;
}

// By the address that it has in memory.
std::string CuProgramFile::ReadMapped (std::uint32_t address, std::size_t count)
{
    const auto section =
        std::find_if (sections_.begin (), sections_.end (),
                      [&] (const Section& section) { return address - section.address < section.size; });
    if (section == sections_.end ())
        return {};
    const std::uint32_t inside = address - section->address;
    return Read (std::uint64_t {section->offset} + inside, std::min<std::size_t> (count, section->size - inside));
}

bool CuProgramFile::ReadSections ()
{
    const std::string start = Read (0, 64);
    CuByteReader first (start);
    if (first.Get<std::uint16_t> () != ProgramMagic)
        return false;
    first.GetBytes (58);
    const std::uint64_t header = first.Get<std::uint32_t> ();

    const std::string fixed = Read (header, 24);
    CuByteReader reader (fixed);
    if (reader.Get<std::uint32_t> () != HeaderMagic)
        return false;
    reader.GetBytes (2);
    const std::size_t sectionCount = reader.Get<std::uint16_t> ();
    reader.GetBytes (12);
    const std::size_t optionalSize = reader.Get<std::uint16_t> ();

    const std::string rest = Read (header + 24, optionalSize + sectionCount * 40);
    CuByteReader optional (rest);
    const bool wide = optional.Get<std::uint16_t> () == WideHeader;
    optional.GetBytes (wide ? 126 : 110); // the resources are the third of the directories
    resources_ = optional.Get<std::uint32_t> ();

    CuByteReader table (rest);
    table.GetBytes (optionalSize);
    for (std::size_t i = 0; i < sectionCount && table.Ok (); ++i)
    {
        table.GetBytes (12);
        Section section {};
        section.address = table.Get<std::uint32_t> ();
        section.size = table.Get<std::uint32_t> ();
        section.offset = table.Get<std::uint32_t> ();
        table.GetBytes (16);
        sections_.push_back (section);
    }
    return optional.Ok () && table.Ok () && resources_ != 0;
}

std::optional<std::uint32_t> CuProgramFile::FindEntry (std::uint32_t directory, const Choice& choice)
{
    const std::string header = ReadMapped (resources_ + directory, 16);
    CuByteReader counts (header);
    counts.GetBytes (12);
    const std::size_t named = counts.Get<std::uint16_t> ();
    const std::size_t count = named + counts.Get<std::uint16_t> ();
    const std::string entries = ReadMapped (resources_ + directory + 16, count * 8);
    CuByteReader reader (entries);
    for (std::size_t place = 0; reader.Ok (); ++place)
    {
        const auto id = reader.Get<std::uint32_t> (), target = reader.Get<std::uint32_t> ();
        if (reader.Ok () && (choice.id ? id == *choice.id : place == choice.place))
            return target;
    }
    return std::nullopt;
}
