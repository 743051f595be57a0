#pragma once

// A crash costs seconds: whenever the user rests, the open pictures are copied into a folder of this run. Quit
// deletes the folder. Playback Script of a run that crashed opens the copies and plays only the steps after them.
//
// A copy gives way to the user: any click or key that waits ends it, and the next rest begins anew. Failures are
// silent and leave the checkpoint before.

namespace canvora {

struct PlaybackState;

void register_checkpoints();
// Once, when the session of the run has begun. Runs whose folder is still there have crashed, and are marked so.
void begin_checkpoints();
void end_checkpoints();                 // at Quit
// Call before the session of the run begins. In an empty script library, which takes the place of one that was damaged or
// lost, the pictures of runs that crashed can then be played back, without the steps after their last checkpoint.
void give_sessions_to_checkpoints();

// Copies now, whether input waits or not. False when it failed.
bool make_checkpoint();

// Opens the pictures of a crashed run, and moves its playback to the steps that follow. A run without a whole
// checkpoint is left to be played from its start. False when the user stopped it, or there was no room.
bool restore_checkpoint(PlaybackState& playback);

}  // namespace canvora
