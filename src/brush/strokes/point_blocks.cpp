/*
 * Packs the points of a stroke into tokens and unpacks them. A block holds its count, its first
 * point whole and an entry for each later point, mostly as the way from the one before. flags_of
 * picks one layout for all entries, and the flags travel as the token's sub_code, which the reader
 * needs to know the size of an entry. Writer and reader step a RunningValue in the same way, so a
 * change to one needs its match in the other.
 */
#include "brush/strokes/point_blocks.h"

#include "platform/base/bytes.h"
#include "script/tokens/keywords.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

enum BlockFlag : uint16_t { long_x = 1, long_y = 2, has_tilt = 4, has_bearing = 8 };

static constexpr TokenName single_point = "pnt";

// Keeps the top 8 of 16 bits: 0x8080 comes back as 0x8000. Byte 255 is read as 1.0, so full
// pressure survives.
static int pressure_byte(Fixed pressure) { return std::clamp(pressure, 0, 0xFFFF) >> 8; }
static Fixed pressure_of(int byte) { return byte == 255 ? fixed_one : byte << 8; }
// 1.0 is 0x10000 and doesn't fit in a word, so 0xFFFF stands for it.
static int32_t turn_of(int word) { return word == 0xFFFF ? fixed_one : word; }

Fixed stored_pressure(Fixed pressure) { return pressure_of(pressure_byte(pressure)); }
int32_t stored_turn(int32_t value) { return turn_of(std::clamp(value, 0, 0xFFFF)); }

// A coordinate along a block. It follows the points by whole 1/256 pixels, so that what is cut
// off never adds up. Differences wrap, as the sum of the reader does.
struct RunningValue {
    // What the reader will have reached here, which may differ from the true coordinate.
    Fixed value;

    Fixed way_to(Fixed next) const { return Fixed(uint32_t(next) - uint32_t(value)); }
    // Going from 0 to raw values 200 and then 400 gives steps of 0 and 1: what the first cut off
    // counts in the second.
    int short_step(Fixed next) { return step(way_to(next) >> 8); }
    int step(int steps)
    {
        advance(Fixed(uint32_t(steps) << 8));
        return steps;
    }
    void advance(Fixed way) { value = Fixed(uint32_t(value) + uint32_t(way)); }
};

// One way that doesn't fit makes this coordinate long in the whole block.
static bool needs_long_steps(std::span<const StrokePoint> points, Fixed StrokePoint::* coordinate)
{
    constexpr int64_t longest_short_way = 8'388'606;    // just under 128 pixels
    RunningValue running{points[0].*coordinate};
    for (size_t i = 1; i < points.size(); ++i) {
        const int64_t way = int64_t(points[i].*coordinate) - points[i - 1].*coordinate;
        // The remainder carried along adds up to 255, so a way within the limit can still come to
        // 32768 steps, one more than 16 bits hold.
        const int step = running.short_step(points[i].*coordinate);
        if (std::abs(way) > longest_short_way || step != int16_t(step))
            return true;
    }
    return false;
}

// Tilt or bearing that stays the same is left out, as the first point has it.
static uint16_t flags_of(std::span<const StrokePoint> points)
{
    const auto varies = [&](int32_t StrokePoint::* field) {
        return std::ranges::any_of(points, [&](const StrokePoint& point) { return point.*field != points[0].*field; });
    };
    return uint16_t((needs_long_steps(points, &StrokePoint::x) ? long_x : 0) |
                    (needs_long_steps(points, &StrokePoint::y) ? long_y : 0) |
                    (varies(&StrokePoint::tilt) ? has_tilt : 0) | (varies(&StrokePoint::bearing) ? has_bearing : 0));
}

// Bytes for one later point, from 6 to 14. The 2 that are always there are time and pressure.
static size_t entry_size(uint16_t flags)
{
    return (flags & long_x ? 4 : 2) + (flags & long_y ? 4 : 2) + 2 + (flags & has_tilt ? 2 : 0) + (flags & has_bearing ? 2 : 0);
}

static void write_whole_point(ByteWriter& out, const StrokePoint& point)
{
    for (const int32_t field : {point.x, point.y, point.time, point.pressure, point.tilt, point.bearing})
        write_i32(out, field);
}

static StrokePoint read_whole_point(ByteReader& in)
{
    StrokePoint point;
    for (int32_t* field : {&point.x, &point.y, &point.time, &point.pressure, &point.tilt, &point.bearing})
        *field = read_i32(in);
    return point;
}

static void write_coordinate(ByteWriter& out, RunningValue& running, Fixed next, bool is_long)
{
    if (is_long) {
        write_i32(out, running.way_to(next));
        running.value = next;
    } else {
        write_i16(out, int16_t(running.short_step(next)));
    }
}

static void read_coordinate(ByteReader& in, RunningValue& running, bool is_long)
{
    if (is_long)
        running.advance(read_i32(in));
    else
        running.step(read_i16(in));
}

Token point_token(std::span<const StrokePoint> points)
{
    static ByteWriter out;
    out.bytes.clear();
    if (points.size() == 1) {
        write_whole_point(out, points[0]);
        return {single_point.code, 0, out.bytes};
    }
    const uint16_t flags = flags_of(points);
    write_i16(out, int16_t(points.size()));
    write_whole_point(out, points[0]);
    RunningValue x{points[0].x}, y{points[0].y};
    for (size_t i = 1; i < points.size(); ++i) {
        const StrokePoint& point = points[i];
        const int64_t ticks = int64_t(point.time) - points[i - 1].time;
        write_coordinate(out, x, point.x, flags & long_x);
        write_coordinate(out, y, point.y, flags & long_y);
        // Time that runs backwards is stored as 0 and a gap over 255 ticks as 255. The reader adds
        // these up, so all later points of the block shift too.
        write_u8(out, uint8_t(std::clamp<int64_t>(ticks, 0, longest_point_time)));
        write_u8(out, uint8_t(pressure_byte(point.pressure)));
        if (flags & has_tilt)
            write_u16(out, uint16_t(std::clamp(point.tilt, 0, 0xFFFF)));
        if (flags & has_bearing)
            write_u16(out, uint16_t(std::clamp(point.bearing, 0, 0xFFFF)));
    }
    return {point_block.code, flags, out.bytes};
}

// On failure the vector is left with one point in it, so callers must go by the result.
bool read_point_token(const Token& token, std::vector<StrokePoint>& points)
{
    ByteReader in{token.body};
    points.clear();
    if (token.code == single_point.code) {
        points.push_back(read_whole_point(in));
        return !in.failed;
    }
    const uint16_t flags = token.sub_code;
    const int count = read_i16(in);
    points.push_back(read_whole_point(in));
    // The size must match to the byte, so that the loop below neither runs short nor leaves a
    // rest.
    if (token.code != point_block.code || count < 2 || count > int(max_block_points) ||
        in.rest.size() != size_t(count - 1) * entry_size(flags))
        return false;
    RunningValue x{points[0].x}, y{points[0].y};
    while (int(points.size()) < count) {
        // The copy hands on tilt and bearing where the entries have none.
        StrokePoint point = points.back();
        read_coordinate(in, x, flags & long_x);
        read_coordinate(in, y, flags & long_y);
        point.x = x.value;
        point.y = y.value;
        point.time = int32_t(uint32_t(point.time) + read_u8(in));
        point.pressure = pressure_of(read_u8(in));
        if (flags & has_tilt)
            point.tilt = turn_of(read_u16(in));
        if (flags & has_bearing)
            point.bearing = turn_of(read_u16(in));
        points.push_back(point);
    }
    return true;
}

}  // namespace canvora
