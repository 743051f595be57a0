#include "color/effects/effect.h"

#include "color/effects/effect_dialog.h"
#include "color/effects/using_sources.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/blend_by_alpha.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"

#include <algorithm>
#include <map>

namespace canvora {

static std::vector<const Effect*> effects;

void register_effect(const Effect& effect)
{
    const auto same_code = [&](const Effect* other) { return other->token.name.code == effect.token.name.code; };
    if (std::ranges::none_of(effects, same_code))
        register_script_commands({&effect.token, 1});
    effects.push_back(&effect);
}

std::string effect_string(StringId id) { return mtb_get_indexed_string(id.list, id.item); }

Values& effect_settings(const Effect& effect)
{
    static std::map<uint16_t, Values> settings;
    const auto [place, is_new] = settings.try_emplace(effect.token.name.code);
    if (is_new)
        place->second = start_values(effect);
    return place->second;
}

// Stored tokens may hold anything.
static void limit_to_text_range(const ScriptField& field, FieldValue& value)
{
    const auto [low, high] = field.range;
    if (low > high)
        return;
    if (field.type == FieldType::real || field.type == FieldType::float32) {
        value.real = std::clamp(value.real, low, high);
    } else {
        const double unit = field.type == FieldType::fixed ? fixed_one : 1;
        value.number = std::clamp(value.number, round_double(low * unit), round_double(high * unit));
    }
}

// The pixels

static Block copy_of(const Block& block, uint32_t* pixels)
{
    const Block copy{block.area, pixels, tile_side};
    for (int y = block.area.top; y < block.area.bottom; ++y)
        std::copy_n(block.row(y), block.width(), copy.row(y));
    return copy;
}

// What is seen becomes what its neighbors make of it, each as far as it is seen; what is hidden keeps to its own.
static void run_on_floater(const Engine& engine, const Source& before, const TiledBuffer& multiplied, const Block& block)
{
    const uint32_t clear = clear_top_byte(*before.target.picture);
    const auto is_clear = [=](uint32_t pixel) { return (pixel & 0xFF000000) == clear; };
    alignas(64) static uint32_t pixels[tile_pixels];
    const Block seen = copy_of(block, pixels);
    engine({before.target, before.saved, &multiplied}, seen);
    bool hides_some = false;
    for (int y = block.area.top; y < block.area.bottom && !hides_some; ++y)
        hides_some = std::any_of(block.row(y), block.row(y) + block.width(), is_clear);
    if (hides_some)
        engine(before, block);
    for (int y = block.area.top; y < block.area.bottom; ++y) {
        uint32_t *row = block.row(y), *seen_row = seen.row(y);
        for (int x = 0; x < block.width(); ++x)
            row[x] = is_clear(row[x]) ? row[x] : seen_row[x];
    }
}

static void run_engine(const Effect& effect, const Engine& engine, const Source& before, const TiledBuffer& multiplied,
                       const Block& block)
{
    const Target& target = before.target;
    if (multiplied.table)
        return run_on_floater(engine, before, multiplied, block);
    if (!target.limited || effect.mixes_itself)
        return engine(before, block);
    alignas(64) static uint32_t copy[tile_pixels];
    const Block changed = copy_of(block, copy);
    engine(before, changed);
    for (int y = block.area.top; y < block.area.bottom; ++y) {
        place_noise(target, y, block.area.left);
        blend_row_by_alpha(block.row(y), changed.row(y), block.width(), AlphaOf::destination);
    }
}

static void render(const Effect& effect, const Engine& engine, const Source& before, const TiledBuffer& multiplied, const Block& block)
{
    for (int y = block.area.top; y < block.area.bottom; ++y)
        before.read_row(y, block.area.left, {block.row(y), size_t(block.width())});
    visit_tiles(block.area, [&](int, int, const Rect& part) { run_engine(effect, engine, before, multiplied, block.part(part)); });
}

bool make_colors_for_effect(const Effect& effect, const Target& target, TiledBuffer& colors)
{
    return !effect.reads_neighbors || target.mask || copy_multiplied_by_opacity(*target.picture, colors);
}

void render_effect(const Effect& effect, const Engine& engine, const Target& target, const Block& block,
                   const TiledBuffer& multiplied)
{
    render(effect, engine, {target}, multiplied, block);
}

// `part` lies within one tile of the image, and so within one of a plane.
static void change_mask(const Effect& effect, const Engine& engine, EffectStep& step, const Rect& part)
{
    alignas(64) static uint32_t pixels[tile_pixels];
    const Block grays{part, pixels, tile_side};
    render(effect, engine, step.source(), {}, grays);
    const bool in_plane = step.source().target.mask->plane != nullptr;
    const int tile_width = in_plane ? tile_width_of<uint8_t> : tile_side, count = grays.width();
    Tile* tile = step.change_tile(part.left / tile_width, part.top / tile_side);
    for (int y = part.top; tile && y < part.bottom; ++y) {
        const int first = y % tile_side * tile_width + part.left % tile_width;
        const uint32_t* gray = grays.row(y);
        if (in_plane) {
            std::copy_n(gray, count, reinterpret_cast<uint8_t*>(tile->pixels) + first);
            continue;
        }
        for (int i = 0; i < count; ++i)
            tile->pixels[first + i] = gray[i] << 24 | (tile->pixels[first + i] & 0xFFFFFF);
    }
}

bool apply_effect(const Effect& effect, const Values& values, const Target& target)
{
    const Engine engine = effect.prepare(values, target);
    if (!engine)
        return false;
    EffectStep step(target, effect.token.name.code, effect_string(effect.progress_title));
    TiledBuffer multiplied;
    if ((effect.reads_neighbors && !step.keeps_old_tiles()) || !make_colors_for_effect(effect, target, multiplied)) {
        undo_error_pending = false;
        show_message(not_enough_memory);
        return false;
    }
    const int64_t total = int64_t(rect_width(target.rect)) * rect_height(target.rect);
    int64_t done = 0;
    visit_tiles(target.rect, [&](int column, int row, const Rect& part) {
        if (!step.goes_on(done, total))
            return;
        done += rect_width(part) * rect_height(part);
        if (target.mask)
            return change_mask(effect, engine, step, part);
        if (Tile* tile = step.change_tile(column, row)) {
            const TilePin pin(tile);
            uint32_t* first = tile->pixels + part.top % tile_side * tile_side + part.left % tile_side;
            run_engine(effect, engine, step.source(), multiplied, {part, first, tile_side});
        }
    });
    return step.finish(target.rect);
}

// The command

static void record_effect(const Effect& effect, const Values& values)
{
    if (effect.own_record)
        return effect.own_record(values);
    ByteWriter body;
    write_fields(body, effect.token, values);
    record_token({effect.token.name.code, effect.token.name.sub_code, body.bytes});
}

static bool run(const Effect& effect, Values values, bool played)
{
    if (!current_picture)
        return true;
    const std::optional<Target> target = effect.own_target ? effect.own_target(played)
                                                           : find_effect_target(effect.acts_on_masks,
                                                                                !played || effect.always_asks);
    if (!target || !target->picture)
        return target.has_value();
    for (const Knob& knob : effect.knobs) {
        if (knob.kind == Knob::using_popup && values[knob.field].number == using_clone_source && !clone_source_picture)
            values[knob.field] = knob.without_clone_source;
    }
    if (!played && effect.dialog) {
        if (effect.open_dialog)
            effect.open_dialog(values);
        if (!(effect.own_dialog ? effect.own_dialog(values, *target) : run_effect_dialog(effect, values, *target)))
            return false;
    }
    effect_settings(effect) = values;

    const struct NoiseScope {
        NoisePlace place = noise_place();
        ~NoiseScope() { set_noise_place(place); }
    } noise;
    set_noise_place({});
    if (!(effect.own_pass ? effect.own_pass(values, *target) : apply_effect(effect, values, *target)))
        return false;
    record_effect(effect, values);
    return true;
}

bool run_effect(const Effect& effect) { return run(effect, effect_settings(effect), false); }

bool play_effect(const Effect& effect, const Values& values)
{
    Values limited = values;
    size_t index = 0;
    for (const ScriptField& field : effect.token.fields)
        limit_to_text_range(field, limited[index++]);
    return run(effect, std::move(limited), true);
}

bool refuse_damaged_effect()
{
    constexpr int effect_is_damaged = 726;
    show_message(effect_is_damaged);
    return false;
}

bool play_effect_token(const PlayedToken& token)
{
    const Effect* found = nullptr;
    for (const Effect* effect : effects) {
        const TokenName& name = effect->token.name;
        if (name.code == token.code && (!found || name.sub_code == (token.sub_code & 1)))
            found = effect;
    }
    return play_effect(*found, {token.values.begin(), token.values.end()});
}

}  // namespace canvora
