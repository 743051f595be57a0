#pragma once
#include <array>
#include <cstddef>
#include <cstdint>

// What commands depend on: whether there is a document, what is selected in it, which modes
// are on. Menu items and palette buttons are enabled, checked and named by these. Whoever
// knows some of them adds a source; a condition that no source sets is false.

namespace canvora {

enum class Condition : uint8_t {
    // The current document.
    has_picture,
    picture_changed,            // since it was saved
    is_from_file,
    is_movie,
    is_tiling,
    has_objects,
    can_undo, can_redo, can_fade,
    has_wet_layer, wet_layer_shown,
    rulers_shown, snaps_to_rulers,
    guides_shown, snaps_to_guides,
    annotations_shown,
    screen_mode,
    clears_new_frames,

    // Its selection: either pixels, or objects that float above the canvas.
    has_selection,
    pixels_selected,
    objects_selected,
    selection_is_rectangle,     // also true without a selection
    selection_is_shaped,        // pixels, but no rectangle
    marquee_shown,
    outlines_selected,
    can_deselect, can_reselect,

    // The selected objects.
    several_objects,            // groups count as one
    objects_are_alike,          // all shapes, all images or all plug-in floaters; or none is selected
    group_selected,
    shapes_selected,            // perhaps besides others
    only_shapes_selected,
    takes_shape_commands,       // only shapes, one image, plug-in floaters, or no object
    closed_shape_selected,
    several_shapes_selected,
    can_join_endpoints, can_blend, can_make_compound, can_release_compound,
    can_expand_floater,
    transform_pending,          // free transform of an image floater
    plugin_floater_selected,
    plugin_floater_has_original,
    plugin_floater_has_target,  // also true if no plug-in floater is active
    current_is_locked,
    floater_marquee_shown,

    // The mask that painting goes to.
    has_stored_masks,
    mask_is_current,            // the transparency of a floater or a stored mask, not the selection
    floater_mask_is_current,

    // Palettes.
    palettes_shown,             // false while all are hidden
    tools_palette_shown, brushes_palette_shown, art_materials_palette_shown,
    controls_palette_shown, objects_palette_shown, color_set_palette_shown,
    standard_colors, compact_colors, rgb_colors,    // layouts of the color palette
    color_shows_rgb,
    grid_shown, snaps_to_grid,

    // The brush.
    brush_is_built, auto_build,
    stroke_is_rake, method_is_wet, stroke_clones, dab_is_bristle,
    uses_clone_color,
    plugin_brush_has_options,
    stroke_recorded, stroke_playback,
    tracing_paper,

    // The rest of the program.
    clipboard_full,             // a picture or shapes
    clipboard_holds_picture,    // neither shapes nor a group
    script_open, script_item_selected, script_items_copied, script_recording,
    scripts_can_be_edited,      // the script library is a session file
    gradation_changed, weave_changed,
    patterns_read_only, nozzles_read_only,          // their library, or none is open
    has_plugin_floater,
    has_output_preview,
    net_switched_off,           // in the network settings
    net_connected,
    net_has_floor,              // connected, and may paint

    count
};

struct Conditions {
    std::array<bool, size_t(Condition::count)> holds{};
    bool& operator[](Condition condition) { return holds[size_t(condition)]; }
    bool operator[](Condition condition) const { return holds[size_t(condition)]; }
};

void add_condition_source(void (*source)(Conditions& conditions));
Conditions current_conditions();        // asks all sources

}  // namespace canvora
