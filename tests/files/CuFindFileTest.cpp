/*
 * Checks the search through directories and what builds on it: lists, trees and the plan of a
 * synchronisation. Recorder answers the callbacks of CuFindFile and notes them in one list, so a
 * test compares both the entries and the order of entering and leaving. The fixture makes a small
 * tree on the host, which single tests replace or extend with links, forbidden directories and
 * failing system calls. The rule behind many of them is that a directory that could not be read
 * must not pass for an empty or missing one.
 */
#include "files/CuFindFile.h"

#include "HostFolder.h"
#include "failingRead.h"
#include "files/CuDriveTree.h"
#include "files/CuPathBelow.h"
#include "files/CuWalk.h"
#include "files/CwSync.h"

#include <fcntl.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
// Notes everything that it is told, directories with their ends.
struct Recorder : CuFindFile
{
    ReturnCode OnFile (std::string_view directory, const FINDDATA& entry) override
    {
        // The directory comes relative to the start of the search, which is why entries appear as
        // "B.txt" or "sub\\c.TXT". Directories that match are told here as well, apart from being
        // entered.
        seen.push_back (CuJoinPath (directory, entry.name));
        return entry.name == answerAt ? answer : Continue;
    }
    ReturnCode OnEnterDir (std::string_view path) override
    {
        seen.push_back ('<' + Last (path));
        return Last (path) == answerAt ? answer : Continue;
    }
    ReturnCode OnLeaveDir (std::string_view path) override
    {
        seen.push_back (Last (path) + '>');
        return Continue;
    }
    // Without a backslash rfind gives npos, and adding 1 wraps it to 0, so that a path such as
    // "C:" is kept whole.
    static std::string Last (std::string_view path) { return std::string (path.substr (path.rfind ('\\') + 1)); }

    std::vector<std::string> seen;
    std::string answerAt;
    ReturnCode answer = Continue;
};

class Walk : public HostFolder
{
protected:
    Walk ()
    {
        // The names mix capitals and small letters, so an order by plain character codes would put
        // "B.txt" before "a.doc" and be noticed.
        for (const char* name :
             {"top/B.txt", "top/a.doc", "top/sub/c.TXT", "top/sub/deep/d.txt", "top/empty/x/y.doc"})
            put (name);
    }

    std::vector<std::string> walk (std::string_view pattern, unsigned flags, std::uint32_t minimum = 0,
                                   std::uint32_t maximum = CuFindFile::AnyDepth)
    {
        // One test walks several times with the same recorder, so the notes of the last walk must
        // go first.
        recorder.seen.clear ();
        succeeded = recorder.Find (path + "top", pattern, flags, minimum, maximum);
        return recorder.seen;
    }

    Recorder recorder;
    bool succeeded = false;
};
}

TEST_F (Walk, entriesComeInOrderAndByTheirDepth)
{
    constexpr unsigned files = CuFindFile::Files, directories = CuFindFile::Directories,
                       recurse = CuFindFile::Recurse;
    EXPECT_THAT (walk ("*.txt", files), ElementsAre ("<top", "B.txt", "top>"));
    // Directories are entered and left even if nothing in them fits the pattern. Files and
    // directories share one order by name, ignoring case.
    EXPECT_THAT (walk ("*.txt", files | recurse),
                 ElementsAre ("<top", "B.txt", "<empty", "<x", "x>", "empty>", "<sub", "sub\\c.TXT", "<deep",
                              "sub\\deep\\d.txt", "deep>", "sub>", "top>"));
    // With both depths 1, the files directly in "top" are too high and are left out. "empty\\x"
    // and "sub\\deep" are told as entries, but not entered, since what they hold would be too
    // deep.
    EXPECT_THAT (
        walk ("*.*", files | directories | recurse, 1, 1),
        ElementsAre ("<top", "<empty", "empty\\x", "empty>", "<sub", "sub\\c.TXT", "sub\\deep", "sub>", "top>"));
    EXPECT_THAT (walk ("b.TXT", files), ElementsAre ("<top", "B.txt", "top>"));
    EXPECT_THAT (walk ("none", files), ElementsAre ("<top", "top>"));

    // Stop from OnFile ends the whole search at once, even without leaving "top", and still counts
    // as success. Abort ends it as a failure.
    recorder.answerAt = "B.txt";
    recorder.answer = CuFindFile::Stop;
    EXPECT_THAT (walk ("*", files | recurse), ElementsAre ("<top", "a.doc", "B.txt"));
    EXPECT_TRUE (succeeded);
    recorder.answer = CuFindFile::Abort;
    walk ("*", files | recurse);
    EXPECT_FALSE (succeeded);
    // Stop from OnEnterDir passes over this one directory only: its end is still told, its file
    // "c.TXT" is not, and the search goes on.
    recorder.answerAt = "sub";
    recorder.answer = CuFindFile::Stop;
    EXPECT_THAT (walk ("c*", files | recurse),
                 ElementsAre ("<top", "<empty", "<x", "x>", "empty>", "<sub", "sub>", "top>"));
}

TEST_F (Walk, linksAreFollowedButNotInCircles)
{
    std::filesystem::remove_all (host / "top");
    put ("top/sub/file");
    put ("beside/other");
    // Targets are relative to the directory of the link. "up" leads above "top" and "again" to
    // "top" itself, so following either would come back to where the search already is. Only "to"
    // leads elsewhere.
    std::filesystem::create_directory_symlink ("../..", host / "top/sub/up");
    std::filesystem::create_directory_symlink ("..", host / "top/sub/again");
    std::filesystem::create_directory_symlink ("../../beside", host / "top/sub/to");
    EXPECT_THAT (walk ("*", CuFindFile::Files | CuFindFile::Recurse),
                 ElementsAre ("<top", "<sub", "sub\\file", "<to", "sub\\to\\other", "to>", "sub>", "top>"));

    // Directories outside that lead to each other are entered once, whichever link comes first.
    std::filesystem::remove_all (host / "top");
    put ("top/first");
    // "a" leads to "beside" and from there to "beyond", so "b" finds its target already visited.
    // "c" is passed over because "d" lies in the tree and is met under its own name.
    for (const auto& [link, target] : {std::pair {"top/a", "../beside"},
                                       {"top/b", "../beyond"},
                                       {"top/c", "d"},
                                       {"beside/to", "../beyond"},
                                       {"beyond/to", "../beside"}})
        put ("beyond/third"), std::filesystem::create_directory_symlink (target, host / link);
    put ("top/d/last");
    EXPECT_THAT (walk ("*", CuFindFile::Files | CuFindFile::Recurse),
                 ElementsAre ("<top", "<a", "a\\other", "<to", "a\\to\\third", "to>", "a>", "<d", "d\\last", "d>",
                              "first", "top>"));
}

TEST_F (Walk, theAdministratorFollowsNoLinksOfOthersToWhatIsNotTheirs)
{
    if (geteuid () != 0)
        GTEST_SKIP () << "needs root";
    std::filesystem::remove_all (host / "top");
    put ("secret/file");
    put ("top/own");
    constexpr uid_t other = 65534;
    for (const char* const link : {"top/dir", "top/file"})
    {
        std::filesystem::create_symlink (std::string ("../secret") + (link[4] == 'f' ? "/file" : ""), host / link);
        // lchown changes the owner of the link itself. chown would follow it and give away the
        // secret file instead.
        ASSERT_EQ (lchown ((host / link).c_str (), other, other), 0);
    }
    std::vector<CwSync::Entry> entries;
    ASSERT_TRUE (CwSync::Plan (entries, path + "top", CwSync::Recursive));
    ASSERT_EQ (entries.size (), 1u);
    EXPECT_THAT (entries[0].name, testing::EndsWith ("\\own"));
}

TEST_F (Walk, directoriesWithoutAccessAreSkippedOnlyWhenAsked)
{
    constexpr uid_t nobody = 65534;
    const uid_t self = geteuid ();
    std::filesystem::permissions (host / "top/sub", std::filesystem::perms::none);
    if (self == 0) // may read everything
    {
        // The search runs as another user below, who must first be able to pass through the parent
        // folder. Root itself would not be stopped by the permissions.
        std::filesystem::permissions (host.parent_path (), static_cast<std::filesystem::perms> (0755));
        ASSERT_EQ (seteuid (nobody), 0);
    }
    walk ("*", CuFindFile::Files | CuFindFile::Recurse);
    EXPECT_FALSE (succeeded);
    EXPECT_THAT (messages (), HasSubstr ("An error occurred while searching for the file pattern \""));
    walk ("*", CuFindFile::Files | CuFindFile::Recurse | CuFindFile::SkipDenied);
    EXPECT_TRUE (succeeded);
    EXPECT_EQ (recorder.DeniedCount (), 1u);
    std::vector<CwSync::Entry> entries;
    // Neither spelling may be reported as a missing file, because the closed directory hides
    // whether it exists.
    for (const char* const file : {"top\\sub\\deep\\d.txt", "TOP\\sub\\deep\\d.txt"})
        EXPECT_FALSE (CwSync::Plan (entries, path + file, CwSync::Recursive | CwSync::Quiet))
            << "nobody knows whether it is there";
    // The first user has to be back before the permissions are restored, as only the owner or root
    // may change them.
    ASSERT_EQ (seteuid (self), 0);
    std::filesystem::permissions (host / "top/sub", std::filesystem::perms::owner_all);
}

// Until somebody has waited for it, its directories are there, but some cannot be read.
TEST_F (Walk, processesThatHaveEndedStopNoSearch)
{
    const pid_t process = fork ();
    // _exit ends the child without running the cleanup that it has inherited from the test
    // program.
    if (process == 0)
        _exit (0);
    siginfo_t end;
    // WNOWAIT waits for the end but leaves the process uncollected, so its directory in /proc
    // stays until waitpid below.
    ASSERT_EQ (waitid (P_PID, static_cast<id_t> (process), &end, WEXITED | WNOWAIT), 0);
    EXPECT_TRUE (
        recorder.Find ("Z:\\proc\\" + std::to_string (process), "none", CuFindFile::Files | CuFindFile::Recurse))
        << messages ();
    waitpid (process, nullptr, 0);
}

// Else it would be missing from a copy without a word.
TEST_F (Walk, directoriesThatAVolumeCannotReadHaveNotGone)
{
    constexpr unsigned block = 1 << 15;
    const auto read = [&] { EXPECT_FALSE (CuWalk::Read ({path + "top"}, true, platform::Detail::Names)); };
    // The number and the system call pick what fails: first the reading of names, then in the
    // second case the query of an entry's details. Both must make the whole list fail instead of
    // shortening it.
    withFailingRead (block, read, SYS_getdents64, EINVAL);
    const auto list = [&] { EXPECT_FALSE (platform::listDirectory ({path + "top"})); };
    withFailingRead (AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT, list, SYS_statx, EIO);
}

TEST_F (Walk, listsHaveDirectoriesFirst)
{
    std::filesystem::create_directory_symlink ("..", host / "top/loop");
    const auto tree = CuDrive::ListTree (path + "top");
    ASSERT_TRUE (tree);
    std::vector<std::string> names;
    for (const CuDirEntry& entry : *tree)
        names.push_back (entry.name + ' ' + std::to_string (entry.children.size ()));
    // The number is the count of children. "loop" leads to the folder above and has none, since it
    // is listed as a directory but not followed. "sub" has its file and "deep".
    EXPECT_THAT (names, ElementsAre ("empty 1", "loop 0", "sub 2", "a.doc 0", "B.txt 0"));
    EXPECT_EQ ((*tree)[2].children[0].path, path + "top\\sub\\deep");

    EXPECT_EQ (CuDrive::ListDirectory (path + "top\\*.txt")->size (), 1u);
    // The last argument decides whether a missing directory is an error or just an empty list.
    EXPECT_THAT (CuDrive::ListDirectory (path + "none\\*.*", {}, false), testing::Optional (IsEmpty ()));
    EXPECT_FALSE (CuDrive::ListDirectory (path + "none\\*.*"));
    // "empty" holds only the directory "x". With these arguments that does not count as content,
    // by default it does.
    EXPECT_EQ (CuDrive::IsDirEmpty (path + "top\\empty", false, true), true);
    EXPECT_EQ (CuDrive::IsDirEmpty (path + "top\\empty"), false);
}

TEST_F (Walk, aLetterAloneIsTheRootOfItsDrive)
{
    ASSERT_TRUE (platform::createDirectory ({"C:\\here"}));
    ASSERT_TRUE (platform::replaceFile ({"C:\\root.txt"}, "x"));
    // In Windows "C:" alone means the current directory of the drive. It is set to another one
    // than the root here, so that confusing the two would show.
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\here"));
    recorder.Find ("C:", "*.txt", CuFindFile::Files);
    EXPECT_THAT (recorder.seen, ElementsAre ("<C:", "root.txt", "C:>"));
    EXPECT_EQ (CuDrive::ListTree ("C:")->back ().path, "C:\\root.txt");
    std::vector<CwSync::Entry> plan;
    EXPECT_TRUE (CwSync::Plan (plan, "C:", 0));
    ASSERT_EQ (plan.size (), 1u);
    EXPECT_EQ (plan[0].name, "C:\\root.txt");
    EXPECT_TRUE (CuPath::LiesBelow ("C:\\new\\a.txt", "C:"));
}
