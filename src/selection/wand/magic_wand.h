#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"
#include "selection/wand/color_cube.h"

// The magic wand selects pixels by their color: those that hang together with the click, or all
// inside a rectangle. A run of clicks goes on until something else changes the selection or the picture: further
// clicks add or take away colors, and a change of its settings makes the selection anew. All of that is one undo step.

namespace canvora {

struct Recording;

enum class WandDestination : int16_t { selection = 0, mask = 1 };       // numbers of scripts

struct WandSettings {
    Fixed tolerance = 8 * fixed_one;    // cells of the color cube, 0 to 64
    Fixed feather = 0;                  // 0 to 255
    bool antialias = true;
    WandDestination destination = WandDestination::selection;
    bool operator==(const WandSettings&) const = default;
};
extern WandSettings wand_settings;      // changed by the functions below only

// Limits, shows and records the settings, and makes the selection of the run anew if they have changed.
// Returns false after a message.
bool set_wand_options(const WandSettings& settings);
void put_wand_options(Recording& recording);        // a click's own token lacks the destination
void show_wand_settings();

// What one click asks for.
struct WandClick {
    ColorCube colors;                   // those under the pointer
    bool additive = false;              // the colors of the earlier clicks stay
    bool subtract = false;              // takes its colors away from those
    Point point;                        // where the region begins
    bool in_rectangle = false;          // selects everywhere in `rectangle` instead
    Rect rectangle;
};
// Records the click and selects in the current document, with the settings but for their
// destination. Returns false when the user cancelled, or after a message.
bool take_wand_click(const WandClick& click, const WandSettings& settings);
// Clicks form a run, one step of Undo, until another step comes between or the wand is reset.
bool wand_run_goes_on();
// The click before, which the next one may build on; null when its result is no longer shown.
const WandClick* last_wand_click();
void reset_magic_wand();
// For a checkpoint in the middle of a run: what the next click builds on. Empty when no run goes on.
std::vector<uint8_t> store_wand_run();
void resume_wand_run(std::span<const uint8_t> stored);      // in the current document

void record_wand_down(const WandClick& click);
// As scripts hold it. Returns false for damaged bytes.
std::vector<uint8_t> pack_wand_click(const WandClick& click, const WandSettings& settings);
bool unpack_wand_click(std::span<const uint8_t> packed, WandClick& click, WandSettings& settings);
void register_wand_scripts();
// The tool, its commands and its script commands.
void register_magic_wand();

}  // namespace canvora
