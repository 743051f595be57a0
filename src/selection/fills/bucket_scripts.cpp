/*
 * Plays the script commands of the paint bucket, and reads, writes and describes those whose
 * bodies aren't plain rows of fields. register_bucket_scripts ties each command to its fields and
 * its handler. The handlers work on the shared bucket settings and on played_bucket_limit: options
 * clear the limit, a limit token sets it, and the next click takes it away again. Tokens therefore
 * have to come as options, limit, click. Places are turned into those of the present target before
 * they are used and recorded.
 */
#include "foundation/basics/fixed_math.h"
#include "materials/gradations/gradation_library.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/fills/bucket_settings.h"
#include "selection/fills/fill_source.h"
#include "selection/fills/paint_bucket.h"
#include "selection/state/selection_changes.h"
#include "shell/tools/tools.h"

#include <optional>
#include <utility>

// The paint bucket in scripts. A click is recorded as its options, its limit and its point;
// the other tokens are those of older scripts.

namespace canvora {

// Waits here from a limit token to the click that uses it. Empty means the whole target.
std::optional<Rect> played_bucket_limit;

namespace {

// Labels of fields in the script list.
enum : int16_t {
    // Each label without a number is one above the label before it. describe_ranges counts from
    // first_range_label up to wraps_label, so the numbers 277 to 282 belong to the six limits.
    top_label = 82, left_label, bottom_label, right_label,
    first_layer_label = 268, first_source_label = 271, x_label = 275, y_label = 276, first_range_label = 277,
    wraps_label = 283, first_kind_label = 284, first_direction_label = 289, threshold_label = 297,
    tolerance_label = 407, feather_label = 408, antialias_label = 409,
};

// paint_bucket_options_3 and paint_bucket_click have no fields for these settings. Without this,
// their fills would depend on whatever was set before.
void set_exact_colors()
{
    set_bucket_tolerance(0);
    set_bucket_color_feather(0);
    set_bucket_antialias(false);
}

// Each of the three numbers is looked at by itself: one that is out of range leaves its setting as
// it is, and the others still count.
bool set_paint_bucket_options(const PlayedToken& token)
{
    constexpr BucketKind kinds[] = {BucketKind::color_region, BucketKind::rectangle, BucketKind::masked_selection,
                                    BucketKind::floater, BucketKind::selection_region};
    const int what = token.number(0), with = token.number(1), direction = token.number(2);
    if (what >= 0 && what < int(std::size(kinds))) {
        const WhatToFill layer = kinds[what] == BucketKind::selection_region ? WhatToFill::by_selection : WhatToFill::by_color;
        // Compared before the two settings are overwritten below. The tool is chosen again only
        // when one of them really changes.
        const bool changed = kinds[what] != last_bucket_kind || layer != bucket_settings.what;
        last_bucket_kind = kinds[what];
        set_what_to_fill(int(layer));
        if (changed)
            select_tool(paint_bucket_tool);
    }
    // `with` counts from 1 and FillWith from 0. This has to come before set_fill_with, since it
    // asks what the bucket was filled with until now.
    if (with - 1 == int(FillWith::gradation) && get_fill_with() != FillWith::gradation) {
        if (current_gradation.kind == GradationKind::two_colors)
            current_gradation = {};
        current_gradation.type = GradationType::linear;
        current_gradation.order = GradationOrder::forward;
        show_gradation();
    }
    constexpr Fixed eighth_turn = 51472;        // radians; direction 0 is up
    if (direction >= 0 && direction < 8) {
        // The angle is 0 two directions before direction 0, so 0 gives two eighths, a quarter
        // turn, 6 gives 0 and 7 one eighth. An 8 passes the field's range but leaves the angle
        // alone.
        current_gradation.angle = (direction + 2) % 8 * eighth_turn;
        show_gradation();
    }
    if (with >= 1 && with <= 3)
        set_fill_with(FillWith(with - 1));
    played_bucket_limit.reset();
    record_command("paint_bucket_options", {what, with, direction});
    record_gradation_options();         // what has become of it depends on what the bucket was filled with before
    return true;
}

bool play_options_3(const PlayedToken& token)
{
    const int with = token.number(1);
    // A gradation is taken as the plain color here. This comes first, so that a refused number
    // leaves the target, the tolerance and the limit as they were.
    if (!set_fill_with_number(with == int(FillWith::gradation) ? int(FillWith::color) : with))
        return false;
    set_what_to_fill(token.number(0));
    set_exact_colors();
    played_bucket_limit.reset();
    return true;
}

bool play_options_5(const PlayedToken& token)
{
    if (!set_fill_with_number(token.number(1)))
        return false;
    set_what_to_fill(token.number(0));
    // The token has whole levels from 0 to 255 and the settings are 16.16, so 32 becomes 32.0.
    set_bucket_tolerance(token.number(2) * fixed_one);
    set_bucket_color_feather(token.number(3) * fixed_one);
    set_bucket_antialias(token.number(4) != 0);
    played_bucket_limit.reset();
    return true;
}

// Clicks and their limits count from the corner of what they fill.
Point place_in_target(const PlayedToken& token, const Picture* target, int x, int y)
{
    const FixedPoint stored = {x * fixed_one, y * fixed_one};
    // Only the picture itself, while it has a current cruiser, is placed by played_place. `target`
    // is just compared, so it may be null here; play_click tests it afterwards.
    const bool in_object = target != current_picture || !current_picture->current_cruiser;
    const FixedPoint place = in_object ? played_place_in_object(token.playback, stored) : played_place(token.playback, stored);
    // A Point has v before h, while the stored place has x before y.
    return {to_coordinate(round_fixed(place.y)), to_coordinate(round_fixed(place.x))};
}

bool play_limit(const PlayedToken& token)
{
    const Picture* target = find_bucket_target(*current_picture).picture;
    // The token holds top, left, bottom, right, but place_in_target wants x first, hence 1 before
    // 0 and 3 before 2.
    const Point first = place_in_target(token, target, token.number(1), token.number(0));
    const Point last = place_in_target(token, target, token.number(3), token.number(2));
    const Rect limit = {first.v, first.h, last.v, last.h};
    played_bucket_limit = limit;
    record_command("paint_bucket_limit_rect", {limit.top, limit.left, limit.bottom, limit.right});
    return true;
}

bool play_click(const PlayedToken& token, TokenName name, const BucketTarget& target, bool interactive)
{
    // Taken out before anything can fail, so that a click that fills nothing uses up its limit too
    // and the next one doesn't inherit it.
    const std::optional<Rect> limit = std::exchange(played_bucket_limit, std::nullopt);
    const Point point = place_in_target(token, target.picture, token.number(0), token.number(1));
    // The null test has to stand first, because whole_picture needs the picture.
    if (!target.picture || !fill_from_point(target, point, limit.value_or(whole_picture(*target.picture)), interactive))
        return false;
    // Recorded only when the fill has succeeded, and with the place in the present target, not
    // with the numbers of the token.
    record_command(name, {point.h, point.v});
    return true;
}

bool play_old_click(const PlayedToken& token)
{
    Cruiser* object = current_picture->current_cruiser;
    // The old click chooses its target by the current cruiser and last_bucket_kind and doesn't ask
    // find_bucket_target, as play_click_3 does.
    set_exact_colors();
    return play_click(token, "paint_bucket_click", {object ? image_of(object) : current_picture, last_bucket_kind}, false);
}

bool play_click_3(const PlayedToken& token)
{
    const BucketTarget target = find_bucket_target(*current_picture);
    return play_click(token, "paint_bucket_click_3", target, true);
}

bool play_fill_rect(const PlayedToken& token)
{
    Picture& document = *current_picture;
    Rect rect = played_rect(token.playback, make_rect(token.number(1), token.number(2), token.number(3), token.number(4)));
    // A rectangle wholly outside the picture has nothing to fill and still counts as played.
    if (!mtb_intersect_rect(rect, whole_picture(document), rect))
        return true;
    // The two marks of the script list must not count as a variant: 0x8000 alone fills the whole
    // rectangle, 0x8001 only what is selected.
    if (token.sub_code & ~(token_is_open | token_is_selected))
        fill_selected_pixels(document, rect, uint32_t(token.number(0)), false, true);
    else
        fill_picture_rect(document, rect, uint32_t(token.number(0)), true, true);
    document.changed = true;
    invalidate_picture_rect(document, rect);
    return true;
}

// Ranges of hue, saturation and value by which the bucket once found its region. No fill looks at
// them any more; they are only passed on to recordings.
struct ChannelRanges {
    std::array<int16_t, 6> limits = {};     // the lowest and the highest of each
    bool wraps = false;                     // the hues lie outside their limits
    std::array<uint8_t, 256> hues = {};     // not 0 for each hue that occurs
};
constexpr const char* channel_words[] = {"hue", "saturation", "value"};

// The body is six words, the wraps byte and 256 hues, 269 bytes in all. One that is shorter gives
// nothing. Bytes behind these aren't looked at, so the padding to 270 does no harm.
std::optional<ChannelRanges> read_ranges(const Token& token)
{
    ByteReader in{token.body};
    ChannelRanges ranges;
    for (int16_t& limit : ranges.limits)
        limit = int16_t(read_u16(in));
    ranges.wraps = read_u8(in) != 0;
    for (uint8_t& hue : ranges.hues)
        hue = read_u8(in);
    return in.failed ? std::nullopt : std::optional(ranges);
}

// Has to write in the order in which read_ranges reads.
std::vector<uint8_t> body_of(const ChannelRanges& ranges)
{
    ByteWriter out;
    for (const int16_t limit : ranges.limits)
        write_i16(out, limit);
    write_u8(out, ranges.wraps);
    write_bytes(out, ranges.hues);
    return out.bytes;
}

// Sets the hue limits to the ends of the widest gap in the circle of hues.
void find_hue_range(ChannelRanges& ranges)
{
    // The mask closes the circle: hue -1 is 255 and hue 256 is 0.
    const auto occurs = [&](int hue) { return ranges.hues[size_t(hue & 255)] != 0; };
    int start = 0, widest = 0;
    for (int hue = 0; hue < 256; ++hue) {
        int width = 0;
        // A gap is counted only from its first hue, the one right after a hue that occurs, so a
        // gap that runs over 255 into 0 is measured whole. That hue also ends the count at the
        // latest. When no hue occurs, no gap begins and `widest` stays 0.
        while (occurs(hue - 1) && !occurs(hue + width))
            ++width;
        if (width > widest) {
            start = hue;
            widest = width;
        }
    }
    // The hues on both sides of the gap. If 10 to 20 occur, the gap begins at 21 and is 245 wide,
    // so before is 20, after is 10, and the limits are 10 and 20. If 250 to 255 and 0 to 5 occur,
    // before is 5 and after is 250: the range wraps and the limits are 5 and 250.
    const int before = (start - 1) & 255, after = (start + widest) & 255;
    ranges.wraps = widest > 0 && before < after;
    ranges.limits[0] = int16_t(widest == 0 ? 0 : ranges.wraps ? before : after);
    // No gap means that either all hues occur or none. Hue 0 tells which: 0 to 255 or 0 to 0.
    ranges.limits[1] = int16_t(widest == 0 ? (occurs(0) ? 255 : 0) : ranges.wraps ? after : before);
}

bool play_ranges(const PlayedToken& token)
{
    std::optional<ChannelRanges> ranges = read_ranges(token);
    if (!ranges)
        return false;
    find_hue_range(*ranges);
    // The hue limits of the token are replaced by those worked out from its hues. The sub-code
    // becomes 0, which drops the marks of the script list.
    record_token({token.code, 0, body_of(*ranges)});
    return true;
}

bool parse_ranges(TextCursor& line, TokenName name, Recording& out)
{
    ChannelRanges ranges;
    // The three parts must come in this order, each as "hue min 10 max 20". The word "wraps" is
    // taken only behind the hue.
    for (size_t i = 0; i < 3; ++i) {
        if (!parse_required_keyword(line, channel_words[i]) || !parse_short_param(line, "min", ranges.limits[2 * i], {0, 255}) ||
            !parse_short_param(line, "max", ranges.limits[2 * i + 1], {0, 255}))
            return false;
        if (i == 0)
            ranges.wraps = parse_optional_keyword(line, "wraps");
    }
    // The line has no single hues, so the table is filled from the limits. Gaps that the token had
    // inside its range don't come back from text.
    const int low = ranges.limits[0], high = ranges.limits[1];
    for (int hue = 0; hue < 256; ++hue)
        ranges.hues[size_t(hue)] = ranges.wraps ? hue < low || hue >= high : hue >= low && hue <= high;
    put_token(out, {name.code, 0, body_of(ranges)});
    return true;
}

// Writes the keywords in the order that parse_ranges wants. Nothing is added to `lines` when the
// body is too short.
bool write_ranges(const Token& token, std::string& lines)
{
    const std::optional<ChannelRanges> ranges = read_ranges(token);
    if (!ranges)
        return false;
    lines += "seed_fill_data";
    for (size_t i = 0; i < 3; ++i) {
        // "wraps" goes right behind the hue limits, the one place where parse_ranges looks for it.
        lines += ' ' + std::string(channel_words[i]) + " min " + std::to_string(ranges->limits[2 * i]) + " max " +
                 std::to_string(ranges->limits[2 * i + 1]) + (i == 0 && ranges->wraps ? " wraps" : "");
    }
    lines += '\n';
    return true;
}

// The rows follow the order of the body: six words, then the wraps byte. The 256 hues get no row.
bool describe_ranges(const Token&, DescribeRows& rows)
{
    for (int16_t label = first_range_label; label < wraps_label; ++label)
        if (!describe_field(rows, FieldType::word, value_row(label, 0, 255)))
            return false;
    return describe_field(rows, FieldType::byte, on_off_row(wraps_label));
}

}  // namespace

// The place of a field in its row is the index that the handler gives to token.number, and its
// order in the stored body, so fields can't be moved without changing the handler and losing old
// scripts.
void register_bucket_scripts()
{
    static constexpr FieldType word = FieldType::word;
    static constexpr FieldRange level = {0, 255}, coordinate = {-32767, 32767};
    constexpr int16_t color_label = 65;
    static constexpr FieldRow source_row = label_choice_row(first_source_label, fill_source_count);
    static constexpr ScriptField layer = {word, level, label_choice_row(first_layer_label, 3)}, with = {word, level, source_row};
    static constexpr ScriptField top = {word, coordinate, value_row(top_label)}, left = {word, coordinate, value_row(left_label)};
    static constexpr ScriptField bottom = {word, coordinate, value_row(bottom_label)};
    static constexpr ScriptField right = {word, coordinate, value_row(right_label)};
    // The handlers of these two commands make no recording call of their own.
    // set_paint_bucket_options calls record_command itself, so its row goes without
    // recorded_again.
    static constexpr CommandRule option_rules = continues_step | recorded_again;
    static constexpr ScriptCommand commands[] = {
        {"paint_bucket_options", continues_step, "what %d with %d direction %d",
         {{word, {0, 20}, label_choice_row(first_kind_label, 5)}, {word, {0, 20}, source_row},
          {word, {0, 8}, label_choice_row(first_direction_label, 8)}},
         set_paint_bucket_options},
        {"paint_bucket_click", needs_document, "x %d y %d", {{word, {}, value_row(x_label)}, {word, {}, value_row(y_label)}},
         play_old_click},
        {"paint_bucket_options_3", option_rules, "layer %d with %d", {layer, with}, play_options_3},
        {"paint_bucket_click_3", needs_document, "x %d y %d",
         {{word, coordinate, value_row(x_label)}, {word, coordinate, value_row(y_label)}}, play_click_3},
        {"paint_bucket_options_5", option_rules, "layer %d with %d tolerance %d feather %d antialias %d",
         {layer, with, {word, level, value_row(tolerance_label, 0, 255)}, {word, level, value_row(feather_label, 0, 255)},
          {word, {0, 1}, value_row(antialias_label, 0, 1)}},
         play_options_5},
        {"seed_fill_data", needs_document, {}, {}, play_ranges, parse_ranges, write_ranges, describe_ranges},
        {"paint_bucket_limit_rect", needs_document, "top %d left %d bottom %d right %d", {top, left, bottom, right}, play_limit},
        {"mask_threshold_slider", recorded_again, "%d percent",
         {{FieldType::fixed, {0, INT16_MAX}, value_row(threshold_label, 0, 1)}},
         [](const PlayedToken& token) {
             // A share in 16.16, where fixed_one is the whole. The field lets larger numbers
             // through, and they are taken as 1.
             bucket_settings.mask_threshold = std::clamp(token.number(0), 0, fixed_one);
             return true;
         }},
        // Fills a rectangle with a color. It has no keyword and no line, and nothing records it.
        {TokenName(14), needs_document, {}, {{FieldType::color, {}, value_row(color_label)}, top, left, bottom, right},
         play_fill_rect, nullptr, [](const Token&, std::string&) { return true; }},
    };
    register_script_commands(commands);
}

}  // namespace canvora
