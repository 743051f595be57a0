#include "color/effects/effect_dialog.h"
#include "color/effects/effect_list.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/undo/picture_rows.h"
#include "platform/base/cpu.h"

// Super Soften averages along the rows and then along the columns, twice for a radius of 3 or
// more. Its time doesn't depend on the radius. It works in place, reaches beyond the target's
// rectangle, and obeys the selection only as painting does.

namespace canvora {

namespace {

enum { wraps, radius };
constexpr double largest_radius = 10000;
constexpr StringId softening_title = {general_strings, 169};

// One pass. Its areas may reach beyond the 16 bits of a Rect before they are clipped.
struct BoxPass {
    EffectStep& step;
    const Target& target;
    bool wrap = false;
    int half = 0;                       // the box is 2 half + 1 wide
    int number = 0, count = 0;          // among the passes, for the progress
    TiledBuffer* seen = nullptr;        // if set, the pass works there: the colors of a floater, and their opacity

    bool goes_on(int done, int total) const { return step.goes_on(int64_t(number) * total + done, int64_t(count) * total); }
};

Rect grown_inside(const Target& target, int rows, int columns)
{
    const Rect& r = target.rect;
    return make_rect(std::max(r.top - rows, 0), std::max(r.left - columns, 0), std::min(r.bottom + rows, target.picture->height),
                     std::min(r.right + columns, target.picture->width));
}

// Rounds down; exact for every width that the largest radius gives.
inline uint8_t box_mean(int32_t sum, float reciprocal) { return uint8_t(int32_t((float(sum) + 0.5f) * reciprocal)); }

// `in` has `width - 1` pixels more than `out`, and one that is not used.
CANVORA_WIDE_LOOPS void box_filter_run(const uint8_t* __restrict in, uint8_t* __restrict out, int count, int width)
{
    using Channels = int32_t __attribute__((vector_size(16), aligned(4), may_alias));
    Channels sum = {};
    for (int i = 0; i < 4 * width; i += 4)
        sum += Channels{in[i], in[i + 1], in[i + 2], in[i + 3]};
    const float reciprocal = 1.f / float(width);
    constexpr int piece = 256;          // its sums stay in the nearest cache
    alignas(64) int32_t sums[4 * piece] = {};
    for (; count > 0; count -= piece, in += 4 * piece, out += 4 * piece) {
        const int pixels = std::min(count, piece);
        const uint8_t* entering = in + 4 * width;
        for (int i = 0; i < 4 * pixels; ++i)
            sums[i] = entering[i] - in[i];
        // Four pixels at a time: each addition to `sum` must wait for the one before.
        for (Channels *at = reinterpret_cast<Channels*>(sums), *end = at + (pixels + 3) / 4 * 4; at != end; at += 4) {
            const Channels one = at[0], two = one + at[1], three = two + at[2], four = three + at[3];
            at[0] = sum;
            at[1] = sum + one;
            at[2] = sum + two;
            at[3] = sum + three;
            sum += four;
        }
        for (int i = 0; i < 4 * pixels; ++i)
            out[i] = box_mean(sums[i], reciprocal);
    }
}

// Adds a row to the column sums, writes their means, and takes another row out.
CANVORA_WIDE_LOOPS void slide_down(int32_t* __restrict sums, const uint8_t* __restrict entering,
                                   const uint8_t* __restrict leaving, int bytes, float reciprocal, uint8_t* __restrict out)
{
    for (int i = 0; i < bytes; ++i) {
        const int32_t sum = sums[i] + entering[i];
        out[i] = box_mean(sum, reciprocal);
        sums[i] = sum - leaving[i];
    }
}

// The same for pixels that count as far as they are seen, `stride` apart. `out` may be `in`.
void filter_seen_run(const uint32_t* in, uint32_t* out, int count, int width, ptrdiff_t stride)
{
    using Sums = int32_t __attribute__((vector_size(16)));
    const auto weighed = [](uint32_t pixel) {
        const int32_t opacity = int32_t(pixel >> 24);
        return Sums{int32_t(pixel & 255), int32_t(pixel >> 8 & 255), int32_t(pixel >> 16 & 255), 1} * opacity;
    };
    Sums sum = {};
    for (int i = 0; i < width - 1; ++i)
        sum += weighed(in[i * stride]);
    for (int i = 0; i < count; ++i) {
        sum += weighed(in[(i + width - 1) * stride]);
        // Rounded up: what has a color must have a weight in the next pass.
        const uint32_t opacity = uint32_t((sum[3] + width - 1) / width);
        const uint32_t color = color_of_sums(float(sum[2]), float(sum[1]), float(sum[0]), float(sum[3]), opacity << 24);
        sum -= weighed(in[i * stride]);
        out[i * stride] = color;
    }
}

uint8_t* bytes_of(uint32_t* pixels) { return reinterpret_cast<uint8_t*>(pixels); }

void write_row(const BoxPass& pass, int row, int column, std::span<const uint32_t> pixels)
{
    if (pass.seen) {
        write_tiled_row(*pass.seen, row, column, pixels);
        return;
    }
    place_noise(pass.target, row, column);
    write_picture_row_masked(*pass.target.picture, row, column, pixels);
}

void soften_rows(const BoxPass& pass, const Rect& area)
{
    const int count = rect_width(area), width = 2 * pass.half + 1;
    std::vector<uint32_t> in(size_t(count + width)), out(size_t(count), 0);
    for (int y = area.top; y < area.bottom && pass.goes_on(y - area.top, rect_height(area)); ++y) {
        Source{pass.target, nullptr, pass.seen}.read_row(y, area.left - pass.half, in, pass.wrap);
        if (pass.seen)
            filter_seen_run(in.data(), out.data(), count, width, 1);
        else
            box_filter_run(bytes_of(in.data()), bytes_of(out.data()), count, width);
        write_row(pass, y, area.left, out);
    }
}

// In strips of one tile's width.
void soften_columns(const BoxPass& pass, const Rect& area)
{
    constexpr int strip_width = 128;    // whole vectors; what lies beyond the tile is not written
    const Picture& picture = *pass.target.picture;
    const int width = 2 * pass.half + 1, rows = rect_height(area) + width - 1;
    std::vector<uint32_t> strip(size_t(rows) * strip_width);
    const auto strip_row = [&](int index) { return &strip[size_t(index) * strip_width]; };
    for (int left = area.left; left < area.right && pass.goes_on(left - area.left, rect_width(area));) {
        const int count = std::min(tile_side - left % tile_side, area.right - left);
        for (int i = 0; i < rows; ++i) {
            const int y = area.top - pass.half + i;
            const int inside = pass.wrap ? (y % picture.height + picture.height) % picture.height
                                         : std::clamp(y, 0, picture.height - 1);
            read_tiled_row(pass.seen ? *pass.seen : picture.image, inside, left, {strip_row(i), size_t(count)});
        }
        for (int x = 0; pass.seen && x < count; ++x)
            filter_seen_run(strip_row(0) + x, strip_row(0) + x, rect_height(area), width, strip_width);
        alignas(64) int32_t sums[4 * strip_width] = {};
        for (int i = 0; !pass.seen && i < width - 1; ++i) {
            const uint8_t* bytes = bytes_of(strip_row(i));
            for (int x = 0; x < 4 * strip_width; ++x)
                sums[x] += bytes[x];
        }
        for (int i = 0; i < rect_height(area); ++i) {
            alignas(64) uint32_t out[strip_width];
            if (!pass.seen)
                slide_down(sums, bytes_of(strip_row(i + width - 1)), bytes_of(strip_row(i)), 4 * strip_width,
                           1.f / float(width), bytes_of(out));
            write_row(pass, area.top + i, left, {pass.seen ? strip_row(i) : out, size_t(count)});
        }
        left += count;
    }
}

// What is hidden stays as it was, since a mask may show it again.
void show_softened(const Target& target, const TiledBuffer& seen, const Rect& area)
{
    std::vector<uint32_t> row(size_t(rect_width(area))), colors(row);
    for (int y = area.top; y < area.bottom; ++y) {
        read_tiled_row(target.picture->image, y, area.left, row);
        read_tiled_row(seen, y, area.left, colors);
        for (size_t x = 0; x < row.size(); ++x)
            colors[x] = is_hidden(*target.picture, row[x]) ? row[x] : colors[x];
        place_noise(target, y, area.left);
        write_picture_row_masked(*target.picture, y, area.left, colors);
    }
}

bool super_soften_engine(const Values& values, const Target& target)
{
    const int whole_radius = std::min({values[radius].number >> 16, rect_height(target.rect) / 3, rect_width(target.rect) / 3});
    const int pairs = whole_radius < 3 ? 1 : 2, half = pairs == 1 ? whole_radius : whole_radius * 71 / 100;
    const Rect changed = grown_inside(target, whole_radius + pairs * half, whole_radius + pairs * half);

    EffectStep step(target, super_soften_effect.token.name.code, effect_string(softening_title));
    visit_tiles(changed, [&](int column, int row, const Rect&) {
        if (step.goes_on(0, 1))
            step.change_tile(column, row);
    });
    TiledBuffer opacity;
    if (!copy_with_opacity(*target.picture, opacity)) {
        show_message(not_enough_memory);
        return false;
    }
    TiledBuffer* const seen = opacity.table ? &opacity : nullptr;
    for (int pair = 0; pair < pairs; ++pair) {
        const int reach = whole_radius + pair * half;
        const bool wrap = values[wraps].number != 0;
        soften_rows({step, target, wrap, half, 2 * pair, 2 * pairs, seen}, grown_inside(target, reach, reach));
        soften_columns({step, target, wrap, half, 2 * pair + 1, 2 * pairs, seen}, grown_inside(target, reach, reach + half));
    }
    if (seen && step.goes_on(1, 1))
        show_softened(target, *seen, changed);
    return step.finish(changed);
}

bool super_soften_dialog(Values& values, const Target&)
{
    enum { radius_field = 3, wrap_box = 4 };
    EffectDialog open(super_soften_effect.dialog, false);
    if (!open.dialog)
        return false;
    set_item_text_real(open.dialog, radius_field, fixed_to_real(values[radius].number), 2);
    select_dialog_text(open.dialog, radius_field);
    set_dialog_item_value(open.dialog, wrap_box, values[wraps].number != 0);
    for (int item; (item = open.next_hit()) != EffectDialog::cancel;) {
        double typed = 0;
        if (item == wrap_box)
            toggle_dialog_item(open.dialog, wrap_box);
        if (item == EffectDialog::ok && get_item_real_in_range(open.dialog, radius_field, typed, 0, largest_radius)) {
            values = {dialog_item_value(open.dialog, wrap_box), real_to_fixed(typed)};
            return true;
        }
    }
    return false;
}

}  // namespace

const Effect super_soften_effect = {
    .command = "Super Soften",
    .token = {"super_soften", needs_document, "radius %2$8.3f wraps %1$d",
              {{FieldType::word, {0, 255}, on_off_row(105)}, {FieldType::fixed, {0, largest_radius}, value_row(104, 0, 127, 2)}},
              play_effect_token},
    .start = {0, 3},
    .dialog = 192,
    .own_dialog = super_soften_dialog,
    .own_pass = super_soften_engine,
};

}  // namespace canvora
