#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>
#include <functional>
#include <span>

// Single pixels and interpolated samples of a picture at any position. Beyond its edges a
// picture that tiles repeats itself; another one continues with its edge pixels. Pixels that
// can't be had read as 0. All may evict.

namespace canvora {

struct DrawnShape;
struct Group;
struct MaskPlane;
struct Picture;
enum class ShapePart;

struct PixelPlace {
    int x, y;
};
PixelPlace tiled_place(const Picture& picture, int64_t x, int64_t y);     // maps any position to a pixel inside
// A run that may begin and end beyond the edges of a picture that repeats, in pieces that lie inside. `first` counts the
// pixels of the run.
using PieceVisitor = std::function<void(int row, int column, size_t first, size_t count)>;
void for_each_repeated_piece(const Picture& picture, int row, int column, size_t count, const PieceVisitor& visit);
// Reads such a run.
using PieceReader = std::function<void(int row, int column, std::span<uint32_t> out)>;
void read_repeated_run(const Picture& picture, int row, int column, std::span<uint32_t> out, const PieceReader& read);

uint32_t get_picture_pixel(const Picture& picture, int x, int y);
uint32_t get_wet_pixel(const Picture& picture, int x, int y);       // of the wet layer; all bits set where no paint is
// For brushes that paint back what was there: the pixel before the current undo step. Ignores tiling.
uint32_t get_undo_image_pixel(const Picture& picture, int x, int y);
uint8_t sample_mask_plane(const Picture& picture, const MaskPlane& plane, int x, int y);

// With every visible object at that point laid over it.
uint32_t get_composite_pixel(const Picture& picture, int x, int y);
// Only the objects in a group or picture, at (x, y) from its top left; all bits set where none is.
uint32_t get_floaters_pixel(const Group& group, int x, int y);
// Lay a pixel over another by the composite method of a floater, or of a shape's part.
uint32_t composite_cruiser_pixel(const Picture& floater, uint32_t below, uint32_t above);
uint32_t composite_shape_pixel(const DrawnShape& shape, ShapePart part, uint32_t below, uint32_t above);

// Mean color of the point and four around it, with top byte 0; below a radius of 1.5 the
// pixel itself. Of a picture that is being painted, only pixels count that its selection lets be painted.
uint32_t average_picture_pixels(const Picture& picture, int x, int y, Fixed radius, bool is_painted = false);
uint32_t average_composite_pixels(const Picture& picture, int x, int y, Fixed radius, bool is_painted = false);

// What a brush paints into, and takes up colors from: the image of a picture, its wet layer, or a mask.
struct PaintedPlane {
    const Picture& picture;
    const MaskPlane* mask = nullptr;    // read as grays; null for the others
    bool wet_layer = false;
};
uint32_t get_painted_pixel(const PaintedPlane& plane, int x, int y);
uint32_t average_picture_pixels_dye(const PaintedPlane& plane, int x, int y, Fixed radius);      // the mean as dyes mix

// The four pixels around a point. Centers of pixels lie at one half.
struct BilinearNeighbours {
    std::array<uint32_t, 2> upper = {}, lower = {};     // left, right
    int x_fraction = 0, y_fraction = 0;                 // 0 to 32,767
};
BilinearNeighbours get_bilinear_neighbours(const Picture& picture, bool wet_layer, Fixed x, Fixed y);
uint32_t blend_four_pixels(const BilinearNeighbours& pixels);       // all four bytes
// The other blends round down: a pixel that goes through them again and again grows darker.
uint32_t blend_to_nearest(const BilinearNeighbours& pixels);

uint32_t sample_picture_bilinear(const Picture& picture, Fixed x, Fixed y);             // colors for a brush; top byte 0
uint32_t sample_picture_bilinear_clamped(const Picture& picture, Fixed x, Fixed y);     // never tiles; four bytes
uint32_t sample_undo_image_bilinear(const Picture& picture, Fixed x, Fixed y);          // the same before the step

// Channels times 16, so that a mean of many samples shows no steps: blue, green, red, top byte.
using FinePixel = std::array<int16_t, 4>;
FinePixel sample_picture_bilinear_fine(const Picture& picture, Fixed x, Fixed y);       // top byte 0
FinePixel sample_picture_bilinear_fine_alpha(const Picture& picture, Fixed x, Fixed y);

}  // namespace canvora
