#pragma once
#include "picture/document/picture.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/documents/document_window.h"
#include "shell/events/event_loop.h"
#include "shell/tools/tools.h"

#include "mixed/random_lines.h"
#include "support/whole_program.h"

// What a user does at random who looks at the picture: drags with any tool, keys, and commands of the menus.

namespace canvora {

inline RandomLines lines(0);
inline int dialog_turns = 0;        // in this step

// Clicks a check box or a radio button or two, then says OK; Escape to a dialog that stays, and now and then to any.
inline void answer_any_dialog(Event& event, Dialog* dialog)
{
    modal_event_filter(event, dialog);
    if (event.kind != null_event)
        return;
    std::vector<Rect> choices;
    for (const DialogItem& item : dialog->items) {
        if ((item.type == item_check_box || item.type == item_radio_button) && item.rect.left < rect_width(dialog->port_rect))
            choices.push_back(item.rect);
    }
    Desktop::ms += 1000;                // no double click
    if (++dialog_turns < 3 && !choices.empty() && lines.below(3)) {
        const Rect rect = choices[size_t(lines.below(int(choices.size())))];
        Desktop::click(dialog->origin.h + rect.left + 4, dialog->origin.v + (rect.top + rect.bottom) / 2);
    } else if (dialog_turns < 8 && lines.below(10)) {
        Desktop::key(key_return, '\r');
    } else {
        Desktop::key(key_escape, 27);
    }
}

inline Rect part_in_sight()
{
    const Picture& document = *current_picture;
    Rect seen = window_rect_to_picture_rect(document.view, picture_area(document));
    mtb_intersect_rect(seen, whole_picture(document), seen);
    return seen;
}

inline bool is_in_sight(WholeProgram::At at)
{
    const Picture& document = *current_picture;
    const Point point = {int16_t(at.y), int16_t(at.x)};
    return mtb_point_in_rect(point, whole_picture(document)) &&
           mtb_point_in_rect(picture_to_window_point(document.view, point), picture_area(document));
}

inline WholeProgram::At point_in_sight()
{
    const Picture& document = *current_picture;
    const Rect area = picture_area(document);
    for (int tries = 0; document.view.rotated && tries < 50; ++tries) {
        const Point at = {int16_t(area.top + lines.below(rect_height(area))), int16_t(area.left + lines.below(rect_width(area)))};
        if (const Point point = window_point_to_picture_point(document.view, at); is_in_sight({double(point.h), double(point.v)}))
            return {double(point.h), double(point.v)};
    }
    const Rect seen = part_in_sight();
    return {double(seen.left + lines.below(std::max<int>(rect_width(seen), 1))),
            double(seen.top + lines.below(std::max<int>(rect_height(seen), 1)))};
}

struct Gesture {
    std::string text;
    std::function<void()> make;
};

inline Gesture any_tool_use()
{
    const Tool tool = Tool(brush_tool + lines.below(tool_count - brush_tool + 1));
    const uint8_t keys[] = {0, 0, 0, 0, host::shift, host::control, host::alt};
    const uint8_t modifiers = keys[lines.below(int(std::size(keys)))];
    std::string text = "tool " + std::to_string(tool) + " with keys " + std::to_string(modifiers);
    std::vector<std::vector<WholeProgram::At>> drags(size_t(1 + lines.below(3)));
    for (std::vector<WholeProgram::At>& path : drags) {
        text += ';';
        for (int points = 1 + lines.below(4); points > 0; --points) {
            path.push_back(point_in_sight());
            text += ' ' + std::to_string(int(path.back().x)) + ',' + std::to_string(int(path.back().y));
        }
    }
    const int pressed = lines.below(10);
    return {text + "; key " + std::to_string(pressed), [=] {
        select_tool(tool);
        for (const std::vector<WholeProgram::At>& path : drags) {
            // A crop may have come between.
            if (is_in_sight(path[0]))
                WholeProgram::drag(path, modifiers);
        }
        for (int i = 0; tool == text_tool && i <= pressed % 4; ++i)
            WholeProgram::key(0, U"Bi8 ç®"[lines.below(6)]);
        constexpr std::pair<uint16_t, char32_t> others[] = {{key_backspace, 8}, {key_left, 28},
                                                            {key_return, '\r'}, {key_escape, 27}};
        if (pressed < int(std::size(others)))
            WholeProgram::key(others[pressed].first, others[pressed].second);
    }};
}

// Those of the menus that work on the document.
inline std::string_view any_menu_command()
{
    static constexpr std::string_view left_out[] = {
        // These leave the document, or the program as the replay finds it.
        "File", "Open", "Close", "Quit", "Clone", "Revert", "New Image", "Check Out", "Make Nozzle", "Load Nozzle", "Help",
        "About", "Prefs", "Function Keys", "Script", "Palette", "Tear Off", "Zoom", "Screen Mode",
        // These wait for the user to stop them.
        "Auto Playback", "Playback Stroke", "Record Stroke",
        // Scripts only name the items of libraries, and the replay has libraries of its own.
        "Mover", "Library", "Variant", "Look", "Make Paper", "Capture Texture", "Edit Grad", "Save Grad", "Save Weave",
        "Save Brush", "Capture Pattern",
        // There are so many of these, which only lay out a palette, that they would crowd out the rest.
        "Set Rows", "Set Cols", "Color Square"};
    std::vector<std::string_view> names;
    for (const CommandEntry& entry : command_table()) {
        const auto is_named = [&](std::string_view part) { return entry.name.find(part) != entry.name.npos; };
        const bool plain = entry.kind == CommandKind::plain || entry.kind == CommandKind::effect;
        if (plain && std::ranges::none_of(left_out, is_named))
            names.push_back(entry.name);
    }
    for (;;) {
        const std::string_view name = lines.choose(names, std::identity());
        if (find_bound_menu_item(command_number(name)).menu && WholeProgram::is_enabled(name))
            return name;
    }
}

}  // namespace canvora
