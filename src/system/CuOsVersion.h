// Which system and which edition the program runs on.
//
// The answer is a code that grows with the releases, so that "at least this one" is a comparison, and that names the
// system in definitions and messages. It is found out once, from what the platform says of itself.
#pragma once

#include "platform/system.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct CuOsName
{
    int code;
    const char* shortName; // in definitions
    const char* displayName;
};

// In the order in which lists show them.
std::span<const CuOsName> CuOsNameTable () noexcept;

struct CuOsRecord
{
    int code = 0;
    std::uint32_t major = 0, minor = 0, build = 0;
    std::uint32_t productType = 0; // the edition's number
    int processorBits = 32;
    std::string servicePack;
    std::uint32_t releaseId = 0;
    std::string releaseIdError; // why it is not known
};

// The system of this process.
const CuOsRecord& CuOsInfo ();

// What a system of this description is.
CuOsRecord CuDetectOs (const platform::SystemTable& system);

// A system newer than the table knows.
inline constexpr int CuUnknownNewOs = 31000;

// Reports what went wrong while the system was found out, if anything did. For the program's start.
bool CuReportOsError ();
