// Programs of several files, as they lie on the disk.
#include "script/loading/CwSLoader.h"
#include "messages.h"
#include "platform/files.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
class CwSLoaderTest : public testing::Test
{
protected:
    CwSLoaderTest () { platform::createDirectory ("C:\\s"); }

    static void Write (std::string_view path, std::string_view text)
    {
        ASSERT_TRUE (platform::replaceFile (path, text)) << path;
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
    platform::createDirectory ("C:\\s\\sub");
    Write ("C:\\s\\main.qtz",
           "USES (\"sub\\a.qtz\") USES (\"\\b.qtz\") USES (\"MAIN.QTZ\")\nFUNCTION Main ENDFUNCTION");
    Write ("C:\\s\\sub\\a.qtz", "USES (\"..\\B.qtz\") USES (\"C:\\s\\c.qtz\")");
    Write ("C:\\s\\b.qtz", "USES (\"main.qtz\")");
    Write ("C:\\s\\c.qtz", "");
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

    Write ("C:\\s\\a.qtz", "\nFUNCTION Twice ENDFUNCTION STRUCT S i AS INTEGER ENDSTRUCT");
    Write ("C:\\s\\main.qtz", "USES (\"a.qtz\") STRUCT S i AS INTEGER ENDSTRUCT FUNCTION TWICE ENDFUNCTION");
    EXPECT_FALSE (Load ("C:\\s\\main.qtz"));
    EXPECT_THAT (takeMessages (), "Function \"TWICE\" has multiple definitions in file \"C:\\s\\main.qtz\" (line 1), "
                                  "and file \"C:\\s\\a.qtz\" (line 2).");
}
