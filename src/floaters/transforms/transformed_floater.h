#pragma once
#include "picture/document/cruiser.h"
#include "picture/document/floater_transform.h"

// Transformed floaters: their rendering, and the commands that begin, change and commit a transform.
// Each change puts a successor in the floater's place (see geometry/replacing.h), so read the
// document's current object again afterwards. Null and false come after a message.

namespace canvora {

struct Picture;
struct UndoRecord;

// In document coordinates.
TransformSettings transform_settings_of(const Picture& floater);
// Gives a floater its source. Its pixels stay as they are.
void set_pending_transform(Picture& floater, std::shared_ptr<TransformSource> source, TransformSettings settings);
bool is_possible_transform(const TransformSource& source, const FloaterTransform& transform);

// Renders the source into a floater with the name and settings of `model`, and its floater mask on.
Owned<Picture> new_transformed_floater(const Picture& model, std::shared_ptr<TransformSource> source,
                                       const TransformSettings& settings);
Owned<Picture> new_committed_floater(const Picture& floater);       // plain, rendered bilinearly

// Call after the mask of a floater was inverted, which changes how what lies around its source is clear. Its pixels are
// exchanged within the step. Nothing happens without a pending transform.
void render_inverted_mask(Picture& floater, UndoRecord* record);

// The names of undo steps.
enum TransformStep : int {
    place_step = 179, scale_drag_step, rotate_drag_step, edge_drag_step, set_transform_step, free_transform_step,
    commit_transform_step,
};

// These work in the current document, as one undo step, and are recorded. For an object of the wrong kind
// they do nothing and return true.
bool start_free_transform();                                        // of the current object
bool update_transformed_floater(Cruiser& object, const TransformSettings& settings, int step_name);
bool commit_free_transform(Cruiser& object);

}  // namespace canvora
