#pragma once
#include "platform/base/fixed.h"

#include <cstdint>

// The settings of the paint bucket, their commands and their dialog.

namespace canvora {

enum class WhatToFill : int16_t { by_color = 0, by_selection = 1 };     // numbers of scripts

struct BucketSettings {
    // Distances between colors, 0 to 255. Colors within the tolerance are filled, and those
    // within `feather` more in part.
    int tolerance = 32, feather = 0;
    bool antialias = true;
    WhatToFill what = WhatToFill::by_color;
    Fixed mask_threshold = 0;           // 0 to 1.0; by_selection fills the top bytes above it
    bool protects = false;              // clicks on protected_color are ignored
    uint32_t protected_color = 0;
};
extern BucketSettings bucket_settings;

// These limit the value and show it in the palettes.
void set_bucket_tolerance(Fixed tolerance);
void set_bucket_color_feather(Fixed feather);
void set_bucket_antialias(bool on);
void set_what_to_fill(int index);
void show_bucket_settings();

struct Recording;
void put_bucket_options(Recording& recording);      // with the source of the fill

void run_bucket_options_dialog();

void register_bucket_settings();

}  // namespace canvora
