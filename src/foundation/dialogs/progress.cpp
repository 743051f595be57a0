/*
 * Shows how far long work has come, as a diamond that moves along a line. Work calls
 * begin_progress, then update_progress again and again, then end_progress, and the one `progress`
 * record holds the state between the calls. A deferred dialog is opened by update_progress once
 * the work has taken long enough. While progress_suppressed is set, the three do nothing, so a
 * progress begun before stays as it is.
 */
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/time.h"
#include "platform/controls/look.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"

namespace canvora {

bool progress_suppressed = false;

namespace {

constexpr int16_t progress_dialog = 99;
constexpr int track_item = 3;
// At 60 ticks a second, one and a half seconds.
constexpr uint32_t patience = 90;       // ticks before a deferred dialog shows
// Three quarters of the full 0xFFFF.
constexpr int nearly_done = 0xBFFF;     // beyond that it isn't worth showing

// Idle, running without a dialog yet, or shown.
struct Progress {
    bool running = false;
    std::string title;
    uint32_t start = 0;
    int value = 0;
    Dialog* dialog = nullptr;
    uint32_t last_input = 0;            // its order number, when the dialog was shown
    int marker = 0;                     // middle of the diamond, in the dialog
} progress;

int marker_position(int value)
{
    // Maps 0 to 0xFFFF onto 0 to 200 pixels, plus 5 from the left edge: 0x8000 gives 100 + 5.
    return dialog_item(progress.dialog, track_item).rect.left + (value * 201 >> 16) + 5;
}

// A line with a diamond above it.
void draw_progress_marker(Dialog* dialog, int item)
{
    const Rect& track = dialog_item(dialog, item).rect;
    const float middle = float(progress.marker), bottom = float(track.bottom - 3), half = 3.5f;
    draw_etched_line(track.left, track.right, track.bottom - 2);
    const SmoothPoint diamond[] = {
        {middle, bottom}, {middle + half, bottom - half}, {middle, bottom - 2 * half}, {middle - half, bottom - half}};
    paint_polygon(diamond, look::ink);
}

void move_marker(int to)
{
    PortScope port(progress.dialog);
    const int bottom = dialog_item(progress.dialog, track_item).rect.bottom;
    // Erases the diamond at its old place, so it must come before the marker changes. The
    // rectangle ends above the line, which stays.
    mtb_erase_rect(make_rect(bottom - 10, progress.marker - 4, bottom - 3, progress.marker + 4));
    progress.marker = to;
    draw_progress_marker(progress.dialog, track_item);
}

void redraw_dialog()
{
    mtb_begin_update(progress.dialog);
    mtb_draw_dialog(progress.dialog);
    mtb_end_update(progress.dialog);
}

void show_progress()
{
    PortScope port(mtb_get_port());
    mtb_set_param_text({}, {}, {}, progress.title);
    progress.dialog = open_dialog_at(progress_dialog, nullptr, 25);
    if (!progress.dialog)
        return;
    dialog_item(progress.dialog, track_item).draw = draw_progress_marker;
    // The first drawing reads the marker, so it is set before the dialog is shown.
    progress.marker = marker_position(progress.value);
    mtb_show_window(progress.dialog);
    // Input that waits already is taken in first, so that the number marks the moment of showing.
    // end_progress drops what came later.
    collect_input(0);
    progress.last_input = input.order;
    redraw_dialog();
    present_screen();
}

}  // namespace

void begin_progress(std::string_view title) { begin_progress_ex(title, true); }

void begin_progress_ex(std::string_view title, bool deferred)
{
    if (progress_suppressed)
        return;
    // Ends a progress that still runs, so its dialog isn't left on the screen.
    end_progress();
    user_abort = false;
    progress.running = true;
    progress.title = title;
    progress.start = mtb_tick_count();
    mtb_set_cursor(get_cursor(busy_cursor));
    if (!deferred)
        show_progress();
}

bool update_progress(int value)
{
    if (progress_suppressed)
        return false;
    // Asked before the test for a running progress, so that the user can stop work that shows
    // none.
    if (user_cancelled())
        return true;
    if (!progress.running)
        return false;
    if (!progress.dialog) {
        if (mtb_tick_count() - progress.start <= patience || value > nearly_done)
            return false;
        show_progress();
        // Without a dialog the work just goes on, and the next call tries again.
        if (!progress.dialog)
            return false;
    }
    if (!mtb_empty_region(progress.dialog->update_region))
        redraw_dialog();
    // The diamond never moves back; smaller or equal values are ignored.
    if (value <= progress.value)
        return false;
    progress.value = std::min(value, 0xFFFF);
    // About 326 values share one pixel, so most small steps need no drawing.
    if (const int marker = marker_position(progress.value); marker != progress.marker)
        move_marker(marker);
    return false;
}

void end_progress()
{
    if (progress_suppressed)
        return;
    if (progress.dialog) {
        // Shows the full length for a moment, even if the last update stopped short of it.
        move_marker(marker_position(0xFFFF));
        present_screen();
        mtb_dispose_dialog(progress.dialog);
        // Nobody could see what a click or a key would do after the work.
        collect_input(0);
        drop_input(progress.last_input);
    }
    // Back to idle with no dialog, so that a second call finds nothing to close.
    progress = {};
}

}  // namespace canvora
