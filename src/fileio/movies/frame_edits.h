#pragma once

// Adds, deletes, erases and inserts frames in the file of a movie. None of that can be undone. The current frame
// keeps its pixels, objects and undo steps, unless another one comes into its place; then it is committed first.
// False after a message, or on a cancel.

namespace canvora {

struct FileSpec;
struct FrameStack;

// The frames from `position` on move up. The number of the current frame stays.
bool add_frames(FrameStack& stack, int count, int position);
bool insert_movie(FrameStack& stack, const FileSpec& other_file, int position);

bool delete_frames(FrameStack& stack, int first, int count);        // at least one must remain
bool erase_frames(FrameStack& stack, int first, int count);

}  // namespace canvora
