#include "floaters/pages/mask_list_page.h"

#include "floaters/list/mask_choice.h"
#include "foundation/dialogs/messages.h"
#include "palettes/controls/list_rows.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"
#include "selection/masks/mask_list.h"
#include "shell/commands/announcements.h"
#include "shell/documents/documents.h"

namespace canvora {

namespace {

constexpr std::string_view binding = "Mask List";
constexpr int16_t floater_row_name = 101, image_row_name = 102;
constexpr uint32_t row_color = 0xC2B9B9, floater_text_color = 0x303060;
constexpr int eye_width = 17;

ListScroll mask_list_scroll()
{
    return current_picture ? scroll_of_list(binding, count_masks(*current_picture), current_picture->masks.scroll_row)
                           : ListScroll{};
}

std::string row_name(const Picture& document, const Mask& mask)
{
    if (mask.kind != MaskKind::image_selection)
        return mask.name;
    if (!document.current_cruiser)
        return mtb_get_indexed_string(interface_strings, image_row_name);
    return fill_format(mtb_get_indexed_string(interface_strings, floater_row_name), {document.current_cruiser->name});
}

void draw_mask_row(int index, const Rect& row)
{
    Picture& document = *current_picture;
    const Mask& mask = *get_mask_at_index(document, index);
    const bool current = &mask == get_current_mask(&document);
    set_fore_color(current ? chosen_row_color : row_color);
    mtb_paint_rect(row);
    draw_eye(row, row.left, is_mask_visible(document, &mask));
    set_fore_color(mask.floater ? floater_text_color : 0);
    draw_row_name(row, row.left + eye_width + 2, row_name(document, mask), current);
}

void draw_mask_list(PaletteObject& list) { draw_list_rows(list, mask_list_scroll(), row_color, draw_mask_row); }

bool mask_list_click(PaletteObject& list, Event& event)
{
    const int row = mask_list_scroll().first_row + (event.where.v - list.bounds.top) / palette_list_row_height;
    Mask* mask = current_picture ? get_mask_at_index(*current_picture, row) : nullptr;
    if (!mask)
        return true;
    const bool twice = is_double_click_on_row(event, row);
    const bool in_eye = event.where.h - list.bounds.left <= eye_width;
    click_mask_row(*current_picture, *mask, in_eye);
    if (twice && !in_eye && run_mask_attributes_dialog(*current_picture, *mask))
        record_mask_attributes(*current_picture, *mask);
    return true;
}

bool mask_list_scroll_click(PaletteObject& bar, Event& event)
{
    return current_picture && track_list_scroll_bar(bar, event, current_picture->masks.scroll_row);
}

}  // namespace

void register_mask_list_page()
{
    static constexpr ListProcs lists[] = {{binding, draw_mask_list, mask_list_click, mask_list_scroll, mask_list_scroll_click,
                                           [](int row) { current_picture->masks.scroll_row = row; }}};
    register_lists(lists);
    add_document_listener([](Picture*) { announce_redraw(binding); });
}

}  // namespace canvora
