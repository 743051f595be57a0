#include "brush/nozzles/nozzle.h"

#include "brush/looks/look_library.h"
#include "floaters/geometry/planes.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "materials/images/nozzle_library.h"
#include "picture/document/picture.h"
#include "picture/document/picture_copy.h"
#include "script/tokens/text_line.h"
#include "shell/documents/documents.h"

namespace canvora {

Nozzle nozzle;
bool nozzle_use_brush_grid = false, nozzle_add_to_mask = false;

bool nozzle_grid_fits(const NozzleGrid& grid, const Picture& picture)
{
    const auto in_range = [](int count) { return count >= 1 && count <= max_nozzle_rank_count; };
    if (grid.ranks < 1 || grid.ranks > int(grid.counts.size()) || !std::ranges::all_of(grid.counts, in_range) ||
        grid.element_height <= 0 || grid.element_width <= 0)
        return false;
    int elements = 1;
    for (int rank = 0; rank < grid.ranks; ++rank)
        elements *= grid.counts[size_t(rank)];
    return (picture.height / grid.element_height) * (picture.width / grid.element_width) >= elements;
}

std::optional<NozzleGrid> parse_nozzle_description(std::string_view note, const Picture& picture)
{
    const std::string small_letters = lower_case_ascii(note);
    std::string_view rest = small_letters;
    const auto take = [&](std::string_view text) {
        skip_blanks(rest);
        const bool found = rest.starts_with(text);
        rest.remove_prefix(found ? text.size() : 0);
        return found;
    };
    const auto number = [&](int32_t& value) {
        skip_blanks(rest);
        return read_integer(rest, value);
    };
    NozzleGrid grid;
    if (!take("image") || !take("nozzle") || !number(grid.counts[0]))
        return std::nullopt;
    while (grid.ranks < int(grid.counts.size()) && take("by")) {
        if (!number(grid.counts[size_t(grid.ranks++)]))
            return std::nullopt;
    }
    const bool whole = take("items") && take("(") && take("height") && number(grid.element_height) && take(",") &&
                       take("width") && number(grid.element_width) && take(")");
    skip_blanks(rest);
    return whole && rest.empty() && nozzle_grid_fits(grid, picture) ? std::optional(grid) : std::nullopt;
}

std::string nozzle_description(const NozzleGrid& grid)
{
    std::string text = "image nozzle";
    for (int rank = 0; rank < grid.ranks; ++rank)
        text += (rank > 0 ? " by " : " ") + std::to_string(grid.counts[size_t(rank)]);
    return text + " items (height " + std::to_string(grid.element_height) + ", width " + std::to_string(grid.element_width) + ")";
}

void describe_nozzle(Picture& picture, const NozzleGrid& grid)
{
    picture.note = nozzle_description(grid);
    for (char& letter : picture.note)
        letter = letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter;
}

void use_nozzle(Owned<Picture> picture, const NozzleGrid& grid, bool from_file)
{
    if (nozzle.picture != nozzle.loaded)
        dispose_cruiser(nozzle.picture);
    dispose_cruiser(nozzle.loaded);
    nozzle = {picture.get(), grid, picture.get(), grid, fixed_one, from_file, {}};
    picture.release();
    announce_nozzle();
    deselect_brush_look();
    adjust_menus();
}

// Each element goes alone, so that it takes up neither its neighbors nor the colors under its clear pixels.
static bool resize_elements(const Picture& image, const NozzleGrid& from, Picture& sheet, const NozzleGrid& to)
{
    const auto new_element = [](const NozzleGrid& grid) {
        Owned<Picture> element = new_picture(grid.element_height, grid.element_width);
        if (element)
            element->look.floater_mask_on = true;
        return element;
    };
    const Owned<Picture> old = new_element(from), resized = new_element(to);
    const auto resample = [](const Plane& before, const Plane& after) { return resample_plane(before, after); };
    const int rows = sheet.height / to.element_height, columns = sheet.width / to.element_width;
    bool good = old && resized;
    for (int cell = 0; good && cell < rows * columns; ++cell) {
        const int row = cell / columns, column = cell % columns;
        const auto corner = [&](const NozzleGrid& grid) {
            return Point{int16_t(row * grid.element_height), int16_t(column * grid.element_width)};
        };
        const Point at = corner(from);
        const Rect area = make_rect(at.v, at.h, at.v + from.element_height, at.h + from.element_width);
        good = copy_picture_rect(image, area, *old, {}) && for_each_resampled_plane(*old, *resized, resample) &&
               copy_picture_rect(*resized, whole_picture(*resized), sheet, corner(to));
    }
    return good;
}

Owned<Picture> resized_nozzle(const Picture& image, NozzleGrid& grid, Fixed scale, bool as_document)
{
    if (scale == fixed_one)
        return resized_item(image, image.height, image.width, as_document);
    const NozzleGrid before = grid;
    scale = possible_scale(image, scale);
    // Changes the cell and returns the picture's side, which stays a whole number of cells.
    const auto scale_side = [&](int length, int& cell) {
        const int cells = length / cell;
        cell = std::max(std::min(scaled_length(cell, scale), max_scaled_side / cells), 1);
        return cells * cell;
    };
    const int height = scale_side(image.height, grid.element_height), width = scale_side(image.width, grid.element_width);
    Owned<Picture> sheet = as_document ? new_document_picture(height, width, untitled_file()) : new_picture(height, width);
    if (!sheet || !resize_elements(image, before, *sheet, grid)) {
        show_message(not_enough_memory);
        return nullptr;
    }
    if (!as_document)
        sheet->name = image.name;
    return sheet;
}

bool scale_nozzle(Fixed scale)
{
    Picture* scaled = nozzle.loaded;
    NozzleGrid grid = nozzle.loaded_grid;
    if (scaled && scale != fixed_one)
        scaled = resized_nozzle(*nozzle.loaded, grid, scale, false).release();
    if (!scaled && nozzle.loaded) {
        announce_nozzle();
        return false;
    }
    if (nozzle.picture != nozzle.loaded)
        dispose_cruiser(nozzle.picture);
    nozzle.picture = scaled;
    nozzle.grid = grid;
    nozzle.scale = scale;
    nozzle.sequence = {};
    announce_nozzle();
    return true;
}

}  // namespace canvora
