#pragma once
#include <cstdint>
#include <span>

// The tools. The current one decides what a press in a document does and which cursor lies
// over it. A feature fills the rows of its tools at start-up; a tool whose press nobody
// filled does nothing and shows the "not now" cursor.

namespace canvora {

struct Event;
struct Picture;

enum Tool : int16_t {               // numbers of scripts and of the tools palette
    magnifier_tool = 1, grabber_tool, rotate_page_tool,
    brush_tool, dropper_tool,
    rectangle_selection_tool, oval_selection_tool,
    floater_adjuster_tool, path_adjuster_tool,
    point_selection_tool,           // of shapes; with Command it becomes shape_selection_tool
    paint_bucket_tool,
    pen_tool, quick_curve_tool, rectangle_shape_tool, oval_shape_tool, text_tool,
    lasso_tool,
    scissors_tool, add_point_tool, delete_point_tool, reshape_segment_tool,
    magic_wand_tool, crop_tool,
    shape_selection_tool,
    tool_count = shape_selection_tool
};

// Events have positions in the document's window, which is the current port.
struct ToolActions {
    // True when a drag has begun: `drag` then runs once for each pass of the event loop, and
    // `release` ends it. A press must not wait for the release by itself.
    bool (*press)(Event& event) = nullptr;
    void (*drag)(Event& event) = nullptr;
    void (*release)(Event& event) = nullptr;
    bool draws_itself = true;       // the window is not updated while it drags

    void (*set_cursor)(Event& event) = nullptr;         // null: the usual one, see document_cursor.cpp

    // The user took the tool up, or another document became current while it is the current tool.
    void (*start)(Picture* document_or_null) = nullptr;
    void (*show_options)() = nullptr;                   // a double click on its button

    // It becomes the current tool, or no longer is: current_tool is still the old one.
    void (*enter)(Picture* document_or_null) = nullptr;
    void (*leave)(Picture* document_or_null) = nullptr;
};
extern ToolActions tool_actions[tool_count + 1];        // by Tool

// Presses that belong to no tool of their own.
extern ToolActions brush_size_action;                   // brush with Command and Option
extern ToolActions clone_source_action;                 // brush with Shift
extern ToolActions clone_destination_action;            // brush with Command and Shift
extern ToolActions wand_rectangle_action;               // magic wand with Command and Shift
extern ToolActions shift_pattern_action;                // grabber with Shift on a picture that tiles
extern ToolActions ruler_action;                        // any tool, in the rulers

extern Tool current_tool;                               // changed by the functions below only
void set_current_tool(Tool tool);
void select_tool(Tool tool);            // also shows its page of the Controls palette: what users and scripts ask for
bool tool_uses_point_editing(Tool tool);        // shows the points of shapes
bool shows_object_handles(Tool tool);   // round what is selected
// With Command, point_selection_tool is shape_selection_tool for a while.
void follow_shape_selection_key(uint16_t modifiers);
int page_of_tool(Tool tool);            // of the Controls palette
void restart_tool();                    // call after another document became current
void hide_brush_cursor();               // erases the brush's mark from the document

// Tools that share a button on the tools palette. Each group remembers which one was used.
std::span<const Tool> tools_of_group(Tool member);      // empty if it has its own button
void select_sub_tool(int index);        // of the current tool's group; a bad index is ignored
int current_sub_tool();                 // what select_sub_tool needs to come back to it; 0 without a group
Tool last_sub_tool(Tool member);        // the member of its group that was used last

}  // namespace canvora
