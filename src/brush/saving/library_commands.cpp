/*
 * Carries out the commands that save, copy, delete and restore brushes and variants in the open
 * library. A command checks the choice, asks the user where needed, gathers its edits in a
 * ResourceChanges and commits them with one write. The library can be read anew on the way, so ids
 * known from before are looked up again with present_id. Saving, deleting and restoring end by
 * choosing the brush or variant again.
 */
#include "brush/saving/library_commands.h"

#include "brush/dabs/captured_dab.h"
#include "brush/saving/pen_pack.h"
#include "brush/saving/resource_changes.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/variant_saving.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/files/program_files.h"
#include "materials/library_kinds.h"
#include "picture/document/picture.h"
#include "picture/document/selection_state.h"
#include "picture/compositing/sampling.h"
#include "platform/drawing/drawing.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <filesystem>

namespace canvora {

static constexpr uint32_t variant_type = type_code("QVVG");
static constexpr int too_many_variants = 85, kind_built_in = 128, kind_saved = 129, only_variant = 559, library_not_written = 630;
static constexpr int ok = 1, cancel = 2;
static constexpr size_t most_variants = 32;

// Puts the edits in the file. A put that failed earlier also comes out here, so callers don't
// check each one.
static bool written(ResourceChanges& changes)
{
    const bool good = changes.write();
    if (!good)
        show_library_failure(library_not_written, brush_library.file);
    return good;
}

static bool confirmed(int16_t alert, int kind)
{
    mtb_set_param_text(mtb_get_indexed_string(general_strings, kind), current_variant_name(), brush_choice.brush);
    return show_caution_alert(alert) == ok;
}

// Speaks up itself, so it is asked only when a variant is about to be added: 31 variants leave
// room, 32 bring the message.
static bool has_room(const std::vector<LibraryVariant>& variants)
{
    if (variants.size() >= most_variants)
        show_message(too_many_variants);
    return variants.size() < most_variants;
}

std::vector<uint8_t> make_brush_icon_from_picture(Picture& picture)
{
    constexpr int height = 64, width = 65;
    const Rect rect = get_effect_target(picture).rect;
    const int rows = rect.bottom - rect.top, columns = rect.right - rect.left;
    // A third of the height of an icon cell. With 640 target rows a cell is 10 rows high and the
    // radius is about 3.33. Dividing fixed_one first keeps the product small.
    const Fixed radius = rows * (fixed_one / height) / 3;
    std::vector<uint32_t> pixels;
    // Each icon pixel is taken at the middle of its cell. With 650 columns, x = 0 reads 1 * 650 /
    // 130 = 5 and x = 64 reads 129 * 650 / 130 = 645. The target is stretched to 65 by 64,
    // whatever its shape.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.push_back(0xFFFFFF & average_picture_pixels(picture, rect.left + (2 * x + 1) * columns / (2 * width),
                                                               rect.top + (2 * y + 1) * rows / (2 * height), radius));
    return make_stored_picture(pixels, height, width);
}

static constexpr uint32_t picture_type = type_code("PICT");
static constexpr int16_t last_built_in = 31;

// A picture of that name found in another open resource file doesn't count, so the id is one of
// this library.
static std::optional<int16_t> id_of_brush_picture(const std::string& name)
{
    const ResFileScope scope(brush_library.resources);
    const Resource* picture = mtb_get_named_resource(picture_type, name);
    return picture && picture->file == brush_library.resources ? std::optional(picture->id) : std::nullopt;
}

static bool may_replace_brush(const std::string& name)
{
    constexpr int16_t replace_brush = 8;
    const std::optional<int16_t> id = id_of_brush_picture(name);
    // A new name skips the first question. Otherwise picture id 20 is called built in and 200
    // saved. The second check is for the variant, as save_brush gives it the brush's name.
    return (!id || confirmed(replace_brush, *id <= last_built_in ? kind_built_in : kind_saved)) && may_replace_variant(name, name);
}

static void put_brush_icon(ResourceChanges& changes, const std::string& name)
{
    constexpr uint32_t icon_type = type_code("QVBI");
    std::optional<int16_t> id = id_of_brush_picture(name);
    // An existing brush keeps its picture's id. A new one must not look built in, so an id such as
    // 12 is drawn again and 128 is kept.
    if (!id) {
        do
            id = mtb_unique_id(picture_type);
        while (*id > 0 && *id <= last_built_in);
    }
    changes.put(make_brush_icon_from_picture(*current_picture), picture_type, *id, name);
    changes.remove(icon_type, *id);     // made anew from the picture
}

bool save_brush(const std::string& name)
{
    if (!current_picture || !has_room(variants_of_brush(name)))
        return false;
    {
        // Icon and variant go out in one write. The braces end this change before the list of
        // brushes is read again.
        ResourceChanges changes(brush_library.resources);
        put_brush_icon(changes, name);
        put_brush_variant(changes, name, name, false);
        if (!written(changes))
            return false;
    }
    list_library_brushes();
    return choose_brush_in_drawer(name);
}

static void ask_and_save_brush()
{
    constexpr int16_t brush_name_dialog = 7;
    // Replacing is agreed to through may_replace_brush, as the check on the name; save_brush
    // itself asks nothing more and overwrites.
    if (std::string name = brush_choice.brush; ask_for_name(brush_name_dialog, name, {record_name_bytes, may_replace_brush}))
        save_brush(name);
}

static void save_variant()
{
    constexpr int16_t variant_name_dialog = 27;
    constexpr int colors_box = 6;
    Dialog* dialog = has_room(brush_choice.variants) ? open_dialog(variant_name_dialog) : nullptr;
    if (!dialog)
        return;
    const std::optional<BrushVariant> stored = stored_brush_variant();
    bool with_colors = stored && stored->flags & variant_has_colors;
    set_dialog_item_value(dialog, colors_box, with_colors);
    std::string name = current_variant_name();
    const auto on_hit = [&](int item) {
        if (item == colors_box)
            set_dialog_item_value(dialog, colors_box, with_colors = !with_colors);
    };
    const auto may_take = [](const std::string& wanted) { return may_replace_variant(brush_choice.brush, wanted); };
    const bool accepted = run_name_dialog(dialog, name, on_hit, {record_name_bytes, may_take});
    mtb_dispose_dialog(dialog);
    if (accepted && save_brush_variant_resource(name, with_colors))
        choose_brush_in_drawer(std::string(brush_choice.brush));
}

static void remove_variant(ResourceChanges& changes, int16_t id)
{
    for (const uint32_t type : {variant_type, captured_dab_type, built_dabs_type})
        changes.remove(type, id);
}

// For ids that were known before a change began: the library may have been read anew with it.
// Returns none, after a message, if the variant or its whole brush isn't there any more.
static std::optional<int16_t> present_id(const std::string& brush, const LibraryVariant& variant)
{
    constexpr int no_such_brush = 199, no_such_variant = 344;
    list_variants_again();
    const std::vector<LibraryVariant> variants = variants_of_brush(brush);
    const int place = find_variant_again(variants, variant);
    if (place >= 0)
        return variants[size_t(place)].id;
    show_message_with(variants.empty() ? no_such_brush : no_such_variant, brush, brush_library.file.name, variant.name);
    return std::nullopt;
}

// The caller must have checked that a variant is chosen, as a negative index would reach outside
// the list. The copy outlasts a rereading of the list.
static LibraryVariant variant_in_use() { return brush_choice.variants[size_t(brush_choice.variant)]; }

static bool may_lose_variant(const std::vector<LibraryVariant>& variants)
{
    if (variants.size() == 1)
        show_message(only_variant);
    return variants.size() > 1;
}

bool delete_brush_variant()
{
    constexpr int16_t delete_variant = 31;
    if (!may_lose_variant(brush_choice.variants) || brush_choice.variant < 0)
        return false;
    // Turning the pen over takes another brush, also while the alert is up.
    const std::string brush = brush_choice.brush;
    const LibraryVariant variant = variant_in_use();
    if (!confirmed(delete_variant, kind_saved))
        return false;
    {
        ResourceChanges changes(brush_library.resources);
        const std::optional<int16_t> id = present_id(brush, variant);
        // Asked again on the list as it is now: others may have gone while the alert was up, and
        // the last one must stay.
        if (!id || !may_lose_variant(variants_of_brush(brush)))
            return false;
        remove_variant(changes, *id);
        if (!written(changes))
            return false;
    }
    const std::vector<LibraryVariant> left = variants_of_brush(brush);
    for (const LibraryVariant& variant : left)
        mark_variant_as_used(variant.id, variant.id == left.front().id);
    return choose_brush_in_drawer(brush);
}

// Settings of plug-ins are resources of their own, with the variant's id.
static std::vector<uint32_t> types_to_copy(int16_t id)
{
    // Built dabs are left out, so the copy is the stored variant and not the built one.
    std::vector<uint32_t> types = {variant_type, captured_dab_type};
    const std::optional<BrushVariant> variant = read_library_variant(id);
    if (variant && variant->flags & variant_has_brush_plugin)
        types.push_back(variant->brush_plugin.type);
    if (variant && variant->flags & variant_has_floater_plugin)
        types.push_back(variant->floater_plugin.type);
    return types;
}

bool copy_variant_to_brush(const std::string& brush)
{
    constexpr int16_t replace_variant = 28;
    std::vector<LibraryVariant> variants = variants_of_brush(brush);
    if (brush_choice.variant < 0 || brush == brush_choice.brush || !has_room(variants))
        return false;
    const std::string from = brush_choice.brush;
    const LibraryVariant source = variant_in_use();
    // Settled before the question, so that only a namesake the user was asked about is removed
    // below.
    const bool replaces = std::ranges::count(variants, source.name, &LibraryVariant::name) > 0;
    if (replaces && !confirmed(replace_variant, kind_saved))
        return false;
    ResourceChanges changes(brush_library.resources);
    const std::optional<int16_t> source_id = present_id(from, source);
    if (!source_id)
        return false;
    // present_id has read the library anew, so the list from before the question may be out of
    // date.
    variants = variants_of_brush(brush);
    const auto namesake = std::ranges::find(variants, source.name, &LibraryVariant::name);
    // The id is unused among variants only. Captured or built dabs left under it would become part
    // of the copy, so they are cleared first.
    const int16_t id = mtb_unique_id(variant_type);
    remove_variant(changes, id);
    put_missing_brush_picture(changes, brush);
    for (const uint32_t type : types_to_copy(*source_id))
        if (const Resource* resource = mtb_get_resource(type, *source_id))
            changes.put(resource->data, type, id, brush);
    if (replaces && namesake != variants.end())     // one that came only now stays: nobody was asked
        remove_variant(changes, namesake->id);
    return written(changes);
}

static void copy_variant()
{
    constexpr int16_t copy_dialog = 151, brushes_popup_menu = 159;
    constexpr int popup = 4;
    const std::vector<std::string> brushes = brush_library.brushes;
    Dialog* dialog = brushes.size() > 1 ? open_dialog(copy_dialog) : nullptr;
    if (!dialog)
        return;
    auto menu = std::make_unique<Menu>();
    menu->id = brushes_popup_menu;
    for (const std::string& brush : brushes) {
        MenuItem& item = menu->items.emplace_back();
        item.text = brush;
        item.enabled = brush != brush_choice.brush;
    }
    // Popup values count from 1. If the first brush is the current one it is greyed, so the second
    // is preset.
    mtb_build_popup_control(dialog, popup, std::move(menu), brushes.front() == brush_choice.brush ? 2 : 1);
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    while (item > cancel)
        item = next_dialog_hit();
    // Read before the dialog is disposed of. A value of 0 wraps round to a huge number, which the
    // size check below turns down.
    const size_t chosen = size_t(mtb_get_popup_value(dialog, popup) - 1);
    mtb_dispose_dialog(dialog);
    if (item == ok && chosen < brushes.size())
        copy_variant_to_brush(brushes[chosen]);
}

// Offers to discard all built variants when the library grows too large.
static bool check_brush_library_room(ResourceChanges& changes, size_t block_size)
{
    constexpr int16_t library_is_full = 216;
    constexpr uintmax_t largest_library = 0xE00000;
    std::error_code error;
    const uintmax_t size = std::filesystem::file_size(file_path(brush_library.file), error);
    // A size that can't be read counts as room. The limit is 14 MiB, 14680064 bytes: a library of
    // 14600000 with a block of 100000 comes to 14700000 and brings the alert.
    if (error || size + block_size < largest_library)
        return true;
    // The program's resources are current only for the alert; the scope ends with this if, before
    // the blocks are counted.
    if (const ResFileScope scope(app_res_file); show_stop_alert(library_is_full) != ok)
        return false;
    // Backwards, as removing a block moves those after it down by one. The removals are written by
    // the caller.
    for (int i = mtb_count_resources(built_dabs_type); i >= 1; --i)
        if (const Resource* block = mtb_get_indexed_resource(built_dabs_type, i))
            changes.remove(built_dabs_type, block->id);
    return true;
}

bool save_pen_pack()
{
    // The block must hold dabs that fit the settings, so a stale set is built first if the user
    // agrees. The check after it catches a refusal or a build that didn't succeed.
    if (brush_choice.variant >= 0 && dab_set_is_stale() && show_caution_alert(brush_is_stale) == ok)
        run_command_by_name("Build Brush", {});
    if (brush_choice.variant < 0 || dab_set_is_stale())
        return false;
    ResourceChanges changes(brush_library.resources);
    const std::optional<int16_t> id = present_id(brush_choice.brush, variant_in_use());
    std::optional<BrushVariant> variant = id ? stored_brush_variant() : std::nullopt;
    if (!variant)
        return false;
    // Only the settings part is replaced; the rest of the record stays as the library has it.
    static_cast<BrushSettings&>(*variant) = current_brush;
    std::vector<uint8_t> block = pack_built_variant(*variant, dab_set);
    if (!check_brush_library_room(changes, block.size()))
        return false;
    changes.put(std::move(block), built_dabs_type, *id, brush_choice.brush);
    return written(changes);
}

bool restore_default_variant()
{
    if (brush_choice.variant < 0)
        return false;
    {
        ResourceChanges changes(brush_library.resources);
        const std::optional<int16_t> id = present_id(brush_choice.brush, variant_in_use());
        if (!id)
            return false;
        // Without a built block nothing is written, but the variant is still switched to again
        // below.
        if (!find_pen_pack(*id).empty()) {
            changes.remove(built_dabs_type, *id);
            if (!written(changes))
                return false;
        }
    }
    return switch_brush_variant(brush_choice.variant);
}

void register_library_commands()
{
    static constexpr Command commands[] = {
        {"Save Brush", [](const CommandArgs&) { ask_and_save_brush(); }},
        {"Save Variant", [](const CommandArgs&) { save_variant(); }},
        {"Delete Variant", [](const CommandArgs&) { delete_brush_variant(); }},
        {"Restore Default Variant", [](const CommandArgs&) { restore_default_variant(); }},
        {"Save Built Variant", [](const CommandArgs&) { save_pen_pack(); }},
        {"Copy Variant", [](const CommandArgs&) { copy_variant(); }},
    };
    register_commands(commands);
}

}  // namespace canvora
