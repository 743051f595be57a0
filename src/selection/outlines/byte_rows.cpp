#include "selection/outlines/byte_rows.h"

#include "picture/document/picture.h"
#include "platform/base/cpu.h"

#include <utility>

namespace canvora {

BytePlane bytes_of(Picture& owner, MaskPlane* plane_or_null)
{
    return {plane_or_null ? plane_or_null->plane : owner.image, !plane_or_null, owner.height, owner.width};
}

CANVORA_WIDE_LOOPS static void get_top_bytes(const uint32_t* __restrict pixels, uint8_t* __restrict bytes, int count)
{
    for (int i = 0; i < count; ++i)
        bytes[i] = uint8_t(pixels[i] >> 24);
}

CANVORA_WIDE_LOOPS static void set_top_bytes(uint32_t* __restrict pixels, const uint8_t* __restrict bytes, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(bytes[i]) << 24;
}

// Returns the part of the run that lies inside the plane, and moves `column` to its start.
template <class Byte>
static std::span<Byte> clip_run(const BytePlane& plane, int row, int& column, std::span<Byte> run)
{
    const int left = std::max(column, 0), right = std::min(column + int(run.size()), plane.width);
    if (row < 0 || row >= plane.height || left >= right)
        return {};
    return run.subspan(size_t(left - std::exchange(column, left)), size_t(right - left));
}

void read_byte_row(const BytePlane& plane, int row, int column, std::span<uint8_t> out)
{
    const std::span<uint8_t> inside = clip_run(plane, row, column, out);
    if (inside.size() < out.size())
        std::fill(out.begin(), out.end(), 255);
    if (inside.empty())
        return;
    if (!plane.top_bytes)
        return read_plane_row(plane.tiles, row, column, inside);
    visit_row(plane.tiles, row, column, int(inside.size()), [&](const uint32_t* pixels, int index, int count) {
        fetch_next_row(pixels, count);
        get_top_bytes(pixels, &inside[size_t(index)], count);
    });
}

void write_byte_row(const BytePlane& plane, int row, int column, std::span<const uint8_t> bytes)
{
    const std::span<const uint8_t> inside = clip_run(plane, row, column, bytes);
    if (inside.empty())
        return;
    if (!plane.top_bytes) {
        write_plane_row(plane.tiles, row, column, inside);
        return;
    }
    change_row(plane.tiles, row, column, int(inside.size()), [&](uint32_t* pixels, int index, int count) {
        fetch_next_row(pixels, count);
        set_top_bytes(pixels, &inside[size_t(index)], count);
    });
}

}  // namespace canvora
