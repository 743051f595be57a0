#pragma once
#include <cstdint>
#include <memory>

// For sessions that are played from somewhere in their middle, where copies of the pictures were made (fileio/recovery).

namespace canvora {

struct Recording;

constexpr int current_script_version = 5;
void put_initial_state(Recording& recording);       // brush, colors and what else the next steps depend on

// When a full disk has stopped the recording of the run and there is room again: begins another one, which lacks what
// was done meanwhile and so needs a checkpoint as its start. Returns the stopped one; null if it can't begin.
std::unique_ptr<Recording> begin_session_anew();

// Set it after a step that a replay can't repeat for sure, since it needs undo steps, files or libraries as they were.
// The pictures are then copied in the next idle moment.
extern bool checkpoint_wanted;
// Steps of Undo with a lower identity lie before the last checkpoint, so that a replay has none to take back or repeat.
extern uint64_t first_step_of_replay;

}  // namespace canvora
