#include "shell/documents/document_frame.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "foundation/dialogs/size_info.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/scrolling.h"
#include "platform/base/bytes.h"
#include "platform/controls/controls.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "shell/commands/announcements.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/documents/screen_mode.h"
#include "shell/documents/tracing_paper.h"
#include "shell/documents/zoom.h"
#include "shell/preferences/preferences.h"

#include <algorithm>
#include <utility>

namespace canvora {

constexpr int strip = 15;               // at the right and at the bottom, with the line to the picture
enum CellPicture : int16_t {
    mask_off_sign = 20, mask_on_sign, mask_inverted_sign, size_sign = 26, tracing_sign, grid_sign, preview_on_sign,
    preview_off_sign = 173,
};

namespace {
struct Cells {
    Rect mask, size;                    // bottom left
    Rect tracing, grid, preview;        // top right
};
}  // namespace

static Cells cells_of(const Rect& port)
{
    const auto at_right = [&](int top) {
        return make_rect(port.top + top, port.right - 14, port.top + top + 14, port.right);
    };
    const auto at_bottom = [&](int left) {
        return make_rect(port.bottom - 14, port.left + left, port.bottom, port.left + left + 16);
    };
    return {at_bottom(1), at_bottom(18), at_right(0), at_right(15), at_right(30)};
}

// The signs above the vertical scroll bar. That of the preview is there only if something can preview.
static int height_of_signs() { return plugin_hooks.has_output_preview() ? 44 : 29; }

static Control* vertical_bar(const Window& window) { return window.controls[0]; }
static Control* horizontal_bar(const Window& window) { return window.controls[1]; }

void add_scroll_bars(Picture& document)
{
    for (int i = 0; i < 2; ++i)
        mtb_new_control(document.window, {}, {}, false, 0, 0, 0, scroll_bar_proc, nullptr);
}

void layout_document_scroll_bars(Picture& document)
{
    const Window& window = *document.window;
    const Rect port = window.port_rect;
    const int bars = in_screen_mode() ? 0 : strip;
    // The outer line of each bar lies under the outline of the window.
    move_control(vertical_bar(window), make_rect(port.top + height_of_signs(), port.right - strip, port.bottom - 14, port.right + 1));
    move_control(horizontal_bar(window), make_rect(port.bottom - strip, port.left + 34, port.bottom + 1, port.right - 14));
    PictureView& view = document.view;
    view.content = make_rect(0, 0, rect_height(port) - bars, rect_width(port) - bars);
    view.window_origin = {rect_width(view.content) * 0x8000, rect_height(view.content) * 0x8000};
    refresh_view_transform(document);
    update_document_scroll_bars(document);
}

static void set_bar(Control* bar, int start, int end, int space, int divisor)
{
    set_control_range(bar, 0, std::max(0, (space - (end - start)) / divisor));
    mtb_set_control_value(bar, start / divisor);
}

void update_document_scroll_bars(Picture& document)
{
    const PictureView& view = document.view;
    const LongRect& seen = view.visible_scroll_rect;
    const Window& window = *document.window;
    set_bar(vertical_bar(window), seen.top, seen.bottom, view.scroll_space.bottom, view.scroll_divisor);
    set_bar(horizontal_bar(window), seen.left, seen.right, view.scroll_space.right, view.scroll_divisor);
}

static void draw_cell(const Rect& cell, int16_t picture)
{
    if (const Resource* resource = mtb_get_resource_any(type_code("PICT"), picture))
        mtb_draw_picture(resource->data, cell);
}

static void draw_cells(const Picture& document, const Rect& port)
{
    const Cells cells = cells_of(port);
    const int left = port.right - strip, top = port.bottom - strip;
    fill_rect(make_rect(port.top, left + 1, port.top + height_of_signs(), port.right), look::panel);
    fill_rect(make_rect(top + 1, port.left, port.bottom, port.left + 34), look::panel);
    draw_cell(cells.mask, int16_t(mask_off_sign + int(frisket_draw_mode_value(&document))));
    draw_cell(cells.size, size_sign);
    draw_cell(cells.tracing, tracing_sign);
    draw_cell(cells.grid, grid_sign);
    if (plugin_hooks.has_output_preview())
        draw_cell(cells.preview, document.output_preview ? preview_on_sign : preview_off_sign);
    fill_rect(make_rect(top, port.left + 17, port.bottom, port.left + 18), look::edge);
    for (const int line : {14, 29})
        fill_rect(make_rect(port.top + line, left, port.top + line + 1, port.right), look::edge);
}

void draw_document_window_frame(Picture& document)
{
    Window& window = *document.window;
    const bool shown = !in_screen_mode(), active = window.highlighted;
    for (Control* bar : window.controls)
        bar->visible = shown && active;
    if (!shown)
        return;
    PortScope port(&window);
    mtb_clip_rect(window.port_rect);
    mtb_draw_grow_icon(&window);
    if (!active)
        return;
    mtb_draw_controls(&window);
    draw_cells(document, window.port_rect);
}

void show_mask_mode()
{
    static MaskMode shown = MaskMode::off;
    const MaskMode mode = frisket_draw_mode_value(current_picture);
    announce_int("Mask Mode", int(mode));
    if (std::exchange(shown, mode) != mode && current_picture && current_picture->window)
        draw_document_window_frame(*current_picture);
}

// Scrolling. A held arrow or page moves on by `step`; the thumb goes where it is left.
static int scroll_step = 0;
static int32_t scrolled_to = 0;

static void scroll_by_scroll_bar(Control* bar)
{
    Picture& document = *current_picture;
    const int moved = (bar->value - scrolled_to) * document.view.scroll_divisor;
    scrolled_to = bar->value;
    if (moved == 0)
        return;
    if (bar == vertical_bar(*document.window))
        scroll_picture_by(document, 0, moved);
    else
        scroll_picture_by(document, moved, 0);
    redraw_document_now(document);
}

static void scroll_bar_action(Control* bar, int)
{
    mtb_set_control_value(bar, bar->value + scroll_step);
    scroll_by_scroll_bar(bar);
}

static void track_scroll_bar_of_document(Control* bar, int part, Point where)
{
    constexpr int line = 8, smallest_page = 16;
    const Rect& content = current_picture->view.content;
    const int length = bar == vertical_bar(*bar->owner) ? rect_height(content) : rect_width(content);
    const int page = part == in_page_up ? std::min(-smallest_page, -length >> 1) : std::max(smallest_page, length >> 1);
    scroll_step = part == in_up_button ? -line : part == in_down_button ? line : page;
    scrolled_to = bar->value;
    mtb_track_control(bar, where, scroll_bar_action);
    scroll_by_scroll_bar(bar);
}

static void toggle_output_preview(Picture& document)
{
    document.output_preview = !document.output_preview;
    invalidate_window(document.window);
    for (const char* swatch : {"Current Color", "Background Color", "Grad Preview", "Linear Grad"})
        announce_redraw(swatch);
    update_document_title(document);
    adjust_menus();
}

static void show_size(const Picture& document)
{
    SizeInfo info;
    info.width = document.width;
    info.height = document.height;
    info.resolution = document.resolution;
    info.resolution_unit = document.resolution_unit;
    info.unit = general_prefs.size_unit;
    show_size_info_popup(document.window, info);
}

void document_frame_click(Event& event)
{
    Picture& document = *current_picture;
    const Cells cells = cells_of(document.window->port_rect);
    const auto hits = [&](const Rect& cell) { return mtb_point_in_rect(event.where, cell); };
    const bool previews = hits(cells.preview) && plugin_hooks.has_output_preview();
    if ((hits(cells.mask) || previews) && !net_editing_allowed())
        show_message(another_has_the_floor);
    else if (hits(cells.mask))
        selection_hooks.choose_mask_mode();
    else if (hits(cells.size))
        show_size(document);
    else if (hits(cells.tracing))
        run_tracing_paper();
    else if (hits(cells.grid))
        show_grid(!canvas_grid_shown);
    else if (previews)
        toggle_output_preview(document);
    else if (Control* bar = nullptr; const int part = mtb_find_control(event.where, document.window, bar))
        track_scroll_bar_of_document(bar, part, event.where);
}

}  // namespace canvora
