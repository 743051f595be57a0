#pragma once
#include "foundation/basics/rects.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/document/cruiser.h"
#include "platform/controls/menus.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// The one way upwards: what pictures, scripts and the shell ask of the features above them, in one record
// for each feature. A feature puts its functions in at start-up. Until then they do nothing, so nobody who
// calls one asks whether it is there, and the lower folders run alone in tests. Features never call through
// these records; they include each other.
//
// Points are those of the current document's window unless a line says otherwise.

namespace canvora {

struct CommandControl;
struct Dialog;
struct DrawnShape;
struct Event;
struct NewDocument;
struct Picture;
struct Recording;
struct UndoRecord;
enum class ShapePart;
enum Tool : int16_t;

// The windows of documents, which lie above the pictures that they show.
struct WindowHooks {
    void (*update_scroll_bars)(Picture& document) = [](Picture&) {};    // by its view
    void (*draw_selection)(Picture& document) = [](Picture&) {};        // handles of objects, or the marquee
};
extern WindowHooks window_hooks;

struct BrushHooks {
    void (*prepare_document)() = [] {};                     // turns wet paint on in a new document if the brush needs it
    void (*switch_tablet_end)(bool eraser) = [](bool) {};   // the pen was turned round; each end keeps its own brush
    void (*erase_cursor_mark)() = [] {};                    // of a straight line that is being drawn
    bool (*end_line)() = [] { return false; };              // false if no straight line is being drawn

    void (*diffuse)(Picture& document) = [](Picture&) {};
    // Merges the wet layer into the image. Both are saved in the undo record, if there is one.
    void (*dry)(Picture& document, UndoRecord* record_or_null) = [](Picture&, UndoRecord*) {};

    // The current paper. Without a size there is none.
    void (*get_paper_size)(int& height, int& width) = [](int& height, int& width) { height = width = 0; };
    // From picture point (x, y); repeats beyond the paper's edges.
    void (*read_paper_row)(int y, int x, std::span<uint8_t> out) = [](int, int, std::span<uint8_t>) {};

    void (*clone_source_was_chosen)() = [] {};              // the clone points are set anew
    void (*draw_clone_points)(Picture& document, const Rect& rect) = [](Picture&, const Rect&) {};
    // Called around every redraw of the clone source: the mark inverts the pixels beneath it, so the first
    // call takes it away and the second one brings it back.
    void (*draw_clone_source_mark)(Picture& document) = [](Picture&) {};

    void (*put_state)(Recording&) = [](Recording&) {};      // writes the current settings as tokens
    void (*end_stroke)() = [] {};                           // a script stops in the middle of a stroke
    void (*save_stroke_undo)() = [] {};                     // a played stroke continues on the next frame
};
extern BrushHooks brush_hooks;

// The active colors and the effects.
struct ColorHooks {
    void (*put_colors)(Recording&) = [](Recording&) {};     // writes them as tokens

    // For dialogs with a live preview, which follows what the user chooses in palettes and can be panned.
    void (*before_dialog_click)() = [] {};                  // any click while a dialog is modal
    void (*after_dialog_click)() = [] {};
    void (*click_in_dialog)(Dialog*, Event&) = [](Dialog*, Event&) {};      // on none of its items
    bool (*adjust_dialog_cursor)(Dialog*, Event&) = [](Dialog*, Event&) { return false; };      // true if it set the cursor

    // Effects that don't exist yet.
    void (*run_formula_effect)() = [] {};                   // by a key
    void (*draw_mosaic_tiles)(Picture& document) = [](Picture&) {};
    void (*draw_tesselation)(Picture& document) = [](Picture&) {};
};
extern ColorHooks color_hooks;

struct SelectionHooks {
    void (*deselect)(Picture& document) = [](Picture&) {};  // hides the marquee and leaves mask mode
    // Called after Undo restored outlines: renders them if needed, then traces and shows the marquee.
    void (*restored)(Picture& picture, bool pixels_came_back) = [](Picture&, bool) {};
    void (*show_bounds)() = [] {};                          // in the palettes
    void (*select_visible)() = [] {};
    void (*select_whole_picture)() = [] {};
    bool (*contains)(Point point) = [](Point) { return false; };
    void (*fill_selected)(Picture& document, const Rect& rect, uint32_t color) = nullptr;     // null: Delete refuses

    void (*draw_marquee)(Picture& document) = [](Picture&) {};
    int (*animate_marquee)() = [] { return 100; };          // in the current document; returns the ticks to sleep
    void (*choose_mask_mode)() = [] {};                     // pops up a menu at the first cell of the window's frame
    void (*set_mask_mode)(int mode) = [](int) {};           // painting: 0 anywhere, 1 outside, 2 inside

    // For the path adjuster tool.
    void (*draw_outlines)(Picture& document) = [](Picture&) {};
    int (*handle_at)(Point point) = [](Point) { return -1; };       // 0 to 7, anticlockwise from the top left
    void (*delete_paths)() = [] {};
    bool (*nudge_paths)(FixedPoint offset) = [](FixedPoint) { return false; };  // picture pixels; false: none is selected
};
extern SelectionHooks selection_hooks;

struct FloaterHooks {
    void (*redraw_mask_list)() = [] {};
    void (*show_settings)() = [] {};                        // of the current object, in the palettes
    void (*draw_annotations)(Picture& document) = [](Picture&) {};

    // Gets the corners of a floater whose transform is not committed yet, clockwise, in picture
    // pixels. Returns false for all other objects.
    bool (*transformed_corners)(const Cruiser& object, std::array<FixedPoint, 4>& corners) =
        [](const Cruiser&, std::array<FixedPoint, 4>&) { return false; };
    int (*transform_handle_at)(Point point) = [](Point) { return -1; };     // 0 to 7; -1 if none
    // 0 outside the crop frame, 1 to 8 its handles clockwise from the top left, any other number inside.
    int (*crop_part_at)(Point point) = [](Point) { return 0; };
    int (*animate_crop_marquee)() = [] { return 100; };     // returns the ticks to sleep
};
extern FloaterHooks floater_hooks;

struct ShapeHooks {
    // Lays one part over the pixels of `rect`, a rectangle of the document of which every
    // step-th pixel of every step-th row is there.
    void (*draw)(const DrawnShape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels, int row_width) =
        [](const DrawnShape&, ShapePart, const Rect&, int, uint32_t*, int) {};
    // Renders the shape's fill and stroke as floaters, in document coordinates. False when there is no room.
    bool (*render)(DrawnShape& shape, Owned<Picture>& fill, Owned<Picture>& stroke) =
        [](DrawnShape&, Owned<Picture>&, Owned<Picture>&) { return false; };
    bool (*contains)(const DrawnShape& shape, ShapePart part, FixedPoint point) =
        [](const DrawnShape&, ShapePart, FixedPoint) { return false; };

    // The marks on points. They reach beyond the bounds of the shape, or of the group that holds it.
    void (*draw_outlines)(Picture& document) = [](Picture&) {};
    void (*add_points)(Cruiser& object, Rect& area) = [](Cruiser&, Rect&) {};    // widens the area by them
    void (*clear_marks)(Picture& document) = [](Picture&) {};
    bool (*keys_edit_points)(uint16_t modifiers) = [](uint16_t) { return false; };
    void (*select_point)(int key) = [](int) {};             // the same keys as go_to_frame
    void (*nudge_points)(FixedPoint offset) = [](FixedPoint) {};
    void (*delete_points)() = [] {};
    bool (*delete_last_point)() = [] { return false; };     // of the path that is being drawn

    TypedText text;                                         // of the text tool
    void (*draw_caret)() = [] {};                           // after a redraw of the document
    void (*blink_caret)() = [] {};
    void (*end_typing)() = [] {};

    bool (*lasso_combines)() = [] { return false; };        // it adds or cuts out without a key, so it lifts nothing
};
extern ShapeHooks shape_hooks;

struct MaterialHooks {
    bool (*floater_library_is_open)() = [] { return false; };
    bool (*has_floater)(std::string_view name) = [](std::string_view) { return false; };        // the library
    bool (*store_floater)(const Cruiser& floater, std::string_view name) =                      // replaces one of that name
        [](const Cruiser&, std::string_view) { return false; };
    void (*show_lightings)() = [] {};                       // opens the library mover for lightings
    void (*convert_color_sets)() = [] {};                   // converts color set files of the old format
};
extern MaterialHooks material_hooks;

struct FileHooks {
    // False when the user cancelled or saving failed; the error was already shown.
    bool (*save)(Picture& document) = [](Picture&) { return false; };
    // Opens a file that was given at the start or dropped on the program, and reports any failure.
    void (*open)(const std::string& path) = [](const std::string&) {};
    bool (*clipboard_holds_picture)() = [] { return false; };
    void (*check_system_clipboard)() = [] {};               // takes in a picture that another program has copied
};
extern FileHooks file_hooks;

// Movies are documents that show one of their frames.
struct MovieFrame {
    std::string movie;
    int number = 0, count = 0;
};
struct MovieHooks {
    bool (*make)(const NewDocument& wanted, int frames) = [](const NewDocument&, int) { return false; };
    bool (*is_movie)(const Picture& document) = [](const Picture&) { return false; };
    // The next four are called for movies only.
    MovieFrame (*frame)(const Picture& document) = [](const Picture&) { return MovieFrame{}; };
    bool (*store_frame)(Picture& document) = [](Picture&) { return true; };     // false after a message
    void (*reload_frame)(Picture& document) = [](Picture&) {};      // with its neighbors; keeps what was painted
    void (*close)(Picture& document) = [](Picture&) {};
    void (*go_to_frame)(int key) = [](int) {};              // char_home, char_end, char_page_up, char_page_down
    void (*play)() = [] {};

    // Tracing Paper: fills in up to four neighbors of the frame, scaled so that their sum with half the
    // canvas can't overflow, and returns how many.
    int (*frames_to_trace)(const Picture& document, const Picture* frames[4]) = [](const Picture&, const Picture*[4]) { return 0; };

    // Scripts can be played on movies when both are set.
    bool (*begin_movie)() = nullptr;
    bool (*next_frame)() = nullptr;                         // returns false after the last frame
};
extern MovieHooks movie_hooks;

struct RulerHooks {
    void (*snap_to_guides)(Point& point) = [](Point&) {};   // only if guides are shown and snapping is on
    void (*draw_rulers)(Picture& document) = [](Picture&) {};                                   // if the document shows them,
    void (*draw_guides)(Picture& document, const Rect& window_rect) = [](Picture&, const Rect&) {};     // as these
    // The layout grid, over the pixels of `rect`, a rectangle of the document of which every step-th
    // pixel of every step-th row is there.
    void (*draw_grid)(const Rect& rect, int step, uint32_t* pixels, int row_width) = [](const Rect&, int, uint32_t*, int) {};
};
extern RulerHooks ruler_hooks;

struct PaletteHooks {
    // Values of the program, in all controls that are bound to the name. Call them by shell/commands/announcements.h.
    void (*show_int)(std::string_view name, int value) = [](std::string_view, int) {};
    void (*show_fixed)(std::string_view name, Fixed value, bool live) = [](std::string_view, Fixed, bool) {};
    void (*show_formatted)(std::string_view name, uint32_t number) = [](std::string_view, uint32_t) {};
    void (*show_text)(std::string_view name, std::string_view text) = [](std::string_view, std::string_view) {};
    void (*show_state)(std::string_view name, bool on) = [](std::string_view, bool) {};
    void (*redraw_controls)(std::string_view name) = [](std::string_view) {};
    void (*enable_controls)(std::string_view name, bool on) = [](std::string_view, bool) {};

    // One control.
    void (*move_slider)(CommandControl& slider, int32_t value) = [](CommandControl&, int32_t) {};      // within its range; stores it
    void (*enable_control)(CommandControl& control, bool on) = [](CommandControl&, bool) {};
    void (*label_control)(CommandControl& control, std::string_view label) = [](CommandControl&, std::string_view) {};

    void (*draw_tool_icon)(Tool tool, const Rect& rect) = [](Tool, const Rect&) {};     // into the current port
    void (*show_tool_page)(int page) = [](int) {};
    void (*tear_off_menu_item)(MenuChoice) = [](MenuChoice) {};     // makes a button that runs the item's command
    void (*make_icons)() = [] {};                           // makes palette icons from the current document

    // What is being typed in a palette.
    bool (*takes_keys)() = [] { return false; };            // a control takes all keys but function keys
    void (*type)(Event& event) = [](Event&) {};
    void (*run_pending_button_command)() = [] {};           // commits it
    void (*blink_caret)() = [] {};

    void (*close_tooltip)() = [] {};
    bool (*tooltip_shown)() = [] { return false; };
    bool (*tooltip_due)() = [] { return false; };           // the pointer rests; look again soon

    // The list of scripts, and the buttons that play them.
    void (*script_library_changed)() = [] {};               // another one is open, or scripts came or went
    int (*script_in_list)() = [] { return -1; };            // the script that the script list edits; -1 if none
    void (*show_playing)() = [] {};
    void (*show_paused)() = [] {};
    void (*show_stopped)() = [] {};
    void (*click_during_playback)(Event&) = [](Event&) {};  // only the buttons that stop a script react
};
extern PaletteHooks palette_hooks;

// Plug-ins don't exist yet.
struct PluginHooks {
    // Updates the plug-in floaters over `rect`, except `source`, after a change beneath them.
    void (*update_floaters)(Picture& document, const Picture* source, const Rect& rect) = [](Picture&, const Picture*, const Rect&) {};
    // Before a redraw. What they change beyond the area is added to it.
    void (*render_floaters)(Picture& document, Rect& area) = [](Picture&, Rect&) {};

    // Shows the canvas as it would look elsewhere: changes the composed pixels.
    void (*preview_output)(uint32_t* pixels, int width, int height, int row_width) = [](uint32_t*, int, int, int) {};
    bool (*has_output_preview)() = [] { return false; };
    bool (*output_preview_chosen)() = [] { return false; };
};
extern PluginHooks plugin_hooks;

}  // namespace canvora
