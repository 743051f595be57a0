#pragma once
#include "picture/compositing/compositing.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "shapes/paths/point_paths.h"
#include "shapes/paths/shape.h"

#include <string>
#include <utility>
#include <vector>

// The current document in a line of text, to be compared with what Undo or a replay makes of it.

namespace canvora {

struct Checksum {
    size_t value = 0;

    template <class Value>
    void add(const std::vector<Value>& values)
    {
        const std::string_view bytes(reinterpret_cast<const char*>(values.data()), values.size() * sizeof(Value));
        value = value * 31 + std::hash<std::string_view>()(bytes);
    }
    std::string text() const { return std::to_string(value % 1'000'000'007); }
};

inline void add_planes(Picture& picture, Checksum& colors, Checksum& top_bytes, Checksum& masks)
{
    std::vector<uint32_t> row(size_t(picture.width));
    std::vector<uint8_t> bytes(row.size());
    for (int y = 0; y < picture.height; ++y) {
        read_tiled_row(picture.image, y, 0, row);
        uint32_t* pixel = row.data();
        for (uint8_t *byte = bytes.data(), *end = byte + bytes.size(); byte < end; *pixel++ &= 0xFFFFFF)
            *byte++ = uint8_t(*pixel >> 24);
        colors.add(row);
        top_bytes.add(bytes);
        for (const MaskPlane& mask : picture.masks.planes) {
            read_plane_row(mask.plane, y, 0, bytes);
            masks.add(bytes);
        }
    }
}

// The picture as it is seen, with its floaters, shapes and wet paint.
inline std::string checksum_of_view()
{
    Picture& document = *current_picture;
    std::vector<uint32_t> pixels(size_t(document.width) * size_t(document.height));
    const NoisePlace place = noise_place();         // some methods dither
    set_noise_place({});
    const Fixed fringe = std::exchange(wet_fringe_value, fixed_one / 2);        // it belongs to the brush
    std::vector<Picture*> floaters_as_masks;                                    // and this to the view
    for_each_cruiser_in(document, [&](Cruiser& object) {
        if (Picture* floater = image_of(&object); floater && std::exchange(floater->look.show_mask, false))
            floaters_as_masks.push_back(floater);
    });
    composite_picture_rect(document, whole_picture(document), pixels.data(), document.width);
    for (Picture* floater : floaters_as_masks)
        floater->look.show_mask = true;
    wet_fringe_value = fringe;
    set_noise_place(place);
    for (uint32_t *pixel = pixels.data(), *end = pixel + pixels.size(); pixel < end;)
        *pixel++ &= 0xFFFFFF;
    Checksum seen;
    seen.add(pixels);
    return seen.text();
}

// Every byte of the canvas, the floaters and their masks. There are several sums only to tell where a difference lies.
inline std::string checksums()
{
    Checksum colors, selection, masks, floaters, places;
    add_planes(*current_picture, colors, selection, masks);
    for_each_cruiser_in(*current_picture, [&](Cruiser& object) {
        if (Picture* floater = image_of(&object))
            add_planes(*floater, floaters, floaters, masks);
        places.add(std::vector{object.bounds.left, object.bounds.top});
    });
    return "colors " + colors.text() + " selection " + selection.text() + " masks " + masks.text() + " floaters " +
           floaters.text() + " places " + places.text() + " seen " + checksum_of_view();
}

// Which objects and pixels are selected, and what that means.
inline std::string selected_in_words()
{
    const SelectionState& selection = current_picture->selection;
    std::string words = "objects ";
    for_each_cruiser_and_group_in(*current_picture, [&](Cruiser& object) {
        words += image_of(&object) ? 'f' : group_of(&object) ? 'g' : 's';
        words += &object == current_picture->current_cruiser ? "!" : "";
        words += object.selected ? "*" : "";
    });
    const std::pair<bool, const char*> flags[] = {
        {selection.object_target, " rectangle"}, {selection.marquee_shown, " marquee"}, {selection.outline_selection, " outlined"},
        {selection.ants_hidden, " hidden"}, {selection.pixel_selection, " pixels"},
        {selection.mask_mode == MaskMode::off, " everywhere"}, {selection.mask_mode == MaskMode::outside, " outside"}};
    for (const auto& [is_set, word] : flags)
        words += is_set ? word : "";
    return words;
}

// What the next step depends on besides the pixels. Where a replay differs, this has often differed earlier.
inline std::string state_in_words()
{
    Picture& document = *current_picture;
    std::string points;
    for_each_cruiser_in(document, [&](Cruiser& object) {
        if (const Shape* shape = shape_of(&object))
            points += write_selected_shape(*shape);
    });
    return "undo " + std::to_string(document.history.undo.size()) + ", outlines " +
           std::to_string(document.selection.friskets.size()) + ", mask " +
           (document.masks.current ? document.masks.current->name : "none") + ", " + selected_in_words() +
           (points.empty() ? "" : " points ") + points + (document.wet.holds_paint ? " wet" : "");
}

}  // namespace canvora
