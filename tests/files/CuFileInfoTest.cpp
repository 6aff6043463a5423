/*
 * Checks how programs are told apart by their headers, how a version is held against its limits,
 * how a file in use is opened, how stored bytes become text, and where drives and system folders
 * lead. Where a result depends on the disk, a test first puts the file, drive or lock in place and
 * then asks CuStuff. A failed call gives an empty or false result, and its text is fetched with
 * takeMessages, so texts of earlier steps have to be taken away before a new one is compared.
 */
#include "files/CuFileInfo.h"
#include "files/CuStoredText.h"
#include "system/CuSystemDirs.h"

#include "messages.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace
{
// The beginning of a program with a second header.
std::string program (std::string_view second)
{
    // 2 + 0x3A + 4 bytes make 0x40. The four bytes at 0x3C hold the little-endian offset 0x40,
    // which is just where the second header is appended.
    std::string text = "MZ" + std::string (0x3A, '\0') + '\x40' + std::string (3, '\0');
    return text.append (second);
}
}

TEST (FileInfo, kindsOfPrograms)
{
    struct Case
    {
        std::string content;
        std::uint32_t code;
        const char* description;
    };
    using namespace std::string_literals;
    // The two bytes behind "PE\0\0" name the processor: 0x014C for 32 bit, 0x8664 for 64 bit. In
    // the "NE" header the byte at 0x36 names the system, and 2 is Windows. "MZ" alone has no
    // second header and counts as MS-Dos.
    for (const Case& test : {Case {program ("PE\0\0\x4C\x01"s + std::string (32, '\0')), 0, "Windows 32 bit"},
                             Case {program ("PE\0\0\x64\x86"s + std::string (32, '\0')), 6, "Windows 64 bit"},
                             Case {program ("NE"s + std::string (0x34, '\0') + '\2'), 2, "Windows 16 bit"},
                             Case {"MZ", 1, "MS-Dos"}, Case {"#!/bin/sh\n", 4, "POSIX"}})
    {
        ASSERT_TRUE (platform::replaceFile ({"C:\\a.exe"}, test.content));
        const auto type = CuStuff::GetBinaryType ("C:\\a.exe");
        ASSERT_TRUE (type) << test.description;
        EXPECT_EQ (type->code, test.code);
        EXPECT_EQ (type->description, test.description);
    }
    ASSERT_TRUE (platform::replaceFile ({"C:\\a.exe"}, "text"));
    EXPECT_FALSE (CuStuff::GetBinaryType ("C:\\a.exe"));
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't retrieve information on file \"C:\\a.exe\": "));
    EXPECT_FALSE (CuStuff::GetFileVersion ("C:\\a.exe"));
    EXPECT_EQ (platform::lastError (), platform::error::resourceTypeNotFound);
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't retrieve the version for file \"C:\\a.exe\": "));
}

TEST (FileInfo, versionsWithinTheLimitsAreRead)
{
    constexpr std::uint32_t none = CuStuff::NoVersionLimit;
    EXPECT_TRUE (CuStuff::CheckFileVersion ("f", 3, none, none, 1));
    EXPECT_TRUE (CuStuff::CheckFileVersion ("f", 3, 3, 3, 1));
    // The third argument is the lowest version allowed, the fourth the highest, and both limits
    // belong to the range. Version 3 breaks both here, and the lower one is reported.
    EXPECT_FALSE (CuStuff::CheckFileVersion ("f", 3, 4, 2, 1));
    EXPECT_TRUE (takeMessages ().starts_with ("Version 3 of file \"f\" is expired"));
    EXPECT_FALSE (CuStuff::CheckFileVersion ("", 3, none, 2, 1));
    EXPECT_TRUE (takeMessages ().starts_with ("Version 3 is unknown, the data"));
}

TEST (FileInfo, writersWaitForOthersAndReadersDoNot)
{
    const platform::OpenMode alone = {platform::Access::ReadWrite, platform::Share::None,
                                      platform::Disposition::OpenAlways};
    platform::File other ({"C:\\busy"}, alone);
    ASSERT_TRUE (other);
    EXPECT_FALSE (CuStuff::CreateFileRetry ({"C:\\busy"}, {}));
    // The thread uses other by reference, so it must be joined before other goes out of scope.
    // Until it closes the file, the writer below can only succeed by trying again.
    std::thread later (
        [&]
        {
            std::this_thread::sleep_for (std::chrono::milliseconds (50));
            other.close ();
        });
    EXPECT_TRUE (CuStuff::CreateFileRetry ({"C:\\busy"}, alone));
    later.join ();
}

TEST (FileInfo, storedTexts)
{
    using namespace std::string_literals;
    struct Case
    {
        std::string bytes;
        bool mayBeOem;
        const char* text;
        CuBom encoding;
    };
    // Expected letters are single bytes of code page 1252. UTF-8 without a mark is converted but
    // reported as Ansi. Byte 0x84 becomes an OEM "ä" in "hätte", but stays as it is beside an "ü"
    // that is already Ansi.
    for (const Case& test :
         {Case {"\xFE\xFF\0\xE4\0\r\0\n\0b"s, false, "ä\nb", CuBom::Utf16Be},
          Case {"\xEF\xBB\xBF\xC3\xA4\r", false, "ä\n", CuBom::Utf8}, Case {"\xC3\xA4", false, "ä", CuBom::Ansi},
          Case {"\xE4", true, "ä", CuBom::Ansi}, Case {"h\x84tte", true, "hätte", CuBom::Ansi},
          Case {"ü\x84", true, "ü\x84", CuBom::Ansi}})
    {
        CuBom encoding {};
        EXPECT_EQ (CuStuff::LoadStoredFile (test.bytes, "f", &encoding, test.mayBeOem), test.text);
        EXPECT_EQ (encoding, test.encoding);
    }
    // These four bytes mark UTF-32. Their first two are also the mark of UTF-16, so looking at two
    // bytes would not be enough.
    EXPECT_FALSE (CuStuff::LoadStoredFile ("\xFF\xFE\0\0a\0\0\0"s, "f"));
    EXPECT_TRUE (takeMessages ().starts_with ("An error occurred while loading the file \"f\""));
}

TEST (SystemDirs, drivesAndFolders)
{
    ASSERT_TRUE (platform::createDirectory ({"C:\\data"}));
    ASSERT_TRUE (platform::defineDrive ('x', "C:\\data"));
    // The answer is the target of the drive alone, without the rest of the path. Drives that are
    // not substituted, unknown drives and network paths all give an empty text.
    EXPECT_EQ (CuStuff::GetSubstTarget ("x:\\a"), "C:\\data");
    EXPECT_EQ (CuStuff::GetSubstTarget ("C:\\Windows"), "");
    EXPECT_EQ (CuStuff::GetSubstTarget ("Q:\\"), "");
    EXPECT_EQ (CuStuff::GetSubstTarget ("\\\\server\\share"), "");

    EXPECT_EQ (CuStuff::GetSystemDir (CuStuff::SystemDir::System), "C:\\Windows\\System32");
    EXPECT_EQ (CuStuff::GetSystemDir (CuStuff::SystemDir::WindowsVariable), "C:\\Windows");
    EXPECT_EQ (CuStuff::GetSpecialFolder (platform::Folder::Profile), platform::programPath (getenv ("HOME")));
    EXPECT_FALSE (CuStuff::GetSpecialFolder (platform::Folder::Printers));

    const auto space = CuStuff::GetDiskFreeSpace ("C:", true);
    ASSERT_TRUE (space);
    EXPECT_GE (space->total, space->free);
    EXPECT_GE (space->free, space->freeForCaller);
    takeMessages ();
    EXPECT_FALSE (CuStuff::GetDiskFreeSpace ("Q:", true));
    EXPECT_TRUE (takeMessages ().starts_with ("Couldn't determine free storage on  \"Q:\\\": "));
}
