#include "fileio/documents/open_document.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/pixmaps.h"
#include "picture/pixels/pic.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/files/resources.h"

namespace canvora {

constexpr int16_t texts = 1;
constexpr int size_text = 102, memory_text = 103, no_preview_text = 104;
constexpr int box_side = 122, picture_side = 120;

// In the middle of its box.
static void draw_picture(Pic& pic, const Rect& box)
{
    PixMap map;
    const int height = pic.bounds.bottom, width = pic.bounds.right;
    set_pixmap_pixels(map, height, width, pic.pixels.data());
    const int top = (box.top + box.bottom - height) / 2, left = (box.left + box.right - width) / 2;
    copy_bits_to_port(map, map.bounds, make_rect(top, left, top + height, left + width));
}

void draw_file_preview(const FileSpec& file, const Rect& rect)
{
    const FileFormat* format = format_of_file(file);
    FileRef open_file;
    if (!format || mtb_pb_open(file, false, open_file) != file_good)
        return;
    const int left = (rect.left + rect.right - box_side) / 2;
    const Rect box = make_rect(rect.top, left, rect.top + box_side, left + box_side);
    fill_rect(box, look::thumb);         // shows where a white picture ends
    if (const std::unique_ptr<Pic> pic = format->read_preview(open_file, picture_side))
        draw_picture(*pic, box);
    else
        draw_text_lines(mtb_get_indexed_string(texts, no_preview_text),
                        make_rect((box.top + box.bottom - text_line_height) / 2, box.left, box.bottom, box.right), TextAlign::center);
    set_fore_color(look::edge);
    mtb_frame_rect(box);

    int height, width;
    if (format->read_size(open_file, height, width)) {
        const int64_t kilobytes = (int64_t(height) * width * 4 + 1023) / 1024;
        const std::string text =
            fill_format(mtb_get_indexed_string(texts, size_text), {std::to_string(height), std::to_string(width)}) + '\n'
            + fill_format(mtb_get_indexed_string(texts, memory_text), {std::to_string(kilobytes)}) + '\n'
            + mtb_get_indexed_string(texts, format->type_text);
        set_fore_color(look::black);
        draw_text_lines(text, make_rect(box.bottom + 6, rect.left, rect.bottom, rect.right), TextAlign::center);
    }
    mtb_pb_close(open_file);
}

}  // namespace canvora
