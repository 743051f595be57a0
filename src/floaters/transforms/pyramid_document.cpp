#include "floaters/transforms/pyramid_document.h"

#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/transforms/transform_source.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/size_info.h"
#include "foundation/dialogs/units.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"

#include <cmath>
#include <utility>

namespace canvora {

constexpr int16_t resolution_dialog = 91, unit_names = 6;
constexpr int rendering_title = 466, per_inch_name = 7;

// A side of the document, from that of level 0.
static double side_at(const TransformSource& pyramid, Fixed resolution, int side)
{
    const double factor = std::trunc(double(resolution) / pyramid.resolution * fixed_one + 0.5);
    return std::floor(side * factor / fixed_one + 0.5);
}

Owned<Picture> render_pyramid_document(TransformSource& pyramid, const PyramidChoice& choice)
{
    const std::optional<Rect> size = checked_bounds(0, 0, side_at(pyramid, choice.resolution, pyramid.levels[0].height),
                                                    side_at(pyramid, choice.resolution, pyramid.levels[0].width));
    if (!size)
        return nullptr;
    const double reduction = double(pyramid.resolution) / choice.resolution;
    const int64_t step = int64_t(reduction * fixed_one + 0.5);
    const Fixed level = std::clamp(choice.level_bias + real_to_fixed(std::log2(reduction)), 0,
                                   int(pyramid.levels.size() - 1) * fixed_one);
    if (!load_pyramid_level(pyramid, size_t(level >> 16)) || !load_pyramid_level(pyramid, size_t((level + 0xFFFF) >> 16)))
        return nullptr;
    Owned<Picture> document = new_document_picture(size->bottom, size->right, pyramid.spec);
    if (!document) {
        show_message(no_memory_for_picture);
        return nullptr;
    }
    document->resolution = float(choice.resolution) / fixed_one;
    document->resolution_unit = choice.unit;
    begin_progress(mtb_get_indexed_string(general_strings, rendering_title));
    const bool good = render_blocks(image_plane(*document), true, [&](Block& block) {
        uint32_t* pixel = block.pixels.data();
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            for (int x = block.area.left; x < block.area.right; ++x)
                *pixel++ = sample_pyramid(pyramid, fixed_add(0, x * step), fixed_add(0, y * step), level) | unselected;
        }
    });
    end_progress();
    user_abort = false;
    return good ? std::move(document) : nullptr;
}

static bool pyramid_resolution_dialog(const TransformSource& pyramid, PyramidChoice& choice)
{
    enum {
        ok = 1, cancel = 2, resolution_field = 3, unit_popup = 4, file_width = 5, file_height = 6, file_memory = 7,
        file_resolution = 9, file_unit = 10, new_width = 11, new_height = 12, new_memory = 13, sharpness_field = 15,
    };
    Dialog* dialog = show_dialog(resolution_dialog);
    if (!dialog)
        return false;
    const auto in_unit = [](Fixed resolution, int unit) { return fixed_to_real(resolution) * (unit == 1 ? 1 : inches_per_cm); };
    const auto per_inch = [&](double typed) {
        return real_to_fixed(dialog_item_value(dialog, unit_popup) == 1 ? typed : inches_to_cm(typed));
    };
    const PyramidLevel& full = pyramid.levels[0];
    const auto show_result = [&] {
        const Fixed resolution = per_inch(get_item_real(dialog, resolution_field));
        const double width = side_at(pyramid, resolution, full.width), height = side_at(pyramid, resolution, full.height);
        const bool fits = side_fits(0, width) && side_fits(0, height);
        set_item_text_int(dialog, new_width, int64_t(width));
        set_item_text_int(dialog, new_height, int64_t(height));
        mtb_set_dialog_item_text(dialog, new_memory, fits ? memory_size_text(width * height * 4) : "");
        enable_dialog_item(dialog, ok, fits);
    };
    set_item_text_real(dialog, resolution_field, in_unit(choice.resolution, choice.unit));
    set_dialog_item_value(dialog, unit_popup, choice.unit);
    set_item_text_int(dialog, file_width, full.width);
    set_item_text_int(dialog, file_height, full.height);
    mtb_set_dialog_item_text(dialog, file_memory, memory_size_text(4.0 * full.width * full.height));
    set_item_text_real(dialog, file_resolution, in_unit(pyramid.resolution, pyramid.resolution_unit));
    mtb_set_dialog_item_text(dialog, file_unit, mtb_get_indexed_string(unit_names, per_inch_name + pyramid.resolution_unit - 1));
    set_item_text_real(dialog, sharpness_field, (0.5 - fixed_to_real(choice.level_bias)) * 100);
    select_dialog_text(dialog, resolution_field);
    int item = 0;
    double resolution = 0, sharpness = 0;
    do {
        show_result();
        item = next_dialog_hit();
    } while (item > cancel || (item == ok && !(get_item_real_in_range(dialog, resolution_field, resolution, 0.2, 10000) &&
                                               get_item_real_in_range(dialog, sharpness_field, sharpness, 0, 100))));
    choice = {per_inch(resolution), int16_t(dialog_item_value(dialog, unit_popup)), real_to_fixed(0.5 - sharpness * 0.01)};
    mtb_dispose_dialog(dialog);
    return item == ok;
}

Owned<Picture> read_pyramid_document(const FileSpec& spec, FileRef)
{
    const std::shared_ptr<TransformSource> pyramid = open_pyramid_file(spec);
    PyramidChoice choice;
    return pyramid && pyramid_resolution_dialog(*pyramid, choice) ? render_pyramid_document(*pyramid, choice) : nullptr;
}

}  // namespace canvora
