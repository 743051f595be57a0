/*
 * Describes by byte offsets where records of several types hold words, longs and colors.
 * convert_record finds the entry for a type through effect_layouts and runs its function on the
 * record. Where a count or size inside the record shapes the rest, deciding_word fetches it first.
 */
#include "foundation/files/record_fields.h"

namespace canvora {

static void lighting(RecordFields& r)
{
    words(r, {0, 2});
    // 4 bytes of words and 56 of longs end at 60, where the entries of 80 bytes begin.
    long_run(r, 4, 56);
    whole_entries(r, 60, 80, [](RecordFields& light) { long_run(light, 0, 80); });
}

static void color_groups(RecordFields& r)
{
    words(r, {0, 2, 4398});
    colors(r, 4, 8);
    word_run(r, 100, 20);
    // The distances fit 12 bytes a color: 42 + 11 * 12 = 174 and 42 + 21 * 12 = 294. The last
    // group ends at 2056 + 294 = 2350, where the word run starts.
    constexpr struct { int start, count; } groups[] = {
        {478, 11}, {652, 11}, {826, 11}, {1000, 11}, {1174, 21}, {1468, 21}, {1762, 21}, {2056, 21},
    };
    for (const auto& group : groups) {
        words(r, {group.start});
        colors(r, group.start + 2, 3);
        colors(r, group.start + 42, group.count);
    }
    word_run(r, 2350, 4 * 512);
}

static void mosaic(RecordFields& r)
{
    words(r, {0, 924, 926, 928, 930});
    const int64_t side = deciding_word(r, 2);
    colors(r, 68, 2);
    colors(r, 92, 4);
    colors(r, 204, 16 * 3);
    colors(r, 780, 12);
    color(r, 932);
    // A side of 4 makes 4 * 4 * 4 * 8 = 512 bytes; int64_t keeps the product from overflowing for
    // large sides.
    word_run(r, 1436, side * side * side * 8);
}

static constexpr RecordLayout layouts[] = {
    {type_code("DTAB"), [](RecordFields& r) {
        if (size_of(r) < 1000)          // the longer table holds single bytes
            word_run(r, 0, size_of(r));
    }},
    {type_code("LITP"), [](RecordFields& r) { words(r, {0, 2, 4, 6, 8}); }},
    {type_code("LITE"), lighting},
    {type_code("QVEP"), color_groups},
    {type_code("QVMX"), mosaic},
    {type_code("QVCM"), [](RecordFields& r) {
        const int16_t count = deciding_word(r, 0);
        // With a count of 3 the entries start at 2, 48 and 94.
        each_entry(r, 2, count, 46, [](RecordFields& entry) {
            longs(entry, {0, 4});
            words(entry, {10, 12});
        });
    }},
    {type_code("K5RE"), [](RecordFields& r) {
        const int16_t count = deciding_word(r, 0);
        words(r, {2});
        each_entry(r, 4, count, 42, [](RecordFields& entry) { long_run(entry, 10, 24); });
    }},
};

std::span<const RecordLayout> effect_layouts() { return layouts; }

}  // namespace canvora
