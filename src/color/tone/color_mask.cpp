#include "color/active_colors.h"
#include "color/effects/effect_list.h"
#include "color/tone/color_ranges.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/mask_steps.h"
#include "selection/outlines/byte_rows.h"
#include "selection/state/selection_changes.h"
#include "selection/state/selection_commands.h"

// Color Mask writes into a mask, and Color Select into the selection, how close each pixel lies to
// a chosen color. Both read colors, so their Target names no mask.

namespace canvora {

namespace {

constexpr int inverts = range_color + 1;
constexpr StringId masking_title = {general_strings, 356};

struct Closeness {
    explicit Closeness(const Values& values) : range(build_color_range_weights(values)), inverted(values[inverts].number != 0) {}

    // As mask bytes: 0 is selected.
    void of_row(const uint32_t* pixels, int count, uint8_t* out) const
    {
        HlsRow row;
        row_to_hls12(pixels, count, row);
        for (int i = 0; i < count; ++i)
            out[i] = uint8_t(std::min(inverted ? range.weight(row, i) : fixed_one - range.weight(row, i), 0xFFFF) >> 8);
    }

    ColorRangeWeights range;
    bool inverted;
};

Engine tinting_engine(const Values& values, const Target&)
{
    return [closeness = Closeness(values)](const Source& before, const Block& block) {
        std::array<uint32_t, tile_side> tint;
        tint.fill(mask_color);
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint8_t bytes[tile_side];
            uint16_t weights[tile_side];
            closeness.of_row(block.row(y), block.width(), bytes);
            for (int i = 0; i < block.width(); ++i)
                weights[i] = uint16_t((255 - bytes[i]) * 257);
            place_noise(before.target, y, block.area.left);
            mix_run(block.row(y), tint.data(), weights, block.width());
        }
    };
}

// A cancel or a failure takes back the step, which must be the newest, and returns false.
bool color_mask_engine(const Values& values, const Target& target, MaskPlane* plane_or_null)
{
    const Closeness closeness(values);
    const BytePlane mask = bytes_of(*target.picture, plane_or_null);
    const uint32_t failures = tile_failure_count;
    begin_progress(effect_string(masking_title));
    visit_tiles(target.rect, [&](int, int, const Rect& part) {
        if (update_progress(part.top * 0xFFFF / target.rect.bottom))
            return;
        const size_t count = size_t(rect_width(part));
        for (int y = part.top; y < part.bottom; ++y) {
            uint32_t pixels[tile_side];
            uint8_t bytes[tile_side];
            read_tiled_row(target.picture->image, y, part.left, {pixels, count});
            closeness.of_row(pixels, int(count), bytes);
            write_byte_row(mask, y, part.left, {bytes, count});
        }
    });
    end_progress();
    user_abort |= failures != tile_failure_count;
    return !take_back_if_cancelled(*target.document, newest_undo_record(target.document));
}

bool begin_step(Picture& document, const Mask& mask)
{
    const MaskStep step = begin_mask_step(document, mask, color_mask_effect.token.name.code);
    if (step && !step.record) {
        report_no_room_for_undo();
    }
    return step && step.record;
}

std::optional<Target> find_masked_picture(bool)
{
    Picture& document = *current_picture;
    const Mask* mask = get_current_mask(&document);
    if (mask && !(mask = commit_owner_of_mask(document, *mask)))
        return std::nullopt;
    Picture& picture = mask ? owner_of_mask(document, *mask) : document;
    return Target{&document, &picture, whole_picture(picture)};
}

// While the image's selection is the current mask, a new one is made.
bool apply_color_mask(const Values& values, const Target& target)
{
    const RecordingPause pause;
    Picture& document = *target.document;
    Mask* mask = get_current_mask(&document);
    if (!mask || mask->kind == MaskKind::image_selection)
        mask = add_stored_mask(document, document, new_mask_step);
    else if (!begin_step(document, *mask))
        return false;
    if (!mask || !color_mask_engine(values, target, mask->plane))
        return false;
    finish_mask_step(document, *mask);
    if (mask->kind == MaskKind::stored)
        set_current_mask(document, mask);       // which deselects
    return true;
}

std::optional<Target> find_canvas(bool played)
{
    Picture& document = *current_picture;
    if (!played && query_selection(&document).floating)
        deselect_floaters_and_record(document);
    return document.current_cruiser ? Target{} : Target{&document, &document, whole_picture(document)};
}

bool apply_color_select(const Values& values, const Target& target)
{
    const RecordingPause pause;
    Picture& document = *target.document;
    const Mask selection;
    if (!begin_step(document, selection))
        return false;
    clear_pixel_selection();
    if (!color_mask_engine(values, target, nullptr))
        return false;
    retrace_selection_marquee(nullptr);
    set_frisket_draw_mode(MaskMode::inside);
    refresh_selection_controls();
    finish_mask_step(document, selection);
    return true;
}

constexpr std::initializer_list<ScriptField> fields = {
    range_field(0), range_field(1), range_field(2), range_field(3), range_field(4), range_field(5), range_color_field,
    {FieldType::word, {0, 255}, on_off_row(221)},
};
constexpr std::initializer_list<Knob> knobs = {
    range_slider(4, 0, 0), range_slider(4, 0, 1), range_slider(4, 0, 2), range_slider(4, 0, 3), range_slider(4, 0, 4),
    range_slider(4, 0, 5), {Knob::check_box, 10, inverts},
};
constexpr std::initializer_list<double> start = {0.2, 1, 1, 1, 1, 1, 0, 0};

constexpr Effect color_range_effect(std::string_view command, TokenName name, int16_t title,
                                    decltype(Effect::own_target) find, decltype(Effect::own_pass) apply)
{
    return {
        .command = command,
        .token = {name, needs_document,
                  "hf %10.5f he %10.5f sf %10.5f se %10.5f vf %10.5f ve %10.5f red %d green %d blue %d inv %d",
                  fields, play_effect_token},
        .start = start,
        .dialog = 139,
        .dialog_title = {interface_strings, title},
        .knobs = knobs,
        .open_dialog = [](Values& values) { values[range_color] = current_color(); },
        .picture_cursor = dropper_cursor,
        .click_in_picture = [](Values& values, const Target& target, Point point) {
            values[range_color] = pick_range_color(target, point);
        },
        .prepare = tinting_engine,
        .own_target = find,
        .own_pass = apply,
    };
}

}  // namespace

const Effect color_mask_effect = color_range_effect("Color Mask", "color_mask", 64, find_masked_picture, apply_color_mask);
const Effect color_select_effect = color_range_effect("Color Select", "color_select", 65, find_canvas, apply_color_select);

}  // namespace canvora
