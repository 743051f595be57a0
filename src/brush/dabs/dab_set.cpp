#include "brush/dabs/dab_set.h"

#include "brush/dabs/bristles.h"
#include "brush/dabs/captured_dab.h"
#include "brush/dabs/dab_shape.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace canvora {

DabSet dab_set;

static constexpr int no_captured_dab = 292;

// From `from` to `to` in equal steps of about `wanted`.
struct Steps {
    int count = 1;
    double step = 0;
};

static Steps divide_range(double range, double wanted)
{
    constexpr double most = 1000;
    const double steps = range > 0 && wanted > 0 ? std::round(std::min(range / wanted, most)) : 0;
    if (steps < 1)
        return {};
    return {int(steps) + 1, range / steps};
}

// Where dabs may lie between whole pixels, in each direction.
static int phases_for(const BrushDabSettings& settings, Fixed size)
{
    if (settings.flags & dab_has_bristles)
        return 4;                       // hairs are fine, however large the dab is
    return size < 2 * fixed_one ? 8 : size < 10 * fixed_one ? 4 : size < 30 * fixed_one ? 2 : 1;
}

// Up to twice what the sliders allow. A damaged variant may ask for anything.
static Fixed possible_size(Fixed size) { return std::clamp(size, 0x100, 4'000 * fixed_one); }

static std::vector<Fixed> dab_sizes(const BrushDabSettings& settings)
{
    const Fixed min_size = possible_size(settings.min_size);
    const Fixed max_size = std::max(possible_size(settings.max_size), min_size);
    const Steps steps = divide_range(fixed_log(max_size) - fixed_log(min_size), fixed_log(settings.size_step));
    const Fixed ratio = fixed_exp(Fixed(std::lround(steps.step)));
    std::vector<Fixed> sizes = {min_size};
    while (int(sizes.size()) < steps.count)
        sizes.push_back(mtb_fixed_mul(sizes.back(), ratio));
    return sizes;
}

// For one angle. Small masks are mostly what holds them together.
static int64_t bytes_needed(const BrushDabSettings& settings, const std::vector<Fixed>& sizes)
{
    constexpr int64_t for_a_row = sizeof(DabRun) + sizeof(uint32_t), for_a_mask = sizeof(DabMask) + 80;
    int64_t bytes = 0;
    for (Fixed size : sizes) {
        const int64_t side = settings.flags & dab_is_pixel ? 1 : 2 * ((size >> 16) + dab_margin);
        const int64_t phases = phases_for(settings, size);
        bytes += (side * (side + for_a_row) + for_a_mask) * phases * phases;
    }
    return bytes;
}

static Nib build_nib(const BrushDabSettings& settings, Fixed size, Fixed angle, const CapturedTip& tip)
{
    Nib nib{size, dab_axes(angle, settings.squeeze), phases_for(settings, size), {}};
    const int step = fixed_one / nib.phases;
    for (int y = 0; y < fixed_one; y += step)
        for (int x = 0; x < fixed_one; x += step)
            nib.masks.push_back(render_dab_bitmap(settings, size, angle, x, y, tip));
    return nib;
}

static int reason_not_to_build(const BrushDabSettings& settings)
{
    if (settings.flags & dab_has_bristles)
        return load_point_set_marks() ? 0 : brush_cannot_paint;
    return settings.flags & dab_is_captured && captured_dab.data.empty() ? no_captured_dab : 0;
}

bool dab_set_can_be_built(const BrushDabSettings& settings) { return reason_not_to_build(settings) == 0; }

static Steps dab_angles(const BrushDabSettings& settings)
{
    constexpr double finest_angle = 2288;           // 2 degrees
    return divide_range(settings.angle_range, std::max<double>(settings.angle_step, finest_angle));
}

static Fixed angle_of_step(const BrushDabSettings& settings, const Steps& angles, size_t step)
{
    return fixed_add(settings.angle, int64_t(step) * int64_t(angles.step));
}

static void install_nibs(const BrushDabSettings& settings, std::vector<Nib> built, int angle_steps)
{
    dab_set = {};
    dab_set.nibs = std::move(built);
    dab_set.size_steps = int(dab_set.nibs.size()) / angle_steps;
    dab_set.angle_steps = angle_steps;
    dab_set.axes = dab_set.nibs.back().axes;
    dab_set.built_from = settings;
    for (const Nib& nib : dab_set.nibs) {
        for (const DabMask& mask : nib.masks) {
            dab_set.largest_height = std::max<int>(dab_set.largest_height, mask.height);
            dab_set.largest_width = std::max<int>(dab_set.largest_width, mask.width);
        }
    }
}

bool build_dab_set(const BrushDabSettings& settings)
{
    constexpr int64_t slow = 50'000'000;            // bytes
    constexpr int64_t too_slow = 2'000'000'000;     // to wait for, however much memory there is
    constexpr size_t most_nibs = INT16_MAX;
    if (const int message = reason_not_to_build(settings)) {
        show_message(message);
        return false;
    }
    const std::vector<Fixed> sizes = dab_sizes(settings);
    const Steps angles = dab_angles(settings);
    const int64_t bytes = bytes_needed(settings, sizes) * angles.count;
    const size_t nibs = sizes.size() * size_t(angles.count);
    dab_set = {};
    if (nibs > most_nibs || bytes > too_slow || !make_room_for(bytes)) {
        show_message(not_enough_memory);
        return false;
    }
    if (bytes > slow) {
        mtb_set_cursor(get_cursor(busy_cursor));
        user_abort = user_abort && token_is_being_played();
    }
    std::vector<Nib> built(nibs);       // no half set stays after a cancel or a failed allocation
    CapturedTip tip;
    size_t done = 0;                    // all angles of a size, then those of the next
    for (; done < nibs && !(bytes > slow && user_cancelled()); ++done) {
        const size_t size = done / size_t(angles.count), angle = done % size_t(angles.count);
        if (angle == 0)
            tip = captured_tip(settings, sizes[size]);
        built[angle * sizes.size() + size] = build_nib(settings, sizes[size], angle_of_step(settings, angles, angle), tip);
    }
    if (bytes > slow)
        mtb_init_cursor();
    if (done < nibs) {
        user_abort = token_is_being_played();       // then the script ends too
        return false;
    }
    install_nibs(settings, std::move(built), angles.count);
    return true;
}

bool adopt_dab_set(const BrushDabSettings& settings, std::vector<Nib> nibs)
{
    const std::vector<Fixed> sizes = dab_sizes(settings);
    const Steps angles = dab_angles(settings);
    if (nibs.size() != sizes.size() * size_t(angles.count))
        return false;
    for (size_t i = 0; i < nibs.size(); ++i) {
        Nib& nib = nibs[i];
        nib.size = sizes[i % sizes.size()];
        nib.axes = dab_axes(angle_of_step(settings, angles, i / sizes.size()), settings.squeeze);
        const int widest = 2 * ((nib.size >> 16) + 2 * dab_margin);
        if (std::ranges::any_of(nib.masks, [&](const DabMask& mask) { return std::max(mask.height, mask.width) > widest; }))
            return false;
    }
    install_nibs(settings, std::move(nibs), angles.count);
    return true;
}

bool dab_set_is_stale()
{
    constexpr uint16_t kinds = dab_is_pixel | dab_is_captured | dab_has_bristles;
    const auto shape_of = [](BrushDabSettings settings) {
        settings.flags &= kinds;
        settings.controls_options = {};
        settings.sizes_set_from = {};
        return settings;
    };
    return dab_set.nibs.empty() || shape_of(dab_set.built_from) != shape_of(current_brush.dab);
}

Rect dab_set_extent()
{
    int top = 0, left = 0, bottom = 0, right = 0;
    for (const Nib& nib : dab_set.nibs) {
        for (const DabMask& mask : nib.masks) {
            top = std::min<int>(top, -mask.origin_row);
            left = std::min<int>(left, -mask.origin_column);
            bottom = std::max(bottom, mask.height - mask.origin_row);
            right = std::max(right, mask.width - mask.origin_column);
        }
    }
    return make_rect(top, left, bottom, right);
}

void render_dab_preview(const BrushDabSettings& settings, Fixed size, Fixed angle, std::span<uint32_t> pixels,
                        int width, int height)
{
    std::fill(pixels.begin(), pixels.end(), 0xFFFFFFFF);
    if (settings.flags & dab_has_bristles) {
        const CoverageGrid grid = draw_point_set_preview(settings, possible_size(size), height, width);
        std::ranges::transform(grid.bytes, pixels.begin(), [](uint8_t coverage) { return 0x01010101u * (255u - coverage); });
        return;
    }
    size = possible_size(size);
    const DabMask mask =
        render_dab_bitmap(settings, size, angle, 0, 0, captured_tip(settings, size), std::max(width, height) / 2 + 1);
    const int top = height / 2 - mask.origin_row, left = width / 2 - mask.origin_column;
    for (const DabRun& run : mask.runs) {
        const int row = top + run.row;
        for (int i = 0; i < run.length; ++i) {
            const int column = left + run.column + i;
            if (row >= 0 && row < height && column >= 0 && column < width)
                pixels[size_t(row) * width + column] = 0x01010101u * (255u - mask.coverage[run.coverage + i]);
        }
    }
}

}  // namespace canvora
