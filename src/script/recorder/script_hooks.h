#pragma once
#include "script/sessions/session_file.h"

#include <cstdint>
#include <span>

// What scripts ask of the features above them. A feature puts its functions in at start-up;
// without them it counts as off.

namespace canvora {

struct Recording;

struct ScriptHooks {
    // Write the current settings as tokens at the start of a recording.
    void (*put_brush_state)(Recording&) = [](Recording&) {};
    void (*put_colors)(Recording&) = [](Recording&) {};

    bool (*clipboard_holds_picture)() = [] { return false; };

    void (*end_stroke)() = [] {};                       // called when a script stops in the middle of a stroke

    // Draws a small view of the current document. Returns false when there is none.
    bool (*draw_thumbnail)(std::span<uint32_t, session_thumbnail_pixels> pixels) =
        [](std::span<uint32_t, session_thumbnail_pixels>) { return false; };
    void (*library_changed)() = [] {};                  // another one is open, or scripts came or went
    int (*script_in_list)() = [] { return -1; };        // the script that the script list edits; -1 if none

    // Scripts can be played on movies when the first two are set.
    bool (*begin_movie)() = nullptr;
    bool (*next_frame)() = nullptr;                     // returns false after the last frame
    void (*save_stroke_undo)() = [] {};                 // called when a stroke continues on the next frame
    void (*select_whole_picture)() = [] {};

    // The buttons of the script palette follow the playback.
    void (*show_playing)() = [] {};
    void (*show_paused)() = [] {};
    void (*show_stopped)() = [] {};

    // Net painting. Only the painter who has the floor records, and sends the tokens to the others.
    enum class Floor { nobody, ours, others };
    Floor (*floor)() = [] { return Floor::nobody; };
};

extern ScriptHooks script_hooks;

}  // namespace canvora
