#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// What a 'DLOG' resource holds: the window and its parts from top to bottom. Most parts have
// no position of their own. They are laid out when the dialog opens, by the width of their
// texts, so a dialog is edited by adding a line to its description.
//
// Stored big-endian:
//   i16 window procedure
//   u8 1 = visible, u8 1 = with close box
//   i16 width, i16 height       0 = what the parts need
//   i16 default item, i16 cancel item
//   u16 length, the title
//   u16 number of parts; each:
//     u8 kind, u8 flags
//     i16 item                  from 1; 0 = only takes its place
//     i16 top, i16 left         -32768 = laid out
//     i16 height, i16 width     0 = what the text needs
//     i16 resource              menu, picture
//     u16 length, the text

namespace canvora {

struct Dialog;
struct Window;

enum class PartKind : uint8_t {
    user = 0, list = 1, label = 2,      // labels stand right-aligned before their control
    button = 4, check_box = 5, radio_button = 6, popup = 7, text = 8, edit = 16, icon = 32, picture = 64,
    group = 128,                        // a frame round all parts up to its `end`; the next item is its title
    columns = 129, next_column = 130,   // blocks side by side, up to an `end`
    end = 131,
    buttons = 132,                      // the buttons that follow stand at the bottom, helpers at the left
    line = 133,                         // etched, across the block
};

enum PartFlags : uint8_t {
    part_beside = 1,            // in the row of the part before
    part_disabled = 2,          // ignores clicks
    part_hidden = 4,
    part_inactive = 8,
    part_several_lines = 16,    // fields
    part_centered = 32,
    part_left = 64,             // a bottom button that stands at the left
    part_wide = 128,            // reaches to the right edge of its block
};

constexpr int16_t laid_out = -32768;

struct DialogPart {
    PartKind kind = PartKind::user;
    uint8_t flags = 0;
    int16_t item = 0;
    int16_t top = laid_out, left = laid_out, height = 0, width = 0;
    int16_t resource = 0;
    std::string text;
};

struct DialogPlan {
    int16_t proc = 5;
    bool visible = false, close_box = false;
    int16_t width = 0, height = 0;
    int16_t default_item = 1, cancel_item = 2;
    std::string title;
    std::vector<DialogPart> parts;
};

std::optional<DialogPlan> read_dialog_plan(std::span<const uint8_t> stored);
std::optional<DialogPlan> get_dialog_plan(int16_t id);      // of the 'DLOG' resource, with ^0 to ^3 replaced

// One rectangle for each part; sets the plan's size where it is 0. Measures in the current port.
std::vector<Rect> place_parts(DialogPlan& plan);

// In the middle of the screen.
Dialog* new_dialog_from_plan(DialogPlan plan, Window* behind);

}  // namespace canvora
