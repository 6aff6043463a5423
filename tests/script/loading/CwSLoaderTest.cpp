// Programs of several files, as they lie on the disk.
#include "script/loading/CwSLoader.h"
#include "LibraryWriter.h"
#include "messages.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
class CwSLoaderTest : public testing::Test
{
protected:
    CwSLoaderTest ()
    {
        platform::createDirectory ({"C:\\s"});
        platform::defineDrive ('S', "C:\\s");
        takeMessages ();
    }

    static void Write (const std::string& path, std::string_view text)
    {
        ASSERT_TRUE (platform::replaceFile ({path}, text)) << path;
    }
    bool Load (std::string_view path) { return CwSLoader (pool_, host_).LoadScriptFile (path, program_); }

    std::vector<std::string> Paths () const
    {
        std::vector<std::string> paths;
        for (const CwSLoadedFile& file : program_.files)
            paths.push_back (file.path);
        return paths;
    }

    CuMemPool pool_;
    CwSLoadHost host_;
    CwSProgram program_;
};
}

TEST_F (CwSLoaderTest, ReadsEachUsedFileOnce)
{
    platform::createDirectory ({"C:\\s\\sub"});
    Write ("C:\\s\\main.qtz",
           "USES (\"sub\\a.qtz\") USES (\"\\b.qtz\") USES (\"MAIN.QTZ\")\nFUNCTION Main ENDFUNCTION");
    Write ("C:\\s\\sub\\a.qtz", "USES (\"..\\B.qtz\") USES (\"C:\\s\\c.qtz\")");
    Write ("C:\\s\\c.qtz", "USES (\"S:\\b.qtz\")");
    Write ("C:\\s\\b.qtz", "USES (\"main.qtz\") USES (\"" + platform::hostPath ({"C:\\s\\c.qtz"}).value () + "\")");
    ASSERT_TRUE (Load ("C:\\s\\main.qtz")) << takeMessages ();
    EXPECT_THAT (Paths (), ElementsAre ("C:\\s\\main.qtz", "C:\\s\\sub\\a.qtz", "C:\\s\\b.qtz", "C:\\s\\c.qtz"));
    EXPECT_EQ (program_.files[0].lists.functions[0]->name, "Main");
    EXPECT_EQ (program_.files[3].usedBy, "C:\\s\\sub\\a.qtz");
}

TEST_F (CwSLoaderTest, NamesFileAndLineOfAnError)
{
    Write ("C:\\s\\main.qtz", "USES (\"a.qtz\")");
    Write ("C:\\s\\a.qtz", "DIM i AS INTEGER\n\nFUNCTION F x = = ENDFUNCTION");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    const std::string messages = takeMessages ();
    EXPECT_THAT (messages, HasSubstr ("Error in line 3 of file \"C:\\s\\a.qtz\""));
    EXPECT_THAT (messages, HasSubstr ("referenced by a USES declaration in file \"C:\\s\\main.qtz\"."));

    Write ("C:\\s\\a.qtz", "\nFUNCTION F");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Error in line 2 of file \"C:\\s\\a.qtz\" at \"FUNCTION F\": "));

    Write ("C:\\s\\a.qtz", "PRIVATE FUNCTION F ENDFUNCTION\nPRIVATE FUNCTION F ENDFUNCTION");
    EXPECT_FALSE (Load ("C:\\s\\a.qtz"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Function \"F\" has multiple definitions"));

    Write ("C:\\s\\a.qtz", "\nFUNCTION Twice ENDFUNCTION STRUCT S i AS INTEGER ENDSTRUCT");
    Write ("C:\\s\\main.qtz", "USES (\"a.qtz\") STRUCT S i AS INTEGER ENDSTRUCT FUNCTION TWICE ENDFUNCTION");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (takeMessages (), "Function \"TWICE\" has multiple definitions in file \"C:\\s\\main.qtz\" (line 1), "
                                  "and file \"C:\\s\\a.qtz\" (line 2).");
}

TEST_F (CwSLoaderTest, ReadsEncipheredScripts)
{
    const std::string_view script = "FUNCTION Main ENDFUNCTION";
    std::string wide = "\xFF\xFE";
    for (const char c : script)
        (wide += c) += '\0';
    const CuBlowFish cipher (CuBuiltinKey (CuKey::Script));
    for (const std::string_view mark : {"\xCD\xA4\x6E\x03", "\xA4\xCD\x03\x6Eword"})
        for (const std::string_view text : {script, std::string_view (wide)})
        {
            Write ("C:\\s\\main.qtz", std::string (mark) + cipher.Pack (text, CuEnvelope::With));
            ASSERT_TRUE (Load ("C:\\s\\main.qtz")) << takeMessages ();
            EXPECT_EQ (program_.files[0].lists.functions.size (), 1u);
            EXPECT_TRUE (program_.isEnciphered);
        }

    // What only begins like one is a text.
    Write ("C:\\s\\main.qtz", "\xA4\xCD\x03\x6E no cipher");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (takeMessages (), HasSubstr ("Error in line 1 of file"));
}

// main.qtz takes one source of a.qtb, which needs b.qtb beside it, which needs all of a.qtb.
TEST_F (CwSLoaderTest, LoadsLibraries)
{
    platform::createDirectory ({"C:\\s\\lib"});
    Write ("C:\\s\\main.qtz", R"(LIB ("lib\a.qtb" FILTER "one.qtz") LIB ("S:\lib\A.QTB" FILTER "none")
LIB ("missing.qtb" DONTCOMPLAINMISSING) LIB ("C:\s\missing.qtb" DONTCOMPLAINMISSING) LIB ("gone.qtb"))");
    Write ("C:\\s\\lib\\a.qtb",
           packLibrary (2, libraryContent ({{"x\\one.qtz", "FUNCTION One\r\nENDFUNCTION"},
                                            {"two.qtz", "CONST Two AS INTEGER = 2"}},
                                           {{"b.qtb", true}, {"c.qtb", false}},
                                           {{"{id}", "data.bin", std::string_view ("a\0b", 3)}})));
    Write ("C:\\s\\lib\\b.qtb", packLibrary (2, libraryContent ({{"three.qtz", ""}})));
    ASSERT_TRUE (Load ("C:\\s\\main.qtz")) << takeMessages ();
    EXPECT_EQ (takeMessages (), "") << "what is missing would stand within another error";
    EXPECT_THAT (Paths (), ElementsAre ("C:\\s\\main.qtz", "x\\one.qtz", "three.qtz"));
    EXPECT_EQ (program_.files[1].library, "C:\\s\\lib\\a.qtb");
    EXPECT_THAT (program_.missingLibraries, ElementsAre ("gone.qtb", "C:\\s\\missing.qtb"));
    ASSERT_EQ (program_.libraries.size (), 2u);
    EXPECT_EQ (program_.libraries[1].name, "b");

    // The file exists as long as the program is loaded.
    const CwSLibBinFile* const file = program_.FindLibraryBinFile ("{ID}");
    ASSERT_TRUE (file);
    const std::string path = file->GetPath ().value_or ("");
    EXPECT_EQ (platform::readFile ({path}), std::string ("a\0b", 3));
    EXPECT_EQ (file->GetPath (), path);
    program_ = {};
    EXPECT_FALSE (platform::fileInfo ({path}));

    // A library that is needed as a whole is taken as a whole, also when that turns out late.
    Write ("C:\\s\\lib\\b.qtb", packLibrary (2, libraryContent ({{"three.qtz", ""}}, {{"a.qtb", true}})));
    ASSERT_TRUE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (Paths (), ElementsAre ("C:\\s\\main.qtz", "x\\one.qtz", "two.qtz", "three.qtz"));
}

TEST_F (CwSLoaderTest, FindsLibrariesByPatternAndList)
{
    platform::createDirectory ({"C:\\s\\lib"});
    Write ("C:\\s\\main.qtz", "LIBPAT (\"lib\\1*.qtb\") LIBLIST (\"lib\\list.txt\") LIBLIST (\"none.txt\")");
    Write ("C:\\s\\lib\\list.txt", "\n  2.qtb\n../lib/3.qtb\nnone.qtb\n");
    for (const std::string name : {"1a", "1b", "2", "3"})
    {
        // Version 1: texts only.
        CuByteWriter content;
        content.Put<std::uint32_t> (1);
        content.PutBytes (std::string (20, 'x'));
        for (const std::string& text : {std::string ("a"), std::string (), std::string (), std::string (),
                                        std::string (), name + ".qtz", std::string ("DIM x AS INTEGER")})
            content.PutText (text);
        Write ("C:\\s\\lib\\" + name + ".qtb", packLibrary (1, content.Data ()));
    }
    ASSERT_TRUE (Load ("C:\\s\\main.qtz")) << takeMessages ();
    EXPECT_EQ (takeMessages (), "");
    EXPECT_THAT (Paths (), ElementsAre ("C:\\s\\main.qtz", "1a.qtz", "1b.qtz", "2.qtz", "3.qtz"));
}

TEST_F (CwSLoaderTest, RefusesBadLibraries)
{
    const std::string content = libraryContent ({{"a.qtz", "FUNCTION One ENDFUNCTION"}}, {}, {{"{id}", "f", "data"}});
    const std::string good = packLibrary (2, content);
    const auto changed = [&] (std::size_t at)
    {
        std::string bytes = good;
        bytes[at] ^= 1;
        return bytes;
    };
    const auto load = [&] (std::string_view bytes)
    {
        Write ("C:\\s\\a.qtb", bytes);
        EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
        const int id = CuThreadContext::Get ().messageId;
        EXPECT_THAT (takeMessages (), HasSubstr ("C:\\s\\a.qtb"));
        return id;
    };
    Write ("C:\\s\\main.qtz", "LIB (\"a.qtb\")");
    EXPECT_EQ (load (""), 14739);
    EXPECT_EQ (load (packLibrary (3, content)), 14739);
    EXPECT_EQ (load (good.substr (0, 30)), 14740);
    EXPECT_EQ (load (changed (13)), 14740);
    EXPECT_EQ (load (changed (60)), 14741);
    EXPECT_EQ (load (good.substr (0, good.size () - 1)), 14741);
    EXPECT_EQ (load (packLibrary (2, content.substr (0, content.size () - 8))), 14749);
    EXPECT_EQ (load (packLibrary (1, "abcd")), 14749);
    load (packLibrary (2, libraryContent ({{"a.qtz", "FUNCTION"}})));

    Write ("C:\\s\\a.qtb", good);
    Write ("C:\\s\\b.qtb", packLibrary (2, libraryContent ({}, {}, {{"{ID}", "f", "data"}})));
    Write ("C:\\s\\main.qtz", "LIB (\"a.qtb\") LIB (\"b.qtb\")");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_EQ (takeMessages (),
               "The unique id \"{ID}\" is used by both the QTZ libraries \"C:\\s\\b.qtb\" and \"C:\\s\\a.qtb\".");

    // The hint for those who meant a library of the system.
    Write ("C:\\s\\a.so", "no library");
    Write ("C:\\s\\main.qtz", "LIB (\"a.so\")");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (takeMessages (), HasSubstr ("have to be loaded via \"EXTENSIONDLL\"."));
}
