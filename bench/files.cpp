// Walking a directory of 100,000 files, beside the host's plain calls for the same: the walk may take half as long again.
#include "platform/files.h"
#include "platform/home.h"

#include <benchmark/benchmark.h>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
const std::string& directory ()
{
    static const struct Files
    {
        Files ()
        {
            std::string home = std::filesystem::temp_directory_path () / "velantis-bench-XXXXXX";
            setenv ("VELANTIS_HOME", mkdtemp (home.data ()), 1);
            path = home + "/files";
            std::filesystem::create_directory (path);
            for (int i = 0; i < 100'000; ++i)
                std::ofstream (path + "/Document " + std::to_string (i * 7919 % 100'000) + ".txt");
        }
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
    const std::string path = platform::programPath (directory ());
    for (auto _ : state)
        benchmark::DoNotOptimize (platform::listDirectory (path));
}
BENCHMARK (listDirectory)->Unit (benchmark::kMillisecond);

// Each new name must first be searched for in all letter cases.
void makeFiles (benchmark::State& state)
{
    const std::string path = platform::programPath (directory ());
    int number = 0;
    for (auto _ : state)
        platform::File (path + "\\New " + std::to_string (number++),
                        {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways});
}
BENCHMARK (makeFiles)->Unit (benchmark::kMicrosecond)->Iterations (5000);
}
