#pragma once
#include <string_view>

// Loading a nozzle from a file, and its options. All of it is recorded.

namespace canvora {

struct Recording;

constexpr int too_many_elements = 831;      // message, when a nozzle is made

// "Load Nozzle": asks for the file, and for its grid if the file doesn't tell it. Cancelling
// leaves no nozzle.
void load_nozzle_file();
// For scripts. A name that begins with '/' is a whole path; others lie in the folder of nozzles,
// for which the user is asked if need be. Returns false after a message.
bool load_nozzle_named(std::string_view name);

// Returns true if the current brush paints with a nozzle and none is loaded.
bool brush_lacks_nozzle();
// Offers to load one in that case. Returns true if the brush can paint afterwards.
bool ask_for_missing_nozzle();

void set_nozzle_use_brush_grid(bool on);
void set_nozzle_add_to_mask(bool on);

void put_load_nozzle(Recording& recording);         // for a nozzle that came from a file

void register_nozzle_commands();

}  // namespace canvora
