#pragma once
#include "platform/controls/menus.h"
#include "platform/windows/windows.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Controls of windows and dialogs.

namespace canvora {

enum ControlProc : int16_t {
    push_button_proc = 0, check_box_proc = 1, radio_button_proc = 2, scroll_bar_proc = 16, popup_proc = 1008,
};

enum ControlPart : int16_t {
    no_part = 0, in_button = 10, in_check_box = 11, in_up_button = 20, in_down_button = 21, in_page_up = 22,
    in_page_down = 23, in_thumb = 129,
};

constexpr int16_t control_inactive = 255;

struct Control {
    Window* owner = nullptr;
    Rect rect;                      // local
    std::string title;
    bool visible = true;
    int16_t proc = push_button_proc;
    int32_t value = 0, min = 0, max = 1;    // check boxes: 2 is "mixed"
    int16_t highlight = 0;          // 0 normal, 255 inactive, else the pressed part
    bool is_default = false, focused = false;
    void* ref_value = nullptr;
    std::unique_ptr<Menu> menu;     // popups; value and max follow it
};

Control* mtb_new_control(Window* window, const Rect& rect, std::string_view title, bool visible, int32_t value,
                         int32_t min, int32_t max, int16_t proc, void* ref_value);
void mtb_dispose_control(Control* control);
void mtb_show_control(Control* control);
void mtb_hide_control(Control* control);
void move_control(Control* control, const Rect& rect);
void mtb_draw_controls(Window* window);
void mtb_draw_one_control(Control* control);
void mtb_update_controls(Window* window, const Region& region);     // draws those that a window's update touches

int mtb_find_control(Point local, Window* window, Control*& out);  // no part of inactive ones
// The part at release, or 0. `action` is repeated while a part is held, but not for the
// thumb: its value has changed when the call returns. A popup returns 0 when the choice stayed.
int mtb_track_control(Control* control, Point local, void (*action)(Control*, int part));
bool choose_in_popup(Control* popup);       // opens its menu; true when the choice changed

int32_t mtb_get_control_value(const Control* control);          // what the user has set
void mtb_set_control_value(Control* control, int32_t value);    // clamps and redraws
void set_control_range(Control* control, int32_t min, int32_t max);
void mtb_highlight_control(Control* control, int16_t part);
void set_control_title(Control* control, std::string_view title);
void set_control_focus(Control* control, bool on);

// A list of text rows with a scroll bar, or a grid of cells when it has several columns.
struct ListBox {
    Window* owner = nullptr;
    Rect rect;                              // scroll bar included
    std::vector<std::string> rows;          // with columns: the cells, line by line
    int columns = 1;
    int selected = -1, top_row = 0;
    int row_height = 18;
    bool focused = false, enabled = true;
    bool double_clicked = false;            // the last click was a double click
    // Draws one row or cell instead of its text. The rectangle is erased already.
    void (*draw_row)(const ListBox& list, int row, const Rect& rect, bool selected) = nullptr;
    void* ref_value = nullptr;
    std::string typed;                      // letters typed so far to find a row
    uint32_t typed_tick = 0, click_tick = 0;
};
void draw_list(const ListBox& list);
bool mtb_list_click(Point local, uint16_t modifiers, ListBox& list);    // true for a double click
// Arrows, Home, End, the page keys, and the first letters of a row. False: the key means nothing here.
bool list_key(const Event& event, ListBox& list);
void scroll_list_to_selection(ListBox& list);
Rect list_row_rect(const ListBox& list, int row);       // may lie outside the list

// Standard parts, drawn in the current port. Palettes and document frames use them too.
void draw_focus_frame(const Rect& around);              // 2 units wide, just outside the rectangle
void draw_etched_line(int left, int right, int v);
void draw_group_frame(const Rect& rect, std::string_view title);    // the title interrupts the top line
void draw_field_frame(const Rect& rect, bool enabled);

}  // namespace canvora
