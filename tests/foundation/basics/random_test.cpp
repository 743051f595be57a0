/*
 * Checks the generator that multiplies its state by 16807 modulo 2^31 - 1. All calls share one
 * global state, so each test sets it first. Single steps serve as the reference for random_run.
 */
#include "foundation/basics/random.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <set>
#include <vector>

using namespace canvora;

TEST(Random, AStateRepeatsItsSequence)
{
    set_random_state(1);
    EXPECT_EQ(random_next(), 16807);
    // Starts at 1 because the first of the 10000 steps is already taken.
    for (int i = 1; i < 10000; ++i)
        random_next();
    EXPECT_EQ(random_seed(), 1043618065);   // the published value of this generator
}

TEST(Random, NoStateFreezesTheSequence)
{
    // 0 and both signs of 0x7FFFFFFF are zero modulo 2^31 - 1, and a zero state would never change
    // again.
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

TEST(Random, RunGivesTheStatesOfSingleSteps)
{
    for (int32_t seed : {1, 16807, 0x7FFFFFFE, -5, INT32_MIN}) {
        for (int count : {0, 1, 8, 21}) {
            SCOPED_TRACE(testing::Message() << "seed " << seed << ", " << count << " numbers");
            set_random_state(seed);
            std::vector<int32_t> expected(count);
            for (int32_t& state : expected)
                state = random_next();
            const int32_t next = random_next();

            set_random_state(seed);
            std::vector<int32_t> run(count);
            random_run(run.data(), count);
            EXPECT_EQ(run, expected);
            // The run must also leave the state where single steps leave it.
            EXPECT_EQ(random_next(), next);
        }
    }
}
