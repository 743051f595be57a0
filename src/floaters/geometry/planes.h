#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>

// Images and stored masks behind one face, so that each geometric operation is written once.
// The bytes of a mask travel as the top bytes of pixels. All may evict; whatever returns false
// has met a tile that can't be had, of which the user is told.

namespace canvora {

struct Picture;
struct TiledBuffer;

struct Plane {
    TiledBuffer* buffer = nullptr;
    int height = 0, width = 0;
    bool is_mask = false;
};
Plane image_plane(Picture& picture);

constexpr uint32_t top_byte_bits = 0xFF000000, color_bits = 0x00FFFFFF;

void read_run(const Plane& plane, int row, int column, std::span<uint32_t> out);
bool write_run(const Plane& plane, int row, int column, std::span<const uint32_t> pixels);

// Visits the images, then each pair of stored masks, until `visit` returns false.
using PlanePairVisitor = std::function<bool(const Plane& from, const Plane& to)>;
bool for_each_plane(Picture& from, Picture& to, const PlanePairVisitor& visit);

// The same for a `visit` that brings each plane to a new size. What is seen of a floater keeps to colors that were seen.
bool for_each_resampled_plane(Picture& from, Picture& to, const PlanePairVisitor& visit);

// Brings a plane smoothly to the size of another. `stops` is asked after each row.
bool resample_plane(const Plane& from, const Plane& to, const std::function<bool(int rows)>& stops = {});

// Pixel (x, y) lands at (x + dx, y + dy); the rest of `to` gets `fill`.
bool copy_plane_shifted(const Plane& from, const Plane& to, int dx, int dy, uint32_t fill);

// A piece of a plane that is being rendered, row by row, and for each pixel a point of the source.
struct Block {
    static constexpr int side = 60;
    Rect area;
    int count = 0;
    std::array<Fixed, side * side> x, y;        // -16,384.0 at the least
    std::array<uint32_t, side * side> pixels;
};
constexpr Fixed lowest_block_point = -0x40000000;
// Has `render` set the pixels of every block, and writes them. Updates the progress, if `with_progress`.
bool render_blocks(const Plane& to, bool with_progress, const std::function<void(Block&)>& render);

struct Sampling {
    bool bilinear = false;                      // centers of pixels lie at one half; the edges repeat
    int64_t left = 0, top = 0, right = 0, bottom = 0;       // 16.16; points beyond these get `outside`
    uint32_t outside = 0;                       // its top byte is that of clear pixels
};
// Returns false when all points lie outside.
bool sample_block(const Plane& source, const Sampling& sampling, Block& block);

}  // namespace canvora
