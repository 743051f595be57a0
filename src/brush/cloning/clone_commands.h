#pragma once
#include "brush/cloning/plane_maps.h"
#include "platform/base/geometry.h"

// What the user and scripts change about cloning. All of it is recorded.

namespace canvora {

struct Recording;

constexpr int16_t no_clone_source_alert = 30;

void set_clone_type(int type);
void announce_clone_settings();         // shows the current brush's type and options in the Cloning page

// Points of the current document. A source point also makes it the clone source.
void click_clone_source_point(Point point);
void click_clone_dest_point(Point point);
void move_and_record_clone_point(bool is_source, int index, PlanePoint way);

void put_clone_points(Recording& recording);    // at the start of a recording, after the brush

void register_clone_commands();

}  // namespace canvora
