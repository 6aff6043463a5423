// What script values cost beside the standard library's types, in time and in memory ("bytes").
//
// The limit is twice the standard library's cost in either. Each task is written twice, side by side.
#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <random>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{
constexpr int million = 1'000'000;

// The list is made on the first call and shared from then on, so whichever call comes first pays
// for making a million strings.
const std::vector<std::string>& words ()
{
    static const std::vector<std::string> made = []
    {
        // The standard fixes the numbers that mt19937 gives for a seed, so each run measures the
        // same texts in the same order.
        std::mt19937 random (1);
        std::vector<std::string> list;
        // The numbers have 1 to 10 digits, which makes texts of 7 to 16 characters. Where a
        // std::string holds 15 characters within itself, as in libstdc++, numbers from
        // 1,000,000,000 up need memory from the heap and smaller ones do not.
        for (int i = 0; i < million; ++i)
            list.push_back ("entry " + std::to_string (random ()));
        return list;
    }();
    return made;
}

// Runs the task once for each turn, and notes how much memory its result takes.
template <class Task>
void measure (benchmark::State& state, Task task)
{
    for (auto turn : state)
    {
        // Both fields are needed: glibc counts blocks from its arenas in uordblks, and large ones
        // that it maps directly, such as the array of a long vector, in hblkhd.
        const std::size_t before = mallinfo2 ().uordblks + mallinfo2 ().hblkhd;
        auto result = task ();
        // Keeps the compiler from dropping a task whose result is not used otherwise.
        benchmark::DoNotOptimize (result);
        state.PauseTiming ();
        // The result must still be alive here. What it holds is counted, while memory that the
        // task took and gave back on the way is not. Each turn overwrites the counter, so the last
        // one is reported.
        state.counters["bytes"] = static_cast<double> (mallinfo2 ().uordblks + mallinfo2 ().hblkhd - before);
        // The result is destroyed at the end of the turn, after the clock runs again, so freeing
        // it is part of the time on both sides.
        state.ResumeTiming ();
    }
}

void CopyNumbersValue (benchmark::State& state)
{
    const std::vector<CwSValue> source (10 * million, CwSValue::Integer (5));
    measure (state, [&] { return std::vector<CwSValue> (source); });
}
void CopyNumbersStandard (benchmark::State& state)
{
    // A pair takes 16 bytes, so the copy is a single block of 160,000,000 bytes.
    const std::vector<std::pair<std::int64_t, std::int64_t>> source (10 * million, {2, 5});
    measure (state, [&] { return std::vector<std::pair<std::int64_t, std::int64_t>> (source); });
}

void CopyTextsValue (benchmark::State& state)
{
    std::vector<CwSValue> source;
    // The index runs through the words ten times: entry 1,000,003 gets the same text as entry 3.
    // Filling the source happens before measure () and is not counted.
    for (int i = 0; i < 10 * million; ++i)
        source.push_back (CwSValue::String (words ()[i % million]));
    measure (state, [&] { return std::vector<CwSValue> (source); });
}
void CopyTextsStandard (benchmark::State& state)
{
    std::vector<std::string> source;
    for (int i = 0; i < 10 * million; ++i)
        source.push_back (words ()[i % million]);
    measure (state, [&] { return std::vector<std::string> (source); });
}

// Serves both as the task of FillListValue and as the source that the sorting and searching tasks
// prepare outside of the measurement.
CwSValue listOfTexts ()
{
    CwSValue value = CwSValue::Default (CwSTypeDesc::InitList (CwSType::String));
    for (const std::string& word : words ())
        value.Get<CwSList> ().Add (CwSValue::String (word));
    return value;
}

void FillListValue (benchmark::State& state)
{
    measure (state, listOfTexts);
}
void FillListStandard (benchmark::State& state)
{
    measure (state,
             []
             {
                 std::vector<std::string> list;
                 for (const std::string& word : words ())
                     list.push_back (word);
                 return list;
             });
}

void SortListValue (benchmark::State& state)
{
    const CwSValue list = listOfTexts ();
    measure (state,
             [&]
             {
                 // Each turn starts with a new list, so Sort never meets the order that an earlier
                 // turn left behind. Filling it is timed, as the copy in SortListStandard is.
                 CwSValue sorted = CwSValue::Default (CwSTypeDesc::InitList (CwSType::String));
                 sorted.Get<CwSList> ().Add (list);
                 sorted.Get<CwSList> ().Sort (true);
                 return sorted;
             });
}
void SortListStandard (benchmark::State& state)
{
    measure (state,
             []
             {
                 // The words are const and shared by the other tasks, so sorting needs a copy.
                 std::vector<std::string> sorted = words ();
                 std::ranges::sort (sorted);
                 return sorted;
             });
}

void SearchListValue (benchmark::State& state)
{
    // The last word is the worst case for a search from the front: it passes the whole list unless
    // an equal text stands earlier.
    const CwSValue list = listOfTexts (), wanted = CwSValue::String (words ().back ());
    measure (state, [&] { return *list.Get<CwSList> ().Find (wanted, 0); });
}
void SearchListStandard (benchmark::State& state)
{
    const std::string wanted = words ().back ();
    // The result is only a distance between iterators and holds no memory of its own.
    measure (state, [&] { return std::ranges::find (words (), wanted) - words ().begin (); });
}

void FillMapValue (benchmark::State& state)
{
    measure (state,
             []
             {
                 CwSValue value = CwSValue::Default (CwSTypeDesc::InitMap (CwSType::String, CwSType::Integer));
                 for (const std::string& word : words ())
                     value.Get<CwSMap> ().Set (CwSValue::String (word), CwSValue::Integer (1));
                 return value;
             });
}
void FillMapStandard (benchmark::State& state)
{
    measure (state,
             []
             {
                 // Nothing is reserved, so the rehashing while the map grows belongs to the cost.
                 // A word that occurs twice sets its entry again, and the map may end with fewer
                 // than a million entries.
                 std::unordered_map<std::string, std::int64_t> map;
                 for (const std::string& word : words ())
                     map[word] = 1;
                 return map;
             });
}

void GrowTextValue (benchmark::State& state)
{
    measure (state,
             []
             {
                 CwSValue text = CwSValue::String ({});
                 for (const std::string& word : words ())
                     text.Append (word);
                 return text;
             });
}
void GrowTextStandard (benchmark::State& state)
{
    measure (state,
             []
             {
                 // Without a reserve the text moves to larger blocks as it grows to between 7 and
                 // 16 million characters. Spare capacity at the end counts in its bytes.
                 std::string text;
                 for (const std::string& word : words ())
                     text += word;
                 return text;
             });
}

// In this order CopyTextsValue is the first to call words (), while it prepares its source, so the
// list exists before any task that reads it is timed.
BENCHMARK (CopyNumbersValue)->Unit (benchmark::kMillisecond);
BENCHMARK (CopyNumbersStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (CopyTextsValue)->Unit (benchmark::kMillisecond);
BENCHMARK (CopyTextsStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (FillListValue)->Unit (benchmark::kMillisecond);
BENCHMARK (FillListStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (SortListValue)->Unit (benchmark::kMillisecond);
BENCHMARK (SortListStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (SearchListValue)->Unit (benchmark::kMillisecond);
BENCHMARK (SearchListStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (FillMapValue)->Unit (benchmark::kMillisecond);
BENCHMARK (FillMapStandard)->Unit (benchmark::kMillisecond);
BENCHMARK (GrowTextValue)->Unit (benchmark::kMillisecond);
BENCHMARK (GrowTextStandard)->Unit (benchmark::kMillisecond);
}
