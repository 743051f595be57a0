/*
 * Describes by byte offsets where the numbers of further record types lie, for convert_record to
 * reach through material_layouts. Most layouts are fixed lists of words, longs and runs; others go
 * on with entries or a run to the end of the data. Bytes that no call names stay as they are
 * stored.
 */
#include "foundation/files/record_fields.h"

namespace canvora {

static void brush_variant(RecordFields& r)
{
    // No offset may be covered twice, as a second swap would undo the first. The run from 2 is 52
    // bytes long, so the next word is at 54.
    words(r, {0, 54, 56, 62, 64, 66, 68, 70, 114, 116, 118, 136, 154, 156, 158, 170, 172, 176, 178, 194, 196, 224, 450});
    long_run(r, 2, 52);
    long_run(r, 74, 40);
    longs(r, {58, 120, 124, 128, 132, 138, 142, 146, 162, 166, 182, 190, 202, 210, 214, 218,
              226, 230, 234, 238, 274, 354, 442, 446});
}

static void gradation(RecordFields& r)
{
    constexpr int ramp = 3;
    // The first word chooses what lies behind byte 32: plain longs, or the two tables of a ramp.
    const int16_t kind = deciding_word(r, 0);
    words(r, {2, 4, 6});
    long_run(r, 8, 24);
    if (kind != ramp) {
        // The length given is more than what is left behind 32; conversion ends with the data.
        long_run(r, 32, size_of(r));
        return;
    }
    // Points, then what lies between two of them.
    const int64_t points = (size_of(r) - 24) / 24;
    each_entry(r, 32, points, 16, [](RecordFields& point) {
        words(point, {0, 2});
        longs(point, {4, 8, 12});
    });
    each_entry(r, 32 + 16 * points, points - 1, 8, [](RecordFields& between) {
        words(between, {0, 2});
        longs(between, {4});
    });
}

static void floater(RecordFields& r)
{
    words(r, {0, 2, 6, 12, 14});
    longs(r, {8});
    word_run(r, 16, size_of(r));
}

static constexpr RecordLayout layouts[] = {
    {type_code("QVVG"), brush_variant},
    {type_code("BSDP"), [](RecordFields& r) {
        words(r, {0, 2, 4, 6});
        long_run(r, 8, 44);
        whole_entries(r, 52, 24, [](RecordFields& entry) { long_run(entry, 0, 24); });
    }},
    {type_code("PST2"), [](RecordFields& r) {
        words(r, {0});
        // The longs follow the single word directly, so they aren't aligned to 4 bytes.
        long_run(r, 2, size_of(r));
    }},
    {type_code("PPIC"), [](RecordFields& r) { word_run(r, 0, 20); }},
    {type_code("QVPG"), [](RecordFields& r) {
        words(r, {0, 2, 4, 6, 8});
        longs(r, {10, 14, 18});
    }},
    {type_code("ARPL"), [](RecordFields& r) {
        whole_entries(r, 0, 16, [](RecordFields& entry) { long_run(entry, 0, 16); });
    }},
    {type_code("FLOT"), floater},
    {type_code("FLO2"), floater},
    {type_code("QVRA"), gradation},
    {type_code("WEAV"), [](RecordFields& r) {
        words(r, {0, 2, 4, 6, 8, 10, 4108, 4110});
        longs(r, {5136});
        long_run(r, 5396, 1024);
    }},
};

std::span<const RecordLayout> material_layouts() { return layouts; }

}  // namespace canvora
