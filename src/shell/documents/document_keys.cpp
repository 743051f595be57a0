#include "shell/documents/document_keys.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "platform/windows/command_keys.h"
#include "platform/windows/events.h"
#include "script/recorder/recording.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"
#include "shell/documents/tracing_paper.h"
#include "shell/documents/zoom.h"
#include "shell/preferences/function_keys.h"
#include "shell/tools/tools.h"

#include <algorithm>

// Keys without Command, and those with Command and Shift. A text that is being typed takes
// them first; else a letter chooses a tool, and the rest works on the current document.

namespace canvora {

bool developer_keys = false, pressure_clone_offset = false;

// Text

static bool moves_through_document(char32_t character)
{
    return character == char_home || character == char_end || character == char_page_up || character == char_page_down;
}

// All that waits is typed at once: drawing a text takes longer than pressing a key.
static void type_text(const TypedText& text, Event event)
{
    constexpr uint16_t keys = event_bit(key_down) | event_bit(auto_key);
    constexpr int longest_batch = 200;
    for (int typed = 1;; ++typed) {
        const char32_t character = event_character(event);
        switch (character) {
        case char_backspace: case char_delete: text.delete_back(); break;
        case char_enter: case char_return: text.end_line(); break;
        case char_left: case char_right: case char_up: case char_down: break;
        default: text.add(character);
        }
        Event next;
        if (typed == longest_batch || !mtb_event_available(keys, next) || next.modifiers & command_key
            || moves_through_document(event_character(next)))
            return;
        mtb_get_next_event(keys, event);
    }
}

static bool text_takes(Event& event)
{
    const char32_t character = event_character(event);
    if (character == char_function)
        return false;
    if (palette_hooks.takes_keys()) {
        if (character == char_enter || character == char_return)
            palette_hooks.run_pending_button_command();
        else
            palette_hooks.type(event);
        return true;
    }
    const bool types = current_tool == text_tool && current_picture && character != char_enter &&
                       !moves_through_document(character) && shape_hooks.text.active();
    if (net_hooks.chat.active())
        type_text(net_hooks.chat, event);
    else if (types)
        type_text(shape_hooks.text, event);
    else
        return false;
    return true;
}

// Command and Shift

// Digits count by their place on the keyboard: with Shift they type something else.
static char32_t unshifted(const Event& event)
{
    constexpr uint8_t key_1 = 0x12, key_2 = 0x13;
    const uint8_t code = event_key_code(event);
    const char32_t character = event_character(event);
    if (code == key_1 || code == key_2)
        return code == key_1 ? '1' : '2';
    return character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character;
}

static void run_command_key(const Event& event)
{
    static constexpr struct { char32_t key; std::string_view command; } keys[] = {
        {'1', "Select All Floaters"}, {'2', "Deselect All Floaters"}, {'+', "Zoom In"},
        {'A', "Adjust Colors"}, {'B', "Brightness/Contrast"}, {'C', "Commit Transform"}, {'D', "Drop Floaters"},
        {'E', "Load Selection"}, {'F', "Free Transform"}, {'G', "Edit Grad"}, {'H', "Toggle Display Floater Marquee"},
        {'I', "Invert Select"}, {'J', "Join Endpoints"}, {'K', "Correct Colors"}, {'M', "Auto Mask"}, {'R', "Resize"},
        {'S', "Apply Surface Texture"}, {'T', "Add Current Color To Color Set"}, {'U', "Clear Mask"},
        {'V', "Paste Normal"}, {'W', "Create Drop Shadow"}, {'X', "Collapse Floater Group"},
        {'Y', "Toggle Use Clone Color"}, {'Z', "Auto Clone"}};
    const char32_t key = unshifted(event);
    if (key == 'B' && !leave_tracing_paper())
        return;
    const auto found = std::ranges::find(keys, key, [](const auto& row) { return row.key; });
    if (found != std::end(keys))
        run_command_by_key(found->command, event.modifiers);
    else if (key == 'L')
        material_hooks.show_lightings();
    else if (key == 'P' && current_picture && movie_hooks.is_movie(*current_picture))
        movie_hooks.play();
    else if (key == '=' && current_picture && current_picture->view.zoom_index < max_zoom_index - 1)
        set_document_zoom(current_picture->view.zoom_index + 1);
}

// Tools

static Tool tool_of_key(char32_t character)
{
    switch (character) {
    case 'a': return add_point_tool;
    case 'b': case 'v': return brush_tool;
    case 'c': return crop_tool;
    case 'd': return dropper_tool;
    case 'e': return rotate_page_tool;
    case 'f': return floater_adjuster_tool;
    case 'g': return grabber_tool;
    case 'h': return point_selection_tool;
    case 'i': return rectangle_shape_tool;
    case 'j': return oval_shape_tool;
    case 'k': return paint_bucket_tool;
    case 'l': return lasso_tool;
    case 'm': return magnifier_tool;
    case 'o': return oval_selection_tool;
    case 'p': return pen_tool;
    case 'q': case 'Q': return quick_curve_tool;
    case 'r': return rectangle_selection_tool;
    case 's': return path_adjuster_tool;
    case 't': return text_tool;
    case 'w': return magic_wand_tool;
    case 'x': return delete_point_tool;
    case 'y': return reshape_segment_tool;
    case 'z': return scissors_tool;
    default: return Tool(0);
    }
}

// As if a palette control had been moved there.
static void run_with_control(std::string_view command, CommandControl::Holds holds, int32_t value)
{
    CommandControl control;
    control.holds = holds;
    control.command = command;
    control.value = value;
    control.chosen = int16_t(value);
    run_command_by_name(command, {{}, 0, &control});
}

static void choose_tool(char32_t character)
{
    select_tool(tool_of_key(character));
    if (character == 'b' || character == 'v')
        run_with_control("Set Brush Draw Style", CommandControl::item, character == 'v');
}

static void set_opacity(int digit)
{
    const Fixed opacity = digit ? mtb_fixed_ratio(digit, 10) : fixed_one;
    if (current_tool == brush_tool)
        run_with_control("Set Brush Opacity", CommandControl::slider, opacity);
    else if (current_tool == floater_adjuster_tool)
        run_with_control("Set Floater Opacity", CommandControl::slider, opacity);
}

// The document

static void go_to_end(int key, uint16_t modifiers)
{
    if (shape_hooks.keys_edit_points(modifiers))
        shape_hooks.select_point(key);
    else if (movie_hooks.is_movie(*current_picture))
        movie_hooks.go_to_frame(key);
}

static void edit_current_object()
{
    if (current_tool == brush_tool && brush_hooks.end_line())
        return;
    if (!query_selection(current_picture).floating || !current_picture->current_cruiser)
        return;
    switch (current_picture->current_cruiser->kind) {
    case ObjectKind::image: case ObjectKind::group: run_command_by_name("Floater Attributes"); break;
    case ObjectKind::shape: run_command_by_name("Set Shape Attributes"); break;
    case ObjectKind::plugin_floater: run_command_by_name("Plugin Floater Options"); break;
    }
}

static void delete_by_key(uint16_t modifiers)
{
    const bool draws_path = current_tool == pen_tool || current_tool == quick_curve_tool;
    if (shape_hooks.keys_edit_points(modifiers)) {
        shape_hooks.delete_points();
    } else if (draws_path) {
        if (!shape_hooks.delete_last_point())
            shape_hooks.delete_points();
    } else if (current_tool == path_adjuster_tool) {
        selection_hooks.delete_paths();
    } else if (query_selection(current_picture) && clear_document_selection(*current_picture)) {
        record_command("delete");
    }
}

// A held key moves objects on within one undo step.
static void nudge_objects(FixedPoint offset, bool first)
{
    Picture& document = *current_picture;
    const int dh = (offset.x + 0x8000) >> 16, dv = (offset.y + 0x8000) >> 16;
    const UndoRecord* newest = newest_undo_record(&document);
    move_selected_objects(document, dh, dv, !first && newest && newest->name_index == move_step);
}

static void nudge(char32_t key, bool first)
{
    Picture& document = *current_picture;
    const bool objects = query_selection(&document).floating;
    const Fixed step = objects ? get_zoom_reduction(document.view) : get_view_pixel_size(document.view);
    const FixedPoint offset = {key == char_left ? -step : key == char_right ? step : 0,
                               key == char_up ? -step : key == char_down ? step : 0};
    if (tool_uses_point_editing(current_tool) && current_tool != floater_adjuster_tool)
        shape_hooks.nudge_points(offset);
    else if (objects)
        nudge_objects(offset, first);
    else
        selection_hooks.nudge_paths(offset);
}

static bool document_takes(const Event& event)
{
    const char32_t key = command_character(event);
    switch (key) {
    case char_home: case char_end: case char_page_up: case char_page_down:
        go_to_end(int(key), event.modifiers);
        return true;
    case char_enter: case char_return:
        edit_current_object();
        return true;
    case char_backspace: case char_delete:
        delete_by_key(event.modifiers);
        return true;
    case char_left: case char_right: case char_up: case char_down:
        nudge(key, event.kind == key_down);
        return true;
    case '!': case '@': case '#':
        selection_hooks.set_mask_mode(key == '!' ? 0 : key == '@' ? 1 : 2);
        return true;
    case 'D':
        brush_hooks.diffuse(*current_picture);
        return true;
    default:
        return false;
    }
}

// The rest

static void press_function_key(const Event& event)
{
    static constexpr uint8_t codes[] = {key_f1, key_f2, key_f3, key_f4,  key_f5,  key_f6,
                                        key_f7, key_f8, key_f9, key_f10, key_f11, key_f12};
    const auto found = std::ranges::find(codes, event_key_code(event));
    if (found != std::end(codes))
        run_function_key(int(found - codes) + 1, event.modifiers & shift_key);
}

// True when the key has another meaning while developer keys are on.
static bool developer_takes(char32_t character)
{
    switch (character) {
    case 'C': pressure_clone_offset = !pressure_clone_offset; return true;
    case 'I': palette_hooks.make_icons(); return true;
    case 'K': material_hooks.convert_color_sets(); return true;
    case 's': case 'w': return true;
    default: return false;
    }
}

static void press_key(const Event& event)
{
    const char32_t character = command_character(event);
    if ((developer_keys && developer_takes(character)) || (current_picture && document_takes(event)))
        return;
    if (character >= '0' && character <= '9')
        return set_opacity(int(character - '0'));
    if (tool_of_key(character))
        return choose_tool(character);
    switch (character) {
    case char_function: press_function_key(event); break;
    case char_escape: developer_keys = !developer_keys; break;
    case 'I': show_memory_info(); break;
    case 'K': run_command_by_key("Correct Colors"); break;
    case 'X': run_command_by_key("Set Transform"); break;
    case '_': record_command("delay", {5}); break;
    }
}

void document_key_down(Event& event)
{
    const char32_t character = event_character(event);
    if (!net_editing_allowed()) {
        if (character != char_function && net_hooks.chat.active())
            type_text(net_hooks.chat, event);
        else if (character != ' ')
            show_message(another_has_the_floor);
        return;
    }
    const uint16_t chord = event.modifiers & chord_keys;
    if (chord & command_key && chord & shift_key && !(chord & option_key))
        run_command_key(event);
    else if (!text_takes(event))
        press_key(event);
}

}  // namespace canvora
