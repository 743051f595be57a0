#include "fileio/movies/frame_navigation.h"

#include "fileio/movies/frame_stack.h"
#include "fileio/movies/frames_window.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/document/picture_copy.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_overlays.h"
#include "platform/base/time.h"
#include "platform/windows/cursors.h"
#include "shapes/text/text_tool.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/document_window.h"
#include "shell/documents/zoom.h"
#include "shell/events/allocation_guard.h"
#include "shell/events/event_loop.h"
#include "shell/tools/clone_source.h"
#include "shell/tools/tools.h"

#include <algorithm>
#include <utility>

namespace canvora {

// The movie as clone source

constexpr int clone_movie_has_no_frame = 265;

static struct {
    bool pending = false;               // the offset is not fixed yet
    int start = 0;                      // the clone movie's frame when it was chosen
    int offset = 0;                     // its frame minus that of the movie in front
    // The movie that it was paired with, and the one that it went along with last. Only compared: they may be closed.
    const Picture* target = nullptr;
    const Picture* leader = nullptr;
} movie_clone;

static FrameStack* clone_movie_for(const FrameStack& stack)
{
    return movie_clone_on && clone_source_picture != stack.document ? frame_stack_of(clone_source_picture) : nullptr;
}

void set_movie_clone_source()
{
    const FrameStack* stack = current_frame_stack();
    if (!stack)
        return;
    set_clone_source_image(stack->document);
    resume_movie_clone(stack->current);
}

static bool has_frame(const FrameStack& stack, int index) { return index >= 0 && index < shown_frame_count(stack); }

void fix_movie_clone_offset(const FrameStack& stack)
{
    if (!clone_movie_for(stack) || !std::exchange(movie_clone.pending, false))
        return;
    movie_clone.offset = movie_clone.start - stack.current;
    movie_clone.target = stack.document;
}

bool follow_with_clone_movie(const FrameStack& stack)
{
    FrameStack* source = clone_movie_for(stack);
    if (!source)
        return true;
    movie_clone.leader = stack.document;
    const int index = stack.current + movie_clone.offset;
    if (index == source->current)
        return true;
    if (has_frame(*source, index)) {
        source->only_cloned = true;
        return go_to_frame(*source, index);
    }
    show_message(clone_movie_has_no_frame);
    return false;
}

std::optional<int> clone_movie_frame()
{
    if (!movie_clone_on)
        return {};
    const FrameStack* target = movie_clone.pending ? nullptr : frame_stack_of(movie_clone.target);
    return target ? target->current + movie_clone.offset : movie_clone.start;
}

void resume_movie_clone(int frame)
{
    movie_clone_on = true;
    movie_clone = {.pending = true, .start = frame};
}

void take_clone_movie_back(const FrameStack& stack)
{
    const FrameStack* source = clone_movie_for(stack);
    const bool went_away = movie_clone.target == stack.document && movie_clone.leader != stack.document;
    if (source && went_away && has_frame(*source, stack.current + movie_clone.offset))
        follow_with_clone_movie(stack);
}

// Steps

bool move_to_frame(FrameStack& stack, int index, bool fill_new)
{
    if (index == stack.current)
        return true;
    fix_movie_clone_offset(stack);
    if (!go_to_frame(stack, index, fill_new))
        return false;
    stack.only_cloned = false;
    follow_with_clone_movie(stack);
    return true;
}

bool first_frame(FrameStack& stack) { return move_to_frame(stack, 0); }
bool previous_frame(FrameStack& stack) { return stack.current > 0 && move_to_frame(stack, stack.current - 1); }
bool next_frame(FrameStack& stack, bool fill_new) { return move_to_frame(stack, stack.current + 1, fill_new); }
bool last_frame(FrameStack& stack) { return move_to_frame(stack, shown_frame_count(stack) - 1); }

bool move_to_slot(FrameStack& stack, int slot)
{
    const int index = frame_in_slot(stack, slot);
    if (slot == stack.current_slot || !is_stored_frame(stack, index))
        return false;
    const int old_slot = std::exchange(stack.current_slot, slot);
    if (move_to_frame(stack, index))
        return true;
    stack.current_slot = old_slot;
    return false;
}

// Brings back the objects that were there before, as far as the steps reach: takes back what came after the last step,
// and repeats what the user took back since.
static void return_to_step(uint64_t last_step, Picture& document)
{
    const UndoHistory& history = document.history;
    while (!history.undo.empty() && history.undo.back()->identity.number > last_step)
        perform_undo(true);
    while (!history.redo.empty() && history.redo.back()->identity.number <= last_step)
        perform_redo();
}

bool shows_stored_frame(FrameStack& stack, int index)
{
    if (!buffer_picture(stack, *stack.document))
        return true;                    // the user was told, and what is there stays
    const std::span<const uint8_t> buffer = buffered_frame(stack);
    const std::vector<uint8_t> shown(buffer.begin(), buffer.end());
    return !read_frame(stack, index) || std::ranges::equal(shown, buffer);
}

// A new frame that was never stored is given up.
void revert_current_frame(FrameStack& stack)
{
    Picture& document = *stack.document;
    const FrameStackHeader& header = stack.header;
    const int index = std::clamp(header.frames - 1, 0, stack.current);
    FrameOrigin origin = std::exchange(stack.origin, {});
    leave_text_insertion();
    return_to_step(origin.last_step, document);
    finish_undo_step();
    document.history = {};
    if (document.height != header.height || document.width != header.width) {
        if (!resize_current_picture(header.height, header.width, false))
            return;
        layout_document_scroll_bars(document);
    }
    const bool returned = origin.canvas ? copy_picture_rect(*origin.canvas, whole_picture(document), document, {})
                                        : index == header.frames || load_frame(stack, index, document);
    document.changed = false;
    if (!returned) {
        // The disk may be gone for good, and the movie must still let the user close it.
        stack.given_up = true;
        return;
    }
    keep_known_objects(document, origin.objects);
    clear_wet_paint(document);
    // Steps from before the save that were taken back are gone once others took their place, and with them what they did
    // to the objects. Then the saved frame comes back with its objects merged.
    if (origin.canvas && !shows_stored_frame(stack, index) && load_frame(stack, index, document)) {
        keep_known_objects(document, {});
        origin.canvas = nullptr;
    }
    begin_frame(stack, index);
    stack.origin.canvas = std::move(origin.canvas);
}

// Playback

static bool busy = false;

BusyMovie::BusyMovie()
{
    busy = true;
    set_menus_modal(true);
}

BusyMovie::~BusyMovie()
{
    busy = false;
    set_menus_modal(false);
}

bool frame_stack_busy() { return busy; }

enum class Stop { no, on_shown_frame, on_old_frame };

static Stop take_playback_event(Event& event)
{
    if (event.kind == update_event)
        repaint_window_object(event.window);
    if (event.kind == key_down && event.modifiers & command_key) {
        const char32_t character = event_character(event);
        return character == '.' ? Stop::on_old_frame : character == ',' ? Stop::on_shown_frame : Stop::no;
    }
    if (event.kind == mouse_down && track_stop_button(event))
        return event.modifiers & option_key ? Stop::on_shown_frame : Stop::on_old_frame;
    return Stop::no;
}

// Looks at the events at least once, however late it is.
static Stop wait_until(uint32_t tick)
{
    for (;;) {
        for (Event event; mtb_get_next_event(every_event, event);) {
            if (const Stop stop = take_playback_event(event); stop != Stop::no)
                return stop;
        }
        if (std::exchange(user_abort, false) || quit_requested)
            return Stop::on_old_frame;
        if (int32_t(tick - mtb_tick_count()) <= 0)
            return Stop::no;
        mtb_delay(1);
    }
}

// All in a document that belongs to its frame.
static void exchange_frames(Picture& a, Picture& b)
{
    exchange_objects(a, b);
    std::swap(a.current_cruiser, b.current_cruiser);
    std::swap(a.image, b.image);
    std::swap(a.wet, b.wet);
    std::swap(a.selection, b.selection);
}

// Returns the frame to stay on. `current` is what the document holds otherwise: it may be newer than the file.
static int play_frames(FrameStack& stack, Picture& current)
{
    Picture& document = *stack.document;
    for (int index = 0;; index = (index + 1) % shown_frame_count(stack)) {
        const uint32_t next_due = mtb_tick_count() + ticks_per_frame;
        if (!(index == stack.current ? buffer_picture(stack, current) : read_frame(stack, index))
            || !decode_buffered_frame(stack, document))
            return stack.current;
        stack.played = index;
        update_current_frame_text(stack);
        update_document_title(document);
        invalidate_picture_rect(document, whole_picture(document));
        redraw_document_now(document);
        present_screen();
        if (const Stop stop = wait_until(next_due); stop != Stop::no)
            return stop == Stop::on_shown_frame ? index : stack.current;
    }
}

void play_movie(FrameStack& stack)
{
    Picture& document = *stack.document;
    if (busy)
        return;
    const Owned<Picture> aside = new_picture(document.height, document.width);
    if (!aside) {
        show_message(not_enough_memory);
        return;
    }
    fill_tile_margins(*aside);
    const BusyMovie playing;
    user_abort = false;
    hide_brush_cursor();
    mtb_init_cursor();
    show_movie_playing(true);
    const bool traced = std::exchange(tracing_paper_on, false), changed = document.changed;
    exchange_frames(document, *aside);
    int index = stack.current;
    run_guarded([&] { index = play_frames(stack, *aside); });       // whatever happens, the current frame must come back
    exchange_frames(document, *aside);
    document.changed = changed;
    tracing_paper_on = traced;
    stack.played = -1;
    show_movie_playing(false);
    mtb_flush_events(event_bit(mouse_down) | event_bit(mouse_up) | event_bit(key_down) | event_bit(auto_key), 0);
    refresh_layer_slots(stack);             // also without a move: the frame was painted since its thumbnail was made
    invalidate_picture_rect(document, whole_picture(document));
    move_to_frame(stack, index);
}

}  // namespace canvora
