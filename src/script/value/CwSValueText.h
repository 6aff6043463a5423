// The texts of single values: how numbers, dates, versions and addresses are written, and how they are read back.
//
// All readers report what they cannot read, quoting it, and then give nothing. Points in time count in units of 100
// nanoseconds since 1 January 1601.
#pragma once

#include "script/value/CwSValue.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

std::string FormatDateValue (std::uint64_t time);           // 5.3.2024
std::string FormatTimeValue (std::uint64_t time);           // 08:05:09
std::string FormatVersionValue (const CwSVersion& version); // 1.2.0.0
std::string FormatIpValue (CuIp4Addr address);              // 10.0.0.1
std::string FormatIp6Value (const CuIp6Addr& address);      // fe80::1
std::string_view FormatBoolValue (bool value) noexcept;     // True
std::string FormatBinaryValue (std::string_view bytes);     // 0a,ff

// "5.3.2024, 08:05:09", or "5.3.2024|08:05:09" in bar form; without `showTime`, midnight is left out.
std::string FormatDateTimeValue (std::uint64_t time, bool showTime = true, bool barForm = false);

std::optional<std::int64_t> ParseIntegerValue (std::string_view text, int base = 0); // 0: "0x" is hexadecimal
std::optional<double> ParseFloatValue (std::string_view text);
std::optional<bool> ParseBoolValue (std::string_view text);
std::optional<std::string> ParseBinaryValue (std::string_view text);
std::optional<CwSVersion> ParseVersionValue (std::string_view text, bool only16Bits = false);
std::optional<CuIp4Addr> ParseIpValue (std::string_view text);
std::optional<CuIp6Addr> ParseIp6Value (std::string_view text);

// With `barForm`, a text of two parts with "|" between them is taken as date and time, and the fitting part is read.
std::optional<std::uint64_t> ParseDateValue (std::string_view text, bool barForm = false);
std::optional<std::uint64_t> ParseTimeValue (std::string_view text, bool barForm = false);
std::optional<std::uint64_t> ParseDateTimeValue (std::string_view text, bool barForm = false);
