/*
 * Writes a shape with its sub-paths as bytes and reads it back. Each path is a header, its points,
 * one extra point, a note and then its sub-paths, recursively. Lists and single records differ in
 * one thing: a list has a 16-bit count of sub-paths after the note, while a record relies on the
 * count in the header. Writer and reader must go through the same fields in the same order. Stored
 * bounds are skipped in reading and computed again from the points.
 */
#include "shapes/paths/shape_stream.h"

#include "foundation/dialogs/messages.h"
#include "shapes/paths/path_walk.h"

namespace canvora {

// The length counts the whole header, with the length field itself: 22 bytes up to the bounds, 36
// for flags and name, 50 for the rest.
constexpr uint16_t header_length = 108, header_version = 2;
// A point has 4 bytes of flags, 3 positions of 8 and 3 words of 4, which makes 40.
constexpr size_t name_field = 32, point_size = 40;
// Cleared in writing and again in reading, so a stored shape that has them set doesn't bring them
// in.
constexpr uint32_t flags_never_stored = 0x20 | drawn_as_pixels;

static void write_position(ByteWriter& out, FixedPoint point)
{
    write_i32(out, point.x);
    write_i32(out, point.y);
}

static void write_shape_header(ByteWriter& out, const Shape& shape, int depth)
{
    write_u16(out, header_length);
    write_u16(out, header_version);
    write_i32(out, list_count(shape.sub_paths));
    write_i16(out, int16_t(ObjectKind::shape));
    write_i16(out, int16_t(depth));
    write_u8(out, shape.stored_bytes[0]);
    write_u8(out, shape.selected);
    for (const int16_t side : {shape.bounds.top, shape.bounds.left, shape.bounds.bottom, shape.bounds.right})
        write_i16(out, side);
    write_u32(out, shape.flags & ~flags_never_stored);
    write_counted_string(out, shape.name, name_field);
    write_zeros(out, 6);
    write_i16(out, int16_t(shape.type));
    // The join is in the high four bits: a bevel join with a round cap gives 0x21.
    write_u8(out, uint8_t(int(shape.join) << 4 | int(shape.cap)));
    write_u8(out, shape.stored_bytes[1]);
    write_u32(out, shape.fill_color);
    write_u32(out, shape.stroke_color);
    write_i32(out, shape.stroke_width);
    write_i32(out, shape.miter_limit);
    write_i16(out, shape.flatness);
    // max_shape_points is the largest number that fits this field; a bigger count would come back
    // negative and be refused.
    write_i16(out, int16_t(shape.points.size()));
    write_position(out, shape.fixed_bounds.min);
    write_position(out, shape.fixed_bounds.max);
    write_u16(out, shape.fill_opacity);
    write_u16(out, shape.stroke_opacity);
}

static void write_control_point(ByteWriter& out, const ControlPoint& point)
{
    write_u32(out, point.flags);
    for (const FixedPoint position : {point.anchor, point.control1, point.control2})
        write_position(out, position);
    for (const uint32_t word : point.stored)
        write_u32(out, word);
}

static void write_shape(ByteWriter& out, const Shape& shape, int depth, bool counted_lists)
{
    write_shape_header(out, shape, depth);
    for (const ControlPoint& point : shape.points)
        write_control_point(out, point);
    // One point more than the count says: the first again, or a blank one. A path of 4 points
    // takes 200 bytes here.
    write_control_point(out, shape.points.empty() ? ControlPoint{} : shape.points[0]);
    // Counts the length byte as well, and an empty note has not even that. A note of 4 plain
    // letters gives 5 and is followed by a zero to keep the length even.
    const size_t note_length = shape.note.empty() ? 0 : cut_text(shape.note, max_object_note).size() + 1;
    write_u16(out, uint16_t(note_length));
    if (note_length != 0)
        write_counted_string(out, shape.note, note_length);
    write_zeros(out, note_length % 2);
    if (counted_lists)
        write_u16(out, uint16_t(list_count(shape.sub_paths)));
    for (const Shape& sub_path : list_items<Shape>(shape.sub_paths))
        write_shape(out, sub_path, depth, counted_lists);
}

// A length byte that says more than the field holds is cut to it.
static std::string read_text_field(ByteReader& in, size_t size, size_t longest)
{
    const std::span<const uint8_t> field = read_bytes(in, size);
    // Without this, field[0] would not exist and size - 1 would wrap around for a size of 0.
    if (field.empty())
        return {};
    // In a field of 32 bytes a length byte of 40 is taken as 31.
    return std::string(cut_text(text_from_stored(field.subspan(1, std::min<size_t>(field[0], size - 1))), longest));
}

static bool read_shape_header(ByteReader& in, Shape& shape, int32_t& children)
{
    // With a wrong length the version isn't read, and the fields after it are read two bytes
    // early. Their values don't matter then, as the result is false.
    const bool known = read_u16(in) == header_length && read_u16(in) == header_version;
    children = read_i32(in);
    const bool is_shape = read_i16(in) == int16_t(ObjectKind::shape);
    shape.depth = std::max<int>(read_i16(in), 1);
    shape.stored_bytes[0] = read_u8(in);
    shape.selected = read_u8(in) != 0;
    skip_bytes(in, 8);
    shape.flags = read_u32(in) & ~flags_never_stored;
    shape.name = read_text_field(in, name_field, max_object_name);
    skip_bytes(in, 6);
    const auto type = ShapeType(read_i16(in));
    // Any other number becomes a plain path, so the enum holds only its named values.
    shape.type = type == ShapeType::rectangle || type == ShapeType::oval ? type : ShapeType::path;
    const int cap_and_join = read_u8(in), cap = cap_and_join & 15, join = cap_and_join >> 4;
    shape.cap = LineCap(cap <= 2 ? cap : 0);
    shape.join = LineJoin(join <= 2 ? join : 0);
    shape.stored_bytes[1] = read_u8(in);
    shape.fill_color = read_u32(in) & 0xFFFFFF;
    shape.stroke_color = read_u32(in) & 0xFFFFFF;
    shape.stroke_width = std::max(read_i32(in), 0);
    shape.miter_limit = read_i32(in);
    shape.flatness = std::clamp<int16_t>(read_i16(in), 0, 100);
    shape.point_count = read_i16(in);
    skip_bytes(in, 16);
    shape.fill_opacity = read_u16(in);
    shape.stroke_opacity = read_u16(in);
    // The negative count is refused here because the caller turns it into a size_t.
    return !in.failed && known && is_shape && shape.point_count >= 0;
}

static Owned<Shape> read_shape(ByteReader& in, int level, bool counted_lists)
{
    Owned<Shape> shape = alloc_shape();
    int32_t children = 0;
    // The level limit bounds the recursion. The header has to be read before the size is compared,
    // and the comparison comes before the resize, so a count without enough data behind it
    // allocates nothing. It includes the extra point: 3 points need 160 bytes.
    if (level > max_shape_levels || !read_shape_header(in, *shape, children) ||
        in.rest.size() < (size_t(shape->point_count) + 1) * point_size)
        return nullptr;
    shape->points.resize(size_t(shape->point_count));
    for (ControlPoint& point : shape->points) {
        point.flags = read_u32(in);
        // Braces fix the order of the two reads: x, then y.
        for (FixedPoint* position : {&point.anchor, &point.control1, &point.control2})
            *position = {read_i32(in), read_i32(in)};
        for (uint32_t& word : point.stored)
            word = read_u32(in);
    }
    skip_bytes(in, point_size);
    const size_t note_length = read_u16(in);
    shape->note = read_text_field(in, note_length, max_object_note);
    skip_bytes(in, note_length % 2);
    // Replaces the count from the header, which list data has as well.
    if (counted_lists)
        children = read_u16(in);
    // The longest note allowed is max_object_note and its length byte.
    if (in.failed || note_length > max_object_note + 1 || children < 0)
        return nullptr;
    // A count that is too high ends at the first sub-path that can't be read, and the whole shape
    // is given up with it.
    for (; children > 0; --children) {
        Owned<Shape> sub_path = read_shape(in, level + 1, counted_lists);
        if (!sub_path)
            return nullptr;
        append_sub_path(*shape, std::move(sub_path));
    }
    // Once at the top is enough, because the bounds of all sub-paths are computed along with it.
    if (level == 1)
        compute_shape_bounds(*shape);
    return shape;
}

std::vector<uint8_t> pack_shape_list(std::span<const Shape* const> shapes)
{
    ByteWriter out;
    write_u16(out, uint16_t(shapes.size()));
    for (const Shape* shape : shapes)
        write_shape(out, *shape, 1, true);
    return std::move(out.bytes);
}

std::optional<std::vector<Owned<Shape>>> unpack_shape_list(std::span<const uint8_t> bytes)
{
    ByteReader in{bytes};
    std::vector<Owned<Shape>> shapes;
    for (int left = read_u16(in); left > 0 && !in.failed; --left) {
        shapes.push_back(read_shape(in, 1, true));
        // A shape that can't be read leaves a null at the end of the vector and stops the loop;
        // the vector is then dropped, so the caller gets all shapes or none.
        in.failed = !shapes.back();
    }
    if (!in.failed)
        return shapes;
    show_message(damaged_shapes);
    return std::nullopt;
}

void write_shape_record(ByteWriter& out, const Shape& shape, int depth) { write_shape(out, shape, depth, false); }

// Gives null on damaged data without a message, and otherwise leaves `in` just behind the last
// sub-path.
Owned<Shape> read_shape_record(ByteReader& in) { return read_shape(in, 1, false); }

}  // namespace canvora
