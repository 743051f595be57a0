#pragma once
#include "picture/document/floater_transform.h"

#include <string_view>

// Free transforms and Place in scripts.

namespace canvora {

struct Recording;

void record_set_transform(const TransformSettings& settings);
void record_place(std::string_view path, const FloaterTransform& transform, bool retain_mask, bool with_pyramid);

// What duplicating does to the copies of shapes. `dest` is how far they move.
extern FloaterTransform duplicate_transform;
struct DuplicateSettings {
    double h_offset = 100, v_offset = 100;              // pixels
    Fixed h_scale = fixed_one, v_scale = fixed_one;
    double slant = 0, angle = 0;                        // degrees
};
bool set_duplicate_transform(const DuplicateSettings& settings);        // recorded; false after a message
void put_duplicate_transform(Recording& recording);

void register_transform_scripts();

}  // namespace canvora
