/*
 * Checks that a seed makes the sequence repeat, while another seed, another thread and two calls
 * of `randomBytes` give different values.
 */
#include "platform/random.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace
{
// Long enough that two unlike sequences hardly match by chance.
std::vector<int> draw ()
{
    std::vector<int> values (50);
    for (int& value : values)
        value = platform::randomNumber ();
    return values;
}
}

TEST (Random, repeatsOnlyOnDemand)
{
    platform::seedRandom (42);
    const auto first = draw ();
    platform::seedRandom (42);
    EXPECT_EQ (draw (), first);
    platform::seedRandom (0);
    EXPECT_NE (draw (), first);

    std::vector<int> other;
    std::thread ([&] { other = draw (); }).join ();
    EXPECT_NE (other, draw ());
    EXPECT_NE (platform::randomBytes (16), platform::randomBytes (16));
}
