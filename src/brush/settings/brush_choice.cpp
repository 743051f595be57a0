#include "brush/settings/brush_choice.h"

#include "brush/saving/pen_pack.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_menus.h"
#include "brush/settings/brush_state.h"
#include "brush/settings/method_choice.h"
#include "brush/settings/variant_loading.h"
#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "palettes/kit/bindings.h"
#include "palettes/pages/brush_drawer.h"
#include "script/recorder/recording.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/tools.h"

#include <algorithm>
#include <utility>

namespace canvora {

BrushChoice brush_choice;

static constexpr int brush_not_there = 350, plugin_not_there = 566, choose_library = 120;

std::string current_variant_name()
{
    return brush_choice.variant < 0 ? std::string() : brush_choice.variants[size_t(brush_choice.variant)].name;
}

std::optional<BrushVariant> stored_brush_variant()
{
    if (brush_choice.variant < 0)
        return {};
    const int16_t id = brush_choice.variants[size_t(brush_choice.variant)].id;
    const std::optional<BrushVariant> built = unpack_pen_pack_head(find_pen_pack(id));
    return built ? built : read_library_variant(id);
}

void record_brush_variant()
{
    if (brush_choice.variant >= 0)
        record_in_each(put_variant);
}

static int place_of_brush(std::string_view brush)
{
    const auto found = std::ranges::find(brush_library.brushes, brush);
    return found == brush_library.brushes.end() ? -1 : int(found - brush_library.brushes.begin());
}

static void show_choice()
{
    rebuild_brush_menus();
    announce_int("Current Brush", place_of_brush(brush_choice.brush));
    refill_bound_popups("Brush Variant");
    announce_int("Brush Variant", brush_choice.variant);
}

static void use_variant(int index)
{
    brush_choice.variant = index;
    if (const std::optional<BrushVariant> variant = stored_brush_variant()) {
        const int16_t id = brush_choice.variants[size_t(index)].id;
        if (variant->dab.flags & dab_is_captured)
            load_captured_dab(id);
        const std::span<const uint8_t> block = find_pen_pack(id);
        // One without dabs refuses to paint; the user was told.
        (void)load_brush_variant(*variant, unpack_pen_pack_head(block) ? block : block.first(0));
    }
    {
        // A replay takes up the tool with the variant. Before it, the old brush might make the picture wet.
        const RecordingPause pause;
        select_tool(brush_tool);
    }
    push_brush_to_controls();
    ensure_wet_layer();
}

static bool can_use(const std::vector<LibraryVariant>& variants, int index)
{
    if (index < 0 || index >= int(variants.size()))
        return false;
    if (!variants[size_t(index)].available)
        show_message(plugin_not_there);
    return variants[size_t(index)].available;
}

static int variant_used_last(const std::vector<LibraryVariant>& variants)
{
    int last = 0;
    for (int i = 0; i < int(variants.size()); ++i)
        last = variants[size_t(i)].used_last && variants[size_t(i)].available ? i : last;
    return last;
}

// A brush without variants is only a name. The settings in use stay.
static bool use_brush(std::string_view brush, std::vector<LibraryVariant> variants, int variant)
{
    if (!variants.empty() && !can_use(variants, variant))
        return false;
    brush_choice = {std::string(brush), std::move(variants), -1};
    if (!brush_choice.variants.empty())
        use_variant(variant);
    show_choice();
    return true;
}

bool choose_brush_in_drawer(std::string_view brush)
{
    if (place_of_brush(brush) < 0) {
        show_message_with(brush_not_there, brush);
        return false;
    }
    std::vector<LibraryVariant> variants = variants_of_brush(brush);
    const int last = variant_used_last(variants);
    if (!use_brush(brush, std::move(variants), last))
        return false;
    record_brush_variant();
    return true;
}

bool switch_brush_variant(int index)
{
    if (!can_use(brush_choice.variants, index))
        return false;
    for (int i = 0; i < int(brush_choice.variants.size()); ++i)
        mark_variant_as_used(brush_choice.variants[size_t(i)].id, i == index);
    use_variant(index);
    show_choice();
    record_brush_variant();
    return true;
}

static int place_of_variant(const std::vector<LibraryVariant>& variants, std::string_view name)
{
    const auto found = std::ranges::find(variants, name, &LibraryVariant::name);
    return found == variants.end() ? -1 : int(found - variants.begin());
}

// Variants that once had another name, in groups of four texts: old brush and variant, then the new ones.
static void take_new_name(BrushName& name)
{
    constexpr int16_t renamed_variants = 16;
    for (int row = 1; row + 3 <= count_indexed_strings(renamed_variants); row += 4) {
        const auto text = [&](int place) { return mtb_get_indexed_string(renamed_variants, row + place); };
        if (text(0) == name.brush && text(1) == name.variant) {
            name.brush = text(2);
            name.variant = text(3);
            return;
        }
    }
}

// Opens the library without choosing a brush from it.
static bool open_library(const FileSpec& file)
{
    const bool opened = open_brush_library_file(file);
    if (opened) {
        brush_choice = {};
        show_choice();
    }
    return opened;
}

static void choose_first_brush()
{
    if (!brush_library.brushes.empty())
        choose_brush_in_drawer(brush_library.brushes.front());
}

bool follow_new_brush_name(std::string_view name, std::string_view new_name)
{
    if (brush_choice.brush != name)
        return false;
    brush_choice.brush = new_name;
    return true;
}

void refresh_brush_choice()
{
    list_library_brushes();
    refresh_brush_drawer();
    const std::string brush = brush_choice.brush;
    const bool is_there = place_of_brush(brush) >= 0;
    if (!is_there ||
        !std::ranges::equal(variants_of_brush(brush), brush_choice.variants, {}, &LibraryVariant::id, &LibraryVariant::id)) {
        brush_choice = {};
        if (is_there)
            choose_brush_in_drawer(brush);
        else
            choose_first_brush();
    }
    show_choice();
}

bool select_brush_variant_by_names(const BrushName& wanted, bool report)
{
    constexpr int no_such_library = 198, no_such_brush = 199, no_such_variant = 344;
    const auto tell = [&](int message, const BrushName& name) {
        if (report)
            show_message_with(message, name.brush, name.library.name, name.variant);
    };
    if (!same_file(wanted.library, brush_library.file) && !open_library(wanted.library)) {
        tell(no_such_library, wanted);
        return false;
    }
    BrushName name = wanted;
    if (place_of_variant(variants_of_brush(name.brush), name.variant) < 0)
        take_new_name(name);
    const bool has_brush = place_of_brush(name.brush) >= 0;
    if (!has_brush) {
        tell(no_such_brush, name);
        if (brush_library.brushes.empty())
            return false;
        name.brush = brush_library.brushes.front();
    }
    std::vector<LibraryVariant> variants = variants_of_brush(name.brush);
    const int variant = place_of_variant(variants, name.variant);
    if (variant < 0 && has_brush)
        tell(no_such_variant, name);
    if (!use_brush(name.brush, std::move(variants), std::max(variant, 0)) || !has_brush || variant < 0)
        return false;
    record_brush_variant();
    return true;
}

void list_variants_again()
{
    if (brush_choice.variant >= 0) {
        const LibraryVariant in_use = brush_choice.variants[size_t(brush_choice.variant)];
        brush_choice.variants = variants_of_brush(brush_choice.brush);
        brush_choice.variant = find_variant_again(brush_choice.variants, in_use);
    }
    show_choice();
}

bool add_brush_variant(const BrushName& name, std::vector<uint8_t> data)
{
    const bool added = add_library_variant(name, std::move(data));
    list_variants_again();      // the new one may stand before the one in use
    return added;
}

void open_default_brush_library()
{
    if (open_first_library(general_prefs.brush_library, own_brush_library, open_library))
        choose_first_brush();
}

// Commands

static bool open_brush_library()
{
    FileSpec file;
    if (!choose_library_file(LibraryKind::brush, mtb_get_indexed_string(general_strings, choose_library), file) ||
        !open_library(file))
        return false;
    choose_first_brush();
    return true;
}

// The last entry of the popup, after the brushes and a line, opens another library.
static void set_brush_by_index(const CommandArgs& args)
{
    const int item = command_arg_index(args.control), count = int(brush_library.brushes.size());
    if (item >= 0 && item < count)
        choose_brush_in_drawer(brush_library.brushes[size_t(item)]);
    else if (item > count && !open_brush_library())
        show_choice();
}

void register_brush_choice()
{
    static constexpr Command commands[] = {
        {"Open Brush Library", [](const CommandArgs&) { open_brush_library(); }},
        {"Set Brush", set_brush_by_index},
        {"Set Brush Variant", [](const CommandArgs& args) { switch_brush_variant(command_arg_index(args.control)); }},
    };
    register_commands(commands);
}

}  // namespace canvora
