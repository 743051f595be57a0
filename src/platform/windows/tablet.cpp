#include "platform/windows/tablet.h"

#include "platform/windows/input.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace canvora {

static TabletState state;
static std::vector<TabletState> reports;        // reports that no task has seen yet
static uint16_t last_pressure = 0;      // of the pen on the tablet; stands in for values that a driver leaves out

static std::optional<TabletState> touch;        // where the tip came down, until a report tells its pressure

static std::vector<PeriodicTask*> tasks;    // null: removed while they run
static uint32_t task_tick = 0;          // up to here they have run

static constexpr int32_t longest_delay = 10 * 60 * 60;      // ticks that are caught up with

const TabletState& tablet_state()
{
    return state;
}

std::span<const TabletState> tablet_reports()
{
    return reports;
}

void mtb_install_periodic_task(PeriodicTask* task)
{
    if (std::ranges::find(tasks, task) == tasks.end())
        tasks.push_back(task);
}

void mtb_remove_periodic_task(PeriodicTask* task)
{
    for (PeriodicTask*& installed : tasks) {
        if (installed == task)
            installed = nullptr;
    }
}

static void run_tasks_once()
{
    for (size_t i = 0; i < tasks.size(); ++i) {
        PeriodicTask* task = tasks[i];
        if (task && task->ticks > 0 && --task->ticks == 0)
            task->run(*task, task_tick);
    }
    reports.clear();
}

void run_periodic_tasks(uint32_t tick)
{
    const int32_t behind = int32_t(tick - task_tick);
    if (behind <= 0)
        return;
    std::erase(tasks, nullptr);
    if (tasks.empty()) {
        task_tick = tick;
        reports.clear();
    } else if (behind > longest_delay) {
        task_tick = tick - longest_delay;
    }
    while (task_tick != tick) {
        ++task_tick;
        run_tasks_once();
    }
}

void sample_release()
{
    if (reports.empty() || tasks.empty())
        return;
    ++task_tick;
    run_tasks_once();
}

// A stroke begins at the place of the press, with the pressure of the first report after it.
static void report_touch()
{
    if (!touch)
        return;
    touch->pressure = state.pressure;
    reports.push_back(*touch);
    touch.reset();
}

static uint16_t to_pressure(double pressure)
{
    return uint16_t(std::lround(std::clamp(pressure, 0.0, 1.0) * 65535));
}

static int16_t to_tilt(double degrees)
{
    return int16_t(std::lround(std::clamp(degrees / 90, -1.0, 1.0) * 100));
}

void apply_report(const PointerReport& report)
{
    run_periodic_tasks(report.when);
    state.when = report.when;
    switch (report.kind) {
    case PointerReport::Kind::moved:
        state.x = report.x;
        state.y = report.y;
        state.tilt_x = to_tilt(report.tilt_x);
        state.tilt_y = to_tilt(report.tilt_y);
        state.from_pen = report.from_pen;
        if (state.tip_down && report.from_pen) {
            if (report.pressure > 0)
                last_pressure = to_pressure(report.pressure);
            state.pressure = last_pressure;
            report_touch();
        }
        reports.push_back(state);
        break;
    case PointerReport::Kind::pressed:
        state.tip_down = true;
        last_pressure = 0;              // drivers often report full pressure for the press itself
        if (!report.from_pen) {
            state.pressure = 65535;
            reports.push_back(state);
        } else {
            touch = state;
        }
        break;
    case PointerReport::Kind::released:
        touch.reset();
        state.tip_down = false;
        state.pressure = 0;
        reports.push_back(state);
        break;
    }
}

}  // namespace canvora
