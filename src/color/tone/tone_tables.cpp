/*
 * Sends pixels through one table per channel, either for good in an engine or only in the drawing
 * of the document. The preview works through shared tables that `show` fills, and its destructor
 * resets them, so the pixels themselves stay untouched.
 */
#include "color/tone/tone_tables.h"

#include "picture/document/picture.h"
#include "picture/view/canvas_redraw.h"

#include <bit>
#include <numeric>

namespace canvora {

static_assert(std::endian::native == std::endian::little);      // a pixel's first byte is its blue

ColorLut identity_table()
{
    ColorLut table;
    std::iota(table.begin(), table.end(), 0);
    return table;
}

// A mask target uses the mask table for all three color bytes. The shifted tables are copied into
// the callable, so `tables` may go away before the pass runs. The top byte passes through
// unchanged.
Engine table_engine(const ColorLookupTables& tables, const Target& target)
{
    const ColorLookupTables used = target.mask ? same_tables(tables.mask) : tables;
    std::array<uint32_t, 256> red, green, blue;     // already in their places, which is faster than bytes
    for (size_t i = 0; i < 256; ++i) {
        red[i] = uint32_t(used.red[i]) << 16;
        green[i] = uint32_t(used.green[i]) << 8;
        blue[i] = used.blue[i];
    }
    return [=](const Source&, const Block& block) {
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            for (uint32_t& pixel : std::span(block.row(y), size_t(block.width()))) {
                const auto* bytes = reinterpret_cast<const uint8_t*>(&pixel);     // loading them beats shifting them out
                pixel = uint32_t(bytes[3]) << 24 | red[bytes[2]] | green[bytes[1]] | blue[bytes[0]];
            }
        }
    };
}

// Keeps a reference to the target, which must outlive the preview.
TablePreview::TablePreview(const Target& shown)
    : target(shown), forces_mask_view(shown.mask && shown.mask->kind == MaskKind::stored),
      marquee_was_shown(shown.document->selection.marquee_shown),
      area(shown.picture == shown.document ? shown.rect : shown.picture->bounds)
{
    if (forces_mask_view)
        force_mask_view(*target.document, true);
}

TablePreview::~TablePreview()
{
    // Tables, marquee and mask view are restored before the area is invalidated, so that the
    // redraw finds the normal state.
    reset_color_lookup_tables();
    target.document->selection.marquee_shown = marquee_was_shown;
    if (forces_mask_view)
        force_mask_view(*target.document, false);
    invalidate_picture_rect(*target.document, area);
}

void TablePreview::show(const ColorLookupTables& tables)
{
    red_lut = tables.red;
    green_lut = tables.green;
    blue_lut = tables.blue;
    mask_lut = tables.mask;
    // While a mask view is forced this stays false, even for identity tables.
    luts_identity = !forces_mask_view && tables == same_tables(identity_table());
    draw_changed_rect(*target.document, area);
}

void TablePreview::show_on_entire_image(bool on)
{
    // Turning it off brings the marquee back only if it was shown at the start. The area stays the
    // whole picture, and nothing is drawn until the next `show`.
    target.document->selection.marquee_shown = marquee_was_shown && !on;
    area = whole_picture(*target.document);
}

}  // namespace canvora
