// Scripts for PowerShell inside of a script, with a double for the library that runs them.
#include "base/CuMemFmt.h"
#include "platform/programs/library.h"
#include "runScript.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <cstring>

using testing::EndsWith;
using testing::HasSubstr;

namespace
{
// What the double was asked, and what it answers.
std::string askedText, askedConfiguration;
CuMemFmt answer;

void* answerRequest (const void* request)
{
    constexpr std::size_t longEnough = 500; // the data say themselves where they end
    CuMemFmt asked;
    std::uint32_t version = 0, kind = 0, filter = 0, count = 0;
    std::string logFile, name, value;
    EXPECT_TRUE (asked.Attach (1, {static_cast<const char*> (request), longEnough}) &&
                 asked.OpenChunk (1, "IntScript", 1, 2, version) && asked.GetU32 (1, kind) &&
                 asked.GetStr (1, askedText) && asked.GetStr (1, logFile) && asked.GetU32 (1, filter) &&
                 asked.GetU32 (1, count))
        << takeMessages ();
    EXPECT_EQ (kind, 1u);
    askedConfiguration.clear ();
    for (; count > 0 && asked.GetStr (1, name) && asked.GetStr (1, value); --count)
        askedConfiguration += name + "=" + value + ";";

    const std::string_view data = answer.Data ();
    return std::memcpy (std::malloc (data.size ()), data.data (), data.size ());
}

std::string run (std::string_view statements)
{
    platform::provideFunction ("QtzIntScript.dll", "IntScript",
                               reinterpret_cast<platform::LibraryFunction> (answerRequest));
    return runScript (statements, "@---IntScript: PowerShell Greet\nfunction Run {}\n@---IntScript: END\n");
}
}

TEST (EmbeddedScripts, argumentsStayData)
{
    answer.Begin ();
    answer.BeginChunk ("ResIntScript", 2);
    answer.PutStr ("one\ntwo\n");
    answer.PutU32 (2);
    for (const char* const text : {"n", "5", "s", "x"})
        answer.PutStr (text);
    answer.PutU32 (2);
    answer.PutU32 (1);
    answer.End ();
    EXPECT_EQ (run (R"(
  DIM u AS STRUCT ccIntScriptRes
  DIM i AS INTEGER
  SetIntScriptCfg ({ "a", "1", "b", "2" })
  u = CallIntScript ("greet", "Run", 5, 2.5, True, "a""b $(Remove-Item x) `n „ü“", , "not this")
  i = u.msaResult["n"]
  Throw (u.lsOutput & "/" & u.mssResult["s"] & "/" & (i + 1), 1, False))"),
               "one|two/x/6.");
    EXPECT_THAT (askedText, HasSubstr ("function Run {}"));
    EXPECT_THAT (askedText, EndsWith ("\n\nRun 5 2.5 \"True\" \"a\"\"b `$(Remove-Item x) ``n „„ü““\""));
    EXPECT_EQ (askedConfiguration, "a=1;b=2;");
}

TEST (EmbeddedScripts, failures)
{
    EXPECT_EQ (run ("CallIntScript (\"gone\", \"Run\")"), "Undefined script definition \"gone\".");

    answer.Begin ();
    answer.BeginChunk ("ResError", 1);
    answer.PutU32 (7);
    answer.PutStr ("No such command");
    answer.End ();
    EXPECT_EQ (run ("CallIntScript (\"Greet\", \"Run\")"),
               "The script module reported the following error (code 7): No such command.");

    answer.Begin ();
    answer.BeginChunk ("Other", 1);
    answer.End ();
    const std::string messages = run ("CallIntScript (\"Greet\", \"Run\")");
    EXPECT_THAT (messages, HasSubstr ("\nInterpreter: "));
    EXPECT_THAT (messages, HasSubstr ("\nDLL: QtzIntScript.dll\nScript: C:\\main.qtz"));
}
