#pragma once

// The commands that order, group, drop, delete and collapse the floaters of the current document.
// Each is one undo step and records itself.

namespace canvora {

struct Cruiser;

// Within the object's own group. One layer is as far as the next object that it overlaps.
void bring_floater_to_front(Cruiser& object);
void send_floater_to_back(Cruiser& object);
void move_floater_forward_one(Cruiser& object);
void move_floater_backward_one(Cruiser& object);

void set_drop_with_mask(bool on);

void register_floater_commands();

}  // namespace canvora
