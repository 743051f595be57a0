/*
 * Starts the palettes in two stages and saves their places at the end. register_palettes installs
 * handlers and collects announcers while no palette exists yet; open_palettes then picks a layout,
 * builds the palettes and runs the announcers so that the new controls show the program's state.
 * An announcer therefore has to be registered before open_palettes to be heard at the start. The
 * flag behind palettes_are_open turns true between building and announcing.
 */
#include "palettes/register_palettes.h"

#include "brush/paper/paper_library.h"
#include "brush/settings/brush_controls.h"
#include "color/active_colors.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "palettes/controls/button_pieces.h"
#include "palettes/custom/arrangements.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/icon_sheets.h"
#include "palettes/interface_dialog.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_files.h"
#include "palettes/pages/brush_drawer.h"
#include "palettes/pages/brush_pages.h"
#include "palettes/pages/color_page.h"
#include "palettes/pages/dab_preview.h"
#include "palettes/pages/fill_pages.h"
#include "palettes/pages/paper_page.h"
#include "palettes/pages/path_page.h"
#include "palettes/pages/tool_pages.h"
#include "palettes/scripts/script_list.h"
#include "palettes/scripts/scripts_page.h"
#include "palettes/windows/make_room.h"
#include "palettes/windows/palette_window.h"
#include "picture/feature_hooks.h"
#include "platform/windows/input.h"
#include "shell/preferences/frame_place.h"

#include <vector>

namespace canvora {

static std::vector<void (*)()> state_announcers;
static bool are_open = false;

bool palettes_are_open() { return are_open; }

// The function is stored but not called, even if the palettes are open already. One that is given
// twice is called twice.
void announce_when_palettes_open(void (*announce)()) { state_announcers.push_back(announce); }

void announce_program_state()
{
    // They run in the order of registration. None of them may register another one meanwhile,
    // since growing the vector would invalidate this loop.
    for (const auto announce : state_announcers)
        announce();
}

void register_palettes()
{
    register_interface_dialog();
    register_bindings();
    register_palette_windows();
    register_tool_pages();
    register_brush_pages();
    register_brush_drawer();
    register_dab_preview();
    register_color_page();
    register_paper_page();
    register_path_page();
    register_fill_pages();
    register_scripts_page();
    register_script_list();
    register_custom_palettes();
    palette_hooks.make_icons = make_icons_from_picture;
    // These come after any announcers that the calls above have registered.
    for (const auto announce : {show_colors, push_brush_to_controls, announce_paper_state})
        announce_when_palettes_open(announce);
}

// Without entries every palette stands where the program is shipped with it.
static PaletteLayout layout_at_start()
{
    // There are three outcomes: a layout that can be read is used, a resource that exists but
    // can't be read gives the default layout, and no resource at all gives the shipped places
    // below.
    if (std::optional<PaletteLayout> stored = read_layout(prefs_res_file, palette_layout_id()))
        return *stored;
    ResFileScope preferences(prefs_res_file);
    if (mtb_get_resource(layout_type, palette_layout_id()))
        return build_default_layout();
    // The frames of a movie stand above the Controls palette, where they cover least of the picture.
    PaletteLayout shipped;
    // On a screen from 0, 0 with its bottom at 1080, the frames start at top 816 and left 85 and
    // take 100 x 100 pixels.
    const int top = screen_rect().bottom - 264, left = screen_rect().left + 85;
    shipped.frame_stack_rect = make_rect(top, left, top + 100, left + 100);
    return shipped;
}

bool open_palettes()
{
    constexpr int no_palettes = 288;
    screen_was_resized();       // from this size on, palettes at the edges follow them
    current_layout = layout_at_start();
    // After a failure are_open stays false, and nothing is announced to palettes that are missing
    // or half built.
    if (!load_button_pieces() || !build_all_palettes(app_res_file, current_layout)) {
        show_message(no_palettes);
        return false;
    }
    fit_palettes_to_screen();
    // Set before the announcements, so that an announcer that asks palettes_are_open gets true.
    are_open = true;
    register_palette_commands();
    announce_program_state();
    show_current_tool();
    load_custom_palettes();
    rebuild_layout_menu();
    return true;
}

void save_palette_locations()
{
    // The id is the one under which layout_at_start looks at the next start, so both have to
    // change together.
    write_palette_layout(palette_layout_id(), "Palette Default Locations", false);
    if (!custom_palette_ring.empty())       // only their places are new; all other changes were saved at once
        save_custom_palettes();
}

}  // namespace canvora
