#include "floaters/list/mask_choice.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/masks/mask_list.h"
#include "shell/commands/announcements.h"
#include "shell/commands/commands.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t attributes_dialog = 523, overlay_color_prompt = 11;
constexpr size_t max_stored_name = 63;
constexpr int16_t opacity_label = 62, color_label = 65, name_label = 124, kind_label = 428, index_label = 429, shown_label = 434;

uint32_t swatch_color = 0;      // while the dialog is open

void draw_swatch(Dialog* dialog, int item)
{
    const Rect rect = dialog_item(dialog, item).rect;
    set_fore_color(swatch_color);
    mtb_paint_rect(rect);
    set_fore_color(0);
    mtb_frame_rect(rect);
}

void redraw_masks(Picture& document)
{
    if (document.window)
        invalidate_window(document.window);
    announce_redraw("Mask List");
    adjust_menus();
}

Mask* named_mask(const PlayedToken& token)
{
    const int kind = token.number(0);
    const bool known = kind >= 0 && kind <= int(MaskKind::floater_stored);
    return known ? find_mask_by_kind_index(*current_picture, MaskKind(kind), token.number(1)) : nullptr;
}

bool play_select_mask(const PlayedToken& token)
{
    if (Mask* mask = named_mask(token))
        click_mask_row(*current_picture, *mask, false);
    return true;
}

// A mask with a name of its own is no longer the wand's to write into.
void rename_mask(Mask& mask, std::string_view name)
{
    mask.plane->made_by_wand &= name == mask.name;
    mask.plane->name = mask.name = name;
}

bool play_mask_attributes(const PlayedToken& token)
{
    enum { color = 2, opacity, shown, name };
    Picture& document = *current_picture;
    Mask* mask = named_mask(token);
    if (!mask)
        return true;
    if (is_mask_visible(document, mask) != (token.number(shown) != 0)) {
        const RecordingPause pause;
        click_mask_row(document, *mask, true);
    }
    if (mask->plane) {
        rename_mask(*mask, cut_text(token.text(name), max_stored_name));
        document.changed = true;
    }
    if (mask->kind == MaskKind::stored) {
        mask->plane->color = 0xFF000000 | uint32_t(token.number(color));
        mask->plane->opacity = uint16_t(token.number(opacity));
    }
    record_mask_attributes(document, *mask);
    redraw_masks(document);
    return true;
}

constexpr ScriptField kind_field = {FieldType::word, {0, 3}, value_row(kind_label, 0, 3)};
constexpr ScriptField index_field = {FieldType::word, {0, max_mask_planes}, value_row(index_label, 0, max_mask_planes)};

constexpr ScriptCommand script_commands[] = {
    {"select_mask", needs_document, "mask_type %d index %d", {kind_field, index_field}, play_select_mask},
    {"mask_attributes", needs_document,
     "\"%6$s\" mask_type %1$d index %2$d red %3$d green %3$d blue %3$d opacity %4$d visibility %5$d",
     {kind_field, index_field, {FieldType::color, {0, 255}, value_row(color_label)},
      {FieldType::word, {}, value_row(opacity_label)},
      {FieldType::word, {0, 1}, value_row(shown_label, 0, 1)}, {FieldType::text, {}, value_row(name_label)}},
     play_mask_attributes},
};

}  // namespace

void record_select_mask(const Picture& document, const Mask& mask)
{
    if (const int index = mask_kind_index(document, mask); index >= 0)
        record_command("select_mask", {int(mask.kind), index});
}

void record_mask_attributes(const Picture& document, const Mask& mask)
{
    const bool stored = mask.kind == MaskKind::stored;
    const int color = stored ? int(mask.plane->color & 0xFFFFFF) : 0xFF0000, opacity = stored ? int16_t(mask.plane->opacity) : 0;
    if (const int index = mask_kind_index(document, mask); index >= 0)
        record_command("mask_attributes", {int(mask.kind), index, color, opacity, is_mask_visible(document, &mask), mask.name});
}

void click_mask_row(Picture& document, Mask& mask, bool in_eye)
{
    const bool hidden = !is_mask_visible(document, &mask);
    if (in_eye) {
        set_mask_visible(document, mask, hidden);
        if (hidden && is_mask_visible(document, &mask))
            set_current_mask(document, &mask);
        record_mask_attributes(document, mask);
    } else if (&mask != get_current_mask(&document)) {
        if (hidden && !mask.floater) {
            for (Mask& other : document.masks.list) {
                if (other.kind == MaskKind::stored)
                    set_mask_visible(document, other, false);
            }
        }
        if (hidden && mask.plane)
            set_mask_visible(document, mask, true);
        if (hidden && mask.kind == MaskKind::stored)
            set_mask_visible(document, document.masks.list.front(), false);
        set_current_mask(document, &mask);
        record_select_mask(document, mask);
    }
    redraw_masks(document);
}

bool run_mask_attributes_dialog(Picture& document, Mask& mask)
{
    enum { ok = 1, cancel = 2, name_field = 4, opacity_slider = 5, swatch = 7 };
    Dialog* dialog = mask.plane ? show_dialog(attributes_dialog) : nullptr;
    if (!dialog)
        return false;
    MaskPlane& plane = *mask.plane;
    Fixed opacity = plane.opacity;
    swatch_color = plane.color & 0xFFFFFF;
    new_dialog_slider(dialog, opacity_slider, {.value = &opacity, .readout = percent_readout});
    dialog_item(dialog, swatch).draw = draw_swatch;
    std::string name = mask.name;
    mtb_set_dialog_item_text(dialog, name_field, name);
    select_dialog_text(dialog, name_field);
    int item = name_field;
    while (item > cancel) {
        enable_dialog_item(dialog, ok, !name.empty());
        item = next_dialog_hit();
        name = mtb_get_dialog_item_text(dialog, name_field);
        uint32_t picked = 0;
        if (item == swatch &&
            mtb_pick_color(mtb_get_indexed_string(interface_strings, overlay_color_prompt), swatch_color, picked)) {
            swatch_color = picked;
            invalidate_dialog_item(dialog, swatch);
        } else if (item == ok && !name_is_accepted(name, max_stored_name)) {
            item = name_field;
        }
    }
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return false;
    rename_mask(mask, name);
    plane.color = 0xFF000000 | swatch_color;
    plane.opacity = uint16_t(std::clamp(opacity, 0, 0xFFFF));
    document.changed = true;
    redraw_masks(document);
    return true;
}

void register_mask_choice()
{
    static constexpr Command commands[] = {{"Mask Attributes", [](const CommandArgs&) {
        if (Mask* mask = get_current_mask(current_picture))
            run_mask_attributes_dialog(*current_picture, *mask);
    }}};
    register_commands(commands);
    register_script_commands(script_commands);
}

}  // namespace canvora
