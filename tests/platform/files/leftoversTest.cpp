// What is half written goes with the program, however it ends.
#include "platform/files/leftovers.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

TEST (Leftovers, goAtTheExit)
{
    // The block runs in a child process, so std::exit ends only that one, and the checks below
    // look at what it left on the disk.
    EXPECT_EXIT (
        {
            for (const char* const name : {"C:\\half", "C:\\whole"})
            {
                platform::replaceFile ({name}, "x");
                platform::removeAtExit ({name});
            }
            platform::keepAtExit ({"C:\\whole"});
            std::exit (0);
        },
        testing::ExitedWithCode (0), "");
    // "half" was still registered when the child ended, while keepAtExit had taken "whole" off
    // again.
    EXPECT_FALSE (platform::fileAttributes ({"C:\\half"}));
    EXPECT_TRUE (platform::fileAttributes ({"C:\\whole"}));
}

TEST (Leftovers, ofKilledProgramsGoWhenAFileBesideThemIsReplaced)
{
    platform::createDirectory ({"C:\\beside"});
    std::string killed = "C:\\beside\\" + platform::passingName ();
    // The tail from the last hyphen before the final character gives way to "-999999999-1", a
    // number beyond any process Linux hands out.
    killed.replace (killed.rfind ('-', killed.size () - 2), std::string::npos, "-999999999-1");
    platform::File ({killed}, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateNew});
    ASSERT_TRUE (platform::fileAttributes ({killed}));
    EXPECT_TRUE (platform::replaceFile ({"C:\\beside\\text"}, "new"));
    EXPECT_FALSE (platform::fileAttributes ({killed}));
}
