/*
 * Checks the handling of path names: whether a path is acceptable, fits a mask, can be made full,
 * relative or long, and how new names for temporary and numbered files are found. Most checks are
 * tables of texts that need no file, while the later tests make files to see which names are
 * avoided or cleaned up. The current directories and the switch for redirection are shared by the
 * process, so tests set them first or put them back. A path may carry the marker ">64", which many
 * functions have to recognise and keep or take off.
 */
#include "files/CuPath.h"
#include "files/CuFileMask.h"
#include "files/CuTempName.h"

#include "messages.h"
#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/files/leftovers.h"
#include "platform/names.h"
#include "platform/time.h"

#include <gtest/gtest.h>

#include <set>

namespace
{
void put (const std::string& path)
{
    // The temporary object closes the file at the end of the statement. CreateAlways makes it
    // empty even if it was there before.
    EXPECT_TRUE (platform::File (
        {path}, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways}));
}
}

TEST (Path, peopleAreToldWhatIsWrong)
{
    struct Case
    {
        const char* path;
        CuPathKind kind;
        const char* reason;
    };
    // An empty reason stands for a path that is accepted. The ">" of the marker passes, though the
    // letter is forbidden elsewhere. Positions count from 1: in "C:\\a\\\\b" the double backslash
    // begins at the fifth letter, and the leading blank in the last case moves the colon to the
    // third.
    for (const Case& test :
         {Case {"C:\\x", CuPathKind::Local, ""}, Case {"\\\\server\\share", CuPathKind::Network, ""},
          Case {"C:\\x", CuPathKind::Full, ""}, Case {"\\\\server\\share\\x", CuPathKind::Full, ""},
          Case {"a b\\..\\c>64", CuPathKind::Any, ""},
          Case {"C:\\x", CuPathKind::Network, "Please enter an UNC path"},
          Case {"\\\\server\\share", CuPathKind::Local, "Please enter a local path"},
          Case {"x", CuPathKind::Full, "Please enter a full path name"},
          Case {"1:\\x", CuPathKind::Any, "\"1\" is not a valid drive letter."},
          Case {"C:\\a?", CuPathKind::Any, "Path names may not contain any of the following letter: / * ? \" < > |"},
          Case {"\\\\", CuPathKind::Any, "Missing server name"},
          Case {"\\\\server\\\\x", CuPathKind::Any, "Missing share"},
          Case {"C:\\a\\\\b", CuPathKind::Any, "\"\\\\\" is not valid within pathes (at 5. position: \"\\\\b\")"},
          Case {" C:\\a", CuPathKind::Any,
                "\":\" is not valid within pathes (at 3. position: \":\\a\")\nA possible reason"}})
    {
        std::string reason;
        EXPECT_EQ (CuCheckPathName (test.path, reason, test.kind), *test.reason == '\0') << test.path;
        EXPECT_TRUE (reason.starts_with (test.reason)) << reason;
    }
}

TEST (Path, masks)
{
    struct Case
    {
        const char *mask, *name;
        bool fits;
    };
    // "*.*" also fits names without a dot, and a dot at the end of a mask may be missing in the
    // name. A letter written as \x8F and four digits counts as one, so one "?" fits it and five do
    // not. Case is ignored for such letters too. In "*a*b" the first star has to be tried again,
    // as "aab" fits only with a longer match.
    for (const Case& test :
         {Case {"*.*", "README", true}, Case {"*.txt", "README", false}, Case {"re*.*", "README", true},
          Case {"a*c", "ABC", true}, Case {"a*c", "ac", true}, Case {"a*c*e", "abcdce", true},
          Case {"a*c", "abcd", false}, Case {"*a*b", "aab", true}, Case {"a?", "a", false},
          Case {"?.txt",
                "\x8F"
                "0416.txt",
                true},
          Case {"?????.txt",
                "\x8F"
                "0416.txt",
                false},
          Case {"\x8F"
                "0436*",
                "\x8F"
                "0416.txt",
                true}, // the small letter and the capital
          Case {"ä*", "Ärger", true}, Case {"x.", "x", true}, Case {"x.", "x.", true}, Case {"", "x", false}})
        EXPECT_EQ (CuMatchFileMask (test.mask, test.name), test.fits) << test.mask << ' ' << test.name;
    EXPECT_FALSE (CuWildcardMatch ("a*C", "abc", true));
    // There is no "b" at the end, so a matcher that tried every way to divide the letters among
    // the stars would practically not come to an end.
    EXPECT_FALSE (CuWildcardMatch ("*a*a*a*a*a*a*a*a*a*a*b", std::string (1000, 'a'))); // ends in time
}

TEST (Path, fullForms)
{
    // Each drive keeps its own current directory, and the last call also chooses the drive. So
    // "C:x" is completed with "C:\\Windows", while "x" and "\\x" belong to drive Z.
    ASSERT_TRUE (platform::setCurrentDirectory ("C:\\Windows"));
    ASSERT_TRUE (platform::setCurrentDirectory ("Z:\\tmp"));
    struct Case
    {
        const char *path, *full, *plain;
    };
    // The full form loses "." and "..", and a backslash at the end unless it is the root. A path
    // that already begins with "\\\\?\\" is taken literally. The marker leaves the full text and
    // is kept in is64, while the plain form has it at its end.
    for (const Case& test : {Case {"C:\\a\\.\\b\\..\\c", "\\\\?\\C:\\a\\c", "C:\\a\\c"},
                             Case {"\\\\srv\\sh\\x\\", "\\\\?\\UNC\\srv\\sh\\x", "\\\\srv\\sh\\x"},
                             Case {"C:\\", "\\\\?\\C:\\", "C:\\"}, Case {"x", "\\\\?\\Z:\\tmp\\x", "Z:\\tmp\\x"},
                             Case {"..\\x", "\\\\?\\Z:\\x", "Z:\\x"}, Case {"\\x", "\\\\?\\Z:\\x", "Z:\\x"},
                             Case {"C:x\\*.txt", "\\\\?\\C:\\Windows\\x\\*.txt", "C:\\Windows\\x\\*.txt"},
                             Case {"\\\\?\\C:\\a\\..b", "\\\\?\\C:\\a\\..b", "C:\\a\\..b"},
                             Case {"C:\\Windows\\>64", "\\\\?\\C:\\Windows", "C:\\Windows>64"}, Case {"", "", ""}})
    {
        const auto full = CuPath::FullPath (test.path);
        ASSERT_TRUE (full) << test.path;
        EXPECT_EQ (full->text, test.full);
        EXPECT_EQ (full->is64, CuPath::Has64Marker (test.path));
        EXPECT_EQ (CuPath::FullPathWide (test.path), test.plain);
    }
    EXPECT_EQ (takeMessages (), "");
    // ".." above the root has nowhere to go and is an error, whereas "..\\x" from "Z:\\tmp" above
    // still ends at the root.
    EXPECT_FALSE (CuPath::FullPath ("C:\\..", 12010));
    EXPECT_EQ (takeMessages (), "Could not determine the long version of pathname \"C:\\..\".\n"
                                "The pathname contains invalid \\..\\ sequences.");
}

TEST (Path, theMarkerShowsTheOtherSystemDirectory)
{
    const std::string path = "C:\\Windows\\System32\\only64";
    // The second member selects the 64-bit directory, so the file does not exist in the one that
    // the plain path shows.
    ASSERT_TRUE (platform::replaceFile ({path, true}, ""));
    EXPECT_FALSE (CuPathExists (path));
    EXPECT_TRUE (CuPathExists (path + ">64"));
    EXPECT_TRUE (CuPathExists ("C:\\Windows\\System32\\>64\\only64"));
    // Raises the depth for this one check, in which the plain path reaches the same file as the
    // marker. It must be lowered again, since later checks would see the other directory too.
    ++CuPath::RedirectionOffDepth;
    EXPECT_TRUE (CuPathExists (path));
    --CuPath::RedirectionOffDepth;
    std::string to = "C:\\a", from = "b>64";
    // The marker has to stand behind a whole name. It moves from the second part to the end of the
    // first, so the joined path still carries it.
    CuMove64Marker (to, from);
    EXPECT_EQ (to + from, "C:\\a>64b");
    std::string root = "\\>64";
    EXPECT_TRUE (CuPath::Take64Marker (root));
    EXPECT_EQ (root, "\\");
}

TEST (Path, namesAsTheyAreOnTheDisk)
{
    ASSERT_TRUE (platform::createDirectory ({"C:\\Größe"}));
    put ("C:\\Größe\\Datei.txt");
    // "SS" is not another case of "ß", so there is no such directory. In the next line only the
    // case differs: the names come from the disk, but the drive letter stays as it was given.
    EXPECT_EQ (CuPath::LongPath ("C:\\GRÖSSE"), std::nullopt);
    EXPECT_EQ (CuPath::LongPath ("c:\\gRÖßE\\DATEI.TXT"), "c:\\Größe\\Datei.txt");
    EXPECT_EQ (CuPath::LongPath ("C:\\"), "C:\\");
    EXPECT_EQ (CuPath::ShortPath ("C:\\größe"), "C:\\größe");
    takeMessages ();
    EXPECT_FALSE (CuPath::LongPath ("C:\\*"));
    EXPECT_EQ (takeMessages (), "Couldn't get the long form of path \"C:\\*\": Invalid path name.");
}

TEST (Path, aBackslashInANameLeadsIntoNoDirectory)
{
    // A backslash is an ordinary letter in names of the host. In the path it separates, as in
    // "/srv\\x", so one that belongs to a name must go through fromHostName first.
    const std::string name = platform::fromHostName ("a\\b");
    EXPECT_EQ (CuPath::FromHostForm ("/srv\\x/" + name), "Z:\\srv\\x\\" + name);
}

TEST (Path, relativePaths)
{
    struct Case
    {
        const char *from, *to, *way;
    };
    // Whole names are compared, without regard to case. "bc" and "bd" share a letter but no
    // directory, so the way from "C:\\a\\bc\\d" goes up two levels. Below the start the result
    // begins with ".\\", and on another drive it is the target itself, unless the third argument
    // forbids that.
    for (const Case& test : {Case {"C:\\a\\b", "C:\\a\\c\\d", "..\\c\\d"}, Case {"C:\\a", "C:\\a\\b\\c", ".\\b\\c"},
                             Case {"C:\\a\\b", "C:\\a", ".."}, Case {"C:\\a", "D:\\b", "D:\\b"},
                             Case {"C:\\a\\bc\\d", "c:\\A\\bd", "..\\..\\bd"}, Case {"C:\\", "C:\\x", ".\\x"},
                             Case {"C:\\a\\b\\c", "C:\\", "..\\..\\.."}, Case {"C:\\a", "C:\\A\\", "."},
                             Case {"\\\\s\\t\\a", "\\\\s\\t\\b", "..\\b"}})
        EXPECT_EQ (CuPath::RelativePath (test.from, test.to), test.way) << test.from << ' ' << test.to;
    EXPECT_FALSE (CuPath::RelativePath ("C:\\a", "D:\\b", true));

    // The last argument tells whether the base is a directory. Here it is a file, so "b.txt" is
    // cut off before "x" is added.
    EXPECT_EQ (CuPath::MakeAbsolute ("x", "C:\\a\\b.txt", false), "C:\\a\\x");
    EXPECT_EQ (CuPath::MakeAbsolute ("x", "C:\\a", true), "C:\\a\\x");
    EXPECT_EQ (CuPath::MakeAbsolute ("\\x", "\\\\s\\t\\a", true), "\\\\s\\t\\x");
    EXPECT_EQ (CuPath::MakeAbsolute ("D:x", "C:\\a", true), "D:x");
}

TEST (TempName, eachIsNewAndMadeExclusively)
{
    std::set<std::string> names;
    // Nothing is created here, so the names must differ by themselves and not because earlier ones
    // are taken.
    for (int i = 0; i < 50; ++i)
        names.insert (CuPath::MakeTempName (CuTempName::InTempDir));
    EXPECT_EQ (names.size (), 50);

    // One that is there already, be it a link to somewhere else, is never opened.
    const std::string taken = CuPath::MakeTempName (CuTempName::Create | CuTempName::Plain, "C:\\", "Lock");
    EXPECT_EQ (taken, "C:\\Lock.tmp");
    EXPECT_TRUE (platform::replaceFile ({taken}, "content"));
    const std::string next = CuPath::MakeTempName (CuTempName::Create | CuTempName::Plain, "C:\\", "Lock");
    EXPECT_NE (next, taken);
    EXPECT_EQ (platform::readFile ({taken}), "content");
    EXPECT_EQ (platform::readFile ({next}), "");

    // The "?" may not stand in a name and becomes "_", and the levels that are missing are made
    // along with the directory.
    const std::string directory =
        CuPath::MakeTempName (CuTempName::Create | CuTempName::Directory, "C:\\new\\levels", "a?b");
    EXPECT_TRUE (directory.starts_with ("C:\\new\\levels\\a_b_"));
    EXPECT_EQ (platform::fileAttributes ({directory}), platform::attribute::directory);
}

TEST (TempName, whatKilledProgramsHaveLeftGoesAway)
{
    const std::string own = "C:\\left\\" + platform::passingName () + "other";
    // "other" takes the last five letters and the hyphen before it a sixth, so the search from
    // size - 7 finds the hyphen in front of the process number. Replacing that number gives a name
    // from this machine whose process does not exist.
    const std::string killed = own.substr (0, own.rfind ('-', own.size () - 7)) + "-999999999-";
    const std::string elsewhere = "C:\\left\\.velantis-another.machine-1-";
    for (const std::string& directory : {std::string ("C:\\left"), killed + "directory", killed + "held"})
        platform::createDirectory ({directory});
    for (const std::string& name :
         {killed + "file", killed + "directory\\file", own, elsewhere + "new", elsewhere + "old"})
        put (name);
    // Whether a process of another machine still runs cannot be seen from here, so age decides:
    // the file of eight days ago goes, the new one stays.
    platform::File ({elsewhere + "old"}, {.access = platform::Access::Write})
        .setTimes ({.written = platform::systemTime () - 8 * platform::unitsPerDay});
    // What is held stays although the process number in its name belongs to nobody.
    platform::holdUntilExit ({killed + "held"});
    // Making a passing name cleans up the same directory on the way, which is what the list below
    // shows.
    const std::string fresh = CuPath::MakeTempName (CuTempName::Create | CuTempName::Passing, "C:\\left");
    std::set<std::string> names;
    const auto left = platform::listDirectory ({"C:\\left"});
    for (const platform::FileInfo& file : left.value ())
        names.insert ("C:\\left\\" + file.name);
    EXPECT_EQ (names, (std::set {killed + "held", elsewhere + "new", own, fresh}));
}

TEST (TempName, numberedNamesGoOnBehindTheLast)
{
    // Each name is created at once, so the second call finds 001 taken and gives 002.
    const CuPath::NumberedName name = {.base = "C:\\logs\\Report", .suffix = ".txt", .width = 3, .create = true};
    EXPECT_EQ (CuPath::MakeNumberedName (name), "C:\\logs\\Report001.txt");
    EXPECT_EQ (CuPath::MakeNumberedName (name), "C:\\logs\\Report002.txt");
    put ("C:\\logs\\REPORT0041.TXT");
    put ("C:\\logs\\Report99.doc");
    put ("C:\\logs\\Reports77.txt");
    put ("C:\\logs\\Report99999999999999999999999.txt");
    // The highest number that counts is 41, found without regard to case or leading zeros, and 42
    // is filled up to three digits. Another suffix, the longer base "Reports" and a number too
    // large to be held are passed over.
    EXPECT_EQ (CuPath::MakeNumberedName (name), "C:\\logs\\Report042.txt");
}
