/*
 * Carries out the movie commands: it asks for numbers in dialogs, checks them, turns frame numbers
 * that count from 1 into indices from 0, and calls the functions that edit the open movie or move
 * through it. The dialogs share the loop in run_dialog and work on local copies, so Cancel changes
 * nothing. on_movie finds the current movie for a command and does nothing without one.
 * register_movie_commands installs the commands, the hooks by which other code reaches movies, and
 * the listener that keeps the Frames window with the current document.
 */
#include "fileio/movies/movie_commands.h"

#include "fileio/movies/frame_edits.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/frames_window.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/movies/whole_movie.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "platform/files/resources.h"
#include "script/recorder/script_chooser.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/documents/documents.h"

namespace canvora {

namespace {

constexpr int16_t go_to_dialog = 168, grain_dialog = 172, add_dialog = 178, delete_dialog = 179, erase_dialog = 180,
                  insert_dialog = 181;
enum { ok = 1, cancel = 2 };

// `start` fills in the items, `hit` gets all but OK and Cancel, and OK ends the dialog only if `accept`
// agrees. Returns true then.
template <class Start, class Hit, class Accept> bool run_dialog(int16_t id, Start&& start, Hit&& hit, Accept&& accept)
{
    Dialog* dialog = show_dialog(id);
    if (!dialog) {
        show_message(not_enough_memory);
        return false;
    }
    start(dialog);
    int item;
    // `accept` is asked only on OK. If it refuses, the loop body runs with `item` still at OK,
    // which is what beeps. A hit of 0 ends the dialog like Cancel.
    while ((item = next_dialog_hit()) != cancel && item != 0 && (item != ok || !accept(dialog))) {
        if (item == ok)
            mtb_beep(1);
        else
            hit(dialog, item);
    }
    mtb_dispose_dialog(dialog);
    return item == ok;
}

void select_field(Dialog* dialog, int item) { select_dialog_text(dialog, item); }

// Selects a field that holds no number within the range.
bool read_number(Dialog* dialog, int item, int least, int most, int& number)
{
    // A separate variable, so that `number` keeps its earlier value when the text is bad.
    int32_t value = 0;
    const bool good = get_item_long(dialog, item, value) && value >= least && value <= most;
    if (good)
        number = value;
    else
        select_field(dialog, item);
    return good;
}

// Where frames are put in. Four radio buttons in this order, then the field of the frame's number.

struct Placement {
    // The order is that of the radio buttons and of the table in position_of. The two ways that
    // need a frame number must come first, since the code tests for `> after_frame`.
    enum Way { before_frame, after_frame, at_start, at_end } way = at_end;
    int frame_number = 1;
};

void show_placement(Dialog* dialog, int first_radio, const Placement& place)
{
    choose_dialog_radio(dialog, first_radio, first_radio + Placement::at_end, first_radio + place.way);
    // The field is the item after the four buttons: with the first at 4 it is 4 + 3 + 1 = 8, with
    // the first at 3 it is 7. The dialogs' own enums must agree with this.
    const int field = first_radio + Placement::at_end + 1;
    if (place.way > Placement::after_frame) {
        mtb_set_dialog_item_text(dialog, field, "");
        return;
    }
    // Only an empty field is filled, so a typed number survives a change between before and after.
    // At start and at end empty it, and coming back brings the number in `place`.
    if (mtb_get_dialog_item_text(dialog, field).empty())
        set_item_text_int(dialog, field, place.frame_number);
    select_field(dialog, field);
}

void placement_item_hit(Dialog* dialog, int first_radio, int item, Placement& place)
{
    // Other items are ignored, so a dialog may pass on all its hits.
    if (item < first_radio || item > first_radio + Placement::at_end)
        return;
    place.way = Placement::Way(item - first_radio);
    show_placement(dialog, first_radio, place);
}

bool read_placement(Dialog* dialog, int field, const FrameStack& stack, Placement& place)
{
    // At start and at end need no number, so their empty field must not be read. The limit counts
    // a new frame that isn't stored yet.
    return place.way > Placement::after_frame || read_number(dialog, field, 1, shown_frame_count(stack), place.frame_number);
}

int position_of(const Placement& place, const FrameStack& stack)
{
    // Indices from 0 at which the new frames go in. In a movie of 5 frames, before frame 3 gives
    // 2, after frame 3 gives 3, at start 0 and at end 5.
    const int positions[] = {place.frame_number - 1, place.frame_number, 0, shown_frame_count(stack)};
    return positions[place.way];
}

void run_add_frames(FrameStack& stack)
{
    enum { count_field = 3, first_radio, frame_field = 8, count_label, count_unit, frame_label };
    constexpr int most_frames = 1000;
    // Kept from one use to the next, and shared by all movies. A kept frame number can thus be too
    // high for a shorter movie; read_placement then refuses it on OK.
    static int kept_count = 1;
    static Placement kept_place;
    int count = kept_count;
    Placement place = kept_place;
    const auto start = [&](Dialog* dialog) {
        set_item_text_int(dialog, count_field, count);
        show_placement(dialog, first_radio, place);
        // Last, because show_placement may have selected the frame field.
        select_field(dialog, count_field);
    };
    const auto hit = [&](Dialog* dialog, int item) {
        placement_item_hit(dialog, first_radio, item, place);
        // A click on a label selects the field that it belongs to.
        if (item >= count_label)
            select_field(dialog, item == frame_label ? frame_field : count_field);
    };
    const auto accept = [&](Dialog* dialog) {
        // Stops at the first bad number, so that this field stays selected.
        return read_number(dialog, count_field, 1, most_frames, count) && read_placement(dialog, frame_field, stack, place);
    };
    if (!run_dialog(add_dialog, start, hit, accept))
        return;
    kept_count = count;
    kept_place = place;
    add_frames(stack, count, position_of(place, stack));
}

void run_insert_movie(FrameStack& stack)
{
    enum { first_radio = 3, frame_field = 7 };
    static Placement kept_place;
    Placement place = kept_place;
    if (!run_dialog(insert_dialog, [&](Dialog* dialog) { show_placement(dialog, first_radio, place); },
                    [&](Dialog* dialog, int item) { placement_item_hit(dialog, first_radio, item, place); },
                    [&](Dialog* dialog) { return read_placement(dialog, frame_field, stack, place); }))
        return;
    // Kept before the file is asked for, so the choice of place outlasts a cancelled file dialog.
    kept_place = place;
    go_to_movie_folder();
    if (FileSpec other; ask_open_file(mtb_get_indexed_string(general_strings, open_movie_prompt), {frame_stack_type}, other))
        insert_movie(stack, other, position_of(place, stack));
}

// `edit` gets an index from 0 and a count: frames 3 to 5 become first 2, count 3. Both fields
// begin at the current frame, so OK alone means just that one.
void run_on_frame_range(FrameStack& stack, int16_t dialog_id, bool (*edit)(FrameStack&, int first, int count))
{
    enum { from_field = 3, to_field, from_label, to_label };
    int from = stack.current + 1, to = from;
    const auto start = [&](Dialog* dialog) {
        set_item_text_int(dialog, from_field, from);
        set_item_text_int(dialog, to_field, to);
        select_field(dialog, from_field);
    };
    const auto hit = [](Dialog* dialog, int item) {
        if (item >= from_label)
            select_field(dialog, item == from_label ? from_field : to_field);
    };
    const auto accept = [&](Dialog* dialog) {
        const int last = shown_frame_count(stack);
        // `from` must be read first, since it is the lower limit for `to`. A range from 5 to 3 is
        // refused with the second field selected, and the count is always at least 1.
        return read_number(dialog, from_field, 1, last, from) && read_number(dialog, to_field, from, last, to);
    };
    if (run_dialog(dialog_id, start, hit, accept))
        edit(stack, from - 1, to - from + 1);
}

void go_to_frame_command(FrameStack& stack)
{
    enum { number_field = 3 };
    int number = stack.current + 1;
    const auto start = [&](Dialog* dialog) {
        set_item_text_int(dialog, number_field, number);
        select_field(dialog, number_field);
    };
    // The range includes a new frame that isn't stored yet, so its own number, which the field may
    // begin with, is accepted.
    if (run_dialog(go_to_dialog, start, [](Dialog*, int) {},
                   [&](Dialog* dialog) { return read_number(dialog, number_field, 1, shown_frame_count(stack), number); }))
        move_to_frame(stack, number - 1);
}

void run_set_grain_position()
{
    enum { first_mode = 3, last_mode = 5, across_field, down_field, heading, across_label, across_unit, down_label, down_unit };
    // A copy, which replaces the shared setting only after OK.
    GrainMotion motion = grain_motion;
    const auto show_mode = [&](Dialog* dialog) {
        choose_dialog_radio(dialog, first_mode, last_mode, first_mode + int(motion.mode));
        // Runs over both fields, the heading, the labels and the units, so these items must stay
        // consecutive in the enum. They matter only when the grain moves by steps.
        for (int item = across_field; item <= down_unit; ++item)
            motion.mode == GrainMode::steps ? show_dialog_item(dialog, item) : hide_dialog_item(dialog, item);
        if (motion.mode == GrainMode::steps)
            select_field(dialog, across_field);
    };
    const auto start = [&](Dialog* dialog) {
        set_item_text_int(dialog, across_field, motion.step_h);
        set_item_text_int(dialog, down_field, motion.step_v);
        show_mode(dialog);
    };
    const auto hit = [&](Dialog* dialog, int item) {
        // OK and Cancel never get here, so whatever is not above last_mode is one of the radio
        // buttons.
        if (item <= last_mode) {
            motion.mode = GrainMode(item - first_mode);
            show_mode(dialog);
        } else if (item >= across_label) {
            select_field(dialog, item < down_label ? across_field : down_field);
        }
    };
    const auto accept = [&](Dialog* dialog) {
        // The numbers are read in every mode, so good ones are kept even while another mode is
        // chosen. Bad ones keep OK from closing the dialog only in steps mode; otherwise the
        // earlier value stays.
        return (read_number(dialog, across_field, INT16_MIN, INT16_MAX, motion.step_h)
                && read_number(dialog, down_field, INT16_MIN, INT16_MAX, motion.step_v)) || motion.mode != GrainMode::steps;
    };
    if (run_dialog(grain_dialog, start, hit, accept))
        grain_motion = motion;
}

void run_apply_script(FrameStack& stack)
{
    // A negative result means that there is no script to apply.
    if (const int script = script_chooser_dialog(); script >= 0)
        apply_script_to_movie(stack, script);
}

void run_delete_frames(FrameStack& stack) { run_on_frame_range(stack, delete_dialog, delete_frames); }
void run_erase_frames(FrameStack& stack) { run_on_frame_range(stack, erase_dialog, erase_frames); }
void toggle_clear_new_frames(FrameStack& stack) { stack.clear_new_frames = !stack.clear_new_frames; }

// Gives each function that needs a movie the signature of a command. The movie is looked up when
// the command runs, not when it is registered.
template <void (*run)(FrameStack&)> void on_movie(const CommandArgs&)
{
    if (FrameStack* stack = current_frame_stack())
        run(*stack);
}

// Grain position and clone source are not wrapped in on_movie, so they also run when the current
// document is no movie.
constexpr Command commands[] = {
    {"Add Frames", on_movie<run_add_frames>},
    {"Delete Frames", on_movie<run_delete_frames>},
    {"Erase Frames", on_movie<run_erase_frames>},
    {"Go To Frame", on_movie<go_to_frame_command>},
    {"Toggle Clear New Frames", on_movie<toggle_clear_new_frames>},
    {"Insert Movie", on_movie<run_insert_movie>},
    {"Apply Script To Movie", on_movie<run_apply_script>},
    {"Apply Brush Stroke To Movie", on_movie<apply_stroke_to_movie>},
    {"Set Grain Position", [](const CommandArgs&) { run_set_grain_position(); }},
    {"Set Movie Clone Source", [](const CommandArgs&) { set_movie_clone_source(); }},
    {"Make Nozzle From Movie", on_movie<make_nozzle_from_movie>},
};

// What others ask of movies

void step_by_key(int key)
{
    // Not tested for null: the caller must know that the current document is a movie.
    FrameStack& stack = *current_frame_stack();
    switch (key) {
    case char_home: first_frame(stack); break;
    case char_end: last_frame(stack); break;
    case char_page_up: next_frame(stack, true); break;
    case char_page_down: previous_frame(stack); break;
    }
}

// If the file is gone, so are all frames once the movie is closed. Perhaps the user wants that.
bool store_before_close(Picture& document)
{
    constexpr int16_t save_changes_alert = 900;
    enum { save_button = 1, discard_button = 3 };
    FrameStack& stack = *frame_stack_of(&document);
    // Saving would make a missing file anew, so the user is asked first. Discard returns true and
    // the document may close without its frame; any answer but Save and Discard returns false and
    // keeps it open.
    if (!is_in_its_place(stack)) {
        mtb_set_param_text(stack.spec.name);
        if (const int answer = show_caution_alert(save_changes_alert); answer != save_button)
            return answer == discard_button;
    }
    // After a Revert that couldn't read the frame, a failed save must not keep the document from
    // closing.
    return save_current_frame(stack) || stack.given_up;
}

MovieFrame describe_frame(const Picture& document)
{
    const FrameStack& stack = *frame_stack_of(&document);
    // During playback this is the frame on show, not the one that `current` keeps. Numbers count
    // from 1.
    return {stack.spec.name, visible_frame(stack) + 1, shown_frame_count(stack)};
}

// Four places are enough: there are at most five slots, and the current frame's has no layer
// picture. The pictures still belong to the stack, so the pointers are good only until it replaces
// them.
int frames_to_trace(const Picture& document, const Picture* frames[4])
{
    const FrameStack* stack = frame_stack_of(&document);
    // The layers must match the document's size to be traced over it, so a document that differs
    // from the movie gets none.
    if (!stack || !stack->layers_loaded || document.height != stack->header.height || document.width != stack->header.width)
        return 0;
    std::ranges::transform(stack->layer_pictures, frames, [](const Owned<Picture>& layer) { return layer.get(); });
    return int(stack->layer_pictures.size());
}

void follow_current_document(Picture* document_or_null)
{
    FrameStack* stack = frame_stack_of(document_or_null);
    // For an ordinary document the window stays as it is, with the movie that was in front last.
    if (!stack)
        return;
    open_frames_window(*stack);
    // Layer pictures aren't kept up to date while Tracing Paper is off, so a movie that comes to
    // the front with it on may have to load them now.
    if (tracing_paper_on && !stack->layers_loaded)
        refresh_layer_slots(*stack);
    take_clone_movie_back(*stack);
}

}  // namespace

void register_movie_commands()
{
    register_commands(commands);
    register_frames_window();
    // The hooks for a frame's description, storing, reloading, stepping and playing use the stack
    // without a test, so they are only for documents that are movies. begin_movie makes a movie
    // only if the current document isn't one yet, and next_frame returns false without one.
    movie_hooks = {
        .make = new_movie_document,
        .is_movie = is_movie,
        .frame = describe_frame,
        .store_frame = store_before_close,
        .reload_frame = [](Picture& document) { refresh_layer_slots(*frame_stack_of(&document)); },
        .close = dispose_document_frame_stack,
        .go_to_frame = step_by_key,
        .play = [] { play_movie(*current_frame_stack()); },
        .frames_to_trace = frames_to_trace,
        .begin_movie = [] { return current_frame_stack() || make_movie_from_document(1); },
        .next_frame = [] { return current_frame_stack() && next_frame(*current_frame_stack(), false); },
    };
    add_document_listener(follow_current_document);
    // Without a movie both conditions are false; the second tests the pointer before it reads the
    // flag.
    add_condition_source([](Conditions& now) {
        const FrameStack* stack = current_frame_stack();
        now[Condition::is_movie] = stack != nullptr;
        now[Condition::clears_new_frames] = stack && stack->clear_new_frames;
    });
}

}  // namespace canvora
