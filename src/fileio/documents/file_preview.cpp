#include "fileio/documents/file_preview.h"

#include "fileio/documents/open_document.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/files/open_file.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/drawing/stored_pixels.h"
#include "platform/files/resources.h"

namespace canvora {

constexpr int size_text = 102, memory_text = 103, no_preview_text = 104, frames_text = 311;
constexpr int thumbnail_file_name = 13;     // in file_name_strings

// Scales a stored drawing to fit, with its proportions kept.
static std::unique_ptr<Pic> draw_to_fit(std::span<const uint8_t> drawing)
{
    ByteReader in{drawing};
    skip_bytes(in, 2);
    const Rect frame = read_rect(in);
    if (in.failed || mtb_empty_rect(frame))
        return nullptr;
    const int longer = std::max(rect_height(frame), rect_width(frame));
    const auto fitted = [&](int side) { return std::max(side * thumbnail_side / longer, 1); };
    std::unique_ptr<Pic> pic = new_pic(fitted(rect_height(frame)), fitted(rect_width(frame)));
    if (!pic)
        return nullptr;
    std::ranges::fill(pic->pixels, look::white);
    PixMap map;
    set_pixmap_pixels(map, pic->bounds.bottom, pic->bounds.right, pic->pixels.data());
    Port port;
    port.map = &map;
    port.port_rect = map.bounds;
    const PortScope scope(&port);
    return mtb_draw_picture(drawing, map.bounds) ? std::move(pic) : nullptr;
}

// The pictures of the thumbnail file are named after their files, in capital letters.
static std::unique_ptr<Pic> read_stored_thumbnail(const FileSpec& file)
{
    const ResFileScope scope(mtb_current_res_file());
    const FileSpec spec = {file.volume, file.folder, mtb_get_indexed_string(file_name_strings, thumbnail_file_name)};
    const ResFile thumbnails = mtb_open_res_file(file_path(spec), false);
    if (thumbnails == no_res_file)
        return nullptr;
    std::string name = file.name;
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; });
    const Resource* stored = mtb_get_named_resource(type_code("PICT"), name);
    std::unique_ptr<Pic> pic = stored && stored->file == thumbnails ? draw_to_fit(stored->data) : nullptr;
    mtb_close_res_file(thumbnails);
    return pic;
}

std::unique_ptr<Pic> read_thumbnail(const FileSpec& file)
{
    if (std::unique_ptr<Pic> stored = read_stored_thumbnail(file))
        return stored;
    const FileFormat* format = format_of_file(file);
    const std::unique_ptr<OpenFile> open = format && format->read_preview ? open_file_pb(file, false) : nullptr;
    return open ? format->read_preview(open->ref, thumbnail_side) : nullptr;
}

PictureInfo read_picture_info(const FileSpec& file)
{
    const uint32_t type = type_of_file(file);
    if (const MovieFormat* movie = movie_format_of_type(type))
        return movie->read_info(file);
    const FileFormat* format = format_of_type(type);
    const std::unique_ptr<OpenFile> open = format ? open_file_pb(file, false) : nullptr;
    const PictureInfo info = open ? format->read_info(open->ref) : PictureInfo{};
    return std::min(info.height, info.width) > 0 ? info : PictureInfo{};
}

void draw_thumbnail(Pic* thumbnail_or_null, const Rect& box)
{
    if (!thumbnail_or_null) {
        set_fore_color(look::edge);
        draw_text_lines(mtb_get_indexed_string(general_strings, no_preview_text),
                        make_rect((box.top + box.bottom - text_line_height) / 2, box.left, box.bottom, box.right),
                        TextAlign::center);
        return;
    }
    PixMap map;
    const int height = thumbnail_or_null->bounds.bottom, width = thumbnail_or_null->bounds.right;
    set_pixmap_pixels(map, height, width, thumbnail_or_null->pixels.data());
    const int top = (box.top + box.bottom - height) / 2, left = (box.left + box.right - width) / 2;
    copy_bits_to_port(map, map.bounds, make_rect(top, left, top + height, left + width));
}

void draw_file_preview(const FileSpec& file, const Rect& rect)
{
    constexpr int box_side = thumbnail_side + 2;
    const uint32_t type = type_of_file(file);
    const int type_text = type_text_of_type(type);
    if (type_text == 0)
        return;
    const int left = (rect.left + rect.right - box_side) / 2;
    const Rect box = make_rect(rect.top, left, rect.top + box_side, left + box_side);
    fill_rect(box, look::thumb);         // shows where a white picture ends
    draw_thumbnail(read_thumbnail(file).get(), box);
    set_fore_color(look::edge);
    mtb_frame_rect(box);

    const auto [height, width, frames] = read_picture_info(file);
    if (height == 0)
        return;
    const int64_t kilobytes = (int64_t(height) * width * frames + 255) / 256;
    std::string text =
        fill_format(mtb_get_indexed_string(general_strings, size_text), {std::to_string(height), std::to_string(width)}) + '\n'
        + fill_format(mtb_get_indexed_string(general_strings, memory_text), {std::to_string(kilobytes)}) + '\n'
        + mtb_get_indexed_string(general_strings, type_text);
    if (movie_format_of_type(type))
        text += '\n' + fill_format(mtb_get_indexed_string(general_strings, frames_text), {std::to_string(frames)});
    set_fore_color(look::black);
    draw_text_lines(text, make_rect(box.bottom + 6, rect.left, rect.bottom, rect.right), TextAlign::center);
}

}  // namespace canvora
