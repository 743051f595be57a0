#include "palettes/kit/palette.h"

#include "foundation/basics/rects.h"
#include "foundation/sliders/slider.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/bindings.h"
#include "palettes/windows/typed_entry.h"
#include "platform/controls/controls.h"
#include "platform/controls/text_edit.h"

#include <algorithm>

namespace canvora {

// Never destroyed: at the end of the program the windows and bindings may be gone already.
PaletteRing& palette_ring = *new PaletteRing;
PaletteRing& custom_palette_ring = *new PaletteRing;

PaletteObject::PaletteObject(const ControlDefinition& definition) : ControlDefinition(definition) {}

PaletteObject::~PaletteObject()
{
    if (pending_text_control() == this)
        set_pending_text_control(nullptr);
    unbind_control(*this);
    unbind_command_control(*this);
    if (scroll_bar)
        mtb_dispose_control(scroll_bar);
}

PageContent::PageContent() = default;
PageContent::~PageContent() = default;

PaletteRecord::~PaletteRecord()
{
    states.clear();             // their scroll bars need the window
    objects.clear();
    detach_window_object(&window_object);
    if (window)
        mtb_close_window(window);
}

std::vector<PaletteRecord*> all_palettes()
{
    std::vector<PaletteRecord*> all;
    for (const PaletteRing* ring : {&palette_ring, &custom_palette_ring}) {
        for (const auto& palette : *ring)
            all.push_back(palette.get());
    }
    return all;
}

template <class Item> static Item* find_in(const std::vector<std::unique_ptr<Item>>& items, auto matches)
{
    const auto found = std::ranges::find_if(items, [&](const auto& item) { return matches(*item); });
    return found == items.end() ? nullptr : found->get();
}

PaletteRecord* find_palette(int palette_id)
{
    return find_in(palette_ring, [&](const PaletteRecord& p) { return p.palette_id == palette_id && !p.is_torn_off_page; });
}

PaletteRecord* find_custom_palette(int slot)
{
    return find_in(custom_palette_ring, [&](const PaletteRecord& p) { return p.palette_id == slot; });
}

PaletteState* find_palette_state(const PaletteRecord& palette, int state_number)
{
    return find_in(palette.states, [&](const PaletteState& page) { return page.state_number == state_number; });
}

PaletteRecord* find_torn_off_page(int palette_id, int state_number)
{
    return find_in(palette_ring, [&](const PaletteRecord& p) {
        return p.is_torn_off_page && p.palette_id == -palette_id && find_palette_state(p, state_number);
    });
}

PaletteObject* find_palette_object(const PageContent& page, int item_number)
{
    return find_in(page.objects, [&](const PaletteObject& control) { return control.item_number == item_number; });
}

PaletteObject* find_page_tab(const PaletteRecord& palette, int state_number)
{
    const bool is_art_materials = palette.palette_id == art_materials_palette && !palette.is_custom;
    if (is_art_materials && (state_number == compact_color_page || state_number == rgb_color_page))
        state_number = standard_color_page;
    return find_in(palette.objects, [&](const PaletteObject& control) {
        return control.group && control.group->flags & group_of_tabs && control.index == state_number - 1;
    });
}

int first_free_custom_slot()
{
    for (int slot = 1; slot <= custom_palette_limit; ++slot) {
        if (!find_custom_palette(slot))
            return slot;
    }
    return -1;
}

PageContent& page_of(const PaletteObject& control)
{
    return control.state ? static_cast<PageContent&>(*control.state) : *control.palette;
}

void open_palette_window(PaletteRecord& palette, const Rect& bounds)
{
    constexpr int16_t window_menu = 185, palettes_menu = 200;
    const int16_t proc = palette.wide_frame ? palette_zoom_proc : palette_proc;
    palette.window = mtb_new_window(bounds, palette.name, false, proc, nullptr, true, nullptr);
    if (!palette.window)
        return;
    PaletteWindowObject& object = palette.window_object;
    init_window_object(&object, palette_class);
    object.palette = &palette;
    object.attach(&object, palette.window);
    object.menu_id = palette.is_custom ? palettes_menu : window_menu;
}

// Taken out first, so that nobody finds it in its list while it is being freed.
template <class Item> static std::unique_ptr<Item> take_out(std::vector<std::unique_ptr<Item>>& items, const Item& item)
{
    const auto found = std::ranges::find(items, &item, &std::unique_ptr<Item>::get);
    if (found == items.end())
        return nullptr;
    std::unique_ptr<Item> taken = std::move(*found);
    items.erase(found);
    return taken;
}

void dispose_palette(PaletteRecord& palette)
{
    take_out(palette.is_custom ? custom_palette_ring : palette_ring, palette);
}

PaletteObject& add_palette_object(PaletteRecord& palette, PaletteState* state, std::unique_ptr<PaletteObject> control)
{
    control->palette = &palette;
    control->state = state;
    control->state_number = state ? state->state_number : 0;
    PageContent& page = page_of(*control);
    return *page.objects.emplace_back(std::move(control));
}

std::unique_ptr<PaletteObject> take_palette_object(PaletteObject& control)
{
    return take_out(page_of(control).objects, control);
}

void lower_palette_object(PaletteObject& control, int dv)
{
    for (Rect* rect : {&control.bounds, &control.visible_bounds, &control.hit_bounds, &control.marker_bounds,
                       &control.overlay_bounds, &control.title_bounds})
        offset_rect(*rect, 0, dv);
    if (control.slider)
        offset_slider(*control.slider, 0, dv);
    if (control.edit) {
        offset_rect(control.edit->dest, 0, dv);
        offset_rect(control.edit->view, 0, dv);
    }
    if (control.scroll_bar)
        move_control(control.scroll_bar, control.bounds);
}

bool control_is_shown(const PaletteObject& control)
{
    return control.palette && (!control.state || control.state == control.palette->current_state);
}

void invalidate_palette_rect(PaletteRecord& palette, const Rect& rect)
{
    PortScope port(palette.window);
    mtb_invalidate_rect(rect);
}

void invalidate_control(PaletteObject& control)
{
    if (control_is_shown(control))
        invalidate_palette_rect(*control.palette, control.visible_bounds);
}

}  // namespace canvora
