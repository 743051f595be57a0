#pragma once
#include "materials/libraries/item_library.h"
#include "materials/weaves/weave.h"

// The user's weaves: their library, the commands that change the current one, and what scripts say
// of them.

namespace canvora {

extern const ItemFormat weave_format;
extern ItemLibrary weave_library;

void register_weaves();
void open_default_weave_library();

// The sliders keep their own values: threads of whole pixels can't tell them exactly.
enum class WeaveSlider { h_scale, v_scale, h_thickness, v_thickness };
Fixed weave_slider(WeaveSlider which);
void set_weave_slider(WeaveSlider which, Fixed value);      // not recorded

// What the editor changes.
struct WeaveDraft {
    std::array<std::string, 4> texts;   // warp threads, weft threads, warp colors, weft colors
    TieUp tieup = {};
    bool operator==(const WeaveDraft&) const = default;
};
WeaveDraft draft_of(const Weave& weave);
void set_weave_draft(const WeaveDraft& draft);              // of the current weave; recorded
void put_weave_changes(Recording& recording);               // since it was chosen; but not colors from a color set

}  // namespace canvora
