/*
 * Checks that CwCfgFile reads, changes and writes configuration text without losing or misreading
 * anything. Text enters through OpenText, OpenLines or OpenFile under the rules set in flags, is
 * changed through the setters, and leaves through GetText, GetLines or a file. Many tests feed the
 * output back in, since whatever is written must be readable again. A refused text leaves the
 * object empty, and a refused save leaves the old file untouched.
 */
#include "settings/CwCfgFile.h"

#include "fileSizeLimit.h"
#include "files/CuFileOut.h"
#include "messages.h"
#include "platform/files/files.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace
{
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Optional;
using namespace std::string_literals;

const char* const path = "C:\\test.cfg";

// Comments, order, escapes, raw and versioned sections and texts in two languages: all of it survives.
TEST (CfgFile, writesWhatItRead)
{
    // The text is already in the layout that GetText produces, so it has to come back byte for
    // byte. The lines "// DE:" and "// EN:" list the letters that follow & in their block:
    // "&Öffnen" and "&ausgeben" give AÖ, "&Open" and "&Print" give OP. The blank in "x= =1=" keeps
    // the line from being read as a list item, which is what == marks. In Versions, "a\|b" is one
    // version whose name contains the separator.
    const std::string text = "[MessageText\n"
                             "\n"
                             "// SCStart Wizard\n"
                             "// DE: AÖ\n"
                             "// EN: OP\n"
                             "MSG_DE (Open,    \"&Öffnen\")\n"
                             "MSG_EN (Open,    \"&Open \\\"a\\\\b\\\"\\t\") SI_SC_OPT SI_CONTROL\n"
                             "\n"
                             "MSG_DE (Print_1, \"Seite &ausgeben\")\n"
                             "MSG_EN (Print_1, \"&Print\")\n"
                             "\n"
                             "// SCEnd\n"
                             "\n"
                             "MSG_DE (Long,    \"Zeile 1\\n\"\n"
                             "                 \"Ein Text, der so lang ist, dass er nicht auf eine einzige Zeile der "
                             "Datei passt, sondern auf \"\n"
                             "                 \"mehrere\")\n"
                             "MSG_EN (Long,    \"!?!\")\n"
                             "\n"
                             "MSG_DE (Later,   \"noch ohne Übersetzung\")\n"
                             "\n"
                             "]\n"
                             "\n"
                             "[Info]\n"
                             "Versions=a\\|b|C\n"
                             "Version=C\n"
                             "\n"
                             "; about S\n"
                             ";; more\n"
                             "[S]\n"
                             "; an entry\n"
                             "x= =1=\n"
                             "#n=1\n"
                             "#n=2\n"
                             "{12345678-1234-1234-1234-123456789012}|p=1\n"
                             "; an item\n"
                             "a==b\n"
                             "\n"
                             "[Raw@]\n"
                             "a=b\n"
                             "\n"
                             "[S@a|b]\n"
                             "x=2\n"
                             "\n"
                             "[Raw@@C]\n"
                             "c==d\n";
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText (text)) << takeMessages ();
    EXPECT_EQ (file.GetText (), text);
    // The doubled equals sign of "a==b" stands for a single one in a normal section.
    EXPECT_THAT (file.ListItems ("S"), ElementsAre ("a=b"));
    // Version C selects [Raw@@C] over [Raw@], and lines of a raw section keep their == as written.
    EXPECT_THAT (file.ListItems ("Raw"), ElementsAre ("c==d"));
    EXPECT_EQ (file.GetValue ("S", "x"), "=1=");
    EXPECT_THAT (file.SectionNames (), ElementsAre ("Raw", "Info", "S"));

    CwCfgFile other;
    ASSERT_TRUE (other.OpenLines (file.GetLines ()));
    EXPECT_EQ (other.GetText (), text);
    EXPECT_EQ (other.Checksum (false), file.Checksum (false));
    other.SetValue ("S", "x", "2");
    EXPECT_NE (other.Checksum (true), file.Checksum (true));
    // The section named here is left out of the sum: x in S now differs between the two files, yet
    // the sums agree. Its case does not matter.
    EXPECT_EQ (other.Checksum (true, "s"), file.Checksum (true, "S"));
    other.CopyFrom (file, false);
    // Clearing the source after the copy shows that the copy keeps its own content.
    file.Clear ();
    EXPECT_EQ (other.GetText (), text);
    EXPECT_EQ (file.GetText (), "");
}

// Whatever a file says: once it has been read and written, it stays the same.
TEST (CfgFile, randomFilesReadBackTheSame)
{
    // Pieces of syntax rather than single letters, so that random texts often come close to valid
    // files; the line end is there three times to make it more likely.
    const std::string pieces[] = {"[",
                                  "]",
                                  "@",
                                  "=",
                                  "==",
                                  "|",
                                  ";",
                                  "#",
                                  " ",
                                  "\t",
                                  "\n",
                                  "\n",
                                  "\n",
                                  "\r",
                                  "a",
                                  "B",
                                  "\"",
                                  "\\",
                                  "\xFE",
                                  "[S]\n",
                                  "[S@]\n",
                                  "[T@v]\n",
                                  "[R@@w]\n",
                                  "x=1\n",
                                  "y= =\n",
                                  "; c\n",
                                  "a==b\n",
                                  "[Info]\nVersions=v|w\nVersion=w\n",
                                  "[MessageText\n",
                                  "MSG_DE (A, \"&b\\n\")",
                                  "MSG_EN (A, \"\\x00\\q\")",
                                  "// SCStart\n",
                                  "// SCEnd\n",
                                  "{12345678-1234-1234-1234-123456789012}"};
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random (1);
    int read = 0;
    for (int i = 0; i < 100'000; ++i)
    {
        // Every fourth text starts inside [MessageText and gets its closing bracket below, because
        // a random text would seldom hold a complete block.
        std::string text = i % 4 ? "" : "[MessageText\n";
        for (std::size_t count = random () % 20; count > 0; --count)
            text += pieces[random () % std::size (pieces)];
        CwCfgFile file;
        // About one file in three gets random flags from 0 to 255; the others are read under the
        // default rules.
        file.flags = random () % 3 ? 0 : random () % 256;
        const bool ok = file.OpenText (i % 4 ? text : text + "\n]\n[S]");
        // A refusal is a normal outcome here. Clearing its message keeps it out of the output of
        // the assertion below.
        CuMsgSink::ClearError ();
        if (!ok)
            continue;
        ++read;
        const std::string written = file.GetText ();
        // The flags are still those of the first reading, as the output need only be readable
        // under the same rules. What was read first may differ from "written" in layout; from then
        // on nothing may change.
        ASSERT_TRUE (file.OpenText (written)) << text << "\n---" << written << file.flags << takeMessages ();
        ASSERT_EQ (file.GetText (), written) << text;
    }
    // Keeps the test from passing on refusals alone: more than a tenth of the texts must have been
    // read.
    EXPECT_GT (read, 10'000);
}

TEST (CfgFile, refusesWhatItWouldMisread)
{
    // Each text breaks one rule, and "message" is a part of the complaint expected for it. Names
    // are compared without regard to case, so X repeats x and [s@V] repeats [S@v]. Line numbers
    // count from 1.
    const struct
    {
        std::string text, message;
        unsigned flags = 0;
    } cases[] = {
        {"[S\nx=1", "Invalid section in line 1"},
        {"[A@b@c]", "more than one @ character"},
        {"\nx=1", "line 2 defines an entry or a list item outside"},
        {"[S]\n=1", "Missing entry name in line 2"},
        {"[S]\na==b=c", "line 2 contains a single equals character"},
        {"[S]\na|b=1", "invalid character \"|\""},
        {"[S]\nx=1\nX=2", "Section [S] contains multiple definitions for the entry \"x\""},
        {"[Info]\nVersions=v\nVersion=v\n[S@v]\n[s@V]", "The section [S@v] is defined multiple times"},
        {"[LocalInfo]", "The unversioned section [LocalInfo] must be versioned."},
        {"[Info@v]", "The versioned section [Info@v] can not be versioned."},
        {"[S@v]", "no entry \"Info\\Versions\""},
        {"[Info]\nVersions=v", "no entry \"Info\\Version\""},
        {"[Info]\nVersions=v\nVersion=w", "Invalid default version \"w\"."},
        {"[Info]\nVersions=v||w\nVersion=w", "may not contain empty strings"},
        {"[Info]\nVersions=v\nVersion=v\n[S@w]", "unknown version \"w\""},
        {"[MessageText\n\nMSG_DE (A, \"x\")", "Missing end of pseudo section \"[MessageText\"."},
        {"[MessageText\nMSG_DE (A, \"x\")\nMSG_DE (a, \"x\")", "The id \"a\" is already in use."},
        {"[MessageText\nMSG_DE (A, \"x\")\nMSG_EN (B, \"x\")", "has to follow directly"},
        {"[MessageText\n\nMSG_DE A", "Error in line 3:"},
        {"[MessageText\nMSG_DE (1", "Expecting the text id."},
        {"[MessageText\nMSG_DE (A \"x\"", "Expecting a , after"},
        {"[MessageText\nMSG_DE (A, x", "Expecting a \" at the beginning"},
        {"[MessageText\nMSG_DE (A, \"x", "Missing \" at the end"},
        {"[MessageText\nMSG_DE (A, \"x\" y)", "unknown additional text: \"y)\""},
        {"[MessageText\nMSG_DE (A, \"x\"\n", "Expecting ) after the text."},
        {"[MessageText\nMSG_DE (A, \"\\xg0\")", "Unknown hexcode \"\\xg0\"."},
        {"[MessageText\nMSG_DE (A, \"x\") SI_NO", "Unknown qualifier \"SI_NO\""},
        {"[MessageText\n// SCStart\n// SCStart", "Nested shortcut block."},
        {"[MessageText\n// SCEnd", "End of shortcut block without beginning."},
        {"[MessageText\n// DE: A", "outside of shortcut block"},
        {"[MessageText\nx", "unknown additional text"},
    };
    // One object serves all cases, so anything left by a refused text would show up in the next
    // one.
    CwCfgFile file;
    for (const auto& [text, message, flags] : cases)
    {
        file.flags = flags;
        EXPECT_FALSE (file.OpenText (text)) << text;
        const std::string messages = takeMessages ();
        EXPECT_THAT (messages, HasSubstr (message));
        EXPECT_THAT (messages, testing::StartsWith ("Error parsing the configuration data:"));
        EXPECT_EQ (file.GetText (), "");
    }
}

TEST (CfgFile, readsWhatItsOwnerAllows)
{
    CwCfgFile file;
    file.flags = CwCfgFile::Lenient | CwCfgFile::EqualEntries;
    // The entry before the first section, the second x and the second [S] would each be refused
    // without these flags. The first x of the first [S] gives the value.
    EXPECT_TRUE (file.OpenText ("x=1\n[S]\nx=2\nx=3\n[S]\ny=1"));
    EXPECT_EQ (file.GetValue ("S", "x"), "2");
    // Removes only the first [S]; the second stays with its y. The x=1 outside of any section does
    // not appear in the text.
    file.RemoveSection ("s");
    EXPECT_EQ (file.GetText (), "\n[S]\ny=1\n");

    // With NoVersions "a@b" is simply a name, while "R@" still marks a raw section. Raw lines keep
    // their blanks and blank lines, where a normal section trims " x " to "x".
    file.flags = CwCfgFile::KeepRawLines | CwCfgFile::NoVersions;
    EXPECT_TRUE (file.OpenText ("[a@b]\n x \n[R@]\n x \n\n y"));
    EXPECT_THAT (file.ListItems ("a@b"), ElementsAre ("x"));
    EXPECT_THAT (file.ListItems ("R"), ElementsAre (" x ", "", " y"));

    // These flags admit a Version without Versions. R@ then holds an ordinary entry and is still
    // written with its @.
    file.flags = CwCfgFile::NoRawSections | CwCfgFile::NoVersionChecks;
    EXPECT_TRUE (file.OpenText ("[Info]\nVersion=1.0\n[R@]\na=1"));
    EXPECT_EQ (file.GetText (), "\n[Info]\nVersion=1.0\n\n[R@]\na=1\n");

    // In this mode a line is an entry only if it has a name and a single equals sign. "plain",
    // "x==2" and "=3" are list items and are written back unchanged, == included.
    file.flags = CwCfgFile::ItemMode;
    EXPECT_TRUE (file.OpenText ("[S]\nplain\n; c\nX = 1\nx==2\n=3"));
    EXPECT_THAT (file.EntryNames ("S"), ElementsAre ("X"));
    EXPECT_EQ (file.GetValue ("S", "x"), "1");
    EXPECT_EQ (file.GetEntryComment ("S", "x"), "; c\n");
    // Here the new line takes the caller's spelling and drops the blanks, so "X = 1" becomes
    // "x=4"; the comment above it stays.
    file.SetValue ("S", "x", "4");
    file.SetValue ("S", "y", "5");
    EXPECT_EQ (file.GetText (), "\n[S]\nplain\n; c\nx=4\nx==2\n=3\ny=5\n");
}

TEST (CfgFile, versionsTakeTheRestFromTheGeneralSections)
{
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText ("[Info]\nVersions=alpha|beta\nVersion=alpha\n[D]\nx=0\n[E]\nx=1\n[D@beta]\nx=2"));
    // The version in use is alpha, so [D@beta] does not apply and D comes from the general
    // section.
    EXPECT_EQ (file.GetValue ("D", "x"), "0");
    // A section that does not exist yet is created for the version in use.
    file.SetValue ("New", "x", "3");
    EXPECT_THAT (file.GetText (), HasSubstr ("[New@alpha]"));
    // Takes effect without reading the text again: general sections such as E disappear, and only
    // New, which belongs to alpha, is left.
    file.flags = CwCfgFile::SelectedOnly;
    EXPECT_FALSE (file.HasSection ("E"));
    EXPECT_THAT (file.SectionNames (), ElementsAre ("New"));
}

TEST (CfgFile, textsFollowTheLanguage)
{
    CwCfgFile file;
    // "[*t*]" refers to the text with the id T, in any case of letters. Adjacent literals are
    // joined, so "nur" and " deutsch" make one text. Entries ending in .DE hold the German value.
    ASSERT_TRUE (
        file.OpenText ("[MessageText\nMSG_DE (T, \"Größe\")\nMSG_EN (T, \"Size\")\nMSG_DE (U, \"nur\" \" deutsch\")\n"
                       "MSG_EN (U, \"!?!\")\n]\n[S]\nT=[*t*]\nU=[*U*]\nT.DE=[*T*]\nV=[*V*]\nW=w\nW.DE=dw"))
        << takeMessages ();
    EXPECT_EQ (file.GetValue ("S", "T"), "Size");
    EXPECT_EQ (file.GetValueLang (CuGerman, "S", "T"), "Größe");
    // "!?!" stands for a text without a translation, so the German one is used instead.
    EXPECT_EQ (file.GetValue ("S", "U"), "nur deutsch");
    // No text has the id V, so the reference itself comes back.
    EXPECT_EQ (file.GetValue ("S", "V"), "[*V*]");
    EXPECT_EQ (file.GetValueLang (CuGerman, "S", "W") + file.GetValueLang (CuEnglish, "S", "W"), "dww");
    // Where an entry refers to a text, setting it changes the text in that language and leaves the
    // reference in place, as FindEntry shows. W holds a plain value, which is replaced directly.
    file.SetValue ("S", "T.DE", "Länge");
    file.SetValue ("S", "T", "Length");
    file.SetValue ("S", "W", "x");
    EXPECT_EQ (file.FindEntry ("S", "T"), "[*t*]");
    EXPECT_EQ (file.GetValueLang (CuGerman, "S", "T") + file.GetValue ("S", "T") + file.GetValue ("S", "W"),
               "LängeLengthx");
}

TEST (CfgFile, checksWhatMustBeThere)
{
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText ("[S]\nyes=y\none=1\nempty=\n[L]\nx"));
    bool value = false;
    // The fourth argument is the value to take when the entry is missing or empty. Other values
    // than Y and N are an error even then, and a true fifth argument makes a missing entry an
    // error as well.
    EXPECT_TRUE (file.GetBool ("S", "yes", value, false) && value);
    EXPECT_TRUE (file.GetBool ("S", "empty", value, true) && value);
    EXPECT_TRUE (file.GetBool ("S", "none", value, false) && !value);
    EXPECT_EQ (takeMessages (), "");
    EXPECT_FALSE (file.GetBool ("S", "one", value, true));
    EXPECT_THAT (takeMessages (), HasSubstr ("following values: \"N\" \"Y\""));
    EXPECT_FALSE (file.GetBool ("S", "none", value, true, true));
    EXPECT_THAT (takeMessages (), HasSubstr ("Missing entry \"none\" in section [S]"));
    EXPECT_FALSE (file.GetEntryChecked ("S", "empty"));
    EXPECT_THAT (takeMessages (), HasSubstr ("may not be empty"));
    // The second argument demands entries and the third list items: S has entries, L has only an
    // item, so L fails the check for entries below.
    EXPECT_TRUE (file.GetSectionChecked ("S", true, false) && file.GetSectionChecked ("L", false, true));
    EXPECT_FALSE (file.GetSectionChecked ("L", true, false));
    EXPECT_THAT (takeMessages (), HasSubstr ("does not contain any entries"));
    EXPECT_FALSE (file.GetSectionChecked ("None", false, false));
    EXPECT_THAT (takeMessages (), HasSubstr ("Missing section [None]"));
}

TEST (CfgFile, changesKeepOrderAndComments)
{
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText ("; s\n[S]\n; x\nx=1\ny=2"));
    // Outside of ItemMode an existing name keeps its spelling, so the line becomes "x=3" and not
    // "X=3".
    file.SetValue ("s", "X", "3");
    file.SetInt ("S", "z", -1);
    file.RemoveEntry ("S", "y");
    // The position is an index from 0; -1 and anything beyond the end append. The list grows from
    // c to a c, a b c, a b c d and a b c d e, and finally D goes in front.
    for (const auto& [position, text] : {std::pair (-1, "c"), {0, "a"}, {1, "b"}, {9, "d"}, {-1, "e"}, {0, "D"}})
        file.AddListItem ("S", position, text);
    file.RemoveListItem ("S", "d"); // the first of both
    // Each line of a comment gets "; " in front, whether it came with a semicolon, with other
    // blanks or with neither. An empty comment, as for the section below, removes the old one.
    file.SetEntryComment ("S", "z", "a\n;b\n; c");
    file.SetListItemComment ("S", "a", ";  item ");
    file.SetSectionComment ("S", "");
    file.AddSection ("R@");
    file.SetBool ("T", "t", true);
    // Entries are written before list items, whatever the order in which they were added.
    EXPECT_EQ (file.GetText (), "\n[S]\n; x\nx=3\n; a\n; b\n; c\nz=-1\n; item\na\nb\nc\nd\ne\n\n[R@]\n\n[T]\nt=Y\n");
    EXPECT_EQ (file.GetEntryComment ("S", "x"), "; x\n");
    EXPECT_TRUE (file.HasListItem ("S", "A") && !file.HasListItem ("S", "f") && file.HasEntry ("S", "Z"));
}

TEST (CfgFile, savesAllOrNothing)
{
    CwCfgFile file;
    // No file has been named yet, so there is nowhere to write to.
    EXPECT_FALSE (file.WriteFile ());
    EXPECT_THAT (takeMessages (), HasSubstr ("Use OpenFile()"));
    // Needs test.cfg to be missing at this point. By default that is an error; ReadIfThere below
    // accepts it and remembers the name for WriteFile.
    EXPECT_FALSE (file.OpenFile (path));
    EXPECT_THAT (takeMessages (), HasSubstr ("Error reading the configuration file \"C:\\test.cfg\":"));
    ASSERT_TRUE (file.OpenFile (path, CwCfgFile::Mode::ReadIfThere));
    file.SetValue ("Größe", "x", "„é“");
    EXPECT_TRUE (file.WriteFile ());
    // Files get CR LF as line ends, while GetText uses LF alone.
    EXPECT_THAT (platform::readFile ({path}), Optional ("\r\n[Größe]\r\nx=„é“\r\n"s));

    const std::string big (100'000, 'x');
    file.SetValue ("Größe", "y", big);
    {
        // The value alone has 100,000 bytes, so the write must break off at the limit, and the
        // earlier file has to be there in full afterwards.
        const FileSizeLimit limit (50'000);
        EXPECT_FALSE (file.WriteFile ());
        EXPECT_THAT (takeMessages (), HasSubstr ("test.cfg"));
    }
    EXPECT_THAT (platform::readFile ({path}), Optional ("\r\n[Größe]\r\nx=„é“\r\n"s));

    CwCfgFile other;
    other.SetValue ("S", "town", "Paranaguá"); // in a text of its own, "á" would be taken for an old "ß"
    EXPECT_TRUE (other.SaveFile ("C:\\c.cfg") && other.OpenFile ("C:\\c.cfg"));
    EXPECT_EQ (other.GetValue ("S", "town"), "Paranaguá");
    // Written as it is, this value would add a second entry "port" to the section, so the save is
    // refused. The file from the save before can still be opened.
    other.SetValue ("S", "town", "x\nport=1");
    EXPECT_FALSE (other.WriteFile ());
    EXPECT_THAT (takeMessages (), HasSubstr ("The entry \"town\" of section [S] in file \"C:\\c.cfg\""));
    EXPECT_TRUE (other.OpenFile ("C:\\c.cfg"));

    CuFileOut::SetDefaultEncoding (CuTextEncoding::Utf16Be);
    EXPECT_TRUE (file.SaveFile ("C:\\dir\\b.cfg", false));
    // The default holds for the whole program, so it is set back right after the one save that
    // needs it.
    CuFileOut::SetDefaultEncoding (CuTextEncoding::Ansi);
    // With false as its second argument SaveFile writes a copy: the object keeps the name it had.
    EXPECT_EQ (file.FileName (), path);
    ASSERT_TRUE (file.OpenFile ("C:\\dir\\b.cfg")) << takeMessages ();
    EXPECT_EQ (file.GetValue ("größe", "x") + file.GetValue ("größe", "y"), "„é“" + big);
}

TEST (CfgFile, writesNothingThatItCouldNotRead)
{
    // Applies the change to a fresh file and tries to save it; the result is empty on success and
    // holds the messages otherwise.
    const auto save = [] (auto change)
    {
        CwCfgFile file;
        change (file);
        return file.SaveFile (path) ? "" : takeMessages ();
    };
    // Looks risky but can be written: a name that starts like a comment, and an item with an
    // equals sign and brackets that do not begin the line.
    EXPECT_EQ (save ([] (CwCfgFile& file) { file.SetValue ("S", ";x", "old"), file.AddListItem ("S", -1, "a=[b]"); }),
               "");
    // None of these names would come back: the empty one is refused on reading, the second would
    // end at its equals sign, and "|" is not allowed in a name.
    for (const char* const name : {"", "http://x?y=1", "a|b"})
        EXPECT_THAT (save ([&] (CwCfgFile& file) { file.SetValue ("S", name, "x"); }), HasSubstr ("as one entry"));
    // An item of several lines is judged line by line; the message quotes only the second, which
    // would be read as a section header.
    EXPECT_THAT (save ([] (CwCfgFile& file) { file.AddListItem ("S", -1, "x\n [::1]:80"); }),
                 HasSubstr ("\" [::1]:80\" of section [S]"));
    // The part behind the @ would be taken for a version.
    EXPECT_THAT (save ([] (CwCfgFile& file) { file.SetValue ("ann@example.org", "x", "y"); }),
                 HasSubstr ("The section [ann@example.org] cannot be written"));
    EXPECT_THAT (save ([] (CwCfgFile& file) { file.AddListItem ("A\nB", -1, "x"); }), HasSubstr ("several lines"));

    // Neither the letter of a shortcut nor a comment may make lines of their own, and names that only blanks tell apart
    // would be there twice.
    CwCfgFile file;
    // The letter after & in the first text is a line end, which must not get into the line "//
    // DE:"; only the A of "&Ab" is listed.
    ASSERT_TRUE (
        file.OpenText ("[MessageText\n// SCStart\nMSG_DE (A, \"Name &\\nX\")\nMSG_DE (B, \"&Ab\")\n// SCEnd\n"
                       "]\n[S]\nk=1"));
    // A lone CR also starts a new line in a comment. Without its own semicolon "[T]" would become
    // a section.
    file.SetEntryComment ("S", "k", "first\r[T]");
    file.SetValue (" S", "K ", "2");
    const std::string text = file.GetText ();
    EXPECT_THAT (text, HasSubstr ("// DE: A\n"));
    ASSERT_TRUE (file.OpenText (text)) << takeMessages ();
    EXPECT_EQ (file.GetEntryComment ("S", "k") + file.GetValue ("S", "k"), "; first\n; [T]\n2");
}

TEST (CfgFile, addsFieldsThatSearch)
{
    CwCfgFile file;
    ASSERT_TRUE (file.OpenText ("[Main]\na\nb"));
    // Name, title and column position of each field.
    const CwCfgFile::QuickSearchField fields[] = {{"F1", "First", 0}, {"F2", "Second", 2}};
    // The item "A" is found as "a", and the new items go directly behind it: first the line for
    // the search, then the fields in the order given.
    file.AddQuickSearch ("Main", "q", "A", fields, "List");
    EXPECT_THAT (file.ListItems ("Main"), ElementsAre ("a", "_DataQSLine_q", "F1", "F2", "b"));
    EXPECT_EQ (file.GetValue ("Data|F2", "ColumnPos") + file.GetValue ("Data|F1", "SameRow"), "2First");
    EXPECT_EQ (file.GetValue ("Data|_DataQSLine_q", "Title"), "Quick search");
    const std::string text = file.GetText ();
    EXPECT_THAT (text, HasSubstr ("\n[Handler|_DataQSFindText@]\nFunction DataOnFindText_F1 ("));
    EXPECT_THAT (text, HasSubstr ("    luFindCol.Add ( { uVal.sValue, 3 } )\n"));
    // The generated handler is script code in a raw section, marked by the @ in its header, so its
    // lines must pass without being parsed as entries.
    EXPECT_TRUE (file.OpenText (text));
}

// A hundred thousand entries take a hundred times as long as a thousand, not ten thousand times.
TEST (CfgFile, growsInProportion)
{
    CwCfgFile file;
    for (int i = 0; i < 100'000; ++i)
    {
        file.SetValue ("S", std::to_string (i), "x");
        file.SetValue ("T" + std::to_string (i), "a", "x");
    }
    // Removes the entries from the front in the order they were added, the costly case for a list
    // that moves its rest up or searches from the end.
    for (int i = 0; i < 100'000; ++i)
        file.RemoveEntry ("S", std::to_string (i));
    CwCfgFile copy;
    ASSERT_TRUE (copy.OpenText (file.GetText ()));
    // The 100,000 sections T0 to T99999 and S, which stays although all its entries are gone.
    EXPECT_EQ (copy.SectionNames ().size (), 100'001u);
}
}
