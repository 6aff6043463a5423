// What a 32-bit program asks about the 64-bit system below it.
//
// The system directory and the machine's registry have two views there. Scripts may ask for the 64-bit one, for a
// while (the counters below) or for one path (the marker ">64"); platform::NativeSystemView switches it for a scope.
#pragma once

#include "files/CuPath.h"
#include "platform/system.h"
#include "settings/CwReg.h"

namespace CuStuff
{
inline bool IsWow64 ()
{
    return platform::systemTable ().programIs32Bit && platform::systemTable ().is64Bit;
}

inline bool IsArm64 ()
{
    return platform::systemTable ().isArm;
}

// Whether the program gets the 32-bit view without asking.
inline bool FsRedirectionActive ()
{
    return !IsWow64 () || CuPath::RedirectionOffDepth <= 0;
}

inline bool RegRedirectionActive ()
{
    return !IsWow64 () || CwReg::RedirectionOffDepth <= 0;
}
}
