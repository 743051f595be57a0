#include "floaters/geometry/shearing.h"

#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"

#include <cmath>
#include <numbers>

namespace canvora {

constexpr int rotating_title = 100;

// Each pixel with the one after it, as mix_pixels_with_alpha does it without the four-lane arithmetic.
// Returns whether neighbors differ both in their top bytes and in their colors, which those of a mask never do.
CANVORA_WIDE_LOOPS static bool mix_neighbors(const uint32_t* __restrict source, uint32_t* __restrict out, int count, int weight,
                                             const uint16_t* __restrict noise)
{
    uint32_t differences = 0;
    for (int i = 0; i < count; ++i) {
        const auto channel = [&](int shift) {
            const int from = source[i] >> shift & 255, to = source[i + 1] >> shift & 255;
            return uint32_t(from + (((to - from) * (weight >> 1) + noise[i]) >> 15)) << shift;
        };
        out[i] = channel(0) | channel(8) | channel(16) | channel(24);
        differences |= source[i] ^ source[i + 1];
    }
    return differences & top_byte_bits && differences & color_bits;
}

// Again where one of the two is clearer: colors are weighed by opacity.
CANVORA_WIDE_LOOPS static void weigh_neighbors(const uint32_t* source, uint32_t* out, int count, int weight, uint32_t clear)
{
    constexpr int piece = 32;           // of which most are opaque or clear throughout
    const float second = float(weight) / fixed_one;
    for (int begin = 0; begin < count; begin += piece) {
        const int end = std::min(begin + piece, count);
        uint32_t differences = 0;
        for (int i = begin; i < end; ++i)
            differences |= source[i] ^ source[i + 1];
        for (int i = begin; differences >> 24 && i < end; ++i) {
            if ((source[i] ^ source[i + 1]) >> 24)
                out[i] = weigh_by_opacity({source + i, 2}, std::array{1 - second, second}, clear, out[i]);
        }
    }
}

void shear_row(std::span<const uint32_t> source, double offset, std::span<uint32_t> result, uint32_t fill)
{
    const int whole = int(std::floor(offset)), length = int(result.size());
    const int begin = std::clamp(whole, 0, length), end = std::clamp(int(source.size()) + whole, begin, length);
    std::fill_n(result.begin(), begin, fill);
    std::fill(result.begin() + end, result.end(), fill);
    if (begin == end)
        return;
    const uint32_t* from = &source[size_t(begin - whole)];
    uint32_t* to = &result[size_t(begin)];
    const int count = end - begin;
    if (offset == whole) {
        std::copy_n(from, count, to);
        return;
    }
    const int weight = std::min(int((1 - (offset - whole)) * fixed_one), 0xFFFF);
    const auto faded = [&](std::array<uint32_t, 2> pair, uint32_t color) {
        uint32_t mixed = 0;
        mix_neighbors(pair.data(), &mixed, 1, weight, take_noise(1));
        return (mixed & top_byte_bits) | (color & color_bits);
    };
    to[0] = faded({fill, from[0]}, from[0]);
    for (int done = 1; done < count; done += max_noise_run) {
        const int piece = std::min(max_noise_run, count - done);
        if (mix_neighbors(from + done - 1, to + done, piece, weight, take_noise(piece)))
            weigh_neighbors(from + done - 1, to + done, piece, weight, fill & top_byte_bits);
    }
    if (end < length)
        to[count] = faded({source.back(), fill}, source.back());
}

namespace {

// Line number n moves by `offset + n * slope`.
struct Shear {
    double offset, slope;
};

struct Rotation {
    bool half_turn = false;             // comes first, so that the shears turn by a quarter at most
    double sheared_width = 0, height = 0, width = 0;
    Shear passes[3];
};

Rotation plan_rotation(int height, int width, double angle)
{
    constexpr double pi = std::numbers::pi;
    Rotation plan;
    plan.half_turn = std::abs(angle) > pi / 2;
    if (plan.half_turn)
        angle -= std::copysign(pi, angle);
    const double tangent = std::tan(angle / 2), sine = std::sin(angle), cosine = std::cos(angle), lean = std::abs(tangent);
    plan.sheared_width = std::floor(width + height * lean + 1);
    plan.height = std::floor(height * cosine + width * std::abs(sine) + 1);
    plan.width = std::floor(width * cosine + height * std::abs(sine) + 1);
    const bool back = angle < 0;
    plan.passes[0] = {back ? (height - 1) * lean : 0, tangent};
    plan.passes[1] = {back ? (height - 1) * lean * sine : (width - 1) * sine, -sine};
    plan.passes[2] = {(back ? (plan.height - 1) * lean : 0) - (width - 1) * sine * tangent, tangent};
    return plan;
}

bool is_cancelled(int pass, int line, int lines) { return update_progress(pass * 0x5555 + line * 0x5555 / lines); }

bool shear_rows(const Plane& from, const Plane& to, const Rotation& plan, int pass, uint32_t fill)
{
    const bool half_turn = plan.half_turn && pass == 0;
    std::vector<uint32_t> source(size_t(from.width)), result(size_t(to.width));
    for (int y = 0; y < to.height; ++y) {
        read_run(from, half_turn ? from.height - 1 - y : y, 0, source);
        if (half_turn)
            std::ranges::reverse(source);
        shear_row(source, plan.passes[pass].offset + y * plan.passes[pass].slope, result, fill);
        if (!write_run(to, y, 0, result) || is_cancelled(pass, y, to.height))
            return false;
    }
    return true;
}

// Columns are read and written in strips, so that each visit of a tile's row moves several pixels.
bool shear_columns(const Plane& from, const Plane& to, const Shear& shear, uint32_t fill)
{
    constexpr size_t strip = 24;
    const size_t old_height = size_t(from.height), height = size_t(to.height);
    std::vector<uint32_t> source(strip * old_height), result(strip * height);
    std::array<uint32_t, strip> pixels = {};
    for (int left = 0; left < to.width; left += strip) {
        const std::span run = std::span(pixels).first(std::min(strip, size_t(to.width - left)));
        for (size_t y = 0; y < old_height; ++y) {
            read_run(from, int(y), left, run);
            for (size_t x = 0; x < strip; ++x)
                source[x * old_height + y] = pixels[x];
        }
        for (size_t x = 0; x < run.size(); ++x)
            shear_row({&source[x * old_height], old_height}, shear.offset + (left + int(x)) * shear.slope,
                      {&result[x * height], height}, fill);
        for (size_t y = 0; y < height; ++y) {
            for (size_t x = 0; x < strip; ++x)
                pixels[x] = result[x * height + y];
            if (!write_run(to, int(y), left, run))
                return false;
        }
        if (is_cancelled(1, left, to.width))
            return false;
    }
    return true;
}

bool make_plane(const Plane& plane)
{
    if (new_tiled_buffer(*plane.buffer, plane.width, plane.height))
        return true;
    report_no_room_for_undo();
    return false;
}

bool rotate_plane(const Plane& from, const Plane& to, const Rotation& plan, uint32_t fill)
{
    TiledBuffer buffers[2];
    const Plane first = {&buffers[0], from.height, int(plan.sheared_width)}, second = {&buffers[1], to.height, first.width};
    if (!make_plane(first) || !shear_rows(from, first, plan, 0, fill) || !make_plane(second) ||
        !shear_columns(first, second, plan.passes[1], fill))
        return false;
    free_tiled_buffer(buffers[0]);
    return shear_rows(second, to, plan, 2, fill);
}

}  // namespace

Owned<Picture> rotate_picture(Picture& floater, double radians, uint32_t paper)
{
    constexpr double pi = std::numbers::pi;
    while (radians < pi)
        radians += 2 * pi;
    while (radians > pi)
        radians -= 2 * pi;
    const Rotation plan = plan_rotation(floater.height, floater.width, radians);
    const double top = floater.bounds.top + std::trunc((floater.height - plan.height) / 2);
    const double left = floater.bounds.left + std::trunc((floater.width - plan.width) / 2);
    const std::optional<Rect> bounds = checked_bounds(top, left, top + plan.height, left + plan.width);
    Owned<Picture> turned = bounds && checked_bounds(0, 0, 1, plan.sheared_width) ? new_successor(floater, *bounds) : nullptr;
    if (!turned)
        return nullptr;

    set_noise_place({});        // a replay must dither alike
    begin_progress(mtb_get_indexed_string(general_strings, rotating_title));
    const bool good = for_each_plane(floater, *turned, [&](const Plane& from, const Plane& to) {
        return rotate_plane(from, to, plan, from.is_mask ? unselected : clear_top_byte(floater) | (paper & color_bits));
    });
    end_progress();
    if (!good)
        return nullptr;

    const Fixed cosine = real_to_fixed(std::cos(radians)), sine = real_to_fixed(std::sin(radians));
    map_picture_points(*turned, [&](FixedPoint& point) {
        const Fixed x = fixed_add(point.x, -floater.width * 0x8000), y = fixed_add(point.y, -floater.height * 0x8000);
        point = {fixed_add(turned->width * 0x8000, int64_t(mtb_fixed_mul(cosine, x)) + mtb_fixed_mul(sine, y)),
                 fixed_add(turned->height * 0x8000, int64_t(mtb_fixed_mul(-sine, x)) + mtb_fixed_mul(cosine, y))};
    });
    return turned;
}

}  // namespace canvora
