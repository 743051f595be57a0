/*
 * Draws a sample of the current fill source and gives the bucket and wand sliders their values.
 * The sliders have a getter but no setter here, and showing both groups of settings is put off
 * until the palettes open.
 */
#include "palettes/pages/fill_pages.h"

#include "palettes/kit/control_procs.h"
#include "palettes/register_palettes.h"
#include "selection/fills/bucket_settings.h"
#include "selection/fills/fill_source.h"
#include "selection/wand/magic_wand.h"

#include <algorithm>

namespace canvora {

// White while the source can't be used.
static void draw_fill_with_preview(PaletteObject&, Pic& picture)
{
    std::ranges::fill(picture.pixels, 0xFFFFFF);
    const int height = picture.bounds.bottom, width = picture.bounds.right;
    const FillArea area = {nullptr, picture.bounds, {int16_t(height / 2), int16_t(width / 2)}};
    const FillRows rows = fill_source_is_available(get_fill_with()) ? begin_fill_source(area) : FillRows();
    // An empty rows ends the loop at once and leaves the white in place.
    for (int y = 0; rows && y < height; ++y)
        rows(y, 0, std::span(picture.pixels).subspan(size_t(y * width), size_t(width)));
    // Clears the top byte, the transparency, whatever the source wrote there, so the sample is
    // opaque.
    for (uint32_t& pixel : picture.pixels)
        pixel &= 0xFFFFFF;
}

void register_fill_pages()
{
    static constexpr AreaContent areas[] = {{"Fill With", draw_fill_with_preview}};
    register_area_contents(areas);
    // The bucket's whole numbers are scaled to Fixed, while the wand's settings go through as they
    // are.
    const SliderProcs sliders[] = {
        {"Set Bucket Tolerance", [] { return bucket_settings.tolerance * fixed_one; }},
        {"Set Bucket Color Feather", [] { return bucket_settings.feather * fixed_one; }},
        {"Set Wand Tolerance", [] { return wand_settings.tolerance; }},
        {"Set Wand Color Feather", [] { return wand_settings.feather; }},
    };
    register_sliders(sliders);
    announce_when_palettes_open(show_bucket_settings);
    announce_when_palettes_open(show_wand_settings);
}

}  // namespace canvora
