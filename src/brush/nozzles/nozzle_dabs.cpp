#include "brush/nozzles/nozzle_dabs.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_walk.h"
#include "brush/dabs/expressions.h"
#include "brush/nozzles/nozzle.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/pixels/luminance.h"

#include <algorithm>

namespace canvora {

constexpr int element_is_outside = 388;      // message

NozzleRanks nozzle_ranks_from(const NozzleRanks& values)
{
    NozzleRanks ranks;
    for (size_t i = 0; i < ranks.size(); ++i) {
        const bool sequence = current_brush.method.rank_expressions[i] == ExpressionSource::sequence;
        ranks[i] = sequence ? next_in_sequence : std::min(values[i], fixed_one - 1);
    }
    return ranks;
}

std::optional<NozzleRanks> nozzle_ranks(const DabState& dab)
{
    const auto& sources = current_brush.method.rank_expressions;
    if (dab.velocity == first_dab_velocity && std::ranges::count(sources, ExpressionSource::direction))
        return std::nullopt;
    NozzleRanks values;
    std::ranges::transform(sources, values.begin(), [&](ExpressionSource source) {
        return evaluate_expression(source, ExpressionUse::full_turn, dab);
    });
    return nozzle_ranks_from(values);
}

static int choose_element(const NozzleRanks& ranks, bool advance)
{
    int element = 0;
    for (size_t rank = size_t(nozzle.grid.ranks); rank-- > 0;) {
        const int count = nozzle.grid.counts[rank];
        int& turn = nozzle.sequence[rank];
        if (ranks[rank] == next_in_sequence && advance)
            turn = (turn + 1) % count;
        element = element * count + (ranks[rank] == next_in_sequence ? turn : ranks[rank] * count >> 16);
    }
    return element;
}

// The top or left edge of an element of that size.
static int element_edge(Fixed center, int size)
{
    const int pixel = round_fixed(center);
    return nozzle_use_brush_grid ? pixel - (pixel % size + size) % size : pixel - size / 2;
}

static bool varies(ExpressionSource source, const ScaledLevel& level)
{
    return source != ExpressionSource::none || level.fraction < 0xFFFF;
}

// Less grain gives the element more of the second color.
static void draw_element_row(uint32_t* pixels, uint32_t* element, int count)
{
    const DabPaintParams& params = dab_params;
    if (params.grain.fraction < 0xFFFF) {
        std::array<uint32_t, tile_side> second;
        std::array<uint16_t, tile_side> weights;
        second.fill(params.second_color);
        weights.fill(uint16_t(0xFFFF - params.grain.fraction));
        mix_run(element, second.data(), weights.data(), count);
    }
    const CompositeLook look = {.opacity = params.opacity.fraction, .floater_mask_on = true,
                                .mask_on = params.selection_mode != SelectionMode::everywhere,
                                .mask_inverted = params.selection_mode == SelectionMode::inside};
    select_composite_method(look)(pixels, element, count);
    for (int i = 0; nozzle_add_to_mask && i < count; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | (std::min(pixels[i], element[i]) & 0xFF000000);
}

// In a mask, the element's luminance is painted.
static void draw_element_row(uint8_t* values, uint32_t* element, int count)
{
    const BrushMethodSettings& method = current_brush.method;
    const int second = int(luminance_of(dab_params.second_color));
    const int grain = varies(method.grain_expression, dab_params.grain) ? dab_params.grain.fraction / 2 : 0x8000;
    const int opacity = varies(method.opacity_expression, dab_params.opacity) ? dab_params.opacity.fraction : 0x10000;
    for (int i = 0; i < count; ++i) {
        const int paint = second + (((int(luminance_of(element[i])) - second) * grain + 0x4000) >> 15);
        const int weight = (opacity * int(255 - (element[i] >> 24)) >> 16) * 257 / 2;
        values[i] = uint8_t(values[i] - ((weight * (values[i] - paint) + 0x3FFF) >> 15));
    }
}

// `from` is the pixel of the nozzle for the top left corner of the area.
template <typename Pixel> static void draw_element(TiledBuffer& plane, const Rect& area, DabPlace from)
{
    constexpr int tile_width = tile_width_of<Pixel>;
    std::array<uint32_t, tile_width> element;
    visit_tiles<Pixel>(area, [&](int column, int row, const Rect& part) {
        Tile* tile = save_tile_before_write(stroke.undo, plane, column, row);
        const TilePin pin(tile);
        const int count = rect_width(part);
        for (int y = part.top; tile && y < part.bottom; ++y) {
            read_tiled_row(nozzle.picture->image, from.row + y - area.top, from.column + part.left - area.left,
                           {element.data(), size_t(count)});
            Pixel* pixels = reinterpret_cast<Pixel*>(tile->pixels) + y % tile_side * tile_width + part.left % tile_width;
            draw_element_row(pixels, element.data(), count);
        }
    });
}

Rect draw_nozzle_element(Picture& target, FixedPoint point, const NozzleRanks& ranks, bool advance)
{
    if (!nozzle.picture)
        return {};
    if (!nozzle_grid_fits(nozzle.grid, *nozzle.picture)) {
        use_nozzle(nullptr);            // so that the user is told only once
        show_message(element_is_outside);
        return {};
    }
    const int height = nozzle.grid.element_height, width = nozzle.grid.element_width;
    const int element = choose_element(ranks, advance), columns = nozzle.picture->width / width;
    const int top = element_edge(point.y, height), left = element_edge(point.x, width);
    if (top >= target.height || left >= target.width || top + height <= 0 || left + width <= 0)
        return {};
    const Rect area = make_rect(std::max(top, 0), std::max(left, 0), std::min(top + height, target.height),
                                std::min(left + width, target.width));
    const DabPlace from = {element / columns * height + area.top - top, element % columns * width + area.left - left};
    if (stroke.mask && stroke.mask->plane)
        draw_element<uint8_t>(stroke.mask->plane->plane, area, from);
    else
        draw_element<uint32_t>(target.image, area, from);
    mark_document_changed();
    return area;
}

}  // namespace canvora
