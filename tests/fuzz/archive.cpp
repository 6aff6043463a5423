// Archives come from anybody. The input is a list of changes to a good one: where, and which byte stands there then.
//
// No fuzzer guesses a checksum or a key, but whoever makes an archive knows them. So in this program the checksum of
// everything is 0 and the cipher changes nothing; its link options let these definitions win.
#include "archive/CuArc.h"
#include "archive/CuArcBlock.h"
#include "base/CuCrc.h"
#include "base/CuMsgSink.h"
#include "files/CuBlowFish.h"
#include "platform/files.h"

#include <cstdlib>
#include <filesystem>

std::uint32_t CuCrc32 (std::uint32_t, std::string_view)
{
    return 0;
}

std::string CuBlowFish::Pack (std::string_view data, CuEnvelope envelope) const
{
    std::string result (data);
    result.resize ((data.size () + (envelope == CuEnvelope::With ? 14 : 7)) / 8 * 8);
    return result;
}

std::optional<std::string> CuBlowFish::Unpack (std::string_view data, CuEnvelope) const
{
    return data.size () % 8 == 0 ? std::optional<std::string> (data) : std::nullopt;
}

namespace
{
const std::string Home = "/dev/shm/velantis-fuzz";

void writeFile (const std::string& path, std::string_view content)
{
    platform::File (path, {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways})
        .write (content);
}

// One of each version that is written, and one block alone.
std::vector<std::string> makeArchives ()
{
    std::filesystem::remove_all (Home);
    std::filesystem::create_directory (Home);
    setenv ("VELANTIS_HOME", Home.c_str (), 1);
    platform::createDirectory ("C:\\in");
    platform::createDirectory ("C:\\in\\sub");
    writeFile ("C:\\in\\sub\\text", std::string (9000, 't'));
    writeFile ("C:\\in\\short", "short");
    std::vector<std::string> archives;
    for (const CuArc::CreateOptions& options :
         {CuArc::CreateOptions {.wide = false, .directory = false, .encipheredNames = false, .title = "title"},
          CuArc::CreateOptions {.encipheredNames = false}, CuArc::CreateOptions {}})
    {
        if (!CuArc::PackDirectory ("C:\\a.qvk", "C:\\in", {}, options))
            std::abort ();
        archives.push_back (platform::readFile ("C:\\a.qvk").value ());
    }
    CuArc::PackToBuffer (archives.emplace_back (), "", std::string (100, 'b'), CuArc::Compress | CuArc::Encipher);
    return archives;
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    static const std::vector<std::string> archives = makeArchives ();
    static const std::size_t known = platform::listDirectory ("C:\\")->size ();
    if (size == 0)
        return 0;
    std::string archive = archives[data[0] % archives.size ()];
    for (std::size_t i = 1; i + 2 < size; i += 3)
        archive[(data[i] << 8 | data[i + 1]) % archive.size ()] = static_cast<char> (data[i + 2]);

    CuMsgSink::ClearError ();
    std::string_view rest = archive;
    CuArc::UnpackFromBuffer (rest, "", CuArc::Compress | CuArc::Encipher);
    writeFile ("C:\\a.qvk", archive);
    int failures = 0;
    CuArc::Extract ("C:\\a.qvk", "C:\\out", nullptr, &failures);
    if (auto entries = CuArc::ReadDirectoryFile ("C:\\a.qvk", false))
    {
        for (CuArcEntry& entry : *entries)
            entry.selected = true;
        CuArc::Extract ("C:\\a.qvk", "C:\\out", nullptr, nullptr, &*entries);
    }
    std::filesystem::remove_all (Home + "/drive_c/out");
    if (platform::listDirectory ("C:\\")->size () != known || platform::listDirectory ("C:\\in")->size () != 2)
        std::abort (); // something was written elsewhere
    return 0;
}
