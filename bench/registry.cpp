// What a read of the registry costs beside the SQLite calls that it cannot do without: a statement prepared once, two
// texts bound, one row fetched.
#include "settings/CwRegFile.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>
#include <filesystem>

namespace
{
// Reads and writes 1,000 registry values in a temporary home, and reads the same names from an
// SQLite table as the measure. fixture () makes the home and the values at its first use and is
// shared by all benchmarks. They go through its names in order and start over at the end, so
// 100,000 reads ask for each name 100 times.
constexpr int keys = 20, values = 50;

std::string keyName (int i)
{
    // Together with valueName () each i below 1,000 gives a pair of its own: 47 becomes Key7 and
    // Setting2. Neighbouring numbers differ in the key, so successive reads change keys.
    return "HKCU\\Software\\Morvane\\Control\\Key" + std::to_string (i % keys);
}

std::string valueName (int i)
{
    return "Setting" + std::to_string (i / keys % values);
}

// A home of its own with 1,000 values; the names that the reads ask for are made beforehand.
struct Fixture
{
    Fixture ()
    {
        std::string pattern = (std::filesystem::temp_directory_path () / "velantis-bench-XXXXXX").string ();
        home = mkdtemp (pattern.data ());
        // Must come before the first CuRegSetStr, so that the values go into this home and not
        // into the user's.
        setenv ("VELANTIS_HOME", home.c_str (), 1);
        for (int i = 0; i < keys * values; ++i)
        {
            names.push_back ({keyName (i), valueName (i)});
            CuRegSetStr (names.back ().first, names.back ().second, "the value of a setting");
        }
    }
    ~Fixture () { std::filesystem::remove_all (home); }

    std::filesystem::path home;
    std::vector<std::pair<std::string, std::string>> names;
};

const Fixture& fixture ()
{
    static const Fixture made;
    return made;
}

void readRegistry (benchmark::State& state)
{
    const auto& names = fixture ().names;
    std::size_t i = 0;
    for (auto _ : state)
    {
        const auto& [key, value] = names[i++ % names.size ()];
        benchmark::DoNotOptimize (CwReg::GetString (key, value));
    }
}
BENCHMARK (readRegistry)->Iterations (100000);

void readSqlite (benchmark::State& state)
{
    const std::filesystem::path file = fixture ().home / "twin";
    sqlite3* database = nullptr;
    sqlite3_open (file.c_str (), &database);
    // The primary key without a rowid keeps the rows themselves in key order, so a read is one
    // search. BEGIN stays open until the COMMIT below: the 1,000 inserts then wait for the disk
    // once.
    sqlite3_exec (database,
                  "PRAGMA journal_mode = WAL; CREATE TABLE value (key TEXT, name TEXT, data TEXT,"
                  " PRIMARY KEY (key, name)) WITHOUT ROWID; BEGIN",
                  nullptr, nullptr, nullptr);
    const auto run = [] (sqlite3_stmt* statement, const auto& name)
    {
        // SQLITE_STATIC means that SQLite makes no copy: the names must stay unchanged while they
        // are bound. They belong to the fixture, which outlives this benchmark.
        sqlite3_bind_text (statement, 1, name.first.data (), static_cast<int> (name.first.size ()), SQLITE_STATIC);
        sqlite3_bind_text (statement, 2, name.second.data (), static_cast<int> (name.second.size ()), SQLITE_STATIC);
        std::string data;
        // An insert gives no row, so the result stays empty there.
        if (sqlite3_step (statement) == SQLITE_ROW)
            data.assign (static_cast<const char*> (sqlite3_column_blob (statement, 0)),
                         sqlite3_column_bytes (statement, 0));
        // Without the reset the statement couldn't be bound again for the next name.
        sqlite3_reset (statement);
        return data;
    };
    const auto prepare = [&] (const char* sql)
    {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2 (database, sql, -1, &statement, nullptr);
        return statement;
    };
    const auto& names = fixture ().names;
    sqlite3_stmt* const insert = prepare ("INSERT INTO value VALUES (?1, ?2, 'the value of a setting')");
    for (const auto& name : names)
        run (insert, name);
    sqlite3_exec (database, "COMMIT", nullptr, nullptr, nullptr);

    sqlite3_stmt* const select = prepare ("SELECT data FROM value WHERE key = ?1 AND name = ?2");
    std::size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize (run (select, names[i++ % names.size ()]));
    // Statements go first: sqlite3_close refuses to close a database that still has some.
    sqlite3_finalize (insert);
    sqlite3_finalize (select);
    sqlite3_close (database);
}
BENCHMARK (readSqlite)->Iterations (100000);

void writeRegistry (benchmark::State& state)
{
    const auto& names = fixture ().names;
    std::size_t i = 0;
    for (auto _ : state)
    {
        const auto& [key, value] = names[i++ % names.size ()];
        // One call for each value, unlike restoreFile, which hands over all of them at once.
        CuRegSetStr (key, value, "another value");
    }
}
BENCHMARK (writeRegistry)->Iterations (10000);

// The 1,000 values of a registry file, which wait for the disk together.
void restoreFile (benchmark::State& state)
{
    CwRegTree tree;
    // Each value gets an entry of its own, so each of the 20 keys appears 50 times in the tree.
    for (const auto& [key, value] : fixture ().names)
        tree.push_back ({key, {{value, {}, CwRegValue::FromText ("restored")}}});
    for (auto _ : state)
        CwReg::WriteTree (tree);
}
BENCHMARK (restoreFile)->Iterations (10);
}
