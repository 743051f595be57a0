#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <span>

// The pen as the program samples it. The mouse is reported through the same record, so a
// pen plugged in later just works. Periodic tasks run from the input pump by event time:
// before a pen event changes the record, every task runs for each tick that has passed
// since the last one. A busy program so loses no sample, and tests repeat exactly.
//
// A press reaches the program as mouse_down before the record says that the tip is down; the
// record moves on only when the program has taken it, so a task installed then sees the whole
// stroke. The press itself is no report: the first pressure comes with the report after it.

namespace canvora {

struct TabletState {
    double x = 0, y = 0;            // global, in units, with fractions
    uint16_t pressure = 0;          // 0 to 65535
    int16_t tilt_x = 0, tilt_y = 0; // -100 to 100
    bool tip_down = false;
    bool from_pen = false;          // false: the mouse; pressure is then full while the button is down
    uint32_t when = 0;              // ticks
};

const TabletState& tablet_state();
// All reports since the periodic tasks ran last, oldest first: fast pens send several in a tick.
std::span<const TabletState> tablet_reports();

struct PeriodicTask {
    void (*run)(PeriodicTask& task, uint32_t tick) = nullptr;
    int32_t ticks = 0;              // until the next call; the task sets it again itself, 0 = asleep
};
void mtb_install_periodic_task(PeriodicTask* task);
void mtb_remove_periodic_task(PeriodicTask* task);

}  // namespace canvora
