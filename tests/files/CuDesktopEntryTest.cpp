/*
 * Checks that a link written as a desktop entry says the same when read back, and that a command
 * written by others is understood too. The tests build a CuLinkFile, write it with DesktopEntryOf,
 * look at the Exec line and hand the text to ParseLink.
 */
#include "files/CuDesktopEntry.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST (DesktopEntry, startsWhatTheLinkStarts)
{
    const CuLinkFile link {.target = "Z:\\bin\\echo",
                           .arguments = "-e \"a \\\"b\\\" $HOME 100% `id` c\\d\" \"\" Z:\\usr",
                           .workDirectory = "Z:\\usr",
                           .description = "Größe",
                           .iconIndex = 3,
                           .showCommand = 7};
    const std::string entry = CuStuff::DesktopEntryOf (link, "Echo");
    // Escaped twice, for the quoted argument and again for the value of the key: the one backslash
    // in c\d becomes four, while a percent sign is just doubled.
    EXPECT_THAT (entry,
                 testing::HasSubstr ("\nExec=\"/bin/echo\" \"-e\" \"a \\\\\"b\\\\\" \\\\$HOME 100%% \\\\`id\\\\` "
                                     "c\\\\\\\\d\" \"\" \"/usr\"\nPath=/usr\n"));
    const auto read = CuStuff::ParseLink (entry);
    ASSERT_TRUE (read);
    EXPECT_EQ (read->arguments, link.arguments);
    EXPECT_EQ (read->description + std::to_string (read->iconIndex) + std::to_string (read->showCommand), "Größe37");

    // Somebody has changed the command, or another program has made all of it.
    const std::string changed = entry + "Exec=sh -c \"echo \\\\$HOME 100%%\" %U /usr\n";
    const auto other = CuStuff::ParseLink (changed);
    ASSERT_TRUE (other);
    EXPECT_EQ (other->target + ' ' + other->arguments, "sh -c \"echo $HOME 100%\" Z:\\usr");
    EXPECT_EQ (other->workDirectory + other->description, "Z:\\usrGröße");
    EXPECT_FALSE (CuStuff::ParseLink ("[Desktop Entry]\nType=Link\nURL=http://x\n"));
}

TEST (DesktopEntry, opensNetworkPathsOnTheDesktop)
{
    const std::string entry = CuStuff::DesktopEntryOf ({.target = "\\\\server\\projects\\Größe 1"}, "Projects");
    EXPECT_THAT (entry, testing::HasSubstr ("\nExec=xdg-open \"smb://server/projects/Gr\xC3\xB6\xC3\x9F"
                                            "e 1\"\n"));
    const auto read = CuStuff::ParseLink (entry);
    ASSERT_TRUE (read);
    EXPECT_EQ (read->target, "\\\\server\\projects\\Größe 1");
}
