/*
 * Works out how a picture lies in its window and which parts of that window must be drawn again.
 * update_view turns rotation and zoom into a pair of matrices, sizes the scroll space, pulls the
 * view inside it and then derives the rectangles that depend on the result. The invalidate
 * functions carry a changed picture rectangle to the picture's own window and to pictures that fit
 * the clone source. fill_tile_margins works on the stored pixels alone.
 */
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <vector>

namespace canvora {

void compute_scroll_space(Picture& picture)
{
    PictureView& view = picture.view;
    view.horizontal_margin = rect_width(view.content) * 4 / 5;
    view.vertical_margin = rect_height(view.content) * 4 / 5;
    const LongRect extent = picture_rect_to_scroll_rect(picture, whole_picture(picture));
    // The margins count on both sides: content 1,000 wide gives a margin of 800, so the space is
    // 1,600 wider than the extent.
    view.scroll_space = {0, 0, extent.bottom - extent.top + 2 * view.vertical_margin,
                         extent.right - extent.left + 2 * view.horizontal_margin};
    // Divided by this, the longer side fits 16 bits: 40,000 / 32767 + 1 is 2, which leaves 20,000.
    view.scroll_divisor = std::max(view.scroll_space.bottom, view.scroll_space.right) / 32767 + 1;
}

void compute_visible_picture_rect(Picture& picture)
{
    picture_rect_to_window(picture, nullptr, picture.view.visible_picture);
}

static ViewMatrix scaled(const ViewMatrix& m, int multiply, int divide)
{
    const auto scale = [&](Fixed value) { return value * multiply / divide; };
    return {scale(m.xx), scale(m.xy), scale(m.yx), scale(m.yy)};
}

static RealMatrix inverted(const ViewMatrix& m)
{
    // The determinant stays in 16.16, so entries divided by it become plain numbers: at double
    // zoom, 32768 / 16384 is 2. The lower bound keeps the divisor from reaching zero.
    const double determinant = std::max(1.0, (double(m.xx) * m.yy - double(m.xy) * m.yx) / fixed_one);
    return {m.yy / determinant, -m.xy / determinant, -m.yx / determinant, m.xx / determinant};
}

// Moves a stretch of `length` around `center` into the scroll space, the center with it.
static void pull_back(int32_t& center, int32_t length, int32_t space, int32_t& start, int32_t& end)
{
    start = center - length / 2;
    // With center 100, length 300 and space 1,000, start goes from -50 to 0 and center to 150. In
    // a space shorter than the stretch, the start is 0.
    const int32_t inside = std::clamp(start, 0, std::max(0, space - length));
    center += inside - start;
    start = inside;
    end = start + length;
}

void update_view(Picture& picture, bool invalidate)
{
    PictureView& view = picture.view;
    const ViewMatrix& r = view.rotation;
    const int factor = get_zoom_factor(view);
    const int larger = view.zoom_index > 0 ? factor : 1, smaller = view.zoom_index < 0 ? factor : 1;
    // Swapping xy and yx inverts a rotation. Enlarging by 4 then divides the entries by 4, since a
    // window pixel covers a quarter of a picture pixel.
    view.inverse = scaled({r.xx, r.yx, r.xy, r.yy}, smaller, larger);
    view.forward = inverted(view.inverse);
    // The middle of an odd length lies within a pixel. From there, points of the window would
    // map to the neighbors of the pixels that they show.
    view.window_origin = {view.window_origin.x & ~0xFFFF, view.window_origin.y & ~0xFFFF};

    compute_scroll_space(picture);
    ScrollPoint center = picture_to_scroll_point(picture, view.scroll_origin);
    LongRect& visible = view.visible_scroll_rect;
    pull_back(center.v, rect_height(view.content), view.scroll_space.bottom, visible.top, visible.bottom);
    pull_back(center.h, rect_width(view.content), view.scroll_space.right, visible.left, visible.right);
    // The origin follows the pulled center, so the rectangles below must come after it.
    view.scroll_origin = scroll_point_to_picture(picture, center);

    compute_visible_picture_rect(picture);
    if (invalidate && picture.window)
        invalidate_window(picture.window);
    picture_rect_to_window(picture, &picture.selection.target_rect, picture.selection.target_window_rect);
}

static void invalidate_in_window(Picture& document, const Rect& rect)
{
    // Frames and points of objects reach so far beyond them, and objects beyond the picture.
    constexpr int mark_reach = 5;
    Rect seen = document.view.content;
    // A change of the whole picture leaves `seen` at the full content, including what surrounds
    // the picture.
    if (!document.window || (rect != whole_picture(document) && !changed_rect_to_window(document, rect, seen, mark_reach)))
        return;
    PortScope port(document.window);
    mtb_invalidate_rect(seen);
}

void invalidate_picture_rect(Picture& picture, const Rect& rect, const Picture* source)
{
    plugin_hooks.update_floaters(picture, source, rect);
    invalidate_in_window(picture, rect);
    invalidate_tracing_windows(picture, rect);
}

void invalidate_tracing_windows(const Picture& source, const Rect& rect)
{
    if (!tracing_paper_on || &source != clone_source_picture)
        return;
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (fits_clone_source(document))
            invalidate_in_window(document, rect);
    }
}

void fill_tile_margins(Picture& picture)
{
    const int right = picture.image.columns * tile_side, bottom = picture.image.rows * tile_side;
    // One buffer, as long as the longer side, serves both columns and rows. With tiles of 64, a
    // width of 100 would fill columns 100 to 127.
    const std::vector<uint32_t> paper(size_t(std::max(right, bottom)), paper_color | 0xFF000000);
    for (int x = picture.width; x < right; ++x)
        write_tiled_column(picture.image, 0, x, {paper.data(), size_t(bottom)});
    for (int y = picture.height; y < bottom; ++y)
        write_tiled_row(picture.image, y, 0, {paper.data(), size_t(right)});
}

}  // namespace canvora
