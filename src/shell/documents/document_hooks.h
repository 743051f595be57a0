#pragma once
#include "foundation/basics/rects.h"
#include "platform/windows/events.h"

#include <array>
#include <cstdint>
#include <string>

// What document windows, their keys and their cursors ask of features. Each feature puts its
// own functions in at start-up; a row that nobody filled answers as if nothing of the kind
// existed. Points are those of the current document's window unless they say otherwise.

namespace canvora {

struct Cruiser;
struct NewDocument;
struct Picture;
struct UndoRecord;

struct FileHooks {
    // False when the user cancelled or it failed; he knows.
    bool (*save)(Picture& document) = [](Picture&) { return false; };
    // A file that was given at the start or dropped on the program; failures are told there.
    void (*open)(const std::string& path) = nullptr;
};
extern FileHooks file_hooks;

// Movies are documents that show one of their frames.
struct MovieFrame {
    std::string movie;
    int number = 0, count = 0;
};
struct MovieHooks {
    bool (*make)(const NewDocument& wanted, int frames) = nullptr;     // null: there are no movies
    bool (*is_movie)(const Picture& document) = [](const Picture&) { return false; };
    // These are asked of movies only.
    MovieFrame (*frame)(const Picture& document) = [](const Picture&) { return MovieFrame{}; };
    void (*store_frame)(Picture& document) = [](Picture&) {};
    void (*reload_frame)(Picture& document) = [](Picture&) {};
    void (*close)(Picture& document) = [](Picture&) {};
    void (*go_to_frame)(int key) = [](int) {};              // char_home, char_end, char_page_up, char_page_down
    void (*play)() = [] {};
    bool (*busy)() = [] { return false; };                  // the program can't quit now
};
extern MovieHooks movie_hooks;

struct SelectionHooks {
    void (*draw_marquee)(Picture& document) = [](Picture&) {};
    bool (*contains)(Point point) = [](Point) { return false; };
    void (*choose_mask_mode)() = [] {};                     // a menu at the first cell of the frame
    void (*select_visible)() = [] {};
    void (*fill_selected)(Picture& document, const Rect& rect, uint32_t color) = [](Picture&, const Rect&, uint32_t) {};

    // Of the path adjuster.
    int (*handle_at)(Point point) = [](Point) { return -1; };       // 0 to 7, clockwise from the top left
    void (*delete_paths)() = [] {};
    bool (*nudge_paths)(FixedPoint offset) = [](FixedPoint) { return false; };  // picture pixels; false: none is selected
    void (*set_mask_mode)(int mode) = [](int) {};           // 0 off, 1 inside, 2 outside
};
extern SelectionHooks selection_hooks;

struct ShapeHooks {
    // Of a floater whose transform is not committed yet, clockwise, in picture pixels; false for all others.
    bool (*transformed_corners)(const Cruiser& object, std::array<FixedPoint, 4>& corners) =
        [](const Cruiser&, std::array<FixedPoint, 4>&) { return false; };
    bool (*keys_edit_points)(uint16_t modifiers) = [](uint16_t) { return false; };
    void (*select_point)(int key) = [](int) {};             // the same keys as go_to_frame
    void (*nudge_points)(FixedPoint offset) = [](FixedPoint) {};
    void (*delete_points)() = [] {};
    bool (*delete_last_point)() = [] { return false; };     // of the path that is being drawn
    int (*transform_handle_at)(Point point) = [](Point) { return -1; };     // of floaters; 0 to 7
    int (*crop_part_at)(Point point) = [](Point) { return 0; };             // see document_cursor.cpp
};
extern ShapeHooks shape_hooks;

struct RulerHooks {
    void (*click)(Event& event) = [](Event&) {};
    void (*snap_to_guides)(Point& point) = [](Point&) {};   // when they are shown and snap
    bool (*snap_to_grid)(Point& point) = [](Point&) { return false; };      // false: none is shown that snaps
};
extern RulerHooks ruler_hooks;

// What the brush tool asks before a stroke begins.
struct BrushHooks {
    bool (*is_stale)() = [] { return false; };              // its dabs were made for other settings
    void (*build)() = [] {};
    bool (*clones)() = [] { return false; };                // takes its pixels or colors from the clone source
    bool (*paints_wet)() = [] { return false; };
    bool (*lacks_nozzle)() = [] { return false; };          // it paints with one, and none is loaded
    void (*load_nozzle)() = [] {};
    void (*erase_cursor_mark)() = [] {};                    // of a straight line that is being drawn
    bool (*end_line)() = [] { return false; };              // false: none is being drawn
    void (*prepare_document)() = [] {};                     // the current one is new: wet brushes want wet paint in it
    void (*diffuse)(Picture& document) = [](Picture&) {};
    // Puts the wet layer into the image. The record, begun for turning wet paint off, keeps both; null: no undo.
    void (*dry)(Picture& document, UndoRecord* record_or_null) = [](Picture&, UndoRecord*) {};
};
extern BrushHooks brush_hooks;

// Keys that stand for no command of a menu.
struct KeyHooks {
    void (*show_lightings)() = [] {};                       // the mover of their libraries
    void (*run_formula_effect)() = [] {};
    void (*make_icons)() = [] {};                           // of palettes, from the current document
    void (*convert_color_sets)() = [] {};                   // old ones
};
extern KeyHooks key_hooks;

// Keys that go into a text: of a palette, the chat line, or the text tool.
struct TypingHooks {
    bool (*palette_waits)() = [] { return false; };         // one of its controls takes all keys but function keys
    void (*type_in_palette)(Event& event) = [](Event&) {};
    struct Text {
        bool (*active)() = [] { return false; };
        void (*add)(char32_t character) = [](char32_t) {};
        void (*delete_back)() = [] {};
        void (*end_line)() = [] {};
    };
    Text chat, text_tool;
    void (*show_caret)(bool on) = [](bool) {};              // around a redraw of the document
    void (*end)() = [] {};                                  // the text tool stops typing
};
extern TypingHooks typing_hooks;

}  // namespace canvora
