/*
 * Connects the names of palette commands with the functions that open, close, arrange and turn the
 * pages of palettes. General commands are registered without looking for a palette, while those
 * for a certain palette or page are added if it exists. Commands started by a control first find
 * the palette that control belongs to. A condition source reports which of the five main palettes
 * are visible.
 */
#include "palettes/custom/arrangements.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/clean_up.h"
#include "palettes/windows/palette_tips.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

namespace canvora {

// Keys and menus run commands with controls that belong to no palette; for those it returns null.
static PaletteObject* palette_object_of(const CommandControl* control)
{
    // Just addresses are compared, so a control of some other type can be passed without being
    // cast, and the page's own pointer is returned.
    const auto find_on = [&](const PageContent& page) -> PaletteObject* {
        for (const auto& object : page.objects) {
            if (object.get() == control)
                return object.get();
        }
        return nullptr;
    };
    // The palette's own objects are searched before those of its current page. Controls on pages
    // that aren't showing aren't found, which the callers treat like a control without a palette.
    for (const PaletteRecord* palette : all_palettes()) {
        if (PaletteObject* own = find_on(*palette))
            return own;
        if (PaletteObject* on_page = palette->current_state ? find_on(*palette->current_state) : nullptr)
            return on_page;
    }
    return nullptr;
}

static void open_close_drawer(const CommandArgs& args)
{
    const PaletteObject* toggle = palette_object_of(args.control);
    if (!toggle)
        return;
    // The drawer that is open decides, not the toggle: if one is shown it is closed, and the
    // toggle's state matters only for opening.
    if (shown_open_drawer(*toggle->palette))
        close_open_drawer(*toggle->palette);
    else
        open_drawer(*toggle->palette, !toggle->state);
}

static void run_toggle_palette_closed_state(const CommandArgs& args)
{
    if (const PaletteObject* control = palette_object_of(args.control))
        toggle_palette_collapsed(*control->palette);
}

static void clean_up_or_restore(const CommandArgs& args)
{
    // Cleaning up is the fallback for when no layout was restored for the choice.
    if (!restore_palette_layout(args.choice))
        run_clean_up_palettes();
}

// One function per palette, since a table entry has no room for the palette's id. Indexes start at
// 0 and pages at 1, so index 2 opens page 3.
template <StandardPalette id> static void choose_page(const CommandArgs& args)
{
    if (PaletteRecord* palette = find_palette(id))
        switch_palette_state(*palette, command_arg_index(args.control) + 1, true);
}

static void show_page(int placing_id, int id, int page)
{
    // The first id names the palette beside which the page is to be placed. If that one is
    // missing, the palette serves as its own reference.
    const PaletteRecord* placing = find_palette(placing_id);
    if (PaletteRecord* palette = find_palette(id))
        show_palette_page(placing ? *placing : *palette, *palette, page);
}

namespace {

// A command that exists if the palette does, and its page unless that is 0.
struct PaletteCommand {
    // The palette and page are kept beside the command so that registering can check them without
    // running it.
    int palette, page;
    Command command;
};

template <StandardPalette id> constexpr PaletteCommand toggle(std::string_view name)
{
    // The id is a template argument, so the lambda captures nothing and can stand in a constant
    // table. The palette is looked up when the command runs.
    return {id, 0, {name, [](const CommandArgs&) { toggle_palette(find_palette(id)); }}};
}

template <StandardPalette id, int page> constexpr PaletteCommand show(std::string_view name)
{
    // Both palettes of brush controls are placed by the brushes palette, others by themselves.
    // Being a constant, the flag is usable in the lambda without a capture.
    constexpr bool of_brush = id == brush_controls_palette || id == more_brush_controls_palette;
    return {id, page, {name, [](const CommandArgs&) { show_page(of_brush ? brushes_palette : id, id, page); }}};
}

// Page numbers here must agree with those of the palettes: "Show Floaters Palette" asks for page 7
// of the objects palette, and is left out if there is no such page, docked or torn off.
constexpr PaletteCommand palette_commands[] = {
    toggle<tools_palette>("Toggle Tools Palette"),
    toggle<brushes_palette>("Toggle Brushes Palette"),
    toggle<art_materials_palette>("Toggle Art Materials Palette"),
    toggle<controls_palette>("Toggle Controls Palette"),
    toggle<objects_palette>("Toggle Objects Palette"),
    show<brush_controls_palette, 1>("Show Size Palette"),
    show<brush_controls_palette, 2>("Show Spacing Palette"),
    show<brush_controls_palette, 3>("Show Bristle Palette"),
    show<brush_controls_palette, 4>("Show Looks Palette"),
    show<brush_controls_palette, 5>("Show Nozzles Palette"),
    show<more_brush_controls_palette, 1>("Show Rake Palette"),
    show<more_brush_controls_palette, 2>("Show Well Palette"),
    show<more_brush_controls_palette, 3>("Show Random Palette"),
    show<more_brush_controls_palette, 4>("Show Sliders Palette"),
    show<more_brush_controls_palette, 5>("Show Water Palette"),
    show<more_brush_controls_palette, 6>("Show Cloning Palette"),
    show<objects_palette, 6>("Show Paths Palette"),
    show<objects_palette, 7>("Show Floaters Palette"),
    show<objects_palette, 8>("Show Scripts Palette"),
    show<art_materials_palette, 8>("Show Sets Palette"),
};

}  // namespace

static void add_palette_conditions(Conditions& conditions)
{
    // Visibility is read from the palettes at the time of asking, so no flag has to be kept in
    // step.
    conditions[Condition::tools_palette_shown] = palette_visible(find_palette(tools_palette));
    conditions[Condition::brushes_palette_shown] = palette_visible(find_palette(brushes_palette));
    conditions[Condition::art_materials_palette_shown] = palette_visible(find_palette(art_materials_palette));
    conditions[Condition::controls_palette_shown] = palette_visible(find_palette(controls_palette));
    conditions[Condition::objects_palette_shown] = palette_visible(find_palette(objects_palette));
}

void register_general_palette_commands()
{
    // Static storage keeps the rows valid after the function returns.
    static constexpr Command commands[] = {
        {"Open Close Drawer", open_close_drawer},
        {"Toggle Palette Closed State", run_toggle_palette_closed_state},
        {"Toggle Tooltips", [](const CommandArgs&) { toggle_tooltips(); }},
        {"Clean Up Palettes", clean_up_or_restore},
        {"Set Art Material", choose_page<art_materials_palette>},
        {"Set Object", choose_page<objects_palette>},
    };
    register_commands(commands);
    add_condition_source(add_palette_conditions);
}

// Has to run once the palettes exist, since rows without one are passed over. Running it again
// adds what has become available meanwhile.
void register_palette_commands()
{
    for (const PaletteCommand& row : palette_commands) {
        const PaletteRecord* palette = find_palette(row.palette);
        // A page that has been torn off is no longer looked for in its palette alone, so its
        // command exists in either place.
        const bool exists = palette && (row.page == 0 || find_palette_state(*palette, row.page) ||
                                        find_torn_off_page(row.palette, row.page));
        // Names that are already taken are left as they are. The braces pass a list of one
        // command.
        if (exists && !command_is_registered(command_number(row.command.name)))
            register_commands({&row.command, 1});
    }
}

}  // namespace canvora
