/*
 * Swaps the byte order of picture records on their way to or from disk. The layout table pairs a
 * record type with a converter, which changes the bytes in place.
 */
#include "foundation/files/record_fields.h"

namespace canvora {

// A rectangle and its pixels. The size of a pixel follows from the length of the data.
static void pixels(RecordFields& r)
{
    // This span shares its bytes with the record, so reading the sides through it also converts
    // them.
    RecordFields bounds{r.data.first(std::min<size_t>(r.data.size(), 8)), r.way};
    int16_t sides[4];
    for (int i = 0; i < 4; ++i)
        sides[i] = deciding_word(bounds, 2 * i);
    const auto [top, left, bottom, right] = sides;
    const int64_t area = (int64_t(right) - left) * (int64_t(bottom) - top);
    // For a 10 by 10 rectangle, 400 bytes of data are converted as longs and 200 as words. With
    // 100 the pixels are single bytes and stay as stored.
    const int64_t stored = size_of(r) - 8;
    if (stored >= 4 * area)
        long_run(r, 8, stored);
    else if (stored >= 2 * area)
        word_run(r, 8, stored);
}

static void bounds_only(RecordFields& r) { rectangle(r, 0); }

static constexpr RecordLayout layouts[] = {
    {type_code("K3BS"), bounds_only}, {type_code("K3P8"), bounds_only},
    {type_code("K3BB"), pixels}, {type_code("K3PC"), pixels}, {type_code("X3IN"), pixels},
    {type_code("QVBI"), pixels}, {type_code("QVPI"), pixels}, {type_code("QVRI"), pixels},
    {type_code("SESP"), pixels}, {type_code("QVWI"), pixels}, {type_code("PICH"), pixels},
};

std::span<const RecordLayout> picture_layouts() { return layouts; }

}  // namespace canvora
