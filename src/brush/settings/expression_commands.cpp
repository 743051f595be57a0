/*
 * Lets popups and scripts choose the source that drives a brush setting or a nozzle rank. One
 * table describes the settings, and templates over its index give each row its own pair of
 * handlers. Both handlers write through source_of into the current brush and deselect the brush
 * look; a choice in a popup is also recorded. Popup items are converted by counting down from
 * last_source.
 */
#include "brush/dabs/expressions.h"
#include "brush/looks/look_library.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <iterator>
#include <utility>

// Popups and script words that choose what a setting follows. Popups show the sources in
// reverse order; scripts have their numbers.

namespace canvora {

constexpr int16_t sources_menu = 100, rank_sources_menu = 102;

// Either `source` or `rank` is set. With a null `source`, source_of takes `rank` as an index, so a
// row with neither would read outside the ranks.
struct ExpressionSetting {
    std::string_view command, shown_as;
    TokenName token;
    ExpressionSource BrushMethodSettings::* source = nullptr;
    int rank = -1;                      // of a nozzle, instead: it can also go on in sequence
};

// The tokens are those that brush_state.cpp writes for the same settings, so a change of name has
// to be made in both.
static constexpr ExpressionSetting settings[] = {
    {"Set Expression Size", "Expression Size", "expression_palette_radius", &BrushMethodSettings::size_expression},
    {"Set Expression Jitter", "Expression Jitter", "expression_palette_jitter", &BrushMethodSettings::jitter_expression},
    {"Set Expression Opacity", "Expression Opacity", "expression_palette_concentration",
     &BrushMethodSettings::opacity_expression},
    {"Set Expression Grain", "Expression Grain", "expression_palette_penetration", &BrushMethodSettings::grain_expression},
    {"Set Expression Color", "Expression Color", "expression_palette_color", &BrushMethodSettings::color_expression},
    {"Set Expression Angle", "Expression Angle", "expression_palette_angle", &BrushMethodSettings::angle_expression},
    {"Set Expression Resaturation", "Expression Resaturation", "expression_palette_resaturation",
     &BrushMethodSettings::resaturation_expression},
    {"Set Expression Bleed", "Expression Bleed", "expression_palette_bleed", &BrushMethodSettings::bleed_expression},
    {"Set Nozzle Rank1", "Nozzle Rank1", "rank_1", nullptr, 0},
    {"Set Nozzle Rank2", "Nozzle Rank2", "rank_2", nullptr, 1},
    {"Set Nozzle Rank3", "Nozzle Rank3", "rank_3", nullptr, 2},
};

static ExpressionSource& source_of(const ExpressionSetting& setting)
{
    BrushMethodSettings& method = current_brush.method;
    return setting.source ? method.*setting.source : method.rank_expressions[size_t(setting.rank)];
}

// The first item of its popup.
static int last_source(const ExpressionSetting& setting)
{
    // Items count down from here: if the last source were 9, item 0 would be source 9 and item 2
    // source 7. Ranks start one list higher up, at the sequence.
    return int(setting.rank >= 0 ? ExpressionSource::sequence : ExpressionSource::random);
}

// An unknown source is shown as what it does: none.
static void announce_source(const ExpressionSetting& setting)
{
    const int source = int(source_of(setting)), none = int(ExpressionSource::none), last = last_source(setting);
    announce_int(setting.shown_as, last - (source < none || source > last ? none : source));
}

void announce_expression_settings() { std::ranges::for_each(settings, announce_source); }

// Handlers aren't told which row they serve, so the index is part of the function. A control
// without an index leaves the brush as it was.
template <size_t i> static void choose_source(const CommandArgs& args)
{
    if (!command_arg_has_index(args.control))
        return;
    const ExpressionSetting& setting = settings[i];
    const int source = last_source(setting) - command_arg_index(args.control);
    // An item past the end of the list would give a source below none, and is ignored before
    // anything is changed or recorded.
    if (source < int(ExpressionSource::none) || source > last_source(setting))
        return;
    source_of(setting) = ExpressionSource(source);
    record_command(setting.token, {source});
    deselect_brush_look();
    if (setting.rank >= 0)
        announce_source(setting);
}

template <size_t i> static bool play_source(const PlayedToken& token)
{
    // Only the low 8 bits of the number are kept. A source outside the list is stored as it came,
    // and announce_source then shows it as none.
    source_of(settings[i]) = ExpressionSource(uint8_t(token.number(0)));
    announce_source(settings[i]);
    deselect_brush_look();
    return true;
}

// The pack expands to one command and one script word for each row, so a new row in `settings`
// needs no other registration. Ranks get the row of their own menu.
template <size_t... i> static void register_settings(std::index_sequence<i...>)
{
    static constexpr std::initializer_list<ScriptField> fields = {{FieldType::word, {}, menu_choice_row(sources_menu)}};
    static constexpr std::initializer_list<ScriptField> rank_fields = {{FieldType::word, {}, menu_choice_row(rank_sources_menu)}};
    static constexpr Command commands[] = {{settings[i].command, choose_source<i>}...};
    static constexpr ScriptCommand script_commands[] = {
        {settings[i].token, recorded_again, "%d", settings[i].rank >= 0 ? rank_fields : fields, play_source<i>}...};
    register_commands(commands);
    register_script_commands(script_commands);
}

void register_expression_commands() { register_settings(std::make_index_sequence<std::size(settings)>()); }

}  // namespace canvora
