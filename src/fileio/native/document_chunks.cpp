#include "fileio/native/document_chunks.h"

#include "fileio/native/layer_format.h"
#include "fileio/native/selection_chunks.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transform_source.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/dialogs/units.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <iterator>

namespace canvora {

namespace {

constexpr size_t annotation_size = 40, label_size = 32, guide_size = 10, note_size = 256;

using Bytes = std::span<const uint8_t>;

void read_paper_color(Picture& document, ByteReader& in)
{
    const int32_t color = read_i32(in);
    if (!in.failed)
        document.paper_color = color;
}

void write_paper_color(const Picture& document, ByteWriter& out)
{
    if (document.paper_color != -1)
        write_i32(out, document.paper_color);
}

void read_annotations(Picture& owner, ByteReader& in)
{
    while (in.rest.size() >= annotation_size) {
        Annotation& annotation = owner.annotations.emplace_back();
        for (Point* point : {&annotation.source, &annotation.destination}) {
            point->v = read_i16(in);
            point->h = read_i16(in);
        }
        const Bytes label = read_bytes(in, label_size);
        const auto end = std::find(label.begin(), label.end() - 1, 0);
        annotation.label = text_from_stored({label.begin(), end});
    }
}

void write_annotations(const Picture& owner, ByteWriter& out)
{
    for (const Annotation& annotation : owner.annotations) {
        for (Point point : {annotation.source, annotation.destination}) {
            write_i16(out, point.v);
            write_i16(out, point.h);
        }
        const std::string_view label = cut_text(annotation.label, label_size - 1);
        write_bytes(out, {reinterpret_cast<const uint8_t*>(label.data()), label.size()});
        write_zeros(out, label_size - label.size());
    }
}

void read_note(Picture& owner, ByteReader& in) { owner.note = read_counted_string(in, std::min(in.rest.size(), note_size)); }

void write_note(const Picture& owner, ByteWriter& out)
{
    if (!owner.note.empty())
        write_counted_string(out, owner.note, note_size);
}

void read_tiling(Picture& document, ByteReader& in)
{
    PictureTiling tiling;
    tiling.on = read_i16(in) != 0;
    tiling.mode = std::clamp(TilingMode(read_i16(in)), TilingMode::plain, TilingMode::shifted_columns);
    tiling.offset = read_i16(in);
    tiling.stored[0] = read_i16(in);
    tiling.stored[1] = read_i16(in);
    if (!in.failed)
        document.tiling = tiling;
}

void write_tiling(const Picture& document, ByteWriter& out)
{
    const PictureTiling& tiling = document.tiling;
    for (int16_t value : {int16_t(tiling.on), int16_t(tiling.mode), tiling.offset, tiling.stored[0], tiling.stored[1]})
        write_i16(out, value);
}

void load_guide_chunk(Picture& document, ByteReader& in)
{
    while (in.rest.size() >= guide_size) {
        const bool vertical = read_u8(in) != 0;
        Guide guide;
        guide.position = read_i32(in);
        guide.color = read_u32(in);
        guide.locked = read_u8(in) != 0;
        (vertical ? document.guides.vertical_guides : document.guides.horizontal_guides).push_back(guide);
    }
    for (auto* guides : {&document.guides.vertical_guides, &document.guides.horizontal_guides})
        std::ranges::stable_sort(*guides, std::greater(), &Guide::position);
}

void write_guides(const Picture& document, ByteWriter& out)
{
    for (const bool vertical : {true, false}) {
        for (const Guide& guide : vertical ? document.guides.vertical_guides : document.guides.horizontal_guides) {
            write_u8(out, vertical);
            write_i32(out, guide.position);
            write_u32(out, guide.color);
            write_u8(out, guide.locked);
        }
    }
}

void load_ruler_chunk(Picture& document, ByteReader& in)
{
    RulerRecord rulers;
    rulers.shown = read_u8(in) != 0;
    rulers.snap_to_rulers = read_u8(in) != 0;
    rulers.units = read_i16(in);
    rulers.origin_x = read_i32(in);
    rulers.origin_y = read_i32(in);
    const bool guides_shown = read_u8(in) != 0, snap_to_guides = read_u8(in) != 0;
    if (in.failed)
        return;
    if (rulers.units < unit_pixels || rulers.units > unit_picas)
        rulers.units = document.rulers.units;
    document.rulers = rulers;
    document.guides.shown = guides_shown;
    document.guides.snap_to_guides = snap_to_guides;
}

void write_rulers(const Picture& document, ByteWriter& out)
{
    const RulerRecord& rulers = document.rulers;
    write_u8(out, rulers.shown);
    write_u8(out, rulers.snap_to_rulers);
    write_i16(out, rulers.units);
    write_i32(out, rulers.origin_x);
    write_i32(out, rulers.origin_y);
    write_u8(out, document.guides.shown);
    write_u8(out, document.guides.snap_to_guides);
}

constexpr uint32_t fringe_chunk = type_code("FRNG");
void pass_over_wet_fringe(Picture&, ByteReader&) {}     // it is no part of the picture: find_wet_fringe

void write_wet_fringe(const Picture& document, ByteWriter& out)
{
    if (document.wet.holds_paint)
        write_i32(out, wet_fringe_value);
}

// A feature that reads its own chunk gets a row here.
struct ChunkForm {
    uint32_t type;
    void (*read)(Picture& owner, ByteReader& in);
    void (*write)(const Picture& owner, ByteWriter& out);       // writes nothing: no chunk
    bool of_floaters = false;                                   // floaters have it too
};
constexpr ChunkForm chunk_forms[] = {
    {type_code("PCOL"), read_paper_color, write_paper_color},
    {type_code("ANNO"), read_annotations, write_annotations, true},
    {type_code("NOTE"), read_note, write_note, true},
    {type_code("WRAP"), read_tiling, write_tiling},
    {type_code("GUID"), load_guide_chunk, write_guides},
    {type_code("RULR"), load_ruler_chunk, write_rulers},
    {fringe_chunk, pass_over_wet_fringe, write_wet_fringe},
    {outlines_chunk, adopt_document_friskets, write_outlines, true},
    {selection_chunk, read_selection, write_selection, true},
};

const ChunkForm* find_form(const StoredChunk& chunk, bool of_floater)
{
    const auto form = std::ranges::find(chunk_forms, chunk.type, &ChunkForm::type);
    return form != std::end(chunk_forms) && chunk.id == 0 && (form->of_floaters || !of_floater) ? form : nullptr;
}

// The settings of the stored masks have ids from 1 on, in the order of the masks.
void read_mask_settings(Picture& owner, const StoredChunk& chunk)
{
    if (chunk.id < 1 || size_t(chunk.id) > owner.masks.planes.size())
        return;
    MaskPlane& plane = *std::next(owner.masks.planes.begin(), chunk.id - 1);
    ByteReader in{chunk.data};
    skip_bytes(in, 1);
    const bool shown = read_u8(in) != 0;
    const uint16_t opacity = read_u16(in);
    const uint32_t color = read_u32(in);
    skip_bytes(in, 32);
    const std::string name = read_counted_string(in, std::min<size_t>(in.rest.size(), 256));
    if (in.failed)
        return;
    plane.shown = shown;
    plane.opacity = opacity;
    plane.color = color;
    if (!name.empty())
        plane.name = cut_text(name, 63);
}

void write_masks(ByteWriter& out, const Picture& owner)
{
    int16_t id = 0;
    for (const MaskPlane& plane : owner.masks.planes) {
        ByteWriter data;
        write_u8(data, 0);
        write_u8(data, plane.shown);
        write_u16(data, plane.opacity);
        write_u32(data, plane.color);
        write_zeros(data, 32);
        const std::string_view name = cut_text(plane.name, 63);
        write_counted_string(data, name, name.size() + 1);
        write_chunk(out, type_code("MASK"), ++id, data.bytes);
    }
}

// Returns false when outlines were damaged.
bool take_chunks(Picture& owner, std::vector<StoredChunk>& chunks, bool of_floater)
{
    bool whole = true;
    for (StoredChunk& chunk : chunks) {
        ByteReader in{chunk.data};
        if (chunk.type == type_code("MASK"))
            read_mask_settings(owner, chunk);
        else if (const ChunkForm* form = find_form(chunk, of_floater))
            form->read(owner, in);
        else
            owner.stored_chunks.push_back(std::move(chunk));
        whole &= chunk.type != outlines_chunk || !in.failed;
    }
    return whole;
}

void write_chunks(ByteWriter& out, const Picture& owner, bool of_floater)
{
    for (const ChunkForm& form : chunk_forms) {
        if (of_floater && !form.of_floaters)
            continue;
        ByteWriter data;
        form.write(owner, data);
        if (!data.bytes.empty())
            write_chunk(out, form.type, 0, data.bytes);
    }
    write_masks(out, owner);
    for (const StoredChunk& chunk : owner.stored_chunks)
        write_chunk(out, chunk.type, chunk.id, chunk.data, chunk.name);
}

// What groups and floaters have in common, and what only floaters have.
constexpr uint32_t parameters = type_code("IPAR");
constexpr size_t parameters_size = 340, parameter_name_size = 256, transform_offset = 288, transform_size = 48;
enum TransformMode : uint8_t { not_transformed, from_picture, from_pyramid };

ObjectChunks read_parameters(Cruiser& object, Bytes data)
{
    ObjectChunks result;
    if (data.size() < parameters_size)
        return result;
    ByteReader in{data};
    const Fixed feather = read_i32(in), feather_margin = read_i32(in);
    object.selected = read_u8(in) != 0;
    skip_bytes(in, 1);
    const uint8_t mode = read_u8(in);
    result.with_pyramid = mode == from_pyramid;
    skip_bytes(in, 1);
    const int16_t method = read_i16(in);
    result.transform.retain_mask = read_u8(in) != 0;
    skip_bytes(in, 1);
    result.transform.interpolation = read_i16(in);
    skip_bytes(in, 10);
    result.depth = std::max<int>(read_i16(in), 1);
    const uint16_t opacity = read_u16(in);
    const std::string name = read_counted_string(in, parameter_name_size);
    if (!name.empty())
        object.name = cut_text(name, max_object_name);
    in = {data.subspan(transform_offset)};
    result.transform.transform = read_transform(in);
    object.flags = read_u32(in);
    if (Picture* floater = image_of(&object)) {
        floater->selection.feather = feather;
        floater->selection.feather_on = feather > 0;
        floater->selection.feather_margin = feather_margin;
        floater->look.method = method < 0 || method > composite_luminosity ? int16_t(composite_normal) : method;
        floater->look.opacity = opacity;
        result.transformed = mode != not_transformed;
    }
    return result;
}

void write_parameters(ByteWriter& out, const Cruiser& object, int depth)
{
    const auto* floater = object.kind == ObjectKind::image ? static_cast<const Picture*>(&object) : nullptr;
    ByteWriter data;
    write_i32(data, floater ? floater->selection.feather : 0);
    write_i32(data, floater ? floater->selection.feather_margin : 0);
    write_u8(data, object.selected);
    const bool transformed = has_pending_transform(object);
    const TransformSettings settings = transformed ? transform_settings_of(*floater) : TransformSettings{};
    write_u8(data, 0);
    write_u8(data, !transformed ? not_transformed : floater->pending.source->is_pyramid ? from_pyramid : from_picture);
    write_u8(data, 0);
    write_i16(data, floater ? floater->look.method : 0);
    write_u8(data, settings.retain_mask);
    write_u8(data, 0);
    write_i16(data, settings.interpolation);
    write_i16(data, transformed);
    write_zeros(data, 8);
    write_i16(data, int16_t(depth));
    write_u16(data, floater ? floater->look.opacity : 0xFFFF);
    write_counted_string(data, cut_text(object.name, max_object_name), parameter_name_size);
    if (transformed)
        write_transform(data, settings.transform);
    else
        write_zeros(data, transform_size);
    write_u32(data, object.flags);
    write_chunk(out, parameters, 0, data.bytes);
}

}  // namespace

bool read_document_chunks(Picture& document, std::vector<StoredChunk> chunks)
{
    const bool whole = take_chunks(document, chunks, false);
    recount_mask_view(document);
    return whole;
}

std::optional<int32_t> find_wet_fringe(std::span<const StoredChunk> chunks)
{
    const auto chunk = std::ranges::find(chunks, fringe_chunk, &StoredChunk::type);
    if (chunk == chunks.end())
        return {};
    ByteReader in{chunk->data};
    const int32_t fringe = read_i32(in);
    return in.failed ? std::nullopt : std::optional(std::clamp(fringe, 0, fixed_one));
}

void write_document_chunks(ByteWriter& out, const Picture& document) { write_chunks(out, document, false); }

ObjectChunks take_object_chunks(Cruiser& object, std::vector<StoredChunk> chunks)
{
    ObjectChunks result;
    const auto found = std::ranges::find(chunks, parameters, &StoredChunk::type);
    if (found != chunks.end()) {
        result = read_parameters(object, found->data);
        chunks.erase(found);
    }
    if (Picture* floater = image_of(&object)) {
        result.outlines_damaged = !take_chunks(*floater, chunks, true);
        update_mask_view_flags(*floater);
        return result;
    }
    for (const StoredChunk& chunk : chunks) {
        ByteReader in{chunk.data};
        if (chunk.type == type_code("NOTE"))
            object.note = read_counted_string(in, std::min(in.rest.size(), note_size));
    }
    return result;
}

void write_object_chunks(ByteWriter& out, const Cruiser& object, int depth)
{
    write_parameters(out, object, depth);
    if (object.kind == ObjectKind::image) {
        write_chunks(out, static_cast<const Picture&>(object), true);
    } else if (!object.note.empty()) {
        ByteWriter note;
        write_counted_string(note, object.note, note_size);
        write_chunk(out, type_code("NOTE"), 0, note.bytes);
    }
}

}  // namespace canvora
