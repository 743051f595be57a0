/*
 * Blurs a picture by averaging, for each pixel, samples taken at the offsets of a drawn path from
 * one anchor point on it. The path lives in blur_path, apart from the effect's values: a drag in
 * the picture or a played token fills it, and the engine and the recorder read it. It must
 * therefore be set before the engine is prepared and stay unchanged while blocks are computed. For
 * each path point the engine adds one shifted copy of the block to a sum, from which the mean is
 * then taken.
 */
#include "brush/strokes/brush_tool.h"
#include "brush/strokes/pen_queue.h"
#include "color/effects/effect_list.h"
#include "color/filters/sampler.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "platform/base/cpu.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/text_line.h"

// Camera Motion Blur averages along a path that the user draws in the picture, as if the camera
// had shaken. The bias tells which point of the path lies on the pixel.

namespace canvora {

namespace {

constexpr int16_t crosshair_cursor = 2;
constexpr size_t most_points = 500, point_bytes = 8;
constexpr TokenName path_blur_token = "path_blur";

std::vector<FixedPoint> blur_path = {{}};       // never empty; stays when the dialog is cancelled

// The engine

// Adds the samples of one row, byte by byte, with the arithmetic of blend_fine_lanes.
CANVORA_WIDE_LOOPS void add_samples(const uint8_t* __restrict upper, const uint8_t* __restrict lower, int count,
                                    int16_t x_fraction, int16_t y_fraction, bool four_lane, int32_t* __restrict sums)
{
    // A fraction has 15 bits, so the upper half of the product is half of difference times
    // fraction. That is why a difference is doubled first, or the other term halved, as in the
    // four-lane branch below.
    const auto high = [](int16_t a, int16_t b) { return int16_t(a * b >> 16); };
    // Both branches end at 16 times the channel value. Without four_lane, 100 above 200 at
    // y_fraction 0x4000 gives 1600 + (3200 * 16384 >> 16) = 2400, which is 16 * 150.
    const int16_t scale = four_lane ? 32 : 16;
    // Holds one pixel more than the widest block, because the last pixel also blends with its
    // right neighbor, four entries on.
    int16_t mixed[4 * (tile_side + 1)];
    for (int i = 0; i < 4 * (count + 1); ++i)
        mixed[i] = int16_t(upper[i] * scale + high(int16_t((lower[i] - upper[i]) * 2 * scale), y_fraction));
    if (four_lane) {
        for (int i = 0; i < 4 * count; ++i)
            sums[i] += int16_t((mixed[i] >> 1) + high(int16_t(mixed[i + 4] - mixed[i]), x_fraction));
    } else {
        for (int i = 0; i < 4 * count; ++i)
            sums[i] += int16_t(mixed[i] + high(int16_t((mixed[i + 4] - mixed[i]) * 2), x_fraction));
    }
}

// Adds the sample at an offset from each pixel of the area. All share their fractions.
void add_shifted_block(const Source& before, const Rect& area, int64_t dx, int64_t dy, FineSums* sums)
{
    const int64_t x = int64_t(area.left) * fixed_one + dx, y = int64_t(area.top) * fixed_one + dy;
    // Half a pixel comes off, as in Sampler::sum_along, and the shift rounds down for negative
    // positions too.
    const int64_t left = (x - fixed_one / 2) >> 16, top = (y - fixed_one / 2) >> 16;
    const int width = rect_width(area), height = rect_height(area);
    const Picture& picture = *before.target.picture;
    // The fast path needs width + 1 columns and height + 1 rows inside the picture. Blocks that
    // reach over an edge go pixel by pixel through the Sampler, which clamps or wraps positions.
    if (left < 0 || top < 0 || left + width >= picture.width || top + height >= picture.height) {
        Sampler sampler(before);
        for (int row = 0; row < height; ++row) {
            for (int i = 0; i < width; ++i)
                *sums++ += sampler.sum_along(x + i * fixed_one, y + row * fixed_one, 0, 0, 1);
        }
        return;
    }
    const auto fraction = [](int64_t position) { return int16_t((position - fixed_one / 2) >> 1 & 0x7FFF); };
    // The two rows take turns: the lower row of one step is the upper row of the next, so each row
    // is read once.
    uint32_t rows[2][tile_side + 1];
    before.read_row(int(top), int(left), {rows[0], size_t(width + 1)});
    for (int row = 1; row <= height; ++row, sums += width) {
        before.read_row(int(top) + row, int(left), {rows[row % 2], size_t(width + 1)});
        add_samples(reinterpret_cast<uint8_t*>(rows[(row - 1) % 2]), reinterpret_cast<uint8_t*>(rows[row % 2]), width,
                    fraction(x), fraction(y), fast_blending, reinterpret_cast<int32_t*>(sums));
    }
}

Engine camera_motion_blur_engine(const Values& values, const Target&)
{
    // Rounds to the nearest point: with 11 points and a bias of 0.1 it is index int(10 * 0.1 +
    // 0.5) = 1. The bias must lie between 0 and 1 to stay inside the path; a single point gives
    // index 0.
    const FixedPoint anchor = blur_path[size_t(double(blur_path.size() - 1) * values[0].real + 0.5)];
    return [anchor](const Source& before, const Block& block) {
        // Shared by all calls, so blocks must be computed one after another. Sums are packed at
        // the width of the block, the order in which they are read back below.
        static FineSums sums[tile_pixels];
        std::ranges::fill(sums, FineSums{});
        for (const FixedPoint point : blur_path)
            add_shifted_block(before, block.area, int64_t(point.x) - anchor.x, int64_t(point.y) - anchor.y, sums);
        const FineSums* sum = sums;
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            for (uint32_t& pixel : std::span(block.row(y), size_t(block.width())))
                pixel = mean_of_samples(before, *sum++, int(blur_path.size()), pixel);
        }
    };
}

// Drawing the path

void record_blur_path(Values&, const Target& target, Point)
{
    // Converting the global point (0, 0) yields the offset that takes pen positions from the
    // screen to the window.
    Point origin;
    mtb_global_to_local(origin);
    std::vector<StrokePoint> kept;
    start_pen_capture();
    wait_for_pen_packet();
    // Goes on after the button is released until the queue is empty, so that the end of the stroke
    // is not lost.
    while (mtb_still_down() || !pen_queue_empty()) {
        std::optional<StrokePoint> sample = next_pen_packet();
        if (!sample) {
            mtb_yield();
            continue;
        }
        const FixedPoint in_window = {sample->x + origin.h * fixed_one, sample->y + origin.v * fixed_one};
        const FixedPoint place = window_fixed_to_picture_fixed(target.document->view, in_window);
        sample->x = place.x;
        sample->y = place.y;
        if (kept.empty() || !adds_nothing_to_line(kept.back(), *sample))
            kept.push_back(*sample);
    }
    flush_pen_queue();
    // A mere click leaves the previous path in place.
    if (kept.size() < 2)
        return;
    blur_path.clear();
    for (size_t i = 0; i < std::min(kept.size(), most_points); ++i) {
        // Smoothing reads the raw neighbors in `kept`, so it does not build up along the path. The
        // two ends of the stroke have one neighbor each and stay as drawn.
        const StrokePoint point = i == 0 || i + 1 == kept.size() ? kept[i]
                                                                 : smooth_stroke_point(kept[i - 1], kept[i], kept[i + 1]);
        blur_path.push_back({point.x, point.y});
    }
}

// The token: the bias, the size of the points in bytes, and the points.

struct PathToken {
    double bias = 0;
    // Points into the token or buffer it was made from, which must outlive it.
    std::span<const uint8_t> points;
};

std::optional<PathToken> read_path_token(const Token& token)
{
    ByteReader in{token.body};
    PathToken path;
    // The order of the reads must match the writes in path_token_body. A failure in any of them is
    // noticed at the end.
    path.bias = read_real(in);
    path.points = read_bytes(in, read_u32(in));
    return in.failed ? std::nullopt : std::optional(path);
}

std::vector<uint8_t> path_token_body(const PathToken& path)
{
    ByteWriter out;
    write_real(out, path.bias);
    write_u32(out, uint32_t(path.points.size()));
    write_bytes(out, path.points);
    return std::move(out.bytes);
}

void record_path_blur(const Values& values)
{
    ByteWriter points;
    // Each point takes eight bytes, x before y, as play_path_blur expects.
    for (const FixedPoint point : blur_path) {
        write_i32(points, point.x);
        write_i32(points, point.y);
    }
    record_token({path_blur_token.code, 0, path_token_body({values[0].real, points.bytes})});
}

bool play_path_blur(const PlayedToken& token)
{
    const std::optional<PathToken> path = read_path_token(token);
    if (!path)
        return refuse_damaged_effect();
    // Surplus bytes are ignored: 20 bytes make two points. At least one point is made, because the
    // engine indexes the path without a check for an empty one.
    blur_path.assign(std::clamp<size_t>(path->points.size() / point_bytes, 1, most_points), {});
    // Fewer than eight bytes hold no whole point, so none of them is read.
    ByteReader in{path->points.size() < point_bytes ? std::span<const uint8_t>() : path->points};
    for (FixedPoint& point : blur_path) {
        point.x = read_i32(in);
        point.y = read_i32(in);
    }
    return play_effect(camera_motion_blur_effect, {path->bias});
}

bool parse_path_blur(TextCursor& line, TokenName name, Recording& out)
{
    constexpr size_t before_points = 16;
    double bias = 0;
    int32_t size = 0;
    std::vector<uint8_t> points;
    // The order is that of the text: the line must be finished before the data block that follows
    // it is read.
    if (!parse_double_param(line, "bias", bias, {0, 1}) || !parse_long_param(line, "size", size, {0, 100'000'000}) ||
        !parse_end_of_line(line) || !read_hex_data_block(line, size_t(size), points))
        return false;
    points.resize(std::min(points.size(), max_token_body - before_points));     // far more than are ever used
    // The body is built after the cut, so the size it stores agrees with the bytes that follow.
    put_token(out, {name.code, 0, path_token_body({bias, points})});
    return true;
}

bool write_path_blur(const Token& token, std::string& lines)
{
    const std::optional<PathToken> path = read_path_token(token);
    if (!path)
        return false;
    // Bias, size, end of line and data block must keep the order that parse_path_blur reads.
    lines += "path_blur bias ";
    write_number(lines, path->bias, 8, 5);
    lines += " size " + std::to_string(path->points.size()) + "\n";
    write_hex_data_block(lines, path->points);
    return true;
}

}  // namespace

const Effect camera_motion_blur_effect = {
    .command = "Camera Motion Blur",
    .token = {path_blur_token, needs_document, "", {{FieldType::real, {0, 1}, value_row(134, 0, 1)}},
              play_path_blur, parse_path_blur, write_path_blur},
    .start = {0.1},
    .progress_title = {interface_strings, 7},
    .reads_neighbors = true,
    .dialog = 402,
    .knobs = {{Knob::slider, 4, 0}},
    .picture_cursor = crosshair_cursor,
    .click_in_picture = record_blur_path,
    .prepare = camera_motion_blur_engine,
    .own_record = record_path_blur,
};

}  // namespace canvora
