// Copies many files into a directory that was just made for them. Nothing can be in their way there, so each takes a dozen
// host calls, and not the hundred of a file that may replace another one.
#pragma once

#include "platform/descriptor.h"
#include "platform/hostInfo.h"

#include <string_view>

namespace platform
{
class NewCopies
{
public:
    NewCopies (std::string_view source, std::string_view target);

    // With its times and the rights of a copy. False, and nothing is there, for whatever is not a plain file of moderate
    // size that can be read at once: who copies a single file knows what to do with it, or says what is wrong.
    bool add (std::string_view name);

private:
    bool fill (int from, const HostInfo& original, int to);

    Descriptor source_, target_;
    FileRecords records_;
    const std::uint32_t usualMode_;
};
}
