// Rights that a program holds but has to switch on before it uses them, and shutting down, which needs one.
#pragma once

#include "platform/machine/host.h"

#include <string_view>

namespace CuStuff
{
// Names such as "SeShutdownPrivilege". `wasEnabled` tells how to leave things as they were.
bool EnablePrivilege (std::string_view name, bool enable, bool* wasEnabled = nullptr);
bool EnableShutdownPrivilege ();

bool ShutDown (platform::ShutDownKind kind, platform::ShutDownMode mode);
}
