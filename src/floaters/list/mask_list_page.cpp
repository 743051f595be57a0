/*
 * Draws the masks of the current picture as rows in a palette and turns clicks and scrolling there
 * into changes of that picture. mask_list_scroll works out afresh which rows are in view, and
 * drawing and clicking both start from it, so that a click finds the mask drawn under the mouse.
 * The scroll position is stored in the picture, so each document keeps its own. Changes to the
 * masks themselves go through click_mask_row and the attributes dialog. Scrolling and a change of
 * document announce a redraw under the list's binding name.
 */
#include "floaters/list/mask_list_page.h"

#include "floaters/list/mask_choice.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/palette_font.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/controls/controls.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"
#include "selection/masks/mask_list.h"
#include "shell/commands/announcements.h"
#include "shell/documents/documents.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr std::string_view binding = "Mask List";
constexpr int16_t floater_row_name = 101, image_row_name = 102;
constexpr uint32_t current_row_color = 0xB0B0FF, row_color = 0xC2B9B9, line_color = 0x808080, floater_text_color = 0x303060;
constexpr int eye_width = 17;

ListScroll mask_list_scroll()
{
    const PaletteObject* list = find_bound_list(binding);
    ListScroll scroll{0, list ? rect_height(list->bounds) / palette_list_row_height : 0, 0};
    if (current_picture) {
        scroll.rows = count_masks(*current_picture);
        // The stored row is limited on each use and not written back, since the mask count or the
        // height of the list may have changed since it was set. With 12 masks and 5 visible rows
        // the first row is at most 7; with 3 masks it is 0.
        scroll.first_row = std::clamp(current_picture->masks.scroll_row, 0, std::max(0, scroll.rows - scroll.visible_rows));
    }
    return scroll;
}

std::string row_name(const Picture& document, const Mask& mask)
{
    // The image selection takes its text from the string resources. While an object is current,
    // that object's name is filled in, so this row's text changes with the current object.
    if (mask.kind != MaskKind::image_selection)
        return mask.name;
    if (!document.current_cruiser)
        return mtb_get_indexed_string(interface_strings, image_row_name);
    return fill_format(mtb_get_indexed_string(interface_strings, floater_row_name), {document.current_cruiser->name});
}

void draw_eye(const Rect& row, bool open)
{
    const float x = row.left + 8.5f, y = (row.top + row.bottom) / 2.f;
    if (!open)
        return paint_smooth_oval(y - 0.5f, x - 6, y + 1.5f, x + 6, line_color, line_color);
    paint_smooth_oval(y - 4, x - 6.5f, y + 4, x + 6.5f, look::white, look::black);
    paint_smooth_oval(y - 2.5f, x - 2.5f, y + 2.5f, x + 2.5f, look::black, look::black);
}

void draw_mask_row(const Picture& document, const Mask& mask, const Rect& row)
{
    const bool current = &mask == get_current_mask(&document);
    set_fore_color(current ? current_row_color : row_color);
    mtb_paint_rect(row);
    draw_eye(row, is_mask_visible(document, &mask));
    text_bold(current);
    set_fore_color(mask.floater ? floater_text_color : look::black);
    mtb_move_to(row.left + eye_width + 2, row.bottom - 3);
    // The text starts 19 pixels in and may be as wide as the row less 22, which leaves 3 pixels
    // free at the right.
    mtb_draw_string(shorten_text(row_name(document, mask), rect_width(row) - eye_width - 5));
    text_bold(false);
}

void draw_mask_list(PaletteObject& list)
{
    const Rect& bounds = list.bounds;
    const ListScroll scroll = mask_list_scroll();
    set_fore_color(row_color);
    mtb_paint_rect(bounds);
    set_palette_font();
    // Without a picture scroll.rows is 0, so the loop doesn't run and current_picture isn't
    // dereferenced.
    for (int i = 0; i < std::min(scroll.visible_rows, scroll.rows - scroll.first_row); ++i) {
        const int top = bounds.top + i * palette_list_row_height, bottom = top + palette_list_row_height;
        // The row begins one pixel below its top so that it doesn't paint over the line drawn
        // under the row before it.
        draw_mask_row(*current_picture, *get_mask_at_index(*current_picture, scroll.first_row + i),
                      make_rect(top + 1, bounds.left + 1, bottom, bounds.right - 1));
        set_fore_color(line_color);
        mtb_paint_rect(make_rect(bottom, bounds.left, bottom + 1, bounds.right));
    }
    set_fore_color(look::black);
    mtb_frame_rect(bounds);
}

bool mask_list_click(PaletteObject& list, Event& event)
{
    // The last click on a mask is kept between calls. A second one makes a double click if it hits
    // the same row in time and less than 3 pixels away in each direction.
    static Event last;
    static int last_row = -1;
    const int row = mask_list_scroll().first_row + (event.where.v - list.bounds.top) / palette_list_row_height;
    Mask* mask = current_picture ? get_mask_at_index(*current_picture, row) : nullptr;
    if (!mask)
        return true;
    const bool twice = row == last_row && event.when - last.when <= mtb_get_double_click_time()
        && std::abs(event.where.h - last.where.h) < 3 && std::abs(event.where.v - last.where.v) < 3;
    // Stored only after the comparison, or each click would be compared with itself.
    last = event;
    last_row = row;
    const bool in_eye = event.where.h - list.bounds.left <= eye_width;
    // Both clicks of a pair pass through here, so the mask has been clicked as a row before its
    // dialog opens. In the eye, a second quick click is just another click.
    click_mask_row(*current_picture, *mask, in_eye);
    if (twice && !in_eye && run_mask_attributes_dialog(*current_picture, *mask))
        record_mask_attributes(*current_picture, *mask);
    return true;
}

void scroll_mask_list(Control* bar, int part)
{
    const ListScroll scroll = mask_list_scroll();
    // A page is one row less than the visible ones, but at most half the scroll range and at least
    // 2. With 20 masks and 8 visible rows, most is 12 and a page is 6.
    const int most = std::max(0, scroll.rows - scroll.visible_rows), page = std::max(2, std::min(scroll.visible_rows - 1, most / 2));
    // Other parts, such as no_part, give a step of 0, so the bar's own value becomes the first
    // row.
    const int step = part == in_up_button ? -1 : part == in_down_button ? 1 : part == in_page_up ? -page : part == in_page_down ? page : 0;
    current_picture->masks.scroll_row = std::clamp(bar->value + step, 0, most);
    announce_redraw(binding);
    // Repainted at once, because the mouse may still be held inside mtb_track_control.
    repaint_palettes();
}

bool mask_list_scroll_click(PaletteObject& bar, Event& event)
{
    Control* control = nullptr;
    // scroll_mask_list uses current_picture unchecked, so a missing picture has to be turned away
    // here.
    if (!current_picture || !mtb_find_control(event.where, bar.palette->window, control))
        return false;
    mtb_track_control(control, event.where, scroll_mask_list);
    scroll_mask_list(control, no_part);     // to where the thumb was left
    return true;
}

}  // namespace

void register_mask_list_page()
{
    static constexpr ListProcs lists[] = {{binding, draw_mask_list, mask_list_click, mask_list_scroll, mask_list_scroll_click}};
    register_lists(lists);
    object_palettes.redraw_masks = [] { announce_redraw(binding); };
    add_document_listener([](Picture*) { announce_redraw(binding); });
}

}  // namespace canvora
