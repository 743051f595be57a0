/*
 * Binds the words of text scripts to the pairs of numbers that stand for them in tokens, and lets
 * code name a token by its word at no cost at run time. TokenName searches the table while the
 * program compiles and keeps just the numbers. The command registry searches the same table at run
 * time, by word for a line of text and by numbers for a token. Both directions rest on one list,
 * so a new command starts with an entry here and then needs a registered row to have an effect.
 */
#pragma once
#include "script/tokens/tokens.h"

#include <cstdint>
#include <string_view>

// The words of text scripts, in the order in which a line's first word is looked up, and
// the tokens they make. Codes and sub-codes are in stored scripts: none may change.

namespace canvora {

// One word and the token it makes. Entries can share a code: "show_marquee" and "hide_marquee" are
// both 29, with sub-codes 0 and 1. They can also share a word: "stroke_playback" stands for 71 and
// for 69, and lookup_script_keyword chooses between them by whether the command takes arguments.
struct Keyword {
    std::string_view word;              // empty: the token has no text line of its own
    // How much of the sub-code counts depends on the code. For sliders it is the low byte, which
    // holds the slider's number; for other codes keyword_of compares the lowest bit alone. The two
    // words of a pair therefore need 0 and 1, and an entry with 2 would never be matched exactly.
    uint16_t code = 0, sub_code = 0;
};

// Where a word occurs twice, TokenName takes the upper entry: "stroke_playback" is 71 there, not
// 69. Codes have to stay below command_code_count and slider numbers below slider_code_count, or
// the registry has no place for the command. The sub-codes under 5 and those under 6 don't
// overlap, and a new one needs a free number, because token_label finds the labels of both kinds
// of slider in one string list by that number. Each source file that includes this has its own
// copy of the array, so entries are to be compared by content, not by address.
constexpr Keyword keywords[] = {
    {"adjust_dye_concentration", 17}, {"annotation", 87}, {"apply_screen", 15}, {"blobs", 60}, {"variant", 4},
    {"color_overlay", 18}, {"color", 7, 1}, {"background_color", 7}, {"posterize_using_color_set", 126},
    {"open_color_set", 122}, {"new_color_set", 118}, {"add_color", 119}, {"color_set_square_store", 133},
    {"brightness_contrast", 67}, {"distort", 43}, {"delete", 49}, {"flip_vertical", 45}, {"flip_horizontal", 46},
    {"fill", 48}, {"generate_mask", 104, 1}, {"generate_selection", 104}, {"feather_selection", 112},
    {"feather_mask", 112, 1}, {"super_soften", 127}, {"shift_pattern", 144}, {"clear_the_mask", 142},
    {"invert_the_mask", 143}, {"opac_fill_3", 145}, {"fill_3", 115}, {"equalize", 50}, {"fade", 36},
    {"clone_open", 56}, {"clone", 58}, {"floating_item_masking", 99, 1}, {"floating_background_masking", 99},
    {"floating_group_items", 93, 1}, {"floating_ungroup_items", 93}, {"drop_command", 89}, {"drop_all", 100},
    {"floating_bring_to_front", 94, 1}, {"floating_send_to_back", 94}, {"floating_forward_one", 95, 1},
    {"floating_backward_one", 95}, {"floating_restore_frisket", 101}, {"trim", 134}, {"collapse", 136},
    {"floating_opacity", 98}, {"floating_feather", 97}, {"floating_select", 90}, {"floating_name_and_options", 91},
    {"floating_open_group", 92, 1}, {"floating_close_group", 92}, {"make_fractal_texture", 146},
    {"frisket_selection", 26}, {"incremental_frisket_selection", 293}, {"frisket_draw_mode", 28},
    {"show_marquee", 29}, {"hide_marquee", 29, 1}, {"clear_friskets", 27}, {"new_express_in_image", 148},
    {"grid_paper", 74}, {"express_texture", 149}, {"soften", 21}, {"highpass", 22}, {"sharpen", 20},
    {"motion_blur", 9}, {"stroke_playback", 71}, {"apply_lighting", 62}, {"apply_marbling", 61}, {"negative", 24},
    {"color_mask", 109, 1}, {"color_select", 109}, {"adjust_colors", 110}, {"adjust_selected_colors", 111},
    {"new", 19}, {"new_3", 139}, {"canvora5_open", 55, 1}, {"open", 55}, {"close", 57}, {"set_clone_source", 76},
    {"auto_clone", 73}, {"dry", 65}, {"wet_paint", 64}, {"stroke_record", 68}, {"stroke_stop_playback", 70},
    {"stroke_playback", 69}, {"auto_playback", 72}, {"change_file", 59}, {"texture", 8}, {"grain_position", 86},
    {"capture_pattern", 128}, {"define_pattern", 129}, {"undefine_pattern", 129, 1}, {"capture_brush", 124}, {"posterize", 23},
    {"portfolio_change", 102}, {"portfolio_place", 103}, {"plugin_filter", 77}, {"start_time", 11},
    {"end_time", 12}, {"artist_name", 13}, {"playback_reference_object", 54, 1}, {"playback_reference_rectangle", 54}, {"playback_session", 47},
    {"start_random", 105}, {"is_canvora_3", 132}, {"instruction_string", 81}, {"view_rot_angle", 80},
    {"glass_distortion", 63}, {"rotate", 44}, {"scale_selection", 78}, {"load_nozzle", 114}, {"canvas_size", 135},
    {"create_drop_shadow", 130}, {"cut", 37}, {"copy", 38}, {"paste", 39}, {"paste_into_new_picture", 40},
    {"clear", 41}, {"paint_bucket_options_3", 116}, {"paint_bucket_click_3", 117}, {"seed_fill_data", 75},
    {"paint_bucket_limit_rect", 88}, {"gradation", 107}, {"gradation_body", 166}, {"gradation_options", 121},
    {"express_in_image", 125}, {"capture_gradation", 120}, {"paint_bucket_options", 51}, {"paint_bucket_click", 52},
    {"float_selection", 31}, {"drop_floating_selection", 34}, {"float_move_delta", 32, 1}, {"float_move", 32},
    {"rectangle_selection", 25}, {"deselect", 30}, {"sel_none", 30, 1}, {"delete_floating_selection", 33},
    {"floating_duplicate_selection", 96}, {"stroke_start", 1}, {"pnt", 2}, {"stroke_end", 3}, {"", 53},
    {"apply_surface_texture", 16}, {"new_apply_surface_texture", 156}, {"new_tool", 42}, {"undo", 35},
    {"redo", 154}, {"auto_swirlen", 106}, {"image_warp", 113}, {"enforce_video_legal", 66}, {"weaving", 108},
    {"weaving_draft", 123}, {"", 14}, {"size_slider", 5, 25}, {"plus_or_minus_size_slider", 5, 26},
    {"percent_of_size_slider", 5, 27}, {"thinness_slider", 5, 31}, {"base_angle_slider", 5, 28},
    {"delta_angle_slider", 5, 29}, {"angle_delta_slider", 5, 30}, {"clumpiness_slider", 5, 60},
    {"thickness_slider", 5, 59}, {"hair_scale_slider", 5, 61}, {"scale_size_slider", 5, 62},
    {"h_scale_slider", 5, 67}, {"v_scale_slider", 5, 68}, {"h_thick_slider", 5, 69}, {"v_thick_slider", 5, 70},
    {"hue_variability_slider", 5, 35}, {"saturation_variability_slider", 5, 36},
    {"value_variability_slider", 5, 34}, {"scale_slider", 5, 7}, {"mask_threshold_slider", 5, 50},
    {"mask_color", 5, 64}, {"post_diffuse_slider", 5, 49}, {"wet_fringe_slider", 5, 16},
    {"resat_taper_slider", 5, 44}, {"bleed_slider", 5, 13}, {"resaturation_slider", 5, 12},
    {"n_multi_slider", 5, 11}, {"turn_angle_slider", 5, 43}, {"bristle_scale_slider", 5, 42},
    {"contact_slider", 5, 41}, {"clone_jitter_time_slider", 5, 15}, {"clone_jitter_amount_slider", 5, 14},
    {"jitter_slider", 5, 8}, {"min_advance_slider", 5, 10}, {"advance_slider", 5, 9},
    {"concentration_slider", 5, 2}, {"penetration_slider", 5, 1}, {"brush_tip", 6, 32}, {"build", 6, 33},
    {"grain_inverted", 6, 4}, {"multiple_bristles", 6, 17}, {"new_brush_model", 6, 37}, {"method", 6, 3},
    {"use_clone_color", 6, 18}, {"spread_bristles", 6, 38}, {"edge_soften", 6, 39}, {"random_grain", 6, 45},
    {"delay", 6, 51}, {"random_cloning", 6, 46}, {"expression_palette_radius", 6, 19},
    {"expression_palette_jitter", 6, 20}, {"expression_palette_penetration", 6, 21},
    {"expression_palette_concentration", 6, 22}, {"expression_palette_color", 6, 23},
    {"expression_palette_angle", 6, 24}, {"expression_palette_resaturation", 6, 47},
    {"expression_palette_bleed", 6, 48}, {"rank_1", 6, 52}, {"rank_2", 6, 53}, {"rank_3", 6, 54},
    {"use_brush_grid", 6, 55}, {"add_to_mask", 6, 56}, {"dab_type", 6, 57}, {"stroke_type", 6, 58},
    {"transparent_mask", 6, 63}, {"show_selection_marquee", 6, 65}, {"drop_with_mask", 6, 66},
    {"fiber_type", 6, 71}, {"get_color", 6, 73}, {"put_color", 6, 72}, {"compositing_method", 6, 74},
    {"init_mosaic", 160}, {"lay_tiles", 157}, {"erase_tiles", 158}, {"color_tiles", 159}, {"nozzle_change", 162},
    {"pattern_change", 163}, {"nozzle_scale_slider", 5, 75}, {"pattern_scale_slider", 5, 76}, {"variant_body", 164},
    {"paper_body", 165}, {"weave_body", 168}, {"pattern_body", 167}, {"nozzle_body", 169}, {"pen_point", 189},
    {"full_selection_path", 217}, {"control_point_move", 196}, {"make_shape", 176},
    {"control_point_wing_change", 191}, {"item_selection_path", 218}, {"join", 201}, {"make_compound_path", 173},
    {"release_compound_paths", 174}, {"delete_control_points", 197}, {"convert_to_floater", 195}, {"align", 172},
    {"blend", 209}, {"duplicate_shapes", 202}, {"convert_to_selection", 175}, {"average_points", 206},
    {"delete_back", 192}, {"type_text_character", 178}, {"delete_text_character", 177}, {"quick_curve_data", 187},
    {"quick_curve_close", 188}, {"adjust_shape_handles", 203}, {"rotate_shapes", 204}, {"skew_shapes", 205},
    {"shape_linewidth", 213}, {"shape_fill_color", 207}, {"shape_stroke_color", 208}, {"shape_fill", 210},
    {"free_transform", 184}, {"commit_transform", 185}, {"set_transform", 183}, {"place", 179}, {"view_mask", 219},
    {"floater_body", 170}, {"quick_warp", 221}, {"scissors_click", 200}, {"control_point_add", 198},
    {"control_point_sub", 199}, {"corner_click", 194}, {"alloc_fd", 226}, {"reset_mosaic", 222},
    {"rerender_mosaic", 223}, {"render_tiles_into_mask", 224}, {"respect_edge", 225}, {"resize_image", 79},
    {"set_shape_attr", 214}, {"path_library_change", 238}, {"place_path", 233}, {"path_body", 236},
    {"set_def_shape_attr", 227}, {"set_duplicate_transform", 228}, {"revert", 230},
    {"printable_colors_only", 6, 77}, {"convert_to_shape", 229}, {"sub_tool", 237}, {"correct_colors", 220},
    {"grout_color_change", 161}, {"pattern_options", 253}, {"clone_click", 254}, {"floater_move", 150},
    {"control_point_scan", 255}, {"floater_list_attributes", 256}, {"curve_move", 193},
    {"variable_blur_concentration", 257}, {"zoom_blur", 258}, {"path_blur", 259}, {"maze", 260},
    {"place_elements", 261}, {"script_version_number", 263}, {"crop", 265}, {"paint_bucket_options_5", 266},
    {"new_mask", 269}, {"delete_mask", 270}, {"load_selection", 271}, {"save_selection", 272},
    {"proc_copy_mask", 273}, {"magic_wand_options", 268}, {"magic_wand_down", 267}, {"pop_art", 275},
    {"custom_tile", 276}, {"clone_src_add", 277}, {"clone_dest_add", 278}, {"clone_type", 6, 78},
    {"obey_source_selection", 6, 79}, {"copy_source_selection", 6, 80}, {"4_pt_tiling", 6, 81},
    {"invert_selection", 279}, {"select_mask", 282}, {"transform_selection", 285}, {"clone_move", 286},
    {"plugin_method", 287}, {"create_floater", 288}, {"toggle_pattern", 289}, {"mask_attributes", 290},
    {"translate_selection", 291}, {"commit_to_floater", 284}, {"diffuse", 153}, {"set_paper_color", 294},
    {"saved_as", 292, 1}, {"renamed_as", 292}, {"check_out_pattern", 163, 1}, {"check_out_nozzle", 162, 1},
    {"make_nozzle_from_group", 283}, {"color_set_square_delete", 133, 1},
};

// A script command by its keyword: `record_command("soften", {radius})`. A word that is no
// keyword doesn't compile.
struct TokenName {
    // The constructor that takes a code relies on the 0 of sub_code and leaves it. No entry has
    // code 0, so a finished name never has it either.
    uint16_t code = 0, sub_code = 0;

    // Not explicit, so that a plain string works where a TokenName is expected, as in the first
    // column of a command row. The string must be known at compile time; a word read from a script
    // goes through lookup_script_keyword instead. The whole word has to match: "color" gives code
    // 7 and sub-code 1 although "color_overlay" stands before it.
    consteval TokenName(const char* word)
    {
        for (const Keyword& keyword : keywords) {
            if (keyword.word == word) {
                code = keyword.code;
                sub_code = keyword.sub_code;
                return;
            }
        }
        // Reached when no entry matched. A throw can't be part of a constant evaluation, so the
        // compiler stops with an error that points here.
        throw "no such keyword";
    }
    // By its code, for a token that has no keyword.
    explicit consteval TokenName(uint16_t known_code)
    {
        // The search just makes sure that the code is in the table; nothing else is taken from the
        // entry. TokenName(7) therefore has sub-code 0 and means "background_color", though the
        // first entry with 7 is "color" with sub-code 1. The constructor is explicit to keep a
        // bare number from turning into a name unnoticed.
        for (const Keyword& keyword : keywords) {
            if (keyword.code == known_code) {
                code = known_code;
                return;
            }
        }
        throw "no such code";
    }
};

// Named by number because its entry has no word. If that entry were removed, this line would no
// longer compile. As a TokenName it can begin a command row just as a keyword string does.
constexpr TokenName point_block = TokenName(53);    // several points of a stroke; their text is lines of "pnt"

}  // namespace canvora
