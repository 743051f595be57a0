#pragma once
#include "shapes/paths/shape.h"

#include <optional>

// Makes selections and image floaters of the shapes and groups of the current document.

namespace canvora {

struct UndoRecord;
enum class CombineMode : int16_t;

std::optional<Frisket> shape_to_frisket(const Shape& shape, ShapePart part);       // none without points

// Combines the outline of a shape, which needs to be in no list, with the selection. The caller has
// saved the undo step with save_undo_paths. False for a shape without points.
bool convert_shape_to_selection(const Shape& shape, CombineMode mode, bool record);
void convert_shapes_to_selection();         // the selected closed ones: one undo step, recorded
bool has_selected_closed_shape();

// An image floater takes the object's place, and is selected and current if the object was. The
// object goes into the record, or is freed, but a group stays behind the floater with its hidden
// members. Both return null after a message or a cancel. May evict.
Picture* convert_shape_to_floaters(Shape& shape, UndoRecord* record_or_null);
Picture* convert_group_to_floater(Group& group, UndoRecord* record_or_null);
// For shadows of a group: its members in one new floater, which is in no list. Among each other they are laid normally.
Owned<Picture> flatten_group_to_floater(Group& group);

bool has_shape_or_plugin_floater(Cruiser& object);      // itself, or a member at any depth
bool confirm_collapse_group(const Cruiser* object_or_null);     // asks, unless the preferences say not to

void register_shape_conversions();

}  // namespace canvora
