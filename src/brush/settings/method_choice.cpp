/*
 * Converts between a brush method and its place in two popups, a category and an item in it, and
 * applies a choice made there or in a script. Popup commands go through methods_respond_proc and
 * script words through use_brush_method; both end in use_method, which sets the brush, updates the
 * popups and controls, and records the method. method_choice remembers the pair last shown,
 * because the method alone can't tell which of two categories the user picked.
 */
#include "brush/settings/method_choice.h"

#include "brush/settings/brush_controls.h"
#include "foundation/dialogs/messages.h"
#include "palettes/kit/bindings.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"

#include <array>
#include <iterator>

namespace canvora {

MethodChoice method_choice;

// By category and item. Those that paint into masks have the cover methods as their own.
static constexpr std::array<BrushMethod, 6> covers = {cover_flat_method,   cover_soft_method,       cover_light_grain_method,
                                                      cover_soaked_method, cover_hard_grain_method, cover_grainy_method};
// The index of a row is its category. Shorter rows are filled up with 0, which stands for no item.
// The cover methods are in rows 1 and 4, and a search from the top finds them in row 1.
static constexpr std::array<BrushMethod, 6> methods[] = {
    {buildup_soft_method, buildup_soaked_method, buildup_hard_grain_method, buildup_grainy_method, buildup_steep_method},
    covers,
    {paper_color_method, bleach_method, darken_method, color_ramp_method, grainy_color_ramp_method},
    {smear_smooth_method, smear_rough_method, smear_smooth_grain_method, smear_rough_grain_method},
    covers,
    {clone_flat_method, clone_soft_method, clone_grainy_method, clone_soaked_method, clone_whole_dabs_method},
    {wet_paint_method, wet_buildup_method, wet_bleach_method},
};

MethodChoice choice_of_method(int method)
{
    if (method >= first_plugin_method)
        return {plugin_methods, int16_t(method - first_plugin_method)};
    // Indexed by the distance from first_mask_method: the third mask method has 5 here, which is
    // cover_grainy_method. The table ends at six, so is_mask_method must not accept a method
    // beyond that.
    constexpr int8_t cover_item_of_mask_method[] = {1, 0, 5, 4, 3, 0};
    if (is_mask_method(method))
        return {cover_methods, cover_item_of_mask_method[method - first_mask_method]};
    // A method of 0 or less skips the search, since 0 would match the filling of a short row.
    for (int category = 0; method > 0 && category < int(std::size(methods)); ++category) {
        for (int item = 0; item < int(methods[category].size()); ++item)
            if (methods[category][size_t(item)] == method)
                return {int16_t(category), int16_t(item)};
    }
    return {unknown_methods, 3};
}

// The result is 0 for a negative index and for the filling of a short row, as with item 5 of
// category 0. methods_respond_proc takes 0 as nothing to do.
int method_of_choice(MethodChoice choice)
{
    if (choice.item < 0 || choice.category < 0)
        return 0;
    if (choice.category == plugin_methods)
        return first_plugin_method + choice.item;
    const bool known = choice.category < int(std::size(methods)) && choice.item < int(methods[0].size());
    return known ? methods[choice.category][size_t(choice.item)] : no_method;
}

// Plugin methods all become one number here, so a script doesn't tell which plugin it was.
int method_for_scripts(int method) { return method < first_plugin_method ? method : method_without_plugin; }

static void show_choice(MethodChoice choice)
{
    // The new choice is stored before the popup is refilled, and the refill comes before the item
    // is announced, as the items depend on the category.
    if (std::exchange(method_choice, choice).category != choice.category)
        refill_bound_popups("Brush Submethod");
    announce_int("Brush Method", choice.category);
    announce_int("Brush Submethod", choice.item);
}

// No popup has an item for the mask methods of old variants: the brush becomes the cover method
// that the popups show for it, which paints on the image too.
static int method_as_shown(int method)
{
    // Without that popup a mask method stays as it is.
    return is_mask_method(method) && find_bound_popup("Brush Submethod") ? method_of_choice(choice_of_method(method)) : method;
}

// Unlike use_method, this records nothing and leaves the wet layer alone.
void sync_method_popups()
{
    current_brush.method.method = int16_t(method_as_shown(current_brush.method.method));
    show_choice(choice_of_method(current_brush.method.method));
}

void ensure_wet_layer()
{
    if (is_wet_method(current_brush.method.method) && current_picture)
        set_wet_paint(*current_picture, true, false);
}

// A method may stand in two categories: the user stays in the one that was chosen.
static void use_method(int method, MethodChoice shown)
{
    // The brush must have its method before the calls below, as ensure_wet_layer reads it from
    // there.
    current_brush.method.method = int16_t(method);
    show_choice(shown);
    show_wet_fringe();
    enable_brush_controls();
    ensure_wet_layer();
    record_command("method", {method_for_scripts(method)});
}

// Here the category follows from the method, so a cover method is shown in category 1 even if the
// user was in 4.
void use_brush_method(int method) { use_method(method_as_shown(method), choice_of_method(method)); }

static void methods_respond_proc(MethodChoice choice)
{
    if (choice.category < 0 || choice.category >= unknown_methods)
        debug_message("bad method in methods_respond_proc");
    else if (const int method = method_of_choice(choice))
        use_method(method, choice);
}

void register_method_choice()
{
    constexpr int16_t method_label = 250;
    static constexpr Command commands[] = {
        {"Set Brush Method", [](const CommandArgs& args) {
             // A new category starts at its second item, so category 0 gives
             // buildup_soaked_method; plugins start at their first.
             const int16_t category = command_arg_index(args.control);
             methods_respond_proc({category, int16_t(category == plugin_methods ? 0 : 1)});
         }},
        {"Set Brush Submethod", [](const CommandArgs& args) {
             // The category is the one last shown: item 1 in category 4 sets cover_soft_method and
             // stays in 4.
             methods_respond_proc({method_choice.category, command_arg_index(args.control)});
         }},
    };
    register_commands(commands);
    brush_hooks.prepare_document = ensure_wet_layer;
    static constexpr ScriptCommand script_commands[] = {
        {"method", no_rule, "%d", {{FieldType::word, {}, value_row(method_label)}}, [](const PlayedToken& token) {
             use_brush_method(token.number(0));
             return true;
         }},
    };
    register_script_commands(script_commands);
}

}  // namespace canvora
