#pragma once
#include "color/effects/effect_target.h"
#include "foundation/sliders/readouts.h"
#include "script/tokens/command_registry.h"

#include <functional>
#include <optional>
#include <vector>

// An effect is a row and its arithmetic. The frame does the rest: it finds and commits the
// target, runs the dialog on a copy of the settings, saves for undo, mixes by the selection, shows
// progress, records and redraws. A cancel or a failure leaves the old pixels, no undo step and
// no token. Rows are listed in color/register_effects.cpp.

namespace canvora {

// The settings, exactly as the token holds them.
using Values = std::vector<FieldValue>;

// Changes the colors of a block, which holds the unchanged pixels at first, and keeps its top
// bytes. A mask arrives as grays. The result must not depend on where blocks begin and end.
using Engine = std::function<void(const Source& before, const Block& block)>;

// An item of the dialog that shows and sets one of the values.
struct Knob {
    enum Kind { slider, check_box, radio_pair, popup, using_popup, number_field, reset_button } kind = slider;
    int item = 0;                       // of radio_pair: the button for 0; the next item is that for 1
    int field = 0;
    // Of sliders and number fields. A slider shows a whole-number field as hundredths.
    double minimum = 0, maximum = 1, step = 0.01;
    ReadoutProc readout = percent_readout;
    int without_clone_source = 0, without_mask = 0;     // of using_popup: what stands in for a missing source
};
constexpr Knob using_knob(int item, int field, int without_clone_source, int without_mask)
{
    return {.kind = Knob::using_popup, .item = item, .field = field, .without_clone_source = without_clone_source,
            .without_mask = without_mask};
}

struct StringId {
    int16_t list = 0, item = 0;
};

struct Effect {
    std::string_view command;
    ScriptCommand token;                // its code names the undo step
    std::initializer_list<double> start = {};       // the values at start-up, as a text line says them
    StringId progress_title = {};

    bool acts_on_masks = false;         // on the current mask, if there is one, in place of the colors
    bool reads_neighbors = false;       // reads `before` outside its block
    bool always_asks = false;           // before a commit, also in playback
    bool mixes_itself = false;          // by the selection

    int16_t dialog = 0;                 // 0: none
    StringId dialog_title = {};         // if the dialog serves two effects
    int preview_item = 3;               // 0: none
    std::initializer_list<Knob> knobs = {};
    int decimals = 5;                   // of the text line; the dialog rounds the values to as many
    void (*open_dialog)(Values&) = nullptr;         // sets what each use of the dialog begins with
    int16_t picture_cursor = 0;         // over the document, if clicks there count
    void (*click_in_picture)(Values&, const Target&, Point window_point) = nullptr;

    // Builds the tables. Returns an empty engine after a message.
    Engine (*prepare)(const Values&, const Target&) = nullptr;

    // Each takes the place of one step of the frame, and returns nothing or false when the effect is not to go on.
    std::optional<Target> (*own_target)(bool played) = nullptr;
    bool (*own_dialog)(Values&, const Target&) = nullptr;
    bool (*own_pass)(const Values&, const Target&) = nullptr;
    void (*own_record)(const Values&) = nullptr;
};

// Registers the token. `effect` must stay where it is.
void register_effect(const Effect& effect);

// What the effect was last run with. Effects with one token code share them.
Values& effect_settings(const Effect& effect);

// All return false after a cancel or a failure.
bool run_effect(const Effect& effect);                              // as the user's command
bool play_effect(const Effect& effect, const Values& values);
bool play_effect_token(const PlayedToken& token);                   // `execute` of a plain list of fields
bool refuse_damaged_effect();                                       // tells the user, for an `execute` of its own

// The frame's own pass: one undo step in which the engine changes the target.
bool apply_effect(const Effect& effect, const Values& values, const Target& target);

// What an effect that reads neighbors reads in place of a floater that isn't opaque: its colors, multiplied by their
// opacity. Else without a table. False when there is no room.
[[nodiscard]] bool make_colors_for_effect(const Effect& effect, const Target& target, TiledBuffer& colors);

// Renders any part of the target as the effect would leave it; a mask as grays.
void render_effect(const Effect& effect, const Engine& engine, const Target& target, const Block& block,
                   const TiledBuffer& multiplied = {});

std::string effect_string(StringId id);

}  // namespace canvora
