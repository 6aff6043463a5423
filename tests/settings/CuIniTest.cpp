/*
 * Checks how CuIni finds, walks and changes entries in a file on disk. Most tests write exact
 * bytes, open them and compare the answers or the bytes left behind, because a change has to leave
 * the other lines alone. Versioned sections, encodings, programs that write at once, failing disks
 * and the cost of a lookup have tests of their own. They share one path, so a test that reads the
 * file must first put its own content there.
 */
#include "settings/CuIni.h"

#include "failingRead.h"
#include "fileSizeLimit.h"
#include "files/CuFile.h"
#include "messages.h"
#include "platform/files/fileTurn.h"
#include "platform/files/files.h"
#include "platform/signals.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <ctime>

#include <sys/wait.h>
#include <unistd.h>

namespace
{
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Optional;
using namespace std::string_literals;

const char* const path = "C:\\test.ini";

// A failed ASSERT_TRUE returns from this helper only; the calling test is marked as failed but
// runs on with whatever the file held before.
void write (std::string_view text)
{
    ASSERT_TRUE (platform::replaceFile ({path}, text));
}

std::string content ()
{
    // The placeholder keeps a missing file from passing for an empty one in a comparison.
    return platform::readFile ({path}).value_or ("(missing)");
}

TEST (Ini, findsWhatPeopleWrote)
{
    // The line ends are mixed on purpose: CR LF, LF and a lone CR each end a line. The first match
    // wins, so k is "v  " and not 2, with the blanks before the value dropped and those after it
    // kept. The second [T] is ignored, which hides "late", and x=0 belongs to no section because
    // it precedes the first header.
    write (
        "x=0\r\n; [S]\r\n  [s] ; comment\n;k=no\n kx=1\r\tK =\t v  \rk=2\n\nother = a=b\n[T]\nk=3\n[T]\nk=4\nlate=5");
    CuIni ini;
    ASSERT_TRUE (ini.Open (path));
    EXPECT_THAT (ini.GetString ("S", "k"), Optional ("v  "s));
    EXPECT_THAT (ini.GetString ("S", "OTHER"), Optional ("a=b"s));
    EXPECT_THAT (ini.GetString ("t", "k"), Optional ("3"s));
    EXPECT_THAT (ini.GetString ("S", "x", "none"), Optional ("none"s));
    EXPECT_EQ (ini.GetString ("S", "x"), std::nullopt);
    EXPECT_TRUE (ini.Exists ("T") && ini.Exists ("S", "kx") && !ini.Exists ("U") && !ini.Exists ("T", "late"));
    EXPECT_THAT (ini.GetSections (), Optional (ElementsAre ("s", "T")));
    EXPECT_FALSE (ini.HasFailed ());
}

TEST (Ini, walksTheLinesOfASection)
{
    // NextLine skips comments and blank lines and stops at the next header. GetLine turns "a == b
    // " into the list item "a = b", while SplitLine cuts the same line at its first equals sign
    // and gives "a" and "= b ". "plain" has no equals sign and so yields no entry, but "= x"
    // yields one with an empty name.
    write ("[S]\n; no\n\n a == b \nplain\n = x\n[T]\nno");
    CuIni ini;
    ASSERT_TRUE (ini.Open (path));
    std::vector<std::string> lines, names;
    while (ini.NextLine ("S"))
    {
        lines.push_back (ini.GetLine (true));
        if (const auto entry = ini.SplitLine ())
            names.push_back (entry->name + "|" + entry->value);
    }
    EXPECT_THAT (lines, ElementsAre ("a = b", "plain", "= x"));
    EXPECT_THAT (names, ElementsAre ("a|= b ", "|x"));
    EXPECT_TRUE (ini.NextLine ("T")); // the walk has started again
}

TEST (Ini, takesTheSectionsOfItsVersion)
{
    // With version B, [Opt@B] replaces [Opt] as a whole, so b is not found although [Opt] has it.
    // [C@] is listed as C in either version, and [X@a] shows up only once version A is asked for,
    // whatever the case of the letter.
    const std::string text = "[Opt]\r\na=1\r\nb=1\r\n[Opt@B]\r\na=2\r\n[C@]\r\n[X@a]\r\n";
    const std::string info = "[Info]\r\nVersions=A|B\r\n";
    write (info + "Version=B\r\n" + text);
    CuIni ini;
    ASSERT_TRUE (ini.Open (path));
    EXPECT_THAT (ini.GetString ("Opt", "a"), Optional ("2"s));
    EXPECT_EQ (ini.GetString ("Opt", "b"), std::nullopt); // never merged
    EXPECT_THAT (ini.GetSections (), Optional (ElementsAre ("Info", "Opt", "C")));
    ASSERT_TRUE (ini.Open (path, true, "a"));
    EXPECT_THAT (ini.GetString ("Opt", "a"), Optional ("1"s));
    EXPECT_THAT (ini.GetSections (), Optional (ElementsAre ("Info", "Opt", "C", "X")));

    // A change goes where the entry is; a new one into the section of the version.
    ASSERT_TRUE (ini.Open (path, false));
    // b exists only in [Opt] and is changed there, although reading under version B does not find
    // it. c is new and goes into [Opt@B]; New has no section yet, so [New@B] is created.
    EXPECT_TRUE (ini.WriteValue ("Opt", "b", "3") && ini.WriteValue ("Opt", "c", "4") &&
                 ini.WriteValue ("New", "d", "5"));
    EXPECT_EQ (content (), info + "Version=B\r\n[Opt]\r\na=1\r\nb=3\r\n[Opt@B]\r\na=2\r\nc=4\r\n[C@]\r\n[X@a]\r\n"
                                  "[New@B]\r\nd=5");

    write (info + text);
    EXPECT_FALSE (ini.Open (path));
    EXPECT_THAT (takeMessages (), HasSubstr ("needs to specify a default version in entry \"Info\\Version\""));
    write (info + "Version=C\n" + text);
    EXPECT_FALSE (ini.Open (path));
    EXPECT_THAT (takeMessages (), HasSubstr ("Invalid version \"C\""));
    // Without a Versions entry the line Version=A selects nothing, so S means the plain [S] and
    // gives 2 although [S@A] comes first.
    write ("[Info]\nVersion=A\n[S@A]\na=1\n[S]\na=2");
    EXPECT_TRUE (ini.Open (path));
    EXPECT_THAT (ini.GetString ("S", "a"), Optional ("2"s));
}

TEST (Ini, changesOnePlace)
{
    CuIni ini;
    // Neither the directories nor the file exist yet; Open accepts that when its second argument
    // is false, and the first write creates them.
    ASSERT_TRUE (ini.Open ("C:\\new\\dir\\a.ini", false));
    EXPECT_TRUE (ini.WriteValue ("S", "k", "v"));
    EXPECT_THAT (platform::readFile ({"C:\\new\\dir\\a.ini"}), Optional ("[S]\r\nk=v"s));

    // A new entry goes behind the last line of its section that is not blank and takes the line
    // end used there. Of two equal names only the first is changed, and a rewritten line loses its
    // indentation. With false as the last argument an existing value stays and the call still
    // succeeds. DeleteEntry with true removes the bare line "x" and spares "x=1"; without it, the
    // reverse. Deleting a section takes its comments along, and deleting an unknown one succeeds
    // without a change.
    const struct
    {
        std::string before;
        std::function<bool ()> change;
        std::string after;
    } cases[] = {
        {"[S]\r\na=1\r\n\r\n[T]", [&] { return ini.WriteValue ("s", "b", "2"); }, "[S]\r\na=1\r\nb=2\r\n\r\n[T]"},
        {"[S]\r\na=1\r\n[T]", [&] { return ini.WriteValue ("S", "b", "2"); }, "[S]\r\na=1\r\nb=2\r\n[T]"},
        {"[S]\n  a = 1\n\t2\n b=3\n", [&] { return ini.WriteValue ("S", "b", "4"); }, "[S]\n  a = 1\n\t2\nb=4\n"},
        {"[S]\r\nK = 1\r\nk=2", [&] { return ini.WriteValue ("S", "k", "3"); }, "[S]\r\nk=3\r\nk=2"},
        {"[S]\nk=1\n", [&] { return ini.WriteValue ("S", "k", "3", false); }, "[S]\nk=1\n"},
        {"[S] ; old\nk=1", [&] { return ini.WriteValue ("S", "k", "2"); }, "[S] ; old\nk=2"},
        {"[S]\r\nLine x", [&] { return ini.WriteValue ("S", "LINE X", {}); }, "[S]\r\nLINE X"},
        {"a", [&] { return ini.WriteValue ("S", {}, {}); }, "a\r\n[S]"},
        {"[S]\n", [&] { return ini.WriteValue ("S", {}, {}); }, "[S]\n"},
        {"[S]\nx=1\nx\n", [&] { return ini.DeleteEntry ("S", "X", true); }, "[S]\nx=1\n"},
        {"[S]\nx\nx=1\n", [&] { return ini.DeleteEntry ("S", "x"); }, "[S]\nx\n"},
        {"a\n[S]\n;c\n\nx\n[T]\ny", [&] { return ini.DeleteEntry ("S"); }, "a\n[T]\ny"},
        {"[S]\n x", [&] { return ini.DeleteEntry ("U"); }, "[S]\n x"},
    };
    for (const auto& [before, change, after] : cases)
    {
        write (before);
        ASSERT_TRUE (ini.Open (path, false));
        EXPECT_TRUE (change ()) << takeMessages ();
        EXPECT_EQ (content (), after) << before;
    }
}

TEST (Ini, programsThatChangeItAtOnceLoseNothing)
{
    constexpr int programs = 4, entries = 50;
    // Without the file the programs also compete for creating it and its section.
    platform::deleteFile ({path});
    std::vector<pid_t> children;
    for (int program = 0; program < programs; ++program)
        if (children.push_back (fork ()); children.back () == 0)
        {
            CuIni ini;
            // Each program opens the file once and then writes 50 times, so every WriteValue has
            // to start from what the others have written since, not from what Open saw.
            bool ok = ini.Open (path, false);
            for (int i = 0; i < entries; ++i)
                ok = ok && ini.WriteValue ("S", std::to_string (program) + '.' + std::to_string (i), "x");
            // _exit skips the exit handlers and the rest of the test run, which the child has
            // inherited from its parent; the exit status carries its result.
            _exit (ok ? 0 : 1);
        }
    for (const pid_t child : children)
    {
        // Starting at 1 makes a failed waitpid count as a failed program.
        int status = 1;
        waitpid (child, &status, 0);
        EXPECT_EQ (status, 0);
    }
    const std::string all = content ();
    // Each entry holds one equals sign and the header none, so 4 * 50 = 200 signs mean that no
    // write was lost.
    EXPECT_EQ (std::ranges::count (all, '='), programs * entries);
}

TEST (Ini, whoGetsNoTurnChangesNothing)
{
    write ("[S]\r\na=1");
    // This turn is held until the test ends, so both changes below find the file taken.
    const platform::FileTurn other ({path});
    // The handler has to be in place before the signal is sent, since SIGTERM would otherwise end
    // the test program.
    platform::onStopRequest ([] () noexcept {});
    kill (getpid (), SIGTERM); // else the wait would take seconds
    CuIni ini;
    ASSERT_TRUE (ini.Open (path, false));
    EXPECT_FALSE (ini.WriteValue ("S", "a", "2") || ini.DeleteEntry ("S", "a"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Another program is still changing the file"));
    EXPECT_EQ (content (), "[S]\r\na=1");
}

// Whatever a file is written in: the other lines keep their bytes, and the new one fits to them.
TEST (Ini, leavesTheBytesOfOtherLines)
{
    // Puts the mark FF FE in front and copies the units as they lie in memory, which fits that
    // mark on a machine that stores the low byte first.
    const auto wide = [] (std::u16string_view text)
    { return "\xFF\xFE" + std::string (reinterpret_cast<const char*> (text.data ()), 2 * text.size ()); };
    // "after" is only what gets appended, in the encoding of the file: ö is C3 B6 in UTF-8, F6 in
    // the Windows code page and 94 in the DOS one. The literals are split before "e]" because the
    // e would otherwise count as a hex digit of the escape before it.
    const struct
    {
        std::string before, after;
    } cases[] = {
        {"; \xC3\xA1 \xE2\x86\x92\t\xF0\x9F\x98\x80 \r\n[Gr\xC3\xB6\xC3\x9F"
         "e]\r\n",
         "k\xC3\xA4=\xC3\xB6"},
        {"\xEF\xBB\xBF; \xFF\xC3\r\n[Gr\xC3\xB6\xC3\x9F"
         "e]\r\n",
         "k\xC3\xA4=\xC3\xB6"},
        {"; \xE1\x84\x94\t\0x \r\n[Gr\xF6\xDF"
         "e]\r\n"s,
         "k\xE4=\xF6"},
        {"; \x81\xFB\r\n[Gr\x94\xE1"
         "e]\r\n",
         "k\x84=\x94"},
        {wide (u"; → \U0001F600\r\n[Größe]\r\n"), wide (u"kä=ö").substr (2)},
    };
    for (const auto& [before, after] : cases)
    {
        write (before);
        CuIni ini;
        ASSERT_TRUE (ini.Open (path));
        EXPECT_TRUE (ini.WriteValue ("größe", "kä", "ö")) << takeMessages ();
        EXPECT_EQ (content (), before + after);
        EXPECT_THAT (ini.GetString ("GRÖßE", "KÄ"), Optional ("ö"s));
    }
}

// The letters of a file without a mark tell what it is written in, and a change may take away the ones that told it.
TEST (Ini, changesNoLettersOfOtherLines)
{
    // Where "deleted" is empty, "value" is written to the entry name; otherwise the entry
    // "deleted" goes away and name must still read as "value". In the second case the byte 84 has
    // to stay an ä after the line with the byte 81 is gone.
    const struct
    {
        std::string before, deleted, value;
    } cases[] = {{"[S]\r\nname=Paranaguá\r\nx=ö", "x", "Paranaguá"},
                 {"[S]\r\nname=\x84hnlich\r\nx=T\x81r", "x", "ähnlich"},
                 {"[S]\r\nname=1", "", "Juliá"},
                 {"[S]\r\nname=1\r\nx=ö", "",
                  "\x8F"
                  "0141ód"}};
    for (const auto& [before, deleted, value] : cases)
    {
        write (before);
        CuIni ini;
        ASSERT_TRUE (ini.Open (path));
        EXPECT_TRUE (deleted.empty () ? ini.WriteValue ("S", "name", value) : ini.DeleteEntry ("S", deleted));
        EXPECT_THAT (ini.GetString ("S", "name"), Optional (value));
    }
}

TEST (Ini, neverLosesWhatItCannotReadOrWrite)
{
    CuIni ini;
    const std::string broken = "\xFF\xFE[\0S\0]\0\n\0\0\xD8x\0"s; // half a character
    write (broken);
    EXPECT_FALSE (ini.Open (path));
    // After a failed Open a write must be refused too, or it would replace a file whose content
    // was never understood.
    EXPECT_FALSE (ini.WriteValue ("S", "k", "v"));
    EXPECT_TRUE (ini.HasFailed ());
    EXPECT_NE (takeMessages (), "");
    EXPECT_EQ (content (), broken);

    // The mark says UTF-8, where a lone FC is invalid. Open still succeeds and b stays readable;
    // only reading a fails. It gives nullopt rather than the default "none", so an unreadable
    // entry cannot pass for a missing one.
    write ("\xEF\xBB\xBF[S]\na=\xFC\nb=1");
    EXPECT_TRUE (ini.Open (path));
    EXPECT_THAT (ini.GetString ("S", "b"), Optional ("1"s));
    EXPECT_EQ (ini.GetString ("S", "a", "none"), std::nullopt);
    EXPECT_TRUE (ini.HasFailed ());
    EXPECT_THAT (takeMessages (), HasSubstr ("line 2, column 3"));

    EXPECT_FALSE (ini.Open ("C:\\missing.ini"));
    EXPECT_THAT (takeMessages (), HasSubstr ("missing.ini"));

    // What would be several lines, or a section, would change other entries.
    const std::string two = "[S]\r\na=1\r\n\r\nb=2";
    write (two);
    ASSERT_TRUE (ini.Open (path, false));
    EXPECT_FALSE (ini.WriteValue ("S", "a", "x\nb=3"));
    EXPECT_THAT (takeMessages (), HasSubstr ("entry \"a\" of section [S]"));
    // " [c]" would be read back as a section header, and the line breaks in the other two would
    // split the entry or start a section [T].
    EXPECT_FALSE (ini.WriteValue ("S", "a\r", "x") || ini.WriteValue ("S", " [c]", "x") ||
                  ini.WriteValue ("S]\n[T", "a", "x"));
    EXPECT_EQ (content (), two);
    // A line end at the very end of a value makes no second line and is accepted. The name " a"
    // meets the existing a, so no further entry appears.
    EXPECT_TRUE (ini.WriteValue ("S", " a", "x\r\n") && ini.WriteValue ("S", " a", "y"));
    EXPECT_EQ (content (), "[S]\r\na=y\r\n\r\nb=2");

    // A disk that is full.
    const std::string full = "[S]\r\n" + std::string (100'000, 'x') + "\r\na=1";
    write (full);
    ASSERT_TRUE (ini.Open (path, false));
    {
        // The file has 100,010 bytes, so writing it anew cannot stay below the limit of 50,000.
        // The limit ends with this block, and the later writes can succeed.
        const FileSizeLimit limit (50'000);
        EXPECT_FALSE (ini.WriteValue ("S", "a", "2"));
        CuIni fresh;
        EXPECT_TRUE (fresh.Open ("C:\\new.ini", false));
        EXPECT_FALSE (fresh.WriteValue ("S", "a", std::string (100'000, 'x')));
        // A write that fails on a new file must not leave a partial one behind.
        EXPECT_FALSE (platform::fileAttributes ({"C:\\new.ini"}));
    }
    EXPECT_TRUE (ini.HasFailed ());
    EXPECT_THAT (takeMessages (), HasSubstr ("test.ini"));
    EXPECT_EQ (content (), full);
    // A power failure would leave an empty file where the disk does not have the new content yet.
    withFailingCall (SYS_fsync, EIO, [&] { EXPECT_FALSE (ini.WriteValue ("S", "a", "2")); });
    EXPECT_EQ (content (), full);
    EXPECT_TRUE (ini.WriteValue ("S", "a", "2"));
    // The successful write clears the state that the failures before it had set.
    EXPECT_FALSE (ini.HasFailed ());
}

// What the work costs this thread; how busy the machine is does not count.
template <class Work>
double costOf (Work work)
{
    // Gives the processor time of this thread in seconds, so time spent waiting is not counted.
    const auto now = []
    {
        timespec time {};
        clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double> (time.tv_sec) + static_cast<double> (time.tv_nsec) * 1e-9;
    };
    const double start = now ();
    work ();
    return now () - start;
}

// In a file of 100,000 lines, whether they are in one section or in many.
TEST (Ini, readsAnEntryAboutAsFastAsTheFile)
{
    for (const int sectionSize : {100, 100'000})
    {
        std::string text;
        for (int i = 0; i < 100'000; ++i)
            text +=
                (i % sectionSize ? "Entry" + std::to_string (i) + "=some value" : "[S" + std::to_string (i) + "]") +
                "\r\n";
        write (text);
        CuIni ini;
        std::optional<std::string> read, value;
        // The last section holds Entry99999: S99900 for sections of 100 lines, S0 for the single
        // large one. A lookup therefore has the whole file before it.
        const std::string section = "S" + std::to_string (100'000 - sectionSize);
        // Both start at infinity, so the first comparison, infinity >= 3 * infinity, holds and the
        // loop is entered. It ends as soon as the limit is met and after 50 rounds at the latest,
        // which keeps a single slow round from failing the test.
        double file = HUGE_VAL, entry = HUGE_VAL; // the least of several times, as many as it takes
        for (int i = 0; i < 50 && entry >= 3 * file; ++i)
        {
            file = std::min (file, costOf ([&] { read = CuFile::ReadAllLines (path); }));
            entry =
                std::min (entry, costOf ([&] { ini.Open (path), value = ini.GetString (section, "Entry99999"); }));
        }
        EXPECT_THAT (value, Optional ("some value"s));
        EXPECT_LT (entry, 3 * file);
    }
}
}
