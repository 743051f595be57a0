/*
 * Builds the pointer's picture and gives it to the host. Cursors come from resources through
 * stored_cursor, or from the built-in arrow. Those of one bit per pixel are turned into 32-bit
 * pixels first, color ones are used as they are, and both then pass through show, which enlarges
 * them to the screen's scale.
 */
#include "platform/windows/cursors.h"

#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"
#include "platform/host/host.h"

#include <algorithm>
#include <map>
#include <memory>
#include <vector>

namespace canvora {

constexpr int side = 16;

static const Cursor arrow = {
    {0x0000, 0x4000, 0x6000, 0x7000, 0x7800, 0x7C00, 0x7E00, 0x7F00, 0x7F80, 0x7FC0, 0x7C00, 0x6C00, 0x4C00, 0x0600,
     0x0600, 0x0000},
    {0xE000, 0xF000, 0xF800, 0xFC00, 0xFE00, 0xFF00, 0xFF80, 0xFFC0, 0xFFE0, 0xFFE0, 0xFFE0, 0xFE00, 0xFF00, 0xFF00,
     0x0F00, 0x0F00},
    {1, 1},
};

// The host passes on only what has changed, so callers may set a cursor at every step.
static void show(const uint32_t pixels[side * side], Point hot_spot)
{
    const int scale = screen_scale();
    std::vector<uint32_t> doubled(size_t(side * scale * side * scale));
    // Each pixel becomes a block of scale x scale: at scale 2, x 6 and 7 both read column 3. The
    // hot spot grows by the same factor.
    for (int y = 0; y < side * scale; ++y) {
        for (int x = 0; x < side * scale; ++x)
            doubled[size_t(y * side * scale + x)] = pixels[y / scale * side + x / scale];
    }
    host::set_cursor({doubled.data(), side * scale, side * scale, side * scale}, hot_spot.h * scale, hot_spot.v * scale);
}

void mtb_set_cursor(const Cursor* cursor)
{
    // get_cursor gives null for a missing resource; the cursor on screen then stays as it is.
    if (!cursor)
        return;
    uint32_t pixels[side * side];
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const uint16_t bit = uint16_t(0x8000 >> x);
            // The mask decides first. In the arrow's second row, data 0x4000 and mask 0xF000 make
            // x 1 black, x 0, 2 and 3 white and the rest transparent.
            pixels[y * side + x] = !(cursor->mask[y] & bit) ? 0 : cursor->data[y] & bit ? 0xFF000000 : 0xFFFFFFFF;
        }
    }
    show(pixels, cursor->hot_spot);
}

void mtb_init_cursor()
{
    mtb_set_cursor(&arrow);
}

void mtb_set_color_cursor(const ColorCursor* cursor)
{
    if (cursor)
        show(cursor->pixels, cursor->hot_spot);
}

static Point read_hot_spot(ByteReader& in)
{
    // The resource holds v before h, so the reads must keep this order. A value outside the
    // picture moves to its edge: 20 becomes 15.
    const int16_t v = read_i16(in), h = read_i16(in);
    return {std::clamp<int16_t>(v, 0, side - 1), std::clamp<int16_t>(h, 0, side - 1)};
}

static bool read_cursor(ByteReader& in, Cursor& cursor)
{
    for (uint16_t& row : cursor.data)
        row = read_u16(in);
    for (uint16_t& row : cursor.mask)
        row = read_u16(in);
    cursor.hot_spot = read_hot_spot(in);
    return !in.failed;
}

static bool read_cursor(ByteReader& in, ColorCursor& cursor)
{
    for (uint32_t& pixel : cursor.pixels)
        pixel = read_u32(in);
    cursor.hot_spot = read_hot_spot(in);
    return !in.failed;
}

// Each cursor is read once and stays for the whole run.
template <class Record>
static Record* stored_cursor(uint32_t type, int16_t id)
{
    // Each Record type has its own map, so a 'CURS' and a 'crsr' may share an id.
    static std::map<int16_t, std::unique_ptr<Record>> read;
    // A missing or incomplete resource leaves this entry null, and the next call tries again. The
    // map owns the records by pointer, so their addresses stay the same as it grows.
    std::unique_ptr<Record>& known = read[id];
    if (known)
        return known.get();
    const Resource* resource = mtb_get_resource_any(type, id);
    if (!resource)
        return nullptr;
    ByteReader in{resource->data};
    auto cursor = std::make_unique<Record>();
    if (read_cursor(in, *cursor))
        known = std::move(cursor);
    return known.get();
}

const Cursor* get_cursor(int16_t id)
{
    return stored_cursor<Cursor>(type_code("CURS"), id);
}

ColorCursor* mtb_get_color_cursor(int16_t id)
{
    return stored_cursor<ColorCursor>(type_code("crsr"), id);
}

}  // namespace canvora
