/*
 * Draws a stored picture into the current port, scaled from the picture's frame to a target
 * rectangle. mtb_draw_picture sets up a Player with its own copy of the port, then reads one code
 * after another and gives each to play_code, which passes it on by its range. What one command
 * sets, such as pen, colors, patterns, clip or frame, stays in the Player for those that follow.
 * Commands lie end to end, so each must take exactly its own bytes, even when it draws nothing;
 * otherwise the next code would be read from the wrong place.
 */
#include "platform/drawing/paint.h"
#include "platform/drawing/picture_player.h"
#include "platform/drawing/stored_pixels.h"

#include <cstring>

// Plays stored pictures: a frame and then drawing commands, one after the other, that
// repeat the calls by which the picture was once drawn. Version 1 has codes of one byte,
// version 2 of two, which begin at even offsets.

namespace canvora {

static void read_pattern(ByteReader& in, StoredPattern& out)
{
    // Also clears the color that an earlier pattern may have left.
    out = {};
    for (uint8_t& row : out.bits)
        row = read_u8(in);
}

// Patterns of their own pixels are shown by the dots stored with them.
static bool read_pixel_pattern(ByteReader& in, StoredPattern& out)
{
    const uint16_t kind = read_u16(in);
    read_pattern(in, out);
    if (kind == 2) {
        out.colored = true;
        out.rgb = read_rgb(in);
    } else if (kind == 1) {
        StoredPixels pixels;
        if (!read_pixels_header(in, false, true, pixels))
            return false;
        std::vector<uint32_t> row(size_t(rect_width(pixels.bounds)));
        for (int v = pixels.bounds.top; v < pixels.bounds.bottom; ++v) {
            // The pixels are not used, but reading them is the way to get to the next command, as
            // the length of a packed row is known only from the row itself.
            if (!read_pixel_row(in, pixels, row))
                return false;
        }
    }
    return !in.failed;
}

static void play_line(Player& p, Point from, Point to)
{
    set_pen(p, verb_frame);
    mtb_move_to(map_h(p, from.h), map_v(p, from.v));
    mtb_line_to(map_h(p, to.h), map_v(p, to.v));
    // Kept in the picture's coordinates, not the mapped ones, because codes 0x21 and 0x23 go on
    // from here.
    p.pen = to;
}

static void play_text(Player& p, Point at)
{
    const std::string text = text_from_stored(read_bytes(p.in, read_u8(p.in)));
    // The start of the text, not its end: codes 0x29 to 0x2B count from where the last text began.
    p.text = at;
    // The port's color may differ from the picture's, for instance after code 0x0F, which uses it
    // in passing.
    p.port.fore = p.fore;
    mtb_move_to(map_h(p, at.h), map_v(p, at.v));
    mtb_draw_string(text);
}

static Point moved_by(Point point, int dh, int dv)
{
    return {to_coordinate(point.v + dv), to_coordinate(point.h + dh)};
}

// Codes 0x90 to 0x9B: blocks of pixels. They are drawn in bands, so that a large one needs
// little memory and a damaged one shows what came before the damage.
static bool play_pixels(Player& p, uint16_t code)
{
    // So 0x91 is unpacked with a mask, 0x98 packed without one, and 0x9B packed, with colors in
    // its pixels and a mask.
    const bool packed = code >= 0x98, direct = code >= 0x9A, masked = code & 1;
    StoredPixels pixels;
    // For maps of single bits: 0 is the background and 1 the foreground. A color table in the data
    // replaces both.
    pixels.colors = {p.port.back, p.fore};
    if (!read_pixels_header(p.in, direct, packed, pixels))
        return false;
    const Rect from = read_rect(p.in), to = map_rect(p, read_rect(p.in));
    int mode = read_u16(p.in) & 63;     // without the bit for dithering
    if (mode > 7 && mode != 36)
        mode = 0;
    const Region saved = p.port.clip;
    if (masked) {
        Region mask;
        if (!read_region(p, mask))
            return false;
        // Narrows the clip for this block only; it is put back once the bands are drawn.
        mtb_intersect_region(saved, mask, p.port.clip);
    }
    // The header reader has refused empty bounds, so the width is not zero. A band holds about a
    // million pixels, but at least one row: at a width of 1000 that is 1048 rows.
    const int width = rect_width(pixels.bounds), rows = std::max(1, (1 << 20) / width);
    std::vector<uint32_t> band(size_t(width) * size_t(std::min(rows, rect_height(pixels.bounds))));
    PixMap map;
    map.pixels = reinterpret_cast<uint8_t*>(band.data());
    map.row_bytes = width * 4;
    map.bounds = pixels.bounds;
    bool good = !p.in.failed;
    while (good && map.bounds.top < pixels.bounds.bottom) {
        int16_t& end = map.bounds.bottom;
        for (end = map.bounds.top; good && end < std::min<int>(pixels.bounds.bottom, map.bounds.top + rows);) {
            good = read_pixel_row(p.in, pixels, std::span(band).subspan(size_t(end - map.bounds.top) * width, width));
            // Adds 1 for a good row and 0 for a failed one, so the band ends before the damage and
            // the rows above it are still drawn.
            end = int16_t(end + good);
        }
        if (p.port.map && end > map.bounds.top)
            copy_to_port(p.port, map, from, map_area(*p.port.map, to), mode);
        // The next band begins below this one and reuses the memory; `from` and `to` stay those of
        // the whole block.
        map.bounds.top = end;
    }
    p.port.clip = saved;
    return good;
}

static bool play_header(Player& p)
{
    // All 24 bytes are taken at once, so the next command is found whichever kind of header this
    // is.
    ByteReader in{read_bytes(p.in, 24)};
    if (read_i16(in) == -2) {       // measures of its own, finer than the frame's
        skip_bytes(in, 10);
        const Rect measures = read_rect(in);
        if (!mtb_empty_rect(measures))
            p.frame = measures;
    }
    return !p.in.failed;
}

// Codes that change nothing here, or that nobody uses: how many bytes follow.
static bool skip_code(Player& p, uint16_t code)
{
    // Negative values stand for lengths found elsewhere: in a word or a long that follows, or in
    // the code, whose upper byte counts words. Code 0x0200 is thus followed by 4 bytes.
    enum { word_length = -2, long_length = -4, by_code = -5 };
    static constexpr struct { uint16_t first, last; int bytes; } lengths[] = {
        {0x00, 0x00, 0}, {0x06, 0x06, 4}, {0x10, 0x10, 8}, {0x15, 0x16, 2}, {0x17, 0x1C, 0}, {0x1D, 0x1D, 6},
        {0x1E, 0x1E, 0}, {0x1F, 0x1F, 6}, {0x24, 0x27, word_length}, {0x2C, 0x2F, word_length},
        {0x92, 0x97, word_length}, {0x9C, 0x9F, word_length}, {0xA0, 0xA0, 2}, {0xA2, 0xAF, word_length},
        {0xB0, 0xCF, 0}, {0xD0, 0xFE, long_length}, {0x100, 0x7FFF, by_code}, {0x8000, 0x80FF, 0},
        {0x8100, 0xFFFF, long_length},
    };
    // The ranges also span codes that are handled before this is reached, such as 0x1A and 0x0C00.
    for (const auto& length : lengths) {
        if (code < length.first || code > length.last)
            continue;
        const size_t bytes = length.bytes == word_length ? read_u16(p.in)
                             : length.bytes == long_length ? read_u32(p.in)
                             : length.bytes == by_code     ? size_t(code >> 8) * 2
                                                           : size_t(length.bytes);
        skip_bytes(p.in, bytes);
        return !p.in.failed;
    }
    return false;
}

static bool play_state(Player& p, uint16_t code)
{
    ByteReader& in = p.in;
    switch (code) {
    case 0x01: {
        Region clip;
        if (!read_region(p, clip))
            return false;
        // Starts from the caller's clip and not the present one, so a later clip can be wider
        // again but never reaches outside the caller's.
        mtb_intersect_region(p.clip, clip, p.port.clip);
        break;
    }
    case 0x02: read_pattern(in, p.back_pattern); break;
    case 0x03: mtb_text_font(read_i16(in)); break;
    case 0x04: text_bold(read_u8(in) & 1); break;
    case 0x05: mtb_text_mode(read_u16(in) == 0 ? 0 : 1); break;
    case 0x07: {
        const Point size = read_point(in);
        mtb_pen_size(map_width(p, size.h), map_height(p, size.v));
        break;
    }
    case 0x08: {
        const int mode = read_u16(in);
        p.pen_mode = mode >= 8 && mode < 16 ? mode : pen_copy;
        break;
    }
    case 0x09: read_pattern(in, p.pen_pattern); break;
    case 0x0A: read_pattern(in, p.fill_pattern); break;
    case 0x0B: p.corners = read_point(in); break;
    case 0x0C: {
        const Point by = read_point(in);
        // Moves the frame without changing its size: with a v of 10, top 0 and bottom 100 become
        // 10 and 110.
        p.frame = make_rect(p.frame.top + by.v, p.frame.left + by.h, p.frame.bottom + by.v, p.frame.right + by.h);
        break;
    }
    case 0x0D: mtb_text_size(map_height(p, read_u16(in))); break;
    case 0x0E: mtb_fore_color(int(read_u32(in))); p.fore = p.port.fore; break;
    // The port's foreground serves to turn the number into a color; p.fore keeps the real one.
    case 0x0F: mtb_fore_color(int(read_u32(in))); p.port.back = p.port.fore; break;
    case 0x12: return read_pixel_pattern(in, p.back_pattern);
    case 0x13: return read_pixel_pattern(in, p.pen_pattern);
    case 0x14: return read_pixel_pattern(in, p.fill_pattern);
    case 0x1A: p.fore = read_rgb(in); break;
    case 0x1B: p.port.back = read_rgb(in); break;
    default: return skip_code(p, code);
    }
    return !in.failed;
}

static bool play_lines_and_text(Player& p, uint16_t code)
{
    // Steps are signed bytes, so 0xFE is -2. The offsets of text below are not signed.
    const auto step = [&] { return int8_t(read_u8(p.in)); };
    Point from = p.pen;
    switch (code) {
    case 0x20: from = read_point(p.in); [[fallthrough]];
    case 0x21: play_line(p, from, read_point(p.in)); break;
    case 0x22: from = read_point(p.in); [[fallthrough]];
    case 0x23: {
        const int dh = step(), dv = step();
        play_line(p, from, moved_by(from, dh, dv));
        break;
    }
    case 0x28: play_text(p, read_point(p.in)); break;
    case 0x29: play_text(p, moved_by(p.text, read_u8(p.in), 0)); break;
    case 0x2A: play_text(p, moved_by(p.text, 0, read_u8(p.in))); break;
    case 0x2B: {
        // Read in two steps because the order in which arguments are evaluated is not fixed, and
        // dh comes first in the data.
        const int dh = read_u8(p.in), dv = read_u8(p.in);
        play_text(p, moved_by(p.text, dh, dv));
        break;
    }
    }
    return !p.in.failed;
}

// One command. False when it is damaged.
static bool play_code(Player& p, uint16_t code)
{
    if (code == 0x11) {
        // Reading starts with codes of one byte. The bytes 00 11 02 FF that open version 2 are
        // thus a code that does nothing, this code, its version and one byte to skip; from there
        // on codes have two bytes.
        p.version_2 = read_u8(p.in) == 2;
        if (p.version_2)
            skip_bytes(p.in, 1);
        return !p.in.failed;
    }
    if ((code >= 0x20 && code <= 0x23) || (code >= 0x28 && code <= 0x2B))
        return play_lines_and_text(p, code);
    if (code >= 0x30 && code <= 0x8F)
        return play_shape(p, code);
    if (code == 0x90 || code == 0x91 || (code >= 0x98 && code <= 0x9B))
        return play_pixels(p, code);
    if (code == 0xA1) {
        skip_bytes(p.in, 2);
        skip_bytes(p.in, read_u16(p.in));
        return !p.in.failed;
    }
    if (code == 0x0C00)
        return play_header(p);
    if (code == 0x8200 || code == 0x8201)       // pixels in a film format
        p.complete = false;
    return play_state(p, code);
}

bool mtb_draw_picture(std::span<const uint8_t> picture, const Rect& r)
{
    Port& caller = *mtb_get_port();
    Player p;
    p.in.rest = picture;
    p.size = picture.size();
    // Commands change this copy, so the caller's pen, font, colors and clip stay as they were. Its
    // damage starts empty and is handed over at the end.
    p.port = caller;
    p.port.damage = {};
    p.clip = caller.clip;
    p.target = r;
    const PortScope scope(&p.port);
    skip_bytes(p.in, 2);
    p.frame = read_rect(p.in);
    if (p.in.failed || mtb_empty_rect(p.frame))
        return false;
    mtb_pen_normal();
    std::memcpy(p.pen_pattern.bits, solid_pattern, 8);
    std::memcpy(p.fill_pattern.bits, solid_pattern, 8);
    p.port.back = 0xFFFFFF;
    mtb_pen_size(map_width(p, 1), map_height(p, 1));
    mtb_text_font(0);
    mtb_text_size(map_height(p, 12));
    mtb_text_mode(1);
    text_bold(false);

    constexpr uint16_t end = 0xFF;
    uint16_t code = 0;
    bool good = true;
    while (good) {
        // Codes of two bytes begin at even offsets from the start of the picture, so a command of
        // odd length is followed by a filler byte.
        if (p.version_2 && (p.size - p.in.rest.size()) % 2 == 1)
            skip_bytes(p.in, 1);
        code = p.version_2 ? read_u16(p.in) : read_u8(p.in);
        if (p.in.failed || code == end)
            break;
        good = play_code(p, code);
    }
    // Done after damaged pictures too, since what came before the damage has been drawn.
    for (const Rect& damage : p.port.damage.rects)
        note_damage(caller, damage);
    return good && p.complete && !p.in.failed;
}

}  // namespace canvora
