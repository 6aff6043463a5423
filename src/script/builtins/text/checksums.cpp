// Checksums of texts and files.
//
// A checksum of data in pieces begins each piece with the checksum of those before.
#include "script/builtins/files/Progress.h"

#include "base/CuCrc.h"
#include "base/CuFormat.h"
#include "files/CuFileChecksum.h"

namespace
{
enum CrcFlag : std::int64_t
{
    CaseSensitive = 1,   // for texts
    CaseInsensitive = 2, // for files
    NewMode = 4,         // over the text in UTF-16
    TextFile = 8,
    SkipWhitespace = 0x80000000, // and, where nothing is skipped:
    Silent = 0x80000000
};

constexpr std::int64_t defaultFlags = CaseSensitive;

// The text that counts.
std::string_view counted (const CwSCall& call, std::int64_t flags, std::string& room)
{
    if (!(flags & SkipWhitespace))
        return call.Text (0);
    room = call.Text (0);
    std::erase_if (room, [] (char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; });
    return room;
}
}

bool Func_CalcCrc (CwSCall& call)
{
    const auto flags = call.UInt32 (1, defaultFlags), start = call.UInt32 (2);
    if (!flags || !start)
        return false;
    std::string room;
    const std::string_view text = counted (call, *flags, room);
    const auto crc = *flags & NewMode ? (*flags & CaseSensitive ? CuCrc32Wide : CuCrc32WideLower)
                                      : (*flags & CaseSensitive ? CuCrc32 : CuCrc32NoCase);
    return call.Return (crc (static_cast<std::uint32_t> (*start), text));
}

bool Func_CalcCrc64 (CwSCall& call)
{
    const auto flags = call.UInt32 (1, defaultFlags);
    if (!flags)
        return false;
    std::string room;
    const std::string_view text = counted (call, *flags, room);
    const auto crc = !(*flags & CaseSensitive) ? CuCrc64WideLower : *flags & NewMode ? CuCrc64Wide : CuCrc64;
    return call.Return (static_cast<std::int64_t> (crc (static_cast<std::uint64_t> (call.Integer (2)), text)));
}

bool Func_CalcFileCrc (CwSCall& call)
{
    const std::string file = CwSPath (call, 0);
    const auto flags = call.UInt32 (1, defaultFlags), start = call.UInt32 (2), limit = call.UInt32 (3);
    if (!flags || !start || !limit || call.checkOnly)
        return flags && start && limit;
    const auto crc = CuFileCrc32 (file,
                                  {.isOldForm = !(*flags & NewMode),
                                   .ignoreCase = bool (*flags & CaseInsensitive),
                                   .ignoreWhiteSpace = bool (*flags & SkipWhitespace),
                                   .asText = bool (*flags & TextFile),
                                   .limit = static_cast<std::uint32_t> (*limit)},
                                  static_cast<std::uint32_t> (*start));
    return crc && call.Return (*crc);
}

bool Func_CalcFileCrc64 (CwSCall& call)
{
    const std::string file = CwSPath (call, 0);
    const auto flags = call.UInt32 (1);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    std::function<void (const CuFileChecksumProgress&)> progress;
    if (const auto tell = CwSProgress (call, *flags, false))
        progress = [&file, tell] (const CuFileChecksumProgress& now)
        {
            tell (CuFormat ({"Verarbeite Datei \"[*]\": [*] Prozent", "Processing file \"[*]\": [*] percent"}, file,
                            now.done * 100 / now.total));
        };
    const auto crc = CuFileChecksum (file, static_cast<std::uint64_t> (call.Integer (2)), nullptr, progress);
    return crc && call.Return (static_cast<std::int64_t> (*crc));
}
