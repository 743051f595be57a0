#include "platform/base/bytes.h"
#include "platform/drawing/paint.h"

#include <cmath>

namespace canvora {

void mtb_text_font(int font)
{
    mtb_get_port()->font = int16_t(font);
}

void mtb_text_size(int size)
{
    mtb_get_port()->font_size = int16_t(size);
}

void mtb_text_mode(int mode)
{
    mtb_get_port()->text_mode = int16_t(mode);
}

void text_bold(bool on)
{
    mtb_get_port()->bold = on;
}

// The faces of the interface. A size other than the font's own is scaled from it.
static const struct Face {
    int16_t font, size;
    const char* family;
    int pixels, weight, bold_weight;
} faces[] = {
    {0, 12, "Inter", 13, 400, 500},         // bold: window titles
    {3, 9, "Inter", 11, 500, 600},          // bold: palette titles
    {4, 9, "Noto Mono", 10, 400, 700},
    {21, 9, "Inter", 11, 600, 700},
};

static host::Font font_of(const Port& port, int scale)
{
    const Face* face = &faces[0];
    for (const Face& f : faces) {
        if (f.font == port.font)
            face = &f;
    }
    const int size = port.font_size > 0 ? port.font_size : face->size;
    const int pixels = std::max(1, (size * face->pixels + face->size / 2) / face->size);
    return {face->family, port.bold ? face->bold_weight : face->weight, pixels * scale, false};
}

// Finer pixels give slightly other widths, and what is laid out before its window exists would
// not fit into it. So all scales share the widths of the plain one.
int mtb_string_width(std::string_view text)
{
    return text.empty() ? 0 : int(std::ceil(host::text_width(font_of(*mtb_get_port(), 1), text)));
}

int mtb_char_width(char32_t character)
{
    std::string text;
    append_utf8(text, character);
    return mtb_string_width(text);
}

// Gray maps get their text by way of a copy in color.
static void draw_on_gray(PixMap& map, const Area& part, const host::Font& font, int x, int y, std::string_view text,
                         uint32_t rgb)
{
    const int width = part.right - part.left, height = part.bottom - part.top;
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    PixMap copy;
    copy.pixels = reinterpret_cast<uint8_t*>(pixels.data());
    copy.row_bytes = width * 4;
    copy.bounds = make_rect(0, 0, height, width);
    PixMap gray;
    gray.pixels = map.pixels + ptrdiff_t(part.top) * map.row_bytes + part.left;
    gray.row_bytes = map.row_bytes;
    gray.bounds = copy.bounds;
    gray.pixel_size = 8;
    mtb_copy_bits(gray, copy, copy.bounds, copy.bounds, 0, nullptr);
    host::draw_text({pixels.data(), width, height, width}, {0, 0, width, height}, font, x - part.left, y - part.top, text,
                    rgb);
    mtb_copy_bits(copy, gray, copy.bounds, copy.bounds, 0, nullptr);
}

void mtb_draw_string(std::string_view text)
{
    Port& port = *mtb_get_port();
    const int width = mtb_string_width(text);
    const Point pen = port.pen;
    port.pen.h = to_coordinate(pen.h + width);
    if (!port.map || text.empty())
        return;
    PixMap& map = *port.map;
    const host::Font font = font_of(port, map.scale);
    // Glyphs may reach a little over their line and their width.
    const int above = (font.pixels * 5 / 4) / map.scale + 1, below = (font.pixels / 2) / map.scale + 1;
    if (port.text_mode == 0)
        fill_rect(make_rect(pen.v - above, pen.h, pen.v + below, pen.h + width), port.back);
    const int x = (pen.h - map.bounds.left) * map.scale, y = (pen.v - map.bounds.top) * map.scale;
    const Area area = map_area(map, make_rect(pen.v - above, pen.h - below, pen.v + below, pen.h + width + below));
    for (const Area& part : visible_parts(port, area)) {
        if (map.pixel_size == 8) {
            draw_on_gray(map, part, font, x, y, text, port.fore);
        } else {
            const Area size = map_area(map, map.bounds);
            const host::Image image = {reinterpret_cast<uint32_t*>(map.pixels), size.right, size.bottom, map.row_bytes / 4};
            host::draw_text(image, part, font, x, y, text, port.fore);
        }
        note_map_damage(port, part);
    }
}

}  // namespace canvora
