// A failed system call: its number and its name, taken down at once, before anything else can fail.
#pragma once

#include "platform/error.h"

#include <string>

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
