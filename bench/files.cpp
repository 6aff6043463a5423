// Walking a directory of 100,000 files and copying a large one, beside the host's plain calls for the same: each may
// take half as long again.
#include "platform/files/files.h"
#include "files/CuDriveCopy.h"
#include "files/CuFindFile.h"
#include "platform/files/home.h"

#include <benchmark/benchmark.h>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
// Lists, walks, copies and creates files through the program's own layers, with the host's calls
// as the measure for listing and copying. This function makes a temporary home with 100,000 empty
// files at its first call, and largeFile () puts 1 GB beside them. Both are called ahead of the
// timed loops, so that the preparation isn't measured. makeFiles adds to the same directory and is
// therefore registered last: before the others it would give them more entries to read.
const std::string& directory ()
{
    static const struct Files
    {
        Files ()
        {
            std::string home = std::filesystem::temp_directory_path () / "velantis-bench-XXXXXX";
            setenv ("VELANTIS_HOME", mkdtemp (home.data ()), 1);
            // Only now, as mkdtemp has just replaced the X's in home.
            path = home + "/files";
            std::filesystem::create_directory (path);
            // 7919 shares no factor with 100,000, so each number comes up exactly once but out of
            // order: 0, 7919, 15838, and 2947 for i = 13.
            for (int i = 0; i < 100'000; ++i)
                std::ofstream (path + "/Document " + std::to_string (i * 7919 % 100'000) + ".txt");
        }
        // The parent is the home, so the large file goes with it.
        ~Files () { std::filesystem::remove_all (std::filesystem::path (path).parent_path ()); }
        std::string path;
    } files;
    return files.path;
}

void hostCalls (benchmark::State& state)
{
    const std::string& path = directory ();
    for (auto _ : state)
    {
        DIR* const entries = opendir (path.c_str ());
        std::uint64_t size = 0;
        while (const dirent* const entry = readdir (entries))
        {
            struct stat info;
            // walk gets a size with each entry, so the twin has to ask for it too. Links are not
            // followed.
            if (fstatat (dirfd (entries), entry->d_name, &info, AT_SYMLINK_NOFOLLOW) == 0)
                size += static_cast<std::uint64_t> (info.st_size);
        }
        closedir (entries);
        benchmark::DoNotOptimize (size);
    }
}
BENCHMARK (hostCalls)->Unit (benchmark::kMillisecond);

void listDirectory (benchmark::State& state)
{
    const platform::Path path {platform::programPath (directory ())};
    for (auto _ : state)
        benchmark::DoNotOptimize (platform::listDirectory (path));
}
BENCHMARK (listDirectory)->Unit (benchmark::kMillisecond);

void walk (benchmark::State& state)
{
    const std::string path = platform::programPath (directory ());
    for (auto _ : state)
    {
        // A new visitor for each round, so the sum starts at 0 again.
        struct : CuFindFile
        {
            ReturnCode OnFile (std::string_view, const FINDDATA& entry) override
            {
                size += entry.size;
                return Continue;
            }
            std::uint64_t size = 0;
        } visitor;
        visitor.Find (path, "*.txt", CuFindFile::Files | CuFindFile::Recurse);
        benchmark::DoNotOptimize (visitor.size);
    }
}
BENCHMARK (walk)->Unit (benchmark::kMillisecond);

// A file of 1 GB and the place for its copy.
const std::string& largeFile ()
{
    static const std::string path = []
    {
        const std::string name = std::filesystem::path (directory ()).parent_path () / "large";
        std::ofstream file (name);
        std::string block (1 << 20, '\0');
        for (int i = 0; i < 1024; ++i)
        {
            // Neighbouring blocks differ; the pattern returns after 256 of them, when the char has
            // gone through all its values.
            std::fill (block.begin (), block.end (), static_cast<char> (i));
            file << block;
        }
        // The stream is closed when the lambda returns, so everything is written before a copy
        // starts.
        return name;
    }();
    return path;
}

void copyWithHostCalls (benchmark::State& state)
{
    const std::string source = largeFile (), target = source + " copy";
    for (auto _ : state)
    {
        const int in = open (source.c_str (), O_RDONLY),
                  out = open (target.c_str (), O_WRONLY | O_CREAT | O_TRUNC, 0666);
        // One call may copy less than it was asked for. The null offsets let both file positions
        // move on, until 0 marks the end or -1 an error.
        while (copy_file_range (in, nullptr, out, nullptr, 1 << 30, 0) > 0)
            ;
        close (in);
        close (out);
        // Removing the copy isn't timed, and it lets each round start without a target.
        state.PauseTiming ();
        std::filesystem::remove (target);
        state.ResumeTiming ();
    }
}
BENCHMARK (copyWithHostCalls)->Unit (benchmark::kMillisecond)->UseRealTime ()->Iterations (5);

void copyFile (benchmark::State& state)
{
    const std::string source = platform::programPath (largeFile ()), target = source + " copy";
    for (auto _ : state)
    {
        if (!CuDrive::CopyFile (source, target))
            state.SkipWithError ("not copied");
        state.PauseTiming ();
        // The same file as target, but by its host path, which std::filesystem needs.
        std::filesystem::remove (largeFile () + " copy");
        state.ResumeTiming ();
    }
}
BENCHMARK (copyFile)->Unit (benchmark::kMillisecond)->UseRealTime ()->Iterations (5);

// Each new name must first be searched for in all letter cases.
void makeFiles (benchmark::State& state)
{
    const platform::Path path {platform::programPath (directory ())};
    // Counts on through all rounds, so no name comes twice: New 0 to New 4999.
    int number = 0;
    for (auto _ : state)
        platform::File (path + "\\New " + std::to_string (number++),
                        {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways});
}
BENCHMARK (makeFiles)->Unit (benchmark::kMicrosecond)->Iterations (5000);
}
