/*
 * Tests the file functions that a program calls with Windows paths, against real files of the
 * host. The fixture makes an empty directory for each test; put, get and hostNames look at it from
 * the host, while names appended to path go through the functions under test. So a test changes
 * something on one side and checks it on the other. After a failure lastError tells the reason,
 * and has to be read before the next call. Mounts are undone by the fixture, but what a test puts
 * into /dev/shm it removes itself.
 */
#include "platform/files/files.h"
#include "platform/files/fileTurn.h"
#include "platform/files/home.h"
#include "platform/files/newTree.h"
#include "platform/files/plainContent.h"
#include "platform/files/plainCopies.h"
#include "platform/files/replaceTogether.h"
#include "platform/names.h"

#include "failingRead.h"
#include "fileSizeLimit.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <poll.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <thread>

using namespace platform;
using testing::ElementsAre;

namespace
{
// A name as the host writes it.
std::string utf8 (const char8_t* name)
{
    // Since C++20 a u8 literal consists of char8_t, which does not turn into a std::string by
    // itself. The bytes stay the same.
    return reinterpret_cast<const char*> (name);
}

// A name as the program writes it, with "~" for the byte that begins an encoded character.
std::string encoded (std::string name)
{
    // With "\x8F" written out, hex digits behind it would become part of the escape. Here "~002F"
    // simply becomes the byte 8F and "002F".
    std::replace (name.begin (), name.end (), '~', '\x8F');
    return name;
}

// A directory of the host, seen from outside through `host` and from the program through `path`.
class Files : public testing::Test
{
protected:
    // The backslash at the end lets tests append a name directly. The path is made from host, so
    // host must stay the member that is declared first.
    Files () : host (homeDirectory () + "/host"), path {programPath (host.string ()) + '\\'}
    {
        std::filesystem::remove_all (host);
        std::filesystem::create_directories (host);
    }

    void put (const std::string& name, const std::string& content = {}) const
    {
        // A file that exists is emptied and written in place, so it stays the same file for its
        // other names and for those who have it open. It is closed again at the end of the
        // statement.
        std::ofstream (host / name) << content;
    }

    std::string get (const std::string& name) const
    {
        // A missing file reads as an empty text, just like an empty one. Where the difference
        // matters, a test has to ask for the file's existence too.
        std::ifstream file (host / name);
        return {std::istreambuf_iterator<char> (file), {}};
    }

    // For this test alone, and only if the administrator runs it.
    bool isMounted (const char* what, const char* where, const char* type, const std::string& options = {})
    {
        // The process gets its own view of the mounts, once for all tests. Making them private
        // keeps later mounts from spreading to the rest of the system. Without the rights for
        // this, isMounted returns false and the callers skip what needs it.
        static const bool isApart =
            unshare (CLONE_NEWNS) == 0 && mount (nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
        // Without a type, the directory in what is shown a second time at where. With a type, a
        // new volume is mounted there.
        const bool isDone =
            isApart && mount (what, (host / where).c_str (), type, type ? 0 : MS_BIND, options.c_str ()) == 0;
        if (isDone)
            mounted_.push_back (host / where);
        return isDone;
    }

    ~Files () override
    {
        // The last mount goes first, since it may build on an earlier one, as the overlay in
        // "layers" does on "volume". MNT_DETACH also takes away a volume that is still in use.
        for (auto place = mounted_.rbegin (); place != mounted_.rend (); ++place)
            umount2 (place->c_str (), MNT_DETACH);
    }

    std::vector<std::string> hostNames () const
    {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator (host))
            names.push_back (entry.path ().filename ());
        // The host returns the entries in no particular order, and the tests compare whole lists.
        std::sort (names.begin (), names.end ());
        return names;
    }

    std::vector<std::string> listed () const
    {
        const auto entries = listDirectory (path);
        std::vector<std::string> names;
        // Not sorted here, so a test that compares the list also checks the order that
        // listDirectory gives.
        for (const FileInfo& entry : entries.value ())
            names.push_back (entry.name);
        return names;
    }

    const std::filesystem::path host;
    const Path path;

private:
    std::vector<std::filesystem::path> mounted_;
};
}

TEST_F (Files, everyNameReachesItsOwnFileOrNone)
{
    // They stand in the order in which listed must return them, so that seen[i] belongs to
    // names[i]. Each file contains its own name, which shows when a call reached the wrong one.
    const std::vector<std::string> names = {"?.txt", "A.txt", "a.txt", utf8 (u8"Ж.txt")};
    for (const std::string& name : names)
        put (name, name);

    const std::vector<std::string> seen = listed ();
    // The question mark is U+003F and Ж is U+0416. Both appear as the byte 8F with these digits,
    // and the two spellings of a.txt stay apart.
    EXPECT_THAT (seen, ElementsAre ("\x8F"
                                    "003F.txt",
                                    "A.txt", "a.txt",
                                    "\x8F"
                                    "0416.txt"));
    for (std::size_t i = 0; i < names.size (); ++i)
    {
        EXPECT_EQ (readFile (path + seen[i]), names[i]);
        EXPECT_TRUE (replaceFile (path + "copy " + seen[i], names[i]));
        EXPECT_EQ (get ("copy " + names[i]), names[i]);
        EXPECT_TRUE (moveFile (path + "copy " + seen[i], path + "moved"));
        EXPECT_TRUE (deleteFile (path + "moved"));
    }

    EXPECT_FALSE (readFile (path + "A.TXT")); // two files fit
    EXPECT_EQ (lastError (), error::cannotAccessFile);
    // Even a call that may create files must neither pick one of the two nor add a third.
    EXPECT_FALSE (File (path + "A.TXT", {.access = Access::Write, .disposition = Disposition::CreateAlways}));
    EXPECT_FALSE (deleteFile (path + "A.TXT"));
    // The host has a file of this name, but the program reaches it by the encoded name alone.
    EXPECT_FALSE (readFile (path + "?.txt"));
    EXPECT_EQ (lastError (), error::invalidName);

    for (std::size_t i = 0; i < names.size (); ++i)
    {
        ASSERT_TRUE (deleteFile (path + seen[i]));
        // The count falls by one each time. It would be too high if one of the refused calls above
        // had left a file behind.
        EXPECT_EQ (hostNames ().size (), names.size () - 1 - i);
        EXPECT_FALSE (std::filesystem::exists (host / names[i]));
    }
}

TEST_F (Files, namesAndTextsSurviveTheWayThereAndBack)
{
    // Among them are a character beyond 16 bits, the mark U+008F itself, bytes that are no valid
    // UTF-8, and characters that have a meaning in a path of the program.
    const std::vector<std::string> names = {utf8 (u8"Größe €"), utf8 (u8"😀"), utf8 (u8"\u008F"),
                                            "\xFF\xFE",         "a\\b:c*d|e", "tab\t"};
    for (const std::string& name : names)
    {
        const std::string own = fromHostName (name);
        // What the program gets to see must not contain anything that it would take for a
        // separator or a wildcard.
        EXPECT_EQ (own.find_first_of ("\\:*?\"<>|\t"), std::string::npos);
        EXPECT_EQ (toHostName (own), name);
        EXPECT_EQ (toHostText (fromHostText (name)), name);
    }
    // What would be a way around the rules for paths, or a second spelling.
    for (const char* const name :
         {"~002F", "~002E~002E", "~0000", "~0041", "~12", "~DCC3~DCA4", "~D83D", "..", ".", "", "a/b"})
        EXPECT_FALSE (toHostName (encoded (name))) << name;
}

TEST_F (Files, letterCaseIsKeptAndDoesNotMatter)
{
    std::filesystem::create_directory (host / "Daten");
    put (utf8 (u8"Daten/Übersicht.txt"), "x");
    // Umlauts match in both cases like other letters. The information then gives the name as it is
    // stored, not as it was asked for.
    EXPECT_EQ (readFile (path + "DATEN\\üBERSICHT.TXT"), "x");
    EXPECT_EQ (fileInfo (path + "daten\\übersicht.txt")->name, "Übersicht.txt");

    // Replacing a file by another spelling changes its content, but not its name on the host.
    EXPECT_TRUE (replaceFile (path + "DATEN\\übersicht.txt", "y"));
    EXPECT_EQ (get (utf8 (u8"Daten/Übersicht.txt")), "y");
    EXPECT_FALSE (createDirectory (path + "daten"));
    EXPECT_EQ (lastError (), error::alreadyExists);

    // The target is found under its old spelling, but as it is the directory itself, this must not
    // count as a name already taken.
    EXPECT_TRUE (moveFile (path + "daten", path + "DATEN")); // a new spelling of its name
    EXPECT_THAT (hostNames (), ElementsAre ("DATEN"));
}

TEST_F (Files, directoriesThatAreSearchedOftenAreFollowed)
{
    // So many files make it expensive to look through the directory for each question. The
    // repeated questions below are the occasion to remember its names.
    for (int i = 0; i < 3000; ++i)
        put ("File" + std::to_string (i));
    EXPECT_TRUE (fileInfo (path + "FILE77"));
    for (int i = 0; i < 5; ++i)
        EXPECT_FALSE (fileInfo (path + "NEW"));

    // Changes from outside count at once.
    put ("New");
    EXPECT_EQ (fileInfo (path + "NEW")->name, "New");
    std::filesystem::rename (host / "New", host / "Newer");
    EXPECT_FALSE (fileInfo (path + "NEW"));
    EXPECT_TRUE (fileInfo (path + "NEWER"));
    // Now "newer" and "Newer" both fit, so NEWER reaches neither of them. Once one is gone, the
    // answer is clear again.
    put ("newer");
    EXPECT_FALSE (fileInfo (path + "NEWER"));
    std::filesystem::remove (host / "Newer");
    EXPECT_EQ (fileInfo (path + "NEWER")->name, "newer");

    // Also where two files exchange their names.
    put ("Fresh");
    for (int i = 0; i < 3; ++i)
    {
        // The exchange is a single step after which the directory has the same names as before,
        // with the files behind them swapped. Both must still be found.
        EXPECT_EQ (
            renameat2 (AT_FDCWD, (host / "Fresh").c_str (), AT_FDCWD, (host / "newer").c_str (), RENAME_EXCHANGE), 0);
        EXPECT_EQ (fileInfo (path + "NEWER")->name, "newer");
        EXPECT_EQ (fileInfo (path + "FRESH")->name, "Fresh");
        EXPECT_TRUE (fileInfo (path + "newer") && !fileInfo (path + "NEW"));
    }
}

TEST_F (Files, namesThatAreKeptAreNeverOld)
{
    // Whether a kept answer is out of date may depend on the moment of the change, so one round
    // would prove little.
    for (int i = 0; i < 300; ++i)
    {
        EXPECT_FALSE (fileInfo (path + "NEW"));
        // The second question could be answered from what the first one found out, and that must
        // not outlast the next line.
        EXPECT_FALSE (fileInfo (path + "NEW"));
        put ("New");
        EXPECT_TRUE (fileInfo (path + "NEW"));
        // This asks for a missing name while New is there. If the names were kept from this
        // moment, the next round would find New although it is deleted.
        EXPECT_FALSE (fileInfo (path + "OTHER"));
        std::filesystem::remove (host / "New");
    }

    std::filesystem::create_directory (host / "d");
    std::filesystem::create_directory (host / "e");
    put ("e/New");
    for (int i = 0; i < 5; ++i)
        EXPECT_FALSE (fileInfo (path + "d\\NEW"));
    // The path d now leads to the directory that was e and has New in it. What was learned about
    // the old d must not be used for the new one.
    std::filesystem::rename (host / "d", host / "f");
    std::filesystem::rename (host / "e", host / "d");
    EXPECT_TRUE (fileInfo (path + "d\\NEW"));

    // A volume in the memory tells no new time when a file is linked there.
    const std::filesystem::path memory = "/dev/shm/velantis-names-test-" + std::to_string (getpid ());
    std::error_code error;
    // Without /dev/shm, or if the directory exists already, this part is left out.
    if (!std::filesystem::create_directory (memory, error))
        return;
    const Path there {programPath (memory.string ()) + '\\'};
    std::ofstream (memory / "a") << "x";
    for (int i = 0; i < 300; ++i)
    {
        // The second question is asked because the first finds nothing, so this too makes two
        // misses in a row.
        EXPECT_FALSE (fileInfo (there + "NEW") || fileInfo (there + "NEW"));
        std::filesystem::create_hard_link (memory / "a", memory / "New");
        EXPECT_TRUE (fileInfo (there + "NEW"));
        std::filesystem::remove (memory / "New");
    }
    std::filesystem::remove_all (memory);
}

// Whoever writes many files, or one file again and again, is not asked anew about each. What others do counts
// nevertheless.
TEST_F (Files, filesWrittenInARowMeetWhatOthersDo)
{
    // Opens the file if it is there and creates it otherwise. A wrong belief about the directory
    // would therefore show as an additional file.
    const OpenMode adds = {.access = Access::Write, .disposition = Disposition::OpenAlways};
    for (int i = 0; i < 30; ++i)
    {
        const std::string number = std::to_string (i);
        EXPECT_TRUE (File (path + "own" + number, adds).write ("x"));
        // It comes from outside between two files of our own, under a spelling that the next call
        // does not use. That call must find Note0 instead of creating NOTE0.
        put ("Note" + number, "old");
        EXPECT_TRUE (File (path + "NOTE" + number, adds).write ("new"));
        EXPECT_EQ (get ("Note" + number), "new") << i;
    }
    // 30 of our own and 30 notes. A second spelling of a note would raise the number.
    EXPECT_EQ (hostNames ().size (), 60u);

    std::filesystem::rename (host / "Note29", host / "Note"); // the one that was written last
    // This opening creates nothing, so it must fail once the name is gone, though the file was
    // written a moment ago and still exists as Note.
    EXPECT_FALSE (File (path + "Note29", {.access = Access::Write}));
    EXPECT_TRUE (File (path + "Note29", adds));
    // The right to write is withdrawn after the file was used successfully, and has to be noticed
    // at the next opening.
    std::filesystem::permissions (host / "Note29", std::filesystem::perms::owner_read);
    EXPECT_FALSE (File (path + "Note29", adds));
    EXPECT_EQ (lastError (), error::accessDenied);
}

TEST_F (Files, readOnlyHoldsForTheAdministratorToo)
{
    put ("a.txt", "old");
    // The host lets its administrator write in spite of the permissions. If the tests run as such,
    // the refusals below can only come from the functions themselves.
    ASSERT_TRUE (setFileAttributes (path + "a.txt", attribute::readOnly));
    // The new attributes take the place of the old ones, so the archive bit is gone as well.
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::readOnly);
    EXPECT_FALSE (File (path + "a.txt", {.access = Access::Write}));
    EXPECT_EQ (lastError (), error::accessDenied);
    // For replacing and deleting, the host asks for rights to the directory and not to the file.
    // The attribute therefore needs a check of its own here.
    EXPECT_FALSE (replaceFile (path + "a.txt", "new"));
    EXPECT_FALSE (deleteFile (path + "a.txt"));
    EXPECT_EQ (lastError (), error::accessDenied);
    EXPECT_EQ (get ("a.txt"), "old");
    EXPECT_TRUE (setFileAttributes (path + "a.txt", attribute::normal));
    EXPECT_TRUE (deleteFile (path + "a.txt"));
}

TEST_F (Files, attributesAndCreationTimeAreRemembered)
{
    put ("a.txt");
    // A file that came from outside, with no attributes set, counts as one to be archived.
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::archive);
    ASSERT_TRUE (setFileAttributes (path + "a.txt", attribute::hidden | attribute::system));
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::hidden | attribute::system);
    // As on Windows, a hidden or system file is not created anew by a call that does not name
    // these attributes.
    EXPECT_FALSE (File (path + "a.txt", {.access = Access::Write, .disposition = Disposition::CreateAlways}));

    // The last digits are not zero, so a time that was rounded on its way would not match.
    const FileTimes times = {130'000'000'000'000'001, 131'000'000'000'000'002, 132'000'000'000'000'003};
    ASSERT_TRUE (File (path + "a.txt", {.access = Access::ReadWrite}).setTimes (times));
    const FileInfo info = listDirectory (path, Detail::All)->front ();
    EXPECT_EQ (info.times.created, times.created);
    EXPECT_EQ (info.times.accessed, times.accessed);
    EXPECT_EQ (info.times.written, times.written);
    // Times that are not given stay as they are, which the written time shows below.
    ASSERT_TRUE (File (path + "a.txt", {.access = Access::ReadWrite}).setTimes ({.created = times.accessed}));
    EXPECT_EQ (fileInfo (path + "a.txt")->times.created, times.accessed);
    EXPECT_EQ (fileInfo (path + "a.txt")->times.written, times.written);

    // The archive bit comes back with the next change.
    ASSERT_TRUE (setFileAttributes (path + "a.txt", attribute::hidden));
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::hidden);
    File (path + "a.txt", {.access = Access::Write}).write ("x");
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::hidden | attribute::archive);

    // The new content takes over the hidden attribute from the file that it replaces.
    ASSERT_TRUE (replaceFile (path + "a.txt", "new"));
    EXPECT_EQ (fileAttributes (path + "a.txt"), attribute::hidden | attribute::archive);
    // Attributes and times must not leave a helper file beside a.txt where the program would see
    // it.
    EXPECT_THAT (hostNames (), ElementsAre ("a.txt"));

    int pipeEnds[2]; // like files on some network drives: without a time of creation, and without attributes
    ASSERT_EQ (pipe (pipeEnds), 0);
    // This path leads to the open end of the pipe, which has no name of its own.
    const Path output {programPath ("/proc/self/fd/" + std::to_string (pipeEnds[1]))};
    EXPECT_TRUE (File (output, {.access = Access::Write}).setTimes ({.written = times.written}));
    close (pipeEnds[0]), close (pipeEnds[1]);

    ASSERT_TRUE (createDirectory (path + "d"));
    ASSERT_TRUE (setFileAttributes (path + "d", attribute::readOnly | attribute::hidden));
    EXPECT_EQ (fileAttributes (path + "d"), attribute::directory | attribute::readOnly | attribute::hidden);
    // The directory is empty, so the read-only attribute is the reason for the refusal.
    EXPECT_FALSE (removeDirectory (path + "d"));
}

TEST_F (Files, othersAreHeldOffAsTheFirstOneAsks)
{
    struct Case
    {
        Access first;
        Share shared;
        Access second;
        Share secondShared;
        bool opens;
    };
    // The second opening succeeds if each side shares what the other one does. In the fifth case
    // the first shares everything, but it writes and the second allows reading alone, so it is
    // refused. In the last case the first writes and shares reading, and the second reads and
    // shares both, so it opens.
    for (const Case& test : {Case {Access::Read, Share::ReadWrite, Access::ReadWrite, Share::ReadWrite, true},
                             Case {Access::Read, Share::Read, Access::Read, Share::Read, true},
                             Case {Access::Read, Share::Read, Access::Write, Share::ReadWrite, false},
                             Case {Access::ReadWrite, Share::None, Access::Read, Share::ReadWrite, false},
                             Case {Access::Write, Share::ReadWrite, Access::Read, Share::Read, false},
                             Case {Access::Write, Share::Read, Access::Read, Share::ReadWrite, true}})
    {
        // Written anew for each case, because a second opening that succeeds for writing empties
        // the file.
        put ("a.txt", "content");
        const File first (path + "a.txt", {.access = test.first, .share = test.shared});
        ASSERT_TRUE (first);
        // A writer asks for an empty file. If it were emptied before the check of what is shared,
        // the content would be lost although the opening is refused.
        const Disposition disposition =
            test.second == Access::Read ? Disposition::OpenExisting : Disposition::CreateAlways;
        const File second (path + "a.txt", {test.second, test.secondShared, disposition});
        EXPECT_EQ (static_cast<bool> (second), test.opens);
        if (!test.opens)
        {
            EXPECT_EQ (lastError (), error::sharingViolation);
            EXPECT_EQ (get ("a.txt"), "content"); // not emptied by the one that was refused
        }
        // In each of these cases, a file that is open can be neither deleted nor moved.
        EXPECT_FALSE (deleteFile (path + "a.txt"));
        EXPECT_FALSE (moveFile (path + "a.txt", path + "b.txt"));
        EXPECT_EQ (lastError (), error::sharingViolation);
    }
    EXPECT_TRUE (deleteFile (path + "a.txt"));
}

TEST_F (Files, startsAreReadUnderTheSameRules)
{
    put ("a.txt", "content");
    std::string start (8, ' ');
    std::optional<std::size_t> count;
    // This way of opening reads the beginning of the file into start at once, as far as there is
    // room, and reports the number of bytes in count.
    const auto open = [&] (const std::string& name) { return File (path + name, start, count); };
    EXPECT_TRUE (open ("a.txt"));
    // There is room for 8 bytes but the file has 7, so the last one in start does not count.
    EXPECT_EQ (start.substr (0, count.value ()), "content");
    start.resize (4);
    File longer = open ("a.txt");
    EXPECT_EQ (start, "cont");
    // The first 4 bytes are in start already. From "content" the rest is "ent", so 3 of the 4
    // requested bytes come.
    EXPECT_EQ (longer.read (start.data (), 4), 3u) << "goes on behind the start";
    EXPECT_FALSE (deleteFile (path + "a.txt")) << "while it is open";

    EXPECT_FALSE (open ("."));
    EXPECT_EQ (lastError (), error::accessDenied);
    // Otherwise this reader would stand in the way of the next opening, which shares nothing.
    longer.close ();
    const File alone (path + "a.txt", {.access = Access::ReadWrite, .share = Share::None});
    // The file has 7 bytes, so it fits into the larger room but not into the smaller one. Both
    // have to respect who has it open.
    for (const std::size_t room : {4, 8})
    {
        start.resize (room);
        EXPECT_FALSE (open ("a.txt"));
        EXPECT_EQ (lastError (), error::sharingViolation);
    }
}

TEST_F (Files, errorsAreTheOnesThatCallersTestFor)
{
    put ("a.txt"), put ("b.txt");
    std::filesystem::create_directories (host / "d/e");
    // The last error is read only after a failure, since a success need not reset it.
    const auto errorOf = [] (bool result) { return result ? error::none : lastError (); };
    EXPECT_EQ (errorOf (!!File (path + "x")), error::fileNotFound);
    // A missing file and a missing directory on the way to it are different errors: here x is the
    // directory.
    EXPECT_EQ (errorOf (!!File (path + "x\\y")), error::pathNotFound);
    EXPECT_EQ (errorOf (!!File (path + "d")), error::accessDenied);
    EXPECT_EQ (errorOf (!!File (path + "a.txt", {Access::Write, Share::None, Disposition::CreateNew})),
               error::fileExists);
    // No drive has the letter Q, which counts as a missing path, while an unknown server has an
    // error of its own.
    EXPECT_EQ (errorOf (!!File ({"Q:\\x"})), error::pathNotFound);
    EXPECT_EQ (errorOf (!!File ({"\\\\server\\share\\x"})), error::badNetworkPath);
    EXPECT_EQ (errorOf (removeDirectory (path + "d")), error::directoryNotEmpty);
    EXPECT_EQ (errorOf (deleteFile (path + "d")), error::accessDenied);
    EXPECT_EQ (errorOf (moveFile (path + "a.txt", path + "b.txt")), error::alreadyExists);
    EXPECT_EQ (errorOf (!!listDirectory (path + "x")), error::fileNotFound);
}

TEST_F (Files, linksStandForThemselvesUnlessOpened)
{
    std::filesystem::create_directory (host / "d");
    put ("d/a.txt", "old");
    // Both targets are relative, so the host looks for them from the directory in which the links
    // lie.
    std::filesystem::create_directory_symlink ("d", host / "toDirectory");
    std::filesystem::create_symlink ("d/a.txt", host / "toFile");

    // Information describes the link itself, so it has no size, but still says that it leads to a
    // directory.
    const FileInfo link = *fileInfo (path + "toDirectory");
    EXPECT_EQ (link.attributes, attribute::directory | attribute::link);
    EXPECT_EQ (link.link, LinkKind::SymbolicLink);
    EXPECT_EQ (link.size, 0);
    // Opening goes through the link, so the open file has the path of its target.
    EXPECT_EQ (File (path + "toFile").finalPath ()->text, "\\\\?\\" + path.text + "d\\a.txt");
    EXPECT_TRUE (isSameFile (path + "toFile", path + "D\\A.TXT"));

    // Links keep no attributes on the host, so these lie in the program's home.
    EXPECT_TRUE (setFileAttributes (path + "toFile", attribute::hidden | attribute::archive));
    EXPECT_EQ (fileAttributes (path + "toFile"), attribute::link | attribute::hidden | attribute::archive);
    // The target was not touched when its link was hidden.
    EXPECT_EQ (fileAttributes (path + "d\\a.txt"), attribute::archive);

    EXPECT_TRUE (replaceFile (path + "toFile", "new"));
    EXPECT_EQ (get ("d/a.txt"), "new");
    std::filesystem::create_symlink ("d/later.txt", host / "toNothing");
    EXPECT_EQ (behindLinks (path + "toNothing").text, path.text + "d\\later.txt") << "on whatever volume that is";
    // The missing target is created, rather than a file in the place of the link.
    EXPECT_TRUE (replaceFile (path + "toNothing", "made"));
    EXPECT_EQ (get ("d/later.txt"), "made");
    // This succeeds although d is not empty, because the link alone is removed.
    EXPECT_TRUE (removeDirectory (path + "toDirectory"));
    EXPECT_TRUE (deleteFile (path + "toFile"));
    EXPECT_TRUE (std::filesystem::exists (host / "d/a.txt"));
}

// Such a file is written in place, so a full disk could leave a mixture of old and new.
TEST_F (Files, aFileWithTwoNamesKeepsItsContentOnAFullDisk)
{
    put ("a.txt", "old");
    std::filesystem::create_hard_link (host / "a.txt", host / "b.txt");
    {
        // Takes the part of the full disk: 2000 bytes do not fit under a limit of 1000. It ends
        // with the block, so the calls below can write again.
        const FileSizeLimit limit (1000);
        EXPECT_FALSE (replaceFile (path + "a.txt", std::string (2000, 'x')));
    }
    // Read by the other name, which also shows that both still belong to one file.
    EXPECT_EQ (get ("b.txt"), "old");
    // The contents become longer, shorter and empty. When they shrink, nothing of the earlier text
    // may remain at the end.
    for (const std::string content : {"longer", "s", ""})
    {
        EXPECT_TRUE (replaceFile (path + "a.txt", content));
        EXPECT_EQ (get ("b.txt"), content);
        put ("fresh", "by " + content);
        // Moving fresh over a.txt would part it from b.txt. So the content has to be taken over,
        // and fresh has to disappear nevertheless.
        EXPECT_TRUE (replaceFileBy (path + "a.txt", path + "fresh"));
        EXPECT_EQ (get ("b.txt"), "by " + content);
        EXPECT_FALSE (std::filesystem::exists (host / "fresh"));
    }
}

// The short ways of replacing a file leave those that need care to the long ones.
TEST_F (Files, onlyPlainFilesAreReplacedTheShortWay)
{
    // The same places are tried in three ways: replaced, copied to and written without flushing.
    // Each must refuse what the others refuse.
    const auto replace = [&] (const std::string& name) { return replacePlain (path + name, "new", Flush::OverOld); };
    const auto copy = [&] (const std::string& name)
    { return PlainCopies::copyOne (path + "source", path + name, {.replaces = true}); };
    const auto write = [&] (const std::string& name) { return replacePlain (path + name, "written", Flush::Never); };
    put ("source", "copied");
    EXPECT_TRUE (write ("plain")); // a new one
    EXPECT_EQ (get ("plain"), "written");
    // These permissions must survive the three ways of replacing, which is checked at the end.
    std::filesystem::permissions (host / "plain", static_cast<std::filesystem::perms> (0640));
    EXPECT_TRUE (replace ("plain"));
    EXPECT_EQ (get ("plain"), "new");
    EXPECT_TRUE (copy ("plain"));
    EXPECT_EQ (get ("plain"), "copied");
    EXPECT_TRUE (write ("plain"));
    EXPECT_EQ (get ("plain"), "written");
    EXPECT_EQ (std::filesystem::status (host / "plain").permissions (), static_cast<std::filesystem::perms> (0640));

    put ("readOnly", "old");
    std::filesystem::permissions (host / "readOnly", static_cast<std::filesystem::perms> (0444));
    put ("twoNames", "old");
    std::filesystem::create_hard_link (host / "twoNames", host / "second");
    put ("linked", "old");
    std::filesystem::create_symlink ("linked", host / "link");
    std::filesystem::create_symlink ("nowhere", host / "lost");
    mkfifo ((host / "pipe").c_str (), 0600);
    // Without O_NONBLOCK this would wait until somebody writes. With the reader there, a wrong
    // attempt to write into the pipe would not block but show up below.
    const int reader = open ((host / "pipe").c_str (), O_RDONLY | O_NONBLOCK);
    // An ordinary file with the name of the pipe, so that copying the directory would lead to the
    // pipe as its target.
    std::filesystem::create_directory (host / "from");
    put ("from/pipe");
    put ("taken", "old");
    // Others may read it but not write, so it must not be replaced, under its other spelling
    // either.
    const File taken (path + "taken", {.share = Share::Read});
    const std::size_t before = hostNames ().size ();
    for (const std::string name : {"readOnly", "twoNames", "link", "lost", "pipe", "taken", "TAKEN", "no\\file"})
    {
        EXPECT_FALSE (replace (name)) << name;
        EXPECT_FALSE (copy (name)) << name;
        EXPECT_FALSE (write (name)) << name;
    }
    for (const std::string name : {"readOnly", "twoNames", "linked", "taken"})
        EXPECT_EQ (get (name), "old") << name;
    // A refused attempt leaves no temporary file behind, and does not create "nowhere", to which
    // the link "lost" leads.
    EXPECT_EQ (hostNames ().size (), before);

    for (const std::size_t size : {10, 10'000}) // somebody is still writing it
    {
        put ("source", std::string (size, 'x'));
        const File alone (path + "source", {.access = Access::ReadWrite, .share = Share::None});
        EXPECT_FALSE (copy ("plain")) << size;
    }
    // Supplies the new content and, while doing so, lets another file appear under the name that
    // was still free. The replacement must then give up instead of overwriting it.
    const auto isTaken = [&] (std::string_view, std::uint64_t)
    {
        put ("late", "another's");
        return std::optional<std::string> ("ours");
    };
    EXPECT_FALSE (replacePlain (path + "late", isTaken, Flush::Never));
    EXPECT_EQ (get ("late"), "another's");

    EXPECT_FALSE (PlainCopies (path + "from", path, {.replaces = true}).add ("pipe"));
    EXPECT_FALSE (NewTree (path).isOpen (path + "pipe"));
    pollfd state = {reader, POLLIN, 0};
    // If anybody had opened the pipe for writing, even without writing a byte, poll would report
    // that he is gone again.
    EXPECT_EQ (poll (&state, 1, 0), 0) << "a reader waits for the first who writes";
    close (reader);
}

TEST_F (Files, replacesAllOfSeveralFilesOrNone)
{
    put ("a", "old a");
    put ("b", "old b");
    std::vector<Replacement> files;
    // There is no c yet, so the set has two files to replace and one to create.
    for (const std::string name : {"a", "b", "c"})
    {
        put (name + ".new", "new " + name);
        files.push_back ({path + name, path + name + ".new"});
    }
    std::filesystem::create_directory (host / "c"); // in the way of the last one
    EXPECT_FALSE (replaceTogether (files, false));
    // If a and b were already replaced when c failed, they must have their old contents back.
    EXPECT_EQ (get ("a") + get ("b"), "old aold b");

    std::filesystem::remove (host / "c");
    // When the host cannot confirm that the new contents are on the disk, none of them may take
    // its place.
    withFailingCall (SYS_fsync, EIO, [&] { EXPECT_FALSE (replaceTogether (files, false)); });
    put ("late");
    // Now c is a target twice, first for late and then for c.new, and the whole set must fail.
    files.insert (files.begin (), {path + "c", path + "late"}); // the others have their places by then
    EXPECT_FALSE (replaceTogether (files, false));
    // Nothing may be left in c, and get returns an empty text for a file that is missing.
    EXPECT_EQ (get ("a") + get ("b") + get ("c"), "old aold b");

    files.erase (files.begin ());
    EXPECT_TRUE (replaceTogether (files, false));
    EXPECT_EQ (get ("a") + get ("b") + get ("c"), "new anew bnew c");
    // The new file was moved to its place, not copied.
    EXPECT_FALSE (std::filesystem::exists (host / "a.new"));
}

// Each has a file for himself, though it becomes another one with each change.
TEST_F (Files, areChangedInTurns)
{
    constexpr int threads = 4, turns = 500;
    put ("a");
    // One counts the threads that have their turn at the moment, the other the times when a turn
    // failed or was shared.
    std::atomic<int> inside = 0, both = 0;
    const auto change = [&] (const std::string& own)
    {
        for (int i = 0; i < turns; ++i)
        {
            // The turn lasts until the end of the loop's body, so the rename below still belongs
            // to it.
            const FileTurn turn (path + "a");
            // A result above 1 means that another thread is between here and the decrement at the
            // same moment.
            both += turn.isTaken () || ++inside > 1;
            put (own);
            --inside;
            std::filesystem::rename (host / own, host / "a");
        }
    };
    {
        // The threads are joined when the block ends, so the number is final when it is checked.
        std::vector<std::jthread> others;
        for (int i = 0; i < threads; ++i)
            others.emplace_back (change, std::to_string (i));
    }
    EXPECT_EQ (both, 0);
}

TEST_F (Files, movesToAnotherVolume)
{
    const std::string name = "velantis-files-test-" + std::to_string (getpid ());
    const std::filesystem::path other = "/dev/shm/" + name;
    std::filesystem::remove (other);
    struct stat here, there;
    // On a single volume the host would simply rename the file, and nothing here would be put to
    // the test.
    if (stat (host.c_str (), &here) != 0 || stat ("/dev/shm", &there) != 0 || here.st_dev == there.st_dev)
        GTEST_SKIP () << "no second volume";
    put ("a.txt", "content");
    ASSERT_TRUE (setFileAttributes (path + "a.txt", attribute::hidden));
    const FileInfo before = *fileInfo (path + "a.txt");
    std::filesystem::create_directory (host / "d");

    // As long as the disk does not have it there, it stays here.
    withFailingCall (SYS_fsync, EIO,
                     [&] { EXPECT_FALSE (moveFile (path + "a.txt", {programPath (other.string ())})); });
    // Here the reading fails instead of the flushing. In both cases the source must stay whole.
    withFailingRead (1 << 18, [&] { EXPECT_FALSE (moveFile (path + "a.txt", {programPath (other.string ())})); });
    EXPECT_EQ (get ("a.txt"), "content");
    EXPECT_TRUE (moveFile (path + "a.txt", {programPath (other.string ())}));
    EXPECT_FALSE (std::filesystem::exists (host / "a.txt"));
    // Between volumes a move is a copy followed by a deletion, so times and attributes do not come
    // along by themselves.
    const FileInfo moved = *fileInfo ({programPath (other.string ())});
    EXPECT_EQ (moved.times.written, before.times.written);
    EXPECT_EQ (moved.times.created, before.times.created);
    EXPECT_EQ (moved.attributes, attribute::hidden);
    EXPECT_EQ (readFile ({programPath (other.string ())}), "content");
    std::filesystem::remove (other);

    // A directory goes along with all that is in it, but keeps to its drive.
    put ("d/a.txt", "content");
    std::filesystem::permissions (host / "d/a.txt", static_cast<std::filesystem::perms> (0440));
    std::filesystem::create_symlink ("nowhere", host / "d/link");
    std::filesystem::create_directory (host / "d/empty");
    std::filesystem::permissions (host / "d", static_cast<std::filesystem::perms> (0750));
    // Gives the other volume a letter of its own. As X: it is another drive, to which a directory
    // does not move; by its usual path the same place is accepted further down, though the host
    // has to copy there too.
    ASSERT_TRUE (defineDrive ('X', programPath ("/dev/shm")));
    EXPECT_FALSE (moveFile (path + "d", {"X:\\" + name}));
    EXPECT_EQ (lastError (), error::notSameDevice);
    removeDrive ('X');
    {
        // A single open file inside holds the whole directory back.
        const File user (path + "d\\a.txt");
        EXPECT_FALSE (moveFile (path + "d", {programPath (other.string ())}));
        EXPECT_EQ (lastError (), error::sharingViolation);
    }
    EXPECT_TRUE (moveFile (path + "d", {programPath (other.string ())}));
    EXPECT_FALSE (std::filesystem::exists (host / "d"));
    // Permissions, links and empty directories must arrive as they were; the link is not followed,
    // as it leads nowhere.
    EXPECT_EQ (std::filesystem::status (other).permissions (), static_cast<std::filesystem::perms> (0750));
    EXPECT_EQ (std::filesystem::status (other / "a.txt").permissions (), static_cast<std::filesystem::perms> (0440));
    EXPECT_EQ (std::filesystem::read_symlink (other / "link"), "nowhere");
    EXPECT_TRUE (std::filesystem::is_empty (other / "empty"));
    std::filesystem::remove_all (other);

    std::filesystem::create_symlink ("nowhere", host / "link");
    // On some network drives, only the date of what a link leads to can be set.
    withFailingCall (SYS_utimensat, ENOENT,
                     [&] { EXPECT_TRUE (moveFile (path + "link", {programPath (other.string ())})); });
    EXPECT_FALSE (std::filesystem::is_symlink (host / "link"));
    EXPECT_EQ (std::filesystem::read_symlink (other), "nowhere");
    std::filesystem::remove (other);

    // They can be read, so copying would succeed and only the deletion fail. The copy must not
    // stay behind then, which the empty directory shows.
    for (const char* const name : {"/proc/self/exe", "/proc/version"}) // which nobody can delete
        EXPECT_FALSE (moveFile ({programPath (name)}, path + "moved"));
    EXPECT_EQ (hostNames (), std::vector<std::string> ());
}

TEST_F (Files, leavesWhatIsMountedBelowWhereItIs)
{
    for (const char* const name : {"data/sub", "d/mounted", "volume", "layers"})
        std::filesystem::create_directories (host / name);
    put ("data/a", "content"), put ("data/sub/a");
    if (!isMounted ((host / "data").c_str (), "d/mounted", nullptr) || !isMounted ("none", "volume", "tmpfs"))
        GTEST_SKIP () << "Only the administrator can mount.";
    // Moving either one to the other volume would mean to copy and then delete. The deletion would
    // go through the mount and hit the files in data, so both are refused before anything happens.
    for (const char* const name : {"d", "d\\mounted"})
    {
        EXPECT_FALSE (moveFile (path + name, path + "volume\\d"));
        EXPECT_EQ (lastError (), error::notSameDevice);
        EXPECT_EQ (get ("data/a"), "content");
        EXPECT_TRUE (std::filesystem::is_empty (host / "volume"));
    }

    // In a container, the files of a directory may come from several volumes, and the host cannot rename it.
    std::filesystem::create_directory (host / "volume/upper");
    // An overlay needs its work directory on the same volume as the upper one, so both lie in
    // "volume".
    std::filesystem::create_directory (host / "volume/work");
    if (!isMounted ("none", "layers", "overlay",
                    "lowerdir=" + (host / "data").string () + ",upperdir=" + (host / "volume/upper").string () +
                        ",workdir=" + (host / "volume/work").string ()))
        return;
    // The directory sub comes from the lower layer, data. The move must succeed all the same, with
    // the files inside.
    EXPECT_TRUE (moveFile (path + "layers\\sub", path + "layers\\moved"));
    EXPECT_TRUE (std::filesystem::exists (host / "layers/moved/a"));
    EXPECT_FALSE (std::filesystem::exists (host / "layers/sub"));
}

TEST_F (Files, haveMarksOnVolumesThatKeepNone)
{
    std::filesystem::create_directory (host / "volume");
    // This volume cannot store attributes with the file, so they have to be remembered elsewhere
    // and found again.
    if (!isMounted ("none", "volume", "ramfs"))
        GTEST_SKIP () << "Only the administrator can mount.";
    put ("volume/a");
    EXPECT_TRUE (setFileAttributes (path + "volume\\a", attribute::hidden));
    EXPECT_EQ (fileAttributes (path + "volume\\a"), attribute::hidden);
    // A new time must not make the file look like another one that has no attributes yet.
    EXPECT_TRUE (File (path + "volume\\a", {.access = Access::Write}).setTimes ({.written = systemTime () / 2}));
    EXPECT_EQ (fileAttributes (path + "volume\\a"), attribute::hidden);
}

TEST_F (Files, delayedMovesWaitForTheNextStart)
{
    put ("a.txt"), put ("b.txt"), put ("c.txt", "third"), put ("d.txt");
    put ("e.txt"), put ("f.txt", "fresh"), put ("g.txt"), put ("h.txt");
    // A deletion that waits for the restart must succeed for a read-only file too.
    ASSERT_TRUE (setFileAttributes (path + "a.txt", attribute::readOnly));
    // The order counts: a.txt is deleted and b.txt takes its place, then this one is deleted and
    // c.txt follows. In the end a.txt contains "third".
    for (const char* const name : {"b.txt", "c.txt"}) // replaced twice
    {
        ASSERT_TRUE (moveAtRestart (path + "a.txt"));
        ASSERT_TRUE (moveAtRestart (path + name, path + "a.txt"));
    }
    ASSERT_TRUE (moveAtRestart (path + "d.txt"));
    ASSERT_TRUE (moveAtRestart (path + "f.txt", path + "e.txt"));
    ASSERT_TRUE (moveAtRestart (path + "h.txt", path + "g.txt"));
    // With h.txt gone there is nothing to put in the place of g.txt, which must not be lost for
    // that.
    std::filesystem::remove (host / "h.txt"); // so the other one stays
    std::filesystem::remove (host / "d.txt");
    std::this_thread::sleep_for (std::chrono::milliseconds (20)); // the host's clock for files has large steps
    // The name was noted for deletion, but this is another file than the one that was meant, so it
    // must survive.
    put ("d.txt", "a newer file");
    // The system has not started again since the moves were noted, so nothing may happen yet.
    finishDelayedMoves ();
    EXPECT_THAT (hostNames (), ElementsAre ("a.txt", "b.txt", "c.txt", "d.txt", "e.txt", "f.txt", "g.txt"));

    const std::string list = homeDirectory () + "/restart";
    // The list begins with 36 characters that stand for the present start. With another text in
    // their place, the moves count as noted before a restart.
    std::string text = "an earlier start" + readFile ({programPath (list)})->substr (36);
    std::ofstream (list) << text;
    {
        const FileSizeLimit limit (10); // the list cannot be emptied, and would count at each start
        finishDelayedMoves ();
        EXPECT_THAT (hostNames (), ElementsAre ("a.txt", "b.txt", "c.txt", "d.txt", "e.txt", "f.txt", "g.txt"));
    }
    finishDelayedMoves ();
    EXPECT_THAT (hostNames (), ElementsAre ("a.txt", "d.txt", "e.txt", "g.txt"));
    // The last replacement of a.txt won, and e.txt has the content of f.txt.
    EXPECT_EQ (get ("a.txt") + ' ' + get ("e.txt"), "third fresh");
}

TEST_F (Files, areDeletedLaterOnVolumesThatKnowNoBirths)
{
    // Two files are noted for deletion. One is then replaced by a fresh copy and must stay; the
    // other just gets a different time and must still be recognised as the file that was meant,
    // although the volume stores no time of creation.
    std::filesystem::create_directory (host / "volume");
    if (!isMounted ("none", "volume", "ramfs"))
        GTEST_SKIP () << "Only the administrator can mount.";
    put ("volume/log"), put ("volume/copy"), put ("copy", "fresh");
    ASSERT_TRUE (moveAtRestart (path + "volume\\log"));
    ASSERT_TRUE (moveAtRestart (path + "volume\\copy"));
    EXPECT_TRUE (PlainCopies (path, path + "volume", {.replaces = true}).add ("copy"));
    std::filesystem::last_write_time (host / "volume/log", {}); // who used it has gone on
    const std::string list = homeDirectory () + "/restart";
    // Makes the noted moves look like those of an earlier start, as in
    // delayedMovesWaitForTheNextStart.
    const std::string text = "an earlier start" + readFile ({programPath (list)})->substr (36);
    std::ofstream (list) << text;
    finishDelayedMoves ();
    EXPECT_FALSE (std::filesystem::exists (host / "volume/log"));
    EXPECT_EQ (get ("volume/copy"), "fresh");
}

// What was to take its place at the restart would bring an old one back.
TEST_F (Files, staysDeletedAfterItWasReplacedMeanwhile)
{
    std::filesystem::create_directory (host / "in");
    put ("in/a"), put ("in/a.000"), put ("a", "fresh");
    // At the restart, a.000 is to take the place of a. Before that, a is replaced by a newer file
    // and then deleted, which makes the noted move obsolete.
    ASSERT_TRUE (moveAtRestart (path + "in\\a.000", path + "in\\a"));
    EXPECT_TRUE (PlainCopies (path, path + "in", {.replaces = true}).add ("a"));
    std::filesystem::remove (host / "in/a");
    const std::string list = homeDirectory () + "/restart";
    const std::string text = "an earlier start" + readFile ({programPath (list)})->substr (36);
    std::ofstream (list) << text;
    finishDelayedMoves ();
    // Carrying the move out would bring a back with the content of a.000.
    EXPECT_FALSE (std::filesystem::exists (host / "in/a"));
}

TEST_F (Files, canBeWrittenWithTheRightsOfWhatTheyReplace)
{
    put ("old");
    std::filesystem::permissions (host / "old", std::filesystem::perms {0570}); // others may, its owner may not
    File fresh (path + "fresh", {.access = Access::Write, .disposition = Disposition::CreateNew});
    // The old file still belongs to the user who runs the test. The owner's 5 is raised to 7, so
    // he can write to what he has created, and the group keeps its 7.
    EXPECT_TRUE (fresh.takeAllRights (path + "old"));
    EXPECT_EQ (std::filesystem::status (host / "fresh").permissions (), std::filesystem::perms {0770});

    // User and group 1 become the owners of the old file, which the host allows to the
    // administrator alone.
    if (chown ((host / "old").c_str (), 1, 1) != 0)
        GTEST_SKIP () << "Only the administrator can give files away.";
    File others (path + "others", {.access = Access::Write, .disposition = Disposition::CreateNew});
    EXPECT_TRUE (others.takeAllRights (path + "old"));
    // Now that the old file belongs to somebody else, its permissions are taken over unchanged.
    EXPECT_EQ (std::filesystem::status (host / "others").permissions (), std::filesystem::perms {0570});
}
