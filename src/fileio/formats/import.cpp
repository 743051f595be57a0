/*
 * Runs the import of a picture from the first byte to the final message. import_picture calls the
 * reader's function, which checks the claimed size and gets its document through make_document,
 * then hands its rows to fill_rows. That collects them in bands, which store_band spreads over the
 * tiles. A selection declared by select_by_top_bytes is only a flag until the reader is done;
 * settle_selection then goes through the finished pixels to see whether it is one.
 */
#include "fileio/formats/import.h"

#include "fileio/formats/top_bytes.h"
#include "foundation/dialogs/messages.h"
#include "platform/files/resources.h"
#include "selection/outlines/contour_cells.h"

namespace canvora {

// A picture whose pixels are all selected, or none of them, has no selection.
static Outcome settle_selection(Picture& document)
{
    TopBytes top_bytes;
    std::vector<uint32_t> row(size_t(document.width));
    for (int y = 0; y < document.height; ++y) {
        read_tiled_row(document.image, y, 0, row);
        note_top_bytes(top_bytes, row);
    }
    if (top_bytes.tell_selection()) {
        document.selection.selection_bounds = find_selection_bounds(document.image, whole_picture(document));
        return read_well;
    }
    document.selection.pixel_selection = document.selection.marquee_shown = false;
    if (top_bytes.all == unselected)
        return read_well;
    // The top bytes are alike but not `unselected`, as in a GIF whose transparent color no pixel
    // has. They are rewritten, so that a picture without a selection has the same top bytes
    // however it was read.
    for (int y = 0; y < document.height; ++y) {
        read_tiled_row(document.image, y, 0, row);
        set_top_bytes(row, unselected);
        if (!write_tiled_row(document.image, y, 0, row))
            return no_memory_for_picture;
    }
    return read_well;
}

void report_unread_file(const FileSpec& spec, const BufferedReader& reader, int message, std::string_view detail)
{
    constexpr int disk_failed = 690;
    // The disk error goes first: a reader that got too few bytes because of it would blame the
    // file's contents.
    if (reader.error == file_io_error)
        show_message_with(disk_failed, spec.name);
    else
        show_message_with(message, detail);
}

FileContents import_picture(const FileSpec& spec, FileRef file, int progress_title, Outcome (*read)(Import&))
{
    Import import;
    import.spec = spec;
    import.reader = reader_at(file);
    begin_progress(mtb_get_indexed_string(general_strings, progress_title));
    Outcome outcome = read(import);
    if (outcome == read_well && import.document->selection.pixel_selection)
        outcome = settle_selection(*import.document);
    end_progress();
    // The cancel has done its work once the reading has stopped, so the flag is cleared and
    // doesn't reach what runs next.
    if (outcome == ends_quietly)
        user_abort = false;
    else if (outcome != read_well)
        report_unread_file(spec, import.reader, outcome, import.detail);
    else if (import.caution)
        show_caution_message(import.caution);
    if (outcome != read_well)
        return {};
    // Moves out only the FileContents part. The spec, the reader and the message texts end with
    // this call.
    return FileContents(std::move(import));
}

BufferedReader reader_at(FileRef file, int64_t position)
{
    BufferedReader reader;
    begin_buffered_read(reader, file, position);
    return reader;
}

Outcome make_document(Import& import, int64_t height, int64_t width, bool long_enough, Outcome too_short)
{
    // The sides are still 64 bits wide here. They are narrowed to int only after this limit has
    // been passed.
    if (std::max(height, width) > longest_picture_side)
        return picture_too_large;
    if (!long_enough || std::min(height, width) < 1)
        return too_short;
    import.document = new_document_picture(int(height), int(width), import.spec);
    return import.document ? read_well : no_memory_for_picture;
}

MaskPlane* add_stored_mask(Picture& document, std::string_view name)
{
    MaskPlane* plane = new_mask_plane(document, document, name);
    if (plane) {
        plane->shown = false;
        add_mask_record(document, document, MaskKind::stored, plane->name, plane);
    }
    return plane;
}

void select_by_top_bytes(Picture& document)
{
    document.selection.pixel_selection = document.selection.marquee_shown = true;
}

// Goes tile by tile, which writes long stretches of memory. Row by row is less than half as fast.
static bool store_band(const RowTarget& target, const uint32_t* band, std::span<const int> places)
{
    Picture& picture = target.picture;
    const int right = std::min(target.left + target.width, picture.width);
    // Each step ends at a tile's edge. From left = 5 the first run has tile_side - 5 columns, and
    // the following ones start at column 0 of their tiles. With a negative left the loop starts at
    // 0, and x - target.left skips the columns that lie outside.
    for (int x = std::max(target.left, 0); x < right; x += tile_side - x % tile_side) {
        const int column = x / tile_side, count = std::min(tile_side - x % tile_side, right - x);
        for (size_t i = 0; i < places.size(); ++i) {
            const int y = places[i], row = y / tile_side;
            // The row was decoded all the same, because the file's later rows depend on its bytes
            // being used up.
            if (y < 0 || y >= picture.height)
                continue;
            // A new tile that will be set wholly need not be cleared first.
            const bool whole = count == tile_side && (row + 1) * tile_side <= picture.height;
            // Skipping the clearing is right only if the rows to come cover the tile's full width
            // and height. Once it has content it must be loaded for change, as rows of this band
            // or an earlier one are in it.
            Tile* tile = whole && !tile_entry(picture.image, column, row).has_content
                             ? load_tile_to_fill(picture.image, column, row)
                             : load_tile_to_change(picture.image, column, row);
            if (!tile)
                return false;
            // The same row of the tile to the right comes after this tile's rows.
            if (const Tile* next = x + count < right ? tile_entry(picture.image, column + 1, row).tile : nullptr)
                fetch_next_row(next->pixels + (y % tile_side - 1) * tile_side, tile_side);
            // Not memcpy: knowing that the run is short, the compiler makes a slow string instruction of that.
            std::copy_n(band + i * target.width + (x - target.left), count,
                        tile->pixels + y % tile_side * tile_side + x % tile_side);
        }
    }
    return true;
}

Outcome fill_rows(const RowTarget& target, const std::function<Outcome(std::span<uint32_t> row)>& decode)
{
    constexpr int band_rows = 24;
    const size_t width = size_t(target.width);
    std::vector<uint32_t> band(width * std::min(band_rows, target.height));
    int places[band_rows];
    for (int first = 0; first < target.height; first += band_rows) {
        const int count = std::min(band_rows, target.height - first);
        for (int i = 0; i < count; ++i) {
            // The place is noted per row because rows needn't be neighbors: those of an interlaced
            // file lie up to 8 apart.
            places[i] = target.top + (target.row_at ? target.row_at(first + i) : first + i);
            if (const Outcome failure = decode(std::span(band).subspan(i * width, width)))
                return failure;
        }
        if (!store_band(target, band.data(), {places, size_t(count)}))
            return no_memory_for_picture;
        // In 64 bits because the product outgrows int: the default range of 0xFFFF does so from
        // 32,769 rows on. With 100 rows the first band of 24 reports 65,535 * 24 / 100 = 15,728.
        const int64_t range = target.progress_to - target.progress_from;
        if (update_progress(target.progress_from + int(range * (first + count) / target.height)))
            return ends_quietly;
    }
    return read_well;
}

}  // namespace canvora
