/*
 * Connects the current weave to the library, menu commands, sliders, scripts and fills. Menu
 * commands and played script tokens end in the same functions, which change current_weave(),
 * refresh the display through show_changed_weave and then record the step. Choosing a library item
 * goes through make_current instead, which replaces the whole weave and leaves it unchanged in the
 * sense of its flag. The slider values are kept beside the weave and must be taken anew whenever
 * it is replaced.
 */
#include "materials/weaves/weave_library.h"

#include "color/effects/effect_preview.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "materials/color_sets/color_set_commands.h"
#include "materials/color_sets/color_set_window.h"
#include "materials/weaves/draft_token.h"
#include "materials/weaves/pattern_language.h"
#include "materials/weaves/weave_editor.h"
#include "materials/weaves/weave_fill.h"
#include "materials/weaves/weave_page.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/tokens/command_registry.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t name_dialog = 5;
enum Label : int16_t { library_label = 135, name_label, fiber_label = 142, first_slider_label = 144 };

// By WeaveSlider.
constexpr TokenName slider_tokens[] = {"h_scale_slider", "v_scale_slider", "h_thick_slider", "v_thick_slider"};
// Kept apart from the thread sizes, which are whole pixels and lose the exact setting. A scale of
// 3 and a thickness of 0.6 give a size of 2, and weave_thickness would then answer 0.667.
std::array<Fixed, 4> slider_values;
bool has_colors_of_set = false;         // since it was chosen. A replay may not have that color set

void show_weave()
{
    refresh_weave_controls();
    redraw_fill_with_preview();
    invalidate_effect_preview();
    adjust_menus();
}

void show_changed_weave()
{
    // The flag goes up before the display is refreshed, so whatever reads it during show_weave
    // sees the new state.
    current_weave().changed = true;
    show_weave();
}

void take_slider_values()
{
    const Weave& weave = current_weave();
    slider_values = {weave_scale(weave.warp), weave_scale(weave.weft), weave_thickness(weave.warp), weave_thickness(weave.weft)};
}

// Gives null when the record is damaged or the picture can't be made. The sample shows the cloth
// from its top left corner.
std::unique_ptr<Pic> draw_sample(std::span<const uint8_t> data)
{
    const std::optional<Weave> weave = read_weave(data);
    std::unique_ptr<Pic> sample = weave ? new_pic(item_sample_size, item_sample_size) : nullptr;
    if (sample)
        render_weave_rect(*weave, {}, *sample);
    return sample;
}

bool make_current(std::string_view name, std::span<const uint8_t> data)
{
    // The record is read into a separate weave first, so a damaged one leaves the current weave,
    // its sliders and the display as they were.
    std::optional<Weave> weave = read_weave(data);
    if (!weave)
        return false;
    // The record holds no name, so it comes from the caller.
    weave->name = name;
    current_weave() = std::move(*weave);
    has_colors_of_set = false;
    take_slider_values();
    // Not show_changed_weave: read_weave has cleared the flag, and the weave still equals its
    // library item.
    show_weave();
    return true;
}

// current_name hands out a reference to the live name, so writing through it renames the current
// weave.
const ItemLibraryKind weaves = {
    .format = weave_format, .drawer = "Weave", .binding = "Current Weave", .fill_source = FillWith::weave,
    .token = "weaving", .library_label = library_label,
    .open_prompt = 316, .cannot_open = 313, .no_such_item = 351, .replace_alert = 190,
    .current_name = []() -> std::string& { return current_weave().name; }, .make_current = make_current,
};

void save_current_weave(const CommandArgs&)
{
    // The dialog works on a copy of the name, so a cancelled save leaves the weave's own name
    // alone.
    std::string name = current_weave().name;
    if (ask_for_name(name_dialog, name, name_in_library(weave_library)))
        (void)save_library_item(weave_library, name, write_weave(current_weave()));
}

void release_slider(WeaveSlider which, Fixed value)
{
    set_weave_slider(which, value);
    // Records the value as set_weave_slider has limited it, not as it came in: a scale of 2000 is
    // recorded as 1024.
    record_command(slider_tokens[int(which)], {weave_slider(which)});
}

template <WeaveSlider which> void slider_command(const CommandArgs& args)
{
    release_slider(which, command_arg_value(args.control));
}

// Playback takes the same path as the slider itself, so a played value is limited, shown and
// recorded in the same way.
template <WeaveSlider which> bool play_slider(const PlayedToken& token)
{
    release_slider(which, token.number(0));
    return true;
}

bool set_fiber_type(bool shaded)
{
    current_weave().fiber = shaded ? FiberType::shaded : FiberType::flat;
    show_changed_weave();
    record_command("fiber_type", {shaded});
    return true;
}

// The color set has one square for each letter of the color texts, named by it.

uint32_t& color_of_letter(Weave& weave, char letter)
{
    // Uses the same offset as the color table, so K at position 1 is entry 0. The cast keeps the
    // index within the 256 entries whatever the position is; for position 0 it wraps to 255.
    return weave.color_table[uint8_t(symbol_position(letter, weave.color_alphabet) - 1)];
}

bool put_weave_colors()
{
    Weave& weave = current_weave();
    // Without a color set the loop runs over an empty list and the table stays as it is. If two
    // entries begin with the same letter, the later one wins.
    for (const ColorSetEntry& entry : current_color_set ? current_color_set->entries : std::vector<ColorSetEntry>())
        color_of_letter(weave, entry.name[0]) = entry.color;
    // The threads hold copies of the colors, so a new table has no effect on the cloth until the
    // texts are expanded again.
    expand_weave_texts(weave);
    has_colors_of_set = true;
    show_changed_weave();
    record_command("put_color", {0});
    return true;
}

bool get_weave_colors()
{
    Weave& weave = current_weave();
    {
        // Making the color set is part of this command and must not be recorded as a step of its
        // own. The block ends the pause before get_color is recorded.
        const RecordingPause pause;
        if (!make_new_color_set())
            return false;
    }
    std::string letters;
    for (const WeaveThreads* threads : {&weave.warp, &weave.weft}) {
        for (char letter : expand_pattern(threads->color_text, weave.color_alphabet).symbols) {
            // Small letters are folded into capitals before the search, so k and K share one
            // square. The squares follow the order in which letters first appear, the warp before
            // the weft.
            letter = letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter;
            if (letters.find(letter) == letters.npos)
                letters += letter;
        }
    }
    for (const char letter : letters)
        add_named_color(color_of_letter(weave, letter), {&letter, 1});
    record_command("get_color", {0});
    return true;
}

// The palette is opened only for the menu command; a played get_color makes the color set without
// showing it.
void get_weave_colors_command(const CommandArgs&)
{
    if (get_weave_colors())
        show_color_set_palette();
}

FillRows weave_rows(const FillArea& area)
{
    // Only a fill with a target can ask for a checkpoint, and only while the weave has taken its
    // colors from a color set. An earlier request is never withdrawn.
    checkpoint_wanted |= area.target && has_colors_of_set;
    // The function owns its WeaveFill, so later edits of the current weave don't reach a fill
    // under way. It is mutable because weave_fill_row may lay more columns.
    return [fill = begin_weave_fill(current_weave(), area.rect)](int row, int column, std::span<uint32_t> out) mutable {
        weave_fill_row(fill, row, column, out);
    };
}

void register_weave_scripts()
{
    using enum WeaveSlider;
    const auto scale = [](int label) { return ScriptField{FieldType::fixed, {}, value_row(int16_t(label), 1, 20)}; };
    const auto thickness = [](int label) { return ScriptField{FieldType::fixed, {0, 327}, value_row(int16_t(label), 0, 1)}; };
    // In the four slider rows the token's place, the label's offset and the template argument all
    // have to name the same slider.
    static const ScriptCommand commands[] = {
        {"weaving", no_rule, "\"%s\" \"%s\"",
         {{FieldType::text, {}, value_row(library_label)}, {FieldType::text, {}, value_row(name_label)}},
         [](const PlayedToken& token) { return play_item_choice(weave_library, token); }, parse_item_choice},
        {"weave_body", no_rule, {}, {}, [](const PlayedToken& token) { return play_item_body(weave_library, token); },
         parse_item_body, write_item_body, [](const Token&, DescribeRows& rows) {
             return describe_item_body(weave_library, rows);
         }},
        {"weaving_draft", no_rule, {}, {}, play_weaving_draft, parse_weaving_draft, write_weaving_draft, describe_weaving_draft},
        {"fiber_type", no_rule, "%s", {{FieldType::word, {}, label_choice_row(fiber_label, 2)}},
         [](const PlayedToken& token) { return set_fiber_type(token.number(0) != 0); }},
        {"put_color", no_rule, "", {{FieldType::word}}, [](const PlayedToken&) { return put_weave_colors(); }},
        {"get_color", no_rule, "", {{FieldType::word}}, [](const PlayedToken&) { return get_weave_colors(); }},
        {slider_tokens[0], no_rule, "%d", {scale(first_slider_label)}, play_slider<h_scale>},
        {slider_tokens[1], no_rule, "%d", {scale(first_slider_label + 1)}, play_slider<v_scale>},
        {slider_tokens[2], no_rule, "%d percent", {thickness(first_slider_label + 2)}, play_slider<h_thickness>},
        {slider_tokens[3], no_rule, "%d percent", {thickness(first_slider_label + 3)}, play_slider<v_thickness>},
    };
    register_script_commands(commands);
}

}  // namespace

const ItemFormat weave_format = {LibraryKind::weave, type_code("WEAV"), draw_sample};
ItemLibrary weave_library = {weaves};

Fixed weave_slider(WeaveSlider which) { return slider_values[size_t(which)]; }

void set_weave_slider(WeaveSlider which, Fixed value)
{
    // The sliders alternate between warp and weft, scales before thicknesses. v_thickness is 3, so
    // 3 % 2 = 1 picks the weft, whose values are at 1 and 1 + 2.
    const size_t direction = size_t(which) % 2;
    const bool is_scale = which <= WeaveSlider::v_scale;
    slider_values[size_t(which)] = is_scale ? std::clamp(value, fixed_one, max_weave_scale * fixed_one)
        : std::clamp(value, 0, fixed_one);
    // Both values of the direction are passed whichever one moved, because the size in pixels
    // depends on their product and the gap on what is left.
    set_weave_thread_size(direction ? current_weave().weft : current_weave().warp, slider_values[direction],
                          slider_values[direction + 2]);
    show_changed_weave();
}

// The order of the texts is shared with set_weave_draft and with the editor's fields, so all three
// have to change together.
WeaveDraft draft_of(const Weave& weave)
{
    return {{weave.warp.thread_text, weave.weft.thread_text, weave.warp.color_text, weave.weft.color_text}, weave.tieup};
}

void set_weave_draft(const WeaveDraft& draft)
{
    Weave& weave = current_weave();
    weave.warp.thread_text = draft.texts[0];
    weave.weft.thread_text = draft.texts[1];
    weave.warp.color_text = draft.texts[2];
    weave.weft.color_text = draft.texts[3];
    weave.tieup = draft.tieup;
    // The sequences and colors still belong to the old texts here, so they are expanded before the
    // weave is shown.
    expand_weave_texts(weave);
    show_changed_weave();
    record_weaving_draft(draft);
}

// Writes the commands that bring the chosen library weave to its present state, and nothing if the
// weave is unchanged.
void put_weave_changes(Recording& recording)
{
    const Weave& weave = current_weave();
    if (!weave.changed)
        return;
    const auto stored = read_library_item(weave_library.items(), weave.name);
    const std::optional<Weave> chosen = stored ? read_weave(*stored) : std::nullopt;
    // The draft is also written when the library has no readable item of this name, since there is
    // then nothing to compare with.
    if (!chosen || draft_of(*chosen) != draft_of(weave))        // its text would cut a long one
        put_weaving_draft(recording, draft_of(weave));
    // Taken from the slider values rather than from the thread sizes, so playback gets the exact
    // settings.
    for (size_t i = 0; i < slider_values.size(); ++i)
        put_command(recording, slider_tokens[i], {slider_values[i]});
    put_command(recording, "fiber_type", {weave.fiber == FiberType::shaded});
}

void open_default_weave_library()
{
    current_weave().name = untitled_name();
    // The slider values are zero until this first runs. Taking them before the library is opened
    // makes them match the weave even if no item is then chosen.
    take_slider_values();
    open_default_item_library(weave_library);
}

void register_weaves()
{
    using enum WeaveSlider;
    static constexpr Command commands[] = {
        {"Open Weaving Library", [](const CommandArgs&) { (void)ask_for_item_library(weave_library); }},
        {"Set Weave", [](const CommandArgs& args) {
            choose_library_item_by_index(weave_library, command_arg_index(args.control));
        }},
        {"Save Weave", save_current_weave},
        {"Edit Weave", [](const CommandArgs&) { edit_current_weave(); }},
        {"Set Weave H Scale", slider_command<h_scale>},
        {"Set Weave V Scale", slider_command<v_scale>},
        {"Set Weave H Thickness", slider_command<h_thickness>},
        {"Set Weave V Thickness", slider_command<v_thickness>},
        {"Toggle Weaving Fiber Type", [](const CommandArgs& args) { (void)set_fiber_type(command_arg_toggle(args.control)); }},
        {"Put Color Set In Weave", [](const CommandArgs&) { (void)put_weave_colors(); }},
        {"Get Weave Color Set", get_weave_colors_command},
    };
    register_commands(commands);
    register_weave_scripts();
    // The flag is looked up each time the conditions are gathered, so no other code has to report
    // a change.
    add_condition_source([](Conditions& conditions) { conditions[Condition::weave_changed] = current_weave().changed; });
    fill_sources[int(FillWith::weave)] = weave_rows;
}

}  // namespace canvora
