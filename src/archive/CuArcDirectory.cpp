// The directory of an archive: what is in it, without reading through the files.
#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "archive/CuZip.h"
#include "base/CuFail.h"

#include <utility>

namespace
{
using namespace CuArcFormat;

constexpr CuText NoDirectory {"Die Archivdatei \"[*]\" enthält keine Verzeichnis-Informationen.",
                              "The archive file \"[*]\" does not contain directory information."};

// Extract drives this object, which picks out the directory and stops before the files. Either the
// directory's block comes by itself, or a pointer moves the position so that it is the next block.
class ReadDirIO : public CuArcIO
{
public:
    explicit ReadDirIO (bool refuseUnpackable) : refuseUnpackable_ (refuseUnpackable) {}

    bool OnHeader (const Header& header) override
    {
        // The base class judges a copy of the header. If archives that forbid unpacking may be
        // listed, the flag is cleared there, and the base class does not see it.
        Header seen = header;
        if (!refuseUnpackable_)
            seen.flags &= ~NotUnpackable;
        // The directory's block does not tell how many entries it has, so the number is kept until
        // OnBlock needs it.
        entryCount_ = header.entryCount;
        return CuArcIO::OnHeader (seen) &&
               (header.flags & WithDirectory || CuFail (13246, NoDirectory, CurrentName ()));
    }

    Next OnBlock (std::uint32_t tag, std::uint64_t length) override
    {
        switch (tag)
        {
        case DirectoryPointerTag:
            // Only once: a damaged pointer may lead back to itself.
            if (std::exchange (pointerSeen_, true))
                break;
            // The result is not asked for, as an open file decides whether to go on. The next
            // block is then read from wherever the position stands.
            CuArc::ReadDirectoryPointer (*this);
            return IsOpen () ? Next::GoOn : Next::Fail; // the volume that it leads to may be missing
        case DirectoryTag:
            entries = CuArc::ReadDirectory (*this, entryCount_);
            return entries ? Next::Stop : Next::Fail;
        // The files have been reached without a directory. Stopping here leaves `entries` empty,
        // which ReadDirectoryFile reports.
        case FilesTag: return Next::Stop;
        }
        return CuArcIO::OnBlock (tag, length);
    }

    std::optional<CuArcEntries> entries;

private:
    const bool refuseUnpackable_;
    std::uint32_t entryCount_ = 0;
    bool pointerSeen_ = false;
};
}

bool CuArc::ReadDirectoryPointer (CuArcIO& io)
{
    CuArcCheckedInput input (io);
    std::uint16_t version = 0, volume = 0;
    std::uint64_t position = 0;
    // The order of the conditions matters: the position is used only after the end of the input
    // and the version have been accepted.
    return input.Get (version, volume, position) && input.End (13247) &&
           io.CheckVersion (version, PartVersion, PartVersion, 13248) && io.SeekTo (volume, position);
}

std::optional<CuArcEntries> CuArc::ReadDirectory (CuArcIO& io, std::uint32_t count)
{
    CuArcCheckedInput start (io);
    std::uint16_t version = 0;
    std::uint32_t packedLength = 0, unpackedLength = 0;
    if (!start.Get (version, packedLength, unpackedLength) || !start.End (13252) ||
        !io.CheckVersion (version, PartVersion, PartVersion, 13249))
        return std::nullopt;
    const auto packed = CuArcReadChecked (io, packedLength, 13251);
    if (!packed)
        return std::nullopt;
    CuZipUnpacker unpacker;
    // Equal lengths mark a directory that was stored without compression. `bytes` is only a view,
    // so `packed` and the unpacker have to live until the reader is done.
    const auto bytes = packedLength == unpackedLength ? std::optional<std::string_view> (*packed)
                                                      : unpacker.Unpack (*packed, unpackedLength);
    CuByteReader reader (bytes.value_or (""));
    CuArcEntries entries;
    // The count comes from the header and may be wrong. Reading also ends at the first value that
    // is not there, so a count that is too large cannot add entries without end. A count of 0
    // gives an empty list, which is a valid result.
    while (bytes && reader.Ok () && entries.size () < count)
    {
        CuArcEntry& entry = entries.emplace_back ();
        entry.name = ReadName (reader, io.Version ());
        entry.file.language = reader.Get<std::uint16_t> ();
        entry.file.version = reader.Get<std::uint64_t> ();
        entry.file.written = reader.Get<std::uint64_t> ();
        entry.size = reader.Get<std::uint64_t> ();
        entry.volume = reader.Get<std::uint16_t> ();
        entry.offset = reader.Get<std::uint64_t> ();
        // Only the lower 16 bits of the length count: 0x00010005 means 5 bytes.
        entry.extra = reader.GetBytes (reader.Get<std::uint32_t> () & 0xFFFF);
    }
    // An entry that was only partly read is in the list by now, so after a failed read the whole
    // list is given up.
    if (bytes && reader.Ok ())
        return entries;
    io.ReportCorrupt (13250);
    return std::nullopt;
}

std::optional<CuArcEntries> CuArc::ReadDirectoryFile (std::string_view path, bool refuseUnpackable)
{
    ReadDirIO io (refuseUnpackable);
    // "|" cannot be part of a file name on Windows. It only fills the parameter, since OnBlock
    // stops before any file would be written.
    if (!Extract (path, "|", &io))
        return std::nullopt;
    if (!io.entries)
        CuFail (13253, NoDirectory, path);
    // A member of a local object is not moved by a plain return; without std::move the whole list
    // would be copied.
    return std::move (io.entries);
}
