#include "archive/CuArcIO.h"

#include "archive/CuArc.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "platform/files/newTree.h"
#include "platform/files/privacy.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace
{
constexpr std::uint64_t SmallestVolume = 100'000;
constexpr std::size_t BufferSize = 0x10000;

// The header counts the volumes in 16 bits.
constexpr std::uint16_t LastVolume = std::numeric_limits<std::uint16_t>::max () - 1;

constexpr CuText InternalError {"Interner Fehler.", "Internal error."};
}

bool CuArcIO::AskVolume (const std::string&, unsigned)
{
    return false;
}

bool CuArcIO::HeaderWritten ()
{
    return true;
}

bool CuArcIO::OnHeader (const Header& header)
{
    if (!(header.flags & CuArcFormat::NotUnpackable))
        return true;
    return CuFail (13215,
                   {"Die Archivdatei \"[*]\" kann mit diesem Programm nicht entpackt werden.",
                    "This program cannot be used to unpack the archive file \"[*]\"."},
                   currentName_);
}

CuArcIO::Next CuArcIO::OnBlock (std::uint32_t tag, std::uint64_t length)
{
    if (tag == CuArcFormat::FilesTag)
        return Next::ExtractFiles;
    return SkipBlock (length) ? Next::GoOn : Next::Fail;
}

bool CuArcIO::MapTarget (const std::string&, std::string&, const CuArcEntry*)
{
    return true;
}

bool CuArcIO::TargetWritten (const std::string&)
{
    return true;
}

void CuArcIO::OnProgress (const std::string&, std::uint64_t, std::uint64_t, std::size_t) {}

bool CuArcIO::IsTargetOpen (std::string_view target) const
{
    const auto path = tree_ ? CuPath::FullPath (target) : std::nullopt;
    return path && tree_->isOpen (*path);
}

void CuArcIO::Begin (std::string_view path)
{
    Close ();
    const std::string name = CuArc::DefaultExtension (path);
    firstExtension_ = CuStuff::GetExtension (name).value_or ("");
    baseName_ = name.substr (0, name.size () - firstExtension_.size ());
    written_.clear ();
    old_.clear ();
    isPrivate_ = false;
    block_.reset ();
    volume_ = 0;
    firstVolumeSize_ = 0;
}

bool CuArcIO::BeginRead (std::string_view path)
{
    Begin (path);
    return OpenVolume (false);
}

bool CuArcIO::BeginWrite (std::string_view path, std::uint64_t volumeSize)
{
    volumeSize_ = volumeSize == 0 ? 0 : std::max (volumeSize, SmallestVolume);
    Begin (path);
    return OpenVolume (true);
}

bool CuArcIO::OpenVolume (bool create)
{
    if (!file_.Close ())
        return false;
    const std::string number = std::to_string (volume_);
    currentName_ = baseName_;
    if (volume_ == 0)
        currentName_ += firstExtension_;
    else
        currentName_.append (3 - std::min<std::size_t> (number.size (), 3), '0').append (number);
    position_ = 0;
    input_.clear ();
    inputStart_ = 0;
    if (create)
        return CreateVolume ();
    while (!file_.Open (currentName_, CuFileBOpenArgs::Read))
    {
        if (volume_ == 0 || !AskVolume (currentName_, volume_))
            return false;
        CuMsgLines::ClearError ();
    }
    const auto place = file_.Handle ().finalPath ();
    isPrivate_ = isPrivate_ || (place && platform::isClosedToOthers (*place));
    const auto size = file_.GetSize ();
    volumeSize_ = size.value_or (0);
    return size.has_value ();
}

bool CuArcIO::CreateVolume ()
{
    if (volume_ > 0 && CuStrIEqual (currentName_, written_.front ().path))
        return CuFail (13225,
                       {"Das Archiv \"[*]\" kann nicht geteilt werden, da ein weiterer Teil denselben Namen hätte.",
                        "Archive \"[*]\" cannot be split, since a further volume would have the same name."},
                       currentName_);
    const auto beside = CuFile::MakeBeside (currentName_);
    if (!beside)
        return false;
    platform::ErrorCode refusal = platform::error::none;
    {
        const CuMsgSuppress quiet;
        if (!file_.Open (*beside, CuFileBOpenArgs::ReadWrite))
        {
            refusal = platform::lastError ();
            CuDrive::DeleteFile (*beside);
        }
    }
    if (refusal != platform::error::none && !CuDrive::MayWriteItself (refusal))
        return CuFail (10301, "[*]", CuSysError (refusal, "CreateFileW"));
    // Where the user may make no files, he may still write to this one.
    const bool isBeside = refusal == platform::error::none;
    if (!isBeside)
        old_.emplace_back (currentName_);
    if (!isBeside && !file_.Open (currentName_, CuFileBOpenArgs::Create))
        return false;
    file_.ShowAs (currentName_);
    written_.push_back ({currentName_, isBeside ? *beside : currentName_});
    return true;
}

bool CuArcIO::NextVolume (bool create)
{
    if (volume_ == LastVolume)
        return CuFail (13209, InternalError);
    if (create && !Flush ())
        return false;
    ++volume_;
    return OpenVolume (create);
}

bool CuArcIO::Close ()
{
    const bool flushed = Flush ();
    currentName_.clear ();
    return file_.Close () && flushed;
}

bool CuArcIO::Complete ()
{
    if (!Close ())
        return false;
    std::vector<CuFile::Replacement> beside = written_;
    std::erase_if (beside, [] (const CuFile::Replacement& volume) { return volume.path == volume.fresh; });
    if (!beside.empty () && !CuFile::ReplaceTogether (beside, isPrivate_))
        return false;
    for (CuFile::Replacement& volume : written_)
        volume.fresh = volume.path;
    old_.clear ();
    return true;
}

void CuArcIO::Discard ()
{
    const CuMsgSuppress quiet;
    output_.clear ();
    Close ();
    for (const CuFile::Replacement& volume : written_)
        CuDrive::DeleteFileForced (volume.fresh);
    for (CuOldContent& old : old_)
        old.PutBack ();
    written_.clear ();
    old_.clear ();
}

std::optional<std::string_view> CuArcIO::Read (std::size_t count)
{
    if (count == 0)
        return std::string_view ();
    // An empty volume is a damaged one.
    if (position_ == volumeSize_ && position_ > 0 && !NextVolume (false))
        return std::nullopt;
    if (count > volumeSize_ - position_)
    {
        // Let the file report that it ends here.
        char none;
        file_.Seek (0, platform::Origin::End) && file_.Read (&none, 1);
        return std::nullopt;
    }
    if (input_.size () - inputStart_ < count && !Fill (count))
        return std::nullopt;
    const std::string_view bytes = std::string_view (input_).substr (inputStart_, count);
    inputStart_ += count;
    position_ += count;
    return bytes;
}

bool CuArcIO::Fill (std::size_t count)
{
    input_.erase (0, inputStart_);
    inputStart_ = 0;
    const std::size_t known = input_.size ();
    const std::uint64_t left = volumeSize_ - position_ - known;
    const std::size_t more = std::min<std::uint64_t> (std::max (count, BufferSize) - known, left);
    input_.resize (known + more);
    return file_.Read (input_.data () + known, more);
}

bool CuArcIO::SkipBlock (std::uint64_t length)
{
    while (length > volumeSize_ - position_)
    {
        length -= volumeSize_ - position_;
        if (!NextVolume (false))
            return false;
    }
    position_ += length;
    if (length <= input_.size () - inputStart_)
    {
        inputStart_ += length;
        return true;
    }
    input_.clear ();
    inputStart_ = 0;
    return file_.Seek (position_);
}

bool CuArcIO::SeekTo (std::uint16_t volume, std::uint64_t position)
{
    if (!file_.Handle () || volume != volume_)
    {
        volume_ = volume;
        if (!OpenVolume (false))
            return false;
    }
    else if (position < position_)
    {
        input_.clear ();
        inputStart_ = 0;
        position_ = 0;
        if (!file_.Seek (0))
            return false;
    }
    return SkipBlock (position - position_);
}

bool CuArcIO::Write (std::string_view piece)
{
    if (piece.empty ())
        return true;
    if (volumeSize_ != 0 && position_ + piece.size () > volumeSize_ && !NextVolume (true))
        return false;
    output_ += piece;
    position_ += piece.size ();
    if (volume_ == 0)
        firstVolumeSize_ = position_;
    if (block_)
        block_->length += piece.size ();
    return output_.size () < BufferSize || Flush ();
}

bool CuArcIO::Flush ()
{
    const bool written = output_.empty () || file_.Write (output_);
    output_.clear ();
    return written;
}

std::optional<CuArcIO::Placeholder> CuArcIO::WritePlaceholder (std::size_t length)
{
    if (!Write (std::string (length, '\0')))
        return std::nullopt;
    return Placeholder {volume_, position_ - length};
}

bool CuArcIO::WriteAt (const Placeholder& place, std::string_view bytes)
{
    if (place.volume == volume_)
        return Flush () && file_.Seek (place.position) && file_.Write (bytes) &&
               file_.Seek (0, platform::Origin::End);
    CuFileB volume;
    return volume.Open (written_[place.volume].fresh, CuFileBOpenArgs::ReadWrite) && volume.Seek (place.position) &&
           volume.Write (bytes) && volume.Close ();
}

bool CuArcIO::BeginBlock (std::uint32_t tag)
{
    if (block_)
        return CuFail (13205, InternalError);
    const auto header = WritePlaceholder (BlockHeaderSize ());
    if (!header)
        return false;
    block_ = {*header, tag, 0};
    return true;
}

bool CuArcIO::EndBlock ()
{
    const Block block = *std::exchange (block_, std::nullopt);
    if (!IsWide () && block.length > std::numeric_limits<std::uint32_t>::max ())
        return CuFail (13242,
                       {"Die Datei \"[*]\" ist zu groß und könnte unter DOS nicht mehr entpackt werden.",
                        "Cannot unpack file \"[*]\" under DOS because file size is too large."},
                       currentName_);
    CuByteWriter header;
    header.Put (block.tag);
    if (IsWide ())
        header.Put (block.length);
    else
        header.Put (static_cast<std::uint32_t> (block.length));
    header.Put (CuCrc32 (0, header.Data ()));
    return WriteAt (block.header, header.Data ());
}

bool CuArcIO::ReportCorrupt (int id) const
{
    return CuFail (id, {"Die Archivdatei \"[*]\" ist beschädigt.", "Archive file \"[*]\" is corrupt."}, currentName_);
}

bool CuArcIO::CheckVersion (std::uint32_t found, std::uint32_t minimum, std::uint32_t maximum, int id) const
{
    if (found < minimum)
        return CuFail (id,
                       {"Die Datei \"[*]\" ist veraltet und kann mit diesem Programm nicht ausgewertet werden.",
                        "File \"[*]\" is expired and cannot be analyzed with this program."},
                       currentName_);
    if (found > maximum)
        return CuFail (
            id,
            {"Die Datei \"[*]\" benutzt ein neues Format, das mit dieser älteren Programmversion nicht "
             "ausgewertet werden kann; bitte aktualisieren Sie ihre Programmversion.",
             "File \"[*]\" has a new format that cannot be analyzed with this program version; please install "
             "a more recent version of this program."},
            currentName_);
    return true;
}

std::optional<std::string_view> CuArcCheckedInput::Read (std::size_t count)
{
    const auto bytes = io_.Read (count);
    if (bytes)
        checksum_ = CuCrc32 (checksum_, *bytes);
    return bytes;
}

bool CuArcCheckedInput::End (int id)
{
    const auto stored = io_.Read (CuArcFormat::ChecksumSize);
    if (!stored)
        return false;
    return CuByteReader (*stored).Get<std::uint32_t> () == checksum_ || io_.ReportCorrupt (id);
}

bool CuArcCheckedOutput::Write (std::string_view piece)
{
    checksum_ = CuCrc32 (checksum_, piece);
    return io_.Write (piece);
}

bool CuArcCheckedOutput::End ()
{
    CuByteWriter bytes;
    bytes.Put (checksum_);
    return io_.Write (bytes.Data ());
}

std::optional<std::string> CuArcReadChecked (CuArcIO& io, std::size_t length, int id)
{
    CuArcCheckedInput input (io);
    const auto bytes = input.Read (length);
    if (!bytes)
        return std::nullopt;
    std::string result (*bytes);
    return input.End (id) ? std::optional (std::move (result)) : std::nullopt;
}
