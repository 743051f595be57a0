#include "brush/strokes/stroke_tokens.h"

#include "brush/strokes/point_blocks.h"
#include "script/recorder/recording.h"

#include <algorithm>

namespace canvora {

// Points that wait until a block is full.
static std::vector<StrokePoint> waiting;
static int32_t last_pen_time = 0, last_time = 0;        // of the point before, and what was stored for it
static bool at_start = false;

void write_point_block()
{
    if (!waiting.empty())
        record_token(point_token(waiting));
    waiting.clear();
}

void record_stroke_start()
{
    waiting.reserve(max_block_points);
    waiting.clear();
    at_start = true;
    record_command("stroke_start");
}

StrokePoint record_stroke_point(const StrokePoint& point)
{
    const auto to_step = [](Fixed value) { return value & ~0xFF; };
    StrokePoint stored = point;
    stored.x = to_step(point.x);
    stored.y = to_step(point.y);
    stored.pressure = stored_pressure(point.pressure);
    stored.tilt = stored_turn(point.tilt);
    stored.bearing = stored_turn(point.bearing);
    if (!at_start) {
        const int64_t ticks = std::clamp<int64_t>(int64_t(point.time) - last_pen_time, 0, longest_point_time);
        stored.time = int32_t(uint32_t(last_time) + uint32_t(ticks));
    }
    at_start = false;
    last_pen_time = point.time;
    last_time = stored.time;
    waiting.push_back(stored);
    if (waiting.size() == max_block_points)
        write_point_block();
    return stored;
}

void record_stroke_end(bool step_goes_on)
{
    write_point_block();
    record_token({TokenName("stroke_end").code, step_goes_on, {}});
}

}  // namespace canvora
