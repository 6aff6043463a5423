// No fuzzer guesses a checksum or a key, but whoever makes a sealed file knows them. So in programs with these
// definitions the checksum of everything is 0, and the cipher changes nothing.
#include "base/CuBlowFish.h"
#include "base/CuCrc.h"

std::uint32_t CuCrc32 (std::uint32_t, std::string_view)
{
    return 0;
}

std::string CuBlowFish::Pack (std::string_view data, CuEnvelope envelope) const
{
    std::string result (data);
    result.resize ((data.size () + (envelope == CuEnvelope::With ? 14 : 7)) / 8 * 8);
    return result;
}

std::optional<std::string> CuBlowFish::Unpack (std::string_view data, CuEnvelope) const
{
    return data.size () % 8 == 0 ? std::optional<std::string> (data) : std::nullopt;
}
