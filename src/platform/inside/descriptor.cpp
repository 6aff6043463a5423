#include "platform/inside/descriptor.h"

#include <unistd.h>

namespace platform
{
void Descriptor::close () noexcept
{
    if (value_ >= 0)
        ::close (std::exchange (value_, -1));
}

std::string openPath (int handle)
{
    return std::string (openPathStart) + std::to_string (handle);
}
}
