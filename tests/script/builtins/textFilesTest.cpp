// Text files that scripts write where the disk is full, and several at the same time.
#include "fileSizeLimit.h"
#include "runScript.h"

#include <gtest/gtest.h>

#include <thread>

TEST (TextFiles, keepTheirLinesWhereTheDiskIsFull)
{
    platform::replaceFile ({"C:\\t"}, "old");
    const std::string longLine = "Duplicate (2000000, \"x\")";
    for (const auto& [size, lines] : {std::pair (1'500'000, longLine), {2'000'002, longLine + ", \"y\""}})
    {
        const FileSizeLimit limit (size);
        EXPECT_NE (runScript ("WriteTextFile (\"C:\\t\", { " + lines + " })"), "") << size;
        EXPECT_EQ (platform::readFile ({"C:\\t"}), "old");
    }
}

TEST (TextFiles, getEachLineThatIsAppended)
{
    constexpr int count = 3000;
    const auto append = [] (const char* text)
    {
        CwScript engine;
        const CwSProgram program;
        EXPECT_TRUE (engine.PrepareProgram (program));
        const CwSExpr* const call = engine.ParseExpr (text);
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE (engine.EvalCall (*call, nullptr)) << takeMessages ();
    };
    {
        const char* const line = "AppendTextLine (\"C:\\log\", \"line\")";
        const char* const list = "WriteTextFile (\"C:\\log\", { \"line\" }, ccAppend)";
        const std::jthread one (append, line), two (append, line), three (append, list), four (append, list);
    }
    EXPECT_EQ (platform::readFile ({"C:\\log"}).value_or ("").size (),
               4 * count * std::string_view ("line\r\n").size ());
}
