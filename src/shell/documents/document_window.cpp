#include "shell/documents/document_window.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/canvas_redraw.h"
#include "picture/view/scrolling.h"
#include "platform/windows/cursors.h"
#include "platform/windows/wheel.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"
#include "shell/documents/screen_mode.h"
#include "shell/documents/zoom.h"
#include "shell/events/event_loop.h"

#include <algorithm>

namespace canvora {

constexpr int strip = 15;               // of scroll bars

void paint_outside_picture(const Picture& document)
{
    const Rect &all = document.view.content, &picture = document.view.visible_picture;
    if (mtb_empty_rect(picture)) {
        fill_rect(all, paper_color);
        return;
    }
    fill_rect(make_rect(all.top, all.left, all.bottom, picture.left), paper_color);
    fill_rect(make_rect(all.top, picture.right, all.bottom, all.right), paper_color);
    fill_rect(make_rect(all.top, picture.left, picture.top, picture.right), paper_color);
    fill_rect(make_rect(picture.bottom, picture.left, all.bottom, picture.right), paper_color);
}

// With `undrawn`, a press or a key ends the drawing of the picture early. What lies over it
// is drawn all the same: the part that is left gets it again, the rest would never have it.
static void draw_document(Picture& document, Region* undrawn)
{
    paint_outside_picture(document);
    draw_picture_rect(document, nullptr, undrawn);
    draw_update_overlays(document);
    draw_document_window_frame(document);
}

void redraw_document_now(Picture& document)
{
    PortScope port(document.window);
    mtb_begin_update(document.window);
    draw_document(document, nullptr);
    mtb_end_update(document.window);
}

static void document_window_update(WindowObject* self, Event&)
{
    Picture& document = *static_cast<DocumentWindow*>(self)->picture;
    const bool to_the_end = grabber_tracking || current_playback();
    Region undrawn;
    draw_document(document, to_the_end ? nullptr : &undrawn);
    mtb_union_region(self->window->update_region, undrawn, self->window->update_region);
}

// The toolbox tells when another window has come to the front.
static void document_window_activate(WindowObject* self, Event& event)
{
    if (event.modifiers & active_flag)
        switch_to_document(*static_cast<DocumentWindow*>(self)->picture);
}

static void document_window_close(WindowObject* self)
{
    if (!net_editing_allowed())
        show_message(another_has_the_floor);
    else if (static_cast<DocumentWindow*>(self)->picture == current_picture && close_document())
        record_close();
}

static void document_window_drag(WindowObject* self, Event& event)
{
    mtb_init_cursor();
    activate_document(*static_cast<DocumentWindow*>(self)->picture);
    mtb_drag_window(self->window, event.where, screen_rect());
}

static void resized(Picture& document)
{
    invalidate_window(document.window);
    layout_document_scroll_bars(document);
}

// The new size is rounded to whole picture pixels.
static void document_window_grow(WindowObject* self, Event& event)
{
    const Picture& document = *static_cast<DocumentWindow*>(self)->picture;
    const Rect desktop = mtb_get_desktop_region().bounds;
    mtb_init_cursor();
    const Rect limits = make_rect(32, 32, rect_height(desktop), rect_width(desktop));
    const WindowSize size = mtb_grow_window(self->window, event.where, limits);
    if (size.width == 0)
        return;
    const auto whole_pixels = [&](int length) {
        return picture_to_window_length(document.view, window_to_picture_length(document.view, length - strip)) + strip;
    };
    mtb_size_window(self->window, whole_pixels(size.width), whole_pixels(size.height), true);
    resized(*static_cast<DocumentWindow*>(self)->picture);
}

// The desktop, or less where the picture is smaller.
static Rect standard_frame(const Picture& document)
{
    const Rect frame = window_frame(document.window), content = document.window->port_rect;
    Rect area = mtb_get_desktop_region().bounds;
    mtb_inset_rect(area, 2, 2);
    area.top += rect_height(frame) - rect_height(content);
    const PictureView& view = document.view;
    const int height = view.scroll_space.bottom - 2 * view.vertical_margin + strip;
    const int width = view.scroll_space.right - 2 * view.horizontal_margin + strip;
    return make_rect(area.top, area.left, std::min(area.top + height, int(area.bottom)),
                     std::min(area.left + width, int(area.right)));
}

static void document_window_zoom(WindowObject* self, bool out)
{
    Picture& document = *static_cast<DocumentWindow*>(self)->picture;
    if (&document != current_picture)
        return;
    if (out)
        self->window->standard_frame = standard_frame(document);
    mtb_zoom_window(self->window, out ? in_zoom_out : in_zoom_in, false);
    resized(document);
    center_picture_in_window();
}

// With Command the wheel zooms about the pointer, one step for each notch.
static void turn_wheel(WindowObject* self, Event& event)
{
    Picture& document = *static_cast<DocumentWindow*>(self)->picture;
    constexpr int step = 48;
    if (document_tool_is_tracking())
        return;
    if (event.modifiers & command_key && &document == current_picture) {
        static int turned = 0;
        const int steps = whole_notches(turned, event.wheel_v);
        Point pointer = event.where;
        PortScope port(self->window);
        mtb_global_to_local(pointer);
        if (steps != 0)
            zoom_about_point(document.view.zoom_index + steps, pointer);
        return;
    }
    const bool sideways = event.modifiers & shift_key && event.wheel_h == 0;
    const int h = sideways ? event.wheel_v : event.wheel_h, v = sideways ? 0 : event.wheel_v;
    scroll_picture_by(document, -h * step / wheel_notch, -v * step / wheel_notch);
    update_document_scroll_bars(document);
    redraw_document_now(document);
}

void init_document_window(DocumentWindow& object)
{
    init_window_object(&object, document_class);
    object.idle = document_window_idle;
    object.update = document_window_update;
    object.activate = document_window_activate;
    object.click = document_window_click;
    object.mouse_up = document_window_mouse_up;
    object.wheel = turn_wheel;
    object.adjust_cursor = document_window_cursor;
    object.mouse_region = document_window_mouse_region;
    object.close = document_window_close;
    object.drag = document_window_drag;
    object.grow = document_window_grow;
    object.zoom = document_window_zoom;
}

}  // namespace canvora
