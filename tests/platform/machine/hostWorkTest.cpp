// What the host is told and what it tells, where a test cannot let it act.
#include "platform/machine/inside/hostWork.h"
#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/inside/driveTable.h"
#include "platform/users/rights.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace
{
// VELANTIS_HOME has to be set, because a path cannot be built from the null pointer getenv would
// return. Its drive_c directory is what the tests below see as C:.
std::filesystem::path home ()
{
    return std::getenv ("VELANTIS_HOME");
}
}

TEST (NetworkMounts, areThoseOfAllKinds)
{
    // The desktop keeps its network shares as directories below one mount, so their names are all
    // there is to tell server and share from. Only the smb one is expected in the result.
    const auto desktop = home () / "gvfs";
    std::filesystem::create_directories (desktop / "smb-share:server=srv,share=my%20data,user=anna");
    std::filesystem::create_directories (desktop / "sftp:host=srv");
    const std::string list = home () / "mounts";
    // Laid out like mountinfo of Linux. The number of optional fields varies, as "shared:5" shows,
    // so kind and source have to be counted from the lone hyphen. A space inside a field is
    // written as \040.
    std::ofstream (list) << "21 1 8:1 / / rw - ext4 /dev/sda1 rw\n"
                            "22 1 0:50 / /mnt/a\\040b rw,relatime shared:5 - cifs //srv/data\\040x rw,vers=3\n"
                            "23 1 0:51 / /srv/nfs rw - nfs4 box:/export rw\n"
                            "24 1 0:52 / "
                         << desktop.string () << " rw - fuse.gvfsd-fuse gvfsd-fuse rw,user_id=" << geteuid ()
                         << "\n25 1 0:53 / /home/eve/trap rw - fuse.sshfs //srv/data\\040x rw,user_id=4711\n";
    std::string found;
    for (const platform::NetworkMount& mount : platform::networkMounts (list))
        found += mount.remote + ' ' + std::filesystem::path (mount.directory).filename ().string () + ' ' +
                 mount.kind + '\n';
    // Sources of either style become \\server\share: //srv/data\040x turns into \\srv\data x, and
    // box:/export into \\box\export. The share of the desktop has its %20 decoded in the remote
    // name, but not in the directory, which must stay as it is on the disk. The local disk, the
    // sftp directory and the mount with user_id 4711 yield nothing.
    EXPECT_EQ (found, "\\\\srv\\data x a b cifs\n"
                      "\\\\box\\export nfs nfs4\n"
                      "\\\\srv\\my data smb-share:server=srv,share=my%20data,user=anna smb\n");
}

// Nothing in a description or a command can add a line of its own or stand for something else.
TEST (ServiceUnit, saysNoMoreThanItIsTold)
{
    std::filesystem::create_directories (home () / "drive_c");
    // The name holds a space, a dollar and a percent sign, each of which means something in a unit
    // file or on a command line.
    const std::string program = home () / "drive_c/my tool $1 100%";
    std::ofstream (program) << "#!/bin/sh\n";
    std::filesystem::permissions (program, std::filesystem::perms::owner_all);

    // The line break would start an ExecStart line of its own, and the backslash at the end would
    // join the next line to the description. The first is to become a space, the second to vanish.
    platform::ServicePlan plan {"mine", "100 %\nExecStart=/bin/false\\",
                                "\"C:\\my tool $1 100%\" $HOME %n \"a b\" C:\\"};
    // A name without a suffix gets ".service", one that has it stays as it is. Requires alone sets
    // no order, hence the After line beside each.
    plan.needed = {"cron", "nginx.service"};
    plan.user = "root";
    const auto text = platform::serviceUnit (plan);
    ASSERT_TRUE (text) << platform::lastError ();
    EXPECT_EQ (*text, "# Registered by Velantis\n"
                      "[Unit]\n"
                      "Description=100 %% ExecStart=/bin/false\n"
                      "Requires=cron.service\n"
                      "After=cron.service\n"
                      "Requires=nginx.service\n"
                      "After=nginx.service\n"
                      "\n"
                      "[Service]\n"
                      "ExecStart=\"" +
                          home ().string () + "/drive_c/my tool $1 100%%\" \"$$HOME\" \"%%n\" \"a b\" \"" +
                          home ().string () +
                          "/drive_c/\"\n"
                          "User=root\n"
                          "\n"
                          "[Install]\n"
                          "WantedBy=multi-user.target\n");
    // Without quotes the program could end at any space. The same text must result, so "my tool $1
    // 100%" has to be recognised as the file and $HOME as the first argument.
    plan.command = "C:\\my tool $1 100% $HOME %n \"a b\" C:\\";
    EXPECT_EQ (platform::serviceUnit (plan), text);

    plan.user = "nobody here";
    EXPECT_FALSE (platform::serviceUnit (plan));
    EXPECT_EQ (platform::lastError (), 1057u);
    // The unknown user is still in the plan, so this error and the one after it show that the
    // command is judged before the user.
    plan.command = "C:\\missing";
    EXPECT_FALSE (platform::serviceUnit (plan));
    EXPECT_EQ (platform::lastError (), platform::error::fileNotFound);
    plan.command = "\"C:\\my tool $1 100%\"";
    // With no execute bit left for anybody, even root may not run the file, so the outcome is the
    // same whoever runs the test.
    std::filesystem::permissions (program, std::filesystem::perms::owner_read);
    EXPECT_FALSE (platform::serviceUnit (plan));
    EXPECT_EQ (platform::lastError (), platform::error::accessDenied);
}

// Scripts wait as long as a service is to start, and take what comes then for the result.
TEST (ServiceState, isPendingWhileOtherServicesAreAwaited)
{
    using enum platform::ServiceActivity;
    // Each text is put in after "ActiveState=" and so brings its Job line along. A job number
    // turns inactive or failed into Starting, but leaves active and reloading Running. An empty
    // number or a missing line means that no job is waiting.
    const std::pair<std::string, platform::ServiceActivity> cases[] = {
        {"inactive\nJob=7", Starting}, {"failed\nJob=7", Starting}, {"active\nJob=7", Running},
        {"reloading\nJob=7", Running}, {"active\nJob=", Running},   {"inactive", Stopped}};
    for (const auto& [shown, activity] : cases)
    {
        const auto state = platform::serviceStateIn ("LoadState=loaded\nActiveState=" + shown + '\n');
        EXPECT_TRUE (state && state->activity == activity) << shown;
    }
}

TEST (HostTool, readsItsInputAndGivesItsOutput)
{
    // The shell takes the argument after the script as $0. "C:\" has to arrive there unchanged,
    // not as a host path, and is printed right behind the line read from the input.
    const auto result =
        platform::runHostTool ("/bin/sh", {"-c", "read -r line; echo \"$line$0\"; exit 3", "C:\\"}, "pass word\n");
    ASSERT_TRUE (result);
    EXPECT_EQ (result->output, "pass wordC:\\\n");
    // An exit code other than zero is still a result; only a tool that cannot be started gives
    // none.
    EXPECT_EQ (result->exitCode, 3u);
    EXPECT_FALSE (platform::runHostTool ("/bin/no such tool", {}));
}

// The host would let a script that root has started do so, whoever it works as.
TEST (Machine, endsNoProgramOfRootForAnotherUser)
{
    if (geteuid () != 0)
        GTEST_SKIP () << "only root can work as somebody else";
    constexpr std::uint32_t other = 65534;
    // Started before the rights change, so that the program belongs to root.
    auto program = platform::Process::start ({.program = "Z:\\bin\\sleep", .arguments = {"60"}});
    ASSERT_TRUE (program);
    const auto info = platform::processInfo (program->id ());
    ASSERT_TRUE (info && platform::takeRights ({.user = other, .group = other, .groups = {}}));
    EXPECT_FALSE (platform::Machine ().endProcess (*info));
    // Root's rights have to be back before the second attempt, which uses the same info and must
    // now succeed.
    platform::returnRights ();
    EXPECT_TRUE (platform::Machine ().endProcess (*info));
    // 128 plus 9, the number of SIGKILL.
    EXPECT_EQ (program->wait (), 137u);
}

// All desktops share the list, and nobody else may read it.
TEST (RecentFiles, joinThoseOfOtherPrograms)
{
    namespace fs = std::filesystem;
    const fs::path list = home () / "recently-used.xbel", kept = home () / "kept";
    // Leads the list into the test's own directory, away from that of the real user.
    setenv ("XDG_DATA_HOME", home ().c_str (), 1);
    EXPECT_TRUE (platform::noteRecentHostFile ("/a b"));
    EXPECT_EQ (fs::status (list).permissions (), fs::perms::owner_read | fs::perms::owner_write);

    // The list is now a link to a file elsewhere. Writing has to go through it, as putting a new
    // file in its place would cut the link.
    fs::rename (list, kept);
    fs::create_symlink (kept, list);
    EXPECT_TRUE (platform::noteRecentHostFile ("/a"));
    EXPECT_TRUE (fs::is_symlink (list));
    std::stringstream text;
    text << std::ifstream (kept).rdbuf ();
    EXPECT_NE (text.str ().find ("file:///a%20b"), std::string::npos);
    EXPECT_NE (text.str ().find ("file:///a\""), std::string::npos);

    EXPECT_TRUE (platform::forgetRecentHostFiles ());
    // The file must shrink but remain, and file_size would throw if it were gone.
    EXPECT_LT (fs::file_size (kept), text.str ().size ());
    unsetenv ("XDG_DATA_HOME");
}
