/*
 * Checks a heap that hands out records of varying length from chunks. Random filling and freeing
 * shows that neighbouring holes merge and that records don't disturb each other. A use count
 * delays the release, and a heap refuses records of another one. The hook room_maker decides
 * whether a further chunk may be added.
 */
#include "foundation/basics/vlr_heap.h"

#include "foundation/basics/memory_room.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

using namespace canvora;

TEST(VlrHeap, FreedRecordsOfAChunkBecomeOneHoleAgain)
{
    const VlrHeapOwner heap = new_vlr_heap(60000);
    room_maker = [](int64_t) { return false; };     // the first chunk has to do
    std::mt19937 random(3);
    for (int round = 0; round < 50; ++round) {
        std::vector<std::vector<uint8_t>> contents;
        std::vector<void*> records;
        for (;;) {
            // Each record is filled with its own number, so that an overlap shows when the
            // contents are compared.
            std::vector<uint8_t> content(random() % 900, uint8_t(records.size()));
            void* record = VLRALLOC(*heap, int32_t(content.size()));
            if (!record)
                break;
            ASSERT_EQ(reinterpret_cast<uintptr_t>(record) % 8, 0u);
            std::copy(content.begin(), content.end(), static_cast<uint8_t*>(record));
            records.push_back(record);
            contents.push_back(std::move(content));
        }
        // Even if all had the greatest length of 899 bytes, about 66 would go into 60000.
        ASSERT_GT(records.size(), 60u);
        while (!records.empty()) {
            // Freeing in random order leaves holes before, behind and on both sides of a record.
            const size_t i = random() % records.size();
            ASSERT_TRUE(std::equal(contents[i].begin(), contents[i].end(), static_cast<uint8_t*>(records[i])));
            ASSERT_EQ(VLRFREE(*heap, records[i]), 0);
            records.erase(records.begin() + long(i));
            contents.erase(contents.begin() + long(i));
        }
        // The largest record a chunk can hold fits only if all holes have become one.
        void* largest = VLRALLOC(*heap, 59987);
        ASSERT_TRUE(largest);
        VLRFREE(*heap, largest);
    }
    room_maker = [](int64_t) { return true; };
}

TEST(VlrHeap, SpaceStaysUntilTheLastUseEnds)
{
    const VlrHeapOwner heap = new_vlr_heap();
    void* record = VLRALLOC(*heap, 40000);
    vlr_use_count(record) = 2;
    EXPECT_EQ(VLRFREE(*heap, record), 1);
    // Twice 40000 exceeds one chunk, and the first record still holds its space.
    EXPECT_NE(VLRALLOC(*heap, 40000), record);      // in a second chunk
    EXPECT_EQ(VLRFREE(*heap, record), 0);
    EXPECT_EQ(VLRALLOC(*heap, 40000), record);
}

TEST(VlrHeap, RefusesWhatCannotBeRight)
{
    const VlrHeapOwner heap = new_vlr_heap(), other = new_vlr_heap();
    EXPECT_FALSE(VLRALLOC(*heap, 59988));
    EXPECT_FALSE(VLRALLOC(*heap, -1));
    void* record = VLRALLOC(*other, 0);
    // The refusal changes nothing: the right heap still frees the record at the first call.
    EXPECT_EQ(VLRFREE(*heap, record), 1);
    EXPECT_EQ(VLRFREE(*other, record), 0);
}
