// Repositories beyond what one script shows: many lines, many threads, declarations that differ.
#include "values.h"

#include "platform/files/files.h"
#include "script/engine/CwSRepository.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

#include <array>
#include <atomic>
#include <thread>

namespace
{
// Describes a repository without a script, so that the first two tests can fill and search one
// directly. The last test instead lets run write scripts to files and execute them in engines of
// their own, which meet only in a global repository. A span owns nothing, therefore the callers
// keep the columns in a variable that is declared before the repository and outlives it.
CwSRepoDecl declare (std::span<CwSRepoColumn> columns, bool isGlobal)
{
    CwSRepoDecl declaration;
    declaration.name = "Test";
    declaration.columns = columns;
    declaration.isGlobal = isGlobal;
    return declaration;
}

// Runs "Main" of a script in an engine of its own, and gives its result or the messages.
std::string run (std::string_view source, const std::string& path)
{
    EXPECT_TRUE (platform::replaceFile ({path}, source));
    CwScript engine;
    CwSProgram program;
    CwSValue result;
    // Stays null if the script does not load or the call cannot be parsed; the messages are
    // returned then.
    const CwSFuncCall* const call =
        engine.LoadScriptFile (path, program) ? engine.ParseFuncCall ("Main ()") : nullptr;
    return call && engine.RunFunction (program, *call, &result) ? textOf (result) : takeMessages ();
}

TEST (Repository, FindsOneOfManyLinesAtOnce)
{
    constexpr std::int64_t count = 100'000;
    std::array<CwSRepoColumn, 2> columns {
        {{"sKey", CwSType::String, true, false}, {"iVal", CwSType::Integer, false, false}}};
    CwSRepository repository (declare (columns, false));
    const auto key = [] (std::int64_t number) { return CwSValue::String ("Key " + std::to_string (number)); };
    for (std::int64_t i = 0; i < count; ++i)
        ASSERT_TRUE (repository.AddRow (std::array {key (i), CwSValue::Integer (i)}));
    for (std::int64_t i = 0; i < count; ++i)
    {
        CwSValue value;
        // Row numbers start at 1 and FindRow gives 0 for a key without a row, so value_or turns a
        // failed search into "no row" too.
        ASSERT_TRUE (repository.GetValue (repository.FindRow (std::array {key (i)}).value_or (0), "iVal", value));
        ASSERT_EQ (value.GetInteger (), i);
    }
    // Takes the rows 1, 3, 5 and so on, 50,000 of them. The numbers of the others do not move up,
    // otherwise the later deletions would miss. Key 0 was in row 1 and is gone.
    for (std::int64_t i = 1; i <= count; i += 2)
        ASSERT_TRUE (repository.DeleteRow (i));
    EXPECT_EQ (repository.FindRow (std::array {key (0)}), 0);
    EXPECT_EQ (repository.GetRowCount (), count / 2);
}

TEST (Repository, MakesOneKeyOfItsKeyColumns)
{
    std::array<CwSRepoColumn, 2> columns {{{"a", CwSType::String, true, false}, {"b", CwSType::String, true, false}}};
    CwSRepository repository (declare (columns, false));
    const auto row = [] (const char* a, const char* b) {
        return std::array {CwSValue::String (a), CwSValue::String (b)};
    };
    EXPECT_TRUE (repository.AddRow (row ("a_", "Ö")));
    // The parts are joined by an underscore and compared without regard to case: "a_" with "ö" and
    // "a" with "_ö" both make "a__ö", while "a_ö" with an empty part makes "a_ö_".
    EXPECT_EQ (repository.FindRow (row ("A_", "ö")), 1);
    EXPECT_EQ (repository.FindRow (row ("a", "_ö")), 1);
    EXPECT_EQ (repository.FindRow (row ("a_ö", "")), 0);
    EXPECT_TRUE (repository.AddRow (row ("", "")));
    EXPECT_EQ (repository.FindRow (row ("", "")), 2);
}

TEST (Repository, IsSharedByScriptsOnSeveralThreads)
{
    // One thread succeeds in adding a given key; the Add of the others fails and is caught, and
    // their Find meets the row that is there. So each script counts 300. No key exceeds 300, hence
    // the last loop walks the rows but deletes none.
    constexpr const char* source = "REPOSITORY (GLOBAL) Shared\n"
                                   "  iKey AS INTEGER KEY  sText AS STRING  lsTexts AS LIST OF STRING\n"
                                   "ENDREPOSITORY\n"
                                   "FUNCTION Main AS INTEGER\n"
                                   "  DIM r AS REPOSITORYLINK\n"
                                   "  DIM iFound AS INTEGER\n"
                                   "  r.Connect (\"Shared\")\n"
                                   "  FOR i AS INTEGER = 1 TO 300\n"
                                   "    TRY r.Add (i, \"text \" & i, { \"a\" }) CATCH ENDTRY\n"
                                   "    IF (r.Find (i))\n"
                                   "      r.AddToList (\"lsTexts\", r.Get (\"sText\"))\n"
                                   "      r.Set (\"sText\", \"changed \" & i)\n"
                                   "      iFound++\n"
                                   "    ENDIF\n"
                                   "  NEXT\n"
                                   "  FOR REPOSITORY r\n"
                                   "    IF (r.Get (\"iKey\") > 300) r.Delete () ENDIF\n"
                                   "  NEXT\n"
                                   "  RETURN (iFound)\n"
                                   "ENDFUNCTION\n";
    std::array<std::thread, 4> threads;
    std::atomic<int> good = 0;
    // The index is captured by value, since it changes while the threads start; the rest is
    // captured by reference and lives until the joins below.
    for (std::size_t i = 0; i < threads.size (); ++i)
        threads[i] =
            std::thread ([&, i] { good += run (source, "C:\\shared" + std::to_string (i) + ".qtz") == "300"; });
    for (std::thread& thread : threads)
        thread.join ();
    EXPECT_EQ (good, 4);

    // Whoever declares it in another way gets none.
    const std::string other = run ("REPOSITORY (GLOBAL) shared iKey AS INTEGER KEY ENDREPOSITORY\n"
                                   "FUNCTION Main DIM r AS REPOSITORYLINK r.Connect (\"Shared\") ENDFUNCTION",
                                   "C:\\other.qtz");
    // The name matches without regard to case, and the global definition outlives the engines that
    // made it. Which thread's file defined it first is open, so the expected text stops before the
    // file name.
    EXPECT_NE (other.find ("(line 1); this definition does not match the current definition in \"C:\\"),
               std::string::npos)
        << other;
}
}
