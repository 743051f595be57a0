#include "brush/automatic/auto_painting.h"

#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/settings/brush_controls.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/base/time.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"
#include "script/recorder/playback.h"

#include <algorithm>

namespace canvora {

bool cloning_active() { return clone_source_picture && brush_clones(); }

bool clone_points_are_set()
{
    const bool lacking = cloning_active() && clone_state.destination_pending > 0;
    if (lacking)
        mtb_beep(1);
    return !lacking;
}

static bool user_has_left()
{
    return std::ranges::any_of(input.app_events, [](const host::Event& event) {
        return event.kind == host::Kind::close || (event.kind == host::Kind::focus && !event.active);
    });
}

bool user_interrupted()
{
    if (user_cancelled() || quit_requested || user_has_left())
        return true;
    const auto stops = [](const Event& event) {
        return event.kind == mouse_down || (event.kind == key_down && event_character(event) == char_escape);
    };
    if (std::ranges::none_of(mtb_get_event_queue(), stops))
        return false;
    for (Event taken; mtb_get_next_event(event_bit(mouse_down) | event_bit(mouse_up) | event_bit(key_down), taken);) {}
    return true;
}

FixedPoint random_point_in(const Rect& area)
{
    const auto between = [](int64_t from, int64_t to) { return fixed_add(0, from * fixed_one + random_u16() * (to - from)); };
    const Fixed x = between(area.left, area.right);
    return {x, between(area.top, area.bottom)};
}

// Only the cancel key stops a script: its result must not depend on a click or on another window.
static Repeated repeat_at_full_speed(int32_t count, const std::function<void()>& paint)
{
    const bool played = token_is_being_played();
    Repeated done;
    for (uint32_t last_look = mtb_tick_count(); done.count < count && !done.interrupted; ++done.count) {
        paint();
        const uint32_t now = mtb_tick_count();
        if (std::exchange(last_look, now) != now || user_abort)
            done.interrupted = played ? user_cancelled() : user_interrupted();
    }
    return done;
}

static Repeated repeat_in_sight(const Repetition& how, const std::function<void()>& paint)
{
    constexpr double ticks_to_cover = 120;
    constexpr uint32_t longest_catch_up = 4;        // ticks
    const double per_tick = std::max(how.times_to_cover, 2.0) / ticks_to_cover;
    Repeated done;
    for (double due = 1; done.count < how.most;) {
        const uint32_t tick = mtb_tick_count();
        for (; due >= 1 && done.count < how.most && mtb_tick_count() - tick <= 1; --due, ++done.count)
            paint();
        flush_stroke_damage();
        present_screen();
        if ((done.interrupted = user_interrupted()))
            break;
        if (mtb_tick_count() == tick)
            mtb_delay(1);
        due = std::min(due, 1.0) + per_tick * std::min(mtb_tick_count() - tick, longest_catch_up);
    }
    return done;
}

Repeated repeat_painting(const Repetition& how, const std::function<void()>& paint)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    const Repeated done = how.count ? repeat_at_full_speed(*how.count, paint) : repeat_in_sight(how, paint);
    if (!token_is_being_played())
        user_abort = false;             // by hand, the cancel key only stops
    mtb_init_cursor();
    return done;
}

}  // namespace canvora
