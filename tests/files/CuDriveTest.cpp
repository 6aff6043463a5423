/*
 * Runs CuDrive's copying, deleting, moving and linking on real files and then looks at them
 * through the host's own calls. The fixture's folder goes by two names: host is its path for the
 * standard library, path the same place in drive spelling with backslashes. Trouble is made on
 * purpose, by refused system calls, a limit on file sizes, other processes, lost rights or
 * callbacks that interfere halfway. The tests then check what is left on the disk as well as the
 * result. Reading messages () also empties it, so the order of such calls matters.
 */
#include "files/CuDrive.h"

#include "HostFolder.h"
#include "archive/CuArc.h"
#include "files/CuDriveAttributes.h"
#include "files/CuDriveCopy.h"
#include "files/CuDriveTree.h"
#include "files/CuFileB.h"
#include "files/CuFindFile.h"
#include "files/CuPathBelow.h"

#include "base/CuCrc.h"
#include "platform/files/files.h"
#include "platform/files/pinned.h"
#include "platform/signals.h"
#include "platform/users/rights.h"

#include "failingRead.h"
#include "fileSizeLimit.h"

#include <fcntl.h>
#include <linux/capability.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <array>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
using Drive = HostFolder;

// Returns the open file instead of a bool, so that the caller decides how long it stays in use.
// The tests below call it in another process, which then is the one that holds the file.
platform::File openForWriting (const std::string& path)
{
    return platform::File ({path}, {.access = platform::Access::ReadWrite});
}
}

TEST_F (Drive, directoriesAreMadeWithAllAboveThem)
{
    put ("a/file");
    std::vector<std::string> made;
    const auto note = [&] (std::string_view directory) { made.emplace_back (directory); };
    // The directory a is there already because of the file in it, so note hears of b and then c,
    // the outer one first and without the closing backslash.
    EXPECT_TRUE (CuDrive::CreateDirectory (path + "a\\b\\c\\", note));
    // B is found as the existing b, so nothing is made and the list stays at two entries.
    EXPECT_TRUE (CuDrive::CreateDirectory (path + "a\\B", note));
    EXPECT_THAT (made, ElementsAre (path + "a\\b", path + "a\\b\\c"));

    // The message names both the directory that was wanted and the file further up that is in its
    // way.
    EXPECT_FALSE (CuDrive::CreateDirectory (path + "a\\file\\c"));
    EXPECT_EQ (messages (),
               "Couldn't create directory \"" + path + "a\\file\\c\":\nFile \"" + path + "a\\file\" already exists.");

    EXPECT_TRUE (CuDrive::DirExists ("C:") && CuDrive::DirExists ("c:\\") && CuDrive::DirExists (path + "a\\"));
    EXPECT_FALSE (CuDrive::DirExists ("Q:") || CuDrive::DirExists (path + "a\\file") || CuDrive::DirExists (""));
    EXPECT_TRUE (CuDrive::FileExists (path + "A\\FILE"));
    // Taken as a pattern, the question mark would match the file. A directory is no file either,
    // nor is a name that ends in a backslash.
    EXPECT_FALSE (CuDrive::FileExists (path + "a\\fil?") || CuDrive::FileExists (path + "a") ||
                  CuDrive::FileExists (path + "a\\file\\"));
    EXPECT_EQ (messages (), "");
}

// Such a file is written itself.
TEST_F (Drive, aFileWhoseDirectoryTakesNoFurtherOneGetsItsContentBack)
{
    constexpr uid_t nobody = 65534;
    const uid_t self = geteuid ();
    put ("new", std::string (5000, 'x'));
    put ("closed/file.x", "old");
    // Without the right to write, the directory takes no temporary file beside the target, so the
    // copy has to go into the target itself and its old content must be kept elsewhere meanwhile.
    std::filesystem::permissions (host / "closed", static_cast<std::filesystem::perms> (0555));
    // Rights do not bind root, so root goes on as a user whom they do bind. The file is given to
    // that user first, as he could not write it otherwise.
    if (self == 0)
    {
        // The other user must be able to pass through the directory above to reach the files at
        // all.
        std::filesystem::permissions (host.parent_path (), static_cast<std::filesystem::perms> (0755));
        ASSERT_EQ (chown ((host / "closed/file.x").c_str (), nobody, nobody), 0);
        // Changes the effective user alone, which is what lets the test return to root at its end.
        ASSERT_EQ (seteuid (nobody), 0);
    }
    {
        // Of the 5000 bytes no more than 100 fit, so writing breaks off when the old content is
        // already damaged. The limit ends with this block, since the copy after it has to succeed.
        const FileSizeLimit limit (100);
        EXPECT_FALSE (CuDrive::CopyFile (path + "new", path + "closed\\file.x"));
        CuArcEntries packed {{.source = path + "new", .name = "new"}};
        EXPECT_FALSE (CuArc::Create (path + "closed\\file.x", packed));
    }
    EXPECT_EQ (get ("closed/file.x"), "old");
    EXPECT_TRUE (CuDrive::CopyFile (path + "new", path + "closed\\file.x"));
    EXPECT_EQ (get ("closed/file.x").size (), 5000u);
    // The directory belongs to the first user, so he must be back before its rights can be
    // changed.
    ASSERT_EQ (seteuid (self), 0);
    std::filesystem::permissions (host / "closed", std::filesystem::perms::owner_all);
}

TEST_F (Drive, treesAreDeletedAndNothingBesideThem)
{
    put ("outside/file", "mine");
    put ("tree/sub/file");
    put ("tree/locked");
    std::filesystem::permissions (host / "tree/locked", std::filesystem::perms::owner_read);
    std::filesystem::create_directory_symlink (host / "outside", host / "tree/link");
    std::filesystem::create_symlink (host / "outside/file", host / "tree/sub/link");
    std::filesystem::create_symlink ("nowhere", host / "tree/broken");
    // Leads back up to the tree itself: a walk that follows links would go round in circles here.
    std::filesystem::create_directory_symlink (host / "tree", host / "tree/sub/loop");
    std::filesystem::create_directory_symlink ("sub", host / "tree/sub64"); // deleted behind what it leads to
    std::filesystem::create_directory_symlink (host / "outside", host / "root");

    // With true as the last argument the tree is emptied but stays, which the next line checks.
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree", {}, true)) << messages ();
    EXPECT_TRUE (std::filesystem::is_empty (host / "tree"));
    EXPECT_TRUE (CuDrive::Delete (path + "tree"));
    // A link to a directory goes by itself; the file behind it is checked below.
    EXPECT_TRUE (CuDrive::Delete (path + "root"));
    EXPECT_FALSE (has ("tree") || has ("root"));
    EXPECT_EQ (get ("outside/file"), "mine");

    put ("Two/file");
    put ("two/file");
    // TWO fits both Two and two and is neither, so nothing may be deleted on a guess, and even the
    // call that tolerates missing names has to fail.
    EXPECT_FALSE (CuDrive::DeleteTree (path + "TWO") || CuDrive::Delete (path + "TWO", false)) << "which of them?";
    EXPECT_TRUE (has ("Two/file") && has ("two/file"));

    // The tree is gone by now. DeleteTree takes that for success, and so does Delete when its last
    // argument is false; without that argument it reports the missing path.
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree") && CuDrive::Delete (path + "tree", false));
    EXPECT_FALSE (CuDrive::Delete (path + "tree"));
    EXPECT_THAT (messages (), HasSubstr ("the path specifies neither a file nor a directory."));
}

TEST_F (Drive, aFileInUseEndsTheDeletionOfItsTree)
{
    for (const char* name : {"tree/a", "tree/b", "tree/c"})
        put (name);
    {
        const OtherProcess other ([&] { return openForWriting (path + "tree\\b"); });
        ASSERT_TRUE (other.succeeds ());
        // Deletion goes by name and ends at the first file that resists: a is gone, b is in use,
        // and c is not tried any more.
        EXPECT_FALSE (CuDrive::DeleteTree (path + "tree"));
        EXPECT_THAT (messages (), HasSubstr ("Couldn't delete file \"" + path + "tree\\b\": "));
        EXPECT_TRUE (!has ("tree/a") && has ("tree/b") && has ("tree/c"));
    }
    int count = 0;
    // Asks to stop at the first call, by which time b has been deleted. That leaves c for the last
    // DeleteTree, which runs without a callback.
    const auto cancel = [&] (CuCopyProgress& progress) { progress.cancel = ++count == 1; };
    EXPECT_FALSE (CuDrive::DeleteTree (path + "tree", cancel));
    EXPECT_TRUE (!has ("tree/b") && has ("tree/c"));
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree")) << messages ();
}

TEST_F (Drive, treesGoWithWhatOtherProgramsHaveLocked)
{
    put ("tree/a");
    std::filesystem::permissions (host / "tree/a", std::filesystem::perms (0666)); // else no lock counts for root
    const OtherProcess other (
        [&]
        {
            struct flock whole
            {
            };
            // Start and length stay zero, which for fcntl means the whole file. Such a lock
            // belongs to a process and ends when that closes the file, so another process takes it
            // and leaves the descriptor open.
            whole.l_type = F_WRLCK;
            return fcntl (open ((host / "tree/a").c_str (), O_RDWR), F_SETLK, &whole) == 0;
        });
    ASSERT_TRUE (other.succeeds ());
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree")) << messages ();
}

TEST_F (Drive, aLinkReplacesAFileThatIsNoLongerInUse)
{
    put ("to/a", "old");
    std::filesystem::create_directory (host / "from");
    std::filesystem::create_symlink ("nowhere", host / "from/a");
    CuCopies copies (path + "from", path + "to", false, 0);
    {
        // Both attempts use the same CuCopies object, so the one refused here must leave nothing
        // in it that would spoil the next.
        const OtherProcess other ([&] { return openForWriting (path + "to\\a"); });
        ASSERT_TRUE (other.succeeds ());
        EXPECT_FALSE (copies.CopyLink ("a"));
    }
    EXPECT_TRUE (copies.CopyLink ("a"));
}

// Phones and some network drives know neither dates nor rights.
TEST_F (Drive, filesAreCopiedWithoutWhatTheVolumeDoesNotKeep)
{
    put ("a", "content");
    std::filesystem::permissions (host / "a", static_cast<std::filesystem::perms> (0444));
    for (const unsigned call : {SYS_utimensat, SYS_chmod})
    {
        // Named after the call that fails, so that each round has a target of its own and cannot
        // pass on the copy of the round before.
        const std::string copy = std::to_string (call);
        const unsigned flags = CuDrive::CopyTimes | CuDrive::CopyAllAttributes;
        withFailingCall (call, EOPNOTSUPP,
                         [&] { EXPECT_TRUE (CuDrive::CopyFile (path + "a", path + copy, flags)) << messages (); });
        EXPECT_EQ (get (copy), "content");
    }
}

// Network drives and USB sticks have none, or cannot give them a date.
TEST_F (Drive, linksKeepNobodyFromCopyingToVolumesWithoutThem)
{
    std::filesystem::create_directories (host / "from");
    std::filesystem::create_directories (host / "to");
    std::filesystem::create_symlink ("nowhere", host / "from/a");
    // Success here means that the copying may go on, not that there is a link: after the three
    // refusals to/a does not exist. Each round has its own CuCopies, so nothing is remembered
    // between them.
    const auto copy = [&] { EXPECT_TRUE (CuCopies (path + "from", path + "to", true, 0).CopyLink ("a")); };
    for (const unsigned error : {EPERM, EOPNOTSUPP, ENOSYS})
        withFailingCall (SYS_symlinkat, error, copy);
    EXPECT_FALSE (has ("to/a"));
    // Now the link itself can be made and just its date is refused, so it has to stay.
    withFailingCall (SYS_utimensat, ENOENT, copy);
    EXPECT_TRUE (has ("to/a"));
}

TEST_F (Drive, filesAreCopiedWithWhatWasAskedFor)
{
    std::string content (3'000'000, 'x');
    // A different last byte shows whether the end of the file has arrived in its place.
    content[2'999'999] = 'y';
    put ("a", content);
    std::filesystem::permissions (host / "a", static_cast<std::filesystem::perms> (0750));
    // Two different dates, so that a copy which mixes them up is noticed.
    CuDrive::SetFileTimes (path + "a", {.created = 130'000'000'000'000'000, .written = 131'000'000'000'000'000});
    CuDrive::SetAttributes (path + "a", platform::attribute::hidden | platform::attribute::readOnly);

    // The checksums go on from the values given here: the results must equal CuCrc32 (3, content)
    // and CuCrc64 (4, content), not sums begun at zero.
    CuDrive::CopyDetails details = {.crc32 = 3, .crc64 = 4};
    EXPECT_TRUE (CuDrive::CopyFile (path + "a", path + "new\\b",
                                    CuDrive::CreateParents | CuDrive::CopyTimes | CuDrive::CopyAllAttributes |
                                        CuDrive::ClearTargetReadOnly,
                                    {}, &details))
        << messages ();
    EXPECT_EQ (details.size, content.size ());
    EXPECT_EQ (details.crc32, CuCrc32 (3, content));
    EXPECT_EQ (details.crc64, CuCrc64 (4, content));
    EXPECT_EQ (get ("new/b"), content);
    // The source is hidden and read-only; ClearTargetReadOnly takes the second away although
    // CopyAllAttributes is set too.
    EXPECT_EQ (CuDrive::GetAttributes (path + "new\\b"), platform::attribute::hidden);
    EXPECT_EQ (CuDrive::GetFileTimes (path + "new\\b")->created, 130'000'000'000'000'000u);
    EXPECT_EQ (CuDrive::GetFileTimes (path + "new\\b")->written, 131'000'000'000'000'000u);

    EXPECT_TRUE (CuDrive::CopyFile (path + "a", path + "new\\b")) << "hidden files are replaced";
    // Touches the source while it is being copied. The copy must carry the date from before, or a
    // later comparison of dates would miss what changed in between.
    const auto change = [&] (CuCopyProgress&)
    { std::filesystem::last_write_time (host / "a", std::filesystem::file_time_type::clock::now ()); };
    EXPECT_TRUE (CuDrive::CopyFile (path + "a", path + "new\\b", CuDrive::CopyTimes, change));
    EXPECT_EQ (CuDrive::GetFileTimes (path + "new\\b")->written, 131'000'000'000'000'000u)
        << "what the source gets meanwhile is newer than the copy";
    struct stat info;
    // stat follows links, so for this one it succeeds only if the copy has left a real file to be
    // reached under the name.
    std::filesystem::create_symlink ("nowhere", host / "link");
    for (const char* const name : {"c", "link"})
    {
        EXPECT_TRUE (CuDrive::CopyFile (path + "a", path + name, CuDrive::CopyTimes));
        ASSERT_EQ (stat ((host / name).c_str (), &info), 0);
        EXPECT_EQ (info.st_mode & 0777, 0750u) << "who could not read the original cannot read the copy";
        EXPECT_EQ (get (name), content);
    }

    put ("secret");
    std::filesystem::permissions (host / "secret", static_cast<std::filesystem::perms> (0600));
    put ("open");
    // Root gives the file to somebody else, so that owner and copier differ. Anybody else can give
    // it just to himself, which changes nothing.
    const uid_t owner = geteuid () == 0 ? 12345 : geteuid ();
    ASSERT_EQ (chown ((host / "secret").c_str (), owner, getegid ()), 0);
    EXPECT_TRUE (CuDrive::CopyFile (path + "open", path + "secret"));
    ASSERT_EQ (stat ((host / "secret").c_str (), &info), 0);
    EXPECT_EQ (info.st_mode & 0777, 0600u) << "what replaces a file is as private as that was";
    EXPECT_EQ (info.st_uid, owner) << "and belongs to the same user";
    put ("shared");
    // The usual mask of 022 would make a new file 0644, so the right of the group to write has to
    // be taken over from the old file.
    std::filesystem::permissions (host / "shared", static_cast<std::filesystem::perms> (0664));
    EXPECT_TRUE (CuDrive::CopyFile (path + "open", path + "shared"));
    ASSERT_EQ (stat ((host / "shared").c_str (), &info), 0);
    EXPECT_EQ (info.st_mode & 07777, 0664u) << "colleagues who could write it still can";

    put ("home/private/file");
    std::filesystem::permissions (host / "home/private", std::filesystem::perms::owner_all);
    // The parent made on the way gets the rights of the source's parent, 0700, and so does a
    // directory copied under another name. Otherwise a private folder would be open to others in
    // its copy.
    EXPECT_TRUE (
        CuDrive::CopyFile (path + "home\\private\\file", path + "saved\\private\\file", CuDrive::CreateParents));
    EXPECT_TRUE (CuDrive::CopyDirectory (path + "home\\private", path + "saved\\other"));
    for (const char* name : {"saved/private", "saved/other"})
    {
        ASSERT_EQ (stat ((host / name).c_str (), &info), 0);
        EXPECT_EQ (info.st_mode & 0777, 0700u) << name;
    }

    // Files in /proc give their size as zero, so the copy has to read until nothing more comes
    // instead of trusting the size.
    EXPECT_TRUE (CuDrive::CopyFile ("Z:\\proc\\version", path + "version", CuDrive::CopyTimes))
        << "which does not know its size";
    EXPECT_THAT (get ("version"), HasSubstr ("Linux"));
    if (std::filesystem::exists ("/sys/class/net/lo/address"))
    {
        // Here the size is given as a whole memory page, though just 18 bytes come. The copy must
        // neither fail for that nor be filled up.
        EXPECT_TRUE (CuDrive::CopyFile ("Z:\\sys\\class\\net\\lo\\address", path + "address")) << "nor does this one";
        EXPECT_EQ (get ("address"), "00:00:00:00:00:00\n");
    }

    ASSERT_EQ (mkfifo ((host / "pipe").c_str (), 0600), 0);
    std::optional<platform::PinnedDirectory> pinned;
    // The first round makes a new target with no directory pinned. The second replaces that target
    // while the pin set at the end of the first is held.
    for (const char* text : {"through", "and over the old copy"})
    {
        // Opening the pipe waits for a reader. If the copy opened it twice, the writer could be
        // done after the first time and the second would find nobody.
        std::thread writer ([&] { std::ofstream (host / "pipe") << text; });
        // It waits for its reader, who must come only once.
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
        EXPECT_TRUE (CuDrive::CopyFile (path + "pipe", path + "read", CuDrive::CopyTimes));
        writer.join ();
        EXPECT_EQ (get ("read"), text);
        pinned.emplace (platform::Path {path}); // as for whoever copies a whole directory
    }
    // The pin is let go before the copies that follow, which are to run without it.
    pinned.reset ();
    // A device has to be written itself and must not be replaced by a file.
    EXPECT_TRUE (CuDrive::CopyFile (path + "read", "Z:\\dev\\null", CuDrive::CopyTimes)) << messages ();
}

TEST_F (Drive, whatWasNeverWrittenTakesNoRoomInTheCopy)
{
    constexpr std::uintmax_t size = 64 << 20, middle = 20'000'000;
    put ("disk", "start");
    std::filesystem::resize_file (host / "disk", size);
    // A stream opened for both reading and writing keeps the content, so the file stays 64 MiB
    // long with a few bytes at its start and at 20,000,000.
    std::fstream (host / "disk").seekp (middle) << "middle";
    struct stat original, copy;
    ASSERT_EQ (stat ((host / "disk").c_str (), &original), 0);
    EXPECT_TRUE (CuDrive::CopyFile (path + "disk", path + "copy"));
    ASSERT_EQ (stat ((host / "copy").c_str (), &copy), 0);
    // Blocks are counted in 512 bytes: 2048 more allow 1 MiB for the file system's own ways,
    // whereas a copy written in full would take 131,072.
    EXPECT_LE (copy.st_blocks, original.st_blocks + 2048);
    // Compared outside the macro, as EXPECT_EQ would print both contents of 64 MiB on a failure.
    EXPECT_TRUE (get ("copy") == get ("disk"));
}

TEST_F (Drive, aPipeWaitsForItsReader)
{
    ASSERT_EQ (mkfifo ((host / "pipe").c_str (), 0600), 0);
    put ("file", "through");
    const auto copy = [&] { return CuDrive::CopyFile (path + "file", path + "pipe"); };
    const auto replace = [&] { return platform::replaceFile ({path + "pipe"}, "through"); };
    const auto append = [&]
    {
        CuFileB pipe;
        return pipe.Open (path + "pipe", CuFileBOpenArgs::Append) && pipe.Write ("through");
    };
    // All three ways have to write into the pipe. Putting a new file in its place would leave the
    // reader with nothing.
    for (const std::function<bool ()>& write : std::vector<std::function<bool ()>> {copy, replace, append})
    {
        std::string arrived;
        std::thread reader (
            [&]
            {
                // The reader comes late on purpose, so that the writer is there first and has to
                // wait.
                usleep (50'000);
                // Does not block, so a writer that never comes ends the loop after 1000 tries,
                // about a second, instead of hanging the test.
                const int end = open ((host / "pipe").c_str (), O_RDONLY | O_NONBLOCK);
                for (int left = 1000; left > 0 && arrived != "through"; --left)
                    if (char c; read (end, &c, 1) == 1)
                        arrived += c;
                    else
                        usleep (1000);
                close (end);
            });
        EXPECT_TRUE (write ()) << messages ();
        // The thread fills arrived, so it must have ended before the text is compared.
        reader.join ();
        EXPECT_EQ (arrived, "through");
    }
}

TEST_F (Drive, aFailedCopyLeavesOthersFilesAlone)
{
    put ("old", "precious");
    put ("source", std::string (1'000'000, 'x'));
    put ("locked", "precious");
    std::filesystem::permissions (host / "locked", std::filesystem::perms::owner_read);
    std::filesystem::create_hard_link (host / "old", host / "other name");
    std::filesystem::create_symlink ("old", host / "link");
    std::filesystem::create_directory (host / "directory");
    std::filesystem::create_directory_symlink (".", host / "here");

    struct Case
    {
        const char *source, *target, *reason;
    };
    // One file under many names: other case, a suffix, a link to its directory, a symbolic link in
    // both directions and a hard link. Comparing the paths as text would miss them, and the copy
    // would then empty its own source.
    for (const Case& test : {Case {"none", "old", "Couldn't open the source file: "},
                             Case {"old", "OLD", "Source and target are the same file."},
                             Case {"old", "old>64", "Source and target are the same file."},
                             Case {"old", "here\\old", "Source and target are the same file."},
                             Case {"link", "old", "Source and target are the same file."},
                             Case {"old", "link", "Source and target are the same file."},
                             Case {"old", "other name", "Source and target are the same file."},
                             Case {"old", "directory", "A directory exists under the name of the target file."}})
    {
        EXPECT_FALSE (CuDrive::CopyFile (path + test.source, path + test.target)) << test.target;
        EXPECT_THAT (messages (), HasSubstr (test.reason));
        EXPECT_EQ (get ("old"), "precious");
        EXPECT_TRUE (has ("link") && has ("other name") && has ("directory"));
    }
    // ClearTargetReadOnly is not given, so a read-only target is refused. This is expected of root
    // as well, whom the host itself would let write.
    EXPECT_FALSE (CuDrive::CopyFile (path + "source", path + "locked"));
    EXPECT_EQ (get ("locked"), "precious");

    // Whoever wants a checksum has to see the bytes, so the copy cannot leave them to the host and
    // comes to the reads that fail here.
    CuDrive::CopyDetails details = {.crc32 = 0};
    const auto copy = [&] { EXPECT_FALSE (CuDrive::CopyFile (path + "source", path + "old", 0, {}, &details)); };
    // Refuses just the reads that ask for exactly 262,144 bytes; those of other sizes go through.
    withFailingRead (1 << 18, copy);
    EXPECT_EQ (get ("old"), "precious");

    // One that breaks off half way.
    const auto cancel = [] (CuCopyProgress& progress) { progress.cancel = progress.percent > 40; };
    EXPECT_FALSE (CuDrive::CopyFile (path + "source", path + "new", 0, cancel));
    EXPECT_FALSE (has ("new"));
    const auto replaceAndCancel = [&] (CuCopyProgress& progress)
    {
        // Does nothing if the name is not there, so this works whether or not the unfinished copy
        // can be seen yet. What a copy clears away must be its own file, not whatever now bears
        // the name.
        std::filesystem::remove (host / "new");
        put ("new", "another's");
        progress.cancel = true;
    };
    EXPECT_FALSE (CuDrive::CopyFile (path + "source", path + "new", 0, replaceAndCancel));
    EXPECT_EQ (get ("new"), "another's");
    std::filesystem::remove (host / "new");
    EXPECT_FALSE (CuDrive::CopyFile (path + "source", path + "old", 0, cancel));
    EXPECT_EQ (get ("old"), "precious");
    // Drops what the cancelled copies reported, so that the next check sees the text of the full
    // device alone.
    messages ();
    // Writing to this device fails as on a full disk. Clearing up afterwards must not delete the
    // device, which root could do.
    EXPECT_FALSE (CuDrive::CopyFile (path + "source", "Z:\\dev\\full"));
    EXPECT_THAT (messages (), HasSubstr ("Couldn't write the target file: "));
    EXPECT_TRUE (std::filesystem::exists ("/dev/full"));
    // The seven are old, source, locked, other name, link, directory and here. A forgotten
    // temporary file would be the eighth.
    EXPECT_EQ (std::distance (std::filesystem::directory_iterator (host), {}), 7) << "nothing is left behind";
}

// A web server reads, as the group of a file, what somebody who is not in that group brings up to date. And whoever may
// write a file that is not his may copy to it, though he cannot choose its date or make it read-only.
TEST_F (Drive, aReplacedFileStaysWithItsOwners)
{
    if (geteuid () != 0)
        GTEST_SKIP () << "only the administrator gives files to any group";
    constexpr uid_t user = 65534, group = 1;
    put ("site/file", "old"), put ("new", "new"), put ("open", "old");
    std::filesystem::permissions (host / "new", static_cast<std::filesystem::perms> (0444));
    std::filesystem::permissions (host / "open", static_cast<std::filesystem::perms> (0666));
    std::filesystem::permissions (host / "site/file", static_cast<std::filesystem::perms> (0640));
    for (const char* const name : {"site", "site/file"})
        ASSERT_EQ (chown ((host / name).c_str (), user, group), 0);
    // Directories open to their owner alone would stop the other user on his way to the files, so
    // they are opened for passing, up to the root.
    for (std::filesystem::path above = host; above != above.root_path (); above = above.parent_path ())
        if (std::filesystem::status (above).permissions () == std::filesystem::perms::owner_all)
            std::filesystem::permissions (above, static_cast<std::filesystem::perms> (0755));

    // No further groups are taken, so this user owns site/file but is not in its group 1 and could
    // not give a new file to that group.
    ASSERT_TRUE (platform::takeRights ({.user = user, .group = user, .groups = {}}));
    EXPECT_TRUE (CuDrive::CopyFile (path + "new", path + "site\\file", CuDrive::CopyTimes));
    // This target belongs to root and is merely writable for all. Setting its date and mode is
    // refused by the host, yet the copy counts as done.
    EXPECT_TRUE (CuDrive::CopyFile (path + "new", path + "open", CuDrive::CopyTimes | CuDrive::CopyAllAttributes));
    platform::returnRights ();
    struct stat info;
    ASSERT_EQ (stat ((host / "site/file").c_str (), &info), 0);
    EXPECT_EQ (info.st_gid, group);
    // The rights of the old file, not the 0444 of the source.
    EXPECT_EQ (info.st_mode & 0777, 0640u);
    EXPECT_EQ (get ("site/file") + get ("open"), "newnew");
}

// A server that may use a port below 1024 still may when a new version has been copied over it.
TEST_F (Drive, aReplacedProgramMayDoWhatTheOldOneCould)
{
    put ("server", "old"), put ("new", "new");
    const std::string server = host / "server";
    // Five words as the kernel stores them: revision and effective flag, the permitted rights, and
    // three that stay zero for the inheritable ones and the upper halves.
    constexpr std::array<std::uint32_t, 5> rights = {VFS_CAP_REVISION_2 | VFS_CAP_FLAGS_EFFECTIVE,
                                                     1u << CAP_NET_BIND_SERVICE};
    if (setxattr (server.c_str (), "security.capability", rights.data (), sizeof rights, 0) != 0)
        GTEST_SKIP () << "only the administrator gives such rights";
    EXPECT_TRUE (CuDrive::CopyFile (path + "new", path + "server", CuDrive::CopyTimes));
    EXPECT_EQ (get ("server"), "new");
    // Asked with no buffer, getxattr returns the size, here 20 bytes. Linux takes this attribute
    // away when a file is written, so it has to be given again after the content.
    EXPECT_EQ (getxattr (server.c_str (), "security.capability", nullptr, 0), sizeof rights);
}

// Whoever owns a directory exchanges another one in it for a link, while the administrator deletes what is there.
TEST_F (Drive, deletingFollowsNoLinkThatComesMeanwhile)
{
    if (geteuid () != 0)
        GTEST_SKIP () << "only the administrator could do harm";
    for (const char* const name : {"secret/a", "secret/b", "his/sub/a", "his/sub/b"})
        put (name);
    // At the first call sub moves away and a link to secret takes its name. Later calls find the
    // link and leave all as it is.
    const auto exchange = [&] (CuCopyProgress&)
    {
        if (std::filesystem::is_symlink (host / "his/sub"))
            return;
        std::filesystem::rename (host / "his/sub", host / "moved");
        std::filesystem::create_directory_symlink ("../secret", host / "his/sub");
    };
    // Its result is left open, as what counts is which files remain. A walk that went by path
    // would now delete in secret; one that stays in the directory it opened empties moved.
    CuDrive::DeleteTree (path + "his", exchange);
    EXPECT_TRUE (has ("secret/a") && has ("secret/b"));
    EXPECT_TRUE (std::filesystem::is_empty (host / "moved"));
}

TEST_F (Drive, linksAndRealPlaces)
{
    put ("real/file");
    std::filesystem::create_directory_symlink (host / "real", host / "link");
    // The closing backslash does not lead through the link: it is the link itself that is asked
    // about.
    EXPECT_EQ (CuDrive::GetLinkType (path + "link\\"), CuDrive::LinkType::Symbolic);
    EXPECT_EQ (CuDrive::GetLinkType (path + "real"), CuDrive::LinkType::None);
    // A missing path gives no value at all, unlike None for something that is there and is no
    // link.
    EXPECT_EQ (CuDrive::GetLinkType (path + "none"), std::nullopt);
    EXPECT_THAT (messages (), HasSubstr ("Could not determine the link type of "));
    EXPECT_EQ (CuDrive::GetFinalPath (path + "link\\file"), path + "real\\file");

    // The drive is assigned before its directory exists and in lower case, and is then found as Q:
    // as soon as there is a file.
    EXPECT_TRUE (CuDrive::SubstDrive ('q', path + "assigned"));
    put ("assigned/file");
    EXPECT_TRUE (CuDrive::FileExists ("Q:\\file"));
    EXPECT_TRUE (CuDrive::RemoveSubstDrive ('Q'));
    EXPECT_FALSE (CuDrive::RemoveSubstDrive ('Q') || CuDrive::DirExists ("Q:"));

    // One path has the suffix and the other has not, which is refused before anything is renamed.
    EXPECT_FALSE (CuDrive::MoveFile (path + "real>64", path + "new"));
    EXPECT_THAT (messages (), HasSubstr ("Cannot rename files with mixed Wow64 redirection."));
    put ("real/second");
    // A move does not replace a file that is already there, so second is still present when the
    // whole directory moves.
    EXPECT_FALSE (CuDrive::MoveFile (path + "real\\file", path + "real\\second"));
    EXPECT_TRUE (CuDrive::MoveFile (path + "real", path + "Moved") && has ("Moved/second"));
}

// Another user can make such a tree where the administrator cleans up.
TEST_F (Drive, treesMayHaveMoreLevelsThanThereAreHandlesAndMemoryFor)
{
    put ("kept/file");
    put ("tree/file");
    platform::Descriptor deepest (open ((host / "tree").c_str (), O_PATH | O_DIRECTORY));
    // The first 700 levels outnumber the 600 handles allowed below while their path is still
    // short, 1400 characters. The other 2300 add 201 each, so the path passes 460,000.
    for (int i = 0; i < 3'000; ++i)
    {
        const std::string below (i < 700 ? 1 : 200, 'd');
        for (const std::string& name : {below, std::string ("e")})
            ASSERT_EQ (mkdirat (deepest.get (), name.c_str (), 0700), 0);
        ASSERT_EQ (symlinkat ((host / "kept").c_str (), deepest.get (), "link"), 0);
        // Goes down relative to the level before, since no path this long can be opened. Assigning
        // closes the previous handle, so building the tree does not use them up.
        deepest = platform::Descriptor (openat (deepest.get (), below.c_str (), O_PATH | O_DIRECTORY));
    }
    const platform::Descriptor file (openat (deepest.get (), "file", O_CREAT | O_RDONLY, 0600));

    struct : CuFindFile
    {
    } walk;
    EXPECT_FALSE (walk.Find (path + "tree", "*.*", CuFindFile::Files | CuFindFile::Recurse));
    rlimit before;
    ASSERT_EQ (getrlimit (RLIMIT_NOFILE, &before), 0);
    // With 600 handles for 3000 levels, the deletion cannot keep one open for each.
    const rlimit few = {600, before.rlim_max};
    setrlimit (RLIMIT_NOFILE, &few);
    messages ();
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree")) << messages ();
    // Given back before the last checks, which need handles too.
    setrlimit (RLIMIT_NOFILE, &before);
    EXPECT_TRUE (!has ("tree") && has ("kept/file"));
}

TEST_F (Drive, treesMayBeDeeperThanThePathsOfTheHost)
{
    std::string deepest = path + "tree";
    // 30 names of 200 and 270 of one letter, each with a backslash, come to 6570 characters, more
    // than the 4096 a path may have on Linux.
    for (int i = 0; i < 300; ++i)
        deepest += '\\' + std::string (i < 30 ? 200 : 1, 'd');
    put ("file", "content");
    EXPECT_TRUE (CuDrive::CopyFile (path + "file", deepest + "\\a", CuDrive::CreateParents)) << messages ();
    // In capitals, so that finding a name regardless of case is tried at this depth as well.
    EXPECT_TRUE (CuDrive::CopyFile (deepest + "\\A", path + "copy")) << messages ();
    EXPECT_EQ (get ("copy"), "content");
    EXPECT_TRUE (CuPath::LiesBelow (deepest, path + "tree"));
    EXPECT_TRUE (CuDrive::DeleteTree (path + "tree")) << messages ();
    EXPECT_FALSE (has ("tree"));
    EXPECT_FALSE (CuDrive::FileExists (path + std::string (5000, 'n'))) << "no name can be as long";
}

// Else the next run would take half of a file for the whole one.
TEST_F (Drive, leavesNothingOfACopyThatWasKilled)
{
    put ("large", std::string (1 << 20, 'x'));
    std::filesystem::create_directory (host / "to");
    const OtherProcess copier (
        [&] {
            // After SIGKILL no code of the process can clear up. The directory stays empty only if
            // the copy has no name there until it is complete.
            return CuDrive::CopyFile (path + "large", path + "to\\large", 0,
                                      [] (CuCopyProgress&) { raise (SIGKILL); });
        });
    EXPECT_FALSE (copier.succeeds ());
    EXPECT_TRUE (std::filesystem::is_empty (host / "to"));
}

TEST_F (Drive, aLargeFileHoldsNobodyWhoWantsToStop)
{
    put ("large", std::string (1 << 20, 'x'));
    platform::onStopRequest ([] () noexcept {});
    int blocks = 0;
    const auto stop = [&] (CuCopyProgress&)
    {
        ++blocks;
        kill (getpid (), SIGTERM);
        // The signal may be noticed a little later than it is sent. Without waiting here the next
        // block could be copied first, and blocks would not be 1.
        while (!platform::stopRequest ().isSet ())
            std::this_thread::yield ();
    };
    EXPECT_FALSE (CuDrive::CopyFile (path + "large", path + "copy", 0, stop));
    EXPECT_EQ (blocks, 1);
    EXPECT_FALSE (has ("copy"));
}

TEST_F (Drive, aDirectoryThatIsNotEmptyMayStay)
{
    put ("full/file");
    // With MayStay a directory that still has something in it counts as success and is kept. The
    // same call without it fails and reports.
    EXPECT_TRUE (CuDrive::RemoveDirectory (path + "full\\", CuDrive::MayStay));
    EXPECT_FALSE (CuDrive::RemoveDirectory (path + "full"));
    EXPECT_THAT (messages (), HasSubstr ("Couldn't delete the directory \"" + path + "full\": "));
    EXPECT_TRUE (has ("full/file"));
}
