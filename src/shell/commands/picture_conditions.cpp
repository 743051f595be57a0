#include "shell/commands/picture_conditions.h"

#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "shell/commands/conditions.h"

#include <algorithm>

namespace canvora {

using enum Condition;

namespace {

// Kinds among the selected objects. Of groups the members count.
struct ObjectSurvey {
    int groups = 0, images = 0, shapes = 0, plugin_floaters = 0;
    bool has_image = false, has_shape = false, has_plugin_floater = false;

    int kinds() const { return has_image + has_shape + has_plugin_floater; }
};

void note_kind(ObjectSurvey& survey, const Cruiser& object)
{
    survey.has_image |= object.kind == ObjectKind::image;
    survey.has_shape |= object.kind == ObjectKind::shape;
    survey.has_plugin_floater |= object.kind == ObjectKind::plugin_floater;
}

ObjectSurvey survey_selected_objects()
{
    ObjectSurvey survey;
    for_each_selected_object([&](Cruiser& object) {
        switch (object.kind) {
        case ObjectKind::image: ++survey.images; break;
        case ObjectKind::group: ++survey.groups; break;
        case ObjectKind::shape: ++survey.shapes; break;
        case ObjectKind::plugin_floater: ++survey.plugin_floaters; break;
        }
        if (object.kind == ObjectKind::group)
            for_each_cruiser_in(static_cast<Group&>(object), [&](Cruiser& member) { note_kind(survey, member); });
        else
            note_kind(survey, object);
    });
    return survey;
}

void add_object_conditions(Conditions& conditions, const Picture& picture)
{
    const ObjectSurvey survey = survey_selected_objects();
    const Cruiser* current = picture.current_cruiser;
    const bool only_shapes = survey.has_shape && survey.kinds() == 1;
    const bool one_image = survey.images == 1 && survey.groups + survey.shapes + survey.plugin_floaters == 0;
    conditions[several_objects] = survey.groups + survey.images + survey.shapes > 1;
    conditions[objects_are_alike] = survey.kinds() <= 1;
    conditions[group_selected] = survey.groups > 0;
    conditions[shapes_selected] = survey.has_shape;
    conditions[only_shapes_selected] = only_shapes;
    conditions[takes_shape_commands] =
        survey.shapes + survey.groups > 0 ? only_shapes : one_image || survey.plugin_floaters > 0;
    conditions[can_expand_floater] = true;
    conditions[plugin_floater_selected] = current && current->kind == ObjectKind::plugin_floater;
}

void add_selection_conditions(Conditions& conditions, const Picture& picture)
{
    const Selection selection = query_selection(&picture);
    const SelectionState& state = picture.selection;
    conditions[has_selection] = selection.exists;
    conditions[pixels_selected] = selection.exists && !selection.floating;
    conditions[objects_selected] = selection.floating;
    conditions[selection_is_rectangle] = !selection.exists || selection.unmasked;
    conditions[selection_is_shaped] = conditions[pixels_selected] && !selection.unmasked;
    conditions[marquee_shown] = marquee_is_seen(state);
    conditions[outlines_selected] = state.marquee_shown && has_active_frisket(state.friskets);
    conditions[can_deselect] = conditions[pixels_selected] || state.ants_hidden;
    conditions[can_reselect] = !marquee_is_seen(state) && !mtb_empty_rect(state.selection_bounds);
    if (selection.floating)
        add_object_conditions(conditions, picture);
}

void add_picture_conditions(Conditions& conditions)
{
    if (!current_picture)
        return;
    const Picture& picture = *current_picture;
    conditions[has_picture] = true;
    conditions[picture_changed] = picture.changed;
    conditions[is_from_file] = picture.file.on_disk;
    conditions[is_tiling] = picture.tiling.on;
    conditions[has_objects] = !list_is_empty(picture.objects);
    conditions[can_undo] = !picture.history.undo.empty();
    conditions[can_redo] = !picture.history.redo.empty();
    conditions[can_fade] = can_fade_last_step(picture);
    conditions[has_wet_layer] = picture.wet.plane.table != nullptr;
    conditions[wet_layer_shown] = picture.wet.holds_paint;
    conditions[rulers_shown] = picture.rulers.shown;
    conditions[snaps_to_rulers] = picture.rulers.snap_to_rulers;
    conditions[guides_shown] = picture.guides.shown;
    conditions[snaps_to_guides] = picture.guides.snap_to_guides;
    conditions[current_is_locked] = picture.current_cruiser && picture.current_cruiser->flags & object_locked;

    const Mask* mask = get_current_mask(&picture);
    conditions[has_stored_masks] = !picture.masks.planes.empty();
    conditions[mask_is_current] = mask && mask->kind != MaskKind::image_selection;
    conditions[floater_mask_is_current] = mask && mask->kind == MaskKind::floater;
    add_selection_conditions(conditions, picture);
}

}  // namespace

bool can_fade_last_step(const Picture& picture)
{
    const UndoRecord* step = newest_undo_record(&picture);
    const Cruiser* current = picture.current_cruiser;
    if (!step || step->code != undo_pixels || step->selection_saved || step->saved_plane)
        return false;
    if (current && current->kind == ObjectKind::plugin_floater)
        return false;
    return !step->floater_record ||
           (step->object->height == step->saved_height && step->object->width == step->saved_width);
}

void register_picture_conditions() { add_condition_source(add_picture_conditions); }

}  // namespace canvora
