/*
 * Checks the rules by which an existing file gives way to a fresh one, from version, language,
 * date and flags, and the reading of these values from a program file. For the second part a
 * minimal executable is put together in memory: node builds the version tree, programWithVersion
 * wraps it in headers and resource directories, and the test writes it to disk. Offsets and
 * lengths are worked out by hand, so a change in one part shifts those after it.
 */
#include "archive/CuArcVersion.h"

#include "base/CuBytes.h"
#include "files/CuVersionResource.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

namespace
{
// In Windows the low ten bits are the language and the rest is the region: 0x407 and 0xC07 both
// give 7, while 0x409 gives 9. German and Austrian therefore count as one language.
constexpr std::uint16_t German = 0x407, English = 0x409, Austrian = 0xC07;

CuFileVersion fileWith (std::uint64_t version, std::uint16_t language, int second)
{
    return {version, language, second * platform::unitsPerSecond};
}

void pad (std::string& bytes)
{
    // Rounds up to a multiple of four and fills with zeros: 6 bytes become 8, and 8 stay 8.
    bytes.resize ((bytes.size () + 3) / 4 * 4);
}

// A node of a version resource; the length of a text counts its characters.
std::string node (std::string_view name, std::string value, bool isText, const std::string& children = {})
{
    CuByteWriter bytes;
    for (const char c : name)
        bytes.Put (static_cast<std::uint16_t> (c));
    bytes.Put (std::uint16_t {0});
    // The six dots keep room for the header, so that padding is counted from the start of the
    // node. For "Translation", 6 + 24 bytes are padded to 32, and a value of 4 makes 36.
    std::string body = "......" + bytes.Data ();
    pad (body);
    body += value;
    if (!children.empty ())
        pad (body), body += children;
    CuByteWriter header;
    // Taken before the last padding, which only aligns the next node and is not part of this one's
    // length.
    header.Put (static_cast<std::uint16_t> (body.size ()));
    header.Put (static_cast<std::uint16_t> (isText ? value.size () / 2 : value.size ()));
    header.Put (static_cast<std::uint16_t> (isText));
    body.replace (0, 6, header.Data ());
    pad (body);
    return body;
}

std::string numbers (std::initializer_list<std::uint32_t> list)
{
    CuByteWriter bytes;
    for (const std::uint32_t number : list)
        bytes.Put (number);
    return bytes.Data ();
}

// The smallest program that has a version: headers and one section, which begins at 0x200 and lies at 0x1000 in memory.
std::string programWithVersion ()
{
    const std::string fixed =
        numbers ({0xFEEF04BD, 0x10000, 0x10002, 0x30004, 0x50006, 0x70008}) + std::string (28, '\0');
    // The length is given because the text contains zero bytes, at the first of which the string
    // would otherwise end.
    const std::string text = node ("FileDescription", std::string ("H\0i\0\0\0", 6), true);
    const std::string version =
        node ("VS_VERSION_INFO", fixed, false,
              node ("StringFileInfo", "", true, node ("040704B0", "", true, text)) +
                  node ("VarFileInfo", "", true, node ("Translation", numbers ({0x04B00407}), false)));
    // A resource directory with one entry takes 24 bytes. The three thus lie at 0, 0x18 and 0x30
    // and the data entry at 0x48; the high bit of a target marks a further directory. The version
    // follows at 0x58, hence the address 0x1058.
    const auto directory = [] (std::uint32_t id, std::uint32_t target) {
        return numbers ({0, 0, 0, 0x10000, id, target});
    };
    const std::string resources = directory (16, 0x80000018) + directory (1, 0x80000030) + directory (0x407, 0x48) +
                                  numbers ({0x1058, static_cast<std::uint32_t> (version.size ()), 0, 0}) + version;
    // The number 64 at offset 60 tells where the PE header begins. The optional header starts at
    // 88, and 112 bytes into it stands the entry for the resources.
    std::string program = "MZ" + std::string (58, '\0') + numbers ({64, 0x4550, 0x1014C, 0, 0, 0, 0xE0}) +
                          std::string ("\x0B\x01", 2) + std::string (110, '\0') + numbers ({0x1000, 0x1000});
    program.resize (64 + 24 + 0xE0);
    program += "resource" + numbers ({0x1000, 0x1000, 0x1000, 0x200});
    program.resize (0x200);
    return program + resources;
}
}

TEST (FileVersion, decidesWhatIsReplaced)
{
    using namespace CuArc;
    const CuFileVersion none {CuFileVersion::None, CuFileVersion::NoLanguage, 100 * platform::unitsPerSecond};
    // The dates of identical versions may differ by two seconds: with KeepIdentical, 10 against 12
    // keeps the file and 10 against 13 replaces it. Where the existing file has no version, the
    // date decides. The preferred language passed below is German.
    struct
    {
        CuFileVersion existing, fresh;
        unsigned flags;
        bool replaced;
    } const cases[] = {
        {fileWith (5, German, 10), fileWith (4, German, 20), 0, false},
        {fileWith (5, German, 10), fileWith (4, German, 20), PreferDate, true},
        {fileWith (5, German, 10), fileWith (5, German, 12), 0, true},
        {fileWith (5, German, 10), fileWith (5, German, 12), KeepIdentical, false},
        {fileWith (5, German, 10), fileWith (5, German, 13), KeepIdentical, true},
        {none, fileWith (5, German, 99), KeepIdentical, false},
        {none, fileWith (5, German, 90), 0, false},
        {none, fileWith (5, German, 110), 0, true},
        {fileWith (5, English, 10), fileWith (6, German, 10), 0, true},
        {fileWith (5, English, 10), fileWith (6, German, 10), NeverOtherLanguage, false},
        {fileWith (5, English, 10), fileWith (6, German, 10), PreferredLanguage, true},
        {fileWith (5, German, 10), fileWith (6, English, 10), PreferredLanguage, false},
        {fileWith (5, Austrian, 10), fileWith (6, German, 10), NeverOtherLanguage, true},
    };
    for (const auto& [existing, fresh, flags, replaced] : cases)
        EXPECT_EQ (DecideReplace (existing, fresh, ReplaceMode::ByVersion, flags, German), replaced)
            << &existing - &cases->existing;
}

TEST (FileVersion, isReadFromPrograms)
{
    const std::string program = programWithVersion ();
    const auto load = [] (const std::string& path, std::string_view content)
    {
        // CreateNew fails if the file exists, so every call needs a new name. The temporary is
        // closed at the end of the statement, before Load opens the file.
        platform::File ({path}, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateNew})
            .write (content);
        return CuVersionResource::Load (path);
    };
    const auto version = load ("C:\\a.exe", program);
    ASSERT_TRUE (version);
    EXPECT_EQ (version->fileVersion, 0x0001000200030004u);
    EXPECT_EQ (version->productVersion, 0x0005000600070008u);
    EXPECT_EQ (*version->texts.Find ("040704B0")->Find ("filedescription"), "Hi");
    EXPECT_EQ (CuArc::GetFileVersion ("C:\\a.exe").language, German);
    EXPECT_EQ (CuArc::CheckReplace ("C:\\a.exe", fileWith (1, German, 0), CuArc::ReplaceMode::ByVersion, 0, 0),
               false);
    // CuFileVersion counts in local time, so the time from the file system is converted first.
    const CuFileVersion same {version->fileVersion, German,
                              *platform::toLocalTime (platform::fileInfo ({"C:\\a.exe"})->times.written)};
    for (const unsigned flags : {0u, unsigned {CuArc::KeepIdentical}})
        EXPECT_EQ (CuArc::CheckReplace ("C:\\a.exe", same, CuArc::ReplaceMode::ByVersion, flags, 0), flags == 0);
    EXPECT_EQ (CuArc::CheckReplace ("C:\\a.exe", {}, CuArc::ReplaceMode::Never, 0, 0), false);
    // Never protects existing files only; a missing one may still be written.
    EXPECT_EQ (CuArc::CheckReplace ("C:\\missing", {}, CuArc::ReplaceMode::Never, 0, 0), true);

    // Damaged ones count as files without a version, whatever is wrong with them.
    for (std::size_t i = 0; i < program.size (); ++i)
    {
        // The results are not checked, since some changes leave the version readable. What matters
        // is that Load returns for every flipped byte and every length, from the empty file on.
        std::string damaged = program;
        damaged[i] ^= 0xFF;
        load ("C:\\damaged " + std::to_string (i), damaged);
        load ("C:\\cut off " + std::to_string (i), program.substr (0, i));
    }
}
