#include "shapes/shape_preferences.h"

#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "shell/preferences/preferences_file.h"

namespace canvora {

ShapePrefs shape_prefs;

static constexpr uint32_t record_type = type_code("SHPF");
static constexpr int16_t record_id = 1;
static constexpr size_t record_size = 60;

bool load_shape_prefs()
{
    ResFileScope preferences(prefs_res_file);
    shape_prefs = {};
    Resource* record = mtb_get_resource(record_type, record_id);
    if (!record)
        return false;
    const std::span<const uint8_t> data = record->data;
    if (data.size() != record_size) {
        mtb_remove_resource(record);
        return false;
    }
    shape_prefs.tool_options = get_field<uint32_t>(data, 0);
    shape_prefs.flags = get_field<uint32_t>(data, 4);
    shape_prefs.path_color = get_field<uint32_t>(data, 8);
    shape_prefs.selected_anchor_color = get_field<uint32_t>(data, 12);
    shape_prefs.handle_mark_color = get_field<uint32_t>(data, 16);
    shape_prefs.fill_color = get_field<uint32_t>(data, 24);
    shape_prefs.stroke_color = get_field<uint32_t>(data, 28);
    shape_prefs.fill_opacity = uint16_t(get_field<uint32_t>(data, 32));
    shape_prefs.stroke_opacity = uint16_t(get_field<uint32_t>(data, 36));
    shape_prefs.miter_limit = get_field<Fixed>(data, 40);
    shape_prefs.stroke_width = get_field<Fixed>(data, 44);
    shape_prefs.flatness = get_field<int16_t>(data, 48);
    shape_prefs.cap = get_field<int16_t>(data, 50);
    shape_prefs.join = get_field<int16_t>(data, 52);
    return true;
}

bool save_shape_prefs()
{
    const auto opacity = [](uint16_t value) { return value == 0xFFFF ? UINT32_MAX : value; };
    std::vector<uint8_t> data(record_size);
    set_field<uint32_t>(data, 0, shape_prefs.tool_options);
    set_field<uint32_t>(data, 4, shape_prefs.flags);
    set_field<uint32_t>(data, 8, shape_prefs.path_color);
    set_field<uint32_t>(data, 12, shape_prefs.selected_anchor_color);
    set_field<uint32_t>(data, 16, shape_prefs.handle_mark_color);
    set_field<uint32_t>(data, 24, shape_prefs.fill_color);
    set_field<uint32_t>(data, 28, shape_prefs.stroke_color);
    set_field<uint32_t>(data, 32, opacity(shape_prefs.fill_opacity));
    set_field<uint32_t>(data, 36, opacity(shape_prefs.stroke_opacity));
    set_field<Fixed>(data, 40, shape_prefs.miter_limit);
    set_field<Fixed>(data, 44, shape_prefs.stroke_width);
    set_field<int16_t>(data, 48, shape_prefs.flatness);
    set_field<int16_t>(data, 50, shape_prefs.cap);
    set_field<int16_t>(data, 52, shape_prefs.join);
    ResFileScope preferences(prefs_res_file);
    mtb_add_resource(std::move(data), record_type, record_id, "");
    return write_preferences();
}

}  // namespace canvora
