/*
 * Reads the saved place of the program's frame from a palette layout resource and makes new layout
 * records that carry the current place. The resource id depends on the display size, so different
 * displays can keep layouts of their own.
 */
#include "shell/preferences/frame_place.h"

#include "foundation/files/program_files.h"
#include "foundation/files/rect_fields.h"
#include "platform/base/geometry.h"
#include "platform/files/resources.h"

namespace canvora {

static constexpr int16_t layout_version = 5;
static constexpr size_t frame_offset = 4;       // behind the version and the number of entries

int16_t palette_layout_id()
{
    const host::Area display = host::display();
    const int width = display.right - display.left, height = display.bottom - display.top;
    // The width counts, except on a display 640 wide that is not 480 high: 1024 by 768 gives 1026,
    // 640 by 480 gives 642, 640 by 870 gives 872.
    return to_coordinate((width == 640 && height != 480 ? height : width) + 2);
}

bool layout_is_valid(std::span<const uint8_t> data)
{
    // A negative count is refused before it is turned into size_t, where it would become huge.
    const int entries = get_field<int16_t>(data, 2);
    return get_field<int16_t>(data, 0) == layout_version && entries >= 0 &&
           data.size() >= layout_header_size + size_t(entries) * layout_entry_size;
}

std::vector<uint8_t> new_layout_record(int entries)
{
    std::vector<uint8_t> data(layout_header_size + size_t(entries) * layout_entry_size);
    set_field<int16_t>(data, 0, layout_version);
    set_field<int16_t>(data, 2, int16_t(entries));
    const host::Area place = host::place();
    set_rect_field(data, frame_offset, make_rect(place.top, place.left, place.bottom, place.right));
    return data;
}

host::Area load_frame_place()
{
    ResFileScope preferences(prefs_res_file);
    const Resource* layout = mtb_get_resource(layout_type, palette_layout_id());
    if (!layout || !layout_is_valid(layout->data))
        return {};
    const Rect place = get_rect_field(layout->data, frame_offset);
    return {place.left, place.top, place.right, place.bottom};
}

}  // namespace canvora
