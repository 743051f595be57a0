/*
 * Composes the damaged part of the screen in the frame's pixels and hands it to the host. Damage
 * gathers in one region, in global units, from direct calls and from what was drawn into the ports
 * of windows and layers. A presentation empties that region and goes from front to back through
 * layers, windows and workspace; what one covers is taken out of the rest, so hidden parts are not
 * painted. The drag outline is inverted last, over the finished picture.
 */
#include "platform/windows/screen.h"

#include "platform/controls/look.h"
#include "platform/host/host.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <thread>
#include <vector>

namespace canvora {

namespace {
struct Screen {
    host::Image frame;                  // as it was at the last presentation
    Region damage;                      // global
    std::vector<ScreenLayer*> layers;   // topmost last
    Region drag_outline;
};
Screen screen;
}  // namespace

// More pieces than this cost more than showing what lies between them.
static constexpr size_t most_pieces = 24;

void damage_screen(const Rect& area)
{
    Region added;
    mtb_rect_region(added, area);
    mtb_union_region(screen.damage, added, screen.damage);
}

void damage_screen(const Region& area)
{
    mtb_union_region(screen.damage, area, screen.damage);
}

Rect screen_rect()
{
    const host::Image frame = host::frame();
    const int scale = screen_scale();
    // Rounds up, so a frame that is no multiple of the scale keeps its last pixels: 1001 at scale
    // 2 gives 501 units, and to_pixels clamps what hangs over.
    return make_rect(0, 0, (frame.height + scale - 1) / scale, (frame.width + scale - 1) / scale);
}

bool make_pixels(PixMap& map, const Rect& bounds, uint32_t rgb)
{
    const int scale = screen_scale();
    const size_t width = size_t(std::max(0, rect_width(bounds))) * scale;
    const size_t height = size_t(std::max(0, rect_height(bounds))) * scale;
    std::unique_ptr<uint8_t[]> block(new (std::nothrow) uint8_t[std::max<size_t>(4, width * height * 4)]);
    // The map is untouched up to here, so it keeps its old pixels when the memory is missing.
    if (!block)
        return false;
    std::fill_n(reinterpret_cast<uint32_t*>(block.get()), width * height, rgb);
    map.bounds = bounds;
    map.scale = scale;
    map.pixel_size = 32;
    map.row_bytes = int(width * 4);
    map.pixels = block.get();
    map.block = std::move(block);
    return true;
}

ScreenLayer::ScreenLayer(const Rect& global) : place(global)
{
    port_rect = make_rect(0, 0, rect_height(global), rect_width(global));
    origin = {global.top, global.left};
    // Without the memory `map` isn't set here; compose passes over a layer whose `map` is null.
    if (make_pixels(pixels, port_rect, look::panel))
        map = &pixels;
    screen.layers.push_back(this);
    damage_screen(place);
}

ScreenLayer::~ScreenLayer()
{
    std::erase(screen.layers, this);
    damage_screen(place);
}

// In pixels of the frame.
static host::Area to_pixels(const Rect& units, const host::Image& frame)
{
    const int scale = screen_scale();
    return {std::clamp(units.left * scale, 0, frame.width), std::clamp(units.top * scale, 0, frame.height),
            std::clamp(units.right * scale, 0, frame.width), std::clamp(units.bottom * scale, 0, frame.height)};
}

static void fill(const host::Image& frame, const Rect& part, uint32_t rgb)
{
    const host::Area area = to_pixels(part, frame);
    for (int y = area.top; y < area.bottom; ++y)
        std::fill(frame.pixels + size_t(y) * frame.row + area.left, frame.pixels + size_t(y) * frame.row + area.right, rgb);
}

// Shows the part of a map whose local (0, 0) lies at `origin`. A map that could not grow with its window for lack of
// memory doesn't hold all of it.
static void copy(const host::Image& frame, const Rect& part, const PixMap& map, Point origin)
{
    const Rect held = make_rect(map.bounds.top + origin.v, map.bounds.left + origin.h, map.bounds.bottom + origin.v,
                                map.bounds.right + origin.h);
    Rect shared;
    // A part that sticks out of the map is filled as a whole, so the copying below reads only rows
    // and columns that the map has.
    if (!map.pixels || !mtb_intersect_rect(part, held, shared) || shared != part)
        return fill(frame, part, look::line);
    const host::Area area = to_pixels(part, frame);
    if (area.left >= area.right || map.scale != screen_scale())
        return;
    // The distance into the map, in pixels: with scale 2, origin.h 100 and bounds.left 0, an
    // area.left of 240 gives 40, which is unit 20 of the map.
    const int left = area.left - (origin.h + map.bounds.left) * map.scale;
    const int top = area.top - (origin.v + map.bounds.top) * map.scale;
    const uint8_t* from = map.pixels + size_t(top) * map.row_bytes + size_t(left) * 4;
    uint32_t* to = frame.pixels + size_t(area.top) * frame.row + area.left;
    for (int y = area.top; y < area.bottom; ++y, from += map.row_bytes, to += frame.row)
        std::memcpy(to, from, size_t(area.right - area.left) * 4);
}

// Draws the parts of `rest` that lie in `place`, and takes them out of it.
template <typename Draw>
static void cover(Region& rest, const Rect& place, Draw draw)
{
    if (!mtb_rect_in_region(place, rest))
        return;
    for (const Rect& piece : rest.rects) {
        if (Rect part; mtb_intersect_rect(piece, place, part))
            draw(part);
    }
    // Taken out only after the loop, which still walks `rest.rects`. Later calls can't paint here
    // any more, so callers have to go from front to back.
    Region covered;
    mtb_rect_region(covered, place);
    mtb_difference_region(rest, covered, rest);
}

static void invert(const host::Image& frame, const Rect& part)
{
    // A second inversion restores the pixel, as 0x336699 turns to 0xCC9966 and back, so this must
    // run once over freshly composed pixels.
    const host::Area area = to_pixels(part, frame);
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x)
            frame.pixels[size_t(y) * frame.row + x] ^= 0xFFFFFF;
    }
}

static void compose_content(const host::Image& frame, const Window& window, const Rect& part)
{
    copy(frame, part, window.content, window.origin);
    // A copy, because the offset to global units must not reach the window's own mark. Where two
    // marks overlap, the pixels are inverted twice and look unmarked.
    for (Region mark : window.marks) {
        mtb_offset_region(mark, window.origin.h, window.origin.v);
        for (Rect piece : mark.rects) {
            if (mtb_intersect_rect(piece, part, piece))
                invert(frame, piece);
        }
    }
}

static void compose_window(const host::Image& frame, const Window& window, Region& rest)
{
    const Rect place = window_frame(&window);
    if (!mtb_rect_in_region(place, rest))
        return;
    // Content, title bar and bands together fill the window's frame, so nothing of `rest` is left
    // there for the windows below.
    cover(rest, content_rect(window), [&](const Rect& part) { compose_content(frame, window, part); });
    if (has_title_bar(window)) {
        const Point corner = {place.top, place.left};
        cover(rest, make_rect(place.top, place.left, window.origin.v, place.right),
              [&](const Rect& part) { copy(frame, part, window.title_bar, corner); });
    }
    const FrameBands bands = frame_bands(window);
    for (int i = 0; i < bands.count; ++i)
        cover(rest, bands.bands[i].rect, [&](const Rect& part) { fill(frame, part, bands.bands[i].rgb); });
}

// Every second unit is inverted, so the outline shows on any picture.
static void draw_outline(const host::Image& frame, const Region& part)
{
    const int scale = screen_scale();
    for (const Rect& piece : part.rects) {
        const host::Area area = to_pixels(piece, frame);
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x) {
                // Counted from the frame's corner and not from the piece, so the pattern joins up
                // when only parts of the outline are redrawn. At scale 2, pixels 0 and 1 belong to
                // one unit and change together.
                if ((x / scale + y / scale) & 1)
                    frame.pixels[size_t(y) * frame.row + x] ^= 0xFFFFFF;
            }
        }
    }
}

static void compose(const host::Image& frame, Region rest)
{
    const Region whole = rest;
    for (size_t i = screen.layers.size(); i-- > 0;) {
        const ScreenLayer& layer = *screen.layers[i];
        if (layer.map)
            cover(rest, layer.place, [&](const Rect& part) { copy(frame, part, layer.pixels, layer.origin); });
    }
    for (const Window* window : window_list()) {
        if (rest.rects.empty())
            break;
        if (window->visible)
            compose_window(frame, *window, rest);
    }
    for (const Rect& piece : rest.rects)
        fill(frame, piece, look::workspace);
    if (!screen.drag_outline.rects.empty()) {
        Region outline;
        // Clipped to the damage, because elsewhere the frame still holds the pixels inverted last
        // time; a second inversion would wipe the outline out there.
        mtb_intersect_region(screen.drag_outline, whole, outline);
        draw_outline(frame, outline);
    }
}

// What was drawn into the port joins the damage as far as it can be seen.
static void collect_damage(Port& port, const Region* visible)
{
    if (port.damage.rects.empty())
        return;
    Region drawn = std::move(port.damage);
    port.damage = {};
    mtb_offset_region(drawn, port.origin.h, port.origin.v);
    if (visible)
        mtb_intersect_region(drawn, *visible, drawn);
    damage_screen(drawn);
}

void present_screen()
{
    const host::Image frame = host::frame();
    if (!frame.pixels)
        return;
    if (frame.width != screen.frame.width || frame.height != screen.frame.height) {
        // Comes before the damage of the windows is collected, which is clipped to these regions.
        update_visible_regions();
        damage_screen(screen_rect());
    }
    screen.frame = frame;
    for (Window* window : window_list())
        collect_damage(*window, &window->visible_region);
    for (ScreenLayer* layer : screen.layers)
        collect_damage(*layer, nullptr);
    if (screen.damage.rects.empty())
        return;
    Region damage = std::move(screen.damage);
    screen.damage = {};
    Region whole;
    mtb_rect_region(whole, screen_rect());
    mtb_intersect_region(damage, whole, damage);
    compose(frame, damage);
    // Composition is done by now, so the bounding box only adds pixels that are already up to
    // date. Rect() copies the bounds, as the call writes to the region they belong to.
    if (damage.rects.size() > most_pieces)
        mtb_rect_region(damage, Rect(damage.bounds));
    std::vector<host::Area> areas;
    for (const Rect& piece : damage.rects)
        areas.push_back(to_pixels(piece, frame));
    if (!areas.empty())
        host::present(areas.data(), int(areas.size()));
}

void show_drag_outline(const Region& outline)
{
    // The pixels that have a neighbor outside.
    Region inner = outline;
    // What survives all four shifts has its four neighbors inside: a rectangle of 5 by 4 keeps 3
    // by 2, so 20 - 6 = 14 units make the outline.
    for (const Point shift : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}}) {
        Region shifted = outline;
        mtb_offset_region(shifted, shift.h, shift.v);
        mtb_intersect_region(inner, shifted, inner);
    }
    // The old outline has to be damaged before it is overwritten, or its inverted pixels would
    // stay.
    damage_screen(screen.drag_outline);
    mtb_difference_region(outline, inner, screen.drag_outline);
    damage_screen(screen.drag_outline);
}

void hide_drag_outline()
{
    damage_screen(screen.drag_outline);
    screen.drag_outline = {};
}

void show_window_mark(Window& window, WindowMark mark, const Region& area)
{
    Region& shown = window.marks[size_t(mark)];
    if (shown == area)
        return;
    // The old bounds are noted while `shown` still has them, so that the former mark disappears
    // too.
    note_damage(window, shown.bounds);
    note_damage(window, area.bounds);
    shown = area;
}

// The host has no sound: the top of the screen flashes.
void mtb_beep(int count)
{
    const Rect top = make_rect(0, 0, look::menu_bar_height, screen_rect().right);
    // A count above three is cut to three, and zero or less gives no flash; each one holds the
    // program up for at least 40 ms.
    for (int i = 0; i < std::clamp(count, 0, 3); ++i) {
        present_screen();
        const host::Image frame = host::frame();
        if (!frame.pixels)
            return;
        // Goes straight into the frame, past the damage, so the strip must be damaged afterwards
        // for the picture to come back.
        invert(frame, top);
        const host::Area area = to_pixels(top, frame);
        host::present(&area, 1);
        std::this_thread::sleep_for(std::chrono::milliseconds(40));
        damage_screen(top);
        present_screen();
    }
}

}  // namespace canvora
