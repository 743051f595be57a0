/*
 * Stretches the levels between two points to the full range through one table, with a power law
 * that bends the middle. The dialog counts the luminance of the target, takes its first points
 * from the histogram, and previews a new table at each change. Five numbers carry the result to
 * the pass, to a recorded token and to a line of script. Preview and pass both use
 * build_equalize_table and so agree. The body of a token holds the numbers in the order of the
 * enum, and its reader and writer depend on that.
 */
#include "color/effects/effect_dialog.h"
#include "color/effects/effect_list.h"
#include "color/tone/tone_tables.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/picture.h"
#include "picture/pixels/luminance.h"
#include "platform/controls/look.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

#include <cmath>
#include <utility>

// Equalize stretches the levels between a black and a white point, and bends the middle.

namespace canvora {

namespace {

// The gamma is the place of the slider's thumb on a track of that width. Old tokens lack the width.
enum { entire_image, black_point, white_point, gamma_place, gamma_width };
// Recorded with the place, so that a place keeps its meaning on a slider of another size: a gamma
// of one half becomes 89 of 178.
constexpr int track_width = 178;
constexpr FieldRange width_range = {50, 300};
constexpr StringId counting_title = {general_strings, 167};

// Finds the exponent that sends the chosen middle to one half. With black 0, white 255 and place
// 44 of 178 the middle is (44 * 254 + 88) / 177 = 63, the exponent about 0.5, and level 63 comes
// out near 128. A smaller place thus brightens.
ColorLut build_equalize_table(const Values& values)
{
    // A script may give the points in any order. White is pushed above black, so 200 and 100
    // become 200 and 201, and the range is at least 1.
    const int black = std::min(values[black_point].number, 254), white = std::max(values[white_point].number, black + 1);
    // The formula below darkens by 1 even then.
    if (black == 0 && white == 255 && values[gamma_place].number == fixed_mul(fixed_one / 2, values[gamma_width].number))
        return identity_table();
    const int range = white - black, places = values[gamma_width].number - 1;
    double exponent = 1;
    // With a range of 1 no level lies between the points and the bounds of the clamp would cross.
    // The table is then a plain step from 0 to 255.
    if (range > 1) {
        // Keeping the middle off both ends makes the logarithm finite and negative, and so the
        // exponent positive.
        const int middle = std::clamp((values[gamma_place].number * (range - 1) + places / 2) / places, 1, range - 1);
        exponent = -1 / std::log2(double(middle) / range);
    }
    ColorLut table;
    for (int i = 0; i < 256; ++i)
        table[size_t(i)] = uint8_t(std::pow(double(std::clamp(i - black, 0, range)) / range, exponent) * 255 + 0.5);
    return table;
}

// The histogram

using Histogram = std::array<uint32_t, 256>;

// Adds to `counts`, which must start at zero. Returns false if the user stopped it, and the counts
// are then incomplete.
bool compute_equalize_histogram(const Target& target, Histogram& counts)
{
    begin_progress(effect_string(counting_title));
    visit_tiles(target.rect, [&](int, int, const Rect& part) {
        // This skips one tile only, as the callback has no result that could end the visit. The
        // product fits an int for up to 32768 rows.
        if (update_progress((part.top - target.rect.top) * 0xFFFF / rect_height(target.rect)))
            return;
        uint32_t pixels[tile_side];
        const std::span row(pixels, size_t(rect_width(part)));
        for (int y = part.top; y < part.bottom; ++y) {
            Source{target}.read_row(y, part.left, row);
            for (const uint32_t pixel : row)
                ++counts[luminance_of(pixel)];
        }
    });
    end_progress();
    return !std::exchange(user_abort, false);
}

// Cuts off a hundredth of the pixels at each end.
void find_black_and_white(const Histogram& counts, int& black, int& white)
{
    uint64_t total = 0;
    for (const uint32_t count : counts)
        total += count;
    // Walks inward until the sum exceeds the cut. With 1000 pixels the cut is 10: counts of 4, 6
    // and 5 at levels 0 to 2 give sums of 4, 10 and 15, so black becomes 2. Below 100 pixels the
    // cut is 0 and the outermost level in use is taken.
    const auto first_beyond_cut = [&](int level, int step) {
        for (uint64_t sum = 0; (sum += counts[size_t(level)]) <= total / 100;)
            level += step;
        return level;
    };
    black = first_beyond_cut(0, 1);
    white = first_beyond_cut(255, -1);
    // Both walks end at the same level if nearly all pixels share it. One point then moves by 1,
    // to the side that stays within 0 to 255, because dragging relies on black being below white.
    if (black == white)
        black == 0 ? ++white : --black;
}

// The dialog

enum { histogram_item = 3, gamma_item, black_text, white_text, entire_image_box };
constexpr int marker_strip = 8;
constexpr int16_t marker_cursor = 2;

// The dialog changes the points here, and the draw functions, which get only the dialog, find them
// through the histogram item.
struct Levels {
    Histogram counts = {};
    int black = 0, white = 255;
};

Levels& levels_of(Dialog* dialog) { return *static_cast<Levels*>(dialog_item(dialog, histogram_item).owned.get()); }

// The item is wider by half a marker at each side.
Rect histogram_rect(Dialog* dialog)
{
    const Rect& item = dialog_item(dialog, histogram_item).rect;
    const int left = (item.left + item.right) / 2 - 128;
    return make_rect(item.top + 1, left, item.bottom - marker_strip - 1, left + 256);
}

// Pads to the six characters of 100.0%, so 47 gives two spaces and 4.7%. A longer text would make
// the subtraction wrap around, so the tenths must stay within 0 to 1000.
std::string format_percent_tenths(int tenths)
{
    const std::string text = std::to_string(tenths / 10) + decimal_separator() + std::to_string(tenths % 10) + "%";
    return std::string(6 - text.size(), ' ') + text;
}

std::string equalize_slider_readout(Fixed value, bool) { return format_percent_tenths(fixed_mul(value, 1000)); }

// Also called alone during a drag, when the bars do not change. The whole strip is erased to
// remove a marker from its old place.
void draw_equalize_markers(Dialog* dialog)
{
    const Rect bars = histogram_rect(dialog);
    Rect strip = dialog_item(dialog, histogram_item).rect;
    strip.top = int16_t(bars.bottom + 1);
    mtb_erase_rect(strip);
    const auto draw_marker = [&](int level, uint32_t color) {
        const float x = float(bars.left + level) + 0.5f, top = strip.top, bottom = strip.bottom;
        paint_polygon(std::array<SmoothPoint, 3>{{{x, top}, {x + 5, bottom}, {x - 5, bottom}}}, look::black);
        paint_polygon(std::array<SmoothPoint, 3>{{{x, top + 2}, {x + 3.2f, bottom - 1}, {x - 3.2f, bottom - 1}}}, color);
    };
    draw_marker(levels_of(dialog).black, look::black);
    draw_marker(levels_of(dialog).white, look::white);
}

void draw_equalize_histogram(Dialog* dialog, int)
{
    const Rect bars = histogram_rect(dialog);
    fill_rect(make_rect(bars.top - 1, bars.left - 1, bars.bottom + 1, bars.right + 1), look::edge);
    fill_rect(bars, look::field);
    const Histogram& counts = levels_of(dialog).counts;
    const uint32_t largest = std::ranges::max(counts);
    for (int level = 0; level < 256; ++level) {
        // The highest bar stays 5 rows below the top. In a field of 100 rows a quarter of the
        // largest count gives 95 / 4 = 23 rows. Large counts need the 64 bits.
        const int height = int(int64_t(counts[size_t(level)]) * (rect_height(bars) - 5) / largest);
        fill_rect(make_rect(bars.bottom - height, bars.left + level, bars.bottom, bars.left + level + 1), look::ink);
    }
    draw_equalize_markers(dialog);
}

// Each change runs through `show`, which rewrites `values` even if the user cancels later. Only
// the result tells whether they count.
bool run_equalize_dialog(Values& values, const Target& target)
{
    const auto levels = std::make_shared<Levels>();
    if (!compute_equalize_histogram(target, levels->counts))
        return false;
    int &black = levels->black, &white = levels->white;
    find_black_and_white(levels->counts, black, white);

    Fixed gamma = fixed_one / 2;
    bool entire = false;
    TablePreview preview(target);
    EffectDialog open(equalize_effect.dialog, true);
    Dialog* dialog = open.dialog;
    if (!dialog)
        return false;
    const auto show = [&] {
        values = {entire, black, white, fixed_mul(gamma, track_width), track_width};
        mtb_set_dialog_item_text(dialog, black_text, format_percent_tenths((255 - black) * 1000 / 255));
        mtb_set_dialog_item_text(dialog, white_text, format_percent_tenths((255 - white) * 1000 / 255));
        preview.show(same_tables(build_equalize_table(values)));
    };
    const auto drag_marker = [&](Point start) {
        const int left = histogram_rect(dialog).left;
        // Chosen once, at the press, so that a drag cannot pass from one marker to the other. At
        // equal distance white is taken.
        const bool drags_black = std::abs(start.h - left - white) > std::abs(start.h - left - black);
        const auto move = [&](Point now) {
            (drags_black ? black : white) = std::clamp(now.h - left, drags_black ? 0 : black + 1, drags_black ? white - 1 : 255);
            draw_equalize_markers(dialog);
            show();
        };
        move(start);
        follow_pointer(start, move);
    };
    DialogItem& histogram = dialog_item(dialog, histogram_item);
    // Has to be stored before the item is drawn, as levels_of casts whatever the item owns.
    histogram.owned = levels;
    histogram.draw = draw_equalize_histogram;
    open.click_item(histogram_item, drag_marker);
    open.cursor_at = [&](Point point) {
        const bool inside = mtb_point_in_rect(point, histogram.rect) ||
                            mtb_point_in_rect(point, dialog_item(dialog, gamma_item).rect);
        return int16_t(inside ? marker_cursor : 0);
    };
    new_dialog_slider(dialog, gamma_item,
                      {.value = &gamma, .step = fixed_one / 256, .readout = equalize_slider_readout, .changed = show});
    const bool of_document = target.picture == target.document;
    // If the target is the whole document already, the box is ticked and disabled while `entire`
    // stays false, since there is nothing to widen.
    const bool is_entire = of_document && !target.limited && target.rect == whole_picture(*target.document);
    set_dialog_item_value(dialog, entire_image_box, is_entire);
    enable_dialog_item(dialog, entire_image_box, of_document && !is_entire);
    show();

    int item = 0;
    while ((item = open.next_hit()) > EffectDialog::cancel) {
        if (item == entire_image_box) {
            // The preview is widened first, so that `show` redraws all of it. The histogram and
            // the points stay those of the original target.
            set_dialog_item_value(dialog, item, entire = !entire);
            preview.show_on_entire_image(entire);
            show();
        }
    }
    return item == EffectDialog::ok;
}

bool apply_equalize(const Values& values, const Target& selected)
{
    Target target = selected;
    // A target other than the document itself keeps its extent, whatever the flag says.
    if (values[entire_image].number && target.picture == target.document) {
        target.rect = whole_picture(*target.document);
        target.limited = false;
    }
    return apply_effect(equalize_effect, values, target);
}

// The token

std::optional<Values> read_equalize(const Token& token)
{
    ByteReader in{token.body};
    Values values = effect_settings(equalize_effect);
    for (int field = entire_image; field < gamma_width; ++field)
        values[size_t(field)] = read_i16(in);
    // A body without a width keeps the one from the settings. The clamp matters because the table
    // divides by the width less 1.
    if (in.rest.size() >= 2)
        values[gamma_width] = std::clamp<int>(read_i16(in), int(width_range.min), int(width_range.max));
    return in.failed ? std::nullopt : std::optional(values);
}

std::vector<uint8_t> equalize_body(const Values& values)
{
    ByteWriter out;
    for (const FieldValue& value : values)
        write_i16(out, int16_t(value.number));
    return std::move(out.bytes);
}

bool parse_equalize(TextCursor& line, TokenName name, Recording& out)
{
    int16_t black = 0, white = 0, place = 0, width = 0;
    if (!parse_short_param(line, "black_point", black, {0, 255}) || !parse_short_param(line, "white_point", white, {0, 255}) ||
        !parse_short_param(line, "gamma", place, {0, 300}) || !parse_short_param(line, "gamma_width", width, width_range))
        return false;
    // This keyword ends the line, although its value comes first in the body.
    const bool entire = parse_optional_keyword(line, "entire_image");
    if (!parse_end_of_line(line))
        return false;
    put_token(out, {name.code, 0, equalize_body({entire, black, white, place, width})});
    return true;
}

bool write_equalize(const Token& token, std::string& lines)
{
    const std::optional<Values> values = read_equalize(token);
    if (!values)
        return false;
    const auto text = [&](size_t field) { return std::to_string((*values)[field].number); };
    lines += "equalize black_point " + text(black_point) + " white_point " + text(white_point) + " gamma " + text(gamma_place) +
             " gamma_width " + text(gamma_width) + ((*values)[entire_image].number ? " entire_image\n" : "\n");
    return true;
}

bool describe_equalize(const Token&, DescribeRows& rows)
{
    for (const ScriptField& field : equalize_effect.token.fields) {
        if (!describe_field(rows, field.type, field.row, field.range))
            return false;
    }
    // The width is missing from the field list because a body may lack it. It gets a row only if
    // bytes are left.
    return rows.body.rest.empty() || describe_field(rows, FieldType::word, value_row(113, width_range.min, width_range.max));
}

}  // namespace

const Effect equalize_effect = {
    .command = "Equalize",
    .token = {"equalize", needs_document, "",
              {{FieldType::word, {0, 1}, on_off_row(109)},
               {FieldType::word, {0, 255}, value_row(110, 0, 255)},
               {FieldType::word, {0, 255}, value_row(111, 0, 255)},
               {FieldType::word, {0, 300}, value_row(112, 0, 300)}},
              [](const PlayedToken& token) { return play_effect(equalize_effect, *read_equalize(token)); },
              parse_equalize, write_equalize, describe_equalize},
    .start = {0, 0, 255, 0, track_width},
    .progress_title = {general_strings, 166},
    .acts_on_masks = true,
    .always_asks = true,
    .dialog = 67,
    .prepare = [](const Values& values, const Target& target) {
        return table_engine(same_tables(build_equalize_table(values)), target);
    },
    .own_dialog = run_equalize_dialog,
    .own_pass = apply_equalize,
    .own_record = [](const Values& values) { record_token({equalize_effect.token.name.code, 0, equalize_body(values)}); },
};

}  // namespace canvora
