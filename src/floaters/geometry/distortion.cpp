#include "floaters/geometry/distortion.h"

#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"
#include "selection/state/selection_changes.h"

#include <cmath>

namespace canvora {

constexpr int distort_step = 43, distorting_title = 155;

Projection compute_distort_coefficients(const Quad& corners)
{
    const auto [p0, p1, p2, p3] = corners;
    const double sum_x = p0.x - p1.x + p2.x - p3.x, sum_y = p0.y - p1.y + p2.y - p3.y;
    if (sum_x == 0 && sum_y == 0)
        return {p1.x - p0.x, p1.y - p0.y, 0, p2.x - p1.x, p2.y - p1.y, 0, p0.x, p0.y};
    const double dx1 = p1.x - p2.x, dy1 = p1.y - p2.y, dx2 = p3.x - p2.x, dy2 = p3.y - p2.y;
    const double divisor = dx1 * dy2 - dy1 * dx2;
    const double g = (sum_x * dy2 - sum_y * dx2) / divisor, h = (dx1 * sum_y - dy1 * sum_x) / divisor;
    return {p1.x * (g + 1) - p0.x, p1.y * (g + 1) - p0.y, g, p3.x * (h + 1) - p0.x, p3.y * (h + 1) - p0.y, h, p0.x, p0.y};
}

static RealPoint project(const Projection& p, double u, double v)
{
    const double divisor = p.g * u + p.h * v + 1;
    const RealPoint point = {(p.a * u + p.b * v + p.x0) / divisor, (p.d * u + p.e * v + p.y0) / divisor};
    return std::isfinite(point.x) && std::isfinite(point.y) ? point : RealPoint{p.x0, p.y0};
}

Quad compute_distort_midpoints(const Quad& corners)
{
    const Projection p = compute_distort_coefficients(corners);
    return {project(p, 0.5, 0), project(p, 1, 0.5), project(p, 0.5, 1), project(p, 0, 0.5)};
}

std::array<double, 9> inverse_coefficients(const Projection& p, int width, int height)
{
    return {width * (p.e - p.y0 * p.h),        height * (p.y0 * p.g - p.d),        p.d * p.h - p.e * p.g,
            width * (p.x0 * p.h - p.b),        height * (p.a - p.x0 * p.g),        p.b * p.g - p.a * p.h,
            width * (p.b * p.y0 - p.x0 * p.e), height * (p.x0 * p.d - p.a * p.y0), p.a * p.e - p.b * p.d};
}

static bool is_convex(const Quad& corners)
{
    int left_turns = 0, right_turns = 0;
    for (size_t i = 0; i < 4; ++i) {
        const RealPoint a = corners[i], b = corners[(i + 1) % 4], c = corners[(i + 2) % 4];
        const double turn = (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
        left_turns += turn < 0;
        right_turns += turn > 0;
    }
    return left_turns == 4 || right_turns == 4;
}

// One pixel more than the corners need on every side. Nothing after a message.
static std::optional<Rect> bounds_around(const Quad& corners)
{
    if (!is_convex(corners)) {
        show_message(impossible_transform);
        return std::nullopt;
    }
    const auto rounded = [](double value) { return std::trunc(value * fixed_one + 0.5) / fixed_one; };
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
    const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
    return checked_bounds(std::floor(rounded(top)) - 1, std::floor(rounded(left)) - 1, std::ceil(rounded(bottom)) + 1,
                          std::ceil(rounded(right)) + 1);
}

static PointMap map_through(const Projection& forward, const Rect& from)
{
    return [=](FixedPoint& point) {
        point = to_fixed_point(project(forward, (fixed_to_real(point.x) - from.left) / std::max(rect_width(from), 1),
                                       (fixed_to_real(point.y) - from.top) / std::max(rect_height(from), 1)));
    };
}

// The source points of the block's pixels, each moved by `shift` first. What is no number ends up outside.
CANVORA_WIDE_LOOPS static void find_source_points(const std::array<double, 9>& i, RealPoint shift, Block& block)
{
    const int width = rect_width(block.area);
    for (int row = 0; row < rect_height(block.area); ++row) {
        const double left = block.area.left + shift.x, y = block.area.top + row + shift.y;
        const double u = i[0] * left + i[3] * y + i[6], v = i[1] * left + i[4] * y + i[7],
                     divisor = i[2] * left + i[5] * y + i[8];
        const double u_step = i[0], v_step = i[1], divisor_step = i[2];
        Fixed* __restrict xs = &block.x[size_t(row * width)];
        Fixed* __restrict ys = &block.y[size_t(row * width)];
        for (int column = 0; column < width; ++column) {
            const auto limited = [](double value) {
                const double above = value > lowest_block_point ? value : lowest_block_point;
                return Fixed(above < INT32_MAX ? above : INT32_MAX);
            };
            const double scale = fixed_one / (divisor + column * divisor_step);
            xs[column] = limited((u + column * u_step) * scale + 0.5);
            ys[column] = limited((v + column * v_step) * scale + 0.5);
        }
    }
}

static void oversample_block(const Plane& from, const Sampling& sampling, const std::array<double, 9>& inverse, Block& block)
{
    constexpr size_t samples = 9;
    constexpr std::array<float, samples> alike = {1, 1, 1, 1, 1, 1, 1, 1, 1};
    const size_t count = size_t(block.count), bytes = count * 4;
    std::vector<uint16_t> sums(bytes);
    std::vector<uint32_t> all(samples * count);
    auto* pixels = reinterpret_cast<uint8_t*>(block.pixels.data());
    for (size_t sample = 0; sample < samples; ++sample) {
        find_source_points(inverse, {(int(sample) % 3 - 1) / 3.0, (int(sample) / 3 - 1) / 3.0}, block);
        sample_block(from, sampling, block);
        for (size_t i = 0; i < bytes; ++i)
            sums[i] = uint16_t(sums[i] + pixels[i]);
        std::copy_n(block.pixels.begin(), count, all.begin() + ptrdiff_t(sample * count));
    }
    for (size_t i = 0; i < bytes; ++i)
        pixels[i] = uint8_t((sums[i] + 4) / samples);
    if (from.is_mask)
        return;             // it has no colors to weigh
    for (size_t i = 0; i < count; ++i) {
        std::array<uint32_t, samples> nine;
        uint32_t differences = 0;
        for (size_t sample = 0; sample < samples; ++sample) {
            nine[sample] = all[sample * count + i];
            differences |= nine[sample] ^ nine[0];
        }
        if (differences >> 24)
            block.pixels[i] = weigh_by_opacity(nine, alike, sampling.outside & top_byte_bits, block.pixels[i]);
    }
}

static Owned<Picture> render_distortion(Picture& floater, Quad corners, const Rect& bounds, bool oversample)
{
    Owned<Picture> result = new_successor(floater, bounds);
    if (!result)
        return nullptr;
    result->look.floater_mask_on = true;
    for (RealPoint& corner : corners)
        corner = {corner.x - bounds.left, corner.y - bounds.top};
    const Projection forward = compute_distort_coefficients(corners);
    const std::array<double, 9> inverse = inverse_coefficients(forward, floater.width, floater.height);
    begin_progress(mtb_get_indexed_string(general_strings, distorting_title));
    const bool good = for_each_plane(floater, *result, [&](const Plane& from, const Plane& to) {
        constexpr int64_t half = fixed_one / 2;
        const uint32_t outside = from.is_mask ? unselected
                                              : clear_top_byte(*result) | (uint32_t(floater.paper_color) & color_bits);
        const Sampling sampling = {true, -half, -half, from.width * fixed_one - half, from.height * fixed_one - half, outside};
        return render_blocks(to, true, [&](Block& block) {
            if (oversample)
                return oversample_block(from, sampling, inverse, block);
            find_source_points(inverse, {}, block);
            sample_block(from, sampling, block);
        });
    });
    end_progress();
    map_picture_points(*result, map_through(forward, whole_picture(floater)));
    return good ? std::move(result) : nullptr;
}

bool apply_distort(const Quad& corners, bool oversample)
{
    Picture& document = *current_picture;
    const std::optional<Rect> bounds = bounds_around(corners);
    if (!bounds)
        return false;
    if (Picture* floater = image_of(document.current_cruiser)) {
        const auto distort = [&](Picture& masked) { return render_distortion(masked, corners, *bounds, oversample); };
        std::vector<Succession> distorted = make_successors({floater}, [&](Picture& plain) {
            return with_hiding_mask(plain, distort);
        });
        if (distorted.empty())
            return false;
        replace_floaters(document, std::move(distorted), begin_undo(document, undo_object_replaced, distort_step));
        ensure_selection_tool();
    } else {
        map_selected_shapes(document, map_through(compute_distort_coefficients(corners), get_selected_floaters_bounds()),
                            begin_object_undo(document, distort_step));
    }
    finish_object_change(document);
    return true;
}

}  // namespace canvora
