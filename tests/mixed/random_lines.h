#pragma once
#include "brush/settings/brush_library.h"
#include "script/recorder/script_text.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

// Random but valid lines of text scripts, for a picture of about 150 x 130 pixels. They are made from the rows of
// the command registry, so a new command takes part by itself; one with a syntax of its own needs a form.

namespace canvora {

class RandomLines {
public:
    explicit RandomLines(uint32_t seed) : random(seed) {}

    int below(int limit) { return int(random() % uint32_t(limit)); }
    int coordinate() { return below(170) - 15; }

    // Returns the item whose name draws the highest lot. Unlike a choice by index, this stays the same when items
    // are added to the list, unless one of those wins: a seed goes on doing what it did.
    template <class Items, class NameOf>
    auto choose(const Items& items, NameOf name_of)
    {
        const uint64_t draw = random();
        return *std::ranges::max_element(items, {}, [&](const auto& item) {
            uint64_t lot = draw;
            for (const char c : std::string(name_of(item)) + "..")
                lot = (lot ^ lot >> 29 ^ uint8_t(c)) * 0x9E3779B97F4A7C15;
            return lot;
        });
    }

    // A command and its fields, or one of the forms below.
    std::string any_step()
    {
        if (below(2))
            return fill_in(choose(forms, std::identity()));
        static std::vector<Keyword> plain;
        if (plain.empty())
            std::ranges::copy_if(keywords, std::back_inserter(plain), has_plain_line);
        const Keyword keyword = choose(plain, std::mem_fn(&Keyword::word));
        return line_of(keyword, *command_of({keyword.code, keyword.sub_code}));
    }

    std::string any_variant()
    {
        const std::string brush = choose(brush_library.brushes, std::identity());
        const std::string variant = choose(variants_of_brush(brush), std::mem_fn(&LibraryVariant::name)).name;
        return "variant \"Canvora Brushes\" \"" + brush + "\" \"" + variant + '"';
    }

    // Whether any_step() can make a line with this keyword, or one of the lists below says why not.
    static bool accounts_for(const Keyword& keyword)
    {
        return has_plain_line(keyword) || is_in_a_form(keyword.word) || std::ranges::count(recorded_by_hand, keyword.word) ||
               std::ranges::count(left_out, keyword.word);
    }

private:
    // For commands with a syntax of their own, with names, or with numbers that only make sense together.
    // # is a coordinate, ~ a short distance, @ a rectangle, and {a|b} one of the two. A backslash
    // makes the next character stand for itself.
    static constexpr std::string_view forms[] = {
        "stroke_start\npnt x # y # time 0 prs 0.4\npnt x # y # time 6 prs 1\npnt x # y # time 12 prs 0.7\nstroke_end",
        "stroke_start\npnt x # y # time 0\nstroke_end",
        "stroke_playback x # y #{| centered}",
        "auto_clone {0|1|30}",
        "auto_playback {0|1|3}",
        "wet_paint {on|off}",
        "texture \"Paper Textures\" \"{Rough|Laid|Halftone}\"",
        "gradation \"Canvora Settings\" \"{Two Colors|Sunset|Glow|Candy}\"",
        "gradation_options type {0|1|2|3} order {0|1|2|3|4|5} angle {0|37|135} spirality {0|-2|9}",
        "weaving \"Canvora Settings\" \"{Denim|Tartan}\"",
        "pattern_change \"Canvora.PTL\" \"{Bricks|Sprigs|Wood}\"",
        "nozzle_change \"Canvora.NZL\" \"{Grass|Stitches}\"",
        "{pattern_scale_slider|nozzle_scale_slider} {0.25|1|2}",
        "portfolio_place \"{Leaf|Daisy}\" x # y #",
        "place_path \"{Star|Ring}\" x ~ y ~",
        "{capture_gradation|set_clone_source} \"Untitled-1\"",
        "rectangle_selection @ style {0|1}",
        "rectangle_selection @ style 0\nfloat_selection @{| rectangular}{| option}",
        "{generate_mask|generate_selection} {1|2|3|4|5|6}{| inverted}",
        "{clear_the_mask|invert_the_mask}",
        "{select_mask|delete_mask} mask_type {2|3} index {1|2}",
        "select_mask mask_type {0|1} index 1",
        "{load_selection|save_selection} mask_type {2|3} index {1|2} op {0|1|2|3}",
        "paint_bucket_options_3 layer 0 with 0\npaint_bucket_options what {0|1|2|3|4} with {1|2} direction {0|3}\n"
        "paint_bucket_click x # y #",
        "paint_bucket_options_5 layer {0|1} with {0|1|3} tolerance {0|32|200} feather {0|20} antialias {0|1}\n"
        "{paint_bucket_limit_rect @\n|}paint_bucket_click_3 x # y #",
        "{opac_fill_3 with {0|1|2|3} opacity 0.6|fill_3 with {0|1|2|3}}",
        "equalize black_point 50 white_point 220 gamma 89 gamma_width 178{| entire_image}",
        "path_blur bias 0.5 size 24\nhex_data 0000000000000000 00054000FFFD2000 0001100000070000",
        "create_floater x # y # width {1|30|125} height {1|40|121}",
        "floating_select \"/{0|1|2|1,2|0,1}\"",
        "floating_name_and_options \"Named\" top ~ left ~ algorithm {0|1|4}",
        "float_move_delta x ~ y ~",
        "drop_floating_selection{| masked}",
        "floating_duplicate_selection",
        "paste left # top #",
        "scale_selection xfactor {1|30|100|140} yfactor {50|120}",
        "distort @\nquad1 p0X ~ p0Y ~ p1X 110 p1Y ~ p2X 130 p2Y 100 p3X ~ p3Y 120\n"
        "quad2 p01X 0 p01Y 0 p12X 0 p12Y 0 p23X 0 p23Y 0 p30X 0 p30Y 0",
        "resize_image scale {0.7|1.2}",
        "canvas_size add_top ~ add_left ~ add_bottom ~ add_right ~",
        "crop cut_top {0|3} cut_left {0|7} cut_bottom {0|9} cut_right {0|1}",
        "make_shape type {101|102} @ flags 0",
        "adjust_shape_handles x_apply 1 y_apply {0|1} x_factor {-1|0.5|1.5} y_factor {0|2} anchor_x # anchor_y #",
        "{rotate_shapes|skew_shapes} matrix_xx 0.8 matrix_xy {0|0.6} matrix_yx -0.6 matrix_yy 0.8 anchor_x # anchor_y #",
        "fill",
        "float_move @",
        "grain_position oper 0 row {0|7} column {0|31}",
        "grid_paper kind {0|1|2|3} offset x 2 y 0 spacing x {7|10} y 20 thickness {1|2.5} units x 1 y 1 thickness 1"
        "{| transparent}\ngrid_paper2 color red 255 green 0 blue 0 background_color red 0 green 0 blue 255",
        "seed_fill_data hue min 10 max 90 saturation min 0 max 255 value min 0 max 255",
        "sub_tool tool {6|12|14} subindex {0|1}",
        "open_color_set \"Landscape.PCS\"",
        "portfolio_change \"Canvora.POR\"",
        "mask_attributes \"Sky\" mask_type {2|3} index {1|2} red 0 green 90 blue 255 opacity {30|100} visibility {0|1}",
        "item_selection_path size {6\n string_data ({0|1|2}\\#)\\~\\~|8\n string_data ({0|1},{2|3}\\#)\\~\\~}",
        "floater_move item_size 4\n string_data ({0|1|2})\\~\n floater_move2 to_size 4\n string_data ({0|1|2})\\~",
        "floater_list_attributes open {0|1} visible {0|1|1}{| locked 0| locked 1} item_size 4\n string_data ({0|1|2})\\~",
        "set_shape_attr recordlist 1 1 1 0 0 0 0 0 1 0 0 0 0\nstroke {0|1}\nstroke_color red 0 green 0 blue 255\n"
        "stroke_width {0.5|4|20}\nfill_color red 255 green 0 blue 0\nend_shape_attributes",
        "control_point_wing_change delta_x ~ delta_y ~ corner {0|1} preserve {0|1} size 8\n string_data /{0|1|2};0.{1|2}\\~\\~",
        // What the commands at the end need seldom comes about by chance.
        "portfolio_place \"Daisy\" x # y #\n{floating_open_group|floating_close_group|collapse|floating_ungroup_items|trim}",
        "portfolio_place \"Leaf\" x # y #\nfree_transform\nset_transform {0|1} 0 0 0 0.8 0.6\n"
        "settransform2 -0.6 0.8 0.8 -0.6\nsettransform3 0.6 0.8 # #{||\ncommit_transform}",
        "place_path \"Star\" x ~ y ~\nfloat_selection @\n"
        "{floating_feather 3|floating_restore_frisket|new_mask mask_type 3 index 1}",
        "make_shape type 101 @ flags 0\nmake_shape type 102 top 40 left 50 bottom 90 right 120 flags 0\n"
        "item_selection_path size 8\n string_data (0,1\\#)\\~\\~\n{make_compound_path|floating_group_items|duplicate_shapes|"
        "blend perspective 1 count 3 ramp_kind 1 color_space 1 arc_length 0 align_starts 0}",
        "variant \"Canvora Brushes\" \"Water Colors\" \"Broad Wash\"\nstroke_start\npnt x # y # time 0 prs 1\n"
        "pnt x # y # time 9 prs 1\nstroke_end{||\ndry|\ndiffuse}",
        "convert_to_shape{| size 2\n string_data {0|1}\\~}",
        "generate_mask 4\nproc_copy_mask src_mask_type 2 index 1 dest_mask_type {1|2} index {0|1|2}",
    };

    // Their tokens hold outlines or other packed data. The tools and menu commands record them, and the replay plays them.
    static constexpr std::string_view recorded_by_hand[] = {
        "variant", "frisket_selection", "incremental_frisket_selection", "magic_wand_down", "full_selection_path",
        "quick_curve_data", "type_text_character", "set_def_shape_attr", "correct_colors", "weaving_draft"};

    static constexpr std::string_view left_out[] = {
        // These leave the document or need files.
        "new", "close", "clone", "revert", "paste_into_new_picture", "new_3", "open", "canvora5_open", "clone_open",
        "change_file", "saved_as", "renamed_as", "place", "load_nozzle", "path_library_change", "plugin_method",
        "check_out_pattern", "check_out_nozzle", "make_nozzle_from_group",
        // These write a whole item into a library, and change no picture.
        "variant_body", "paper_body", "gradation_body", "weave_body", "pattern_body", "nozzle_body", "floater_body", "path_body",
        // This one, of old scripts, is by design not recorded again.
        "new_brush_model",
        // The settings of the paint bucket are recorded with each click, so these are only played behind them.
        "paint_bucket_click", "paint_bucket_click_3",
        // These are about the playback itself.
        "playback_reference_rectangle", "playback_reference_object", "start_time", "end_time", "is_canvora_3", "script_version_number",
        "artist_name", "instruction_string", "playback_session"};

    // The keyword begins a line of a form, or is one of the choices that do.
    static bool is_in_a_form(std::string_view word, bool first_line_only = false)
    {
        return std::ranges::any_of(forms, [&](std::string_view form) {
            const std::string text = '\n' + std::string(first_line_only ? form.substr(0, form.find('\n')) : form) + '\n';
            for (size_t at = 0; (at = text.find(word, at + 1)) != text.npos;) {
                const bool is_choice = std::strchr("{|", text[at - 1]) && text[text.rfind('{', at) - 1] == '\n';
                if ((text[at - 1] == '\n' || is_choice) && std::strchr(" \n{|}", text[at + word.size()]))
                    return true;
            }
            return false;
        });
    }

    // Its line follows from the row of the registry.
    static bool has_plain_line(const Keyword& keyword)
    {
        const ScriptCommand* command = command_of({keyword.code, keyword.sub_code});
        return command && !command->parse && !keyword.word.empty() && !std::ranges::count(left_out, keyword.word) &&
               !std::ranges::count(command->fields, FieldType::text, &ScriptField::type) && !is_in_a_form(keyword.word, true);
    }

    double value_in(FieldRange range, bool whole)
    {
        if (range.min > range.max)
            range = whole ? FieldRange{0, below(2) ? 9.0 : 150.0} : FieldRange{0, 2};
        else if (range.max - range.min > 400)
            range = {std::max(range.min, -15.0), std::min(range.max, 150.0)};
        const double way = below(10) == 0 ? below(2) : std::pow(below(1000) / 1000.0, 2);
        // The ends of a real range may not survive being printed.
        return whole ? std::round(range.min + way * (range.max - range.min))
                     : range.min + std::clamp(way, 0.01, 0.99) * (range.max - range.min);
    }

    std::string line_of(const Keyword& keyword, const ScriptCommand& command)
    {
        std::vector<FieldValue> values;
        for (const ScriptField& field : command.fields) {
            FieldRange range = field.range;
            // What the user can choose in the script list, which is often less than a script may say.
            if (const FieldRange& shown = field.row.range; field.row.style == FieldRow::value && shown.min <= shown.max)
                range = range.min > range.max ? shown : FieldRange{std::max(range.min, shown.min), std::min(range.max, shown.max)};
            switch (field.type) {
            case FieldType::color: values.emplace_back(int32_t(random() & 0xFFFFFF)); break;
            case FieldType::fixed: values.emplace_back(int32_t(value_in(range, false) * 0x10000)); break;
            case FieldType::fraction: values.emplace_back(int32_t(value_in(range, false) * 0x40000000)); break;
            case FieldType::float32:
            case FieldType::real: values.emplace_back(value_in(range, false)); break;
            default: values.emplace_back(int32_t(value_in(range, true)));
            }
        }
        ByteWriter body;
        write_fields(body, command, values);
        std::string line;
        write_script_lines({keyword.code, keyword.sub_code, body.bytes}, line);
        return line;
    }

    std::string fill_in(std::string_view form)
    {
        std::string text(form);
        for (size_t open; (open = text.rfind('{')) != text.npos;) {
            const size_t close = text.find('}', open);
            std::vector<std::string> choices(1);
            for (const char c : text.substr(open + 1, close - open - 1))
                c == '|' ? void(choices.emplace_back()) : choices.back().push_back(c);
            text.replace(open, close + 1 - open, choices[size_t(below(int(choices.size())))]);
        }
        const int top = coordinate(), left = coordinate(), bottom = top + 1 + below(90), right = left + 1 + below(90);
        const std::string rectangle = "top " + std::to_string(top) + " left " + std::to_string(left) + " bottom " +
                                      std::to_string(bottom) + " right " + std::to_string(right);
        std::string lines;
        for (size_t i = 0; i < text.size(); ++i) {
            switch (text[i]) {
            case '#': lines += std::to_string(coordinate()); break;
            case '~': lines += std::to_string(below(30) - 10); break;
            case '@': lines += rectangle; break;
            case '\\': lines += text[++i]; break;
            default: lines += text[i];
            }
        }
        return lines;
    }

    std::mt19937 random;
};

}  // namespace canvora
