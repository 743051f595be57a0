/*
 * Writes the brush in use as script tokens, and keeps the progress that no token tells in a small
 * block of bytes. Two tables name the tokens and how to read their values; put_variant names the
 * stored variant, then compares it with the current brush row by row. put_state sets materials,
 * nozzle and tool around that, in an order that a replay relies on: a choice precedes its changes.
 * The bytes are read back after the tokens were played.
 */
#include "brush/settings/brush_state.h"

#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/method_choice.h"
#include "floaters/transforms/transform_scripts.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/floater_items.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/patterns.h"
#include "materials/library_kinds.h"
#include "materials/weaves/weave_library.h"
#include "picture/compositing/wet_rows.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "script/recorder/recording.h"
#include "selection/fills/bucket_settings.h"
#include "selection/floating/dropping.h"
#include "selection/library/path_library.h"
#include "selection/wand/magic_wand.h"
#include "shapes/objects/shape_attributes.h"
#include "shell/tools/tools.h"

#include <algorithm>

namespace canvora {

namespace {

// `differs` only decides whether the token is written; the number in it comes from value_of either
// way.
struct StateRow {
    TokenName token;
    int (*get)(const BrushSettings& brush) = nullptr;                           // null: it has a slider
    bool (*differs)(const BrushSettings& a, const BrushSettings& b) = nullptr;  // null: `get` tells
};

using Method = BrushMethodSettings;
// Shared by the row in method_rows, the test in put_changed that skips it, and put_state, which
// writes it ahead of the variant.
constexpr TokenName fringe_slider = "wet_fringe_slider";

// These make a plain function of a member or a bit, so that the constexpr tables can hold its
// address. Those for bits return 0 or 1: an option with the bit 4 is written as 1.
template <ExpressionSource Method::*field> int source(const BrushSettings& brush) { return int(brush.method.*field); }
template <size_t rank> int rank_source(const BrushSettings& brush) { return int(brush.method.rank_expressions[rank]); }
template <Fixed Method::*field> int value(const BrushSettings& brush) { return brush.method.*field; }
template <MethodFlag which> int flag(const BrushSettings& brush) { return (brush.method.flags & which) != 0; }
template <uint8_t option> int clone_option(const BrushSettings& brush) { return (brush.method.clone_options & option) != 0; }

// Rounded logarithms may be the same where the settings are not. Both sizes follow from both sliders.
bool sizes_differ(const BrushSettings& a, const BrushSettings& b)
{
    // The sliders are compared as well, because rounding can give the same sizes for different
    // sliders.
    return a.dab.min_size != b.dab.min_size || a.dab.max_size != b.dab.max_size ||
           brush_size_sliders(a.dab) != brush_size_sliders(b.dab);
}

// With dryout off in both, the distances left in them don't count: 300 against 500 is then no
// difference.
bool dryout_differs(const BrushSettings& a, const BrushSettings& b)
{
    return a.method.dryout_enabled != b.method.dryout_enabled || (a.method.dryout_enabled && a.method.dryout != b.method.dryout);
}

// When one of these is written, "build" follows.
constexpr StateRow shape_rows[] = {
    {"random_cloning", flag<method_random_clone_source>},
    {"size_slider", nullptr, sizes_differ},
    {"plus_or_minus_size_slider", nullptr, sizes_differ},
    {"percent_of_size_slider"},
    {"base_angle_slider"},
    {"thinness_slider"},
    {"brush_tip", [](const BrushSettings& brush) -> int { return brush.dab.tip_profile; }},
    {"delta_angle_slider"},
    {"angle_delta_slider"},
    {"dab_type", [](const BrushSettings& brush) { return int(get_dab_type(brush.dab)); }},
    {"thickness_slider"},
    {"clumpiness_slider"},
    {"hair_scale_slider"},
    {"scale_size_slider"},
};

// No "build" follows these. A token named for a slider may still have its own `get`, as the three
// variabilities do; value_of then looks for no slider. The order of the rows is the order of the
// tokens.
constexpr StateRow method_rows[] = {
    {"method", [](const BrushSettings& brush) { return method_for_scripts(brush.method.method); }},
    {"stroke_type", [](const BrushSettings& brush) -> int { return brush.method.stroke_type; }},
    {"clone_type", [](const BrushSettings& brush) -> int { return brush.method.clone_type; }},
    {"obey_source_selection", clone_option<clone_obeys_selection>},
    {"copy_source_selection", clone_option<clone_copies_selection>},
    {"4_pt_tiling", clone_option<clone_four_point_tiling>},
    {"random_grain", flag<method_random_grain>},
    {"edge_soften", flag<method_soft_bristle_edge>},
    {"penetration_slider"},
    {"advance_slider"},
    {"min_advance_slider"},
    {"jitter_slider"},
    {"hue_variability_slider", value<&Method::hue_variability>},
    {"saturation_variability_slider", value<&Method::saturation_variability>},
    {"value_variability_slider", value<&Method::value_variability>},
    {"expression_palette_radius", source<&Method::size_expression>},
    {"expression_palette_jitter", source<&Method::jitter_expression>},
    {"clone_jitter_amount_slider"},
    {"clone_jitter_time_slider"},
    {"use_clone_color", [](const BrushSettings& brush) -> int { return brush.method.use_clone_color; }},
    {"expression_palette_penetration", source<&Method::grain_expression>},
    {"n_multi_slider"},
    {"expression_palette_color", source<&Method::color_expression>},
    {"resaturation_slider"},
    {"bleed_slider"},
    {"resat_taper_slider", nullptr, dryout_differs},
    {"expression_palette_concentration", source<&Method::opacity_expression>},
    {"concentration_slider"},
    {"spread_bristles", [](const BrushSettings& brush) -> int { return brush.method.spread_bristles; }},
    {"expression_palette_angle", source<&Method::angle_expression>},
    {fringe_slider},
    {"contact_slider"},
    {"expression_palette_resaturation", source<&Method::resaturation_expression>},
    {"expression_palette_bleed", source<&Method::bleed_expression>},
    {"bristle_scale_slider"},
    {"turn_angle_slider"},
    {"post_diffuse_slider"},
    {"rank_1", rank_source<0>},
    {"rank_2", rank_source<1>},
    {"rank_3", rank_source<2>},
};

int value_of(const StateRow& row, const BrushSettings& brush)
{
    if (row.get)
        return row.get(brush);
    // The slider found is used at once, so a row without `get` must have a token whose sub_code is
    // that of a brush slider.
    const auto slider_code_of = [](const BrushSlider& slider) { return slider.token.sub_code; };
    return std::ranges::find(brush_sliders(), row.token.sub_code, slider_code_of)->setting.get(brush);
}

// What differs from the stored variant. Without one a replay starts from any brush, and needs
// them all. Returns false if nothing was written.
bool put_changed(Recording& recording, std::span<const StateRow> rows, const std::optional<BrushVariant>& stored)
{
    bool changed = false;
    for (const StateRow& row : rows) {
        // This slider changes the wet paint in all pictures, which only a wet brush may do.
        if (recording.of_run && row.token.sub_code == fringe_slider.sub_code && !is_wet_method(current_brush.method.method))
            continue;
        const int now = value_of(row, current_brush);
        // An empty `stored` is tested first, as nothing can be read from it. For a plain row, 40
        // in both writes nothing, while 41 against a stored 40 writes 41. A row with `differs`
        // goes by that alone, even if both numbers are equal.
        if (!stored || (row.differs ? row.differs(current_brush, *stored) : now != value_of(row, *stored))) {
            put_command(recording, row.token, {now});
            changed = true;
        }
    }
    return changed;
}

}  // namespace

// The variant's token must come first, since the rows after it are changes to it. Without a stored
// variant no name is written, and the rows have to describe the whole brush.
void put_variant(Recording& recording)
{
    std::optional<BrushVariant> stored = stored_brush_variant();
    if (stored)
        put_command(recording, "variant",
                    {library_name_in(recording, brush_library.file), brush_choice.brush, current_variant_name()});
    // Dropping the copy makes put_changed write the rows whether or not they differ, except the
    // fringe of a brush that isn't wet.
    if (recording.of_run)               // the user may store another variant under that name before the replay
        stored.reset();
    // One build serves all the shape tokens before it, and is left out if there were none. The
    // method rows need no build, so their result goes unused.
    if (put_changed(recording, shape_rows, stored))
        put_command(recording, "build", {0});
    put_changed(recording, method_rows, stored);
}

// Without `with_fill_materials` the gradation, the weave and the pattern's options are left out,
// but a pattern change is still written. Options come after the choice of their material, to apply
// to the item just chosen.
static void put_state(Recording& recording, bool with_fill_materials)
{
    // What the last wet brush had set. The brush that follows changes it if it is wet.
    if (recording.of_run)
        put_command(recording, fringe_slider, {wet_fringe_value});
    put_variant(recording);
    put_texture_token(recording);
    put_portfolio_change(recording);
    if (with_fill_materials) {
        put_item_choice(gradation_library, recording);
        put_item_choice(weave_library, recording);
    }
    // A look that doesn't clone leaves the user the clone source, with its tiling.
    const bool with_pattern = recording.kind != SessionKind::brush_look || brush_clones();
    // This holds back both the pattern change here and the pattern's options at the end, so that
    // the options never go out without the choice.
    if (with_pattern)
        put_pattern_change(recording);
    put_path_library_change(recording);
    put_nozzle(recording);
    put_command(recording, "use_brush_grid", {nozzle_use_brush_grid});
    put_command(recording, "add_to_mask", {nozzle_add_to_mask});
    put_command(recording, "new_tool", {current_tool});
    if (with_fill_materials && gradation_library.file != no_res_file)
        put_gradation_options(recording);
    if (with_fill_materials && weave_library.file != no_res_file)
        put_weave_changes(recording);
    if (with_fill_materials && with_pattern)
        put_pattern_options(recording);
}

void put_brush_state(Recording& recording) { put_state(recording, true); }

void record_brush_state()
{
    // Choosing the materials again would undo their changes in a replay.
    record_in_each([](Recording& recording) { put_state(recording, false); });
}

// Two bytes for each rank of the sequence, then one for the pending destination and one for the
// flag after it. Nothing in the block marks a field, so resume_brush_progress must read them in
// this very order.
std::vector<uint8_t> store_brush_progress()
{
    ByteWriter out;
    for (const int turn : nozzle.sequence)
        write_u16(out, uint16_t(turn));
    write_u8(out, uint8_t(clone_state.destination_pending));
    write_u8(out, clone_state.record_destination);
    return out.bytes;
}

void resume_brush_progress(std::span<const uint8_t> stored)
{
    if (stored.empty())                 // by an older build
        return;
    ByteReader in{stored};
    // The remainder keeps a turn inside the grid of the nozzle now in use: a stored 7 in a rank of
    // 5 becomes 2. So the nozzle must be in place before this runs.
    for (size_t rank = 0; rank < nozzle.sequence.size(); ++rank)
        nozzle.sequence[rank] = read_u16(in) % nozzle.grid.counts[rank];
    // No more points can be pending than there are: a stored 4 with 2 points becomes 2.
    const int pending = std::min<int>(read_u8(in), clone_state.point_count);
    // The new number is in place before the mapping is built, and an unchanged one builds nothing.
    if (std::exchange(clone_state.destination_pending, pending) != pending)
        build_clone_mapping();
    clone_state.record_destination = read_u8(in);
}

void register_brush_state()
{
    // The brush goes into each recording, the next group into all but looks, and the last into
    // those `of_run`, whatever their kind. The brush comes first because the bucket's options must
    // follow its materials.
    brush_hooks.put_state = [](Recording& recording) {
        put_brush_state(recording);
        if (recording.kind != SessionKind::brush_look) {        // a look is used in any picture
            put_clone_points(recording);
            put_grain_position(recording);
            put_command(recording, "drop_with_mask", {drop_with_mask});
            put_bucket_options(recording);                      // after the materials, each of which would be what it fills with
        }
        if (recording.of_run) {         // a script leaves its player's own defaults alone
            put_default_shape_attributes(recording);
            put_duplicate_transform(recording);
            if (current_picture)        // without one they can't be played, and at the start they need not be
                put_wand_options(recording);
        }
    };
}

}  // namespace canvora
