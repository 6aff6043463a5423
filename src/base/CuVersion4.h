// A version in four parts, and addresses of the network: small values that compare part by part from the first.
#pragma once

#include "base/CuFormat.h"

#include <array>
#include <compare>
#include <cstdint>
#include <string>

struct CuVersion4
{
    std::array<std::uint16_t, 4> parts {};

    auto operator<=> (const CuVersion4&) const = default;

    // Without the last parts that are equal to `omit`; the first part always stands.
    std::string Text (std::uint16_t omit = 0) const
    {
        std::size_t count = parts.size ();
        while (count > 1 && parts[count - 1] == omit)
            --count;
        std::string text = CuFormat ("[*]", parts[0]);
        for (std::size_t i = 1; i < count; ++i)
            CuAppendFormat (text, ".[*]", parts[i]);
        return text;
    }
};

struct CuIp4Addr
{
    std::array<std::uint8_t, 4> bytes {};

    auto operator<=> (const CuIp4Addr&) const = default;
};

struct CuIp6Addr
{
    std::array<std::uint16_t, 8> groups {};

    auto operator<=> (const CuIp6Addr&) const = default;
};
