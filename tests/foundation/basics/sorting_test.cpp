/*
 * Compares quick_sort with std::sort, then gives it comparisons that contradict themselves. The
 * comparison tells whether a belongs after b, so a > b sorts upwards. The fixed seeds repeat the
 * same numbers in every run.
 */
#include "foundation/basics/sorting.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

using namespace canvora;

TEST(QuickSort, SortsArraysOfEveryShape)
{
    std::mt19937 random(1);
    for (int count : {0, 1, 2, 10, 11, 12, 1000, 40000}) {
        // Few different values make long runs of equal ones; with 1 all are equal.
        for (int distinct : {1, 2, 50, 1 << 30}) {
            std::vector<int> numbers(static_cast<size_t>(count));
            for (int& number : numbers)
                number = int(random() % unsigned(distinct));
            std::vector<int> sorted = numbers;
            std::sort(sorted.begin(), sorted.end());
            quick_sort(numbers, [](int a, int b) { return a > b; });
            ASSERT_EQ(numbers, sorted) << count << " numbers, " << distinct << " different";
            // Starts from the upward order just made, so this is also the case of a fully reversed
            // array.
            quick_sort(numbers, [](int a, int b) { return a < b; });
            std::reverse(sorted.begin(), sorted.end());
            ASSERT_EQ(numbers, sorted);
        }
    }
}

TEST(QuickSort, SurvivesAComparisonWithoutOrder)
{
    std::mt19937 random(2);
    std::vector<int> numbers(5000);
    for (size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = int(i);
    std::vector<int> before = numbers;
    // Each number claims to belong after every other, so no scan may rely on the comparison to
    // stop it.
    quick_sort(numbers, [](int, int) { return true; });
    quick_sort(numbers, [&](int, int) { return random() % 2 == 0; });
    std::sort(numbers.begin(), numbers.end());
    EXPECT_EQ(numbers, before);     // all are still there
}
