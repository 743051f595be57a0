#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <span>

// Changes the size of an image that streams through row by row, so that neither the old
// nor the new image must be in memory. Fewer rows and not more columns: box average;
// else cubic ("smooth") or linear interpolation.

namespace canvora {

enum class ResampleResult { done, stopped, cancelled };     // stopped by the row sink, cancelled by the user

struct ResampleSize {
    int height = 0, width = 0;
    bool operator==(const ResampleSize&) const = default;
};

bool shrinks(ResampleSize from, ResampleSize to);       // whether the result is a box average

using RowSource = std::function<void(std::span<uint32_t> row)>;         // fills in the next row of the old image
using RowSink = std::function<bool(std::span<const uint32_t> row)>;     // takes the next row of the new one; true: stop

// Beyond its edges an image ends, or it repeats, as a pattern does. The source then gives rows from -1 to
// height + 1, each with repeat_margin pixels more at both ends.
enum class ImageEdges { end, repeat };
constexpr int repeat_margin = 2;

// All four bytes of every pixel.
ResampleResult resample_rows(bool smooth, ResampleSize from, ResampleSize to, const RowSource& source,
                             const RowSink& sink, bool check_cancel, ImageEdges edges = ImageEdges::end);
// Only the top bytes; the other three come out as 0.
ResampleResult resample_top_bytes(bool smooth, ResampleSize from, ResampleSize to, const RowSource& source,
                                  const RowSink& sink, bool check_cancel, ImageEdges edges = ImageEdges::end);

// Weights of the samples at -1, 0, 1 and 2 for a point i / 256 after sample 0: the cubic
// through all four, times 8,192.
extern const std::array<std::array<int16_t, 4>, 256> cubic_weights;

}  // namespace canvora
