#pragma once
#include "foundation/dialogs/units.h"
#include "platform/base/fixed.h"

#include <cstdint>
#include <string>

// What the user chose for the whole program, as far as it isn't kept by a feature of its own.
// Features read these records where they need them.

namespace canvora {

enum class ColorLayout : uint8_t { standard, compact, rgb };

struct GeneralPrefs {
    // Opened at start, by their names in the program's folder. At most 63 bytes.
    std::string brush_library, paper_library, path_library, floater_library, color_set;

    int brush_cursor = 1;                       // see brush_cursors.h
    bool marker_follows_clone_source = true;
    bool warn_when_stroke_misses = false;       // when a stroke lies outside the selection
    bool full_detail_when_reduced = true;
    ColorLayout color_layout = ColorLayout::standard;

    Fixed floater_margin = 16 * fixed_one;      // pixels around what is floated; 0 to 50
    DisplayUnit size_unit = unit_pixels;        // of new documents
    int session_keep_days = 1;                  // 1 to 10
    bool ask_before_committing = true;          // before groups, shapes and transforms become pixels
    bool tooltips = true;
    bool auto_build_brush = false;

    std::string swap_volume;                    // at most 31 bytes; empty: the volume of the user's data
    bool half_memory_for_tiles = false;
    bool fast_blending = true;
    bool no_idle_writes = false;                // tiles reach the disk only when they must
    uint16_t other_options = 0x26;              // kept for older versions
};
extern GeneralPrefs general_prefs;

void load_general_prefs();
void tell_missing_libraries();                  // the shipped ones are opened instead; the names stay, as a disk may come back
bool save_general_prefs();                      // and puts them into effect. False after a message

// The page where more libraries can be found; empty: none.
extern std::string library_address;             // at most 63 bytes
void load_internet_prefs();
bool save_internet_prefs();

void load_undo_levels();
void store_undo_levels();                       // into the preferences, which are still to be written

}  // namespace canvora
