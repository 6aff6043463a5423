#include "platform/inside/descriptor.h"

#include <unistd.h>

namespace platform
{
void Descriptor::close () noexcept
{
    if (value_ >= 0)
        ::close (std::exchange (value_, -1));
}
}
