/*
 * Mounts a FUSE file system whose server leaves all questions open, and checks that
 * platform::serverAnswers gives up on paths that lead there while a neighbouring path still
 * answers. The steps build on each other: the mount is first found stuck, then its descriptor is
 * closed so that calls fail, and the same path must then count as answering. Without the right to
 * mount, the directory is removed and the test skipped.
 */
#include "platform/inside/servers.h"

#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/impatience.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include <filesystem>

// Who has such a directory among his favourites would wait for a window that does not paint any more.
TEST (Servers, holdNoWindowWhenTheyHaveGone)
{
    const std::filesystem::path here =
        std::filesystem::temp_directory_path () / ("servers" + std::to_string (getpid ()));
    std::filesystem::create_directories (here / "served");
    // The target is relative to the link's own directory, so "link/file" leads to served/data/file
    // on the mount without naming it.
    std::filesystem::create_symlink ("served/data", here / "link");
    const int server = open ("/dev/fuse", O_RDWR | O_CLOEXEC); // who never answers what is asked there
    const std::string options = "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string (server);
    // The mount must come last: only in a private namespace does it stay out of sight of other
    // processes.
    const bool isMounted = server >= 0 && unshare (CLONE_NEWNS) == 0 &&
                           mount (nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                           mount ("host:/data", (here / "served").c_str (), "fuse", 0, options.c_str ()) == 0;
    if (isMounted)
    {
        constexpr std::uint32_t patience = 50;
        EXPECT_TRUE (platform::serverAnswers (here / "file", patience));
        EXPECT_FALSE (platform::serverAnswers (here / "link/file", patience));
        EXPECT_EQ (platform::lastError (), platform::error::badNetworkPath);
        EXPECT_FALSE (platform::serverAnswers (here / "served")) << "it is known by now";
        {
            const platform::Impatience impatience;
            const auto entries = platform::listDirectory ({platform::programPath (here.string ())});
            EXPECT_TRUE (entries && entries->size () == 2) << "the others can be seen";
        }
        close (server); // from now on calls fail, which is an answer
        for (int left = 5000; left > 0 && !platform::serverAnswers (here / "served"); --left)
            usleep (1000);
        EXPECT_TRUE (platform::serverAnswers (here / "served"));
        // Has to go before remove_all, which would otherwise walk into the mount.
        umount2 ((here / "served").c_str (), MNT_DETACH);
    }
    std::filesystem::remove_all (here);
    if (!isMounted)
        GTEST_SKIP () << "Only the administrator can mount.";
}
