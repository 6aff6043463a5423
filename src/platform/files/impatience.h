// For threads that read what somebody waits for in front of a window.
#pragma once

#include "platform/inside/servers.h"

#include <utility>

namespace platform
{
// While one is alive, its thread waits for no server that has gone: files there are missing, with error 53.
class Impatience
{
public:
    Impatience () = default;
    ~Impatience () { holdsWindows = before_; }
    Impatience (const Impatience&) = delete;
    Impatience& operator= (const Impatience&) = delete;

private:
    const bool before_ = std::exchange (holdsWindows, true);
};
}
