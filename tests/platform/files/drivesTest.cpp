/*
 * Tests how paths of the program lead to the host and back, and how drives are added. C: lies in
 * drive_c below the home directory and Z: is the root of the host; further drives come from the
 * file "drives" or from defineDrive. Relative paths depend on the current directory, which is
 * remembered for each drive.
 */
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/home.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include <sys/wait.h>
#include <unistd.h>

using namespace platform;

TEST (Drives, pathsLeadToTheHostAndBack)
{
    const std::string tree = homeDirectory () + "/drive_c";
    struct Case
    {
        std::string path, host;
    };
    // System32 leads to SysWOW64 and sysnative to the real System32, as for a 32-bit program on
    // 64-bit Windows.
    for (const Case& test : {Case {"C:\\Windows\\System32", tree + "/Windows/SysWOW64"},
                             Case {"c:\\WINDOWS\\sysnative", tree + "/Windows/System32"}, Case {"Z:\\", "/"},
                             Case {"Z:\\tmp\\x.txt", "/tmp/x.txt"}, Case {"\\\\?\\C:\\Users", tree + "/Users"},
                             Case {"C:\\Windows\\..\\Users\\.", tree + "/Users"}})
        EXPECT_EQ (hostPath ({test.path}), test.host) << test.path;
    EXPECT_EQ (programPath (tree + "/Windows"), "C:\\Windows");
    // The question mark becomes the byte 8F and its number in four hex digits. The literal is
    // split because the digits would otherwise belong to the escape.
    EXPECT_EQ (programPath ("/etc/../tmp/a?"), "Z:\\tmp\\a\x8F"
                                               "003F");
    // The second ".." would lead above the root of the drive.
    EXPECT_FALSE (hostPath ({"\\\\?\\C:\\Windows\\..\\.."}));

    // The second member switches the detour to SysWOW64 off.
    EXPECT_EQ (hostPath ({"C:\\Windows\\System32", true}), tree + "/Windows/System32");
}

TEST (Drives, lettersAndNetworkPathsAreAddedBySetting)
{
    const std::string data = homeDirectory () + "/data", share = homeDirectory () + "/share";
    std::filesystem::create_directories (data + "/sub");
    std::filesystem::create_directories (share);
    std::ofstream (homeDirectory () + "/drives") << "d: " << data << "/\r\n\\\\server\\my files " << share << '\n';

    EXPECT_EQ (hostPath ({"D:\\sub"}), data + "/sub");
    // Opened by way of Z:, the directory is still reported under its own drive D:.
    EXPECT_EQ (File ({"Z:" + programPath (data).substr (2) + "\\sub"}, {.directories = true}).finalPath ()->text,
               "\\\\?\\D:\\sub");
    EXPECT_EQ (hostPath ({"\\\\SERVER\\My Files\\x"}), share + "/x");
    EXPECT_EQ (File ({"\\\\server\\my files"}, {.directories = true}).finalPath ()->text,
               "\\\\?\\UNC\\server\\my files\\");
    // Bit 0 is A, so these are C, D and Z. The network path has no letter.
    EXPECT_EQ (driveMask (), 1u << 2 | 1u << 3 | 1u << 25);

    EXPECT_FALSE (driveTarget ('x'));
    ASSERT_TRUE (defineDrive ('x', "D:\\sub"));
    // A second definition hides the first, which comes back when the second is removed.
    ASSERT_TRUE (defineDrive ('X', "C:\\"));
    EXPECT_EQ (driveTarget ('X'), "\\??\\C:\\");
    EXPECT_TRUE (removeDrive ('X'));
    // D comes from the settings, so it can be neither defined anew nor removed.
    EXPECT_FALSE (defineDrive ('D', "C:\\"));
    EXPECT_EQ (driveTarget ('X'), "\\??\\D:\\sub");
    EXPECT_EQ (hostPath ({"X:\\a"}), data + "/sub/a");
    EXPECT_TRUE (removeDrive ('X'));
    EXPECT_FALSE (removeDrive ('D'));
    EXPECT_FALSE (hostPath ({"X:\\a"}));
}

TEST (Drives, programsThatAssignThemAtOnceLoseNone)
{
    const std::string letters = "EFGHIJKL";
    // One process for each letter, so that the definitions meet. With _exit, a child leaves
    // without going on with the tests.
    for (const char letter : letters)
        if (fork () == 0)
            _exit (defineDrive (letter, "C:\\") ? 0 : 1);
    while (wait (nullptr) > 0)
    {
    }
    for (const char letter : letters)
        EXPECT_TRUE (driveTarget (letter)) << letter;
}

TEST (Drives, eachDriveHasItsCurrentDirectory)
{
    ASSERT_TRUE (setCurrentDirectory ("C:\\Windows"));
    EXPECT_EQ (hostPath ({"x"}), homeDirectory () + "/drive_c/Windows/x");
    ASSERT_TRUE (setCurrentDirectory ("Z:\\tmp"));
    EXPECT_EQ (std::filesystem::current_path (), "/tmp");
    // C: keeps its directory while Z: is the current drive. So "C:x" starts there, but "\x" at the
    // root of Z:.
    EXPECT_EQ (currentDirectory ('c'), "C:\\Windows");
    EXPECT_EQ (hostPath ({"C:x"}), homeDirectory () + "/drive_c/Windows/x");
    EXPECT_EQ (hostPath ({"\\x"}), "/x");
    EXPECT_FALSE (setCurrentDirectory ("Z:\\tmp\\missing"));
    EXPECT_EQ (currentDirectory (), "Z:\\tmp");
}
