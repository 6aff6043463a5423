// Reading a cabinet: one walk through its blocks for the descriptor, and a second one for the files, when somebody
// wants them.
#include "archive/CwQtk.h"

#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "archive/CuZip.h"
#include "archive/CwQtkPayload.h"
#include "base/CuBlowFish.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "files/CuStoredText.h"
#include "settings/CuSettings.h"
#include "text/CuSplitPath.h"

namespace
{
using namespace CwQtk;

constexpr std::uint32_t DescriptorTag = CuArcFormat::Tag ("LRCS");
constexpr std::uint16_t CabinetType = 4;
constexpr std::string_view FilesDirectory = "Files\\";

constexpr CuText WrongType {
    "Die Datei \"[*]\" ist vom falschen Typ und kann mit diesem Programm nicht entpackt werden.",
    "File \"[*]\" is of wrong type and cannot be uncompressed by this program."};

// ReadCabinet looks for the file under this extension. That does not prove the kind; ParsePayload
// compares the one stored inside.
std::string_view extensionOf (Kind kind)
{
    switch (kind)
    {
    case Kind::Dialog: return "wbq";
    case Kind::Function: return "zhx";
    case Kind::Deployment: return "vux";
    default: return "qtk";
    }
}

// The checksum leaves out blanks, line ends and case, so that editors may touch the files. Texts without a mark have
// been counted as they are.
std::optional<std::uint32_t> checksumOf (std::vector<EmbeddedFile> files, bool isWide)
{
    // Sorting makes the sum independent of the order in the cabinet, and files of equal name keep
    // theirs. The list is a copy, because the loop moves the contents out of it.
    std::ranges::stable_sort (files, CuNameLess (), &EmbeddedFile::name);
    std::uint32_t checksum = 0;
    for (EmbeddedFile& file : files)
    {
        auto text = CuDetectBom (file.content).encoding == CuBom::Ansi
                        ? std::optional (std::move (file.content))
                        : CuStuff::LoadStoredFile (file.content, file.name);
        // Nothing is unequal to any number, so ParsePayload takes a text that cannot be converted
        // for a wrong checksum.
        if (!text)
            return std::nullopt;
        std::erase_if (*text, [] (char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; });
        // Each sum is the start of the next, so one number stands for all the files.
        checksum = isWide ? CuCrc32WideLower (checksum, *text) : CuCrc32NoCase (checksum, *text);
    }
    return checksum;
}

// Follows the first walk through the cabinet. It fills the descriptor and, where files are wanted,
// notes the directory's entries, but extracts nothing itself. Options and descriptor are held by
// reference and must outlive it.
class CwQtkReadIO : public CuArcIO
{
public:
    CwQtkReadIO (const ReadOptions& options, Descriptor& descriptor)
        : options_ (options), descriptor_ (descriptor), wantsFiles_ (!options.directory.empty ())
    {
    }

    bool OnHeader (const Header& header) override;
    Next OnBlock (std::uint32_t tag, std::uint64_t length) override;

    // Stays false if the walk meets no descriptor block, which is no failure for the walk itself;
    // ReadCabinet must ask.
    bool isDescribed = false;
    std::optional<CuArcEntries> entries; // where files are wanted

private:
    bool ReadDescriptor ();
    std::optional<std::string> Decipher (std::string_view data, int id) const;
    bool ReadIdentity ();
    bool ReadOldIdentity ();
    bool ReadProperties (std::size_t length);
    bool ReadPayload (std::string_view stored, std::uint32_t packedLength, std::uint32_t unpackedLength);
    bool ParsePayload (std::string_view data);
    bool NeedsFiles () const;

    const ReadOptions& options_;
    Descriptor& descriptor_;
    const CuBlowFish cipher_ {CuBuiltinKey (CuKey::Cabinet)};
    // Kept from the header until the directory block comes, whose reading needs it.
    std::uint32_t entryCount_ = 0;
    // Begins as whether a directory was given; ParsePayload may clear it once the parts are known.
    bool wantsFiles_;
};

bool CwQtkReadIO::OnHeader (const Header& header)
{
    entryCount_ = header.entryCount;
    if (!CuArcIO::OnHeader (header))
        return false;
    if (header.type != CabinetType)
        return CuFail (14805, WrongType, CurrentName ());
    // This holds even when no files are wanted, as the header is judged before the descriptor is
    // read.
    return header.flags & CuArcFormat::WithDirectory ||
           CuFail (14806,
                   {"Das QtzCabinet \"[*]\" enthält keine Verzeichnis-Informationen.",
                    "QtzCabinet \"[*]\" does not contain directory information."},
                   CurrentName ());
}

CuArcIO::Next CwQtkReadIO::OnBlock (std::uint32_t tag, std::uint64_t length)
{
    switch (tag)
    {
    case DescriptorTag: isDescribed = ReadDescriptor (); return isDescribed ? Next::GoOn : Next::Fail;
    case CuArcFormat::FilesTag:
        // Without a wish for files the walk ends here, so a descriptor is found only if it stands
        // before the files. Otherwise the block is skipped to reach the directory.
        if (!wantsFiles_)
            return Next::Stop;
        break;
    case CuArcFormat::DirectoryTag:
        if (!wantsFiles_)
            break;
        entries = CuArc::ReadDirectory (*this, entryCount_);
        return entries ? Next::GoOn : Next::Fail;
    }
    return SkipBlock (length) ? Next::GoOn : Next::Fail;
}

bool CwQtkReadIO::ReadDescriptor ()
{
    const auto format = Read (sizeof descriptor_.format);
    if (!format)
        return false;
    // Starts afresh but keeps the file name, which ReadCabinet has set before the walk. The new
    // value is complete before it replaces the old one, so moving the name out of it is fine.
    descriptor_ = {.file = std::move (descriptor_.file), .format = CuByteReader (*format).Get<std::uint16_t> ()};
    if (!CuStuff::CheckFileVersion (CurrentName (), descriptor_.format, Payload::FirstFormat, Payload::LastFormat,
                                    14807))
        return false;
    // From format 12 on the identity stands before the lengths; older formats have it after the
    // properties.
    if (descriptor_.format >= 12 && !ReadIdentity ())
        return false;

    CuArcCheckedInput lengths (*this);
    std::uint16_t propertiesLength = 0;
    std::uint32_t unpackedLength = 0, packedLength = 0, storedLength = 0;
    // The lengths decide how much is read next, so they are used only after End has accepted them.
    if (!lengths.Get (propertiesLength, unpackedLength, packedLength, storedLength) || !lengths.End (14809))
        return false;
    // Four bytes between the lengths and the properties are read and dropped. The order of these
    // conditions is the order in the file.
    if (!Read (sizeof (std::uint32_t)) || !ReadProperties (propertiesLength) ||
        (descriptor_.format < 12 && !ReadOldIdentity ()))
        return false;
    const auto stored = CuArcReadChecked (*this, storedLength, 14810);
    return stored && ReadPayload (*stored, packedLength, unpackedLength);
}

// A failure is reported here under the caller's number, so callers just return.
std::optional<std::string> CwQtkReadIO::Decipher (std::string_view data, int id) const
{
    auto plain = cipher_.Unpack (data, CuEnvelope::With);
    if (!plain)
        ReportCorrupt (id);
    return plain;
}

// In the file, the first two numbers stand the other way round.
bool CwQtkReadIO::ReadIdentity ()
{
    constexpr std::size_t storedSize = 40;
    const auto stored = CuArcReadChecked (*this, storedSize, 14808);
    const auto plain = stored ? Decipher (*stored, 14811) : std::nullopt;
    if (!plain)
        return false;
    CuByteReader bytes (*plain);
    std::ranges::generate (descriptor_.identity, [&] { return bytes.Get<std::uint32_t> (); });
    std::swap (descriptor_.identity[0], descriptor_.identity[1]);
    return bytes.Ok () || ReportCorrupt (14811);
}

bool CwQtkReadIO::ReadOldIdentity ()
{
    constexpr std::size_t storedSize = 96, numbersAt = 80;
    const auto stored = Read (storedSize);
    const auto plain = stored ? Decipher (*stored, 14812) : std::nullopt;
    if (!plain)
        return false;
    // Two readers share the same bytes: one takes the name at the start, the other jumps to the
    // numbers at byte 80, however long the name is.
    CuByteReader name (*plain), numbers (*plain);
    numbers.GetBytes (numbersAt);
    // Old formats store no number for this place; it is made from the name, regardless of case.
    descriptor_.identity[1] = CuCrc32NoCase (0, name.GetText ());
    descriptor_.identity[0] = numbers.Get<std::uint32_t> ();
    // The third number is the checksum of the embedded files, which ParsePayload compares.
    descriptor_.identity[2] = numbers.Get<std::uint32_t> ();
    return (name.Ok () && numbers.Ok ()) || ReportCorrupt (14812);
}

bool CwQtkReadIO::ReadProperties (std::size_t length)
{
    const auto table = Read (length);
    if (!table)
        return false;
    CuByteReader bytes (*table);
    // An empty name ends the list, and so does a table with a single byte left.
    while (bytes.Left () > 1)
    {
        const std::string name = CuArcFormat::ReadText (bytes, Version ());
        if (name.empty ())
            break;
        descriptor_.properties.Set (name, CuArcFormat::ReadText (bytes, Version ()));
    }
    return bytes.Ok () || ReportCorrupt (14809);
}

bool CwQtkReadIO::ReadPayload (std::string_view stored, std::uint32_t packedLength, std::uint32_t unpackedLength)
{
    const auto packed = Decipher (stored, 14813);
    if (!packed)
        return false;
    CuZipUnpacker unpacker;
    // The length is tested before substr, which would otherwise cut it down to what is there and
    // hide the damage.
    const auto data = packedLength <= packed->size ()
                          ? unpacker.Unpack (std::string_view (*packed).substr (0, packedLength), unpackedLength)
                          : std::nullopt;
    return data ? ParsePayload (*data) : ReportCorrupt (14814);
}

bool CwQtkReadIO::ParsePayload (std::string_view data)
{
    Payload payload (data, descriptor_.format, Version ());
    // The payload begins with its kind. A file with the right extension but of another kind is
    // refused here.
    if (payload.Word () != static_cast<std::uint16_t> (options_.kind))
        return CuFail (14815, WrongType, CurrentName ());
    ReadCommonPart (payload, descriptor_);
    if (!ReadSection (payload, *this, options_, descriptor_))
        return false;
    // Bytes left over are as much a sign of damage as missing ones: both mean that the fields were
    // not read as they were written.
    if (!payload.Ok () || payload.Left () > 0)
        return ReportCorrupt (14830);
    // From format 15 on the wide form of the checksum is used.
    if (checksumOf (descriptor_.embeddedFiles, descriptor_.format >= 15) != descriptor_.identity[2])
        return ReportCorrupt (14831);
    // Settled here, before the walk goes on to later blocks, since OnBlock asks it there.
    wantsFiles_ = wantsFiles_ && NeedsFiles ();
    return true;
}

// An empty list of parts means all of them. Otherwise one wanted part with files is enough, and
// numbers beyond the end are passed over: of parts 2 and 7 in a cabinet of four, only part 2
// counts.
bool CwQtkReadIO::NeedsFiles () const
{
    return options_.parts.empty () ||
           std::ranges::any_of (
               options_.parts, [&] (std::size_t part)
               { return part < descriptor_.parts.size () && !(descriptor_.parts[part].flags & Part::WithoutFiles); });
}

void applyOverride (Descriptor& descriptor, const Override& texts)
{
    BuildLanguageList (descriptor.title, texts.title);
    BuildLanguageList (descriptor.category, texts.category);
    BuildLanguageList (descriptor.description, texts.description);
    // The three texts above exist for every kind of cabinet, the rest for dialogs alone.
    auto* const section = std::get_if<DialogSection> (&descriptor.section);
    if (!section)
        return;
    const auto apply = [] (auto& lists, const auto& others)
    {
        // The cabinet's own list sets the count, so the other must be at least as long.
        for (std::size_t i = 0; i < lists.size (); ++i)
            BuildLanguageList (lists[i], others[i]);
    };
    apply (section->texts, texts.dialogTexts);
    for (DialogSection::Item& item : section->items)
    {
        // Items are matched by name, regardless of case, not by position. Those without a partner
        // keep their texts.
        const auto found = std::ranges::find_if (texts.items, [&] (const Override::Item& other)
                                                 { return CuStrIEqual (other.name, item.name); });
        if (found != texts.items.end ())
            apply (item.texts, found->texts);
    }
}

bool extractFiles (std::string_view path, std::string_view directory, CuArcEntries& entries)
{
    bool areThere = false;
    // Marks each entry for the second walk and notes whether any was marked. The assignment has to
    // run for all of them, so the loop must not stop at the first hit.
    for (CuArcEntry& entry : entries)
        areThere |= entry.selected = CuStartsWith (entry.name, FilesDirectory);
    // A cabinet without such files is a success and spares the second walk.
    return !areThere || CuArc::Extract (path, directory, nullptr, nullptr, &entries);
}
}

bool CwQtk::Descriptor::IsValidPart (std::size_t index) const noexcept
{
    return index < parts.size () && parts[index].id != Part::None;
}

bool CwQtk::Descriptor::IsPropertyYes (std::string_view name) const noexcept
{
    // Only a capital Y counts as yes; a missing property is a no.
    const std::string* const value = properties.Find (name);
    return value && *value == "Y";
}

std::optional<CwQtk::Descriptor> CwQtk::ReadCabinet (std::string_view path, const ReadOptions& options)
{
    Descriptor descriptor {};
    const auto file = CuPath::FullPathWide (CuStuff::SetExtension (path, extensionOf (options.kind), false));
    if (!file)
        return std::nullopt;
    descriptor.file = *file;
    CwQtkReadIO io (options, descriptor);
    // The first walk, in which the reader above gets the header and the blocks.
    if (!CuArc::Extract (*file, "|", &io))
        return std::nullopt;
    if (!io.isDescribed)
    {
        CuFail (14805, WrongType, *file);
        return std::nullopt;
    }
    // This has to wait for the walk, as the guid is unknown before it. If several overrides have
    // the same guid, the first one is used.
    const auto texts = std::ranges::find_if (options.overrides, [&] (const Override& other)
                                             { return CuStrIEqual (other.guid, descriptor.guid); });
    if (texts != options.overrides.end ())
        applyOverride (descriptor, *texts);
    // Entries exist only where files were still wanted when the directory came. If extracting
    // fails, the caller gets no descriptor either, although it was read.
    if (io.entries && !extractFiles (*file, options.directory, *io.entries))
        return std::nullopt;
    return descriptor;
}
