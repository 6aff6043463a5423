// A failed system call: its number and its name, taken down at once, before anything else can fail.
#pragma once

#include "platform/error.h"

#include <string>
#include <string_view>

struct CuSysError
{
    // Right behind the failing call, with the name that messages show for it.
    explicit CuSysError (const char* function = "") noexcept : code (platform::lastError ()), function (function) {}
    CuSysError (platform::ErrorCode code, const char* function) noexcept : code (code), function (function) {}

    platform::ErrorCode code;
    const char* function;
};

// The standard line of a message: label, number, description and failing call. Empty for code 0.
std::string CuSysErrorText (platform::ErrorCode code, std::string_view function = {});

// The same with a description that the caller has; an empty one is replaced.
std::string CuSysErrorLine (platform::ErrorCode code, std::string_view description, std::string_view function);

// Finds the number again in a text that holds such a line, whose label is one of the two; 0 when there is none.
platform::ErrorCode CuFindErrorCode (std::string_view text, std::string_view label, std::string_view otherLabel);

// The same for the line of CuSysErrorText, in either language.
platform::ErrorCode CuSysErrorCodeOf (std::string_view text);
