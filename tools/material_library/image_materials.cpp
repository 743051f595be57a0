/*
 * Makes patterns, nozzles and floaters out of blocks of drawing lines, and writes their libraries.
 * Textures and figures are kept by name in out.figures, where drawings look them up, so they have
 * to be made before the images that use them. An image is drawn on a canvas, turned into a picture
 * and collected in out.images with a small preview, while a larger view goes to out.samples.
 * write_image_libraries comes last and sorts the collected items into one file for each type.
 */
#include "materials.h"

#include "materials/records/library_items.h"
#include "picture/document/object_list.h"

#include <numeric>

using namespace canvora;

constexpr int clear_margin = 4;         // pixels round each element of a nozzle and each floater
constexpr int sample_side = 278;
constexpr uint32_t ground_color = 0xA9B7C4;     // of icons and the sheet; both white and dark things show on it

void make_texture(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    const int width = int(next_number(headline, 2, 1000)), height = int(next_number(headline, 2, 1000));
    expect_end(headline);
    if (!out.figures.textures.emplace(name, add_up_layers(block.body, width, height)).second)
        fail(block.headline, "the name is taken");
}

// Keeps the lines unread. They are carried out anew wherever the figure is drawn, so a mistake in
// them shows up only there.
void make_figure(const Block& block, Words& headline, Output& out)
{
    if (!out.figures.figures.emplace(next_item_name(headline), block.body).second)
        fail(block.headline, "the name is taken");
    expect_end(headline);
}

// The origin lies in the middle.
static Frame centered_in(const Canvas& canvas) { return {{float(canvas.width) / 2, float(canvas.height) / 2}}; }

// Returns the painted part with its margin.
static Rect checked_bounds(const Block& block, const Canvas& canvas)
{
    const Rect paint = painted_bounds(canvas);
    const Rect bounds = make_rect(paint.top - clear_margin, paint.left - clear_margin,
                                  paint.bottom + clear_margin, paint.right + clear_margin);
    // An empty canvas fails the same test: its bounds are all 0, and the margin takes them to -4.
    // Paint that starts at pixel 3 gives -1 and fails, while paint that starts at 4 passes.
    if (bounds.top < 0 || bounds.left < 0 || bounds.bottom > canvas.height || bounds.right > canvas.width)
        fail(block.headline, "it is empty, or leaves less than 4 clear pixels at an edge");
    return bounds;
}

static Canvas part_of(const Canvas& canvas, const Rect& part)
{
    return view_of(canvas, part, rect_width(part), rect_height(part));
}

static Owned<Picture> picture_of(const Block& block, const Canvas& canvas)
{
    Owned<Picture> picture = new_picture(canvas.height, canvas.width);
    const std::unique_ptr<Pic> pic = pic_of(canvas);
    const size_t width = size_t(canvas.width);
    for (int y = 0; y < canvas.height; ++y)
        if (!picture || !write_tiled_row(picture->image, y, 0, std::span(pic->pixels).subspan(size_t(y) * width, width)))
            fail(block.headline, "there is no room for it");
    picture->tiling = canvas.tiling;
    return picture;
}

static std::unique_ptr<Pic> on_ground(const Canvas& canvas)
{
    Canvas ground(canvas.width, canvas.height, rgba_of(ground_color));
    lay_canvas(canvas, ground, 0, 0);
    return pic_of(ground);
}

static Rect square_around(const Rect& rect, int side)
{
    // The square may reach beyond the canvas. Around a rect from 10 to 30 down and 0 to 60 across,
    // a side of 60 gives -10 to 50 down.
    const int top = (rect.top + rect.bottom - side) / 2, left = (rect.left + rect.right - side) / 2;
    return make_rect(top, left, top + side, left + side);
}

static std::vector<uint32_t> preview_of(const Canvas& canvas, const Rect& part)
{
    const Rect square = square_around(part, std::max(rect_width(part), rect_height(part)));
    return on_ground(view_of(canvas, square, item_preview_side, item_preview_side))->pixels;
}

static void store(const Block& block, Output& out, LibraryItem item)
{
    // Items of different types may share a name, since each type has a library of its own.
    const auto same_name = [&](const LibraryItem& other) { return other.type == item.type && other.name == item.name; };
    if (std::ranges::any_of(out.images, same_name))
        fail(block.headline, "the name is taken");
    out.images.push_back(std::move(item));
}

void make_pattern(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    const int width = int(next_number(headline, 8, 1000)), height = int(next_number(headline, 8, 1000));
    Drawing drawing{out.figures, {Canvas(width, height, rgba_of(0xFFFFFF))}, {}};
    Canvas& canvas = drawing.easel.canvas;
    // The tiling has to be set before the lines are drawn, so that paint crossing an edge comes in
    // again, half a tile along where rows or columns are shifted.
    if (take_word(headline, "rows"))
        canvas.tiling = {true, TilingMode::shifted_rows, int16_t(width / 2)};
    else if (take_word(headline, "columns"))
        canvas.tiling = {true, TilingMode::shifted_columns, int16_t(height / 2)};
    else
        canvas.tiling = {true};
    expect_end(headline);
    draw_lines(drawing, block.body, centered_in(canvas));
    store(block, out, {pattern_file_type, name, picture_of(block, canvas), preview_of(canvas, make_rect(0, 0, 96, 96))});
    // Four copies meet in the middle of the sample.
    out.samples.push_back(pic_of(part_of(canvas, square_around({}, sample_side))));
}

void make_nozzle(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    const int side = int(next_number(headline, 16, 200)), columns = int(next_number(headline, 1, 40));
    const bool turns = take_word(headline, "turns");
    if (!turns && !take_word(headline, "kinds"))
        fail(block.headline, "turns or kinds belongs after the second number");
    std::vector<float> sizes;
    // Without the word sizes the loop doesn't run. With it, all remaining numbers of the headline
    // are sizes, and each makes a row of the grid.
    for (const bool given = take_word(headline, "sizes"); given && !at_end(headline);)
        sizes.push_back(float(next_real(headline, 0.1, 1)));
    expect_end(headline);
    if (sizes.empty())
        sizes = {1};
    const int rows = int(sizes.size());

    Canvas grid(columns * side, rows * side), sample(2 * sample_side + 8, 170);
    // The seed depends on the name and the element alone, so other blocks don't change how an
    // element looks. Names with different sums lie at least 1000 seeds apart, which keeps their
    // elements from sharing seeds up to 1000 of them.
    const uint32_t seed = 1000 * std::accumulate(name.begin(), name.end(), 0u);
    std::vector<uint32_t> preview;
    for (int i = 0; i < columns * rows; ++i) {
        const int column = i % columns, row = i / columns;
        Drawing drawing{out.figures, {Canvas(side, side)}, std::mt19937(seed + uint32_t(i))};
        const Canvas& cell = drawing.easel.canvas;
        Frame frame = {centered_in(cell).origin, {sizes[size_t(row)], 0}, {0, sizes[size_t(row)]}};
        // Directions of strokes count counterclockwise from the right, and figures point up.
        const float direction = (float(column) + 0.5f) / float(columns);
        // Frames turn clockwise. The first of 4 columns has the direction 0.125, up and to the
        // right, and an upright figure gets there by 0.25 - 0.125, an eighth of a turn.
        draw_lines(drawing, block.body, turns ? turned(frame, full_turn * (0.25f - direction)) : frame);
        const Rect bounds = checked_bounds(block, cell);
        lay_canvas(cell, grid, column * side, row * side);
        // Shows an element of the last size. With 8 columns it is column 1, with fewer column 0,
        // so a preview is made whatever the numbers are.
        if (row == rows - 1 && column == columns / 8)
            preview = preview_of(cell, bounds);
        // Rounded up, so that 16 elements stand in lines of 6, 6 and 4.
        const int lines = 3, in_line = (columns * rows + lines - 1) / lines;
        // Cells of 80 pixels start at -10, 45 and 100 down, so an eighth of a cell reaches past
        // the top and the bottom of the sheet, where lay_canvas leaves it out.
        lay_canvas(cell, sample, (2 * (i % in_line) + 1) * sample.width / (2 * in_line) - side / 2,
                   (sample.height - side * 3 / 4) * (i / in_line) / (lines - 1) - side / 8);
    }
    const NozzleGrid ranks = {rows > 1 ? 2 : 1, {columns, rows, 1}, side, side};
    store(block, out, {nozzle_file_type, name, picture_of(block, grid), preview, {ranks}});
    out.samples.push_back(on_ground(sample));
}

static Owned<Picture> floater_of(const Block& block, const Canvas& canvas, const std::string& name)
{
    const Rect bounds = checked_bounds(block, canvas);
    Owned<Picture> floater = picture_of(block, part_of(canvas, bounds));
    floater->name = name;
    // Keeps the place of the cropped picture in the drawing, so that the members of a group stay
    // where they were drawn in relation to each other.
    floater->bounds = bounds;
    floater->look.floater_mask_on = true;
    return floater;
}

void make_floater(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    expect_end(headline);
    Canvas whole(sample_side, sample_side);
    const auto draw = [&](std::span<const Line> lines, const std::string& member) {
        // Each member starts on a clear canvas with the same random state, so a change in one
        // doesn't alter the others. Later members are laid over earlier ones.
        Drawing drawing{out.figures, {Canvas(whole.width, whole.height)}, {}};
        draw_lines(drawing, lines, centered_in(whole));
        lay_canvas(drawing.easel.canvas, whole, 0, 0);
        return floater_of(block, drawing.easel.canvas, member);
    };
    const auto begins_member = [](const Line& line) { return line.text.starts_with("member "); };
    Owned<Cruiser> object;
    // An empty body goes this way too, and fails in checked_bounds.
    if (block.body.empty() || !begins_member(block.body.front())) {
        object = draw(block.body, name);
    } else {
        Owned<Group> group(new Group);
        for (auto line = block.body.begin(); line != block.body.end();) {
            Words words(*line);
            next_word(words);
            const auto end = std::find_if(line + 1, block.body.end(), begins_member);
            append_object(*group, draw({line + 1, end}, next_item_name(words)));
            line = end;
        }
        compute_group_bounds(*group);
        object = std::move(group);
    }
    store(block, out, {floater_file_type, name, std::move(object), preview_of(whole, painted_bounds(whole))});
    out.samples.push_back(on_ground(whole));
}

bool write_image_libraries(const Output& out)
{
    static constexpr struct { uint32_t type; const char* name; } libraries[] = {
        {pattern_file_type, "Canvora.PTL"}, {nozzle_file_type, "Canvora.NZL"}, {floater_file_type, "Canvora.POR"}};
    for (const auto& library : libraries) {
        // A library is created even if it has no items. The first failure ends the work and leaves
        // the files made so far.
        const std::shared_ptr<AttrFile> file = create_attr_file(path_to_spec(out.folder + library.name), library.type);
        if (!file)
            return false;
        // A library lists its newest item first.
        for (auto item = out.images.rbegin(); item != out.images.rend(); ++item)
            if (item->type == library.type &&
                !write_floater_record(*file, *item->object, item->name, &item->nozzle, item->preview))
                return false;
    }
    return true;
}
