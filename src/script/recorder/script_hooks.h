#pragma once
#include "script/sessions/session_file.h"

#include <cstdint>
#include <span>

// What scripts ask of the features above them. A feature puts its functions in at start-up;
// without them it counts as off.

namespace canvora {

struct Recording;

struct ScriptHooks {
    // The state in which a recording begins, as tokens.
    void (*put_brush_state)(Recording&) = [](Recording&) {};
    void (*put_colors)(Recording&) = [](Recording&) {};

    bool (*clipboard_holds_picture)() = [] { return false; };

    void (*end_stroke)() = [] {};                       // a script stops in the middle of one

    // A small view of the current document. False: the script gets none.
    bool (*draw_thumbnail)(std::span<uint32_t, session_thumbnail_pixels> pixels) =
        [](std::span<uint32_t, session_thumbnail_pixels>) { return false; };
    void (*library_changed)() = [] {};                  // the drawer of scripts
    int (*script_in_list)() = [] { return -1; };        // the one that the script list shows and changes

    // Scripts on movies, possible when both are set.
    bool (*begin_movie)() = nullptr;
    bool (*next_frame)() = nullptr;                     // false after the last one
    void (*save_stroke_undo)() = [] {};                 // a stroke goes on on the next frame
    void (*select_whole_picture)() = [] {};

    // The buttons of the script palette follow the playback.
    void (*show_playing)() = [] {};
    void (*show_paused)() = [] {};
    void (*show_stopped)() = [] {};

    // Net painting. Who has the floor sends what he does, and only that painter records.
    enum class Floor { nobody, ours, others };
    Floor (*floor)() = [] { return Floor::nobody; };
};

extern ScriptHooks script_hooks;

}  // namespace canvora
