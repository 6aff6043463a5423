// Packing: the blocks of an archive in their order. What is known only at the end, such as the sizes and the place of
// the directory, is written over placeholders then.
#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "archive/CuArcVersion.h"
#include "archive/CuWorkers.h"
#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "platform/files/files.h"
#include "platform/files/privacy.h"
#include "platform/signals.h"
#include "settings/CuSettings.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <limits>
#include <string>
#include <unordered_map>

namespace
{
using namespace CuArcFormat;

constexpr CuText InternalError {"Interner Fehler.", "Internal error."};
constexpr CuText AttributesFailed {"Fehler beim Auslesen der Dateiattribute von \"[*]\": [*]",
                                   "Couldn't read the attributes of file \"[*]\": [*]"};

// The header counts the bytes of its texts in 16 bits, and the record of a file those of its name.
constexpr std::size_t LongestText = 0xFFFF, LongestName = 0xFF00;

// Version 1 counts the chunks of a file in 16 bits.
constexpr std::uint64_t SmallFormatLimit = 0xFFFF * std::uint64_t {ChunkSize};

platform::FileTime localTimeOf (platform::FileTime utc) noexcept
{
    return platform::toLocalTime (utc).value_or (0);
}

// With its closing zero; a missing text has none.
std::string storedText (const std::string& text)
{
    return text.empty () ? text : text + '\0';
}

std::string withChecksum (CuByteWriter& bytes)
{
    bytes.Put (CuCrc32 (0, bytes.Data ()));
    return std::move (bytes.Data ());
}

class Creator
{
public:
    Creator (CuArcEntries& entries, const CuArc::CreateOptions& options, CuArcIO& io, int* failures)
        : entries_ (entries), options_ (options), io_ (io), failures_ (failures)
    {
        io_.SetVersion (!options.wide ? 1 : options.encipheredNames ? 3 : 2);
    }

    bool Run (std::string_view path);

private:
    struct Chunk
    {
        std::size_t length, packedLength;
        std::string stored;
    };

    bool WriteStart ();
    std::optional<CuArcIO::Placeholder> ReserveBlock (std::uint32_t tag, std::size_t length);
    bool IsNameFree (const CuArcEntry& entry) const;
    bool WriteFiles ();
    bool WriteFile (CuArcEntry& entry, std::uint16_t attributes, CuFileB& file);
    bool ReadFileInfo (CuArcEntry& entry, std::uint16_t& attributes, CuFileB& file);
    void KeepPrivate (const CuArcEntry& entry, const platform::File& file);
    bool WriteRecord (const CuArcEntry& entry, std::uint16_t attributes);
    bool WriteChunks (std::string_view data);
    bool WriteDirectory ();
    bool WriteTimes ();
    bool WriteHeader ();

    CuArcEntries& entries_;
    const CuArc::CreateOptions& options_;
    CuArcIO& io_;
    int* const failures_;

    const CuBlowFish cipher_ {CuBuiltinKey (CuKey::Archive)};
    std::vector<Chunk> chunks_; // written last
    CuWorkers workers_;
    std::vector<CuZipPacker> packers_ {workers_.Count ()};
    CuArcIO::Placeholder header_, directoryPointer_, times_;
    std::unordered_map<std::string, std::ptrdiff_t> open_; // to others, with so many of the directories above them
};

bool Creator::Run (std::string_view path)
{
    if (!io_.BeginWrite (path, options_.volumeSize) || !WriteStart ())
        return false;
    if (options_.directory)
    {
        const auto pointer = ReserveBlock (DirectoryPointerTag, DirectoryPointerSize + ChecksumSize);
        if (!pointer)
            return false;
        const auto times = ReserveBlock (TimesTag, TimesHeaderSize + ChecksumSize +
                                                       entries_.size () * TimesRecordSize + ChecksumSize);
        if (!times)
            return false;
        directoryPointer_ = *pointer;
        times_ = *times;
    }
    std::stable_sort (entries_.begin (), entries_.end (),
                      [] (const CuArcEntry& a, const CuArcEntry& b) { return CuStrICmp (a.name, b.name) < 0; });
    if (!io_.BeginBlock (FilesTag) || !WriteFiles () || !io_.EndBlock ())
        return false;
    if (options_.directory && !(WriteDirectory () && WriteTimes ()))
        return false;
    return io_.BeginBlock (EndTag) && io_.EndBlock () && WriteHeader () && io_.Complete ();
}

bool Creator::WriteStart ()
{
    CuByteWriter start;
    start.Put (Magic);
    start.Put (io_.Version ());
    if (!io_.Write (start.Data ()))
        return false;
    const auto header = io_.WritePlaceholder (HeaderSize + ChecksumSize);
    if (!header)
        return false;
    header_ = *header;

    const DosTime now = DosTimeOf (localTimeOf (platform::systemTime ()));
    CuArcCheckedOutput texts (io_);
    return texts.Write (storedText (options_.title)) && texts.Write (storedText (options_.comment)) &&
           texts.Put (now.date, now.time) && texts.End () && io_.HeaderWritten ();
}

std::optional<CuArcIO::Placeholder> Creator::ReserveBlock (std::uint32_t tag, std::size_t length)
{
    if (!io_.BeginBlock (tag))
        return std::nullopt;
    const auto place = io_.WritePlaceholder (length);
    return io_.EndBlock () ? place : std::nullopt;
}

// Of two files with the same name only one would come out again.
bool Creator::IsNameFree (const CuArcEntry& entry) const
{
    const CuArcEntry* const before = &entry == &entries_.front () ? nullptr : &entry - 1;
    return !before || before->name != entry.name || CuStrIEqual (before->source, entry.source) ||
           CuFail (13223,
                   {"Die Dateien \"[*]\" und \"[*]\" hätten im Archiv denselben Namen \"[*]\".",
                    "Files \"[*]\" and \"[*]\" would have the same name \"[*]\" in the archive."},
                   before->source, entry.source, entry.name);
}

bool Creator::WriteFiles ()
{
    for (CuArcEntry& entry : entries_)
    {
        CuFileB file;
        std::uint16_t attributes = 0;
        if (IsNameFree (entry) && ReadFileInfo (entry, attributes, file))
        {
            if (!WriteFile (entry, attributes, file))
                return false;
            entry.stored = true;
            continue;
        }
        if (!failures_)
            return false;
        ++*failures_;
        CuFail (0, {"Die Datei \"[*]\" wurde nicht gesichert.", "File \"[*]\" has not been saved."}, entry.source);
    }
    return true;
}

bool Creator::ReadFileInfo (CuArcEntry& entry, std::uint16_t& attributes, CuFileB& file)
{
    const auto path = CuPath::FullPath (entry.source, 13271);
    if (!path)
        return false;
    const auto found = platform::fileAttributes (*path);
    if (!found)
        return CuFail (13208, AttributesFailed, entry.source, CuSysError ("GetFileAttributesW"));
    attributes = *found & StoredAttributes;

    platform::File source (*path, {.share = platform::Share::Read, .waits = false});
    if (!source)
        return CuFail (13206, AttributesFailed, entry.source, CuSysError ("CreateFileW"));
    const auto times = source.times ();
    if (!times)
        return CuFail (13207, AttributesFailed, entry.source, CuSysError ("GetFileTime"));
    source.close ();

    const auto version = CuArc::GetFileVersion (entry.source);
    if (!file.Open ({.name = entry.source, .waits = false}))
        return false;
    KeepPrivate (entry, file.Handle ());
    const auto size = file.MeasureSize ();
    if (!size)
        return false;
    if (!options_.wide && *size >= SmallFormatLimit)
        return CuFail (13243,
                       {"Die Datei \"[*]\" ist zu groß und könnte unter DOS nicht mehr entpackt werden.",
                        "Cannot unpack file \"[*]\" under DOS because file size is too large."},
                       entry.source);
    entry.size = *size;
    entry.file = version;
    entry.file.written = localTimeOf (times->written);
    entry.created = localTimeOf (times->created);
    return true;
}

// Nobody may learn from the archive what he could not read himself, be it for the rights of a packed directory.
void Creator::KeepPrivate (const CuArcEntry& entry, const platform::File& file)
{
    const auto path = io_.IsPrivate () ? std::nullopt : file.finalPath ();
    if (!path)
        return;
    const auto source = CuPath::FullPathWide (entry.source);
    const bool isBehindLink = !source || !CuEndsWith (path->text, *source);
    bool isClosed = platform::isClosedToOthers (*path) || (isBehindLink && platform::isInClosedDirectory (*path));
    std::string directory = path->text.substr (0, path->text.rfind ('\\'));
    for (auto levels = std::ranges::count (entry.name, '\\') + 1; !isClosed && levels > 0; --levels)
    {
        std::ptrdiff_t& known = open_[directory];
        if (known >= levels)
            break;
        known = levels;
        isClosed = platform::isClosedToOthers ({directory, true});
        directory.resize (std::min (directory.rfind ('\\'), directory.size ()));
    }
    if (isClosed)
        io_.SetPrivate ();
}

bool Creator::WriteFile (CuArcEntry& entry, std::uint16_t attributes, CuFileB& file)
{
    entry.volume = io_.Volume ();
    entry.offset = io_.Position ();
    if (!WriteRecord (entry, attributes))
        return false;
    std::string data;
    for (std::uint64_t done = 0; done < entry.size; done += data.size ())
    {
        data.resize (std::min<std::uint64_t> (entry.size - done, ChunksAtOnce * ChunkSize));
        for (std::size_t i = 0; i < data.size (); i += ChunkSize)
            io_.OnProgress (entry.source, done + i, entry.size, std::min (data.size () - i, ChunkSize));
        if (platform::stopRequest ().isSet () || !file.Read (data.data (), data.size ()) || !WriteChunks (data))
            return false;
    }
    return true;
}

bool Creator::WriteRecord (const CuArcEntry& entry, std::uint16_t attributes)
{
    const std::string name = entry.name + '\0';
    if (name.size () > LongestName)
        return CuFail (13209, InternalError);
    const std::uint64_t chunks = ChunkCount (entry.size);
    const DosTime created = DosTimeOf (entry.created), written = DosTimeOf (entry.file.written);

    if (!options_.encipheredNames)
    {
        CuArcCheckedOutput record (io_);
        return record.Put (static_cast<std::uint16_t> (name.size ())) &&
               (io_.IsWide () ? record.Put (chunks) : record.Put (static_cast<std::uint16_t> (chunks))) &&
               record.Put (created.date, created.time, written.date, written.time, attributes) &&
               record.Write (name) && record.End ();
    }

    CuByteWriter plain;
    plain.Put (chunks);
    for (const std::uint16_t field : {created.date, created.time, written.date, written.time, attributes})
        plain.Put (field);
    plain.PutBytes (name);
    const std::string enciphered = cipher_.Pack (plain.Data (), CuEnvelope::With);
    CuArcCheckedOutput start (io_), record (io_);
    return start.Write (EntryMark) && start.Put (static_cast<std::uint16_t> (enciphered.size ())) && start.End () &&
           record.Write (enciphered) && record.End ();
}

bool Creator::WriteChunks (std::string_view data)
{
    chunks_.resize (ChunkCount (data.size ()));
    workers_.Start (chunks_.size (),
                    [&] (std::size_t worker, std::size_t i)
                    {
                        const std::string_view plain = data.substr (i * ChunkSize, ChunkSize);
                        const auto packed = packers_[worker].Pack (plain, plain.size () - 1).value_or (plain);
                        chunks_[i] = {plain.size (), packed.size (), cipher_.Pack (packed, CuEnvelope::Without)};
                    });
    workers_.Finish ();
    return std::ranges::all_of (chunks_,
                                [&] (const Chunk& chunk)
                                {
                                    CuArcCheckedOutput output (io_);
                                    return output.Put (static_cast<std::uint16_t> (chunk.length),
                                                       static_cast<std::uint16_t> (chunk.packedLength),
                                                       static_cast<std::uint16_t> (chunk.stored.size ())) &&
                                           output.Write (chunk.stored) && output.End ();
                                });
}

// The block itself, then the pointer to it in front of the files.
bool Creator::WriteDirectory ()
{
    CuByteWriter records;
    for (const CuArcEntry& entry : entries_)
    {
        if (!entry.stored)
            continue;
        records.PutText (entry.name);
        records.Put (entry.file.language);
        records.Put (entry.file.version);
        records.Put (entry.file.written);
        records.Put (entry.size);
        records.Put (entry.volume);
        records.Put (entry.offset);
        records.Put (static_cast<std::uint32_t> (entry.extra.size ()));
        records.PutBytes (entry.extra);
    }
    const std::string_view plain = records.Data ();
    const std::string_view packed =
        plain.empty () ? plain : packers_[0].Pack (plain, plain.size () - 1).value_or (plain);

    CuByteWriter pointer;
    pointer.Put (PartVersion);
    pointer.Put (io_.Volume ());
    pointer.Put (io_.Position ());
    if (!io_.BeginBlock (DirectoryTag))
        return false;
    CuArcCheckedOutput start (io_), content (io_);
    return start.Put (PartVersion, static_cast<std::uint32_t> (packed.size ()),
                      static_cast<std::uint32_t> (plain.size ())) &&
           start.End () && content.Write (packed) && content.End () && io_.EndBlock () &&
           io_.WriteAt (directoryPointer_, withChecksum (pointer));
}

// The times of the stored files in their order; the rest stays zero.
bool Creator::WriteTimes ()
{
    CuByteWriter start, records;
    start.Put (PartVersion);
    start.Put (static_cast<std::uint32_t> (entries_.size ()));
    for (const CuArcEntry& entry : entries_)
        if (entry.stored)
        {
            records.Put (entry.created);
            records.Put (entry.file.written);
        }
    records.Data ().resize (entries_.size () * TimesRecordSize);
    return io_.WriteAt (times_, withChecksum (start) + withChecksum (records));
}

// Last, since a reader refuses an archive whose first volume has another size than the header says.
bool Creator::WriteHeader ()
{
    Header header;
    header.firstVolumeSize = io_.FirstVolumeSize ();
    header.entryCount = static_cast<std::uint32_t> (
        std::count_if (entries_.begin (), entries_.end (), [] (const CuArcEntry& entry) { return entry.stored; }));
    header.titleLength = static_cast<std::uint32_t> (storedText (options_.title).size ());
    header.commentLength = static_cast<std::uint16_t> (storedText (options_.comment).size ());
    header.flags = (options_.notUnpackable ? NotUnpackable : 0) | (options_.directory ? WithDirectory : 0) |
                   (io_.Volume () > 0 ? Split : 0);
    header.type = options_.type;
    header.volumeCount = io_.Volume () + 1;
    CuByteWriter bytes;
    bytes.PutBytes (cipher_.Pack (HeaderBytes (header, io_.Version ()), CuEnvelope::Without));
    return io_.WriteAt (header_, withChecksum (bytes));
}
}

bool CuArc::IsReplaced (std::string_view file, std::string_view archive, bool isSplit)
{
    const auto [directory, first] = CuStuff::SplitDirFile (DefaultExtension (archive));
    const std::string name = CuStuff::SplitDirFile (file).file;
    const std::string_view start = std::string_view (first).substr (0, first.rfind ('.') + 1);
    const auto isNumber = [] (std::string_view text)
    { return text.size () >= 3 && std::ranges::all_of (text, CuIsDigit); };
    const bool isVolume =
        isSplit && CuStartsWith (name, start) && isNumber (std::string_view (name).substr (start.size ()));
    return (isVolume || CuStrIEqual (name, first)) && platform::isSameFile ({std::string (file)}, {directory + name});
}

bool CuArc::Create (std::string_view path, CuArcEntries& entries, const CreateOptions& options, CuArcIO* io,
                    int* failures)
{
    const bool smallOnly = !options.wide && (options.directory || options.encipheredNames);
    if (smallOnly || options.title.size () >= LongestText || options.comment.size () >= LongestText)
        return CuFail (13245, {"Ungültige Funktionsparameter.", "Invalid function parameters."});
    const auto replaced = std::ranges::find_if (entries, [&] (const CuArcEntry& entry)
                                                { return IsReplaced (entry.source, path, options.volumeSize != 0); });
    if (replaced != entries.end ())
        return CuFail (13224,
                       {"Die Datei \"[*]\" kann nicht in ein Archiv gepackt werden, das sie ersetzt.",
                        "File \"[*]\" cannot be packed into an archive that replaces it."},
                       replaced->source);
    CuArcIO plain;
    CuArcIO& used = io ? *io : plain;
    if (Creator (entries, options, used, failures).Run (path))
        return true;
    used.Discard ();
    return false;
}
