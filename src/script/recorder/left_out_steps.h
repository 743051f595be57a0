#pragma once
#include "script/tokens/tokens.h"

#include <span>
#include <string_view>

// The session of a run brings back what a crash took. There a step that can't be repeated costs only its own picture:
// the later steps of that picture are left out, the others go on, and the end tells what is missing.

namespace canvora {

struct LeftOutSteps;
struct PlaybackState;
struct Picture;
struct ScriptCommand;

// Whether the step must not be played, since its picture isn't there or lacks steps already. Then it was counted.
bool leave_out_step(PlaybackState& playback, const ScriptCommand& command, const Token& token);
// The step was played and failed. False: the playback can't go on.
bool leave_out_failed_step(PlaybackState& playback, const Token& token);

// The next steps work on a picture of this name, which isn't there.
void miss_picture(PlaybackState& playback, std::string_view name);
void rename_missing_picture(PlaybackState& playback, std::string_view name);
// The current document is again as it was in the run, whatever was left out before.
void take_up_picture(PlaybackState& playback);

void tell_left_out_steps(std::span<const LeftOutSteps> left_out);

}  // namespace canvora
