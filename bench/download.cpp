// Downloading a gigabyte from this computer, beside the program curl: at least 0.8 times as fast, in memory that does
// not grow with the file.
#include "../tests/webServer.h"
#include "network/CuDownload.h"

#include <benchmark/benchmark.h>

#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>

namespace
{
// A server in this process sends the same gigabyte to curl and to CuStuff::DownloadUrl, and both
// store it below one temporary home. The server and the home are made at their first use, ahead of
// the timed loops, and stay until the program ends.
constexpr std::size_t size = 1 << 30;

WebServer& server ()
{
    static WebServer server (
        [] (const std::string&, const std::function<bool (std::string_view)>& send)
        {
            static const std::string block (1 << 20, 'x');
            send ("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string (size) + "\r\n\r\n");
            // 1,024 blocks of 1 MB make up exactly the announced length; another size has to
            // remain a multiple of the block. The loop ends early when send reports failure.
            for (std::size_t sent = 0; sent < size && send (block); sent += block.size ())
            {
            }
        });
    return server;
}

const std::string& home ()
{
    static const struct Home
    {
        // mkdtemp writes the final name into path itself, so the variable and the destructor mean
        // the same directory.
        Home () { setenv ("VELANTIS_HOME", mkdtemp (path.data ()), 1); }
        ~Home () { std::filesystem::remove_all (path); }
        std::string path = std::filesystem::temp_directory_path () / "velantis-bench-XXXXXX";
    } home;
    return home.path;
}

void curlProgram (benchmark::State& state)
{
    const std::string command = "curl -s -o '" + home () + "/file' " + server ().Url ("/");
    for (auto _ : state)
        if (std::system (command.c_str ()) != 0)
            state.SkipWithError ("curl failed");
    state.SetBytesProcessed (static_cast<std::int64_t> (state.iterations () * size));
}
BENCHMARK (curlProgram)->Unit (benchmark::kMillisecond)->UseRealTime ();

void download (benchmark::State& state)
{
    // Called for its effect alone: the home must be set before C:\file is used.
    home ();
    const std::string url = server ().Url ("/");
    for (auto _ : state)
    {
        CuDownload download {.url = url, .file = "C:\\file"};
        if (!CuStuff::DownloadUrl (download))
            state.SkipWithError ("the download failed");
    }
    rusage usage {};
    getrusage (RUSAGE_SELF, &usage);
    // Linux reports this peak in KB. It belongs to the whole process since its start, not to one
    // download.
    state.counters["peakMemoryMB"] = static_cast<double> (usage.ru_maxrss) / 1024;
    state.SetBytesProcessed (static_cast<std::int64_t> (state.iterations () * size));
}
BENCHMARK (download)->Unit (benchmark::kMillisecond)->UseRealTime ();
}
