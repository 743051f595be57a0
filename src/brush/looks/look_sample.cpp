#include "brush/looks/look_sample.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab_set.h"
#include "brush/dabs/methods.h"
#include "brush/nozzles/nozzle.h"
#include "brush/nozzles/nozzle_commands.h"
#include "brush/paper/wet_layer.h"
#include "brush/settings/brush_controls.h"
#include "brush/strokes/recorded_stroke.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/adjust_menus.h"
#include "picture/compositing/sampling.h"
#include "picture/view/canvas_overlays.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "script/recorder/recording.h"

#include <algorithm>
#include <utility>

namespace canvora {

LookSample look_sample;

static constexpr size_t head_size = 52, point_size = 24;

LookSample unpack_look_sample(std::span<const uint8_t> data)
{
    constexpr int farthest = 4'000 * fixed_one;
    if (data.size() < head_size)
        return {};
    LookSample sample{{}, get_field<int16_t>(data, 6), get_field<uint32_t>(data, 8) & 0xFFFFFF,
                      get_field<uint32_t>(data, 12) & 0xFFFFFF};
    const size_t count = std::min({size_t(std::max<int>(get_field<int16_t>(data, 4), 0)), max_sample_points,
                                   (data.size() - head_size) / point_size});
    for (size_t i = 0; i < count; ++i) {
        const auto field = [&](size_t place, int32_t least, int32_t most) {
            return std::clamp(get_field<int32_t>(data, head_size + i * point_size + 4 * place), least, most);
        };
        sample.points.push_back({field(0, -farthest, farthest), field(1, -farthest, farthest), field(2, 0, INT32_MAX),
                                 field(3, 0, fixed_one), field(4, 0, 0xFFFF), field(5, -fixed_one, fixed_one)});
    }
    return sample;
}

std::vector<uint8_t> pack_look_sample(const LookSample& sample)
{
    std::vector<uint8_t> data(head_size + sample.points.size() * point_size);
    set_field<int16_t>(data, 0, sample_height);
    set_field<int16_t>(data, 2, sample_width);
    set_field<int16_t>(data, 4, int16_t(sample.points.size()));
    set_field<int16_t>(data, 6, sample.background);
    set_field<uint32_t>(data, 8, sample.first_color);
    set_field<uint32_t>(data, 12, sample.second_color);
    size_t at = head_size;
    for (const StrokePoint& point : sample.points)
        for (const int32_t field : {point.x, point.y, point.time, point.pressure, point.tilt, point.bearing})
            set_field<int32_t>(data, std::exchange(at, at + 4), field);
    return data;
}

uint32_t sample_background_color(int background, int x, int y, int stripe_width)
{
    if (background == black_background)
        return 0;
    const bool second = background == second_color_background || (background == upright_stripes && x / stripe_width % 2) ||
                        (background == level_stripes && y / stripe_width % 2);
    return second ? look_sample.second_color : look_sample.first_color;
}

static void paint_preview_background(Picture& picture)
{
    constexpr int stripe_width = 12;
    picture.paper_color = 0xFFFFFF;
    std::vector<uint32_t> row(sample_width);
    for (int y = 0; y < sample_height; ++y) {
        for (int x = 0; x < sample_width; ++x)
            row[size_t(x)] = 0xFF000000 | sample_background_color(look_sample.background, x, y, stripe_width);
        write_tiled_row(picture.image, y, 0, row);
    }
}

namespace {

// Makes the picture the one that brushes paint, and afterwards puts back all that later strokes depend on.
struct SampleScope {
    RecordingPause pause;
    Picture* document;
    RecordedStroke kept = std::exchange(recorded_stroke, {look_sample.points, {}});
    int32_t seed = random_seed();
    std::array<int, 3> sequence = nozzle.sequence;
    CloneState cloning = clone_state;   // a source point may wait for the next stroke in a document

    explicit SampleScope(Picture& picture) : document(std::exchange(current_picture, &picture))
    {
        brush_look_preview = &picture;
        set_random_state(1);            // the sample changes only where the brush does
    }
    ~SampleScope()
    {
        nozzle.sequence = sequence;
        clone_state = cloning;
        set_random_state(seed);
        recorded_stroke = std::move(kept);
        brush_look_preview = nullptr;
        current_picture = document;
        adjust_menus();
    }
};

}  // namespace

static bool can_paint_sample()
{
    return !look_sample.points.empty() && !dab_set_is_stale() && brush_can_paint() && !brush_lacks_nozzle() &&
           (!brush_clones() || clone_source_picture);
}

Owned<Picture> paint_look_sample()
{
    Owned<Picture> picture = new_picture(sample_height, sample_width);
    if (!picture)
        return picture;
    paint_preview_background(*picture);
    if (!can_paint_sample() || (brush_paints_wet() && !new_tiled_buffer(picture->wet.plane, sample_height, sample_width)))
        return picture;
    const SampleScope scope(*picture);
    play_recorded_stroke({look_sample.points.front().x, look_sample.points.front().y}, false);
    dry_wet_layer(*picture, nullptr);
    return picture;
}

std::vector<uint8_t> make_brush_look_picture(const Picture& sample)
{
    constexpr int height = 64, width = 65;
    constexpr Fixed radius = sample_height * (fixed_one / height) / 3;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.push_back(0xFFFFFF &
                             average_picture_pixels(sample, x * sample_width / width, y * sample_height / height, radius));
    return make_stored_picture(pixels, height, width);
}

}  // namespace canvora
