#pragma once
#include "brush/settings/brush_settings.h"

// Settings that follow the pen: each has a source, and for every dab the source gives a
// value from 0 to 1.0.

namespace canvora {

struct DabState;

enum class ExpressionUse {
    magnitude,
    half_turn,                          // an angle: opposite directions give the same value
    full_turn,
};

// An unknown source counts as none, which gives 1.0.
Fixed evaluate_expression(ExpressionSource source, ExpressionUse use, const DabState& dab);
// Call when a stroke begins: velocity then rises from 0, by at most 0.05 for each dab.
void reset_velocity_expression();

// The speed that counts as fastest, and the exponent of the curve below it.
extern Fixed velocity_scale, velocity_power;

// Commands and script words that choose the sources.
void register_expression_commands();
void announce_expression_settings();    // shows the current brush's sources in their popups

}  // namespace canvora
