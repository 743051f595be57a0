#include "shell/tools/tools.h"

#include "foundation/dialogs/adjust_menus.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/windows/events.h"
#include "script/recorder/recording.h"
#include "shell/commands/announcements.h"

#include <algorithm>

namespace canvora {

ToolActions tool_actions[tool_count + 1];
ToolActions brush_size_action, clone_source_action, clone_destination_action, wand_rectangle_action,
    shift_pattern_action, ruler_action;
Tool current_tool = brush_tool;

static constexpr Tool selection_group[] = {rectangle_selection_tool, oval_selection_tool};
static constexpr Tool adjuster_group[] = {floater_adjuster_tool, path_adjuster_tool};
static constexpr Tool shape_selection_group[] = {point_selection_tool, shape_selection_tool};
static constexpr Tool pen_group[] = {pen_tool, quick_curve_tool};
static constexpr Tool shape_group[] = {rectangle_shape_tool, oval_shape_tool};
static constexpr Tool point_group[] = {scissors_tool, add_point_tool, delete_point_tool, reshape_segment_tool};

namespace {
struct ToolGroup {
    std::span<const Tool> members;
    int last_used = 0;
};
}  // namespace

static ToolGroup groups[] = {{selection_group}, {adjuster_group}, {shape_selection_group},
                             {pen_group}, {shape_group}, {point_group}};

static ToolGroup* group_with(Tool tool)
{
    for (ToolGroup& group : groups) {
        if (std::ranges::find(group.members, tool) != group.members.end())
            return &group;
    }
    return nullptr;
}

std::span<const Tool> tools_of_group(Tool member)
{
    const ToolGroup* group = group_with(member);
    return group ? group->members : std::span<const Tool>{};
}

bool tool_uses_point_editing(Tool tool)
{
    switch (tool) {
    case floater_adjuster_tool: case point_selection_tool: case shape_selection_tool: case pen_tool:
    case quick_curve_tool: case scissors_tool: case add_point_tool: case delete_point_tool: case reshape_segment_tool:
        return true;
    default:
        return false;
    }
}

static bool shows_shape_outlines(Tool tool) { return tool_uses_point_editing(tool) || tool == text_tool; }
bool shows_object_handles(Tool tool) { return !shows_shape_outlines(tool) || tool == floater_adjuster_tool; }

static void redraw_selected_objects()
{
    for_each_selected_object([](Cruiser& object) { redraw_floater(*current_picture, object); });
}

// Their outlines appear or vanish.
static void redraw_all_shapes(Picture& document)
{
    for_each_cruiser_and_group_in(document, [&](Cruiser& object) {
        if (object.kind == ObjectKind::shape || (group_of(&object) && object.selected))
            redraw_floater(document, object);
    });
}

static void redraw_for_tool(Tool before, Tool now)
{
    Picture& document = *current_picture;
    if (shows_object_handles(before) != shows_object_handles(now) && query_selection(&document).floating)
        redraw_selected_objects();
    // The text tool shows no points, and the adjuster only those of selected shapes.
    const auto points_shown = [](Tool tool) { return tool == floater_adjuster_tool ? 1 : tool_uses_point_editing(tool) ? 2 : 0; };
    if (points_shown(before) != points_shown(now) || shows_shape_outlines(before) != shows_shape_outlines(now))
        redraw_all_shapes(document);
    if (!shows_shape_outlines(before) && shows_shape_outlines(now) && now != floater_adjuster_tool && document.current_cruiser) {
        deselect_all_floaters(document);
        record_command("deselect");         // else a replay that lacks the floater would paint on in its place
    }
}

void set_current_tool(Tool tool)
{
    if (tool < magnifier_tool || tool > tool_count)
        return;
    if (tool != current_tool) {
        if (tool_actions[current_tool].leave)
            tool_actions[current_tool].leave(current_picture);
        if (tool_actions[tool].enter)
            tool_actions[tool].enter(current_picture);
        if (current_picture)
            redraw_for_tool(current_tool, tool);
        if (tool == brush_tool)
            brush_hooks.prepare_document();
        record_command("new_tool", {tool});
        current_tool = tool;
    }
    announce_int("Current Tool", tool == shape_selection_tool ? point_selection_tool - 1 : tool - 1);
    adjust_menus();
}

void follow_shape_selection_key(uint16_t modifiers)
{
    const Tool wanted = modifiers & command_key ? shape_selection_tool : point_selection_tool;
    if (wanted != current_tool && (current_tool == point_selection_tool || current_tool == shape_selection_tool))
        set_current_tool(wanted);
}

void restart_tool()
{
    if (tool_actions[current_tool].start)
        tool_actions[current_tool].start(current_picture);
}

int page_of_tool(Tool tool)
{
    static constexpr int8_t pages[tool_count + 1] = {0, 1, 2,  3,  4,  5,  6,  6,  7,  18, 10, 8, 9,
                                                     9, 11, 11, 12, 13, 14, 14, 14, 14, 16, 17, 10};
    return pages[tool];
}

void select_tool(Tool tool)
{
    if (tool < magnifier_tool || tool > tool_count)
        return;
    palette_hooks.show_tool_page(page_of_tool(tool));
    set_current_tool(tool);
    restart_tool();
}

void select_sub_tool(int index)
{
    ToolGroup* group = group_with(current_tool);
    if (!group || index < 0 || index >= int(group->members.size()) || group->members[size_t(index)] == current_tool)
        return;
    select_tool(group->members[size_t(index)]);
    group->last_used = index;
    if (group->members.front() == floater_adjuster_tool)
        redraw_selected_objects();
}

int current_sub_tool()
{
    const ToolGroup* group = group_with(current_tool);
    return group ? group->last_used : 0;
}

Tool last_sub_tool(Tool member)
{
    const ToolGroup* group = group_with(member);
    return group ? group->members[size_t(group->last_used)] : member;
}

void hide_brush_cursor()
{
    if (current_tool == brush_tool)
        brush_hooks.erase_cursor_mark();
}

}  // namespace canvora
