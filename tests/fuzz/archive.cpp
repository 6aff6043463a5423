// Archives come from anybody.
#include "archive/CuArc.h"
#include "archive/CuArcBlock.h"
#include "report/CuMsgSink.h"

#include "changes.h"

namespace
{
// One of each version that is written, and one block alone.
std::vector<std::string> makeArchives ()
{
    platform::createDirectory ({"C:\\in"});
    platform::createDirectory ({"C:\\in\\sub"});
    writeFile ("C:\\in\\sub\\text", std::string (9000, 't'));
    writeFile ("C:\\in\\short", "short");
    std::vector<std::string> archives;
    // All three are packed to the same path, each replacing the last, and read into memory before
    // the next one is made.
    for (const CuArc::CreateOptions& options :
         {CuArc::CreateOptions {.wide = false, .directory = false, .encipheredNames = false, .title = "title"},
          CuArc::CreateOptions {.encipheredNames = false}, CuArc::CreateOptions {}})
    {
        if (!CuArc::PackDirectory ("C:\\a.qvk", "C:\\in", {}, options))
            std::abort ();
        archives.push_back (platform::readFile ({"C:\\a.qvk"}).value ());
    }
    CuArc::PackToBuffer (archives.emplace_back (), "", std::string (100, 'b'), CuArc::Compress | CuArc::Encipher);
    return archives;
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    static const std::string home = makeHome ();
    static const std::vector<std::string> archives = makeArchives ();
    static const std::size_t known = platform::listDirectory ({"C:\\"})->size ();
    if (size == 0)
        return 0;
    // The first byte picks the archive, and each further three give a place and its new value: 5,
    // 0, 7, 65 takes archive 5 % 4 = 1 and sets its byte 7 to 65.
    const std::string archive = changed (archives, {data, size});

    CuMsgSink::ClearError ();
    std::string_view rest = archive;
    // The same bytes are also tried as a lone block. The result is ignored, since a refusal is as
    // good as an answer.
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
    std::filesystem::remove_all (home + "/drive_c/out");
    if (platform::listDirectory ({"C:\\"})->size () != known || platform::listDirectory ({"C:\\in"})->size () != 2)
        std::abort (); // something was written elsewhere
    return 0;
}
