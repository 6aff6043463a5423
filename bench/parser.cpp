// How fast scripts load: a million lines, read into their syntax tree. The twin is the compiler of Lua 5.4 with a
// script of the same size and shape, where it is installed; loading may take twice its time at most.
#include "base/CuMemPool.h"
#include "script/parser/CwSParser.h"
#include "script/parser/CwSSource.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace
{
constexpr int lines = 1000000;

// "@" becomes a number, so that all functions have names of their own.
std::string repeat (std::string_view function)
{
    const auto size = std::count (function.begin (), function.end (), '\n');
    std::string text;
    for (int i = 0; i < lines / size; ++i)
        for (const char c : function)
            c == '@' ? text += std::to_string (i) : text += c;
    return text;
}

constexpr std::string_view script = R"(FUNCTION Work@ (iCount AS INTEGER, sName AS STRING) AS INTEGER
  DIM iSum AS INTEGER = 0
  DIM sText AS STRING = "value "
  FOR i AS INTEGER = 1 TO iCount
    iSum = iSum + i * 3 + Other (i, iSum - 1)
    IF (iSum > 100 AND sName <> "x")
      sText = sText & sName & i         ; a comment
    ELSE
      items[i] = iSum MOD 7
    ENDIF
  NEXT
  PrintLine ("sum: " & iSum & " " & sText)
  data.list.Add (iSum + iCount / 2)
  RETURN (iSum)
ENDFUNCTION

)";

constexpr std::string_view luaScript = R"(function Work@ (iCount, sName)
  local iSum = 0
  local sText = "value "
  for i = 1, iCount do
    iSum = iSum + i * 3 + Other (i, iSum - 1)
    if iSum > 100 and sName ~= "x" then
      sText = sText .. sName .. i       -- a comment
    else
      items[i] = iSum % 7
    end
  end
  PrintLine ("sum: " .. iSum .. " " .. sText)
  data.list.Add (iSum + iCount / 2)
  return iSum
end

)";

void loadScript (benchmark::State& state)
{
    const std::string text = repeat (script);
    for (auto _ : state)
    {
        CuMemPool pool;
        const auto prepared = PrepareSource (pool, "bench.qtz", text);
        if (!prepared || !CwSParser (pool, *prepared, {.fileName = "bench.qtz"}).ParseFile ())
            state.SkipWithError ("the script has an error");
    }
}
BENCHMARK (loadScript)->Unit (benchmark::kMillisecond)->UseRealTime ();

void luaCompiler (benchmark::State& state)
{
    const auto path = std::filesystem::current_path () / "bench-parser.lua";
    std::ofstream (path) << repeat (luaScript);
    const std::string command = "luac5.4 -p '" + path.string () + "'";
    for (auto _ : state)
        if (std::system (command.c_str ()) != 0)
            state.SkipWithError ("luac5.4 is not installed (package lua5.4)");
    std::filesystem::remove (path);
}
BENCHMARK (luaCompiler)->Unit (benchmark::kMillisecond)->UseRealTime ();
}
