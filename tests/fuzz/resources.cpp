// Compiled resource files.
#include "archive/CwCompRes.h"
#include "report/CuMsgSink.h"

#include "changes.h"

namespace
{
std::vector<std::string> makeResources ()
{
    // The files below are saved under the home, so it has to exist first.
    makeHome ();
    // A bitmap of 2 by 1 pixels with 24 bits each: a row of 6 bytes is filled up to 8, and 54 + 8
    // = 62. The numbers are little-endian and below 256, so setting their lowest byte is enough.
    std::string picture (62, '\0');
    picture.replace (0, 2, "BM");
    for (const auto& [place, value] : {std::pair (10, 54), {14, 40}, {18, 2}, {22, 1}, {28, 24}})
        picture[place] = static_cast<char> (value);
    std::vector<std::string> files;
    for (const std::uint32_t version : {2, 3, 4})
    {
        CwCompRes resources;
        resources.program = "program";
        resources.fileVersion = version;
        // One picture goes by two ids and the other by one, and the texts include an empty one, so
        // that these forms occur in the good files too.
        resources.bitmaps = {{.ids = {1, 2}, .file = picture}, {.ids = {3}, .file = picture}};
        resources.fives.resize (2);
        resources.pairs.resize (2);
        resources.texts = {{1, "text"}, {2, ""}};
        resources.blocks = {{{1, 2}, "data"}};
        if (!resources.Save ("C:\\r.res") || !resources.Load ("C:\\r.res", "", 0, ~0u))
            std::abort ();
        files.push_back (platform::readFile ({"C:\\r.res"}).value ());
    }
    return files;
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    static const std::vector<std::string> files = makeResources ();
    if (size == 0)
        return 0;
    CuMsgSink::ClearError ();
    writeFile ("C:\\r.res", changed (files, {data, size}));
    CwCompRes resources;
    // In an unchanged file, id 3 belongs to the second bitmap. The search is made only in what has
    // been loaded.
    if (resources.Load ("C:\\r.res", "", 0, ~0u))
        resources.FindBitmap (3);
    return 0;
}
