#include "shell/tools/tool_buttons.h"

#include "foundation/dialogs/screen_tools.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/scrolling.h"
#include "platform/controls/look.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"
#include "shell/documents/zoom.h"

namespace canvora {

static void double_click_view_tool(Tool tool)
{
    switch (tool) {
    case magnifier_tool:
        set_document_zoom(0);
        center_picture_in_window();
        break;
    case grabber_tool:
        run_zoom_to_fit_screen();
        break;
    default:
        reset_rotation(*current_picture);
    }
}

void tool_palette_action(Tool tool)
{
    switch (tool) {
    case magnifier_tool: case grabber_tool: case rotate_page_tool:
        if (current_picture)
            double_click_view_tool(tool);
        break;
    case rectangle_selection_tool: case oval_selection_tool:
        if (query_selection(current_picture))
            selection_hooks.deselect(*current_picture);
        else if (current_picture)
            selection_hooks.select_visible();
        break;
    case rectangle_shape_tool: case oval_shape_tool: case text_tool:
        mtb_beep(1);
        break;
    default:
        if (tool_actions[tool].show_options)
            tool_actions[tool].show_options();
    }
}

// A strip of cells, one below the other, with lines of 2 pixels between and around them.
constexpr int cell_height = 24, strip_width = 26;

static void frame_cell(int cell, uint32_t rgb)
{
    const int top = cell * cell_height;
    set_fore_color(rgb);
    mtb_pen_normal();
    mtb_pen_size(2, 2);
    mtb_frame_rect(make_rect(top, 0, top + cell_height + 2, strip_width));
    mtb_pen_normal();
}

static int cell_at(Point where, const Rect& strip, int count)
{
    return mtb_point_in_rect(where, strip) ? std::clamp((where.v - 1) / cell_height, 0, count - 1) : -1;
}

void track_sub_tool_popup(Tool member, Point corner)
{
    constexpr uint32_t chosen_frame = 0xFF0000;
    const std::span<const Tool> tools = tools_of_group(member);
    const int count = int(tools.size());
    if (count == 0)
        return;
    const int top = corner.v + 3, left = corner.h + 3;
    const Rect place = place_on_desktop(make_rect(top, left, top + count * cell_height + 2, left + strip_width));
    Window* strip = mtb_new_window(place, {}, true, plain_box, nullptr, false, nullptr);
    if (!strip)
        return;
    PortScope port(strip);
    for (int i = 0; i < count; ++i) {
        const Rect cell = make_rect(i * cell_height + 1, 1, (i + 1) * cell_height + 1, strip_width - 1);
        palette_hooks.draw_tool_icon(tools[size_t(i)], cell);
        frame_cell(i, look::white);
    }
    int chosen = 0;
    frame_cell(chosen, chosen_frame);
    for (bool down = true; down;) {
        down = mtb_still_down();
        Point pointer;
        mtb_get_mouse(pointer);
        const int cell = cell_at(pointer, strip->port_rect, count);
        if (cell == chosen)
            continue;
        if (chosen >= 0)
            frame_cell(chosen, look::white);
        chosen = cell;
        if (chosen >= 0)
            frame_cell(chosen, chosen_frame);
    }
    mtb_close_window(strip);
    if (chosen >= 0)
        select_tool(tools[size_t(chosen)]);
}

}  // namespace canvora
