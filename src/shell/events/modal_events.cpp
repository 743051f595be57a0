/*
 * Routes the events that reach the program during a modal dialog. modal_event_filter chooses by
 * event kind; a mouse down goes through handle_click, which finds the window and part and passes
 * content clicks to click_content. That leaves the clicked object in last_click_object, which the
 * next mouse up is sent to. Handlers may change the window order and the drawing port, so the
 * filter ends by putting both back to the dialog.
 */
#include "foundation/files/program_files.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/base/time.h"
#include "platform/controls/menus.h"
#include "platform/windows/cursors.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/documents.h"
#include "shell/events/event_loop.h"
#include "shell/events/window_object.h"

// While a dialog is modal, palettes stay usable, other windows are redrawn, and the pen may
// be turned round. Everything else beeps.

namespace canvora {

bool dialog_takes_document_clicks = false;

static constexpr int16_t not_now_cursor = 154;

static void click_content(Window* window, WindowObject* object, Event& event, Dialog* dialog)
{
    if (window == dialog) {
        color_hooks.click_in_dialog(dialog, event);
        return;
    }
    if (!object || window_object_is_class(object, document_class))
        return;
    if (window_object_is_class(object, frame_stack_class)) {
        mtb_beep(1);
        return;
    }
    // The object expects local coordinates, and the conversion goes by the current port, so the
    // port is set first.
    mtb_set_port(window);
    mtb_global_to_local(event.where);
    // Set before the call, because the click may detach the object, and detach_window_object then
    // clears this pointer.
    last_click_object = object;
    object->click(object, event);
}

static void click_in_menu_bar(Event& event)
{
    mtb_init_cursor();
    const MenuChoice choice = mtb_menu_select(event.where);
    mtb_highlight_menu(0);
    // Captured choices all go through; otherwise only the program menu does, except for its item
    // 1. Without capture, an empty choice with menu 0 neither runs nor beeps.
    if (menu_choices_are_captured() || (choice.menu == program_menu && choice.item != 1))
        do_menu_command(choice, event.modifiers);
    else if (choice.menu)
        mtb_beep(1);
}

static void handle_click(Event& event, Dialog* dialog)
{
    Window* window = nullptr;
    const int part = mtb_find_window(event.where, window);
    WindowObject* object = window == dialog ? nullptr : window_object_of(window);
    // Runs for a click anywhere, even one that is refused; its counterpart after the click follows
    // content clicks alone.
    color_hooks.before_dialog_click();
    switch (part) {
    case in_menu_bar:
        click_in_menu_bar(event);
        break;
    case in_content:
        click_content(window, object, event, dialog);
        color_hooks.after_dialog_click();
        break;
    case in_drag:
        // Dragging another document would make it current, and the dialog may be about this one.
        if (object && (!is_document_window(window) || document_of(window) == current_picture))
            object->drag(object, event);
        else if (window == dialog)
            mtb_drag_window(window, event.where, screen_rect());
        else
            mtb_beep(1);
        break;
    case in_grow:
        if (object)
            object->grow(object, event);
        break;
    case in_zoom_in:
    case in_zoom_out:
        if (object && mtb_track_box(window, event.where, part))
            object->zoom(object, part == in_zoom_out);
        break;
    default:
        mtb_beep(1);
    }
}

static void handle_update(Event& event, Dialog* dialog)
{
    if (mtb_is_dialog_event(event)) {
        int item = 0;
        mtb_dialog_event(event, dialog, item);
        return;
    }
    repaint_window_object(event.window);
}

static void adjust_modal_cursor(Event& event, Dialog* dialog)
{
    Window* under = nullptr;
    const int part = mtb_find_window(event.where, under);
    // The dialog may have no window object, so below it is tested before the missing object;
    // otherwise its hook would not be asked.
    WindowObject* object = window_object_of(under);
    if (part != in_content) {
        mtb_init_cursor();
    } else if (under == dialog) {
        if (!color_hooks.adjust_dialog_cursor(dialog, event))
            mtb_init_cursor();
    } else if (!object || (dialog_takes_document_clicks && under == first_document_window())) {
        mtb_init_cursor();
    } else if (window_object_is_class(object, document_class | frame_stack_class)) {
        // Over a document or frame stack the hook is asked first, and the not-now cursor shows
        // when it declines.
        if (!color_hooks.adjust_dialog_cursor(dialog, event))
            mtb_set_cursor(get_cursor(not_now_cursor));
    } else {
        PortScope port(under);
        mtb_global_to_local(event.where);
        object->adjust_cursor(object, event);
    }
}

void modal_event_filter(Event& event, Dialog* dialog)
{
    ResFileScope resources(app_res_file);
    update_menus();
    switch (event.kind) {
    case mouse_down:
        handle_click(event, dialog);
        break;
    case mouse_up:
        if (last_click_object)
            last_click_object->mouse_up(last_click_object, event);
        break;
    case update_event:
        handle_update(event, dialog);
        break;
    case activate_event:
        if (event.window != first_document_window())
            highlight_front_document(false);
        break;
    case os_event:
        // Compares with the whole mask, so a message with only some of its bits set does not count
        // as a pen change.
        if ((event.message & pen_end_changed) == pen_end_changed)
            brush_hooks.switch_tablet_end((event.message & pen_end_eraser) == pen_end_eraser);
        [[fallthrough]];
    case null_event:
        adjust_modal_cursor(event, dialog);
        break;
    }
    // A click may have raised a palette or taken the highlight from the dialog; either sends it
    // back to the front.
    if (mtb_front_window() != dialog || !dialog->highlighted)
        mtb_select_window(dialog);
    mtb_set_port(dialog);
}

}  // namespace canvora
