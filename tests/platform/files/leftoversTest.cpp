// What is half written goes with the program, however it ends.
#include "platform/files/leftovers.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST (Leftovers, goAtTheExit)
{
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
    EXPECT_FALSE (platform::fileAttributes ({"C:\\half"}));
    EXPECT_TRUE (platform::fileAttributes ({"C:\\whole"}));
}
