/*
 * Checks reading and writing of text files in five encodings, of plain bytes, of replacements and
 * of checksums. The fixture puts exact bytes into a folder of the host, lets the classes work on
 * it through its Windows path, and compares the bytes or lines that result. Text is held in code
 * page 1252, with \x8F and four hex digits for each UTF-16 unit that the page lacks. Other tests
 * limit the size of files or let system calls fail, to see that errors are reported and old
 * content survives.
 */
#include "files/CuFile.h"

#include "HostFolder.h"
#include "failingRead.h"
#include "fileSizeLimit.h"
#include "files/CuFileB.h"
#include "files/CuFileChecksum.h"
#include "files/CuFileIn.h"
#include "files/CuFileOut.h"
#include "files/CuReplaceFile.h"

#include "base/CuCrc.h"

#include <map>
#include <memory>
#include <vector>

using namespace std::string_literals;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{
class TextFiles : public HostFolder
{
protected:
    // The lines of a file with these bytes, and what was reported.
    std::string linesOf (const std::string& bytes, bool lenient = false)
    {
        put ("in.txt", bytes);
        CuFileIn file;
        file.SetLenient (lenient);
        std::string lines;
        if (file.Open (path + "in.txt"))
            while (file.ReadLine ())
                lines += file.Line () + '|';
        encoding = file.Encoding ();
        // A failure and a report belong together: HasFailed must be true exactly when there are
        // messages. The assignment keeps their text, so failure and encoding describe the latest
        // call of linesOf.
        EXPECT_EQ (file.HasFailed (), !(failure = messages ()).empty ()) << failure;
        return lines;
    }

    std::string failure;
    CuTextEncoding encoding {};
};

// Longer than 64 KiB, so that a line cannot fit into one block of that size.
const std::string longLine (70'000, 'x');
}

TEST_F (TextFiles, linesAreReadFromEveryEncoding)
{
    using enum CuTextEncoding;
    // CR LF, LF and a lone CR each end one line, and a last line without an end counts too. Tabs
    // are filled up to multiples of three columns: "\tx" gets three blanks, "ab\tc" only one.
    // Blanks and tabs at the end of a line are dropped, as is a 0 byte at the end of the file.
    struct Case
    {
        std::string bytes, lines;
        CuTextEncoding encoding;
    };
    // Without a mark the encoding follows from the content. Bytes 0x94 and 0xE1 are "ö" and "ß" in
    // OEM but a quotation mark and "á" in code page 1252, so the letters around them decide.
    // U+0141 is kept as \x8F0141 and U+1F600 as two such units. These two letters take two
    // columns, so the tab behind them adds one blank.
    for (const Case& test :
         std::initializer_list<Case> {{"a\r\nb\rc", "a|b|c|", Ansi},
                                      {"a\n\n\nb\n", "a|||b|", Ansi},
                                      {"\tx\nab\tc  \t\n", "   x|ab c|", Ansi},
                                      {longLine + "\n" + longLine, longLine + '|' + longLine + '|', Ansi},
                                      {longLine + "\r\n" + "b", longLine + "|b|", Ansi},
                                      {"a\0"s, "a|", Ansi},
                                      {"", "", Ansi},
                                      {"Gr\xF6\xDF"
                                       "e \x84"
                                       "A\x93\n",
                                       "Größe \x84"
                                       "A\x93|",
                                       Ansi}, // quotation marks, no OEM letters
                                      {"Gr\x94\xE1"
                                       "e\n",
                                       "Größe|", Oem},
                                      {"Stra\xE1"
                                       "e, \x8E"
                                       "rger, \x84hnlich\n",
                                       "Straße, Ärger, ähnlich|", Oem},
                                      {"\x84hnlich\n", "ähnlich|", Oem}, // no quotation mark, which would be closed
                                      // Codes of OEM letters, where no such letter stands.
                                      {"\x84"
                                       "Ein\x94, Office\x99, Du\x9A"
                                       "an Ju\xE1rez, p\xF5hi, \x8Eiga\n",
                                       "\x84"
                                       "Ein\x94, Office\x99, Du\x9A"
                                       "an Ju\xE1rez, p\xF5hi, \x8Eiga|",
                                       Ansi},
                                      {"Gr\xC3\xB6\xC3\x9F"
                                       "e \xE2\x82\xAC\n",
                                       "Größe \x80|", Utf8},
                                      {"\xEF\xBB\xBFGr\xC3\xB6\xC3\x9F"
                                       "e\n",
                                       "Größe|", Utf8},
                                      // Letters that code page 1252 lacks; a tab counts each as one column.
                                      {"\xC5\x81\xF0\x9F\x98\x80\ta\n",
                                       "\x8F"
                                       "0141\x8F"
                                       "D83D\x8F"
                                       "DE00 a|",
                                       Utf8},
                                      {"\xFF\xFE\x41\1\t\0"s,
                                       "\x8F"
                                       "0141|",
                                       Utf16Le},
                                      {"\xFF\xFEG\0r\0\xF6\0\r\0\n\0x\0"s, "Grö|x|", Utf16Le},
                                      {"\xFE\xFF\0G\0r\0\xF6\0\r\0\n\0x"s, "Grö|x|", Utf16Be},
                                      // Only the end of a long text tells what its first letter was.
                                      {"\xC3\xA4" + longLine + "\xC3\xA4", "ä" + longLine + "ä|", Utf8},
                                      {"\xC3\xA4" + longLine + "\xE4", "\xC3\xA4" + longLine + "ä|", Ansi}})
    {
        // This call comes first, because it sets the encoding and the failure that are compared
        // next.
        EXPECT_EQ (linesOf (test.bytes), test.lines);
        EXPECT_EQ (encoding, test.encoding) << test.bytes;
        EXPECT_EQ (failure, "");
    }
}

TEST_F (TextFiles, whatCannotBeReadIsAnErrorWithItsPlace)
{
    struct Case
    {
        std::string bytes, reason;
        const char* place;
    };
    // Places are counted in columns of the text, not in bytes. In the third case the tab fills
    // columns 1 to 3, "t" is in column 4 and the incomplete character in column 5. In the last one
    // U+0141 is a single column, which puts the lone surrogate in column 2.
    for (const Case& test : std::initializer_list<Case> {
             {"one\nt\0wo\nthree"s, "The text file contains an invalid 0 byte.", "line 2, column 2"},
             {"\xFF\xFEo\0\n\0t\0\0"s, "The text file ends with an incomplete Unicode character.",
              "line 2, column 2"},
             {"\xEF\xBB\xBFo\n\tt\xC3", "The text file ends with an incomplete Unicode character.",
              "line 2, column 5"},
             {"\xEF\xBB\xBFo\nt\xE4wo\n", "Invalid UTF8 character sequence: ", "line 2, column 2"},
             {"\xFF\xFEo\0\n\0\x41\1\0\xD8w\0"s, "Couldn't convert a text from Unicode", "line 2, column 2"}})
    {
        // Lines before the error are still delivered, so a caller must ask HasFailed after the
        // last line to know whether the text was complete.
        EXPECT_THAT (linesOf (test.bytes), StartsWith ("o")) << test.reason;
        EXPECT_THAT (failure, HasSubstr (test.place));
        EXPECT_THAT (failure, HasSubstr (test.reason.substr (0, 12)));
    }
    // A lenient reader puts one "?" for a character it cannot represent, also for one that takes
    // two UTF-16 units, and goes on without a failure.
    EXPECT_EQ (linesOf ("o\nt\xE2\x86\x92w\xF0\x9F\x98\x80o\n", true), "o|t?w?o|");
    EXPECT_EQ (linesOf ("\xFF\xFEo\0\x3D\xD8\x00\xDEx\0"s, true), "o?x|");
    EXPECT_EQ (linesOf ("\xEF\xBB\xBF"
                        "f\xFCr\n",
                        true),
               "f?r|"); // of a program that did not look at the mark

    EXPECT_EQ (linesOf ("\xFF\xFE\0\0o\0\0\0"s), "");
    EXPECT_THAT (failure, HasSubstr ("UTF-32"));
    EXPECT_FALSE (CuFile::ReadAllLines (path + "none.txt"));
    EXPECT_THAT (messages (), StartsWith ("Couldn't open the input file \"" + path + "none.txt\": "));
}

TEST_F (TextFiles, everyEncodingIsWrittenAndContinued)
{
    using enum CuTextEncoding;
    struct Case
    {
        CuTextEncoding encoding;
        std::string bytes;
    };
    // The encoding given here counts only for a file that does not exist yet or is empty of hints.
    // One that has a mark or telling letters keeps its own.
    const auto append = [&] (std::string_view text, CuTextEncoding encoding)
    {
        CuFileOut file;
        EXPECT_TRUE (file.Open (path + "out.txt", true, encoding));
        file.Pending ().Assign (text);
        EXPECT_TRUE (file.Flush () && file.Close ()) << messages ();
    };
    // The bytes show both steps: each "\n" becomes CR LF in a new file, and a mark is written once
    // at the start, not again by the second append.
    for (const Case& test : {Case {Ansi, "\xFC\r\n\xDF\r\n"}, Case {Oem, "\x81\r\n\xE1\r\n"},
                             Case {Utf8, "\xEF\xBB\xBF\xC3\xBC\r\n\xC3\x9F\r\n"},
                             Case {Utf16Le, "\xFF\xFE\xFC\0\r\0\n\0\xDF\0\r\0\n\0"s},
                             Case {Utf16Be, "\xFE\xFF\0\xFC\0\r\0\n\0\xDF\0\r\0\n"s}})
    {
        std::filesystem::remove (host / "out.txt");
        append ("ü\n", test.encoding);
        append ("ß\n", Ansi); // it keeps its own
        EXPECT_EQ (get ("out.txt"), test.bytes);
        EXPECT_EQ (CuFile::ReadAllLines (path + "out.txt"), "ü\nß\n");

        // Names of files may hold more than letters, and are found again by what is written.
        const std::string names = "\x8F"
                                  "0141\x8F"
                                  "003A\x8F"
                                  "DCE4\n";
        std::filesystem::remove (host / "out.txt");
        // The escapes stand for a letter outside code page 1252, a colon and a lone half of a
        // surrogate pair. Each must come back as the same five characters, whatever the encoding
        // of the file.
        append (names, test.encoding);
        EXPECT_EQ (CuFile::ReadAllLines (path + "out.txt"), names);
    }

    // A file that other programs wrote reads as before.
    for (const std::string& rest : {std::string (), longLine + '\n'})
    {
        // There is no mark, so UTF-8 has to be recognised by the first letter and the line end LF
        // by the lines present. The second round puts a long line behind them, which keeps that
        // letter far from the end where the new text goes.
        put ("out.txt", "\xC3\xA4\n" + rest);
        append ("ö\n", Ansi);
        EXPECT_EQ (CuFile::ReadAllLines (path + "out.txt"), "ä\n" + rest + "ö\n");
        EXPECT_EQ (get ("out.txt"), "\xC3\xA4\n" + rest + "\xC3\xB6\n");

        // What takes its place has letters of the same kind.
        put ("out.txt", "\xC3\xA4\r\n" + rest);
        // The old content gives the new one both its encoding and its CR LF, although the old text
        // itself is gone afterwards.
        EXPECT_TRUE (CuFile::ReplaceText (path + "out.txt", "ö\n"));
        EXPECT_EQ (get ("out.txt"), "\xC3\xB6\r\n");
        // The order matters: "beside.txt" takes its form from "out.txt", which must still be
        // unchanged then. In the second round "out.txt" is overwritten and is its own model.
        for (const std::string name : {"beside.txt", "out.txt"})
        {
            CuFileOut file;
            if (name != "out.txt")
                file.SetReplaced (path + "out.txt");
            EXPECT_TRUE (file.Open (path + name));
            file.Pending ().Assign ("ß\n");
            EXPECT_TRUE (file.Flush () && file.Close ());
            EXPECT_EQ (get (name), "\xC3\x9F\r\n");
        }
    }
    // The only line end lies 70'000 bytes behind the start, and is still found: the appended line
    // and the replacing text end with LF alone.
    put ("out.txt", longLine + '\n');
    append ("a\n", Ansi);
    EXPECT_EQ (get ("out.txt"), longLine + "\na\n");
    EXPECT_TRUE (CuFile::ReplaceText (path + "out.txt", "b\n"));
    EXPECT_EQ (get ("out.txt"), "b\n");
    // The lengths run across 4096, so a block of that size counted from the end begins at
    // different places around the first line end. With 4093 letters and their CR LF it has one
    // byte left, the LF without its CR.
    for (std::size_t length = 4090; length < 4100; ++length)
    {
        put ("out.txt", 'x' + longLine + "\r\n" + std::string (length, 'a') + "\r\n");
        append ("b\n", Ansi);
        EXPECT_TRUE (get ("out.txt").ends_with ("b\r\n")) << length;
    }

    CuFileOut file;
    // An unknown encoding is refused without leaving an empty file behind.
    EXPECT_FALSE (file.Open (path + "new.txt", false, static_cast<CuTextEncoding> (6)));
    EXPECT_EQ (messages (), "The specified encoding 6 is invalid.");
    EXPECT_FALSE (has ("new.txt"));
}

TEST_F (TextFiles, writersOfOneLogLoseNoLine)
{
    constexpr int writers = 4, lines = 2000;
    const auto writeLines = [&] (int writer)
    {
        CuFileOut file;
        file.SetSharedLog (true);
        for (int i = 0; i < lines; ++i)
        {
            // Opening again for every tenth line makes the processes meet at the start of the file
            // too, where the mark may be written only once.
            if (i % 10 == 0 && !file.Open (path + "log.txt", true, CuTextEncoding::Utf8))
                return false;
            file.Pending ().Assign (std::to_string (writer) + " schreibt Größe " + std::to_string (i) + "\n");
            if (!file.Flush ())
                return false;
        }
        return true;
    };
    {
        std::vector<std::unique_ptr<OtherProcess>> others;
        // The numbers begin with 1 because this process is writer 0 itself. All of them have one
        // digit, which the check of the lines relies on.
        for (int writer = 1; writer < writers; ++writer)
            others.push_back (std::make_unique<OtherProcess> ([&] { return writeLines (writer); }));
        EXPECT_TRUE (writeLines (0)) << messages ();
        for (const auto& other : others)
            EXPECT_TRUE (other->succeeds ());
    }
    // Holds for each writer the number that its next line must have, beginning with 0. Lines of
    // different writers may mix, but those of one must keep their order.
    std::map<char, int> next;
    CuFileIn file;
    ASSERT_TRUE (file.Open (path + "log.txt"));
    while (file.ReadLine ())
        EXPECT_EQ (file.Line ().substr (1), " schreibt Größe " + std::to_string (next[file.Line ()[0]]++));
    EXPECT_FALSE (file.HasFailed ()) << messages ();
    // Equal counts show that no line was lost at the end, which the comparison line by line would
    // not notice.
    EXPECT_EQ (next, (std::map<char, int> {{'0', lines}, {'1', lines}, {'2', lines}, {'3', lines}}));
}

TEST_F (TextFiles, bytesAreReadAndWrittenInExactAmounts)
{
    CuFileB file;
    ASSERT_TRUE (file.Open (path + "new\\directory\\file.bin", CuFileBOpenArgs::Create));
    EXPECT_TRUE (file.Write ("0123456789") && file.Seek (6));
    // Four bytes are left behind position 6, far fewer than the 2^40 asked for.
    EXPECT_FALSE (file.ReadAlloc (std::uint64_t {1} << 40)); // takes no more memory than there is data
    EXPECT_THAT (messages (), HasSubstr ("Unexpected end of file"));
    char byte = 0;
    EXPECT_FALSE (file.Read (&byte, 0));
    EXPECT_FALSE (file.Write ("x")) << "a failure stays";
    EXPECT_TRUE (file.Close ());
    EXPECT_TRUE (file.Open (path + "new\\directory\\file.bin", CuFileBOpenArgs::Append) && file.Write ("!"));
    // The "x" is there although its Write returned false: a failure that stays decides the answer,
    // but does not hold the bytes back. Opening the file anew begins without the failure.
    EXPECT_EQ (get ("new/directory/file.bin"), "0123456789x!");
    messages ();

    // So many attempts, as long as it is this error.
    EXPECT_FALSE (file.Open ({.name = path + "none", .retries = 3, .pause = 100'000, .retryError = 32}));
    EXPECT_THAT (messages (), HasSubstr ("none"));
}

TEST_F (TextFiles, aFullDiskIsToldWithTheNameThatTheUserKnows)
{
    put ("old", "old");
    {
        CuFileReplacement file;
        ASSERT_TRUE (file.Open (path + "old"));
        // The limit is set only after opening, so that it is the writing that fails. The message
        // must name "old", not the file that was to take its place, and without Complete the old
        // content remains.
        const FileSizeLimit limit (10);
        EXPECT_FALSE (file.Write (longLine));
    }
    EXPECT_THAT (messages (), HasSubstr ('"' + path + "old\""));
    EXPECT_EQ (get ("old"), "old");
    {
        const FileSizeLimit limit (10);
        EXPECT_FALSE (CuFile::ReplaceContent (path + "fresh", longLine, platform::Flush::Never));
    }
    EXPECT_TRUE (CuFile::IsMissing (path + "fresh"));
    for (const bool isLog : {false, true}) // half a line would be glued to the next one
    {
        CuFileOut file;
        file.SetSharedLog (isLog);
        ASSERT_TRUE (file.Open (path + "old", true));
        file.Pending ().Append (longLine);
        const FileSizeLimit limit (10);
        EXPECT_FALSE (file.Flush ());
        // A limit of 10 leaves room for a few letters behind the three of "old". What was written
        // of the line before the failure must therefore be taken away again.
        EXPECT_EQ (get ("old"), "old");
    }
}

// As on network drives.
TEST_F (TextFiles, aFullDiskIsToldWhereItIsNoticedAtTheEnd)
{
    const auto write = [&]
    {
        CuFileB file;
        EXPECT_TRUE (file.Open (path + "a", CuFileBOpenArgs::Create) && file.Write ("x"));
        EXPECT_FALSE (file.Close ());
        EXPECT_THAT (messages (), HasSubstr (path + "a"));
        CuFileReplacement fresh;
        EXPECT_TRUE (fresh.Open (path + "b") && fresh.File ().Write ("x"));
        EXPECT_FALSE (fresh.Complete ());
    };
    // Every write succeeds here, and the lack of space shows only in the result of closing. Close
    // and Complete must pass it on, or the loss would go unnoticed.
    withFailingCall (SYS_close, ENOSPC, write);
}

// Whoever writes such a text back would lose the rest.
TEST_F (TextFiles, aDiskThatCannotBeReadDoesNotEndAText)
{
    // 65532 + 4 bytes fill exactly 64 KiB, and the block ends within a line. If the failed read of
    // the remaining seven bytes were taken for the end, "ab" would look like a complete last line.
    const std::string firstBlock = std::string (65532, 'x') + "\r\nab", rest = "cdefg\r\n";
    put ("a", firstBlock + rest);
    const auto read = [&]
    {
        EXPECT_FALSE (CuFile::ReadAllLines (path + "a"));
        EXPECT_THAT (messages (), HasSubstr ("a\""));
    };
    withFailingRead (rest.size (), read);
}

TEST_F (TextFiles, checksumsOfFiles)
{
    put ("a", "Line  \r\nTwo\n");
    put ("empty");
    std::uint64_t size = 0;
    EXPECT_EQ (CuFileChecksum (path + "a", 5, &size), CuCrc64 (5, "Line  \r\nTwo\n"));
    EXPECT_EQ (size, 12u);
    EXPECT_EQ (CuFileCrc32 (path + "a"), CuCrc32 (0, "Line  \r\nTwo\n"));
    // With a limit the size goes into the sum first, as eight little-endian bytes (12 is \x0C),
    // followed by the first four bytes. Files that begin alike but differ in length so get
    // different sums.
    EXPECT_EQ (CuFileCrc32 (path + "a", {.limit = 4}), CuCrc32 (CuCrc32 (0, "\x0C\0\0\0\0\0\0\0"s), "Line"));
    EXPECT_EQ (CuFileCrc32 (path + "a", {.isOldForm = true, .ignoreCase = true, .ignoreWhiteSpace = true}),
               CuCrc32NoCase (0, "LineTwo"));
    // As text the blanks at the end of a line are dropped, CR LF becomes LF, and the sum is made
    // of wide characters. An empty file gives back the start value.
    EXPECT_EQ (CuFileCrc32 (path + "a", {.asText = true}), CuCrc32Wide (0, "Line\nTwo\n"));
    EXPECT_EQ (CuFileCrc32 (path + "empty", {.asText = true}, 7), 7u);

    std::ifstream version ("/proc/version"); // which does not know its size
    EXPECT_EQ (CuFileChecksum ("Z:\\proc\\version", 5),
               CuCrc64 (5, std::string (std::istreambuf_iterator<char> (version), {})));
}
