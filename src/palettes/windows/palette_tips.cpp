#include "palettes/windows/palette_tips.h"

#include "foundation/sliders/palette_font.h"
#include "palettes/drawers/drawer.h"
#include "platform/base/time.h"
#include "shell/preferences/preferences.h"

#include <optional>
#include <utility>

namespace canvora {

static Window* tip_window = nullptr;
static std::optional<Point> rest_point;         // global
static std::optional<uint32_t> rest_tick;       // nothing once the tip for this rest was looked for

bool tips_enabled() { return general_prefs.tooltips; }
Window* palette_tip_window() { return tip_window; }
bool palette_tip_is_due() { return rest_tick.has_value(); }

void close_palette_tip()
{
    rest_tick.reset();
    if (Window* window = std::exchange(tip_window, nullptr))
        mtb_close_window(window);
}

void toggle_tooltips()
{
    general_prefs.tooltips = !general_prefs.tooltips;
    close_palette_tip();
    save_general_prefs();
}

std::string control_tip_text(const PaletteObject& control)
{
    return control.tip_text.empty() ? control.label : control.tip_text;
}

static bool is_opaque_at(const PaletteObject& picker, Point local)
{
    const Pic* picture = picker.pictures[main_picture].get();
    const Point at = {to_coordinate(local.v - picker.bounds.top), to_coordinate(local.h - picker.bounds.left)};
    return picture && mtb_point_in_rect(at, picture->bounds) &&
           picture->pixels[size_t(at.v * picture->bounds.right + at.h)] >> 24 != 0xFF;
}

static std::string icon_tip_text(const PaletteObject& button)
{
    if (button.stack && button.stack->current_member)
        return control_tip_text(*button.stack->current_member);
    if (Drawer* drawer = drawer_of_button(button)) {
        const DrawerItem* item = find_item_of_button(drawer, button);
        return item ? item->name : std::string();
    }
    return control_tip_text(button);
}

// Nothing when no control of the page decides.
static std::optional<std::string> tip_on_page(const PageContent& page, Point local)
{
    using enum ControlKind;
    for (auto place = page.objects.rbegin(); place != page.objects.rend(); ++place) {
        const PaletteObject& control = **place;
        if (control.scrolled_out || !mtb_point_in_rect(local, control.bounds))
            continue;
        switch (control.kind) {
        case color_picker:
            if (is_opaque_at(control, local))
                return control_tip_text(control);
            break;
        case icon_button:
            return icon_tip_text(control);
        case picture_toggle: case picture_area: case slider: case popup: case push_button: case picture_button:
        case list: case choice_control: case radio_button: case numeric_field:
            return control_tip_text(control);
        default:
            break;
        }
    }
    return std::nullopt;
}

std::string tip_text_at(const PaletteRecord& palette, Point local)
{
    std::optional<std::string> text = tip_on_page(palette, local);
    if (!text && palette.current_state)
        text = tip_on_page(*palette.current_state, local);
    return text.value_or(std::string());
}

// At the bottom of the screen it stands above the pointer: under it, it would close at once.
static Window* open_palette_tip_window(const std::string& text, Point pointer)
{
    constexpr int height = 13, below = 10;
    set_palette_font();
    const int width = mtb_string_width(text) + 4;
    const Rect screen = screen_rect();
    const int top = pointer.v + below + height < screen.bottom ? pointer.v + below : pointer.v - height - 3;
    const int left = std::max(screen.left + 1, std::min(pointer.h + 5, screen.right - width - 1));
    Window* window = mtb_new_window(make_rect(top, left, top + height, left + width), text, true, plain_box, nullptr,
                                    false, nullptr);
    if (!window)
        return nullptr;
    const PortScope port(window);
    set_palette_font();
    mtb_move_to(2, 11);
    mtb_draw_string(text);
    return window;
}

static void show_palette_tip(const PaletteRecord& palette, Point local, Point global)
{
    if (const std::string text = tip_text_at(palette, local); !text.empty())
        tip_window = open_palette_tip_window(text, global);
}

void follow_pointer_for_tips(PaletteRecord& palette, const Event& event)
{
    constexpr uint32_t rest_ticks = 10;
    const PortScope port(palette.window);
    Point global = event.where;
    mtb_local_to_global(global);
    if (!tips_enabled() || dialog_is_open()) {
        close_palette_tip();
    } else if (global != rest_point) {
        close_palette_tip();
        rest_point = global;
        rest_tick = mtb_tick_count();
    } else if (rest_tick && mtb_tick_count() - *rest_tick > rest_ticks) {
        rest_tick.reset();
        show_palette_tip(palette, event.where, global);
    }
}

}  // namespace canvora
