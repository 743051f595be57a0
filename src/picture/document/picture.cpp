#include "picture/document/picture.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/units.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"

#include <algorithm>
#include <utility>

namespace canvora {

ListLink picture_list;
Picture* current_picture = nullptr;
Picture* clone_source_picture = nullptr;

constexpr int filling_title = 47;       // in general_strings
constexpr int canvas_mask_name = 22;                            // in interface_strings

Picture::Picture() : Group(ObjectKind::image) {}

Picture::~Picture()
{
    for (Picture** user : {&current_picture, &clone_source_picture}) {
        if (*user == this)
            *user = nullptr;
    }
}

Owned<Picture> new_picture(int height, int width)
{
    if (std::min(height, width) < 0 || std::max(height, width) > longest_picture_side)
        return nullptr;
    Owned<Picture> picture(new Picture);
    picture->height = height;
    picture->width = width;
    if (height > 0 && width > 0 && !new_tiled_buffer(picture->image, width, height))
        return nullptr;
    return picture;
}

static void add_image_selection(Picture& document)
{
    const std::string name = mtb_get_indexed_string(interface_strings, canvas_mask_name);
    set_current_mask(document, &add_mask_record(document, document, MaskKind::image_selection, name, nullptr));
}

Owned<Picture> new_document_picture(int height, int width, const FileSpec& file)
{
    finish_undo_step();
    Owned<Picture> picture = new_picture(height, width);
    if (!picture || !picture->image.table)
        return nullptr;
    picture->file.spec = file;
    picture->name = cut_text(file.name, max_object_name);
    picture->view.zoom_index = 0;
    picture->view.scroll_origin = {width * 0x8000, height * 0x8000};
    picture->width_unit = picture->height_unit = default_size_unit;
    add_image_selection(*picture);
    return picture;
}

static void drop_objects(Picture& picture)
{
    picture.annotations.clear();
    picture.current_cruiser = nullptr;
    while (!list_is_empty(picture.objects)) {
        auto* object = static_cast<Cruiser*>(picture.objects.next);
        list_unlink(*object);
        dispose_cruiser(object);
    }
    picture.selection = {};
    picture.masks = {};
    picture.look = {};
    add_image_selection(picture);
    load_object_settings();
}

bool resize_current_picture(int height, int width, bool drop)
{
    Picture& picture = *current_picture;
    const bool resized = height != picture.height || width != picture.width;
    const bool wet = picture.wet.plane.table != nullptr;
    if (resized) {
        finish_undo_step();
        TiledBuffer image, wet_plane;
        if (!new_tiled_buffer(image, width, height) ||
            (wet && !new_tiled_buffer(wet_plane, width, height))) {
            show_message(no_memory_for_picture);
            return false;
        }
        picture.image = std::move(image);
        picture.wet.plane = std::move(wet_plane);
        free_tiled_buffer(picture.work_plane);
        picture.height = height;
        picture.width = width;
    }
    clear_tiled_buffer(picture.wet.plane);
    picture.wet.holds_paint = false;
    picture.history = {};
    if (drop || resized)
        drop_objects(picture);
    if (resized && picture.window)
        refresh_view_transform(picture);
    adjust_menus();
    return true;
}

static void fill_part(TiledBuffer& image, int column, int row, const Rect& part, uint32_t color, bool whole_pixels)
{
    const int left = part.left - column * tile_side, top = part.top - row * tile_side;
    const int width = rect_width(part), height = rect_height(part);
    const bool whole_tile = whole_pixels && width == tile_side && height == tile_side;
    Tile* tile = whole_tile ? load_tile_to_fill(image, column, row) : load_tile_to_change(image, column, row);
    if (!tile)
        return;
    for (int y = top; y < top + height; ++y) {
        uint32_t* pixels = tile->pixels + y * tile_side + left;
        if (whole_pixels) {
            std::fill_n(pixels, width, color);
        } else {
            for (int x = 0; x < width; ++x)
                pixels[x] = (pixels[x] & 0xFF000000) | (color & 0x00FFFFFF);
        }
    }
}

void fill_picture_rect(Picture& picture, const Rect& rect, uint32_t color, bool whole_pixels, bool show_progress)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    if (show_progress)
        begin_progress(mtb_get_indexed_string(general_strings, filling_title));
    visit_tiles(rect, [&](int column, int row, const Rect& part) {
        fill_part(picture.image, column, row, part, color, whole_pixels);
        if (show_progress)
            update_progress((part.top - rect.top) * 0x10000 / rect_height(rect));
    });
    if (show_progress)
        end_progress();
}

void fill_all_tiles(Picture& picture, uint32_t value)
{
    for (int row = 0; row < picture.image.rows; ++row) {
        for (int column = 0; column < picture.image.columns; ++column) {
            if (Tile* tile = load_tile_to_fill(picture.image, column, row))
                std::fill_n(tile->pixels, tile_pixels, value);
        }
    }
}

}  // namespace canvora
