#include "brush/strokes/brush_tracking.h"

#include "brush/dabs/expressions.h"
#include "brush/strokes/pen_queue.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/files/program_files.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/pixels/color_math.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "shell/commands/commands.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace canvora {

namespace {

enum Item { ok = 1, cancel, test_area, velocity_scale_item, velocity_power_item, pressure_scale_item, pressure_power_item };

struct Measure {
    double sum = 0, most = -1;
    int count = 0;
    void add(double value)
    {
        sum += value;
        most = std::max(most, value);
        ++count;
    }
};

// The most that the hand does gives 1, and its mean a half.
void fit_sliders(Dialog* dialog, int scale_item, int power_item, const Measure& measure)
{
    const double mean = measure.sum / std::max(measure.count, 1);
    if (measure.most <= 0 || mean >= measure.most * (1 - 1e-9))
        return;
    const auto show = [&](int item, double value) {
        set_slider_value(*dialog_slider(dialog, item), Fixed(std::lround(std::min(value, 1000.0) * fixed_one)));
    };
    show(scale_item, measure.most);
    show(power_item, std::log(0.5) / std::log(mean / measure.most));
}

void clear_test_area(const Rect& rect)
{
    fill_rect(rect, look::white);
    mtb_frame_rect(rect);
}

void draw_tracking_dialog_item(Dialog* dialog, int item)
{
    constexpr int16_t test_strings = 76;
    Rect rect = dialog_item(dialog, item).rect;
    clear_test_area(rect);
    rect.top = int16_t((rect.top + rect.bottom) / 2 - 8);
    draw_text_lines(mtb_get_indexed_string(test_strings, 1), rect, TextAlign::center);
}

// Its size shows the pressure, its hue the velocity.
void paint_dot(const Rect& area, double x, double y, double pressure, double velocity)
{
    const auto side = [](double place) { return int(std::lround(place)); };
    const double radius = 5 * pressure;
    if (x - radius < area.left || x + radius + 1 > area.right || y - radius < area.top || y + radius + 1 > area.bottom)
        return;
    constexpr uint32_t full_saturation = 255, middle_lightness = 128;
    const uint32_t hue = uint32_t(std::min(velocity / 75 * fixed_one / 257, 256.0)) & 255;
    set_fore_color(hls_to_rgb(hue << 24 | full_saturation << 16 | middle_lightness << 8));
    mtb_paint_oval(make_rect(side(y - radius), side(x - radius), side(y + radius) + 1, side(x + radius) + 1));
}

bool track_test_stroke(Dialog* dialog, int item, Point)
{
    const PortScope scope(dialog);
    const Rect area = dialog_item(dialog, item).rect;
    Point origin{};
    mtb_global_to_local(origin);
    const Fixed kept_scale = std::exchange(pressure_scale, fixed_one), kept_power = std::exchange(pressure_power, fixed_one);
    start_pen_capture();
    clear_test_area(area);
    Measure velocities, pressures;
    std::optional<StrokePoint> before;
    while (mtb_still_down()) {
        wait_for_pen_packet();
        const std::optional<StrokePoint> point = next_pen_packet();
        if (!point || (before && point->time == before->time))
            continue;
        if (before && point->time > before->time) {
            const double way = std::hypot(double(point->x) - before->x, double(point->y) - before->y) / fixed_one;
            const double velocity = way / (point->time - before->time), pressure = fixed_to_real(point->pressure);
            velocities.add(velocity);
            pressures.add(pressure);
            paint_dot(area, fixed_to_real(point->x) + origin.h, fixed_to_real(point->y) + origin.v, pressure, velocity);
        }
        before = point;
    }
    flush_pen_queue();
    pressure_scale = kept_scale;
    pressure_power = kept_power;
    set_fore_color(0);
    fit_sliders(dialog, velocity_scale_item, velocity_power_item, velocities);
    fit_sliders(dialog, pressure_scale_item, pressure_power_item, pressures);
    return true;
}

constexpr Fixed tenth = 6554, hundredth = 655;

constexpr struct Setting {
    int item;
    Fixed* value;
    Fixed least, most, step;
} settings[] = {            // in the order in which they are stored
    {velocity_scale_item, &velocity_scale, tenth, 100 * fixed_one, fixed_one},
    {velocity_power_item, &velocity_power, -4 * fixed_one, 4 * fixed_one, tenth},
    {pressure_scale_item, &pressure_scale, hundredth, fixed_one, hundredth},
    {pressure_power_item, &pressure_power, -4 * fixed_one, 4 * fixed_one, tenth},
};

constexpr uint32_t tracking_type = type_code("TRAK");
constexpr int16_t tracking_id = 0;

void save_brush_tracking()
{
    const ResFileScope preferences(prefs_res_file);
    ByteWriter out;
    for (const Setting& setting : settings)
        write_i32(out, *setting.value);
    mtb_add_resource(std::move(out.bytes), tracking_type, tracking_id, "");
    write_preferences();
}

void run_brush_tracking()
{
    constexpr int16_t tracking_dialog = 20;
    Dialog* dialog = open_dialog(tracking_dialog);
    if (!dialog)
        return;
    std::array<Fixed, std::size(settings)> values;
    for (size_t i = 0; i < values.size(); ++i) {
        const Setting& setting = settings[i];
        values[i] = *setting.value;
        new_dialog_slider(dialog, setting.item, {&values[i], setting.least, setting.most, setting.step});
    }
    dialog_item(dialog, test_area).draw = draw_tracking_dialog_item;
    dialog_item(dialog, test_area).click = track_test_stroke;
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    while (item > cancel)
        item = next_dialog_hit();
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return;
    for (size_t i = 0; i < values.size(); ++i)
        *settings[i].value = values[i];
    save_brush_tracking();
}

}  // namespace

void load_brush_tracking()
{
    const ResFileScope preferences(prefs_res_file);
    const Resource* record = mtb_get_resource(tracking_type, tracking_id);
    if (!record || record->data.size() != std::size(settings) * sizeof(Fixed))
        return;
    ByteReader in{record->data};
    for (const Setting& setting : settings)
        *setting.value = std::clamp(read_i32(in), setting.least, setting.most);
}

void register_brush_tracking()
{
    static constexpr Command commands[] = {{"Brush Tracking Prefs", [](const CommandArgs&) { run_brush_tracking(); }}};
    register_commands(commands);
}

}  // namespace canvora
