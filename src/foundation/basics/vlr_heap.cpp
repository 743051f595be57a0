#include "foundation/basics/vlr_heap.h"

#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"

#include <algorithm>
#include <list>
#include <new>
#include <vector>

namespace canvora {

namespace {

struct Chunk;

// Stands in front of every record.
struct RecordHeader {
    int32_t uses;
    int32_t size;       // of the whole record, with this
    Chunk* chunk;
};

constexpr int32_t alignment = 8;
static_assert(sizeof(RecordHeader) % alignment == 0);

constexpr int32_t round_up(int32_t size) { return (size + alignment - 1) / alignment * alignment; }

struct Hole {
    int32_t start, size;
};

struct Chunk {
    VlrHeap* heap;
    std::unique_ptr<uint8_t[]> data;
    std::vector<Hole> holes;        // in the order of their places; no two touch
};

RecordHeader* header_of(void* record) { return static_cast<RecordHeader*>(record) - 1; }

// Takes a record from the front of the first hole that is large enough.
void* carve(Chunk& chunk, int32_t size)
{
    const auto hole = std::find_if(chunk.holes.begin(), chunk.holes.end(),
                                   [&](const Hole& candidate) { return candidate.size >= size; });
    if (hole == chunk.holes.end())
        return nullptr;
    auto* header = new (chunk.data.get() + hole->start) RecordHeader{1, size, &chunk};
    hole->start += size;
    hole->size -= size;
    if (hole->size == 0)
        chunk.holes.erase(hole);
    return header + 1;
}

void give_back(Chunk& chunk, Hole space)
{
    const auto after = std::find_if(chunk.holes.begin(), chunk.holes.end(),
                                    [&](const Hole& hole) { return hole.start > space.start; });
    const bool joins_after = after != chunk.holes.end() && after->start == space.start + space.size;
    if (after != chunk.holes.begin() && (after - 1)->start + (after - 1)->size == space.start) {
        (after - 1)->size += space.size;
        if (joins_after) {
            (after - 1)->size += after->size;
            chunk.holes.erase(after);
        }
    } else if (joins_after) {
        after->start = space.start;
        after->size += space.size;
    } else {
        chunk.holes.insert(after, space);
    }
}

}  // namespace

struct VlrHeap {
    int32_t chunk_size;
    std::list<Chunk> chunks;
    std::list<Chunk>::iterator current;     // took the last record; the next search begins here
};

static bool add_vlr_chunk(VlrHeap& heap)
{
    const int32_t size = round_up(heap.chunk_size) + int32_t(sizeof(RecordHeader));
    if (!make_room_for(size))
        return false;
    std::unique_ptr<uint8_t[]> data(new (std::nothrow) uint8_t[size_t(size)]);
    if (!data)
        return false;
    heap.chunks.push_back({&heap, std::move(data), {{0, size}}});
    heap.current = std::prev(heap.chunks.end());
    return true;
}

VlrHeapOwner new_vlr_heap(int32_t chunk_size)
{
    VlrHeapOwner heap(new VlrHeap{chunk_size, {}, {}});
    return add_vlr_chunk(*heap) ? std::move(heap) : nullptr;
}

void dispose_vlr_heap(VlrHeap* heap) { delete heap; }

void* VLRALLOC(VlrHeap& heap, int32_t size)
{
    if (size < 0)
        return nullptr;
    if (size >= heap.chunk_size - 12) {
        debug_message("Corrupt hole size in VLRALLOC");
        return nullptr;
    }
    const int32_t whole_size = round_up(size) + int32_t(sizeof(RecordHeader));
    auto chunk = heap.current;
    do {
        if (void* record = carve(*chunk, whole_size)) {
            heap.current = chunk;
            return record;
        }
        if (++chunk == heap.chunks.end())
            chunk = heap.chunks.begin();
    } while (chunk != heap.current);
    return add_vlr_chunk(heap) ? carve(*heap.current, whole_size) : nullptr;
}

int32_t& vlr_use_count(void* record) { return header_of(record)->uses; }

int32_t VLRFREE(VlrHeap& heap, void* record)
{
    RecordHeader& header = *header_of(record);
    if (header.chunk->heap != &heap) {
        debug_message("Bad Table Address in VLRFREE");
        return header.uses;
    }
    if (--header.uses > 0)
        return header.uses;
    const auto start = int32_t(reinterpret_cast<uint8_t*>(&header) - header.chunk->data.get());
    give_back(*header.chunk, {start, header.size});
    return 0;
}

}  // namespace canvora
