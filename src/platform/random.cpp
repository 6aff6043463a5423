/*
 * Each thread's generator is made at its first use, with a seed that randomBytes draws from the
 * kernel.
 */
#include "platform/random.h"

#include <random>

#include <sys/random.h>

namespace platform
{
namespace
{
std::uint32_t newSeed ()
{
    std::uint32_t seed = 0;
    // Zero is drawn again: minstd_rand would take it as 1.
    while (seed == 0)
        for (const char byte : randomBytes (sizeof seed))
            seed = seed << 8 | static_cast<unsigned char> (byte);
    return seed;
}

std::minstd_rand& generator ()
{
    thread_local std::minstd_rand own (newSeed ());
    return own;
}
}

int randomNumber () noexcept
{
    // Of the generator's 31 bits the upper 15 remain.
    return static_cast<int> (generator () () >> 16 & 0x7FFF);
}

void seedRandom (std::uint32_t seed) noexcept
{
    generator ().seed (seed ? seed : newSeed ());
}

std::string randomBytes (std::size_t count)
{
    std::string bytes (count, '\0');
    // A signal can cut getrandom short, so each round asks only for the bytes still lacking.
    for (std::size_t done = 0; done < count;)
        if (const ssize_t read = getrandom (bytes.data () + done, count - done, 0); read > 0)
            done += static_cast<std::size_t> (read);
    return bytes;
}
}
