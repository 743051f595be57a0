#pragma once
#include "palettes/kit/palette.h"
#include "platform/base/fixed.h"

#include <functional>
#include <span>
#include <string_view>

// Code of the features that definitions name. Each feature registers its rows at start-up,
// before the palettes are built; the rows are copied, their names must live on. A name without a
// row gives null, and the control behaves as its kind does by itself. For drawers see drawer.h.
//
// Procedures run with the palette's window as the current port. Those that draw leave the
// random numbers of strokes as they found them.

namespace canvora {

// The event's point is local. True when the click was taken. A procedure that follows the mouse
// calls repaint_palettes once in each pass.
using ControlClick = bool (*)(PaletteObject& control, Event& event);

// By the content name of a picture area. Without one the area is white.
struct AreaContent {
    std::string_view name;
    void (*fill)(PaletteObject& area, Pic& picture);            // all pixels of its picture
    void (*draw_over)(PaletteObject& area) = nullptr;           // then in the window: text
};

// By the click name of a picture area.
struct AreaClick {
    std::string_view name;
    ControlClick click;
};

struct PickerProcs {
    std::string_view name;
    ControlClick click;
    void (*place_marker)(PaletteObject& picker) = nullptr;      // moves marker_bounds to the value
    void (*build_picture)(PaletteObject& picker) = nullptr;     // before it is drawn, if `rebuilds_picture`
};

struct ListScroll {
    int rows = 0, visible_rows = 0, first_row = 0;
};
constexpr int palette_list_row_height = 15;

// A list and its scroll bar. Announcing a redraw under their binding brings both up to date.
struct ListProcs {
    std::string_view name;
    void (*draw)(PaletteObject& list);                          // in the window, all of its bounds
    ControlClick click;
    ListScroll (*scroll)() = nullptr;
    ControlClick scroll_bar_click = nullptr;
    void (*scroll_to)(int first_row) = nullptr;                 // for the wheel
};

// By the command of a slider, which runs at the release. A slider without a row shows what is
// announced, and holds the value itself while it is dragged.
struct SliderProcs {
    std::string_view name;
    std::function<Fixed()> get;                                 // the setting as it is now
    std::function<void(Fixed)> move = nullptr;                  // at each step of a drag
};

// By the binding of a popup that is `filled`. Its menu holds the items of its resource, if it has
// one; the procedure adds its own and may set `chosen`.
struct PopupFill {
    std::string_view name;
    void (*fill)(PaletteObject& popup);
};

// By the name of a group: a double click on a member.
struct GroupClick {
    std::string_view name;
    void (*click)(int current_item);
};

void register_area_contents(std::span<const AreaContent> rows);
void register_area_clicks(std::span<const AreaClick> rows);
void register_pickers(std::span<const PickerProcs> rows);
void register_lists(std::span<const ListProcs> rows);
void register_sliders(std::span<const SliderProcs> rows);
void register_popup_fills(std::span<const PopupFill> rows);
void register_group_clicks(std::span<const GroupClick> rows);

const AreaContent* picture_area_draw_proc(const PaletteObject& area);
ControlClick picture_area_click_proc(const PaletteObject& area);
ControlClick color_picker_click_proc(const PaletteObject& picker);
using ControlProcedure = void (*)(PaletteObject& control);
ControlProcedure color_picker_update_proc(const PaletteObject& picker);
ControlProcedure color_picker_draw_proc(const PaletteObject& picker);
ControlProcedure list_draw_proc(const PaletteObject& list);
ControlClick list_click_proc(const PaletteObject& list);
ControlClick scroll_bar_click_proc(const PaletteObject& bar);   // also of an open drawer
const ListProcs* find_list_procs(std::string_view name);
const SliderProcs* slider_procs(const PaletteObject& slider);
ControlProcedure popup_fill_proc(const PaletteObject& popup);
const GroupClick* group_click_proc(const RadioButtonGroup& group);

}  // namespace canvora
