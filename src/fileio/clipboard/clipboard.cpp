#include "fileio/clipboard/clipboard.h"

#include "fileio/formats/import.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/document/wet_paint.h"
#include "platform/files/resources.h"
#include "platform/windows/clipboard.h"
#include "selection/floating/floating.h"

#include <utility>

namespace canvora {

Owned<Cruiser> clipboard_picture;
uint32_t clipboard_changes = 0;

constexpr int imported_name = 357;
constexpr int64_t most_imported_pixels = 16'000'000;

static int clipboard_count = -1;        // the desktop's count of changes, as last seen

void report_failed_copy(int message)
{
    if (!std::exchange(user_abort, false))
        show_message(message);
}

void copy_resolution(const Picture& source, Picture& target)
{
    target.resolution = source.resolution;
    target.resolution_unit = source.resolution_unit;
    target.width_unit = source.width_unit;
    target.height_unit = source.height_unit;
}

// The desktop's clipboard is emptied, so that an older picture of another program can't replace the copy.
static void take_clipboard_ownership()
{
    put_clipboard_text("");
    clipboard_count = clipboard_change_count;
}

static Owned<Picture> copy_pixels(Picture& document, const Rect& rect, bool plain)
{
    Owned<Picture> copy = copy_with_wet_paint(document, rect);
    if (!copy)
        return nullptr;
    copy->look.floater_mask_on = !plain;
    copy->selection.pixel_selection = document.selection.pixel_selection;
    if (!plain) {
        give_outlines(*copy, document);
        // Without a feather of the document, that of the outlines stays: the floater is seen as far as it reaches.
        if (document.selection.feather_on) {
            copy->selection.feather = document.selection.feather;
            copy->selection.feather_on = true;
        }
    }
    name_new_floater(*copy);
    return copy;
}

bool copy_selection(Picture& document)
{
    const Selection selection = query_selection(&document);
    if (!selection)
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
        report_failed_copy(not_enough_memory);
        return false;
    }
    if (Picture* image = image_of(copy.get()))
        copy_resolution(document, *image);
    take_clipboard_ownership();
    clipboard_picture = std::move(copy);
    ++clipboard_changes;
    adjust_menus();
    return true;
}

static Outcome fill_from_foreign(Picture& picture, const ClipboardPicture& foreign)
{
    begin_progress(mtb_get_indexed_string(general_strings, pasting_title));
    const uint32_t* next = foreign.pixels.data();
    const Outcome outcome = fill_rows({picture}, [&](std::span<uint32_t> row) {
        std::copy_n(std::exchange(next, next + row.size()), row.size(), row.begin());
        return read_well;
    });
    end_progress();
    return outcome;
}

bool import_system_clipboard(const ClipboardPicture& foreign)
{
    clipboard_picture.reset();
    ++clipboard_changes;
    adjust_menus();
    const int height = foreign.height, width = foreign.width;
    if (std::min(height, width) < 2 || std::max(height, width) > INT16_MAX || int64_t(height) * width > most_imported_pixels)
        return false;
    Owned<Picture> picture = new_picture(height, width);
    if (!picture || fill_from_foreign(*picture, foreign) != read_well) {
        report_failed_copy(no_room_for_clipboard);
        return false;
    }
    picture->bounds = whole_picture(*picture);
    picture->look.floater_mask_on = false;
    picture->name = mtb_get_indexed_string(general_strings, imported_name);
    clipboard_picture = std::move(picture);
    adjust_menus();
    return true;
}

void check_system_clipboard()
{
    if (std::exchange(clipboard_count, clipboard_change_count) == clipboard_change_count)
        return;
    if (ClipboardPicture foreign; get_clipboard_picture(foreign))
        import_system_clipboard(foreign);
}

}  // namespace canvora
