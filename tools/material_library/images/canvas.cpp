/*
 * Does the pixel work under the drawing: it lays canvases over each other, finds the painted part,
 * takes scaled views and turns the result into a Pic. Places are looked up through pixel_at, which
 * knows about tiling, so callers can read and paint beyond the edges of a tiled canvas. pic_of
 * comes at the end, since it undoes the multiplied opacity and stores transparency instead.
 */
#include "canvas.h"

using namespace canvora;

constexpr float faintest = 0.5f / 255;      // a pixel with less opacity is stored as clear

Rgba rgba_of(uint32_t color, float opacity)
{
    return opacity / 255 * Rgba{float(color >> 16 & 255), float(color >> 8 & 255), float(color & 255), 255};
}

// C++ rounds toward 0, but -1 / 100 has to give tile -1 here, not tile 0.
static int floor_divided(int value, int divisor) { return value / divisor - (value % divisor < 0); }

const Rgba* pixel_at(const Canvas& canvas, int x, int y)
{
    if (x < 0 || y < 0 || x >= canvas.width || y >= canvas.height) {
        if (!canvas.tiling.on)
            return nullptr;
        // The shift depends on y before it is folded, so it comes first. On 100 by 80 pixels with
        // an offset of 50, the place 10, 85 lies in tile row 1: x becomes -40 and then 60, and y
        // becomes 5.
        if (canvas.tiling.mode == TilingMode::shifted_rows)
            x -= floor_divided(y, canvas.height) * canvas.tiling.offset;
        if (canvas.tiling.mode == TilingMode::shifted_columns)
            y -= floor_divided(x, canvas.width) * canvas.tiling.offset;
        x -= floor_divided(x, canvas.width) * canvas.width;
        y -= floor_divided(y, canvas.height) * canvas.height;
    }
    return &canvas.pixels[size_t(y * canvas.width + x)];
}

void lay_canvas(const Canvas& above, Canvas& below, int left, int top)
{
    for (int y = 0; y < above.height; ++y)
        for (int x = 0; x < above.width; ++x)
            if (Rgba* pixel = pixel_at(below, left + x, top + y))
                *pixel = over(*pixel_at(above, x, y), *pixel);
}

Rect painted_bounds(const Canvas& canvas)
{
    int top = canvas.height, left = canvas.width, bottom = 0, right = 0;
    for (int y = 0; y < canvas.height; ++y) {
        for (int x = 0; x < canvas.width; ++x) {
            if (pixel_at(canvas, x, y)->opacity < faintest)
                continue;
            top = std::min(top, y);
            left = std::min(left, x);
            bottom = y + 1;
            right = std::max(right, x + 1);
        }
    }
    return bottom > 0 ? make_rect(top, left, bottom, right) : Rect{};
}

Canvas view_of(const Canvas& canvas, const Rect& part, int width, int height)
{
    // At another width, 64 samples make up a pixel. Width alone decides, so a view that changes
    // nothing but the height isn't averaged.
    const int samples = width == rect_width(part) ? 1 : 8;      // each way
    Canvas view(width, height);
    for (int y = 0; y < height * samples; ++y) {
        for (int x = 0; x < width * samples; ++x) {
            const Rgba* pixel = pixel_at(canvas, part.left + x * rect_width(part) / (width * samples),
                                         part.top + y * rect_height(part) / (height * samples));
            Rgba& sum = *pixel_at(view, x / samples, y / samples);
            sum = pixel ? sum + 1.f / float(samples * samples) * *pixel : sum;
        }
    }
    return view;
}

// Gives every clear pixel the color of a neighbor that is nearer to the paint.
static void spread_edge_colors(Pic& pic)
{
    const int width = pic.bounds.right, count = int(pic.pixels.size());
    std::vector<int> queue;
    std::vector<bool> colored(pic.pixels.size());
    // The search starts from all pixels that aren't fully clear at once, so color moves outward in
    // rings and a clear pixel is reached first from near paint. Without any paint nothing changes.
    for (int i = 0; i < count; ++i)
        if ((colored[size_t(i)] = pic.pixels[size_t(i)] >> 24 != 255))
            queue.push_back(i);
    for (size_t next = 0; next < queue.size(); ++next) {
        const int from = queue[next], column = from % width;
        // At the left and right edges -1 stands for no neighbor, because from - 1 would be the end
        // of the row above.
        for (const int to : {from - width, from + width, column > 0 ? from - 1 : -1, column + 1 < width ? from + 1 : -1}) {
            if (to < 0 || to >= count || colored[size_t(to)])
                continue;
            colored[size_t(to)] = true;
            pic.pixels[size_t(to)] = pic.pixels[size_t(from)] | 0xFF000000;
            queue.push_back(to);
        }
    }
}

std::unique_ptr<Pic> pic_of(const Canvas& canvas)
{
    const auto byte = [](float value) { return uint32_t(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    auto pic = std::make_unique<Pic>(Pic{make_rect(0, 0, canvas.height, canvas.width), {}});
    for (const Rgba& pixel : canvas.pixels) {
        // The lower limit keeps clear pixels from dividing by 0. Red 0.25 at opacity 0.5 is stored
        // as 128 with a transparency of 127.
        const Rgba color = 1 / std::max(pixel.opacity, faintest) * pixel;
        pic->pixels.push_back((255 - byte(pixel.opacity)) << 24 | byte(color.red) << 16 | byte(color.green) << 8 |
                              byte(color.blue));
    }
    spread_edge_colors(*pic);
    return pic;
}
