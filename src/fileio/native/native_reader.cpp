/*
 * Reads a native document. The first layer becomes the document itself, in read_document_layer;
 * read_objects then follows the chain of layers and hangs floaters, shapes and groups into the
 * document's tree. A Reading carries the file, the current layer and the results through all
 * steps. A Failure ends the reading and drops the document, while a LeftOut is noted and the
 * reading goes on. Of the two entries at the end, one shows progress and messages and the other
 * does neither.
 */
#include "fileio/native/native_reader.h"

#include "fileio/formats/file_contents.h"
#include "fileio/formats/top_bytes.h"
#include "fileio/native/document_chunks.h"
#include "fileio/native/layer_reader.h"
#include "fileio/native/selection_chunks.h"
#include "floaters/transforms/transform_source.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <utility>

namespace canvora {

namespace {

// What ends the reading: the message that tells why, or these.
enum Failure : int16_t {
    // The sign matters: read_native_document shows a message for values above none, and a stop by
    // the user is negative to end without one.
    none = 0, stopped_by_user = -1, damaged_rows = 17, no_room_for_picture = 73,
    unknown_pixels = 210, no_room_for_object = 249,
};
enum LeftOut : int16_t {
    damaged_shape_left_out = 549, plugin_floater_left_out = 565, transforms_left_out = 650, settings_left_out = 658,
};

constexpr int16_t reading_title = 1, object_name = 239;

// Derives from FileContents so that the results can be moved out as that part alone, while file,
// layer and bookkeeping end with the reading. The plain pointers point to objects that the
// document's tree owns.
struct Reading : FileContents {
    BufferedReader file;
    LayerReader layer;
    std::vector<Group*> containers;         // the document, and the groups that are still open inside it
    Cruiser* current = nullptr;
    int object_number = 1;
    std::vector<LeftOut> left_out;
    Picture* transformed = nullptr;         // the floater just read, if its source is to follow
    ObjectChunks transformed_chunks;
    std::vector<std::shared_ptr<TransformSource>> pyramids;     // built at the end: that has a progress of its own
};

bool show_reading_progress(const Reading& reading)
{
    // Progress is how far the file is read, not how many layers are done. An empty file counts as
    // length 1 to avoid dividing by 0. Callers take true as the user's wish to stop.
    return update_progress(int(buffered_position(reading.file) * 0xFFFF / std::max<int64_t>(reading.file.length, 1)));
}

void leave_out(Reading& reading, LeftOut what)
{
    // The document has to exist by now. The mark stays with it even when nobody shows the
    // messages; the list holds each kind once, so ten damaged shapes give one message.
    reading.document->file.incomplete = true;
    if (std::ranges::find(reading.left_out, what) == reading.left_out.end())
        reading.left_out.push_back(what);
}

// `corner` is where the section's first pixel goes in the plane. Sections of full size start at 0,
// 0; the wet layer covers only a rectangle and is put in its place.
Failure read_plane(Reading& reading, Section section, TiledBuffer& plane, Point corner = {})
{
    if (!seek_layer_section(reading.layer, section))
        return damaged_rows;
    std::vector<uint32_t> row(reading.layer.width);
    for (int y = 0; y < reading.layer.rows; ++y) {
        if (!read_layer_row(reading.layer, row))
            return damaged_rows;
        if (!write_tiled_row(plane, corner.v + y, corner.h, row))
            return no_room_for_picture;
        if (show_reading_progress(reading))
            return stopped_by_user;
    }
    return none;
}

// The rows above the first one with a selection were taken for those of a document without.
bool clear_top_bytes(TiledBuffer& image, int rows, std::span<uint32_t> row)
{
    for (int y = 0; y < rows; ++y) {
        read_tiled_row(image, y, 0, row);
        set_top_bytes(row, 0);
        if (!write_tiled_row(image, y, 0, row))
            return false;
    }
    return true;
}

Failure read_canvas(Reading& reading, bool has_selection)
{
    Picture& document = *reading.document;
    if (!seek_layer_section(reading.layer, section_image))
        return damaged_rows;
    std::vector<uint32_t> row(document.width), other(document.width);
    TopBytes top_bytes;         // files of documents without a selection hold 0, in memory that is 255
    for (int y = 0; y < document.height; ++y) {
        if (!read_layer_row(reading.layer, row))
            return damaged_rows;
        // Asked before this row is noted, to recognise the row where it changes. If seen() first
        // turns true at row 40, rows 0 to 39 were already stored with 255 on top and are set back
        // to 0, while row 40 and those below stay as read. When chunks tell of a selection,
        // nothing is altered from the start. `other` serves as the scratch row because `row` still
        // holds the pixels to be written.
        const bool seen_before = top_bytes.seen() || has_selection;
        note_top_bytes(top_bytes, row);
        if (!seen_before && !top_bytes.seen())
            set_top_bytes(row, 0xFF000000);
        else if (!seen_before && !clear_top_bytes(document.image, y, other))
            return no_room_for_picture;
        if (!write_tiled_row(document.image, y, 0, row))
            return no_room_for_picture;
        if (show_reading_progress(reading))
            return stopped_by_user;
    }
    document.selection.pixel_selection = has_selection || top_bytes.tell_selection();
    // Also what a script selects later limits fills and effects, but brushes only from frisket_draw_mode on.
    document.selection.marquee_shown = true;
    document.selection.mask_mode = document.selection.pixel_selection ? MaskMode::inside : MaskMode::off;
    return none;
}

Failure read_wet_layer(Reading& reading)
{
    Picture& document = *reading.document;
    WetLayer& wet = document.wet;
    if (!(reading.layer.header.flags & layer_has_wet_paint))
        return none;
    // Made in the size of the whole document, and even if no section follows, since the flag alone
    // says that there is a wet layer.
    if (!new_tiled_buffer(wet.plane, document.width, document.height))
        return no_room_for_picture;
    const Rect rect = reading.layer.header.wet;
    if (mtb_empty_rect(rect) || !has_section(reading.layer, section_wet))       // dry in files of others
        return none;
    const Failure failure = read_plane(reading, section_wet, wet.plane, {rect.top, rect.left});
    if (failure != none)
        return failure;
    // A layer without paint is stored as one dry pixel.
    uint32_t pixel = 1;
    // The pixel starts as 1, so a larger rectangle counts as painted without a look at it. Only
    // for the single pixel does the stored value decide, and 0 means dry.
    if (rect == Rect{0, 0, 1, 1})
        read_tiled_row(wet.plane, 0, 0, {&pixel, 1});
    wet.holds_paint = pixel != 0;
    if (wet.holds_paint)
        wet.active_rect = rect;
    return none;
}

Failure read_work_plane(Reading& reading, Picture& picture)
{
    if (!has_section(reading.layer, section_work))
        return none;
    if (!new_tiled_buffer(picture.work_plane, picture.width, picture.height))
        return no_room_for_picture;
    return read_plane(reading, section_work, picture.work_plane);
}

Failure read_masks(Reading& reading, Picture& owner, MaskKind kind)
{
    std::vector<uint8_t> row(owner.width);
    // Masks are numbered without gaps, so the first missing section ends the list. Too many of
    // them don't end the reading: the surplus is left out.
    for (int section = section_first_mask; has_section(reading.layer, section); ++section) {
        if (owner.masks.planes.size() == max_mask_planes) {
            leave_out(reading, settings_left_out);
            return none;
        }
        if (!seek_layer_section(reading.layer, section))
            return damaged_rows;
        MaskPlane& mask = owner.masks.planes.emplace_back();
        mask.name = default_mask_name(owner, kind);
        // The plane's width counts units of four bytes, and a mask has one byte per pixel. A width
        // of 10 needs (10 + 3) / 4 = 3 units, which hold 12 bytes.
        if (!new_tiled_buffer(mask.plane, (owner.width + 3) / 4, owner.height))
            return no_room_for_picture;
        for (int y = 0; y < owner.height; ++y) {
            if (!read_mask_row(reading.layer, row))
                return damaged_rows;
            if (!write_plane_row(mask.plane, y, 0, row))
                return no_room_for_picture;
            if (show_reading_progress(reading))
                return stopped_by_user;
        }
    }
    return none;
}

// What was read before the damage is good.
std::vector<StoredChunk> read_good_chunks(Reading& reading)
{
    std::vector<StoredChunk> chunks;
    if (!read_chunks(reading.layer, chunks))
        leave_out(reading, settings_left_out);
    return chunks;
}

Failure open_next_layer(Reading& reading, int64_t base)
{
    return open_layer_header(reading.layer, reading.file, base) ? none : damaged_rows;
}

Failure read_document_layer(Reading& reading, const FileSpec& spec)
{
    const Failure failure = open_next_layer(reading, 0);
    if (failure != none)
        return failure;
    const LayerHeader& header = reading.layer.header;
    if (!has_pixels(header))
        return damaged_rows;
    if (header.pixel_format != pixels_gray && header.pixel_format != pixels_argb)
        return unknown_pixels;
    if (!seek_layer_section(reading.layer, section_image))
        return damaged_rows;                        // before memory is taken for it
    reading.document = new_document_picture(header.height, header.width, spec);
    if (!reading.document)
        return no_room_for_picture;

    Picture& document = *reading.document;
    document.resolution = reading.layer.resolution;
    document.resolution_unit = header.flags & layer_resolution_per_cm ? 2 : 1;
    document.file.raw_rows = header.flags & layer_raw_rows && header.width * 4 <= max_coded_row;    // wider ones have to be

    // Read before the pixels, although they lie behind them: whether there is a selection decides
    // what read_canvas does with the top bytes. read_canvas then goes back to the image by itself.
    std::vector<StoredChunk> chunks = read_good_chunks(reading);
    const auto has = [&](uint32_t type) {
        return std::ranges::any_of(chunks, [&](const StoredChunk& chunk) { return chunk.id == 0 && chunk.type == type; });
    };
    // A selection_chunk tells the state outright, outlines only let it be concluded. Without the
    // former, the outlines are also handed on as paths below.
    const bool tells_state = has(selection_chunk), has_selection = tells_state || has(outlines_chunk);
    Failure part = read_canvas(reading, has_selection);
    // The first failure skips the planes that remain and is returned at the end.
    if (part == none)
        part = read_wet_layer(reading);
    if (part == none)
        part = read_work_plane(reading, document);
    if (part == none)
        part = read_masks(reading, document, MaskKind::stored);
    // Has to come before the chunks are moved away.
    reading.wet_fringe = find_wet_fringe(chunks);
    if (!read_document_chunks(document, std::move(chunks)))
        leave_out(reading, settings_left_out);
    settle_read_selection(document);
    if (!tells_state)
        reading.paths = document.selection.friskets;
    return part;
}

// Makes a group or an empty floater from the header; the pixels come later. Whenever it returns
// null it has set `failure`, which read_object_layer passes on unchecked.
Owned<Cruiser> make_object(Reading& reading, Failure& failure)
{
    const LayerHeader& header = reading.layer.header;
    if (!has_pixels(header)) {
        Owned<Cruiser> group(new Group);
        // Empty for now, with only the corner known. compute_group_bounds finds the size when all
        // members are there.
        group->bounds = make_rect(header.top, header.left, header.top, header.left);
        return group;
    }
    // Checked before memory is taken for a floater of the size that the header claims.
    if (header.pixel_format == pixels_plane || !seek_layer_section(reading.layer, section_image)) {
        failure = damaged_rows;
        return nullptr;
    }
    Owned<Picture> floater = new_picture(header.height, header.width);
    if (!floater) {
        failure = no_room_for_object;
        return nullptr;
    }
    CompositeLook& look = floater->look;
    // In the header of a floater the field for the resolution holds the opacity.
    look.opacity = uint16_t(header.resolution);
    look.floater_mask_on = header.flags & layer_floater_mask_on;
    look.floater_mask_inverted = header.flags & layer_floater_mask_inverted;
    look.mask_on = header.flags & layer_mask_on;
    look.mask_inverted = header.flags & layer_mask_inverted;
    floater->selection.feather = Fixed(header.feather);
    floater->selection.feather_on = floater->selection.feather > 0;
    floater->bounds = make_rect(header.top, header.left, header.top + header.height, header.left + header.width);
    return floater;
}

Failure read_floater_pixels(Reading& reading, Picture& floater)
{
    Failure failure = read_plane(reading, section_image, floater.image);
    if (failure == none)
        failure = read_work_plane(reading, floater);
    if (failure == none)
        failure = read_masks(reading, floater, MaskKind::floater_stored);
    return failure;
}

// Depth 1 is the document, 2 a group in it. The last group that was read and isn't closed
// yet takes what claims to lie deeper.
void place_object(Reading& reading, Owned<Cruiser> object, int depth)
{
    Group* group = group_of(object.get());
    const int deepest = group ? max_walk_levels - 1 : max_walk_levels;
    // Level 1 leaves just the document in the list. With document, A and B open, depth 2 closes B
    // and puts the object into A, while depth 5 is cut to 3 and goes into B. Groups may lie one
    // level less deep than other objects, so that their members still fit. The depth must not be
    // 0, as the list would be left without a container.
    const size_t level = std::min({size_t(depth), size_t(deepest), reading.containers.size()});
    reading.containers.resize(level);
    append_object(*reading.containers.back(), std::move(object));
    if (group)
        reading.containers.push_back(group);
}

// The floater keeps the rendering that the file has of it.
void give_source(Reading& reading, Picture& floater, Owned<Picture> picture)
{
    picture->selected = false;
    const std::shared_ptr<TransformSource> source = new_transform_source(std::move(picture));
    const ObjectChunks& chunks = reading.transformed_chunks;
    // The chunks are those of the floater, kept from the layer before. If its transform can't be,
    // the floater simply remains as the file rendered it.
    if (!is_possible_transform(*source, chunks.transform.transform))
        return leave_out(reading, transforms_left_out);
    set_pending_transform(floater, source, chunks.transform);
    if (chunks.with_pyramid)
        reading.pyramids.push_back(source);
}

void read_shape(Reading& reading)
{
    // A damaged shape costs only itself: the way to the next layer is in the header, not in the
    // shape.
    Owned<Cruiser> shape = read_shape_layer(reading.layer);
    if (!shape)
        return leave_out(reading, damaged_shape_left_out);
    if (reading.layer.header.flags & layer_is_current)
        reading.current = shape.get();
    ++reading.document->counters.shapes;
    // Taken out first, because the shape is gone from here once it is moved into the call.
    const int depth = shape->depth;
    place_object(reading, std::move(shape), depth);
}

Failure read_object_layer(Reading& reading)
{
    const uint16_t flags = reading.layer.header.flags;
    // A source has to lie directly behind its floater, so the expectation lasts for one layer. If
    // that layer has no pixels, the floater stays without a source and the layer is read as an
    // object of its own.
    Picture* transformed = std::exchange(reading.transformed, nullptr);
    if (transformed && !has_pixels(reading.layer.header))
        leave_out(reading, transforms_left_out);
    if (flags & layer_is_shape) {
        read_shape(reading);
        return none;
    }
    // Without pixels it would pass for a group below. One with pixels is read like other floaters.
    if (!has_pixels(reading.layer.header) && flags & layer_is_plugin_floater) {
        leave_out(reading, plugin_floater_left_out);
        return none;
    }
    Failure failure = none;
    Owned<Cruiser> object = make_object(reading, failure);
    if (!object)
        return failure;
    // The number rises for each floater and group that is made, also for a picture that turns out
    // to be a source. Shapes don't get here.
    object->name = cut_text(fill_format(mtb_get_indexed_string(general_strings, object_name),
                                        {std::to_string(reading.object_number++)}), max_object_name);
    Picture* floater = image_of(object.get());
    if (floater) {
        failure = read_floater_pixels(reading, *floater);
        if (failure != none)
            return failure;
    }
    const ObjectChunks chunks = take_object_chunks(*object, read_good_chunks(reading));
    if (chunks.outlines_damaged)
        leave_out(reading, settings_left_out);
    // This layer is the source of the floater before it. It passes into the transform instead of
    // the tree, and so can neither become the current object nor expect a source itself.
    if (transformed && floater) {
        give_source(reading, *transformed, Owned<Picture>(image_of(object.release())));
        return none;
    }
    if (chunks.transformed) {
        // Null for a group, which then awaits no source. For a floater the pointer stays good
        // after the move below, since only ownership passes to the tree.
        reading.transformed = floater;
        reading.transformed_chunks = chunks;
    }
    if (flags & layer_is_current)
        reading.current = object.get();
    place_object(reading, std::move(object), chunks.depth);
    return none;
}

// Files don't tell which groups were open. What is selected in a closed one could be neither seen nor used.
// Returns whether the group holds a selected object.
bool open_groups_around_selection(Group& group)
{
    bool holds = false;
    for (Cruiser& member : list_items<Cruiser>(group.objects)) {
        Group* inner = group_of(&member);
        // Goes to the innermost groups first, as each answer depends on the one below. A selected
        // floater in B, itself in A, opens both; a group beside them with nothing selected is
        // closed.
        if (inner)
            inner->open = open_groups_around_selection(*inner);
        holds |= member.selected || (inner && inner->open);
    }
    return holds;
}

Failure read_objects(Reading& reading)
{
    reading.containers = {reading.document.get()};
    while (reading.layer.header.next_layer != 0) {
        keep_memory_reserve();
        // Each layer begins behind the header before it, so the chain ends.
        if (reading.layer.header.next_layer < layer_header_size)
            return damaged_rows;
        // The distance counts from the layer just read, so the sum is made before opening replaces
        // its header.
        Failure failure = open_next_layer(reading, reading.layer.base + reading.layer.header.next_layer);
        if (failure == none)
            failure = read_object_layer(reading);
        if (failure != none)
            return failure;
    }
    // The last floater was promised a source, but no layer came after it.
    if (reading.transformed)
        leave_out(reading, transforms_left_out);
    for (const std::shared_ptr<TransformSource>& pyramid : reading.pyramids)
        build_image_pyramid(*pyramid);
    // These need the finished tree: bounds depend on all members, and open groups on all
    // selections. If several layers claim to be current, the last one has won.
    compute_group_bounds(*reading.document);
    open_groups_around_selection(*reading.document);
    if (reading.current)
        target_object(*reading.document, reading.current);
    return none;
}

}  // namespace

FileContents read_native_document_quietly(FileRef file)
{
    Reading reading;
    begin_buffered_read(reading.file, file);
    // The former value is put back afterwards instead of false, so a caller that had suppressed
    // progress itself keeps it so.
    const bool suppressed = std::exchange(progress_suppressed, true);
    const bool good = read_document_layer(reading, {}) == none && read_objects(reading) == none;
    progress_suppressed = suppressed;
    // Only the part that is a FileContents is moved out. What was left out is not told here, but
    // the document still carries its mark as incomplete.
    return good ? FileContents(std::move(reading)) : FileContents();
}

FileContents read_native_document(const FileSpec& spec, FileRef file)
{
    Reading reading;
    begin_buffered_read(reading.file, file);
    begin_progress(mtb_get_indexed_string(general_strings, reading_title));
    Failure failure = read_document_layer(reading, spec);
    if (failure == none)
        failure = read_objects(reading);
    end_progress();
    if (failure > none)
        report_unread_file(spec, reading.file, failure);
    // The stop has been dealt with. Left set, it would look like a stop of whatever runs next.
    if (failure == stopped_by_user)
        user_abort = false;
    if (failure != none)
        return {};
    // Only when the document could be read, and after the progress has ended. A failed reading has
    // shown its one message already.
    for (const LeftOut what : reading.left_out)
        show_caution_message(what);
    return FileContents(std::move(reading));
}

}  // namespace canvora
