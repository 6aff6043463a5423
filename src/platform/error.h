// Failures of the host as the numbers that callers test for.
//
// Every call of this room that fails leaves its number here, one per thread, until the next failure; success leaves
// it alone. The numbers are the ones that scripts, stored files and messages know; where the host reports errors of
// its own, errorOf translates them, and nobody else does.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform
{
using ErrorCode = std::uint32_t;

namespace error
{
inline constexpr ErrorCode none = 0;
inline constexpr ErrorCode invalidFunction = 1;
inline constexpr ErrorCode fileNotFound = 2;
inline constexpr ErrorCode pathNotFound = 3;
inline constexpr ErrorCode tooManyOpenFiles = 4;
inline constexpr ErrorCode accessDenied = 5;
inline constexpr ErrorCode invalidHandle = 6;
inline constexpr ErrorCode notEnoughMemory = 8;
inline constexpr ErrorCode invalidDrive = 15;
inline constexpr ErrorCode notSameDevice = 17;
inline constexpr ErrorCode noMoreFiles = 18;
inline constexpr ErrorCode writeProtected = 19;
inline constexpr ErrorCode generalFailure = 31;
inline constexpr ErrorCode sharingViolation = 32;
inline constexpr ErrorCode notSupported = 50;
inline constexpr ErrorCode badNetworkPath = 53;
inline constexpr ErrorCode networkNameDeleted = 64;
inline constexpr ErrorCode fileExists = 80;
inline constexpr ErrorCode alreadyAssigned = 85;
inline constexpr ErrorCode invalidParameter = 87;
inline constexpr ErrorCode brokenPipe = 109;
inline constexpr ErrorCode bufferOverflow = 111;
inline constexpr ErrorCode diskFull = 112;
inline constexpr ErrorCode waitTimeout = 121;
inline constexpr ErrorCode insufficientBuffer = 122;
inline constexpr ErrorCode invalidName = 123;
inline constexpr ErrorCode moduleNotFound = 126;
inline constexpr ErrorCode procedureNotFound = 127;
inline constexpr ErrorCode directoryNotEmpty = 145;
inline constexpr ErrorCode alreadyExists = 183;
inline constexpr ErrorCode badProgram = 193;
inline constexpr ErrorCode nameTooLong = 206;
inline constexpr ErrorCode pipeBusy = 231;
inline constexpr ErrorCode moreData = 234;
inline constexpr ErrorCode noMoreItems = 259;
inline constexpr ErrorCode notADirectory = 267;
inline constexpr ErrorCode ioPending = 997;
inline constexpr ErrorCode noToken = 1008;
inline constexpr ErrorCode registryDamaged = 1009;
inline constexpr ErrorCode keyDeleted = 1018;
inline constexpr ErrorCode noUnicodeTranslation = 1113;
inline constexpr ErrorCode ioDevice = 1117;
inline constexpr ErrorCode cancelled = 1223;
inline constexpr ErrorCode connectionRefused = 1225;
inline constexpr ErrorCode notAllPrivileges = 1300;
inline constexpr ErrorCode privilegeNotHeld = 1314;
inline constexpr ErrorCode logonFailure = 1326;
inline constexpr ErrorCode timeout = 1460;
inline constexpr ErrorCode resourceTypeNotFound = 1813;
inline constexpr ErrorCode cannotAccessFile = 1920;
inline constexpr ErrorCode invalidOperation = 4317;
}

// Whether nothing has that name, and not only that nobody may look.
constexpr bool isMissing (ErrorCode code) noexcept
{
    return code == error::fileNotFound || code == error::pathNotFound;
}

// The number of this thread's latest failure.
ErrorCode lastError () noexcept;
void setLastError (ErrorCode code) noexcept;

// Notes a failure; returns false, so that a failing call can end with it.
bool fail (ErrorCode code) noexcept;

// The number for an error of the host (errno).
ErrorCode errorOf (int hostError) noexcept;

// Notes the failure of the host call that has just returned.
bool failHost () noexcept;

// What the system says about a code, in the language of its user; nothing for codes that it does not know.
std::optional<std::string> describeError (ErrorCode code);
}
