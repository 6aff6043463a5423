/*
 * Packs directories into archives, unpacks them again and compares what comes out with what went
 * in: contents, times, attributes, failure counts and message ids. Paths are written as a Windows
 * program would write them, while links, pipes and permissions are made on the host, at the path
 * that hostPath gives. A test usually writes its input with writeFile, alters the archive or the
 * target, and then judges what Extract returns and leaves behind. Messages gather in the thread's
 * CuThreadContext, so an id has to be checked before the next archive call, and the texts are
 * fetched through messages ().
 */
#include "archive/CuArc.h"

#include "archive/CuArcIO.h"
#include "archive/CuArcTargets.h"
#include "fileSizeLimit.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/programs/process.h"
#include "report/CuMsgSink.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include <sys/stat.h>

using namespace std::string_literals;
using testing::HasSubstr;

namespace
{
// Takes two digits at a time, so "0a" becomes the byte 10. The number of digits has to be even,
// else the last digit would be read as a byte of its own.
std::string bytesOf (std::string_view hexadecimal)
{
    std::string bytes;
    for (std::size_t i = 0; i < hexadecimal.size (); i += 2)
        bytes += static_cast<char> (std::stoi (std::string (hexadecimal.substr (i, 2)), nullptr, 16));
    return bytes;
}

// A complete archive with the single file a.txt, which contains "hello". The first test both
// unpacks it and expects PackDirectory to produce the same bytes, so a change to the written
// format shows up here.
const std::string Hello =
    bytesOf ("51564b6601000000a32b2dfb6c43b01e1550d6d020c140fdd71199f1798166c26ba3b0cf225883187f94124a4649"
             "4c452a000000dd76457c0600010022588318225883180000612e74787400baadd5c00500050008001d543329246c"
             "d68956a2ec8d454e445800000000b4d1c18c");

// Newer programs store names and texts in UTF-16.
const std::string NewerHello =
    bytesOf ("51564b6604000000ff8d5054a6b8dad2041e395d160a7a9b46191881e57b9f17df3aeb8747007200f600df006500"
             "000022588318be48cac2505249441000000000000000ccb716fa01000000b4000000000000005d52ccb246494c45"
             "4c00000000000000d1853f6733b5620e51c2056f280068ba43ddc56d0ed2bc11390b1c976e22c76b24c93a15fc6d"
             "75fe6db2c8f9a00772fa4cf3573aa965c105425fa49cab780500050008001d543329246cd68956a2ec8d58524944"
             "48000000000000004129d97a01003600000036000000cffeaa9afc002d4e2e007400780074000000ffffffffffff"
             "ffffffff05000000000000000500000000000000000068000000000000000000000068d7a798454e445800000000"
             "00000000d270f009");

// The options with which PackDirectory reproduces Hello byte for byte. Archives made this way have
// no directory, so ReadDirectoryFile refuses them, as the last test checks.
const CuArc::CreateOptions SmallFormat {.wide = false, .directory = false, .encipheredNames = false};

// Behind << in an EXPECT or ASSERT this runs only when the check fails, so after a success the
// texts stay in the context. Where a later check depends on the texts, a bare call before it drops
// the older ones.
std::string messages ()
{
    return CuThreadContext::Get ().details.Detach ();
}

void writeFile (const std::string& path, std::string_view content)
{
    // The search starts at 3 to skip the backslash of "C:\". For C:\t\in\a.txt it creates C:\t and
    // then C:\t\in. The results are ignored, because a directory may already exist.
    for (std::size_t i = path.find ('\\', 3); i != path.npos; i = path.find ('\\', i + 1))
        platform::createDirectory ({path.substr (0, i)});
    platform::File file ({path},
                         {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways});
    // ASSERT_EQ leaves only this function, not the test that called it, and it needs a function
    // that returns void.
    ASSERT_EQ (file.write (content), content.size ());
}
}

TEST (Archive, readsAndWritesWhatOthersDo)
{
    writeFile ("C:\\t\\hello.qvk", Hello);
    EXPECT_TRUE (CuArc::IsArchive ("C:\\t\\hello.qvk"));
    // The name is given without its extension here, and Extract has to find hello.qvk by itself.
    EXPECT_TRUE (CuArc::Extract ("C:\\t\\hello", "C:\\t\\out")) << messages ();
    EXPECT_EQ (platform::readFile ({"C:\\t\\out\\a.txt"}), "hello");
    // The date is local time, whereas the file system reports system time, so it is converted
    // before the two are compared.
    const auto time = platform::toSystemTime (*platform::fileTimeOf ({2024, 1, 2, 3, 4, 6}));
    EXPECT_EQ (platform::fileInfo ({"C:\\t\\out\\a.txt"})->times.written, time);

    EXPECT_TRUE (CuArc::PackDirectory ("C:\\t\\again.qvk", "C:\\t\\out", {}, SmallFormat)) << messages ();
    std::string again = platform::readFile ({"C:\\t\\again.qvk"}).value ();
    again.replace (36, 8, Hello, 36, 8); // the time at which the archive was made
    EXPECT_EQ (again, Hello);

    // The literal is split because a hexadecimal escape takes in every hexadecimal digit after it:
    // unsplit, \x8F4E2D would be one escape too large for a char. The digits must stay ordinary
    // characters of the name.
    const std::string name = "ü\x8F"
                             "4E2D.txt";
    writeFile ("C:\\t\\newer.qvk", NewerHello);
    EXPECT_TRUE (CuArc::Extract ("C:\\t\\newer", "C:\\t\\newer")) << messages ();
    EXPECT_EQ (platform::readFile ({"C:\\t\\newer\\" + name}), "hello");
    // The listing has to give the name in the same spelling as the unpacked file, including the
    // character that the code page lacks.
    const auto entries = CuArc::ReadDirectoryFile ("C:\\t\\newer");
    ASSERT_TRUE (entries) << messages ();
    EXPECT_EQ (entries->at (0).name, name);
}

namespace
{
// Everything below a directory, as text: what an unpacked tree must have in common with the packed one.
std::string describeTree (const std::string& directory, const std::string& relative = "")
{
    // Names are relative to the starting directory, so trees in different places can give the same
    // text. They do so only if listDirectory returns their files in the same order.
    std::string result;
    const auto files = platform::listDirectory ({directory + relative}, platform::Detail::All);
    for (const auto& file : files.value ())
    {
        const std::string name = relative + '\\' + file.name;
        // A directory adds nothing but the lines of its files, so an empty one leaves no trace in
        // the text. Of a file's attributes the mask 7 keeps the lowest three, which in Windows are
        // read-only, hidden and system; writeTree sets just these.
        if (file.attributes & platform::attribute::directory)
            result += describeTree (directory, name);
        else
            result += name + ' ' + std::to_string (file.attributes & 7) + ' ' + std::to_string (file.times.created) +
                      ' ' + std::to_string (file.times.written) + ' ' + *platform::readFile ({directory + name}) +
                      '\n';
    }
    return result;
}

// The length is also the seed, so a second call with the same length gives the same bytes, and
// tests can compare against noise (n) without keeping the first result. Such content hardly
// shrinks when packed, which lets a test foresee how large an archive gets.
std::string noise (std::size_t length)
{
    std::string bytes (length, '\0');
    std::uint32_t state = static_cast<std::uint32_t> (length);
    // A linear congruential step, modulo 2^32 through unsigned overflow. The top eight bits are
    // taken because the low bits of such a sequence repeat after a few steps.
    for (char& byte : bytes)
        byte = static_cast<char> ((state = state * 1664525 + 1013904223) >> 24);
    return bytes;
}

void writeTree (const std::string& directory)
{
    // The sizes lie at edges: nothing, one byte, 8192 bytes, one more than that, and files far
    // larger, one that hardly shrinks and one that shrinks well. The names bring in deep nesting,
    // umlauts and a character outside the code page.
    const std::pair<const char*, std::string> files[] = {{"\\empty", ""},
                                                         {"\\one byte", "1"},
                                                         {"\\a chunk", std::string (8192, 'x')},
                                                         {"\\a chunk and a byte", noise (8193)},
                                                         {"\\Größe\\Ü\\b\\c\\d\\e\\f\\g\\h\\deep.txt", "deep"},
                                                         {"\\Größe\\\x8F"
                                                          "4E2D",
                                                          "a name that the code page lacks"},
                                                         {"\\noise", noise (250'000)},
                                                         {"\\text", std::string (1'000'000, 't')}};
    // Eight files take the values 0 to 7 in turn, so each combination of the three attributes
    // occurs once. Whoever adds a file starts again at 0.
    std::uint32_t attributes = 0;
    for (const auto& [name, content] : files)
    {
        writeFile (directory + name, content);
        platform::File file ({directory + name}, {.access = platform::Access::ReadWrite});
        // Every file is dated three years of 365 days after the one before it, the last one 7 * 3
        // = 21 such years after the first. The final 1 and the 5 units between creation and
        // writing are lost if an archive keeps times less finely.
        const platform::FileTime time = 133'000'000'000'000'001 + attributes * 3 * platform::unitsPerDay * 365;
        ASSERT_TRUE (file.setTimes ({.created = time + 5, .written = time}));
        file.close ();
        // Attributes come last, after the file is closed, since a file that is already read-only
        // could not be opened to set its times. The value 0 is passed as normal.
        ASSERT_TRUE (
            platform::setFileAttributes ({directory + name}, attributes ? attributes : platform::attribute::normal));
        attributes = (attributes + 1) % 8;
    }
}
}

TEST (Archive, givesBackWhatWasPacked)
{
    writeTree ("C:\\t\\in");
    const std::string expected = describeTree ("C:\\t\\in");
    // Volume size 0 means a single file. With 5000, the 250'000 bytes of noise alone need many
    // volumes.
    for (const std::uint64_t volumeSize : {0, 5000})
        for (const bool encipheredNames : {false, true})
        {
            SCOPED_TRACE (volumeSize + encipheredNames);
            // The sums 0, 1, 5000 and 5001 differ, so every combination gets its own archive and
            // its own target.
            const std::string number = std::to_string (volumeSize + encipheredNames);
            // The target's parent, such as C:\t\0, does not exist yet, so Extract has to create
            // more than one level.
            const std::string archive = "C:\\t\\" + number, target = archive + "\\sub";
            EXPECT_TRUE (CuArc::PackDirectory (archive + ".qvk", "C:\\t\\in", {},
                                               {.encipheredNames = encipheredNames, .volumeSize = volumeSize}));
            EXPECT_TRUE (CuArc::Extract (archive, target)) << messages ();
            EXPECT_EQ (describeTree (target), expected);
            // Again, over files that are read-only or hidden.
            EXPECT_TRUE (CuArc::Extract (archive, target)) << messages ();
            // Volumes are called .qvk, .001, .002 and so on, so .002 is the third one and must be
            // absent when the archive was not split.
            EXPECT_EQ (platform::fileInfo ({archive + ".002"}).has_value (), volumeSize != 0);
        }
}

TEST (Archive, unpackedProgramsCanBeStarted)
{
    writeFile ("C:\\t\\in\\setup.sh", "#!/bin/sh\nexit 7\n");
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\t\\a.qvk", "C:\\t\\in")) << messages ();
    ASSERT_TRUE (CuArc::Extract ("C:\\t\\a.qvk", "C:\\t\\out")) << messages ();
    // The script starts only if the host may execute the unpacked file. Exit code 7 comes from the
    // script itself and shows that it really ran.
    auto process = platform::Process::start ({.program = "C:\\t\\out\\setup.sh"});
    ASSERT_TRUE (process) << platform::lastError ();
    EXPECT_EQ (process->wait (), 7u);
}

// Everything in an archive is covered by a checksum.
TEST (Archive, noticesEveryChangedByte)
{
    writeFile ("C:\\damage\\in\\a.txt", std::string (100, 'a'));
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\damage\\good", "C:\\damage\\in"));
    // PackDirectory was given a name without an extension and added .QVK in capitals.
    const std::string good = platform::readFile ({"C:\\damage\\good.QVK"}).value ();
    for (std::size_t i = 0; i < good.size (); ++i)
    {
        const std::string path = "C:\\damage\\" + std::to_string (i) + ".qvk";
        std::string bad = good;
        // Flips one bit per byte, a different one from byte to byte: byte 10 has bit 10 % 8 = 2
        // flipped, that is, 4 is toggled.
        bad[i] ^= 1 << i % 8;
        writeFile (path, bad);
        // It is enough that one of the two calls notices the change, because some bytes may matter
        // to only one of them. If Extract already fails, the directory is not read.
        const bool accepted = CuArc::Extract (path, "C:\\damage\\out") && CuArc::ReadDirectoryFile (path);
        EXPECT_FALSE (accepted) << i;
    }
    // One byte too few and one too many: both are reported as 13214, though the bytes that are
    // there are unchanged.
    for (const std::string& bad : {good.substr (0, good.size () - 1), good + 'x'})
    {
        const std::string path = "C:\\damage\\size.qvk";
        writeFile (path, bad);
        EXPECT_FALSE (CuArc::Extract (path, "C:\\damage\\out"));
        EXPECT_EQ (CuThreadContext::Get ().messageId, 13214);
    }
}

// A backup with one bad spot still brings back all else.
TEST (Archive, unpacksWhatIsWhole)
{
    // Three files of equal size that hardly shrink take about a third of the archive each. The
    // middle byte, near 30'000 of some 60'000, therefore lies within b.
    for (const char* const name : {"a", "b", "c"})
        writeFile (std::string ("C:\\spot\\in\\") + name, noise (20'000));
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\spot\\a.qvk", "C:\\spot\\in"));
    std::string archive = platform::readFile ({"C:\\spot\\a.qvk"}).value ();
    archive[archive.size () / 2] ^= 1;
    writeFile ("C:\\spot\\a.qvk", archive);
    // The listing can still be read, because the flipped byte belongs to the content of a file.
    auto entries = CuArc::ReadDirectoryFile ("C:\\spot\\a.qvk");
    ASSERT_TRUE (entries) << messages ();
    for (CuArcEntry& entry : *entries)
        entry.selected = true;
    int failures = 0;
    // Given a place for the count, Extract leaves out the damaged file, goes on with the others
    // and returns true. Without one, as in the last call on this archive below, the same damage
    // makes it return false.
    EXPECT_TRUE (CuArc::Extract ("C:\\spot\\a.qvk", "C:\\spot\\out", nullptr, &failures, &*entries));
    EXPECT_EQ (failures, 1);
    EXPECT_THAT (messages (), testing::StartsWith ("File \"b\" was not unpacked."));
    EXPECT_EQ (platform::readFile ({"C:\\spot\\out\\a"}), noise (20'000));
    EXPECT_FALSE (platform::readFile ({"C:\\spot\\out\\b"}));
    EXPECT_EQ (platform::readFile ({"C:\\spot\\out\\c"}), noise (20'000));
    EXPECT_FALSE (CuArc::Extract ("C:\\spot\\a.qvk", "C:\\spot\\out", nullptr, nullptr, &*entries));

    // Twelve times 40'000 bytes of noise fill several volumes, so losing one of them costs more
    // than one file.
    for (int i = 0; i < 12; ++i)
        writeFile ("C:\\spot\\many\\" + std::to_string (i), noise (40'000));
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\spot\\v.qvk", "C:\\spot\\many", {}, {.volumeSize = 1}));
    entries = CuArc::ReadDirectoryFile ("C:\\spot\\v.qvk");
    // The entries are read before the volume is deleted, so that Extract is what meets the gap.
    ASSERT_TRUE (entries && platform::deleteFile ({"C:\\spot\\v.002"}));
    for (CuArcEntry& entry : *entries)
        entry.selected = true;
    failures = 0;
    EXPECT_TRUE (CuArc::Extract ("C:\\spot\\v.qvk", "C:\\spot\\out", nullptr, &failures, &*entries));
    EXPECT_GT (failures, 1);
    EXPECT_THAT (messages (), Not (HasSubstr ("handle"))) << "each file tells which volume is missing";

    // Many in a row keep back no other, as long as there is room for it.
    for (int i = 10; i < 50; ++i)
        writeFile ("C:\\spot\\row\\" + std::to_string (i), noise (100));
    // In order of name this file follows 10 to 49, so it is reached only after the 40 failures.
    writeFile ("C:\\spot\\row\\last", "last");
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\spot\\r.qvk", "C:\\spot\\row"));
    entries = CuArc::ReadDirectoryFile ("C:\\spot\\r.qvk");
    ASSERT_TRUE (entries);
    for (CuArcEntry& entry : *entries)
    {
        entry.selected = true;
        // A directory with the name of the file stands in the way, so none of these 40 can be
        // written; "last" has its place free.
        if (entry.name != "last")
            writeFile ("C:\\spot\\taken\\" + entry.name + "\\x", "");
    }
    failures = 0;
    EXPECT_TRUE (CuArc::Extract ("C:\\spot\\r.qvk", "C:\\spot\\taken", nullptr, &failures, &*entries));
    EXPECT_EQ (failures, 40);
    // After many failures a summary takes the place of single messages. The backslash before 40
    // makes the check look for the path of file 40 and not for the number of failures.
    EXPECT_THAT (messages (),
                 AllOf (testing::StartsWith ("Further files were not unpacked."), Not (HasSubstr ("\\40"))));
    EXPECT_EQ (platform::readFile ({"C:\\spot\\taken\\last"}), "last");
    {
        // Files of 100 bytes cannot be written under this limit. Lack of room ends the whole call
        // even though a count is passed, since the files after it would fare no better.
        const FileSizeLimit limit (10);
        EXPECT_FALSE (CuArc::Extract ("C:\\spot\\r.qvk", "C:\\spot\\full", nullptr, &failures, &*entries));
    }
    writeFile ("C:\\spot\\large\\file", std::string (3'000'000, 'x'));
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\spot\\l.qvk", "C:\\spot\\large"));
    {
        const FileSizeLimit limit (2'000'000); // its first part still fits
        EXPECT_FALSE (CuArc::Extract ("C:\\spot\\l.qvk", "C:\\spot\\full"));
    }

    // The target is the name of an existing file, so the directory cannot be made. The assignment
    // yields failures itself, which is thus reset and passed in one step.
    EXPECT_FALSE (CuArc::Extract ("C:\\spot\\a.qvk", "C:\\spot\\v.qvk", nullptr, &(failures = 0)));
    EXPECT_EQ (failures, 0) << "no file can be written where the directory cannot be made";
    messages ();
}

TEST (Archive, writesNothingOutsideOfTheTarget)
{
    writeFile ("C:\\evil\\evil", "evil");
    writeFile ("C:\\evil\\outside\\kept", "kept");
    writeFile ("C:\\evil\\out\\x", "");
    // Links are made on the host's path, next to what the platform layer created.
    const std::string host = platform::hostPath ({"C:\\evil"}).value ();
    std::filesystem::create_directory_symlink (host + "/outside", host + "/out/Link");
    std::filesystem::create_symlink (host + "/outside/kept", host + "/out/kept");
    // This link points to a file that does not exist. Simply opening it for writing would create
    // that file outside.
    std::filesystem::create_symlink (host + "/outside/fresh", host + "/out/fresh");
    const std::string before = describeTree ("C:\\evil\\outside");

    CuArcEntries entries;
    // Parent steps with either slash, absolute paths, names that lead through a link and names
    // that are no file at all. LINK and KEPT are spelled unlike the links on disk, so the check
    // has to find these regardless of case.
    for (const char* name :
         {"..\\outside\\a", "x\\..\\..\\outside\\a", "C:\\evil\\outside\\a", "\\\\?\\C:\\evil\\outside\\a", "LINK\\a",
          "LINK\\new\\a", "LINK\\kept", "KEPT", "fresh", "../outside/a", "..", ".", ""})
        entries.push_back ({.source = "C:\\evil\\evil", .name = name});
    entries.push_back ({.source = "C:\\evil\\evil", .name = "inside"});
    // Create takes the names as they are; it is Extract that has to turn them down.
    ASSERT_TRUE (CuArc::Create ("C:\\evil\\evil.qvk", entries)) << messages ();
    int failures = 0;
    EXPECT_TRUE (CuArc::Extract ("C:\\evil\\evil.qvk", "C:\\evil\\out", nullptr, &failures)) << messages ();
    EXPECT_EQ (describeTree ("C:\\evil\\outside"), before);
    EXPECT_EQ (platform::readFile ({"C:\\evil\\out\\inside"}), "evil");
    // Of the 14 entries only "inside" may be written, which leaves 13 failures.
    EXPECT_EQ (failures, static_cast<int> (entries.size ()) - 1) << messages ();
    EXPECT_FALSE (CuArc::Extract ("C:\\evil\\evil.qvk", "C:\\evil\\out"));
}

TEST (Archive, asksForMissingVolumes)
{
    struct Asked : CuArcIO
    {
        // A result of true makes Extract try the volume again. The first call returns true
        // although nothing was moved, so Extract has to ask once more; the second puts the volume
        // in place. From the third on the answer is false, which keeps a mistake from looping
        // forever.
        bool AskVolume (const std::string& name, unsigned volume) override
        {
            EXPECT_EQ (volume, 1u);
            return ++times == 2 ? platform::moveFile ({"C:\\volumes\\away"}, {name}) : times < 2;
        }
        int times = 0;
    } io;
    writeFile ("C:\\volumes\\in\\noise", noise (150'000));
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\volumes\\a.qvk", "C:\\volumes\\in", {}, {.volumeSize = 1}));
    ASSERT_TRUE (platform::moveFile ({"C:\\volumes\\a.001"}, {"C:\\volumes\\away"}));
    EXPECT_FALSE (CuArc::Extract ("C:\\volumes\\a.qvk", "C:\\volumes\\out"));
    // Reading the directory needs the second volume too, so it fails as well when nobody can be
    // asked.
    EXPECT_FALSE (CuArc::ReadDirectoryFile ("C:\\volumes\\a.qvk"));
    EXPECT_THAT (messages (), testing::StartsWith ("Couldn't open the input file \"C:\\volumes\\a.001\""));
    EXPECT_TRUE (CuArc::Extract ("C:\\volumes\\a.qvk", "C:\\volumes\\out", &io)) << messages ();
    EXPECT_EQ (io.times, 2);
    EXPECT_EQ (platform::readFile ({"C:\\volumes\\out\\noise"}), noise (150'000));
}

TEST (Archive, unpacksWhatWasSelected)
{
    writeFile ("C:\\select\\in\\a.txt", "a");
    writeFile ("C:\\select\\in\\sub\\b.txt", "b");
    writeFile ("C:\\select\\in\\sub\\c.txt", "c");
    writeFile ("C:\\select\\in\\sub\\d.bak", "d");
    // Neither pattern below matches this name, yet the file must not be packed. The count of three
    // entries shows that both it and d.bak were left out.
    writeFile ("C:\\select\\in\\.velantis-0-999999999-new", "of a killed program");
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\select\\a", "C:\\select\\in", {.excluded = "*.tmp|*.bak"}));
    auto entries = CuArc::ReadDirectoryFile ("C:\\select\\a");
    ASSERT_TRUE (entries) << messages ();
    ASSERT_EQ (entries->size (), 3u);
    EXPECT_EQ (entries->at (1).name, "sub\\b.txt");
    EXPECT_EQ (entries->at (1).size, 1u);
    entries->at (2).selected = true;
    // With "sub" as the starting point, sub\c.txt is unpacked as c.txt directly below the target.
    CuSubdirIO io ("sub");
    EXPECT_TRUE (CuArc::Extract ("C:\\select\\a", "C:\\select\\out", &io, nullptr, &*entries)) << messages ();
    EXPECT_EQ (platform::listDirectory ({"C:\\select\\out"})->size (), 1u);
    EXPECT_EQ (platform::readFile ({"C:\\select\\out\\c.txt"}), "c");
    // Extract marks the caller's own entries, so the list also tells afterwards what was unpacked.
    EXPECT_TRUE (entries->at (2).extracted);

    // A list of a small archive that would fill the disk.
    entries->push_back (entries->back ());
    EXPECT_FALSE (CuArc::Extract ("C:\\select\\a", "C:\\select\\out", &io, nullptr, &*entries));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13250);
}

TEST (Archive, oldFilesAreReplacedAndKeepTheirRights)
{
    for (const char* name : {"plain", "linked", "Spelled", "protected", "sub\\deep"})
        writeFile (std::string ("C:\\replace\\in\\") + name, "fresh");
    // Two names are in other capitals than the packed ones. Extract has to find the existing file
    // and directory and keep their spelling.
    for (const char* name : {"plain", "linked", "sPELLED", "protected", "SUB\\other"})
        writeFile (std::string ("C:\\replace\\out\\") + name, "the old content");
    const std::filesystem::path out = platform::hostPath ({"C:\\replace\\out"}).value ();
    // Both names belong to one file. "further" shows the new content only if Extract writes into
    // the existing file instead of putting another in its place.
    std::filesystem::create_hard_link (out / "linked", out / "further");
    std::filesystem::permissions (out / "plain", std::filesystem::perms {0750});
    platform::setFileAttributes ({"C:\\replace\\out\\protected"},
                                 platform::attribute::readOnly | platform::attribute::hidden);
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\replace\\a", "C:\\replace\\in"));
    // The second round meets the files that the first one left.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE (CuArc::Extract ("C:\\replace\\a", "C:\\replace\\out")) << messages ();
    for (const char* name : {"plain", "linked", "further", "sPELLED", "protected", "SUB/deep"})
        EXPECT_EQ (platform::readFile ({platform::programPath ((out / name).string ())}), "fresh") << name;
    EXPECT_EQ (std::filesystem::status (out / "plain").permissions (), std::filesystem::perms {0750});
    EXPECT_EQ (platform::fileAttributes ({"C:\\replace\\out\\protected"}), platform::attribute::normal);
    // The six are plain, linked, further, sPELLED, protected and SUB: no second spelling and no
    // temporary file remains.
    EXPECT_EQ (std::distance (std::filesystem::directory_iterator (out), {}), 6);
}

// Else the next start would put an empty one in its place.
TEST (Archive, filesInUseStayWhereTheNewOnesCannotBeUnpacked)
{
    std::string content;
    // The squares run together into a text that does not shrink to almost nothing, so the middle
    // byte of the archive lies in its packed data.
    for (int i = 0; i < 1000; ++i)
        content += std::to_string (i * i);
    writeFile ("C:\\kept\\in\\a.txt", content);
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\kept\\a", "C:\\kept\\in"));
    std::string archive = platform::readFile ({"C:\\kept\\a.QVK"}).value ();
    archive[archive.size () / 2] ^= 1;
    ASSERT_TRUE (platform::replaceFile ({"C:\\kept\\a.QVK"}, archive));
    writeFile ("C:\\kept\\out\\a.txt", "old");
    // Stays open to the end of the test, so the target is in use throughout.
    const platform::File user ({"C:\\kept\\out\\a.txt"}, {.share = platform::Share::None});
    {
        // For a file in use, this object has the new content written to a name like a.txt.000. As
        // unpacking fails here, that file has to be gone and no replacement may be planned.
        CuDelayedIO io ("C:\\kept\\out");
        EXPECT_FALSE (CuArc::Extract ("C:\\kept\\a", "C:\\kept\\out", &io));
        EXPECT_FALSE (io.IsReplacePending ());
    }
    EXPECT_FALSE (platform::fileInfo ({"C:\\kept\\out\\a.txt.000"})) << messages ();
}

TEST (Archive, filesInUseAreCountedOrReplacedLater)
{
    writeFile ("C:\\used\\in\\a.txt", "fresh");
    writeFile ("C:\\used\\in\\b.txt", "fresh");
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\used\\a", "C:\\used\\in"));
    writeFile ("C:\\used\\out\\a.txt", "old");
    const std::filesystem::path out = platform::hostPath ({"C:\\used\\out"}).value ();
    std::filesystem::permissions (out / "a.txt", std::filesystem::perms {0750});
    platform::File user ({"C:\\used\\out\\a.txt"}, {.share = platform::Share::None});

    CuDelayedIO io ("C:\\used\\out");
    EXPECT_TRUE (CuArc::Extract ("C:\\used\\a", "C:\\used\\out", &io)) << messages ();
    EXPECT_TRUE (io.IsReplacePending ());
    // The file is still in use, so only the directory given to CuDelayedIO decides that the target
    // stays as it is.
    std::string outside = "C:\\used\\out\\..\\out\\a.txt";
    EXPECT_TRUE (CuDelayedIO ("C:\\used\\in").MapTarget ("a.txt", outside, nullptr));
    EXPECT_EQ (outside, "C:\\used\\out\\..\\out\\a.txt") << "of others, nothing is replaced";
    // Has to come before the reads below, as the file was opened without sharing.
    user.close ();
    EXPECT_EQ (platform::readFile ({"C:\\used\\out\\a.txt"}), "old");
    EXPECT_EQ (platform::readFile ({"C:\\used\\out\\a.txt.000"}), "fresh");
    EXPECT_EQ (std::filesystem::status (out / "a.txt.000").permissions (), std::filesystem::perms {0750});

    // Nobody uses a directory of that name, or a file that is only protected.
    CuDelayedIO idle ("C:\\used");
    std::string directory = "C:\\used\\out";
    EXPECT_TRUE (idle.MapTarget ("out", directory, nullptr));
    EXPECT_EQ (directory, "C:\\used\\out");
    platform::setFileAttributes ({"C:\\used\\out\\a.txt"}, platform::attribute::readOnly);
    EXPECT_TRUE (CuArc::Extract ("C:\\used\\a", "C:\\used\\out", &idle)) << messages ();
    EXPECT_FALSE (idle.IsReplacePending ());
    EXPECT_EQ (platform::readFile ({"C:\\used\\out\\a.txt"}), "fresh");

    // The same for files to be packed: the archive is whole without them, or the older one stays.
    const platform::File writer ({"C:\\used\\in\\a.txt"}, {.access = platform::Access::Write});
    const auto older = platform::readFile ({"C:\\used\\a.QVK"});
    // Without a place for the count, one file that cannot be read makes the call fail, and the
    // existing archive has to keep its bytes.
    EXPECT_FALSE (CuArc::PackDirectory ("C:\\used\\a", "C:\\used\\in", {}, {.volumeSize = 1}));
    EXPECT_EQ (platform::readFile ({"C:\\used\\a.QVK"}), older);
    // These are in, out and a.QVK; no volume of the failed attempt is left.
    EXPECT_EQ (platform::listDirectory ({"C:\\used"})->size (), 3u);
    EXPECT_FALSE (CuArc::PackDirectory ("C:\\used\\b", "C:\\used\\in"));
    EXPECT_FALSE (platform::fileInfo ({"C:\\used\\b.QVK"}));
    int failures = 0;
    EXPECT_TRUE (CuArc::PackDirectory ("C:\\used\\b", "C:\\used\\in", {}, {}, nullptr, &failures));
    EXPECT_EQ (failures, 1);
    EXPECT_TRUE (CuArc::Extract ("C:\\used\\b", "C:\\used\\out b")) << messages ();
    EXPECT_EQ (platform::listDirectory ({"C:\\used\\out b"})->size (), 1u);
}

TEST (Archive, filesWithNewContentStayAtTheNextStart)
{
    writeFile ("C:\\again\\in\\a.txt", "fresh");
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\again\\a", "C:\\again\\in"));
    writeFile ("C:\\again\\out\\a.txt", "old");
    const std::filesystem::path out = platform::hostPath ({"C:\\again\\out"}).value ();
    std::filesystem::create_hard_link (out / "a.txt", out / "b.txt"); // so it stays the same file
    // In Windows, a delayed move without a destination deletes the file at the next start.
    // Unpacking new content into it has to cancel that.
    ASSERT_TRUE (platform::moveAtRestart ({"C:\\again\\out\\a.txt"}));
    CuDelayedIO io ("C:\\again\\out");
    EXPECT_TRUE (CuArc::Extract ("C:\\again\\a", "C:\\again\\out", &io)) << messages ();

    const std::string list = platform::homeDirectory () + "/restart";
    // The first 36 characters tell in which start the list was made. Another text in their place
    // makes finishDelayedMoves act as if the system had been started again.
    const std::string text = "an earlier start" + platform::readFile ({platform::programPath (list)})->substr (36);
    // The temporary stream is closed at the end of this statement, so the list is complete before
    // it is read.
    std::ofstream (list) << text;
    platform::finishDelayedMoves ();
    EXPECT_EQ (platform::readFile ({"C:\\again\\out\\a.txt"}), "fresh");
}

TEST (Archive, namesThatDifferInCaseOnlyStayTwoFiles)
{
    writeFile ("C:\\twins\\in\\Makefile", "one");
    const std::string host = platform::hostPath ({"C:\\twins"}).value ();
    // Written on the host, because writeFile would take this for the existing Makefile.
    std::ofstream (host + "/in/makefile") << "other";
    std::filesystem::permissions (host + "/in/makefile", std::filesystem::perms::owner_read);
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\twins\\a", "C:\\twins\\in")) << messages ();
    // In the second round both files exist, one of them without write permission, and must not be
    // mixed up. The target is spelled TWINS to show that its own case does not matter.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE (CuArc::Extract ("C:\\twins\\a", "C:\\TWINS\\out")) << messages ();
    EXPECT_EQ (platform::readFile ({"C:\\twins\\out\\Makefile"}), "one");
    EXPECT_EQ (platform::readFile ({"C:\\twins\\out\\makefile"}), "other");

    std::filesystem::create_directories (host + "/both/Dir");
    std::filesystem::create_directories (host + "/both/dir");
    std::ofstream (host + "/both/Dir/x") << "one";
    std::ofstream (host + "/both/dir/x") << "other";
    std::ofstream (host + "/both/dir/y") << "y";
    ASSERT_TRUE (CuArc::PackDirectory ("C:\\twins\\b", "C:\\twins\\both")) << messages ();
    EXPECT_TRUE (CuArc::Extract ("C:\\twins\\b", "C:\\twins\\out b")) << messages ();
    EXPECT_EQ (platform::readFile ({"C:\\twins\\out b\\Dir\\x"}), "one");
    EXPECT_EQ (platform::readFile ({"C:\\twins\\out b\\dir\\x"}), "other");
    // The files x and y, so the content of the two directories was not merged.
    EXPECT_EQ (platform::listDirectory ({"C:\\twins\\out b\\dir"})->size (), 2u);
}

TEST (Archive, neitherItselfNorWhatNeverEndsIsPacked)
{
    writeFile ("C:\\loop\\sub\\a.txt", "a");
    const std::string host = platform::hostPath ({"C:\\loop"}).value ();
    // The link leads back to the top, so following it would never come to an end.
    std::filesystem::create_directory_symlink (host, host + "/sub/up");
    // Opening a pipe for reading waits until somebody writes to it, which nobody does here.
    ASSERT_EQ (mkfifo ((host + "/pipe").c_str (), 0600), 0);
    writeFile ("C:\\loop\\sub\\noise", noise (250'000));
    // In the second round the volumes of the first lie in the directory to be packed and must be
    // left out. Only a.txt and noise remain.
    for (int i = 0; i < 2; ++i)
        ASSERT_TRUE (CuArc::PackDirectory ("C:\\loop\\a", "C:\\loop", {}, {.volumeSize = 1})) << messages ();
    EXPECT_EQ (CuArc::ReadDirectoryFile ("C:\\loop\\a")->size (), 2u);
}

TEST (Archive, refusals)
{
    writeFile ("C:\\refused\\in\\a.txt", "a");
    // The pattern excludes everything, and an archive without files is refused.
    EXPECT_FALSE (CuArc::PackDirectory ("C:\\refused\\a", "C:\\refused\\in", {.excluded = "*"}));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13201);
    // Only wide is switched off here, unlike in SmallFormat, and this combination is refused.
    EXPECT_FALSE (CuArc::PackDirectory ("C:\\refused\\a", "C:\\refused\\in", {}, {.wide = false}));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13245);
    EXPECT_FALSE (platform::fileInfo ({"C:\\refused\\a.QVK"}));
    writeFile ("C:\\refused\\b.txt", "b");
    CuArcEntries sameName {{.source = "C:\\refused\\in\\a.txt", .name = "x"},
                           {.source = "C:\\refused\\b.txt", .name = "x"}};
    EXPECT_FALSE (CuArc::Create ("C:\\refused\\a", sameName));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13223);
    CuArcEntries itself {{.source = "C:\\refused\\b.txt", .name = "b.txt"}};
    // The same file in other capitals is both source and archive. It has to be noticed before
    // anything is written, or the content would be lost.
    EXPECT_FALSE (CuArc::Create ("C:\\REFUSED\\B.txt", itself));
    EXPECT_EQ (platform::readFile ({"C:\\refused\\b.txt"}), "b");
    writeFile ("C:\\refused\\in\\b.txt", noise (200'000));
    // The first volume would already have the name that the second one needs.
    EXPECT_FALSE (CuArc::PackDirectory ("C:\\refused\\a.001", "C:\\refused\\in", {}, {.volumeSize = 1}));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13225);

    messages ();
    {
        const FileSizeLimit limit (10);
        EXPECT_FALSE (CuArc::PackDirectory ("C:\\refused\\full", "C:\\refused\\in"));
    }
    const std::string told = messages ();
    // If the name were missing, both searches below would return npos and agree, so its presence
    // is checked first. Equal positions from both ends then mean that it is told just once.
    EXPECT_NE (told.find ("full"), told.npos);
    EXPECT_EQ (told.find ("full"), told.rfind ("full")) << told;

    ASSERT_TRUE (CuArc::PackDirectory ("C:\\refused\\a", "C:\\refused\\in", {}, {.notUnpackable = true}));
    EXPECT_FALSE (CuArc::Extract ("C:\\refused\\a", "C:\\refused\\out"));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13215);
    EXPECT_FALSE (CuArc::ReadDirectoryFile ("C:\\refused\\a"));
    // Passing false lifts the refusal, so the directory of such an archive can still be listed.
    EXPECT_TRUE (CuArc::ReadDirectoryFile ("C:\\refused\\a", false));

    ASSERT_TRUE (CuArc::PackDirectory ("C:\\refused\\small", "C:\\refused\\in", {}, SmallFormat));
    EXPECT_FALSE (CuArc::ReadDirectoryFile ("C:\\refused\\small"));
    EXPECT_EQ (CuThreadContext::Get ().messageId, 13246);
}
