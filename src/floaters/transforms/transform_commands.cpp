#include "floaters/transforms/transform_commands.h"

#include "floaters/transforms/place_file.h"
#include "floaters/transforms/transform_handles.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transform_scripts.h"
#include "floaters/transforms/transform_source.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/document/picture.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/documents/committing.h"
#include "shell/tools/tools.h"

#include <cmath>

namespace canvora {

namespace {

constexpr int16_t transform_dialog = 66;
enum Item {
    ok = 1, cancel, x_scale_field, y_scale_field, proportions_box, rotation_field, skew_field, retain_mask_box, nearest_button,
    bilinear_button,
};

// A negative scale mirrors.
bool read_scale(Dialog* dialog, int item, Fixed& scale)
{
    double percent = 0;
    const bool negative = get_item_real_in_range(dialog, item, percent) && percent < 0;
    if (!get_item_real_in_range(dialog, item, percent, negative ? -1000 : 1, negative ? -1 : 1000))
        return false;
    scale = real_to_fixed(std::abs(percent) * 0.01) * (negative ? -1 : 1);
    return true;
}

bool read_parts(Dialog* dialog, TransformParts& parts)
{
    double rotation = 0, skew = 0;
    if (!read_scale(dialog, x_scale_field, parts.x_scale) || !read_scale(dialog, y_scale_field, parts.y_scale) ||
        !get_item_real_in_range(dialog, rotation_field, rotation, -3600, 3600) ||
        !get_item_real_in_range(dialog, skew_field, skew, -3600, 3600))
        return false;
    if (skew >= 80 && skew <= 90) {
        mtb_beep(1);
        select_dialog_text(dialog, skew_field);
        return false;
    }
    parts.rotation = real_to_fixed(rotation * radians_per_degree);
    parts.skew = real_to_fixed(skew * radians_per_degree);
    return true;
}

void show_settings(Dialog* dialog, const TransformSettings& settings)
{
    const TransformParts parts = decompose_transform(settings.transform);
    const auto show = [&](int item, Fixed value, double factor) {
        set_item_text_real(dialog, item, std::round(value * factor * 10 / fixed_one) / 10 + 0.0);       // never "-0.0"
    };
    show(x_scale_field, parts.x_scale, 100);
    show(y_scale_field, parts.y_scale, 100);
    show(rotation_field, parts.rotation, 1 / radians_per_degree);
    show(skew_field, parts.skew, 1 / radians_per_degree);
    set_dialog_item_value(dialog, proportions_box,
                          mtb_get_dialog_item_text(dialog, x_scale_field) == mtb_get_dialog_item_text(dialog, y_scale_field));
    set_dialog_item_value(dialog, retain_mask_box, settings.retain_mask);
    choose_dialog_radio(dialog, nearest_button, bilinear_button, settings.interpolation ? bilinear_button : nearest_button);
    select_dialog_text(dialog, x_scale_field);
}

constexpr struct {
    int item;
    Fixed TransformParts::*part;
} part_fields[] = {{x_scale_field, &TransformParts::x_scale}, {y_scale_field, &TransformParts::y_scale},
                   {rotation_field, &TransformParts::rotation}, {skew_field, &TransformParts::skew}};

void follow_hit(Dialog* dialog, int item)
{
    double percent = 0;
    if (item == proportions_box || item == retain_mask_box)
        toggle_dialog_item(dialog, item);
    else if (item == nearest_button || item == bilinear_button)
        choose_dialog_radio(dialog, nearest_button, bilinear_button, item);
    else if ((item == x_scale_field || item == y_scale_field) && dialog_item_value(dialog, proportions_box) &&
             get_item_real_in_range(dialog, item, percent) && std::abs(percent) >= 1 && std::abs(percent) <= 1000)
        set_item_text_real(dialog, item == x_scale_field ? y_scale_field : x_scale_field, percent);
}

Cruiser* current_object() { return current_picture ? current_picture->current_cruiser : nullptr; }

}  // namespace

bool set_transform_dialog()
{
    Picture* floater = image_of(current_object());
    if (!floater || !has_pending_transform(*floater))
        return false;
    const PyramidLevel& full = floater->pending.source->levels[0];
    const auto name_size = [&] { mtb_set_param_text(std::to_string(full.height), std::to_string(full.width)); };
    name_size();
    Dialog* dialog = show_dialog(transform_dialog);
    if (!dialog)
        return false;
    TransformSettings settings = transform_settings_of(*floater);
    show_settings(dialog, settings);
    std::string shown[skew_field + 1];
    for (const auto& field : part_fields)
        shown[field.item] = mtb_get_dialog_item_text(dialog, field.item);
    TransformParts parts;
    int item = 0;
    while ((item = next_dialog_hit()) > cancel || (item == ok && !read_parts(dialog, parts))) {
        name_size();        // a message has used these texts
        follow_hit(dialog, item);
    }
    // The fields show rounded values, so those that nobody changed stay as they were.
    const TransformParts before_dialog = decompose_transform(settings.transform);
    for (const auto& [field, part] : part_fields) {
        if (mtb_get_dialog_item_text(dialog, field) == shown[field])
            parts.*part = before_dialog.*part;
    }
    settings.retain_mask = dialog_item_value(dialog, retain_mask_box);
    settings.interpolation = int16_t(dialog_item_value(dialog, bilinear_button));
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return false;

    // The center of the source stays where it is.
    FloaterTransform& transform = settings.transform;
    const FixedPoint center = {full.width * 0x8000, full.height * 0x8000}, before = transform_point(transform, center);
    compose_transform(parts, transform);
    const FixedPoint after = transform_point(transform, center);
    transform.dest = {fixed_add(transform.dest.x, int64_t(before.x) - after.x),
                      fixed_add(transform.dest.y, int64_t(before.y) - after.y)};
    if (transform.forwards == TransformMatrix{}) {      // nothing is left of it, so no pixel needs to be blurred
        const FixedPoint corner = transform_point(transform, {});
        const auto to_whole = [](Fixed value) { return int64_t(round_fixed(value)) * fixed_one - value; };
        transform.dest = {fixed_add(transform.dest.x, to_whole(corner.x)), fixed_add(transform.dest.y, to_whole(corner.y))};
    }
    return update_transformed_floater(*floater, settings, set_transform_step);
}

void register_transforms()
{
    static constexpr Command commands[] = {
        {"Free Transform", [](const CommandArgs&) {
             if (start_free_transform() && current_object())
                 select_tool(floater_adjuster_tool);        // which shows the handles
         }},
        {"Set Transform", [](const CommandArgs&) { set_transform_dialog(); }},
        {"Commit Transform", [](const CommandArgs&) {
             if (Cruiser* object = current_object())
                 commit_free_transform(*object);
         }},
        {"Place File", [](const CommandArgs&) { run_place_file(); }},
    };
    register_commands(commands);
    add_condition_source([](Conditions& conditions) {
        conditions[Condition::transform_pending] = current_object() && has_pending_transform(*current_object());
    });
    object_commits[int(ObjectKind::image)] = {commit_free_transform, has_pending_transform};
    register_transform_handles();
    register_transform_scripts();
}

}  // namespace canvora
