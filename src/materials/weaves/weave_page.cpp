/*
 * Ties the current weave to the controls that show and change it. Registration gives the palette
 * kit callbacks for the drawer, the preview and the sliders, and these go through the weave
 * library, so no weave is kept here. A refresh goes the other way and announces the weave's values
 * under the names the controls are bound to. Both directions index the slider table by casting to
 * WeaveSlider, so its order must follow that enum.
 */
#include "materials/weaves/weave_page.h"

#include "materials/weaves/weave_fill.h"
#include "materials/weaves/weave_library.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/control_procs.h"
#include "palettes/register_palettes.h"
#include "shell/commands/announcements.h"

namespace canvora {

// By WeaveSlider.
constexpr struct { std::string_view binding, command; } sliders[] = {
    {"Weave H Scale", "Set Weave H Scale"}, {"Weave V Scale", "Set Weave V Scale"},
    {"Weave H Thickness", "Set Weave H Thickness"}, {"Weave V Thickness", "Set Weave V Thickness"}};

void refresh_weave_controls()
{
    const Weave& weave = current_weave();
    // The gap after the last thread counts too: 8 threads of size 3 with gap 1 make 8 * (3 + 1) =
    // 32 pixels.
    const auto pixels_of = [](const WeaveThreads& threads) {
        return int(threads.sequence.size()) * (threads.size + threads.gap);
    };
    for (size_t i = 0; i < std::size(sliders); ++i)
        announce_fixed(sliders[i].binding, weave_slider(WeaveSlider(i)));
    announce_text("Weave Name", weave.name);
    announce_int("Weave Columns", pixels_of(weave.warp));
    announce_int("Weave Rows", pixels_of(weave.weft));
    announce_int("Weave Fiber Type", weave.fiber == FiberType::shaded);
    announce_redraw("Weave Preview");
}

// Threads don't survive two scalings, so the drawer's icons are drawn anew.
static std::vector<LibraryEntry> fill_weave_drawer()
{
    std::vector<LibraryEntry> entries;
    for (const std::string& name : weave_library.names) {
        // An item that can't be read still gets an entry, without a picture, so positions in the
        // drawer go on matching the library's names.
        const auto data = read_library_item(weave_library.items(), name);
        entries.push_back({name, data ? weave_format.draw_sample(*data) : nullptr});
    }
    return entries;
}

void register_weave_page()
{
    register_drawer_kind({"Weave", weave_format.item_type, "Open Weaving Library", fill_weave_drawer,
                          [] { return current_item_index(weave_library) + 1; },
                          [](int id) { choose_drawer_item(weave_library, id); }});
    static constexpr AreaContent areas[] = {
        {"Current Weave", [](PaletteObject&, Pic& picture) { render_weave_rect(current_weave(), {}, picture); }}};
    register_area_contents(areas);
    for (size_t i = 0; i < std::size(sliders); ++i) {
        // Captured by value below, since the callbacks outlive this pass of the loop.
        const WeaveSlider which = WeaveSlider(i);
        const SliderProcs procs[] = {
            {sliders[i].command, [which] { return weave_slider(which); },
             [which](Fixed value) { set_weave_slider(which, value); }}};
        register_sliders(procs);
    }
    announce_when_palettes_open(refresh_weave_controls);
}

}  // namespace canvora
