// Layout: file version, data version, the three lengths of the content (stored, packed, unpacked), their checksum, the
// content and its checksum. The content is compressed and then enciphered.
#include "archive/CwCompRes.h"

#include "archive/CuArcBlock.h"
#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuFileB.h"
#include "files/CuFileInfo.h"
#include "files/CuReplaceFile.h"
#include "settings/CuSettings.h"

#include <algorithm>
#include <cstdlib>

namespace
{
// Five numbers of four bytes each: two versions and three lengths. The header's own checksum
// follows them and is not counted here.
constexpr std::size_t HeaderSize = 20;
constexpr std::string_view ProgramName = "Velantis";

bool failReading (int id, std::string_view path)
{
    return CuFail (id,
                   {"Beim Einlesen der Datei \"[*]\" ist ein Fehler aufgetreten.",
                    "An error occurred while reading file \"[*]\"."},
                   path);
}

// Pictures are decoded where they are shown. What cannot be one is refused here, before a window relies on it.
bool isBitmap (std::string_view file)
{
    constexpr std::uint32_t oldHeader = 12, runLength8 = 1, runLength4 = 2;
    constexpr std::int64_t largestSide = 0x7FFF;
    CuByteReader bytes (file);
    const bool isMarked = bytes.GetBytes (2) == "BM";
    // Skips the file size and the reserved fields. The size is taken from the bytes at hand
    // instead.
    bytes.GetBytes (8);
    const auto start = bytes.Get<std::uint32_t> ();
    // The information header begins with its own length. The old kind, of 12 bytes, has sides of
    // 16 bits and no field for compression, so the reads below depend on this.
    const bool isOld = bytes.Get<std::uint32_t> () == oldHeader;
    const std::int64_t width = isOld ? bytes.Get<std::uint16_t> () : bytes.Get<std::uint32_t> ();
    // A negative height marks a picture stored from the top down. It is widened to 64 bits first,
    // because the lowest 32-bit number has no positive partner of the same width.
    const std::int64_t height =
        isOld ? bytes.Get<std::uint16_t> ()
              : std::abs (std::int64_t {static_cast<std::int32_t> (bytes.Get<std::uint32_t> ())});
    bytes.Get<std::uint16_t> ();
    const std::int64_t bits = bytes.Get<std::uint16_t> ();
    const auto compression = isOld ? 0 : bytes.Get<std::uint32_t> ();
    // The reads above go on without a test, so this one must come before any of their values is
    // relied on. It also makes sure that start lies within the file, which the subtraction at the
    // end needs.
    if (!bytes.Ok () || !isMarked || start > file.size () || width == 0 || width > largestSide || height == 0 ||
        height > largestSide)
        return false;
    // Rows are filled up to whole groups of four bytes. Ten pixels of 24 bits are 240 bits; (240 +
    // 31) / 32 gives 8 groups, thus 32 bytes a row. With the sides limited above, the product
    // stays far within 64 bits.
    const auto size = static_cast<std::uint64_t> ((width * bits + 31) / 32 * 4 * height);
    // The length of run-length data cannot be told from the sides, so the size is compared for the
    // other kinds alone.
    return compression == runLength8 || compression == runLength4 || size <= file.size () - start;
}

// The count comes from the file and may be far too large. Therefore no room is reserved for it,
// and the loop ends once a read has failed. The last item may then be incomplete, so the caller
// must ask Ok before using the list.
template <class List, class ReadItem>
void readList (CuByteReader& bytes, List& list, std::uint32_t count, ReadItem readItem)
{
    for (std::uint32_t i = 0; i < count && bytes.Ok (); ++i)
        readItem (list.emplace_back ());
}

void readNumbers (CuByteReader& bytes, std::vector<std::uint32_t>& numbers, std::uint32_t count)
{
    readList (bytes, numbers, count, [&] (std::uint32_t& number) { number = bytes.Get<std::uint32_t> (); });
}

void putNumbers (CuByteWriter& bytes, const auto& numbers)
{
    for (const std::uint32_t number : numbers)
        bytes.Put (number);
}

std::uint32_t lengthOf (const auto& list)
{
    return static_cast<std::uint32_t> (list.size ());
}
}

const CwCompRes::Bitmap* CwCompRes::FindBitmap (std::uint32_t id) const noexcept
{
    // The search runs from the back, so if the first and the third picture both list the number,
    // the third is found. The result points into bitmaps and holds only until that list changes.
    const auto found =
        std::find_if (bitmaps.rbegin (), bitmaps.rend (),
                      [&] (const Bitmap& bitmap) { return std::ranges::find (bitmap.ids, id) != bitmap.ids.end (); });
    return found == bitmaps.rend () ? nullptr : &*found;
}

// Read fills the members as it goes and may stop half-way, so they are reset before it and again
// after a failure. For the same reason neither path nor expectedProgram may be a view of this
// object's own texts.
bool CwCompRes::Load (std::string_view path, std::string_view expectedProgram, std::uint32_t minimumDataVersion,
                      std::uint32_t maximumDataVersion, const CuVersion4& expectedVersion)
{
    *this = {};
    if (Read (path, expectedProgram, minimumDataVersion, maximumDataVersion, expectedVersion))
        return true;
    *this = {};
    return false;
}

bool CwCompRes::Read (std::string_view path, std::string_view expectedProgram, std::uint32_t minimumDataVersion,
                      std::uint32_t maximumDataVersion, const CuVersion4& expectedVersion)
{
    CuFileB file;
    const auto version = file.Open (path) ? file.ReadAlloc (sizeof fileVersion) : std::nullopt;
    if (!version)
        return false;
    fileVersion = CuByteReader (*version).Get<std::uint32_t> ();
    // The version is judged before anything else is read, since the meaning of all that follows
    // depends on it.
    if (!CuStuff::CheckFileVersion (path, fileVersion, FirstVersion, LastVersion, 15806))
        return false;

    // The 16 bytes left of the header and the 4 of its checksum.
    const auto rest = file.ReadAlloc (HeaderSize - sizeof fileVersion + 4);
    if (!rest)
        return false;
    // The checksum covers the file version too, so both parts are joined again: 4 + 20 bytes, of
    // which the first 20 are summed.
    const std::string header = *version + *rest;
    CuByteReader fields (*rest);
    dataVersion = fields.Get<std::uint32_t> ();
    const auto storedLength = fields.Get<std::uint32_t> (), packedLength = fields.Get<std::uint32_t> (),
               unpackedLength = fields.Get<std::uint32_t> ();
    if (fields.Get<std::uint32_t> () != CuCrc32 (0, std::string_view (header).substr (0, HeaderSize)))
        return failReading (15801, path);
    // Waits for the checksum, so that a damaged header is reported as damage and not as a wrong
    // data version.
    if (!CuStuff::CheckFileVersion (path, dataVersion, minimumDataVersion, maximumDataVersion, 15807))
        return false;

    const auto stored = file.ReadAlloc (storedLength);
    const auto checksum = stored ? file.ReadAlloc (4) : std::nullopt;
    if (!checksum)
        return false;
    // This sum is taken over the enciphered bytes, so damage shows before anything is deciphered.
    if (CuByteReader (*checksum).Get<std::uint32_t> () != CuCrc32 (0, *stored))
        return failReading (15802, path);
    // The deciphered bytes may be more than the packed stream. Fewer are refused, because substr
    // would quietly yield a shorter piece.
    const auto packed = CuBlowFish (CuBuiltinKey (CuKey::Resource)).Unpack (*stored, CuEnvelope::With);
    if (!packed || packed->size () < packedLength)
        return failReading (15803, path);
    // The payload is a view into the unpacker's buffer, so the unpacker has to live until Parse is
    // done.
    CuZipUnpacker unpacker;
    const auto payload = unpacker.Unpack (std::string_view (*packed).substr (0, packedLength), unpackedLength);
    if (!payload)
        return failReading (15804, path);
    if (!Parse (path, *payload, expectedProgram))
        return false;
    // Files before version 4 do not say what they were made for and pass. For later ones the
    // versions must be equal; a newer program is refused as well as an older one.
    if (fileVersion < 4 || expectedVersion == CuVersion4 () || madeFor == expectedVersion)
        return true;
    return CuFail (
        15811,
        {"Die Ressource-Datei \"[*]\" wurde für die Verwendung mit [*] Version [*] erzeugt, Sie verwenden "
         "jedoch Version [*] des Programms.",
         "The ressource file \"[*]\" was created for use with [*] version [*], while you are using version "
         "[*] of the program."},
        path, ProgramName, madeFor.Text (), expectedVersion.Text ());
}

// Reads the fields in the very order in which Payload writes them, so a change to one needs the
// same change in the other. It relies on fileVersion, which Read has set by then.
bool CwCompRes::Parse (std::string_view path, std::string_view payload, std::string_view expectedProgram)
{
    CuByteReader bytes (payload);
    const auto number = [&] { return bytes.Get<std::uint32_t> (); };
    program = bytes.GetText ();
    remark = bytes.GetText ();
    // Ok is asked first, so that a payload that ends within these texts is reported as damaged at
    // the end, not as one for another program.
    if (bytes.Ok () && !expectedProgram.empty () && !CuStrIEqual (program, expectedProgram))
        return CuFail (15808,
                       {"Die Ressource-Datei \"[*]\" kann mit diesem Programm nicht verwendet werden.",
                        "Resource file \"[*]\" cannot be used with this program."},
                       path);

    // The counts are read from left to right, as variables of one declaration are set in their
    // order. Rearranging the names would mix up the lists.
    const auto bitmapCount = number (), fiveCount = number (), pairCount = number (), textCount = number ();
    for (std::uint32_t i = 0; i < bitmapCount && bytes.Ok (); ++i)
    {
        Bitmap& bitmap = bitmaps.emplace_back ();
        // The length of the picture stands before the numbers, its bytes after them.
        const auto length = number (), idCount = number ();
        bitmap.background = number ();
        bitmap.transparent = number ();
        readNumbers (bytes, bitmap.ids, idCount);
        bitmap.file = bytes.GetBytes (length);
        // A picture cut short by the end of the payload is left to the last line of this method,
        // which reports damage.
        if (bytes.Ok () && !isBitmap (bitmap.file))
            return CuFail (15805,
                           {"Die [*]. Bitmap der Datei \"[*]\" konnte nicht geladen werden: [*]",
                            "Could not load bitmap number [*] of file \"[*]\": [*]"},
                           i + 1, path, CuSysError (platform::error::invalidParameter, "LoadImage"));
    }
    readList (bytes, fives, fiveCount, [&] (auto& record) { std::ranges::generate (record, number); });
    readList (bytes, pairs, pairCount, [&] (auto& record) { std::ranges::generate (record, number); });
    readList (bytes, texts, textCount,
              [&] (Text& text)
              {
                  text.id = number ();
                  text.text = bytes.GetText ();
              });
    if (fileVersion >= 3)
        readList (bytes, blocks, number (),
                  [&] (Block& block)
                  {
                      const auto length = number ();
                      readNumbers (bytes, block.words, number ());
                      block.data = bytes.GetBytes (length);
                  });
    if (fileVersion >= 4)
        std::ranges::generate (madeFor.parts, [&] { return bytes.Get<std::uint16_t> (); });
    return bytes.Ok () || failReading (15804, path);
}

// The file version decides what is written: with version 2, blocks and madeFor are left out even
// if they are filled.
std::string CwCompRes::Payload () const
{
    CuByteWriter bytes;
    bytes.PutText (program);
    bytes.PutText (remark);
    putNumbers (bytes, std::array {lengthOf (bitmaps), lengthOf (fives), lengthOf (pairs), lengthOf (texts)});
    for (const Bitmap& bitmap : bitmaps)
    {
        putNumbers (
            bytes, std::array {lengthOf (bitmap.file), lengthOf (bitmap.ids), bitmap.background, bitmap.transparent});
        putNumbers (bytes, bitmap.ids);
        bytes.PutBytes (bitmap.file);
    }
    for (const auto& record : fives)
        putNumbers (bytes, record);
    for (const auto& record : pairs)
        putNumbers (bytes, record);
    for (const Text& text : texts)
    {
        bytes.Put (text.id);
        bytes.PutText (text.text);
    }
    if (fileVersion >= 3)
    {
        bytes.Put (lengthOf (blocks));
        for (const Block& block : blocks)
        {
            putNumbers (bytes, std::array {lengthOf (block.data), lengthOf (block.words)});
            putNumbers (bytes, block.words);
            bytes.PutBytes (block.data);
        }
    }
    if (fileVersion >= 4)
        for (const std::uint16_t part : madeFor.parts)
            bytes.Put (part);
    return std::move (bytes.Data ());
}

bool CwCompRes::Save (std::string_view path) const
{
    const auto packed =
        CuArc::PackData (CuBuiltinKey (CuKey::Resource), Payload (), CuArc::Compress | CuArc::Encipher);
    if (!packed)
        return false;
    CuByteWriter content;
    putNumbers (content, std::array {fileVersion, dataVersion, lengthOf (packed->stored), packed->packedLength,
                                     packed->unpackedLength});
    // At this point the content is just the 20 bytes of the header, which is what Read sums.
    // Nothing may be put in between.
    content.Put (CuCrc32 (0, content.Data ()));
    content.PutBytes (packed->stored);
    content.Put (CuCrc32 (0, packed->stored));
    // The whole file is put together in memory first, so a failure to pack leaves the path
    // untouched.
    return CuFile::ReplaceContent (path, content.Data ());
}
