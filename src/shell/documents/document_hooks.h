#pragma once
#include "foundation/basics/rects.h"
#include "platform/windows/events.h"

#include <array>
#include <cstdint>
#include <string>

// What document windows, their keys and their cursors ask of the features above them, which put
// their functions in at start-up and never call through these records. The defaults let the shell
// run alone in tests. Points are those of the current document's window unless they say otherwise.

namespace canvora {

struct Cruiser;
struct NewDocument;
struct Picture;
struct ToolActions;
struct UndoRecord;

struct FileHooks {
    // False when the user cancelled or saving failed; the error was already shown.
    bool (*save)(Picture& document) = [](Picture&) { return false; };
    // Opens a file that was given at the start or dropped on the program, and reports any failure.
    void (*open)(const std::string& path) = nullptr;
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
};
extern MovieHooks movie_hooks;

struct SelectionHooks {
    void (*draw_marquee)(Picture& document) = [](Picture&) {};
    int (*animate_marquee)() = [] { return 100; };          // in the current document; returns the ticks to sleep
    bool (*contains)(Point point) = [](Point) { return false; };
    bool (*lasso_combines)() = [] { return false; };        // it adds or cuts out without a key, so it lifts nothing
    void (*choose_mask_mode)() = [] {};                     // pops up a menu at the first cell of the window's frame
    void (*select_visible)() = [] {};
    void (*fill_selected)(Picture& document, const Rect& rect, uint32_t color) = nullptr;     // null: Delete refuses

    // For the path adjuster tool.
    int (*handle_at)(Point point) = [](Point) { return -1; };       // 0 to 7, anticlockwise from the top left
    void (*delete_paths)() = [] {};
    bool (*nudge_paths)(FixedPoint offset) = [](FixedPoint) { return false; };  // picture pixels; false: none is selected
    void (*set_mask_mode)(int mode) = [](int) {};           // painting: 0 anywhere, 1 outside, 2 inside
};
extern SelectionHooks selection_hooks;

struct FloaterHooks {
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
    bool (*keys_edit_points)(uint16_t modifiers) = [](uint16_t) { return false; };
    void (*select_point)(int key) = [](int) {};             // the same keys as go_to_frame
    void (*nudge_points)(FixedPoint offset) = [](FixedPoint) {};
    void (*delete_points)() = [] {};
    bool (*delete_last_point)() = [] { return false; };     // of the path that is being drawn
};
extern ShapeHooks shape_hooks;

struct RulerHooks {
    const ToolActions* actions = nullptr;                   // of a press in the rulers
    void (*snap_to_guides)(Point& point) = [](Point&) {};   // only if guides are shown and snapping is on
};
extern RulerHooks ruler_hooks;

struct BrushHooks {
    void (*erase_cursor_mark)() = [] {};                    // of a straight line that is being drawn
    bool (*end_line)() = [] { return false; };              // false if no straight line is being drawn
    void (*prepare_document)() = [] {};                     // turns wet paint on in a new document if the brush needs it
    void (*switch_tablet_end)(bool eraser) = [](bool) {};   // the pen was turned round; each end keeps its own brush
    void (*diffuse)(Picture& document) = [](Picture&) {};
    // Merges the wet layer into the image. Both are saved in the undo record, if there is one.
    void (*dry)(Picture& document, UndoRecord* record_or_null) = [](Picture&, UndoRecord*) {};
};
extern BrushHooks brush_hooks;

// Keys that stand for no command of a menu.
struct KeyHooks {
    void (*show_lightings)() = [] {};                       // opens the library mover for lightings
    void (*run_formula_effect)() = [] {};
    void (*make_icons)() = [] {};                           // makes palette icons from the current document
    void (*convert_color_sets)() = [] {};                   // converts color set files of the old format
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
    void (*draw_caret)() = [] {};                           // after a redraw of the document
    void (*blink_caret)() = [] {};
    void (*end)() = [] {};                                  // the text tool stops typing
};
extern TypingHooks typing_hooks;

}  // namespace canvora
