// Structured binary data, as a peer could send it: read by its own items, and by a reader that expects others.
#include "base/CuMemFmt.h"
#include "report/CuMsgSink.h"

#include <cstddef>
#include <cstdint>
#include <string>

namespace
{
// The order decides which type is asked for next, whatever the data holds. The product is cut to
// eight bits, which keeps the types changing: 7, 36, 181, 138 ask for GetMem, GetU32, GetU32 and
// GetU16. The first item that cannot be read ends the chunk.
void readChunk (CuMemFmt& buffer, std::uint8_t order)
{
    for (int item = 0; item < 1000; ++item, order = order * 5 + 1)
    {
        bool flag = false;
        std::uint16_t word = 0;
        std::uint32_t number = 0;
        std::string text;
        const bool read = order % 5 == 0   ? buffer.GetStr (1, text)
                          : order % 5 == 1 ? buffer.GetU32 (1, number)
                          : order % 5 == 2 ? buffer.GetMem (1, text)
                          : order % 5 == 3 ? buffer.GetU16 (1, word)
                                           : buffer.GetBool (1, flag);
        if (!read)
            return;
    }
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    if (size == 0)
        return 0;
    CuMsgSuppress quiet;
    // The first byte is kept for the order of the items, and only the rest is the message.
    const std::string_view memory (reinterpret_cast<const char*> (data + 1), size - 1);
    CuMemFmt buffer;
    if (!buffer.Attach (1, memory))
        return 0;
    for (int chunk = 0; chunk < 100; ++chunk)
    {
        std::string name;
        std::uint32_t version = 0;
        bool atEnd = false;
        if (!buffer.NextChunk (1, name, version, &atEnd) || atEnd)
            return 0;
        if (!buffer.OpenChunk (1, name, 0, version, version))
            return 0;
        // Each chunk starts again with the same first byte, so all are read in the same sequence
        // of types.
        readChunk (buffer, data[0]);
    }
    return 0;
}
