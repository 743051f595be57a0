/*
 * Puts a document into a file as a chain of layers, and can read such a file back to check it. The
 * canvas comes first, then the objects; nesting is told by the depth passed along with each
 * object. A layer is a header plus, as its kind needs, sections that point at planes of the
 * picture, chunks or a shape record, all handed to write_layer on one shared LayerWriter. The
 * first failure ends the walk, and flush_layers runs only when all layers went through.
 */
#include "fileio/native/native_writer.h"

#include "fileio/native/document_chunks.h"
#include "fileio/native/layer_reader.h"
#include "floaters/transforms/transform_source.h"
#include "picture/document/picture.h"
#include "shapes/paths/shape_stream.h"

#include <algorithm>
#include <cmath>

namespace canvora {

namespace {

constexpr double cm_per_inch = 2.54;

void set_resolution(LayerHeader& header, const Picture& document)
{
    double resolution = document.resolution;
    if (document.resolution_unit == 2) {
        header.flags |= layer_resolution_per_cm;
        resolution /= cm_per_inch;
    }
    // Fixed point with 16 bits of fraction, split over two header fields. 300 per inch is stored
    // as 300 and 0; with the per-cm flag it becomes 118.11, stored as 118 and 7224. The upper
    // limit keeps the whole part within 32767, so that it can't turn negative in int16_t.
    const int64_t stored = std::clamp<int64_t>(std::llround(resolution * fixed_one), 0, INT32_MAX);
    header.resolution = int16_t(stored >> 16);
    header.resolution_fraction = uint16_t(stored);
}

// Top bytes that no selection stands behind are 255; they are stored as 0, so that nobody
// takes them for one.
uint32_t kept_bits_of_canvas(const Picture& document)
{
    const SelectionState& selection = document.selection;
    return selection.pixel_selection || !selection.friskets.empty() ? 0xFFFFFFFF : 0x00FFFFFF;
}

void add_masks(std::vector<LayerSection>& sections, const Picture& owner)
{
    // Masks get consecutive section numbers without a gap. check_layer depends on this: it stops
    // at the first mask number that has no section.
    int number = section_first_mask;
    for (const MaskPlane& mask : owner.masks.planes)
        sections.push_back({number++, &mask.plane, whole_picture(owner)});
}

// Of a dry wet layer one pixel is stored.
LayerSection wet_section(const Picture& document)
{
    // Stays at one pixel when the layer is dry. With paint, the intersection replaces it by the
    // part of active_rect inside the picture, and when there is no such part the whole plane is
    // stored rather than nothing.
    Rect area = {0, 0, 1, 1};
    if (document.wet.holds_paint && !mtb_intersect_rect(document.wet.active_rect, whole_picture(document), area))
        area = whole_picture(document);
    return {section_wet, &document.wet.plane, area};
}

SaveFailure write_canvas(LayerWriter& out, const Picture& document)
{
    LayerHeader header;
    header.height = int16_t(document.height);
    header.width = int16_t(document.width);
    if (document.file.raw_rows)
        header.flags |= layer_raw_rows;
    set_resolution(header, document);
    std::vector<LayerSection> sections = {
        {section_image, &document.image, whole_picture(document), kept_bits_of_canvas(document)}};
    if (document.wet.plane.table) {
        sections.push_back(wet_section(document));
        header.flags |= layer_has_wet_paint;
        // The header repeats the rectangle of the section just added, so the two have to be set
        // together, before another section becomes the last one.
        header.wet = sections.back().area;
    }
    if (document.work_plane.table)
        sections.push_back({section_work, &document.work_plane, whole_picture(document)});
    add_masks(sections, document);
    ByteWriter chunks;
    write_document_chunks(chunks, document);
    return write_layer(out, header, sections, chunks.bytes);
}

// Calls itself for a floater with a pending transform, so one floater can take two layers in a
// row, both with the same depth. count_rows has to count whatever is written here.
SaveFailure write_floater(LayerWriter& out, const Picture& document, const Picture& floater, int depth)
{
    LayerHeader header;
    header.height = int16_t(floater.height);
    header.width = int16_t(floater.width);
    header.top = floater.bounds.top;
    header.left = floater.bounds.left;
    // Floaters have no resolution of their own in the file; the same header field carries their
    // opacity.
    header.resolution = int16_t(floater.look.opacity);
    header.feather = uint32_t(floater.selection.feather);
    const struct { bool on; LayerFlag flag; } flags[] = {
        {&floater == document.current_cruiser, layer_is_current},
        {floater.look.floater_mask_on, layer_floater_mask_on},
        {floater.look.floater_mask_inverted, layer_floater_mask_inverted},
        {floater.look.mask_on, layer_mask_on},
        {floater.look.mask_inverted, layer_mask_inverted},
        {document.file.raw_rows, layer_raw_rows},
    };
    for (const auto& [on, flag] : flags)
        header.flags |= on ? flag : 0;
    std::vector<LayerSection> sections = {{section_image, &floater.image, whole_picture(floater)}};
    if (floater.work_plane.table)
        sections.push_back({section_work, &floater.work_plane, whole_picture(floater)});
    add_masks(sections, floater);
    ByteWriter chunks;
    write_object_chunks(chunks, floater, depth);
    const SaveFailure failure = write_layer(out, header, sections, chunks.bytes);
    if (failure != SaveFailure::none || !has_pending_transform(floater))
        return failure;
    // Its source follows, so that the document needs no other file.
    const Picture* source = load_pyramid_level(*floater.pending.source, 0);
    // Level 0 is the source at full size. When it can't be loaded the save fails, since the layer
    // already written would otherwise stand there without its source.
    return source ? write_floater(out, document, *source, depth) : SaveFailure::unreadable_pixels;
}

// Stores only the group's own place and chunks, with no sections. Its members are left to
// write_objects.
SaveFailure write_group(LayerWriter& out, const Picture& document, const Group& group, int depth)
{
    LayerHeader header;
    header.top = group.bounds.top;
    header.left = group.bounds.left;
    if (&group == document.current_cruiser)
        header.flags |= layer_is_current;
    ByteWriter chunks;
    write_object_chunks(chunks, group, depth);
    return write_layer(out, header, {}, chunks.bytes);
}

SaveFailure write_shape(LayerWriter& out, const Picture& document, const Shape& shape, int depth)
{
    LayerHeader header;
    header.top = shape.bounds.top;
    header.left = shape.bounds.left;
    // The flag tells a reader that the layer holds a shape record in place of sections and chunks;
    // check_layer goes by it too.
    header.flags |= layer_is_shape | (&shape == document.current_cruiser ? layer_is_current : 0);
    ByteWriter record;
    write_shape_record(record, shape, depth);
    return write_layer(out, header, {}, {}, record.bytes);
}

// From back to front, a group before its members.
SaveFailure write_objects(LayerWriter& out, const Picture& document, const Group& owner, int depth)
{
    for (const Cruiser& object : list_items<Cruiser>(owner.objects)) {
        // Stands unless one of the three kinds below matches, so an object of another kind stops
        // the save instead of silently missing from the file.
        SaveFailure failure = SaveFailure::unknown_object;
        if (object.kind == ObjectKind::image)
            failure = write_floater(out, document, static_cast<const Picture&>(object), depth);
        else if (object.kind == ObjectKind::group)
            failure = write_group(out, document, static_cast<const Group&>(object), depth);
        else if (object.kind == ObjectKind::shape)
            failure = write_shape(out, document, static_cast<const Shape&>(object), depth);
        // Members follow only once the group's own layer is written. A group at depth 1 has its
        // members at depth 2, and the next object at depth 1 ends the group.
        if (failure == SaveFailure::none && object.kind == ObjectKind::group)
            failure = write_objects(out, document, static_cast<const Group&>(object), depth + 1);
        if (failure != SaveFailure::none)
            return failure;
    }
    return SaveFailure::none;
}

// Gives the total that progress is measured against, without the canvas. Groups add only what
// their members have, and shapes add nothing.
int64_t count_rows(const Group& owner)
{
    int64_t rows = 0;
    for (const Cruiser& object : list_items<Cruiser>(owner.objects)) {
        // A pending source is written as a layer of its own, so its rows count as well: a floater
        // 100 rows high with a source of 400 adds 500.
        if (has_pending_transform(object))
            rows += static_cast<const Picture&>(object).pending.source->levels[0].height;
        if (object.kind == ObjectKind::image)
            rows += static_cast<const Picture&>(object).height;
        else if (object.kind == ObjectKind::group)
            rows += count_rows(static_cast<const Group&>(object));
    }
    return rows;
}

}  // namespace

SaveFailure write_native_document(const Picture& document, OpenFile& file, StopWriting stop)
{
    LayerWriter out;
    out.stop = stop;
    out.file = &file;
    // Has to be known before the first layer is written.
    out.rows_in_all = document.height + count_rows(document);
    SaveFailure failure = write_canvas(out, document);
    if (failure == SaveFailure::none)
        failure = write_objects(out, document, document, 1);
    return failure != SaveFailure::none ? failure : flush_layers(out);
}

static bool check_layer(LayerReader& layer)
{
    std::vector<StoredChunk> chunks;
    if (!read_chunks(layer, chunks) || (layer.header.flags & layer_is_shape && !read_shape_layer(layer)))
        return false;
    // Sections below section_first_mask may each be absent, so all of them are tried. From there
    // on the first absent number ends the loop.
    for (int section = 0; section < section_first_mask || has_section(layer, section); ++section) {
        if (has_section(layer, section) && (!seek_layer_section(layer, section) || !check_rows(layer)))
            return false;
    }
    return true;
}

bool check_native_document(const OpenFile& file)
{
    BufferedReader reader;
    begin_buffered_read(reader, file.ref);
    LayerReader layer;
    int64_t base = 0;
    do {
        if (!open_layer_header(layer, reader, base) || !check_layer(layer))
            return false;
        // next_layer counts from the start of its own layer, so the distances are summed: 1000 and
        // then 500 put the third layer at 1500. Zero marks the last layer.
        base += layer.header.next_layer;
    } while (layer.header.next_layer != 0);
    return true;
}

}  // namespace canvora
