/*
 * Describes the tokens that stand around the steps of a session, and plays those that have an
 * effect. The table ties each name to its rules, its text line, its fields and a play function,
 * and register_session_commands hands it to the registry. Several rows have nothing to play; the
 * others start a nested script, fit coordinates to the current selection or object, or set the
 * random state or the script version. Apart from the random state, what they set is kept in the
 * PlaybackState of the running script.
 */
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"

#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "script/recorder/recording.h"
#include "script/recorder/register_scripts.h"
#include "script/sessions/script_library.h"
#include "script/tokens/command_registry.h"

// The tokens that tell when, by whom and on what a session was recorded, and those that a
// script written by hand may have besides.

namespace canvora {

static constexpr int deepest_playback = 12;
static constexpr int too_many_playbacks = 557;

// In string list 24.
enum SessionLabel : int16_t {
    top_label = 82, left_label, bottom_label, right_label,
    year_label = 237, month_label, day_label, hour_label, minute_label, second_label, weekday_label,
    artist_label, script_label, state_label, instruction_label, angle_label,
    version_label = 700,
};

// The token just carries information, so it counts as played and playback goes on.
static bool tells_only(const PlayedToken&) { return true; }

static bool play_other_session(const PlayedToken& token)
{
    // A token that came over the net starts no script here, and counts as played.
    if (token.playback.from_net)
        return true;
    // Counts the running playback and those it was started from. With 12 in the chain the next one
    // is refused, which ends scripts that play each other in a circle.
    int depth = 0;
    for (const PlaybackState* playback = current_playback(); playback; playback = playback->outer.get())
        ++depth;
    if (depth >= deepest_playback) {
        show_message(too_many_playbacks);
        return false;
    }
    const int number = find_script(token.text(0));
    // A name that isn't found is passed over, and the outer script goes on.
    return number < 0 || start_playback(open_session_stream(number, SessionKind::script), token.playback.kind);
}

static void record_reference_rectangle(const Rect& rect)
{
    record_command("playback_reference_rectangle", {rect.top, rect.left, rect.bottom, rect.right});
}

// What was recorded on a selected rectangle is played on the one that is selected now. Its steps are recorded as they
// are played, and so is the rectangle: another playback must not map them twice.
static bool play_reference(const PlayedToken& token)
{
    const int top = token.number(0), left = token.number(1), bottom = token.number(2), right = token.number(3);
    PlaybackState& playback = token.playback;
    // With an odd sub_code the rectangle belongs to an object. If there is no current object now,
    // the place where its top left corner lands is noted as a shift.
    if (token.sub_code & 1) {
        playback.lacks_object = !current_picture->current_cruiser;
        if (playback.lacks_object)
            playback.object_shift = played_place(playback, {left * fixed_one, top * fixed_one});
        return true;
    }
    const Selection selection = query_selection(current_picture);
    // The selection must pass the same test as in start_session_recording. The recorded rectangle
    // must have a height and a width, because both are divided by below.
    playback.maps_coordinates = selection && selection.unmasked && !selection.floating && bottom > top && right > left;
    if (!playback.maps_coordinates) {
        // Nothing is mapped, so the steps keep their places and the old rectangle still describes
        // them.
        record_reference_rectangle(make_rect(top, left, bottom, right));
        return true;
    }
    const Rect& area = current_picture->selection.target_rect;
    record_reference_rectangle(area);
    // A rectangle recorded from left 50 to right 150 and a selection from 10 to 210 give source
    // 50, scale_x 200 / 100 = 2 and destination 10. Height has a scale of its own, so shapes may
    // be stretched.
    playback.mapping.source_origin = {left * fixed_one, top * fixed_one};
    playback.mapping.scale_x = mtb_fixed_ratio(rect_width(area), right - left);
    playback.mapping.scale_y = mtb_fixed_ratio(rect_height(area), bottom - top);
    playback.mapping.destination_origin = {area.left * fixed_one, area.top * fixed_one};
    // Notes which picture's selection the mapping was made from.
    playback.mapped_picture = current_picture->identity.number;
    return true;
}

// One row for each number of a %t, in the order in which put_time writes them and parse_date_time
// fills them.
static constexpr std::initializer_list<ScriptField> date_fields = {
    {FieldType::word, {}, value_row(year_label, 1904, 2040)},
    {FieldType::word, {}, value_row(month_label, 1, 12)},
    {FieldType::word, {}, value_row(day_label, 1, 31)},
    {FieldType::word, {}, value_row(hour_label, 0, 23)},
    {FieldType::word, {}, value_row(minute_label, 0, 59)},
    {FieldType::word, {}, value_row(second_label, 0, 59)},
    {FieldType::word, {}, value_row(weekday_label, 1, 7)},
};
static constexpr FieldRange coordinate = {-32767, 32767};

// The order of a row's fields is that of the % signs in its line and of the indexes that its play
// function passes to token.number or token.text, so these must be changed together.
static constexpr ScriptCommand session_commands[] = {
    {"start_time", continues_step, "%t", date_fields, tells_only},
    {"end_time", continues_step, "%t", date_fields, tells_only},
    {"artist_name", continues_step, "\"%s\"", {{FieldType::text, {}, value_row(artist_label)}}, tells_only},
    {"instruction_string", no_rule, "\"%s\"", {{FieldType::text, {}, value_row(instruction_label)}}, tells_only},
    {"view_rot_angle", needs_document, "\"%f\"", {{FieldType::fixed, {}, value_row(angle_label, 0, 6.28318, 5)}}, tells_only},
    {"playback_session", no_rule, "\"%s\"", {{FieldType::text, {}, value_row(script_label)}}, play_other_session},
    {"playback_reference_rectangle", needs_document | continues_step, "top %d left %d bottom %d right %d",
     {{FieldType::word, coordinate, value_row(top_label)}, {FieldType::word, coordinate, value_row(left_label)},
      {FieldType::word, coordinate, value_row(bottom_label)}, {FieldType::word, coordinate, value_row(right_label)}},
     play_reference},
    {"start_random", continues_step | recorded_again, "%ld", {{FieldType::whole, {}, value_row(state_label)}},
     [](const PlayedToken& token) {
         // Puts back the state that put_initial_state noted, so that playback draws its random
         // numbers from there.
         set_random_state(token.number(0));
         return true;
     }},
    {"is_canvora_3", continues_step | recorded_again, "", {}, tells_only},
    {"script_version_number", continues_step | recorded_again, "version %d",
     {{FieldType::word, {}, value_row(version_label, 0, INT16_MAX)}},
     [](const PlayedToken& token) {
         // Kept in the playback, so that a nested script doesn't change the version of the outer
         // one.
         token.playback.script_version = token.number(0);
         return true;
     }},
};

void register_session_commands() { register_script_commands(session_commands); }

}  // namespace canvora
