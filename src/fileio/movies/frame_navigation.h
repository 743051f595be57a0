#pragma once
#include <optional>

// Steps through a movie and plays it. A second movie may be the clone source; it then steps along.

namespace canvora {

struct FrameStack;

// All commit the frame that they leave. They return false, after a message, if it can't be left.
bool move_to_frame(FrameStack& stack, int index, bool fill_new = false);
bool first_frame(FrameStack& stack);
bool previous_frame(FrameStack& stack);
bool next_frame(FrameStack& stack, bool fill_new);      // after the last one comes a new frame
bool last_frame(FrameStack& stack);
bool move_to_slot(FrameStack& stack, int slot);         // its frame becomes current, and stays in that slot

void revert_current_frame(FrameStack& stack);           // drops what was done to it; of the current document
bool shows_stored_frame(FrameStack& stack, int index);  // whether the document looks as the file has that frame

constexpr int ticks_per_frame = 5;      // of playback and of a held button: 12 frames a second
// Round and round, until the user stops it. The current frame stays as it is, unless the user stays on another one.
void play_movie(FrameStack& stack);

// While one of these lives, a command has the events to itself: the menus are off, and the program doesn't quit.
struct BusyMovie {
    BusyMovie();
    ~BusyMovie();
    BusyMovie(const BusyMovie&) = delete;
    BusyMovie& operator=(const BusyMovie&) = delete;
};
bool frame_stack_busy();

void set_movie_clone_source();          // to the current document
// Before a move: the first one after the choice pairs the current frames of the two movies.
void fix_movie_clone_offset(const FrameStack& stack);
// After a move. Returns false, after a message, if the clone movie has no frame to go with this one.
bool follow_with_clone_movie(const FrameStack& stack);
// When the movie that is cloned into comes to the front again, and the clone movie went along with another one meanwhile.
void take_clone_movie_back(const FrameStack& stack);
// For checkpoints: the frame of the clone movie that goes with the one that is cloned into. Nothing if it doesn't step along.
std::optional<int> clone_movie_frame();
void resume_movie_clone(int frame);     // for the clone source

}  // namespace canvora
