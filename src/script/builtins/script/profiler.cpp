// Scripts that measure where their time goes.
//
// The engine records the steps (CwScriptProfiler); here stand the functions that start it, add sections of the script's
// own, and report.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "platform/time.h"
#include "script/engine/CwScriptProfiler.h"
#include "script/value/CwSTable.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t defaultBuckets = 10000;

// Sections that have begun; they outlive the profiler.
struct CustomMarks : CwSState
{
    std::vector<std::int64_t> starts;
};

struct KindText
{
    int kind;
    CuText text;
};

constexpr KindText kindTexts[] = {
    {CwSProfiled::If, "If"},
    {CwSProfiled::ElseIf, "ElseIf"},
    {CwSProfiled::Select, "Select"},
    {CwSProfiled::Case, "Case"},
    {CwSProfiled::Loop, "Loop"},
    {CwSProfiled::ForStart, {"For (Start)", "For (start)"}},
    {CwSProfiled::For, {"For (Loop)", "For (loop)"}},
    {CwSProfiled::Assign, {"Zuweisung", "Assign"}},
    {CwSProfiled::Return, "Return"},
    {CwSProfiled::FuncArg, {"Funktion: Parameter", "Function: parameters"}},
    {CwSProfiled::CallScript, {"Funktion: Skript", "Function: Script"}},
    {CwSProfiled::CallBuiltin, {"Funktion: QTZ", "Function: QTZ"}},
    {CwSProfiled::CallLibrary, {"Funktion: DLL", "Function: DLL"}},
    {CwSProfiled::Custom, {"Benutzer", "Custom"}},
};

struct Column
{
    CuText title;
    CwSType type = CwSType::Integer;
};

constexpr Column columns[] = {
    {{"Datei", "File"}, CwSType::String},
    {{"Zeile", "Line"}},
    {{"Schritt", "Step"}},
    {{"Typ", "Type"}, CwSType::String},
    {{"Funktion", "Function"}, CwSType::String},
    {{"Gesamtzeit (Ticks)", "Time over all (ticks)"}},
    {{"Schnellste Zeit (Ticks)", "Fastest execution (ticks)"}},
    {{"Langsamste Zeit (Ticks)", "Slowest execution (ticks)"}},
    {{"Anzahl", "Count"}},
    {{"Gesamtzeit (Sekunden)", "Time over all (seconds)"}},
    {{"Gesamtzeit (Millisekunden)", "Time over all (milli seconds)"}},
    {{"Gesamtzeit (Mikrosekunden)", "Time over all (micro seconds)"}},
};

std::string_view textOf (int kind)
{
    const auto found = std::ranges::find (kindTexts, kind, &KindText::kind);
    return found == std::end (kindTexts) ? "?" : CuPickText (found->text);
}

void addRow (CwSTable& table, const CwScriptProfiler::Row& row)
{
    const auto number = [] (std::uint64_t value) { return CwSValue::String (std::to_string (value)); };
    const auto inUnits = [&] (std::uint64_t perSecond)
    {
        const auto frequency = static_cast<std::uint64_t> (platform::performanceFrequency ());
        return number (
            static_cast<std::uint64_t> (static_cast<unsigned __int128> (row.ticks) * perSecond / frequency));
    };
    const CwSValue cells[] = {
        CwSValue::String (row.file), number (row.line),  number (row.step),    CwSValue::String (textOf (row.kind)),
        CwSValue::String (row.name), number (row.ticks), number (row.fastest), number (row.slowest),
        number (row.count),          inUnits (1),        inUnits (1000),       inUnits (1'000'000)};
    table.AddRow (cells);
}
}

bool Func_ProfilerStart (CwSCall& call)
{
    const auto buckets = call.UInt32 (0);
    if (!buckets || call.checkOnly)
        return buckets.has_value ();
    auto& profiler = call.engine->profiler;
    if (profiler)
        ++profiler->nesting;
    else
        profiler =
            std::make_unique<CwScriptProfiler> (*buckets ? static_cast<std::uint32_t> (*buckets) : defaultBuckets);
    return true;
}

bool Func_ProfilerStop (CwSCall& call)
{
    constexpr std::int64_t allKinds = 0x3FFFFFFF;
    const auto flags = call.Int32 (0, allKinds);
    CwSTable& table = call.result.Create<CwSTable> (CwSTypeDesc::InitTable (CwSType::String, std::size (columns)));
    if (!flags || call.checkOnly)
        return flags.has_value ();

    auto& profiler = call.engine->profiler;
    if (profiler)
    {
        const bool isSingle = *flags < 0;
        for (const CwScriptProfiler::Row& row : profiler->Report (static_cast<int> (*flags), isSingle))
            addRow (table, row);
        if (call.Bool (1, true) && --profiler->nesting < 0)
            profiler.reset ();
    }
    for (std::size_t i = 0; i < std::size (columns); ++i)
    {
        table.SetColumnTitle (static_cast<std::int64_t> (i), CuPickText (columns[i].title));
        table.SetColumnType (static_cast<std::int64_t> (i), static_cast<std::int64_t> (columns[i].type));
    }
    return true;
}

bool Func_ProfilerCustomStart (CwSCall& call)
{
    if (!call.checkOnly && call.engine->profiler)
        call.engine->State<CustomMarks> ().starts.push_back (platform::performanceCounter ());
    return true;
}

// Ends the section that has begun last.
bool Func_ProfilerCustomEnd (CwSCall& call)
{
    if (call.checkOnly || !call.engine->profiler)
        return true;
    auto& starts = call.engine->State<CustomMarks> ().starts;
    if (starts.empty ())
        return CuFail (14751, {"Es wurde noch keine benutzerdefinierte Zeitmessung gestartet.",
                               "No custom profiler has been started yet."});
    call.engine->ProfileStep (starts.back (), CwSProfiled::Custom, call.Text (0));
    starts.pop_back ();
    return true;
}
