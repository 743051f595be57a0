#pragma once
#include "fileio/movies/frame_file.h"
#include "fileio/movies/frame_objects.h"
#include "picture/document/cruiser.h"

#include <array>
#include <vector>

// An open movie. An ordinary document shows its current frame and is the truth for that one until
// it is committed; for all others the file is. Layer slots hold the current frame and its
// neighbors, for the Frames window and for Tracing Paper: slot s shows frame
// current + s - current_slot. A stack lives until its document is closed. A function that returns
// false has shown a message.

namespace canvora {

constexpr int max_layer_count = 5;
constexpr int thumb_box_height = 67, thumb_box_width = 89;

// What Revert brings back: the current frame as it was when the user came to it, or saved it.
struct FrameOrigin {
    KnownObjects objects;
    // What lay beneath the objects when they were saved with the frame. Null: the frame in the file.
    Owned<Picture> canvas;
    uint64_t last_step = 0;             // the identity of the newest undo step at that time; 0: there was none
};

struct FrameStack : FrameFile {
    Picture* document = nullptr;
    int current = 0;                    // equal to header.frames: a new frame that is not stored yet
    bool clear_new_frames = false;      // new frames begin as paper, not as a copy of the one before
    bool given_up = false;              // Revert couldn't read the frame: what the window shows need not be stored
    bool only_cloned = false;           // the frame is shown for another movie, which clones from it
    int played = -1;                    // the frame that playback shows, or -1; `current` waits for its end
    FrameOrigin origin;

    int layer_count = 2, current_slot = 1;
    int thumb_height = 0, thumb_width = 0;
    std::array<std::vector<uint32_t>, max_layer_count> thumbnails;      // of the slots
    std::vector<Owned<Picture>> layer_pictures;     // of the other slots, in their order
    bool layers_loaded = false;         // they are only kept up to date while Tracing Paper is on
};

inline int frame_in_slot(const FrameStack& stack, int slot) { return stack.current + slot - stack.current_slot; }
inline bool is_stored_frame(const FrameStack& stack, int index) { return index >= 0 && index < stack.header.frames; }
inline int visible_frame(const FrameStack& stack) { return stack.played >= 0 ? stack.played : stack.current; }
// As the user counts them: with a new frame.
inline int shown_frame_count(const FrameStack& stack) { return std::max(stack.header.frames, stack.current + 1); }

// All three return null if there is none.
FrameStack* frame_stack_of(const Picture* document_or_null);
inline bool is_movie(const Picture& document) { return frame_stack_of(&document) != nullptr; }
FrameStack* current_frame_stack();      // of the current document
FrameStack* frame_stack_of_file(const FileSpec& spec);

// With its layer pictures, and still without a document. Null after a message.
std::unique_ptr<FrameStack> open_frame_stack(const FileSpec& spec, int layer_count);
// Makes the current document the movie's, and opens the Frames window. Its pixels stay as they are.
FrameStack& attach_frame_stack(std::unique_ptr<FrameStack> stack);
void dispose_document_frame_stack(Picture& document);       // save_current_frame comes first

// For a frame that the user leaves, since its objects become part of it: stores it if it is new or changed, or has
// objects above it. One that was only cloned from must have changed. Dries its wet paint.
[[nodiscard]] bool commit_current_frame(FrameStack& stack);
// For one that stays. Waits for the disk, and makes a file anew that was deleted meanwhile.
[[nodiscard]] bool save_current_frame(FrameStack& stack);
// Into the buffer, as commit_current_frame would store it. Changes nothing.
[[nodiscard]] bool buffer_committed_frame(FrameStack& stack, int index);

// Commits, then shows the frame, unless it is the current one. `index` may be that of a new frame; with
// `fill_new` and clear_new_frames it begins as paper. Selection outlines and undo steps are dropped.
bool go_to_frame(FrameStack& stack, int index, bool fill_new = false);
// The same without the commit: after the frames in the file were changed or moved.
bool show_frame(FrameStack& stack, int index, bool fill_new = false);
// The second half of it, when the document has the frame's pixels.
void begin_frame(FrameStack& stack, int index);
void clear_wet_paint(Picture& document);        // which goes with its frame
// Brings the thumbnails, the layer pictures, the Frames window and the title in step with the file.
void refresh_layer_slots(FrameStack& stack);

uint32_t blank_frame_pixel(const FrameStack& stack);        // the document's paper, not selected

}  // namespace canvora
