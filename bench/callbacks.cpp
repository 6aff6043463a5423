// What a call of a script's function costs when a built-in, a form or an event makes it.
#include "script/engine/CwScript.h"
#include "script/engine/CwScriptMappingCB.h"
#include "script/loading/CwSProgram.h"
#include "script/value/CwSDynStruct.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace
{
// Times three ways into a script's functions: a direct call, the callback for a mapped registry
// value, and expressions that a script evaluates from text. Each benchmark builds a Loaded of its
// own before its loop, so reading and preparing the script isn't timed. The C++ code asks for
// these functions by name, so a name changed here must change there too.
constexpr const char* text = R"(
FUNCTION Add (a AS INTEGER, b AS INTEGER) AS INTEGER
  RETURN (a + b)
ENDFUNCTION
FUNCTION Longer (a AS STRING, b AS STRING) AS STRING
  RETURN (Len (a) > Len (b) ? a : b)
ENDFUNCTION
CALLBACK Keep (u AS DYNSTRUCT, uSeen AS DYNSTRUCT)
ENDCALLBACK
FUNCTION Evaluate (n AS INTEGER) AS INTEGER
  DIM i AS INTEGER
  FOR k AS INTEGER = 1 TO n
    i += ExecuteExpr ("1 + 2 * 3")
  NEXT
  RETURN (i)
ENDFUNCTION
)";

class Loaded
{
public:
    // The engine gets the host's path on drive Z:, so /tmp/a becomes Z:\tmp\a. The stream is a
    // temporary and closes at the end of its statement, so the text is complete before it is
    // loaded. Without a program there is nothing to measure, hence the abort.
    Loaded ()
    {
        const std::filesystem::path path = std::filesystem::temp_directory_path () / "velantis-bench-callbacks.qtz";
        std::ofstream (path) << text;
        std::string name = "Z:" + path.string ();
        std::ranges::replace (name, '/', '\\');
        if (!engine.LoadScriptFile (name, program_) || !engine.PrepareProgram (program_))
            std::abort ();
        std::filesystem::remove (path);
    }

    CwScript engine;

private:
    CwSProgram program_;
};

void call (benchmark::State& state, const char* name, CwSValue a, CwSValue b)
{
    Loaded script;
    // Looked up once, outside the time. The pointer is used unchecked, so the name must be one
    // from the text above.
    const CwSScriptFunction* const function = script.engine.FindFunction (name);
    const CwSValue arguments[] {std::move (a), std::move (b)};
    CwSValue result;
    for (auto _ : state)
        if (!script.engine.CallScriptFunction (*function, arguments, result))
            state.SkipWithError ("failed");
}
BENCHMARK_CAPTURE (call, numbers, "Add", CwSValue::Integer (1), CwSValue::Integer (2));
// 4 letters against 6: the condition is false and the second text comes back.
BENCHMARK_CAPTURE (call, texts, "Longer", CwSValue::String ("word"), CwSValue::String ("longer"));

void mapRegistryValue (benchmark::State& state)
{
    Loaded script;
    CwSValue seen;
    // The second parameter of Keep is a DYNSTRUCT, so the value passed for it has to be one.
    seen.Create<CwSDynStruct> ();
    CwScriptMappingCB callback (script.engine, seen);
    const CwRegMapCmd command;
    for (auto _ : state)
    {
        // Made anew for each call, as ok is read from it afterwards; making it counts in the time.
        CwRegMapRequest request {"HKCU\\Software", "Name", CwRegValue::FromText ("text"), command, "Keep"};
        callback (request);
        if (!request.ok)
            state.SkipWithError ("failed");
    }
}
BENCHMARK (mapRegistryValue);

void evaluateText (benchmark::State& state)
{
    Loaded script;
    const CwSScriptFunction* const function = script.engine.FindFunction ("Evaluate");
    const CwSValue arguments[] {CwSValue::Integer (100)};
    CwSValue result;
    for (auto _ : state)
        if (!script.engine.CallScriptFunction (*function, arguments, result))
            state.SkipWithError ("failed");
    // One call evaluates 100 expressions, and the rate is for one of them. The factor must stay
    // equal to the argument above.
    state.SetItemsProcessed (state.iterations () * 100);
}
BENCHMARK (evaluateText);
}
