/*
 * Carries out Fill, from the dialog with its live preview or from a script, through the same
 * run_fill_dialog. First find_fill_place decides which pixels or mask to work on, then fill_target
 * describes the change, and change_target makes it or the preview applies it to a copy. The chosen
 * source and fill_opacity are shared state that outlasts a fill; a cancelled dialog or a failed
 * script fill puts the old values back. A fill is recorded after it has succeeded.
 */
#include "selection/fills/fill_command.h"

#include "color/effects/effect_preview.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/fills/fill_rendering.h"
#include "shell/commands/commands.h"
#include "shell/documents/committing.h"

namespace canvora {

double fill_opacity = 1;

namespace {

constexpr int16_t fill_dialog_id = 1, first_source_label = 99, opacity_label = 108;
constexpr int fill_undo_name = 48, pattern_text = 358;
enum Item { ok = 1, cancel = 2, first_source = 3, clone_source_item = 5, last_source = 6, opacity_item = 7, preview_item = 8 };

// Set while the dialog is open, so that set_fill_with, called from anywhere, can update its radio
// buttons through show_fill_with_in_dialog.
Dialog* fill_dialog = nullptr;

struct FillPlace {
    FillTarget target;                  // without a picture there is nothing to fill
    Rect rect;
    enum { all_pixels, selected_pixels, mask } what = all_pixels;
};

// The order of the tests matters: a current mask plane wins over the image, then comes the
// document itself, and last the current floater. For a floater whose mask is current, the top
// bytes are filled instead of the colors. An object without an image gives an empty place, which
// run_fill_dialog takes as nothing to fill.
FillPlace find_fill_place(Picture& document)
{
    if (const FillTarget plane = current_plane_target(); plane.plane)
        return {plane, whole_picture(*plane.picture), FillPlace::mask};
    const EffectTarget target = get_effect_target(document);
    if (!target.floating)
        return {{&document}, target.rect, target.unmasked ? FillPlace::all_pixels : FillPlace::selected_pixels};
    Picture* floater = image_of(document.current_cruiser);
    if (!floater)
        return {};
    const Mask* mask = get_current_mask(&document);
    return {{floater}, whole_picture(*floater), mask && mask->floater ? FillPlace::mask : FillPlace::all_pixels};
}

// Returns a change without a function after a message.
TargetChange fill_target(const FillPlace& place)
{
    const Rect& rect = place.rect;
    const bool selected = place.what == FillPlace::selected_pixels;
    // The row comes first in a Point. A rectangle with rows 10 to 50 and columns 0 to 30 has its
    // center at row 30, column 15.
    const Point center = {int16_t((rect.top + rect.bottom) / 2), int16_t((rect.left + rect.right) / 2)};
    const Fill fill = {begin_fill_source({place.target.picture, rect, center, selected ? place.target.picture : nullptr}),
                       rect, fill_opacity, fill_undo_name};
    // begin_fill_source has already told the user why there is no source, so callers leave
    // quietly.
    if (!fill.source)
        return {};
    if (place.what == FillPlace::mask)
        return fill_rect_mask_from_source(place.target, fill);
    return selected ? fill_selected_from_source(*place.target.picture, fill, false) : fill_rect_from_source(fill);
}

bool preview_fill(const FillPlace& place, const Rect& visible, uint32_t* pixels, int row_width)
{
    // Tested before fill_target, which would show a message. A preview is drawn again and again
    // and must not raise an alert each time.
    if (!fill_source_is_available(get_fill_with()))
        return false;
    const TargetChange fill = fill_target(place);
    if (!fill.change)
        return false;
    // Goes tile by tile because the change functions use row buffers of tile_side pixels, and a
    // longer run would overflow them.
    visit_tiles(visible, [&](int, int, const Rect& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            // The buffer starts at the corner of `visible`. With `visible` from row 100 and column
            // 40 and a row width of 200, row 102 and column 64 lie at 2 * 200 + 24 = 424.
            const std::span run(pixels + (y - visible.top) * row_width + (part.left - visible.left), size_t(rect_width(part)));
            read_target_row(place.target, y, part.left, run);
            fill.change(y, part.left, run);
            // A mask fill changes nothing but top bytes, so they are turned into gray to be seen.
            if (place.what == FillPlace::mask)
                show_top_bytes_as_gray(run);
        }
    });
    return true;
}

void offer_sources(Dialog* dialog)
{
    for (int source = 0; source < fill_source_count; ++source)
        enable_dialog_item(dialog, first_source + source, fill_source_is_available(FillWith(source)));
    // With tiling on, the clone source is a pattern to the user, and its radio button is renamed
    // to match.
    if (clone_source_picture && clone_source_picture->tiling.on)
        set_control_title(dialog_item(dialog, clone_source_item).control, mtb_get_indexed_string(general_strings, pattern_text));
}

bool ask_fill_settings(const FillPlace& place)
{
    Dialog* dialog = open_dialog(fill_dialog_id);
    if (!dialog)
        return false;
    const auto render = [&](const Rect& visible, uint32_t* pixels, int width) {
        return preview_fill(place, visible, pixels, width);
    };
    if (!open_effect_preview(dialog, preview_item, place.target.picture, place.rect, place.target.plane, render)) {
        mtb_dispose_dialog(dialog);
        show_message(not_enough_memory);
        return false;
    }
    const FillWith old_source = get_fill_with();
    const double old_opacity = fill_opacity;
    // The added half rounds to the nearest step, so 0.5 becomes 32768 and repeated visits to the
    // dialog don't wear the opacity down.
    Fixed opacity = Fixed(fill_opacity * fixed_one + 0.5);
    new_dialog_slider(dialog, opacity_item, {.value = &opacity, .readout = percent_readout, .changed = [&] {
        // Writes straight to the global, because fill_target reads the opacity from there when the
        // preview is drawn.
        fill_opacity = fixed_to_real(opacity);
        update_effect_preview();
    }});
    // Must come before set_fill_with, which then enables the available sources and checks the
    // right button. The color stands in for a source that has become unavailable.
    fill_dialog = dialog;
    set_fill_with(fill_source_is_available(old_source) ? old_source : FillWith::color);
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    for (; item != 0 && item != ok && item != cancel; item = next_dialog_hit()) {
        if (item >= first_source && item <= last_source)
            set_fill_with(FillWith(item - first_source));
    }
    // Cleared before the dialog is disposed of and before the old source is restored. Otherwise
    // set_fill_with below would reach into a dialog that is gone.
    fill_dialog = nullptr;
    close_effect_preview();
    mtb_dispose_dialog(dialog);
    if (item != ok) {
        set_fill_with(old_source);
        fill_opacity = old_opacity;
    }
    return item == ok;
}

bool play_fill(int source, double opacity)
{
    const FillWith old_source = get_fill_with();
    const double old_opacity = fill_opacity;
    // A bad number is refused here with a message, before the opacity has been touched.
    if (!set_fill_with_number(source))
        return false;
    fill_opacity = std::clamp(opacity, 0.0, 1.0);
    if (run_fill_dialog(false))
        return true;
    // A fill that fails is not recorded, so its settings must not stay.
    set_fill_with(old_source);
    fill_opacity = old_opacity;
    return false;
}

// The oldest form has no body and fills with the color.
int source_of_old_fill(const Token& token)
{
    ByteReader in{token.body};
    return int16_t(read_u16(in));
}

bool parse_old_fill(TextCursor& line, TokenName name, Recording& out)
{
    int16_t source = 0;
    // Without "with" the source stays 0, the color. Numbers up to 20 pass the parser, but those
    // without a source, such as 7, are refused by play_fill when the script runs.
    if ((parse_optional_keyword(line, "with") && !parse_short_param(line, {}, source, {0, 20})) || !parse_end_of_line(line))
        return false;
    ByteWriter body;
    write_i16(body, source);
    put_token(out, {name.code, 0, body.bytes});
    return true;
}

}  // namespace

bool run_fill_dialog(bool ask)
{
    if (!current_picture)
        return false;
    if (get_effect_target(*current_picture).floating) {
        Cruiser* object = current_picture->current_cruiser;
        // An object must become an image floater before its pixels can be filled, and a group is
        // refused. The user is asked to confirm in the dialog form, while a script commits without
        // a question.
        if (!object || group_of(object) || !(ask ? confirm_commit_before_edit(*object) : commit_to_image_floater(*object)))
            return false;
    }
    // Looked up after the commit above, since the commit can change what the current object holds.
    const FillPlace place = find_fill_place(*current_picture);
    if (!place.target.picture || (ask && !ask_fill_settings(place)))
        return false;
    // Built anew after the dialog, so it takes the source and opacity the user settled on and not
    // those of a preview.
    const TargetChange fill = fill_target(place);
    if (!fill.change || !change_target(place.target, fill))
        return false;
    // The two older script forms come through here as well, so this newest form is what gets
    // recorded for them.
    record_command("opac_fill_3", {get_fill_with(), fill_opacity});
    return true;
}

void show_fill_with_in_dialog()
{
    if (!fill_dialog)
        return;
    offer_sources(fill_dialog);
    choose_dialog_radio(fill_dialog, first_source, last_source, first_source + int(get_fill_with()));
    invalidate_effect_preview();
}

void register_fill_command()
{
    static constexpr Command commands[] = {{"Fill", [](const CommandArgs&) { run_fill_dialog(true); }}};
    register_commands(commands);

    static constexpr FieldRow source_row = label_choice_row(first_source_label, fill_source_count);
    // The two older forms carry no opacity and play at 1. They stay registered so that scripts
    // containing them still run.
    static constexpr ScriptCommand script_commands[] = {
        {"fill", needs_document, {}, {}, [](const PlayedToken& token) { return play_fill(source_of_old_fill(token), 1); },
         parse_old_fill,
         [](const Token& token, std::string& lines) {
             lines += "fill with " + std::to_string(source_of_old_fill(token)) + '\n';
             return true;
         },
         [](const Token& token, DescribeRows& rows) {
             return token.body.empty() || describe_field(rows, FieldType::word, source_row);
         }},
        {"fill_3", needs_document, "with %d", {{FieldType::word, {0, 255}, source_row}},
         [](const PlayedToken& token) { return play_fill(token.number(0), 1); }},
        {"opac_fill_3", needs_document, "with %d opacity %8.5f",
         {{FieldType::word, {0, 255}, source_row}, {FieldType::real, {0, 1}, value_row(opacity_label, 0, 1)}},
         [](const PlayedToken& token) { return play_fill(token.number(0), token.real(1)); }},
    };
    register_script_commands(script_commands);
}

}  // namespace canvora
