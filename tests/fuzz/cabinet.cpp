// Cabinets, in every format and of every kind.
#include "archive/cabinetWriter.h"
#include "report/CuMsgSink.h"

#include "changes.h"

namespace
{
using namespace makers;

// Runs in step with the files that makeCabinets returns: the kind at an index belongs to the file
// at that index.
std::vector<Kind> kinds;

std::vector<std::string> makeCabinets ()
{
    std::vector<std::string> files;
    for (std::uint16_t format = 11; format <= 15; ++format)
        for (const auto& [kind, section] : {std::pair (Kind::Component, ""s),
                                            {Kind::Dialog, dialogSection (format)},
                                            {Kind::Function, functionSection (format)},
                                            {Kind::Deployment, deploymentSection (format, 17)}})
        {
            // Each cabinet is read back unchanged once, so that the changes start from a file that
            // is known to be readable.
            if (!write ("C:\\c", {.format = format, .kind = kind, .section = section}) ||
                !ReadCabinet ("C:\\c.qvk", {.kind = kind, .directory = "C:\\out"}))
                std::abort ();
            files.push_back (platform::readFile ({"C:\\c.qvk"}).value ());
            kinds.push_back (kind);
        }
    return files;
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    static const std::string home = makeHome ();
    static const std::vector<std::string> cabinets = makeCabinets ();
    if (size == 0)
        return 0;
    CuMsgSink::ClearError ();
    writeFile ("C:\\c.x", changed (cabinets, {data, size}));
    // The remainder is the same one that changed() uses to pick the file, so the reader is told
    // the kind of the cabinet it gets. With 20 files, a first byte of 25 gives index 5, the Dialog
    // of format 12.
    ReadCabinet ("C:\\c.x", {.kind = kinds[data[0] % kinds.size ()], .directory = "C:\\out"});
    std::filesystem::remove_all (home + "/drive_c/out");
    return 0;
}
