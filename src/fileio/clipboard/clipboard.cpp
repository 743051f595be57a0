#include "fileio/clipboard/clipboard.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "platform/windows/clipboard.h"
#include "selection/floating/floating.h"

#include <utility>

namespace canvora {

Owned<Cruiser> clipboard_picture;

constexpr int imported_name = 357;
constexpr int64_t most_imported_pixels = 16'000'000;

bool copy_picture_rect(const Picture& source, Point corner, Picture& target)
{
    std::vector<uint32_t> row(size_t(target.width));
    for (int y = 0; y < target.height; ++y) {
        read_tiled_row(source.image, corner.v + y, corner.h, row);
        if (!write_tiled_row(target.image, y, 0, row))
            return false;
    }
    return true;
}

void copy_resolution(const Picture& source, Picture& target)
{
    target.resolution = source.resolution;
    target.resolution_unit = source.resolution_unit;
    target.width_unit = source.width_unit;
    target.height_unit = source.height_unit;
}

static Owned<Picture> copy_pixels(Picture& document, const Rect& rect, bool plain)
{
    Owned<Picture> copy = new_picture(rect_height(rect), rect_width(rect));
    if (!copy || !copy_picture_rect(document, {rect.top, rect.left}, *copy))
        return nullptr;
    copy->bounds = rect;
    copy->look.floater_mask_on = !plain;
    if (!plain)
        give_outlines(*copy, document);
    copy_resolution(document, *copy);
    name_new_floater(*copy);
    return copy;
}

bool copy_selection(Picture& document)
{
    const Selection selection = query_selection(&document);
    if (!selection || (selection.floating && !document.current_cruiser))
        return false;
    Owned<Cruiser> copy;
    if (selection.floating) {
        copy = duplicate_cruiser(*document.current_cruiser);
    } else {
        Rect rect = selection.unmasked ? document.selection.target_rect : outline_float_rect(document);
        if (!mtb_intersect_rect(rect, whole_picture(document), rect))
            return false;
        set_target_rect(document, rect);
        copy = copy_pixels(document, rect, selection.unmasked);
    }
    if (!copy) {
        if (!std::exchange(user_abort, false))
            show_message(not_enough_memory);
        return false;
    }
    put_clipboard_text("");         // an older picture of another program must not replace the copy
    clipboard_picture = std::move(copy);
    adjust_menus();
    return true;
}

bool import_clipboard_picture(const ClipboardPicture& foreign)
{
    clipboard_picture.reset();
    adjust_menus();
    const int height = foreign.height, width = foreign.width;
    if (std::min(height, width) < 2 || std::max(height, width) > INT16_MAX || int64_t(height) * width > most_imported_pixels)
        return false;
    Owned<Picture> picture = new_picture(height, width);
    bool complete = picture != nullptr;
    for (int y = 0; complete && y < height; ++y)
        complete = write_tiled_row(picture->image, y, 0, std::span(foreign.pixels).subspan(size_t(y) * width, size_t(width)));
    if (!complete) {
        show_message(not_enough_memory);
        return false;
    }
    picture->bounds = whole_picture(*picture);
    picture->look.floater_mask_on = false;
    picture->name = mtb_get_indexed_string(general_strings, imported_name);
    clipboard_picture = std::move(picture);
    return true;
}

void check_system_clipboard()
{
    static int seen_count = -1;
    if (std::exchange(seen_count, clipboard_change_count) == clipboard_change_count)
        return;
    if (ClipboardPicture foreign; get_clipboard_picture(foreign))
        import_clipboard_picture(foreign);
}

}  // namespace canvora
