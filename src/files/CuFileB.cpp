/*
 * Opens, reads and writes one file of bytes and reports failures under the name kept in name_.
 * Open, OpenAndRead and Take first close the file that is there, which also clears both flags.
 * After a failure that went through Fail, Write, Append and Seek still act on the file but return
 * false, without a second message when the call itself worked. A short or failed Read also sets
 * atEnd_, and further calls of Read then fail without touching the file.
 */
#include "files/CuFileB.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "platform/machine/machine.h"
#include "platform/signals.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
struct ModeRow
{
    platform::Access access;
    platform::Disposition disposition;
    CuText failure;
};

// Indexed by CuFileBOpenArgs::Mode, so the rows must keep the order of that enum. Append and
// ReadWrite open alike; they differ in their message and in what Open does afterwards.
constexpr std::array<ModeRow, 4> modes = {
    {{platform::Access::Read,
      platform::Disposition::OpenExisting,
      {"Beim Öffnen der Eingabedatei \"[*]\" ist ein Fehler aufgetreten: [*]",
       "Couldn't open the input file \"[*]\": [*]"}},
     {platform::Access::ReadWrite, platform::Disposition::CreateAlways, CuCannotCreate},
     {platform::Access::ReadWrite,
      platform::Disposition::OpenAlways,
      {"Beim Öffnen der Datei \"[*]\" zum Anhängen von Daten ist ein Fehler aufgetreten: [*]",
       "Couldn't open the file \"[*]\" for appending data: [*]"}},
     {platform::Access::ReadWrite,
      platform::Disposition::OpenAlways,
      {"Beim Öffnen der Datei \"[*]\" mit Lese- und Schreibzugriff ist ein Fehler aufgetreten: [*]",
       "Couldn't open the file \"[*]\" for read and write access: [*]"}}}};

constexpr CuText cannotRead = {"Fehler beim Lesen der Datei \"[*]\": [*]", "Couldn't read file \"[*]\": [*]"};
constexpr CuText cannotWrite = {"Fehler beim Schreiben der Datei \"[*]\": [*]", "Couldn't write file \"[*]\": [*]"};
constexpr CuText endedEarly = {"Unerwartetes Datei-Ende", "Unexpected end of file"};

// A directory is missing, or a hidden file is in the way.
bool canPrepare (platform::ErrorCode error)
{
    return error == platform::error::pathNotFound || error == platform::error::accessDenied;
}
}

// Puts name_ in first, so the first "[*]" of a pattern is the file's name. Flush, Tell and GetSize
// call CuFail directly instead: their failures are reported but not remembered.
template <class... Arguments>
bool CuFileB::Fail (int id, const CuText& pattern, const Arguments&... arguments)
{
    hasFailed_ = true;
    return CuFail (id, pattern, name_, arguments...);
}

bool CuFileB::Open (const CuFileBOpenArgs& args)
{
    std::string name (args.name); // may be that of the file that is closed now
    if (!Close ())
        return false;
    name_ = std::move (name);
    const ModeRow& row = modes[args.mode];
    // A name like "logs\" cannot be that of a new file, so the modes that may make one end in
    // invalidName without an attempt.
    const bool isDirectory = row.disposition != platform::Disposition::OpenExisting && name_.ends_with ('\\');
    if (const auto full = isDirectory ? std::nullopt : CuPath::FullPath (name_))
    {
        platform::OpenMode mode = {.access = row.access,
                                   .disposition = row.disposition,
                                   .appendOnly = args.shared,
                                   .isPrivate = args.isPrivate,
                                   .isCopied = args.isCopied,
                                   .waits = args.waits};
        file_ = CuStuff::CreateFileRetry (*full, mode);
        if (!file_ && args.mode == CuFileBOpenArgs::Append && platform::lastError () == platform::error::notSupported)
        {
            // The mode keeps this, so the repeated attempts further down ask for it too.
            mode.appendOnly = true; // all that some network drives allow
            file_ = CuStuff::CreateFileRetry (*full, mode);
        }
        if (!file_ && args.mode == CuFileBOpenArgs::Create && canPrepare (platform::lastError ()))
        {
            if (!CuDrive::PrepareCreate (name_, true))
            {
                hasFailed_ = true;
                return false;
            }
            file_ = CuStuff::CreateFileRetry (*full, mode);
        }
        // With retries = 3 and pause = 100 there are up to three more attempts, each after 100 ms.
        // The error of the latest attempt decides whether to go on, and the last one ends up in
        // the message.
        for (int left = args.retries; !file_ && left > 0; --left)
        {
            if (args.retryError != platform::error::none && platform::lastError () != args.retryError)
                break;
            CuStuff::Sleep (args.pause);
            file_ = CuStuff::CreateFileRetry (*full, mode);
        }
    }
    else
        platform::fail (platform::error::invalidName);

    if (!file_)
        return Fail (10301, row.failure, CuSysError ());
    const bool goesToEnd = args.mode == CuFileBOpenArgs::Append && !args.shared; // the host knows where a log ends
    return !goesToEnd || file_.size () == 0 || Seek (0, platform::Origin::End);  // a pipe has no end
}

std::optional<std::size_t> CuFileB::OpenAndRead (std::string_view name, std::span<char> start)
{
    std::string own (name);
    if (!Close ())
        return std::nullopt;
    name_ = std::move (own);
    std::optional<std::size_t> count;
    if (const auto full = CuPath::FullPath (name_))
        file_ = platform::File (*full, start, count);
    else
        platform::fail (platform::error::invalidName);
    // Two different failures: without a file it could not be opened; with a file but no count,
    // opening worked and only the first read failed.
    if (!file_)
        Fail (10301, modes[CuFileBOpenArgs::Read].failure, CuSysError ());
    else if (!count)
        Fail (10302, cannotRead, CuSysError ("ReadFile"));
    return count;
}

void CuFileB::Take (platform::File file, std::string_view name)
{
    // Copied before Close, which empties name_: the argument may be a view of it.
    std::string own (name);
    Close ();
    file_ = std::move (file);
    name_ = std::move (own);
}

bool CuFileB::Close ()
{
    // Earlier failures are forgotten here, and the result speaks for the closing alone. A writer
    // that looks only once has to look at its last Write or Seek before this.
    atEnd_ = hasFailed_ = false;
    const std::string name = std::exchange (name_, {});
    if (file_.close ())
        return true;
    hasFailed_ = true;
    return CuFail (10308, {"Fehler beim Schließen der Datei \"[*]\": [*]", "Couldn't close file \"[*]\": [*]"}, name,
                   CuSysError ("CloseHandle"));
}

bool CuFileB::Read (void* data, std::size_t size)
{
    if (atEnd_)
        return CuFail (10305, cannotRead, name_, endedEarly);
    if (size == 0)
        return true;
    const auto count = file_.read (data, size);
    if (count == size)
        return true;
    // If 10 bytes are wanted and 4 are left, those 4 are in the buffer, but the call fails with
    // 10306, and the next one with 10305.
    atEnd_ = true;
    return count ? Fail (10306, cannotRead, endedEarly) : Fail (10302, cannotRead, CuSysError ("ReadFile"));
}

std::optional<std::string> CuFileB::ReadAlloc (std::uint64_t size)
{
    constexpr std::uint64_t step = 1 << 24, much = 1 << 28;
    // A file of holes takes no room on its disk, but would take all memory of the machine.
    if (const std::uint64_t present = std::min (size, file_.openedSize ()); present > much)
    {
        const platform::MemoryInfo memory = platform::memoryInfo ();
        if (memory.available && present > *memory.available + memory.swapFree.value_or (0))
        {
            Fail (10302, cannotRead, CuSysError (platform::error::notEnoughMemory, "ReadFile"));
            return std::nullopt;
        }
    }
    std::string data;
    do
    {
        const std::size_t before = data.size ();
        // Grows by 16 MiB at most: 40 MiB come as 16, 16 and 8. If the file ends early, Read fails
        // in that step, and no room was taken for the rest.
        const auto count = static_cast<std::size_t> (std::min (size - before, step));
        data.resize (before + count);
        if (!Read (data.data () + before, count))
            return std::nullopt;
    } while (data.size () < size);
    return data;
}

std::optional<std::size_t> CuFileB::ReadSome (void* data, std::size_t size)
{
    // Unlike in Read, fewer bytes than wanted are no failure, and atEnd_ stays as it is.
    const auto count = file_.read (data, size);
    if (!count)
        Fail (10302, cannotRead, CuSysError ("ReadFile"));
    return count;
}

bool CuFileB::Write (std::string_view data)
{
    if (data.empty () || file_.write (data) == data.size ())
        return !hasFailed_;
    return Fail (10303, cannotWrite, CuSysError ("WriteFile"));
}

bool CuFileB::Append (std::string_view data)
{
    const auto written = file_.write (data);
    if (written == data.size ())
        return !hasFailed_;
    // Taken before the clean-up, whose own calls could replace the system's last error.
    const CuSysError reason ("WriteFile");
    const auto end = written ? file_.tell () : std::nullopt;
    // If 20 of 50 bytes got into a file of 100, position and size are both 120, so it goes back by
    // 20 and cuts there. If another program has added 30 since, the size is 150 and the part
    // stays, as cutting would take those 30 along.
    if (end && end == file_.size () && file_.seek (-static_cast<std::int64_t> (*written), platform::Origin::Current))
        file_.truncate ();
    return Fail (10303, cannotWrite, reason);
}

bool CuFileB::Flush ()
{
    return file_.flush () || CuFail (10313, cannotWrite, name_, CuSysError ("FlushFileBuffers"));
}

bool CuFileB::Seek (std::int64_t distance, platform::Origin origin)
{
    if (file_.seek (distance, origin))
        return !hasFailed_;
    return Fail (10304,
                 {"Fehler beim Setzen der Schreib-/Leseposition in der Datei \"[*]\": [*]",
                  "Couldn't set read/write position of file \"[*]\": [*]"},
                 CuSysError ("SetFilePointer"));
}

std::optional<std::uint64_t> CuFileB::Tell ()
{
    const auto position = file_.tell ();
    if (!position)
        CuFail (10307,
                {"Fehler beim Ermitteln der aktuellen Schreib-/Leseposition in der Datei \"[*]\": [*]",
                 "Couldn't determine the actual read/write position of file \"[*]\": [*]"},
                name_, CuSysError ("SetFilePointer"));
    return position;
}

std::optional<std::uint64_t> CuFileB::GetSize () const
{
    const auto size = file_.size ();
    if (!size)
        CuFail (10310, "[*]", CuSysError ("GetFileSize"));
    return size;
}

std::optional<std::uint64_t> CuFileB::MeasureSize ()
{
    std::optional<std::uint64_t> size = file_.openedSize ();
    // A size of 0 may mean empty or unknown, so only then is the file read through to count.
    if (size != 0)
        return size;
    std::array<char, 1 << 14> block;
    std::optional<std::size_t> count;
    while ((count = ReadSome (block.data (), block.size ())).value_or (0) > 0 && !platform::stopRequest ().isSet ())
        *size += *count;
    // Only a count of 0 means that the end was reached; a read error or a stop request gives
    // nothing. For 20000 bytes the blocks add up to that number, and Seek goes back to the start
    // for the real reading. Where nothing was read, there is no need to go back.
    return count == 0 && (size == 0 || Seek (0)) ? size : std::nullopt;
}
