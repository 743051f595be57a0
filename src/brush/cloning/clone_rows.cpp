/*
 * Reads runs of pixels from the clone source. A clone type that transforms goes to the current
 * sampler; for the others the start of the run is shifted once and the rest follows pixel by
 * pixel. A tiling source fills the whole run by repetition, while any other is cut to the picture,
 * so what lies outside keeps what was in the run before.
 */
#include "brush/cloning/clone_rows.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/cloning/clone_sampling.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"

namespace canvora {

// Reads a run that lies inside the picture.
using RowReader = void(const Picture& picture, int row, int column, std::span<uint32_t> out);

static void read_image(const Picture& picture, int row, int column, std::span<uint32_t> out)
{
    read_tiled_row(picture.image, row, column, out);
}

static void read_repeated(const Picture& source, RowReader* read, int y, int x, std::span<uint32_t> out)
{
    const size_t width = size_t(source.width);
    // Unless columns are shifted, a row repeats after each width, so one period is read and then
    // copied: for a width of 100 and a run of 250, 100 pixels are read, then 100 and 50 copied.
    // Shifted columns differ from one repeat to the next and are read in full.
    const size_t to_read = source.tiling.mode == TilingMode::shifted_columns ? out.size() : std::min(out.size(), width);
    read_repeated_run(source, y, x, out.first(to_read), [&](int row, int column, std::span<uint32_t> piece) {
        read(source, row, column, piece);
    });
    for (size_t done = to_read; done < out.size(); done += width)
        std::copy_n(out.begin(), std::min(width, out.size() - done), out.begin() + ptrdiff_t(done));
}

static void read_shifted(const Picture& source, RowReader* read, int y, int x, std::span<uint32_t> out)
{
    if (source.tiling.on)
        return read_repeated(source, read, y, x, out);
    // With x = -3, a run of 10 and a width of 5, columns 0 to 4 go to places 3 to 7 of the run.
    const int left = std::max(x, 0), right = std::min(x + int(out.size()), source.width);
    if (y >= 0 && y < source.height && left < right)
        read(source, y, left, out.subspan(size_t(left - x), size_t(right - left)));
}

static void read_transformed(int y, int x, std::span<uint32_t> out)
{
    // Filled first, because the sampler leaves the color of pixels that map outside the source.
    std::ranges::fill(out, uint32_t(current_picture ? current_picture->paper_color : -1));
    current_clone_sampler()({*clone_source_picture}, x, y, out);
}

static void read_mapped(int y, int x, std::span<uint32_t> out, bool on_paper)
{
    if (!clone_source_picture)
        return;
    if (clone_is_transformed())
        return read_transformed(y, x, out);
    const Picture& source = *clone_source_picture;
    const DabPlace place = map_clone_point({.row = y, .column = x});
    // A tiling source overwrites the whole run, so only the other kind needs a background.
    if (!source.tiling.on)
        std::ranges::fill(out, on_paper ? uint32_t(source.paper_color) : 0);
    read_shifted(source, read_image, place.row, place.column, out);
}

void read_clone_source_row(int y, int x, std::span<uint32_t> out) { read_mapped(y, x, out, true); }
void read_clone_source_pixels(int y, int x, std::span<uint32_t> out) { read_mapped(y, x, out, false); }

void read_clone_source_composite_row(int y, int x, std::span<uint32_t> out)
{
    if (!clone_source_picture)
        return;
    if (clone_is_transformed())
        return read_transformed(y, x, out);
    const Picture& source = *clone_source_picture;
    // Without objects and wet paint the image alone is the composite.
    const bool flat = list_is_empty(source.objects) && !source.wet.holds_paint;
    read_shifted(source, flat ? read_image : composite_picture_row, y, x, out);
}

}  // namespace canvora
