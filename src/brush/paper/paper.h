#pragma once
#include "platform/base/fixed.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// The paper that strokes pass through: grain, one byte for each pixel, that repeats itself
// over the canvas. Low bytes take paint first.

namespace canvora {

// A row goes on with its beginning, so that a run across a tile never wraps.
constexpr int paper_stride(int width) { return std::max(width + 120, 300); }

struct PaperTexture {
    int width = 1, height = 1;
    int stride = paper_stride(1);
    std::vector<uint8_t> rows;          // height x stride bytes, then run_slack more
    // The pixel of a picture where the grain begins. Dabs take it the other way round, as the
    // place in the grain where the picture begins.
    int origin_row = 0, origin_column = 0;
};
extern PaperTexture current_paper;      // even grey until a paper is loaded

// `grain` has width x height bytes; both are at least 1.
PaperTexture make_paper_texture(int width, int height, std::span<const uint8_t> grain);
// High and low change places; the greys stay the same.
void invert_paper_grain(PaperTexture& paper);

// Its grain in another size, still without a seam and at least one pixel each way. None when it
// would be too large.
struct PaperGrainBytes {
    int width = 0, height = 0;
    std::vector<uint8_t> bytes;
};
std::optional<PaperGrainBytes> scale_paper_grain(const PaperGrainBytes& grain, Fixed scale);

// For each dab, before its rows are read: brushes may want the paper elsewhere every time.
void place_paper_grain();
// Under picture pixels x to x + count - 1 of row y, with run_slack bytes more. Good until the next call.
const uint8_t* get_paper_grain_row(int x, int y, int count);
// The same for who doesn't paint with dabs: the paper lies at its origin.
void read_paper_grain_row(int y, int x, std::span<uint8_t> out);

}  // namespace canvora
