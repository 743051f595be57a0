/*
 * Holds the sorted list of binding names and a lookup that tells whether a text is one of them.
 * The lookup is a binary search, so it depends on the order of the list, which is checked at
 * compile time. The texts are string literals and live as long as the program, so a string_view
 * taken from the list can be kept as a key, which bind_control relies on. Since everything here is
 * constexpr, a name can also be tested while compiling.
 */
#pragma once
#include <algorithm>
#include <string_view>

// The names under which values are announced to controls. The resource compiler refuses others.

namespace canvora {

// A new name goes in at its sorted place, not at the end. The order is by character code, not by
// dictionary: digits come before letters, so "4-Point Tiling" is first, and a space comes before a
// letter, so "Net User List" precedes "Network Green Light". A name that begins another one comes
// before it, as "Brush Size" does before "Brush Size Plus Minus".
constexpr std::string_view binding_names[] = {
    "4-Point Tiling", "Active Floater", "Background Color", "Bristle Clumpiness", "Bristle Hair Scale",
    "Bristle Number", "Bristle Scale Size", "Bristle Thickness", "Brush Angle", "Brush Angle Range",
    "Brush Angle Squeeze", "Brush Angle Step", "Brush Bleed", "Brush Dab Preview", "Brush Draw Style", "Brush Dryout",
    "Brush Grain", "Brush Grain Random", "Brush Look Name", "Brush Method", "Brush Name", "Brush Opacity",
    "Brush Resaturation", "Brush Size", "Brush Size Plus Minus", "Brush Size Step", "Brush Submethod", "Brush Tip",
    "Brush Variant", "Bucket Antialias", "Bucket Color Feather", "Bucket Tolerance", "Built Brush", "Canvas Height",
    "Canvas Rotation Angle", "Canvas Width", "Chat Square", "Clone How Often Randomness", "Clone Location Randomness",
    "Clone Source Random", "Clone Type", "Color Blue", "Color Green", "Color Hue", "Color Red", "Color Saturation",
    "Color Set Columns", "Color Set Display Grid", "Color Set Display Text", "Color Set Lock", "Color Set Name",
    "Color Set Rows", "Color Set Sort Type", "Color Set Square Height", "Color Set Square Width", "Color Value",
    "Color Variability Hue", "Color Variability Saturation", "Color Variability Value", "Copy Source Selection",
    "Crop Aspect Ratio", "Crop Ratio Height", "Crop Ratio Width", "Crop Rect Bottom", "Crop Rect Height",
    "Crop Rect Left", "Crop Rect Right", "Crop Rect Top", "Crop Rect Width", "Current Art Material", "Current Brush",
    "Current Brush Look", "Current Color", "Current Floater", "Current Grad", "Current Nozzle", "Current Object",
    "Current Paper", "Current Path", "Current Pattern", "Current Plugin Floater", "Current Script", "Current Tool",
    "Current Weave", "Dab Location Randomness", "Dab Min Spacing", "Dab Spacing Size", "Dab Type", "Expression Angle",
    "Expression Bleed", "Expression Color", "Expression Grain", "Expression Jitter", "Expression Opacity",
    "Expression Resaturation", "Expression Size", "Fill Preview", "Fill With", "Floater Bottom",
    "Floater Composite Method", "Floater Drop With Mask", "Floater Feather", "Floater Group", "Floater Height",
    "Floater Left", "Floater List", "Floater Mask Mode", "Floater Mask View Mode", "Floater Name", "Floater Opacity",
    "Floater Right", "Floater Show Marquee", "Floater Top", "Floater Type", "Floater Visibility", "Floater Width",
    "Grad Angle", "Grad Name", "Grad Order", "Grad Preview", "Grad Spirality", "Grad Type", "Linear Grad",
    "Mask Color", "Mask List", "Mask Mode", "Mouse Position X", "Mouse Position Y", "Net User List",
    "Network Green Light", "Network Red Light", "Network Yellow Light", "Nozzle Add To Mask", "Nozzle Name",
    "Nozzle Rank1", "Nozzle Rank2", "Nozzle Rank3", "Nozzle Scale", "Nozzle Use Brush Grid", "Obey Source Selection",
    "Paper Columns", "Paper Invert Grain", "Paper Name", "Paper Preview", "Paper Rows", "Paper Scale", "Path Bottom",
    "Path Feather", "Path Height", "Path Left", "Path Name", "Path Positive/Negative", "Path Right", "Path Top",
    "Path Width", "Pattern Columns", "Pattern Name", "Pattern Offset", "Pattern Preview", "Pattern Rows",
    "Pattern Scale", "Pattern Type", "Plugin Floater Composite Method", "Plugin Floater Opacity",
    "Printable Color Only", "Rake Brush Scale", "Rake Contact Angle", "Rake Soften Bristle Edge",
    "Rake Spread Bristles", "Rake Turn Amount", "Script List", "Script Paused", "Script Playing", "Script Recording",
    "Script Single Step", "Script Stopping", "Selection Bottom", "Selection Height", "Selection Left", "Selection Right",
    "Selection Style", "Selection Top", "Selection Width", "Shape Fill", "Shape Stroke Width", "Stroke Type",
    "Text Font", "Text Point Size", "Text Tracking", "Tracing Grid Paper", "Tracing Paper", "Use Clone Color",
    "View Mask Mode", "Wand Antialias", "Wand Color Feather", "Wand Destination", "Wand Tolerance", "Weave Columns",
    "Weave Fiber Type", "Weave H Scale", "Weave H Thickness", "Weave Name", "Weave Preview", "Weave Rows",
    "Weave V Scale", "Weave V Thickness", "Wet Brush Diffusion", "Wet Brush Fringe", "What To Fill", "Zoom Factor",
};
// Both the search below and the lower_bound in bind_control would miss names in an unsorted list,
// so a misplaced entry stops the build instead. Equal neighbors would pass this check.
static_assert(std::ranges::is_sorted(binding_names));

// The match is exact, including case and blanks: "Brush Size" is found, while "brush size" and
// "Brush Size " are not. An empty text gives false, as the list has no empty entry.
constexpr bool is_binding_name(std::string_view name) { return std::ranges::binary_search(binding_names, name); }

}  // namespace canvora
