#pragma once
#include "platform/base/geometry.h"
#include "shell/commands/command_control.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What a palette is made of, as resource files store it: pages, controls, groups and drawers.
// These records can be copied and own nothing. The live ones of palette.h extend them.

namespace canvora {

enum class ControlKind : int16_t {      // numbers of palette files
    color_picker = 1, icon_button, shade_picture, vertical_groove, horizontal_groove, picture_toggle, picture_area,
    slider, popup, bevelled_frame, text_readout, push_button, side_rail, top_shadow, left_shadow, raised_border,
    picture_button, color_fill, plain_picture_button, list, scroll_bar, choice_control, check_box, radio_button,
    bottom_rail, menu_strip, numeric_field,
};
constexpr int control_kind_count = 27;

enum ControlFlag : uint32_t {
    control_raised_look = 1u << 31,     // casts a shadow while it is raised
    control_sunken_outline = 1u << 30,
    control_has_marker = 1u << 29,      // color pickers
    control_takes_clicks = 1u << 27,
    control_over_texture = 1u << 26,    // the texture shows through its picture
    control_drawer_ground = 1u << 25,   // a picture area that is filled with the drawer texture
    control_locked_slot = 1u << 24,
    control_tall_outline = 1u << 23,    // lists: the outline ends 16 pixels lower
    control_drawn_first = 1u << 22,     // in the pass of the shadows
    control_marked = 1u << 21,          // texts and color fills take their other color
    control_tinted_blue = 1u << 20,
    control_added = 1u << 19,           // while the program runs; whoever added it removes it
    control_raised_outline = 1u << 18,
};

// Where a popup's items come from.
enum class MenuSource : int16_t { filled = -1, resource = 0, reversed = 1 };

constexpr int16_t no_picture = -1;

// The pictures of a control, by their place in `picture_ids` and `pictures`.
enum PictureRole {
    main_picture = 0,                                           // of all kinds; of a toggle while it is off
    marker_picture = 1, overlay_picture = 2,                    // color pickers
    on_picture = 1, off_overlay = 2, on_overlay = 3,            // picture toggles
    picture_role_count = 4,
};

// One record serves all kinds; a kind leaves the fields of the others alone. The command's name
// and the control's value are those of CommandControl: `value` and `display` of a slider, `chosen`
// of a popup, an icon button, a radio button and a choice control, `on` of a check box, a toggle
// and a radio button, `text`, `minimum` and `maximum` of a numeric field.
struct ControlDefinition : CommandControl {
    ControlKind kind = ControlKind::vertical_groove;
    int16_t item_number = 0;
    uint32_t flags = 0;                 // ControlFlag
    int16_t state_number = 0;           // of its page; 0: it belongs to the palette itself
    int16_t link_tag = 0;               // makes it a marker or label of a choice control
    Rect bounds;                        // all in the palette's window
    Rect visible_bounds;                // all that it draws: outline, label and read-out too
    Rect hit_bounds;                    // also takes clicks: a slider's read-out, a field's label
    Rect marker_bounds;                 // a picker's marker, a push button's shadow
    std::string label;                  // of a text read-out what it shows now; of a push button its title
    std::string tip_text;
    std::string binding;                // see bindings.h
    std::string click_name;             // see control_procs.h: pickers, picture areas, lists, scroll bars
    std::string content_name;           // what draws a picture area or a list, or places a picker's marker
    int16_t picture_ids[picture_role_count] = {no_picture, no_picture, no_picture, no_picture};
    bool disabled = false;
    bool raised = false;                // icon buttons, toggles, picture areas; a push button shows its shadow
    int16_t font = -1, font_size = 0;   // -1: the palette font
    bool has_procedures = true;         // false: names and command of an area, list, bar or icon are not used

    // Color pickers.
    Rect overlay_bounds;
    bool rebuilds_picture = false;      // its picture follows the value, and is redrawn whole

    // Icon buttons and radio buttons.
    bool selected = false;
    int16_t index = 0;                  // in its group; a tab's page less 1, a slot's number
    int16_t source_palette_id = 0;      // on custom palettes: where it was copied from
    int16_t library_rec_id = -1;

    // Sliders, in 16.16.
    int32_t slider_minimum = 0, slider_maximum = 0, slider_step = 0;

    // Popups. `bounds` is the popup itself.
    Rect title_bounds;
    bool shows_label = false;
    int16_t menu_id = -1;
    MenuSource menu_source = MenuSource::resource;

    // Text read-outs and color fills.
    std::string format;                 // for announced numbers; empty: they are not shown
    uint32_t color = 0, second_color = 0;
    int16_t split = -1;                 // from here on a marked fill has its first color

    bool tinted = false;                // push buttons

    // Choice controls.
    int16_t positions = 0, marker_tag = 0, first_label_tag = 0;

    // Menu strips.
    std::vector<int16_t> menu_ids;      // at most 5
    int16_t title_offset = 0;
    int16_t title_width = 0;            // 0: each title is as wide as its text and 10
};

enum GroupFlag : uint16_t {
    group_of_radio_buttons = 0x8000,
    group_of_tabs = 0x4000,             // the member with index n shows page n + 1
    group_is_stack = 0x2000,            // its members share one place; only the current one is seen
    group_never_selected = 0x1000,
    group_outline_width = 0x00FF,
};

struct GroupDefinition {
    int16_t current_item = 0;           // from `first_item`; of a stack the member's own item number
    int16_t first_item = 0, item_count = 0;     // the item numbers of its members
    uint16_t flags = 0;                 // GroupFlag
    bool runs_command = true;           // when an icon button is clicked
    std::string command;
    std::string group_name;             // chooses what a double click does
};

// Item numbers beside a drawer.
constexpr int16_t drawer_toggle_item = 2, first_slot_item = 3, drawer_popup_item = 8;
constexpr int16_t first_drawer_page = 100;      // plus the number of the drawer's page

struct DrawerItemDefinition {
    int16_t id = 0;                     // from 1, in the order of the library
    bool locked = false, in_slot = false;
    int16_t age = 0;                    // 0: its slot was used last
    int16_t slot = -1;
    int16_t picture_id = no_picture;
    Rect slot_rect, cell_rect;
    std::string name;
};

struct DrawerDefinition {
    int16_t columns = 5;                // also the number of slots
    int16_t max_rows = 3;
    int16_t pitch = 44;                 // from one icon to the next
    bool has_library_button = true, items_can_be_dragged = false;
    Rect strip;                         // the closed drawer; the open area begins below
    int16_t page_number = first_drawer_page;    // of the page that exists while it is open
    int16_t button_code = -1;           // other than -1: the library button has no command
    int16_t button_left = 0, button_width = 0;
    std::string kind_name;              // "Brush", "Paper": chooses its DrawerKind
    std::string drag_name;
};

// What a palette itself and each of its pages have.
struct PageMeasures {
    std::string name;
    int16_t width = 0, height = 0;      // of the window while it is shown
    int16_t collapsed_height = 0;       // 0: it doesn't fold
    int16_t saved_width = 0;            // before the user added controls; 0 none
    bool collapsed = false;
};

struct PageDefinition : PageMeasures {
    int16_t state_number = 0;
    int16_t menu_id = 0;                // shown above it when it is torn off; 0 none
    std::vector<GroupDefinition> groups;
    std::optional<DrawerDefinition> drawer;
    std::vector<DrawerItemDefinition> drawer_items;
    std::vector<ControlDefinition> controls;
};

struct PaletteDefinition {
    int16_t palette_id = 0;
    bool wide_frame = false, resizable = false;
    int16_t current_state_number = 0;
    PageDefinition own;                 // page 0, whose controls are seen on every page
    std::vector<PageDefinition> pages;
};

// The item of a library that a button of a custom palette stands for.
struct LibraryRec {
    uint32_t item_type = 0;
    std::string file_name, item_name, variant_name;
};

}  // namespace canvora
