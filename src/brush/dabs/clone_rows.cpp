/*
 * Fills a caller's run with pixels of the clone source. Both public functions go through read_run,
 * which maps only the start of the run and reads on along the row from there. A tiling source is
 * read copy by copy; for any other, the run is filled with a background first and the part inside
 * the source is then written over it.
 */
#include "brush/dabs/clone_rows.h"

#include "brush/dabs/clone_mapping.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"

namespace canvora {

// Rounds down: with size 100, position -1 belongs to copy -1, where plain division would give 0.
static int tile_number(int position, int size) { return position / size - (position % size < 0); }

// Each row or column of copies lies `offset` further on than the one before.
static void read_repeated(const Picture& source, int y, int x, std::span<uint32_t> out)
{
    const PictureTiling& tiling = source.tiling;
    // Undoes the shift once, as the whole run lies in one row of copies: at height 100 and offset
    // 30, row 150 moves x back by 30.
    if (tiling.mode == TilingMode::shifted_rows)
        x -= tile_number(y, source.height) * tiling.offset;
    while (!out.empty()) {
        const int copy = tile_number(x, source.width), column = x - copy * source.width;
        // Here the shift depends on the copy, so the row is worked out anew for each piece.
        const int row = tiling.mode == TilingMode::shifted_columns ? y - copy * tiling.offset : y;
        // At least 1, so the loop ends. At width 100, a run of 200 from x = -30 is read as 30, 100
        // and 70 pixels.
        const size_t count = std::min(out.size(), size_t(source.width - column));
        read_tiled_row(source.image, row - tile_number(row, source.height) * source.height, column, out.first(count));
        out = out.subspan(count);
        x += int(count);
    }
}

static void read_run(int y, int x, std::span<uint32_t> out, bool on_paper)
{
    if (!clone_source_picture)
        return;
    const Picture& source = *clone_source_picture;
    const DabPlace place = map_clone_point({.row = y, .column = x});
    if (source.tiling.on)
        return read_repeated(source, place.row, place.column, out);
    std::fill(out.begin(), out.end(), on_paper ? uint32_t(source.paper_color) : 0);
    // A run of 20 from column -5 of a source 10 wide reads columns 0 to 9 into places 5 to 14.
    const int left = std::max(place.column, 0), right = std::min(place.column + int(out.size()), source.width);
    // Without left < right, the length could be negative and wrap as size_t.
    if (place.row >= 0 && place.row < source.height && left < right)
        read_tiled_row(source.image, place.row, left, out.subspan(size_t(left - place.column), size_t(right - left)));
}

void read_clone_source_row(int y, int x, std::span<uint32_t> out) { read_run(y, x, out, true); }
void read_clone_source_pixels(int y, int x, std::span<uint32_t> out) { read_run(y, x, out, false); }

}  // namespace canvora
