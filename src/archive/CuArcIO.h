// Reads and writes the bytes of an archive, which may lie in several volumes: name.qvk, name.001, name.002 and so on.
//
// A volume ends only between two pieces that were written in one call, so a reader moves on exactly when it has read a
// volume to its end. Whoever packs or unpacks passes an object of this class, or of one derived from it: the virtual
// operations let him take part.
#pragma once

#include "archive/CuArcFormat.h"
#include "base/CuText.h"
#include "files/CuFileTarget.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct CuArcEntry;

namespace platform
{
class NewTree;
}

class CuArcIO
{
public:
    struct Header
    {
        std::string title, comment;
        std::uint16_t type = 0; // as its creator chose
        std::uint16_t flags = 0;
        CuArcFormat::DosTime created;
        std::uint32_t entryCount = 0;
    };

    // What the reader does behind the start of a block.
    enum class Next
    {
        Fail,
        Stop,        // the rest of the archive is not needed
        GoOn,        // the content was read or skipped
        ExtractFiles // the content is the files
    };

    CuArcIO () = default;
    virtual ~CuArcIO () = default;
    CuArcIO (const CuArcIO&) = delete;
    CuArcIO& operator= (const CuArcIO&) = delete;

    // A volume behind the first is missing: true asks to look again.
    virtual bool AskVolume (const std::string& name, unsigned volume);

    // The writer has begun the archive. False ends it.
    virtual bool HeaderWritten ();

    // False refuses the archive.
    virtual bool OnHeader (const Header& header);
    virtual Next OnBlock (std::uint32_t tag, std::uint64_t length);

    // May change where an entry is written, or empty the path to leave it out. The entry is known when it was selected
    // from the archive's directory. False counts as a failure of this entry.
    virtual bool MapTarget (const std::string& name, std::string& target, const CuArcEntry* entry);

    // All of the entry has been written there. False counts as a failure of it.
    virtual bool TargetWritten (const std::string& target);

    // Before each chunk of a file.
    virtual void OnProgress (const std::string& file, std::uint64_t done, std::uint64_t total, std::size_t chunk);

    // The reader's way to new files.
    void SetTree (platform::NewTree* tree) noexcept { tree_ = tree; }

    bool BeginRead (std::string_view path);
    // Volumes have at least 100,000 bytes; 0 means a single one of any size.
    bool BeginWrite (std::string_view path, std::uint64_t volumeSize);
    bool Close ();

    // While others may not read it, nobody else may use what is written, or unpack what is read for others.
    bool IsPrivate () const noexcept { return isPrivate_; }
    void SetPrivate () noexcept { isPrivate_ = true; }

    // Ends what was written: it takes the place of an older archive, which has stayed until now, or goes away.
    bool Complete ();
    void Discard ();

    std::uint32_t Version () const noexcept { return version_; }
    void SetVersion (std::uint32_t version) noexcept { version_ = version; }
    bool IsWide () const noexcept { return version_ != 1; } // has long lengths

    bool IsOpen () const noexcept { return file_.IsOpen (); }
    const std::string& CurrentName () const noexcept { return currentName_; }
    std::uint16_t Volume () const noexcept { return volume_; }
    std::uint64_t Position () const noexcept { return position_; }
    std::uint64_t VolumeSize () const noexcept { return volumeSize_; }
    std::uint64_t FirstVolumeSize () const noexcept { return firstVolumeSize_; } // as far as it is written

    // The next bytes, valid until the next call. They never reach into the next volume.
    std::optional<std::string_view> Read (std::size_t count);
    bool SkipBlock (std::uint64_t length);
    bool SeekTo (std::uint16_t volume, std::uint64_t position);

    bool Write (std::string_view piece);

    // A place for bytes that are known later.
    struct Placeholder
    {
        std::uint16_t volume;
        std::uint64_t position;
    };
    std::optional<Placeholder> WritePlaceholder (std::size_t length);
    bool WriteAt (const Placeholder& place, std::string_view bytes);

    std::size_t BlockHeaderSize () const noexcept { return IsWide () ? 16 : 12; }

    // One block is open at a time.
    bool BeginBlock (std::uint32_t tag);
    bool EndBlock ();

    // Each reports and returns false.
    bool ReportCorrupt (int id) const;
    bool CheckVersion (std::uint32_t found, std::uint32_t minimum, std::uint32_t maximum, int id) const;

protected:
    // Whether nothing stands against writing a target, where that is known at once.
    bool IsTargetOpen (std::string_view target) const;

private:
    void Begin (std::string_view path);
    bool OpenVolume (bool create);
    bool CreateVolume ();
    bool NextVolume (bool create);
    bool Fill (std::size_t count);
    bool Flush ();

    std::string baseName_, firstExtension_, currentName_;
    std::vector<CuFile::Replacement> written_; // where the old archive is written itself, both paths are one
    std::vector<CuOldContent> old_;            // of those
    CuFileB file_;
    std::uint32_t version_ = 2;
    std::uint16_t volume_ = 0;
    std::uint64_t volumeSize_ = 0; // reading: of the open one; writing: the largest allowed
    std::uint64_t position_ = 0, firstVolumeSize_ = 0;
    bool isPrivate_ = false;
    platform::NewTree* tree_ = nullptr;

    std::string input_; // bytes of the open volume, from `position_` on behind `inputStart_`
    std::size_t inputStart_ = 0;
    std::string output_; // not yet written

    struct Block
    {
        Placeholder header;
        std::uint32_t tag;
        std::uint64_t length;
    };
    std::optional<Block> block_;
};

// A run of bytes with its checksum behind it.
class CuArcCheckedInput
{
public:
    explicit CuArcCheckedInput (CuArcIO& io) noexcept : io_ (io) {}

    std::optional<std::string_view> Read (std::size_t count);

    // One by one, since each may begin a new volume.
    template <std::unsigned_integral... Numbers>
    bool Get (Numbers&... numbers)
    {
        return (GetNumber (numbers) && ...);
    }

    // Reads the checksum. One that differs is reported under the id.
    bool End (int id);

private:
    template <std::unsigned_integral Number>
    bool GetNumber (Number& number)
    {
        const auto bytes = Read (sizeof (Number));
        if (bytes)
            number = CuByteReader (*bytes).Get<Number> ();
        return bytes.has_value ();
    }

    CuArcIO& io_;
    std::uint32_t checksum_ = 0;
};

class CuArcCheckedOutput
{
public:
    explicit CuArcCheckedOutput (CuArcIO& io) noexcept : io_ (io) {}

    bool Write (std::string_view piece);

    template <std::unsigned_integral... Numbers>
    bool Put (Numbers... numbers)
    {
        return (PutNumber (numbers) && ...);
    }

    bool End ();

private:
    template <std::unsigned_integral Number>
    bool PutNumber (Number number)
    {
        CuByteWriter bytes;
        bytes.Put (number);
        return Write (bytes.Data ());
    }

    CuArcIO& io_;
    std::uint32_t checksum_ = 0;
};

// The whole run at once.
std::optional<std::string> CuArcReadChecked (CuArcIO& io, std::size_t length, int id);
