#include "foundation/random.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <set>

using namespace canvora;

TEST(Random, AStateRepeatsItsSequence)
{
    set_random_state(1);
    EXPECT_EQ(random_next(), 16807);
    for (int i = 1; i < 10000; ++i)
        random_next();
    EXPECT_EQ(random_seed(), 1043618065);   // the published value of this generator
}

TEST(Random, NoStateFreezesTheSequence)
{
    for (int32_t state : {0, 0x7FFFFFFF, -0x7FFFFFFF, INT32_MIN, -5, 0x7FFFFFFE}) {
        set_random_state(state);
        std::set<int32_t> values;
        for (int i = 0; i < 100; ++i) {
            EXPECT_GT(random_next(), 0);
            values.insert(random_seed());
        }
        EXPECT_EQ(values.size(), 100u) << state;
    }
}
