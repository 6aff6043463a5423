/*
 * Checks how CwSync::Plan turns a source and a target into a list of entries, which rules leave
 * files out, and what CuDrive makes of such a list when it copies and deletes. Planning and
 * copying are separate steps, so some tests change the disk between or during them. The helper
 * plan() refills the shared `entries` and `succeeded` each time, and entry 0 is its own marker,
 * which is why the loops over planned files start at 1.
 */
#include "files/CwSync.h"

#include "HostFolder.h"
#include "files/CuDriveCopy.h"
#include "files/CuDriveTree.h"
#include "platform/files/leftovers.h"

#include <sys/stat.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
class Sync : public HostFolder
{
protected:
    Sync ()
    {
        for (const char* name : {"top/a.txt", "top/b.doc", "top/temp/c.txt", "top/sub/temp/d.txt", "top/sub/e.txt"})
            put (name, name);
        put ("top/.velantis-0-999999999-new");           // of a killed program, and copied nowhere
        put ("top/" + platform::passingName () + "new"); // of one that is writing it
        std::filesystem::create_directory (host / "empty");
        // The link leads back to top, so a plan that followed it without limit would never end.
        std::filesystem::create_directory_symlink ("..", host / "top/sub/up");
    }

    // The planned files, from the source's directory on, each with its target.
    std::vector<std::string> plan (const std::string& source, unsigned flags = 0,
                                   std::span<const CwExcludeRule> exclusions = {}, const char* target = "new")
    {
        // Plan has to append to what is there and, on failure, leave it alone; this entry makes
        // both visible, since a refused plan must end with exactly one entry.
        entries = {{.name = "before"}};
        const std::string to = path + target;
        succeeded = CwSync::Plan (entries, path + source, flags, exclusions, to);
        std::vector<std::string> found;
        for (std::size_t i = 1; i < entries.size (); ++i)
            found.push_back (entries[i].name.substr (path.size ()) + '>' + entries[i].target.substr (path.size ()));
        return found;
    }

    std::vector<CwSync::Entry> entries;
    bool succeeded = false;
};
}

TEST_F (Sync, plansHoldEachFileAndItsTarget)
{
    put ("new/a.txt", "12345");
    ASSERT_EQ (mkfifo ((host / "new/b.doc").c_str (), 0600), 0); // where nobody will ever write
    std::filesystem::create_symlink ("somebody:123", host / "top/temp/lock.txt");
    EXPECT_THAT (plan ("top\\*.txt"), ElementsAre ("top\\a.txt>new\\a.txt"));
    EXPECT_EQ (entries[1].size, 9u);
    EXPECT_EQ (entries[1].targetSize, 5u);
    // With TargetIsFile the target is the file's new name itself, so nothing is appended to it.
    EXPECT_THAT (plan ("top\\a.txt", CwSync::TargetIsFile), ElementsAre ("top\\a.txt>new"));
    // The files of a directory come before its subdirectories. Neither the two leftovers in top
    // nor the link to nowhere in top\temp is planned.
    EXPECT_THAT (plan ("top", CwSync::AutoRecursive),
                 ElementsAre ("top\\a.txt>new\\a.txt", "top\\b.doc>new\\b.doc", "top\\sub\\e.txt>new\\sub\\e.txt",
                              "top\\sub\\temp\\d.txt>new\\sub\\temp\\d.txt", "top\\temp\\c.txt>new\\temp\\c.txt"));

    const CwExcludeRule temp = {.path = "temp", .flags = CwExcludeRule::Relative | CwExcludeRule::Subtree};
    EXPECT_THAT (
        plan ("top\\*.txt", CwSync::Recursive | CwSync::ListDirectories | CwSync::AddCounts, {&temp, 1}),
        ElementsAre ("top>new", "top\\a.txt>new\\a.txt", "top\\sub>new\\sub", "top\\sub\\e.txt>new\\sub\\e.txt"));
    EXPECT_EQ (entries[1].counts.directories, 3u);
    // The two skipped directories are top\temp and top\sub\temp, both hit by the relative rule.
    // The skipped file is b.doc, which does not fit the pattern.
    EXPECT_EQ (entries[1].counts.skippedDirectories, 2u);
    EXPECT_EQ (entries[1].counts.files, 3u);
    EXPECT_EQ (entries[1].counts.skippedFiles, 1u);
}

// Whoever copies a file waits for no pipe that takes its place later.
TEST_F (Sync, onlyAPipeThatIsAskedForByItsNameIsOne)
{
    ASSERT_EQ (mkfifo ((host / "top/pipe").c_str (), 0600), 0);
    // Quiet is needed as a pattern without any match is otherwise an error.
    EXPECT_THAT (plan ("top\\p*", CwSync::Quiet | CwSync::BareLinks), IsEmpty ());
    ASSERT_THAT (plan ("top\\pipe"), ElementsAre ("top\\pipe>new\\pipe"));
    EXPECT_TRUE (entries[1].isStream);
    ASSERT_THAT (plan ("top\\a.txt"), ElementsAre ("top\\a.txt>new\\a.txt"));
    EXPECT_FALSE (entries[1].isStream);
}

TEST_F (Sync, aDirectoryThatDisappearsMeanwhileIsEmpty)
{
    // Called with each progress text, this removes the directory at the moment it is announced,
    // after its parent was listed and before its own files are planned.
    const auto remove = [this] (const std::string& text)
    {
        if (text.ends_with ("top\\sub\\temp\""))
            std::filesystem::remove_all (host / "top/sub/temp");
    };
    EXPECT_TRUE (CwSync::Plan (entries, path + "top", CwSync::Recursive, {}, {}, remove)) << messages ();
    // Here Plan is called directly, without the marker entry: a.txt, b.doc, sub\e.txt and
    // temp\c.txt remain, and only d.txt is gone.
    EXPECT_EQ (entries.size (), 4u);
}

TEST_F (Sync, whatCannotBePlannedIsRefused)
{
    struct Case
    {
        const char* source;
        unsigned flags;
        const char* reason;
    };
    for (const Case& test :
         {Case {"t*\\a.txt", 0, "contains wildcards (* or ?)."},
          Case {"top", CwSync::Recursive | CwSync::AutoRecursive, "cannot be combined."},
          Case {"top", CwSync::Recursive | CwSync::TargetIsFile,
                "Recursive file search needs a destination directory"},
          Case {"top\\*.txt", CwSync::TargetIsFile, "Usage of file pattern needs a destination directory"},
          Case {"none\\*.txt", 0, "Couldn't find a directory with the name \""},
          Case {"top", CwSync::TargetIsFile, "cannot be copied into a single file"},
          Case {"top\\none", 0, "Couldn't find a file or directory with the name \""},
          Case {"top\\*.none", 0, "Couldn't find any file matching the pattern \""},
          Case {"empty", 0, "contains no files to be copied."},
          Case {"top\\none", CwSync::Recursive, "in the specified directory nor its subdirectories."}})
    {
        EXPECT_THAT (plan (test.source, test.flags), IsEmpty ());
        EXPECT_FALSE (succeeded) << test.reason;
        EXPECT_EQ (entries.size (), 1u);
        EXPECT_THAT (messages (), HasSubstr (test.reason));
    }
    // Quiet turns a search that finds nothing into a success without a message, even where the
    // directory itself does not exist.
    for (const char* source : {"none\\*.txt", "top\\none", "empty"})
    {
        plan (source, CwSync::Quiet);
        EXPECT_TRUE (succeeded && messages ().empty ()) << source;
    }
}

TEST_F (Sync, rulesLeaveOutWhatTheyName)
{
    using enum CwExcludeRule::Flags;
    struct Case
    {
        CwExcludeRule rule;
        const char* directory;
        bool isExcluded;
    };
    // A relative rule has to match a whole part of the path, in any letter case, so temper and
    // mytemp stay. A rule for *.txt does not exclude the directory, which may hold other files,
    // and one without Subtree does not exclude it either.
    for (const Case& test : std::initializer_list<Case> {{{"temp", "*", Relative | Subtree}, "C:\\a\\Temp\\b", true},
                                                         {{"temp", "*", Relative | Subtree}, "C:\\a\\temper", false},
                                                         {{"temp", "*", Relative | Subtree}, "C:\\a\\mytemp", false},
                                                         {{"C:\\a", "*", Subtree}, "c:\\A\\b", true},
                                                         {{"C:\\a", "*", Subtree}, "C:\\ab", false},
                                                         {{"C:\\a", "*.txt", Subtree}, "C:\\a", false},
                                                         {{"C:\\a", "*", 0}, "C:\\a", false},
                                                         {{"\\a", "*", Subtree | WithoutDrive}, "D:\\a\\b", true}})
        EXPECT_EQ (CwExclude::DirExcluded (test.directory, {&test.rule, 1}), test.isExcluded) << test.directory;

    // The second rule has no Subtree, so it holds for files directly in a directory b, but not in
    // b\c.
    const std::array<CwExcludeRule, 2> rules = {{{"", "*.tmp"}, {"b", "x*", Relative}}};
    EXPECT_TRUE (CwExclude::Matches ("C:\\a", "1.TMP", rules) && CwExclude::Matches ("C:\\a\\b", "x1", rules));
    EXPECT_FALSE (CwExclude::Matches ("C:\\a", "x1", rules) || CwExclude::Matches ("C:\\a\\b\\c", "x1", rules));

    // Dots within a name are allowed. Only a part that is . or .. as a whole is refused, also
    // directly behind the drive.
    EXPECT_TRUE (CwExclude::CheckNoRelativeSubpath ("C:\\a..b\\.c\\d."));
    EXPECT_FALSE (CwExclude::CheckNoRelativeSubpath ("C:..\\a") || CwExclude::CheckNoRelativeSubpath ("a\\."));
}

TEST_F (Sync, treesAreCopiedWithWhatTheirLinksLeadTo)
{
    put ("outside/file", "outside");
    std::filesystem::create_directory_symlink (host / "outside", host / "top/link");
    std::filesystem::permissions (host / "top/b.doc", std::filesystem::perms::owner_read);
    // The other process keeps a.txt open for writing until the end of the test, and the file must
    // be copied all the same.
    const OtherProcess other (
        [&] { return platform::File ({path + "top\\a.txt"}, {.access = platform::Access::ReadWrite}); });
    ASSERT_TRUE (other.succeeds ());

    plan ("top", CwSync::Recursive, {}, "copy");
    // The marker and six files: a.txt, b.doc, link\file, sub\e.txt, sub\temp\d.txt and temp\c.txt.
    ASSERT_EQ (entries.size (), 7u);
    const auto copy = [] (const CwSync::Entry& file)
    { return CuDrive::CopyFile (file.name, file.target, CuDrive::CopyTimes | CuDrive::CopyAllAttributes); };
    for (std::size_t i = 1; i < entries.size (); ++i)
    {
        EXPECT_TRUE (copy (entries[i])) << messages ();
        const bool isReadOnly = entries[i].attributes & platform::attribute::readOnly;
        // The first copy also hands on the attributes, so the second one meets a read-only target
        // for b.doc and must fail there.
        EXPECT_EQ (copy (entries[i]), !isReadOnly) << "a read-only target stays";
    }
    EXPECT_EQ (get ("copy/a.txt") + get ("copy/b.doc") + get ("copy/link/file"), "top/a.txttop/b.docoutside");
    // Deleting has to remove the read-only copy as well, yet must not reach through the link to
    // the files outside.
    EXPECT_TRUE (CuDrive::DeleteTree (path + "copy")) << messages ();
    EXPECT_EQ (get ("outside/file"), "outside");
}

TEST_F (Sync, namesThatDifferInLetterCaseOnlyStayApart)
{
    // Each file contains its own name without the leading "twins/", which is 6 characters long, so
    // a mixed-up copy shows in the content.
    for (const char* name : {"twins/Makefile", "twins/makefile", "twins/Sub/a", "twins/sub/a", "twins/plain"})
        put (name, name + 6);
    const auto copyAll = [&]
    {
        bool ok = true;
        plan ("twins", CwSync::Recursive, {}, "COPY");
        for (std::size_t i = 1; i < entries.size (); ++i)
            ok = CuDrive::CopyFile (entries[i].name, entries[i].target, CuDrive::CreateParents) && ok;
        entries.clear ();
        return ok;
    };
    const auto copies = [&]
    { return get ("copy/Makefile") + get ("copy/makefile") + get ("copy/Sub/a") + get ("copy/sub/a"); };
    // The old makefile must not be taken for the target of Makefile. PLAIN, in contrast, is the
    // target of plain, since the source has no second file of that name; it gets the new content
    // and keeps its spelling.
    put ("copy/makefile", "old");
    put ("copy/PLAIN", "old");
    EXPECT_TRUE (copyAll ()) << messages ();
    EXPECT_EQ (copies (), "MakefilemakefileSub/asub/a");
    EXPECT_EQ (get ("copy/PLAIN"), "plain") << "which has no such neighbour";

    // Now only makefile is left in the target. Copying Makefile by itself, without a plan, must
    // create a second file instead of overwriting that one.
    std::filesystem::remove (host / "copy/Makefile");
    EXPECT_TRUE (CuDrive::CopyFile (path + "twins\\Makefile", path + "copy\\Makefile", CuDrive::CopyTimes))
        << "one alone";
    EXPECT_EQ (copies (), "MakefilemakefileSub/asub/a");

    // As on a volume that has one file for both names.
    std::filesystem::remove (host / "copy/makefile");
    std::filesystem::create_hard_link (host / "copy/Makefile", host / "copy/makefile");
    // One file cannot hold both contents, so one copy must fail instead of silently replacing the
    // other; the content of Makefile stays.
    EXPECT_FALSE (copyAll ());
    EXPECT_EQ (copies (), "MakefileMakefileSub/asub/a");
}

TEST_F (Sync, hundredThousandFilesAreCopiedAndDeleted)
{
    // Enough files to expose work that grows with the square of their number: going through the
    // whole directory for each file would take 10,000,000,000 steps.
    constexpr int count = 100'000;
    std::filesystem::create_directory (host / "many");
    for (int i = 0; i < count; ++i)
        std::ofstream (host / "many" / std::to_string (i));
    put ("many/last", "99999");
    std::vector<CwSync::Entry> files;
    ASSERT_TRUE (CwSync::Plan (files, path + "many", CwSync::Recursive, {}, path + "copy"));
    // One more than the loop has made, for the file named last; this list has no marker entry.
    ASSERT_EQ (files.size (), std::size_t {count + 1});
    for (const CwSync::Entry& file : files)
        ASSERT_TRUE (CuDrive::CopyFile (file.name, file.target, CuDrive::CreateParents)) << messages ();
    EXPECT_EQ (get ("copy/last"), "99999");
    EXPECT_TRUE (CuDrive::DeleteTree (path + "copy")) << messages ();
    EXPECT_FALSE (has ("copy"));
    EXPECT_EQ (get ("many/last"), "99999");
}
