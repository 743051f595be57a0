#pragma once

// The floating window with the neighbors of the current frame and the buttons that step and play.
// It shows the movie that was in front last, and answers clicks only while that one is in front.

namespace canvora {

struct Event;
struct FrameStack;

void open_frames_window(FrameStack& stack);     // or turns it to this movie

// These do nothing unless it shows that movie.
void close_frames_window(const FrameStack& stack);
void update_frames_window_texts(const FrameStack& stack);       // and the thumbnails
void update_current_frame_text(const FrameStack& stack);

// For playback.
void show_movie_playing(bool on);
bool track_stop_button(const Event& press);     // true if it was pressed and released there

void register_frames_window();

}  // namespace canvora
