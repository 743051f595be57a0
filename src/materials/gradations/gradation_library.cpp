/*
 * Connects the current gradation with its library, the palette's commands, scripts and fills. A
 * chosen item arrives through make_current, which also keeps it in gradation_as_chosen; commands,
 * scripts and the editor then alter current_gradation, and show_gradation makes the change known.
 * Comparing the two gradations tells whether the item has been changed, and whether more than its
 * options differ. The options travel through scripts as type, order, angle and spirality, and
 * recording, playing, parsing and writing must agree on that sequence.
 */
#include "materials/gradations/gradation_library.h"

#include "color/effects/effect_preview.h"
#include "foundation/basics/directions.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "materials/gradations/gradation_editor.h"
#include "materials/gradations/gradation_fill.h"
#include "materials/gradations/gradation_page.h"
#include "materials/recoloring.h"
#include "picture/document/picture.h"
#include "picture/document/wet_paint.h"
#include "picture/pixels/luminance.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/tokens/text_line.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

#include <numbers>

namespace canvora {

namespace {

constexpr int default_name = 339, captured_name = 267, expressing_title = 803, express_undo_name = 125;
constexpr int16_t name_dialog = 173;
enum Label : int16_t {
    library_label = 157, name_label, type_label, order_label = 163, angle_label = 169, spirality_label, capture_label,
};

// The current gradation as make_current took it over. Later changes leave it alone, so it serves
// as the measure of what has been altered since.
Gradation gradation_as_chosen;

// What the palette sets, and scripts tell.
void take_options(Gradation& to, const Gradation& from)
{
    to.type = from.type;
    to.order = from.order;
    to.angle = from.angle;
    to.spirality = from.spirality;
}

std::unique_ptr<Pic> draw_sample(std::span<const uint8_t> data)
{
    const std::optional<Gradation> gradation = read_gradation(data);
    // Damaged data and a failed allocation both end in a null sample.
    std::unique_ptr<Pic> sample = gradation ? new_pic(item_sample_size, item_sample_size) : nullptr;
    if (sample) {
        GradationRamp ramp;
        build_ramp(*gradation, ramp);
        draw_gradation_swatch(*gradation, ramp, *sample);
    }
    return sample;
}

bool make_current(std::string_view name, std::span<const uint8_t> data)
{
    // Read into a local first, so that a damaged item leaves the current gradation and its name
    // untouched.
    std::optional<Gradation> gradation = read_gradation(data);
    if (!gradation)
        return false;
    // At 0 a spiral would not wind at all and would look like a circular gradation. Both copies
    // get the new value, so this does not count as a change by the user.
    if (gradation->spirality == 0)
        gradation->spirality = fixed_one;
    current_gradation = gradation_as_chosen = std::move(*gradation);
    current_gradation_name = name;
    show_gradation();
    // An open editor has to take up the new gradation, since its selection refers to the points of
    // the old one. This follows the assignment, because the editor reads current_gradation.
    restart_gradation_editor();
    return true;
}

// `current_name` hands out the string itself, so the library and this code share one name.
const ItemLibraryKind gradations = {
    .format = gradation_format, .drawer = "Grad", .binding = "Current Grad", .fill_source = FillWith::gradation,
    .token = "gradation", .library_label = library_label,
    .open_prompt = 315, .cannot_open = 314, .no_such_item = 300, .replace_alert = 174,
    .current_name = []() -> std::string& { return current_gradation_name; }, .make_current = make_current,
};

// Commands

void finish_option()
{
    // Setting an option in the palette also makes the gradation what fills use. A played script
    // does not come through here and leaves that choice alone.
    set_fill_with(FillWith::gradation);
    show_gradation();
    record_gradation_options();
}

void set_grad_type(const CommandArgs& args)
{
    current_gradation.type = gradation_type_of(command_arg_index(args.control));
    finish_option();
}

void set_grad_order(const CommandArgs& args)
{
    current_gradation.order = gradation_order_of(command_arg_index(args.control));
    finish_option();
}

void save_grad_command(const CommandArgs&)
{
    std::string name = current_gradation_name;
    if (ask_for_name(name_dialog, name, name_in_library(gradation_library)))
        (void)save_library_item(gradation_library, name, write_gradation(current_gradation));
}

// The top row of a wide target, else its left column. Empty when there is no room.
std::vector<uint32_t> colors_to_capture(Picture& document)
{
    Rect rect;
    (void)mtb_intersect_rect(get_effect_target(document).rect, whole_picture(document), rect);
    // A target of 200 by 50 gives the 200 colors of its top row, one of 50 by 200 those of its
    // left column. A square counts as not wide.
    const bool wide = rect_width(rect) > rect_height(rect);
    (wide ? rect.bottom : rect.right) = int16_t((wide ? rect.top : rect.left) + 1);
    std::vector<uint32_t> colors(size_t(wide ? rect_width(rect) : rect_height(rect)));
    // Just the one row or column is copied, with the paint that is still wet, so the capture
    // matches what the user sees.
    const Owned<Picture> seen = copy_with_wet_paint(document, rect);
    if (!seen)
        return {};
    (wide ? read_tiled_row : read_tiled_column)(seen->image, 0, 0, colors);
    // Clears the top byte, which is no part of a ramp's color.
    for (uint32_t& color : colors)
        color &= 0xFFFFFF;
    return colors;
}

void capture_gradation(const std::string& name)
{
    const std::vector<uint32_t> colors = colors_to_capture(*current_picture);
    if (colors.empty()) {
        show_message(not_enough_memory);
        return;
    }
    const Gradation& now = current_gradation;
    // The new item takes the options now set in the palette, so capturing changes the colors and
    // not how they are laid.
    const Gradation captured = {GradationKind::captured, now.type, now.order, now.angle, now.spirality, colors, {}, {}};
    {
        const RecordingPause pause;     // a replay has the item only after the capture
        if (!save_library_item(gradation_library, name, write_gradation(captured)))
            return;
    }
    // Recorded after the pause has ended, and not at all when saving failed. The name goes along,
    // so that a replay needs no dialog.
    record_command("capture_gradation", {name});
}

void capture_grad_command(const CommandArgs&)
{
    std::string name = mtb_get_indexed_string(general_strings, captured_name);
    // The picture is checked before the user is asked for a name, as capture_gradation relies on
    // there being one.
    if (current_picture && ask_for_name(name_dialog, name, name_in_library(gradation_library)))
        capture_gradation(name);
}

FillRows gradation_rows(const FillArea& area)
{
    // Must precede the filling of rows, which reads grad_ramp. A fill with a target also checks
    // whether a replay could rebuild this gradation.
    area.target ? build_ramp_for_step() : build_gradation_ramp();
    GradationFrame frame = setup_gradation_rect(current_gradation, area.rect, area.center);
    // Measured by its runs, the ramp spans the selected shape itself instead of the rectangle
    // around it. Circular gradations depend on the direction alone and need no measuring.
    if ((area.selected_in || area.marked) && frame.type != GradationType::circular) {
        frame = begin_gradation_setup(current_gradation, area.rect, area.center);
        for_each_fill_run(area, [&](int row, int left, int right) {
            extend_gradation_range(frame, left, row);
            extend_gradation_range(frame, right, row);
        });
        finish_gradation_setup(frame);
    }
    // The frame is copied, since rows are filled after this function has returned. The colors are
    // read from the shared grad_ramp at that time, so it must not be rebuilt for another gradation
    // in between.
    return [frame](int row, int column, std::span<uint32_t> out) { fill_gradation_row(frame, row, column, out); };
}

// Scripts

bool play_options(const PlayedToken& token)
{
    const Fixed angle = token.number(2);
    current_gradation.type = gradation_type_of(token.number(0));
    current_gradation.order = gradation_order_of(token.number(1));
    // Brings other angles into one turn. The remainder of a negative angle is negative, hence the
    // added turn: -90 degrees become 270, and 450 become 90. A full turn stays as it is.
    current_gradation.angle = angle >= 0 && angle <= radians_per_turn ? angle
        : (angle % radians_per_turn + radians_per_turn) % radians_per_turn;
    current_gradation.spirality = token.number(3);
    show_gradation();
    record_gradation_options();
    return true;
}

// The text has the angle in degrees.
bool parse_options(TextCursor& line, TokenName name, Recording& out)
{
    int16_t type = 0, order = 0;
    double degrees = 0, spirality = 0;
    // The values are parsed into locals and the whole line is checked before anything is put into
    // `out`, so a bad line adds no command.
    if (!parse_short_param(line, "type", type, {0, 255}) || !parse_short_param(line, "order", order, {0, 255}) ||
        !parse_double_param(line, "angle", degrees, {0, 360}) ||
        !parse_double_param(line, "spirality", spirality, {-32768, 32768}) ||
        !parse_end_of_line(line))
        return false;
    // 90 degrees become 1.5708 radians, stored as 102,944.
    put_command(out, name, {type, order, real_to_fixed(degrees * std::numbers::pi / 180), real_to_fixed(spirality)});
    return true;
}

bool write_options(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    // The widths and their sequence have to match the body that put_gradation_options records: two
    // 16-bit numbers, then two fixed ones. A body that is too short adds no text.
    const int type = read_i16(in), order = read_i16(in);
    const double angle = read_i32(in) / 65536.0, spirality = read_i32(in) / 65536.0;
    if (in.failed)
        return false;
    lines += "gradation_options type " + std::to_string(type) + " order " + std::to_string(order) + " angle ";
    write_number(lines, angle * 180 / std::numbers::pi, 7, 2);
    lines += " spirality ";
    write_number(lines, spirality, 6, 3);
    lines += '\n';
    return true;
}

bool express_gradation_in_image(const PlayedToken&)
{
    build_ramp_for_step();
    const auto recolor = [](std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels) {
            // Luminance in hundredths runs to 25,500, which maps to 65,536 and so to entry 4096;
            // 12,750 gives 2048. Dark pixels thus take the start of the ramp and light ones its
            // end. The product fits 32 bits, and the pixel keeps its top byte.
            pixel = (pixel & 0xFF000000) | grad_ramp[luminance_hundredths(pixel) * 65536 / 25500 >> 4];
        }
    };
    // Recorded when the recoloring went through, so a step that did not happen is not replayed
    // either.
    if (recolor_effect_target(express_undo_name, expressing_title, recolor))
        record_command("express_in_image");
    return true;
}

bool play_capture(const PlayedToken& token)
{
    // The name comes from a script and not from the name dialog, so its length is limited here.
    capture_gradation(std::string(cut_characters(token.text(0), max_name_characters)));
    return true;
}

void register_gradation_scripts()
{
    static const ScriptCommand commands[] = {
        {"gradation", no_rule, "\"%s\" \"%s\"",
         {{FieldType::text, {}, value_row(library_label)}, {FieldType::text, {}, value_row(name_label)}},
         [](const PlayedToken& token) { return play_item_choice(gradation_library, token); }, parse_item_choice},
        {"gradation_body", no_rule, {}, {}, [](const PlayedToken& token) { return play_item_body(gradation_library, token); },
         parse_item_body, write_item_body, [](const Token&, DescribeRows& rows) {
             return describe_item_body(gradation_library, rows);
         }},
        {"gradation_options", no_rule, {},
         {{FieldType::word, {}, label_choice_row(type_label, 4)}, {FieldType::word, {}, label_choice_row(order_label, 6)},
          {FieldType::fixed, {}, value_row(angle_label, 0, radians_per_turn / 65536.0, 5)},
          {FieldType::fixed, {}, value_row(spirality_label, -10, 10, 5)}},
         play_options, parse_options, write_options},
        {"express_in_image", needs_document, "", {}, express_gradation_in_image},
        {"capture_gradation", needs_document | needs_selection, "\"%s\"", {{FieldType::text, {}, value_row(capture_label)}},
         play_capture},
    };
    register_script_commands(commands);
}

}  // namespace

const ItemFormat gradation_format = {LibraryKind::gradation, type_code("QVRA"), draw_sample};
ItemLibrary gradation_library = {gradations};

// For fills and effects that become a step of a recording. An item and its options can be replayed
// by commands, but colors, points or segments changed since cannot.
void build_ramp_for_step()
{
    build_gradation_ramp();
    Gradation in_replay = gradation_as_chosen;
    take_options(in_replay, current_gradation);
    // With the present options laid over the chosen item, what still differs is the ramp itself. A
    // turned angle asks for no checkpoint, a moved point does. Requests made earlier are kept.
    checkpoint_wanted |= in_replay != current_gradation;
}

void show_gradation()
{
    // Counted up before the controls and previews are refreshed, for they tell by this number that
    // their ramps are out of date.
    ++gradation_changes;
    refresh_grad_controls();
    redraw_fill_with_preview();
    invalidate_effect_preview();
    adjust_menus();
}

void refresh_two_color_gradation()
{
    // Gradations of the other kinds carry their own colors, so a change of the active colors does
    // not alter their swatches.
    if (current_gradation.kind == GradationKind::two_colors)
        redraw_gradation_swatches();
}

void record_gradation_options() { record_in_each(put_gradation_options); }

void put_gradation_options(Recording& recording)
{
    const Gradation& now = current_gradation;
    put_command(recording, "gradation_options", {now.type, now.order, now.angle, now.spirality});
}

// For leaving the editor without OK. The options have to be taken over before current_gradation is
// replaced, or they would be lost.
void take_edit_back(Gradation before)
{
    // What was set in the palette meanwhile is no part of the edit.
    take_options(before, current_gradation);
    current_gradation = std::move(before);
    show_gradation();
}

void open_default_grad_library()
{
    // Set before the library opens, which reaches this same string through `current_name`.
    current_gradation_name = mtb_get_indexed_string(general_strings, default_name);
    open_default_item_library(gradation_library);
}

void register_gradations()
{
    static constexpr Command commands[] = {
        {"Open Grad Library", [](const CommandArgs&) { (void)ask_for_item_library(gradation_library); }},
        {"Set Grad", [](const CommandArgs& args) {
            choose_library_item_by_index(gradation_library, command_arg_index(args.control));
        }},
        {"Set Grad Type", set_grad_type},
        {"Set Grad Order", set_grad_order},
        {"Edit Grad", [](const CommandArgs&) { edit_gradation_dialog(); }},
        {"Save Grad", save_grad_command},
        {"Capture Grad", capture_grad_command},
    };
    register_commands(commands);
    register_gradation_scripts();
    add_condition_source([](Conditions& conditions) {
        // Unlike build_ramp_for_step, this counts changed options too.
        conditions[Condition::gradation_changed] = current_gradation != gradation_as_chosen;
    });
    // From here on, fills set to use a gradation get their rows from gradation_rows.
    fill_sources[int(FillWith::gradation)] = gradation_rows;
}

}  // namespace canvora
