#include "color/color_commands.h"

#include "brush/looks/look_library.h"
#include "brush/settings/brush_settings.h"
#include "color/active_colors.h"
#include "color/register_colors.h"
#include "foundation/dialogs/adjust_menus.h"
#include "palettes/pages/color_page.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/preferences/preferences.h"

#include <algorithm>

namespace canvora {

static void choose_layout(ColorLayout layout)
{
    general_prefs.color_layout = layout;
    (void)save_general_prefs();
    show_color_layout();
    show_colors();
}

static void add_color_conditions(Conditions& conditions)
{
    const ColorLayout layout = general_prefs.color_layout;
    conditions[Condition::standard_colors] = layout == ColorLayout::standard;
    conditions[Condition::compact_colors] = layout == ColorLayout::compact;
    conditions[Condition::rgb_colors] = layout == ColorLayout::rgb;
    conditions[Condition::color_shows_rgb] = color_palette_shows_rgb;
}

void toggle_hsv_rgb_square()
{
    color_palette_shows_rgb = !color_palette_shows_rgb;
    announce_redraw("Current Color");
    adjust_menus();
}

void set_active_color_channel(int channel, Fixed level)
{
    const int shift = 16 - 8 * channel;
    const uint32_t byte = uint32_t(std::clamp<int64_t>((int64_t(level) + 0x8000) >> 16, 0, 255));
    set_active_color((active_color().rgb & ~(0xFFu << shift)) | byte << shift);
}

template <int channel> static void choose_channel(const CommandArgs& args)
{
    if (command_arg_has_value(args.control))
        set_active_color_channel(channel, command_arg_value(args.control));
}

// By Variability.
static constexpr struct {
    Fixed BrushMethodSettings::* setting;
    std::string_view shown_as;
    TokenName token;
} variabilities[] = {
    {&BrushMethodSettings::hue_variability, "Color Variability Hue", "hue_variability_slider"},
    {&BrushMethodSettings::saturation_variability, "Color Variability Saturation", "saturation_variability_slider"},
    {&BrushMethodSettings::value_variability, "Color Variability Value", "value_variability_slider"},
};

Fixed color_variability(Variability which) { return current_brush.method.*variabilities[int(which)].setting; }

bool colors_vary()
{
    return std::ranges::any_of(variabilities, [](const auto& row) { return current_brush.method.*row.setting > 0; });
}

void set_color_variability(Variability which, Fixed amount)
{
    const auto& row = variabilities[int(which)];
    amount = std::clamp(amount, 0, fixed_one);
    current_brush.method.*row.setting = amount;
    announce_fixed(row.shown_as, amount);
    show_colors();
    record_command(row.token, {amount});
    deselect_brush_look();
}

template <int i> static void choose_variability(const CommandArgs& args)
{
    if (command_arg_has_value(args.control))
        set_color_variability(Variability(i), command_arg_value(args.control));
}

template <int i> static bool play_variability(const PlayedToken& token)
{
    set_color_variability(Variability(i), token.number(0));
    return true;
}

static void choose_paper_color(const CommandArgs&)
{
    if (!current_picture)
        return;
    current_picture->paper_color = int32_t(current_color());
    current_picture->changed = true;
    record_command("set_paper_color", {current_color()});
}

void register_color_commands()
{
    static constexpr Command commands[] = {
        {"Standard Colors", [](const CommandArgs&) { choose_layout(ColorLayout::standard); }},
        {"Compact Colors", [](const CommandArgs&) { choose_layout(ColorLayout::compact); }},
        {"RGB Colors", [](const CommandArgs&) { choose_layout(ColorLayout::rgb); }},
        {"Toggle HSV RGB Square", [](const CommandArgs&) { toggle_hsv_rgb_square(); }},
        {"Swap Colors", [](const CommandArgs&) { swap_colors(); }},
        {"Set Red", choose_channel<0>},
        {"Set Green", choose_channel<1>},
        {"Set Blue", choose_channel<2>},
        {"Set Color Variability Hue", choose_variability<0>},
        {"Set Color Variability Saturation", choose_variability<1>},
        {"Set Color Variability Value", choose_variability<2>},
        {"Set Paper Color", choose_paper_color},
    };
    register_commands(commands);
    add_condition_source(add_color_conditions);
}

// Scripts

static bool play_color(const PlayedToken& token)
{
    // Where colors were tried out, only the last one counts.
    Token next;
    const bool tried_out = !token.playback.from_net && peek_token(*token.playback.stream, next) == TokenResult::good &&
                           next.code == token.code && ((next.sub_code ^ token.sub_code) & 1) == 0;
    if (!tried_out)
        set_color(ColorSide(token.sub_code & 1), uint32_t(token.number(0)));
    return true;
}

static bool play_paper_color(const PlayedToken& token)
{
    current_picture->paper_color = token.number(0) & 0xFFFFFF;
    current_picture->changed = true;
    return true;
}

static bool play_random_cloning(const PlayedToken& token)
{
    uint16_t& flags = current_brush.method.flags;
    const bool on = token.number(0) != 0;
    flags = uint16_t(on ? flags | method_random_clone_source : flags & ~method_random_clone_source);
    announce_state("Clone Source Random", on);
    deselect_brush_look();
    return true;
}

static bool play_printable_colors(const PlayedToken& token)
{
    set_printable_colors_only(token.number(0) != 0);
    return true;
}

// Labels of fields in the script list.
enum : int16_t {
    color_label = 65, random_cloning_label = 66, hue_label = 67, saturation_label = 68, value_label = 69,
    printable_colors_label = 376,
};

void register_color_scripts()
{
    static constexpr std::initializer_list<ScriptField> color = {{FieldType::color, {0, 255}, value_row(color_label)}};
    static constexpr std::string_view color_line = "red %d green %d blue %d";
    static constexpr FieldRange percentage = {0, 327};
    static constexpr std::initializer_list<ScriptField> hue = {{FieldType::fixed, percentage, value_row(hue_label, 0, 0.5)}};
    static constexpr std::initializer_list<ScriptField> saturation = {
        {FieldType::fixed, percentage, value_row(saturation_label, 0, 0.5)}};
    static constexpr std::initializer_list<ScriptField> value = {{FieldType::fixed, percentage, value_row(value_label, 0, 0.5)}};
    static constexpr ScriptCommand commands[] = {
        {"color", no_rule, color_line, color, play_color},
        {"set_paper_color", needs_document | recorded_again, color_line, color, play_paper_color},
        {variabilities[0].token, no_rule, "%d percent", hue, play_variability<0>},
        {variabilities[1].token, no_rule, "%d percent", saturation, play_variability<1>},
        {variabilities[2].token, no_rule, "%d percent", value, play_variability<2>},
        {"random_cloning", recorded_again, "%s", {{FieldType::word, {}, on_off_row(random_cloning_label)}}, play_random_cloning},
        {"printable_colors_only", recorded_again, "%s", {{FieldType::word, {}, on_off_row(printable_colors_label)}},
         play_printable_colors},
    };
    register_script_commands(commands);
    color_hooks.put_colors = [](Recording& recording) {
        put_command(recording, "color", {current_color()});
        put_command(recording, "background_color", {background_color()});
    };
}

}  // namespace canvora
