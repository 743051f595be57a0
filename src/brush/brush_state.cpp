#include "brush/brush_state.h"

#include "brush/brush_choice.h"
#include "brush/brush_controls.h"
#include "brush/brush_sliders.h"
#include "brush/paper_library.h"
#include "materials/library_kinds.h"
#include "script/recording.h"
#include "script/script_hooks.h"
#include "shell/tools.h"

namespace canvora {

namespace {

// What has no slider.
struct StateRow {
    TokenName token;
    int (*get)(const BrushSettings& brush);
};

using Method = BrushMethodSettings;
template <ExpressionSource Method::*field> int source(const BrushSettings& brush) { return int(brush.method.*field); }
template <size_t rank> int rank_source(const BrushSettings& brush) { return int(brush.method.rank_expressions[rank]); }
template <Fixed Method::*field> int value(const BrushSettings& brush) { return brush.method.*field; }
template <MethodFlag which> int flag(const BrushSettings& brush) { return (brush.method.flags & which) != 0; }
template <uint8_t option> int clone_option(const BrushSettings& brush) { return (brush.method.clone_options & option) != 0; }

constexpr StateRow shape_rows[] = {
    {"brush_tip", [](const BrushSettings& brush) -> int { return brush.dab.tip_profile; }},
    {"dab_type", [](const BrushSettings& brush) { return int(dab_type(brush.dab)); }},
};

constexpr StateRow method_rows[] = {
    {"method", [](const BrushSettings& brush) -> int { return brush.method.method; }},
    {"stroke_type", [](const BrushSettings& brush) -> int { return brush.method.stroke_type; }},
    {"clone_type", [](const BrushSettings& brush) -> int { return brush.method.clone_type; }},
    {"obey_source_selection", clone_option<1>},
    {"copy_source_selection", clone_option<2>},
    {"4_pt_tiling", clone_option<4>},
    {"random_cloning", flag<method_random_clone_source>},
    {"random_grain", flag<method_random_grain>},
    {"edge_soften", flag<method_soft_bristle_edge>},
    {"spread_bristles", [](const BrushSettings& brush) -> int { return brush.method.spread_bristles; }},
    {"use_clone_color", [](const BrushSettings& brush) -> int { return brush.method.use_clone_color; }},
    {"hue_variability_slider", value<&Method::hue_variability>},
    {"saturation_variability_slider", value<&Method::saturation_variability>},
    {"value_variability_slider", value<&Method::value_variability>},
    {"expression_palette_radius", source<&Method::size_expression>},
    {"expression_palette_jitter", source<&Method::jitter_expression>},
    {"expression_palette_penetration", source<&Method::grain_expression>},
    {"expression_palette_concentration", source<&Method::opacity_expression>},
    {"expression_palette_color", source<&Method::color_expression>},
    {"expression_palette_angle", source<&Method::angle_expression>},
    {"expression_palette_resaturation", source<&Method::resaturation_expression>},
    {"expression_palette_bleed", source<&Method::bleed_expression>},
    {"rank_1", rank_source<0>},
    {"rank_2", rank_source<1>},
    {"rank_3", rank_source<2>},
};

// Writes what differs from the stored variant.
struct StateWriter {
    Recording& recording;
    const BrushSettings& stored;

    // Commands of features that aren't here have nothing to tell.
    void put(TokenName name, int value) const
    {
        if (command_of({name.code, name.sub_code, {}}))
            put_command(recording, name, {value});
    }

    bool put_changed(std::span<const StateRow> rows) const
    {
        bool changed = false;
        for (const StateRow& row : rows) {
            if (row.get(current_brush) == row.get(stored))
                continue;
            put(row.token, row.get(current_brush));
            changed = true;
        }
        return changed;
    }

    bool put_changed_sliders(bool of_shape) const
    {
        bool changed = false;
        for (const BrushSlider& slider : brush_sliders()) {
            const Fixed now = slider.setting.get(current_brush);
            if ((slider.effect != BrushSlider::on_strokes) != of_shape || now == slider.setting.get(stored))
                continue;
            put(slider.token, now);
            changed = true;
        }
        return changed;
    }
};

}  // namespace

void put_brush_state(Recording& recording)
{
    const BrushSettings stored = stored_brush_variant().value_or(BrushVariant());
    const StateWriter out{recording, stored};
    if (brush_choice.variant >= 0)
        put_command(recording, "variant",
                    {library_name_for_scripts(brush_library.file.name), brush_choice.brush, current_variant_name()});

    // Not one after the other in a condition: each writes what it finds.
    const bool sliders_changed = out.put_changed_sliders(true), shape_changed = out.put_changed(shape_rows);
    if (sliders_changed || shape_changed)
        out.put("build", 0);
    out.put_changed(method_rows);
    out.put_changed_sliders(false);
    put_paper(recording);
    out.put("new_tool", current_tool);
}

void record_brush_state()
{
    const auto state = create_memory_recording();
    put_brush_state(*state);
    std::span<const uint8_t> rest = state->tokens;
    for (Token token; token_at(rest, token) == TokenResult::good; rest = rest.subspan(token_header_size + token.body.size()))
        record_token(token);
}

void register_brush_state() { script_hooks.put_brush_state = put_brush_state; }

}  // namespace canvora
