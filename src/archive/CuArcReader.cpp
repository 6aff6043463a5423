// Unpacking: one walk through the blocks of an archive, which writes its files on the way.
//
// An archive may come from anybody. Its checksums find damage, not intent: so every length is held against what the
// format allows, and every file must end up below the target directory.
#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "archive/CuArcTwins.h"
#include "archive/CuWorkers.h"
#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuDelayCallback.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuDriveAttributes.h"
#include "files/CuFileInfo.h"
#include "files/CuFileMask.h"
#include "files/CuFileTarget.h"
#include "files/CuPath.h"
#include "files/CuPathBelow.h"
#include "platform/files/files.h"
#include "platform/files/newTree.h"
#include "platform/files/pinned.h"
#include "platform/signals.h"
#include "settings/CuSettings.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
using namespace CuArcFormat;

constexpr CuText AttributesFailed {"Fehler beim Setzen der Dateiattribute von \"[*]\": [*]",
                                   "Couldn't set the attributes of file \"[*]\": [*]"};

struct ExactTimes
{
    platform::FileTime created, written;
};

// 0 is no time, and stays so.
platform::FileTime systemTimeOf (platform::FileTime local) noexcept
{
    return local == 0 ? 0 : platform::toSystemTime (local).value_or (0);
}

// The exact times, where there are any, else those of the record, which are even seconds.
platform::FileTimes timesOf (const EntryRecord& record, const ExactTimes* exact) noexcept
{
    const ExactTimes local = exact ? *exact : ExactTimes {FileTimeOf (record.created), FileTimeOf (record.written)};
    return {.created = systemTimeOf (local.created), .written = systemTimeOf (local.written)};
}

std::uint32_t attributesOf (const EntryRecord& record) noexcept
{
    const std::uint32_t attributes = record.attributes & StoredAttributes;
    return attributes ? attributes : platform::attribute::normal;
}

// A read-only file, perhaps of an earlier unpacking, is replaced.
void clearReadOnly (std::string_view path)
{
    const CuMsgSuppress quiet;
    if (CuDrive::FileExists (path))
        CuDrive::ClearReadOnly (path);
}

class Extractor
{
public:
    Extractor (std::string_view directory, CuArcIO& io, int* failures, CuArcEntries* selection,
               CuDelayCallback* progress)
        : directory_ (directory), io_ (io), failures_ (failures), selection_ (selection), progress_ (progress)
    {
    }

    ~Extractor () { io_.SetTree (nullptr); }
    Extractor (const Extractor&) = delete;
    Extractor& operator= (const Extractor&) = delete;

    bool Run (std::string_view path) { return io_.BeginRead (path) && ReadStart () && ReadBlocks (); }

private:
    bool ReadStart ();
    bool ReadHeaderTexts (const Header& header);
    bool ReadBlocks ();
    bool ReadTimes ();
    bool ExtractAll ();
    bool ExtractSelected ();

    struct Chunk
    {
        std::uint16_t length = 0, packedLength = 0;
        std::string data; // as stored, then unpacked
        int damage = 0;   // the number to report it under
    };

    struct Progress
    {
        const std::string& path;
        std::uint64_t done, total;
    };

    bool ExtractEntry (CuArcEntry* selected, const ExactTimes* times);
    std::optional<EntryRecord> ReadEntryRecord ();
    std::optional<EntryRecord> ReadPlainRecord ();
    std::optional<EntryRecord> ReadEncipheredRecord ();
    bool OpenTarget (const std::string& path, CuFileTarget& file);
    bool Pin ();
    bool SkipData (std::uint64_t chunkCount);
    bool CopyData (std::uint64_t chunkCount, CuFileB& file, Progress& progress, bool& written);
    bool ReadChunk (Chunk& chunk);
    bool StartChunks (std::uint64_t count);
    bool FinishChunks ();
    void UnpackChunk (CuZipUnpacker& unpacker, Chunk& chunk) const;
    void Collect (const std::vector<Chunk>& chunks, Progress& progress);
    bool IsProgram () const { return output_.starts_with ("#!") || output_.starts_with ("\177ELF"); }
    bool WriteStart (CuFileB& file);
    bool FinishTarget (const std::string& path, platform::File file, const EntryRecord& record,
                       const platform::FileTimes& times);

    // A file could not be written: it is counted, or the work ends here, as it does where no other could be.
    bool CountFailure ()
    {
        if (!failures_ || hasNoTarget_)
            return false;
        ++*failures_;
        return true;
    }

    const std::string directory_;
    CuArcIO& io_;
    int* const failures_;
    CuArcEntries* const selection_;
    CuDelayCallback* const progress_;

    const CuBlowFish cipher_ {CuBuiltinKey (CuKey::Archive)};
    std::vector<Chunk> chunks_; // read last
    CuWorkers workers_;
    std::vector<CuZipUnpacker> unpackers_ {workers_.Count ()};
    std::string output_;
    std::uint32_t entryCount_ = 0;
    std::vector<ExactTimes> times_;
    CuArcTwins twins_ {directory_};
    std::optional<platform::PinnedDirectory> pinned_;
    std::optional<platform::NewTree> tree_;
    bool hasNoTarget_ = false; // the directory cannot be made or reached
    bool isFull_ = false;      // the disk, for the last file
};

bool Extractor::ReadStart ()
{
    CuArcCheckedInput start (io_);
    std::uint32_t magic = 0, version = 0;
    if (!start.Get (magic, version))
        return false;
    if (magic != Magic)
        return io_.ReportCorrupt (13212);
    if (!CuStuff::CheckFileVersion (io_.CurrentName (), version, 1, LastVersion, 13273))
        return false;
    io_.SetVersion (version);

    const auto enciphered = CuArcReadChecked (io_, HeaderSize, 13211);
    if (!enciphered)
        return false;
    const auto plain = cipher_.Unpack (*enciphered, CuEnvelope::Without);
    if (!plain)
        return io_.ReportCorrupt (13213);
    const Header header = ReadHeader (*plain, version);
    if (header.firstVolumeSize != io_.VolumeSize ())
        return io_.ReportCorrupt (13214);
    entryCount_ = header.entryCount;
    return ReadHeaderTexts (header);
}

bool Extractor::ReadHeaderTexts (const Header& header)
{
    CuArcCheckedInput texts (io_);
    const auto readText = [&] (std::size_t length, std::string& text)
    {
        const auto bytes = texts.Read (length);
        if (!bytes)
            return false;
        CuByteReader reader (*bytes);
        text = ReadText (reader, io_.Version ());
        return true;
    };
    CuArcIO::Header seen;
    if (!readText (header.titleLength, seen.title) || !readText (header.commentLength, seen.comment) ||
        !texts.Get (seen.created.date, seen.created.time))
        return false;
    seen.type = header.type;
    seen.flags = header.flags;
    seen.entryCount = header.entryCount;
    return io_.OnHeader (seen) && texts.End (13216);
}

bool Extractor::ReadBlocks ()
{
    for (;;)
    {
        CuArcCheckedInput start (io_);
        std::uint32_t tag = 0, shortLength = 0;
        std::uint64_t length = 0;
        if (!start.Get (tag) || !(io_.IsWide () ? start.Get (length) : start.Get (shortLength)) || !start.End (13217))
            return false;
        if (tag == EndTag)
            return true;
        if (tag == TimesTag)
        {
            if (!ReadTimes ())
                return false;
            continue;
        }
        switch (io_.OnBlock (tag, length + shortLength))
        {
        case CuArcIO::Next::Fail: return false;
        case CuArcIO::Next::Stop: return true;
        case CuArcIO::Next::GoOn: break;
        case CuArcIO::Next::ExtractFiles:
            if (selection_)
                return ExtractSelected ();
            if (!ExtractAll ())
                return false;
        }
    }
}

bool Extractor::ReadTimes ()
{
    CuArcCheckedInput start (io_);
    std::uint16_t version = 0;
    std::uint32_t count = 0;
    if (!start.Get (version, count) || !start.End (13275) ||
        !io_.CheckVersion (version, PartVersion, PartVersion, 13275))
        return false;
    const auto records = CuArcReadChecked (io_, std::size_t {count} * TimesRecordSize, 13276);
    if (!records)
        return false;
    times_.resize (std::min (count, entryCount_));
    CuByteReader reader (*records);
    for (ExactTimes& times : times_)
    {
        times.created = reader.Get<std::uint64_t> ();
        times.written = reader.Get<std::uint64_t> ();
    }
    return true;
}

bool Extractor::ExtractAll ()
{
    if (progress_)
        progress_->SetTotal (entryCount_);
    for (std::uint32_t i = 0; i < entryCount_; ++i)
        if (!ExtractEntry (nullptr, i < times_.size () ? &times_[i] : nullptr))
            return false;
    return true;
}

bool Extractor::ExtractSelected ()
{
    const auto isSelected = [] (const CuArcEntry& entry) { return entry.selected; };
    if (progress_)
        progress_->SetTotal (std::count_if (selection_->begin (), selection_->end (), isSelected));
    constexpr int mostInRow = 20; // are told one by one: those behind them have the same cause
    int inRow = 0;
    std::pair end (io_.Volume (), io_.Position ());
    for (CuArcEntry& entry : *selection_)
    {
        if (!entry.selected)
            continue;
        // Entries stand one behind the other. A directory that leads to the same data again and again would have a
        // small archive fill the disk.
        if (std::pair (entry.volume, entry.offset) < end)
            return io_.ReportCorrupt (13250);
        const int before = failures_ ? *failures_ : 0;
        std::optional<CuMsgSuppress> quiet;
        if (inRow >= mostInRow)
            quiet.emplace ();
        isFull_ = false;
        const bool isRead = io_.SeekTo (entry.volume, entry.offset) && ExtractEntry (&entry, nullptr);
        end = isRead ? std::pair (io_.Volume (), io_.Position ()) : std::pair (entry.volume, entry.offset + 1);
        if (!isRead && (platform::stopRequest ().isSet () || !CountFailure ()))
            return false;
        if (!isRead) // what is damaged here says nothing about the next one
            CuFail (0, {"Die Datei \"[*]\" wurde nicht entpackt.", "File \"[*]\" was not unpacked."}, entry.name);
        if (!failures_ || *failures_ == before)
            inRow = 0;
        else if (++inRow == mostInRow)
            CuFail (0, {"Weitere Dateien wurden nicht entpackt.", "Further files were not unpacked."});
        if (isFull_ && inRow >= mostInRow)
            return false;
    }
    return true;
}

std::optional<EntryRecord> Extractor::ReadEntryRecord ()
{
    return io_.Version () < 3 ? ReadPlainRecord () : ReadEncipheredRecord ();
}

std::optional<EntryRecord> Extractor::ReadPlainRecord ()
{
    CuArcCheckedInput input (io_);
    EntryRecord record;
    std::uint16_t nameLength = 0, shortCount = 0;
    if (!input.Get (nameLength) || !(io_.IsWide () ? input.Get (record.chunkCount) : input.Get (shortCount)) ||
        !input.Get (record.created.date, record.created.time, record.written.date, record.written.time,
                    record.attributes))
        return std::nullopt;
    record.chunkCount += shortCount;
    const auto bytes = input.Read (nameLength);
    if (!bytes)
        return std::nullopt;
    CuByteReader reader (*bytes);
    record.name = reader.GetText ();
    if (!input.End (13218))
        return std::nullopt;
    if (!reader.Ok ())
    {
        io_.ReportCorrupt (13218);
        return std::nullopt;
    }
    return record;
}

std::optional<EntryRecord> Extractor::ReadEncipheredRecord ()
{
    CuArcCheckedInput start (io_);
    std::uint16_t length = 0;
    if (!start.Read (EntryMark.size ()) || !start.Get (length) || !start.End (13258))
        return std::nullopt;
    const auto enciphered = CuArcReadChecked (io_, length, 13259);
    if (!enciphered)
        return std::nullopt;
    const auto plain = cipher_.Unpack (*enciphered, CuEnvelope::With);
    CuByteReader reader (plain ? std::string_view (*plain) : std::string_view ());
    EntryRecord record;
    record.chunkCount = reader.Get<std::uint64_t> ();
    for (std::uint16_t* field :
         {&record.created.date, &record.created.time, &record.written.date, &record.written.time, &record.attributes})
        *field = reader.Get<std::uint16_t> ();
    record.name = ReadName (reader, io_.Version ());
    if (reader.Ok ())
        return record;
    io_.ReportCorrupt (13260);
    return std::nullopt;
}

bool Extractor::OpenTarget (const std::string& path, CuFileTarget& file)
{
    if (!CuPath::LiesBelow (path, directory_))
        return CuFail (13222,
                       {"Die Datei \"[*]\" liegt nicht im Zielverzeichnis \"[*]\".",
                        "File \"[*]\" does not lie within the target directory \"[*]\"."},
                       path, directory_);
    if (!Pin ())
        return false;
    clearReadOnly (path);
    return file.Open (path, !CuPathExists (path), io_.IsPrivate (), false);
}

// From the first file on, nobody can lead the rest out of the target directory.
bool Extractor::Pin ()
{
    if (pinned_)
        return true;
    hasNoTarget_ = true;
    const std::string directory = directory_.empty () ? "." : directory_;
    const auto full = CuDrive::CreateDirectory (directory) ? CuPath::FullPath (directory, 13268) : std::nullopt;
    if (!full)
        return false;
    pinned_.emplace (*full);
    if (!*pinned_)
        return CuFail (13268, "[*]", CuSysError ());
    hasNoTarget_ = false;
    tree_.emplace (*full);
    io_.SetTree (&*tree_);
    return true;
}

bool Extractor::ExtractEntry (CuArcEntry* selected, const ExactTimes* times)
{
    if (platform::stopRequest ().isSet ())
        return false;
    const auto record = ReadEntryRecord ();
    if (!record)
        return false;
    if (progress_)
        progress_->Progress (1, record->name);

    std::string path = CuFormat ("[*][*]", directory_, CuPathPiece {record->name});
    if (!selected) // else the caller has seen all names, and has done so before the first file
        twins_.KeepApart (path);
    const bool isMapped = io_.MapTarget (record->name, path, selected);
    if (!isMapped && !CountFailure ())
        return false;
    if (!isMapped || path.empty ())
        return selected || SkipData (record->chunkCount); // the next selected one is found by its place

    const platform::FileTimes fileTimes = timesOf (*record, times);
    Progress progress {path, 0, selected ? selected->size : record->chunkCount * ChunkSize};
    const bool isSmall = tree_ && record->chunkCount <= ChunksAtOnce;
    const auto full = isSmall ? CuPath::FullPath (path) : std::nullopt;
    const bool isRead = full.has_value (); // at once, as most are
    if (isRead)
    {
        if (!StartChunks (record->chunkCount) || !FinishChunks ())
            return false;
        Collect (chunks_, progress);
    }
    if (!isRead || !tree_->add (*full, output_,
                                {.times = fileTimes,
                                 .attributes = attributesOf (*record),
                                 .isPrivate = io_.IsPrivate (),
                                 .isProgram = IsProgram ()}))
    {
        CuFileTarget file;
        if (!OpenTarget (path, file))
            return CountFailure () && (selected || isRead || SkipData (record->chunkCount));
        bool written = !isRead || WriteStart (file.File ());
        if (!isRead && !CopyData (record->chunkCount, file.File (), progress, written))
            return false;
        if (!written || !file.Complete () || !FinishTarget (path, file.Completed (), *record, fileTimes))
        {
            isFull_ = platform::lastError () == platform::error::diskFull;
            return CountFailure ();
        }
    }
    if (!io_.TargetWritten (path))
        return CountFailure ();
    if (selected)
        selected->extracted = true;
    return true;
}

bool Extractor::SkipData (std::uint64_t chunkCount)
{
    Chunk chunk;
    for (std::uint64_t i = 0; i < chunkCount; ++i)
        if (!ReadChunk (chunk))
            return false;
    return true;
}

// While some chunks are unpacked, those before them are written. When that fails, the rest is passed.
bool Extractor::CopyData (std::uint64_t chunkCount, CuFileB& file, Progress& progress, bool& written)
{
    std::vector<Chunk> ready;
    while (chunkCount > 0 || !ready.empty ())
    {
        const std::uint64_t count = std::min<std::uint64_t> (chunkCount, ChunksAtOnce);
        chunkCount -= count;
        if (!StartChunks (count))
            return false;
        if (written && !ready.empty ())
        {
            const bool isStart = progress.done == 0;
            Collect (ready, progress);
            written = isStart ? WriteStart (file) : file.Write (output_);
        }
        if (!FinishChunks ())
            return false;
        std::swap (ready, chunks_);
    }
    return true;
}

bool Extractor::StartChunks (std::uint64_t count)
{
    chunks_.resize (count);
    for (Chunk& chunk : chunks_)
        if (!ReadChunk (chunk))
            return false;
    workers_.Start (chunks_.size (),
                    [this] (std::size_t worker, std::size_t i) { UnpackChunk (unpackers_[worker], chunks_[i]); });
    return true;
}

bool Extractor::FinishChunks ()
{
    workers_.Finish ();
    const auto damaged = std::ranges::find_if (chunks_, [] (const Chunk& chunk) { return chunk.damage != 0; });
    return damaged == chunks_.end () || io_.ReportCorrupt (damaged->damage);
}

bool Extractor::ReadChunk (Chunk& chunk)
{
    CuArcCheckedInput input (io_);
    std::uint16_t storedLength = 0;
    if (!input.Get (chunk.length, chunk.packedLength, storedLength))
        return false;
    if (chunk.length > ChunkSize || storedLength > ChunkSize || chunk.packedLength > storedLength)
        return io_.ReportCorrupt (13219);
    const auto stored = input.Read (storedLength);
    if (!stored)
        return false;
    chunk.data = *stored;
    return input.End (13219);
}

void Extractor::UnpackChunk (CuZipUnpacker& unpacker, Chunk& chunk) const
{
    auto plain = cipher_.Unpack (chunk.data, CuEnvelope::Without);
    chunk.damage = plain ? 0 : 13220;
    if (!plain)
        return;
    plain->resize (chunk.packedLength);
    if (chunk.packedLength == chunk.length)
    {
        chunk.data = std::move (*plain);
        return;
    }
    const auto unpacked = unpacker.Unpack (*plain, chunk.length);
    chunk.data = unpacked.value_or ("");
    chunk.damage = unpacked ? 0 : 13221;
}

void Extractor::Collect (const std::vector<Chunk>& chunks, Progress& progress)
{
    output_.clear ();
    for (const Chunk& chunk : chunks)
    {
        progress.done += chunk.length;
        io_.OnProgress (progress.path, progress.done, progress.total, chunk.length);
        output_ += chunk.data;
    }
}

// Archives do not tell which files can be started, but those files do.
bool Extractor::WriteStart (CuFileB& file)
{
    if (IsProgram ())
        file.Handle ().letRun ();
    return file.Write (output_);
}

bool Extractor::FinishTarget (const std::string& path, platform::File file, const EntryRecord& record,
                              const platform::FileTimes& times)
{
    const auto full = CuPath::FullPath (path, 13268);
    if (!full)
        return false;
    if (!file)
        file = CuStuff::CreateFileRetry (*full, {.access = platform::Access::ReadWrite});
    if (!file)
        return CuFail (13233, AttributesFailed, path, CuSysError ("CreateFileW"));
    if (!file.setTimes (times) && !CuDrive::CopyDoesWithout ())
        return CuFail (13234, AttributesFailed, path, CuSysError ("SetFileTime"));
    file.close ();
    return platform::setFileAttributes (*full, attributesOf (record)) || CuDrive::CopyDoesWithout () ||
           CuFail (13235, AttributesFailed, path, CuSysError ("SetFileAttributesW"));
}
}

std::string CuArc::DefaultExtension (std::string_view path)
{
    return CuHasWildcards (path) ? std::string (path) : CuStuff::SetExtension (path, "QVK", false);
}

bool CuArc::IsArchive (std::string_view path)
{
    const CuMsgSuppress quiet;
    if (CuDrive::InfoOf (path).isStream)
        return false; // what is read from a pipe has gone for whoever reads it next
    CuFileB file;
    std::string start (8, '\0');
    if (!file.Open (path, CuFileBOpenArgs::Read) || !file.Read (start.data (), start.size ()))
        return false;
    CuByteReader reader (start);
    const auto magic = reader.Get<std::uint32_t> (), version = reader.Get<std::uint32_t> ();
    return magic == Magic && version >= 1 && version <= LastVersion;
}

bool CuArc::Extract (std::string_view path, std::string_view directory, CuArcIO* io, int* failures,
                     CuArcEntries* selection, CuDelayCallback* progress)
{
    if (progress)
        progress->SetText ({"Datei \"[*]\" wird gelesen", "Reading file \"[*]\""}, path);
    CuArcIO plain;
    CuArcIO& used = io ? *io : plain;
    const bool extracted = Extractor (directory, used, failures, selection, progress).Run (DefaultExtension (path));
    used.Close ();
    if (progress)
        progress->SetText ("");
    return extracted;
}
