#include "selection/outlines/feather.h"

#include "foundation/dialogs/messages.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"
#include "selection/outlines/byte_rows.h"

#include <algorithm>
#include <functional>
#include <vector>

// A box blur is a pass along the rows and then one down the columns. The rows stream through
// both passes and through the second blur, so each is read and written once, and only as many
// are held as the box is high.

namespace canvora {

namespace {

constexpr int feathering_title = 101;

struct FeatherSize {
    int distance = 0;               // whole pixels of the amount
    int radius = 0;                 // of the box
    bool twice = false;
};

FeatherSize size_of(Fixed amount)
{
    const int distance = std::clamp(amount >> 16, 0, 127);
    return {distance, distance <= 2 ? distance : distance * 71 / 100, distance > 2};
}

Rect grown(Rect rect, int dh, int dv)
{
    mtb_inset_rect(rect, -dh, -dv);
    return rect;
}

// Both round down. The reciprocal is exact for all odd widths up to 257.
CANVORA_WIDE_LOOPS void divide_sums(const uint16_t* __restrict sums, uint8_t* __restrict out, int count, int width)
{
    const uint32_t reciprocal = (1 << 24) / uint32_t(width) + 1;
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(sums[i] * reciprocal >> 24);
}

// `totals` are running totals; they may wrap round, since their differences fit 16 bits.
CANVORA_WIDE_LOOPS void divide_totals(const uint16_t* __restrict totals, uint8_t* __restrict out, int count, int width)
{
    const uint32_t reciprocal = (1 << 24) / uint32_t(width) + 1;
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(uint16_t(totals[i + width] - totals[i]) * reciprocal >> 24);
}

CANVORA_WIDE_LOOPS void move_sums(uint16_t* __restrict sums, const uint8_t* entering, const uint8_t* leaving, int count)
{
    for (int i = 0; i < count; ++i)
        sums[i] = uint16_t(sums[i] + entering[i] - leaving[i]);
}

// One box blur. Rows are as wide as `area`, and are asked for in order from its top.
class BoxBlur {
public:
    using Source = std::function<void(int row, uint8_t* out)>;

    // The pass along the rows changes `rect`; the one down the columns a radius more on both sides.
    BoxBlur(const Rect& whole, const Rect& rect, int box_radius, Source rows)
        : area(whole), radius(box_radius), width(rect_width(whole)), source(std::move(rows)), next_row(whole.top),
          ring(size_t(ring_rows() * width)), sums(size_t(width)), totals(size_t(width + box() + 1))
    {
        mtb_intersect_rect(rect, area, along);
        mtb_intersect_rect(grown(rect, radius, 0), area, down);
    }

    void get_row(int row, uint8_t* out)
    {
        std::copy_n(blurred_along(row), width, out);
        if (row < down.top || row >= down.bottom)
            return;
        const int left = down.left - area.left, count = rect_width(down);
        if (row == down.top) {
            const std::vector<uint8_t> zeros(size_t(count), 0);
            for (int y = row - radius; y <= row + radius; ++y)
                move_sums(sums.data(), blurred_along(y) + left, zeros.data(), count);
        } else {
            const uint8_t* entering = blurred_along(row + radius);
            move_sums(sums.data(), entering + left, blurred_along(row - radius - 1) + left, count);
        }
        divide_sums(sums.data(), out + left, count, box());
    }

private:
    int box() const { return 2 * radius + 1; }
    int ring_rows() const { return box() + 1; }
    uint8_t* place_of(int row) { return &ring[size_t(row % ring_rows() * width)]; }

    const uint8_t* blurred_along(int row)
    {
        row = std::clamp<int>(row, area.top, area.bottom - 1);
        for (; next_row <= row; ++next_row) {
            source(next_row, place_of(next_row));
            if (next_row >= along.top && next_row < along.bottom)
                blur_row(place_of(next_row));
        }
        return place_of(row);
    }

    void blur_row(uint8_t* bytes)
    {
        const int left = along.left - area.left, right = along.right - area.left;
        uint16_t* total = totals.data() + 1;
        uint32_t sum = 0;
        int x = left - radius;
        for (; x < 0; ++x)
            *total++ = uint16_t(sum += bytes[0]);
#pragma GCC unroll 8
        for (const int end = std::min(right + radius, width); x < end; ++x)
            *total++ = uint16_t(sum += bytes[x]);
        for (; x < right + radius; ++x)
            *total++ = uint16_t(sum += bytes[width - 1]);
        divide_totals(totals.data(), bytes + left, right - left, box());
    }

    Rect area, along, down;
    int radius, width;
    Source source;
    int next_row;
    std::vector<uint8_t> ring;          // the latest rows, blurred along
    std::vector<uint16_t> sums;         // of the box, down each column
    std::vector<uint16_t> totals;
};

}  // namespace

Rect feathered_rect(const Rect& rect, Fixed amount)
{
    const FeatherSize size = size_of(amount);
    const int reach = size.distance + (size.twice ? 2 : 1) * size.radius;
    return grown(rect, reach, reach);
}

Rect feather_selection_rect(const BytePlane& plane, const Rect& rect, Fixed amount, bool show_progress)
{
    const FeatherSize size = size_of(amount);
    Rect area;
    if (!mtb_intersect_rect(feathered_rect(rect, amount), make_rect(0, 0, plane.height, plane.width), area) ||
        size.radius == 0)
        return area;
    std::vector<uint8_t> bytes(size_t(rect_width(area)));
    const Rect inner = grown(rect, size.distance, size.distance);
    BoxBlur first(area, inner, size.radius,
                  [&](int row, uint8_t* out) { read_byte_row(plane, row, area.left, {out, bytes.size()}); });
    BoxBlur second(area, grown(inner, size.radius, size.radius), size.radius,
                   [&](int row, uint8_t* out) { first.get_row(row, out); });
    if (show_progress)
        begin_progress(mtb_get_indexed_string(general_strings, feathering_title));
    for (int row = area.top; row < area.bottom; ++row) {
        if (show_progress && row % 32 == 0 && update_progress((row - area.top) * 0x10000 / rect_height(area)))
            break;
        (size.twice ? second : first).get_row(row, bytes.data());
        write_byte_row(plane, row, area.left, bytes);
    }
    if (show_progress)
        end_progress();
    return area;
}

}  // namespace canvora
