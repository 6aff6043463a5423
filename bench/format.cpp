// Messages, paths and generated texts are built from "[*]" patterns, so a pattern has to keep up with snprintf.
#include "base/CuStrBuf.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace
{
// Builds the same kinds of lines from a "[*]" pattern and with snprintf, in pairs: text with
// numbers, fixed widths, and doubles. A change to one of a pair has to be made in its twin, or the
// times no longer compare. The string lives outside the loop in both, so its memory is used again
// and hardly any allocation is measured. The last benchmark has no twin; it compares itself at two
// sizes.
constexpr const char* name = "C:\\Temp\\report.txt";

void patternTextAndNumber (benchmark::State& state)
{
    std::string text;
    // i goes into the text, so that no round can take over the result of the one before.
    for (int i = 0; auto _ : state)
    {
        text.clear ();
        CuAppendFormat (text, "Line [*] of \"[*]\": [*]", ++i, name, 42u);
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (patternTextAndNumber);

void snprintfTextAndNumber (benchmark::State& state)
{
    std::string text;
    for (int i = 0; auto _ : state)
    {
        char buffer[200];
        // snprintf returns the length without the final zero, which is what assign needs. It would
        // also return a length beyond the buffer, so the line has to stay below 200 characters.
        text.assign (buffer, std::snprintf (buffer, sizeof buffer, "Line %d of \"%s\": %u", ++i, name, 42u));
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (snprintfTextAndNumber);

void patternFixedWidth (benchmark::State& state)
{
    std::string text;
    for (int i = 0; auto _ : state)
    {
        text.clear ();
        // A CuSpec stands ahead of the value it is for: the first belongs to ++i, the second to
        // 42.
        CuAppendFormat (text, "[*]-[*]", CuSpec {8, CuSpec::ZeroFill | CuSpec::Hexadecimal}, ++i, CuSpec {5}, 42);
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (patternFixedWidth);

void snprintfFixedWidth (benchmark::State& state)
{
    std::string text;
    for (int i = 0; auto _ : state)
    {
        char buffer[200];
        // The first round gives 00000001, a hyphen, and 42 behind three spaces.
        text.assign (buffer, std::snprintf (buffer, sizeof buffer, "%08x-%5d", ++i, 42));
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (snprintfFixedWidth);

void patternDouble (benchmark::State& state)
{
    std::string text;
    for (double value = 0; auto _ : state)
    {
        text.clear ();
        CuAppendFormat (text, "[*]", value += 0.1);
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (patternDouble);

void snprintfDouble (benchmark::State& state)
{
    std::string text;
    for (double value = 0; auto _ : state)
    {
        char buffer[200];
        // 17 digits are enough to read any double back unchanged; the first value becomes
        // 0.10000000000000001.
        text.assign (buffer, std::snprintf (buffer, sizeof buffer, "%.17g", value += 0.1));
        benchmark::DoNotOptimize (text.data ());
    }
}
BENCHMARK (snprintfDouble);

// A walk through a large directory may add a message for each file, the newest on top: the time for one must not grow
// with their number.
void messageLines (benchmark::State& state)
{
    for (auto _ : state)
    {
        CuStrVar lines;
        lines.SetPrependLines (true);
        for (std::int64_t i = 0; i < state.range (0); ++i)
            lines.AddLine ("Couldn't read file \"[*]\".", name);
        benchmark::DoNotOptimize (lines.Peek ());
    }
    state.SetItemsProcessed (state.iterations () * state.range (0));
}
// The rate is per line, so it should be about equal for both sizes. If each new line moved all
// older ones, the larger run would fall far behind.
BENCHMARK (messageLines)->Arg (1000)->Arg (100000);
}
