#include "selection/masks/mask_dialogs.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "selection/masks/mask_edits.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/stored_masks.h"

#include <cmath>
#include <optional>

namespace canvora {

namespace {

constexpr int16_t auto_mask_dialog = 118, load_selection_dialog = 157, duplicate_mask_dialog = 171,
                  feather_dialog = 191, save_selection_dialog = 525, calculate_mask_dialog = 526;
constexpr int16_t mask_source_menu = 118, calculate_menu = 158, duplicate_menu = 171, stored_masks_menu = 525;
constexpr int auto_mask_title = 62, auto_select_title = 63, feather_mask_title = 66, feather_select_title = 67;
constexpr int feather_too_large = 403;

enum { ok = 1, cancel = 2, popup = 4 };

// Shows the dialog and calls `hit` with each item, until it returns true for OK. False on Cancel.
template <class Hit>
bool run_dialog(Dialog* dialog, Hit&& hit)
{
    mtb_show_window(dialog);
    for (;;) {
        const int item = next_dialog_hit();
        if (item == 0 || item == cancel)
            return false;
        if (hit(item) && item == ok)
            return true;
    }
}

struct MaskChoice {
    const Mask* mask = nullptr;         // null for a new one
    MaskOperation operation = MaskOperation::replace;
};

// Returns the mask of each item; null for the item of a new mask and the line below it.
std::vector<const Mask*> fill_stored_masks_popup(Dialog* dialog, bool offers_new)
{
    std::unique_ptr<Menu> menu = copy_menu_resource(stored_masks_menu);
    if (offers_new)
        append_menu_item(menu.get(), {.text = "-", .enabled = false});
    else
        menu->items.clear();
    std::vector<const Mask*> masks(menu->items.size());
    int value = 1;
    for (const Mask& mask : current_picture->masks.list) {
        if (!mask.plane)
            continue;
        append_menu_item(menu.get(), {.text = mask.name});
        masks.push_back(&mask);
        if (!offers_new && &mask == current_picture->masks.current)
            value = int(masks.size());
    }
    mtb_build_popup_control(dialog, popup, std::move(menu), value);
    return masks;
}

std::optional<MaskChoice> ask_for_stored_mask(int16_t id, bool offers_new)
{
    enum { first_operation = 5, last_operation = 8 };
    Dialog* dialog = open_dialog(id);
    if (!dialog)
        return {};
    const std::vector<const Mask*> masks = fill_stored_masks_popup(dialog, offers_new);
    MaskChoice choice;
    const auto follow = [&](int item) {
        choice.mask = masks[size_t(mtb_get_popup_value(dialog, popup) - 1)];
        if (item >= first_operation && item <= last_operation)
            choice.operation = MaskOperation(item - first_operation);
        if (!choice.mask)
            choice.operation = MaskOperation::replace;
        choose_dialog_radio(dialog, first_operation, last_operation, first_operation + int(choice.operation));
        for (int radio = first_operation; radio <= last_operation; ++radio)
            enable_dialog_item(dialog, radio, choice.mask != nullptr);
        return true;
    };
    follow(popup);
    const bool accepted = run_dialog(dialog, follow);
    mtb_dispose_dialog(dialog);
    return accepted ? std::optional(choice) : std::nullopt;
}

void fill_mask_popup(Dialog* dialog, int item, int16_t menu_id)
{
    std::unique_ptr<Menu> menu = copy_menu_resource(menu_id);
    if (current_picture)
        build_mask_menu(*current_picture, *menu);
    mtb_build_popup_control(dialog, item, std::move(menu), 1);
}

}  // namespace

void run_load_selection_dialog()
{
    if (current_picture->masks.planes.empty())
        return;
    if (const auto choice = ask_for_stored_mask(load_selection_dialog, false))
        load_selection_from_mask(*current_picture, *choice->mask, choice->operation);
}

void run_save_selection_dialog()
{
    if (const auto choice = ask_for_stored_mask(save_selection_dialog, true))
        save_selection_to_mask(*current_picture, choice->mask, choice->operation);
}

void run_duplicate_mask_dialog()
{
    constexpr int items_before_masks = 2;       // "New" and a line
    Dialog* dialog = open_dialog(duplicate_mask_dialog);
    if (!dialog)
        return;
    fill_mask_popup(dialog, popup, duplicate_menu);
    const bool accepted = run_dialog(dialog, [](int) { return true; });
    const int chosen = mtb_get_popup_value(dialog, popup);
    mtb_dispose_dialog(dialog);
    if (accepted && chosen != items_before_masks)
        copy_current_mask(get_mask_by_number(*current_picture, chosen - items_before_masks));
}

void run_calculate_mask_dialog()
{
    enum { first_mask = 3, first_operation = 4, last_operation = 6, second_mask = 7, result_mask = 8 };
    Dialog* dialog = open_dialog(calculate_mask_dialog);
    if (!dialog)
        return;
    for (const int item : {first_mask, second_mask, result_mask})
        fill_mask_popup(dialog, item, calculate_menu);
    choose_dialog_radio(dialog, first_operation, last_operation, first_operation);
    run_dialog(dialog, [&](int item) {
        if (item >= first_operation && item <= last_operation)
            choose_dialog_radio(dialog, first_operation, last_operation, item);
        return true;
    });
    mtb_dispose_dialog(dialog);
}

bool ask_for_mask_source(bool selection)
{
    enum { inverted = 5 };
    Dialog* dialog = open_dialog(auto_mask_dialog);
    if (!dialog)
        return false;
    const int title = selection ? auto_select_title : auto_mask_title;
    mtb_set_window_title(dialog, mtb_get_indexed_string(interface_strings, title));
    std::unique_ptr<Menu> menu = copy_menu_resource(mask_source_menu);
    for (size_t i = 0; i < menu->items.size(); ++i)
        menu->items[i].enabled = mask_source_is_available(MaskSource(i + 1));
    mtb_build_popup_control(dialog, popup, std::move(menu), int(mask_settings.source));
    set_dialog_item_value(dialog, inverted, mask_settings.inverted);
    const bool accepted = run_dialog(dialog, [&](int item) {
        if (item == inverted)
            toggle_dialog_item(dialog, inverted);
        return true;
    });
    if (accepted) {
        mask_settings.source = MaskSource(mtb_get_popup_value(dialog, popup));
        mask_settings.inverted = dialog_item_value(dialog, inverted) != 0;
    }
    mtb_dispose_dialog(dialog);
    return accepted;
}

bool ask_for_feather(bool selection)
{
    enum { field = 3 };
    constexpr double largest_readable = 127, largest = 50;
    Dialog* dialog = open_dialog(feather_dialog);
    if (!dialog)
        return false;
    const int title = selection ? feather_select_title : feather_mask_title;
    mtb_set_window_title(dialog, mtb_get_indexed_string(interface_strings, title));
    double amount = fixed_to_real(mask_settings.feather);
    set_item_text_real(dialog, field, amount, 2);
    select_dialog_text(dialog, field);
    const bool accepted = run_dialog(dialog, [&](int item) {
        if (item != ok || !get_item_real_in_range(dialog, field, amount, 0, largest_readable))
            return false;
        if (amount > largest)
            show_message(feather_too_large);
        return amount <= largest;
    });
    if (accepted)
        mask_settings.feather = Fixed(std::lround(amount * fixed_one));
    mtb_dispose_dialog(dialog);
    return accepted;
}

}  // namespace canvora
