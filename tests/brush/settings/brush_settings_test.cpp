/*
 * Checks how brush variants are stored as 516-byte records and read back. One test sends a fully
 * filled variant through writing and reading, another patches single fields of zeroed records to
 * see how older versions are converted, and the last feeds in short and overfilled data. The
 * version at offset 114 decides how the fields after it are understood.
 */
#include "brush/settings/brush_settings.h"
#include "foundation/files/byte_order.h"
#include "platform/base/bytes.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

// A stored record of an older program: zeros but for these fields.
struct OldRecord {
    std::vector<uint8_t> data = std::vector<uint8_t>(516);

    OldRecord(int version, int method, int method_flags)
    {
        set(114, int16_t(version));
        set(116, int16_t(method));
        set(118, int16_t(method_flags));
    }
    // Returns the record itself, so that several fields can be patched in one expression before it
    // is read.
    template <class T> OldRecord& set(size_t offset, T value)
    {
        set_field<T>(data, offset, value);
        return *this;
    }
    // Calling value() makes a refused record fail the test at once rather than pass as a default
    // variant.
    BrushVariant read() const { return read_brush_variant(data).value(); }
};

}  // namespace

TEST(BrushVariants, ComeBackAsTheyWereStored)
{
    BrushVariant variant;
    variant.name = "Sharp Chalk";
    variant.flags = variant_selected | variant_has_colors;
    variant.color = 0x102030;
    variant.background_color = 0xFFEEDD;
    variant.brush_plugin = {"Bubbles", type_code("BUBL"), "Large"};
    variant.floater_plugin = {"Lens", type_code("LENS"), "Twice"};
    variant.dab = {dab_is_captured, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, {13, 14}};
    BrushMethodSettings& m = variant.method;
    m.method = 22;
    m.flags = method_random_grain | method_random_clone_source | method_soft_bristle_edge;
    m.stroke_type = rake_stroke;
    // The thirteen fields get 100 to 112, so two fields swapped in the record would show up.
    int32_t next = 100;
    for (Fixed* field : {&m.spacing, &m.min_spacing, &m.opacity, &m.grain, &m.jitter, &m.hue_variability,
                         &m.saturation_variability, &m.value_variability, &m.dryout, &m.wet_fringe,
                         &m.rake_contact_angle, &m.rake_brush_scale, &m.rake_turn_amount})
        *field = next++;
    int source = 0;
    for (ExpressionSource* field : {&m.size_expression, &m.opacity_expression, &m.grain_expression,
                                    &m.jitter_expression, &m.color_expression, &m.angle_expression,
                                    &m.resaturation_expression, &m.bleed_expression, &m.rank_expressions[0],
                                    &m.rank_expressions[1], &m.rank_expressions[2]})
        *field = ExpressionSource(source++ % 9 + 1);
    // Both values have the top bit of 16 set and would come back negative if they were read as
    // signed.
    m.resaturation_complement = 0xFEDC;
    m.bleed = 0xABCD;
    m.dryout_enabled = m.use_clone_color = m.spread_bristles = true;
    m.clone_type = 7;
    m.clone_options = 5;
    m.clone_location_randomness = 50;
    m.clone_time_randomness = 15;
    m.wet_diffusion = 20;
    m.bristle_count = 30;

    std::vector<uint8_t> data = write_brush_variant(variant);
    ASSERT_EQ(data.size(), 516u);
    EXPECT_EQ(read_brush_variant(data), variant);

    // Converts the data in place to the order used on disk, so the reading test above has to come
    // first.
    convert_record(type_code("QVVG"), data, RecordWay::to_disk);
    // Skips the two bytes of flags; the next three fields hold 1, 2 and 3, highest byte first.
    const std::vector<uint8_t> sizes(data.begin() + 2, data.begin() + 14);
    EXPECT_EQ(sizes, (std::vector<uint8_t>{0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3}));
    EXPECT_EQ(data[115], 5) << "the version";
    // The length byte of the name: "Sharp Chalk" has 11 characters.
    EXPECT_EQ(data[452], 11);
}

TEST(BrushVariants, OfOlderProgramsAreBroughtUpToDate)
{
    // Version 0 numbered its methods differently, and the flag takes part: 3 becomes 9 with it and
    // 1 without. In version 1 the same 3 stays 3.
    for (const auto& [stored, flags, method] :
         {std::tuple{3, 1, 9}, {3, 0, 1}, {12, 0, 12}, {1, 0, 2}, {4, 1, 8}, {0, 0, 0}})
        EXPECT_EQ(OldRecord(0, stored, flags).read().method.method, method) << stored << ", " << flags;
    EXPECT_EQ(OldRecord(1, 3, 1).read().method.method, 3);

    OldRecord record(2, 2, 0);
    // Fills both places an opacity can come from. Version 2 takes 0x4000 from the grain at offset
    // 6 and ignores 0x1234 at 68, which counts from version 3 on.
    record.set<int32_t>(114 + 6, 0x4000).set<uint8_t>(114 + 47, 4).set<int32_t>(114 + 68, 0x1234);
    EXPECT_EQ(record.read().method.opacity, 0x4000) << "there was only the grain";
    EXPECT_EQ(record.read().method.opacity_expression, ExpressionSource::pressure);
    EXPECT_EQ(record.set<int16_t>(114, 3).read().method.opacity, 0x1234);

    // Before version 5 the stroke type is worked out from flags, in this order: the dab flag 0x10
    // wins over method flag 2, which wins over the multi field.
    const struct { int dab_flags, method_flags, multi; StrokeType type; } strokes[] = {
        {0x10, 2, 1, nozzle_stroke}, {0, 2, 1, rake_stroke}, {0, 0, 1, multi_stroke}, {0, 0, 0, single_stroke},
    };
    for (const auto& s : strokes) {
        OldRecord old(4, 2, s.method_flags);
        old.set(0, int16_t(s.dab_flags)).set(114 + 56, int16_t(s.multi)).set(114 + 92, uint8_t(4)).set(114 + 110, int16_t(3));
        EXPECT_EQ(old.read().method.stroke_type, s.type);
        EXPECT_EQ(old.read().method.clone_type, 0);
        old.set<int16_t>(114, 5);       // now both are stored
        EXPECT_EQ(old.read().method.stroke_type, nozzle_stroke);
        EXPECT_EQ(old.read().method.clone_type, 4);
    }
    // Bristle fields left at zero are read as a thickness of 0.25 and a hair scale of 5.
    const BrushVariant bristles = OldRecord(5, 2, 0).read();
    EXPECT_EQ(bristles.dab.bristle_thickness, 0x4000);
    EXPECT_EQ(bristles.dab.bristle_hair_scale, 0x50000);
    EXPECT_EQ(bristles.method.color_expression, ExpressionSource::none);
}

TEST(BrushVariants, ThatAreDamagedAreRefusedOrMended)
{
    const std::vector<uint8_t> good = write_brush_variant({});
    EXPECT_FALSE(read_brush_variant({}));
    // One byte short of a full record is enough to be refused, while the 600 bytes below are
    // accepted.
    EXPECT_FALSE(read_brush_variant(std::span(good).first(515)));

    // A length byte of 255 cannot fit its field, so the strings come back empty and the rest of
    // the record is still read.
    std::vector<uint8_t> all_set(600, 0xFF);
    const auto variant = read_brush_variant(all_set);
    ASSERT_TRUE(variant);
    EXPECT_EQ(variant->brush_plugin.plugin, "") << "longer than its field";
    EXPECT_EQ(variant->name, "");
    EXPECT_FALSE(variant->method.dryout_enabled);
    // A wet fringe of 9 is lowered to 1, the same limit that scripts meet.
    set_field<Fixed>(all_set, 114 + 76, 9 * fixed_one);
    EXPECT_EQ(read_brush_variant(all_set)->method.wet_fringe, fixed_one);
}
