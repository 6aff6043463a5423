// What another user of the machine could make the administrator do. Each test is an attack that has worked once.
#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "files/CuDriveCopy.h"
#include "files/CuFindExecutable.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "files/CuTempName.h"
#include "files/HostFolder.h"
#include "platform/files/emptying.h"
#include "platform/files/fileTurn.h"
#include "platform/files/openDirectory.h"
#include "platform/files/pinned.h"
#include "platform/files/plainCopies.h"
#include "platform/programs/environment.h"
#include "platform/programs/process.h"
#include "platform/users/rights.h"
#include "programs/CuOpenFile.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"
#include "start/runProgram.h"
#include "testUser.h"

#include <gmock/gmock.h>

#include <fcntl.h>
#include <grp.h>
#include <linux/capability.h>
#include <sched.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <thread>

namespace
{
constexpr uid_t other = 65534;

// The administrator's files are in "secret", those of the other user, who may look into all of this, in "his".
class OtherUsers : public HostFolder
{
protected:
    void SetUp () override
    {
        if (geteuid () != 0)
            GTEST_SKIP () << "only the administrator could do harm";
        for (std::filesystem::path above = host; above != above.root_path (); above = above.parent_path ())
            if (access (above.c_str (), F_OK) == 0 && modeOf (above) == 0700)
                std::filesystem::permissions (above, static_cast<std::filesystem::perms> (0755));
        for (const char* const name : {"secret/a", "secret/b", "his/sub/a", "his/sub/b"})
            put (name, name);
        for (const char* const name : {"his", "his/sub", "his/sub/a", "his/sub/b"})
            give (name);
    }

    void give (const std::string& name) const { ASSERT_EQ (lchown ((host / name).c_str (), other, other), 0); }

    // A link to the administrator's files stands for what had that name.
    void exchange (const std::string& name, const std::filesystem::path& target = "secret") const
    {
        std::filesystem::rename (host / name, host / "moved");
        std::filesystem::create_symlink (host / target, host / name);
        give (name);
    }

    void expectSecretIsAsBefore () const
    {
        EXPECT_EQ (get ("secret/a"), "secret/a");
        EXPECT_EQ (get ("secret/b"), "secret/b");
    }

    static unsigned modeOf (const std::filesystem::path& file)
    {
        struct stat info;
        return stat (file.c_str (), &info) == 0 ? info.st_mode & 07777 : 0;
    }
};
}

TEST_F (OtherUsers, doNotReadWhatIsPackedAndCopied)
{
    put ("in/open"), put ("in/closed"), put ("in/large", std::string (2'000'000, 'x')), put ("older.qvk");
    std::filesystem::permissions (host / "in/closed", static_cast<std::filesystem::perms> (0600));
    for (const char* const name : {"private.qvk", "older.qvk"})
    {
        ASSERT_TRUE (CuArc::PackDirectory (path + name, path + "in"));
        EXPECT_EQ (modeOf (host / name), 0600u) << name;
    }
    ASSERT_TRUE (CuArc::Extract (path + "private.qvk", path + "out"));
    for (const char* const name : {"out/open", "out/large"})
        EXPECT_EQ (modeOf (host / name), 0600u) << name;

    // Others do not get into a closed directory, whichever way leads there.
    put ("closed/sub/a");
    std::filesystem::permissions (host / "closed", static_cast<std::filesystem::perms> (0700));
    std::filesystem::create_directory (host / "links");
    std::filesystem::create_symlink ("../closed/sub/a", host / "links/a");
    for (const std::string name : {"closed", "links"})
    {
        ASSERT_TRUE (CuArc::PackDirectory (path + name + ".qvk", path + name));
        EXPECT_EQ (modeOf (host / (name + ".qvk")), 0600u) << name;
    }

    const auto look = [&] (CuCopyProgress&)
    {
        for (const auto& file : std::filesystem::directory_iterator (host / "copy"))
            EXPECT_EQ (modeOf (file) & 077, 0u) << file;
    };
    std::filesystem::create_directory (host / "copy");
    for (int i = 0; i < 2; ++i) // the second time in place of the first copy
        EXPECT_TRUE (CuDrive::CopyFile (path + "in\\closed", path + "copy\\closed", 0, look));

    std::filesystem::remove (host / "in/closed");
    ASSERT_TRUE (CuArc::PackDirectory (path + "open.qvk", path + "in"));
    EXPECT_EQ (modeOf (host / "open.qvk"), modeOf (host / "in/open"));
    platform::systemDirectory ();
    EXPECT_EQ (modeOf (home () / "drive_c"), 0700u) << "the home itself may be open to them";
}

TEST_F (OtherUsers, doNotLeadUnpackingElsewhere)
{
    struct Exchange : CuArcIO
    {
        explicit Exchange (std::function<void ()> exchange) : exchange (std::move (exchange)) {}
        void OnProgress (const std::string&, std::uint64_t, std::uint64_t, std::size_t) override
        {
            if (exchange)
                std::exchange (exchange, nullptr) ();
        }
        std::function<void ()> exchange;
    } io ([&] { exchange ("his/sub"); });
    put ("in/sub/a", "new"), put ("in/sub/b", "new");
    ASSERT_TRUE (CuArc::PackDirectory (path + "new.qvk", path + "in"));
    CuArc::Extract (path + "new.qvk", path + "his", &io);
    EXPECT_FALSE (io.exchange);
    expectSecretIsAsBefore ();

    put ("mixed/sub/secret", "kept");
    std::filesystem::create_symlink ("secret", host / "mixed/sub/a");
    give ("mixed/sub/a");
    messages ();
    EXPECT_FALSE (CuArc::Extract (path + "new.qvk", path + "mixed"));
    EXPECT_THAT (messages (), testing::HasSubstr ("mixed\\sub\\a\""));
    EXPECT_EQ (get ("mixed/sub/secret"), "kept");
}

TEST_F (OtherUsers, doNotPutAnotherDirectoryInThePlaceOfAnOpenOne)
{
    using platform::PinnedDirectory;
    {
        const PinnedDirectory pinned ({path + "his\\sub"});
        exchange ("his/sub");
        EXPECT_TRUE (platform::setFileAttributes ({path + "his\\sub\\a"}, platform::attribute::readOnly));
        EXPECT_TRUE (platform::deleteFile ({path + "his\\sub\\b"}));
        EXPECT_FALSE (platform::OpenDirectory ({path + "his\\sub"}).deletePlain ("b"));
        EXPECT_EQ (platform::listDirectory ({path + "his\\sub"})->size (), 1u);
    }
    EXPECT_FALSE (PinnedDirectory ({path + "his\\sub"}));
    EXPECT_FALSE (platform::File ({path + "his\\sub"}, {.access = platform::Access::Write, .directories = true}));
    const PinnedDirectory above ({path + "his"});
    EXPECT_FALSE (platform::deleteFile ({path + "his\\sub\\a"}));
    EXPECT_FALSE (platform::setFileAttributes ({path + "his\\sub\\a"}, platform::attribute::readOnly));
    expectSecretIsAsBefore ();
    EXPECT_NE (modeOf (host / "secret/a") & 0200, 0u);
}

TEST_F (OtherUsers, doNotLeadWritingElsewhere)
{
    std::filesystem::create_directory (host / "copies");
    for (const std::string name : {"a", "new", "way"})
        std::filesystem::create_symlink (name == "way" ? "../secret" : "../secret/" + name, host / "his" / name);
    for (const char* const name : {"his/a", "his/new", "his/way"})
        give (name);
    for (const char* const name : {"a", "new", "way\\a", "way\\new"})
    {
        const std::string link = path + "his\\" + name;
        const platform::FileTurn turn ({link}, true);
        EXPECT_FALSE (platform::File (
            {link}, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways}));
        platform::replaceFile ({link}, "his");
        expectSecretIsAsBefore ();
        EXPECT_FALSE (has ("secret/new"));
    }
    EXPECT_FALSE (platform::setFileAttributes ({path + "his\\way\\a"}, platform::attribute::readOnly));
    EXPECT_FALSE (platform::moveFile ({path + "his\\way\\a"}, {path + "his\\mine"}));
    EXPECT_FALSE (platform::deleteFile ({path + "his\\way\\a"}));
    EXPECT_EQ (platform::lastError (), platform::error::accessDenied);
    expectSecretIsAsBefore ();
    {
        const platform::PinnedDirectory copies ({path + "copies"});
        EXPECT_FALSE (platform::File ({path + "his\\a"}) || platform::File ({path + "his\\way\\a"}))
            << "he might be able to read a copy";
    }
    std::filesystem::create_symlink ("sub/a", host / "his/own");
    give ("his/own");
    EXPECT_TRUE (platform::replaceFile ({path + "his\\own"}, "new"));
    EXPECT_EQ (get ("his/sub/a"), "new");
}

// Two directories wait to be emptied. He moves the one that is on its turn to where the other one's name leads to files
// of the administrator.
TEST_F (OtherUsers, doNotLeadDeletionsElsewhere)
{
    constexpr int many = 2000; // which take long
    for (const std::string name : {"a", "b"})
    {
        put ("his/tree/" + name + "/first"), put ("besides " + name + '/' + (name == "a" ? "b" : "a") + "/secret");
        for (int i = 0; i < many; ++i)
            put ("his/tree/" + name + "/sub/" + std::to_string (i));
    }
    std::thread attacker (
        [&]
        {
            while (has ("his/tree/a/first") && has ("his/tree/b/first"))
                ;
            const std::string name = has ("his/tree/a/first") ? "b" : "a";
            std::error_code isLate;
            std::filesystem::rename (host / "his/tree" / name, host / ("besides " + name) / name, isLate);
        });
    platform::emptyDirectory ({path + "his\\tree"});
    attacker.join ();
    EXPECT_TRUE (has ("besides a/b/secret") && has ("besides b/a/secret"));
}

// Who has made a file in a directory that is open to all keeps it, and can change what is written there: a script that
// the administrator starts next. Most hosts bar that.
TEST_F (OtherUsers, doNotOwnWhatTheAdministratorWritesForHimself)
{
    const bool isBarred = std::ifstream ("/proc/sys/fs/protected_regular").get () != '0';
    for (const char* const name : {"open/a", "open/b", "open/c", "open/d"})
        put (name, "his"), give (name);
    std::filesystem::permissions (host / "open", static_cast<std::filesystem::perms> (01777));
    const CuMsgSuppress quiet;
    EXPECT_NE (CuFile::ReplaceContent (path + "open\\a", "new"), isBarred);
    EXPECT_NE (CuDrive::CopyFile (path + "secret\\a", path + "open\\b"), isBarred);
    EXPECT_NE (platform::PlainCopies::copyOne ({path + "secret\\a"}, {path + "open\\c"}, {.replaces = true}),
               isBarred);
    auto echo = platform::startCommand ({.program = "Z:\\bin\\echo"}, "new > " + path + "open\\d");
    EXPECT_NE (echo && echo->wait () == 0u, isBarred);
    for (const char* const name : {"open/a", "open/b", "open/c", "open/d"})
        EXPECT_EQ (get (name) == "his", isBarred) << name;
}

// Two links take turns all the time: one leads to his own files, one to the administrator's.
TEST_F (OtherUsers, doNotExchangeLinksUnderTheAdministratorsHands)
{
    for (const char* const name : {"his/way", "his/file"})
    {
        const std::string last = std::string (name).substr (4) == "way" ? "" : "/a";
        std::filesystem::create_symlink (host / ("his/sub" + last), host / name);
        std::filesystem::create_symlink (host / ("secret" + last), host / (std::string (name) + "2"));
        give (name), give (std::string (name) + "2");
    }
    const OtherProcess attacker (
        [&]
        {
            std::thread (
                [&]
                {
                    while (setuid (other) == 0)
                        for (const std::string name : {"his/way", "his/file"})
                            renameat2 (AT_FDCWD, (host / name).c_str (), AT_FDCWD, (host / (name + "2")).c_str (),
                                       RENAME_EXCHANGE);
                })
                .detach ();
            return true;
        });
    ASSERT_TRUE (attacker.succeeds ());
    put ("new", "new");
    const std::string way = path + "his\\way\\", file = path + "his\\file";
    for (int i = 0; i < 150; ++i)
    {
        const std::string number = std::to_string (i);
        const CuMsgSuppress quiet;
        for (const std::string& target : {way + "a", way + number, file})
        {
            platform::replaceFile ({target}, "new");
            CuDrive::CopyFile (path + "new", target);
            platform::File ({target}, {.access = platform::Access::Write}).write ("new");
            platform::setFileAttributes ({target}, platform::attribute::normal);
        }
        platform::createDirectory ({way + "d" + number});
        platform::moveFile ({way + "b"}, {way + "c"});
        platform::moveFile ({way + "c"}, {way + "b"});
        platform::deleteFile ({way + "a"});
    }
    expectSecretIsAsBefore ();
    EXPECT_EQ (std::distance (std::filesystem::directory_iterator (host / "secret"), {}), 2);
}

// With one, he could lead the administrator anywhere. Were the copy of a link given to him, he could take it away
// before that.
TEST_F (OtherUsers, getNoLinksOfTheAdministrator)
{
    std::filesystem::create_symlink ("../secret", host / "his/sub/way");
    give ("his/sub/way");
    __user_cap_header_struct version = {.version = _LINUX_CAPABILITY_VERSION_3, .pid = 0};
    std::array<__user_cap_data_struct, _LINUX_CAPABILITY_U32S_3> powers {};
    ASSERT_EQ (syscall (SYS_capget, &version, powers.data ()), 0);
    powers[0].effective &= ~(1u << CAP_CHOWN);
    ASSERT_EQ (syscall (SYS_capset, &version, powers.data ()), 0);
    EXPECT_TRUE (platform::PlainCopies ({path + "his\\sub"}, {path + "his"}, {}).addLink ("way"));
    struct stat info;
    EXPECT_TRUE (lstat ((host / "his/way").c_str (), &info) == 0 && info.st_uid == other);
}

// In a container, other users of the host are nobody, and nothing can be given to them.
TEST_F (OtherUsers, doNotKeepContainersFromCopyingTheirFiles)
{
    std::filesystem::create_symlink ("nowhere", host / "his/sub/link");
    give ("his/sub/link");
    put ("copy.qtz", "FUNCTION Main\n  Copy (\"his\\sub\", \"copies\", ccRecursive)\nENDFUNCTION\n");
    const Outcome copied = run ("cd host; unshare -r test -x $V || exit 77; unshare -r $V copy.qtz");
    if (copied.exitCode == 77)
        GTEST_SKIP () << "no such namespace is allowed here";
    EXPECT_EQ (copied.errors, "");
    EXPECT_TRUE (has ("copies/a") && has ("copies/b"));
}

// Anybody may read a copy that lies in a public place.
TEST_F (OtherUsers, getNoCopiesOfWhatTheyMayNotRead)
{
    std::filesystem::create_symlink ("../secret/a", host / "his/list");
    std::filesystem::create_symlink ("../secret", host / "his/way");
    give ("his/list"), give ("his/way");
    const auto isCopied = [&] (const std::string& name)
    {
        const CuMsgSuppress quiet;
        return CuDrive::CopyFile (path + "his\\" + name, path + "copy");
    };
    EXPECT_TRUE (isCopied ("list")) << "he can read that";
    std::filesystem::create_symlink ("/proc/" + std::to_string (getpid ()) + "/maps", host / "his/memory");
    give ("his/memory");
    EXPECT_FALSE (isCopied ("memory")) << "which has the rights of a public file, but shows him nothing";
    for (const char* const closed : {"secret/a", "secret"})
    {
        std::filesystem::permissions (host / closed, static_cast<std::filesystem::perms> (0700));
        EXPECT_FALSE (isCopied ("list") || isCopied ("way\\a"));
        std::filesystem::permissions (host / closed, static_cast<std::filesystem::perms> (0755));
    }
}

// Copying takes long enough to put a link in the place of the directory, where a program of the administrator lies.
TEST_F (OtherUsers, getNeitherRightsNorDeletionsByAMoveToAnotherVolume)
{
    char volume[] = "/dev/shm/velantis-test-XXXXXX";
    struct stat here, there;
    if (!mkdtemp (volume) || stat (host.c_str (), &here) != 0 || stat (volume, &there) != 0 ||
        here.st_dev == there.st_dev)
        GTEST_SKIP () << "no second volume";
    put ("his/sub/a", std::string (1 << 25, 'x'));
    give ("his/sub/a");
    std::filesystem::permissions (host / "secret/a", static_cast<std::filesystem::perms> (04755));
    std::thread attacker (
        [&]
        {
            while (std::filesystem::is_empty (volume))
                ;
            exchange ("his/sub");
        });
    EXPECT_TRUE (platform::moveFile ({path + "his\\sub\\a"}, {platform::programPath (volume) + "\\a"}));
    attacker.join ();
    EXPECT_EQ (modeOf (std::string (volume) + "/a") & 04000, 0u);
    expectSecretIsAsBefore ();

    // Whoever moves a program becomes its owner: it does not run as him from now on, nor may his group change it.
    put ("his/program");
    ASSERT_TRUE (chmod ((host / "his/program").c_str (), 06775) == 0 && chmod (volume, 0777) == 0);
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    EXPECT_TRUE (platform::moveFile ({path + "his\\program"}, {platform::programPath (volume) + "\\program"}));
    platform::returnRights ();
    EXPECT_EQ (modeOf (std::string (volume) + "/program"), 0755u);
    std::filesystem::remove_all (volume);
}

// The host heeds no such rights on a stick, or a file that somebody has mounted as one. He had made them there himself.
TEST_F (OtherUsers, getNoRightsFromWhatIsMovedFromTheirSticks)
{
    const std::string stick = host / "stick", program = stick + "/d/program", device = stick + "/d/device";
    std::filesystem::create_directory (stick);
    if (unshare (CLONE_NEWNS) != 0 || mount (nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount ("none", stick.c_str (), "tmpfs", MS_NOSUID | MS_NODEV, nullptr) != 0)
        GTEST_SKIP () << "nothing can be mounted here";
    put ("stick/d/program"), put ("stick/program");
    constexpr dev_t nothing = 0x103; // "/dev/null"
    EXPECT_TRUE (mknod (device.c_str (), S_IFCHR | 0666, nothing) == 0 && chmod (device.c_str (), 0666) == 0);
    EXPECT_TRUE (chmod (program.c_str (), 06755) == 0 && chmod ((stick + "/program").c_str (), 06755) == 0);
    EXPECT_TRUE (platform::moveFile ({path + "stick\\program"}, {path + "program"}));
    EXPECT_TRUE (platform::moveFile ({path + "stick\\d"}, {path + "d"}));
    umount2 (stick.c_str (), MNT_DETACH);
    EXPECT_EQ (modeOf (host / "program"), 0755u);
    EXPECT_EQ (modeOf (host / "d/program"), 0755u);
    EXPECT_EQ (modeOf (host / "d/device"), 0600u);
}

TEST_F (OtherUsers, doNotLeadTheOutputOfProgramsElsewhere)
{
    for (const auto& [name, target] : {std::pair ("his/a", "../secret/a"),
                                       {"his/new", "../secret/new"},
                                       {"his/way", "../secret"},
                                       {"his/own", "sub/a"}})
    {
        std::filesystem::create_symlink (target, host / name);
        give (name);
    }
    const auto echo = [&] (const std::string& parameters)
    {
        auto started = platform::startCommand ({.program = platform::programPath ("/bin/echo")}, parameters);
        return started && started->wait () == 0u;
    };
    for (const std::string before : {"", "x > nul & /bin/echo "}) // the second one needs a shell
    {
        for (const char* const name : {"a", "new", "way\\a", "way\\new"})
            EXPECT_FALSE (echo (before + "his > " + path + "his\\" + name));
        expectSecretIsAsBefore ();
        EXPECT_FALSE (has ("secret/new"));
        EXPECT_TRUE (echo (before + "one > " + path + "his\\own") && echo (before + "two >> " + path + "his\\own"));
        EXPECT_EQ (get ("his/sub/a"), "one\ntwo\n");
        EXPECT_TRUE (echo (before + "three > " + (host / "free").string ()) && echo (before + "x > /dev/null"));
        EXPECT_EQ (get ("free"), "three\n");
    }
    // He is faster than the command that was to make the directory.
    std::filesystem::create_directory (host / "open");
    std::filesystem::permissions (host / "open", static_cast<std::filesystem::perms> (0777));
    for (const char* const name : {"his/later", "open/later"})
    {
        const std::string later = host / name;
        echo ("x > nul & /bin/ln -s ../secret " + later + " & /bin/echo his > " + later + "/a");
        expectSecretIsAsBefore ();
    }
}

TEST_F (OtherUsers, learnNothingFromThePasswordsOfAProgram)
{
    ASSERT_TRUE (platform::setEnvironment ("FOR_HIM", "this"));
    constexpr gid_t further = 4; // his program must not keep it
    ASSERT_EQ (setgroups (1, &further), 0);
    const int screen = posix_openpt (O_RDWR | O_NOCTTY), input = dup (STDIN_FILENO), errors = dup (STDERR_FILENO);
    ASSERT_TRUE (screen >= 0 && grantpt (screen) == 0 && unlockpt (screen) == 0);
    const int terminal = open (ptsname (screen), O_RDWR | O_NOCTTY);
    dup2 (terminal, STDIN_FILENO), dup2 (terminal, STDERR_FILENO);
    EXPECT_EQ (write (screen, "word\n", 5), 5);
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    auto started = platform::Process::start (
        {.program = platform::programPath ("/bin/sh"),
         .arguments = {"-c", "readlink /proc/self/fd/0 /proc/self/fd/" + std::to_string (terminal) +
                                 "; id -G; echo \"$FOR_HIM,$VELANTIS_HOME\""},
         .captureOutput = true});
    auto reader = platform::Process::start (
        {.program = platform::programPath ("/bin/sh"), .arguments = {"-c", "read -r word <&2"}});
    platform::returnRights ();
    dup2 (input, STDIN_FILENO), dup2 (errors, STDERR_FILENO);
    ASSERT_TRUE (started && reader);
    EXPECT_NE (reader->wait (), 0u);
    for (const int handle : {screen, terminal, input, errors})
        close (handle);
    EXPECT_EQ (started->output (), "/dev/null\n65534\nthis,\n") << "what is typed into a terminal may be one, too";
    platform::setEnvironment ("FOR_HIM", std::nullopt);
}

// While it starts one as another user, nothing of the program itself may be his.
TEST_F (OtherUsers, doNotEndAProgramThatStartsOneForThem)
{
    const pid_t program = getpid ();
    const std::string threads = "/proc/" + std::to_string (program) + "/task";
    const pid_t attacker = fork ();
    if (attacker == 0)
    {
        const bool isOther = setresuid (other, other, other) == 0;
        constexpr int tries = 200;
        while (isOther && getppid () == program)
            for (const auto& thread : std::filesystem::directory_iterator (threads))
                for (int i = 0; i < tries; ++i)
                    if (kill (std::stoi (thread.path ().filename ()), 0) == 0)
                        _exit (1);
        _exit (2);
    }
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    constexpr int starts = 100;
    for (int i = 0; i < starts; ++i)
        EXPECT_EQ (platform::Process::start ({.program = platform::programPath ("/bin/true")})->wait (), 0u);
    platform::returnRights ();
    int status = 0;
    EXPECT_EQ (waitpid (attacker, &status, WNOHANG), 0) << "he could have ended it";
    kill (attacker, SIGKILL);
    waitpid (attacker, &status, 0);
}

TEST_F (OtherUsers, doNotTypeIntoTheAdministratorsTerminal)
{
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    auto started = platform::Process::start (
        {.program = platform::programPath ("/bin/cat"), .arguments = {"/proc/self/stat"}, .captureOutput = true});
    platform::returnRights ();
    ASSERT_TRUE (started);
    std::istringstream state (started->output ());
    std::string word;
    for (int i = 0; i < 6; ++i) // the last one is its session
        state >> word;
    EXPECT_EQ (word, std::to_string (started->id ()));
}

TEST_F (OtherUsers, putNoProgramsIntoTheCurrentDirectory)
{
    put ("his/tool", "#!/bin/sh\n"), put ("script.qtz", "EXTENSIONDLL (\"sub\\x.dll\", DONTCOMPLAINMISSING)\n"
                                                        "LIB (\"sub\\a.qtb\" DONTCOMPLAINMISSING)\n"
                                                        "FUNCTION Main\n  PrintLine (\"Hello\")\nENDFUNCTION\n");
    std::filesystem::permissions (host / "his/tool", static_cast<std::filesystem::perms> (0755));
    const auto find = [] { return CuStuff::FindExecutable ("tool", CuStuff::FindDefault | CuStuff::FindQuietly); };
    const std::string before = platform::currentDirectory ();
    ASSERT_TRUE (platform::setCurrentDirectory (path + "his"));
    EXPECT_EQ (find (), "") << "root's file, but anybody's directory";
    ASSERT_EQ (chown ((host / "his").c_str (), 0, 0), 0);
    EXPECT_EQ (find (), ".\\tool");
    give ("his/tool");
    EXPECT_EQ (find (), "");
    put ("his/tool.desktop", "[Desktop Entry]\nExec=/bin/true\n");
    give ("his/tool.desktop");
    EXPECT_FALSE (CuStuff::OpenFile ("tool.desktop"));
    platform::setCurrentDirectory (before);

    put ("his/sub/a.qtb", "no library");
    std::filesystem::create_symlink (std::filesystem::path (VELANTIS_PROGRAM).parent_path () / "velantis-screen.so",
                                     host / "his/sub/x.so");
    EXPECT_EQ (run ("cd host/his && $V ../script.qtz").output, "Hello\n");

    put ("script.qtz", "FUNCTION Main\n  CALL Tell () IN \"tell.qtz\"\nENDFUNCTION\n");
    put ("tell.qtz", "FUNCTION Tell\n  PrintLine (\"the administrator's\")\nENDFUNCTION\n");
    put ("his/tell.qtz", "FUNCTION Tell\n  PrintLine (\"his\")\nENDFUNCTION\n");
    give ("his/tell.qtz");
    EXPECT_EQ (run ("cd host/his && $V ../script.qtz").output, "the administrator's\n");
    const TestUser user ("secret"); // what belongs to him is no better while the script works as him
    const bool isHis =
        user && std::system (("chown " + user.name + ' ' + (host / "his/tell.qtz").string ()).c_str ()) == 0;
    put ("script.qtz", "FUNCTION Main\n  ImpersonateUser (\"\", \"" + user.name +
                           "\", \"secret\")\n  CALL Tell () IN \"tell.qtz\"\nENDFUNCTION\n");
    EXPECT_TRUE (!isHis || run ("cd host/his && $V ../script.qtz").output == "the administrator's\n");
    put ("script.qtz", "FUNCTION Main\n  CALL Tell () IN \"tell.qtz\"\nENDFUNCTION\n");

    put ("wizard.qtz", "FUNCTION Main\n  VxShowWizard (\"w.cfg\")\nENDFUNCTION\n");
    for (const std::string& place : {std::string (), std::string ("his/")})
    {
        put (place + "w.cfg", "[Config]\nQtzFile=w.qtz\nProgramId=W\nWindowsTitle=W\nProgramName=W\n"
                              "ProgramDescription=W\n");
        put (place + "w.qtz", "FUNCTION VxepInitAuth AS BOOL\n  PrintLine (\"" + place +
                                  "wizard \" & VxConfigFile)\n  RETURN (False)\nENDFUNCTION\n");
    }
    give ("his/w.cfg");
    EXPECT_EQ (run ("cd host/his && QT_QPA_PLATFORM=offscreen $V ../wizard.qtz").output, "wizard w.cfg\n");

    std::filesystem::rename (host / "script.qtz", host / "his/script.qtz");
    EXPECT_EQ (run ("cd host/his && $V script.qtz").output, "his\n") << "which he has named himself";
}

TEST_F (OtherUsers, doNotChooseWhatIsDeletedAtTheNextStart)
{
    put ("his/.velantis-earlier-1-new/log", "");
    CuPath::MakeTempName (CuTempName::Create | CuTempName::Passing, path + "his");
    EXPECT_TRUE (has ("his/.velantis-earlier-1-new/log")) << "a name that he could give to any directory there";

    std::filesystem::create_symlink ("../secret", host / "his/way");
    give ("his/way");
    EXPECT_FALSE (platform::moveAtRestart ({path + "his\\way\\a"})) << "what he may not delete by that link now";
    ASSERT_TRUE (platform::moveAtRestart ({path + "his\\sub\\a"}));
    exchange ("his/sub");
    const std::filesystem::path list = home () / "restart";
    writeText (list, "an earlier start" + readText (list).substr (36));
    platform::finishDelayedMoves ();
    expectSecretIsAsBefore ();

    // Nor by a home of theirs, or one that they could put another one in the place of.
    writeText (home () / "good.qtz", "FUNCTION Main\n  PrintLine (\"Hello\")\nENDFUNCTION\n");
    for (const std::string theirs : {"his", "his/home"})
    {
        put (theirs + "/restart", "an earlier start\n" + path + "secret\\a\t\n");
        EXPECT_THAT (run ("HOME=$PWD VELANTIS_HOME=$PWD/host/" + theirs + " $V good.qtz").errors,
                     testing::HasSubstr ("host/his\" belongs to \"nobody\"."));
        expectSecretIsAsBefore ();
    }

    // Nor by a script that works as one of them.
    std::filesystem::permissions (host / "secret", static_cast<std::filesystem::perms> (01777));
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    EXPECT_FALSE (platform::moveAtRestart ({path + "secret\\a"}));
    platform::returnRights ();
}

TEST_F (OtherUsers, doNotLeadALogToTheAdministratorsFiles)
{
    put ("script.qtz", "FUNCTION Log (sFile AS STRING)\n  LOGFILE = sFile\nENDFUNCTION\n");
    CwScript engine;
    CwSProgram program;
    ASSERT_TRUE (engine.LoadScriptFile (path + "script.qtz", program));
    const CwSFuncCall* const call = engine.ParseFuncCall ("Log (\"" + path + "his\\log\")");
    ASSERT_TRUE (platform::takeRights ({.user = other, .group = other, .groups = {}}));
    EXPECT_TRUE (call && engine.RunFunction (program, *call));
    platform::returnRights ();
    std::filesystem::create_symlink (host / "secret/a", host / "his/log");
    EXPECT_FALSE (engine.WriteScriptLog ("* * * * * root", engine.logFilter & 0xE0));
    expectSecretIsAsBefore ();
}

// Whoever may read a file can lock it. And a pipe that stands in the place of a file may never be written to.
TEST_F (OtherUsers, doNotHoldUpTheAdministrator)
{
    ASSERT_EQ (mkfifo ((host / "his/pipe").c_str (), 0644), 0);
    CuArcEntries found {{.source = path + "his\\pipe", .name = "pipe"}};
    {
        const CuMsgSuppress quiet;
        EXPECT_FALSE (CuArc::Create (path + "pipe.qvk", found));
        EXPECT_FALSE (CuDrive::CopyFile (path + "his\\pipe", path + "copy", CuDrive::NoPipe));
    }
    EXPECT_TRUE (CuDrive::CopyFile (path + "his\\sub\\a", path + "copy", CuDrive::NoPipe));

    for (const char* const device : {"zero", "null"}) // one never ends; many people have links to the other one
    {
        const std::string link = std::string ("his/") + device;
        std::filesystem::create_symlink (std::string ("/dev/") + device, host / link);
        give (link);
        for (const bool isCopied : {false, true})
            EXPECT_EQ (static_cast<bool> (platform::File ({path + "his\\" + device}, {.isCopied = isCopied})),
                       !isCopied && device == std::string_view ("null"));
    }

    constexpr uid_t third = other - 1; // whose file he may read
    ASSERT_EQ (chown ((host / "secret/b").c_str (), third, third), 0);
    const OtherProcess reader (
        [&]
        {
            struct flock lock
            {
            };
            lock.l_type = F_RDLCK;
            const auto isLocked = [&] (const char* name)
            {
                const int file = open ((host / name).c_str (), O_RDONLY);
                return file >= 0 && fcntl (file, F_SETLK, &lock) == 0;
            };
            if (setuid (other) != 0 || !isLocked ("secret/a") || !isLocked ("secret/b"))
                return false;
            const int own = open ((host / "his/sub/a").c_str (), O_RDONLY);
            constexpr off_t many = 2000; // so that the host's list of all locks takes long to read
            lock.l_len = 1;
            for (lock.l_start = 0; lock.l_start < 2 * many; lock.l_start += 2)
                if (fcntl (own, F_OFD_SETLK, &lock) != 0)
                    return false;
            return true;
        });
    ASSERT_TRUE (reader.succeeds ());
    put ("work/used"), put ("work/free");
    platform::File used ({path + "work\\used"});
    platform::OpenDirectory work ({path + "work"});
    EXPECT_TRUE (work.isInUse ("used"));
    EXPECT_FALSE (work.isInUse ("free"));
    const auto start = std::chrono::steady_clock::now ();
    const platform::FileTurn turn ({path + "secret\\a"});
    EXPECT_TRUE (platform::replaceFile ({path + "secret\\a"}, "new"));
    EXPECT_TRUE (platform::File ({path + "secret\\b"}));
    EXPECT_TRUE (platform::deleteFile ({path + "secret\\a"}) && platform::deleteFile ({path + "secret\\b"}));
    EXPECT_LT (std::chrono::steady_clock::now () - start, std::chrono::seconds (5));

    // The registry of the machine, which all may read: what a program has written as soon as it starts another one,
    // and all else a moment later.
    put ("write.qtz", "FUNCTION Main\n"
                      "  SetRegEntryS (\"HKEY_CURRENT_USER\\Software\\A\", \"v\", \"x\")\n"
                      "  SetRegEntryS (\"HKEY_LOCAL_MACHINE\\Software\\A\", \"v\", \"needle\")\n"
                      "  Execute (\"grep\", \"-c needle /var/lib/velantis/machine.registry\")\n"
                      "  SetRegEntryS (\"HKEY_LOCAL_MACHINE\\Software\\A\", \"w\", \"visible\")\n"
                      "  Sleep (60000)\nENDFUNCTION\n");
    const Outcome shared =
        run ("unshare -m sh -c 'mount -t tmpfs none /var/lib || exit 77; mkdir -m 755 /var/lib/velantis;"
             "HOME=$PWD VELANTIS_HOME= \"$0\" host/write.qtz & cd /var/lib/velantis;"
             "timeout 5 sh -c \"until grep -qs visible machine.registry; do sleep .1; done\" && echo visible;"
             "kill $!; wait;"
             "stat -c %a machine.registry* \"$OLDPWD/.local/share/velantis/user.registry\"' \"$V\"");
    if (shared.exitCode == 0) // else no such namespace is allowed here
    {
        EXPECT_EQ (shared.output, "1\nvisible\n644\n600\n600\n600\n");
    }
}
