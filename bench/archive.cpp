// What an archive costs beside the work that nobody can spare it: packing, or unpacking, the same bytes and running
// them through the cipher. The archive must not take more than 1.3 times as long. The argument is the size of the
// files in MB; for 1024 allow a few minutes.
#include "archive/CuArc.h"
#include "archive/CuArcFormat.h"
#include "archive/CuZip.h"
#include "base/CuBlowFish.h"
#include "base/CuThreadContext.h"
#include "platform/files/files.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <random>

namespace
{
// Compares CuArc with the bare work behind it: the same generated bytes are packed and enciphered,
// or deciphered and unpacked, in memory and then through an archive on disk. Each benchmark first
// calls filesOf (), which makes the contents and writes them as the tree C:\in. The pieces have
// the archive's own chunk size, so both sides cut the data alike. unpackArchive reads the archive
// that packArchive has left for the same tree, or makes one before its time starts.
constexpr std::size_t Chunk = CuArcFormat::ChunkSize;

// Texts, tables of numbers and noise, in files from nothing to some megabytes: what people pack.
class Files
{
public:
    // The size is also the seed, so the same argument gives the same files again. The sum is
    // checked only between files: the last one may go beyond the wanted size by about 4 MB.
    explicit Files (std::size_t megabytes)
    {
        std::mt19937 random (megabytes);
        constexpr const char* words[] = {"the ", "program ", "file ",  "Größe ", "index ",
                                         "= ",   "42;\r\n",  "value ", "if "};
        for (std::size_t total = 0; total < megabytes << 20; total += contents.back ().size ())
        {
            std::string& content = contents.emplace_back ();
            // The shift is 0 to 22, which means 1 byte to 4 MB; a remainder of 10 gives 1,024
            // bytes. Small files are as frequent as large ones, but the large ones hold nearly all
            // bytes.
            const std::size_t size = std::size_t {1} << random () % 23;
            // Of the four values, 0 gives noise and 1 gives numbers below 50, each as one byte and
            // three zero bytes. 2 and 3 both give text, so about half of the files are text.
            const unsigned kind = random () % 4;
            while (content.size () < size)
                if (kind == 0)
                    content += static_cast<char> (random ());
                else if (kind == 1)
                    content.append (1, static_cast<char> (random () % 50)).append (3, '\0');
                else
                    content += words[random () % std::size (words)];
        }
    }

    std::vector<std::string> contents;
};

// A tree below a home of its own, written once for all runs.
const Files& filesOf (std::size_t megabytes)
{
    // 0 stands for no tree yet, so a size has to be above it. Only the last size is kept: going
    // from 64 to 1024 empties the drive and writes a new tree.
    static std::size_t known = 0;
    static std::unique_ptr<Files> files;
    if (known == megabytes)
        return *files;
    known = megabytes;
    files = std::make_unique<Files> (megabytes);
    const std::filesystem::path home = std::filesystem::temp_directory_path () / "velantis-bench-archive";
    std::filesystem::create_directories (home / "drive_c");
    for (const auto& entry : std::filesystem::directory_iterator (home / "drive_c")) // the program keeps its drive
        std::filesystem::remove_all (entry);
    // The calls below take paths on C:, so the home must be set before the first of them.
    setenv ("VELANTIS_HOME", home.c_str (), 1);
    platform::createDirectory ({"C:\\in"});
    for (std::size_t i = 0; i < files->contents.size (); ++i)
    {
        // Fifty files share a directory: number 120 becomes C:\in\2\120.
        const std::string directory = "C:\\in\\" + std::to_string (i / 50);
        platform::createDirectory ({directory});
        platform::File ({directory + '\\' + std::to_string (i)},
                        {.access = platform::Access::Write, .disposition = platform::Disposition::CreateNew})
            .write (files->contents[i]);
    }
    return *files;
}

template <class Work>
void forEachChunk (const Files& files, const Work& work)
{
    // An empty text gives no call, so work may rely on at least one byte, as data.size () - 1 does
    // in the callers. The last piece of a text may be shorter than Chunk.
    for (const std::string& content : files.contents)
        for (std::size_t i = 0; i < content.size (); i += Chunk)
            work (std::string_view (content).substr (i, Chunk));
}

void finish (benchmark::State& state)
{
    // The nominal size is counted and not the few bytes beyond it, the same for all four
    // benchmarks, so that their rates can be compared.
    state.SetBytesProcessed (state.iterations () * (state.range () << 20));
}

void packAlone (benchmark::State& state)
{
    const Files& files = filesOf (state.range ());
    const CuBlowFish cipher ("key");
    CuZipPacker packer;
    for (auto _ : state)
        forEachChunk (files,
                      [&] (std::string_view data)
                      {
                          // Packing pays only if it saves at least one byte, hence the limit.
                          // Without a result the cipher gets the piece as it was.
                          const auto packed = packer.Pack (data, data.size () - 1).value_or (data);
                          benchmark::DoNotOptimize (cipher.Pack (packed, CuEnvelope::Without));
                      });
    finish (state);
}

void packArchive (benchmark::State& state)
{
    filesOf (state.range ());
    for (auto _ : state)
        if (!CuArc::PackDirectory ("C:\\a.qvk", "C:\\in"))
            state.SkipWithError (std::string (CuThreadContext::Get ().details.Peek ()).c_str ());
    finish (state);
}

void unpackAlone (benchmark::State& state)
{
    const CuBlowFish cipher ("key");
    struct Piece
    {
        // Holds the enciphered bytes. packedLength equals length where packing saved nothing, and
        // that tells the timed loop to leave out the unpacking.
        std::string stored;
        std::size_t packedLength, length;
    };
    std::vector<Piece> pieces;
    CuZipPacker packer;
    forEachChunk (filesOf (state.range ()),
                  [&] (std::string_view data)
                  {
                      const auto packed = packer.Pack (data, data.size () - 1).value_or (data);
                      pieces.push_back ({cipher.Pack (packed, CuEnvelope::Without), packed.size (), data.size ()});
                  });
    CuZipUnpacker unpacker;
    for (auto _ : state)
        for (const Piece& piece : pieces)
        {
            const auto plain = cipher.Unpack (piece.stored, CuEnvelope::Without);
            if (piece.packedLength < piece.length)
                benchmark::DoNotOptimize (unpacker.Unpack (*plain, piece.length));
        }
    finish (state);
}

void unpackArchive (benchmark::State& state)
{
    filesOf (state.range ());
    // A change of size has emptied the drive, and so has the first call in a process; an archive
    // that is still here therefore belongs to this tree.
    if (!platform::fileInfo ({"C:\\a.qvk"}))
        CuArc::PackDirectory ("C:\\a.qvk", "C:\\in");
    int run = 0;
    // Each run extracts to a new directory, C:\out1, then C:\out2, so that it doesn't meet the
    // files of the run before.
    for (auto _ : state)
        if (!CuArc::Extract ("C:\\a.qvk", "C:\\out" + std::to_string (++run)))
            state.SkipWithError (std::string (CuThreadContext::Get ().details.Peek ()).c_str ());
    finish (state);
}
}

BENCHMARK (packAlone)->Arg (64)->Arg (1024)->Unit (benchmark::kMillisecond)->Iterations (1);
BENCHMARK (packArchive)->Arg (64)->Arg (1024)->Unit (benchmark::kMillisecond)->Iterations (1);
BENCHMARK (unpackAlone)->Arg (64)->Arg (1024)->Unit (benchmark::kMillisecond)->Iterations (1);
BENCHMARK (unpackArchive)->Arg (64)->Arg (1024)->Unit (benchmark::kMillisecond)->Iterations (1);
