#pragma once
#include "fileio/native/layer_format.h"
#include "picture/document/object_list.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

// All that a file keeps of a document, in the lines that read_document.py prints.
namespace canvora {

struct Checksum {       // Adler-32
    uint32_t a = 1, b = 0;
    void add(uint8_t byte)
    {
        a = (a + byte) % 65521;
        b = (b + a) % 65521;
    }
    uint32_t value() const { return b << 16 | a; }
};

inline uint32_t checksum(const TiledBuffer& plane, const Rect& rect, uint32_t bits = 0xFFFFFFFF)
{
    Checksum sum;
    std::vector<uint32_t> row(size_t(rect_width(rect)));
    for (int y = rect.top; y < rect.bottom; ++y) {
        read_tiled_row(plane, y, rect.left, row);
        for (uint32_t pixel : row) {
            for (int shift = 24; shift >= 0; shift -= 8)
                sum.add(uint8_t((pixel & bits) >> shift));
        }
    }
    return sum.value();
}

inline uint32_t checksum(const MaskPlane& mask, const Picture& owner)
{
    Checksum sum;
    std::vector<uint8_t> row(size_t(owner.width));
    for (int y = 0; y < owner.height; ++y) {
        read_plane_row(mask.plane, y, 0, row);
        for (uint8_t byte : row)
            sum.add(byte);
    }
    return sum.value();
}

template <class... Values>
void add_line(std::string& text, const char* name, const Values&... values)
{
    std::ostringstream line;
    line << "  " << name;
    ((line << ' ' << values), ...);
    text += line.str() + '\n';
}

inline void describe_layer(std::string& text, int width, int height, Point corner, int flags, double value, Fixed feather)
{
    char line[200];
    std::snprintf(line, sizeof line, "layer %d x %d at %d %d flags %d value %.3f feather %d\n", width, height, corner.h,
                  corner.v, flags, value, feather);
    text += line;
}

inline void describe_annotations(std::string& text, const Picture& owner)
{
    std::ostringstream line;
    for (const Annotation& note : owner.annotations) {
        line << ' ' << note.source.v << ' ' << note.source.h << ' ' << note.destination.v << ' ' << note.destination.h << ' '
             << note.label;
    }
    if (!owner.annotations.empty())
        text += "  ANNO 0" + line.str() + '\n';
}

inline void describe_note(std::string& text, const Cruiser& object)
{
    if (!object.note.empty())
        add_line(text, "NOTE 0", object.note);
}

inline void describe_planes(std::string& text, const Picture& owner, uint32_t bits)
{
    add_line(text, "image", checksum(owner.image, whole_picture(owner), bits));
    if (owner.wet.plane.table) {
        const Rect wet = owner.wet.holds_paint ? owner.wet.active_rect : Rect{0, 0, 1, 1};
        add_line(text, "wet", wet.left, wet.top, wet.right, wet.bottom, checksum(owner.wet.plane, wet));
    }
    if (owner.work_plane.table)
        add_line(text, "work", checksum(owner.work_plane, whole_picture(owner)));
    for (const MaskPlane& mask : owner.masks.planes)
        add_line(text, "mask", checksum(mask, owner));
}

inline void describe_settings_of_masks(std::string& text, const Picture& owner)
{
    int id = 0;
    for (const MaskPlane& mask : owner.masks.planes)
        add_line(text, "MASK", ++id, mask.shown, mask.opacity, mask.color, mask.name);
    for (const StoredChunk& chunk : owner.stored_chunks) {
        std::string bytes;
        for (uint8_t byte : chunk.data) {
            bytes += "0123456789abcdef"[byte >> 4];
            bytes += "0123456789abcdef"[byte & 15];
        }
        add_line(text, type_code_text(chunk.type).c_str(), chunk.id, bytes);
    }
}

inline void describe_objects(std::string& text, const Picture& document, const Group& owner, int depth)
{
    for (const Cruiser& object : list_items<Cruiser>(owner.objects)) {
        const auto* image = object.kind == ObjectKind::image ? static_cast<const Picture*>(&object) : nullptr;
        const CompositeLook look = image ? image->look : CompositeLook{};
        const int flags = (&object == document.current_cruiser ? 0x200 : 0) | (look.floater_mask_on ? 0x400 : 0)
                        | (look.mask_on ? 0x800 : 0) | (look.mask_inverted ? 0x1000 : 0)
                        | (look.floater_mask_inverted ? 0x2000 : 0);
        const Fixed feather = image ? image->selection.feather : 0;
        describe_layer(text, image ? image->width : 0, image ? image->height : 0, {object.bounds.top, object.bounds.left}, flags,
                       image ? int16_t(look.opacity) : 0, feather);
        if (image)
            describe_planes(text, *image, 0xFFFFFFFF);
        add_line(text, "IPAR 0", feather, image ? image->selection.feather_margin : 0, object.selected, 0, look.method, depth,
                 look.opacity, object.name, object.flags);
        if (image)
            describe_annotations(text, *image);
        describe_note(text, object);
        if (image)
            describe_settings_of_masks(text, *image);
        if (object.kind == ObjectKind::group)
            describe_objects(text, document, static_cast<const Group&>(object), depth + 1);
    }
}

inline std::string describe(const Picture& document)
{
    std::string text;
    const bool per_cm = document.resolution_unit == 2;
    describe_layer(text, document.width, document.height, {}, (per_cm ? 4 : 0) | (document.wet.plane.table ? 8 : 0),
                   document.resolution / (per_cm ? 2.54 : 1), 0);
    describe_planes(text, document, document.selection.pixel_selection ? 0xFFFFFFFF : 0x00FFFFFF);
    if (document.paper_color != -1)
        add_line(text, "PCOL 0", document.paper_color);
    describe_annotations(text, document);
    describe_note(text, document);
    const PictureTiling& tiling = document.tiling;
    add_line(text, "WRAP 0", tiling.on, int(tiling.mode), tiling.offset, tiling.stored[0], tiling.stored[1]);
    std::ostringstream guides;
    for (const bool vertical : {true, false}) {
        for (const Guide& guide : vertical ? document.guides.vertical_guides : document.guides.horizontal_guides)
            guides << ' ' << vertical << ' ' << guide.position << ' ' << guide.color << ' ' << guide.locked;
    }
    if (!guides.str().empty())
        text += "  GUID 0" + guides.str() + '\n';
    const RulerRecord& rulers = document.rulers;
    add_line(text, "RULR 0", rulers.shown, rulers.snap_to_rulers, rulers.units, rulers.origin_x, rulers.origin_y,
             document.guides.shown, document.guides.snap_to_guides);
    if (document.wet.holds_paint)
        add_line(text, "FRNG 0", wet_fringe_value);
    describe_settings_of_masks(text, document);
    describe_objects(text, document, document, 1);
    return text;
}

}  // namespace canvora
