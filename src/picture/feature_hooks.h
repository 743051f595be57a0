#pragma once
#include "foundation/basics/rects.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/document/cruiser.h"
#include "platform/base/does_nothing.h"
#include "platform/controls/menus.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// The one way upwards: what pictures, scripts and the shell ask of the features above them, in one record for each
// feature. A feature puts its functions in at start-up. Until then they do nothing, so nobody asks whether they are
// there, and the lower folders run alone in tests. Features never call through these records; they include each other.
//
// Points are those of the current document's window unless a line says otherwise.

namespace canvora {

struct CommandControl;
struct Dialog;
struct DrawnShape;
struct Event;
struct NewDocument;
struct Picture;
struct PlaybackState;
struct Recording;
struct UndoRecord;
enum class ShapePart;
enum Tool : int16_t;

// The windows of documents, which lie above the pictures that they show.
struct WindowHooks {
    void (*update_scroll_bars)(Picture& document) = does_nothing;           // by its view
    void (*draw_selection)(Picture& document) = does_nothing;               // handles of objects, or the marquee
};
extern WindowHooks window_hooks;

struct BrushHooks {
    void (*prepare_document)() = does_nothing;              // turns wet paint on in the current one if the brush needs it
    void (*switch_tablet_end)(bool eraser) = does_nothing;  // the pen was turned round; each end keeps its own brush
    void (*erase_cursor_mark)() = does_nothing;             // of a straight line that is being drawn
    bool (*end_line)() = does_nothing;                      // false if no straight line is being drawn

    void (*diffuse)(Picture& document) = does_nothing;
    // Merges the wet layer into the image. Both are saved in the undo record, if there is one.
    void (*dry)(Picture& document, UndoRecord* record_or_null) = does_nothing;

    // The current paper. Both stay 0 without one.
    void (*get_paper_size)(int& height, int& width) = does_nothing;
    // From picture point (x, y); repeats beyond the paper's edges.
    void (*read_paper_row)(int y, int x, std::span<uint8_t> out) = does_nothing;

    void (*clone_source_was_chosen)() = does_nothing;       // sets the clone points anew
    void (*draw_clone_points)(Picture& document, const Rect& rect) = does_nothing;
    void (*place_clone_source_mark)(Picture& document) = does_nothing;      // again, as the view may have changed

    // For scripts.
    void (*put_state)(Recording&) = does_nothing;           // writes the current settings as tokens
    void (*end_stroke)() = does_nothing;                    // when a script stops in the middle of one
    void (*save_stroke_undo)() = does_nothing;              // when a stroke continues on the next frame
};
extern BrushHooks brush_hooks;

// The active colors and the effects.
struct ColorHooks {
    void (*put_colors)(Recording&) = does_nothing;          // writes the active colors as tokens

    // For dialogs with a live preview, which follows what the user chooses in palettes and can be panned.
    void (*before_dialog_click)() = does_nothing;           // any click while a dialog is modal
    void (*after_dialog_click)() = does_nothing;
    void (*click_in_dialog)(Dialog*, Event&) = does_nothing;                // on none of its items
    bool (*adjust_dialog_cursor)(Dialog*, Event&) = does_nothing;           // true if it set the cursor
};
extern ColorHooks color_hooks;

struct SelectionHooks {
    void (*deselect)(Picture& document) = does_nothing;     // for the user: recorded
    void (*end)(Picture& document) = does_nothing;          // as a part of something else, which a replay repeats
    // Called after Undo restored outlines: renders them if needed, then traces and shows the marquee.
    void (*restored)(Picture& picture, bool pixels_came_back) = does_nothing;
    void (*show_bounds)() = does_nothing;                   // in the palettes
    void (*select_visible)() = does_nothing;
    void (*select_whole_picture)() = does_nothing;
    bool (*contains)(Point point) = does_nothing;
    void (*fill_selected)(Picture& document, const Rect& rect, uint32_t color) = does_nothing;

    void (*draw_marquee)(Picture& document) = does_nothing;
    int (*animate_marquee)() = [] { return 100; };          // in the current document; returns the ticks to sleep
    void (*choose_mask_mode)() = does_nothing;              // pops up a menu at the first cell of the window's frame
    void (*set_mask_mode)(int mode) = does_nothing;         // painting: 0 anywhere, 1 outside, 2 inside

    // For the path adjuster tool.
    void (*draw_outlines)(Picture& document) = does_nothing;
    int (*handle_at)(Point point) = [](Point) { return -1; };               // 0 to 7, anticlockwise from the top left
    void (*delete_paths)() = does_nothing;
    bool (*nudge_paths)(FixedPoint offset) = does_nothing;  // picture pixels; false: none is selected
};
extern SelectionHooks selection_hooks;

struct FloaterHooks {
    void (*show_settings)() = does_nothing;                 // of the current object, in the palettes
    void (*draw_annotations)(Picture& document) = does_nothing;

    // Gets the corners of a floater whose transform is not committed yet, clockwise, in picture
    // pixels. Returns false for all other objects.
    bool (*transformed_corners)(const Cruiser& object, std::array<FixedPoint, 4>& corners) = does_nothing;
    int (*transform_handle_at)(Point point) = [](Point) { return -1; };     // 0 to 7; -1 if none
    // 0 outside the crop frame, 1 to 8 its handles clockwise from the top left, any other number inside.
    int (*crop_part_at)(Point point) = does_nothing;
    int (*animate_crop_marquee)() = [] { return 100; };     // returns the ticks to sleep
};
extern FloaterHooks floater_hooks;

struct ShapeHooks {
    // Lays one part over the pixels of `rect`, a rectangle of the document of which every
    // step-th pixel of every step-th row is there.
    void (*draw)(const DrawnShape& shape, ShapePart part, const Rect& rect, int step, uint32_t* pixels,
                 int row_width) = does_nothing;
    // Renders the shape's fill and stroke as floaters, in document coordinates. False when there is no room.
    bool (*render)(DrawnShape& shape, Owned<Picture>& fill, Owned<Picture>& stroke) = does_nothing;
    bool (*contains)(const DrawnShape& shape, ShapePart part, FixedPoint point) = does_nothing;

    // The anchors and handles of points. They reach beyond the bounds of the shape, or of the group that holds it.
    void (*draw_outlines)(Picture& document) = does_nothing;
    void (*add_points)(Cruiser& object, Rect& area) = does_nothing;         // widens the area by them
    void (*clear_marks)(Picture& document) = does_nothing;
    bool (*keys_edit_points)(uint16_t modifiers) = does_nothing;
    void (*select_point)(int key) = does_nothing;           // the same keys as go_to_frame
    void (*nudge_points)(FixedPoint offset) = does_nothing;
    void (*delete_points)() = does_nothing;
    bool (*delete_last_point)() = does_nothing;             // of the path that is being drawn

    TypedText text;                                         // of the text tool
    void (*place_caret)() = does_nothing;                   // again, as the view may have changed
    void (*blink_caret)() = does_nothing;
    void (*end_typing)() = does_nothing;

    bool (*lasso_combines)() = does_nothing;                // it adds or cuts out without a key, so it lifts nothing
};
extern ShapeHooks shape_hooks;

struct MaterialHooks {
    // The library of floaters.
    bool (*floater_library_is_open)() = does_nothing;
    bool (*has_floater)(std::string_view name) = does_nothing;
    bool (*store_floater)(Cruiser& floater, std::string_view name) = does_nothing;        // replaces one of that name

    void (*show_lightings)() = does_nothing;                // opens the library mover for lightings
    void (*convert_color_sets)() = does_nothing;            // converts color set files of the old format
};
extern MaterialHooks material_hooks;

struct FileHooks {
    // False when the user cancelled or saving failed; the error was already shown.
    bool (*save)(Picture& document) = does_nothing;
    // Opens a file that was given at the start or dropped on the program, and reports any failure.
    void (*open)(const std::string& path) = does_nothing;
    // Opens the pictures of a run that crashed, and moves its playback to the steps after them. Returns false when
    // the playback must end.
    bool (*restore_checkpoint)(PlaybackState& playback) = [](PlaybackState&) { return true; };

    bool (*clipboard_holds_picture)() = does_nothing;
    // Takes in a picture that another program has copied, before it is needed.
    void (*check_system_clipboard)() = does_nothing;
};
extern FileHooks file_hooks;

// Movies are documents that show one of their frames.
struct MovieFrame {
    std::string movie;
    int number = 0, count = 0;
};
struct MovieHooks {
    bool (*make)(const NewDocument& wanted, int frames) = does_nothing;
    bool (*is_movie)(const Picture& document) = does_nothing;
    // The next four are called for movies only.
    MovieFrame (*frame)(const Picture& document) = does_nothing;
    bool (*store_frame)(Picture& document) = [](Picture&) { return true; };     // false after a message
    void (*reload_frame)(Picture& document) = does_nothing; // its thumbnails and neighbors, not itself
    void (*close)(Picture& document) = does_nothing;
    void (*go_to_frame)(int key) = does_nothing;            // char_home, char_end, char_page_up, char_page_down
    void (*play)() = does_nothing;

    // Tracing Paper: fills in up to four neighbors of the frame, scaled so that their sum with half
    // the canvas can't overflow, and returns how many.
    int (*frames_to_trace)(const Picture& document, const Picture* frames[4]) = does_nothing;

    // For scripts that are played on movies.
    bool (*begin_movie)() = does_nothing;                   // makes one of the current document if it is none
    bool (*next_frame)() = does_nothing;                    // false after the last frame
};
extern MovieHooks movie_hooks;

struct RulerHooks {
    void (*snap_to_guides)(Point& point) = does_nothing;    // only if guides are shown and snapping is on
    // These two are called if the document shows them.
    void (*draw_rulers)(Picture& document) = does_nothing;
    void (*draw_guides)(Picture& document, const Rect& window_rect) = does_nothing;
    // The layout grid, over the pixels of `rect`, a rectangle of the document of which every
    // step-th pixel of every step-th row is there.
    void (*draw_grid)(const Rect& rect, int step, uint32_t* pixels, int row_width) = does_nothing;
};
extern RulerHooks ruler_hooks;

struct PaletteHooks {
    // Values of the program, for the controls that are bound to the name; see shell/commands/announcements.h.
    void (*show_int)(std::string_view name, int value) = does_nothing;
    void (*show_fixed)(std::string_view name, Fixed value, bool live) = does_nothing;
    void (*show_formatted)(std::string_view name, uint32_t number) = does_nothing;
    void (*show_text)(std::string_view name, std::string_view text) = does_nothing;
    void (*show_state)(std::string_view name, bool on) = does_nothing;
    void (*redraw_controls)(std::string_view name) = does_nothing;
    void (*enable_controls)(std::string_view name, bool on) = does_nothing;

    // One control, for the command that it runs.
    void (*move_slider)(CommandControl& slider, int32_t value) = does_nothing;      // within its range; stores it
    void (*enable_control)(CommandControl& control, bool on) = does_nothing;
    void (*label_control)(CommandControl& control, std::string_view label) = does_nothing;

    void (*draw_tool_icon)(Tool tool, const Rect& rect) = does_nothing;     // into the current port
    void (*show_tool_page)(int page) = does_nothing;        // of the Controls palette
    void (*tear_off_menu_item)(MenuChoice) = does_nothing;  // makes a button that runs the item's command
    void (*make_icons)() = does_nothing;                    // makes palette icons from the current document

    // What is being typed in a palette.
    bool (*takes_keys)() = does_nothing;                    // one of its controls takes all keys but function keys
    void (*type)(Event& event) = does_nothing;
    void (*run_pending_button_command)() = does_nothing;    // commits it
    void (*blink_caret)() = does_nothing;

    void (*close_tooltip)() = does_nothing;
    bool (*tooltip_shown)() = does_nothing;
    bool (*tooltip_due)() = does_nothing;                   // the pointer rests; look again soon

    // The list of scripts, and the buttons that play them.
    void (*script_library_changed)() = does_nothing;        // another one is open, or scripts came or went
    int (*script_in_list)() = [] { return -1; };            // the script that the script list edits; -1 if none
    void (*show_playback)() = does_nothing;                 // after it began, paused or ended
    void (*click_during_playback)(Event&) = does_nothing;   // only the buttons that stop a script react
};
extern PaletteHooks palette_hooks;

// Canvora runs no plug-ins, so nobody fills these in.
struct PluginHooks {
    // Updates the plug-in floaters over `rect`, except `source`, after a change beneath them.
    void (*update_floaters)(Picture& document, const Picture* source, const Rect& rect) = does_nothing;
    // Before a redraw. What they change beyond the area is added to it.
    void (*render_floaters)(Picture& document, Rect& area) = does_nothing;

    // Shows the canvas as it would look elsewhere: changes the composed pixels.
    void (*preview_output)(uint32_t* pixels, int width, int height, int row_width) = does_nothing;
    bool (*has_output_preview)() = does_nothing;
    bool (*output_preview_chosen)() = does_nothing;
};
extern PluginHooks plugin_hooks;

}  // namespace canvora
