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

// Each row is followed by a repeat of its beginning, so that a run across a tile never wraps.
constexpr int paper_stride(int width) { return std::max(width + 120, 300); }

struct PaperTexture {
    int width = 1, height = 1;
    int stride = paper_stride(1);
    std::vector<uint8_t> rows;          // height x stride bytes, then run_slack more
    // The pixel of a picture where the grain begins. Dabs take it the other way round, as the
    // place in the grain where the picture begins.
    int origin_row = 0, origin_column = 0;
};
extern PaperTexture current_paper;      // even gray until a paper is loaded

// `grain` has width x height bytes; both are at least 1.
PaperTexture make_paper_texture(int width, int height, std::span<const uint8_t> grain);
// High and low change places; the grays stay the same.
void invert_paper_grain(PaperTexture& paper);

// Grain without the repeats at the ends of its rows.
struct PaperGrainBytes {
    int width = 0, height = 0;
    std::vector<uint8_t> bytes;
};
// Returns the grain in another size, still without a seam and at least one pixel each way, or
// nothing if it would be too large.
std::optional<PaperGrainBytes> rescale_paper_grain(const PaperGrainBytes& grain, Fixed scale);

// Call for each dab before its rows are read: some brushes move the paper for every dab.
void place_paper_grain();
// Returns the grain under `count` picture pixels from (x, y) on, with run_slack bytes more.
// Valid until the next call.
const uint8_t* get_paper_grain_row(int x, int y, int count);
// The same for effects and fills: the paper lies at its origin.
void read_paper_grain_row(int y, int x, std::span<uint8_t> out);

}  // namespace canvora
