/*
 * Makes the random gestures of a user who sees the current picture, its menus and its palettes.
 * The functions that return a Gesture draw tool, points or control at once and leave the acting to
 * a closure that runs later; any_menu_command only picks a name. Drags start from points that the
 * window shows, which is_in_sight tests again when the closure runs. All draws come from one
 * shared generator, so the order of calls decides what a seed does. A dialog that opens on the way
 * is answered by answer_any_dialog from its event filter.
 */
#pragma once
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/control_clicks.h"
#include "palettes/windows/palette_window.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_redraw.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/documents/document_window.h"
#include "shell/events/event_loop.h"
#include "shell/tools/tools.h"

#include "mixed/random_lines.h"
#include "support/whole_program.h"

// What a user does at random who looks at the screen: drags with any tool, keys, commands of the menus, and controls.

namespace canvora {

// Being inline, this is one generator for every source file that includes the header. One more or
// one fewer draw anywhere shifts all later ones.
inline RandomLines lines(0);
inline int dialog_turns = 0;        // in this step

// Clicks a check box or a radio button or two, then says OK; Escape to a dialog that stays, and now and then to any.
inline void answer_any_dialog(Event& event, Dialog* dialog)
{
    modal_event_filter(event, dialog);
    // Only an idle turn makes new input, so events already waiting are dealt with first.
    if (event.kind != null_event)
        return;
    std::vector<Rect> choices;
    for (const DialogItem& item : dialog->items) {
        // An item that starts beyond the right edge of the dialog could not be hit by a click.
        if ((item.type == item_check_box || item.type == item_radio_button) && item.rect.left < rect_width(dialog->port_rect))
            choices.push_back(item.rect);
    }
    Desktop::ms += 1000;                // no double click
    // Each idle turn counts, whatever it does. Turns 1 and 2 click a choice two times in three,
    // turns up to 7 otherwise press Return nine times in ten, and from turn 8 on there is only
    // Escape, so a dialog that refuses OK is not answered with Return for ever.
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
    // The view is mapped back to picture coordinates and then cut to the picture, since the window
    // may show space around it. Under rotation a rectangle only approximates what is seen.
    Rect seen = window_rect_to_picture_rect(document.view, picture_area(document));
    mtb_intersect_rect(seen, whole_picture(document), seen);
    return seen;
}

inline bool is_in_sight(WholeProgram::At at)
{
    const Picture& document = *current_picture;
    const Point point = {int16_t(at.y), int16_t(at.x)};
    // Both tests are needed: a point of the picture may be scrolled out of the window, and a place
    // in the window may lie beside the picture.
    return mtb_point_in_rect(point, whole_picture(document)) &&
           mtb_point_in_rect(picture_to_window_point(document.view, point), picture_area(document));
}

inline WholeProgram::At point_in_sight()
{
    const Picture& document = *current_picture;
    const Rect area = picture_area(document);
    // Only a rotated view needs these tries: a place in the window is turned into a picture point
    // and kept if it is in sight. After 50 misses the rectangle below has to do.
    for (int tries = 0; document.view.rotated && tries < 50; ++tries) {
        const Point at = {int16_t(area.top + lines.below(rect_height(area))), int16_t(area.left + lines.below(rect_width(area)))};
        if (const Point point = window_point_to_picture_point(document.view, at); is_in_sight({double(point.h), double(point.v)}))
            return {double(point.h), double(point.v)};
    }
    const Rect seen = part_in_sight();
    // The limit is at least 1 because below() divides by it; an empty rectangle then gives its own
    // corner.
    return {double(seen.left + lines.below(std::max<int>(rect_width(seen), 1))),
            double(seen.top + lines.below(std::max<int>(rect_height(seen), 1)))};
}

// Keeps the description apart from the act, so that a gesture can be named before it is carried
// out, or without that.
struct Gesture {
    std::string text;
    std::function<void()> make;
};

inline Gesture any_tool_use()
{
    const Tool tool = Tool(brush_tool + lines.below(tool_count - brush_tool + 1));
    constexpr uint8_t shift = host::shift, control = host::control, alt = host::alt;
    // Four of the ten entries are 0, so two drags in five are made without modifier keys.
    constexpr uint8_t keys[] = {0, 0, 0, 0, shift, control, alt, shift | control, shift | alt, control | alt};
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
    const int pressed = lines.below(40);
    // Captured by value, because the locals are gone when the closure runs.
    return {text + "; key " + std::to_string(pressed), [=] {
        select_tool(tool);
        for (const std::vector<WholeProgram::At>& path : drags) {
            // A crop may have come between.
            if (is_in_sight(path[0]))
                WholeProgram::drag(path, modifiers);
        }
        // Types one to four letters: pressed = 6 gives 6 % 4 = 2, hence three. They are drawn only
        // now, so the text of the gesture does not show them.
        for (int i = 0; tool == text_tool && i <= pressed % 4; ++i)
            WholeProgram::key(0, U"Bi8 ç®"[lines.below(6)]);
        constexpr std::pair<uint16_t, char32_t> others[] = {
            {key_backspace, 8}, {key_left, 28}, {key_return, '\r'}, {key_escape, 27}, {key_backspace, 8}, {key_up_arrow, 30},
            {0, '!'}, {0, '@'}, {0, '#'}, {0, '4'}, {0, '0'},
            {key_home, char_home}, {key_end, char_end}, {key_page_up, char_page_up}, {key_page_down, char_page_down}};
        const int frame_keys = movie_hooks.is_movie(*current_picture) ? 4 : 0;      // the last ones, which leave the frame
        // Of the 40 values of pressed, 15 press a key, or 11 in a movie. Keys that leave the frame
        // must therefore stay last in the table, and their number must match frame_keys.
        if (pressed < int(std::size(others)) - frame_keys)
            WholeProgram::key(others[pressed].first, others[pressed].second);
    }};
}

inline bool leaves_document(std::string_view command)
{
    static constexpr std::string_view left_out[] = {
        // These leave the document, or the program as the replay finds it.
        "File", "Open", "Close", "Quit", "Clone", "Revert", "New Image", "Check Out", "Make Nozzle", "Load Nozzle", "Help",
        "About", "Prefs", "Function Keys", "Script", "Palette", "Tear Off", "Zoom", "Screen Mode",
        // These wait for the user to stop them.
        "Auto Playback", "Playback Stroke", "Record Stroke",
        // Scripts only name the items of libraries, and the replay has libraries of its own.
        "Mover", "Library", "Variant", "Look", "Make Paper", "Capture Texture", "Edit Grad", "Save Grad", "Save Weave",
        "Save Brush", "Capture Pattern", "Sort Type",
        // There are so many of these, which only lay out a palette, that they would crowd out the rest.
        "Set Rows", "Set Cols", "Color Square"};
    // Any part of the name counts, so "New Image" also rules out "Paste In New Image". A short new
    // entry may drop more commands than meant.
    return std::ranges::any_of(left_out, [&](std::string_view part) { return command.find(part) != command.npos; });
}

// Those of the menus that work on the document.
inline std::string_view any_menu_command()
{
    std::vector<std::string_view> names;
    for (const CommandEntry& entry : command_table()) {
        if ((entry.kind == CommandKind::plain || entry.kind == CommandKind::effect) && !leaves_document(entry.name))
            names.push_back(entry.name);
    }
    // Whether a command is enabled is asked only after the draw, and a refusal draws again. At
    // least one candidate must be enabled, or this never ends.
    for (;;) {
        const std::string_view name = lines.choose(names, std::identity());
        if (find_bound_menu_item(command_number(name)).menu && WholeProgram::is_enabled(name))
            return name;
    }
}

// Moves a slider, turns a check box, or chooses from a popup in any palette.
inline Gesture any_control_use()
{
    constexpr std::string_view ambiguous = "Set Brush Method";      // some methods stand in two categories
    std::vector<PaletteObject*> controls;
    for (const PaletteRecord* palette : all_palettes()) {
        std::vector<const PageContent*> pages = {palette};
        for (const auto& page : palette->states)
            pages.push_back(page.get());
        for (const PageContent* page : pages) {
            for (const auto& control : page->objects) {
                using enum ControlKind;
                // An empty popup is left out because the closure divides by its number of items.
                const bool is_set = control->kind == slider || control->kind == check_box ||
                                    (control->kind == popup && !control->menu->items.empty());
                if (is_set && !control->disabled && !control->command.empty() && control->command != ambiguous &&
                    !leaves_document(control->command))
                    controls.push_back(control.get());
            }
        }
    }
    // Controls with the same command draw equal lots, and the first of them wins.
    PaletteObject& control = *lines.choose(controls, std::mem_fn(&PaletteObject::command));
    const int way = lines.below(101);
    return {control.command + ' ' + std::to_string(way), [&control, way] {
        if (control.kind == ControlKind::slider) {
            // In 64 bits, since a wide range times 100 could overflow. From 10 to 210, way 25
            // gives 10 + 200 * 25 / 100 = 60; 0 and 100 reach the ends.
            const int64_t range = int64_t(control.slider_maximum) - control.slider_minimum;
            palette_hooks.move_slider(control, int32_t(control.slider_minimum + range * way / 100));
        } else if (control.kind == ControlKind::check_box) {
            control.on = !control.on;
            invalidate_control(control);
        } else {
            const int item = way % int(control.menu->items.size());
            // A separator or disabled item ends the gesture before the command runs.
            if (!control.menu->items[size_t(item)].enabled || control.menu->items[size_t(item)].text == "-")
                return;
            show_popup_item(control, item);
        }
        run_control_command(control, 0);
    }};
}

// A click in the list of floaters or of masks.
inline Gesture any_list_use()
{
    const std::string name = lines.below(3) ? "Floater List" : "Mask List";
    PaletteObject& list = *bound_controls(name).front();
    const int column = lines.below(6), row = lines.below(5);
    const uint8_t keys = lines.below(5) ? 0 : host::shift;
    return {name + " column " + std::to_string(column) + " row " + std::to_string(row) + (keys ? " with Shift" : ""), [=, &list] {
        // Brings up the state that holds the list before the click is aimed at it.
        switch_palette_state(*list.palette, list.state_number, true);
        const Point origin = list.palette->window->origin;
        Desktop::ms += 1000;            // no double click
        for (const host::Kind kind : {host::Kind::down, host::Kind::up}) {
            // Aims at the middle of a column 16 pixels wide: column 2 lies 8 + 32 = 40 pixels from
            // the left edge of the list.
            host::Event event = Desktop::input(kind, origin.h + list.bounds.left + 8 + 16 * column,
                                               origin.v + list.bounds.top + 7 + palette_list_row_height * row);
            event.modifiers = keys;
            host::inject(event);
        }
        WholeProgram::handle_events();
    }};
}

}  // namespace canvora
