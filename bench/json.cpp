// Reading and writing a JSON document of 100 MB, beside the reader that Qt brings. The limit is twice its time and
// memory ("bytes").
//
// One document is what programs exchange: records with texts, numbers, lists and further records in them. The other is
// what instruments write: a list of measured values.
#include "script/value/CwSTree.h"

#include <QByteArray>
#include <QJsonDocument>

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <random>
#include <string>

namespace
{
// Makes two texts of 100 MB and takes each through CwSTree and through Qt's reader and writer. The
// benchmark's argument chooses the text: 0 for the records, 1 for the measured values. The reading
// benchmarks also report how much the heap has grown; the writing ones parse before their time
// starts.
constexpr std::size_t documentSize = 100'000'000;

std::string records ()
{
    // A fixed seed, so each run reads the same text.
    std::mt19937 random (1);
    const auto number = [&] (unsigned below) { return std::to_string (random () % below); };
    std::string text = "[";
    while (text.size () < documentSize)
    {
        // The doubled backslashes in the path remain escapes in the JSON text, so the readers have
        // work with them too.
        text += "\n  { \"id\": " + number (10'000'000) + ", \"name\": \"Entry " + number (1'000'000) +
                "\", \"active\": " + (random () % 2 ? "true" : "false") + ", \"price\": " + number (1000) + '.' +
                number (100) + ",\n    \"path\": \"C:\\\\Data\\\\" + number (100'000) +
                ".txt\", \"tags\": [ \"red\", \"blue\", " + number (100) + " ], \"note\": null,\n" +
                "    \"owner\": { \"user\": \"user" + number (5000) + "\", \"comment\": \"" +
                std::string (random () % 60, 'x') + "\" } },";
    }
    // Each record ends with a comma; the last one becomes the closing bracket, as JSON allows no
    // comma there.
    text.back () = ']';
    return text;
}

std::string measuredValues ()
{
    std::mt19937 random (1);
    std::string text = "[";
    while (text.size () < documentSize)
        text += std::to_string (random () % 1000) + '.' + std::to_string (random () % 1'000'000) + ',';
    text.back () = ']';
    return text;
}

const std::string& document (std::int64_t kind)
{
    // Both texts are made at the first call, whichever is asked for, and so ahead of any measuring
    // of memory. kind isn't checked and must be 0 or 1.
    static const std::string made[] {records (), measuredValues ()};
    return made[kind];
}

std::size_t memory ()
{
    const struct mallinfo2 info = mallinfo2 ();
    // glibc counts large blocks, which it maps one by one, apart from the rest, so both numbers
    // are needed. Memory that was freed but not given back to the system isn't in them.
    return info.uordblks + info.hblkhd;
}

void ReadTree (benchmark::State& state)
{
    const std::string& text = document (state.range (0));
    for (auto turn : state)
    {
        const std::size_t before = memory ();
        CwSTree tree;
        if (!tree.JsonParse (text, 0))
            state.SkipWithError ("not read");
        // Taken while the tree still lives, so it shows what the finished tree holds and not the
        // peak during parsing. Each round replaces the number of the one before.
        state.counters["bytes"] = static_cast<double> (memory () - before);
    }
}

void ReadQt (benchmark::State& state)
{
    // Converted ahead of the loop, so neither the time nor the bytes contain this copy.
    const QByteArray text = QByteArray::fromStdString (document (state.range (0)));
    for (auto turn : state)
    {
        const std::size_t before = memory ();
        const QJsonDocument read = QJsonDocument::fromJson (text);
        if (read.isNull ())
            state.SkipWithError ("not read");
        state.counters["bytes"] = static_cast<double> (memory () - before);
    }
}

void WriteTree (benchmark::State& state)
{
    CwSTree tree;
    tree.JsonParse (document (state.range (0)), 0);
    for (auto turn : state)
        benchmark::DoNotOptimize (tree.JsonFormat (0));
}

void WriteQt (benchmark::State& state)
{
    const QJsonDocument read = QJsonDocument::fromJson (QByteArray::fromStdString (document (state.range (0))));
    for (auto turn : state)
        benchmark::DoNotOptimize (read.toJson ());
}

BENCHMARK (ReadTree)->Unit (benchmark::kMillisecond)->DenseRange (0, 1);
BENCHMARK (ReadQt)->Unit (benchmark::kMillisecond)->DenseRange (0, 1);
BENCHMARK (WriteTree)->Unit (benchmark::kMillisecond)->DenseRange (0, 1);
BENCHMARK (WriteQt)->Unit (benchmark::kMillisecond)->DenseRange (0, 1);
}
