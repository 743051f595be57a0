#include "brush/strokes/pen_queue.h"

#include "foundation/basics/fixed_math.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"
#include "platform/windows/tablet.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace canvora {

Fixed pressure_scale = fixed_one, pressure_power = 0x16B85;     // 1.42

struct PenPacket {
    TabletState state;
    int32_t time = 0;                   // ticks
};

// Samples from `first` on wait. The input pump runs the sampler on the main thread too.
struct PenQueue {
    std::vector<PenPacket> samples;
    size_t first = 0;
    bool capturing = false;
    bool touched = false;               // a report of the stroke has come
    size_t reports_taken = 0;           // of those in this tick
};
static PenQueue queue;

// Takes every report: one in a tick would make corners of a fast hand's curves.
static void take_reports()
{
    const std::span<const TabletState> reports = tablet_reports();
    for (; queue.reports_taken < reports.size(); ++queue.reports_taken) {
        const TabletState& report = reports[queue.reports_taken];
        if (!report.tip_down)
            continue;
        queue.samples.push_back({report, int32_t(report.when) + 1});
        queue.touched = true;
    }
}

static void sample_pen_packet(PeriodicTask& task, uint32_t tick)
{
    const TabletState& pen = tablet_state();
    const bool rests = tablet_reports().empty();
    take_reports();
    queue.reports_taken = 0;            // they are gone with the tick
    if (queue.touched && !pen.tip_down)
        return;                         // lifted: the task stays asleep
    task.ticks = 1;
    if (queue.touched && rests)
        queue.samples.push_back({pen, int32_t(tick)});
}

static PeriodicTask sampler{.run = sample_pen_packet};

void start_pen_capture()
{
    flush_pen_queue();
    queue.samples.reserve(500);
    queue.reports_taken = tablet_reports().size();      // a stroke before may have ended in this tick
    queue.touched = false;
    queue.capturing = true;
    sampler.ticks = 1;
    mtb_install_periodic_task(&sampler);
}

void stop_pen_capture()
{
    mtb_remove_periodic_task(&sampler);
    queue.capturing = false;
}

void flush_pen_queue()
{
    stop_pen_capture();
    queue.samples.clear();
    queue.first = 0;
}

bool pen_queue_empty() { return queue.first == queue.samples.size(); }

// What the pen reported just now needn't wait for the end of its tick.
static void take_new_input()
{
    mtb_yield();
    if (queue.capturing && pen_queue_empty())
        take_reports();
}

void wait_for_pen_packet()
{
    constexpr uint32_t longest_wait = 20;
    const uint32_t start = mtb_tick_count();
    while (pen_queue_empty() && mtb_tick_count() - start <= longest_wait) {
        take_new_input();
        if (pen_queue_empty())
            pass_ticks(1);              // where the clock waits for the program
    }
}

static Fixed to_fixed(double value) { return real_to_fixed(std::clamp(value, -32767.0, 32767.0)); }

static Fixed pressure_of(const TabletState& pen)
{
    if (!pen.from_pen)
        return fixed_one;
    const Fixed part = mtb_fixed_div(mtb_fixed_ratio(pen.pressure, 65535), std::max(pressure_scale, 1));
    return fixed_pow(std::min(part, fixed_one), pressure_power);
}

// Both ways of leaning as one, and where to: 0 is to the right, a quarter turn away from the
// user. 75 degrees are as flat as a pen gets.
static void add_lean(StrokePoint& point, const TabletState& pen)
{
    constexpr double flat = 75 / 90.0 * 100;
    const double right = pen.tilt_x, away = -pen.tilt_y;
    if (!pen.from_pen || (right == 0 && away == 0))
        return;
    const double turn = std::atan2(away, right) / (2 * std::numbers::pi);
    point.tilt = int32_t(std::min(std::hypot(right, away) / flat, 1.0) * 0xFFFF);
    point.bearing = int32_t((turn < 0 ? turn + 1 : turn) * 0x10000) & 0xFFFF;
}

std::optional<StrokePoint> next_pen_packet()
{
    if (pen_queue_empty())
        take_new_input();
    if (pen_queue_empty())
        return {};
    const PenPacket& sample = queue.samples[queue.first++];
    StrokePoint point{.x = to_fixed(sample.state.x), .y = to_fixed(sample.state.y), .time = sample.time,
                      .pressure = pressure_of(sample.state)};
    add_lean(point, sample.state);
    if (pen_queue_empty()) {
        queue.samples.clear();
        queue.first = 0;
    }
    return point;
}

}  // namespace canvora
