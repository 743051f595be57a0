#include "shell/preferences/frame_place.h"

#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/base/geometry.h"
#include "platform/files/resources.h"

namespace canvora {

// The frame's rectangle stands in the header of the record that also tells where the
// palettes are: words for the version, the number of entries and the rectangle; then others.
static constexpr uint32_t record_type = type_code("PLOC");
static constexpr size_t header_size = 34, entry_size = 106;
static constexpr int16_t version = 5;

int16_t palette_layout_id()
{
    const host::Area display = host::display();
    const int width = display.right - display.left, height = display.bottom - display.top;
    return to_coordinate((width == 640 && height != 480 ? height : width) + 2);
}

static Resource* current_layout()
{
    Resource* layout = mtb_get_resource(record_type, palette_layout_id());
    if (!layout)
        return nullptr;
    const std::span<const uint8_t> data = layout->data;
    const int entries = get_field<int16_t>(data, 2);
    if (get_field<int16_t>(data, 0) == version && entries >= 0 && data.size() >= header_size + size_t(entries) * entry_size)
        return layout;
    mtb_remove_resource(layout);
    return nullptr;
}

host::Area load_frame_place()
{
    ResFileScope preferences(prefs_res_file);
    const Resource* layout = current_layout();
    if (!layout)
        return {};
    const auto side = [&](size_t offset) { return int(get_field<int16_t>(layout->data, offset)); };
    return {side(6), side(4), side(10), side(8)};
}

void store_frame_place()
{
    ResFileScope preferences(prefs_res_file);
    Resource* layout = current_layout();
    if (!layout) {
        std::vector<uint8_t> data(header_size);
        set_field<int16_t>(data, 0, version);
        layout = mtb_add_resource(std::move(data), record_type, palette_layout_id(), "Palette Default Locations");
    }
    if (!layout)
        return;
    const host::Area place = host::place();
    set_field<int16_t>(layout->data, 4, to_coordinate(place.top));
    set_field<int16_t>(layout->data, 6, to_coordinate(place.left));
    set_field<int16_t>(layout->data, 8, to_coordinate(place.bottom));
    set_field<int16_t>(layout->data, 10, to_coordinate(place.right));
    mtb_changed_resource(*layout);
}

}  // namespace canvora
