/*
 * Keeps the paint bucket's settings in one global, and changes them through commands and a dialog.
 * The command setters bring a value into its range, store it and then announce the whole set
 * through show_bucket_settings, so the palettes follow a change from either a control or a script.
 * The dialog works on copies and writes them back on OK. For scripts, put_bucket_options writes
 * the current state as commands that would bring it about again.
 */
#include "selection/fills/bucket_settings.h"

#include "color/active_colors.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/sliders/dialog_sliders.h"
#include "platform/controls/look.h"
#include "script/recorder/recording.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

namespace canvora {

BucketSettings bucket_settings;

namespace {

constexpr int16_t options_dialog = 121;
enum Item { ok = 1, cancel = 2, threshold_item = 3, swatch_item = 4, take_color_item = 5, protect_item = 6 };

uint32_t swatch_color = 0;              // while the dialog is open

// Clamps before it rounds, so the added half can't carry the result past 255. 12.5 becomes 13, 300
// becomes 255 and a negative value 0.
int to_distance(Fixed value) { return (std::clamp(value, 0, 255 * fixed_one) + fixed_one / 2) >> 16; }

void draw_swatch(Dialog* dialog, int item)
{
    Rect rect = dialog_item(dialog, item).rect;
    // The frame is what stays visible of this first fill once the inner rectangle, one pixel
    // smaller on each side, is painted over it.
    fill_rect(rect, look::ink);
    mtb_inset_rect(rect, 1, 1);
    fill_rect(rect, swatch_color);
}

}  // namespace

void set_bucket_tolerance(Fixed tolerance)
{
    bucket_settings.tolerance = to_distance(tolerance);
    show_bucket_settings();
}

void set_bucket_color_feather(Fixed feather)
{
    bucket_settings.feather = to_distance(feather);
    show_bucket_settings();
}

void set_bucket_antialias(bool on)
{
    bucket_settings.antialias = on;
    show_bucket_settings();
}

void set_what_to_fill(int index)
{
    // An index that isn't by_selection falls back to by_color, so an odd number from a control
    // never lands in the enum.
    bucket_settings.what = index == int(WhatToFill::by_selection) ? WhatToFill::by_selection : WhatToFill::by_color;
    show_bucket_settings();
}

void put_bucket_options(Recording& recording)
{
    const BucketSettings& now = bucket_settings;
    // The threshold has a command of its own and goes in ahead of the options. It is left out for
    // by_color.
    if (now.what == WhatToFill::by_selection)
        put_command(recording, "mask_threshold_slider", {now.mask_threshold});
    put_command(recording, "paint_bucket_options_5", {now.what, get_fill_with(), now.tolerance, now.feather, now.antialias});
}

void show_bucket_settings()
{
    announce_fixed("Bucket Color Feather", bucket_settings.feather * fixed_one);
    announce_fixed("Bucket Tolerance", bucket_settings.tolerance * fixed_one);
    announce_state("Bucket Antialias", bucket_settings.antialias);
    announce_int("What To Fill", int(bucket_settings.what));
    announce_int("Fill With", int(get_fill_with()));
}

void run_bucket_options_dialog()
{
    Dialog* dialog = open_dialog(options_dialog);
    if (!dialog)
        return;
    // The slider works on this copy, and the swatch and checkbox hold their own state too, so
    // leaving by Cancel needs no undoing.
    Fixed threshold = bucket_settings.mask_threshold;
    new_dialog_slider(dialog, threshold_item, {.value = &threshold, .readout = percent_readout});
    swatch_color = bucket_settings.protected_color;
    dialog_item(dialog, swatch_item).draw = draw_swatch;
    set_dialog_item_value(dialog, protect_item, bucket_settings.protects);
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    // An item of 0 ends the loop like Cancel, because the values are stored on OK alone.
    for (; item != 0 && item != ok && item != cancel; item = next_dialog_hit()) {
        if (item == protect_item) {
            toggle_dialog_item(dialog, item);
        } else if (item == take_color_item) {
            swatch_color = current_color();
            invalidate_dialog_item(dialog, swatch_item);
            // Taking a color also turns the protection on, since the color has no effect without
            // it. The user can still uncheck the box before OK.
            set_dialog_item_value(dialog, protect_item, true);
        }
    }
    if (item == ok) {
        bucket_settings.protects = dialog_item_value(dialog, protect_item);
        bucket_settings.protected_color = swatch_color;
        bucket_settings.mask_threshold = threshold;
        record_command("mask_threshold_slider", {threshold});
    }
    mtb_dispose_dialog(dialog);
}

void register_bucket_settings()
{
    static constexpr Command commands[] = {
        {"Set Bucket Tolerance", [](const CommandArgs& args) { set_bucket_tolerance(command_arg_value(args.control)); }},
        {"Set Bucket Color Feather", [](const CommandArgs& args) { set_bucket_color_feather(command_arg_value(args.control)); }},
        {"Toggle Bucket Antialias", [](const CommandArgs& args) { set_bucket_antialias(command_arg_toggle(args.control)); }},
        {"Set What To Fill", [](const CommandArgs& args) { set_what_to_fill(command_arg_index(args.control)); }},
        {"Set Fill With", [](const CommandArgs& args) { set_fill_with_number(command_arg_index(args.control)); }},
    };
    register_commands(commands);
}

}  // namespace canvora
