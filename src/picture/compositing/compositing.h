#pragma once
#include "picture/compositing/sampling.h"
#include "picture/document/cruiser.h"
#include "platform/base/geometry.h"

#include <cstdint>
#include <span>

// The flattened picture: the image, the wet layer over it, and every visible object on top,
// from back to front, each by its own composite method. Top bytes are those of the image.
// All may evict.

namespace canvora {

// A run must lie inside the picture.
void composite_picture_row(const Picture& picture, int row, int column, std::span<uint32_t> out);

// For objects that change what lies beneath them, as a lens does: only what is behind `object`.
void composite_picture_row_below(const Picture& picture, const Cruiser& object, int row, int column,
                                 std::span<uint32_t> out);
void composite_picture_column_below(const Picture& picture, const Cruiser& object, int row, int column,
                                    std::span<uint32_t> out);
// Shapes that there is no room to render are left out.
BilinearNeighbours sample_composite_bilinear_below(Picture& picture, const Cruiser& object, Fixed x, Fixed y);

// Rows of `row_width` pixels that begin at `pixels`. `rect` must lie inside the picture.
void composite_picture_rect(const Picture& picture, const Rect& rect, uint32_t* pixels, int row_width);
// The same for one pixel, which may lie outside. Unlike get_composite_pixel() it has the wet paint too.
uint32_t get_visible_pixel(const Picture& picture, int x, int y);

// An effect's preview of an object: replacement colors, laid out like the composite that they
// go into. The object's own transparency and method apply.
struct EditedPixels {
    const Cruiser* object = nullptr;
    const uint32_t* pixels = nullptr;
};

// For previews: `rect` may reach beyond the picture, where it shows the paper color. Plug-in
// floaters are left out.
void composite_picture_rows_clipped(const Picture& picture, const Rect& rect, uint32_t* pixels, int row_width,
                                    const EditedPixels& edited = {});
void composite_picture_rows_for_preview(const Picture& picture, int row, int column, std::span<uint32_t> out,
                                        const EditedPixels& edited = {});

// False when an object simply covers what lies beneath.
bool cruiser_needs_blending(const Cruiser& object);

// Shapes that blend with floaters behind them are laid as floaters, rendered for a while.
// Marks those shapes and returns how many objects are not marked. With `dispose`, frees their renders.
int mark_shape_render_caches(Picture& picture, bool dispose);
// Returns the number of shapes rendered; shows a message when there is no room for one.
int render_shape_caches(Picture& picture, bool only_marked);
inline int build_shape_render_caches(Picture& picture) { return render_shape_caches(picture, false); }
inline void drop_shape_render_caches(Picture& picture) { mark_shape_render_caches(picture, true); }

}  // namespace canvora
