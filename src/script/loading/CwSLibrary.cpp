// Layout of a library: a header of ten 32-bit words, the last one its checksum; the payload; its checksum. The header
// begins with the version and the lengths of the payload: as stored, compressed, and unpacked.
#include "script/loading/CwSLibrary.h"

#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuMemFmt.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileB.h"
#include "files/CuFileInfo.h"
#include "files/CuTempName.h"
#include "script/loading/CwSReadFile.h"
#include "settings/CuSettings.h"
#include "text/CuSplitPath.h"

namespace
{
// Ten words of 4 bytes make 40. The header's checksum covers the first 36 of them, all but itself.
constexpr std::size_t headerSize = 40, checksumSize = 4;
constexpr int contentId = 14749;

constexpr CuText readError {"Beim Einlesen der Datei \"[*]\" ist ein Fehler aufgetreten.",
                            "An error occurred while reading file \"[*]\"."};

struct Payload
{
    std::uint32_t version = 0;
    std::string content;
};

// Opens the envelope from the outside in: version, header checksum, payload checksum, deciphering,
// decompression. Each step relies on the one before, and each has its own message number, which
// tells how far a damaged file got.
std::optional<Payload> unpack (std::string_view path, std::string_view bytes)
{
    const auto fail = [&] (int id)
    {
        CuFail (id, readError, path);
        return std::nullopt;
    };
    CuByteReader in (bytes);
    const auto version = in.Get<std::uint32_t> ();
    // Comes before the checksums, so that a file of an unsupported version is reported as that and
    // not as damaged.
    if (!CuStuff::CheckFileVersion (path, version, 1, 2, 14739))
        return std::nullopt;
    const auto storedLength = in.Get<std::uint32_t> (), packedLength = in.Get<std::uint32_t> (),
               length = in.Get<std::uint32_t> ();
    // Passes over 40 - 4 - 16 = 20 bytes, the five header words not used here, so that the next
    // read meets the header's checksum.
    in.GetBytes (headerSize - checksumSize - 4 * sizeof (std::uint32_t));
    const auto headerSum = in.Get<std::uint32_t> ();
    // One Ok covers all reads so far. It is asked first, so a file shorter than its header fails
    // before its sum is compared.
    if (!in.Ok () || CuCrc32 (0, bytes.substr (0, headerSize - checksumSize)) != headerSum)
        return fail (14740);
    // The length can be used now because the header's checksum has confirmed it; too few bytes
    // behind it show in the next Ok.
    const std::string_view stored = in.GetBytes (storedLength);
    const auto sum = in.Get<std::uint32_t> ();
    if (!in.Ok () || CuCrc32 (0, stored) != sum)
        return fail (14741);

    // The deciphered data may be longer than the compressed data, but not shorter. With 13
    // compressed bytes and 16 deciphered ones, the last 3 are cut off before decompression.
    const auto packed = CuBlowFish (CuBuiltinKey (CuKey::Library)).Unpack (stored, CuEnvelope::With);
    if (!packed || packed->size () < packedLength)
        return fail (14742);
    CuZipUnpacker unpacker;
    const auto content = unpacker.Unpack (std::string_view (*packed).substr (0, packedLength), length);
    if (!content)
        return fail (14743);
    return Payload {version, std::string (*content)};
}

// Version 1: a count, 20 bytes and five texts that nobody needs, and the sources as pairs of texts.
bool readTexts (std::string_view path, std::string_view content, CwSLibContent& library)
{
    CuByteReader in (content);
    auto count = in.Get<std::uint32_t> ();
    in.GetBytes (20);
    for (int i = 0; i < 5; ++i)
        in.GetText ();
    // The count comes from the file. The loop also ends when the reader fails, so a count that is
    // too high cannot keep it running past the end of the data.
    for (; count > 0 && in.Ok (); --count)
    {
        const std::string_view name = in.GetText ();
        library.sources.push_back ({std::string (name), std::string (in.GetText ())});
    }
    return in.Ok () || CuFail (contentId, readError, path);
}

// Version 2: structured data. Attributes and groups of sources describe them for people.
class ChunkReader
{
public:
    ChunkReader (std::string_view path, std::string_view content, CwSLibContent& library)
        : path_ (path), library_ (library)
    {
        ok_ = in_.Attach (contentId, content);
    }

    // The base chunk comes first because it holds the counts; then follows one chunk for each
    // source and one for each further file. The chunks must be read in this order.
    bool Run ()
    {
        std::uint32_t sources = 0, binFiles = 0;
        ReadBase (sources, binFiles);
        for (; sources > 0 && ok_; --sources)
            ReadSource ();
        for (; binFiles > 0 && ok_; --binFiles)
            ReadBinFile ();
        return ok_;
    }

private:
    void ReadBase (std::uint32_t& sources, std::uint32_t& binFiles)
    {
        // The version decides which fields follow: the count of further files from 2 on, the
        // needed libraries from 3 on, their flags from 4 on. Reading a field that an older version
        // lacks would shift everything behind it.
        const std::uint32_t version = Open ("Qtb.Base", 4);
        sources = Number ();
        // These four words and the text after them are read only to get past them.
        for (std::uint16_t word = 0, i = 0; i < 4 && ok_; ++i)
            ok_ = in_.GetU16 (contentId, word);
        Text ();
        if (version >= 2)
            binFiles = Number ();
        if (version < 3)
            return;
        for (auto count = Number (); count > 0 && ok_; --count)
            library_.libraries.push_back ({Text ()});
        // A second loop, since the flags stand together behind all the names. Only the lowest bit
        // counts: 3 means complain, 2 does not. Older versions keep the default, which is to
        // complain.
        if (version >= 4)
            for (CwSLibContent::Dependency& dependency : library_.libraries)
                dependency.complainIfMissing = Number () & 1;
    }

    void ReadSource ()
    {
        Open ("Qtb.File", 1);
        const std::string name = Text ();
        library_.sources.push_back ({name, Text ()});
        // Both counts stand before the first pair, so both must be read before any pairs are
        // passed over.
        const std::uint32_t attributes = Number ();
        std::uint32_t groups = Number ();
        PassPairs (attributes);
        // Each group begins with its own number of pairs.
        for (; groups > 0 && ok_; --groups)
            PassPairs (Number ());
    }

    void ReadBinFile ()
    {
        Open ("Qtb.BinFile", 1);
        const std::string id = Text (), name = Text ();
        bool stayInMemory = false; // all do, until somebody asks for them
        std::string data;
        // The flag is read only to reach the data behind it.
        ok_ = ok_ && in_.GetBool (contentId, stayInMemory) && in_.GetMem (contentId, data);
        library_.binFiles.emplace_back (path_, id, name, std::move (data));
    }

    void PassPairs (std::uint32_t count)
    {
        for (; count > 0 && ok_; --count)
            Text (), Text ();
    }

    // After a failure nothing more is read.
    std::uint32_t Open (std::string_view chunk, std::uint32_t newest)
    {
        std::uint32_t version = 0;
        ok_ = ok_ && in_.OpenChunk (contentId, chunk, 1, newest, version);
        return version;
    }
    std::uint32_t Number ()
    {
        std::uint32_t number = 0;
        ok_ = ok_ && in_.GetU32 (contentId, number);
        // A failed read gives 0, so loops that take their count from here do not run at all.
        return ok_ ? number : 0;
    }
    std::string Text ()
    {
        std::string text;
        ok_ = ok_ && in_.GetStr (contentId, text);
        return text;
    }

    std::string_view path_;
    CuMemFmt in_;
    CwSLibContent& library_;
    // Once false it stays false, since each read begins with "ok_ &&". Run can therefore test it
    // at the end for all reads together.
    bool ok_ = false;
};

// Behind the reason: what the file was wanted for.
void explainFailure (std::string_view path)
{
    // "tool.dll" gets the hint and then the general message; "tool.qtb" gets the general message
    // alone.
    if (!CuStrIEqual (CuStuff::GetExtension (path).value_or (""), "qtb"))
        CuFail (
            0,
            {"Bitte stellen Sie sicher, dass die Datei eine QTZ-Bibliothek ist; Windows-Bibliotheken (.DLL) müssen "
             "mit \"[*]\" geladen werden.",
             "Please ensure that the file is a QTZ library; windows libraries (.DLL) have to be loaded via \"[*]\"."},
            "EXTENSIONDLL");
    CuFail (0,
            {"Beim Lesen der QTZ-Bibliotheksdatei \"[*]\" ist ein Fehler aufgetreten.",
             "An error occurred while reading the QTZ library file \"[*]\"."},
            path);
}
}

// The version is that of the envelope, not of a chunk. Everything but 1 is read as chunks. After a
// failure, the sources and files read up to then are dropped with the library.
std::optional<CwSLibContent> ReadLibraryContent (std::string_view path, std::uint32_t version,
                                                 std::string_view content)
{
    CwSLibContent library;
    const bool ok = version == 1 ? readTexts (path, content, library) : ChunkReader (path, content, library).Run ();
    return ok ? std::optional (std::move (library)) : std::nullopt;
}

// The exact reason has been reported by unpack or by the content's reader when explainFailure adds
// its part.
std::optional<CwSLibContent> ReadLibrary (std::string_view path, std::string_view bytes)
{
    const auto payload = unpack (path, bytes);
    auto library = payload ? ReadLibraryContent (path, payload->version, payload->content) : std::nullopt;
    if (!library)
        explainFailure (path);
    return library;
}

std::optional<CwSLibContent> ReadLibraryFile (std::string_view path)
{
    // ReadLibrary explains its own failures, so explainFailure is called here only when the bytes
    // could not be read; otherwise the user would see it twice.
    if (const auto bytes = ReadBytes (path))
        return ReadLibrary (path, *bytes);
    explainFailure (path);
    return std::nullopt;
}

// Const for callers, though the first call moves the content from data_ to the disk. Later calls
// give the same path without writing again.
std::optional<std::string> CwSLibBinFile::GetPath () const
{
    if (path_)
        return *path_;
    // The name goes into the owning pointer before anything is written, so a failed write also
    // deletes the file that was begun.
    decltype (path_) path (
        new std::string (CuPath::MakeTempName (CuTempName::InTempDir | CuTempName::Create | CuTempName::Passing)));
    CuFileB file;
    if (!file.Open (*path, CuFileBOpenArgs::Create) || !file.Write (data_) || !file.Close ())
        return std::nullopt;
    // The memory is given up only after a complete write. After a failure data_ still holds the
    // content, and a later call can try again.
    data_ = {};
    path_ = std::move (path);
    return *path_;
}

// Runs when the owning object goes, or at the end of a failed GetPath. Moving a CwSLibBinFile
// moves the pointer along, so the file is deleted once, by its last owner.
void CwSLibBinFile::Delete::operator() (const std::string* path) const
{
    const CuMsgSuppress quiet;
    CuDrive::DeleteFileForced (*path);
    delete path;
}
