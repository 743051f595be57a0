#pragma once
#include <cstdint>
#include <memory>

// Small records of any size, thousands at a time: carved from large chunks and freed all at
// once. Each record carries a use count; records never move. Made for what a picture may have a
// hundred thousand of, such as the tiles of a mosaic.

namespace canvora {

struct VlrHeap;

void dispose_vlr_heap(VlrHeap* heap);       // frees every record too
struct VlrHeapDisposer {
    void operator()(VlrHeap* heap) const { dispose_vlr_heap(heap); }
};
using VlrHeapOwner = std::unique_ptr<VlrHeap, VlrHeapDisposer>;

// Null when the first chunk finds no memory.
VlrHeapOwner new_vlr_heap(int32_t chunk_size = 60000);

// Room for `size` bytes, 8-byte aligned and not cleared, with a use count of 1. Null when
// memory is short, or after a message when the size comes within 12 bytes of a chunk's.
void* VLRALLOC(VlrHeap& heap, int32_t size);
int32_t& vlr_use_count(void* record);           // whoever keeps the record too raises it
int32_t VLRFREE(VlrHeap& heap, void* record);   // returns the uses left; at 0 the space is free

}  // namespace canvora
