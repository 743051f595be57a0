/*
 * Waits a number of ticks in steps of at most six, and stops early on a quit request, a cancel by
 * the user or a close event.
 */
#include "foundation/dialogs/messages.h"
#include "platform/base/time.h"
#include "platform/windows/input.h"

#include <algorithm>

namespace canvora {

// Only looks: the close event stays in the queue.
static bool frame_wants_to_close()
{
    return std::ranges::find(input.app_events, host::Kind::close, &host::Event::kind) != input.app_events.end();
}

// In steps, so that the wish to stop is noticed soon.
void mtb_delay(uint32_t ticks)
{
    if (pass_ticks(ticks))
        return;
    constexpr uint32_t step = 6;
    while (ticks > 0 && !quit_requested && !user_cancelled() && !frame_wants_to_close()) {
        const uint32_t now = std::min(ticks, step);
        Event event;
        mtb_wait_next_event(0, event, now, nullptr);
        ticks -= now;
    }
}

}  // namespace canvora
